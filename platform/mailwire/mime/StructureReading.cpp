#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/MailReading.h"
#include "platform/mailwire/mime/PartHeader.h"

#include <libetpan/mailimap_types.h>

namespace Mailwire {

namespace {

using json11::Json;

// A parameter as text. Servers report it as it was written, so its encoded forms are left to the library's
// reader.
std::string ReadParameter(const mailimap_body_fld_param* parameters, const std::string& name) {
    std::string written;
    for (clistiter* i = parameters ? clist_begin(parameters->pa_list) : nullptr; i; i = clist_next(i)) {
        const auto* parameter = static_cast<mailimap_single_body_fld_param*>(clist_content(i));
        if (g_ascii_strncasecmp(parameter->pa_name, name.c_str(), name.size()) != 0)
            continue;
        const std::string key = Lower(parameter->pa_name);
        const std::string value = WithReadableWords(parameter->pa_value);
        const bool isPlain = value.find("=?") == std::string::npos && g_str_is_ascii(value.c_str());
        if (key == name && isPlain)
            return value;
        written += "; " + key + "=";
        if (key.ends_with('*')) {
            written += value;
            continue;
        }
        written += '"';
        for (const char c : value)
            written += c == '"' || c == '\\' ? std::string{'\\', c} : std::string{c};
        written += '"';
    }
    if (written.empty())
        return {};
    const GlibObject<GMimeContentType> type(
        g_mime_content_type_parse(ReadingOptions(), ("x/x" + written).c_str()));
    return Text(g_mime_content_type_get_parameter(type.get(), name.c_str()));
}

std::string ReadEncoding(const mailimap_body_fld_enc& encoding) {
    switch (encoding.enc_type) {
    case MAILIMAP_BODY_FLD_ENC_8BIT:
        return "8bit";
    case MAILIMAP_BODY_FLD_ENC_BINARY:
        return "binary";
    case MAILIMAP_BODY_FLD_ENC_BASE64:
        return "base64";
    case MAILIMAP_BODY_FLD_ENC_QUOTED_PRINTABLE:
        return "quoted-printable";
    case MAILIMAP_BODY_FLD_ENC_OTHER:
        return Lower(Text(encoding.enc_value));
    default:
        return "7bit";
    }
}

std::string ReadBasicType(const mailimap_media_basic& media) {
    static constexpr const char* kTypes[] = {"application", "audio", "image", "message", "video"};
    const std::string type = media.med_type == MAILIMAP_MEDIA_BASIC_OTHER
                                 ? Text(media.med_basic_type)
                                 : kTypes[media.med_type - MAILIMAP_MEDIA_BASIC_APPLICATION];
    return Lower(type + "/" + media.med_subtype);
}

void ReadDisposition(const mailimap_body_fld_dsp* disposition, PartHeader& header) {
    if (!disposition)
        return;
    header.hasDisposition = true;
    header.isInline = Lower(disposition->dsp_type) == "inline";
    header.fileName = ReadParameter(disposition->dsp_attributes, "filename");
}

Json ReadSinglePart(const mailimap_body_type_1part& part, const std::string& id) {
    PartHeader header;
    header.id = id;
    const mailimap_body_fields* fields = nullptr;
    switch (part.bd_type) {
    case MAILIMAP_BODY_TYPE_1PART_TEXT:
        header.type = Lower(Text("text/") + part.bd_data.bd_type_text->bd_media_text);
        fields = part.bd_data.bd_type_text->bd_fields;
        break;
    case MAILIMAP_BODY_TYPE_1PART_MSG: // the parts of a forwarded mail are not this mail's
        header.type = "message/rfc822";
        fields = part.bd_data.bd_type_msg->bd_fields;
        break;
    default:
        header.type = ReadBasicType(*part.bd_data.bd_type_basic->bd_media_basic);
        fields = part.bd_data.bd_type_basic->bd_fields;
    }
    if (header.type.ends_with('/')) // the mail names none that makes sense
        header.type = "text/plain";
    header.charset = ReadParameter(fields->bd_parameter, "charset");
    header.name = ReadParameter(fields->bd_parameter, "name");
    header.encoding = ReadEncoding(*fields->bd_encoding);
    header.length = fields->bd_size;
    header.contentId = WithoutBrackets(Text(fields->bd_id));
    if (part.bd_ext_1part)
        ReadDisposition(part.bd_ext_1part->bd_disposition, header);
    Json::object record;
    record.emplace("header", header.ToRecord());
    return record;
}

Json ReadPart(const mailimap_body& part, const std::string& id, int depth) {
    if (part.bd_type == MAILIMAP_BODY_1PART)
        return ReadSinglePart(*part.bd_data.bd_body_1part, id.empty() ? "1" : id);
    const mailimap_body_type_mpart& multipart = *part.bd_data.bd_body_mpart;
    PartHeader header;
    header.id = id;
    header.type = Lower(Text("multipart/") + multipart.bd_media_subtype);
    Json::array children;
    if (depth < kDeepestPart) {
        int number = 0;
        for (clistiter* i = clist_begin(multipart.bd_list); i; i = clist_next(i))
            children.push_back(
                ReadPart(*static_cast<mailimap_body*>(clist_content(i)), ChildId(id, ++number), depth + 1));
    }
    Json::object record;
    record.emplace("header", header.ToRecord());
    record.emplace("children", std::move(children));
    return record;
}

} // namespace

Json ReadStructure(const mailimap_body* structure) {
    return ReadPart(*structure, "", 0);
}

} // namespace Mailwire
