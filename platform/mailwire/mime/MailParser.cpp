#include "platform/mailwire/mime/MailParser.h"

#include "platform/mailwire/mime/MailReading.h"
#include "platform/mailwire/record/DllJsonData.h"

namespace Mailwire {

bool MailParser::Parse(const void* message, int length, IDllJsonData** out) {
    if (!message || length <= 0)
        return false;
    const json11::Json mail =
        ReadMessage({static_cast<const char*>(message), static_cast<std::size_t>(length)}, true);
    return DllJsonData(mail).GetJsonData(nullptr, out);
}

} // namespace Mailwire
