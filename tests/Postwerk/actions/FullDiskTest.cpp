// What a person does while nothing can be written.
#include "tests/Postwerk/support/FullDisk.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/actions/Mailbox.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/Postwerk/sync/Tables.h"

#include <gmock/gmock.h>

namespace {

using namespace Varnu::PluginNS;
using ZQ::Testing::WaitFor;

void Star(Actions& actions, const Ids& ids, int) {
    actions.MakeStarred(ids, true);
}

void Trash(Actions& actions, const Ids& ids, int folderId) {
    actions.MoveToTrash(folderId, ids);
}

TEST(OnAFullDisk, NothingIsLostAndTheRestFollows) {
    CProviderMailbox me(CProviderMailbox::kPlainFolders); // asked by a socket, as programs couldn't answer
    for (const std::string subject : {"early", "late", "star"})
        me.m_provider.Ask("account.save('" + subject + "')");
    me.Start();
    me.Sync("Trash");
    // Declared before the listener, which writes to it by reference and so has to go first at the
    // end of the test.
    std::wstring said;
    const Varnu::UI::CTypedNotifyWrapper listening =
        G::GlobalNotificationManager()->onActionMessage.Add([&](const std::wstring& text) { said = text; });
    const mailbox_t before = me.InStore();
    me.m_provider.Ask("setattr(account, 'diskIsFull', threading.Event())");
    // Holds a UID MOVE until the event is set. wait() then gives True, so the whole is False and
    // no answer of its own, and the server carries out the move.
    me.m_provider.Ask("setattr(account, 'on_command', lambda s, name, args: "
                      "name == 'UID MOVE' and not account.diskIsFull.wait())");
    {
        // The disk is full until the end of this block. The click can't be noted, so the list must
        // stay as it was and the person must be told.
        const FullDisk full;
        me.Do("INBOX", "early", Trash);
        StoreAccount::Settle();
        EXPECT_EQ(me.InStore(), before);
        EXPECT_EQ(said, Varnu::LangUtils::GetMText("Delete email error..."));
    }
    me.Do("INBOX", "late", Trash);
    me.Do("INBOX", "star", Star);
    StoreAccount::Settle();
    // "early" stays in the inbox for good: its click failed and isn't repeated later.
    const mailbox_t wanted{"INBOX/early", "INBOX/star starred", "Trash/late"};
    EXPECT_EQ(me.InStore(), wanted);
    const Tables store(Varnu::CGlobalPathManager::GetAppFolderFile(me.Context()->GetFolder()));
    const auto isAsked = [&] {
        return store("select count(*) from pendingActionBean_t where isMoving")[0] == "1";
    };
    // The move has to be on its way before the disk fills up again, so that it is the answer that
    // can't be written.
    ASSERT_TRUE(WaitFor(isAsked));
    {
        const FullDisk full; // the server's answer can't be noted
        me.m_provider.Ask("account.diskIsFull.set()");
        EXPECT_TRUE(WaitFor([&] { return me.OnServer().contains("Trash/late"); }));
        // Gives the program time to take in the answer. The action must still be pending, as its
        // end couldn't be stored.
        WaitFor([] { return false; }, 1500);
        EXPECT_GT(me.CountPending(), 0);
    }
    EXPECT_TRUE(WaitFor([&] { return me.CountPending() == 0; })) << "without another click or sign-in";
    EXPECT_EQ(me.OnServer(), wanted);
    me.Sync("Trash");
    EXPECT_EQ(me.InStore(), wanted);
}

} // namespace
