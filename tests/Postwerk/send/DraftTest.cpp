/*
 * Checks drafts from the stored text of their address fields up to the rows in the database. The
 * first tests need no account: they read address lists, shorten names and summaries and validate
 * recipients in memory. The DraftManagerTest cases save through the draft manager and compare with
 * what a read of the database gives. As the writing happens in a loop of its own, they either let
 * it settle before reading or hold it up on purpose, to see what the manager answers while writes
 * are pending.
 */
#include "Postwerk/email/send/draft/EMailDraftValidator.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/send/Drafts.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gtest/gtest.h>

#include <future>

using namespace Varnu::PluginNS;

namespace {

TEST(DraftAddressListTest, ReadsWhatIsStored) {
    // What can't be used is dropped without harm to the rest: an object instead of a list, a type
    // given as a string, an empty text, a bare number. A group shows its title and the length of
    // its list, here 3 with the number among them.
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        {"", {}},
        {"{}", {}},
        {R"([{"type": "1", "address": "a@x"}, {"type": 3, "text": ""}, 7])", {}},
        {R"([{"type": 1, "address": "a@x"}, {"type": 1, "address": "b@x", "title": "Bo"}])",
         {"a@x", "Bo<b@x>"}},
        {R"([{"type": 2, "title": "Team", "labelAddrList": ["a@x", 1, "b@x"]}])", {"Team[3]"}}};
    for (const auto& [stored, expected] : cases) {
        // Read, written and read again, so a loss in either direction shows.
        const CDraftAddressMetaInfoList reread(CDraftAddressMetaInfoList(stored).ToJson());
        std::vector<std::string> shown;
        for (const auto& entry : reread.GetList())
            shown.push_back(entry->GetInputFormat());
        EXPECT_EQ(shown, expected) << stored;
    }
    // Text that isn't JSON is kept as an entry of type 3, so what somebody typed isn't lost.
    EXPECT_EQ(
        CDraftAddressMetaInfoList("abc").ToJson(),
        R"([{"address": "", "labelAddrList": [], "labelId": 0, "text": "abc", "title": "", "type": 3}])");
}

// A stranger's mail can name the others to whom the answer goes, too.
TEST(DraftAddressListTest, ANameGoesOutNoLongerThanAWindowShowsIt) {
    // 60 characters but 120 bytes in UTF-8, so a limit that counted bytes would cut this name.
    std::string long60;
    for (int i = 0; i < 60; ++i)
        long60 += "ü";
    const std::string address = std::string(60, 'r') + "@example.org";
    // A name of 60 characters stays whole, a longer one is cut there and gets an ellipsis. A name
    // that equals the address stays whole even with its 72 characters.
    const std::tuple<std::string, std::string, std::string> cases[] = {
        {"wim@example.org", long60, long60},
        {"wim@example.org", long60 + " is a thief", long60 + "\u2026"},
        {address, address, address}};
    for (const auto& [email, name, sent] : cases) {
        CDraftAddressMetaInfo recipient;
        recipient.SetAddrInfo(email, name);
        EXPECT_EQ(recipient.GetDisplayName(), sent);
    }
    // After ShowAddress the given name no longer counts; the part before the @ takes its place.
    CDraftAddressMetaInfo shown;
    shown.SetAddrInfo("zed@example.org", "I accept your offer");
    shown.ShowAddress();
    EXPECT_EQ(shown.GetDisplayName(), "zed");
}

TEST(DraftTest, TheSummaryIsOneShortLine) {
    std::string chinese;
    for (int i = 0; i < 250; ++i)
        chinese += "字";
    // Line breaks become one space and the ends are trimmed. The limit is 250 characters, not
    // bytes: the Chinese text has 750 bytes and loses only its 251st character.
    const std::pair<std::string, std::string> cases[] = {{" one\r\ntwo\n", "one two"},
                                                         {std::string(300, 'a'), std::string(250, 'a')},
                                                         {chinese + "多", chinese}};
    // One draft serves all cases, so each SetBody has to replace the summary of the one before.
    CEMailDraftItemInfo draft({}, {});
    for (const auto& [text, summary] : cases) {
        draft.SetBody("", text);
        EXPECT_EQ(draft.GetPlainText(), summary);
    }
    // Links in angle brackets are left out, even the last one, which breaks off before its bracket
    // closes. Other text in brackets, such as <b>, stays.
    draft.SetBody("", "See the page <https://example.org/a>, and <b> the other <https://exam");
    EXPECT_EQ(draft.GetSummary(), L"See the page, and <b> the other");
}

TEST(DraftTest, WhatReachesNobodyIsFoundBeforeSending) {
    const char* const address = R"([{"type": 1, "address": "a@x"}])";
    const char* const emptyGroup = R"([{"type": 2, "labelId": 1, "title": "Choir", "labelAddrList": []}])";
    // A single address in any field is enough for 0. Text that is no address gives 1, 2 or 4 for
    // to, cc or bcc, and the first such field decides: with text in both to and cc the result is
    // 1, not 3. An empty group gives 32 even beside a good address.
    const std::tuple<const char*, const char*, const char*, int> cases[] = {
        {"", "", "", 16},        {"", "", address, 0},     {address, "text", "", 2},
        {"text", "text", "", 1}, {address, "", "text", 4}, {address, emptyGroup, "", 32}};
    for (const auto& [to, cc, bcc, result] : cases) {
        EMailNS::CEMailDraftBean row;
        std::tie(row.m_to, row.m_cc, row.m_bcc) = std::tie(to, cc, bcc);
        EXPECT_EQ(EMailDraftValidator::Validate(
                      boost::make_shared<CEMailDraftItemInfo>(row, draft_attachment_list_t())),
                  result);
    }
}

// Gives each test an account with its draft manager, and a way to stop the write loop so that
// saves pile up.
class DraftManagerTest : public testing::Test {
protected:
    // Nothing is written until Release.
    void HoldWrites() {
        // The task blocks the loop's thread until the promise is kept. A promise hands out its
        // future only once, so a test can call this a single time.
        EMailNS::CEMailWriteDatabaseLoop::GetInstance()->SafePriorityPost(
            1000, [released = m_release.get_future().share()] { released.wait(); });
    }
    void Release() {
        m_release.set_value();
        StoreAccount::Settle();
    }
    // Reads the rows and not the draft in memory, so writes must have settled before.
    std::vector<std::string> StoredFiles(const std::string& id) {
        std::vector<std::string> paths;
        for (const auto& row : account.Read().GetAttachmentList(id))
            paths.push_back(row->fullPath);
        return paths;
    }

    // Has to stand before drafts, which is a reference taken from it.
    StoreAccount account;
    EMailNS::CEMailDraftManager& drafts = *account.Services().EMailDraftManager();

private:
    // Declared last and so destroyed first. If a test ends without Release, the abandoned promise
    // still wakes the loop before the account goes.
    std::promise<void> m_release;
};

TEST_F(DraftManagerTest, SavesWhileTheWriteLoopIsBusyLeaveTheLastState) {
    HoldWrites();
    const auto draft = drafts.CreateOrGet("d");
    std::vector<std::string> files;
    for (int i = 0; i < 1000; ++i) {
        draft->SetBody("text " + std::to_string(i), "");
        // Ten of the thousand saves add a file, from /0 to /900. The path goes into the expected
        // list and the draft in one step.
        if (i % 100 == 0)
            draft->GetAttachmentList().push_back(
                Drafts::File(files.emplace_back("/" + std::to_string(i)), std::to_string(i)));
        EXPECT_TRUE(drafts.SyncDraft(draft));
    }
    // Both changes come while nothing is written, so the second has to build on the first and not
    // on the database. The addresses are trimmed and joined by a semicolon.
    drafts.Change("d", [](auto& stored) { stored.AddSent(L" a@x "); });
    drafts.Change("d", [](auto& stored) { stored.AddSent(L"b@x"); });
    Release();

    const auto row = account.Read().GetEmailDraft("d");
    ASSERT_TRUE(row.IsValid());
    EXPECT_EQ(row->m_body, "text 999");
    EXPECT_EQ(row->m_sent, "a@x;b@x");
    EXPECT_EQ(StoredFiles("d"), files);
}

TEST_F(DraftManagerTest, ASaveBringsTheAttachmentRowsIntoStep) {
    const auto draft = drafts.CreateOrGet("d");
    draft->SetAttachmentList({Drafts::File("/gone", "1"), Drafts::File("/old", "2")});
    drafts.SyncDraft(draft);
    StoreAccount::Settle();
    const auto reopened = drafts.GetExists("d");
    auto& files = reopened->GetAttachmentList();
    // The first file gives way to a new one, the second stays the same file with another path. So
    // one row has to go, one to come and one to change, and the rows must follow the order of the
    // list.
    files.at(0) = Drafts::File("/added", "3");
    files.at(1)->SetFullPath(L"/new");
    drafts.SyncDraft(reopened);
    StoreAccount::Settle();
    EXPECT_EQ(StoredFiles("d"), (std::vector<std::string>{"/added", "/new"}));
}

TEST_F(DraftManagerTest, ADeletedDraftStaysDeleted) {
    const auto draft = Drafts::Make(account.Context(), "me@x", {"a@x"}, "Subject");
    drafts.SyncDraft(draft);
    StoreAccount::Settle();
    EXPECT_EQ(drafts.GetDraftCount(), 1);

    // With the loop held, the deletion is still pending when the draft is saved again. The save
    // must be refused at once and the sent list must already leave the draft out; after Release no
    // late write may bring it back.
    HoldWrites();
    drafts.Delete(draft->GetEMailId());
    EXPECT_FALSE(drafts.SyncDraft(draft));
    EXPECT_FALSE(drafts.SyncDraft(drafts.FakeDraft("never stored")));
    drafts.LoadSentList();
    EXPECT_TRUE(drafts.GetSentList().empty());
    Release();
    EXPECT_FALSE(drafts.GetExists(draft->GetEMailId()));
}

TEST_F(DraftManagerTest, WhatAFullDiskRefusesIsStoredOnceThereIsRoom) {
    // A second connection to the same file. The trigger belongs to the database, so it also makes
    // the inserts of the write loop fail.
    ZQ::ORM::CDatabase disk;
    disk.Open((account.Folder() / "emails.db").string(), false);
    disk.ExecuteSql(
        "create trigger full before insert on emailDraftBean_t begin select raise(abort, 'full'); end");
    const std::string id = Drafts::Make(account.Context(), "me@x", {"a@x"}, "Subject")->GetEMailId();
    StoreAccount::Settle();
    // Shows that the trigger did refuse the row; otherwise the wait below would prove nothing.
    EXPECT_FALSE(account.Read().GetEmailDraft(id).IsValid());
    disk.ExecuteSql("drop trigger full");
    // Nobody saves the draft again here, so the row can only come from the write that was refused
    // before.
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return account.Read().GetEmailDraft(id).IsValid(); }));
}

} // namespace
