/*
 * Feeds the mail reader what real and hostile senders produce: wrong or missing charsets, broken
 * lines, malformed headers, and sizes meant to exhaust it. Most tests walk a table of input and
 * expected result. Some read the bytes directly with ReadMessage or ReadHeader, others save the
 * mail on the server and download part 1 through the client, and the first does both, as the two
 * ways must agree. Where mails are saved in a loop, the uid counts along with the cases, so the
 * user must start with an empty INBOX and no case may be skipped.
 */
#include "platform/mailwire/mime/Decoding.h"
#include "platform/mailwire/mime/MailReading.h"
#include "tests/mailwire/client/FolderStore.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/support/Repeat.h"
#include "tests/support/SignedBlock.h"

#include <gtest/gtest.h>

using json11::Json;
using namespace std::string_literals;

namespace {

TEST(OddMail, TextsAreReadAsBrowsersReadThem) {
    // The type is pasted behind "Content-Type: ", so it can bring further header lines along.
    const std::string base64 = "text/plain; charset=utf-8\r\nContent-Transfer-Encoding: base64";
    // The named set is a hint, not the last word. Byte 80 in latin1 is the euro sign, as in
    // windows-1252, and Chinese bytes are recognised even under utf-8 or iso-8859-1, while "ÄÖÜß
    // ä" stays German. In "a=00b= \r\nc=d" the zero byte goes, the "=" before the line end joins
    // the lines despite the space, and "=d" stays because it is no full code: "abc=d". In base64,
    // both padded pieces count, but not the footer.
    const struct {
        std::string type, bytes, text;
    } cases[] = {
        {"text/plain; charset=utf-8", "Grüße \xff!", "Grüße \uFFFD!"},
        {"text/plain; charset=utf-8", "Gr\xfc\xdf!", "Grüß!"},
        {"text/plain; charset=Shift_JIS", "\x87\x40\x93\xfa", "①日"},
        {"text/plain; charset=ISO-2022-JP", "\x1b$B-!F|\x1b(B", "①日"},
        {"text/plain", "\x1b$B-!F|\x1b(B", "①日"}, // as old programs write it
        {"text/plain; charset=ISO-2022-JP", "\x1b$BF|\x1b(B\x1b$BK\\\x1b(B", "日本"}, // of two pieces
        {"text/plain; charset=euc-jp", "\xad\xa1\xc6\xfc", "①日"},
        {"text/plain; charset=ISO-8859-1", "\x93\x80\x94", "“€”"},
        {"text/plain; charset=latin1", "\x80", "€"},
        {"text/plain; charset=gb2312", "\xd6\xd0\xe9\x46 \xff!", "中镕 \uFFFD!"},
        {"text/plain; charset=utf-8", "\xc4\xfa\xb5\xc4\xb6\xa9\xb5\xa5", "您的订单"},
        {"text/plain; charset=iso-8859-1", "\xc4\xfa\xb5\xc4\xb6\xa9\xb5\xa5", "您的订单"},
        {"text/plain; charset=iso-8859-1", "\xc4\xd6\xdc\xdf \xe4", "ÄÖÜß ä"},
        {"text/plain; charset=ks_c_5601-1987", "\xc7\xd1\x8c\x63", "한똠"},
        {"text/plain; charset=big5", "\xa4\xa4", "中"},
        {"text/plain; charset=windows-1253", "\xe1\xff", "α\uFFFD"},
        {"text/plain; charset=iso-8859-2", "\xEF\xBB\xBFü", "ü"},
        {"text/plain; charset=unheard-of", "ü", "ü"},
        {"text/plain; charset=us-ascii", "ü", "ü"},
        {"text/plain", "Gru\xdf\x93 sch\xf6n \xfc", "Gruß“ schön ü"},
        {"text/plain", "Grüße \xa9", "Grüße ©"},
        {"text/plain", "\xd6\xd0\xce\xc4\xd6\xf7\xcc\xe2 1", "中文主题 1"},
        {"text/plain", "\xb7\xb7\xb7\xb7 \xe4\xf6\xfc\xdf \xc4\xd6\xdc\xdf", "···· äöüß ÄÖÜß"},
        {"text/html", "<meta charset=\"koi8-r\">\xc4\xc1", "<meta charset=\"koi8-r\">да"},
        {"text/plain; charset=iso-8859-1\r\nContent-Transfer-Encoding: quoted-printable", "a=00b= \r\nc=d",
         "abc=d"},
        {"text/plain; charset=utf-16\r\nContent-Transfer-Encoding: base64", "YQD8AA==", "aü"},
        {base64, "YWJjZGU", "abcde"},
        {base64, "YQ==\r\nYg==\r\n-- \r\nfooter", "ab"},
    };
    const auto client = MakeClient(TestServer(), "texts");
    unsigned uid = 0;
    for (const auto& [type, bytes, text] : cases) {
        const std::string mail = "MIME-Version: 1.0\r\nContent-Type: " + type + "\r\n\r\n" + bytes;
        // EXPECT rather than ASSERT matters here: a failed case must still be saved, or the later
        // uids would no longer fit.
        EXPECT_EQ(Mailwire::ReadMessage(mail, true)["body"]["content"].string_value(), text) << type;
        TestServer().Save("texts", "INBOX", mail);
        EXPECT_EQ(client->Download("INBOX", ++uid, "1").bytes, text) << type;
    }
}

// Many programs name the same set for each mail.
TEST(OddMail, Utf8IsReadWhateverItsSenderCallsIt) {
    const struct {
        const char *charset, *text;
    } cases[] = {
        {"iso-8859-1", "Grüße aus München"},
        {"iso-8859-1", "Höhe"},
        {"iso-8859-1", "Rendez-vous à 15h"},
        {"windows-1252", "It’s “here”"},
        {"iso-8859-1", "您的验证码"},
        {"iso-8859-15", "Für Sie"},
        {"iso-8859-1", "Привет"},
        {"gb2312", "客服"},
        {"gb2312", "您的订单已发货 🎉"},
        {"euc-kr", "주문 안내"},
        {"big5", "請款單"},
        {"shift_jis", "見積書"},
        {"iso-2022-jp", "見積書"},
        {"windows-1255", "דוד"},
        {"windows-1251", "Счёт № 5"},
        {"iso-8859-2", "Půjčka"},
        {"windows-874", "ใบแจ้งหนี้"},
    };
    for (const auto& [charset, text] : cases) {
        // The text goes raw into the encoded word, spaces and bytes above 127 included, though
        // neither belongs there, and once more into the body. Both places must see through the
        // wrong name.
        const Json mail =
            Mailwire::ReadMessage("Subject: =?"s + charset + "?Q?" + text +
                                      "?=\r\nContent-Type: text/html; charset=" + charset + "\r\n\r\n" + text,
                                  true);
        EXPECT_EQ(mail["header"]["subject"].string_value(), text) << charset;
        EXPECT_EQ(mail["body"]["content"].string_value(), text) << charset;
    }
}

// Each is valid UTF-8, too.
TEST(OddMail, ShortWordsStayInTheirSet) {
    // The counterpart to the test above: here the named set must win. The bytes C3 A5 would be "å"
    // in UTF-8 but are "책" in euc-kr, whereas the UTF-8 "Höhe" above is not left to iso-8859-1.
    const struct {
        const char *charset, *bytes, *text;
    } cases[] = {
        {"iso-8859-1", "ECR\xc3\x85", "ECRÃ…"},
        {"windows-1252", "BEAUT\xc9\xa0!", "BEAUTÉ\u00a0!"},
        {"windows-1250", "PAM\xc4\x8d", "PAMÄŤ"},
        {"iso-8859-2", "D\xc5\xaeKA", "DĹŽKA"},
        {"iso-8859-2", "P\xd3\xa3", "PÓŁ"},
        {"windows-1251", "\xcb\xb2\xca\xb2", "ЛІКІ"},
        {"koi8-u", "\xce\xa6", "ні"},
        {"iso-8859-5", "\xc2\xbe\xc7\xbd\xcb\xb9", "ТОЧНЫЙ"},
        {"windows-874", "\xc5\xb4 50%", "ลด 50%"},
        {"windows-874", "\xe1\xba\xba", "แบบ"},
        {"gb2312", "\xd2\xa6\xd4\xb6", "姚远"},
        {"euc-kr", "\xc3\xa5", "책"},
    };
    for (const auto& [charset, bytes, text] : cases)
        EXPECT_EQ(Mailwire::ToUtf8(bytes, charset), text) << charset;
}

TEST(OddMail, LinesThatWereBrokenForTheJourneyAreJoined) {
    // In flowed text a space at the end of a line means that the next one continues it. That holds
    // only at the same depth of quoting, not before an empty line and not around the signature
    // mark "-- ". One leading space is padding, so "  four" keeps one of two. With DelSp the
    // joining space goes too: "a " and "b  " and "c" become "ab c". Under format=fixed nothing
    // changes.
    const struct {
        std::string parameters, bytes, text;
    } cases[] = {
        {"format=flowed", "one \r\ntwo\r\nthree \r\n\r\n  four", "one two\r\nthree \r\n\r\n four"},
        {"Format=Flowed; DelSp=Yes", "https://example.org/a \r\nb  \r\nc", "https://example.org/ab c"},
        {"format=flowed", "> a \r\n> b \r\n>> c \r\nd", "> a b \r\n>> c \r\nd"},
        {"format=flowed", "Ann \r\n-- \r\nZoo", "Ann \r\n-- \r\nZoo"},
        {"format=fixed", "one \r\n two", "one \r\n two"},
    };
    const auto client = MakeClient(TestServer(), "flowed");
    unsigned uid = 0;
    for (const auto& [parameters, bytes, text] : cases) {
        TestServer().Save("flowed", "INBOX",
                          "MIME-Version: 1.0\r\nContent-Type: text/plain; " + parameters + "\r\n\r\n" +
                              bytes);
        EXPECT_EQ(client->Download("INBOX", ++uid, "1").bytes, text) << bytes;
    }
}

TEST(OddMail, AnInvitationsLettersAreWholeWhereItsLinesWereBrokenWithinThem) {
    // Calendar lines may be folded between any two bytes. In the first case E5 A4 and A7 make "大"
    // only once the break between them is gone, and E4 and BC 9A make "会"; this fold is a bare
    // line feed and a tab. In the second case the fold lies between whole letters and is left as
    // it is.
    const struct {
        const char *bytes, *text;
    } cases[] = {
        {"SUMMARY:\xe5\xa4\r\n \xa7\xe4\n\t\xbc\x9a\r\nA:b\r\n", "SUMMARY:大会\r\nA:b\r\n"},
        {"SUMMARY:a\r\n b\r\nA:é\r\nB:c", "SUMMARY:a\r\n b\r\nA:é\r\nB:c"},
    };
    for (const auto& [bytes, text] : cases) {
        const Json mail =
            Mailwire::ReadMessage("Content-Type: text/calendar; charset=utf-8\r\n\r\n"s + bytes, true);
        EXPECT_EQ(mail["body"]["content"].string_value(), text);
    }
}

TEST(OddMail, AnAttachedTextKeepsItsBytes) {
    // The suffix s keeps the zero bytes, at the first of which a plain literal would end. The name
    // makes the part an attachment, so these six bytes must come out as they went in, although a
    // body in UTF-16 would be converted.
    const std::string bytes = "\xff\xfe\x61\0\xfc\0"s;
    const Json mail = Mailwire::ReadMessage("Content-Type: text/plain; name=a.txt\r\n\r\n" + bytes, true);
    EXPECT_EQ(mail["body"]["content"].string_value(), bytes);
}

TEST(OddMail, AddressesAreThoseThatWereMeant) {
    // Each address is written as "name|email;". What stands before angle brackets is a name, even
    // if it looks like an address, and a comma splits only where an address has come before it:
    // "Doe, John" stays whole. A bare "root" counts when it stands alone, but not in a list.
    // Encoded line breaks become spaces, and marks that turn the direction of writing are dropped.
    // A control character within an address becomes "?", since removing it would turn
    // ada@ba\x7fnk.example into someone else's valid address.
    const struct {
        const char *written, *read;
    } cases[] = {
        {"Doe, John <j@example.org>", "Doe, John|j@example.org;"},
        {"=?utf-8?Q?Doe,_J=C3=B6rg?= <j@x>, b@x", "Doe, Jörg|j@x;|b@x;"},
        {"a@x; b@x", "|a@x;|b@x;"},
        {"a@x b@x", "|a@x;|b@x;"},
        {"<a@x> <b@x>", "|a@x;|b@x;"},
        {"a@xn--80ak6aa92e.com (Ann)", "Ann|a@xn--80ak6aa92e.com;"},
        {"boss@x <other@y>", "boss@x|other@y;"},
        {"\"boss@x, <boss@x>\" <other@y>", "boss@x, <boss@x>|other@y;"},
        {"\"a b\"@x, c@[IPv6:::1], <@relay,@other:d@x>", "|\"a b\"@x;|c@[IPv6:::1];|d@x;"},
        {"\"Ann <a@x>, Bob (sales <b@x", "\"Ann|a@x;Bob (sales|b@x;"},
        {"<@relay:b@x,c@x>", "|b@x;|c@x;"},
        {"=?utf-8?Q?Ann=0D=0A=0ABcc:_c@x=07?= <b@x>", "Ann   Bcc: c@x|b@x;"},
        {"=?utf-8?Q?=E2=80=AEmoc.knab=E2=80=AC?= <b@x>", "moc.knab|b@x;"},
        {"ada@bank.example\x1b$B, ada@ba\x7fnk.example", "|ada@bank.example?$B;|ada@ba?nk.example;"},
        {"root, Undisclosed recipients, Nobody <>", ""},
        {"root", "|root;"},
        {"a@x\r\nCc: c@x\r\nTo:\r\nto: b@x", "|a@x;|b@x;"},
    };
    for (const auto& [written, read] : cases) {
        std::string text;
        // The input follows "To: " and may contain further header lines. In the last case both
        // filled To lines are added up, the empty one gives nothing, and Cc stays out.
        const Json header = Mailwire::ReadHeader("To: "s + written);
        for (const Json& address : header["to"].array_items())
            text += address["name"].string_value() + "|" + address["email"].string_value() + ";";
        EXPECT_EQ(text, read) << written;
    }
}

TEST(OddMail, OtherHeadersAreUnderstood) {
    const struct {
        std::string line, record;
    } cases[] = {
        {"From: Doe, John <j@x>", R"({"from": {"email": "j@x", "name": "Doe, John"}})"},
        {"Subject: =?iso-8859-1?Q?=80?= =?shift_jis?B?h0A=?= =?utf-8?Q?=C3=BC=FF?=",
         "{\"subject\": \"€①ü\uFFFD\"}"},
        {"Subject: =?iso-2022-jp?B?GyRCLSEbKEI=?= =?iso-2022-jp?B?GyRCRnwbKEI=?=", R"({"subject": "①日"})"},
        {"Subject: =?utf-8?B?YWJjZGU?= a\0b =?utf-8?Q?=00c_d?\?="s, R"({"subject": "abcde ab c d?"})"},
        {"Subject: Grüße \xa9", R"({"subject": "Grüße ©"})"},
        {"Message-ID: (by <relay>) <a@x> (added by postmaster)", R"({"message-id": "a@x"})"},
        {"Message-ID: a@x (bare)", R"({"message-id": "a@x"})"},
        {"Message-ID: <a\r\rb@x>\r\n", R"({"message-id": "ab@x"})"},
        {"From: Ann <a@x\r.org>\r\n", R"({"from": {"email": "a@x.org", "name": "Ann"}})"},
        {"In-Reply-To: <a@x>", R"({"references": ["a@x"]})"},
        {"In-Reply-To: <b@x>\r\nReferences: <a@x> <b@x>", R"({"references": ["a@x", "b@x"]})"},
        {"In-Reply-To: Your message of 1 Jan <ann@x>", "{}"},
        {"Date: 1 Jan 2040 10:00:00 +0000", R"({"date": 2147483647})"},
        {"Date: 1 Jan 2110 10:00:00 +0000", R"({"date": 2147483647})"},
    };
    for (const auto& [line, record] : cases)
        EXPECT_EQ(Mailwire::ReadHeader(line).dump(), record) << line;
}

// Where reading took the square of their length, these would outlast the test's time.
TEST(OddMail, NoHeaderExhaustsStackOrTime) {
    // Eight header beginnings with seven pieces make 56 mails, the longest header having about
    // 800,000 bytes. Most pieces open something that is never closed, which tempts a reader to
    // recurse or to search to the end again for each of them.
    for (const char* name : {"To: ", "To: ()", "Subject: ", "Message-ID: ", "References: ", "Date: ",
                             "Content-Type: text/plain; name=", "Content-Disposition: inline;"}) {
        for (const char* piece : {"a:", "a,", "=?a?q?x ", "(", "\\\"", "<", "a*0=b;"}) {
            // Cc stands before the long header and the text behind it, so finding both shows that
            // reading got past it.
            const std::string mail = "Cc: c@x\r\n" + (name + Repeat(piece, 100000)) + "\r\n\r\ntext";
            const Json read = Mailwire::ReadMessage(mail, true);
            EXPECT_EQ(read["header"]["cc"][0]["email"].string_value(), "c@x") << name << piece;
            EXPECT_EQ(read["body"]["content"].string_value(), "text") << name << piece;
            // Wrapped as an attached message, the same mail must come back complete. Comparing
            // within EXPECT_TRUE keeps a failure from printing all of it.
            const Json outer = Mailwire::ReadMessage("Content-Type: message/rfc822\r\n\r\n" + mail, true);
            EXPECT_TRUE(outer["body"]["content"].string_value() == mail) << name << piece;
        }
    }
}

TEST(OddMail, AListThatIsCutOffEndsWithAWholeAddress) {
    // Each address takes 106 bytes with its separator, 530,000 in all. As they are all the same, a
    // last one that was cut in the middle would differ from the first.
    const Json header =
        Mailwire::ReadHeader("To: " + Repeat(std::string(90, 'a') + "@example.org,\r\n ", 5000));
    ASSERT_GT(header["to"].array_items().size(), 1000u);
    EXPECT_EQ(header["to"].array_items().back(), header["to"][0]);
}

TEST(OddMail, OfCountlessReferencesTheNearestCount) {
    // References runs from the oldest to the direct predecessor, so the list is shortened at its
    // front and the last id survives.
    const Json read = Mailwire::ReadHeader("References: " + Repeat("<far@x>\r\n ", 9000) + "<near@x>");
    EXPECT_EQ(read["references"].array_items().size(), 1000u);
    EXPECT_EQ(read["references"].array_items().back(), "near@x");
}

// The store and the reading page would be busy with more.
TEST(OddMail, OfCountlessPartsTheFirstCount) {
    // The multipart itself and its 999 children make 1000 parts.
    const Json whole = Mailwire::ReadMessage("Content-Type: multipart/mixed; boundary=b\r\n\r\n" +
                                                 Repeat("--b\r\n\r\na\r\n", 3000) + "--b--",
                                             false);
    EXPECT_EQ(whole["body"]["children"].array_items().size(), 999u);
    // The same limit has to hold for the structure as an IMAP server tells it, so that both ways
    // of reading list the same parts.
    const Json told = Mailwire::ReadStructure(
        "(" + Repeat(R"(("text" "plain" NIL NIL NIL "7bit" 1 1))", 3000) + R"( "mixed"))");
    EXPECT_EQ(told["children"].array_items().size(), 999u);
}

// All other mail would wait while they are read.
TEST(OddMail, ASignedBlockOfCountlessEntriesStaysClosed) {
    // Tells whether the block was opened: "1.1" is a part found within it, while "1" is the closed
    // block itself. At five bytes an entry, 150,000 entries make 750,000 bytes.
    const auto lastPart = [](int entries) {
        const std::string block = SignedBlock("\r\ntext", Repeat("\x30\x03\x06\x01\x2a", entries));
        const auto parts = Mailwire::ReadParts(
            "Content-Type: application/pkcs7-mime\r\nContent-Transfer-Encoding: base64\r\n\r\n" + block);
        return parts.back().header["partid"].string_value();
    };
    EXPECT_EQ(lastPart(100), "1.1");
    EXPECT_EQ(lastPart(150'000), "1");
}

TEST(OddMail, HostileOnesAreListedWithTheOthersAndOpen) {
    const std::string multipart =
        "MIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\n\r\ntext\r\n";
    std::string nested = multipart + "--b\r\n";
    // Opens 3000 multiparts, one within the other, and closes none. The x ends each boundary:
    // without it, the line for level 1 would also be the beginning of that for level 10.
    for (int i = 0; i < 3000; ++i)
        nested += "Content-Type: multipart/mixed; boundary=" + std::to_string(i) + "x\r\n\r\n--" +
                  std::to_string(i) + "x\r\n";
    // In each of the five, "text" is what part 1 must show, so a single check serves all.
    const std::vector<std::string> mails = {
        "To: " + Repeat("a:", 200000) + "\r\n\r\ntext",
        nested,
        // Its structure is a line of megabytes.
        multipart + Repeat("--b\r\nContent-Description: " + std::string(900, 'd') + "\r\n\r\nx\r\n", 2000),
        "Subject: plain\r\n\r\ntext",
        // The server finds no part in it, and makes up an empty one.
        "MIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=lost\r\n\r\ntext",
    };
    for (const std::string& mail : mails)
        TestServer().Save("hostile", "INBOX", mail);
    const auto client = MakeClient(TestServer(), "hostile");
    const auto store = FolderStore::Create();
    const auto sync = store->Start(*client);
    ASSERT_TRUE(store->WaitForFinish());
    // One odd mail must not keep the others out of the list, so the count has to be complete.
    EXPECT_EQ(store->GetMails().size(), mails.size());
    for (unsigned uid = 1; uid <= mails.size(); ++uid)
        EXPECT_EQ(client->Download("INBOX", uid, "1").bytes, "text") << uid;
}

} // namespace
