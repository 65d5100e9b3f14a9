#pragma once

#include "LinguaPack/MultiLang.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <set>
#include <string>

namespace Varnu::LangNS {

// The person's language, a singleton. Any thread. Texts stay in the language in which the first one was asked
// for; a new language shows when the program starts again.
class MultiLangManager {
public:
    MultiLangManager();
    virtual ~MultiLangManager() = default;

    const std::wstring& GetText(const std::string& id);
    virtual const wchar_t* GetString(const char* id);
    const std::string& GetLanguage() const { return *m_current; }
    void ChangeLanguage(const std::string& code); // for nothing when it can't be stored

private:
    std::mutex m_mutex;
    std::set<std::string> m_codes; // all of this run, since callers keep pointers to them
    std::atomic<const std::string*> m_current;
    std::once_flag m_loaded;
    std::unique_ptr<CMultiLang> m_texts;
    std::atomic_bool m_hasTexts = false;
};

} // namespace Varnu::LangNS
