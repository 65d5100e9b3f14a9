/*
 * Builds the main menu's bar and fills each drop-down anew when it opens. The constructor adds an
 * empty QMenu for each root item; OnOpening finds the item by its position in the bar and has
 * FillMenu fill the menu, whose picks go to Menu::Choose. Moving along the bar counts as one
 * opening, so WillOpen and DidClose come once for the whole stay.
 */
#include "platform/viewkit/system/MenuBar.h"

#include "platform/viewkit/layout/Arrange.h"
#include "platform/viewkit/menu/MenuView.h"

#include <QApplication>
#include <QKeyEvent>

namespace Viewkit {

MenuBar::MenuBar(Menu* menu, QWidget* window) : QMenuBar(window), m_menu(menu) {
    for (const auto& item : menu->Root().items) {
        QMenu* shown = addMenu(ShownTitle(item->title));
        connect(shown, &QMenu::aboutToShow, this, [this, shown] { OnOpening(*shown); });
        // Queued, so that OnClosing runs after a neighbouring menu has had time to open. It then
        // sees an active popup and leaves m_isOpen as it is.
        connect(shown, &QMenu::aboutToHide, this, &MenuBar::OnClosing, Qt::QueuedConnection);
    }
    window->installEventFilter(this);
    SetRoom(isNativeMenuBar() ? 0 : sizeHint().height());
    setGeometry(0, 0, window->width(), m_room);
    show();
}

MenuBar::~MenuBar() {
    SetRoom(0);
}

// Keeps the top of the window free for the bar.
void MenuBar::SetRoom(int height) {
    if (auto* area = dynamic_cast<PanelWidget*>(parentWidget())) {
        // Only the difference is added: going from 0 to 24 adds 24, and SetRoom(0) takes the same
        // 24 away, so other padding stays.
        area->arrangement.padding += QMargins(0, height - m_room, 0, 0);
        area->updateGeometry();
        QApplication::postEvent(area, new QEvent(QEvent::LayoutRequest));
    }
    m_room = height;
}

bool MenuBar::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Resize)
        setGeometry(0, 0, parentWidget()->width(), m_room);
    return false;
}

void MenuBar::OnOpening(QMenu& shown) {
    if (!std::exchange(m_isOpen, true))
        m_menu->WillOpen();
    // clear() doesn't delete submenus, which would pile up with each opening.
    qDeleteAll(shown.findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
    shown.clear();
    const auto position = std::size_t(actions().indexOf(shown.menuAction()));
    if (position < m_menu->Root().items.size())
        FillMenu(shown, *m_menu->Root().items[position],
                 [this](const MenuItem* item) { m_menu->Choose(item); });
}

void MenuBar::OnClosing() {
    if (QApplication::activePopupWidget() || !std::exchange(m_isOpen, false))
        return;
    m_menu->DidClose();
    // After Escape the bar would keep the keyboard, also from a click on what doesn't take it.
    if (hasFocus()) {
        QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
        keyPressEvent(&escape);
    }
}

} // namespace Viewkit
