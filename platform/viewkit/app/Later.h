#pragma once

#include <functional>

namespace Viewkit {

// Runs the step from the event loop that runs now, once the callbacks that it is in have returned; never from
// a loop nested in them. After the end of Qt it runs at once.
void Later(std::function<void()> step);
void RunLater(); // what may run now; for the end of the program and for tests, which have no loop around them

} // namespace Viewkit
