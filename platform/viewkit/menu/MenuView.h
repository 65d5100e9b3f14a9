#pragma once

#include "platform/viewkit/menu/Menu.h"

class QMenu;

namespace Viewkit {

// Fills one of Qt's menus with what `source` holds now. `choose` hears of the item that is picked.
void FillMenu(QMenu& target, const MenuItem& source, const std::function<void(const MenuItem*)>& choose);

} // namespace Viewkit
