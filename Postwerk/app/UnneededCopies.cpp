/*
 * Clears the temp folder of copies and captures that nothing stored refers to any more. The
 * calling thread lists the candidates, a task on the mail database's loop strikes out those that
 * the accounts' texts mention, and a last task on the file loop deletes the rest. They hand on one
 * multimap by value, from the ten digits or the name that identify a copy to its path. Deleting is
 * posted only after every account folder has been visited, since an unread text might hold the one
 * reference.
 */
#include "Postwerk/app/UnneededCopies.h"

#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/loop/FileLoop.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/context/AccountFolder.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/store/StoredTexts.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/algorithm/string/erase.hpp>

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <map>
#include <set>

namespace Varnu {
namespace {

namespace fs = std::filesystem;

// The second in which a copy was made stands in its path. No escaping changes digits, so that a text which
// refers to the copy has them, too. Former versions numbered the captures of the screen, whose names stand
// for themselves.
constexpr std::size_t kDigits = 10;
using copies_t = std::multimap<std::string, fs::path>;

bool IsNumberedCapture(const std::string& name) {
    return name.starts_with("capture_") && name.ends_with(".jpg");
}

// Visits each window of ten digits, so that a number is found even where other digits adjoin it:
// 17000000005 gives 1700000000 and 7000000005.
void VisitNumbers(std::string_view text, const std::function<void(std::string_view)>& visit) {
    std::size_t digits = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        digits = text[i] >= '0' && text[i] <= '9' ? digits + 1 : 0;
        if (digits >= kDigits)
            visit(text.substr(i + 1 - kDigits, kDigits));
    }
}

// The copying itself gets a minute: with 1700000000 for `made`, a file changed at 1700000060
// doesn't count as written into, one changed at 1700000061 does.
bool IsWrittenInto(const fs::path& folder, std::time_t made) {
    constexpr std::time_t kCopying = 60;
    const auto changed = [](const fs::directory_entry& file) {
        return std::chrono::system_clock::to_time_t(std::chrono::file_clock::to_sys(file.last_write_time()));
    };
    return std::ranges::any_of(fs::recursive_directory_iterator(folder), [&](const auto& entry) {
        return entry.is_regular_file() && changed(entry) > made + kCopying;
    });
}

// A folder that can't be opened gives an empty map. Copies made in the same second share a key,
// and one reference keeps them all.
copies_t ListCopies(const fs::path& folder) {
    copies_t copies;
    const std::time_t now = std::time(nullptr);
    std::error_code error;
    for (const auto& entry : fs::directory_iterator(folder, error)) {
        const std::string name = entry.path().filename();
        std::string made;
        // Only the first window becomes the key; with ten digits it can't overflow in stoll.
        VisitNumbers(name, [&](std::string_view number) { made = made.empty() ? number : made; });
        // A folder must be named by the ten digits alone, while a file may have them anywhere in
        // its name.
        const bool isOurs = entry.is_directory(error) ? made == name : entry.is_regular_file(error);
        if (isOurs && !made.empty() && std::stoll(made) < now)
            copies.emplace(made, entry.path());
        else if (isOurs && made.empty() && IsNumberedCapture(name))
            copies.emplace(name, entry.path());
    }
    return copies;
}

std::set<fs::path> ListAccountFolders(const fs::path& data) {
    std::set<fs::path> folders;
    const auto accounts = json11::ParseOrNull(FileContentHelper::Load((data / "emails.json").string()));
    for (const auto& account : accounts.array_items())
        if (const std::string& name = account["folder"].string_value(); CAccountFolder::IsUsableName(name))
            folders.insert(data / name);
    // This iterator throws when the data folder can't be opened, unlike the one over the copies:
    // overlooked stores would make their copies seem unneeded.
    for (const auto& entry : fs::directory_iterator(data))
        if (fs::exists(entry.path() / "emails.db"))
            folders.insert(entry.path());
    return folders;
}

// Only a folder's key reaches stoll, and that is all digits; the name of a capture would make it
// throw.
void Drop(const copies_t& copies) {
    for (const auto& [made, path] : copies) {
        std::error_code error;
        if (!fs::is_directory(path) || !IsWrittenInto(path, std::stoll(made)))
            fs::remove_all(path, error);
    }
}

} // namespace

void DropUnneededCopies() {
    copies_t copies = ListCopies(Utf8(CGlobalPathManager::GetAppTempFolder(false)));
    if (copies.empty())
        return;
    // What fails there ends the task, and nothing is deleted.
    auto* const loop = PluginNS::EMailNS::CEMailWriteDatabaseLoop::GetInstance();
    loop->Check();
    loop->SafePost([copies, data = fs::path(Utf8(CGlobalPathManager::GetAppDataFolder()))]() mutable {
        for (const fs::path& folder : ListAccountFolders(data))
            PluginNS::EMailNS::VisitStoredTexts(folder, [&](std::string text) {
                // The longer fold goes first, or a '\r' would stay between the digits: "17000\r\n
                // 00000" has to become 1700000000.
                for (const char* const fold : {"\r\n ", "\n "}) // of a calendar's lines
                    boost::erase_all(text, fold);
                VisitNumbers(text, [&](std::string_view number) { copies.erase(std::string(number)); });
                std::erase_if(copies, [&](const auto& copy) {
                    return IsNumberedCapture(copy.first) && text.find(copy.first) != text.npos;
                });
            });
        G::FileLoop()->PostFileProcessTask(L"", [copies](const std::wstring&) { Drop(copies); });
    });
}

} // namespace Varnu
