/*
 * Reaches the system clipboard through the toolkit's service and reports a source program that
 * doesn't answer.
 */
#include "DllUIWrapper/platform/ClipboardHelper.h"

#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Exchange.h"

namespace Varnu {

void ClipboardHelper::SetText(const std::wstring& text) {
    if (auto* clipboard = CDllApplication::GetServices()->GetClipboardService())
        clipboard->SetText(text.c_str());
}

bool ClipboardHelper::IsSilent() {
    auto* const clipboard = CDllApplication::GetServices()->GetClipboardService();
    // Without a clipboard service the result is false and no message appears; SetText does nothing
    // then.
    const bool isSilent = clipboard && clipboard->IsSilent();
    if (isSilent)
        UI::Dlg::CToastDialog::ShowMessage(
            LangUtils::GetMText("The program that it was copied from doesn't answer."));
    return isSilent;
}

} // namespace Varnu
