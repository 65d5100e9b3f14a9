/*
 * Calls the asynchronous writer and checks the tables, the callbacks and the order in which they
 * come. A typical test stores mails through the fixture, posts calls to the writer and reads rows
 * with Sql, which settles first. Where it matters what is still waiting, a test holds the write
 * loop with a promise, posts its calls and then releases it. The ids in the expectations follow
 * from the order of insertion into a new database, in which the inbox is folder 1, Sent 2 and the
 * trash 3.
 */
#include "DllUIWrapper/helper/ExtcoreLibHelper.h"
#include "Postwerk/email/protocol/EMailDllFolderInfo.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncPolicy.h"
#include "Postwerk/helper/RefreshEMailListCheckQueue.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "platform/mailwire/record/DllJsonData.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/sync/WriterFixture.h"

#include <future>

namespace {

using namespace Varnu::PluginNS;
using namespace Varnu::PluginNS::EMailNS;
using testing::ElementsAre;
using testing::IsEmpty;
using Uids = std::vector<unsigned>;

class Writing : public WriterFixture {
protected:
    // UID 8 in folder 1 reads "1.8". The rows are sorted as text, so UID 10 would come before 8.
    Rows Links() const {
        return Sql("select folderId || '.' || emailUID from emailFolderLinkBean_t order by 1");
    }
    static auto Text(const std::string& text) { return boost::make_shared<std::string>(text); }

    // What to fetch, and what was there.
    std::optional<std::pair<Uids, Uids>> Compare(unsigned from, unsigned end, const Uids& onServer) {
        // Stays empty when the writer doesn't call back, which tells no answer from an answer with
        // two empty lists.
        std::optional<std::pair<Uids, Uids>> answer;
        Writer().AsyncEMailHeader(m_inbox, from, end, onServer, [&](const Uids& toFetch, const Uids& local) {
            answer = {toFetch, local};
        });
        Settle();
        return answer;
    }
};

TEST_F(Writing, RemovesWithinTheWindowWhatTheServerLacks) {
    Store(m_inbox, {{0, "local"}, {2, "a"}, {4, "b", 0, {"a"}}, {6, "c"}, {8, "d"}, {0x90000000, "high"}});
    Store(m_sent, {{4, "other folder"}});
    // An empty list from the server gets no answer and removes nothing, as the next comparison
    // still finds 8 and the high UID.
    EXPECT_FALSE(Compare(1, 0, {}));
    // An end of 0 leaves the window open. The server names 9 twice, yet it is to be fetched once.
    // 0x90000000, which is too large for a signed int, must count as lying above 8, and it is
    // removed because the server lacks it.
    EXPECT_EQ(Compare(8, 0, {9, 8, 9}), std::pair(Uids{9}, Uids{8, 0x90000000}));
    // The end is exclusive: between 3 and 7 the store has 4 and 6, so 3 is to be fetched and 4 is
    // removed, while 8 stays although the list doesn't name it.
    EXPECT_EQ(Compare(3, 8, {3, 6}), std::pair(Uids{3}, Uids{4, 6}));
    EXPECT_THAT(Links(), ElementsAre("1.0", "1.2", "1.6", "1.8", "2.4"));
    // Here the window begins at 0. The list names 0, so the local mail stays and only UID 2 goes.
    Compare(0, 3, {0});
    EXPECT_THAT(Links(), ElementsAre("1.0", "1.6", "1.8", "2.4"));
}

// The server's answer to a move overtakes what waits on a busy write loop.
TEST_F(Writing, KeepsWhatWasMovedToTheFolderAfterItsMailsWereListed) {
    struct Response : CBaseMiniComImplT<Response, IFolderSyncResponse> {
        void Answer(const unsigned*, int, const unsigned*, int) override {}
    };
    using Policy = EMailFolderSyncPolicyImpl;
    Store(m_inbox, {{3, "listed"}, {4, "gone"}, {5, "moved here"}});
    const CMiniComPointerT<Policy> policy(new Policy(m_account.Context(), m_inbox, Policy::Extent::Known));
    // With a uidnext of 5 the listing speaks for UIDs below 5 only. So 4, which the filter isn't
    // given, is removed, while 5 can only have come after the listing and must stay.
    const Json numbering = Json::object{{"uidvalidity", 1}, {"uidnext", 5}};
    policy->DoWithFlagList(DllJsonData::Make(numbering).Get());
    const unsigned listed = 3;
    policy->DoFilter(&listed, 1, new Response);
    Settle();
    EXPECT_THAT(Links(), ElementsAre("1.3", "1.5"));
}

TEST_F(Writing, ForgetsAFoldersMailsWhenItsNumberingChanges) {
    std::vector<bool> renumbered;
    const auto report = [&](unsigned validity) {
        Writer().AsyncFolderValidity(m_inbox, validity, [&](bool isAnew) { renumbered.push_back(isAnew); });
    };
    Store(m_inbox, {{0, "local"}, {1, "a"}});
    Sql("update emailFolderBean_t set syncAll = 1");
    // The first number is merely taken over, and its repetition is no change. It exceeds a signed
    // int, so it must also compare equal after it has been stored.
    report(0xF0000000);
    report(0xF0000000);
    EXPECT_THAT(Links(), ElementsAre("1.0", "1.1"));
    // With another number the old UIDs no longer name the same mails, so UID 1 goes. UID 0 is none
    // that a server gives, and that mail stays. syncAll falls back to 0 along with it.
    report(5);
    EXPECT_THAT(Links(), ElementsAre("1.0"));
    EXPECT_THAT(renumbered, ElementsAre(false, false, true));
    EXPECT_THAT(Sql("select m_validUID, syncAll from emailFolderBean_t limit 1"), ElementsAre("5|0"));
}

// The end of a synchronisation that was under way when the folder's mails were forgotten.
TEST_F(Writing, WhatWaitsForAMailIsKeptWhileItsFolderIsFetchedAnew) {
    Sql("insert into pendingActionBean_t(mailId, mailKey, folderId, uid, read, starred, targetId, isMoving, "
        "nextTargetId, since, mailDate) values(1, 'a', " +
        std::to_string(m_inbox) + ", 7, -1, 1, 0, 0, 0, 0, 1000)");
    std::vector<int> unfound;
    // Each round posts a number and, right behind it, the end of a synchronisation. After 1 and 0
    // that end counts nothing as unfound; the waiting row for UID 7 is counted only in the third
    // round, after 2.
    for (const unsigned validity : {1, 0, 2}) {
        Writer().AsyncFolderValidity(m_inbox, validity, {});
        Writer().AsyncFolderWhole(m_inbox, [&](int count) { unfound.push_back(count); });
    }
    Settle();
    EXPECT_THAT(unfound, ElementsAre(0, 0, 1));
}

TEST_F(Writing, TakesTheServersFlags) {
    Store(m_inbox, {{1, "a", 0}, {2, "b", 5, {"a"}}, {3, "c", 1}});
    const auto flag = [](int uid, int word) { return Json::object{{"uid", uid}, {"flag", word}}; };
    std::vector<int> changed;
    // The server's word replaces the stored one and isn't merged with it: 5 becomes 1. UID 3
    // already has the word 1 and UID 99 isn't stored, so only the mails 1 and 2 are reported as
    // changed.
    Writer().ASyncEMailFlags(m_inbox, ListOf({flag(1, 3), flag(2, 1), flag(3, 1), flag(99, 0)}),
                             [&](std::vector<int> ids) { changed = ids; });
    EXPECT_THAT(Sql("select m_flags from emailContentBean_t"), ElementsAre("3", "1", "1"));
    // The callback has filled this by now, since the Sql above settled first.
    EXPECT_THAT(changed, ElementsAre(1, 2));
}

TEST_F(Writing, MarksMovesAndDeletesInTheOrderOfTheCalls) {
    Store(m_inbox, {{0, "local"}, {1, "a"}, {2, "b", 0, {"a"}}, {3, "c", 0, {"a"}}, {4, "d"}});
    // The last round has i = 19 and so sets both marks. The words 1 for a and 4 for b come out
    // only if no call overtakes a later one; the unknown id 99 is passed over.
    for (int i = 0; i < 20; ++i) {
        Writer().ASyncSetEMailListReaded({CEMailContentBeanID(2), CEMailContentBeanID(99)}, i % 2);
        Writer().ASyncMakeStarred({3}, i % 2);
    }
    // Ids follow the list: local is 1, a is 2, and so on to d, which is 5. Of the two named here
    // only local, with UID 0, changes its folder; a has UID 1 and stays in the inbox, as the links
    // below show.
    Writer().AsyncModifyLinks({1, 2}, m_sent);
    Writer().AsyncDeleteLinks({4, 99}, {});
    Writer().ASyncDeleteEMailContent(5);
    EXPECT_THAT(Sql("select m_subject, m_flags from emailContentBean_t"),
                ElementsAre("local|0", "a|1", "b|4"));
    EXPECT_THAT(Links(), ElementsAre("1.1", "1.2", "2.0"));
    // The 2 is a UID here, so b goes and not a, whose id is 2.
    Writer().ASyncDeleEMailInFolder(m_inbox, 2, 0);
    // Spoils the count on purpose. Group 2 now holds a alone, and the check in the fixture's
    // destructor fails unless the repair counts anew.
    Sql("update emailGroupBean_t set m_num = 7 where groupid = 2");
    Writer().AsyncRepairGroup(2);
    EXPECT_THAT(Links(), ElementsAre("1.1", "2.0"));
}

TEST_F(Writing, ATextGivesItsMailASummaryOnce) {
    Store(m_inbox, {{1, "a"}});
    int saved = 0;
    // A blank text makes no summary, so "first" does, and "second" then replaces the stored text
    // but not the summary. Mail 2 doesn't exist and its callback isn't called, hence three calls
    // out of four.
    for (const auto& [mailId, text] : {std::pair(1, " "), {1, "first"}, {1, "second"}, {2, "gone"}})
        Writer().AsyncTextSaved(mailId, "", Text(std::string("<p>") + text), Text(text), [&] { ++saved; });
    EXPECT_THAT(Sql("select m_summary, m_text from emailContentBean_t, emailTextPartBean_t"),
                ElementsAre("first|<p>second"));
    EXPECT_EQ(saved, 3);
}

TEST_F(Writing, MakesTheStoredFoldersThoseOfTheServer) {
    Store(m_trash, {{1, "goes with its folder"}});
    const auto merge = [&](std::vector<EMailDllFolderInfo> folders) {
        std::vector<boost::shared_ptr<EMailDllFolderInfo>> list;
        for (const auto& folder : folders)
            list.push_back(boost::make_shared<EMailDllFolderInfo>(folder));
        Writer().AsyncCheckFolder(list, {});
        return Sql("select recordid, m_folderRawName, m_folderName, m_folderType, canSelected from "
                   "emailFolderBean_t");
    };
    // An empty list deletes nothing; all three folders remain.
    EXPECT_EQ(merge({}).size(), 3u);
    const auto trash = m_account.Read().GetFolder(m_trash);
    // Sent keeps its id and takes type 5 from its new mark. Top is new, gets id 4 and can't be
    // selected. The trash isn't listed and goes.
    EXPECT_THAT(merge({{"INBOX", ""}, {"Sent", "\\Junk"}, {"Top", "\\Noselect"}}),
                ElementsAre("1|INBOX|INBOX|1|1", "2|Sent|Sent|5|1", "4|Top|Top|0|0"));

    // This copy was read before the trash was removed. Writing it back must not bring the folder
    // to life again, and the rows below indeed lack it.
    Writer().AsyncUpdateFolder(*trash.GetBean());
    Writer().ASyncCreateFolder("New", "");
    Writer().ASyncRenameFolder(4, "raw", "shown");
    Writer().ASyncDeleteFolder(m_sent);
    EXPECT_THAT(Sql("select m_folderRawName, m_folderName from emailFolderBean_t"),
                ElementsAre("INBOX|INBOX", "raw|shown", "New|New"));
}

// The first list after a start doesn't tell whether one that others lie below is more than their names' part.
TEST_F(Writing, ShowsADeletedFolderAgainOnlyOnceItHasBeenMadeAnew) {
    const auto merge = [&](const std::string& tag, unsigned numbering) {
        std::vector<boost::shared_ptr<EMailDllFolderInfo>> list;
        for (const auto& [name, itsTag] : {std::pair<std::string, std::string>("INBOX", ""), {"Year", tag}})
            list.push_back(boost::make_shared<EMailDllFolderInfo>(name, itsTag));
        list.back()->uidValidity = numbering;
        Writer().AsyncCheckFolder(list, {});
        return Sql("select m_folderName, canSelected from emailFolderBean_t");
    };
    EXPECT_THAT(merge("\\Noselect", 0), ElementsAre("INBOX|1", "Year|0"));
    // The missing tag alone doesn't show the folder: with a numbering of 0 it stays unselectable,
    // and only the 7 of the next list proves that it exists again.
    EXPECT_THAT(merge("", 0), ElementsAre("INBOX|1", "Year|0"));
    EXPECT_THAT(merge("", 7), ElementsAre("INBOX|1", "Year|1"));
    merge("\\Noselect", 0);
    // Creating the folder here makes it selectable at once, without another list from the server.
    Writer().ASyncCreateFolder("Year", "");
    EXPECT_THAT(Sql("select m_folderName, canSelected from emailFolderBean_t"),
                ElementsAre("INBOX|1", "Year|1"));
}

// Such a deleted folder's name is free.
TEST_F(Writing, AFolderThatGetsTheNameOfADeletedOneIsStoredOnce) {
    std::vector<boost::shared_ptr<EMailDllFolderInfo>> list;
    for (const auto& [name, tag] : {std::pair("INBOX", ""), {"2026", ""}, {"Year", "\\Noselect"}})
        list.push_back(boost::make_shared<EMailDllFolderInfo>(name, tag));
    Writer().AsyncCheckFolder(list, {});
    // The list lacks Sent and the trash, so these go; 2026 gets id 4 and Year id 5. The rename
    // gives 4 a name that the unselectable 5 still has, and 5 must make way for it.
    Writer().ASyncRenameFolder(4, "Year", "Year");
    EXPECT_THAT(Sql("select recordid, m_folderName, canSelected from emailFolderBean_t"),
                ElementsAre("1|INBOX|1", "4|Year|1"));
}

// At a server with labels. What names a mail by a place that is gone would be asked for without end.
TEST_F(Writing, AWaitingLabelEndsWithThePlaceOfItsMail) {
    // These rows name the place of the mail by the negated folder id, -1 and -2, together with UID
    // 7.
    for (const int folderId : {m_inbox, m_sent})
        Sql("insert into pendingActionBean_t(mailId, mailKey, folderId, uid, read, starred, targetId, "
            "isMoving, "
            "nextTargetId, since) values(1, '', -" +
            std::to_string(folderId) + ", 7, -1, -1, " + std::to_string(m_trash) + ", 0, 0, 0)");
    // 5 is the folder's first number and is only taken over. 6 is a change, which ends the row of
    // the inbox; the row of Sent ends with its folder.
    for (const unsigned validity : {5, 6})
        Writer().AsyncFolderValidity(m_inbox, validity, {});
    Writer().ASyncDeleteFolder(m_sent);
    EXPECT_THAT(Sql("select folderId from pendingActionBean_t"), IsEmpty());
}

TEST_F(Writing, CountsAsAttachmentsWhatTheTextDoesNotShow) {
    const auto picture = [](const char* id) { return Part(id, "image/png", {{"content-id", id}}); };
    const Json file = Part("5", {},
                           {{"content-id", "5"},
                            {"content-type", Json::object{{"mime", "image/png"}, {"name", "invoice.pdf"}}}});
    const Json photo = Part("6", "image/x-adobe-dng", {{"content-id", "6"}}); // that no page can show
    const Json converted = Part(
        "7", {}, // by the phone, which left its name
        {{"content-id", "7"}, {"content-type", Json::object{{"mime", "image/jpeg"}, {"name", "I.HEIC"}}}});
    const Json related = Multipart("related", {Part("1", "text/html"), picture("2"), file, photo, converted});
    Store(m_inbox,
          {{.uid = 1,
            .record = {{"body", Multipart("mixed", {related, picture("3"), Part("4", "text/calendar")})}}}});
    // The text shows 3, 5, 6 and 7 but not 2. Only 3 and 7 become inline: 5 has the name of a PDF
    // in spite of its image type, and 6 is of a type that isn't shown.
    Writer().AsyncAttachmentInlineInfo(1, {"3", "5", "6", "7"});
    // The second call must not add a second row. The length "12x" is read up to its first
    // non-digit, as 12.
    for (int i = 0; i < 2; ++i)
        Writer().ASyncAddCloudAttachment(1, {"id", "big.zip", "12x", "https://example.org/f", "0"});
    EXPECT_THAT(Sql("select m_key, m_inline, beantype, m_len from emailAttachmentPartBean_t"),
                ElementsAre("1_2|0|0|10", "1_5|0|0|10", "1_6|0|0|10", "1_7|1|0|10", "1_3|1|0|10",
                            "1_4|0|1|10", "1_id|0|2|12"));
    // The four are 2, 5, 6 and the cloud file. The inline parts 3 and 7 don't count, nor does the
    // calendar part 4 with its beantype of 1.
    EXPECT_THAT(
        Sql("select attach_count, localpath ->> 'url' from emailContentBean_t, emailAttachmentPartBean_t "
            "where beantype = 2"),
        ElementsAre("4|https://example.org/f"));
}

TEST_F(Writing, SaysWhetherAnAttachmentIsStored) {
    Store(m_inbox, {{1, "a"}});
    for (const auto& [mailId, key] : {std::pair(1, "1_2"), {1, "1_3"}, {2, "2_2"}}) {
        // A promise for each round makes it wait for its own answer before the captured variable
        // goes out of scope. Mail 2 isn't stored, so its bytes are refused, and two rows remain,
        // each with a path of its own and the length 5 of "bytes".
        std::promise<bool> isStored;
        Writer().ASyncAttachmentSaved(mailId, key, Text("bytes"),
                                      [&](bool result) { isStored.set_value(result); });
        EXPECT_EQ(isStored.get_future().get(), mailId == 1);
    }
    EXPECT_THAT(Sql("select count(distinct localpath), min(m_len) from emailAttachmentPartBean_t"),
                ElementsAre("2|5"));
}

TEST_F(Writing, DraftsOvertakeMailButNotOneAnotherAndTellHowTheyFared) {
    std::promise<void> busy;
    // Holds the write loop until busy is set, so that all the calls below are queued before the
    // first of them runs.
    CEMailWriteDatabaseLoop::GetInstance()->SafePost([&] { busy.get_future().wait(); });
    std::string order;
    const auto note = [&](bool isWritten) { order += isWritten ? "+" : "-"; };
    // Posted first, yet its "m" comes last in order, behind the four drafts' answers.
    Writer().AsyncEMailHeaderContent(m_inbox, ListOf({}), [&](const auto&, bool) { order += "m"; });

    CEMailDraftBean draft;
    DraftAttachmentBean file;
    draft.m_guid = file.guid = "draft";
    file.filename = "dropped";
    Writer().ASyncCreateOrUpdateEMailDraft(draft, note);
    Writer().ASyncCreateEMailDraftAttachment(file, note);
    draft.m_subject = "last";
    file.filename = "kept";
    // The list given here replaces the draft's earlier files, so "dropped" disappears and "kept"
    // is the only one.
    Writer().AsyncSaveDraft(draft, {file}, note);
    file.guid = "no such draft";
    // Fails because no draft has this guid, which gives the "-", and leaves the kept file as it
    // was.
    Writer().AsyncSyncDraftAttachment({2}, {file}, note);
    busy.set_value();
    const std::string sql = "select m_subject, filename from emailDraftBean_t, draftAttachmentBean_t";
    EXPECT_THAT(Sql(sql), ElementsAre("last|kept"));
    EXPECT_EQ(order, "+++-m");

    Writer().AsyncDeleteDraft({"draft"}, note);
    EXPECT_THAT(Sql("select 1 from emailDraftBean_t union select 1 from draftAttachmentBean_t"), IsEmpty());
    // After Stop a save is refused. Its answer is there when the call returns, as order is
    // compared without settling in between.
    Writer().Stop();
    Writer().AsyncSaveDraft(draft, {}, note);
    EXPECT_EQ(order, "+++-m+-");
}

TEST_F(Writing, ALongListOfMailMakesWayForADraft) {
    // A mail during which the person types.
    class Awaited : public DllJsonData {
    public:
        Awaited(const Json& mail, std::function<void()> onRead)
            : DllJsonData(mail)
            , m_onRead(std::move(onRead)) {}
        int GetInt32(const char* key) override {
            // exchange empties the member before the function runs, so the draft is posted at the
            // first read only, however many numbers are read from the record.
            if (m_onRead)
                std::exchange(m_onRead, nullptr)();
            return DllJsonData::GetInt32(key);
        }

    private:
        std::function<void()> m_onRead;
    };
    const auto store = m_account.Services().EMailDatabaseWriteManager();
    int storedBefore = 0;
    CEMailDraftBean draft;
    draft.m_guid = "draft";
    const std::function<void()> saveDraft = [&] {
        Writer().ASyncCreateOrUpdateEMailDraft(draft, [&](bool) { storedBefore = store->CountEMails(); });
    };
    auto list = ExtcoreLibHelper::CreateIDllList();
    // Mail 8 posts the draft while the list is being worked on. The draft is written between 8 and
    // 9, so its callback counts 8 stored mails; had it waited for the end of the list, it would
    // count 20.
    for (unsigned uid = 1; uid <= 20; ++uid) {
        const Json mail = Mail{uid, std::to_string(uid)}.to_json();
        list->Add(CMiniComPointerT<IDllJsonData>(new Awaited(mail, uid == 8 ? saveDraft : nullptr)).Get());
    }
    std::size_t stored = 0;
    Writer().AsyncEMailHeaderContent(m_inbox, list, [&](const auto& mails, bool) { stored = mails.size(); });
    EXPECT_EQ(Links().size(), 20u);
    EXPECT_EQ(storedBefore, 8);
    // The interruption doesn't split the result: the callback still gets all 20 mails.
    EXPECT_EQ(stored, 20u);
}

TEST_F(Writing, AnOldCopyOfAnAddressDoesNotUndoItsCounters) {
    Store(m_inbox, {{1, "a"}});
    // Taken while only the first mail was stored. Writing it back later may change hidden, but the
    // counters must remain those that the second mail has brought, 2 and 2.
    CEMailPureAddressBean copy = *m_account.Read().GetPureEMailAddress(1).GetBean();
    Store(m_inbox, {{2, "b"}});
    copy.hidden = 1;
    Writer().AsyncUpdateAddress(copy);
    const std::string ann = "select hidden, m_sentcount, m_latestemailId from emailPureAddressBean_t limit 1";
    EXPECT_THAT(Sql(ann), ElementsAre("1|2|2"));
    // With mail 2 gone the latest is 1 again. m_sentcount stays at 2 even after the repair, so it
    // isn't a count of the mails now stored.
    Writer().ASyncDeleteEMailContent(2);
    Writer().AsyncRepairAddress(1);
    EXPECT_THAT(Sql(ann), ElementsAre("1|2|1"));
}

TEST_F(Writing, ABurstOfNewAddressesIsAnnouncedAtOnce) {
    int announcements = 0;
    const Varnu::UI::CTypedNotifyWrapper changed =
        m_account.Context()->UINotifyManager()->onEMailAddressChanged.Add(
            [&](const auto&) { ++announcements; });
    std::promise<void> asked;
    // The three addresses gather behind this wait, so that a single announcement can cover them.
    // Without it the loop might handle them one by one and the number would depend on timing.
    CEMailWriteDatabaseLoop::GetInstance()->SafePost([&] { asked.get_future().wait(); });
    for (const char* address : {"a@example.org", "b@example.org", "c@example.org"})
        Writer().ASyncEMailAddress(address);
    asked.set_value();
    StoreAccount::Settle();
    EXPECT_THAT(Sql("select m_address from emailPureAddressBean_t order by addressid"),
                ElementsAre("a@example.org", "b@example.org", "c@example.org"));
    EXPECT_EQ(announcements, 1);
}

TEST_F(Writing, SortsAddressesIntoGroups) {
    // Clearing the table's row in sqlite_sequence restarts its numbering, so that the groups made
    // below can be named as 1, 2 and 3.
    Sql("delete from emailContactGroupBean_t; delete from sqlite_sequence where name = "
        "'emailContactGroupBean_t'");
    // The third address repeats the first and adds no row, so the ids are 1 and 2.
    for (const char* address : {"a@example.org", "b@example.org", "a@example.org"})
        Writer().ASyncEMailAddress(address);
    Writer().ASyncCreateContactGroupList({2, 1}, {});
    // Mine becomes group 3 and takes in both addresses, while 99 doesn't exist. Address 2 then
    // changes to group 1, which is why the types end as 3 and 1.
    Writer().ASyncCreateAddressGroup("Mine", {1, 2, 99});
    Writer().ASyncUpdateAddressGroupId({2}, 1);
    Writer().ASyncUpdateAddressGroupName("Ours", 3);
    Writer().ASyncDeleteAddressGroup(2);
    EXPECT_THAT(Sql("select recordid, title, groupType from emailContactGroupBean_t where recordid <= 3"),
                ElementsAre("1||1", "3|Ours|0"));
    EXPECT_THAT(Sql("select m_type from emailPureAddressBean_t order by addressid"), ElementsAre("3", "1"));
}

TEST(RefreshQueue, FoldsABurstIntoOneRunAndEndsWithItsOwner) {
    int runs = 0;
    std::optional<CRefreshEMailListCheckQueue> queue(std::in_place);
    queue->SetAction([&] { ++runs; });
    for (int i = 0; i < 3; ++i)
        queue->DoAction();
    StoreAccount::Settle();
    EXPECT_EQ(runs, 1);
    queue->DoAction();
    // Reset ends the folding: the call before it and the one after it each get a run, which makes
    // 1 + 2 = 3.
    queue->Reset();
    queue->DoAction();
    StoreAccount::Settle();
    EXPECT_EQ(runs, 3);
    queue->DoAction();
    // A run that is still waiting is dropped with the queue, so an action can't touch what its
    // owner has already destroyed.
    queue.reset();
    StoreAccount::Settle();
    EXPECT_EQ(runs, 3);
}

} // namespace
