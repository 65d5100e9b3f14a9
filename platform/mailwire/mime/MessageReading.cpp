#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/MailReading.h"
#include "platform/mailwire/mime/PartHeader.h"

namespace Mailwire {

namespace {

using json11::Json;

std::string ReadBytes(GMimeObject* object) {
    GMimeDataWrapper* content = GMIME_IS_PART(object) ? g_mime_part_get_content(GMIME_PART(object)) : nullptr;
    if (!content)
        return {};
    GMimeStream* stream = g_mime_data_wrapper_get_stream(content);
    std::string bytes(std::max<gint64>(g_mime_stream_length(stream), 0), '\0');
    g_mime_stream_reset(stream);
    const ssize_t length = g_mime_stream_read(stream, bytes.data(), bytes.size());
    bytes.resize(std::max<ssize_t>(length, 0));
    return bytes;
}

PartHeader ReadPartHeader(GMimeObject* object, const std::string& id) {
    PartHeader header;
    header.id = id;
    GMimeContentType* type = g_mime_object_get_content_type(object);
    header.type = Lower(GlibText(g_mime_content_type_get_mime_type(type)).get());
    header.charset = Text(g_mime_content_type_get_parameter(type, "charset"));
    header.name = Text(g_mime_content_type_get_parameter(type, "name"));
    header.contentId = Text(g_mime_object_get_content_id(object));
    if (GMimeContentDisposition* disposition = g_mime_object_get_content_disposition(object)) {
        header.hasDisposition = true;
        header.isInline = Lower(Text(g_mime_content_disposition_get_disposition(disposition))) == "inline";
        header.fileName = Text(g_mime_content_disposition_get_parameter(disposition, "filename"));
    }
    return header;
}

Json ReadPart(GMimeObject* object, const std::string& id, bool withContent, int depth) {
    PartHeader header = ReadPartHeader(object, id);
    Json::object part;
    if (GMIME_IS_MULTIPART(object)) {
        GMimeMultipart* multipart = GMIME_MULTIPART(object);
        Json::array children;
        for (int i = 0; depth < kDeepestPart && i < g_mime_multipart_get_count(multipart); ++i)
            children.push_back(ReadPart(g_mime_multipart_get_part(multipart, i), ChildId(id, i + 1),
                                        withContent, depth + 1));
        part["children"] = children;
    } else {
        const std::string bytes = ReadBytes(object);
        header.id = id.empty() ? "1" : id;
        header.length = static_cast<uint32_t>(bytes.size());
        if (GMIME_IS_PART(object))
            header.encoding =
                Text(g_mime_content_encoding_to_string(g_mime_part_get_content_encoding(GMIME_PART(object))));
        if (withContent) {
            const std::string content = DecodeTransfer(bytes, header.encoding);
            part["content"] = header.type.starts_with("text/") ? ToUtf8(content, header.charset) : content;
        }
    }
    part["header"] = header.ToRecord();
    return part;
}

} // namespace

Json ReadMessage(std::string_view message, bool withContent) {
    GMimeParserOptions* options = ReadingOptions();
    const GlibObject<GMimeStream> stream(g_mime_stream_mem_new_with_buffer(message.data(), message.size()));
    const GlibObject<GMimeParser> parser(g_mime_parser_new_with_stream(stream.get()));
    const GlibObject<GMimeMessage> mail(g_mime_parser_construct_message(parser.get(), options));
    GMimeObject* body = mail ? g_mime_message_get_mime_part(mail.get()) : nullptr;
    if (!body)
        return nullptr;
    return Json::object{{"header", ReadHeader(message)}, {"body", ReadPart(body, "", withContent, 0)}};
}

} // namespace Mailwire
