/*
 * Downloads parts of mails and checks their bytes, their reported progress and what happens when
 * the connection fails midway. MailWithAttachment builds a mail of four parts around random bytes,
 * whose base64 text comes from an external tool. The last test stops a download inside its
 * progress callback by means of a Gate, kills or freezes the server process behind it, and then
 * lets it go on.
 */
#include "platform/mailwire/net/Stream.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Proxy.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <csignal>
#include <random>

using namespace std::chrono_literals;

namespace {

std::string RandomBytes(std::size_t size) {
    // The fixed seed gives the same bytes in every run, so a failure can be repeated.
    std::mt19937 random(7);
    std::string bytes(size, '\0');
    for (char& byte : bytes)
        byte = static_cast<char>(random());
    return bytes;
}

std::string Base64Lines(const std::string& bytes) {
    const std::string text = RunCommand({"base64", "-w", "76"}, bytes);
    std::string lines;
    // The tool ends lines with a bare line feed, but a mail needs CR LF.
    for (const char c : text)
        lines += c == '\n' ? std::string("\r\n") : std::string(1, c);
    return lines;
}

// Part 1 is quoted-printable Latin-1 text, part 2 the given bytes, part 3 a Latin-1 attachment of
// one byte and part 4 an empty text. The tests address them by these numbers.
std::string MailWithAttachment(const std::string& bytes) {
    return "From: ann@example.org\r\nSubject: parts\r\nMIME-Version: 1.0\r\n"
           "Content-Type: multipart/mixed; boundary=x\r\n\r\n"
           "--x\r\nContent-Type: text/plain; charset=iso-8859-1\r\nContent-Transfer-Encoding: "
           "quoted-printable\r\n\r\n"
           "sch=F6n\r\n--x\r\nContent-Type: application/octet-stream\r\nContent-Transfer-Encoding: "
           "base64\r\n\r\n" +
           Base64Lines(bytes) +
           "\r\n--x\r\nContent-Type: text/plain; charset=iso-8859-1\r\nContent-Disposition: "
           "attachment\r\n\r\n"
           "\xf6\r\n--x\r\nContent-Type: text/plain\r\n\r\n\r\n--x--\r\n";
}

TEST(Download, GivesPartsAsTheyWereWritten) {
    const std::string bytes = RandomBytes(300000);
    TestServer().Save("loader", "INBOX", MailWithAttachment(bytes));
    const auto client = MakeClient(TestServer(), "loader");

    const Outcome text = client->Download("INBOX", 1, "1", "iso-8859-1");
    EXPECT_TRUE(text.IsSuccess());
    // =F6 is decoded to a Latin-1 byte and then converted to UTF-8.
    EXPECT_EQ(text.bytes, "schön");

    std::atomic<unsigned long> progress = 0;
    const Outcome file =
        client->StartDownload("INBOX", 1, "2", nullptr, new ProgressSum(progress), true).get();
    EXPECT_TRUE(file.IsSuccess());
    EXPECT_TRUE(file.bytes == bytes);
    // Progress counts decoded bytes: 300000, and not the 400000 base64 characters that travel.
    EXPECT_EQ(progress, bytes.size());

    // Fetched as a file, the part keeps its byte F6, although a charset is named.
    EXPECT_EQ(client->StartDownload("INBOX", 1, "3", "iso-8859-1", nullptr, true).get().bytes, "\xf6");

    const Outcome empty = client->Download("INBOX", 1, "4");
    EXPECT_TRUE(empty.IsSuccess());
    EXPECT_EQ(empty.bytes, "");
    // A missing part, mail or folder gives the same code, whereas an empty part is a success.
    EXPECT_EQ(client->Download("INBOX", 1, "5").code, 7);
    EXPECT_EQ(client->Download("INBOX", 9, "1").code, 7);
    EXPECT_EQ(client->Download("Nowhere", 1, "1").code, 7);
    // Reading a part must not mark the mail as read on the server.
    EXPECT_THAT(TestServer().Admin({"fetch", "-u", "loader", "flags", "all"}),
                testing::Not(testing::HasSubstr("Seen")));
}

TEST(Download, TellsOfNoMoreBytesThanTheFileHasOverASlowLine) {
    // 2850 bytes make 3800 base64 characters, or 50 full lines of 76. With line ends, 3900 bytes
    // travel, but only 2850 may be reported.
    const std::string bytes = RandomBytes(2850);
    PlainServer().Save("slow", "INBOX", MailWithAttachment(bytes));
    // So each piece is worth a report.
    const Proxy line(PlainServer().GetPort(), [](std::string&) { std::this_thread::sleep_for(110ms); });
    std::atomic<unsigned long> progress = 0;
    MakePlainClient(line.GetPort(), "slow")
        ->StartDownload("INBOX", 1, "2", nullptr, new ProgressSum(progress), true)
        .get();
    EXPECT_EQ(progress, bytes.size());
}

TEST(Download, FindsAMailThatCameAfterTheFolderWasOpened) {
    const auto client = MakeClient(TestServer(), "fresh");
    // UIDs are not reused, so each new mail gets the next one although the move has emptied the
    // folder. The same client must find it each time.
    for (unsigned uid = 1; uid <= 3; ++uid) {
        TestServer().Save("fresh", "INBOX", MakeMail("new"));
        EXPECT_EQ(client->Download("INBOX", uid, "1").bytes, "text\r\n");
        EXPECT_TRUE(client->Ask([&](auto& lib, auto* cb) { lib.MoveEMailTo("INBOX", "Sent", &uid, 1, cb); })
                        .IsSuccess());
    }
    EXPECT_EQ(TestServer().Admin({"mailbox", "status", "-u", "fresh", "messages", "Sent"}),
              "Sent messages=3\n");
}

// Holds a download up at its first bytes, until it is let go.
class Gate : public CBaseMiniComImplT<Gate, ICommonProgressCallback> {
public:
    // Both references must outlive the download, as OnProgress writes through them.
    Gate(std::promise<void>& reached, std::future<void> open, std::atomic<unsigned long>& sum)
        : m_reached(reached)
        , m_open(std::move(open))
        , m_sum(sum) {}
    void OnProgress(unsigned long bytes) override {
        m_sum += bytes;
        // get leaves the future invalid, so only the first call waits. Later calls just add, which
        // also keeps set_value from being called twice, where it would throw.
        if (!m_open.valid())
            return;
        m_reached.set_value();
        m_open.get();
    }

private:
    std::promise<void>& m_reached;
    std::future<void> m_open;
    std::atomic<unsigned long>& m_sum;
};

TEST(Download, BeginsAnewWhenTheServerDiesOrHangsInTheMiddle) {
    const std::string bytes = RandomBytes(12000000);
    TestServer().Save("cut", "INBOX", MailWithAttachment(bytes));
    // A killed process closes its connection, while a stopped one leaves it open and silent, so
    // the client can notice that only by a time limit.
    for (const int signal : {SIGKILL, SIGSTOP}) {
        const auto client = MakeClient(TestServer(), "cut");
        const auto listsFolders = [&] {
            return client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }).IsSuccess();
        };
        // Brings up the connection for ordinary requests first, so that its process is among the
        // others and the one new process afterwards must serve the download.
        ASSERT_TRUE(listsFolders());
        const std::vector<pid_t> others = ServingProcesses(TestServer(), "cut");

        std::promise<void> reached, open;
        std::atomic<unsigned long> progress = 0;
        auto cut = client->StartDownload("INBOX", 1, "2", nullptr,
                                         new Gate(reached, open.get_future(), progress), true);
        reached.get_future().wait();
        std::vector<pid_t> serving = ServingProcesses(TestServer(), "cut");
        std::erase_if(serving, [&](pid_t id) { return std::count(others.begin(), others.end(), id) > 0; });
        ASSERT_EQ(serving.size(), 1u);
        kill(serving[0], signal);
        // Other requests must still succeed while the download is held up.
        EXPECT_TRUE(listsFolders());

        if (signal == SIGSTOP) // only now: a busy machine may need longer for all else
            Mailwire::Stream::SetSilenceLimit(1s);
        open.set_value();
        EXPECT_TRUE(cut.get().bytes == bytes);
        // The download starts again from the beginning, but bytes already reported must not be
        // reported twice.
        EXPECT_EQ(progress, bytes.size());
        // The limit is set for the whole process, so it is put back before the next round and
        // other tests.
        Mailwire::Stream::SetSilenceLimit(60s);
        EXPECT_TRUE(listsFolders());
        // A stopped process would stay for ever; SIGKILL ends it even in that state.
        kill(serving[0], SIGKILL);
    }
}

} // namespace
