#pragma once

#include <string>

namespace Varnu::FileSystemUtils {

// Reads a plain file, or an entry of a package: "/folder/web.fs@page.html". Without a slash before its last
// "@" the path is a plain file's. False when there is nothing to read. Any thread.
bool GetContent(const std::wstring& path, std::string& content);

} // namespace Varnu::FileSystemUtils
