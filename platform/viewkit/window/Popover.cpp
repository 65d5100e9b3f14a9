/*
 * Registers the class "popover", whose object shows a window as a popover, with or without the
 * keyboard, and closes it once the window that was active then is destroyed.
 */
#include "platform/viewkit/Popover.h"

#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/window/Window.h"

#include <QApplication>

#include <cstring>

namespace Viewkit {
namespace {

class Popover : public CBaseMiniComImplT<Popover, ZQ::UI::IQueryObject>, public ZQ::UI::IPopoverAction {
public:
    void* GetAction(const char* name) override {
        return std::strcmp(name, "IPopoverAction") == 0 ? static_cast<ZQ::UI::IPopoverAction*>(this)
                                                        : nullptr;
    }

    void Popup(ZQ::UI::INativeWindow* window, bool activate) override {
        if (!window)
            return;
        auto* const popover = static_cast<Window*>(window);
        popover->SetPopover(true);
        // Queued, so that Close runs from the event loop and not amid the opener's destruction. If
        // the popover goes first, the connection goes with it.
        if (const QWidget* const opener = QApplication::activeWindow()) // which a key may close
            QObject::connect(
                opener, &QObject::destroyed, popover, [popover] { popover->Close(1); }, Qt::QueuedConnection);
        // Has to precede Show, which reads this setting.
        window->SetEnableActivate(activate);
        window->Show();
    }
};

const ProvidesClass popover("popover", []() -> ZQ::UI::IQueryObject* { return new Popover; });

} // namespace
} // namespace Viewkit
