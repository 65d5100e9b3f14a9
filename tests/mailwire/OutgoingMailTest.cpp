/*
 * Composes mails with OutgoingMail and reads them back with two readers, Python's through
 * ReadWithPython and the program's own MailParser through Parse. Each test starts from the mail
 * that MakeMail builds, adds what it is about and compares what is read with what was put in.
 * Errors show up late: the setters' results aren't looked at, and a mail that cannot be composed
 * makes GetMessage return an empty string.
 */
#include "platform/mailwire/send/OutgoingMail.h"
#include "platform/json11/ParseOrNull.h"
#include "platform/mailwire/mime/MailParser.h"
#include "tests/mailwire/client/MailClient.h"
#include "tests/mailwire/servers/PythonMail.h"
#include "tests/support/Repeat.h"

#include <gmock/gmock.h>

using json11::Json;
using Mailwire::OutgoingMail;
using testing::HasSubstr;
using testing::Not;

namespace {

using Mail = CMiniComPointerT<OutgoingMail>;

// Ann and Bob take the first two places in Python's list of people, so whoever a test adds next as
// To or Cc is at index 2. The id and date are fixed to make the headers predictable.
Mail MakeMail() {
    Mail mail = new OutgoingMail;
    mail->SetFrom("Ann", "ann@example.org");
    mail->AddTo("", "bob@example.org");
    mail->SetMessageId("qzt_1@zorvan.local");
    mail->SetDate(1798278276);
    return mail;
}

std::string Read(IDllBuffer& buffer) {
    return {static_cast<const char*>(buffer.GetData()), static_cast<std::size_t>(buffer.GetLength())};
}

std::string GetMessage(const Mail& mail) {
    CMiniComPointerT<IDllBuffer> buffer;
    return mail->GetMessage(buffer.Receive()) ? Read(*buffer) : "";
}

Json Parse(const std::string& message) {
    Record record;
    if (!Mailwire::MailParser().Parse(message.data(), static_cast<int>(message.size()), record.Receive()))
        return nullptr;
    return json11::ParseOrNull(Dump(record.Get()));
}

// Counts the bytes between CRLFs; a lone LF ends no line. The last line may lack its CRLF:
// "ab\r\nabcd" gives 2, goes on at 4, ends at the size 8 and returns 4.
std::size_t LongestLine(const std::string& message) {
    std::size_t longest = 0;
    for (std::size_t start = 0, end = 0; end < message.size(); start = end + 2) {
        end = std::min(message.find("\r\n", start), message.size());
        longest = std::max(longest, end - start);
    }
    return longest;
}

// Texts that a careless writer damages.
const std::string kTexts[] = {
    "plain words",
    "Grüße aus Köln, 日本語の件名, Привет, שלום, \U0001F600",
    "looks =?utf-8?q?encoded?= but is not",
    "two  blanks, a\ttab, \"quotes\", back\\slash, <brackets>, semi;colon, 100 % (comment), it's",
    Repeat("日本語", 100),
    Repeat("ordinary words, ", 40) + "end",
    std::string(1500, 'x'),
};

TEST(OutgoingMail, BringsTextsInEveryScriptToBothReaders) {
    for (const std::string& text : kTexts) {
        const Mail mail = MakeMail();
        mail->SetSubject(text.c_str());
        mail->AddCc(text.c_str(), "carl@example.org");
        mail->AddAttachment("application/pdf", text.c_str(), "x", 1);
        const std::string message = GetMessage(mail);

        const Json python = ReadWithPython(message);
        EXPECT_EQ(python["headers"]["Subject"].string_value(), text);
        EXPECT_EQ(python["people"][2][0].string_value(), text);
        // Part 0 is the multipart/mixed container and part 1 the HTML body, which is there even if
        // none was set, so the attachment is 2. The own parser counts below the container, where
        // it is child 1.
        EXPECT_EQ(python["parts"][2]["file"].string_value(), text);
        EXPECT_EQ(python["defects"].int_value(), 0) << message;

        const Json own = Parse(message);
        EXPECT_EQ(own["header"]["subject"].string_value(), text);
        EXPECT_EQ(own["header"]["cc"][0]["name"].string_value(), text);
        EXPECT_EQ(own["body"]["children"][1]["header"]["content-disposition"]["filename"].string_value(),
                  text);
        // The mail standard allows 998 bytes in a line without its CRLF. The text of 1500 letters
        // has no blank to fold at and must be broken up in another way.
        EXPECT_LE(LongestLine(message), 998u);
    }
}

TEST(OutgoingMail, BringsBytesUnchanged) {
    std::string everyByte;
    for (int i = 0; i < 1024; ++i)
        everyByte += static_cast<char>(i);
    const std::string contents[] = {
        "", "\n", ".", "a\nb\r\nc\rd\r\n.\r\n..\r\nFrom me\r\n--x\r\n", std::string(5000, 'y'), everyByte};
    for (const std::string& content : contents) {
        const Mail mail = MakeMail();
        mail->SetBody(content.c_str());
        mail->AddInlinePart("cid.1@x", "image/png", "a.png", content.data(),
                            static_cast<int>(content.size()));
        mail->AddAttachment("text/plain", "a.txt", content.data(), static_cast<int>(content.size()));
        const Json parts = ReadWithPython(GetMessage(mail))["parts"];
        // The body is passed as a C string and ends at its first zero byte, so ToHex gets c_str()
        // too: of everyByte, which starts with 0, nothing is left. The other two parts carry a
        // length and must bring all 1024 bytes.
        EXPECT_EQ(parts[2]["hex"].string_value(), ToHex(content.c_str()));
        EXPECT_EQ(parts[3]["hex"].string_value(), ToHex(content));
        EXPECT_EQ(parts[4]["hex"].string_value(), ToHex(content));
    }
}

std::string Types(const Mail& mail) {
    std::string types;
    const Json python = ReadWithPython(GetMessage(mail));
    for (const Json& part : python["parts"].array_items())
        types += (types.empty() ? "" : " ") + part["type"].string_value();
    return types;
}

TEST(OutgoingMail, NestsPartsOnlyAsFarAsNeeded) {
    const Mail mail = MakeMail();
    EXPECT_EQ(Types(mail), "text/html");
    mail->AddAttachment("", "x", "x", 1);
    EXPECT_EQ(Types(mail), "multipart/mixed text/html application/octet-stream");
    // The picture belongs to the HTML text and the calendar is an alternative to both, so related
    // lies within alternative and the attachment stays outside. The parts are added in another
    // order than they are written, so the calls don't rule the nesting.
    mail->AddCalendarPart("text/calendar; method=\"REQUEST\"", "x", 1);
    mail->AddInlinePart("logo", "image/png", "", "x", 1);
    EXPECT_EQ(Types(mail), "multipart/mixed multipart/alternative multipart/related text/html image/png "
                           "text/calendar application/octet-stream");
    const Json parts = ReadWithPython(GetMessage(mail))["parts"];
    EXPECT_EQ(parts[4]["cid"].string_value(), "<logo>");
    EXPECT_EQ(parts[5]["method"].string_value(), "REQUEST");
}

// Mail inside mail must not be encoded, and a server may change what is not.
TEST(OutgoingMail, AttachesMailsAsTheyAre) {
    const struct {
        std::string mail;
        const char* type;
    } cases[] = {
        {"Subject: x\r\n\r\n.\r\ntext\r\n", "message/rfc822"},
        {"Subject: x\n\ntext\n", "application/octet-stream"},
        {"Subject: x\r\n\r\nsch\xc3\xb6n\r\n", "application/octet-stream"},
        {"Subject: x\r\n\r\n" + std::string(999, 'x'), "application/octet-stream"},
    };
    // Just the first mail is ASCII with CRLF ends and short lines, and keeps its type. A bare LF,
    // an 8-bit letter or a line of 999 bytes makes the type give way, so that the content can stay
    // exact.
    for (const auto& [attached, type] : cases) {
        const Mail mail = MakeMail();
        mail->AddAttachment("message/rfc822", "x.eml", attached.data(), static_cast<int>(attached.size()));
        const Json part = Parse(GetMessage(mail))["body"]["children"][1];
        EXPECT_EQ(part["header"]["content-type"]["mime"].string_value(), type);
        EXPECT_EQ(part["content"].string_value(), attached);
    }
}

TEST(OutgoingMail, IsKnownAgainByItsIds) {
    const struct {
        const char* id;
        std::string references;
        const char *messageId, *writtenReferences;
    } cases[] = {
        {"qzt_1@zorvan.local", "a@x;zorvaninvitedata;b@y", "<qzt_1@zorvan.local>", "<a@x> <b@y>"},
        {"qzt_1@zorvan.local", "qzt_1@zorvan.local", "<qzt_1@zorvan.local>", "<qzt_1@zorvan.local>"},
        {"0400A8", "0400A8", "<0400A8@zorvan.local>", "<0400A8@zorvan.local>"},
        {"0400A8", "", "<0400A8@zorvan.local>", ""},
        {"0400A8", "a@x;" + std::string(1000, 'b') + "@x", "<0400A8@zorvan.local>", "<a@x>"},
    };
    // An id without @ gets the local domain in Message-ID, but the guid header repeats it as
    // given. References are split at semicolons, and some entries are dropped, such as the one of
    // 1002 bytes, which no line of 998 could hold.
    for (const auto& [id, references, messageId, writtenReferences] : cases) {
        const Mail mail = MakeMail();
        mail->SetMessageId(id);
        mail->SetReferences(references.c_str());
        const Json headers = ReadWithPython(GetMessage(mail))["headers"];
        EXPECT_EQ(headers["X-Zorvan-Guid"].string_value(), id);
        EXPECT_EQ(headers["Message-ID"].string_value(), messageId);
        EXPECT_EQ(headers["References"].string_value(), writtenReferences);
        EXPECT_EQ(headers["Date"].string_value(), "Sat, 26 Dec 2026 09:44:36 +0000");
    }
}

TEST(OutgoingMail, KeepsBlindCopiesFromTheOthers) {
    const Mail mail = MakeMail();
    mail->AddBcc("Secret", "eve@example.org");
    mail->AddBcc("", "bob@example.org");
    mail->AddBcc("", "jo@bücher.example");
    // Compose leaves blind copies out, while GetMessage writes them into a Bcc header.
    EXPECT_THAT(mail->Compose(), Not(HasSubstr("eve")));
    EXPECT_EQ(Parse(GetMessage(mail))["header"]["bcc"][0]["email"].string_value(), "eve@example.org");
    // Bob is both To and Bcc but is listed once, and the domain with an umlaut goes out in its
    // ASCII form.
    EXPECT_THAT(mail->GetEnvelope().recipients,
                testing::ElementsAre("bob@example.org", "eve@example.org", "jo@xn--bcher-kva.example"));
}

TEST(OutgoingMail, IsSentAsItWasHandedOutUnlessItHasChangedSince) {
    const Mail mail = MakeMail();
    // An attachment makes the mail multipart and so gives it a boundary. Without one, a message
    // composed anew could equal the first, and the comparison would prove nothing.
    mail->AddAttachment("image/png", "a.png", "x", 1);
    const std::string handedOut = GetMessage(mail);
    EXPECT_EQ(Read(*mail->TakeMessage()), handedOut); // with the same random boundary

    const std::function<void(OutgoingMail&)> changes[] = {
        [](auto& mail) { mail.SetFrom("new", "ann@example.org"); },
        [](auto& mail) { mail.AddTo("new", "carl@example.org"); },
        [](auto& mail) { mail.SetSubject("new"); },
        [](auto& mail) { mail.SetReferences("new@example.org"); },
        [](auto& mail) { mail.SetMessageId("new"); },
        [](auto& mail) { mail.SetDate(0); },
        [](auto& mail) { mail.SetBody("new"); },
        [](auto& mail) { mail.AddInlinePart("new", "image/png", "", "x", 1); },
        [](auto& mail) { mail.AddAttachment("image/png", "new", "x", 1); },
        [](auto& mail) { mail.AddCalendarPart("text/calendar", "new", 3); },
    };
    for (const auto& change : changes) {
        // Handing out again gives each change a finished message to outdate. The changes pile up
        // on one mail, and a setter that isn't in the list goes unchecked.
        const std::string before = GetMessage(mail);
        change(*mail);
        EXPECT_NE(Read(*mail->TakeMessage()), before);
    }
}

TEST(OutgoingMail, LetsNoTextBeginAnotherHeader) {
    const Mail mail = MakeMail();
    // In free text each CR and each LF becomes one blank: "a\r\nBcc" gets two, "b\nX" gets one.
    mail->SetSubject("a\r\nBcc: eve@example.org");
    mail->AddTo("b\nX: y", "carl@example.org");
    mail->AddAttachment("image/png", "c\r\nX: z", "x", 1);
    const Json python = ReadWithPython(GetMessage(mail));
    EXPECT_EQ(python["headers"]["Subject"].string_value(), "a  Bcc: eve@example.org");
    EXPECT_EQ(python["people"][2][0].string_value(), "b X: y");
    EXPECT_EQ(python["parts"][2]["file"].string_value(), "c  X: z");

    const std::function<void(OutgoingMail&)> refused[] = {
        [](auto& mail) { mail.SetFrom("", "a@x\r\nX: y"); },
        [](auto& mail) { mail.AddBcc("", "a@x>\r\nRCPT TO:<eve@example.org"); },
        [](auto& mail) { mail.AddTo("", "eve@example.org of our group: Ann <ann@example.org>"); },
        [](auto& mail) { mail.AddTo("", "\"eve@example.org and \"ann@example.org>"); },
        [](auto& mail) { mail.SetMessageId("a\nb"); },
        [](auto& mail) { mail.SetReferences("a@x;b@y\r\nX: y"); },
        [](auto& mail) { mail.AddInlinePart("a\r\nb", "image/png", "", "", 0); },
        [](auto& mail) { mail.AddAttachment("image/png\r\nX: y", "", "", 0); },
    };
    // Addresses, ids and types are refused, not mended, when they hold a line break or when other
    // words surround the address. A fresh mail for each case ties the empty result to that one
    // value.
    for (const auto& spoil : refused) {
        const Mail spoilt = MakeMail();
        spoil(*spoilt);
        EXPECT_EQ(GetMessage(spoilt), "");
    }
}

} // namespace
