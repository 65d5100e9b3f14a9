/*
 * Splits a text at semicolons and reads part after part until one can't be read. What was read
 * before stays in the result, and the rest is kept from the failing part on.
 */
#include "Postwerk/email/ui/editor/address/EMailAddressListCheck.h"

#include "Postwerk/helper/AddressText.h"

#include <boost/algorithm/string.hpp>
#include <boost/make_shared.hpp>

#include <optional>

namespace Varnu::PluginNS {
namespace {

std::optional<smtpAddress_t> ReadRecipient(const std::string& text) {
    smtpAddress_t recipient{text, text};
    if (const auto bracket = text.rfind('<'); bracket != std::string::npos) {
        if (!text.ends_with('>'))
            return {};
        recipient = {text.substr(0, bracket), text.substr(bracket + 1, text.size() - bracket - 2)};
    }
    return IsAddress(recipient.address) ? std::optional(recipient) : std::nullopt;
}

} // namespace

bool CEMailAddressListCheck::__Handle(const std::string& text) {
    std::vector<std::string> parts;
    boost::split(parts, text, boost::is_any_of(";"), boost::token_compress_on);
    for (auto part = parts.begin(); part != parts.end(); ++part) {
        // A semicolon at the start or the end yields an empty part, which is no error.
        if (part->empty())
            continue;
        const auto recipient = ReadRecipient(boost::trim_copy(*part));
        if (!recipient) {
            m_other = boost::join(boost::make_iterator_range(part, parts.end()), ";");
            return false;
        }
        m_result.push_back(boost::make_shared<smtpAddress_t>(*recipient));
    }
    return true;
}

} // namespace Varnu::PluginNS
