#include "LinguaPack/LanguageManager.h"

#include "LinguaPack/LanguagePackage.h"

namespace Varnu::LangNS {

CLanguageManager::CLanguageManager() {
    boost::property_tree::ptree document = ReadLanguageFile("languages");
    XmlNS::CXmlSerializer root(&document, "languages");
    CLanguageListConfig list;
    list.LoadFrom(&root, true);
    m_languages = std::move(list.languages);
}

} // namespace Varnu::LangNS
