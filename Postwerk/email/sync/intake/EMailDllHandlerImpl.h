#pragma once

#include "Postwerk/email/sync/action/PendingChanges.h"
#include "Postwerk/email/sync/intake/AddressIntake.h"
#include "Postwerk/email/sync/intake/ConversationIntake.h"
#include "Postwerk/email/sync/intake/PartIntake.h"

namespace Varnu::PluginNS {

class IEMailContent;

// Gives a stored mail the flags that the server has for its copy in this folder. False: nothing has changed.
// What is sent counts as read at once, so the Sent copy of a mail to oneself doesn't tell whether the one
// that came back has been read.
bool FollowServerFlags(EMailNS::CEMailDatabaseManager& database, EMailNS::CEMailContentBean& mail, int flags,
                       int folderId);

// Stores a batch of mail records for one folder (0: for none). It lives within one transaction: Store each
// record, Finish, commit, Announce. After a throw it is of no more use. Write loop.
class CEMailDllHandlerImpl {
public:
    using mail_ptr_t = EMailNS::BeanPointerT<EMailNS::CEMailContentBean>;

    CEMailDllHandlerImpl(EMailNS::CEMailDatabaseManager& database, int folderId);

    // The mail, with its links and parts loaded; not valid when the record has no header, or the person has
    // moved or deleted the mail.
    mail_ptr_t Store(const IEMailContent& record, const std::string& localId = {});
    // Writes what was held back: conversations and correspondents.
    void Finish();
    // Hands the new mails to the index, and the contents that came with them to the writer.
    void Announce();

    // Whether one of the mails was stored before, so that counts can't just be added to.
    bool HasMetKnownMail() const { return m_hasMetKnownMail; }

private:
    struct identity_t;

    identity_t Identify(const IEMailContent& record, const IEMailHeader& header,
                        const std::string& localId) const;
    bool IsMisleading(const std::string& marker, const IEMailHeader& header) const;
    mail_ptr_t FindWaiting(const identity_t& identity, const IEMailContent& record, int awaitedId) const;
    mail_ptr_t FindKnown(const identity_t& identity, const IEMailContent& record);
    bool IsCopyOf(mail_ptr_t& mail, const identity_t& identity, const IEMailContent& record) const;
    bool MayTakeForSent(mail_ptr_t& mail, const IEMailContent& record) const;
    void TakeForSent(mail_ptr_t& mail, const IEMailContent& record, const identity_t& identity);
    void AdoptServerCopy(mail_ptr_t& mail, const IEMailContent& record, const identity_t& identity);
    void JoinRecipients(mail_ptr_t& mail, const IEMailHeader& header);
    bool LiesInBin(EMailNS::CEMailContentBean& mail) const;
    void ReadInvitationAgain(int mailId);
    void RefreshKnown(mail_ptr_t& mail, const identity_t& identity);
    EMailNS::CPendingActionBean GetMarksWanted(int mailId) const;
    bool FollowMarksOfLabelled(mail_ptr_t& mail, const identity_t& identity);
    void CarryOutActions();
    mail_ptr_t Create(const IEMailContent& record, const IEMailHeader& header, const identity_t& identity);
    bool Link(mail_ptr_t& mail, unsigned uid);
    void CountForSender(const mail_ptr_t& mail, bool isNew);

    EMailNS::CEMailDatabaseManager& m_database;
    const int m_folderId;
    const bool m_isSent;
    const bool m_isJunk;
    const bool m_isTrash;
    const bool m_isOfOthers;
    CPendingChanges m_pending;
    const std::string m_ownAddress; // in lower case
    CAddressIntake m_addresses;
    CConversationIntake m_conversations;
    std::vector<follow_up_t> m_followUps;
    bool m_hasMetKnownMail = false;
};

} // namespace Varnu::PluginNS
