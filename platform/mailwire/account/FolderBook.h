#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <string>

namespace Mailwire {

// What an account knows of its folders, by their names in UTF-8. Any thread.
class FolderBook {
public:
    // Keeps how the server writes a folder's name; names that it never listed are encoded.
    void Learn(const std::string& name, const std::string& rawName);
    std::string GetRawName(const std::string& name) const;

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

private:
    struct Folder {
        std::string rawName;
        uint32_t uidValidity = 0;
        uint32_t highestUid = 0;
        uint32_t listedUidNext = 0;
    };

    Folder Get(const std::string& name) const;

    mutable std::mutex m_mutex;
    std::map<std::string, Folder> m_folders;
};

} // namespace Mailwire
