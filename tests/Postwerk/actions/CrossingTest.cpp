// What a person does while the same mails, or others that look like them, are under way.
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/actions/Mailbox.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/mailwire/servers/Proxy.h"

#include <gmock/gmock.h>

namespace {

using namespace Varnu::PluginNS;
using namespace std::chrono_literals;
using ZQ::Testing::WaitFor;

// The server tells no new UIDs, so a moved mail is known again only by what it says.
class Crossing : public testing::TestWithParam<const char*> {
protected:
    // The interval is a static setting of the whole program, so the destructor puts the longer one
    // back for the tests that follow.
    Crossing() { CEMailFolderSyncManager::SetLookInterval(500); }
    ~Crossing() override { CEMailFolderSyncManager::SetLookInterval(15'000); }

    // Work and Trash are fetched beforehand, so that a mail which turns up there later is
    // recognised as new. Tests that need the contents of Archive sync it themselves.
    void Start() {
        m_me.Start();
        for (const char* folder : {"Work", "Trash"})
            m_me.Sync(folder);
    }
    // The target is looked up when the action is made, so the folder must be known by then; the
    // source folder is handed in when the action runs.
    CMailbox::Action To(const char* folder) const {
        return [target = m_me.FolderId(folder)](Actions& a, const Ids& ids, int id) {
            a.MoveToFolder(id, ids, target);
        };
    }
    void ExpectBoth(const mailbox_t& expected) {
        EXPECT_TRUE(m_me.BecomesOnServer(expected)) << testing::PrintToString(m_me.OnServer());
        EXPECT_TRUE(m_me.BecomesInStore(expected)) << testing::PrintToString(m_me.InStore());
    }
    // When what is still awaited would have come.
    void ExpectBothInTheEnd(const mailbox_t& expected) {
        // Pending actions finish first, and only then does the clock jump by two minutes, which
        // ends the wait for mails that never arrive. The clock is reset after the checks, because
        // the program needs the later time while they poll.
        EXPECT_TRUE(WaitFor([&] { return m_me.CountPending() == 0; }));
        Varnu::TimeHelper::SetNow(Varnu::TimeHelper::Now() + 120);
        ExpectBoth(expected);
        Varnu::TimeHelper::SetNow(0);
    }
    // Cutting the line isn't enough: the program must have noticed it, or the next action could
    // still be tried as if the server were there.
    void GoOffline() {
        m_me.GetLine().Cut();
        ASSERT_TRUE(WaitFor([&] { return m_me.Context()->NetworkSolution()->IsServerAway(); }));
    }

    // UIDPLUS and MOVE are missing from the capabilities. Without the first the server doesn't
    // report the UIDs of copies, and without the second a move is made with UID COPY.
    CProviderMailbox m_me{"folders={n: '' for n in ['INBOX', 'Sent', 'Trash', 'Junk', 'Archive', 'Work']}, "
                          "labels=False, caps='IMAP4rev1 IDLE'"};
};

void Delete(Actions& actions, const Ids& ids, int folderId) {
    actions.DeleteEMailList(ids, folderId);
}

// Whatever Message-IDs they have.
TEST_P(Crossing, AMailThatIsDeletedOnItsWayTakesNoOtherAlong) {
    // The three mails share sender, text, time and either the same Message-ID or none, so the
    // subject alone tells them apart. An empty parameter leaves the header as it is, and the blank
    // line still follows.
    const std::string head = GetParam();
    for (const std::string subject : {"first", "second", "third"})
        m_me.m_provider.Ask("account.put(Mail(b'From: ann@example.org\\r\\nSubject: " + subject + "\\r\\n" +
                            head + "\\r\\ntext\\r\\n', 1.7e9), account.folders['INBOX'])");
    Start();
    // The delay keeps the three moves unfinished while the person already acts on the mails in
    // Work. Each later action must then reach its own mail: only "second" disappears and only
    // "third" gets the star.
    m_me.GetLine().Delay(200ms);
    m_me.Do("INBOX", "", To("Work"));
    StoreAccount::Settle();
    ASSERT_TRUE(WaitFor([&] { return m_me.CountPending() == 3; }));
    m_me.Do("Work", "second", Delete);
    m_me.Do("Work", "third", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
    StoreAccount::Settle();
    m_me.GetLine().Repair();
    ExpectBoth({"Work/first", "Work/third starred"});
}

// The name is chosen by the first character of the parameter, which is the terminating zero for
// the empty one: that gives "NoIds".
INSTANTIATE_TEST_SUITE_P(, Crossing, testing::Values("", "Message-ID: <same@example.org>\\r\\n"),
                         [](const auto& info) { return *info.param ? "EqualIds" : "NoIds"; });

using Elsewhere = Crossing;

// The Elsewhere tests run once and have no parameter, so GetParam can't be used in them.
TEST_F(Elsewhere, AMailThatThePhoneHasMovedLiesWhereThePhonePutIt) {
    for (const std::string subject : {"moved", "deleted", "kept"})
        m_me.m_provider.Ask("account.save('" + subject + "')");
    Start();
    GoOffline();
    m_me.Do("INBOX", "moved", To("Work"));
    m_me.Do("INBOX", "deleted", To("Work"));
    StoreAccount::Settle();
    // While the program is cut off, the server's INBOX loses both mails that it wants to move.
    // "moved" must end up in Trash, where the server has it, and "deleted" must vanish from Work,
    // which takes the later clock because it never arrives there.
    m_me.m_provider.Ask("account.move('moved', 'INBOX', 'Trash')");
    m_me.m_provider.Ask("account.folders['INBOX'].drop(account.mail('deleted'))");
    m_me.GetLine().Repair();
    ExpectBothInTheEnd({"INBOX/kept", "Trash/moved"});
}

// It was awaited from either place.
TEST_F(Elsewhere, AMailThatThePhoneHasMovedStandsOnceWhereThePersonPutsItAgain) {
    m_me.m_provider.Ask("account.save('mail')");
    Start();
    GoOffline();
    m_me.Do("INBOX", "mail", To("Archive"));
    StoreAccount::Settle();
    m_me.m_provider.Ask("account.move('mail', 'INBOX', 'Work')");
    m_me.GetLine().Repair();
    // For a while the store shows the mail twice: in Archive, where the person has put it, and in
    // Work, where the server has it. Moving the second one to Archive must leave a single mail
    // there.
    EXPECT_TRUE(m_me.BecomesInStore({"Archive/mail", "Work/mail"}));
    m_me.Do("Work", "mail", To("Archive"));
    StoreAccount::Settle();
    ExpectBothInTheEnd({"Archive/mail"});
}

// They look alike, and only one of them comes.
TEST_F(Elsewhere, OfTwoCopiesOneOfWhichThePhoneDeletesOneStays) {
    m_me.m_provider.Ask("account.save('mail', also=('Work',))");
    Start();
    GoOffline();
    // Both copies are moved to Archive offline, so the store expects two mails that look the same.
    // The server then loses the INBOX copy, only the one from Work arrives, and the other must not
    // stay for good.
    for (const char* folder : {"Work", "INBOX"}) {
        m_me.Do(folder, "mail", To("Archive"));
        StoreAccount::Settle();
    }
    m_me.m_provider.Ask("account.folders['INBOX'].drop(account.mail('mail'))");
    m_me.GetLine().Repair();
    ExpectBothInTheEnd({"Archive/mail"});
}

// The server's word on the first move is awaited when the person moves it on, to where the phone has put it.
TEST_F(Elsewhere, AMailThatOnceMissedTheTrashStaysThereWhenThePhoneThrowsItAway) {
    m_me.m_provider.Ask("account.save('mail')");
    Start();
    // Refuses UID COPY as a passing trouble and returns None for other commands, which lets them
    // run as usual. The first move therefore stays open.
    m_me.m_provider.Ask("setattr(account, 'on_command', lambda s, name, a: "
                        "'NO [INUSE] Try again later' if name == 'UID COPY' else None)");
    m_me.Do("INBOX", "mail", To("Trash"));
    // The phone must not move the mail before the server has refused the copy at least once, or
    // the first move would meet another situation.
    ASSERT_TRUE(WaitFor([&] { return m_me.m_provider.Ask("len(account.said('UID COPY')) > 0") == "True"; }));
    m_me.m_provider.Ask("account.move('mail', 'INBOX', 'Work')");
    m_me.Do("Trash", "mail", To("Work"));
    StoreAccount::Settle();
    m_me.m_provider.Ask("setattr(account, 'on_command', None)");
    EXPECT_TRUE(WaitFor([&] {
        // Each poll moves the clock on by another two minutes, so waits that begin during the loop
        // run out as well. It is reset only at the end of the test.
        Varnu::TimeHelper::SetNow(Varnu::TimeHelper::Now() + 120); // by then it would have come
        return m_me.CountPending() == 0;
    }));
    // Nothing is awaited any longer, so the mail that now comes into Trash must be shown and not
    // taken for the one that missed it earlier.
    m_me.m_provider.Ask("account.move('mail', 'Work', 'Trash')");
    ExpectBoth({"Trash/mail"});
    Varnu::TimeHelper::SetNow(0);
}

// Some devices write several in a second, and give them no ids.
TEST_F(Elsewhere, ReportsThatAreAlikeAreMovedEach) {
    for (const std::string disk : {"sda", "sdb"})
        m_me.m_provider.Ask("account.put(Mail(b'From: nas@example.org\\r\\nSubject: " + disk +
                            "\\r\\n\\r\\nfails\\r\\n', 1.7e9), account.folders['INBOX'])");
    Start();
    // The second move starts when the first is finished, so Work already holds a report that
    // differs from the next one only in its subject. That one must not pass for the mail that is
    // awaited.
    for (const char* disk : {"sda", "sdb"}) {
        m_me.Do("INBOX", disk, To("Work"));
        StoreAccount::Settle();
        EXPECT_TRUE(WaitFor([&] { return m_me.CountPending() == 0; }));
    }
    ExpectBoth({"Work/sda", "Work/sdb"});
}

TEST_F(Elsewhere, AFolderThatWasRenamedOrDeletedLosesNoMail) {
    for (const std::string subject : {"renamed", "deleted", "from deleted"})
        m_me.m_provider.Ask("account.save('" + subject + "')");
    m_me.m_provider.Ask("account.move('from deleted', 'INBOX', 'Archive')");
    Start();
    m_me.Sync("Archive");
    GoOffline();
    m_me.Do("INBOX", "renamed", To("Work"));
    m_me.Do("INBOX", "deleted", To("Archive"));
    m_me.Do("Archive", "from deleted", To("Work"));
    StoreAccount::Settle();
    // Work gets another key and another name but keeps its contents, which makes it a rename;
    // Archive disappears together with "from deleted".
    m_me.m_provider.Ask("(account.folders.update(Projects=account.folders.pop('Work')), "
                        "setattr(account.folders['Projects'], 'name', 'Projects'), "
                        "account.folders.pop('Archive'))");
    m_me.GetLine().Repair();
    // Where the mails end up is left open: store and server only have to agree. Of the three
    // mails, one went with Archive on the server, so two must be left.
    EXPECT_TRUE(WaitFor([&] { return m_me.CountPending() == 0 && m_me.InStore() == m_me.OnServer(); }))
        << testing::PrintToString(m_me.InStore()) << testing::PrintToString(m_me.OnServer());
    EXPECT_EQ(m_me.OnServer().size(), 2);
}

TEST_F(Elsewhere, AnEmptyFolderThatWasNeverOpenedIsKnownUnderItsNewName) {
    m_me.m_provider.Ask("account.save('filed')");
    // The mailbox's own Start is called here, since the one of the fixture would also sync Work
    // and so open it.
    m_me.Start();
    ASSERT_TRUE(WaitFor([&] { // so the first answer has been stored
        return std::stoi(m_me.m_provider.Ask("len(account.said('STATUS', 'Work'))")) > 2;
    }));
    StoreAccount::Settle();
    GoOffline();
    m_me.Do("INBOX", "filed", To("Work"));
    StoreAccount::Settle();
    m_me.m_provider.Ask("(account.folders.update(Projects=account.folders.pop('Work')), "
                        "setattr(account.folders['Projects'], 'name', 'Projects'))");
    m_me.GetLine().Repair();
    ExpectBoth({"Projects/filed"});
}

// Nobody can say then whether the folder of the first has got another name.
TEST_F(Elsewhere, AListOfFoldersThatStaysIncompleteHoldsNothingUp) {
    for (const std::string subject : {"filed", "star"})
        m_me.m_provider.Ask("account.save('" + subject + "')");
    Start();
    m_me.Sync("Archive");
    // Archive still exists but isn't listed, while Work is really gone. The move to Work has to
    // wait, yet the star on the other mail must get through, which is why the first check looks
    // for that alone.
    m_me.m_provider.Ask("(setattr(account.folders['Archive'], 'hidden', True), account.folders.pop('Work'))");
    m_me.Do("INBOX", "filed", To("Work"));
    m_me.Do("INBOX", "star", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
    EXPECT_TRUE(WaitFor([&] { return m_me.OnServer().contains("INBOX/star starred"); }, 20'000))
        << testing::PrintToString(m_me.OnServer());
    m_me.m_provider.Ask("setattr(account.folders['Archive'], 'hidden', False)");
    // With Archive listed again it is clear that Work was deleted and not renamed, so "filed" is
    // back in INBOX.
    ExpectBoth({"INBOX/filed", "INBOX/star starred"});
}

// The server says yes to a mark on a mail that the folder no longer holds.
class Marked : public testing::Test {
protected:
    Marked() { CEMailFolderSyncManager::SetLookInterval(500); }
    // Resets the clock too, so a test of this fixture may end with the time still moved on.
    ~Marked() override {
        CEMailFolderSyncManager::SetLookInterval(15'000);
        Varnu::TimeHelper::SetNow(0);
    }
    static void Star(Actions& actions, const Ids& ids, int) { actions.MakeStarred(ids, true); }
    static void Unstar(Actions& actions, const Ids& ids, int) { actions.MakeStarred(ids, false); }
    // Marks the mail as unread, so one that was saved with \Seen is expected without "read"
    // afterwards.
    static void KeepForLater(Actions& actions, const Ids& ids, int) { actions.MakeEMailAsReaded(ids, false); }
    static void GoOffline(CMailbox& me) {
        me.GetLine().Cut();
        ASSERT_TRUE(WaitFor([&] { return me.Context()->NetworkSolution()->IsServerAway(); }));
    }
    static void ExpectBoth(CMailbox& me, const mailbox_t& expected) {
        EXPECT_TRUE(me.BecomesOnServer(expected)) << testing::PrintToString(me.OnServer());
        EXPECT_TRUE(me.BecomesInStore(expected)) << testing::PrintToString(me.InStore());
    }
};

TEST_F(Marked, OfflineAMailIsSoAlsoWhereThePhoneHasMovedIt) {
    CDovecotMailbox me;
    for (const char* subject : {"task", "other task", "no task", "here", "kept"})
        me.Save("INBOX", subject);
    me.Save("INBOX", "later", "\\Seen");
    me.Start();
    me.Sync("Work");
    GoOffline(me);
    for (const char* subject : {"task", "other task", "no task", "here"})
        me.Do("INBOX", subject, Star);
    me.Do("INBOX", "later", KeepForLater);
    // This mail was starred just before, still offline; the later wish counts, so it must arrive
    // without a star.
    me.Do("INBOX", "no task", Unstar);
    // The search matches a part of the subject, so "task" already takes "other task" and "no task"
    // along, and all of them end in Work. "here" isn't moved, which shows that a mark also reaches
    // a mail that stayed.
    for (const char* subject : {"task", "other task", "no task", "later"})
        me.GetServer().Admin(
            {"move", "-u", me.kAddress, "Work", "mailbox", "INBOX", "header", "subject", subject});
    // The program ends before it has reached the server, so the marks must have been stored to be
    // sent after the new start. The line is repaired in between, for the new run to find the
    // server.
    me.KillAndLeaveTheLineCut();
    me.GetLine().Repair();
    me.StartAgain();
    ExpectBoth(me, {"Work/task starred", "Work/other task starred", "Work/no task", "Work/later",
                    "INBOX/here starred", "INBOX/kept"});
}

// Both have filed it, and perhaps in the same folder.
TEST_F(Marked, OfflineAMailIsSoAlsoWhenThePersonHasMovedItToo) {
    CDovecotMailbox me;
    for (const char* subject : {"same", "other", "kept"})
        me.Save("INBOX", subject);
    me.Start();
    for (const char* folder : {"Work", "Archive"})
        me.Sync(folder);
    GoOffline(me);
    // Each mail gets two wishes offline, a star and a move to Archive. On the server "same" then
    // goes to that folder too and "other" to Work, so the moves find nothing in INBOX while the
    // stars must still follow the mails.
    for (const char* subject : {"same", "other"}) {
        me.Do("INBOX", subject, Star);
        me.Do("INBOX", subject, [target = me.FolderId("Archive")](Actions& a, const Ids& ids, int id) {
            a.MoveToFolder(id, ids, target);
        });
    }
    StoreAccount::Settle();
    me.GetServer().Admin(
        {"move", "-u", me.kAddress, "Archive", "mailbox", "INBOX", "header", "subject", "same"});
    me.GetServer().Admin(
        {"move", "-u", me.kAddress, "Work", "mailbox", "INBOX", "header", "subject", "other"});
    me.GetLine().Repair();
    EXPECT_TRUE(me.BecomesOnServer({"Archive/same starred", "Work/other starred", "INBOX/kept"}))
        << testing::PrintToString(me.OnServer());
    // Until then the store may still show "other" in Archive, where the person has put it. The
    // server is checked before the clock jumps, because the stars must get there without that.
    Varnu::TimeHelper::SetNow(Varnu::TimeHelper::Now() + 120); // what is still awaited would have come
    ExpectBoth(me, {"Archive/same starred", "Work/other starred", "INBOX/kept"});
}

// Some have also got it as members of a team, or twice.
TEST_F(Marked, OfflineAMailIsSoAndItsCopiesAreNot) {
    CProviderMailbox me(
        "folders={n: '' for n in ['INBOX', 'Sent', 'Trash', 'Junk', 'Archive', 'Others/Team', "
        "'Others/Done']}, labels=False, caps='IMAP4rev1 IDLE UIDPLUS MOVE NAMESPACE'");
    // The hook sends the untagged NAMESPACE line itself; `or` then yields 'OK' as the result,
    // provided that send returns nothing. The line names "Others/" as the folders of other users,
    // which sets them apart from the person's own.
    me.m_provider.Ask("setattr(account, 'on_command', lambda s, name, a: s.send('* NAMESPACE ((\"\" \"/\")) "
                      "((\"Others/\" \"/\")) NIL\\r\\n') or 'OK' if name == 'NAMESPACE' else None)");
    for (const std::string subject : {"own", "shared"})
        me.m_provider.Ask("account.save('" + subject + "', also=('Others/Team',))");
    me.m_provider.Ask("account.save('twice', also=('INBOX',))");
    me.Start();
    for (const char* folder : {"Archive", "Others/Team", "Others/Done"})
        me.Sync(folder);
    GoOffline(me);
    me.Do("INBOX", "own", Star);
    me.Do("Others/Team", "shared", Star);
    // `ids` holds both copies in INBOX, and only the first is starred. So Archive must end up with
    // one starred and one plain "twice".
    me.Do("INBOX", "twice", [](Actions& a, const Ids& ids, int) { a.MakeStarred({ids.front()}, true); });
    StoreAccount::Settle();
    // Both copies of each mail are moved, one within the team's folders and one within the
    // person's own. The star must stay on its side: "own" gets it in Archive, "shared" in
    // Others/Done.
    for (const std::string subject : {"own", "shared"})
        me.m_provider.Ask("(account.move('" + subject + "', 'Others/Team', 'Others/Done'), account.move('" +
                          subject + "', 'INBOX', 'Archive'))");
    me.m_provider.Ask("account.move('twice', 'INBOX', 'Archive')");
    me.GetLine().Repair();
    ExpectBoth(me, {"Archive/own starred", "Archive/shared", "Archive/twice", "Archive/twice starred",
                    "Others/Done/own", "Others/Done/shared starred"});
}

// It takes the mail out of its old folder only when it tidies up there.
TEST_F(Marked, OfflineAMailIsSoAlsoWhereThePhoneHasCopiedIt) {
    CDovecotMailbox me;
    for (const char* subject : {"task", "kept"})
        me.Save("INBOX", subject);
    me.Start();
    me.Sync("Work");
    GoOffline(me);
    me.Do("INBOX", "task", Star);
    StoreAccount::Settle();
    // The words are taken by value, so the search for the mail can be added to the end of each
    // command without touching the caller's list.
    const auto change = [&](std::vector<std::string> words) {
        words.insert(words.end(), {"mailbox", "INBOX", "header", "subject", "task"});
        me.GetServer().Admin(words);
    };
    change({"copy", "-u", me.kAddress, "Work"});
    change({"flags", "add", "-u", me.kAddress, "\\Deleted"});
    me.GetLine().Repair();
    // The old mail still lies in INBOX on the server with the mark \Deleted, and the store must
    // already leave it out. That is why the server is compared only after the expunge.
    EXPECT_TRUE(me.BecomesInStore({"Work/task starred", "INBOX/kept"}))
        << testing::PrintToString(me.InStore());
    change({"expunge", "-u", me.kAddress});
    ExpectBoth(me, {"Work/task starred", "INBOX/kept"});
}

// Nothing is left to be marked, and that isn't kept for ever.
TEST_F(Marked, OfflineAMailThatThePhoneHasDeletedIsForgottenInTheEnd) {
    CDovecotMailbox me;
    for (const char* subject : {"deleted", "kept"})
        me.Save("INBOX", subject);
    me.Start();
    GoOffline(me);
    // The empty subject picks every mail, so "deleted" and "kept" both get a star while offline.
    me.Do("INBOX", "", Star);
    me.GetServer().Admin({"expunge", "-u", me.kAddress, "mailbox", "INBOX", "header", "subject", "deleted"});
    me.GetLine().Repair();
    EXPECT_TRUE(me.BecomesInStore({"INBOX/kept starred"})) << testing::PrintToString(me.InStore());
    // The star of "kept" is done; the one for the mail that is gone is still held, in case the
    // mail turns up in another folder. The jump of eight days, 691200 seconds, goes beyond the
    // time for which it is held.
    EXPECT_TRUE(WaitFor([&] { return me.CountPending() == 1; }));
    Varnu::TimeHelper::SetNow(Varnu::TimeHelper::Now() + 8 * 24 * 60 * 60);
    ExpectBoth(me, {"INBOX/kept starred"});
}

// The mail has come from there before the server is asked for the mark.
TEST_F(Marked, AMailIsSoAlsoWhereItWasFoundBefore) {
    // The first round has plain folders. The second uses the default server with Gmail's folders,
    // where a mail that leaves INBOX remains in All Mail, so it is dropped there and not moved.
    for (const char* arguments : {CProviderMailbox::kPlainFolders, ""}) {
        CProviderMailbox me(arguments);
        const std::string target = *arguments ? "Archive" : "[Gmail]/All Mail";
        me.m_provider.Ask("account.save('task')");
        me.Start();
        // While UID STORE is refused, the star stays pending. INBOX and the target are then
        // compared in that state, so the mail is already known in its new place when the mark is
        // accepted.
        me.m_provider.Ask("setattr(account, 'on_command', lambda s, name, a: "
                          "'NO [INUSE] Try again later' if name == 'UID STORE' else None)");
        me.Do("INBOX", "task", Star);
        StoreAccount::Settle();
        me.m_provider.Ask(*arguments ? "account.move('task', 'INBOX', 'Archive')"
                                     : "account.folders['INBOX'].drop(account.mail('task'))");
        me.Sync("INBOX");
        me.Sync(target);
        me.m_provider.Ask("setattr(account, 'on_command', None)");
        if (*arguments)
            ExpectBoth(me, {"Archive/task starred"});
        else
            EXPECT_TRUE(me.BecomesOnServer({target + "/task starred", "[Gmail]/Starred/task starred"}))
                << testing::PrintToString(me.OnServer());
    }
}

// Its new UID is known before the folder has been compared.
TEST(MovedMail, KeepsItsMarks) {
    CDovecotMailbox me;
    me.Save("INBOX", "moved", "\\Seen \\Flagged");
    me.Start();
    me.Sync("Work");
    const int work = me.FolderId("Work");
    me.Do("INBOX", "moved", [=](Actions& a, const Ids& ids, int id) { a.MoveToFolder(id, ids, work); });
    EXPECT_TRUE(me.BecomesOnServer({"Work/moved read starred"}));
    // "later" serves as a signal: once the store has it, Work has been compared with the server,
    // and the moved mail must have kept both marks through that.
    me.Save("Work", "later");
    me.Context()->AppRes()->EMailFolderSyncManager()->ReSyncFolder(work);
    EXPECT_TRUE(WaitFor([&] { return me.InStore().contains("Work/later"); }));
    StoreAccount::Settle();
    EXPECT_EQ(me.InStore(), (mailbox_t{"Work/moved read starred", "Work/later"}));
}

// Before the program has looked into the folder again. Some servers count the changes, and others don't.
TEST(MovedMail, IsShownWhereThePhoneHasMovedItAtOnce) {
    // There is no fixture here, so the last line of the test puts the interval back; the checks in
    // between use EXPECT so that it is reached.
    CEMailFolderSyncManager::SetLookInterval(500);
    // Used for both servers after their start. The person moves the mail to Work, the server side
    // moves it on to Archive, and the store must show it there alone.
    const auto move = [](CMailbox& me) {
        for (const char* folder : {"Work", "Archive"})
            me.Sync(folder);
        const int work = me.FolderId("Work");
        me.Do("INBOX", "mail", [=](Actions& a, const Ids& ids, int id) { a.MoveToFolder(id, ids, work); });
        EXPECT_TRUE(me.BecomesInStore({"Archive/mail"})) << testing::PrintToString(me.InStore());
    };
    CDovecotMailbox counting;
    counting.Save("INBOX", "mail");
    // The program connects through this proxy, which sees the server's replies. COPYUID in a reply
    // means that the move to Work is done, and at that moment the mail is moved on to Archive,
    // before the program can look into Work.
    const Proxy phone(counting.GetLine().GetPort(), [&](std::string& reply) {
        if (reply.find("COPYUID") != reply.npos)
            counting.GetServer().Admin(
                {"move", "-u", counting.kAddress, "Archive", "mailbox", "Work", "all"});
    });
    counting.Start(phone.GetPort());
    move(counting);

    CProviderMailbox other(CProviderMailbox::kPlainFolders);
    other.m_provider.Ask("account.save('mail')");
    // This server gives no such sign, so the hook tries the move to Archive at every command; it
    // takes effect at the first one after the mail has come into Work.
    other.m_provider.Ask("setattr(account, 'on_command', lambda s, name, a: account.move('mail', 'Work', "
                         "'Archive'))");
    other.Start();
    move(other);
    CEMailFolderSyncManager::SetLookInterval(15'000);
}

} // namespace
