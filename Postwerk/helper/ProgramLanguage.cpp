#include "Postwerk/helper/ProgramLanguage.h"

#include "DllUIWrapper/helper/LangUtils.h"

namespace Varnu::ProgramLanguage {

const std::string& Get() {
    static const std::string language = LangUtils::GetCurrentLanguage();
    return language;
}

bool Choose(const std::string& code) {
    Get(); // nobody may have asked for it so far
    CSingletonSupportT<PlatformMLanguage>::GetInstance()->SetLanguage(code);
    return code == LangUtils::GetCurrentLanguage();
}

} // namespace Varnu::ProgramLanguage
