#pragma once

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"

#include <stdexcept>

namespace OAuth {

inline std::string TextOf(const char* textId) {
    return Varnu::CCodecConvertHelper::UnicodeToUtf8(Varnu::LangUtils::GetMText(textId));
}

// Ends a sign-in. Its text is for the person to read, and holds no token.
struct Failure : std::runtime_error {
    explicit Failure(const char* textId, const std::string& detail = {})
        : std::runtime_error(TextOf(textId) + (detail.empty() ? "" : "\n\n" + detail)) {}
};

// The provider no longer accepts the refresh token or the code.
struct InvalidGrant : Failure {
    using Failure::Failure;
};

} // namespace OAuth
