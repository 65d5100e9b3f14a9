#pragma once

#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/addrbook/ui/Zorvan2ABExport.h"

namespace Varnu::UI::AddrBook {

// Both wait for the person: windows, rows and accounts may be gone when they return.
inline void Tell(const std::wstring& text) {
    IMessageBoxAction::ShowModalMessage(text);
}

inline bool Confirm(const std::wstring& question) {
    return IZorvan2ABExport::GetOrCreateZorvanExport()->GetZorvanUIPart()->ShowMessageForm(question) == 1;
}

} // namespace Varnu::UI::AddrBook
