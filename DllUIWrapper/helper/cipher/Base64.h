#pragma once

#include <string>

namespace Varnu {

std::string EncodeBase64(const std::string& bytes);
// Whole groups of four only; empty for a text that is no Base64. Any thread.
std::string DecodeBase64(const std::string& text);

} // namespace Varnu
