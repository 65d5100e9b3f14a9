/*
 * Copies the toolkit's windows by index into a list of the caller's own, which stays the same when
 * windows open or close later.
 */
#include "DllUIWrapper/platform/DllApplication.h"

#include "platform/viewkit/Window.h"

namespace Varnu {

std::vector<CMiniComPointerT<ZQ::UI::INativeWindow>> CDllApplication::GetWindows() {
    auto* const application = GetApplication();
    std::vector<CMiniComPointerT<ZQ::UI::INativeWindow>> windows;
    for (int i = 0; i < application->GetWindowCount(); ++i)
        windows.emplace_back(application->GetWindow(i));
    return windows;
}

} // namespace Varnu
