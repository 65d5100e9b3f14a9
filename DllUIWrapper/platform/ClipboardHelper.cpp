#include "DllUIWrapper/platform/ClipboardHelper.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "platform/viewkit/Exchange.h"

namespace Varnu {

void ClipboardHelper::SetText(const std::wstring& text) {
    if (auto* clipboard = CDllApplication::GetServices()->GetClipboardService())
        clipboard->SetText(text.c_str());
}

} // namespace Varnu
