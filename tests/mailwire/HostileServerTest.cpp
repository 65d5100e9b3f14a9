/*
 * Puts a Proxy between the client and a working server and changes the replies on their way, to
 * see what the client makes of them. The tests use the plain server, as the proxy searches the
 * replies as text, and then let the client synchronise, download or list. Odd lines must be passed
 * over without a trace; floods and absurd lengths must end the command with code 6, after which
 * the same client has to work again.
 */
#include "tests/mailwire/client/FolderStore.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Proxy.h"

#include <gmock/gmock.h>

#include <boost/algorithm/string/replace.hpp>

// What a server may say once it has let the person in.

using testing::HasSubstr;
using testing::Not;

namespace {

// The mails mail0 to mail2 get the UIDs 1 to 3 as long as the user is new, so each test takes
// another one.
void Fill(const std::string& user) {
    PlainServer().Fill(user, 3, [](int i) { return MakeMail("mail" + std::to_string(i)); });
}

TEST(HostileServer, WhatNobodyAskedForChangesNoMail) {
    Fill("unasked");
    // They lie at the edges: 4294967295 is the largest number of 32 bits, 4294967296 would wrap to
    // 0 there, and the last one doesn't fit into 64 bits either.
    const std::string numbers[] = {"0", "-1", "4294967295", "4294967296", "99999999999999999999"};
    // No mail has the UID 777, which comes once before the text and once behind it. In "* X {5}"
    // the five bytes are a line break and "ab}", so a reader that goes by lines instead of
    // counting loses its place.
    std::vector<std::string> lines{
        "* 7 FETCH (UID 777 FLAGS (\\Seen) BODY[1] {5}\r\nother)",
        "* 7 FETCH (FLAGS (\\Seen) BODY[1] {5}\r\nother UID 777)",
        "* 2 FETCH (UID 777 BODY[1] \"other\")",
        "zz OK Done",
        "z OK",
        "+ go ahead",
        "* SEARCH 777 -1 99999999999999999999",
        "* LIST () \"/\" \"../../other\"",
        "* STATUS INBOX (MESSAGES -1 UIDNEXT 0 UIDVALIDITY 1)",
        "* OK [UIDVALIDITY",
        "* OK [COPYUID 1 1:4294967295 1:4294967295] Done",
        "* OK " + std::string(900'000, 'x'),
        "* " + std::string(900'000, '('),
        "* X {5}\r\n\r\nab}",
        "",
        " ",
    };
    for (const std::string& number : numbers) {
        lines.push_back("* " + number + " EXPUNGE");
        lines.push_back("* " + number + " EXISTS");
        lines.push_back("* " + number + " FETCH (UID " + number + " FLAGS (\\Seen))");
        lines.push_back("* VANISHED " + number);
    }
    for (const std::string& line : lines) {
        SCOPED_TRACE(line.substr(0, 80));
        const Proxy proxy(PlainServer().GetPort(), [&](std::string& reply) {
            // The line lands right before an answer that the client is waiting for, where it is
            // most easily taken for a part of it.
            boost::replace_all(reply, "* 1 FETCH", line + "\r\n* 1 FETCH");
            boost::replace_all(reply, "* LIST", line + "\r\n* LIST");
        });
        const auto client = MakePlainClient(proxy.GetPort(), "unasked");
        const auto store = FolderStore::Create();
        const auto sync = store->Start(*client);
        ASSERT_TRUE(store->WaitForFinish());
        // Nothing of UID 777 may have come in, and no EXPUNGE or VANISHED may have taken a mail
        // away.
        const FolderStore::Mails mails = {{1, {5, "mail0"}}, {2, {0, "mail1"}}, {3, {0, "mail2"}}};
        EXPECT_EQ(store->GetMails(), mails);
        for (const unsigned uid : {1, 2, 3})
            EXPECT_EQ(client->Download("INBOX", uid, "1").bytes, "text\r\n");
        EXPECT_TRUE(client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }).IsSuccess());
    }
}

TEST(HostileServer, WhoSendsMailsUnaskedWithoutEndIsLeft) {
    Fill("endless");
    for (const std::string uid : {"UID 777 ", ""}) {
        SCOPED_TRACE(uid);
        std::string unasked; // made beforehand, as the client doesn't wait for ever
        unasked.reserve(161'000'000);
        // Twenty texts of 8,000,000 bytes make 160 MB, for places far beyond the three mails that
        // there are.
        for (int place = 100; place < 120; ++place) {
            unasked += "* " + std::to_string(place) + " FETCH (" + uid + "BODY[1] {8000000}\r\n";
            unasked.append(8'000'000, 'x').append(")\r\n");
        }
        std::atomic<bool> isHostile = true;
        const Proxy proxy(PlainServer().GetPort(), [&](std::string& reply) {
            if (const std::size_t at = reply.find("* 1 FETCH"); at != reply.npos && isHostile)
                reply.insert(at, unasked);
        });
        const auto client = MakePlainClient(proxy.GetPort(), "endless");
        EXPECT_EQ(client->Download("INBOX", 1, "1").code, 6);
        isHostile = false;
        EXPECT_EQ(client->Download("INBOX", 1, "1").bytes, "text\r\n");
    }
}

// Here it ends after 150 MB, so that the test does, too.
TEST(HostileServer, WhoListsFoldersWithoutEndIsLeft) {
    Fill("folders");
    std::string endless; // made beforehand, as the client doesn't wait for ever
    std::atomic<bool> isHostile = true;
    const Proxy proxy(PlainServer().GetPort(), [&](std::string& reply) {
        if (const std::size_t at = reply.find("* LIST"); at != reply.npos && isHostile)
            reply.insert(at, endless);
    });
    const auto client = MakePlainClient(proxy.GetPort(), "folders");
    const auto list = [&] { return client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }); };
    // First 150 lines of 1 MB each, then 100,000 short ones that make little more than 2 MB, so
    // that there it is their number which is beyond reason.
    for (const auto& [count, length] : {std::pair(150, 1'000'000), {100'000, 0}}) {
        endless.clear();
        endless.reserve(151'000'000);
        for (int number = 0; number < count; ++number)
            endless.append("* LIST (")
                .append(length, 'x')
                .append(") \"/\" f" + std::to_string(number) + "\r\n");
        // The proxy reads the string whenever this is set, so the string has to be complete first.
        isHostile = true;
        EXPECT_EQ(list().code, 6) << count;
        isHostile = false;
        EXPECT_TRUE(list().IsSuccess());
    }
}

TEST(HostileServer, ALengthBeyondAllReasonEndsInAnError) {
    Fill("lengths");
    for (const char* length : {"4294967295", "99999999999999999999", "2147483648"}) {
        const Proxy proxy(PlainServer().GetPort(), [&](std::string& reply) {
            // "text" and its line break are the six bytes announced; now far more are announced
            // than ever come.
            boost::replace_all(reply, "{6}\r\ntext", "{" + std::string(length) + "}\r\ntext");
        });
        const auto client = MakePlainClient(proxy.GetPort(), "lengths");
        const Outcome outcome = client->Download("INBOX", 1, "1");
        EXPECT_EQ(outcome.code, 6) << length;
        EXPECT_TRUE(client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }).IsSuccess()) << length;
    }
}

// A folder that no command can name must not keep the others away.
TEST(HostileServer, OddFolderNamesCostNoOtherFolder) {
    Fill("names");
    // The first one is a literal whose four bytes are "a", a line break and "b", so the name spans
    // two lines.
    for (const std::string name : {"{4}\r\na\r\nb", "\"&AAo-DELETE&AAA-\"", "\"../../../etc\"", "\"/\"",
                                   "\"..\"", "\"&----&&&-&AAA\"", "\"&2AA-\"", "\"\\\"\\\\\""}) {
        SCOPED_TRACE(name);
        const Proxy proxy(PlainServer().GetPort(), [&](std::string& reply) {
            // With LIST-STATUS hidden, the client can't get the state of all folders along with
            // the list, and has to name them in commands of their own.
            boost::replace_all(reply, "LIST-STATUS", "X");
            if (const std::size_t at = reply.find("* LIST"); at != reply.npos)
                reply.insert(at, "* LIST () \"/\" " + name + "\r\n");
        });
        const auto client = MakePlainClient(proxy.GetPort(), "names");
        for (int i = 0; i < 2; ++i) {
            const Outcome outcome = client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); });
            EXPECT_TRUE(outcome.IsSuccess()) << outcome.code << Dump(outcome.detail.Get());
            EXPECT_THAT(Dump(outcome.detail.Get()), HasSubstr("INBOX"));
        }
    }
}

} // namespace
