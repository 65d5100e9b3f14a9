/*
 * Shows a Menu as a QMenu made for one opening. Open lets the program prepare the items through
 * WillOpen, copies them with FillMenu, places the result and returns while it is still on the
 * screen. A choice goes back through Menu::Choose, and hiding leads to DidClose and the end of the
 * QMenu.
 */
#include "platform/viewkit/menu/MenuView.h"

#include "platform/viewkit/app/Later.h"
#include "platform/viewkit/image/Image.h"
#include "platform/viewkit/input/Input.h"

#include <QApplication>
#include <QCursor>
#include <QMenu>
#include <QPixmap>
#include <QPointer>
#include <QScreen>

namespace Viewkit {
namespace {

// Below the control, or beside it where the list has no room. Qt would lay a long one above the mouse, and
// scrolls for as long as that is there.
QPoint PlaceOfList(const QRect& control, int height) {
    const QScreen* const screen = QGuiApplication::screenAt(control.center());
    const QRect room = (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry();
    // With the control's bottom at 119 and a list of 300 pixels, 419 must lie above the end of the
    // room; the list then starts at 120. bottom() and right() are the last pixels inside, hence
    // the 1.
    return control.bottom() + height < room.bottom() ? control.bottomLeft() + QPoint(0, 1)
                                                     : control.topRight() + QPoint(1, 0);
}

} // namespace

QString ShownTitle(const std::wstring& title) {
    // Qt takes a single "&" for the mark of a shortcut letter, and a tab for the start of the key
    // column.
    return QString::fromStdWString(title).replace('&', "&&").replace('\t', ' ');
}

void FillMenu(QMenu& target, const MenuItem& source, const std::function<void(const MenuItem*)>& choose) {
    for (const auto& owned : source.items) {
        const MenuItem* item = owned.get();
        if (item->line) {
            target.addSeparator();
            continue;
        }
        QMenu* below = item->items.empty() ? nullptr : target.addMenu(ShownTitle(item->title));
        QAction* action = below ? below->menuAction() : target.addAction(ShownTitle(item->title));
        // By this address Open() finds the action to begin at.
        action->setData(QVariant::fromValue<const void*>(item));
        action->setEnabled(item->enabled);
        // Checkable first, for setChecked() is ignored without it.
        action->setCheckable(item->checked);
        action->setChecked(item->checked);
        if (item->icon && item->iconVisible)
            action->setIcon(QPixmap::fromImage(PixelsOf(item->icon.Get())));
        action->setShortcutContext(Qt::WidgetShortcut); // the key only shows here; it works in every window
        if (!item->key.isEmpty())
            action->setShortcut(QKeySequence::fromString(item->key, QKeySequence::PortableText));
        if (below)
            FillMenu(*below, *item, choose);
        else
            QObject::connect(action, &QAction::triggered, &target, [choose, item] { choose(item); });
    }
}

void Menu::Popup(int x, int y) {
    Open({.place = {x, y}});
}

void Menu::PopupAtClick() {
    Open({.place = PointerPosition()});
}

void Menu::Open(const Opening& opening) {
    // Held here and by the handlers, so the menu object lives as long as the QMenu, even if a
    // callback lets go of it.
    const CMiniComPointerT<Menu> self(this);
    WillOpen();
    auto* shown = new QMenu;
    FillMenu(*shown, m_root,
             [self, picked = opening.picked](const MenuItem* item) { self->Choose(item, picked); });
    // isEmpty() does not count separators, so a menu of lines alone is not shown either.
    // DidClose() still answers the WillOpen() above.
    if (shown->isEmpty()) {
        delete shown;
        DidClose();
        return;
    }
    const QPointer<QWidget> below = QApplication::widgetAt(QCursor::pos());
    QObject::connect(shown, &QMenu::aboutToHide, shown, [self, shown, below] {
        self->DidClose();
        // Not deleted at once: its own signal is still running, and `triggered` may follow the
        // hiding.
        shown->deleteLater();
        Later([below] {
            if (below)
                below->update(); // it still looks as if the pointer was over it
        });
    });
    const bool isList = !opening.control.isEmpty();
    if (isList) {
        shown->setMinimumWidth(opening.control.width());
        shown->setStyleSheet("QMenu { menu-scrollable: 1 }");
    }
    shown->popup(isList ? PlaceOfList(opening.control, shown->sizeHint().height()) : opening.place);
    for (QAction* const action : shown->actions())
        if (opening.current >= 0 && action->data().value<const void*>() == At(opening.current))
            shown->setActiveAction(action);
}

} // namespace Viewkit
