#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <functional>
#include <map>
#include <memory>
#include <vector>

struct IDllJsonData;

namespace Varnu::PluginNS {

struct EMailDllFolderInfo;

// Makes an account's stored folders those of its server, and on the server those that the account lacks. UI
// thread.
class CServerFolderList : public CBaseContextObject, public std::enable_shared_from_this<CServerFolderList> {
public:
    using folders_t = std::vector<boost::shared_ptr<EMailDllFolderInfo>>;
    using done_t = std::function<void(const folders_t&)>; // empty when the server gave no list

    using CBaseContextObject::CBaseContextObject;

    // Calls back when the folders are stored.
    void Sync(const done_t& done);
    // The same, but leaves everything in peace while the list is as it is stored.
    void Follow(const done_t& done);
    // Gives the id of the folder of this type, 0 when it can't be made.
    void Require(int type, std::function<void(int folderId)> done);

private:
    void Ask(bool isFollowing, const done_t& done);
    void Take(IDllJsonData* list, bool isFollowing, const done_t& done);

    bool m_hasAskedAgain = false;
    std::map<int, std::vector<std::function<void(int)>>> m_required; // who waits for a folder of this type
};

} // namespace Varnu::PluginNS
