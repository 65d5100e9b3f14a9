#pragma once

#include <string>

// The language that the program speaks until it ends. What the person chooses meanwhile shows after a
// restart, in windows, pages and mails alike. Any thread.
namespace Varnu::ProgramLanguage {

const std::string& Get();
// False when the choice could not be stored.
bool Choose(const std::string& code);

} // namespace Varnu::ProgramLanguage
