#include "LinguaPack/MultiLangManager.h"

#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"

namespace Varnu::LangNS {

namespace {
std::wstring CodeFile() {
    return CGlobalPathManager::GetAppFolderFile("lang");
}
} // namespace

MultiLangManager::MultiLangManager() {
    const std::string code = FileContentHelper::Load(CodeFile());
    m_current = &*m_codes.insert(code.empty() ? "cn" : code).first;
}

const std::wstring& MultiLangManager::GetText(const std::string& id) {
    std::call_once(m_loaded, [this] {
        m_texts = std::make_unique<CMultiLang>(GetLanguage());
        m_hasTexts = true;
    });
    return m_texts->GetText(id);
}

const wchar_t* MultiLangManager::GetString(const char* id) {
    return GetText(id).c_str();
}

void MultiLangManager::ChangeLanguage(const std::string& code) {
    const std::lock_guard lock(m_mutex);
    if (code == GetLanguage())
        return;
    // Before the first text the choice still counts for this run.
    if (FileContentHelper::Save(CodeFile(), code) || !m_hasTexts)
        m_current = &*m_codes.insert(code).first;
}

} // namespace Varnu::LangNS
