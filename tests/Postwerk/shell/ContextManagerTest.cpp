/*
 * Tests the manager of accounts against real files: the list in emails.json and one folder for
 * each account. Accounts come in through SignIn or Load, and changes run on the application loop
 * while their consequences arrive on the UI thread, so Run and Settle wait before a test looks.
 * Deleting an account removes its files later, which is why many tests wait for a folder to vanish
 * or for the former account to lose its AppRes. The manager is one global object, so the fixture
 * empties and stops it after each test.
 */
#include "Postwerk/context/ContextManager.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PathManager.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "TestAccounts.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/FullDisk.h"

#include <gmock/gmock.h>

using namespace Varnu;
using namespace TestAccounts;
using testing::ElementsAre;

namespace {

class ContextManagerTest : public testing::Test {
protected:
    using context_ptr = IContextManager::context_ptr;

    // Accounts left in the global manager would show up in the next test. The last Settle lets the
    // work run that deleting and stopping have posted to the UI thread.
    ~ContextManagerTest() override {
        for (const auto& context : m_manager.GetList())
            m_manager.Delete(context);
        m_manager.StopAll();
        Settle();
    }

    // On the application loop, as the program does it, and with all that follows on the UI thread.
    void Run(const LoopTask& task) {
        LoopNS::CDbLoop::GetInstance()->Run(task);
        Settle();
    }
    static void Settle() {
        // The marker is posted behind what already waits on the UI loop, so once it has run, the
        // earlier tasks have had their turn.
        bool done = false;
        UILoop::Post([&] { done = true; });
        ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return done; }));
    }

    void Load(const std::string& list) {
        WriteFile(m_listFile, list);
        Run([&] { m_manager.LoadFromCache(); });
    }
    // A temporary context becomes a listed account only through UpdateContext, which also makes it
    // the current one and saves the list. Tests that need a login still under way take these steps
    // by themselves.
    context_ptr SignIn(const std::string& address) {
        const auto context = m_manager.CreateTmpContext();
        context->EMailAccountManager()->SetInfo({address, "secret", ""});
        Run([&] { m_manager.UpdateContext(context); });
        return context;
    }
    std::vector<std::string> Addresses() {
        std::vector<std::string> addresses;
        for (const auto& context : m_manager.GetList())
            addresses.push_back(context->EMailAccountManager()->GetAccount());
        return addresses;
    }
    // An empty text stands for no current account.
    std::string Current() {
        const auto context = m_manager.GetCurrentContext();
        return context ? context->EMailAccountManager()->GetAccount() : "";
    }

    // Members are made in this order, so it exists before Folder is first called, and it is
    // destroyed after the others.
    const Use m_accounts;
    const std::filesystem::path m_listFile = Folder("emails.json");
    IContextManager& m_manager = *G::ContextManager();
};

TEST_F(ContextManagerTest, LoadsWhatTheListNames) {
    // Text that is no array loads nothing. Without a default the first account is current, and of
    // two defaults the later one wins. An entry whose folder is missing or whose name is no text
    // is skipped, and the rest still loads.
    struct {
        const char* list;
        std::vector<std::string> loaded;
        const char* current;
    } const cases[] = {
        {"", {}, ""},
        {"[", {}, ""},
        {"{\"folder\": \"a@x.org\"}", {}, ""},
        {R"([{"folder": "a@x.org"}, {"folder": "b@x.org"}])", {"a@x.org", "b@x.org"}, "a@x.org"},
        {R"([{"folder": "a@x.org"}, {"folder": "b@x.org", "default": true}])",
         {"a@x.org", "b@x.org"},
         "b@x.org"},
        {R"([{"folder": "b@x.org", "default": true}, {"folder": "a@x.org", "default": true}])",
         {"b@x.org", "a@x.org"},
         "a@x.org"},
        {R"([{"folder": "gone@x.org", "default": true}, {"folder": 7}, {"folder": "a@x.org"}])",
         {"a@x.org"},
         "a@x.org"},
    };
    for (const auto& [list, loaded, current] : cases) {
        SCOPED_TRACE(list);
        for (const char* name : {"a@x.org", "b@x.org"})
            WriteFile(Folder(name) / "account.json", name);
        Load(list);
        EXPECT_EQ(Addresses(), loaded);
        EXPECT_EQ(Current(), current);
        for (const auto& context : m_manager.GetList())
            m_manager.Delete(context);
        Settle();
    }
}

TEST_F(ContextManagerTest, KeepsTheListInItsFile) {
    int changes = 0;
    const auto orderChanged = G::GlobalNotificationManager()->onContextOrderChanged.Add([&] { ++changes; });
    const auto first = SignIn("first@x.org");
    const auto second = SignIn("second@x.org");
    EXPECT_EQ(Current(), "second@x.org");
    EXPECT_EQ(ReadFile(m_listFile), R"([{"default": true, "folder": "first@x.org"}, )"
                                    R"({"default": false, "folder": "second@x.org"}])");
    EXPECT_TRUE(exists(Folder("second@x.org") / "account.json"));

    Run([&] { m_manager.SetPos(second, false); }); // it is the last one already
    EXPECT_EQ(changes, 0);
    // Moves the account to the front, a real change of order, so this time the notification comes
    // once.
    Run([&] { m_manager.SetPos(second, true); });
    EXPECT_EQ(changes, 1);
    Run([&] { m_manager.SetDefault(second); });
    // Position and default mark are separate: SetPos has swapped the entries, and SetDefault has
    // moved the mark.
    EXPECT_EQ(ReadFile(m_listFile), R"([{"default": true, "folder": "second@x.org"}, )"
                                    R"({"default": false, "folder": "first@x.org"}])");

    m_manager.Delete(first);
    m_manager.Delete(second);
    EXPECT_EQ(ReadFile(m_listFile), "[]");
}

TEST_F(ContextManagerTest, KeepsAnAccountThatWasAddedOnAFullDisk) {
    // The full disk may raise an error message, which would otherwise go to the real handler; the
    // old one is put back at the end.
    const auto showError = std::exchange(CAppActions::Table().showError, [](const auto&...) {});
    {
        const FullDisk full;
        SignIn("full@x.org");
    }
    // There is room again after the block, and nobody asks for another save: the manager has to
    // write the list by itself.
    EXPECT_TRUE(ZQ::Testing::WaitFor(
        [&] { return ReadFile(m_listFile) == R"([{"default": true, "folder": "full@x.org"}])"; }));
    EXPECT_TRUE(exists(Folder("full@x.org") / "account.json"));
    CAppActions::Table().showError = showError;
}

TEST_F(ContextManagerTest, DeletingTheCurrentAccountGoesToTheOldestOne) {
    const auto first = SignIn("first@x.org");
    const auto second = SignIn("second@x.org");
    const auto third = SignIn("third@x.org");
    // The list is now second, first, third. When third goes, first becomes current, so age decides
    // and not the place in the list.
    Run([&] { m_manager.SetPos(second, true); });
    m_manager.Delete(third);
    Settle();
    EXPECT_EQ(m_manager.GetCurrentContext(), first);
    // This one is not the current account, so the current one must stay.
    m_manager.Delete(second);
    Settle();
    EXPECT_EQ(m_manager.GetCurrentContext(), first);
    m_manager.Delete(first);
    Settle();
    EXPECT_EQ(m_manager.GetCurrentContext(), nullptr);
}

TEST_F(ContextManagerTest, DeletesTheFilesOfADeletedAccountOnly) {
    WriteFile(Folder("keep.txt"), "the program's own");
    const auto other = SignIn("other@x.org");
    // One folder holds only files, the other also a subfolder. Files directly inside are deleted
    // in both, but a subfolder is kept with its content, and so is the folder around it.
    for (const char* address : {"plain@x.org", "nested@x.org"}) {
        const auto context = SignIn(address);
        WriteFile(Folder(address) / "emails.db", "mail");
        if (address == std::string("nested@x.org"))
            WriteFile(Folder(address) / "sub/file", "stays");
        m_manager.Delete(context);
        EXPECT_TRUE(exists(Folder(address) / "emails.db")); // it may still be open
    }
    // The nested account was deleted last, so the files of the plain one are expected to be gone
    // by the time its own are.
    ASSERT_TRUE(ZQ::Testing::WaitFor([] { return !exists(Folder("nested@x.org") / "emails.db"); }));
    EXPECT_FALSE(exists(Folder("plain@x.org")));
    EXPECT_TRUE(exists(Folder("nested@x.org") / "sub/file"));
    EXPECT_TRUE(exists(Folder("other@x.org") / "account.json"));
    EXPECT_TRUE(exists(Folder("keep.txt")));
}

// The folder is put back as it was right after the deletion, as if the program had been killed there.
TEST_F(ContextManagerTest, WhatAKillHasLeftOfADeletedAccountGoesAtTheNextStart) {
    const std::string listed = R"([{"default": true, "folder": "killed@x.org"}])";
    // The kill may come after the list was saved without the account or before it. In the second
    // round the list still names the account, so the list alone cannot tell that the folder has to
    // go.
    for (const std::string& list : {std::string("[]"), listed}) {
        SCOPED_TRACE(list);
        const auto context = SignIn("killed@x.org");
        WriteFile(Folder("killed@x.org") / "emails.db", "unsent mail");
        m_manager.Delete(context);
        // The files are still there right after Delete, so the copy catches the state at the
        // moment of the kill.
        copy(Folder("killed@x.org"), Folder("../killed"));
        // The real deletion has to be over before the copy takes the old name, or it would delete
        // the copy and prove nothing about the next start.
        ASSERT_TRUE(ZQ::Testing::WaitFor([] { return !exists(Folder("killed@x.org")); }));
        rename(Folder("../killed"), Folder("killed@x.org"));
        Load(list);
        EXPECT_FALSE(exists(Folder("killed@x.org")));
    }
}

TEST_F(ContextManagerTest, AnAccountThatIsAddedAgainOutlivesTheNextStart) {
    const auto former = SignIn("again@x.org");
    m_manager.Delete(former);
    SignIn("again@x.org");
    // A stopped account answers null for AppRes, which tells that the former one has been shut
    // down.
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return !former->AppRes(); }));
    m_manager.StopAll();
    // Loads the unchanged list as the next start would. Signing in again must have undone what the
    // deletion had in store for this folder.
    Load(ReadFile(m_listFile));
    EXPECT_TRUE(exists(Folder("again@x.org") / "account.json"));
}

TEST_F(ContextManagerTest, AnAccountThatIsAddedAgainKeepsItsFiles) {
    const auto former = SignIn("again@x.org");
    m_manager.Delete(former);
    const auto context = SignIn("again@x.org");
    // The former account shuts down late, when the new one already uses the same folder. Only
    // after that can the check show that the new files were spared.
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return !former->AppRes(); }));
    EXPECT_TRUE(exists(Folder("again@x.org") / "account.json"));
}

TEST_F(ContextManagerTest, ALoginOutlivesTheDeletionOfItsFolder) {
    const auto former = SignIn("again@x.org");
    const auto context = m_manager.CreateTmpContext();
    context->EMailAccountManager()->SetInfo({"again@x.org", "", ""});
    // The login has already asked for its folder when the former account's deletion removes it, so
    // UpdateContext must make the folder again and not rely on that earlier call.
    context->AppRes()->PathManager()->GetPrivateFolder();
    m_manager.Delete(former);
    ASSERT_TRUE(ZQ::Testing::WaitFor([] { return !exists(Folder("again@x.org")); }));
    Run([&] { m_manager.UpdateContext(context); });
    EXPECT_TRUE(exists(Folder("again@x.org") / "account.json"));
}

TEST_F(ContextManagerTest, NeverDeletesWhatIsNoAccountFolder) {
    WriteFile(Folder("keep.txt"), "the program's own");
    WriteFile(Folder("../outside/keep.txt"), "somebody else's");
    create_directory_symlink(Folder("../outside"), Folder("link"));
    // These names lead to the program's own folder, its parent, a neighbour, a link to a neighbour
    // or the root. None is the plain name of a folder directly inside, so each has to be refused.
    for (const char* name : {"", ".", "..", "../outside", "a/..", "link", "/"})
        m_manager.DeleteAccountFolder(name);
    EXPECT_TRUE(exists(Folder("keep.txt")));
    EXPECT_TRUE(exists(Folder("../outside/keep.txt")));
    // Removes the link itself and not the folder it points to.
    remove(Folder("link"));
}

TEST_F(ContextManagerTest, QuittingEndsWhatADeletionHasLeft) {
    const auto context = SignIn("late@x.org");
    WriteFile(Folder("late@x.org") / "emails.db", "mail");
    m_manager.Delete(context);
    m_manager.StopAll();
    // Checked without waiting: StopAll has to finish a pending deletion before it returns.
    EXPECT_FALSE(exists(Folder("late@x.org")));
}

TEST_F(ContextManagerTest, AChangeWhileQuittingKeepsAllAccounts) {
    SignIn("first@x.org");
    const auto second = SignIn("second@x.org");
    m_manager.StopAll();
    // The accounts are stopped and no longer give out their account manager, yet saving must still
    // write both entries. GetFolder goes on answering after the stop.
    Run([&] { m_manager.SetDefault(second); });
    EXPECT_EQ(ReadFile(m_listFile), R"([{"default": false, "folder": "first@x.org"}, )"
                                    R"({"default": true, "folder": "second@x.org"}])");
}

TEST_F(ContextManagerTest, StoppedAccountsAnswerNull) {
    const auto context = SignIn("stopped@x.org");
    // The pointer is kept in a variable and compared with a second call: the service is made once
    // and then handed out again.
    const auto paths = context->AppRes()->PathManager();
    EXPECT_EQ(paths, context->AppRes()->PathManager());
    m_manager.StopAll();
    EXPECT_EQ(context->AppRes(), nullptr);
    EXPECT_EQ(context->EMailAccountManager(), nullptr);
    EXPECT_EQ(context->GetService(AccountService::PathManager), nullptr);
    EXPECT_EQ(context->GetFolder(), "stopped@x.org");
}

TEST_F(ContextManagerTest, ALoginWhoseFolderCannotBeMadeIsToldOf) {
    std::vector<std::wstring> told;
    const auto showError = std::exchange(CAppActions::Table().showError,
                                         [&](const std::wstring& text) { told.push_back(text); });
    // A link to a place that does not exist takes the folder's name, so the folder cannot be made.
    create_symlink("no/such/place", Folder("nowhere@x.org"));
    const auto context = SignIn("nowhere@x.org");
    EXPECT_EQ(Current(), "nowhere@x.org");
    // One failed login gives one message, and the account is current all the same.
    EXPECT_EQ(told.size(), 1u);
    remove(Folder("nowhere@x.org"));
    // With the link gone the same account can save, so the earlier failure has not stuck to it.
    EXPECT_TRUE(context->EMailAccountManager()->Save()) << "the folder can be made by now";
    CAppActions::Table().showError = showError;
}

TEST_F(ContextManagerTest, ALoginWithoutAnAddressClaimsNoFolder) {
    const auto context = m_manager.CreateTmpContext();
    const auto paths = context->AppRes()->PathManager();
    paths->GetPrivateFolder();
    context->EMailAccountManager()->SetInfo({"new@x.org", "", ""});
    // Only the last part of the name counts: "a/../emails.db" ends up as emails.db directly in the
    // account's folder.
    EXPECT_EQ(std::filesystem::path(paths->GetFileInPrivateFolder("a/../emails.db")),
              Folder("new@x.org/emails.db"));
    // This context was never handed to UpdateContext, so it is stopped here and not left to the
    // fixture.
    context->Stop();
    remove(Folder("new@x.org"));
}

// Stands for every service, and writes down what the account asks of it.
class Recorder : public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;
};

TEST_F(ContextManagerTest, ServicesStartAndStopInOrder) {
    using Id = AccountService;
    std::vector<std::pair<AccountStep, Id>> steps;
    // Replaces the table's entry for a service with a Recorder that has just the given steps. The
    // step and id are copied into each function, while the list is shared by reference, so the
    // calls of different services land in one sequence.
    const auto record = [&](Id id, std::initializer_list<AccountStep> parts) {
        account_service_t service{CAccountServices::Construct<Recorder>, {}};
        for (const AccountStep step : parts)
            service.steps[step] = [&steps, step, id](CBaseContextObject&) { steps.emplace_back(step, id); };
        CAccountServices::Table()[id] = service;
    };
    using enum AccountStep;
    // These lines are deliberately no guide to the result: settings are recorded last but load
    // first, and the send loop stands before the sync loop but stops after it.
    record(Id::EMailSendLoop, {StopServices});
    record(Id::EMailSyncToDbLoop, {OpenDatabases, StopServices});
    record(Id::EMailDatabaseManager, {OpenDatabases, CloseDatabases});
    record(Id::EMailDatabaseWriteManager, {CloseDatabases});
    record(Id::NetworkSolution, {Connect, Disconnect});
    record(Id::EMailSettingManager, {LoadSettings});

    SignIn("order@x.org"); // without a provider's record: nothing connects
    m_manager.StopAll();
    // Settings load before databases open, and on the way down the network goes first, then the
    // services, then the databases. Disconnect runs although Connect never did, so it has to cope
    // with that.
    EXPECT_THAT(steps, ElementsAre(std::pair(LoadSettings, Id::EMailSettingManager),
                                   std::pair(OpenDatabases, Id::EMailSyncToDbLoop),
                                   std::pair(OpenDatabases, Id::EMailDatabaseManager),
                                   std::pair(Disconnect, Id::NetworkSolution),
                                   std::pair(StopServices, Id::EMailSyncToDbLoop),
                                   std::pair(StopServices, Id::EMailSendLoop),
                                   std::pair(CloseDatabases, Id::EMailDatabaseWriteManager),
                                   std::pair(CloseDatabases, Id::EMailDatabaseManager)));
}

} // namespace
