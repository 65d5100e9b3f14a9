#pragma once

namespace Viewkit {

// From now on the system's request to end (a logout, Ctrl+C in a terminal) and the loss of the display end
// the program in order, without a question.
void HearQuitSignals();

} // namespace Viewkit
