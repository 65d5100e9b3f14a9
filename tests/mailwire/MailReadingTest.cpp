/*
 * Reads mails in two ways and holds the results against each other: ReadFromServer saves them in
 * the test server's INBOX and fetches what it reports of header and structure, while ReadMessage
 * takes the same text apart here. Part and Multipart build most of the mails. Further tests pin
 * down file names, character sets and header fields, often in both ways at once. The last ones
 * give ReadHeader fields of more than a hundred thousand bytes, which must neither yield a wrong
 * sender nor take long.
 */
#include "platform/mailwire/mime/MailReading.h"
#include "platform/mailwire/imap/Fetch.h"
#include "platform/mailwire/imap/Session.h"
#include "platform/mailwire/send/OutgoingMail.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/support/ProcessorTime.h"

#include <gtest/gtest.h>

using json11::Json;

namespace {

// The header may bring further fields after a line break. In a multipart, the break after the
// content belongs to the boundary that follows, so "hello" counts five bytes there, but seven as a
// mail of its own.
std::string Part(const std::string& header, const std::string& content) {
    return "Content-Type: " + header + "\r\n\r\n" + content + "\r\n";
}

// The result starts with its own Content-Type, so it can be a whole mail or a part of another
// Multipart. Parts have to end with a line break, as those of Part do, or the next boundary
// wouldn't begin a line.
std::string Multipart(const std::string& boundary, const std::vector<std::string>& parts) {
    std::string text = "multipart/mixed; boundary=\"" + boundary + "\"\r\n\r\n";
    for (const std::string& part : parts)
        text += "--" + boundary + "\r\n" + part;
    return "Content-Type: " + text + "--" + boundary + "--\r\n";
}

// What the server reports of the same mails.
std::vector<Json> ReadFromServer(const std::string& user, const std::vector<std::string>& mails) {
    for (const std::string& mail : mails)
        TestServer().Save(user, "INBOX", mail);
    Mailwire::SetTrustFile(Dovecot::GetTrustFile());
    const Mailwire::Wake wake;
    Mailwire::Session session({"localhost", TestServer().GetTlsPort(), true, false, user, "secret"}, wake);
    Mailwire::Uids uids;
    // The UIDs aren't asked for, but taken to be 1, 2, 3 and so on in the order of saving. That
    // holds for an inbox which is still empty, so each call needs a user name that no other has
    // used.
    while (uids.size() < mails.size())
        uids.push_back(static_cast<uint32_t>(uids.size() + 1));
    std::vector<Json> reported;
    for (const auto& [uid, mail] : FetchHeaders(session, "INBOX", uids).mails) {
        const Json record = mail.ToRecord();
        // Other fields of the record are left out, as the text of the whole object is compared
        // with that of ReadMessage, where one more key would make a difference.
        reported.push_back(Json::object{{"header", record["header"]}, {"body", record["body"]}});
    }
    return reported;
}

std::string MakeSentMail() {
    const CMiniComPointerT<Mailwire::OutgoingMail> mail = new Mailwire::OutgoingMail;
    mail->SetFrom("Ann", "ann@example.org");
    mail->AddTo("Jörg", "joerg@example.org");
    mail->AddBcc("", "eve@example.org");
    mail->SetSubject("Grüße");
    mail->SetMessageId("qzt_1@zorvan.local");
    mail->SetReferences("a@x;b@x");
    mail->SetBody("<p>hello</p>");
    mail->AddInlinePart("logo", "image/png", "logo.png", "x", 1);
    mail->AddCalendarPart("", "x", 1);
    mail->AddAttachment("application/pdf", "日本語.pdf", "", 0);
    mail->AddAttachment("image/png", "a long name of words that fill more than one line of a header.png", "",
                        0);
    mail->AddAttachment("image/png", "a name of words that end this line.png", "", 0);
    // Bcc is composed apart and has to come first: there it joins the header, while behind the
    // composed mail it would end up in the body.
    return mail->ComposeBcc() + mail->Compose();
}

// The copy of a sent mail that is read here has to meet the server's copy, part by part.
TEST(MailReading, NumbersAndSizesPartsAsTheServerDoes) {
    const std::string text = Part("text/plain", "hello");
    const std::string html =
        Part("text/html; charset=utf-8\r\nContent-Transfer-Encoding: QUOTED-PRINTABLE", "=C3=BC");
    const std::string image =
        Part("image/png; name=\"a.png\"\r\nContent-ID: <a@b>\r\nContent-Disposition: inline", "x");
    // Numbers follow the nesting: in the sixth mail the outer parts are 1 and 2, the text is 1.1,
    // and html and image are 1.2.1 and 1.2.2. Its boundaries are a, ab and abc, so a reader that
    // compares just the beginning takes "--ab" for the outer one. Others have no type, no content,
    // parts without a header, or an end that is cut off; there, too, the server's reading is the
    // measure.
    const std::vector<std::string> mails = {
        MakeSentMail(),
        "Subject: no type\r\n\r\nhello\r\n",
        "Subject: no content\r\n\r\n",
        html,
        Multipart("a", {text, html, image}),
        Multipart("a", {Multipart("ab", {text, Multipart("abc", {html, image})}), image}),
        Multipart("a", {Part("message/rfc822", "Subject: inner\r\n" + Multipart("b", {text, image})), text}),
        Part("message/rfc822", "Subject: inner\r\n\r\nhello"),
        "Content-Type: multipart/digest; boundary=a\r\n\r\n--a\r\n\r\nSubject: one\r\n\r\nhello\r\n--a--\r\n",
        Multipart("a", {"\r\n", "\r\n\r\n", Part("text/html", "")}),
        "Content-Type: multipart/mixed; boundary=a\r\n\r\nbefore\r\n--a\r\n" + text + "--a\r\n" +
            text, // cut off
        "Content-Type: multipart/related; boundary=a; start=\"<a@b>\"\r\n\r\n--a\r\n" + text + "--a\r\n" +
            html + "--a\r\n" + image + "--a--\r\n",
    };
    const std::vector<Json> reported = ReadFromServer("parts", mails);
    ASSERT_EQ(reported.size(), mails.size());
    for (std::size_t i = 0; i < mails.size(); ++i)
        EXPECT_EQ(Mailwire::ReadMessage(mails[i], false).dump(), reported[i].dump()) << mails[i];
    // The start parameter names <a@b>, the Content-ID of the image, which is the third part. It
    // moves to the front of the children, but keeps the number that it has in the mail.
    EXPECT_EQ(reported.back()["body"]["children"][0]["header"]["partid"].string_value(),
              "3"); // it shows the others
}

TEST(MailReading, KnowsFileNamesHoweverTheyAreWritten) {
    // Six spellings of "ü .pdf": percent-encoded, split into numbered pieces, one encoded word,
    // two of them, plain UTF-8 and a single Latin-1 byte. In the second, filename*1 has no star at
    // its end, so its text is taken as it stands. In the fourth, the blank between the encoded
    // words merely separates them, or the name would be "ü . pdf".
    const std::vector<std::string> mails = {
        Part("application/pdf\r\nContent-Disposition: attachment; filename*=utf-8''%C3%BC%20.pdf", "x"),
        Part("application/pdf\r\nContent-Disposition: attachment; filename*0*=utf-8''%C3%BC; filename*1=\" "
             ".pdf\"",
             "x"),
        Part("application/pdf\r\nContent-Disposition: attachment; filename=\"=?utf-8?B?w7wgLnBkZg==?=\"",
             "x"),
        Part("application/pdf\r\nContent-Disposition: attachment; "
             "filename=\"=?utf-8?B?w7wgLg==?= =?utf-8?B?cGRm?=\"",
             "x"),
        Part("application/pdf\r\nContent-Disposition: attachment; filename=\"\xc3\xbc .pdf\"", "x"),
        Part("application/pdf\r\nContent-Disposition: attachment; filename=\"\xfc .pdf\"", "x"),
    };
    const std::vector<Json> reported = ReadFromServer("names", mails);
    ASSERT_EQ(reported.size(), mails.size());
    for (std::size_t i = 0; i < mails.size(); ++i) {
        for (const Json& mail : {reported[i], Mailwire::ReadMessage(mails[i], false)})
            EXPECT_EQ(mail["body"]["header"]["content-disposition"]["filename"].string_value(), "ü .pdf")
                << mails[i];
    }
}

TEST(MailReading, ReadsAFileNameThatDoesntSayWhatItIsWrittenInAsTheText) {
    // The bytes are windows-1251, but the PDF part doesn't say so; just the text part beside it
    // does. They aren't valid UTF-8 either, so the character set has to come from that neighbour.
    const std::string name = "name=\"\xd0\xce\xc4\xc8\xd2\xc5\xcb\xdf\xcc.pdf\"";
    const std::string mail = Multipart(
        "a", {Part("text/plain; charset=windows-1251", "x"),
              Part("application/pdf; " + name + "\r\nContent-Disposition: attachment; file" + name, "x")});
    for (const Json& read :
         {ReadFromServer("unnamedfiles", {mail}).at(0), Mailwire::ReadMessage(mail, false)}) {
        const Json& header = read["body"]["children"][1]["header"];
        EXPECT_EQ(header["content-type"]["name"].string_value(), "РОДИТЕЛЯМ.pdf");
        EXPECT_EQ(header["content-disposition"]["filename"].string_value(), "РОДИТЕЛЯМ.pdf");
    }
}

// A server ends it at the first blank, so all of the mail is fetched and read here.
TEST(MailReading, TakesNoHalfFileNameFromAServer) {
    const std::string mail = Multipart(
        "a", {Part("text/plain", "x"),
              Part("application/pdf\r\nContent-Disposition: attachment; filename=Invoice 5.pdf", "x")});
    // Unquoted, the name ends at "Invoice" for the server. The null body shows that its report of
    // the parts is dropped, rather than passed on with half a name.
    EXPECT_TRUE(ReadFromServer("blanks", {mail}).at(0)["body"].is_null());
    EXPECT_EQ(
        Mailwire::ReadMessage(mail, false)["body"]["children"][1]["header"]["content-disposition"]["filename"]
            .string_value(),
        "Invoice 5.pdf");
}

TEST(MailReading, NamesAnAttachedMailAfterItsSubject) {
    const std::string inner = "From: a@example.org\r\nSubject: =?utf-8?B?w7w=?=\r\n offer\r\n\r\nhello";
    const std::string file = "\r\nContent-Disposition: attachment; filename=";
    // Without a name the subject serves, decoded and unfolded, with ".eml" added. "a.eml" stays as
    // it is, while "Re. hello" gets the ending, as its dot doesn't begin one that fits.
    const std::pair<std::string, std::string> cases[] = {
        {Part("message/rfc822", inner), "ü offer.eml"},
        {Part("message/rfc822; name=\"a.eml\"", inner), "a.eml"},
        {Part("message/rfc822" + file + "\"Re. hello\"", inner), "Re. hello.eml"},
    };
    std::vector<std::string> mails;
    for (const auto& [mail, name] : cases)
        mails.push_back(mail);
    const std::vector<Json> reported = ReadFromServer("attached", mails);
    ASSERT_EQ(reported.size(), mails.size());
    for (std::size_t i = 0; i < mails.size(); ++i) {
        for (const Json& mail : {reported[i], Mailwire::ReadMessage(mails[i], false)}) {
            const Json& header = mail["body"]["header"];
            // The name may be in either field; that of Content-Disposition goes first, and that of
            // Content-Type is the fallback.
            const std::string& name = header["content-disposition"]["filename"].string_value();
            EXPECT_EQ(name.empty() ? header["content-type"]["name"].string_value() : name, cases[i].second);
        }
    }
}

TEST(MailReading, ReadsBackFileNamesWithBackslashesAndQuotes) {
    // A quoted string writes a backslash as two, so fifty take a hundred signs, more than the 78
    // that a header line should have. The second name ends in a backslash, which would hide the
    // closing quote if it weren't doubled.
    for (const std::string& name : {std::string(50, '\\') + " a b.txt", std::string("a\\b \"c\" \\")}) {
        const CMiniComPointerT<Mailwire::OutgoingMail> mail = new Mailwire::OutgoingMail;
        mail->AddAttachment("application/pdf", name.c_str(), "x", 1);
        const std::string text = mail->Compose();
        // The names have 58 and 9 bytes, so the users are slash58 and slash9, and in each inbox
        // the mail gets UID 1.
        for (const Json& read : {ReadFromServer("slash" + std::to_string(name.size()), {text}).at(0),
                                 Mailwire::ReadMessage(text, false)})
            EXPECT_EQ(read["body"]["children"][1]["header"]["content-disposition"]["filename"].string_value(),
                      name);
    }
}

TEST(MailReading, TakesAPartOfNoKnownTypeForText) {
    // None of the three has the form type/subtype, and MIME has a type that can't be read treated
    // as plain text.
    const std::vector<Json> reported =
        ReadFromServer("types", {Part("text", "x"), Part("", "x"), Part("a/b/c", "x")});
    ASSERT_EQ(reported.size(), 3u);
    for (const Json& mail : reported)
        EXPECT_EQ(mail["body"]["header"]["content-type"]["mime"].string_value(), "text/plain");
}

// A field that can't be understood is left out, so "Date: soon" gives an empty record. Of two
// subjects the first counts, but of From fields all do: ivy@x and eve@y are reported as one joined
// address, which equals neither, and without a Reply-To both become the addresses to answer.
// Addresses that differ just in capitals, such as ivy@x and IVY@x, count as one.
TEST(MailReading, UnderstandsHeaders) {
    const struct {
        // Dates are seconds since 1970 in UTC: 10:00 at +0100 is 09:00, so 20,813 days and 32,400
        // seconds make 1798275600. Blanks between two encoded words are dropped, even where they
        // part the two bytes of one letter, as in "abü".
        const char *line, *record;
    } cases[] = {
        {"Subject: =?utf-8?B?w7w=?=\r\n =?iso-8859-1?Q?=FC_x?= plain", R"({"subject": "üü x plain"})"},
        {"Subject: =?utf-8?B?YQ==?= =?utf-8?B?YsM=?=\r\n =?utf-8?b?vA==?= =?utf-8?Q?_c?= d",
         R"({"subject": "abü c d"})"},
        {"From: =?utf-8?B?YQ==?= =?utf-8?B?Yg==?= <a@x>", R"({"from": {"email": "a@x", "name": "ab"}})"},
        {"Subject: sch\xf6n", R"({"subject": "schön"})"},
        {"subject : one", R"({"subject": "one"})"},
        {"subject: one\nSubject: two", R"({"subject": "one"})"},
        {"From: =?utf-8?q?M=C3=BCller=2C_J?= <m@x>, M@x",
         R"({"from": {"email": "m@x", "name": "Müller, J"}})"},
        // A friend's address beside the stranger's that has passed the server's check.
        {"From: Ivy <ivy@x>, eve@y",
         R"({"from": {"email": "ivy@x, eve@y", "name": "ivy@x, eve@y"}, "replyto": [{"email": "ivy@x", "name": ""}, {"email": "eve@y", "name": ""}]})"},
        {"From: Ivy <ivy@x> <eve@y>\r\nReply-To: a@x",
         R"({"from": {"email": "ivy@x, eve@y", "name": "ivy@x, eve@y"}, "replyto": [{"email": "a@x", "name": ""}]})"},
        {"From: Ivy <ivy@x> eve@y\r\nReply-To: a@x",
         R"({"from": {"email": "ivy@x, eve@y", "name": "ivy@x, eve@y"}, "replyto": [{"email": "a@x", "name": ""}]})"},
        // Whoever checks the sender may look at one line alone, and overlook a field with a blank behind its
        // name.
        {"From: Ivy <ivy@x>\nFrom: Eve <eve@y>\nReply-To: a@x",
         R"({"from": {"email": "ivy@x, eve@y", "name": "ivy@x, eve@y"}, "replyto": [{"email": "a@x", "name": ""}]})"},
        {"From : Ivy <ivy@x>\nFrom: eve@y\nReply-To: a@x",
         R"({"from": {"email": "eve@y, ivy@x", "name": "eve@y, ivy@x"}, "replyto": [{"email": "a@x", "name": ""}]})"},
        {"From: Ivy <ivy@x>\nFrom: Ivy <IVY@x>", R"({"from": {"email": "ivy@x", "name": "Ivy"}})"},
        {"From: Ivy <pets@x> (via pets List)",
         R"({"from": {"email": "pets@x", "name": "Ivy via pets List"}})"},
        {"From: \u200dCh\u00adief\u200c \u200b\u00a0 <a@x>",
         R"({"from": {"email": "a@x", "name": "Chief"}})"},
        {"To: support@bank.example <a@x>, =?utf-8?q?'support=EF=BC=A0bank.example'?= <b@x>, 'C@x.org' "
         "<c@x.org>",
         R"({"to": [{"email": "a@x", "name": ""}, {"email": "b@x", "name": ""}, {"email": "c@x.org", "name": "'C@x.org'"}]})"},
        {"To: support@bank.example Bank <a@x>, \"'ann@x.org' via List\" <list@x>, Cy (c@x.org) <c@x.org>",
         R"({"to": [{"email": "a@x", "name": "support Bank"}, {"email": "list@x", "name": "'ann' via List"}, {"email": "c@x.org", "name": "Cy"}]})"},
        {"To: \u0410da <a@x>, Ann \u0410\u0434\u0430 <b@x>", // an "A" that isn't Latin
         "{\"to\": [{\"email\": \"a@x\", \"name\": \"\"}, {\"email\": \"b@x\", \"name\": \"Ann "
         "\u0410\u0434\u0430\"}]}"},
        {"To: \u0410\u0501\u0430 <a@x>", R"({"to": [{"email": "a@x", "name": ""}]})"},
        {"To: \u0412\u0435\u0440\u0430 <a@x>", // a name of such letters alone
         "{\"to\": [{\"email\": \"a@x\", \"name\": \"\u0412\u0435\u0440\u0430\"}]}"},
        // Whole words of such letters, one of another alphabet, and what nobody sees; but no company's
        // capitals.
        {"To: \u0410\u0501\u0430 Lee <a@x>, B\u0585b <b@x>, Ad\u2063a Le\ufe00e <c@x>, \u041c\u0422\u0421 "
         "Bank <d@x>",
         "{\"to\": [{\"email\": \"a@x\", \"name\": \"\"}, {\"email\": \"b@x\", \"name\": \"\"}, "
         "{\"email\": \"c@x\", \"name\": \"Ada Lee\"}, {\"email\": \"d@x\", \"name\": "
         "\"\u041c\u0422\u0421 Bank\"}]}"},
        {"To: Y\u0131ld\u0131z <a@x>, S\u00f8ren \u00c6bel <b@x>, ada@bank\ua4f8example <c@x>",
         "{\"to\": [{\"email\": \"a@x\", \"name\": \"Y\u0131ld\u0131z\"}, {\"email\": \"b@x\", \"name\": "
         "\"S\u00f8ren \u00c6bel\"}, {\"email\": \"c@x\", \"name\": \"\"}]}"},
        {"To: ada@bank\u2024example <a@x>, \U0001d5a0\U0001d5bd\uff41 <b@x>", // signs that only look plain
         R"({"to": [{"email": "a@x", "name": ""}, {"email": "b@x", "name": "Ada"}]})"},
        // What stands before the last "@" is shown for who has no name.
        {"From: <\"ada@bank.example\"@x.example>",
         R"({"from": {"email": "\"ada@bank.example\"@x.example", "name": "x.example"}})"},
        {"To: info@b\u0430nk.example, a@\u4f8b.example, a@\u043f\u0440.\u0440\u0444", // Cyrillic, Han
         "{\"to\": [{\"email\": \"info@xn--bnk-6cd.example\", \"name\": \"\"}, "
         "{\"email\": \"a@\u4f8b.example\", \"name\": \"\"}, "
         "{\"email\": \"a@\u043f\u0440.\u0440\u0444\", \"name\": \"\"}]}"},
        // Before the "@", too: a letter among Latin ones, but no name of such letters alone.
        {"From: \u0430nn@x", "{\"from\": {\"email\": \"\ufffdnn@x\", \"name\": \"\"}}"},
        {"To: \u0430.smith@b\u0430nk.example, J\u00fcrgen.Yıldız@x, \u0432\u0435\u0440\u0430@x, "
         "\u043c\u0438\u0440IT@x, \u03b1\u03bd\u03bd\u03b1@x, \u5f20wei@x",
         "{\"to\": [{\"email\": \"\ufffd.smith@xn--bnk-6cd.example\", \"name\": \"\"}, "
         "{\"email\": \"J\u00fcrgen.Yıldız@x\", \"name\": \"\"}, "
         "{\"email\": \"\u0432\u0435\u0440\u0430@x\", \"name\": \"\"}, "
         "{\"email\": \"\u043c\u0438\u0440IT@x\", \"name\": \"\"}, "
         "{\"email\": \"\u03b1\u03bd\u03bd\u03b1@x\", \"name\": \"\"}, "
         "{\"email\": \"\u5f20wei@x\", \"name\": \"\"}]}"},
        {"To: J\u00fcrgen", "{\"to\": [{\"email\": \"J\u00fcrgen\", \"name\": \"\"}]}"}, // without a host
        // It is the sender's, or the person's own server would complete it to a colleague's.
        {"From: Kim <kim@evil.example>\r\nReply-To: kim",
         R"({"from": {"email": "kim@evil.example", "name": "Kim"}, "replyto": [{"email": "kim@evil.example", "name": ""}]})"},
        // Pasted with what nobody sees; but a sender's address is compared with those of friends.
        {"Reply-To: <\u202aann@x.example\u202c>, bob@x.example\u200b",
         R"({"replyto": [{"email": "ann@x.example", "name": ""}, {"email": "bob@x.example", "name": ""}]})"},
        {"From: ann@x.example\u200b", "{\"from\": {\"email\": \"ann@x.example\ufffd\", \"name\": \"\"}}"},
        {"To: a@b\u200bank.example, a@\uff42ank.example, \u202egro.knab@a@x.example",
         "{\"to\": [{\"email\": \"a@b\ufffdank.example\", \"name\": \"\"}, "
         "{\"email\": \"a@\ufffdank.example\", \"name\": \"\"}, "
         "{\"email\": \"gro.knab@a@x.example\", \"name\": \"x.example\"}]}"},
        {"From: می\u200cخواهم <a@x>", "{\"from\": {\"email\": \"a@x\", \"name\": \"می\u200cخواهم\"}}"},
        {"To: \"Miller, \\\"Jo\\\"\" <jo@x>", R"({"to": [{"email": "jo@x", "name": "Miller, \"Jo\""}]})"},
        // Half a sign of undeclared Chinese may be a backslash, as which whoever checks the sender reads it.
        {"From: \"\xd6\xd0\xce\xc4\x81\\\" <ada@bank.example> \" <eve@x>",
         R"({"from": {"email": "eve@x", "name": "中文�\" <ada>"}})"},
        {"To: \xd6\xd0\xce\xc4 <a@x>, \"\xce\xc4\xd6\xd0\" <b@x>",
         R"({"to": [{"email": "a@x", "name": "中文"}, {"email": "b@x", "name": "文中"}]})"},
        // A name that could be Western is written as the other fields are.
        {"From: \xd5\xc5\xe6\xc3 <a@x>\r\nTo: \"\xcc\xd5\x86\xb4\" <b@x>, 陶喆 <c@x>\r\nSubject: "
         "\xc7\xeb\xbc\xd9\xc9\xea\xc7\xeb",
         "{\"from\": {\"email\": \"a@x\", \"name\": \"张婷\"}, \"subject\": \"请假申请\", "
         "\"to\": [{\"email\": \"b@x\", \"name\": \"陶喆\"}, {\"email\": \"c@x\", \"name\": \"陶喆\"}]}"},
        // So is one that could be in UTF-8, but none that is.
        {"From: \xd2\xa6\xd4\xb6 <a@x>\r\nTo: Søren Jürgens <b@x>, Ирина Соколова <c@x>\r\nSubject: "
         "\xc7\xeb\xbc\xd9\xc9\xea\xc7\xeb",
         "{\"from\": {\"email\": \"a@x\", \"name\": \"姚远\"}, \"subject\": \"请假申请\", \"to\": "
         "[{\"email\": \"b@x\", \"name\": \"Søren Jürgens\"}, {\"email\": \"c@x\", \"name\": \"Ирина "
         "Соколова\"}]}"},
        {"To: undisclosed-recipients:;", R"({"to": []})"},
        {"Cc: Team: a@x, B <b@x>; c@x",
         R"({"cc": [{"email": "a@x", "name": ""}, {"email": "b@x", "name": "B"}, {"email": "c@x", "name": ""}]})"},
        {"From: ann@x: eve@y;", R"({"from": {"email": "eve@y", "name": ""}})"}, // a group called so
        {"From: ann@x: Ann", R"({"from": {"email": "ann@x", "name": ""}})"},
        {"Message-ID:  <a@x> ", R"({"message-id": "a@x"})"},
        {"References: <a@x>\r\n\t<b@x>junk<c", R"({"references": ["a@x", "b@x"]})"},
        {"Date: Sat, 26 Dec 2026 10:00:00 +0100", R"({"date": 1798275600})"},
        {"Date: soon", "{}"},
        {"X-Zorvan-Guid: qzt_1", R"({"x-zorvan-guid": "qzt_1"})"},
    };
    // This compares text, so a record in the table needs its keys in alphabetical order and the
    // spacing of dump(), and a field that wasn't expected fails the case, too.
    for (const auto& [line, record] : cases)
        EXPECT_EQ(Mailwire::ReadHeader(line).dump(), record) << line;
}

// A school's old web site says it only of its newsletter's text.
TEST(MailReading, ReadsAHeaderThatDoesntSayWhatItIsWrittenInAsTheText) {
    // The text brings its own Content-Type and is put right behind the header, so that both make
    // one mail. The header must therefore not end in a line break, or the type would land in the
    // body.
    struct Case {
        std::string header, text, name, subject;
    };
    // Undeclared bytes are read in the text's character set: DE is Ş in iso-8859-9. In a
    // multipart, a text part that names a set decides, even behind one that doesn't. "Şule" in
    // UTF-8 stays under windows-1254, but D2 A6 D4 B6, which would be valid UTF-8 as well, follows
    // gb2312. What is declared isn't always taken at its word: under iso-8859-1, C7 EB BC D9 still
    // becomes Chinese, and 80, a control code in iso-8859-15, is read as the euro sign of the
    // Windows sets.
    const Case cases[] = {
        {"From: \xdeule <a@x>\r\nSubject: Ocak ay\xfd", Part("text/html; charset=iso-8859-9", "x"), "Şule",
         "Ocak ayı"},
        {"From: \xc8\xf0\xe8\xed\xe0 <a@x>\r\nSubject: \xd0\xce\xc4\xc8\xd2\xc5\xcb\xdf\xcc",
         Multipart("a", {Part("text/plain; charset=windows-1251", "x"), Part("image/png", "x")}), "Ирина",
         "РОДИТЕЛЯМ"},
        {"From: \xfeule <a@x>\r\nSubject: \xfd",
         Multipart("a", {Part("text/plain", "x"), Part("text/html; charset=windows-1254", "x")}), "şule",
         "ı"},
        {"From: Şule <a@x>\r\nSubject: \xdeule", Part("text/plain; charset=windows-1254", "x"), "Şule",
         "Şule"},
        {"From: \xd2\xa6\xd4\xb6 <a@x>\r\nSubject: \xc7\xeb\xbc\xd9", Part("text/plain; charset=gb2312", "x"),
         "姚远", "请假"},
        {"From: Ann <a@x>\r\nSubject: \xc7\xeb\xbc\xd9", Part("text/plain; charset=iso-8859-1", "x"), "Ann",
         "请假"},
        {"From: \xc9lodie <a@x>\r\nSubject: 5 \x80", Part("text/plain; charset=iso-8859-15", "x"), "Élodie",
         "5 €"},
        {"From: \xc1\xed\xed\xe1 <a@x>\r\nSubject: \xd0\xdc\xf3\xf7\xe1 \x96 5 \x80",
         Part("text/plain; charset=iso-8859-7", "x"), "Αννα", "Πάσχα – 5 €"},
        {"From: \xb3\xaf\xa4\x6a\xa4\xe5 <a@x>\r\nSubject: \xbd\xd0\xb4\xda\xb3\xe6\xbb\x50\xb3\xf8\xbb\xf9",
         Part("text/plain; charset=big5", "x"), "陳大文", "請款單與報價"},
        {"From: \x83\x7d\x83\x8a <a@x>\r\nSubject: \x8c\xa9\x90\xcf\x95\x5c\x82\xcc\x91\x97\x95\x74",
         Part("text/plain; charset=shift_jis", "x"), "マリ", "見積表の送付"},
        // Before a quotation mark, half a sign may be a backslash, and a letter of a large computer's set any
        // other sign.
        {"From: \"\x95\\\" <ada@bank.example> \" <a@x>", Part("text/plain; charset=shift_jis", "x"),
         "•\" <ada>", ""},
        {"From: \xb5 <a@x>", Part("text/plain; charset=ibm-273", "x"), "µ", ""},
    };
    std::vector<std::string> mails;
    for (const Case& mail : cases)
        mails.push_back(mail.header + "\r\n" + mail.text);
    const std::vector<Json> reported = ReadFromServer("unnamed", mails);
    ASSERT_EQ(reported.size(), mails.size());
    for (std::size_t i = 0; i < mails.size(); ++i) {
        for (const Json& mail : {reported[i], Mailwire::ReadMessage(mails[i], false)}) {
            EXPECT_EQ(mail["header"]["from"]["email"].string_value(), "a@x") << i;
            EXPECT_EQ(mail["header"]["from"]["name"].string_value(), cases[i].name);
            EXPECT_EQ(mail["header"]["subject"].string_value(), cases[i].subject);
        }
    }
}

TEST(MailReading, TakesNoSenderFromHalfAField) {
    const std::string blanks(300'000, ' ');
    std::string repeated;
    for (int i = 0; i < 10'000; ++i)
        repeated += ", ada@bank.example";
    for (const std::string& more : {blanks, ", " + blanks, "\nFrom: " + blanks, repeated + ", "})
        EXPECT_EQ(Mailwire::ReadHeader("From: ada@bank.example" + more + "<eve@x>").dump(), "{}")
            << more.substr(0, 10);
}

// Which would hold up all mail that comes after it.
TEST(MailReading, EndsInTimeWithNamesFullOfAtSigns) {
    // At 250,000 bytes, "a@" gives some 125,000 at signs; if each started a search through the
    // rest of the name, that would be more than 15 billion steps. The second makes whole addresses
    // one after another, and the third puts a joiner behind each letter, which can't simply be cut
    // out, as a Persian name keeps it.
    for (const char* part : {"a@", "a@b.c ", "a\u200c"}) {
        std::string line = "From: \"";
        while (line.size() < 250'000)
            line += part;
        // Processor time is measured, so that waiting for other programs on a busy machine doesn't
        // count.
        const std::clock_t start = std::clock();
        EXPECT_EQ(Mailwire::ReadHeader(line + "\" <a@x>")["from"]["email"], "a@x");
        EXPECT_LT(std::clock() - start, ProcessorTime(2)) << part;
    }
}

} // namespace
