/*
 * Puts content or copied files into the program's own temporary folder and repairs stored
 * references to them after that folder has moved. Store numbers a taken name, while Copy and
 * CopyLater give each file a fresh folder through FindPlaceFor. Relocate looks for the folder's
 * tail in a text and swaps the home before it, once NamesCopy, which rests on IsKept, has found
 * the file in the present folder. RelocatePictures hands Relocate only the addresses of marked
 * pictures.
 */
#include "DllUIWrapper/platform/KeptFiles.h"

#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/loop/PlaceLoops.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/platform/UILoop.h"

#include <boost/algorithm/string/replace.hpp>

namespace Varnu {

namespace {

constexpr std::string_view kFolder = "/Zorvan/temp/"; // in any home

// In a folder that nobody can guess: a page may have named files, and is pasted into a mail.
std::wstring FindPlaceFor(const std::wstring& source) {
    // The outer folder is named after the current second, so copies made within one second share
    // it; the random part keeps them apart even when their names are equal.
    const std::wstring folder =
        PathUtils::Combine(CGlobalPathManager::GetAppTempFolder(true), Wide(UUIDHelper::RandomOne()));
    CGlobalPathManager::CheckFolderExists(folder);
    return PathUtils::Combine(folder, FileActionUtils::GetFileName(source));
}

// Whether the text goes on with the name of a copy. Else it only speaks of such a folder: a stranger could
// have written so, to learn the right one from the answer.
bool NamesCopy(const std::string& folder, std::string_view text, bool isUrl) {
    constexpr std::size_t kLongestName = 2000;
    text = text.substr(0, kLongestName);
    const std::string name(text.substr(0, text.find_first_of("\"\\")));
    const std::wstring path = Wide(folder + (isUrl ? CWebURLEncoder::Decode(name) : name));
    // An empty name would stand for the folder itself, which exists. IsKept turns down a name
    // whose ".." leads elsewhere.
    return !name.empty() && FileActionUtils::IsExists(path) && CKeptFiles::IsKept(path);
}

} // namespace

std::wstring CKeptFiles::Store(const std::string& name, const std::string& content) {
    const std::string ending = FileActionUtils::GetExt(name);
    const std::string stem = name.substr(0, name.size() - ending.size());
    std::wstring path = CGlobalPathManager::GetAppTempFolderFile(name, false);
    // With ".png" as the ending, a taken "a.png" is tried as "a_2.png", then as "a_3.png".
    for (int number = 2; FileActionUtils::IsExists(path); ++number)
        path = CGlobalPathManager::GetAppTempFolderFile(stem + "_" + std::to_string(number) + ending, false);
    // Empty content counts as a failure and leaves no file.
    return !content.empty() && FileContentHelper::Save(path, content) ? path : L"";
}

std::wstring CKeptFiles::Copy(const std::wstring& source) {
    const std::wstring path = FindPlaceFor(source);
    return FileActionUtils::CopyFileToFile(source, path) ? path : L"";
}

void CKeptFiles::CopyLater(const std::wstring& source, const boost::function<void(std::wstring)>& done) {
    // The place is chosen before posting. The lambdas hold copies, as the caller's arguments may
    // be gone when they run.
    const std::wstring path = FindPlaceFor(source);
    CPlaceLoops::Post(Utf8(source), [source, path, done] {
        const bool isCopied = FileActionUtils::CopyFileToFile(source, path);
        UILoop::Post([=] { done(isCopied ? path : L""); });
    });
}

bool CKeptFiles::IsKept(const std::wstring& path) {
    // Folding changes a path that has ".." in it, so such a path can't pass as inside merely by
    // how it begins.
    const std::wstring folded = PathUtils::Combine(path, "");
    return folded == path && FileActionUtils::IsInFolder(path, CGlobalPathManager::GetAppTempFolder(false));
}

bool CKeptFiles::IsLost(const std::wstring& path) {
    return PathUtils::Combine(path, "") == path && Utf8(path).find(kFolder) != std::string::npos &&
           !FileActionUtils::IsExists(path);
}

void CKeptFiles::Relocate(std::string& text) {
    constexpr std::string_view kScheme = "file://";
    static const std::string folder = Utf8(CGlobalPathManager::GetAppTempFolder(false)) + '/';
    std::string result;
    std::size_t done = 0;
    for (auto at = text.find(kFolder); at != text.npos; at = text.find(kFolder, done)) {
        // This is a view into text, so text has to stay unchanged until the loop is over.
        const auto before = std::string_view(text).substr(done, at - done);
        // Without a quote rfind gives npos, and npos + 1 is 0, so a bare stored path is taken
        // whole.
        const auto quoted = before.substr(before.rfind('"') + 1);
        const bool isUrl = quoted.starts_with(kScheme);
        const auto home = quoted.substr(isUrl ? kScheme.size() : 0);
        done = at + kFolder.size();
        const std::string named = std::string(home).append(kFolder);
        const bool isThere = (isUrl ? CWebURLEncoder::Decode(named) : named) == folder;
        if (isThere || !home.starts_with('/') ||
            !NamesCopy(folder, std::string_view(text).substr(done), isUrl)) {
            result.append(before).append(kFolder);
            continue;
        }
        result.append(before.substr(0, before.size() - home.size()))
            .append(isUrl ? boost::replace_all_copy(CWebURLEncoder::Encode(folder), "%2F", "/") : folder);
    }
    if (done > 0)
        text = result + text.substr(done);
}

// Its pictures have a mark that no cleaned mail can have. Each attribute stands there as name="value".
void CKeptFiles::RelocatePictures(std::string& html) {
    constexpr std::string_view kPicture = "<img", kValue = "=\"", kOwn = "data-qzt-cid", kAddress = "src";
    for (auto tag = html.find(kPicture); tag != html.npos; tag = html.find(kPicture, tag + 1)) {
        bool isOwn = false;
        auto address = html.npos;
        for (auto at = tag + kPicture.size(); at < html.size() && html[at] == ' ';) {
            // A failed search gives npos, and npos + 2 wraps round to 1, which is below at and
            // ends the walk.
            const auto value = html.find(kValue, at) + kValue.size(), end = html.find('"', value);
            if (value < at || end == html.npos)
                break;
            const auto name = std::string_view(html).substr(at + 1, value - kValue.size() - at - 1);
            isOwn |= name == kOwn;
            if (name == kAddress)
                address = value;
            at = end + 1;
        }
        if (!isOwn || address == html.npos)
            continue;
        const auto length = html.find('"', address) - address;
        std::string path = html.substr(address, length);
        Relocate(path);
        // The length may change, but the next search starts just after tag, which lies before the
        // replaced part.
        html.replace(address, length, path);
    }
}

} // namespace Varnu
