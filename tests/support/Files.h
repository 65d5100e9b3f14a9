#pragma once

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

// Plain files, read and written without the program's own helpers.

// Empty when there is no such file.
inline std::string ReadFile(const std::filesystem::path& path) {
    std::ostringstream content;
    content << std::ifstream(path, std::ios::binary).rdbuf();
    return content.str();
}

// Makes its folders too.
inline void WriteFile(const std::filesystem::path& path, const std::string& content) {
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << content;
}
