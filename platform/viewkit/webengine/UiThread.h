#pragma once

#include <functional>

namespace Viewkit {

// Runs the function on the UI thread: at once when called there, else as a task. From any thread, at any
// time.
void OnUiThread(std::function<void()> function);

} // namespace Viewkit
