#pragma once

namespace Viewkit {

// From now on the system's request to end (a logout, Ctrl+C in a terminal) is a quit request. A second one
// ends the process at once.
void HearQuitSignals();

} // namespace Viewkit
