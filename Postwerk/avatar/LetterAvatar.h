#pragma once

#include <string>

// What stands for a person without a picture, the same in windows and pages.
namespace Varnu::LetterAvatar {

// The capital first letter of the name, or of the address where there is no name.
std::wstring LetterOf(const std::string& name, const std::string& address);
// The look's colour behind this letter: "avatar_1" to "avatar_6".
std::string ColorOf(const std::wstring& letter);

} // namespace Varnu::LetterAvatar
