#pragma once

#include "kernel/Export.h"

namespace ZQ::Testing {

// As if nobody had touched the program for hours, until the next input.
ZORVAN_API void LeaveTheDesk();

} // namespace ZQ::Testing
