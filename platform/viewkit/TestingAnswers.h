#pragma once

#include "kernel/Export.h"

namespace ZQ::Testing {

// Forgets the answers that no dialog has asked for, and what was said to the person.
ZORVAN_API void ForgetAnswers();

} // namespace ZQ::Testing
