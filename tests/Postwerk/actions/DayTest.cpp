// A day of every action, at the kinds of servers that people have.
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/sent/EMailSentCheckQueue.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/actions/Mailbox.h"
#include "tests/Postwerk/send/Drafts.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gmock/gmock.h>

#include <future>

namespace {

using namespace Varnu::PluginNS;
using ZQ::Testing::WaitFor;

// Each row builds the account, gives it its habit before the program signs in, and names what both
// server and store must hold at the end.
struct server_t {
    const char* name;
    std::string arguments; // of the server's account
    std::string habit;     // an expression that gives it one
    mailbox_t expected;
};

void PrintTo(const server_t& server, std::ostream* out) {
    *out << server.name;
}

// Ends at "caps=", so a row must append a quoted Python string or the arguments are incomplete.
// Both strings must stay above kServers, which copies them while the globals of this file are set
// up in order.
const std::string kWithoutUses = "folders={n: '' for n in ['INBOX', 'Sent', 'Trash', 'Junk', 'Archive', "
                                 "'Work']}, labels=False, caps=";
const std::string kUsual = "'IMAP4rev1 IDLE UIDPLUS MOVE'";
// Each entry is folder/subject followed by its marks. The deleted mail and the unsent draft have
// no entry, and the sent mail counts as read.
const mailbox_t kPlainDay{"INBOX/kept",      "INBOX/read read", "INBOX/star starred", "Work/label",
                          "Archive/archive", "Trash/trash",     "Junk/spam",          "Sent/sent read"};

// Every few commands it does something else than it was asked.
std::string EveryFew(const std::string& answer) {
    // The counter starts at 0 and "and" stops at other commands, so just UID commands are counted
    // and the 7th, 14th, 21st and so on get the answer. The rest get None. The outer lambda keeps
    // one counter for the whole account. The answer goes between single quotes, so it must not
    // contain one.
    return "setattr(account, 'on_command', (lambda count: lambda s, name, a: '" + answer +
           "' if name.startswith('UID') and next(count) % 7 == 6 else "
           "None)(__import__('itertools').count()))";
}

// The name becomes part of the test's name, so it must be unique and hold no spaces or signs. A
// habit of "1" is an expression that changes nothing. With labels one mail shows up in several
// folders: the starred one has three entries, while trash and spam have one each.
const server_t kServers[] = {
    {"Labels",
     "",
     "account.folders.update(Work=Folder('Work', ''))",
     {"INBOX/kept", "INBOX/read read", "INBOX/star starred", "Work/label", "[Gmail]/All Mail/kept",
      "[Gmail]/All Mail/read read", "[Gmail]/All Mail/star starred", "[Gmail]/Starred/star starred",
      "[Gmail]/All Mail/label", "[Gmail]/All Mail/archive", "[Gmail]/Trash/trash", "[Gmail]/Spam/spam",
      "[Gmail]/Sent Mail/sent read", "[Gmail]/All Mail/sent read"}},
    {"GermanNames",
     "folders={n: '' for n in ['INBOX', 'Gesendet', 'Papierkorb', 'Spam', 'Archiv', 'Work']}, labels=False, "
     "caps=" +
         kUsual,
     "1",
     {"INBOX/kept", "INBOX/read read", "INBOX/star starred", "Work/label", "Archiv/archive",
      "Papierkorb/trash", "Spam/spam", "Gesendet/sent read"}},
    {"NoExtensions", kWithoutUses + "'IMAP4rev1 IDLE'", "1", kPlainDay},
    {"TwoConnectionsWithThrottling", kWithoutUses + kUsual,
     "(setattr(account, 'max', 2), " + EveryFew("NO [THROTTLED] Slow down") + ")", kPlainDay},
    {"HangsUp", kWithoutUses + kUsual, EveryFew("BYE Session expired, please login again."), kPlainDay},
};

class Day : public testing::TestWithParam<server_t> {
protected:
    // The interval is static and outlives the fixture, so the destructor sets 15'000 for the tests
    // that follow. It is shortened after m_me is made but before the test calls Start.
    Day() { CEMailFolderSyncManager::SetLookInterval(500); }
    ~Day() override { CEMailFolderSyncManager::SetLookInterval(15'000); }

    // The answer comes through a callback, so a promise carries the number back. The shared
    // pointer keeps the lambda copyable, which a promise alone would not be. get() waits without a
    // limit, so a query that isn't answered hangs the test.
    int CountFound(const std::string& word) const {
        const auto count = std::make_shared<std::promise<std::size_t>>();
        m_me.Context()->AppRes()->EMailFullTextSearchDatabase()->Query(
            {{"keyword", word}}, 100, [count](const auto& ids) { count->set_value(ids.size()); });
        return static_cast<int>(count->get_future().get());
    }

    // GetParam() can be used this early because GoogleTest sets the parameter before it makes the
    // fixture.
    CProviderMailbox m_me{GetParam().arguments};
};

INSTANTIATE_TEST_SUITE_P(, Day, testing::ValuesIn(kServers),
                         [](const auto& info) { return info.param.name; });

// The order matters: the mails are there before the program starts, and the habit is set before
// Start so that the program meets it from its first command on.
TEST_P(Day, LeavesServerStoreAndSearchEqual) {
    for (const std::string subject : {"kept", "read", "star", "label", "archive", "trash", "spam", "delete"})
        m_me.m_provider.Ask("account.save('" + subject + "')");
    m_me.m_provider.Ask(GetParam().habit);
    m_me.Start();
    const auto services = m_me.Context()->AppRes();
    // A folder that can't be selected has no mails to fetch. The others are synced so that their
    // mails can be found in the store.
    for (const auto& folder : services->EMailFolderManager()->GetAll())
        if (folder->CanSelected())
            services->EMailFolderSyncManager()->CheckAndSyncFolder(folder->GetRecordId());
    m_me.Do("INBOX", "read", [](Actions& a, const Ids& ids, int) { a.MakeEMailAsReaded(ids, true); });
    m_me.Do("INBOX", "star", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
    // The id of Work is looked up while the lambda is made, before the action runs. MoveToFolder
    // takes source, mails, target, whereas MoveToTypedFolder takes the target first. As these are
    // numbers, the compiler may not notice a swap.
    m_me.Do("INBOX", "label", [work = m_me.FolderId("Work")](Actions& a, const Ids& ids, int id) {
        a.MoveToFolder(id, ids, work);
    });
    // The target is named by type, not by name, so the same call must end in Archive, Archiv or
    // [Gmail]/All Mail, depending on the server.
    m_me.Do("INBOX", "archive",
            [](Actions& a, const Ids& ids, int id) { a.MoveToTypedFolder(folder_allmail, id, ids); });
    m_me.Do("INBOX", "trash", [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); });
    m_me.Do("INBOX", "spam",
            [](Actions& a, const Ids& ids, int id) { a.MoveToTypedFolder(folder_junk, id, ids); });
    m_me.Do("INBOX", "delete", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });

    // This draft is stored and not sent. The pointer is kept, as its id is needed at the end to
    // ask whether it still exists.
    const auto drafts = services->EMailDraftManager();
    const auto draft = Drafts::Make(m_me.Context(), "sam@example.org", {"bob@example.org"}, "draft");
    drafts->Store(draft);
    services->EMailSendLoop()->SendEMail(
        Drafts::Make(m_me.Context(), "sam@example.org", {"bob@example.org"}, "sent"));

    // Both sides are compared with the same set, which makes them equal to each other too. With
    // EXPECT a failure on the server still lets the store be checked, and the printed text is made
    // just when a check fails.
    EXPECT_TRUE(m_me.BecomesOnServer(GetParam().expected)) << testing::PrintToString(m_me.OnServer());
    EXPECT_TRUE(m_me.BecomesInStore(GetParam().expected)) << testing::PrintToString(m_me.InStore());
    // A mail sent again after a refusal or a hang-up would make this 2, which the sets of folders
    // might not show.
    EXPECT_EQ(m_me.m_provider.Ask("len(account.sent)"), "1");
    EXPECT_TRUE(drafts->GetExists(draft->GetEMailId()));
    // The index may lag behind the store, hence the wait. With labels the sent mail lies in two
    // folders, yet the search must count it once.
    for (const auto& [word, count] : std::map<std::string, int>{{"archive", 1}, {"delete", 0}, {"sent", 1}})
        EXPECT_TRUE(WaitFor([&] { return CountFound(word) == count; })) << word;
}

// Minutes long, so only when LONG_TESTS is set.
TEST(SlowDay, AtAServerThatHangsUpEveryTwentySeconds) {
    if (!std::getenv("LONG_TESTS"))
        GTEST_SKIP();
    CProviderMailbox me(kWithoutUses + kUsual);
    // The subjects serve twice: for the mails saved beforehand and for finding them again, each
    // with the hour appended, such as "read0" or "delete2".
    const std::pair<const char*, CMailbox::Action> actions[] = {
        {"read", [](Actions& a, const Ids& ids, int) { a.MakeEMailAsReaded(ids, true); }},
        {"star", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); }},
        {"archive", [](Actions& a, const Ids& ids, int id) { a.MoveToTypedFolder(folder_allmail, id, ids); }},
        {"trash", [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); }},
        {"spam", [](Actions& a, const Ids& ids, int id) { a.MoveToTypedFolder(folder_junk, id, ids); }},
        {"delete", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); }},
    };
    for (int hour = 0; hour < 3; ++hour)
        for (const auto& [subject, act] : actions)
            me.m_provider.Ask("account.save('" + (subject + std::to_string(hour)) + "')");
    // Cuts every 20 seconds, up to 100 times, which is over half an hour and outlasts the planned
    // pauses. The list is there because a lambda holds one expression. As a daemon the thread
    // doesn't keep the server from ending.
    me.m_provider.Ask(
        "threading.Thread(target=lambda: [(time.sleep(20), account.cut('Session expired')) for i in "
        "range(100)], daemon=True).start()");
    me.Start();
    mailbox_t expected;
    for (int hour = 0; hour < 3; ++hour) {
        const std::string number = std::to_string(hour);
        for (const auto& [subject, act] : actions) {
            me.Do("INBOX", subject + number, act);
            // A condition that can't come true makes this a pause of seven seconds. Six actions in
            // three rounds give at least 126 seconds, so about six cuts fall among them, at
            // different distances from a click.
            WaitFor([] { return false; }, 7'000);
        }
        // Five of the six actions leave a mail behind and one more is sent, so each round adds six
        // entries and the deleted mail adds none.
        expected.insert({"INBOX/read" + number + " read", "INBOX/star" + number + " starred",
                         "Archive/archive" + number, "Trash/trash" + number, "Junk/spam" + number,
                         "Sent/sent" + number + " read"});
        me.Context()->AppRes()->EMailSendLoop()->SendEMail(
            Drafts::Make(me.Context(), "sam@example.org", {"bob@example.org"}, "sent" + number));
    }
    EXPECT_TRUE(me.BecomesOnServer(expected)) << testing::PrintToString(me.OnServer());
    EXPECT_TRUE(me.BecomesInStore(expected)) << testing::PrintToString(me.InStore());
    EXPECT_EQ(me.m_provider.Ask("len(account.sent)"), "3");
}

// Many servers give a new mailbox nothing but an inbox, and leave it to the program to file what was sent.
TEST(NewMailbox, KeepsWhatWasSentAndThrownAway) {
    // Neither Sent nor Trash exists at the start, so the program has to create both before
    // anything can be filed there.
    CProviderMailbox me("folders={'INBOX': ''}, labels=False, files_sent=False, caps=" + kUsual);
    me.m_provider.Ask("account.save('trash')");
    me.Start();
    CEMailFolderSyncManager::SetLookInterval(500);
    me.Do("INBOX", "trash", [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); });
    // Otherwise it waits for a minute whether the server does so.
    me.Context()->AppRes()->EMailSentCheckQueue()->SetAutoSaveMethod(CEMailSentCheckQueue::method_upload);
    me.Context()->AppRes()->EMailSendLoop()->SendEMail(
        Drafts::Make(me.Context(), "sam@example.org", {"bob@example.org"}, "sent"));
    // The inbox has no entry, as its one mail was moved away. Both folders named here came into
    // being during the test.
    const mailbox_t expected{"Sent/sent read", "Trash/trash"};
    EXPECT_TRUE(me.BecomesOnServer(expected)) << testing::PrintToString(me.OnServer());
    EXPECT_TRUE(me.BecomesInStore(expected)) << testing::PrintToString(me.InStore());
    CEMailFolderSyncManager::SetLookInterval(15'000);
}

} // namespace
