#pragma once

#include <optional>

namespace Viewkit {

// Whether the person likes it dark, if the desktop tells so at once: the first window must not flash in the
// wrong look. A slower answer, and later changes, reach the look by themselves.
std::optional<bool> DesktopIsDark();

} // namespace Viewkit
