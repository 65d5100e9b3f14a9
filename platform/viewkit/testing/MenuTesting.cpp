#include "platform/viewkit/testing/Mouse.h"

#include <QApplication>
#include <QMenu>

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
    PressAndRelease(menu, menu->actionGeometry(*item).center(), 1, Button::Left, 0);
    Settle();
    return true;
}

} // namespace ZQ::Testing
