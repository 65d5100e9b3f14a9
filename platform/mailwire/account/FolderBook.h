#pragma once

#include "platform/mailwire/imap/FolderList.h"

#include <chrono>
#include <map>
#include <mutex>
#include <set>
#include <string>

namespace Mailwire {

// What an account knows of its folders, by their names in UTF-8. Any thread.
class FolderBook {
public:
    // The UID validity of the mails that the program has, 0 when unknown. UIDs that it hands over belong to
    // this one.
    uint32_t GetUidValidity(const std::string& name) const;
    void SetUidValidity(const std::string& name, uint32_t validity); // a change forgets the highest UID

    // The highest UID up to which the program has got all new mail, 0 for none.
    uint32_t GetHighestUid(const std::string& name) const;
    void RaiseHighestUid(const std::string& name, uint32_t uid);

    // The UID that came next when a synchronisation last read the folder's list, 0 for none.
    uint32_t GetListedUidNext(const std::string& name) const { return Get(name).listedUidNext; }
    void SetListedUidNext(const std::string& name, uint32_t uidNext);

    // The UID validity that a synchronisation told the program last; it may not have taken it yet.
    uint32_t GetReportedValidity(const std::string& name) const { return Get(name).reportedValidity; }
    void SetReportedValidity(const std::string& name, uint32_t validity);

    // Of a folder by its name on the server: that it has told of a change which its counts may not show.
    void NoteNews(const std::string& rawName);
    bool TakeNews(const std::string& rawName);

    // How a folder stood, by its name on the server, for the one that asks next. None when it is old.
    void SetStatus(const std::string& rawName, const FolderStatus& status);
    std::optional<FolderStatus> TakeStatus(const std::string& rawName);

    // Folders of which the program has mail.
    std::vector<std::string> GetStoredNames() const;
    void Forget(const std::string& name);
    // Forgets it for good, though a synchronisation under way may still tell of its mail.
    void SetDeleted(const std::string& name);
    bool IsDeleted(const std::string& name) const;
    // Those below it too. The program keeps their mails.
    void Rename(const std::string& from, const std::string& to, const std::string& delimiter);

    // The mails that the program has changed, moved or deleted, beyond the `known` first ones.
    Uids GetChanged(const std::string& name, std::size_t known);
    void AddChanged(const std::string& name, const Uids& uids);

    // Mails that the program has moved or copied there, and so knows before a synchronisation has seen them.
    void AddArrived(const std::string& name, const Uids& uids);
    Uids TakeArrived(const std::string& name); // ascending

private:
    struct Folder {
        uint32_t uidValidity = 0;
        uint32_t highestUid = 0;
        uint32_t listedUidNext = 0;
        uint32_t reportedValidity = 0;
        bool hasNews = false;
        FolderStatus status;
        std::chrono::steady_clock::time_point statusTime;
    };

    Folder Get(const std::string& name) const;

    mutable std::mutex m_mutex;
    std::map<std::string, Folder> m_folders;
    std::set<std::string> m_deleted; // by the person; one that was made anew since may be among them
    std::map<std::string, Uids> m_changed;
    std::map<std::string, std::set<uint32_t>> m_arrived;
};

} // namespace Mailwire
