#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/MailReading.h"

namespace Mailwire {

namespace {

// Empty when the text isn't of this character set.
GlibText Convert(const std::string& text, const char* charset) {
    gsize length = 0;
    return GlibText(g_convert(text.data(), static_cast<gssize>(text.size()), "UTF-8", charset, nullptr,
                              &length, nullptr));
}

} // namespace

std::string DecodeTransfer(std::string_view bytes, const std::string& encoding) {
    const GMimeContentEncoding kind = g_mime_content_encoding_from_string(encoding.c_str());
    if (kind != GMIME_CONTENT_ENCODING_BASE64 && kind != GMIME_CONTENT_ENCODING_QUOTEDPRINTABLE)
        return std::string(bytes);
    GMimeEncoding state;
    g_mime_encoding_init_decode(&state, kind);
    std::string decoded(g_mime_encoding_outlen(&state, bytes.size()), '\0');
    decoded.resize(g_mime_encoding_flush(&state, bytes.data(), bytes.size(), decoded.data()));
    return decoded;
}

std::string ToUtf8(const std::string& text, const std::string& charset) {
    ReadingOptions();
    if (const char* known = g_mime_charset_iconv_name(charset.c_str())) {
        if (const GlibText converted = Convert(text, known))
            return converted.get();
    }
    return ToValidUtf8(text);
}

std::string ToValidUtf8(std::string text) {
    if (g_utf8_validate(text.data(), static_cast<gssize>(text.size()), nullptr))
        return text;
    if (const GlibText converted = Convert(text, "WINDOWS-1252"))
        return converted.get();
    return GlibText(g_utf8_make_valid(text.data(), static_cast<gssize>(text.size()))).get();
}

} // namespace Mailwire
