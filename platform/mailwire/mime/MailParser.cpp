/*
 * Turns the bytes of one whole mail into a JSON record with its contents, refusing input whose
 * first line has no colon.
 */
#include "platform/mailwire/mime/MailParser.h"

#include "platform/mailwire/mime/MailReading.h"
#include "platform/mailwire/record/DllJsonData.h"

namespace Mailwire {

bool MailParser::Parse(const void* message, int length, IDllJsonData** out) {
    if (!message || length <= 0)
        return false;
    const std::string_view text(static_cast<const char*>(message), static_cast<std::size_t>(length));
    // Without a line feed the whole text counts as first line.
    if (text.substr(0, text.find('\n')).find(':') == text.npos) // no header
        return false;
    return DllJsonData(ReadMessage(text, true)).GetJsonData(nullptr, out);
}

} // namespace Mailwire
