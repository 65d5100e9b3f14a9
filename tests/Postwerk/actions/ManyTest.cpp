// One command for many mails, of which the server refuses some; and several mailboxes at a time.
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/notify/AppActions.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/actions/Mailbox.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gmock/gmock.h>

namespace {

using namespace Varnu::PluginNS;

// Each row names one command that the server refuses and says where and how a mail lies once the
// action has succeeded.
struct action_t {
    const char* name;
    const char* command; // that the server refuses
    CMailbox::Action act;
    const char* doneFolder; // null: deleted
    // Appended straight to folder and subject, so it begins with a space unless empty. It isn't
    // read when doneFolder is null.
    const char* doneMarks;
};

// GoogleTest finds this by argument lookup; without it a failure would print the raw bytes of the
// struct.
void PrintTo(const action_t& action, std::ostream* out) {
    *out << action.name;
}

class Many : public testing::TestWithParam<action_t> {
protected:
    // The counter's lambda holds this, so it has to leave the global table before the fixture is
    // gone.
    ~Many() override { Varnu::CAppActions::Table().showError = m_showError; }

    int m_errors = 0;
    const boost::function<void(const std::wstring&)> m_showError =
        std::exchange(Varnu::CAppActions::Table().showError, [this](const std::wstring&) { ++m_errors; });
};

TEST_P(Many, OnlyWhatTheServerRefusesComesBack) {
    const action_t& action = GetParam();
    constexpr int kCount = 100;
    // These numbers serve as subjects and as UIDs, as the mails are saved in order from 1. They
    // must agree with the Python set below, where range(1, 13) ends at 12.
    const std::set<int> refused{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 60};
    CProviderMailbox me(CProviderMailbox::kPlainFolders);
    mailbox_t wanted;
    for (int i = 1; i <= kCount; ++i) {
        const std::string subject = std::to_string(i);
        me.m_provider.Ask("account.save('" + subject + "')");
        // For Moved, 5 gives "INBOX/5" and 13 gives "Trash/13". For Deleted, 13 gives nothing, so
        // just the 13 refused mails are left.
        if (refused.contains(i))
            wanted.insert("INBOX/" + subject);
        else if (action.doneFolder)
            wanted.insert(action.doneFolder + ("/" + subject) + action.doneMarks);
    }
    // One refused number makes the whole command fail: a set of 1 to 100 gets NO for all. The
    // other 87 mails get through only in commands that name none of the 13.
    me.m_provider.Ask(
        std::string("setattr(account, 'on_command', lambda s, name, a: 'NO Not this one' if name == '") +
        action.command + "' and {*range(1, 13), 60} & set(s.set(a.split()[0])) else None)");
    me.Start();
    me.Do("INBOX", "", action.act);
    StoreAccount::Settle();
    EXPECT_TRUE(me.BecomesOnServer(wanted)) << testing::PrintToString(me.OnServer());
    EXPECT_TRUE(me.BecomesInStore(wanted)) << testing::PrintToString(me.InStore());
    // Waiting for the first message and then settling gives a second one time to show up; 13
    // refused mails must make one message.
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return m_errors > 0; }));
    StoreAccount::Settle();
    EXPECT_EQ(m_errors, 1);
    EXPECT_EQ(me.m_provider.Ask("len(account.folders['INBOX'].deleted)"), "0");
}

INSTANTIATE_TEST_SUITE_P(
    , Many,
    testing::Values(action_t{"Starred", "UID STORE",
                             [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); }, "INBOX",
                             " starred"},
                    action_t{"Moved", "UID MOVE",
                             [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); }, "Trash", ""},
                    action_t{"Deleted", "UID EXPUNGE",
                             [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); }, nullptr,
                             ""}),
    [](const auto& info) { return info.param.name; });

// Each has its own journal and line.
TEST(TwoMailboxes, AreTakenCareOfAtTheSameTime) {
    CDovecotMailbox one;
    CProviderMailbox other(CProviderMailbox::kPlainFolders);
    for (const std::string subject : {"star", "trash", "keep"}) {
        one.Save("INBOX", subject);
        other.m_provider.Ask("account.save('" + subject + "')");
    }
    const std::vector<CMailbox*> both{&one, &other};
    // Both have to know their mails before the lines are cut, or there would be nothing to act on.
    for (CMailbox* me : both)
        me->Start();
    for (CMailbox* me : both)
        me->GetLine().Cut();
    for (CMailbox* me : both) {
        me->Do("INBOX", "star", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
        me->Do("INBOX", "trash", [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); });
    }
    StoreAccount::Settle();
    const mailbox_t wanted{"INBOX/star starred", "Trash/trash", "INBOX/keep"};
    one.GetLine().Repair(); // the other one's server stays away, which must not hold this one up
    EXPECT_TRUE(one.BecomesOnServer(wanted)) << testing::PrintToString(one.OnServer());
    // The star and the move to the trash, both still waiting while the first mailbox has finished.
    EXPECT_EQ(other.CountPending(), 2);
    other.GetLine().Repair();
    EXPECT_TRUE(other.BecomesOnServer(wanted)) << testing::PrintToString(other.OnServer());
    for (CMailbox* me : both)
        EXPECT_EQ(me->InStore(), wanted);
}

} // namespace
