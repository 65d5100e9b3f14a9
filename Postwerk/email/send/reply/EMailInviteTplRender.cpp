/*
 * Builds the HTML body of an invitation mail by filling a template's named places with the values
 * at hand. SetInfo has to come before GetResult, which would otherwise fill in empty strings.
 */
#include "Postwerk/email/send/reply/EMailInviteTplRender.h"

#include "Postwerk/account/EMailUserToken.h"
#include "Postwerk/helper/EMailTplManager.h"
#include "Postwerk/helper/HtmlRenderHelper.h"

#include <boost/algorithm/hex.hpp>

namespace Varnu::PluginNS {

void CEMailInviteTplRender::SetInfo(int userId, const std::string& nickName, const std::string& inviteTime,
                                    const std::string& signature, const std::string& email) {
    m_nickName = nickName;
    m_inviteTime = inviteTime;
    m_signature = signature;
    m_email = email;
    // The encrypted bytes may have any value, so they go into the page as hexadecimal digits, two
    // for each byte.
    m_userToken = boost::algorithm::hex_lower(CEMailUserToken::Encrypt(std::to_string(userId)));
}

std::string CEMailInviteTplRender::GetResult() const {
    // Made on the first call and shared by the later ones; the values go into a section of their
    // own for each call.
    static const CHtmlRenderHelper renderer(CEMailTplManager::GetInstance()->GetInviteEMailTpl());
    const auto values = renderer.CreateSection();
    values->SetValue("NICK_NAME", m_nickName);
    values->SetValue("INVITE_TIME", m_inviteTime);
    values->SetValue("USER_SIGNATURE", m_signature);
    values->SetValue("USER_TOKEN", m_userToken);
    values->SetValue("USER_EMAIL", m_email);
    std::string body;
    renderer.GetResult(body, values);
    return body;
}

} // namespace Varnu::PluginNS
