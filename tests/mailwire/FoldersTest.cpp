/*
 * Runs the client's folder commands against a Dovecot server and compares two views: what
 * ListFolder reports to the program, and what the server's own admin command says. Each test logs
 * in as a user of its own, so that the folders of one can't disturb another. Commands go through
 * Ask, whose Outcome holds a response and a detail; the checks look for pieces of the detail's
 * dumped text, and so depend on the order of its keys.
 */
#include "tests/mailwire/client/TestServer.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

// Asks the server itself, so that a name which the client encodes and decodes wrongly in the same
// way doesn't pass.
std::string List(const std::string& user) {
    return TestServer().Admin({"mailbox", "list", "-u", user});
}

TEST(Folders, AreCreatedRenamedAndDeletedByTheirNames) {
    const auto client = MakeClient(TestServer(), "folders");
    // One needs encoding, one an escaped "&" as well, and one has a quote and a backslash, which
    // would break a quoted string if they weren't escaped.
    const char* names[] = {"Entwürfe", "日本語 & Co", "a \"quoted\\ name"};
    for (const char* name : names) {
        EXPECT_TRUE(client->Ask([&](auto& lib, auto* cb) { lib.CreateFolder(name, cb); }).IsSuccess());
        EXPECT_THAT(List("folders"), HasSubstr(std::string(name) + "\n"));
    }
    const Outcome listed = client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); });
    EXPECT_THAT(Dump(listed.detail.Get()), HasSubstr(R"("name": "Entwürfe", "tag": "\\HasNoChildren")"));
    EXPECT_THAT(Dump(listed.detail.Get()), HasSubstr(R"("name": "Sent", "tag": "\\HasNoChildren \\Sent")"));

    EXPECT_TRUE(
        client->Ask([&](auto& lib, auto* cb) { lib.RenameFolder(names[0], "Später", cb); }).IsSuccess());
    EXPECT_TRUE(client->Ask([&](auto& lib, auto* cb) { lib.DeleteFolder(names[1], cb); }).IsSuccess());
    EXPECT_THAT(List("folders"),
                AllOf(HasSubstr("Später\n"), Not(HasSubstr(names[0])), Not(HasSubstr(names[1]))));

    const Outcome again = client->Ask([&](auto& lib, auto* cb) { lib.DeleteFolder(names[1], cb); });
    EXPECT_EQ(again.response, 1);
    EXPECT_THAT(Dump(again.detail.Get()), HasSubstr("NONEXISTENT"));
}

// The server goes on listing it, as others lie below it, and doesn't say that it can't be opened.
TEST(Folders, OneThatIsDeletedAboveOthersTakesNoMailAnyMore) {
    const auto client = MakeClient(TestServer(), "above");
    const auto list = [&] {
        return Dump(client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }).detail.Get());
    };
    for (const char* name : {"Year", "Year/May", "Full", "Full/May"})
        client->Ask([&](auto& lib, auto* cb) { lib.CreateFolder(name, cb); });
    for (const char* name : {"Year", "Full"}) // they have been opened
        client->GetLib().SetUidValidity(name, 17);
    list(); // the first one tells less
    EXPECT_THAT(list(), Not(HasSubstr("Noselect")));
    EXPECT_TRUE(client->Ask([&](auto& lib, auto* cb) { lib.DeleteFolder("Year", cb); }).IsSuccess());
    // This comes after the deletion and must not make Year look like a folder that can be opened
    // again.
    client->GetLib().SetUidValidity("Year", 17); // its synchronisation was under way
    TestServer().Admin({"mailbox", "delete", "-u", "above", "Full"}); // with mail that the program has
    // Year carries Noselect. The quote right after Full's HasChildren shows that nothing was added
    // there, as the client didn't delete that one itself.
    EXPECT_THAT(list(), AllOf(HasSubstr(R"("name": "Year", "tag": "\\HasChildren \\Noselect")"),
                              HasSubstr(R"("name": "Full", "tag": "\\HasChildren")")));
}

// A colleague could put forged mail into the person's conversations, past all that checks what arrives.
TEST(Folders, ThoseOfOtherUsersTellNoCountByWhichTheyWouldBeFetched) {
    const Dovecot server({.settings =
                              "namespace others {\n type = shared\n separator = /\n prefix = Others/\n"
                              " location = maildir:~/others\n list = yes\n subscriptions = no\n}\n"
                              "namespace all {\n type = public\n separator = /\n prefix = Public/\n"
                              " location = maildir:~/public\n list = yes\n subscriptions = no\n}\n"});
    for (const char* folder : {"Own", "Others/Notes", "Public/News"})
        server.Admin({"mailbox", "create", "-u", "reader", folder});
    const auto client = MakeClient(server, "reader");
    const auto list = [&] {
        return Dump(client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); }).detail.Get());
    };
    const std::string marked = R"("isofothers": 1, "name": ")";
    EXPECT_THAT(list(), AllOf(HasSubstr(marked + "Others/Notes"), HasSubstr(marked + "Public/News")));
    // The keys come in alphabetical order, so a count for a folder of others would stand right
    // before "isofothers", which the last check rules out.
    const std::string counted = R"("count": 0, "delimiter": "/", "name": ")";
    EXPECT_THAT(list(), AllOf(HasSubstr(counted + "Own"),
                              Not(HasSubstr("\"count\": 0, \"delimiter\": \"/\", \"isofothers"))));
}

TEST(Folders, ANameWithALineBreakRunsNoSecondCommand) {
    const auto client = MakeClient(TestServer(), "breaks");
    TestServer().Admin({"mailbox", "create", "-u", "breaks", "Keep"});
    // Sent as it is, the name would end its line, and "z DELETE Keep" would be a command of its
    // own.
    client->Ask([](auto& lib, auto* cb) { lib.CreateFolder("x\r\nz DELETE Keep", cb); });
    EXPECT_THAT(List("breaks"), HasSubstr("Keep\n"));
    // An empty name gives 3, not the 1 of a name that the server refuses, as in the second
    // deletion above.
    EXPECT_EQ(client->Ask([](auto& lib, auto* cb) { lib.CreateFolder("", cb); }).response, 3);
}

} // namespace
