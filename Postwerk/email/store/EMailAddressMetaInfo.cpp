/*
 * Converts addresses with their titles between objects and the JSON bytes of the mail columns. A
 * single entry is an object with "address" and "title", a list is an array of these.
 */
#include "Postwerk/email/store/EMailAddressMetaInfo.h"

#include "Postwerk/helper/ReaderName.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS::EMailNS {
namespace {

using json11::Json;

// Null from unreadable bytes gives empty strings and an empty array in the constructors, so they
// need no check.
Json Parse(const std::vector<unsigned char>& buffer) {
    return json11::ParseOrNull(std::string(buffer.begin(), buffer.end()));
}

// Each mail has several, so no JSON object is built for them.
std::string ToText(const EMailAddressMetaInfo& entry) {
    // dump() adds the quotes and escapes the text, so a quote within a title can't end the string.
    return "{\"address\": " + Json(entry.GetEMail()).dump() +
           ", \"title\": " + Json(entry.GetTitle()).dump() + "}";
}

} // namespace

EMailAddressMetaInfo::EMailAddressMetaInfo(const std::vector<unsigned char>& buffer) {
    const Json entry = Parse(buffer);
    m_email = entry["address"].string_value();
    m_title = entry["title"].string_value();
    if (const auto at = m_email.rfind('@'); m_title.empty() && at != m_email.npos)
        m_title = m_email.substr(0, at);
    // Comes after the fallback, so that a title made from the address is tested as well.
    if (NamesReader(m_title))
        m_title = m_email;
}

void EMailAddressMetaInfo::GetBuffer(std::vector<unsigned char>& out) const {
    const std::string text = ToText(*this);
    out.assign(text.begin(), text.end());
}

EMailAddressMetaInfoList::EMailAddressMetaInfoList(const std::vector<unsigned char>& buffer) {
    const Json list = Parse(buffer);
    for (const Json& entry : list.array_items())
        Add(entry["address"].string_value(), entry["title"].string_value());
}

void EMailAddressMetaInfoList::Add(const std::string& email, const std::string& title) {
    m_list.push_back(boost::make_shared<EMailAddressMetaInfo>(email, title));
}

void EMailAddressMetaInfoList::GetBuffer(std::vector<unsigned char>& out) const {
    std::string text = "[";
    // A size of 1 means that only the bracket is there, so the first entry gets no comma. An empty
    // list becomes "[]".
    for (const auto& entry : m_list)
        text += (text.size() > 1 ? ", " : "") + ToText(*entry);
    text += "]";
    out.assign(text.begin(), text.end());
}

} // namespace Varnu::PluginNS::EMailNS
