#pragma once

#include "Postwerk/email/store/bean/BeanFwd.h"
#include "Postwerk/email/store/listener/BaseListener.h"

#include <map>
#include <set>

// A listener for each bean class with hooks. After its own work, each has the UI thread refresh the caches of
// its rows and then fire the account's notification.
namespace Varnu::PluginNS {

// Recounts the unread mails of senders, and takes deleted mails out of the full-text index.
class CEMailContentListener : public CBaseListenerT<CEMailContentListener, EMailNS::CEMailContentBean> {
public:
    using CBaseListenerT::CBaseListenerT;
    void DoBeforeDelete(const bean_ptr& mail);
    void DoBeforeUpdating(const bean_ptr&) {}
    void OnBeanPorcessing();
};

// Tells in which folders, and how far down, conversations have changed.
class CEMailGroupBeanListener : public CBaseListenerT<CEMailGroupBeanListener, EMailNS::CEMailGroupBean> {
public:
    using CBaseListenerT::CBaseListenerT;
    void OnBeanPorcessing();
};

// Recounts a mail's attachments when a part becomes inline, or ceases to be.
class CEMailContentPartListener
    : public CBaseListenerT<CEMailContentPartListener, EMailNS::CEMailAttachmentPartBean> {
public:
    using CBaseListenerT::CBaseListenerT;
    void OnBeanPorcessing();
};

// Announces every batch.
class CEMailFolderListener : public CBaseListenerT<CEMailFolderListener, EMailNS::CEMailFolderBean> {
public:
    using CBaseListenerT::CBaseListenerT;
    void OnBeanPorcessing();
};

// Tells in which folders, and how far down, mails have come or gone.
class CEMailFolderLinkListener
    : public CBaseListenerT<CEMailFolderLinkListener, EMailNS::CEMailFolderLinkBean> {
public:
    using CBaseListenerT::CBaseListenerT;
    void DoBeforeDelete(const bean_ptr& link);
    void OnBeanPorcessing();

private:
    std::map<int, std::set<std::uint64_t>> m_deletedPriorities; // of conversations, by folder
};

// Names only drafts that are ready.
class CEMailDraftBeanListener : public CBaseListenerT<CEMailDraftBeanListener, EMailNS::CEMailDraftBean> {
public:
    using CBaseListenerT::CBaseListenerT;
    void OnBeanPorcessing();
};

// Has new addresses classified, and tells which categories have other members or unread counts.
class CEMailPureAddressBeanListener
    : public CBaseListenerT<CEMailPureAddressBeanListener, EMailNS::CEMailPureAddressBean> {
public:
    using CBaseListenerT::CBaseListenerT;
    void OnBeanPorcessing();
};

// Nothing follows these links.
class CEMailAddressLinkListener
    : public CBaseListenerT<CEMailAddressLinkListener, EMailNS::CEMailAddressLinkBean> {
public:
    using CBaseListenerT::CBaseListenerT;
    void OnBeanPorcessing() {}
};

// Announces new titles apart.
class CEMailContactGroupListener
    : public CBaseListenerT<CEMailContactGroupListener, EMailNS::CEMailContactGroupBean> {
public:
    using CBaseListenerT::CBaseListenerT;
    void OnBeanPorcessing();
};

// Also names the mails that carry a modified meeting.
class CEMailMeetingBeanListener
    : public CBaseListenerT<CEMailMeetingBeanListener, EMailNS::CEMailMeetingBean> {
public:
    using CBaseListenerT::CBaseListenerT;
    void OnBeanPorcessing();
};

// Any change of a rule modifies its meeting.
class CEMailMeetingRuleBeanListener
    : public CBaseListenerT<CEMailMeetingRuleBeanListener, EMailNS::CEMailMeetingRuleBean> {
public:
    using CBaseListenerT::CBaseListenerT;
    void OnBeanPorcessing();
};

// So does any change of an attendee.
class CEMailMeetingResponseBeanListener
    : public CBaseListenerT<CEMailMeetingResponseBeanListener, EMailNS::CEMailMeetingResponseBean> {
public:
    using CBaseListenerT::CBaseListenerT;
    void OnBeanPorcessing();
};

} // namespace Varnu::PluginNS
