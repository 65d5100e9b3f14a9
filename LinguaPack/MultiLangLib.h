#pragma once

#include "kernel/MiniCom.h"

// The texts of the person's language, as the component "com.zorvan.plugin.mlanguage". Any thread. Everything
// that it returns stays valid until the process ends.
struct ZORVAN_API IMultiLangLib : IMiniComBase {
    virtual const wchar_t* GetText(const char* id) = 0; // a missing id is its own text
    virtual const char* GetCurrentLanguage() = 0;
    virtual void SetLanguage(const char* code) = 0; // texts follow when the program starts again
};
