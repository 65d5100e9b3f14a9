#pragma once

#include "platform/viewkit/menu/Menu.h"

#include <QMenuBar>

namespace Viewkit {

// The main menu at the top of the main window, or in the desktop's own place for it.
class MenuBar : public QMenuBar {
public:
    MenuBar(Menu* menu, QWidget* window);
    ~MenuBar() override;

private:
    void SetRoom(int height);
    void OnOpening(QMenu& shown);
    void OnClosing();
    bool eventFilter(QObject* window, QEvent* event) override;

    const CMiniComPointerT<Menu> m_menu;
    int m_room = 0;
    bool m_isOpen = false; // from the first menu until the last one closes
};

} // namespace Viewkit
