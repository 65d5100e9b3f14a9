/*
 * Carries one writer task through the mail database and hands iCalendar texts to the calendar.
 * Commit runs the caller's work as a transaction; methods called from that work write their rows
 * at once but merely note which conversations, folders and mails need follow-up.
 * UpdateDerivedColumns settles these inside the same transaction, and what AfterCommit has put off
 * runs afterwards. HandleCalendar describes the mail a text came with, lets the intake store it,
 * and may clear meeting ids on other mails' parts so that those are read again. Commit empties the
 * notes when it starts, so they have to be made within its work.
 */
#include "Postwerk/email/sync/writer/WriteTask.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/account/EMailDomainManager.h"
#include "Postwerk/calendar/store/MeetingIds.h"
#include "Postwerk/calendar/sync/CalendarChanges.h"
#include "Postwerk/calendar/sync/MeetingIntake.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/protocol/EMailUtils.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/IndividualMark.h"
#include "Postwerk/email/sync/download/EMailPartRequestQueue.h"
#include "Postwerk/email/sync/intake/EMailDllHandlerImpl.h"
#include "Postwerk/helper/MimeUtils.h"

#include <boost/algorithm/string/join.hpp>

#include <algorithm>
#include <set>

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

// A link whose folder is gone counts against Sent. A mail without links would pass, so the caller
// has to know that some are left.
bool LiesOnlyInSent(CEMailDatabaseManager& database, CEMailContentBean& mail) {
    return std::ranges::all_of(mail.GetLinks(), [&](const auto& link) {
        const auto folder = database.GetFolder(link->folderId);
        return folder.IsValid() && folder->m_folderType == folder_sent;
    });
}

// Lower case lets addresses be compared and kept in sets as plain strings. Mails without a
// sender's address share kNoAddress instead of an empty string.
std::string SenderOf(const CEMailContentBean& mail) {
    const std::string address = AsciiText::Lower(EMailAddressMetaInfo(mail.m_from).GetEMail());
    return address.empty() ? kNoAddress : address;
}

// Who has written it, where the sender's address is that of a mailing list; empty for any other mail.
std::string AuthorOf(const CEMailContentBean& mail) {
    // Without an '@', find gives npos, and npos + 1 wraps to 0, so the host becomes the whole
    // sender and substr does not throw.
    const std::string sender = SenderOf(mail), host = sender.substr(sender.find('@') + 1);
    std::set<std::string> authors; // the member's address may stand beside a forged one
    const EMailAddressMetaInfoList answered(mail.m_replyTo);
    for (const auto& author : answered.GetList())
        authors.insert(AsciiText::Lower(author->GetEMail()));
    // A service has many addresses at its own host.
    std::erase_if(authors, [&](const std::string& author) {
        return author == sender || (author.ends_with("@" + host) && !G::EMailDomainManager()->IsPublic(host));
    });
    // The title steps in when no Reply-To address is left and WithoutMember changes it. Otherwise
    // the addresses are joined in the set's sorted order, so the same authors give the same string
    // however the mail listed them; HandleCalendar compares these strings.
    const std::string name = EMailAddressMetaInfo(mail.m_from).GetTitle();
    return authors.empty() && WithoutMember(name) != name ? name : boost::join(authors, " ");
}

// Links to missing folders add nothing, so the set may be empty. HandleCalendar then takes the
// mail neither for junk nor for trash.
std::set<int> KindsOfFolders(CEMailDatabaseManager& database, CEMailContentBean& mail) {
    std::set<int> kinds;
    for (const auto& link : mail.GetLinks())
        if (const auto folder = database.GetFolder(link->folderId); folder.IsValid())
            kinds.insert(folder->GetKind());
    return kinds;
}

// Whether somebody passes on what anybody may have sent them as a file. Some services send nothing but files,
// but the person's programs say what they want of whom they invite or answer.
bool PassesCalendarFileOn(CEMailDatabaseManager& database, const CEMailContentBean& mail, bool isPersons) {
    const bool isForward = AnsweredMail::HasForwardMark(mail.m_subject);
    return std::ranges::any_of(database.QueryEMailPartList(mail.contentid), [&](const auto& part) {
        return part->beantype == kAttachmentPart && GetServerPartId(part->m_partId) != part->m_partId &&
               (isForward || (isPersons && part->m_mimeType == kMimeCalendarFile));
    });
}

} // namespace

write_task_t::InnerEMailSyncToDbLoopActionImpl(const boost::shared_ptr<CApplicationResource>& services)
    : m_services(services)
    , m_database(services->EMailDatabaseWriteManager()) {}

// The clearing comes first because work that threw may have left its notes behind, and they must
// not leak into this task. The derived columns are updated inside the transaction, so they are
// kept or dropped together with the rows they sum up.
void write_task_t::Commit(const std::function<void()>& work) {
    m_changedGroups.clear();
    m_changedFolders.clear();
    m_apart.clear();
    m_afterCommit.clear();
    m_database->Atomically([&] {
        work();
        UpdateDerivedColumns();
    });
    // An exception from Atomically leaves before this loop, so nothing that was put off runs for
    // work that failed that way. The list is moved out first, so a function calling AfterCommit
    // does not grow the vector being walked.
    for (const auto& function : std::exchange(m_afterCommit, {}))
        function();
}

void write_task_t::UpdateDerivedColumns() {
    // Rejoining comes before the recomputation, as it can change which mails a conversation holds.
    // Finish is called once, after the last Rejoin.
    if (!m_apart.empty()) {
        CConversationIntake conversations(*m_database, 0);
        for (const int mailId : m_apart)
            conversations.Rejoin(mailId);
        conversations.Finish();
    }
    for (const int groupId : m_changedGroups)
        RecomputeConversation(*m_database, groupId, LatestMail::Keep);
    for (const int folderId : m_changedFolders) {
        auto folder = m_database->GetFolder(folderId);
        if (!folder.IsValid())
            continue;
        // Counted afresh from the database, so the order and number of changes to a folder do not
        // matter. With 5 stored and 4 counted, exchange returns 5, leaves 4 in the bean, and the
        // row is written; with 4 and 4 the write is spared.
        const int count = m_database->GetFolderUnseenCount(folderId);
        if (std::exchange(folder->m_nUnSeenCount, count) != count)
            folder.Update();
    }
}

// The conversation is noted whichever flag changed, but the unseen counts depend on the read state
// alone, so other flags spare the folders a recount.
void write_task_t::SaveFlags(BeanPointerT<CEMailContentBean>& mail, bool isReadChanged) {
    mail.Update();
    SyncUpdateGroupInfo(mail->groupid);
    if (isReadChanged)
        RecountFoldersOf(*mail.GetBean());
}

void write_task_t::RecountFoldersOf(CEMailContentBean& mail) {
    for (const auto& link : mail.GetLinks())
        SyncUpdateUnseenFolderInfo(link->folderId);
}

void write_task_t::SyncDeleteLinksImpl(const BeanListT<CEMailFolderLinkBean>& links) {
    for (auto link : links) {
        auto mail = link->GetEMail();
        // A link whose mail is gone has no conversation or read state to look after, so the row is
        // simply dropped.
        if (!mail.IsValid()) {
            link.Delete();
            continue;
        }
        // Noted before the link is removed, while its folder id is still at hand. Losing a read
        // mail leaves the folder's unseen count as it was.
        if (!mail->IsReaded())
            SyncUpdateUnseenFolderInfo(link->folderId);
        // True means that the last link went, and the mail goes too, its conversation noted first.
        // Otherwise the copies left decide: if an unread mail lay in Inbox and Sent and the Inbox
        // link goes, only Sent remains, so it becomes read unless it has labels.
        if (mail->RemoveLink(link)) {
            SyncUpdateGroupInfo(mail->groupid);
            mail.Delete();
        } else if (!mail->IsReaded() && !mail->HasLabels() && LiesOnlyInSent(*m_database, *mail.GetBean())) {
            mail->SetReaded(true); // it was unread for the sake of the copy that came back
            SaveFlags(mail, true);
        }
    }
}

void write_task_t::TakeInvitationsFromJunk(int mailId, bool readsOthersAgain) {
    const auto calendar = m_services->CalendarDatabaseWriteManager();
    for (auto& part : m_database->QueryEMailPartList(mailId)) {
        if (part->beantype != kCalendarPart || part->meetingid.empty())
            continue;
        const auto meeting = calendar->QueryMeetingBean(part->meetingid);
        // A meeting that came from this very mail is taken back from the bin. One from another
        // mail is taken back only if it lies in the trash and no new reading is wanted.
        if (meeting.IsValid() && (meeting->emailrecordid == mailId ||
                                  (!readsOthersAgain && meeting->flag == meeting_flag_trash))) {
            calendar->InTransaction([&] { CalendarChanges::TakeFromBin(*calendar, part->meetingid); });
        } else if (readsOthersAgain) {
            // The calendar has nothing from this mail's text, so the part loses its id to be read
            // anew. This does not start the fetch; FetchInvitations does.
            part->meetingid.clear();
            part.Update();
        }
    }
}

void write_task_t::PutInvitationsInJunk(int mailId) {
    const auto calendar = m_services->CalendarDatabaseWriteManager();
    const std::string ownAddress = GetOwnAddress(*m_services->GetContext());
    for (const auto& part : m_database->QueryEMailPartList(mailId))
        if (part->beantype == kCalendarPart && !part->meetingid.empty()) {
            // The meeting goes to junk first, because HearOthersThanJunk looks at the flag and the
            // mail id that the calendar holds after this step.
            calendar->InTransaction(
                [&] { CalendarChanges::PutInJunk(*calendar, part->meetingid, mailId, ownAddress); });
            HearOthersThanJunk(part->meetingid, mailId);
        }
}

// Somebody may have sent a ticket's text before its true sender did.
void write_task_t::HearOthersThanJunk(const std::string& meetingId, int mailId) {
    const auto calendar = m_services->CalendarDatabaseWriteManager();
    const meeting_ptr_t meeting = calendar->QueryMeetingBean(meetingId);
    // Goes on only if the junk meeting stems from this mail and its inviter is not the organizer.
    // Where the organizer sent it in person, there is no truer sender to look for.
    if (!meeting.IsValid() || meeting->flag != meeting_flag_junk || meeting->emailrecordid != mailId ||
        meeting->inviter == meeting->organizer)
        return;
    std::set<std::string> others;
    for (const auto& mail : m_database->QueryEmailsByMeetingId(meetingId))
        others.insert(SenderOf(*mail.GetBean()));
    others.erase(meeting->inviter);
    others.erase(AsciiText::Lower(GetOwnAddress(*m_services->GetContext())));
    std::erase_if(others, [&](const std::string& sender) { // whose other text the person has accepted
        const meeting_ptr_t apart = calendar->QueryMeetingBean(MeetingIds::BySender(meetingId, sender));
        return apart.IsValid() && !IsOff(apart->flag);
    });
    if (!others.empty())
        ReadInvitationsAgain(meetingId, others, mailId);
}

void write_task_t::FetchInvitations() {
    // The function holds the context and not this, since it is run later for the account, when the
    // task may be gone. Waiting for the commit lets the queue find the cleared ids already stored.
    AfterCommit([context = m_services->GetContext()] {
        PostToAccount(context, [](CApplicationResource& services) {
            if (const auto queue = services.EMailPartRequestQueue())
                queue->FetchMissingMeetings();
        });
    });
}

// They may have been taken for another's meeting with the same UID.
void write_task_t::ReadInvitationsAgain(const std::string& meetingId, const std::set<std::string>& senders,
                                        int exceptMail) {
    // A part may carry the sender's own meeting id or the plain UID, so both are searched. Where
    // they are equal, the set holds one and the mails are gone through once.
    const std::set<std::string> ids{meetingId, MeetingIds::UidOf(meetingId)};
    for (const std::string& id : ids)
        for (const auto& mail : m_database->QueryEmailsByMeetingId(id)) {
            if (mail->contentid == exceptMail || !senders.contains(SenderOf(*mail.GetBean())))
                continue;
            for (auto& part : m_database->QueryEMailPartList(mail->contentid))
                if (part->beantype == kCalendarPart && ids.contains(part->meetingid)) {
                    part->meetingid.clear();
                    part.Update();
                }
        }
    FetchInvitations();
}

// Where the server has labels, what each has got of an individual mail is a mail of its own.
void write_task_t::JoinIndividualCopies(const std::string& messageId, const std::string& ownAddress,
                                        calendar_source_t& source) {
    auto copies = m_database->GetSentMailsByMessageId(messageId);
    // Only copies that may be individual count, so that other sent mails with this Message-ID add
    // no guests.
    std::erase_if(copies, [&](const auto& copy) { return !MayBeIndividual(*copy.GetBean(), ownAddress); });
    std::set<std::string> guests;
    for (const auto& copy : copies) {
        const EMailAddressMetaInfoList recipients(copy->m_to);
        for (const auto& recipient : recipients.GetList())
            guests.insert(AsciiText::Lower(recipient->GetEMail()));
    }
    const auto isMarked = [](const auto& copy) { return IsMarkedAsIndividual(*copy.GetBean()); };
    // The first copy, to anna, gives one guest and passes as ordinary. When the one to ben arrives
    // there are two guests, and both copies are marked. From then on a mark is enough, even if a
    // single copy is left.
    if (guests.size() < 2 && std::ranges::none_of(copies, isMarked))
        return; // an ordinary mail to one
    source.guests = guests;
    for (auto& copy : copies) {
        source.copies.insert(copy->contentid);
        if (!isMarked(copy)) {
            MarkAsIndividual(*copy.GetBean());
            copy.Update();
        }
    }
}

std::string write_task_t::HandleCalendar(const std::string& ics, int mailId, const CalendarContext& context) {
    const std::string ownAddress = GetOwnAddress(*m_services->GetContext());
    const auto senderOf = [this](int id) {
        const auto mail = m_database->GetEMailContent(id);
        return mail.IsValid() ? std::optional(SenderOf(*mail.GetBean())) : std::nullopt;
    };
    const auto authorOf = [this](int id) {
        const auto mail = m_database->GetEMailContent(id);
        return mail.IsValid() ? AuthorOf(*mail.GetBean()) : std::string();
    };
    const auto liesWithOthers = [this](int id) {
        auto mail = m_database->GetEMailContent(id);
        return mail.IsValid() && LiesOnlyWithOthers(*m_database, *mail.GetBean());
    };
    // True if, leaving out mails that lie in junk alone, at least one mail with this meeting id
    // bears the date and all such mails share the given sender and the author of the mail in hand.
    // No mail at all gives false, which all_of alone would not.
    const auto hasWrittenAlone = [&](const std::string& sender, const std::string& meetingId, int date) {
        auto mails = m_database->QueryEmailsByMeetingId(meetingId);
        std::erase_if(mails, [&](const auto& mail) {
            return int(mail->serverdate) != date ||
                   KindsOfFolders(*m_database, *mail.GetBean()) == std::set<int>{folder_junk};
        });
        return !mails.empty() && std::ranges::all_of(mails, [&](const auto& mail) {
            return SenderOf(*mail.GetBean()) == sender && AuthorOf(*mail.GetBean()) == authorOf(mailId);
        });
    };
    // For mail 0, or a mail that is not found, the block below is skipped and the source reaches
    // the intake just as it is set up here.
    calendar_source_t source{mailId,   std::nullopt, mailId == 0,    false,          context,
                             senderOf, authorOf,     liesWithOthers, hasWrittenAlone};
    // An appointment of the person's own needs no mail, and is stored even where those can't be read.
    if (const auto mail = mailId ? m_database->GetEMailContent(mailId) : BeanPointerT<CEMailContentBean>();
        mail.IsValid()) {
        source.date = static_cast<int>(mail->serverdate);
        const std::set<int> folders = KindsOfFolders(*m_database, *mail.GetBean());
        // Anybody can send a mail in the person's name, which a filter or the person may then file, but not
        // into the Sent folder.
        const bool isPersons =
            senderOf(mailId) == AsciiText::Lower(ownAddress) && folders.contains(folder_sent);
        source.isPassedOn = PassesCalendarFileOn(*m_database, *mail.GetBean(), isPersons);
        source.isOwn = isPersons && !source.isPassedOn;
        // A single further folder lifts a mail out of junk: {junk, inbox} is not junk. For the
        // trash, {trash} and {junk, trash} count, but {trash, inbox} does not. The comparison with
        // includes relies on both sets being sorted.
        source.isJunk = folders == std::set<int>{folder_junk};
        source.isInTrash = folders.contains(folder_trash) &&
                           std::ranges::includes(std::set<int>{folder_junk, folder_trash}, folders);
        if (source.isOwn)
            JoinIndividualCopies(mail->m_messageID, AsciiText::Lower(ownAddress), source);
    }
    const auto calendar = m_services->CalendarDatabaseWriteManager();
    meeting_ptr_t meeting;
    // Made once the source is filled in, guests and copies included, as Store judges the text by
    // it.
    CMeetingIntake intake(*calendar, ownAddress, source);
    calendar->InTransaction([&] { meeting = intake.Store(ics); });
    if (!meeting.IsValid())
        return "";
    if (source.isJunk)
        HearOthersThanJunk(meeting->meetingid, mailId);
    // The mail just stored is left out, or storing it would ask for its own text again.
    if (const std::set<std::string> unheard = intake.ListUnheard(); !unheard.empty())
        ReadInvitationsAgain(meeting->meetingid, unheard, mailId);
    return meeting->meetingid;
}

} // namespace Varnu::PluginNS
