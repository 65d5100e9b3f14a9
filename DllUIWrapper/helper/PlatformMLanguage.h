#pragma once

#include "LinguaPack/MultiLangLib.h"

#include <string>

// This library's client of the language component, a singleton. Any thread.
class PlatformMLanguage {
public:
    PlatformMLanguage();

    const wchar_t* GetText(const std::string& id);
    std::string GetCurrentLanguage();
    void SetLanguage(const std::string& code);

private:
    CMiniComPointerT<IMultiLangLib> m_texts;
};
