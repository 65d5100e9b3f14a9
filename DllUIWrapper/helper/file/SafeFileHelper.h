#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace Varnu {

// Reads and replaces whole files. Any thread.
class CSafeFileHelper {
public:
    // Writes a new file beside the old one and renames it over, so that the path (UTF-8) names the whole old
    // content or the whole new one at any time. False when it is still the old. Keeps the file's access
    // rights and follows a symbolic link.
    static bool Write(const std::string& path, std::string_view content);
    // The same for secrets: from its first byte on, nobody but the person may read the new file.
    static bool WritePrivate(const std::string& path, std::string_view content);
    // The same where the person has chosen the place. It replaces a link there: one may have come with a
    // stranger's archive or be another user's, and lead to any file of the person's.
    static bool SaveAs(const std::string& path, std::string_view content);
    // The same as Write with the content of another file, which may lie on any file system and is no link.
    static bool Copy(const std::string& from, const std::string& to);
    // The content of such a file below a gigabyte; nothing when it can't be read whole.
    static std::optional<std::string> Read(const std::string& path);
};

} // namespace Varnu
