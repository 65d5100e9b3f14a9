#pragma once

#include <string>

namespace Mailwire {

// Between folder names in UTF-8 and the modified UTF-7 of IMAP. What isn't UTF-8 or modified UTF-7 is made
// valid or kept as it is.
std::string EncodeFolderName(const std::string& name);
std::string DecodeFolderName(const std::string& rawName);

} // namespace Mailwire
