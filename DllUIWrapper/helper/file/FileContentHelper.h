#pragma once

#include <string>

namespace Varnu {

// Whole plain files. Narrow paths are UTF-8. Any thread.
class FileContentHelper {
public:
    // Empty when the file can't be read.
    static std::string Load(const std::string& path);
    static std::string Load(const std::wstring& path);
    // False when the file is still the old one.
    static bool Save(const std::string& path, const std::string& content);
    static bool Save(const std::wstring& path, const std::string& content);
};

} // namespace Varnu
