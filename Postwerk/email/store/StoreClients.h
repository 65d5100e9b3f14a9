#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <unordered_set>
#include <vector>

// What the store asks of the services above it. Each service derives from its interface here; one that
// doesn't exist is passed over. The caches are called on the UI thread, before the account's notifications
// fire.
namespace Varnu::PluginNS {

// The service EMailFolderMapping. Any thread.
class IFolderTypeMap {
public:
    virtual ~IFolderTypeMap() = default;
    virtual int GetFolderId(int type) = 0;
};

// EMailInfoManager
class IEMailInfoCache {
public:
    virtual ~IEMailInfoCache() = default;
    virtual void UpdateIfExists(const std::unordered_set<int>& ids, std::unordered_set<int>& updated) = 0;
    virtual void RemoveFromCache(const std::unordered_set<int>& ids) = 0;
    virtual void UpdatePartsIfExists(const std::unordered_set<int>& ids) = 0;
    virtual bool UpdateEMailLinkIfExists(const std::unordered_set<int>& ids,
                                         std::uint64_t displayPriority) = 0;
};

// EMailGroupManager
class IEMailGroupCache {
public:
    virtual ~IEMailGroupCache() = default;
    virtual int UpdateExists(const std::unordered_set<int>& ids) = 0;
    virtual void RemoveFromCache(const std::unordered_set<int>& ids) = 0;
    virtual void NoteJoined(int id, int joinedId) = 0; // the mails of the first are in the second now
};

// EMailFolderManager
class IEMailFolderCache {
public:
    virtual ~IEMailFolderCache() = default;
    virtual bool UpdateIfExists(const std::unordered_set<int>& ids) = 0; // true asks for a Reload
    virtual void RemoveFromCache(const std::unordered_set<int>& ids) = 0;
    virtual void Reload() = 0;
};

// EMailFolderLinkManager
class IEMailFolderLinkCache {
public:
    virtual ~IEMailFolderLinkCache() = default;
    virtual void UpdateIfExists(const std::unordered_set<int>& ids) = 0;
    virtual void RemoveFromCache(const std::unordered_set<int>& ids) = 0;
};

// EMailPartManager. True when a cached part was dropped.
class IEMailPartCache {
public:
    virtual ~IEMailPartCache() = default;
    virtual bool ClearCalendarCache(const std::vector<std::string>& keys) = 0;
    virtual bool ClearAttachmentCache(const std::vector<std::string>& keys) = 0;
};

// EMailAddressManager
class IEMailAddressCache {
public:
    virtual ~IEMailAddressCache() = default;
    virtual bool UpdateIfExists(const std::unordered_set<int>& ids) = 0; // true asks for a Reload
    virtual void Reload() = 0;
    // As Reload, for these new rows only.
    virtual void LoadCreated(const std::unordered_set<int>& ids) = 0;
    virtual void NoteNewMail() = 0;
};

// EmailContactGroupManager
class IEMailContactGroupCache {
public:
    virtual ~IEMailContactGroupCache() = default;
    virtual void DoGroupChanged(const std::unordered_set<int>& ids) = 0;
    virtual void RemoveFromCache(const std::unordered_set<int>& ids) = 0;
    virtual void ReloadContactGroup() = 0;
    virtual void ReloadContactGroupsByIdList(const std::unordered_set<int>& ids) = 0;
};

// MeetingManager
class IMeetingCache {
public:
    virtual ~IMeetingCache() = default;
    virtual void UpdateIfExists(const std::set<std::string>& ids) = 0;
    virtual void UpdateRuleIfExists(const std::set<std::string>& ids) = 0;
    virtual void UpdateMembersIfExists(const std::set<std::string>& ids) = 0;
    virtual void RemoveFromCache(const std::set<std::string>& ids) = 0;
};

} // namespace Varnu::PluginNS
