// At a server where folders are labels: one mail lies in the inbox, in "All Mail" and under its labels at
// once.
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/action/ActionJournal.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/AppActions.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/actions/Mailbox.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gmock/gmock.h>

namespace {

using namespace Varnu::PluginNS;

// One case for the Labels tests: what the person does, and what the whole mailbox must look like
// on the server afterwards.
struct action_t {
    // It becomes the last part of the test's name, so it must be unique and made of letters,
    // digits and underscores only.
    const char* name;
    const char* folder; // in which the person sees the mail
    void (*act)(Actions& actions, const Ids& ids, int folderId);
    // The complete listing, one entry for each folder the mail lies in. An empty set means that
    // the mail must be gone from everywhere.
    mailbox_t expected;
};

// GoogleTest finds this by argument-dependent lookup. Without it a failed case would be printed as
// raw bytes.
void PrintTo(const action_t& action, std::ostream* out) {
    *out << action.name;
}

// Starts each test with one starred mail, known to both sides. It lies in INBOX, Work, All Mail
// and Starred, so the listing has four entries, such as "Work/mail starred". Play is there too,
// but empty.
class WithLabels : public testing::Test {
protected:
    // The server's folders and the mail are made before Start, so that the first sync already
    // finds them.
    WithLabels() {
        m_me.m_provider.Ask("account.folders.update(Work=Folder('Work', ''), Play=Folder('Play', ''))");
        // chr(92) is a backslash in Python. Written so, the flag needs no escaping in two
        // languages at once.
        m_me.m_provider.Ask("account.save('mail', also=['Work'], flags=[chr(92) + 'Flagged'])");
        m_me.Start();
        // Start waits for the inbox only. The other folders in which the tests look for the mail
        // are fetched here one by one.
        for (const char* folder : {"Work", "[Gmail]/All Mail", "[Gmail]/Starred", "[Gmail]/Trash"})
            m_me.Sync(folder);
        // The tests compare later states with this one, so a difference here would make their
        // results meaningless.
        EXPECT_EQ(m_me.InStore(), m_me.OnServer());
    }

    // Moves a mail as the person would, and waits for the local work only, not for the server.
    // After that the store has the mail in its new folder, where the next call of File or Do must
    // find it by subject.
    void File(const std::string& subject, const char* from, const char* to) {
        m_me.Do(from, subject, [target = m_me.FolderId(to)](Actions& a, const Ids& ids, int id) {
            a.MoveToFolder(id, ids, target);
        });
        StoreAccount::Settle();
    }

    // The server refuses for now the commands for which this holds.
    void PutOff(const std::string& condition) {
        // The condition is a Python expression over the session s, the command's name and its
        // arguments a. It replaces a hook set earlier and holds until on_command is set again. For
        // a command that doesn't match, the lambda gives None, and the server goes on as usual.
        m_me.m_provider.Ask(
            "setattr(account, 'on_command', lambda s, name, a: 'NO [INUSE] Try again later' if " + condition +
            " else None)");
    }
    // A refused command counts as well, so this can be used together with PutOff. It looks at what
    // has been said since the server began: an earlier move in the same test would satisfy it at
    // once.
    bool HasTriedToMove() {
        return ZQ::Testing::WaitFor(
            [&] { return m_me.m_provider.Ask("len(account.said('UID MOVE')) > 0") == "True"; });
    }

    CProviderMailbox m_me;
};

class Labels : public WithLabels, public testing::WithParamInterface<action_t> {};

// The server is compared first, as it must reach the expected state by the person's action alone.
// Only then are the folders fetched again and the store compared with the server.
TEST_P(Labels, OfAMailFollowWhatThePersonDoes) {
    m_me.Do(GetParam().folder, "mail", GetParam().act);
    StoreAccount::Settle();
    EXPECT_TRUE(m_me.BecomesOnServer(GetParam().expected)) << testing::PrintToString(m_me.OnServer());
    // The mail may have come to the trash or to spam, or changed among the starred ones. The
    // fixture hasn't fetched spam at all.
    for (const char* folder : {"[Gmail]/Trash", "[Gmail]/Spam", "[Gmail]/Starred"})
        m_me.Sync(folder);
    EXPECT_EQ(m_me.InStore(), m_me.OnServer());
}

// Both moves are made offline. The way back must restore the label Work and the star's folder,
// though the person names only the inbox.
TEST_F(WithLabels, StayWhenAMailIsTakenOutOfTheTrashBeforeTheServerKnows) {
    const mailbox_t before = m_me.OnServer();
    m_me.GetLine().Cut();
    // The client takes a moment to notice the cut. Both moves are meant to be made when it already
    // knows that the server is away.
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.Context()->NetworkSolution()->IsServerAway(); }));
    m_me.Do("INBOX", "mail", [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); });
    StoreAccount::Settle();
    // The trash takes the mail from all four places at once, also in the store.
    EXPECT_EQ(m_me.InStore(), mailbox_t{"[Gmail]/Trash/mail starred"});
    m_me.Do("[Gmail]/Trash", "mail", [inbox = m_me.FolderId("INBOX")](Actions& a, const Ids& ids, int id) {
        a.MoveToFolder(id, ids, inbox);
    });
    StoreAccount::Settle();
    EXPECT_EQ(m_me.InStore(), before);
    m_me.GetLine().Repair();
    // The server has had this state all along. What the check adds is that nothing is left
    // pending, and that sending the two moves hasn't changed anything for good.
    EXPECT_TRUE(m_me.BecomesOnServer(before));
}

// The server has taken them off by then.
TEST_F(WithLabels, ComeBackWithAMailWhoseWayToTheTrashHasBegun) {
    // The setting is static and outlives this test's mailbox, hence the call at the end that sets
    // 15'000 again.
    CEMailFolderSyncManager::SetLookInterval(500);
    const mailbox_t before = m_me.OnServer();
    // The delay opens a gap between the server's carrying out the move and the client's hearing of
    // it. The mail is taken back within that gap.
    m_me.GetLine().Delay(std::chrono::seconds(1));
    m_me.Do("INBOX", "mail", [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); });
    // The listing comes from the provider itself and not through the delayed line, so the change
    // shows here before the client has its answer.
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.OnServer() != before; }));
    m_me.Do("[Gmail]/Trash", "mail", [inbox = m_me.FolderId("INBOX")](Actions& a, const Ids& ids, int id) {
        a.MoveToFolder(id, ids, inbox);
    });
    StoreAccount::Settle();
    // The label is back in the store while the line is still slow, so it must come from what the
    // client remembers and not from the server.
    EXPECT_TRUE(m_me.InStore().contains("Work/mail starred"));
    m_me.GetLine().Repair();
    EXPECT_TRUE(m_me.BecomesOnServer(before)) << testing::PrintToString(m_me.OnServer());
    // The store is checked again after the server, as late answers to the first move could still
    // take the labels off here.
    EXPECT_TRUE(m_me.BecomesInStore(before)) << testing::PrintToString(m_me.InStore());
    CEMailFolderSyncManager::SetLookInterval(15'000);
}

// It holds each mail that isn't thrown away, whatever labels the mail gets or loses.
TEST_F(WithLabels, LeaveAMailInAllMailThatIsFiledFromThereOrFromASearch) {
    m_me.m_provider.Ask("account.save('bill')");
    for (const char* folder : {"INBOX", "[Gmail]/All Mail"})
        m_me.Sync(folder);
    // The folder that Do passes on is ignored. Do needs a folder to find the mail by its subject,
    // while the action is told the one given here, which may be 0.
    const auto fileFrom = [&](int folderId) {
        return [folderId, play = m_me.FolderId("Play")](Actions& a, const Ids& ids, int) {
            a.MoveToFolder(folderId, ids, play);
        };
    };
    m_me.Do("[Gmail]/All Mail", "mail", fileFrom(m_me.FolderId("[Gmail]/All Mail")));
    // With folder 0 the mail is filed as from a search, where there is no folder to leave. It then
    // leaves the inbox: the set below has no "INBOX/bill", while "mail", filed from All Mail,
    // keeps INBOX and Work and only gains Play.
    m_me.Do("[Gmail]/All Mail", "bill", fileFrom(0));
    const mailbox_t filed{"INBOX/mail starred",
                          "Work/mail starred",
                          "Play/mail starred",
                          "[Gmail]/All Mail/mail starred",
                          "[Gmail]/Starred/mail starred",
                          "Play/bill",
                          "[Gmail]/All Mail/bill"};
    StoreAccount::Settle();
    // The store must be right before the server has confirmed anything.
    EXPECT_EQ(m_me.InStore(), filed);
    EXPECT_TRUE(m_me.BecomesOnServer(filed)) << testing::PrintToString(m_me.OnServer());
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.CountPending() == 0; }));
    // The same check once more, now that the server's answers have been worked in. They must not
    // add or remove a folder.
    EXPECT_EQ(m_me.InStore(), filed);
}

// Who has picked the wrong folder picks the right one before the server has answered, late or not at all.
TEST_F(WithLabels, FollowAMailFromAllMailThatIsFiledAnewOnItsWay) {
    // These two lie in All Mail only, so that filing them has to add a label and can't be a move
    // out of the inbox.
    for (const char* subject : {"bill", "note"})
        m_me.m_provider.Ask(std::string("account.save('") + subject + "', '[Gmail]/All Mail')");
    for (const char* folder : {"[Gmail]/All Mail", "Play"})
        m_me.Sync(folder);
    // Files the mail in Play, waits until the server has it there, and files it in Work while the
    // client still lacks the answer. The client then has to take off a label whose UID it hasn't
    // been told.
    const auto fileTwice = [&](const std::string& subject) {
        File(subject, "[Gmail]/All Mail", "Play");
        EXPECT_TRUE(ZQ::Testing::WaitFor(
            [&] { return m_me.m_provider.Ask("'Play' in account.where('" + subject + "')") == "True"; }));
        File(subject, "Play", "Work");
    };
    // Read before the filing, so it already has both mails in All Mail. Only the two Work entries
    // are added: a copy left in Play would make the sets differ.
    mailbox_t filed = m_me.OnServer();
    filed.insert({"Work/bill", "Work/note"});
    m_me.GetLine().Delay(std::chrono::seconds(1));
    fileTwice("bill");
    m_me.GetLine().Repair();
    // The first mail must be finished before the hook below is set, or the hook could meet its
    // commands too.
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.CountPending() == 0; }));
    // The late answer was the first case, the lost one is the second. The tuple carries out the
    // copy by s.do, drops the result and gives 'BYE', so the label is set but the client never
    // hears of it.
    m_me.m_provider.Ask(
        "setattr(account, 'on_command', lambda s, name, a: (s.do('', name, a, []), 'BYE')[1] if "
        "name == 'UID COPY' else None)");
    fileTwice("note");
    // The hook must go before the final check, since it would also end the connection at later
    // copies.
    m_me.m_provider.Ask("setattr(account, 'on_command', None)");
    EXPECT_TRUE(m_me.BecomesOnServer(filed)) << testing::PrintToString(m_me.OnServer());
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.CountPending() == 0; }));
    EXPECT_EQ(m_me.InStore(), filed);
}

// Its name was mistyped, and it is deleted before the server has answered.
TEST_F(WithLabels, GoWithAMailToItsNextFolderWhenTheFirstIsDeleted) {
    // The mail lies in All Mail only, and Play is the folder that will be deleted while the copy
    // to it is still unanswered.
    m_me.m_provider.Ask("account.save('bill', '[Gmail]/All Mail')");
    m_me.Sync("[Gmail]/All Mail");
    mailbox_t filed = m_me.OnServer();
    filed.insert("Work/bill");
    // Unlike the hook that calls s.do first, this one doesn't carry out the copy. The server hangs
    // up and the mail isn't in Play.
    m_me.m_provider.Ask(
        "setattr(account, 'on_command', lambda s, name, a: 'BYE' if name == 'UID COPY' else None)");
    File("bill", "[Gmail]/All Mail", "Play");
    // The first filing must have been tried before the second is made. Otherwise the client might
    // simply skip Play, and the case wouldn't arise.
    ASSERT_TRUE(ZQ::Testing::WaitFor(
        [&] { return m_me.m_provider.Ask("len(account.said('UID COPY')) > 0") == "True"; }));
    File("bill", "Play", "Work");
    m_me.Context()->AppRes()->EMailSyncToDbLoop()->ASyncDeleteFolder(m_me.FolderId("Play"));
    StoreAccount::Settle();
    // The tuple is evaluated from left to right: Play is gone before copies are let through again,
    // so a repeated copy to it can't succeed.
    m_me.m_provider.Ask("(account.folders.pop('Play'), setattr(account, 'on_command', None))");
    EXPECT_TRUE(m_me.BecomesOnServer(filed)) << testing::PrintToString(m_me.OnServer());
    EXPECT_TRUE(m_me.BecomesInStore(filed)) << testing::PrintToString(m_me.InStore());
}

// The phone deletes the label while the server can't be told yet that the mail leaves it.
TEST_F(WithLabels, DontKeepAMailFromWhereItWasPutWhenTheFormerOneIsDeletedElsewhere) {
    std::wstring told;
    // std::exchange puts the new handler in and hands back the former one in one step. The new one
    // refers to the local string, so it must be taken out before the test ends.
    const auto showError =
        std::exchange(Varnu::CAppActions::Table().showError, [&](const std::wstring& text) { told += text; });
    // Taken before the four mails are saved, so it holds only the fixture's mail. What should
    // become of the four is added below.
    mailbox_t expected = m_me.OnServer();
    for (const char* subject : {"filed", "archived", "trashed", "deleted"})
        m_me.m_provider.Ask(std::string("account.save('") + subject + "', 'Play')");
    for (const char* folder : {"Play", "[Gmail]/All Mail"})
        m_me.Sync(folder);
    m_me.GetLine().Cut();
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.Context()->NetworkSolution()->IsServerAway(); }));
    // The four mails leave Play in four ways: to a label, to the archive, to the trash and for
    // good. Each is recorded offline against a folder that will no longer be there.
    File("filed", "Play", "Work");
    m_me.Do("Play", "archived",
            [](Actions& a, const Ids& ids, int id) { a.MoveToTypedFolder(folder_allmail, id, ids); });
    m_me.Do("Play", "trashed", [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); });
    m_me.Do("Play", "deleted", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
    StoreAccount::Settle();
    // The cut line affects the client only, so the server can be changed in the meantime. What the
    // client noted about the mails' places in Play now leads nowhere.
    m_me.m_provider.Ask("account.folders.pop('Play')");
    m_me.GetLine().Repair();
    // "deleted" isn't in this set: it must be gone from All Mail as well as from Play. "archived"
    // needs no more than to stay in All Mail.
    expected.insert(
        {"Work/filed", "[Gmail]/All Mail/filed", "[Gmail]/All Mail/archived", "[Gmail]/Trash/trashed"});
    EXPECT_TRUE(m_me.BecomesOnServer(expected)) << testing::PrintToString(m_me.OnServer());
    EXPECT_TRUE(m_me.BecomesInStore(expected)) << testing::PrintToString(m_me.InStore());
    // That the folder has vanished must not be shown to the person as an error, since each action
    // could still be brought to its end.
    EXPECT_EQ(told, L"");
    // The handler in the table would otherwise refer to a string that no longer exists.
    Varnu::CAppActions::Table().showError = showError;
}

// To delete it from a label would only take that off. The server's answer to the move comes late, or not at
// all.
TEST_F(WithLabels, DontKeepAMailThatIsDeletedOnItsWayFromOneToAnother) {
    m_me.m_provider.Ask("account.save('bill')");
    for (const char* folder : {"INBOX", "[Gmail]/All Mail"})
        m_me.Sync(folder);
    // Moves the mail to Play and waits until the server has it there, then deletes it from Play.
    // At that moment the client doesn't yet have the server's answer to the move, so it must work
    // out by itself which mail is meant.
    const auto moveAndDelete = [&](const char* subject) {
        m_me.Do("INBOX", subject, [play = m_me.FolderId("Play")](Actions& a, const Ids& ids, int id) {
            a.MoveToFolder(id, ids, play);
        });
        EXPECT_TRUE(ZQ::Testing::WaitFor([&] {
            return m_me.m_provider.Ask(std::string("'Play' in account.where('") + subject + "')") == "True";
        }));
        m_me.Do("Play", subject, [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
        StoreAccount::Settle();
    };
    m_me.GetLine().Delay(std::chrono::seconds(1));
    moveAndDelete("mail");
    m_me.GetLine().Repair();
    // The first mail's work must be over before the hook is set, so that the lost answer concerns
    // the second mail only.
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.CountPending() == 0; }));
    // The move is carried out, but 'BYE' comes in place of its result: the client can't tell
    // whether the mail has arrived in Play.
    m_me.m_provider.Ask(
        "setattr(account, 'on_command', lambda s, name, a: (s.do('', name, a, []), 'BYE')[1] if "
        "name == 'UID MOVE' else None)");
    moveAndDelete("bill");
    m_me.m_provider.Ask("setattr(account, 'on_command', None)");
    // Empty means that "mail" has also lost Work and its entry among the starred ones, and that
    // neither mail is left in All Mail.
    EXPECT_TRUE(m_me.BecomesOnServer({})) << testing::PrintToString(m_me.OnServer());
}

// They are no labels: there is nothing else to leave.
TEST_F(WithLabels, DontHoldAMailInTheTrashOrAmongSpamWhenItIsArchived) {
    // The first round ends with the mail back in All Mail, which is where the second round's move
    // starts from.
    for (const std::string bin : {"[Gmail]/Trash", "[Gmail]/Spam"}) {
        m_me.m_provider.Ask("account.move('mail', '[Gmail]/All Mail', '" + bin + "')");
        m_me.Sync(bin);
        m_me.Do(bin, "mail",
                [](Actions& a, const Ids& ids, int id) { a.MoveToTypedFolder(folder_allmail, id, ids); });
        EXPECT_TRUE(ZQ::Testing::WaitFor([&] {
            // Both conditions are asked of one listing. Two listings could show the mail at two
            // moments of the same move.
            const mailbox_t mails = m_me.OnServer();
            return mails.contains("[Gmail]/All Mail/mail starred") && !mails.contains(bin + "/mail starred");
        })) << testing::PrintToString(m_me.OnServer());
    }
}

// The inbox tells of it at once, and the other folder later.
TEST_F(WithLabels, KeepAMailThatWasTakenOutOfSpamElsewhereWhenItIsDeletedThere) {
    const std::string spam = "[Gmail]/Spam";
    for (const char* subject : {"offer", "bill"})
        m_me.m_provider.Ask(std::string("account.save('") + subject + "', '" + spam + "')");
    m_me.Sync(spam);
    // In Python "and" binds tighter than "or". So a command is refused if it names Spam, or if it
    // is a UID command while Spam is the selected folder. The client thus can't learn that the
    // mails have left.
    PutOff("'Spam' in a or name.startswith('UID') and 'Spam' in s.folder.name");
    for (const char* subject : {"offer", "bill"})
        m_me.m_provider.Ask(std::string("account.move('") + subject + "', '" + spam + "', 'INBOX')");
    // The client now knows both mails in the inbox, while its store may still have them in Spam,
    // where the person acts on them next.
    m_me.Sync("INBOX");
    // Neither action may change this: by the time the server hears of them, the mails no longer
    // lie in Spam.
    const mailbox_t rescued = m_me.OnServer();
    // Two ways to reach the mails are tried: one by its id, the other by emptying the whole
    // folder, which names no mails.
    m_me.Do("[Gmail]/Spam", "offer", [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); });
    m_me.Do("[Gmail]/Spam", "bill", [](Actions& a, const Ids&, int id) { a.DeleteAllIn(id); });
    StoreAccount::Settle();
    m_me.m_provider.Ask("setattr(account, 'on_command', None)");
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.CountPending() == 0; }));
    // Compared once nothing is pending, as an equal listing before that would only show that the
    // commands hadn't been sent yet.
    EXPECT_EQ(m_me.OnServer(), rescued);
    for (const char* folder : {"INBOX", "[Gmail]/All Mail", "[Gmail]/Spam", "[Gmail]/Trash"})
        m_me.Sync(folder);
    EXPECT_THAT(m_me.InStore(), testing::IsSupersetOf(rescued)); // the trash awaits one of them for a minute
}

// Nobody looks at the folder where they were set in between.
TEST_F(WithLabels, BringTheMarksOfAMailThatIsTakenOutOfSpamElsewhere) {
    m_me.m_provider.Ask("account.save('offer', '[Gmail]/Spam')");
    m_me.Sync("[Gmail]/Spam");
    EXPECT_EQ(m_me.InStore(), m_me.OnServer());
    // The lock makes the marks and the move one step for the server's sessions. Without it the
    // client could see the new marks while the mail was still in Spam, and the test would prove
    // nothing.
    m_me.m_provider.Ask("(account.lock.acquire(), "
                        "account.mail('offer').flags.update({chr(92) + 'Seen', chr(92) + 'Flagged'}), "
                        "account.move('offer', '[Gmail]/Spam', 'INBOX'), account.lock.release())");
    // There is no call of Sync here: the client has to notice the mail and fetch its marks on its
    // own.
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.InStore().contains("INBOX/offer read starred"); }))
        << testing::PrintToString(m_me.InStore());
}

// It has a new UID there, and the old one lies below all others of the folder.
TEST_F(WithLabels, BringTheMarksOfAMailThatHasLeftAFolderAndComeBack) {
    // A second mail in Work gets a higher UID than "mail" there. If they had 1 and 2, "mail" would
    // come back as 3, and its old 1 would lie below what is left.
    m_me.m_provider.Ask("account.save('plan', also=['Work'])");
    m_me.Sync("Work");
    // Marked, taken off and added again under one lock, so that the client can't see the steps
    // between.
    m_me.m_provider.Ask("(account.lock.acquire(), account.mail('mail').flags.add(chr(92) + 'Seen'), "
                        "account.folders['Work'].drop(account.mail('mail')), "
                        "account.folders['Work'].add(account.mail('mail')), account.lock.release())");
    m_me.Sync("Work");
    EXPECT_TRUE(m_me.InStore().contains("Work/mail read starred")) << testing::PrintToString(m_me.InStore());
}

// The server has nothing left where the person has marked it.
TEST_F(WithLabels, GetAMarkAlsoWhenThePhoneHasMovedTheMailMeanwhile) {
    CEMailFolderSyncManager::SetLookInterval(600'000); // or else it would be another mail by then
    // Taken before "offer" is saved. At the end that mail must lie in Spam and nowhere else, with
    // its mark.
    mailbox_t expected = m_me.OnServer();
    m_me.m_provider.Ask("account.save('offer')");
    for (const char* folder : {"INBOX", "[Gmail]/All Mail", "[Gmail]/Spam"})
        m_me.Sync(folder);
    // The mark has to wait, so that the mail can be moved before the server has accepted it.
    PutOff("name == 'UID STORE'");
    m_me.Do("INBOX", "offer", [](Actions& a, const Ids& ids, int) { a.MakeEMailAsReaded(ids, true); });
    m_me.m_provider.Ask("account.move('offer', 'INBOX', '[Gmail]/Spam')");
    // This tells the client of the mail's new place. The waiting mark, set in the inbox, must then
    // follow it there.
    m_me.Sync("[Gmail]/Spam");
    m_me.m_provider.Ask("setattr(account, 'on_command', None)");
    expected.insert("[Gmail]/Spam/offer read");
    EXPECT_TRUE(m_me.BecomesOnServer(expected)) << testing::PrintToString(m_me.OnServer());
    CEMailFolderSyncManager::SetLookInterval(15'000);
}

// One has left the inbox only, and the other all its folders.
TEST_F(WithLabels, GetAMarkAlsoWhenTheMailWasMovedWhileThereWasNoLine) {
    // "kept" is left alone. It must still be in the inbox without a star, which shows that the
    // marks don't land on a neighbour.
    for (const char* subject : {"archived", "thrown away", "kept"})
        m_me.m_provider.Ask(std::string("account.save('") + subject + "')");
    for (const char* folder : {"INBOX", "[Gmail]/All Mail"})
        m_me.Sync(folder);
    m_me.GetLine().Cut();
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.Context()->NetworkSolution()->IsServerAway(); }));
    for (const char* subject : {"archived", "thrown away"})
        m_me.Do("INBOX", subject, [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
    StoreAccount::Settle();
    // "archived" loses the inbox and can still be found in All Mail. "thrown away" leaves both
    // folders the client knows it from.
    m_me.m_provider.Ask("(account.folders['INBOX'].drop(account.mail('archived')), "
                        "account.move('thrown away', 'INBOX', '[Gmail]/Trash'))");
    m_me.GetLine().Repair();
    // The trash hadn't been fetched since the move, so only now can the client recognise the mail
    // there and give it the star.
    m_me.Sync("[Gmail]/Trash");
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.CountPending() == 0; }));
    const mailbox_t mails = m_me.OnServer();
    // The fixture's mail is in the listing too, so only the entries of interest are named.
    EXPECT_THAT(mails, testing::IsSupersetOf({"[Gmail]/All Mail/archived starred",
                                              "[Gmail]/Trash/thrown away starred", "INBOX/kept"}));
}

// A mail without a star leaves that folder at once, and may be known here from nowhere else. If that waited
// for the mail to come anew, it would take off the next star.
TEST(StarredFolder, LosesAMailWithItsStarAndNothingWaits) {
    CEMailFolderSyncManager::SetLookInterval(600'000);
    CProviderMailbox me;
    me.m_provider.Ask("account.save('old', flags=[chr(92) + 'Flagged'])");
    // Off the inbox, the mail is left in All Mail and among the starred ones.
    me.m_provider.Ask("account.folders['INBOX'].drop(account.mail('old'))");
    me.Start();
    me.Sync("[Gmail]/Starred");
    // The store must know the mail from the starred folder alone. If All Mail were there too, the
    // client would have another place to address it by.
    ASSERT_EQ(me.InStore(), mailbox_t{"[Gmail]/Starred/old starred"});
    me.Do("[Gmail]/Starred", "old", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, false); });
    // The listing must be exactly this one entry: the mail stays in All Mail and is out of the
    // starred folder.
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return me.OnServer() == mailbox_t{"[Gmail]/All Mail/old"}; }));
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return me.CountPending() == 0; }));
    CEMailFolderSyncManager::SetLookInterval(15'000);
}

// The server has moved it, but its answer is lost, and it can't be asked again yet.
TEST_F(WithLabels, StayAsTheyWereSetInTheTrashWhileTheMoveThereWaits) {
    mailbox_t expected = m_me.OnServer();
    m_me.m_provider.Ask("account.save('bill')");
    for (const char* folder : {"INBOX", "[Gmail]/All Mail"})
        m_me.Sync(folder);
    // The client's own move to the trash is refused and stays pending. The same move is then made
    // directly at the server, as if it had been carried out and its answer lost.
    PutOff("name == 'UID MOVE'");
    m_me.Do("INBOX", "bill", [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); });
    ASSERT_TRUE(HasTriedToMove());
    m_me.m_provider.Ask("account.move('bill', 'INBOX', '[Gmail]/Trash')");
    // Starred in the trash while the store's copy there still belongs to a move the server hasn't
    // confirmed.
    m_me.Do("[Gmail]/Trash", "bill", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
    StoreAccount::Settle();
    // This brings the server's copy of the mail, which has no star yet. It must neither overwrite
    // the star nor appear as a second mail.
    m_me.Sync("[Gmail]/Trash");
    EXPECT_TRUE(m_me.InStore().contains("[Gmail]/Trash/bill starred"))
        << testing::PrintToString(m_me.InStore());
    m_me.m_provider.Ask("setattr(account, 'on_command', None)");
    // Once moves are let through again, the star must reach the server as well.
    expected.insert("[Gmail]/Trash/bill starred");
    EXPECT_TRUE(m_me.BecomesOnServer(expected)) << testing::PrintToString(m_me.OnServer());
    EXPECT_TRUE(m_me.BecomesInStore(expected)) << testing::PrintToString(m_me.InStore());
}

// It hears of one folder after the other, and a mail has the same marks in all of them.
TEST_F(WithLabels, GetTheLastOfTheMarksThatWereSetOffline) {
    mailbox_t expected = m_me.OnServer();
    // "old" begins as read and "bill" as unread, and both must end as unread. For "old" that is a
    // real change, for "bill" the outcome of two opposite ones.
    m_me.m_provider.Ask("(account.save('old', '[Gmail]/All Mail', flags=[chr(92) + 'Seen']), "
                        "account.save('bill'))");
    for (const char* folder : {"INBOX", "[Gmail]/All Mail"})
        m_me.Sync(folder);
    m_me.GetLine().Cut();
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.Context()->NetworkSolution()->IsServerAway(); }));
    const auto keepForLater = [](Actions& a, const Ids& ids, int) { a.MakeEMailAsReaded(ids, false); };
    m_me.Do("[Gmail]/All Mail", "old", keepForLater);
    // "bill" is marked read in the inbox and then archived. Later it is marked unread in All Mail.
    // If the client sent the inbox's mark after the other, the mail would end as read.
    m_me.Do("INBOX", "bill", [](Actions& a, const Ids& ids, int id) {
        a.MakeEMailAsReaded(ids, true);
        a.MoveToTypedFolder(folder_allmail, id, ids);
    });
    StoreAccount::Settle();
    m_me.Do("[Gmail]/All Mail", "bill", keepForLater);
    StoreAccount::Settle();
    m_me.GetLine().Repair();
    // Neither entry says "read": the last mark set by the person has won.
    expected.insert({"[Gmail]/All Mail/old", "[Gmail]/All Mail/bill"});
    EXPECT_TRUE(m_me.BecomesOnServer(expected)) << testing::PrintToString(m_me.OnServer());
}

// The server is told of one label after the other, and takes all off with the first.
TEST_F(WithLabels, EndWithAMailWhereItWasPutLastOffline) {
    mailbox_t expected = m_me.OnServer();
    m_me.m_provider.Ask("(account.save('ad', '[Gmail]/All Mail'), account.save('bill'), "
                        "account.save('plan', also=['Work']), account.save('offer', also=['Work']))");
    for (const char* folder : {"INBOX", "Work", "[Gmail]/All Mail"})
        m_me.Sync(folder);
    m_me.GetLine().Cut();
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.Context()->NetworkSolution()->IsServerAway(); }));
    // Takes the mail along the list, one move for each neighbouring pair: four folders make three
    // moves. The wait after each is needed because the next one looks the mail up in the folder it
    // has just reached.
    const auto move = [&](const char* subject, const std::vector<const char*>& folders) {
        for (std::size_t i = 1; i < folders.size(); ++i) {
            m_me.Do(folders[i - 1], subject,
                    [id = m_me.FolderId(folders[i])](Actions& a, const Ids& ids, int folderId) {
                        a.MoveToFolder(folderId, ids, id);
                    });
            StoreAccount::Settle();
        }
    };
    move("ad", {"[Gmail]/All Mail", "[Gmail]/Spam"}); // the server is asked for others of that folder with it
    // The first move takes "bill" off the inbox for Work, so coming back from the trash must give
    // it Work and All Mail, but not the inbox.
    move("bill", {"INBOX", "Work", "[Gmail]/Trash", "Work"});
    // "plan" goes to the trash straight from Work while it also lies in the inbox. Taken back to
    // Work, it gets the inbox again as well.
    move("plan", {"Work", "[Gmail]/Trash", "Work"});
    // Neither spam nor the trash leaves labels on a mail, so "offer" ends in the trash alone,
    // without Work.
    move("offer", {"INBOX", "[Gmail]/Spam", "[Gmail]/Trash"});
    expected.insert({"[Gmail]/Spam/ad", "Work/bill", "[Gmail]/All Mail/bill", "INBOX/plan", "Work/plan",
                     "[Gmail]/All Mail/plan", "[Gmail]/Trash/offer"});
    // The end state is reached in the store while still offline. The server then has to arrive at
    // the same one, whatever the order of folders in which it is told.
    EXPECT_EQ(m_me.InStore(), expected);
    m_me.GetLine().Repair();
    EXPECT_TRUE(m_me.BecomesOnServer(expected)) << testing::PrintToString(m_me.OnServer());
}

// The server puts off the first move, and not the one to the trash, which takes the mail from there, too.
TEST_F(WithLabels, EndWithAMailThatIsTakenOutOfTheTrashWhileItsFirstMoveWaits) {
    mailbox_t expected = m_me.OnServer();
    m_me.m_provider.Ask("account.save('bill')");
    for (const char* folder : {"INBOX", "[Gmail]/All Mail"})
        m_me.Sync(folder);
    // Only moves that name Work are refused, so the later ones to the trash and to Play can
    // overtake the first.
    PutOff("name == 'UID MOVE' and 'Work' in a");
    File("bill", "INBOX", "Work");
    ASSERT_TRUE(HasTriedToMove());
    File("bill", "Work", "[Gmail]/Trash");
    // The answer is Python's printed form of a list. It is equal to this only when the trash is
    // the one folder left.
    ASSERT_TRUE(ZQ::Testing::WaitFor(
        [&] { return m_me.m_provider.Ask("account.where('bill')") == "['[Gmail]/Trash']"; }));
    File("bill", "[Gmail]/Trash", "Play");
    m_me.m_provider.Ask("setattr(account, 'on_command', None)");
    // There is no "Work/bill": the move that was put off must not be carried out after the later
    // ones.
    expected.insert({"Play/bill", "[Gmail]/All Mail/bill"});
    EXPECT_TRUE(m_me.BecomesOnServer(expected)) << testing::PrintToString(m_me.OnServer());
}

// The phone has moved the mail before the server hears of its deletion, which finds nothing.
TEST_F(WithLabels, LetAMailLieInTheTrashThatWasOnceDeletedInVain) {
    mailbox_t expected = m_me.OnServer();
    m_me.m_provider.Ask("account.save('bill')");
    for (const char* folder : {"INBOX", "[Gmail]/All Mail"})
        m_me.Sync(folder);
    m_me.GetLine().Cut();
    ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.Context()->NetworkSolution()->IsServerAway(); }));
    m_me.Do("INBOX", "bill", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
    StoreAccount::Settle();
    m_me.m_provider.Ask("account.move('bill', 'INBOX', '[Gmail]/Spam')");
    m_me.GetLine().Repair();
    // The deletion finds no mail in the inbox, and one entry stays pending in case the mail turns
    // up elsewhere.
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return m_me.CountPending() == 1; }));
    Varnu::TimeHelper::SetNow(Varnu::TimeHelper::Now() + 120); // by then it would have come
    // The condition asks for a new look at the trash in each round, and goes on until the entry
    // has been given up.
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] {
        m_me.Context()->AppRes()->EMailFolderSyncManager()->SetNeedResync({m_me.FolderId("[Gmail]/Trash")});
        return m_me.CountPending() == 0;
    }));
    // Only now does the mail come to the trash. If the old deletion were still waiting, it would
    // remove the mail there.
    m_me.m_provider.Ask("account.move('bill', '[Gmail]/Spam', '[Gmail]/Trash')");
    m_me.Sync("[Gmail]/Trash");
    expected.insert("[Gmail]/Trash/bill");
    EXPECT_TRUE(m_me.BecomesInStore(expected)) << testing::PrintToString(m_me.InStore());
    EXPECT_EQ(m_me.OnServer(), expected);
    // The clock is set by a static function, so the shifted time would otherwise reach the tests
    // that follow.
    Varnu::TimeHelper::SetNow(0);
}

// The phone has thrown it away, too, and the server's word of that has been heard.
TEST_F(WithLabels, LeaveNoCopiesBehindWhenAMailIsTakenBackThatThePhoneHasThrownAway) {
    mailbox_t expected = m_me.OnServer();
    m_me.m_provider.Ask("account.save('bill')");
    for (const char* folder : {"INBOX", "[Gmail]/All Mail"})
        m_me.Sync(folder);
    const auto services = m_me.Context()->AppRes();
    // Records the move in the journal directly, on the loop that writes the database, and not
    // through the action manager. The store thus has the mail in the trash before the server is
    // asked to move it.
    Varnu::PluginNS::EMailNS::CEMailWriteDatabaseLoop::GetInstance()->SafePost([&] {
        write_task_t task(services); // the server's turn doesn't come
        task.Commit([&] {
            // The journal moves a link, that is the mail's place in one folder, so the link must
            // first be found among those of the inbox.
            const auto inbox = task.Database().QueryEMailFolderLinkList(m_me.FolderId("INBOX"), 0, 0);
            for (const auto& link : inbox)
                if (link->GetEMail()->m_subject == "bill")
                    CActionJournal(task).Move(link->recordId, m_me.FolderId("[Gmail]/Trash"));
        });
    });
    StoreAccount::Settle();
    m_me.m_provider.Ask("account.move('bill', 'INBOX', '[Gmail]/Trash')");
    // The client hears that the mail has left both folders. The trash isn't fetched yet, so the
    // store has only its own entry there when the mail is taken back.
    for (const char* folder : {"INBOX", "[Gmail]/All Mail"})
        m_me.Sync(folder);
    m_me.Do("[Gmail]/Trash", "bill", [inbox = m_me.FolderId("INBOX")](Actions& a, const Ids& ids, int id) {
        a.MoveToFolder(id, ids, inbox);
    });
    StoreAccount::Settle();
    m_me.Sync("[Gmail]/Trash");
    // The mail ends in the trash only. An entry in the inbox or All Mail that the server doesn't
    // have would be a copy left behind.
    expected.insert("[Gmail]/Trash/bill");
    // Each round asks for both folders anew, as the copies would lie there and may take more than
    // one sync to go.
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] {
        services->EMailFolderSyncManager()->SetNeedResync(
            {m_me.FolderId("INBOX"), m_me.FolderId("[Gmail]/All Mail")});
        return m_me.InStore() == expected;
    })) << testing::PrintToString(m_me.InStore());
    EXPECT_EQ(m_me.OnServer(), expected);
}

// The prefix is empty, so a case is called by its own name after the test's, such as "/Trashed".
// Archiving from the starred folder or from a search takes off the inbox and leaves Work and the
// star, since neither is a label the mail could leave. Deleting, trashing and marking as spam
// clear Work as well, though the person acts in the inbox.
INSTANTIATE_TEST_SUITE_P(
    , Labels,
    testing::Values(
        action_t{"DeletedForGood",
                 "INBOX",
                 [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); },
                 {}},
        action_t{"LabelRemoved",
                 "Work",
                 [](Actions& a, const Ids& ids, int id) { a.RemoveLabel(ids[0], id); },
                 {"INBOX/mail starred", "[Gmail]/All Mail/mail starred", "[Gmail]/Starred/mail starred"}},
        action_t{"ArchivedFromStarred",
                 "[Gmail]/Starred",
                 [](Actions& a, const Ids& ids, int id) { a.MoveToTypedFolder(folder_allmail, id, ids); },
                 {"Work/mail starred", "[Gmail]/All Mail/mail starred", "[Gmail]/Starred/mail starred"}},
        action_t{"ArchivedFromASearch",
                 "INBOX",
                 [](Actions& a, const Ids& ids, int) { a.MoveToTypedFolder(folder_allmail, 0, ids); },
                 {"Work/mail starred", "[Gmail]/All Mail/mail starred", "[Gmail]/Starred/mail starred"}},
        action_t{"Trashed",
                 "INBOX",
                 [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); },
                 {"[Gmail]/Trash/mail starred"}},
        action_t{"MarkedAsSpam",
                 "INBOX",
                 [](Actions& a, const Ids& ids, int id) { a.MoveToTypedFolder(folder_junk, id, ids); },
                 {"[Gmail]/Spam/mail starred"}}),
    [](const auto& info) { return info.param.name; });

} // namespace
