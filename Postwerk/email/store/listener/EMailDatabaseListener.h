/*
 * Holds one listener for each bean class of an account and hands them out by class. A bean's hook
 * finds this object through Of, takes the listener with a getter and tells it what happens to the
 * bean; the listener later works through what it has gathered. All listeners share the account's
 * context. When a database rolls back, the matching Forget method must be called with a mark taken
 * earlier, or the listeners would announce changes that were never kept.
 */
#pragma once

#include "Postwerk/email/store/listener/Listeners.h"

namespace Varnu::PluginNS {

// An account's listeners. Write loop.
class IEMailDatabaseListener : public CBaseContextObject {
public:
    static boost::shared_ptr<IEMailDatabaseListener>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;
    // Null when the object has no account, or that has stopped.
    static boost::shared_ptr<IEMailDatabaseListener> Of(const CBaseContextObject& object);

    // The getters lend pointers to members: they are never null, must not be deleted, and last as
    // long as this object, so callers hold the shared pointer from Of meanwhile. The macros in
    // BeanHooks.cpp name these getters, so a renamed getter must be renamed there too.
    CEMailContentListener* GetEMailContentListener() { return &m_content; }
    CEMailGroupBeanListener* GetGroupListener() { return &m_group; }
    CEMailContentPartListener* GetEMailContentPartListener() { return &m_part; }
    CEMailFolderListener* GetEMailFolderListener() { return &m_folder; }
    CEMailFolderLinkListener* GetEMailFolderLinkListener() { return &m_folderLink; }
    CEMailDraftBeanListener* GetEMailDraftBeanListener() { return &m_draft; }
    CEMailPureAddressBeanListener* GetEMailPureAddressBeanListener() { return &m_address; }
    CEMailAddressLinkListener* GetEMailAddressLinkListener() { return &m_addressLink; }
    CEMailContactGroupListener* GetEMailContactGroupListener() { return &m_contactGroup; }
    CEMailMeetingBeanListener* GetEMailMeetingBeanListener() { return &m_meeting; }
    CEMailMeetingRuleBeanListener* GetEMailMeetingRuleBeanListener() { return &m_meetingRule; }
    CEMailMeetingResponseBeanListener* GetEMailMeetingResponseBeanListener() { return &m_meetingResponse; }

    // After a rollback of the mail database, and of the calendar's. The mark is CBaseListener::GetMark().
    void ForgetMailChangesSince(std::uint64_t mark);
    void ForgetMeetingChangesSince(std::uint64_t mark);

private:
    // The base class is constructed before the members, so GetContext() already gives the account
    // here.
    CEMailContentListener m_content{GetContext()};
    CEMailGroupBeanListener m_group{GetContext()};
    CEMailContentPartListener m_part{GetContext()};
    CEMailFolderListener m_folder{GetContext()};
    CEMailFolderLinkListener m_folderLink{GetContext()};
    CEMailDraftBeanListener m_draft{GetContext()};
    CEMailPureAddressBeanListener m_address{GetContext()};
    CEMailAddressLinkListener m_addressLink{GetContext()};
    CEMailContactGroupListener m_contactGroup{GetContext()};
    CEMailMeetingBeanListener m_meeting{GetContext()};
    CEMailMeetingRuleBeanListener m_meetingRule{GetContext()};
    CEMailMeetingResponseBeanListener m_meetingResponse{GetContext()};
};

using CEMailDatabaseListener = IEMailDatabaseListener;

} // namespace Varnu::PluginNS
