/*
 * Enciphers and deciphers texts with a key from the settings. Each call reads the key into a
 * cipher of its own, whose destructor wipes the expanded keys, so calls share no cipher state.
 */
#include "DllUIWrapper/helper/cipher/ProtectDataHelper.h"

#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/cipher/AesCbc256Cpp.h"

namespace Varnu {

namespace {

// Without its key nothing is protected.
bool SetKey(CAesCbc256Cpp& cipher) {
    const std::string& key = CSystemSettings::Get("protectDataKey").string_value();
    cipher.SetKey(key);
    return !key.empty();
}

} // namespace

bool CProtectDataHelper::Protect(const std::string& plain, std::string& out) {
    CAesCbc256Cpp cipher;
    if (!SetKey(cipher))
        return false;
    cipher.Encrypt(plain, out);
    return true;
}

std::string CProtectDataHelper::Protect(const std::string& plain) {
    std::string out;
    // The result can be dropped, as `out` stays empty without a key.
    Protect(plain, out);
    return out;
}

bool CProtectDataHelper::Unprotect(const std::string& text, std::string& out) {
    CAesCbc256Cpp cipher;
    if (!SetKey(cipher))
        return false;
    // True means only that there was a key: damaged text may append nothing.
    cipher.Decrypt(text, out);
    return true;
}

std::string CProtectDataHelper::Unprotect(const std::string& text) {
    std::string out;
    Unprotect(text, out);
    return out;
}

} // namespace Varnu
