/*
 * Clicks on mails of a Dovecot server while the line or the program fails around the click, and
 * checks that server and store both end up as the person wanted. A typical test saves mails on the
 * server, starts and syncs the program, disturbs something, acts, and calls StoreAccount::Settle
 * so that the store can be compared before the server has heard of it. Then the disturbance ends
 * and the server is polled until it agrees. Syncing must come before a cut, since an action needs
 * its mail in the store. Server, store and wish are compared as sets of folder, subject and marks.
 */
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/protocol/EMailEmlParser.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/action/ActionDelivery.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/intake/EMailDllHandler.h"
#include "Postwerk/notify/AppActions.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/actions/Mailbox.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/Postwerk/support/SyncedAccount.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <iostream>
#include <map>
#include <random>

namespace {

using namespace Varnu::PluginNS;
using namespace std::chrono_literals;
using ZQ::Testing::WaitFor;

// Waits through WaitFor until the clock passes the end. The limit of 1'000'000 milliseconds just
// has to be longer than the time asked for, and 180 seconds are well within it.
void Pass(std::chrono::milliseconds time) {
    const auto end = std::chrono::steady_clock::now() + time;
    WaitFor([&] { return std::chrono::steady_clock::now() > end; }, 1'000'000);
}

// What can happen to the line or the program around a click.
struct event_t {
    const char* name;
    // Runs once the program is started and synced, right before the first click.
    std::function<void(CDovecotMailbox&)> before;
    // Runs after the store was checked. It must leave a running program, a usable line and the
    // right password, because the test then waits for the server to agree.
    std::function<void(CDovecotMailbox&)> after;
};

void PrintTo(const event_t& event, std::ostream* out) {
    *out << event.name;
}

// The first row changes nothing and shows that the clicks themselves work, so a failure in another
// row points to its event.
const event_t kEvents[] = {
    {"none", [](CDovecotMailbox&) {}, [](CDovecotMailbox&) {}},
    {"offline", [](CDovecotMailbox& box) { box.GetLine().Cut(); },
     [](CDovecotMailbox& box) {
         Pass(std::getenv("LONG_TESTS") ? 180s : 3s);
         box.GetLine().Repair();
     }},
    {"dead line", [](CDovecotMailbox& box) { box.GetLine().Die(); },
     [](CDovecotMailbox& box) {
         Pass(std::getenv("LONG_TESTS") ? 180s : 3s);
         box.GetLine().Repair();
     }},
    {"offline, quit, start", [](CDovecotMailbox& box) { box.GetLine().Cut(); },
     [](CDovecotMailbox& box) {
         // The program quits while the line is still cut, so it can't deliver anything on its way
         // out. What was clicked must be found in the store by the next start.
         box.Quit();
         box.GetLine().Repair();
         box.StartAgain();
     }},
    {"killed at once", [](CDovecotMailbox&) {},
     [](CDovecotMailbox& box) {
         // Nothing was cut before the clicks, so some of them may already be on the server when
         // the program dies. The kill leaves the line cut, so it has to be repaired before the
         // start.
         box.KillAndLeaveTheLineCut();
         box.GetLine().Repair();
         box.StartAgain();
     }},
    {"changed password", [](CDovecotMailbox& box) { box.GetServer().ChangePassword("new"); },
     [](CDovecotMailbox& box) { box.SetPassword("new"); }},
    {"slow line and a quit at once", [](CDovecotMailbox& box) { box.GetLine().Delay(400ms); },
     [](CDovecotMailbox& box) {
         // The delay still holds while the program quits, so answers to its last commands come
         // late.
         box.Quit();
         box.GetLine().Repair();
         box.StartAgain();
     }},
};

class Delivery : public testing::TestWithParam<event_t> {};

TEST_P(Delivery, TheServerEndsUpAsThePersonLeftIt) {
    // The changed password makes the server refuse the account. An empty function takes the place
    // of the question, which nobody here could answer.
    Varnu::CAppActions::Table().askForPassword = [](auto&&...) {};
    CDovecotMailbox me;
    for (const char* subject : {"read", "star", "move", "trash", "archive", "spam", "delete", "keep"})
        me.Save("INBOX", subject);
    // These two start with the mark that is taken away later. Without it the click would change
    // nothing and prove nothing.
    me.Save("INBOX", "unread", "\\Seen");
    me.Save("INBOX", "unstar", "\\Flagged");
    for (const char* subject : {"junk", "more junk"})
        me.Save("Junk", subject);
    me.Start();
    // After a cut these folders couldn't be fetched any more, and the mails in Junk have to be in
    // the store to be deleted.
    me.Sync("Junk");
    me.Sync("Trash");

    GetParam().before(me);
    // The id is looked up when moveTo is called and copied into the lambda, so the lambda doesn't
    // depend on anything local to this call.
    const auto moveTo = [&](const char* target) {
        return [id = me.FolderId(target)](Actions& actions, const Ids& ids, int folderId) {
            actions.MoveToFolder(folderId, ids, id);
        };
    };
    me.Do("INBOX", "read", [](Actions& a, const Ids& ids, int) { a.MakeEMailAsReaded(ids, true); });
    me.Do("INBOX", "unread", [](Actions& a, const Ids& ids, int) { a.MakeEMailAsReaded(ids, false); });
    me.Do("INBOX", "star", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
    me.Do("INBOX", "unstar", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, false); });
    me.Do("INBOX", "move", moveTo("Work"));
    me.Do("INBOX", "archive", moveTo("Archive"));
    me.Do("INBOX", "trash", [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); });
    me.Do("INBOX", "delete", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
    // Junk is emptied before "spam" is moved there. In the other order that mail would be deleted
    // with the two old ones.
    me.Do("Junk", "", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
    me.Do("INBOX", "spam",
          [](Actions& a, const Ids& ids, int id) { a.MoveToTypedFolder(folder_junk, id, ids); });
    const mailbox_t wanted{"INBOX/read read", "INBOX/unread", "INBOX/star starred",
                           "INBOX/unstar",    "Work/move",    "Archive/archive",
                           "Trash/trash",     "Junk/spam",    "INBOX/keep"};
    // The store must show the result of each click by now, even with a dead line or a refused
    // password.
    StoreAccount::Settle();
    EXPECT_EQ(me.InStore(), wanted);

    GetParam().after(me);
    // Checked again before the server is known to have caught up: the return of the line must not
    // bring old states back into the list.
    EXPECT_EQ(me.InStore(), wanted);
    EXPECT_TRUE(me.BecomesOnServer(wanted)) << testing::PrintToString(me.OnServer());
    // A sync takes in what the server has, so a mail that was copied twice or came back from the
    // dead would show up in the last comparison.
    for (const char* folder : {"INBOX", "Work", "Archive", "Trash", "Junk"})
        me.Sync(folder);
    EXPECT_EQ(me.InStore(), wanted);
}

// GoogleTest allows no spaces or commas in names, so just the letters stay: "offline, quit, start"
// becomes "offlinequitstart". Two events must therefore differ in their letters.
INSTANTIATE_TEST_SUITE_P(, Delivery, testing::ValuesIn(kEvents), [](const auto& info) {
    std::string name = info.param.name;
    std::erase_if(name, [](char c) { return !std::isalpha(c); });
    return name;
});

// Nobody could answer.
TEST(AQuit, DoesNotWaitForAnAccountThatIsSignedOut) {
    Varnu::CAppActions::Table().askForPassword = [](auto&&...) {};
    CDovecotMailbox me;
    me.Save("INBOX", "star");
    me.Start();
    me.GetServer().ChangePassword("new");
    // The refusal arrives some time after the password was changed, so the state is polled.
    const auto isIn = [&](Varnu::account_line_t::state_t state) {
        return WaitFor([&] { return me.Context()->NetworkSolution()->GetLine().state == state; });
    };
    // The star must be set once the account is refused. Before that it might still reach the
    // server, and nothing would be left to wait for.
    ASSERT_TRUE(isIn(Varnu::account_line_t::Refused));
    me.Do("INBOX", "star", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
    StoreAccount::Settle();
    // Finish may wait until the deadline. Coming back before the five seconds are over shows that
    // it gave up on an account that can't sign in.
    const auto deadline = std::chrono::steady_clock::now() + 5s;
    me.Context()->AppRes()->ActionDelivery()->Finish(deadline);
    EXPECT_LT(std::chrono::steady_clock::now(), deadline);
    me.SetPassword("new");
    // Not waiting must not mean forgetting: with the right password the star still reaches the
    // server.
    EXPECT_TRUE(me.BecomesOnServer({"INBOX/star starred"}));
}

TEST(AQuit, WaitsForSeveralActionsAndNotOnlyForTheFirst) {
    CDovecotMailbox me;
    for (const char* subject : {"read", "star"})
        me.Save("INBOX", subject);
    me.Start();
    for (int round = 1; round <= 50; ++round) {
        // Odd rounds set both marks and even rounds take them away, so each round has two real
        // changes to deliver.
        const bool on = round % 2 == 1;
        me.Do("INBOX", "read", [on](Actions& a, const Ids& ids, int) { a.MakeEMailAsReaded(ids, on); });
        me.Do("INBOX", "star", [on](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, on); });
        // Nothing is polled after this call: the count must be zero as soon as Finish returns. If
        // it waited for the first action alone, the second could still be pending in one of the
        // fifty rounds.
        me.Context()->AppRes()->ActionDelivery()->Finish(std::chrono::steady_clock::now() + 20s);
        ASSERT_EQ(me.CountPending(), 0) << "round " << round;
    }
}

// Another program renames the folder before the server hears of what was done there.
TEST(ARenamedFolder, KeepsWhatWasWaitingForIt) {
    // A closed program learns of the new name at its next start, a running one when the line is
    // back. Each case gets a mailbox of its own, as the first one has lost its Work folder.
    for (const bool isClosedMeanwhile : {true, false}) {
        SCOPED_TRACE(isClosedMeanwhile);
        CDovecotMailbox me;
        me.Save("INBOX", "filed");
        for (const char* subject : {"star", "trash"})
            me.Save("Work", subject);
        me.Start();
        me.Sync("Work");
        me.GetLine().Cut();
        me.Do("Work", "star", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
        me.Do("Work", "trash", [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); });
        // The move is noted with the id of a folder that is called Work now and Done by the time
        // the server is told.
        me.Do("INBOX", "filed", [work = me.FolderId("Work")](Actions& a, const Ids& ids, int id) {
            a.MoveToFolder(id, ids, work);
        });
        StoreAccount::Settle();
        if (isClosedMeanwhile)
            me.Quit();
        // This goes to the server directly, not through the cut line, so the rename is done before
        // a waiting action can arrive.
        me.GetServer().Admin({"mailbox", "rename", "-u", me.kAddress, "Work", "Done"});
        me.GetLine().Repair();
        if (isClosedMeanwhile)
            me.StartAgain();
        const mailbox_t wanted{"Done/star starred", "Done/filed", "Trash/trash"};
        EXPECT_TRUE(me.BecomesOnServer(wanted)) << testing::PrintToString(me.OnServer());
        EXPECT_TRUE(me.BecomesInStore(wanted)) << testing::PrintToString(me.InStore());
    }
}

// Who files a mail wants to keep it. The others only hide until the mark is taken back.
TEST(MarkedAsDeletedElsewhere, AMailStillGetsWhatWasWaitingForIt) {
    CDovecotMailbox me;
    for (const char* subject : {"filed", "star", "other"})
        me.Save("INBOX", subject);
    me.Start();
    me.Sync("Work");
    me.GetLine().Cut();
    me.Do("INBOX", "star", [](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, true); });
    me.Do("INBOX", "filed", [work = me.FolderId("Work")](Actions& a, const Ids& ids, int id) {
        a.MoveToFolder(id, ids, work);
    });
    StoreAccount::Settle();
    // Changes the mark of all mails in the inbox on the server itself, which works while the line
    // is cut. The waiting star and move therefore meet mails that are already marked.
    const auto mark = [&](const char* change) {
        me.GetServer().Admin({"flags", change, "-u", me.kAddress, "\\Deleted", "mailbox", "INBOX", "all"});
    };
    mark("add");
    me.GetLine().Repair();
    // What the server holds in either state of the mark: marking removes nothing, and the filed
    // mail has left the inbox.
    const mailbox_t all{"INBOX/star starred", "INBOX/other", "Work/filed"};
    EXPECT_TRUE(WaitFor([&] { return me.OnServer() == all; })) << testing::PrintToString(me.OnServer());
    me.Sync("INBOX");
    // The two mails in the inbox are hidden, but the filed one shows, so it must not carry the
    // mark in its new folder.
    EXPECT_TRUE(me.BecomesInStore({"Work/filed"})) << testing::PrintToString(me.InStore());
    mark("remove");
    // "remove" passes over Work/filed, which is no longer in the inbox. The sync lets the store
    // see that the others are back, the star included.
    me.Sync("INBOX");
    EXPECT_TRUE(me.BecomesInStore(all)) << testing::PrintToString(me.InStore());
    EXPECT_TRUE(me.BecomesOnServer(all)) << testing::PrintToString(me.OnServer());
}

// Its copy comes into Sent a minute later.
TEST(JustSent, AMailStaysWhereThePersonPutsIt) {
    CDovecotMailbox me;
    me.Start();
    for (const char* folder : {"Sent", "Trash"})
        me.Sync(folder);
    // The same text is used for the record in the store and for the server's later copy. Its
    // header carries the id that is also given with the record, which ties the two together.
    const auto mailOf = [](const std::string& subject) {
        return SimpleMail(subject, "text", "X-Zorvan-Guid: qzt_" + subject + "\r\n");
    };
    const int sent = me.FolderId("Sent");
    for (const std::string subject : {"deleted", "trashed", "kept"}) {
        // Runs later on the writing loop, so the subject is copied, as the loop variable is gone
        // by then. The rest is taken by reference, and Settle must finish the jobs before the test
        // ends. ASSERT_TRUE leaves just the job, not the test.
        EMailNS::CEMailWriteDatabaseLoop::GetInstance()->SafePost([&, subject] {
            const std::string text = mailOf(subject);
            boost::shared_ptr<IEMailContent> record;
            ASSERT_TRUE(CEMailEmlParser::Parse({text.begin(), text.end()}, record));
            ZQ::ORM::BeanPointerT<EMailNS::CEMailContentBean> stored;
            CEMailDllHandler::CreateByDllEMailInfo(me.Context(), sent, record, stored, "qzt_" + subject);
        });
    }
    StoreAccount::Settle();
    me.Do("Sent", "deleted", [](Actions& a, const Ids& ids, int id) { a.DeleteEMailList(ids, id); });
    me.Do("Sent", "trashed", [](Actions& a, const Ids& ids, int id) { a.MoveToTrash(id, ids); });
    StoreAccount::Settle();
    const mailbox_t wanted{"Trash/trashed read", "Sent/kept read"};
    EXPECT_EQ(me.InStore(), wanted);

    // Copies of all three arrive in Sent, also of those the person has already deleted or moved
    // away.
    for (const char* subject : {"deleted", "trashed", "kept"})
        me.Save("Sent", subject, "\\Seen", mailOf(subject));
    // Here the program meets the copies and has to repeat on the server what was done before they
    // existed.
    me.Sync("Sent");
    EXPECT_TRUE(me.BecomesOnServer(wanted)) << testing::PrintToString(me.OnServer());
    me.Sync("Trash");
    me.Sync("Sent");
    EXPECT_EQ(me.InStore(), wanted);
}

// Gives an empty text when both are equal, otherwise just what differs, which stays readable with
// 120 mails. If mail 1 is in INBOX but belongs in Work, Work/1 is lacking and INBOX/1 is surplus.
// set_difference needs both sides sorted.
std::string Differences(const mailbox_t& found, const mailbox_t& wanted) {
    mailbox_t lacking, surplus;
    std::ranges::set_difference(wanted, found, std::inserter(lacking, lacking.end()));
    std::ranges::set_difference(found, wanted, std::inserter(surplus, surplus.end()));
    return lacking.empty() && surplus.empty() ? ""
                                              : "lacking " + testing::PrintToString(lacking) + ", surplus " +
                                                    testing::PrintToString(surplus);
}

// A mail lies in one folder, and may be read and starred there.
struct mail_t {
    std::string folder = "INBOX";
    bool isRead = false;
    bool isStarred = false;
};

// Keeps a model of the mailbox beside the real one. DoAnything changes both in the same way, and
// Wanted turns the model into the set that store and server are compared with.
class CutLine : public testing::Test {
protected:
    CutLine() {
        for (int i = 0; i < (std::getenv("LONG_TESTS") ? 120 : 20); ++i) {
            m_me.Save("INBOX", std::to_string(i));
            m_mails[std::to_string(i)] = {};
        }
        m_me.Start();
        for (const char* folder : {"Work", "Trash"})
            m_me.Sync(folder);
    }

    void DoAnything() {
        StoreAccount::Settle(); // a person acts on what the list shows
        // Needs at least one mail left in the model, as a remainder by zero is undefined.
        const auto picked = std::next(m_mails.begin(), static_cast<long>(m_random() % m_mails.size()));
        const std::string subject = picked->first;
        mail_t& mail = picked->second;
        // std::exchange gives the old folder, where the mail is still to be found, and writes the
        // new one into the model in the same step.
        const auto moveTo = [&](const char* target) {
            const int id = m_me.FolderId(target);
            m_me.Do(std::exchange(mail.folder, target), subject,
                    [id](Actions& a, const Ids& ids, int folderId) { a.MoveToFolder(folderId, ids, id); });
        };
        // Of eight equal chances two change the read mark, one the star, one deletes, one goes to
        // or from Trash and three to or from Work.
        switch (m_random() % 8) {
        case 0:
        case 1:
            // The model is changed first, because the lambda takes the new mark from it.
            mail.isRead = !mail.isRead;
            return m_me.Do(mail.folder, subject,
                           [&](Actions& a, const Ids& ids, int) { a.MakeEMailAsReaded(ids, mail.isRead); });
        case 2:
            mail.isStarred = !mail.isStarred;
            return m_me.Do(mail.folder, subject,
                           [&](Actions& a, const Ids& ids, int) { a.MakeStarred(ids, mail.isStarred); });
        case 3:
            m_me.Do(mail.folder, subject,
                    [](Actions& a, const Ids& ids, int folderId) { a.DeleteEMailList(ids, folderId); });
            // Must come after the action, since erasing ends the life of the mail whose folder was
            // just used.
            m_mails.erase(picked);
            return;
        case 4:
            return moveTo(mail.folder == "Trash" ? "INBOX" : "Trash");
        default:
            return moveTo(mail.folder == "Work" ? "INBOX" : "Work");
        }
    }

    // "read" comes before "starred", as in "Work/7 read starred". Another order would make equal
    // mails look different.
    mailbox_t Wanted() const {
        mailbox_t wanted;
        for (const auto& [subject, mail] : m_mails)
            wanted.insert(mail.folder + "/" + subject + (mail.isRead ? " read" : "") +
                          (mail.isStarred ? " starred" : ""));
        return wanted;
    }

    void LiveThrough(const std::function<void()>& before, const std::function<void()>& after) {
        const char* const seedText = std::getenv("SEED");
        // A failure prints the seed, and SEED then repeats the same draws. The cuts, delays and
        // restarts come from the same generator, so they are repeated too.
        const unsigned seed = seedText ? std::stoul(seedText) : std::random_device()();
        SCOPED_TRACE("seed " + std::to_string(seed));
        m_random.seed(seed);
        const int rounds = std::getenv("LONG_TESTS") ? 200 : 8;
        // Ends with the first round that fails, as later rounds would just repeat its differences.
        for (int round = 0; round < rounds && !HasFailure(); ++round) {
            if (rounds > 100 && round % 10 == 0)
                std::clog << "after " << round << " rounds\n";
            before();
            // The limit is drawn anew before each step. The first action is certain, a second
            // follows unless the draw is 0, a third just on a 2, and a fourth can't happen.
            for (unsigned i = 0; i <= m_random() % 3; ++i)
                DoAnything();
            StoreAccount::Settle();
            after();
            EXPECT_EQ(Differences(m_me.InStore(), Wanted()), "") << "round " << round;
            EXPECT_TRUE(m_me.BecomesOnServer(Wanted())) << "round " << round << "\n"
                                                        << Differences(m_me.OnServer(), Wanted());
        }
        // The last sync takes in the server's view of the three folders used here, which must not
        // change the store.
        for (const char* folder : {"INBOX", "Work", "Trash"})
            m_me.Sync(folder);
        EXPECT_EQ(Differences(m_me.InStore(), Wanted()), "");
    }

    CDovecotMailbox m_me;
    std::map<std::string, mail_t> m_mails;
    std::mt19937 m_random;
};

TEST_F(CutLine, LosesDoublesAndHitsNoMail) {
    // Draws from 1 to 600, so the cut falls at another point in each round. Nothing is repaired
    // afterwards: the program has to recover without help from the test.
    LiveThrough([this] { m_me.GetLine().CutAfter(1 + m_random() % 600); }, [] {});
}

using SlowLine = CutLine;

// Only when LONG_TESTS is set: on a busy machine an account has once not signed in again after a restart.
TEST_F(SlowLine, NorDoRestartsInBetween) {
    if (!std::getenv("LONG_TESTS"))
        GTEST_SKIP();
    LiveThrough([this] { m_me.GetLine().Delay(std::chrono::milliseconds(m_random() % 150)); },
                [this] {
                    // One round in three goes on without a restart, the others quit or are killed.
                    // The kill leaves the line cut, so Repair has to come before StartAgain.
                    const unsigned chance = m_random() % 3;
                    if (chance == 0)
                        return;
                    chance == 1 ? m_me.Quit() : m_me.KillAndLeaveTheLineCut();
                    m_me.GetLine().Repair();
                    m_me.StartAgain();
                });
}

} // namespace
