/*
 * Tells which screen a window is on and how large that screen and its work area are. Both lookups
 * end in Give, which wraps the found screen in a new Screen object or returns false when there is
 * none.
 */
#include "platform/viewkit/Services.h"
#include "platform/viewkit/app/Application.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/window/Window.h"

#include <QGuiApplication>
#include <QScreen>

namespace Viewkit {
namespace {

ZQ::Types::ZQRect FromQt(const QRect& rect) {
    return {rect.x(), rect.y(), rect.width(), rect.height()};
}

class Screen : public CBaseMiniComImplT<Screen, ZQ::Services::INativeScreen> {
public:
    // The numbers are copied, so the object stays usable after Qt has dropped the screen, but it
    // doesn't follow later changes.
    explicit Screen(const QScreen& screen)
        : m_rect(FromQt(screen.geometry()))
        , m_workArea(FromQt(screen.availableGeometry())) {}
    ZQ::Types::ZQRect GetRect() override { return m_rect; }
    ZQ::Types::ZQRect GetWorkArea() override { return m_workArea; }

private:
    ZQ::Types::ZQRect m_rect, m_workArea;
};

class ScreenService : public ZQ::Services::INativeScreenService {
public:
    // The screen with the middle of the window; the main one when that lies outside of all.
    bool GetScreen(ZQ::UI::INativeWindow* window, ZQ::Services::INativeScreen** out) override {
        QWidget* const widget = window ? static_cast<Window*>(window)->Widget() : nullptr;
        // With two screens 1920 wide side by side, a window at x 1800 that is 400 wide has its
        // middle at 1999 and so belongs to the second.
        const QScreen* const screen =
            widget ? QGuiApplication::screenAt(widget->geometry().center()) : nullptr;
        return Give(screen ? screen : MainScreen(), out);
    }

    bool GetMainScreen(ZQ::Services::INativeScreen** out) override { return Give(MainScreen(), out); }

private:
    static const QScreen* MainScreen() {
        return Application::Get().HasQt() ? QGuiApplication::primaryScreen() : nullptr;
    }

    static bool Give(const QScreen* screen, ZQ::Services::INativeScreen** out) {
        if (!screen)
            return false;
        *out = CMiniComPointerT<ZQ::Services::INativeScreen>(new Screen(*screen)).Detach();
        return true;
    }
};

const ProvidesService<ZQ::Services::INativeScreenService, ScreenService> provider;

} // namespace
} // namespace Viewkit
