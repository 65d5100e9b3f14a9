/*
 * Runs the mail, conversation, star and invitation models against a stored account. The tests
 * write rows through the account's store and read them back through the managers of its services.
 * Many take a model object before they change its row, to see whether the object already held
 * follows the change, stays as it was or gives way to another. The fixture brings an account with
 * an inbox. The last two tests build their own account, because there the order in which the
 * account and other objects come and go matters.
 */
#include "tests/Postwerk/model/ModelTest.h"

#include "OrmLib/orm/DatabaseError.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/mail/EMailFavManager.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/mail/MeetingSummary.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/store/bean/EMailAddressBeans.h"

namespace Varnu::PluginNS {
namespace {

using namespace EMailNS;

struct MailTest : ModelTest {
    IEMailInfoManager& Mails() const { return *Services().EMailInfoManager(); }
    CEMailGroupManager& Groups() const { return *Services().EMailGroupManager(); }
};

TEST_F(MailTest, EveryListGivesTheSameObjectsNewestFirst) {
    const int older = account.AddMail({inbox});
    const int group = Mails().GetEMail(older)->GetGroupId();
    // The second mail joins the first one's conversation, so the lists by group have two entries
    // to put in order as well.
    const int newer = account.AddMail({.folderId = inbox, .groupId = group});
    const int sender = Mails().GetEMail(older)->GetFromAddressId();
    // The ids go in oldest first, with the unknown 999 between them, and each list still has to
    // come back newest first and without a gap or null for 999. The elements are compared as
    // pointers, so an equal mail in a second object would fail.
    for (const email_list_t& list :
         {Mails().GetEMailListByIdList({older, 999, newer}, false), Mails().GetEMailListByGroup(group),
          Mails().GetUnreadEMails(inbox), Mails().GetAllUnreadEMails(), Mails().CheckForBatchGroup({group}),
          Mails().GetEMailLatestNInboxList(20), Mails().GetFromEmailsByAddress(sender),
          Mails().GetEMailConversationList({sender}, 10),
          Mails().GetEMailConversationListUnread({sender}, 10), Mails().GetUnreadEMailsForAddress({sender}),
          Groups().GetGroup(group)->GetEMailList()})
        EXPECT_THAT(list, ElementsAre(Mails().GetEMail(newer), Mails().GetEMail(older)));
    EXPECT_THAT(Mails().GetEMailConversationListStar({sender}, 10), IsEmpty());
    EXPECT_THAT(Mails().GetEMailLatestNSentList(20), IsEmpty());
    EXPECT_EQ(Mails().GetEMail(999), nullptr);
}

TEST_F(MailTest, FollowsItsRowTextPartsAndLinks) {
    const int id = account.AddMail({inbox, "Old"});
    const auto mail = Mails().GetEMail(id);
    // Taken before the row changes: the mail itself goes on to show the new subject, while a
    // header already handed out keeps the old one.
    const auto oldHeader = mail->GetHeader();
    // The conversation names the mails whose text is still to come; this one leaves that list once
    // its text part is stored below.
    EXPECT_THAT(mail->GetGroup()->GetNoTextList(), ElementsAre(mail));
    EXPECT_FALSE(mail->HasAttachmentPart());

    account.Write([&](Store& store) {
        auto text = store.GetEMailTextPart(id);
        text->m_text = "Hello";
        text.Update();
    });
    ChangeMail(id, [](auto& row) {
        row.SetFlags(kMailRead | kMailStarred);
        row.m_subject = "New";
    });
    EXPECT_TRUE(mail->IsReaded() && mail->IsStarred());
    EXPECT_EQ(mail->GetSubject(), L"New");
    EXPECT_EQ(oldHeader->GetSubject(), L"Old");
    EXPECT_EQ(mail->GetTextPart()->GetText(), "Hello");
    EXPECT_THAT(mail->GetGroup()->GetNoTextList(), IsEmpty());

    AddPart(id, "2");
    EXPECT_TRUE(mail->HasAttachmentPart());

    const int work = account.AddFolder("Work");
    // A move gives the mail a link with another id, so the old id is kept here to show that it
    // leads nowhere afterwards.
    const int oldLink = mail->GetFirstLinkForFolder(inbox)->GetRecordId();
    account.Write(
        [&](Store& store) { store.GetEMailContent(id)->MoveLocalLink(store.GetEMailLink(oldLink), work); });
    EXPECT_THAT(Each(mail->GetLinkList(), &CEMailFolderLinkInfo::GetFolderId), ElementsAre(work));
    EXPECT_EQ(Services().EMailFolderLinkManager()->GetEMailLink(oldLink), nullptr);
    std::vector<std::string> labels;
    mail->GetLabelsForRender(labels);
    EXPECT_THAT(labels, ElementsAre("Work"));

    // This link object is held over the next write. It has to take on the new number and still be
    // the one that a search by folder and mail returns.
    const auto link = mail->GetLinkList()[0];
    account.Write([&](Store& store) {
        auto row = store.GetEMailLink(link->GetRecordId());
        row->emailUID = -1;
        row.Update();
    });
    // The row's signed -1 is read back as an unsigned 32-bit number, which makes it the largest
    // one.
    EXPECT_EQ(link->GetUID(), 0xFFFFFFFF);
    EXPECT_EQ(link->GetEMailInfo(), mail);
    EXPECT_EQ(Services().EMailFolderLinkManager()->GetEMailLinkByFolderAndEMailId(work, id), link);

    account.Write([&](Store& store) { store.GetEMailContent(id).Delete(); });
    // After the row is deleted the manager no longer knows the mail, but whoever still holds the
    // object can call Reload on it and finds the last known subject instead of an empty mail.
    EXPECT_EQ(Mails().GetEMail(id), nullptr);
    mail->Reload();
    EXPECT_EQ(mail->GetSubject(), L"New");
}

TEST_F(MailTest, ConversationFollowsItsMails) {
    const auto first =
        Mails().GetEMail(account.AddMail({.folderId = inbox, .subject = "Plan", .flags = kMailRead}));
    const auto group = first->GetGroup();
    EXPECT_TRUE(group->IsAllReaded());
    EXPECT_THAT(group->GetEMailList(), ElementsAre(first));

    // The reply is added without the read flag, so the conversation that was all read no longer
    // is.
    const int reply = account.AddMail({.folderId = inbox, .groupId = group->GetGroupId()});
    EXPECT_EQ(group->GetCount(), 2);
    EXPECT_FALSE(group->IsAllReaded());
    EXPECT_EQ(group->GetEMail()->GetRecordId(), reply);
    // The list was fetched before the reply came and no longer counts as loaded. Asking for the
    // count, the read state and the newest mail has not loaded it again.
    EXPECT_FALSE(group->IsEmailLoaded());
    EXPECT_TRUE(group->ContainEMail(reply));

    const auto other = Mails().GetEMail(account.AddMail({inbox}))->GetGroup();
    // The set of ids says nothing about order: the conversation whose mail was added last comes
    // first, and the unknown 999 is left out.
    EXPECT_THAT(Groups().GetGroupListByIdList(id_set_t{group->GetGroupId(), other->GetGroupId(), 999}),
                ElementsAre(other, group));
    // Only the mail's row is changed; the mail object already held must find its new conversation
    // by itself.
    ChangeMail(first->GetRecordId(), [&](auto& row) { row.groupid = other->GetGroupId(); });
    EXPECT_EQ(first->GetGroup(), other);
    account.Write([&](Store& store) { store.QueryEMailGroupById(group->GetGroupId()).Delete(); });
    EXPECT_EQ(Groups().GetGroup(group->GetGroupId()), nullptr);
}

TEST_F(MailTest, TopicIsTheSubjectWithoutPrefixes) {
    // Prefixes go one after another, with or without a space behind them: " Re: Fw:re: plan "
    // loses three and the outer blanks. "RE:" in capitals stays, and so does a prefix in the
    // middle. A subject made of nothing but a prefix gives an empty topic, while one of blanks
    // alone gives the text for a missing subject.
    const std::pair<std::string, std::string> cases[] = {
        {" Re: Fw:re: plan ", "plan"}, {"RE: plan", "RE: plan"}, {"Re:", ""},
        {"转发：答复：计划", "计划"},  {"a Re: b", "a Re: b"},   {" \t", Text("No Subject")}};
    for (const auto& [subject, topic] : cases)
        EXPECT_EQ(Mails().GetEMail(account.AddMail({inbox, subject}))->GetGroup()->GetGroupTopic(), topic);
}

TEST_F(MailTest, PreloadsAllThatAPageShows) {
    const int plain = account.AddMail({.folderId = inbox, .text = "one"}),
              withFile = account.AddMail({inbox});
    AddPart(withFile, "2");
    // With true as the second argument the attachments and texts are loaded along with the mails.
    // The mail with the file was added last, so it comes first in the list.
    const email_list_t mails = Mails().GetEMailListByIdList({plain, withFile}, true);
    // Asked before HasAttachmentPart, which needs the parts itself and could hide that they had
    // not been preloaded. The text is checked in the same order.
    EXPECT_THAT(Each(mails, &CEMailInfo::IsAttachmentLoaded), ElementsAre(true, true));
    EXPECT_THAT(Each(mails, &CEMailInfo::HasAttachmentPart), ElementsAre(true, false));
    EXPECT_THAT(Each(mails, &CEMailInfo::IsTextLoaded), ElementsAre(true, true));
    EXPECT_EQ(mails[1]->GetTextPart()->GetText(), "one");
    std::vector<std::string> labels;
    mails[0]->GetLabelsForRender(labels);
    EXPECT_THAT(labels, ElementsAre("INBOX"));

    // The conversation is taken before UpdateGroupList, which has to fill this very object from
    // the mails it is given.
    const auto group = mails[0]->GetGroup();
    Groups().UpdateGroupList(mails);
    EXPECT_TRUE(group->IsEmailLoaded());
    EXPECT_THAT(group->GetEMailList(), ElementsAre(mails[0]));
}

TEST_F(MailTest, CopyIsLeftBehindByChanges) {
    const int id = account.AddMail({.folderId = inbox, .subject = "Old", .text = "text"});
    AddPart(id, "2", [](auto& part) { part.beantype = kCalendarPart; });
    // The copy keeps the old subject and has a calendar part of its own, so later changes to the
    // stored mail don't reach it.
    const auto copy = Mails().GetEMail(id)->Clone();
    ChangeMail(id, [](auto& row) { row.m_subject = "New"; });
    EXPECT_EQ(copy->GetSubject(), L"Old");
    EXPECT_EQ(copy->GetTextPart()->GetText(), "text");
    ASSERT_NE(copy->GetCalendarPart(), nullptr);
    EXPECT_NE(copy->GetCalendarPart(), Mails().GetEMail(id)->GetCalendarPart());
    EXPECT_THAT(copy->GetAddressList(), ElementsAre("ann@example.org", "me@example.org"));
}

TEST_F(MailTest, NewLinksConcernTheViewsFromTheOldestMailShownOn) {
    EXPECT_FALSE(Mails().UpdateEMailLinkIfExists({999}, -1));
    // From here on one mail is loaded, and its priority is the border. An unknown mail concerns
    // the views only when its priority is above that border; an equal one is not enough. A mail
    // that is already loaded concerns them even with priority 0, and an empty set of ids never
    // does here.
    const auto mail = Mails().GetEMail(account.AddMail({inbox}));
    EXPECT_TRUE(Mails().UpdateEMailLinkIfExists({999}, mail->GetDisplayPriority() + 1));
    EXPECT_FALSE(Mails().UpdateEMailLinkIfExists({999}, mail->GetDisplayPriority()));
    EXPECT_FALSE(Mails().UpdateEMailLinkIfExists({}, -1));
    EXPECT_TRUE(Mails().UpdateEMailLinkIfExists({mail->GetRecordId()}, 0));
}

TEST_F(MailTest, TellsWhetherMailsInvolveAnAddressCachedOrNot) {
    const int received = account.AddMail({inbox}), own = account.AddMail({inbox, "", "me@example.org"});
    // The uncached round has to come first, because reading the list puts both mails into the
    // cache.
    for (const bool cached : {false, true}) {
        if (cached)
            Mails().GetEMailListByIdList({received, own}, false);
        for (const auto& [address, mail] :
             {std::pair{"ann@example.org", received}, {"me@example.org", own}}) {
            const int addressId = Services().EMailAddressManager()->GetEMailAddress(address)->GetRecordId();
            std::uint64_t priority = 0;
            // The sum of both ids less this one is the id of the other mail, in which the address
            // must not be found.
            EXPECT_FALSE(
                Mails().IsEMailIncludeAddressNoCached({received + own - mail}, {addressId}, priority));
            EXPECT_TRUE(Mails().IsEMailIncludeAddressNoCached({received, own}, {addressId}, priority));
            // Both mails were passed, but the priority handed back is that of the one that
            // involves the address.
            EXPECT_EQ(priority, account.Read().GetEMailContent(mail)->display_priority);
        }
    }
}

// Nor does it stand among what the person and the other have written to each other.
TEST_F(MailTest, InThePersonsNameIsNotTheirsWhereOthersCanPutIt) {
    for (const bool isShared : {false, true}) {
        const int folder = account.AddFolder(isShared ? "Team" : "Archive");
        const int id = account.AddMail({folder, "", "me@example.org"});
        CEMailAddressLinkBean toAnn;
        account.Write([&](Store& store) {
            auto row = store.GetFolder(folder);
            row->SetOfOthers(isShared);
            row.Update();
            toAnn.addressid = store.GetOrCreatePureEMailAddress("ann@example.org")->addressid;
            toAnn.contentid = id;
            toAnn.linktype = kRecipientLink;
            store.CreateAddressLink(toAnn);
        });
        EXPECT_EQ(Mails().GetEMail(id)->IsFromPerson(), !isShared);
        // The first round stores one mail to Ann in a folder of the person's own, which makes one
        // conversation. The second adds a mail in a shared folder, and the count has to stay at
        // one.
        EXPECT_THAT(Mails().GetEMailConversationList({toAnn.addressid}, 10), testing::SizeIs(1)) << isShared;
    }
}

TEST_F(MailTest, StarredConversationsComeInPages) {
    account.Write([&](Store& store) {
        // Mail 7 gets no star, which leaves 40 of 41: exactly two pages of 20. A full last page
        // must not be taken as a sign that more will follow.
        for (int i = 0; i < 41; ++i)
            account.AddMail(store, {.folderId = inbox, .flags = i == 7 ? 0 : kMailStarred});
    });
    const auto starred = Services().EMailFavManager();
    EXPECT_EQ(starred->GetLoadedList().size(), 20u);
    EXPECT_TRUE(starred->HasMore());
    starred->Loadmore();
    // Resetting after a second page was loaded keeps the length reached so far, 40, and doesn't
    // fall back to the first 20.
    starred->ResetList();
    EXPECT_EQ(starred->GetLoadedList().size(), 40u);
    EXPECT_FALSE(starred->HasMore());
}

TEST_F(MailTest, SummaryTellsABodyWithoutWordsFromOneThatIsMissing) {
    const int id = account.AddMail({inbox});
    const auto mail = Mails().GetEMail(id);
    // An empty summary stands for a body that is not there yet. A single space stands for one
    // known to have no words, and that counts as having a summary.
    EXPECT_EQ(mail->GetSummary(), "");
    ChangeMail(id, [](auto& row) { row.m_hastext = 0; });
    EXPECT_EQ(mail->GetSummary(), " ");
    EXPECT_TRUE(mail->HasSummary());
    ChangeMail(id, [](auto& row) { row.m_summary = " "; });
    // Once the stored summary is blank, an inline picture is named in its place. The type is
    // written in mixed case because it has to be recognized regardless of case.
    AddPart(id, "2", [](auto& part) {
        part.m_mimeType = "Image/PNG";
        part.m_fileName = "a.png";
        part.m_inline = 1;
    });
    EXPECT_EQ(mail->GetSummary(), Text("No content, has inline Pictures"));
}

// The account constructs this service itself, so the test has no object to prepare. The static
// meeting lets each case set the answer beforehand, whatever meeting id is asked for.
struct Meetings : CBaseContextObject, IMeetingSummaries {
    using CBaseContextObject::CBaseContextObject;
    std::optional<meeting_summary_t> GetMeetingSummary(const std::string&) override { return meeting; }
    static inline std::optional<meeting_summary_t> meeting;
};

TEST(Invitation, IsSummedUpByItsMeeting) {
    // Stands before the account so that the account finds the replaced service, and is destroyed
    // after it.
    const ServiceInPlace<Meetings> meetings(AccountService::MeetingManager);
    // The capital letter differs from the attendee's address in the cases below, which still has
    // to be taken as the person's own.
    StoreAccount account("Me@example.org");
    const int id = account.AddMail({account.AddFolder("INBOX")});
    account.Write([&](auto& store) {
        auto part = store.GetOrCreateAttachmentPart("1_2", kCalendarPart, id);
        part->meetingid = "uid";
        part.Update();
    });
    const auto text = ModelTest::Text;
    // The mail comes from Ann, so a meeting of Bob's gives nothing. A meeting that names another
    // mail's id has been updated since, while 0 names none and is no update. Of the attendees only
    // the person's own answer counts: Bob's refusal leaves a plain "noon", and an own answer still
    // open leaves its place empty, hence the leading space.
    const std::pair<std::optional<meeting_summary_t>, std::string> cases[] = {
        {std::nullopt, ""},
        {{{"REQUEST", "bob@example.org", id, {}, "noon"}}, ""},
        {{{"CANCEL", "Ann@example.org", id, {}, "noon"}}, text("This Meeting Has Been Cancelled")},
        {{{"REQUEST", "ann@example.org", id + 1, {}, "noon"}}, text("This Meeting Has Been Updated")},
        {{{"REQUEST", "ann@example.org", 0, {{"bob@example.org", "DECLINED"}}, "noon"}}, "noon"},
        {{{"REQUEST", "ann@example.org", id, {{"me@example.org", "ACCEPTED"}}, "noon"}},
         text("Accepted_status") + " noon"},
        {{{"REQUEST", "ann@example.org", id, {{"me@example.org", "NEEDS-ACTION"}}, "noon"}}, " noon"},
    };
    for (const auto& [meeting, summary] : cases) {
        // Nothing is written between the cases, so the summary has to come from the meeting as it
        // is at the time of the call.
        Meetings::meeting = meeting;
        EXPECT_EQ(account.Services().EMailInfoManager()->GetEMail(id)->GetSummary(), summary);
    }
}

TEST(StoppedAccount, LeavesItsMailsReadableAndFailsTheirLoads) {
    // Declared outside the block so that the mail outlives the account and its services.
    boost::shared_ptr<CEMailInfo> mail;
    {
        StoreAccount account;
        mail = account.Services().EMailInfoManager()->GetEMail(
            account.AddMail({account.AddFolder("INBOX"), "Kept"}));
    }
    EXPECT_EQ(mail->GetSubject(), L"Kept");
    // The links were not asked for while the account lived. Loading them now has to end in a
    // database error that callers can catch, not in an empty list.
    EXPECT_THROW(mail->GetLinkList(), ZQ::ORM::CDatabaseError);
}

} // namespace
} // namespace Varnu::PluginNS
