#include "DllUIWrapper/helper/PlatformMLanguage.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "kernel/Extcore.h"

PlatformMLanguage::PlatformMLanguage()
    : m_texts(ExtcoreNS::CreateComponent<IMultiLangLib>("com.zorvan.plugin.mlanguage")) {}

const wchar_t* PlatformMLanguage::GetText(const std::string& id) {
    if (m_texts)
        return m_texts->GetText(id.c_str());
    // A program without the language library shows the ids. Callers copy the text at once.
    thread_local std::wstring text;
    text = Varnu::CCodecConvertHelper::Utf8ToUnicode(id);
    return text.c_str();
}

std::string PlatformMLanguage::GetCurrentLanguage() {
    return m_texts ? m_texts->GetCurrentLanguage() : "";
}

void PlatformMLanguage::SetLanguage(const std::string& code) {
    if (m_texts)
        m_texts->SetLanguage(code.c_str());
}
