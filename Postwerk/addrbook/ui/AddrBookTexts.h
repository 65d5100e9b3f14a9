#pragma once

#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/addrbook/ui/Zorvan2ABExport.h"

// The book's texts are UTF-8, those of its controls wide.
namespace Varnu::UI::AddrBook {

inline std::wstring Wide(const std::string& text) {
    return CCodecConvertHelper::Utf8ToUnicode(text);
}

inline std::string Utf8(const std::wstring& text) {
    return CCodecConvertHelper::UnicodeToUtf8(text);
}

// Both wait for the person: windows, rows and accounts may be gone when they return.
inline void Tell(const std::wstring& text) {
    IMessageBoxAction::ShowModalMessage(text);
}

inline bool Confirm(const std::wstring& question) {
    return IZorvan2ABExport::GetOrCreateZorvanExport()->GetZorvanUIPart()->ShowMessageForm(question) == 1;
}

} // namespace Varnu::UI::AddrBook
