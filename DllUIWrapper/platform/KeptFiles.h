#pragma once

#include <string>

namespace Varnu {

// The files that drafts and signatures refer to. They lie in the program's own temporary folder, which
// outlives a restart, and none ever replaces another. Each answers the new path, or nothing when the file
// could not be written. UI thread.
class CKeptFiles {
public:
    // A name that is taken gets a number.
    static std::wstring Store(const std::string& name, const std::string& content);
    // Keeps the name. The same source within one second gives the same copy.
    static std::wstring Copy(const std::wstring& source);

    static bool IsKept(const std::wstring& path);
};

} // namespace Varnu
