#pragma once

#include <string>
#include <string_view>

namespace Mailwire {

// What people take a character for; often itself. UTF-8.
std::string LookOf(std::string_view character);

// What the letters of a text are, each added once.
struct Letters {
    bool areLatin = false;
    bool areFalse = false; // they pass for Latin ones
    bool areOthers = false;
    bool areSmall = false;
    bool areRare = false; // beyond the letters of Slavic names

    void Add(std::string_view letter);
};

} // namespace Mailwire
