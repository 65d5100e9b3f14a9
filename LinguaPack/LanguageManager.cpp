#include "LinguaPack/LanguageManager.h"

#include "LinguaPack/LanguagePackage.h"
#include "LinguaPack/MultiLang.h"

namespace Varnu::LangNS {

CLanguageManager::CLanguageManager() {
    boost::property_tree::ptree document = ReadLanguageFile("languages");
    XmlNS::CXmlSerializer root(&document, "languages");
    CLanguageListConfig list;
    list.LoadFrom(&root, true);
    m_languages = std::move(list.languages);
}

std::vector<std::wstring> CLanguageManager::ListTexts(const std::string& id) const {
    std::vector<std::wstring> texts;
    for (const auto& language : m_languages)
        texts.push_back(CMultiLang(language->file).GetText(id));
    return texts;
}

} // namespace Varnu::LangNS
