#pragma once

#include <string>

namespace Varnu::ICNS {

// Turn the value of a line into the text that it stands for, in place.
class CalStringUtils {
public:
    static void RemoveRN(std::string& text);
    static void RemoveRNAndMailTo(std::string& text); // an address without its "mailto:"
};

} // namespace Varnu::ICNS
