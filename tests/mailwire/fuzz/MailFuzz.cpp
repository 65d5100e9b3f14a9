/*
 * Reads any bytes as a mail and decodes its text parts, and ends the program where a checked text
 * is not valid UTF-8.
 */
#include "platform/mailwire/mime/MailReading.h"
#include "tests/mailwire/fuzz/ValidText.h"

// The input is a whole mail.
extern "C" int LLVMFuzzerTestOneInput(const char* data, std::size_t size) {
    const std::string_view mail(data, size);
    RequireValidText(Mailwire::ReadMessage(mail, false));
    // Only has to return; its result is not checked.
    Mailwire::ReadMessage(mail, true);
    for (const Mailwire::RawPart& part : Mailwire::ReadParts(mail))
        if (part.header["content-type"]["mime"].string_value().starts_with("text/"))
            RequireValidText(part.Decode(false));
    return 0;
}
