#include "platform/mailwire/account/FolderBook.h"

#include "platform/mailwire/imap/FolderName.h"

#include <algorithm>

namespace Mailwire {

void FolderBook::Learn(const std::string& name, const std::string& rawName) {
    const std::lock_guard lock(m_mutex);
    m_folders[name].rawName = rawName;
}

std::string FolderBook::GetRawName(const std::string& name) const {
    const std::string rawName = Get(name).rawName;
    return rawName.empty() ? EncodeFolderName(name) : rawName;
}

uint32_t FolderBook::GetUidValidity(const std::string& name) const {
    return Get(name).uidValidity;
}

void FolderBook::SetUidValidity(const std::string& name, uint32_t validity) {
    const std::lock_guard lock(m_mutex);
    Folder& folder = m_folders[name];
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
    highest = std::max(highest, uid);
}

void FolderBook::SetListedUidNext(const std::string& name, uint32_t uidNext) {
    const std::lock_guard lock(m_mutex);
    m_folders[name].listedUidNext = uidNext;
}

FolderBook::Folder FolderBook::Get(const std::string& name) const {
    const std::lock_guard lock(m_mutex);
    const auto found = m_folders.find(name);
    return found == m_folders.end() ? Folder() : found->second;
}

} // namespace Mailwire
