#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/MailReading.h"
#include "platform/mailwire/mime/PartHeader.h"

namespace Mailwire {

namespace {

using json11::Json;

GMimeFormatOptions* NetworkLineEnds() {
    static GMimeFormatOptions* const options = [] {
        GMimeFormatOptions* made = g_mime_format_options_new();
        g_mime_format_options_set_newline_format(made, GMIME_NEWLINE_FORMAT_DOS);
        return made;
    }();
    return options;
}

// What the part holds, as it was transferred.
GlibObject<GMimeStream> OpenContent(GMimeObject* object) {
    GlibObject<GMimeStream> stream;
    if (GMIME_IS_MESSAGE_PART(object)) {
        stream.reset(g_mime_stream_mem_new());
        if (GMimeMessage* message = g_mime_message_part_get_message(GMIME_MESSAGE_PART(object)))
            g_mime_object_write_to_stream(GMIME_OBJECT(message), NetworkLineEnds(), stream.get());
    } else if (GMimeDataWrapper* content = g_mime_part_get_content(GMIME_PART(object))) {
        stream.reset(GMIME_STREAM(g_object_ref(g_mime_data_wrapper_get_stream(content))));
    }
    return stream;
}

// All streams here lie in memory.
std::string_view ViewBytes(GMimeStream* stream) {
    if (!stream)
        return {};
    const GByteArray* bytes = g_mime_stream_mem_get_byte_array(GMIME_STREAM_MEM(stream));
    const gint64 length = g_mime_stream_length(stream);
    return {reinterpret_cast<const char*>(bytes->data) + stream->bound_start,
            static_cast<std::size_t>(std::max<gint64>(length, 0))};
}

std::string ReadEncoding(GMimeObject* object) {
    const std::string encoding =
        GMIME_IS_PART(object)
            ? Text(g_mime_content_encoding_to_string(g_mime_part_get_content_encoding(GMIME_PART(object))))
            : "";
    return encoding.empty() ? "7bit" : encoding;
}

PartHeader ReadPartHeader(GMimeObject* object, const std::string& id) {
    PartHeader header;
    header.id = id;
    GMimeContentType* type = g_mime_object_get_content_type(object);
    header.type = Lower(GlibText(g_mime_content_type_get_mime_type(type)).get());
    header.charset = Text(g_mime_content_type_get_parameter(type, "charset"));
    header.name = Text(g_mime_content_type_get_parameter(type, "name"));
    if (header.charset.empty() && header.type.starts_with("text/"))
        header.charset = "us-ascii"; // as servers say
    header.contentId = WithoutBrackets(Text(g_mime_object_get_content_id(object)));
    if (GMimeHeader* written =
            g_mime_header_list_get_header(g_mime_object_get_header_list(object), "Content-Disposition")) {
        const std::string text = WithReadableWords(Text(g_mime_header_get_raw_value(written)));
        const GlibObject<GMimeContentDisposition> disposition(
            g_mime_content_disposition_parse(ReadingOptions(), text.c_str()));
        header.hasDisposition = true;
        header.isInline =
            Lower(Text(g_mime_content_disposition_get_disposition(disposition.get()))) == "inline";
        header.fileName = Text(g_mime_content_disposition_get_parameter(disposition.get(), "filename"));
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
        const auto stream = OpenContent(object);
        const std::string_view bytes = ViewBytes(stream.get());
        header.id = id.empty() ? "1" : id;
        header.length = static_cast<uint32_t>(bytes.size());
        header.encoding = ReadEncoding(object);
        if (withContent) {
            std::string content = DecodeTransfer(bytes, header.encoding);
            if (header.type.starts_with("text/"))
                content = ToUtf8(content, header.charset);
            part["content"] = std::move(content);
        }
    }
    part["header"] = header.ToRecord();
    return part;
}

} // namespace

Json ReadMessage(std::string_view message, bool withContent) {
    GMimeParserOptions* options = ReadingOptions();
    GByteArray bytes{reinterpret_cast<guint8*>(const_cast<char*>(message.data())),
                     static_cast<guint>(message.size())};
    const GlibObject<GMimeStream> stream(g_mime_stream_mem_new_with_byte_array(&bytes));
    g_mime_stream_mem_set_owner(GMIME_STREAM_MEM(stream.get()), false);
    const GlibObject<GMimeParser> parser(g_mime_parser_new_with_stream(stream.get()));
    const GlibObject<GMimeMessage> mail(g_mime_parser_construct_message(parser.get(), options));
    GMimeObject* body = mail ? g_mime_message_get_mime_part(mail.get()) : nullptr;
    if (!body)
        return nullptr;
    return Json::object{{"header", ReadHeader(message)}, {"body", ReadPart(body, "", withContent, 0)}};
}

} // namespace Mailwire
