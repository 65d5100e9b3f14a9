#pragma once

#include <boost/shared_ptr.hpp>

#include <cstdint>
#include <string>

namespace Varnu::PluginNS {

class IEMailFolder;

// A folder as the server lists it, on its way into the store.
struct EMailDllFolderInfo {
    explicit EMailDllFolderInfo(const boost::shared_ptr<IEMailFolder>& folder);
    // The tag holds the folder's attributes, such as "\HasNoChildren \Sent".
    EMailDllFolderInfo(const std::string& name, const std::string& tag);

    const std::string& GetName() const { return name; }
    void SetBoxType(int type) { boxType = type; }
    bool IsNormalBox() const { return boxType == 0; }

    std::string name;
    bool selectable = true;
    int boxType = 0;         // 0 normal, 1 inbox, 2 sent, 3 all mail, 4 trash, 5 junk, 7 drafts
    int kind = 0;            // the same, or 4 or 5 for another trash or junk folder and what lies below one
    bool isOfOthers = false; // other users of the server can fill it, too
    bool isArchive = false;  // "\\All" may be a view of all folders, which takes no mail
    std::uint64_t validUID = 0;
    std::string delimiter;    // before the names of folders below it
    unsigned uidValidity = 0; // of the server's mails now; 0: not told
    int mailCount = 0;        // the same
};

} // namespace Varnu::PluginNS
