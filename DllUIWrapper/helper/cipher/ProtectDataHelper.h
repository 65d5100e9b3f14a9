#pragma once

#include <string>

namespace Varnu {

// Keeps a text from being read at a glance, under the key that every installation has. Any thread.
class CProtectDataHelper {
public:
    // With an `out` they append to it. False, or an empty text, when the key is missing.
    static bool Protect(const std::string& plain, std::string& out);
    static std::string Protect(const std::string& plain);
    static bool Unprotect(const std::string& text, std::string& out);
    static std::string Unprotect(const std::string& text);
};

} // namespace Varnu
