#pragma once

#include <map>
#include <mutex>
#include <string>

namespace Varnu {

// The texts of one language. Any thread. Texts are never taken back, so references to them stay valid.
class CMultiLang {
public:
    explicit CMultiLang(const std::string& code);
    const std::wstring& GetText(const std::string& id); // a missing id is its own text

private:
    std::mutex m_mutex;
    std::map<std::string, std::wstring> m_texts;
};

} // namespace Varnu
