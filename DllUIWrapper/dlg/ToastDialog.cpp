#include "DllUIWrapper/dlg/ToastDialog.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "platform/viewkit/Dialogs.h"

namespace Varnu::UI::Dlg {

void CToastDialog::ShowMessage(const std::wstring& text) {
    UILoop::Post([text] { CDllApplication::GetServices()->GetDialogService()->Toast(text.c_str()); });
}

} // namespace Varnu::UI::Dlg
