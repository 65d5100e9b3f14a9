#pragma once

#include <string>

namespace Varnu {

// Whole groups of four only; empty for a text that is no Base64. Any thread.
std::string DecodeBase64(const std::string& text);

} // namespace Varnu
