#pragma once

#include "LinguaPack/LanguageFile.h"
#include "kernel/Export.h"

namespace Varnu::LangNS {

// The languages that a person can choose, in the order of the list. A singleton, read once.
class ZORVAN_API CLanguageManager {
public:
    CLanguageManager();
    std::vector<std::wstring> ListTexts(const std::string& id) const; // in each of them
    std::vector<boost::shared_ptr<CLanguagItem>> m_languages;
};

} // namespace Varnu::LangNS
