#pragma once

#include "DllUIWrapper/controls/ImageView.h"

namespace Varnu::UI {

// Shows the desktop's icon for the type of that file, or our own where the desktop has none.
void ShowFileIcon(CImageView& view, const std::string& fileName);

} // namespace Varnu::UI
