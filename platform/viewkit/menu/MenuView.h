#pragma once

#include "platform/viewkit/menu/Menu.h"

class QMenu;

namespace Viewkit {

// Titles show as they are: Qt would take "&" for a mnemonic and a tab for the start of a shortcut.
QString ShownTitle(const std::wstring& title);

// Fills one of Qt's menus with what `source` holds now. `choose` hears of the item that is picked.
void FillMenu(QMenu& target, const MenuItem& source, const std::function<void(const MenuItem*)>& choose);

} // namespace Viewkit
