#pragma once

#include "DllUIWrapper/helper/PlatformMLanguage.h"
#include "DllUIWrapper/helper/SingletonSupport.h"

// Texts of the person's language, by id. Any thread.
namespace Varnu::LangUtils {

// Copy the text at once. A missing id is its own text.
inline const wchar_t* GetMText(const std::string& id) {
    return CSingletonSupportT<PlatformMLanguage>::GetInstance()->GetText(id);
}

inline std::string GetCurrentLanguage() {
    return CSingletonSupportT<PlatformMLanguage>::GetInstance()->GetCurrentLanguage();
}

} // namespace Varnu::LangUtils
