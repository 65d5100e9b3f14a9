#include "Postwerk/email/store/EMailAddressMetaInfo.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS::EMailNS {
namespace {

using json11::Json;

Json Parse(const std::vector<unsigned char>& buffer) {
    return json11::ParseOrNull(std::string(buffer.begin(), buffer.end()));
}

void Write(const Json& value, std::vector<unsigned char>& out) {
    const std::string text = value.dump();
    out.assign(text.begin(), text.end());
}

Json ToJson(const EMailAddressMetaInfo& entry) {
    return Json::object{{"address", entry.GetEMail()}, {"title", entry.GetTitle()}};
}

} // namespace

EMailAddressMetaInfo::EMailAddressMetaInfo(const std::vector<unsigned char>& buffer) {
    const Json entry = Parse(buffer);
    m_email = entry["address"].string_value();
    m_title = entry["title"].string_value();
    if (const auto at = m_email.rfind('@'); m_title.empty() && at != m_email.npos)
        m_title = m_email.substr(0, at);
    static const std::string reader = Utf8(LangUtils::GetMText("me"));
    if (AsciiText::Lower(m_title) == reader) // whom the program calls so
        m_title = m_email;
}

void EMailAddressMetaInfo::GetBuffer(std::vector<unsigned char>& out) const {
    Write(ToJson(*this), out);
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
    Json::array list;
    for (const auto& entry : m_list)
        list.push_back(ToJson(*entry));
    Write(std::move(list), out);
}

} // namespace Varnu::PluginNS::EMailNS
