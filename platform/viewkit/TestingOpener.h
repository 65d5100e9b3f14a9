#pragma once

#include "kernel/Export.h"

#include <functional>
#include <string>

namespace ZQ::Testing {

// Gets the addresses, and the paths of the files, that the desktop would be asked to open. An empty function
// leaves them to the desktop again.
ZORVAN_API void SetOpener(std::function<void(const std::string& addressOrPath)> opener);

} // namespace ZQ::Testing
