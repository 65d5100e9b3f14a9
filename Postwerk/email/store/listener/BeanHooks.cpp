// The way from each bean to the listener of its class.
#include "Postwerk/calendar/store/MeetingBeans.h"
#include "Postwerk/email/store/WriteManagerOf.h"
#include "Postwerk/email/store/listener/EMailDatabaseListener.h"

namespace Varnu::PluginNS::EMailNS {

// An account that has stopped has no listeners.
#define HOOK(Bean, hook, listener, operation)                                                                \
    void Bean::hook() {                                                                                      \
        if (const auto hub = IEMailDatabaseListener::Of(*this))                                              \
            hub->listener()->operation(shared_from_this());                                                  \
    }
// For a class that writes its own OnDeleting, which ALL_HOOKS would define a second time. The
// bean's OnUpdated reaches the listener under another name, OnModified.
#define SAVE_HOOKS(Bean, listener)                                                                           \
    HOOK(Bean, OnCreated, listener, OnCreated)                                                               \
    HOOK(Bean, OnUpdated, listener, OnModified)
#define ALL_HOOKS(Bean, listener)                                                                            \
    SAVE_HOOKS(Bean, listener)                                                                               \
    HOOK(Bean, OnDeleting, listener, OnDelete)

// The second argument is pasted in as a call on the hub, so it has to be the name of a getter in
// IEMailDatabaseListener, and the listener behind it has to take a shared pointer to this bean.
ALL_HOOKS(CEMailAttachmentPartBean, GetEMailContentPartListener)
ALL_HOOKS(CEMailFolderBean, GetEMailFolderListener)
ALL_HOOKS(CEMailFolderLinkBean, GetEMailFolderLinkListener)
ALL_HOOKS(CEMailDraftBean, GetEMailDraftBeanListener)
ALL_HOOKS(CEMailPureAddressBean, GetEMailPureAddressBeanListener)
ALL_HOOKS(CEMailAddressLinkBean, GetEMailAddressLinkListener)
ALL_HOOKS(CEMailContactGroupBean, GetEMailContactGroupListener)
ALL_HOOKS(CEMailMeetingBean, GetEMailMeetingBeanListener)
ALL_HOOKS(CEMailMeetingRuleBean, GetEMailMeetingRuleBeanListener)
ALL_HOOKS(CEMailMeetingResponseBean, GetEMailMeetingResponseBeanListener)
SAVE_HOOKS(CEMailGroupBean, GetGroupListener)
SAVE_HOOKS(CEMailContentBean, GetEMailContentListener)
HOOK(CEMailContentBean, OnBeforeUpdating, GetEMailContentListener, DoBeforeUpdating)

void CEMailGroupBean::OnDeleting() {
    // Stands outside the check, so it also runs when the account has stopped and there is no
    // listener to tell.
    CleanRefId();
    if (const auto hub = IEMailDatabaseListener::Of(*this))
        hub->GetGroupListener()->OnDelete(shared_from_this());
}

void CEMailContentBean::OnDeleting() {
    // Made before the listener is told, because CEMailContentListener reads m_deleteInfo when it
    // works through its batch. A mail without a sender link leaves an empty set here, not a null
    // pointer.
    m_deleteInfo = boost::make_shared<delete_context_t>();
    // The ids are copied from the links now, so that the later recount of unread mails need not
    // find the links of a deleted mail.
    for (const auto& link : WriteManagerOf(*this)->GetAddressLinkForType(contentid, kSenderLink))
        m_deleteInfo->senderAddressIds.insert(link->addressid);
    if (const auto hub = IEMailDatabaseListener::Of(*this))
        hub->GetEMailContentListener()->OnDelete(shared_from_this());
}

} // namespace Varnu::PluginNS::EMailNS
