#pragma once

#include <string>
#include <vector>

namespace Varnu {

// What is done to files and to their names. Any thread.
class FileActionUtils {
public:
    static bool CopyFileToFile(const std::wstring& from,
                               const std::wstring& to); // replaces an existing target
    static void DeleteFile(std::wstring path);          // also an empty folder; errors are ignored
    static bool IsExists(const std::wstring& path);
    // Makes the folder and its parents. Throws what the file-system library throws when it can't.
    static void CheckFolder(const std::wstring& folder);
    // An empty content writes nothing: an old file stays.
    static void WriteToDisk(const std::wstring& path, const std::string& content);
    static void WriteToDisk(const std::wstring& path, const std::vector<unsigned char>& content);

    static std::wstring GetFileName(const std::wstring& path); // "." when the path ends in a slash
    static std::wstring GetExt(const std::wstring& path);      // with its dot
    static std::string GetExt(const std::string& path);
    // What is safe to use of a file name that others chose: of a path the last element, without slashes,
    // control characters and the dots at its beginning, as a shell runs some files that have one. May be
    // empty.
    static std::string GetSafeFileName(const std::string& name);
    // The file that a link leads to, and any other path as it is. A link may have come with a stranger's
    // archive, called like a form or a logo, and lead to any file of the person's.
    static std::wstring FollowLink(const std::wstring& path);
    // By the names alone; the folder is given without a slash at its end.
    static bool IsInFolder(const std::wstring& path, const std::wstring& folder);

    static std::string GetReadableSize(int bytes);
};

} // namespace Varnu
