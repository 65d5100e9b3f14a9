/*
 * Builds page addresses piece by piece and, on top of that, the address of the page with the mails
 * exchanged with some correspondents. Add appends one key with its value and returns the builder,
 * so calls chain, and Get converts the UTF-8 text to a wide string. CorrespondentPage makes a new
 * session id, puts it into such an address and returns both.
 */
#include "Postwerk/email/page/PageAddress.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "Postwerk/avatar/AvatarStore.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/helper/ProgramLanguage.h"

#include <boost/algorithm/string.hpp>
#include <map>
#include <set>

namespace Varnu::UI {

CPageAddress::CPageAddress(const std::string& page) : m_address("zorvan://render/" + page) {}

CPageAddress& CPageAddress::Add(const char* key, const std::string& value) {
    // The percent sign goes first, or it would also hit the signs that the next two lines put in:
    // "5%+" becomes "5%25+" and then "5%25%2B".
    std::string escaped = boost::replace_all_copy(value, "%", "%25");
    boost::replace_all(escaped, "#", "%23");
    boost::replace_all(escaped, "+", "%2B");
    m_address += m_address.find('?') == std::string::npos ? '?' : '&';
    // The parentheses make a std::string first; key + '=' alone would move the pointer.
    m_address += key + ('=' + CWebURLEncoder::EncodeEx(escaped, true));
    return *this;
}

CPageAddress& CPageAddress::AddLocale() {
    return Add("locale", ProgramLanguage::Get());
}

CPageAddress& CPageAddress::AddSession(const std::string& sessionId, CEMailContext& context) {
    return Add("sessionId", sessionId)
        .AddLocale()
        .Add("myEmail", GetOwnAddress(context))
        .Add("pictures", GAvatarManagerImplInUI::GetInstance()->CountSaved());
}

std::wstring CPageAddress::Get() const {
    return CCodecConvertHelper::Utf8ToUnicode(m_address);
}

session_page_t CorrespondentPage(CEMailContext& context, const std::unordered_set<int>& addressIds) {
    const auto services = context.AppRes();
    std::vector<std::string> ids;
    std::map<std::string, std::string> people; // an address of each, by the name: one may have several
    // The set sorts the ids, so 7 and 3 give "3,7" in whatever order the hash set yields them.
    // Where a name has several addresses, emplace keeps the first one found, that of the lowest
    // id.
    for (const int id : std::set(addressIds.begin(), addressIds.end())) {
        ids.push_back(std::to_string(id));
        if (const auto person = services ? services->EMailAddressManager()->GetEMailAddressById(id) : nullptr)
            people.emplace(person->GetDisplayName(), person->GetEMail());
    }
    const std::string sessionId = UUIDHelper::RandomOne() + '_' + boost::join(ids, "_");
    CPageAddress page("useremail");
    page.Add("addressId", boost::join(ids, ",")).AddSession(sessionId, context);
    if (people.size() == 1) // whose page it is; a category has no heading
        page.Add("nickName", people.begin()->first).Add("address", people.begin()->second);
    return {sessionId, page.Get()};
}

} // namespace Varnu::UI
