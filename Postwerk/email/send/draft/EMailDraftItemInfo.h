#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/send/draft/DraftAddressList.h"
#include "Postwerk/email/send/draft/DraftAttachmentInfo.h"
#include "Postwerk/email/store/bean/EMailDraftBeans.h"

namespace Varnu::PluginNS {

class IEMailSendInfo;

// The column "m_state".
enum send_state_t : int {
    send_state_waiting,
    send_state_sent,
    send_state_failed,
    send_state_refused, // by the check of its recipients
    send_state_saved,
};

// The column "m_draftType".
enum draft_type_t : int {
    draft_type_normal,
    draft_type_individually,
    draft_type_quick_reply, // as it was typed into a reading page, until a compose window has stored it
    draft_type_appointment, // not yet in the calendar; its references are the record id of the linked mail
};

// How far the present editing has been saved.
enum eDraftState_t : int { draft_unsaved, draft_auto_saved, draft_saved };

// A mail that is being written, was put aside, or waits to be sent. It writes nothing: the draft manager
// does. Texts are UTF-8. Made and changed on the UI thread.
class CEMailDraftItemInfo : public CBaseContextObject {
public:
    using bean_t = EMailNS::CEMailDraftBean;
    using list_ptr = boost::shared_ptr<CDraftAddressMetaInfoList>;

    // A new draft's id, which becomes the message id of its mail.
    static std::string NewId();
    static std::string NewId(const std::string& uuid);

    explicit CEMailDraftItemInfo(const boost::shared_ptr<bean_t>& bean); // loads its attachments
    CEMailDraftItemInfo(const bean_t& columns, draft_attachment_list_t attachments);

    const std::string& GetEMailId() const { return m_bean->m_guid; }
    void SetGuid(const std::string& id) { m_bean->m_guid = id; }
    std::wstring GetSubject() const;
    const std::string& GetRawSubject() const { return m_bean->m_subject; }
    void SetSubject(const std::string& subject) { m_bean->m_subject = subject; }
    const std::string& GetFrom() const { return m_bean->m_from; } // an address, or Name<address>
    void SetFrom(const std::string& from) { m_bean->m_from = from; }

    // Never null. A list is read from its column once; a change of it reaches the column through the setter.
    list_ptr GetTo() { return __GetList(m_to, m_bean->m_to); }
    list_ptr GetCc() { return __GetList(m_cc, m_bean->m_cc); }
    list_ptr GetBcc() { return __GetList(m_bcc, m_bean->m_bcc); }
    void SetTo(const list_ptr& list) { m_bean->m_to = __SetList(m_to, list); }
    void SetCc(const list_ptr& list) { m_bean->m_cc = __SetList(m_cc, list); }
    void SetBcc(const list_ptr& list) { m_bean->m_bcc = __SetList(m_bcc, list); }

    const std::string& GetBody() const { return m_bean->m_body; } // as the editor holds it
    void SetBody(const std::string& html, const std::string& plainText);
    const std::string& GetPlainText() const { return m_bean->m_plain; } // its beginning, on one line
    std::wstring GetSummary() const;
    const std::string& GetSendingContent() const { return m_bean->m_senthtml; }
    void SetSendingContent(const std::string& html) { m_bean->m_senthtml = html; }
    const std::string& GetRefList() const { return m_bean->m_refs; } // message ids between ";"
    void SetRefList(const std::string& references) { m_bean->m_refs = references; }

    // The mail that a quick reply answers, and the address that it came from; 0 for any other draft.
    int GetAnsweredId() const { return m_bean->answeredId; }
    const std::string& GetAnsweredSender() const { return m_bean->answeredSender; }
    void SetAnswered(int mailId, const std::string& sender) {
        m_bean->answeredId = mailId;
        m_bean->answeredSender = sender;
    }

    int GetState() const { return m_bean->m_state; }
    void SetState(int state) { m_bean->m_state = state; }
    int GetCreateDate() const { return m_bean->m_createdate; }
    void SetCreateTime(int seconds) { m_bean->m_createdate = seconds; }
    bool IsReady() const { return m_bean->bReady != 0; } // the outbox lists it
    void SetReady(bool ready) { m_bean->bReady = ready; }
    int GetDraftType() const { return m_bean->m_draftType; }
    void SetDraftType(int type) { m_bean->m_draftType = type; }
    // The recipients, between ";", who have got their individual copy.
    std::wstring GetSent() const;
    void AddSent(const std::wstring& address);
    eDraftState_t GetDraftState() const { return m_draftState; }
    void UpdateDraftState(int state); // it never goes down

    draft_attachment_list_t& GetAttachmentList() { return m_attachments; }
    void SetAttachmentList(const draft_attachment_list_t& attachments) { m_attachments = attachments; }
    draft_attachment_list_t GetCIDList() const; // the inline pictures

    bool GetRawInfo(bean_t& out) const;
    // Over copies of the columns and attachments: no later change of one reaches the other.
    boost::shared_ptr<CEMailDraftItemInfo> Clone() const;

    // The message that was assembled from it. The send, the local copy and the upload all use this one, so
    // they agree even when the files change or go meanwhile.
    const boost::shared_ptr<IEMailSendInfo>& GetAssembled() const { return m_assembled; }
    void SetAssembled(const boost::shared_ptr<IEMailSendInfo>& message) { m_assembled = message; }

    // The program doesn't call what follows.
    bool HasInlineCID() const { return !GetCIDList().empty(); }
    void CopyInfo(const CEMailDraftItemInfo& other); // every column but the id

private:
    static list_ptr __GetList(list_ptr& list, const std::string& column);
    static std::string __SetList(list_ptr& list, const list_ptr& value);

    eDraftState_t m_draftState = draft_unsaved;
    const boost::shared_ptr<bean_t> m_bean;
    draft_attachment_list_t m_attachments;
    list_ptr m_to, m_cc, m_bcc;
    boost::shared_ptr<IEMailSendInfo> m_assembled;
};

using draft_ptr = boost::shared_ptr<CEMailDraftItemInfo>;

} // namespace Varnu::PluginNS
