#pragma once

#include "Postwerk/email/ui/editor/address/EMailAddressListCheck.h"
#include "Postwerk/email/ui/editor/address/RecipientBook.h"

// Recipients as they are typed, pasted and dragged. UTF-8.
namespace Varnu::PluginNS::RecipientText {

struct typed_t {
    std::vector<smtpAddress_t> recipients;
    std::string rest; // from the first unreadable one on
};

// Beside ";" it knows the lists of a mail's header: commas, names in quotes, and groups.
typed_t ReadTyped(const std::string& text);

// "Name <address>" or "label:7:Title".
std::string ForDrag(const CDraftAddressMetaInfo& recipient);
// Any text with an "@" gives an address. A label comes without its members.
std::vector<recipient_ptr> ReadDropped(const std::string& text);

// What stands before the first "@", or all of it.
inline std::string BeforeAtSign(const std::string& text) {
    return text.substr(0, text.find('@'));
}

recipient_ptr MakeAddress(const std::string& address, const std::string& name);

} // namespace Varnu::PluginNS::RecipientText
