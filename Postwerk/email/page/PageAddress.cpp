#include "Postwerk/email/page/PageAddress.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/helper/ProgramLanguage.h"

#include <boost/algorithm/string.hpp>

namespace Varnu::UI {

CPageAddress::CPageAddress(const std::string& page) : m_address("zorvan://render/" + page) {}

CPageAddress& CPageAddress::Add(const char* key, const std::string& value) {
    std::string escaped = boost::replace_all_copy(value, "%", "%25");
    boost::replace_all(escaped, "#", "%23");
    boost::replace_all(escaped, "+", "%2B");
    m_address += m_address.find('?') == std::string::npos ? '?' : '&';
    m_address += key + ('=' + CWebURLEncoder::EncodeEx(escaped, true));
    return *this;
}

CPageAddress& CPageAddress::AddLocale() {
    return Add("locale", ProgramLanguage::Get());
}

CPageAddress& CPageAddress::AddSession(const std::string& sessionId, CEMailContext& context) {
    return Add("sessionId", sessionId).AddLocale().Add("myEmail", GetOwnAddress(context));
}

std::wstring CPageAddress::Get() const {
    return CCodecConvertHelper::Utf8ToUnicode(m_address);
}

session_page_t CorrespondentPage(CEMailContext& context, const std::unordered_set<int>& addressIds) {
    std::vector<std::string> ids;
    for (const int id : addressIds)
        ids.push_back(std::to_string(id));
    const std::string sessionId = UUIDHelper::RandomOne() + '_' + boost::join(ids, "_");
    CPageAddress page("useremail");
    page.Add("addressId", boost::join(ids, ",")).AddSession(sessionId, context);
    // For the page's heading.
    const auto services = addressIds.empty() ? nullptr : context.AppRes();
    if (const auto person =
            services ? services->EMailAddressManager()->GetEMailAddressById(std::ranges::min(addressIds))
                     : nullptr)
        page.Add("nickName", person->GetDisplayName()).Add("address", person->GetEMail());
    return {sessionId, page.Get()};
}

} // namespace Varnu::UI
