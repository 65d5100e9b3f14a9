#include "Postwerk/account/EMailUserToken.h"

#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/cipher/TeaHelper.h"

namespace Varnu {
namespace {

CTeaHelper Cipher() {
    static const std::string kEMailUserTokenKey = CSystemSettings::Get("userTokenKey").string_value();
    CTeaHelper cipher;
    cipher.SetKey(kEMailUserTokenKey);
    return cipher;
}

} // namespace

std::string CEMailUserToken::Encrypt(const std::string& plain) {
    std::string token;
    Cipher().Encrypt(plain, token);
    return token;
}

bool CEMailUserToken::Decrypt(const std::string& token, std::string& plain) {
    return Cipher().Decrypt(token, plain);
}

} // namespace Varnu
