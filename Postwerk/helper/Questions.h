#pragma once

#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/helper/LangUtils.h"

// Message boxes that wait for the person. Other tasks run meanwhile: windows, rows and accounts may be gone
// when they return. UI thread.
namespace Varnu {

inline bool Confirm(const std::wstring& question) {
    return UI::IMessageBoxAction::ShowModalMessageYesNo(question) == 1;
}

inline bool Confirm(const char* textId) {
    return Confirm(LangUtils::GetMText(textId));
}

inline void Inform(const char* textId) {
    UI::IMessageBoxAction::ShowMessage(LangUtils::GetMText(textId));
}

} // namespace Varnu
