#pragma once

#include "tests/support/OutputOf.h"

#include <string>

// Lets Python read or change a file, as somebody with other tools would. `file` is its argument; gives what
// it prints.
inline std::string RunPython(const std::string& code, const std::string& file) {
    return OutputOf("/usr/bin/python3 -c '" + code + "' '" + file + "'");
}
