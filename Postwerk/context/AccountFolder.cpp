/*
 * Checks the names of account folders and deletes such folders, if need be in a later run.
 * Deletions go through Resolve, which turns a name into a real path and gives an empty one unless
 * that lies below the data folder. SetDeleted leaves a note in a folder; DeleteLeftOnes looks for
 * such notes and hands the folders to Delete.
 */
#include "Postwerk/context/AccountFolder.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"

#include <algorithm>
#include <climits>
#include <filesystem>
#include <vector>

namespace Varnu {
namespace {

namespace fs = std::filesystem;

constexpr char kDeletedNote[] = ".deleted"; // as no file of a mail is called

fs::path DataFolder() {
    std::error_code ignored;
    return fs::canonical(CCodecConvertHelper::UnicodeToUtf8(CGlobalPathManager::GetAppDataFolder()), ignored);
}

// Empty when there is no such folder strictly inside the data folder.
fs::path Resolve(const std::string& name) {
    const fs::path root = DataFolder();
    std::error_code error;
    const fs::path folder = fs::canonical(root / name, error);
    // Compares element by element: for the root /a/data, /a/data/x is inside and /a/data2/x is
    // not, though its text begins the same. An empty root would match everything, hence its own
    // test below.
    const bool inside = std::ranges::mismatch(root, folder).in1 == root.end() && folder != root;
    return error || root.empty() || !inside ? fs::path() : folder;
}

} // namespace

bool CAccountFolder::IsUsableName(const std::string& name) {
    // Unsigned, or the bytes of UTF-8 letters could be negative and count as control characters.
    const auto forbidden = [](unsigned char c) { return c == '/' || c < ' '; };
    if (name.empty() || name.size() > NAME_MAX || name == "." || name == ".." ||
        std::ranges::any_of(name, forbidden))
        return false;
    std::error_code ignored;
    return !fs::is_regular_file(DataFolder() / name, ignored);
}

bool CAccountFolder::IsSame(const std::string& name, const std::string& other) {
    // Two names without a folder both resolve to an empty path, which must not make them the same.
    return name == other || (Resolve(name) == Resolve(other) && !Resolve(name).empty());
}

void CAccountFolder::Delete(const std::string& name) {
    const fs::path folder = Resolve(name);
    if (folder.empty())
        return;
    std::error_code error;
    // Listed first, so that nothing is removed while the iterator runs. Links and subfolders are
    // left out and stay, and so does the folder then, as remove takes only an empty one.
    std::vector<fs::path> files;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        if (entry->symlink_status(error).type() == fs::file_type::regular)
            files.push_back(entry->path());
    // The note last, as this may be cut short, too.
    std::ranges::partition(files, [](const fs::path& file) { return file.filename() != kDeletedNote; });
    for (const fs::path& file : files)
        fs::remove(file, error);
    fs::remove(folder, error);
}

void CAccountFolder::SetDeleted(const std::string& name, bool isDeleted) {
    const fs::path folder = Resolve(name);
    if (folder.empty())
        return;
    std::error_code ignored;
    if (isDeleted)
        FileContentHelper::Save((folder / kDeletedNote).string(), "");
    else
        fs::remove(folder / kDeletedNote, ignored);
}

void CAccountFolder::DeleteLeftOnes() {
    std::error_code error;
    std::vector<std::string> names;
    for (fs::directory_iterator entry(DataFolder(), error), end; !error && entry != end;
         entry.increment(error))
        if (std::error_code ignored; fs::exists(entry->path() / kDeletedNote, ignored))
            names.push_back(entry->path().filename());
    // Delete resolves each name again, so a link that leads out of the data folder is left alone.
    for (const std::string& name : names)
        Delete(name);
}

} // namespace Varnu
