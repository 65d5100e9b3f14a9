/*
 * Runs sign-in, folder changes, a sync and the watch for new mail against one Cyrus server that
 * the tests share. Each test adds a user of its own, so their mailboxes don't mix. Mailboxes are
 * prepared and read back by short Python scripts that talk to the server past the client. What the
 * client reports can thus be compared with what the server really holds.
 */
#include "tests/mailwire/client/FolderStore.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Cyrus.h"

#include <gmock/gmock.h>

// The main paths once more, at Cyrus.

using testing::HasSubstr;
using testing::Not;

namespace {

// Starts the server at the first call and keeps it until the process ends.
const Cyrus& Server() {
    static const Cyrus server;
    return server;
}

std::unique_ptr<MailClient> Connect(const std::string& user, const std::string& password = "secret") {
    return MakePlainClient(Server().GetPort(), user, password);
}

// The loop runs inside the script, so 230 mails need one run and not 230.
void Save(const std::string& user, const std::string& mail, int count = 1) {
    Server().Script(
        user, "for i in range(" + std::to_string(count) + "): imap.append('INBOX', None, None, data)", mail);
}

// Each mail's UID and flags.
std::string OnServer(const std::string& user, const std::string& rawFolder) {
    // Prints each UID with its sorted flags and a blank after it: "3\Flagged 4 " is a flagged mail
    // 3 and a mail 4 without flags. \Recent is left out, because it depends on which session saw
    // the mail first.
    return Server().Script(user, "imap.select('" + rawFolder + R"(')
for uid in imap.uid('search', 'all')[1][0].split():
    flags = imaplib.ParseFlags(imap.uid('fetch', uid, 'flags')[1][0])
    print(uid.decode() + ''.join(sorted(f.decode() for f in flags if f != b'\\Recent')), end=' '))");
}

TEST(SecondServer, SignsInWithAnyPasswordOverBothKindsOfTls) {
    // The first password has a quote and a backslash, which a quoted string in IMAP must escape.
    // The second has characters outside ASCII.
    for (const std::string password : {"se\"c\\ret", "Schlüssel€"}) {
        Server().AddUser("guest", password);
        for (const bool tls : {true, false}) {
            const auto client = Connect("guest", password);
            // Moves the client to the port where TLS comes first; otherwise it stays at the one
            // that Connect has chosen.
            if (tls)
                client->SetConfig(
                    {"localhost:" + std::to_string(Server().GetTlsPort()), "", "guest", password});
            EXPECT_TRUE(client->Ask([](auto& lib, auto* cb) { lib.Login(cb); }).IsSuccess())
                << password << tls;
        }
        const Outcome refused =
            Connect("guest", password + "x")->Ask([](auto& lib, auto* cb) { lib.Login(cb); });
        // The line worked, so the code is 0, and the refusal shows in the response alone.
        EXPECT_EQ(refused.code, 0);
        EXPECT_EQ(refused.response, 1);
    }
}

TEST(SecondServer, PlainlyNamedFoldersLieBelowTheInbox) {
    Server().AddUser("tidy");
    Save("tidy", MakeMail("one"));
    const auto client = Connect("tidy");
    const unsigned uid = 1;
    const auto names = [] { return Server().Script("tidy", "print(imap.list()[1])"); };
    EXPECT_TRUE(client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }).IsSuccess());
    EXPECT_TRUE(client->Ask([](auto& lib, auto* cb) { lib.CreateFolder("Entwürfe", cb); }).IsSuccess());
    // The server's own name has the prefix and modified UTF-7: ü is U+00FC, whose bytes 00 FC
    // become &APw-.
    EXPECT_THAT(names(), HasSubstr("INBOX.Entw&APw-rfe"));
    EXPECT_TRUE(client->Ask([&](auto& lib, auto* cb) { lib.MoveEMailTo("INBOX", "Entwürfe", &uid, 1, cb); })
                    .IsSuccess());
    EXPECT_TRUE(
        client->Ask([](auto& lib, auto* cb) { lib.RenameFolder("Entwürfe", "Later", cb); }).IsSuccess());
    // Mail 1 of the new folder: it was moved there and has survived the renaming.
    EXPECT_EQ(OnServer("tidy", "INBOX.Later"), "1 ");

    // The next run uses the name before it has asked for the list.
    const auto next = Connect("tidy");
    EXPECT_EQ(next->Download("Later", 1, "1").bytes, "text\r\n");
    // The list must show the short names, with the server's prefix taken off.
    EXPECT_THAT(
        Dump(next->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }).detail.Get()),
        AllOf(HasSubstr(R"("name": "INBOX")"), HasSubstr(R"("name": "Later")"), Not(HasSubstr("INBOX."))));
    EXPECT_TRUE(next->Ask([](auto& lib, auto* cb) { lib.DeleteFolder("Later", cb); }).IsSuccess());
    EXPECT_THAT(names(), Not(HasSubstr("Later")));
}

TEST(SecondServer, SynchronisesAndChangesOnlyTheNamedMails) {
    Server().AddUser("keeper");
    Save("keeper", MakeMail("mail"), 230);
    const auto client = Connect("keeper");
    const auto store = FolderStore::Create();
    auto sync = store->Start(*client);
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(store->GetMails().size(), 230u);

    // Changes the mailbox behind the client's back. Mails 5 to 230 are removed, which leaves 1 to
    // 4, and mail 1 is then marked as deleted but not removed.
    Server().Script("keeper", R"(imap.select()
imap.uid('store', '5:230', '+flags', '\\Deleted')
imap.expunge()
imap.uid('store', '1', '+flags', '\\Deleted'))");
    const unsigned uids[] = {2, 3};
    const std::string sent = "Subject: sent\n\nwith bare line ends\n";
    // Flags mails 2 and 3, deletes only mail 2, and appends a new one whose lines end without a
    // carriage return.
    for (const MailClient::Request& request : std::vector<MailClient::Request>{
             [&](auto&lib, auto*cb) { lib.DoEMailFlag("INBOX", uids, 2, 1, 4, cb); },
             [&](auto&lib, auto*cb) { lib.DeleteEMail("INBOX", uids, 1, cb); },
             [&](auto&lib, auto*cb) {
                 lib.AppendMessage("INBOX", sent.data(), static_cast<int>(sent.size()), cb);
             }})
        EXPECT_TRUE(client->Ask(request).IsSuccess());
    // Mail 1 is still there, so deleting mail 2 didn't sweep out others that carry the same mark.
    // The new mail gets 231, since a server doesn't give a UID twice.
    EXPECT_EQ(OnServer("keeper", "INBOX"), "1\\Deleted 3\\Flagged 4 231\\Seen ");

    sync = store->Start(*client);
    ASSERT_TRUE(store->WaitForFinish());
    // Each UID has its flags and subject, where 4 means flagged and 1 seen. Mail 1 is absent
    // because it is marked as deleted.
    const FolderStore::Mails mails = {{3, {4, "mail"}}, {4, {0, "mail"}}, {231, {1, "sent"}}};
    EXPECT_EQ(store->GetMails(), mails);
}

class Bell : public CBaseMiniComImplT<Bell, IEMailCheckCallback> {
public:
    void OnEmailChanged() override { hasRung = true; }
    // Set by the checker's callback while the test's thread polls it, hence atomic.
    std::atomic<bool> hasRung = false;
};

TEST(SecondServer, NewMailIsAnnouncedAndOpensAtOnce) {
    Server().AddUser("reader");
    Save("reader", MakeMail("old"));
    const auto client = Connect("reader");
    const auto store = FolderStore::Create();
    const auto sync = store->Start(*client);
    ASSERT_TRUE(store->WaitForFinish());
    EXPECT_EQ(client->Download("INBOX", 1, "1").bytes, "text\r\n");
    const CMiniComPointerT<Bell> bell = new Bell;
    CMiniComPointerT<IEMailChecker> checker;
    client->GetSolution().CreateChecker(checker.Receive());
    checker->SetCallback(bell.Get());
    checker->Start();

    const std::string mail =
        "Subject: new\r\nMIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n"
        "--b\r\nContent-Type: text/plain; charset=iso-8859-1\r\n\r\nsch\xf6n\r\n"
        "--b\r\nContent-Type: image/png\r\nContent-Transfer-Encoding: base64\r\n\r\nAP8=\r\n--b--\r\n";
    Save("reader", mail);
    // No sync has told the client of mail 2 yet, and the download must find it all the same. The
    // byte F6 of iso-8859-1 comes out as ü's neighbour ö in UTF-8.
    EXPECT_EQ(client->Download("INBOX", 2, "1").bytes, "schön");
    // AP8= stands for the bytes 00 FF. The length is given because the zero would end the literal.
    EXPECT_EQ(client->StartDownload("INBOX", 2, "2", nullptr, nullptr, true).get().bytes,
              std::string("\0\xff", 2));
    // A part that the mail doesn't have and a mail that the folder doesn't have both give 7.
    EXPECT_EQ(client->Download("INBOX", 2, "3").code, 7);
    EXPECT_EQ(client->Download("INBOX", 3, "1").code, 7);
    EXPECT_TRUE(WaitUntil([&] { return bell->hasRung.load(); }));
    checker->Stop();
}

} // namespace
