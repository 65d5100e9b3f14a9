/*
 * Keeps what an account remembers of its folders between synchronisations, in maps and a set
 * behind one mutex. Each method takes that mutex itself or through Get, so a method that holds it
 * must not call another. Setters create a missing folder entry, while the getters that go through
 * Get read a missing one as zeros. Deletions, changes and arrivals lie apart from the folder
 * entries, so Forget and Rename leave them as they are.
 */
#include "platform/mailwire/account/FolderBook.h"

#include <algorithm>
#include <utility>

namespace Mailwire {

namespace {
// A status set at second 0 is still handed out at second 9, but no longer at second 10.
constexpr std::chrono::seconds kFreshStatus{10};
}

uint32_t FolderBook::GetUidValidity(const std::string& name) const {
    return Get(name).uidValidity;
}

void FolderBook::SetUidValidity(const std::string& name, uint32_t validity) {
    const std::lock_guard lock(m_mutex);
    Folder& folder = m_folders[name];
    // UIDs mean nothing under another validity: an old highest UID of 500 would hide new mails
    // that are numbered from 1 again.
    if (folder.uidValidity != validity)
        folder.highestUid = 0;
    folder.uidValidity = validity;
}

uint32_t FolderBook::GetHighestUid(const std::string& name) const {
    return Get(name).highestUid;
}

void FolderBook::RaiseHighestUid(const std::string& name, uint32_t uid) {
    const std::lock_guard lock(m_mutex);
    uint32_t& highest = m_folders[name].highestUid;
    // Reports may come out of order: after 120, a late 100 leaves 120.
    highest = std::max(highest, uid);
}

void FolderBook::SetListedUidNext(const std::string& name, uint32_t uidNext) {
    const std::lock_guard lock(m_mutex);
    m_folders[name].listedUidNext = uidNext;
}

void FolderBook::SetReportedValidity(const std::string& name, uint32_t validity) {
    const std::lock_guard lock(m_mutex);
    m_folders[name].reportedValidity = validity;
}

void FolderBook::NoteNews(const std::string& rawName) {
    const std::lock_guard lock(m_mutex);
    m_folders[rawName].hasNews = true;
}

bool FolderBook::TakeNews(const std::string& rawName) {
    const std::lock_guard lock(m_mutex);
    // Reading and clearing under one lock gives each note to one caller; news that comes later
    // sets the flag again.
    return std::exchange(m_folders[rawName].hasNews, false);
}

void FolderBook::SetStatus(const std::string& rawName, const FolderStatus& status) {
    const std::lock_guard lock(m_mutex);
    m_folders[rawName].status = status;
    m_folders[rawName].statusTime = std::chrono::steady_clock::now();
}

std::optional<FolderStatus> FolderBook::TakeStatus(const std::string& rawName) {
    const std::lock_guard lock(m_mutex);
    Folder& folder = m_folders[rawName];
    // Going back to the clock's epoch uses the status up, so the next caller gets none until
    // SetStatus runs again.
    const auto told = std::exchange(folder.statusTime, {});
    return std::chrono::steady_clock::now() - told < kFreshStatus ? std::optional(folder.status)
                                                                  : std::nullopt;
}

std::vector<std::string> FolderBook::GetStoredNames() const {
    const std::lock_guard lock(m_mutex);
    std::vector<std::string> names;
    for (const auto& [name, folder] : m_folders) {
        // NoteNews and SetStatus make entries under raw names too; those have no validity and are
        // left out.
        if (folder.uidValidity != 0)
            names.push_back(name);
    }
    return names;
}

void FolderBook::Forget(const std::string& name) {
    const std::lock_guard lock(m_mutex);
    m_folders.erase(name);
}

void FolderBook::SetDeleted(const std::string& name) {
    const std::lock_guard lock(m_mutex);
    m_folders.erase(name);
    // Unlike after Forget, the name stays known as deleted for as long as the book lives.
    m_deleted.insert(name);
}

bool FolderBook::IsDeleted(const std::string& name) const {
    const std::lock_guard lock(m_mutex);
    return m_deleted.contains(name);
}

void FolderBook::Rename(const std::string& from, const std::string& to, const std::string& delimiter) {
    const std::lock_guard lock(m_mutex);
    // Gathered apart, since m_folders must not grow while erase_if walks through it.
    std::map<std::string, Folder> renamed;
    std::erase_if(m_folders, [&](const auto& entry) {
        const auto& [name, folder] = entry;
        // From "Work" with the delimiter "/", this takes "Work" and "Work/2024" but not
        // "Workshop". Without a delimiter it takes the folder alone.
        const bool isMeant = name == from || (!delimiter.empty() && name.starts_with(from + delimiter));
        // Renamed to "Jobs", "Work/2024" becomes "Jobs/2024". The validity alone moves along; the
        // other fields start afresh.
        if (isMeant)
            renamed[to + name.substr(from.size())].uidValidity = folder.uidValidity;
        return isMeant;
    });
    m_folders.merge(renamed);
}

Uids FolderBook::GetChanged(const std::string& name, std::size_t known) {
    const std::lock_guard lock(m_mutex);
    const Uids& changed = m_changed[name];
    // `known` must not exceed the size. The list only grows, so an earlier count stays valid: with
    // 5 entries and 3 known, the last 2 are returned.
    return Uids(changed.begin() + known, changed.end());
}

void FolderBook::AddChanged(const std::string& name, const Uids& uids) {
    const std::lock_guard lock(m_mutex);
    Uids& changed = m_changed[name];
    // Order and duplicates are kept, because callers count positions in this list.
    changed.insert(changed.end(), uids.begin(), uids.end());
}

void FolderBook::AddArrived(const std::string& name, const Uids& uids) {
    const std::lock_guard lock(m_mutex);
    m_arrived[name].insert(uids.begin(), uids.end());
}

Uids FolderBook::TakeArrived(const std::string& name) {
    const std::lock_guard lock(m_mutex);
    // The set has sorted the UIDs and dropped duplicates.
    const auto arrived = std::exchange(m_arrived[name], {});
    return Uids(arrived.begin(), arrived.end());
}

FolderBook::Folder FolderBook::Get(const std::string& name) const {
    const std::lock_guard lock(m_mutex);
    const auto found = m_folders.find(name);
    // A copy, so that the caller can read it after the lock is gone.
    return found == m_folders.end() ? Folder() : found->second;
}

} // namespace Mailwire
