/*
 * Decides whether an incoming or just sent record is a mail that is stored already, and writes the
 * rows that follow from this. Store works out the record's identity, settles it with the pending
 * changes of the folder, then tries a waiting mail, a known mail and at last a new row. A unique
 * id, an own marker or a Message-ID leads to a candidate, and where that is not proof enough,
 * sender, date and parts are compared. Work for the search index, the download queues and the
 * action delivery gathers in m_followUps. Announce runs it, so it has to come after Store and
 * Finish.
 */
#include "Postwerk/email/sync/intake/EMailDllHandlerImpl.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/RawLogger.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/IndividualMark.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/email/sync/action/ActionDelivery.h"
#include "Postwerk/email/sync/action/ActionJournal.h"
#include "Postwerk/email/sync/download/EMailPartRequestQueue.h"
#include "Postwerk/email/sync/download/EMailTextRequestQueue.h"
#include "platform/mailwire/Sender.h"

#include <boost/algorithm/string/join.hpp>
#include <boost/algorithm/string/trim.hpp>

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;

constexpr unsigned kLastHeaderDate = 0x7FFFFFFE;

// Identify fills this once for each record, all but the flags. Those are set later in Store, so
// nothing that runs before that step may read them.
struct CEMailDllHandlerImpl::identity_t {
    unsigned uid = 0;
    unsigned date = 0;
    std::string messageId;
    std::string uniqueId; // a mail is stored once under it, however many folders hold it
    std::string threadId; // where the server has conversations of its own
    std::string ownId;    // under which this program says to have sent it
    int flags = 0;
    bool isLocal = false;      // it has just been sent
    bool hasOnlyPlace = false; // its folder and UID are its unique id

    // What the mail says itself, as far as it makes sense.
    unsigned GetDateOf(const IEMailHeader& header) const {
        // A header date beyond the limit gives way to the arrival date. A header date of 0 passes
        // the test and is kept.
        const unsigned said = header.GetDate();
        return said <= kLastHeaderDate ? said : date;
    }
    unsigned long long GetDisplayPriority() const {
        // The date fills the upper 32 bits and the UID the lower ones, so mails sort by date and,
        // within one second, by UID. Date 2 and UID 5 give 2 * 4294967296 + 5 = 8589934597. The
        // cast must come before the shift, as a 32-bit value can't be shifted by 32.
        return static_cast<unsigned long long>(date) << 32 | uid;
    }
};

namespace {

bool IsOwnMessageId(std::string_view id) {
    static const std::string start = "qzt_", end = std::string("@") + kMailIdHost;
    // The size test is strict, so at least one character lies between the start and the end, and
    // the two can't overlap in a short id.
    return id.size() > start.size() + end.size() && id.starts_with(start) && id.ends_with(end);
}

// A folded "a\r\n b" becomes "a  b": the return goes, the line feed turns into a blank, and inner
// runs of blanks stay. Stored subjects have gone through this, so a header's subject must do so
// too before it is compared with one.
std::string ___RemoveReturnAndBlank(std::string subject) {
    std::erase(subject, '\r');
    std::ranges::replace(subject, '\n', ' ');
    boost::trim_if(subject, [](char c) { return c == ' ' || (c >= '\t' && c <= '\r'); });
    return subject;
}

} // namespace

bool FollowServerFlags(CEMailDatabaseManager& database, CEMailContentBean& mail, int flags, int folderId) {
    // Only links with a UID count, since a link with UID 0 still waits for the server's word.
    const auto liesElsewhere = [&] {
        return std::ranges::any_of(mail.GetLinks(), [&](const auto& link) {
            return link->folderId != folderId && link->GetUID() != 0;
        });
    };
    // A mail sent to oneself lies in Sent as read and in another folder as unread. Without this
    // step the copy in Sent would mark the unread one as read. The kind of the folder is looked up
    // only when the other conditions hold.
    if ((flags & kMailRead) && !mail.IsReaded() && liesElsewhere()) {
        if (IsOfKind(database, folderId, folder_sent))
            flags &= ~kMailRead;
    }
    return mail.UpdateEMailFlag(flags);
}

// m_addresses is built from m_ownAddress and m_isJunk, and members are initialised in the order of
// their declaration, so both have to be declared before it.
CEMailDllHandlerImpl::CEMailDllHandlerImpl(CEMailDatabaseManager& database, int folderId)
    : m_database(database)
    , m_folderId(folderId)
    , m_isSent(IsOfKind(database, folderId, folder_sent))
    , m_isJunk(IsOfKind(database, folderId, folder_junk))
    , m_isTrash(IsOfKind(database, folderId, folder_trash))
    , m_isOfOthers(IsOfOthers(database, folderId))
    , m_pending(database, folderId)
    , m_ownAddress(AsciiText::Lower(GetOwnAddress(*database.GetContext())))
    , m_addresses(database, m_ownAddress, m_isJunk)
    , m_conversations(database, folderId) {}

// Returns an empty pointer for a record without a header and for a mail that is leaving this
// folder. Otherwise the mail is one that waited, one that was known or a new one, tried in this
// order.
CEMailDllHandlerImpl::mail_ptr_t CEMailDllHandlerImpl::Store(const IEMailContent& record,
                                                             const std::string& localId) {
    const auto header = record.GetHeader();
    if (!header)
        return {};
    identity_t identity = Identify(record, *header, localId);
    // Such a mail is reported to m_pending under its marker, because its unique id holds nothing
    // but folder and UID, which change with a move.
    const bool isOwn = identity.hasOnlyPlace && !identity.ownId.empty();
    const std::string looks =
        LooksOfMail(identity.messageId, ___RemoveReturnAndBlank(header->GetSubject()), identity.date);
    CPendingChanges::arrival_t arrival;
    const auto isCopyOf = [&](int mailId) {
        mail_ptr_t mail = m_database.GetEMailContent(mailId);
        // A mail whose row is gone can't be compared any more and counts as a match.
        return !mail.IsValid() || IsCopyOf(mail, identity, record);
    };
    if (!identity.isLocal)
        arrival = m_pending.OnArrived(isOwn ? identity.ownId : identity.uniqueId, looks, identity.date,
                                      identity.uid, isCopyOf);
    if (arrival.hasWish)
        CarryOutActions();
    // Storing it now would bring back a mail that is on its way out of the folder.
    if (!identity.isLocal && m_pending.IsLeaving(identity.uid))
        return {};
    // Changes of marks that are still pending go before the server's flags, which may be older.
    identity.flags = m_pending.Keep(identity.uid, record.GetFlags());

    // A mail that has just been sent skips this search, so `arrival` may stay empty for it.
    mail_ptr_t mail = identity.isLocal ? mail_ptr_t() : FindWaiting(identity, record, arrival.mailId);
    if (mail.IsValid()) { // it names all its recipients, whom the server may call otherwise
        AdoptServerCopy(mail, record, identity);
    } else if (mail = FindKnown(identity, record); mail.IsValid()) {
        // Both answers are needed from before RefreshKnown. It links the mail to this folder,
        // after which the mail would no longer be new in Sent, nor lie in the bin alone.
        const bool isNewlySent = m_isSent && !mail->HasLinkTo(m_folderId);
        const bool isTakenBack = !m_isTrash && !m_isJunk && LiesInBin(*mail.GetBean());
        RefreshKnown(mail, identity);
        if (isNewlySent || isTakenBack) // only there it is the person's own word, or counts at all
            ReadInvitationAgain(mail->contentid);
        if (m_isSent)
            JoinRecipients(mail, *header);
    } else {
        // A new mail leaves here, so m_hasMetKnownMail is set only by mails that were stored
        // before.
        return Create(record, *header, identity);
    }
    m_hasMetKnownMail = true;
    mail->CheckBodyStruct();
    return mail;
}

CEMailDllHandlerImpl::identity_t CEMailDllHandlerImpl::Identify(const IEMailContent& record,
                                                                const IEMailHeader& header,
                                                                const std::string& localId) const {
    identity_t identity;
    identity.uid = record.GetUID();
    // The server's arrival date goes first, and the header's date stands in when that is 0.
    identity.date = record.GetInternalDate() ? record.GetInternalDate() : header.GetDate();
    identity.messageId = header.GetMessageId();
    // The random id differs at each reading of the same record, so such a mail can't be found
    // again by its Message-ID.
    if (identity.messageId.empty())
        identity.messageId = UUIDHelper::RandomOne();
    identity.ownId = record.GetZorvanInfo();
    identity.isLocal = !localId.empty();
    // The order of the branches matters. A server record whose marker is refused ends in the
    // second one, so its Message-ID can't take the marker's place in the third. Records from
    // folders of others end there too, with or without a marker.
    if (identity.isLocal && identity.ownId.empty())
        identity.ownId = localId;
    else if (!identity.isLocal && (m_isOfOthers || IsMisleading(identity.ownId, header)))
        identity.ownId.clear();
    else if (identity.ownId.empty() && IsOwnMessageId(identity.messageId))
        identity.ownId = identity.messageId;

    // The server's own mail id is the best one, as it is the same in all folders. The marker
    // serves only for sent mails. For the rest, folder 7 and UID 42 give "7.42", which holds only
    // as long as the mail stays in its place.
    if (const auto gmail = record.GetGMailInfo(); gmail && !gmail->GetMessageUniqueId().empty()) {
        identity.uniqueId = gmail->GetMessageUniqueId();
        identity.threadId = gmail->GetMessageThreadId();
    } else if (!identity.ownId.empty() && (identity.isLocal || m_isSent)) {
        identity.uniqueId = identity.ownId;
    } else {
        identity.uniqueId = std::to_string(m_folderId) + "." + std::to_string(identity.uid);
        identity.hasOnlyPlace = true;
    }
    return identity;
}

// Any sender can write a marker, and bounces carry that of the mail they answer. A server may change the
// Message-ID and a list the subject; a mail that shares neither is another. A number is some other mail's id.
bool CEMailDllHandlerImpl::IsMisleading(const std::string& marker, const IEMailHeader& header) const {
    // "7.42" has only digits and dots and is refused at once, while an empty marker isn't
    // misleading. Any other marker is looked up below.
    if (marker.find_first_not_of("0123456789.") == marker.npos)
        return !marker.empty();
    const mail_ptr_t marked = m_database.GetEMailByUniqueId(marker);
    // A marker that belongs to no stored mail passes. So does one whose mail shares either the
    // Message-ID or the cleaned subject with this header.
    return marked.IsValid() && marked->m_messageID != header.GetMessageId() &&
           marked->m_subject != ___RemoveReturnAndBlank(header.GetSubject());
}

// A mail that was stored when it was sent, or that the person has moved here.
CEMailDllHandlerImpl::mail_ptr_t CEMailDllHandlerImpl::FindWaiting(const identity_t& identity,
                                                                   const IEMailContent& record,
                                                                   int awaitedId) const {
    mail_ptr_t mail;
    if (!identity.ownId.empty())
        mail = m_database.GetLocalSameEMail(identity.ownId);
    // In Sent the marker alone is enough. In other folders the content has to agree as well.
    if (mail.IsValid() && !m_isSent && !IsCopyOf(mail, identity, record))
        mail = {};
    // The second way looks for a moved mail by its Message-ID, subject and date, and only while
    // this folder expects one.
    if (!mail.IsValid() && m_pending.AwaitsMail())
        mail = m_database.GetMovedEMail(m_folderId, record.GetHeader()->GetMessageId(),
                                        ___RemoveReturnAndBlank(record.GetHeader()->GetSubject()),
                                        identity.date, awaitedId);
    // The comparison is repeated because the mail may now come from the second search.
    return mail.IsValid() && !m_isSent && !IsCopyOf(mail, identity, record) ? mail_ptr_t() : mail;
}

CEMailDllHandlerImpl::mail_ptr_t CEMailDllHandlerImpl::FindKnown(const identity_t& identity,
                                                                 const IEMailContent& record) {
    mail_ptr_t known = m_database.GetEMailByUniqueId(identity.uniqueId);
    // The folder may have been numbered anew since, while a copy elsewhere has kept the mail.
    if (known.IsValid() && identity.hasOnlyPlace && !known->FindLink(m_folderId, identity.uid).IsValid() &&
        !IsCopyOf(known, identity, record)) {
        // The old mail gives up an id such as "7.42", which now belongs to another one, and gets a
        // random id instead. It has to be saved before the new mail is stored under the freed id.
        known->uniqueId = CActionJournal::kMovedId + UUIDHelper::RandomOne();
        known.Update();
        known = {};
    }
    const bool isFromSent = identity.uniqueId == identity.ownId;
    // The search by Message-ID is only for records with a marker, and only when their unique id is
    // that marker or a mere place. A server's own mail id that was not found means a new mail.
    if (known.IsValid() || identity.ownId.empty() || !(isFromSent || identity.hasOnlyPlace))
        return known;
    for (mail_ptr_t& mail :
         m_database.GetEMailsByMessageId(identity.messageId, identity.GetDateOf(*record.GetHeader()))) {
        // For a record from Sent, a candidate must not lie in this folder yet and must agree in
        // subject, recipients and parts. A mail that is being sent now never takes over an older
        // one.
        const bool isAnother =
            isFromSent && (identity.isLocal || mail->HasLinkTo(m_folderId) || !MayTakeForSent(mail, record));
        if (isAnother || !IsCopyOf(mail, identity, record) || LiesOnlyWithOthers(m_database, *mail.GetBean()))
            continue;
        // Of two that were received, one may be forged by another recipient. Only copies share their arrival,
        // and lie in another folder.
        const bool isReceived = !isFromSent && mail->uniqueId != identity.ownId;
        // For example, the same mail in two folders has one arrival date, while a second delivery
        // has its own and becomes a mail of its own.
        if (isReceived && (mail->serverdate != identity.date || mail->HasLinkTo(m_folderId)))
            continue;
        if (isFromSent)
            TakeForSent(mail, record, identity);
        return mail;
    }
    return known;
}

// Whoever has got a mail knows its ids and can send them back.
bool CEMailDllHandlerImpl::IsCopyOf(mail_ptr_t& mail, const identity_t& identity,
                                    const IEMailContent& record) const {
    // The header is described into a scratch bean, so that its sender has the same form as the
    // stored one. The Message-ID isn't compared here, and a difference in sender, date or parts is
    // enough for a no.
    CEMailContentHeaderBean header;
    FullTextContext_t searched;
    mail_addresses_t(*record.GetHeader()).Describe(header, searched);
    return mail->m_from == header.m_from && mail->m_date == identity.GetDateOf(*record.GetHeader()) &&
           CPartIntake(m_database, record.GetPart()).IsLike(mail);
}

// Only the Sent folder tells for certain what the person has written, to whom and with which files. Of what
// came back before, no more than the text and the files are replaced.
bool CEMailDllHandlerImpl::MayTakeForSent(mail_ptr_t& mail, const IEMailContent& record) const {
    CEMailContentHeaderBean header;
    FullTextContext_t searched;
    mail_addresses_t(*record.GetHeader()).Describe(header, searched);
    // This has to come before m_partList is read below.
    mail->CheckBodyStruct();
    return mail->m_subject == ___RemoveReturnAndBlank(record.GetHeader()->GetSubject()) &&
           mail->m_to == header.m_to && mail->m_cc == header.m_cc &&
           std::ranges::none_of(*mail->m_partList,
                                [](const auto& part) { return part->beantype == kCloudPart; });
}

void CEMailDllHandlerImpl::TakeForSent(mail_ptr_t& mail, const IEMailContent& record,
                                       const identity_t& identity) {
    // From now on GetEMailByUniqueId finds the mail by its marker, and the search by Message-ID
    // isn't needed again.
    mail->uniqueId = identity.uniqueId;
    // Summary and text are emptied here, and the follow-up below has them fetched from the Sent
    // copy. It runs in Announce, after these changes are written, and keeps the id rather than the
    // row.
    mail->m_summary.clear();
    mail.Update();
    if (mail->m_textPart.IsValid()) {
        mail->m_textPart->m_text.clear();
        mail->m_textPart.Update();
    }
    CPartIntake(m_database, record.GetPart()).__UpdateLocalBodyStructure(mail->contentid);
    m_followUps.push_back([context = m_database.GetContext(), id = mail->contentid](auto&, auto&) {
        PostToAccount(context, [id](auto& services) {
            services.EMailTextRequestQueue()->FetchAgain(id);
            services.EMailPartRequestQueue()->FetchAgain(id);
        });
    });
}

void CEMailDllHandlerImpl::AdoptServerCopy(mail_ptr_t& mail, const IEMailContent& record,
                                           const identity_t& identity) {
    LOG_LINE(info) << "Find local email[" << mail->contentid << "],update the status";
    // The date and the sort key both come from the same identity and have to change together, or
    // the mail would be sorted under its old date.
    mail->serverdate = identity.date;
    mail->display_priority = identity.GetDisplayPriority();
    // Marks that the person has changed, and that the server doesn't know yet, win over the
    // server's flags.
    FollowServerFlags(m_database, *mail.GetBean(), KeepMarks(GetMarksWanted(mail->contentid), identity.flags),
                      m_folderId);

    // A marker says more than a place, so a mail stored under it isn't renamed to something like
    // "7.42".
    const bool keepsId = identity.hasOnlyPlace && mail->uniqueId == identity.ownId;
    // Link must stay first in this condition, because the mail needs its link even when the id
    // isn't changed. The id changes only when a waiting link has got its UID and no other mail
    // bears the new id.
    if (Link(mail, identity.uid) && !keepsId && !m_database.GetEMailByUniqueId(identity.uniqueId).IsValid())
        mail->uniqueId = identity.uniqueId;
    CPartIntake(m_database, record.GetPart()).__UpdateLocalBodyStructure(mail->contentid);

    m_conversations.__UpdateGroupInfo(mail->groupid);
    if (!identity.threadId.empty()) {
        const int groupId = m_conversations.FindByThreadId(identity.threadId, mail->groupid);
        // exchange sets the new conversation and returns the old one, so the line is logged only
        // on a real change.
        if (std::exchange(mail->groupid, groupId) != groupId)
            LOG_LINE(info) << "Modfiy local sent email[" << mail->contentid << "] 's groupId";
        m_conversations.__UpdateGroupInfo(groupId);
    }
    mail.Update();
}

// The Sent folder may hold what each recipient has got of a mail that was sent individually. Those copies are
// one mail here, and go to nobody else's eyes when it is answered or changed.
void CEMailDllHandlerImpl::JoinRecipients(mail_ptr_t& mail, const IEMailHeader& header) {
    CEMailContentHeaderBean copy;
    const auto searched = boost::make_shared<FullTextContext_t>();
    mail_addresses_t addresses(header);
    addresses.Describe(copy, *searched);
    copy.m_messageID = header.GetMessageId();
    copy.m_references = header.GetRefList();
    // Both the copy and the stored mail must pass, or the recipients of an ordinary mail would be
    // mixed with those of another.
    if (!MayBeIndividual(copy, m_ownAddress) || !MayBeIndividual(*mail.GetBean(), m_ownAddress))
        return;
    const EMailAddressMetaInfoList known(mail->m_to);
    mail_addresses_t::list_t all;
    // Starting with the known recipients keeps them in front. If the mail names A and the copy
    // names B, `all` ends as A, B and `added` holds only B. A further copy for B leaves `added`
    // empty, and nothing changes.
    for (const auto& recipient : known.GetList())
        all.push_back({recipient->GetEMail(), recipient->GetTitle()});
    mail_addresses_t added = addresses;
    // The sender was linked when the mail was stored, so only the new recipients are handed on.
    added.from.reset();
    std::erase_if(added.to, [&](const auto& recipient) {
        return std::ranges::find(all, recipient.address, &mail_addresses_t::address_t::address) != all.end();
    });
    if (added.to.empty())
        return;

    m_addresses.__HandleAddressLink(added, mail->contentid);
    std::ranges::copy(added.to, std::back_inserter(all));
    // The full list goes back in, since Describe writes the mail's recipients from it. With
    // `added` alone the earlier ones would be lost.
    addresses.to = all;
    addresses.Describe(*mail.GetBean(), *searched);
    MarkAsIndividual(*mail.GetBean());
    mail.Update();
    searched->subject = mail->m_subject;
    searched->display_priority = mail->display_priority;
    m_followUps.push_back([id = mail->contentid, searched](auto&, auto& index) {
        index.AddItemSubject(std::to_string(id), searched);
    });
    ReadInvitationAgain(mail->contentid); // it names one guest; the mail now tells of another
}

// By the server's word, and nowhere else.
bool CEMailDllHandlerImpl::LiesInBin(CEMailContentBean& mail) const {
    const auto& links = mail.GetLinks();
    // The test for no links is needed, as all_of is true for an empty list. One link without a
    // UID, or in any other kind of folder, makes the answer false.
    return !links.empty() && std::ranges::all_of(links, [&](const auto& link) {
        return link->GetUID() != 0 && (IsOfKind(m_database, link->folderId, folder_trash) ||
                                       IsOfKind(m_database, link->folderId, folder_junk));
    });
}

void CEMailDllHandlerImpl::ReadInvitationAgain(int mailId) {
    for (auto& part : m_database.QueryEMailPartList(mailId)) {
        if (part->beantype != kCalendarPart || part->meetingid.empty())
            continue;
        // Emptying the id lets the part count as one whose meeting is missing, which is what the
        // follow-up asks for. Parts without an id have nothing to clear and are passed over.
        part->meetingid.clear();
        part.Update();
        m_followUps.push_back([context = m_database.GetContext()](auto&, auto&) {
            PostToAccount(context,
                          [](auto& services) { services.EMailPartRequestQueue()->FetchMissingMeetings(); });
        });
    }
}

// Other changes of its flags come with the flags' own synchronisation.
void CEMailDllHandlerImpl::RefreshKnown(mail_ptr_t& mail, const identity_t& identity) {
    // This has to be asked before Link below, which would make the answer false.
    const bool isNewHere = !mail->FindLink(m_folderId, identity.uid).IsValid();
    // A mail that is new in this folder, on a server with conversations, takes over all marks.
    // Otherwise only "unread" is followed: a read mail that arrives unread becomes unread, but an
    // unread one that arrives read stays as it is. A mail just sent changes nothing here.
    if (isNewHere && !identity.threadId.empty()
            ? FollowMarksOfLabelled(mail, identity)
            : !identity.isLocal && !(identity.flags & kMailRead) && mail->SetReaded(false)) {
        mail.Update();
        m_conversations.__UpdateGroupInfo(mail->groupid);
    }
    Link(mail, identity.uid);
    CountForSender(mail, false);
}

// In whatever folder the server has the mail.
CPendingActionBean CEMailDllHandlerImpl::GetMarksWanted(int mailId) const {
    CPendingActionBean wish;
    for (const auto& noted : m_database.GetPendingActionsOfMail(mailId)) {
        // The last entry that sets a mark wins, and one that leaves it open changes nothing. So
        // `read` and `starred` may come from different entries.
        wish.read = noted->read == CPendingActionBean::kNotSet ? wish.read : noted->read;
        wish.starred = noted->starred == CPendingActionBean::kNotSet ? wish.starred : noted->starred;
    }
    return wish;
}

// It has its marks in all folders at once, and may be gone from the one where they were changed before that
// was looked at. So what the person wants of them and the server doesn't know yet is wanted here, too.
bool CEMailDllHandlerImpl::FollowMarksOfLabelled(mail_ptr_t& mail, const identity_t& identity) {
    CPendingActionBean wish = GetMarksWanted(mail->contentid);
    // An action that is noted for this very folder and UID already is left alone, not overwritten
    // with the merged wish.
    if (wish.HasWish() && !m_database.GetPendingAction(m_folderId, identity.uid).IsValid()) {
        wish.mailId = mail->contentid;
        wish.mailKey = identity.uniqueId;
        wish.folderId = m_folderId;
        wish.uid = identity.uid;
        wish.mailDate = identity.date;
        wish.since = static_cast<int>(TimeHelper::Now());
        m_database.SavePendingAction(wish);
        CarryOutActions();
    }
    // The wish counts even when no new action was noted, so the server's old flags don't undo it
    // on the screen or in the row.
    return FollowServerFlags(m_database, *mail.GetBean(), KeepMarks(wish, identity.flags), m_folderId);
}

void CEMailDllHandlerImpl::CarryOutActions() {
    m_followUps.push_back([context = m_database.GetContext()](auto&, auto&) {
        // The services are asked for when the follow-up runs, as they may be gone by then.
        if (const auto services = context->AppRes())
            services->ActionDelivery()->CarryOut();
    });
}

CEMailDllHandlerImpl::mail_ptr_t CEMailDllHandlerImpl::Create(const IEMailContent& record,
                                                              const IEMailHeader& header,
                                                              const identity_t& identity) {
    CEMailContentBean row;
    row.display_priority = identity.GetDisplayPriority();
    row.m_createDate = TimeHelper::Now();
    // What the person has just sent is read from the start, whatever flags the record carries.
    row.SetFlags(identity.isLocal ? kMailRead : identity.flags);
    row.uniqueId = identity.uniqueId;
    row.serverdate = identity.date;
    row.m_date = identity.GetDateOf(header);
    row.m_messageID = identity.messageId;
    row.m_subject = ___RemoveReturnAndBlank(header.GetSubject());

    std::vector<std::string> references = header.GetRefAsList();
    // The list is joined before the mail's own id is added. With references a and b and Message-ID
    // c, the row keeps "a;b", while the search for a conversation uses a, b and c.
    row.m_references = boost::join(references, ";");
    references.push_back(identity.messageId);
    // Until the server's copy comes, the person would miss it beside the mail that it answers.
    const int answeredId = identity.isLocal ? m_database.FindThreadOf(references) : 0;
    // Whoever has stolen a mail can answer it with its own references.
    row.groupid = !identity.threadId.empty() ? m_conversations.FindByThreadId(identity.threadId)
                  : answeredId               ? answeredId
                  : m_isJunk                 ? m_conversations.StartWith(identity.messageId)
                             : m_conversations.__FixGroupIdByRefs(references, identity.date, row.m_subject);

    const auto searched = boost::make_shared<FullTextContext_t>();
    const mail_addresses_t addresses(header);
    addresses.Describe(row, *searched);
    row.fromaddressId = m_addresses.GetSenderId(addresses);
    CPartIntake parts(m_database, record.GetPart());
    // The row has to be complete by now, because it is stored right after this. Links, parts and
    // the search entry then need the id that it gets.
    parts.Describe(row);

    mail_ptr_t mail = m_database.CreateEMailContent(row);
    m_conversations.Add(*mail.GetBean());
    m_addresses.__HandleAddressLink(addresses, mail->contentid);
    searched->attList = parts.__HandleBodyStructure(mail, m_followUps);
    searched->subject = row.m_subject;
    searched->display_priority = row.display_priority;
    m_followUps.push_back([id = mail->contentid, searched](auto&, auto& index) {
        index.AddItemSubject(std::to_string(id), searched);
    });

    if (m_folderId != 0)
        mail->AddLink(m_database.CreateFolderLinkItem(mail->contentid, m_folderId, identity.uid));
    // A mail without a folder isn't counted as new for its sender.
    CountForSender(mail, m_folderId != 0);
    return mail;
}

// True when the mail has waited here for its UID.
bool CEMailDllHandlerImpl::Link(mail_ptr_t& mail, unsigned uid) {
    // A link with UID 0 is a place held for the server's copy. After sending, a link with UID 0 is
    // made; when UID 42 arrives, that link takes it and the result is true; a second arrival of 42
    // changes nothing and gives false.
    auto waiting = mail->FindLink(m_folderId, 0);
    // What was just sent has no UID, and may have come already.
    if (m_folderId == 0 || mail->FindLink(m_folderId, uid).IsValid() ||
        (uid == 0 && mail->HasLinkTo(m_folderId)))
        return false;
    if (!waiting.IsValid()) {
        mail->AddLink(m_database.CreateFolderLinkItem(mail->contentid, m_folderId, uid));
        return false;
    }
    waiting->emailUID = static_cast<int>(uid);
    waiting.Update();
    return true;
}

void CEMailDllHandlerImpl::CountForSender(const mail_ptr_t& mail, bool isNew) {
    if (!m_isTrash && !m_isJunk && mail->fromaddressId != 0) // or a forgery would be a friend's latest word
        m_addresses.CountForSender(*mail.GetBean(), isNew);
}

// Has to run in the same atomic step as Store, after it, so that conversations and addresses are
// written together with the mails.
void CEMailDllHandlerImpl::Finish() {
    m_conversations.Finish();
    m_addresses.Finish();
}

void CEMailDllHandlerImpl::Announce() {
    const auto services = m_database.GetContext()->AppRes();
    const auto writer = services ? services->EMailSyncToDbLoop() : nullptr;
    const auto index = services ? services->EMailFullTextSearchDatabase() : nullptr;
    // Without the loop or the index nothing is run, and the follow-ups stay in the list.
    if (!writer || !index)
        return;
    // The list is emptied before the first one runs, so a second call repeats nothing, and a
    // follow-up that adds another can't disturb the loop.
    for (const follow_up_t& followUp : std::exchange(m_followUps, {}))
        followUp(*writer, *index);
}

} // namespace Varnu::PluginNS
