#include "LinguaPack/MultiLang.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "LinguaPack/LanguageFile.h"
#include "LinguaPack/LanguagePackage.h"

namespace Varnu {

CMultiLang::CMultiLang(const std::string& code) {
    boost::property_tree::ptree document = LangNS::ReadLanguageFile(code);
    XmlNS::CXmlSerializer root(&document, "file");
    CMultiLanguageFile file;
    file.LoadFrom(&root, true);
    for (const auto& item : file.strings.items)
        m_texts[item->id] = CCodecConvertHelper::Utf8ToUnicode(item->value);
}

const std::wstring& CMultiLang::GetText(const std::string& id) {
    const std::lock_guard lock(m_mutex);
    auto found = m_texts.find(id);
    if (found == m_texts.end())
        found = m_texts.emplace(id, CCodecConvertHelper::Utf8ToUnicode(id)).first;
    return found->second;
}

} // namespace Varnu
