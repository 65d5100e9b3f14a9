#pragma once

#include <string>

namespace Varnu::PluginNS {

// The body of the mail that asks somebody to use this program. The signature is HTML, the rest text.
class CEMailInviteTplRender {
public:
    void SetInfo(int userId, const std::string& nickName, const std::string& inviteTime,
                 const std::string& signature, const std::string& email);
    std::string GetResult() const;

    // The program doesn't call what follows.
    const std::string& GetEmail() const { return m_email; }

private:
    std::string m_nickName;
    std::string m_inviteTime;
    std::string m_signature;
    std::string m_email;
    std::string m_userToken; // in hexadecimal digits
};

} // namespace Varnu::PluginNS
