/*
 * Holds the application's main menu, puts it on the main window as a bar and runs its items by
 * key. SetMainMenu stores the menu at once but makes the bar later, from the event loop.
 * RunMenuKey works on the menu itself, so keys find their items even while there is no bar.
 */
#include "platform/viewkit/system/WindowFeature.h"

#include "platform/viewkit/app/Application.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/system/MenuBar.h"
#include "platform/viewkit/window/Window.h"

#include <QApplication>
#include <QKeySequence>

namespace Viewkit {
namespace {

const ProvidesFeature<ZQ::UI::IPlatformWindowFeature, WindowFeature> provider("IPlatformWindowFeature");
const RunsIn forget(Phase::AtEnd, [] { Eternal<WindowFeature>()->Forget(); });

Menu* AsMenu(ZQ::UI::IQueryObject* menu) {
    return static_cast<Menu*>(menu); // the toolkit makes all of them
}

// Searches depth first, an item before what lies below it. The first match ends the search, so of
// two items with the same key the later one isn't reached, even if the first is disabled.
const MenuItem* FindByKey(const MenuItem& parent, const QKeySequence& key) {
    for (const auto& item : parent.items) {
        if (!item->key.isEmpty() && QKeySequence::fromString(item->key, QKeySequence::PortableText) == key)
            return item.get();
        if (const MenuItem* found = FindByKey(*item, key))
            return found;
    }
    return nullptr;
}

} // namespace

// The main window is often set only after its menu.
void WindowFeature::SetMainMenu(ZQ::UI::IQueryObject* menu) {
    m_mainMenu = AsMenu(menu);
    // Reads the window and the menu when it runs, not when it is queued. After two quick calls
    // both runs show the latest menu, the second replacing the bar of the first.
    const auto show = [this] {
        delete m_bar;
        if (auto* window = static_cast<Window*>(Application::Get().GetMainWindow()); window && m_mainMenu)
            m_bar = new MenuBar(m_mainMenu.Get(), window->Widget());
    };
    QMetaObject::invokeMethod(qApp, show, Qt::QueuedConnection);
}

void WindowFeature::SetDockMenu(ZQ::UI::IQueryObject* menu) {
    m_dockMenu = AsMenu(menu);
}

ZQ::Types::ZQPoint WindowFeature::GetPointerPosition() {
    const QPoint position = PointerPosition();
    return {position.x(), position.y()};
}

bool WindowFeature::RunMenuKey(const QKeySequence& key) {
    if (!m_mainMenu)
        return false;
    // Elsewhere F10 is looked up like any other key.
    if (key == QKeySequence(Qt::Key_F10) && m_bar && m_bar->isVisible() && m_bar->isActiveWindow()) {
        m_bar->setActiveAction(m_bar->actions().value(0));
        return true;
    }
    // The menu may not have been open since its states last changed, and `enabled` is read from
    // them below.
    m_mainMenu->UpdateStates();
    const MenuItem* item = FindByKey(m_mainMenu->Root(), key);
    if (!item || !item->enabled)
        return false;
    m_mainMenu->Choose(item);
    return true;
}

void WindowFeature::Forget() {
    // The bar goes before the menu it shows, and its destructor gives the window its room back.
    delete m_bar;
    m_mainMenu.Reset();
    m_dockMenu.Reset();
}

} // namespace Viewkit
