/*
 * Wraps Boost.Filesystem for wide-character paths, which become UTF-8 on the way in and wide again
 * on the way out. Deleting, testing and following links take error codes, so a failure there shows
 * as nothing done, false or the unchanged path. It also turns given names into usable file names
 * and writes sizes for people.
 */
#include "DllUIWrapper/helper/file/FileActionUtils.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/SafeFileHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"

#include <boost/filesystem.hpp>

namespace Varnu {

namespace {

namespace fs = boost::filesystem;

fs::path ToPath(const std::wstring& path) {
    return CCodecConvertHelper::UnicodeToUtf8(path);
}
std::wstring ToWide(const fs::path& path) {
    return CCodecConvertHelper::Utf8ToUnicode(path.string());
}

} // namespace

bool FileActionUtils::CopyFileToFile(const std::wstring& from, const std::wstring& to) {
    return CSafeFileHelper::Copy(ToPath(from).string(), ToPath(to).string());
}

void FileActionUtils::DeleteFile(std::wstring path) {
    // A missing file is passed over in silence, as is one that can't be removed.
    boost::system::error_code ignored;
    fs::remove(ToPath(path), ignored);
}

bool FileActionUtils::IsExists(const std::wstring& path) {
    boost::system::error_code error;
    return fs::exists(ToPath(path), error);
}

void FileActionUtils::CheckFolder(const std::wstring& folder) {
    // Folders that exist already are fine, but this form throws when one can't be made.
    fs::create_directories(ToPath(folder));
}

void FileActionUtils::WriteToDisk(const std::wstring& path, const std::string& content) {
    // Empty content leaves an existing file as it was.
    if (!content.empty())
        FileContentHelper::Save(path, content);
}

void FileActionUtils::WriteToDisk(const std::wstring& path, const std::vector<unsigned char>& content) {
    WriteToDisk(path, std::string(content.begin(), content.end()));
}

std::wstring FileActionUtils::FollowLink(const std::wstring& path) {
    boost::system::error_code error;
    // Resolves links in the parent folders too, but only if the path itself is a link. A broken
    // link sets the error, and the path comes back unchanged.
    const fs::path target = fs::is_symlink(ToPath(path), error) ? fs::canonical(ToPath(path), error) : "";
    return error || target.empty() ? path : ToWide(target);
}

std::wstring FileActionUtils::GetFileName(const std::wstring& path) {
    return ToWide(ToPath(path).filename());
}

std::wstring FileActionUtils::GetExt(const std::wstring& path) {
    return ToWide(ToPath(path).extension());
}

std::string FileActionUtils::GetExt(const std::string& path) {
    return fs::path(path).extension().string();
}

static bool IsSlash(char c) {
    return c == '/' || c == '\\';
}

// "Bill 11/2026.pdf" is none.
static bool IsPath(const std::string& name) {
    // "../a" counts through its "./", and "C:\a" through the ":\" at index 1.
    return !name.empty() && (IsSlash(name.front()) || IsSlash(name.back()) || name.find("./") != name.npos ||
                             name.find(".\\") != name.npos || name.find(":\\") == 1);
}

std::string FileActionUtils::GetSafeFileName(const std::string& name) {
    // "C:\tmp\a.txt" becomes "a.txt", while "Bill 11/2026.pdf" keeps its front and becomes "Bill
    // 11_2026.pdf". A path that ends in a slash gives an empty name.
    std::string last = IsPath(name) ? name.substr(name.find_last_of("/\\") + 1) : name;
    std::ranges::replace_if(last, IsSlash, '_');
    // As unsigned char, the bytes of UTF-8 letters are above 0x7F and stay; as signed ones they
    // could fall below the space.
    std::erase_if(last, [](unsigned char c) { return c < ' ' || c == 0x7F; });
    last = WithoutTurns(last);
    // Comes last, since the removals above can bring a dot to the front. For "..." nothing is
    // found, and the minimum keeps substr from throwing.
    return last.substr(std::min(last.find_first_not_of('.'), last.size()));
}

bool FileActionUtils::IsInFolder(const std::wstring& path, const std::wstring& folder) {
    const fs::path wanted = ToPath(folder);
    // Compares whole parent paths, so "/a/bc/x" isn't in "/a/b". It goes by the text alone,
    // without resolving links, and a path isn't in itself.
    for (fs::path parent = ToPath(path).parent_path(); !parent.empty(); parent = parent.parent_path())
        if (parent == wanted)
            return true;
    return false;
}

std::string FileActionUtils::GetReadableSize(int bytes) {
    constexpr float kKilo = 1024;
    // The limits themselves belong to the smaller unit: 1024 is still written in bytes and 1048576
    // as "1024.0 K", while 1536 gives "1.5 K".
    if (bytes > 1024 * 1024)
        return AnyFormatString("%1$.1f M", static_cast<float>(bytes) / (kKilo * kKilo));
    if (bytes > 1024)
        return AnyFormatString("%1$.1f K", static_cast<float>(bytes) / kKilo);
    return CCodecConvertHelper::UnicodeToUtf8(AnyFormatString(LangUtils::GetMText("%1% Bytes"), bytes));
}

} // namespace Varnu
