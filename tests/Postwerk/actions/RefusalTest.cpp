/*
 * Checks what becomes of an action that the server refuses: whether the mail comes back, whether
 * the person is told, and whether other mails have to wait. The fixture puts two mails into a
 * Dovecot inbox and collects the error messages. Its Start places a proxy between program and
 * server, which refuses the commands that fit a pattern while m_isUnwell is set. A test that
 * starts the mailbox directly gets the server's own refusals instead.
 */
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/notify/AppActions.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/actions/Mailbox.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/mailwire/servers/RefusingProxy.h"

#include <gmock/gmock.h>

#include <atomic>
#include <regex>

namespace {

using namespace Varnu::PluginNS;
using ZQ::Testing::WaitFor;

class Refusal : public testing::Test {
protected:
    Refusal() {
        for (const char* subject : {"first", "second"})
            m_me.Save("INBOX", subject);
    }
    ~Refusal() override { Varnu::CAppActions::Table().showError = m_showError; }

    // With a server that refuses such commands with these words, for as long as it is unwell.
    void Start(const std::string& words, const std::string& commands) {
        // The proxy passes on to the mailbox's line, and the program is given the proxy's port.
        // The pattern is searched for, so it may fit any part of a command.
        m_proxy.emplace(m_me.GetLine().GetPort(), words,
                        [this, refused = std::regex(commands)](const std::string& command) {
                            return m_isUnwell && std::regex_search(command, refused);
                        });
        m_me.Start(m_proxy->GetPort());
    }

    // Atomic, as a test changes it while the proxy may be asking. It is declared before the proxy,
    // and so outlives it.
    std::atomic<bool> m_isUnwell = true;
    CDovecotMailbox m_me;
    // Empty until Start, as the words and the pattern differ from test to test.
    std::optional<RefusingProxy> m_proxy;
    const mailbox_t m_before{"INBOX/first", "INBOX/second"};
    std::vector<std::wstring> m_errors;
    const boost::function<void(const std::wstring&)> m_showError =
        std::exchange(Varnu::CAppActions::Table().showError,
                      [this](const std::wstring& text) { m_errors.push_back(text); });
};

TEST_F(Refusal, BringsTheMailBackAndSaysWhy) {
    m_me.Start();
    // Deleted behind the program's back after the start, so it still takes Junk for a folder it
    // can move to.
    m_me.GetServer().Admin({"mailbox", "delete", "-u", m_me.kAddress, "Junk"});
    m_me.Do("INBOX", "first",
            [](Actions& a, const Ids& ids, int id) { a.MoveToTypedFolder(folder_junk, id, ids); });
    EXPECT_TRUE(WaitFor([&] { return !m_errors.empty(); }));
    EXPECT_NE(m_errors.at(0).find(Varnu::LangUtils::GetMText("refused_no_folder")), std::wstring::npos);
    EXPECT_EQ(m_me.InStore(), m_before);
    EXPECT_EQ(m_me.OnServer(), m_before);
}

// What the person wants with that mail waits, and all else goes on.
TEST_F(Refusal, ForNowOfOneMailHoldsUpNoOther) {
    m_me.Save("Archive", "third");
    // Fits "UID MOVE 1 Work" and "UID MOVE 1:2 Work", but not "UID MOVE 2 Work". So "second" gets
    // through only without "first". "third" has UID 1 in its own folder too, but its star doesn't
    // name Work.
    Start("NO [SERVERBUG] Internal error occurred", "UID (MOVE|COPY|STORE) 1[ ,:].*Work");
    // Start synchronises the inbox alone, and "third" has to be in the store before it can be
    // starred.
    m_me.Sync("Archive");
    m_me.Do("INBOX", "", [to = m_me.FolderId("Work")](Actions& a, const Ids& ids, int id) {
        a.MoveToFolder(id, ids, to);
    });
    m_me.Do("Archive", "third", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
    // On the server "first" still lies in the inbox, while the store already shows it in Work and
    // keeps it there.
    const mailbox_t others{"INBOX/first", "Work/second", "Archive/third starred"};
    EXPECT_TRUE(WaitFor([&] { return m_me.OnServer() == others; }, 60'000))
        << testing::PrintToString(m_me.OnServer());
    const mailbox_t wanted{"Work/first", "Work/second", "Archive/third starred"};
    EXPECT_EQ(m_me.InStore(), wanted);
    m_isUnwell = false;
    EXPECT_TRUE(m_me.BecomesOnServer(wanted));
    EXPECT_THAT(m_errors, testing::IsEmpty());
}

// Whoever reads there hasn't asked for the mark.
TEST_F(Refusal, OfAMarkForWhatWasReadIsNoNews) {
    Start("NO [NOPERM] Read-only", "UID STORE");
    m_me.Do("INBOX", "first", [](Actions& a, const Ids& ids, int) { a.MakeEMailAsReaded(ids, true); });
    StoreAccount::Settle();
    EXPECT_TRUE(m_me.BecomesOnServer(m_before));
    m_me.Do("INBOX", "second", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
    StoreAccount::Settle();
    EXPECT_TRUE(m_me.BecomesOnServer(m_before));
    EXPECT_TRUE(WaitFor([&] { return !m_errors.empty(); }));
    StoreAccount::Settle();
    // Two marks were refused, but only the star, which the person asked for, makes a message. Both
    // are taken back in the store.
    EXPECT_EQ(m_errors.size(), 1u);
    EXPECT_EQ(m_me.InStore(), m_before);
}

} // namespace
