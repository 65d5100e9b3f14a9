/*
 * Runs folder and mail commands against the shared test servers and checks that the program's own
 * records, its callbacks and its error messages follow what the server answers. Each test signs in
 * an account of its own, hooks into the account's notifications, gives a command through
 * EMailLogic and then polls with WaitFor, because the outcome arrives later. What the server holds
 * is read back with Admin or by fetching the mail itself.
 */
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/sync/connection/EMailLogic.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/account/World.h"
#include "tests/Postwerk/support/SyncedAccount.h"

#include <gmock/gmock.h>

using namespace Varnu;
using namespace testing;
using namespace ZQ::Testing;

using ServerAction = InWorld;

TEST_F(ServerAction, AFolderIsStoredOnlyOnceTheServerHasIt) {
    const SyncedAccount me(world.imap, "folders@example.org");
    const auto logic = me.Services().EMailLogic();
    std::vector<bool> created;
    int renames = 0;
    const auto notify = me.Context()->UINotifyManager();
    const auto onCreated =
        notify->onEMailFolderCreated.Add([&](auto, auto result) { created.push_back(result->IsSuccess()); });
    const auto onChanged = notify->onFolderChanged.Add([&](auto...) { ++renames; });

    logic->CreateEMailFolder("Bücher");
    // The same name again: the server has the folder by now, so this call has to report a failure.
    // The order {true, false} below shows which call got which answer.
    logic->CreateEMailFolder("Bücher");
    int id = 0;
    boost::shared_ptr<PluginNS::CEMailFolder> folder;
    ASSERT_TRUE(WaitFor([&] {
        id = me.FolderId("Bücher");
        folder = me.Services().EMailFolderManager()->GetFolderByRecordId(id);
        // Both answers are awaited, not just the folder, which may be there while the second
        // answer is still under way.
        return created.size() == 2 && folder;
    }));
    EXPECT_THAT(created, ElementsAre(true, false));
    std::wstring told;
    // The handler writes to the local `told`, so the former one must be back before the test ends.
    // Only EXPECT is used in between, as a failed ASSERT would leave the function early.
    const auto former =
        std::exchange(CAppActions::Table().showError, [&](const std::wstring& text) { told = text; });
    logic->RenameFolder(folder, "INBOX");
    EXPECT_TRUE(WaitFor([&] { return !told.empty(); }));
    EXPECT_THAT(told, StartsWith(Text("Rename Folder Failed") + L"\n"));
    CAppActions::Table().showError = former;
    logic->RenameFolder(folder, "Books");
    // The id stays the same: a rename changes the stored folder instead of replacing it by a new
    // one.
    ASSERT_TRUE(WaitFor([&] { return me.FolderId("Books") == id; }));
    EXPECT_GE(renames, 2);
    // "cher" is the plain ASCII end of the old name, so it would be found whether the ü is listed
    // as UTF-8 or as "B&APw-cher".
    EXPECT_THAT(me.Admin({"mailbox", "list"}, {}), AllOf(HasSubstr("Books"), Not(HasSubstr("cher"))));
}

TEST_F(ServerAction, TheSourceComesByteForByteAndARefusedMoveIsNoSuccess) {
    // The byte E9 followed by a line end isn't valid UTF-8, so a source that went through a text
    // conversion would no longer equal the mail.
    const std::string mail = SimpleMail("source", "caf\xE9\r\n");
    const SyncedAccount me(world.imap, "source@example.org", {mail});
    boost::shared_ptr<std::string> source;
    const auto subscription = me.Context()->UINotifyManager()->onGetEMailRawSource.Add(
        [&](int, unsigned, auto text) { source = text; });
    me.Services().EMailLogic()->GetRawEMail(me.FolderId(), 1);
    ASSERT_TRUE(WaitFor([&] { return source != nullptr; }));
    EXPECT_EQ(*source, mail);

    // -1 stands for "no answer yet"; the wait ends with whatever other code the callback is given,
    // and 0 would mean success.
    std::atomic<int> code = -1;
    me.Services().EMailLogic()->MoveToFolder("INBOX", "Nowhere", {1}, [&](int given) { code = given; });
    ASSERT_TRUE(WaitFor([&] { return code != -1; }));
    EXPECT_NE(code, 0);
}
