#pragma once

#include <functional>

namespace Mailwire {

// Runs `run` on a thread with a stack that deeply nested replies can't exhaust. Before the library unloads,
// `stop` is called and the thread joined.
void StartThread(std::function<void()> run, std::function<void()> stop);

} // namespace Mailwire
