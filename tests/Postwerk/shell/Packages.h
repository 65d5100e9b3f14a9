/*
 * Builds package files in which tests put their own plug-ins and themes.
 */
#pragma once

#include "DllUIWrapper/helper/file/VarnuFileSystem.h"

#include <filesystem>
#include <map>
#include <string>

// Writes a package with these entries.
inline void WritePackage(const std::filesystem::path& path,
                         const std::map<std::string, std::string>& entries) {
    // Package.Create gets a folder that exists; folders already there are no error.
    std::filesystem::create_directories(path.parent_path());
    Varnu::ThirdP::CVarnuFileSystem package;
    package.Create(path.wstring());
    // The size is passed along, so pictures with zero bytes are stored whole.
    for (const auto& [name, content] : entries)
        package.Add(name, "", content.data(), int(content.size()));
}
