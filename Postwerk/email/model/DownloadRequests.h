#pragma once

#include <string>

// How to ask for what is still on the server. The account's download queues derive from these:
// AppRes()->EMailTextRequestQueue<IEMailTextRequests>(),
// AppRes()->EMailPartRequestQueue<IEMailPartRequests>(). A folder id of 0 means any folder that holds the
// mail. UI thread.
namespace Varnu::PluginNS {

// The body's arrival, or the server's refusal, is told by onEMailContentDbChange.
class IEMailTextRequests {
public:
    virtual ~IEMailTextRequests() = default;
    virtual void Push(int mailId, int folderId) = 0;
    // A moment ago. Until it is asked again, Push does nothing.
    virtual bool IsRefused(int mailId) const = 0;
};

// The part's arrival is told by onAttachmentDownloaded.
class IEMailPartRequests {
public:
    virtual ~IEMailPartRequests() = default;
    virtual void Push(int mailId, int folderId, const std::string& partId) = 0;
    virtual void Push(int mailId, const std::string& partId) = 0;
    virtual void PriorityPush(int mailId, const std::string& partId, int priority) = 0;
};

} // namespace Varnu::PluginNS
