/*
 * Runs the queue that downloads attachments against a real IMAP server, and checks the order of
 * arrival, repeated requests, failures and a server that is down. Requests go in by Push, or by
 * PriorityPush when a person waits; Arrivals shows what came and in which order, and TipBar what
 * the person was told. Each test has an account of its own, so that the shared server can serve
 * them all, and the one that stops its server starts a separate one.
 */
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/sync/download/EMailPartRequestQueue.h"
#include "tests/Postwerk/download/Downloads.h"
#include "tests/Postwerk/support/TipBar.h"

#include <gmock/gmock.h>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

using testing::ElementsAre;
using ZQ::Testing::WaitFor;

namespace {

// Takes the port of a server that has stopped, and hangs up on everybody.
class DeadServer {
public:
    explicit DeadServer(int port) {
        const int yes = 1;
        // Connections of the stopped server may linger on the port, and bind would fail because of
        // them.
        setsockopt(m_socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
        const sockaddr_in address{AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}, {}};
        // The old server may need a moment to let go of the port, so bind is tried until it
        // succeeds.
        EXPECT_TRUE(WaitFor([&] {
            return bind(m_socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
        }));
        listen(m_socket, SOMAXCONN);
    }
    ~DeadServer() { close(m_socket); }

    // The condition is never true, so the wait lasts for the whole time. Each look takes at most
    // one caller: without one, accept returns -1, close fails on that and nothing is added.
    int CountCalls(std::chrono::milliseconds time) const {
        int calls = 0;
        WaitFor([&] { return calls += close(accept(m_socket, nullptr, nullptr)) == 0, false; }, time.count());
        return calls;
    }

private:
    // Without SOCK_NONBLOCK, accept would block when nobody calls, and the count would outlast its
    // time.
    const int m_socket = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
};

} // namespace

TEST(PartQueue, ThePersonComesFirstThenTheNewestRequest) {
    SyncedAccount me(SharedServer(), "parts@example.org", {MailWith("files", NumberedFiles(6))});
    const int id = me.MailId("files");
    const auto queue = me.Services().EMailPartRequestQueue();
    const Arrivals arrivals(me);
    // Part 2 finds the queue idle and comes first, and its repetition brings no second arrival.
    // The unknown part is never announced and must not keep back part 5, which was asked for
    // before it.
    for (const char* part : {"2", "3", "4", "5", "2", "no such part"})
        queue->Push(id, part);
    queue->PriorityPush(id, "3", 1);
    queue->Push(id, "3"); // takes nothing from the person's request
    queue->Push(id, "6");
    queue->Push(id, "4");
    // Expected so far are 2, then the person's 3, then 4, which its repetition has made the
    // newest, then 6 and 5. The queue has to be through with these before a request for a part
    // that is already here can be tried.
    ASSERT_TRUE(arrivals.WaitFor(5));
    queue->Push(id, "2"); // is here
    queue->Push(id, "7");
    ASSERT_TRUE(arrivals.WaitFor(6));
    EXPECT_THAT(arrivals.parts, ElementsAre("2", "3", "4", "6", "5", "7"));
}

TEST(PartQueue, ARepeatedRequestDropsNoOther) {
    SyncedAccount me(SharedServer(), "repeat@example.org", {MailWith("files", NumberedFiles(15))});
    const int id = me.MailId("files");
    const auto queue = me.Services().EMailPartRequestQueue();
    const Arrivals arrivals(me);
    // The 15 files are the parts 2 to 16, so the priority request below repeats the last of them
    // while it may still be waiting.
    for (int part = 2; part <= 16; ++part)
        queue->Push(id, std::to_string(part));
    queue->PriorityPush(id, "16", 1);
    ASSERT_TRUE(arrivals.WaitFor(15));
    // The set counts different parts, so one that came twice can't stand in for one that was lost.
    EXPECT_EQ(std::set(arrivals.parts.begin(), arrivals.parts.end()).size(), 15);
}

// Who has got it can send it back with other files. On a second computer, that may be read first.
TEST(PartQueue, AFileThatThePersonHasSentComesFromSentAlone) {
    // Both copies have the same X-Zorvan-Guid and Message-ID and differ only in the content of
    // their files.
    const auto mail = [](const std::string& terms) {
        return "X-Zorvan-Guid: offer\r\n" + MailWith("offer", {{"terms.txt", terms}, {"more.txt", terms}});
    };
    SyncedAccount me(SharedServer(), "sender@example.org", {mail("forged")});
    const int id = me.MailId("offer");
    // Reads the stored file by the part's local path. While nothing is stored there, the result is
    // an empty string.
    const auto read = [&](const char* part) {
        std::string name;
        boost::shared_ptr<std::string> bytes;
        const auto path = MailOf(me, id)->GetEMailPartById(part)->GetLocalPath();
        me.Services().EMailAttachmentSystemManager()->Get(path, name, bytes);
        return bytes ? *bytes : "";
    };
    const Arrivals arrivals(me);
    me.Services().EMailPartRequestQueue()->Push(id, "2");
    ASSERT_TRUE(arrivals.WaitFor(1));
    ASSERT_EQ(read("2"), "forged");

    SharedServer().Save("sender@example.org", "Sent", mail("as it was sent"));
    me.Services().EMailPartRequestQueue()->Push(id, "3"); // may be on its way
    me.Sync("Sent");
    // The copy in Sent is joined to the mail that is already known, so one id stands for both, and
    // the requests above concern this very mail.
    EXPECT_EQ(me.MailId("offer", "Sent"), id);
    // Part 2 was already stored with the forged content and has to be replaced, which may take a
    // while after the sync.
    for (const char* part : {"2", "3"})
        EXPECT_TRUE(WaitFor([&] { return read(part) == "as it was sent"; })) << part;
}

TEST(PartQueue, AFailureIsShownStoresNothingAndHoldsUpNoOther) {
    SyncedAccount me(SharedServer(), "gone@example.org",
                     {MailWith("gone", NumberedFiles(1)), MailWith("kept", NumberedFiles(2))});
    const int gone = me.MailId("gone");
    const auto mail = MailOf(me, gone); // which soon leaves the store too
    // Removes the mail on the server alone, after the program has learned of it, so that the
    // download must fail.
    me.Admin({"expunge"}, {"mailbox", "INBOX", "subject", "gone"});
    const TipBar bar;
    const Arrivals arrivals(me);
    const auto queue = me.Services().EMailPartRequestQueue();
    queue->PriorityPush(gone, "2", 1);
    ASSERT_TRUE(WaitFor([&] { return !bar.Text().empty(); }));
    // The name of the file stands in the tip after a success, as the check for 3.bin below shows,
    // so it must be absent here.
    EXPECT_THAT(bar.Text(), testing::Not(testing::HasSubstr(L"2.bin")));
    EXPECT_TRUE(mail->GetEMailPartById("2")->IsEmpty());

    queue->PriorityPush(me.MailId("kept"), "3", 1);
    ASSERT_TRUE(arrivals.WaitFor(1));
    EXPECT_THAT(arrivals.parts, ElementsAre("3"));
    EXPECT_THAT(bar.Text(), testing::EndsWith(L"3.bin"));
    queue->Push(me.MailId("kept"), "2"); // nobody waits for it
    // The tip is compared after the arrival, for before it an unchanged tip would prove nothing.
    ASSERT_TRUE(arrivals.WaitFor(2));
    EXPECT_THAT(bar.Text(), testing::EndsWith(L"3.bin"));
}

TEST(PartQueue, ADeadServerIsAskedWithPausesAndDeliversWhenItIsBack) {
    // The server is stopped below, so it can't be the shared one.
    Dovecot imap;
    SyncedAccount me(imap, "dead@example.org", {MailWith("files", NumberedFiles(30))});
    const int id = me.MailId("files");
    const Arrivals arrivals(me);
    const auto askForAll = [&] {
        for (int part = 2; part < 32; ++part)
            me.Services().EMailPartRequestQueue()->PriorityPush(id, std::to_string(part), 1);
    };
    imap.Stop();
    {
        // The block ends before the server starts again, as its destructor has to free the port
        // first.
        const DeadServer dead(imap.GetTlsPort());
        askForAll();
        const int calls = dead.CountCalls(std::chrono::milliseconds(2500));
        // With a pause of one second, a connection can call at 0, 1 and 2 seconds, which makes
        // three calls. Ten leave room for three such connections, but not for one call per
        // requested part, which would be 30.
        EXPECT_LE(calls, 10) << "the account has a few connections, and each pauses for a second and more";
    }
    imap.Start();
    askForAll(); // one may have been under way, and has failed
    EXPECT_TRUE(arrivals.WaitFor(30));
}

TEST(PartQueue, AnInvitationArrivesUnaskedAndWithoutAWord) {
    const std::string calendar =
        "BEGIN:VCALENDAR\r\nVERSION:2.0\r\nMETHOD:REQUEST\r\nBEGIN:VEVENT\r\nUID:lunch-1\r\n"
        "DTSTAMP:20260301T090000Z\r\nDTSTART:20260317T100000Z\r\nDTEND:20260317T110000Z\r\n"
        "ORGANIZER:mailto:ann@example.org\r\nATTENDEE:mailto:guest@example.org\r\n"
        "SUMMARY:Lunch\r\nEND:VEVENT\r\nEND:VCALENDAR\r\n";
    // Stands before the account, because the download starts with the sync and a tip shown early
    // would be missed.
    const TipBar bar;
    SyncedAccount me(SharedServer(), "guest@example.org",
                     {MailWith("invitation", {{"invite.ics", calendar, "text/calendar; method=REQUEST"}})});
    const auto meeting = [&] {
        return MailOf(me, me.MailId("invitation"))->GetCalendarPart()->GetMeetingId();
    };
    // Nothing was pushed to a queue here: the program itself has to fetch the calendar part and
    // read the UID from it.
    EXPECT_TRUE(WaitFor([&] { return meeting() == "lunch-1"; }));
    EXPECT_EQ(bar.Text(), L"");
}
