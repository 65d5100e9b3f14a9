/*
 * Loads and saves whole files as strings; saving is left to CSafeFileHelper, and the wide
 * overloads only turn the path into UTF-8 for the narrow ones.
 */
#include "DllUIWrapper/helper/file/FileContentHelper.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/SafeFileHelper.h"

#include <filesystem>
#include <fstream>

namespace Varnu {

std::string FileContentHelper::Load(const std::string& path) try {
    std::string content(std::filesystem::file_size(path), '\0');
    std::ifstream file(path, std::ios::binary);
    // A file that has shrunk since its size was taken fails here, so the caller gets nothing
    // instead of content with zero bytes at its end.
    if (!file.read(content.data(), static_cast<std::streamsize>(content.size())))
        content.clear();
    return content;
} catch (const std::exception&) { // no such file, a folder, or more than the memory holds
    return {};
}

std::string FileContentHelper::Load(const std::wstring& path) {
    return Load(CCodecConvertHelper::UnicodeToUtf8(path));
}

bool FileContentHelper::Save(const std::string& path, const std::string& content) {
    return CSafeFileHelper::Write(path, content);
}

bool FileContentHelper::Save(const std::wstring& path, const std::string& content) {
    return Save(CCodecConvertHelper::UnicodeToUtf8(path), content);
}

} // namespace Varnu
