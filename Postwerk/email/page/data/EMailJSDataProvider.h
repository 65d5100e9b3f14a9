#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <boost/function.hpp>
#include <boost/weak_ptr.hpp>

#include <string>
#include <unordered_set>

namespace Varnu::UI {

class CChromeView;

// Answers the JSON requests of one account's pages, and keeps a session for each page that shows mails. The
// page's owner makes up the session's id and puts it into the page's address. UI thread.
class IEMailJSDataProvider : public CBaseContextObject {
public:
    using answer_t = boost::function<void(std::string)>;
    using view_t = boost::weak_ptr<CChromeView>;

    static boost::shared_ptr<IEMailJSDataProvider> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // Of all accounts, without what their pages were still to quote. Those may go now.
    static void SendRepliesOnTheirWay();
    // Whether requests of this "type" are its business.
    static bool IsRequestType(const std::string& type);
    // Answers at once, later on another thread, or never.
    virtual void AsyncGetJson(const std::string& request, answer_t answer) = 0;

    // The mails exchanged with these addresses; a conversation; one mail of it.
    virtual void SetDialogaRenderSession(const std::string& sessionId, view_t view,
                                         const std::unordered_set<int>& addressIds) = 0;
    virtual void SetEmailGroupRenderSession(const std::string& sessionId, view_t view, int groupId) = 0;
    virtual void SetEmailGroupRenderSessionForSingleEmail(const std::string& sessionId, view_t view,
                                                          int groupId, int emailId) = 0;
    virtual void DelMapping(const std::string& sessionId) = 0;
};

} // namespace Varnu::UI
