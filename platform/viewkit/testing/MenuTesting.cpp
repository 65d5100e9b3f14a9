#include "platform/viewkit/testing/Mouse.h"

#include <QApplication>
#include <QMenu>
#include <QPointer>

#include <algorithm>

namespace ZQ::Testing {
namespace {

QMenu* OpenMenu() {
    return qobject_cast<QMenu*>(QApplication::activePopupWidget());
}

std::wstring TitleOf(const QAction* action) {
    return action->text().replace("&&", "&").toStdWString();
}

} // namespace

std::vector<std::wstring> MenuTitles() {
    Settle();
    std::vector<std::wstring> titles;
    if (const QMenu* const menu = OpenMenu())
        for (const QAction* const action : menu->actions())
            if (!action->isSeparator())
                titles.push_back(TitleOf(action));
    return titles;
}

bool PickFromMenu(const std::wstring& title) {
    WaitFor([] { return OpenMenu() != nullptr; }); // some open only after a question to a page
    QMenu* const menu = OpenMenu();
    const QList<QAction*> actions = menu ? menu->actions() : QList<QAction*>();
    const auto item = std::ranges::find(actions, title, &TitleOf);
    if (item == actions.end() || !(*item)->isEnabled())
        return false;
    menu->setActiveAction(*item); // scrolls to it
    const QPointer<QWidget> below = QApplication::topLevelAt(menu->pos() - QPoint(0, 1));
    PressAndRelease(menu, menu->actionGeometry(*item).center(), 1, Button::Left, 0);
    Settle();
    // Without a desktop, a menu takes the keyboard from its window, and gives it back to nobody.
    if (below && !QGuiApplication::focusWindow()) {
        below->activateWindow();
        Settle();
    }
    return true;
}

} // namespace ZQ::Testing
