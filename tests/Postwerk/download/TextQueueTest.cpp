/*
 * Follows the text of a mail from the server into the store, the page shown, the quotation and the
 * full-text index. Accounts sync against a Dovecot server, directly or through a proxy that spoils
 * or refuses certain commands, and the tests wait until the stored text is no longer empty, for an
 * empty one counts as not fetched yet. Where the order of the downloads matters, IndexDiary takes
 * the place of the index in the service table. It has to be there before the account's service is
 * created, and the real entry is put back right afterwards, since the table is shared by all
 * tests.
 */
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailAttachmentManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/protocol/EMailUtils.h"
#include "Postwerk/email/send/draft/CarriedFiles.h"
#include "Postwerk/email/send/reply/EMailEditContent.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/email/sync/download/EMailTextRequestQueue.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/download/Downloads.h"
#include "tests/mailwire/servers/Proxy.h"
#include "tests/mailwire/servers/RefusingProxy.h"
#include "tests/support/SignedBlock.h"

#include <boost/algorithm/string/replace.hpp>
#include <gmock/gmock.h>

using namespace Varnu;
using namespace Varnu::PluginNS;
using testing::AllOf;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using ZQ::Testing::WaitFor;

namespace {

// Stands in the place of the full-text index, which gets every text in the order of their arrival.
class IndexDiary : public CEMailFullTextSearchDatabase {
public:
    using CEMailFullTextSearchDatabase::CEMailFullTextSearchDatabase;

    // The index gets ids as decimal text. The lock is needed because the program adds texts while
    // the test waits in Take.
    void AddItem(const std::string& mailId, const std::string&) override {
        const std::lock_guard lock(m_mutex);
        m_mails.push_back(std::stoi(mailId));
    }
    // Hands over the ids noted so far and empties the diary, so that the next call sees later
    // arrivals alone. After a timeout there are fewer than count, and when more have come, all of
    // them are returned. The lock is released between two looks, or AddItem could never add what
    // is awaited.
    std::vector<int> Take(std::size_t count) {
        WaitFor([&] {
            const std::lock_guard lock(m_mutex);
            return m_mails.size() >= count;
        });
        const std::lock_guard lock(m_mutex);
        return std::exchange(m_mails, {});
    }

    // The remaining functions do nothing, so just the texts leave a trace in the diary, and a
    // search through it would get no answer.
    void AddItemSubject(const std::string&, const boost::shared_ptr<FullTextContext_t>&) override {}
    void Query(const conditions_t&, int, const result_callback_t&, const names_t&) override {}
    void DeleteItem(const std::vector<std::string>&) override {}
    void CatchUp() override {}
    void Stop() override {}

private:
    std::mutex m_mutex;
    std::vector<int> m_mails;
};

} // namespace

// Returns the id of the first mail found, or 0 when the time is up. The query is repeated at each
// look, since the text may enter the index after the first one.
int FindInIndex(const SyncedAccount& account, const std::string& word) {
    // The callback shares ownership of the result, so an answer that comes after the function has
    // returned still has a place to write to.
    const auto found = std::make_shared<std::atomic<int>>(0);
    WaitFor([&] {
        account.Services().EMailFullTextSearchDatabase()->Query({{"keyword", word}}, 1,
                                                                [found](const auto& ids) {
                                                                    if (!ids.empty())
                                                                        *found = std::stoi(ids.front());
                                                                });
        return *found != 0;
    });
    return *found;
}

TEST(TextQueue, BodiesArriveDecodedAndCanBeFound) {
    // In this charset, FC is ü and DF is ß, so the body below reads Grüße once both codings are
    // undone.
    const std::string latin = "Content-Type: text/plain; charset=iso-8859-1\r\n"
                              "Content-Transfer-Encoding: quoted-printable\r\n";
    SyncedAccount me(SharedServer(), "texts@example.org",
                     {SimpleMail("plain", "a < b\r\nsecond zebra"), SimpleMail("latin", "Gr=FC=DFe", latin),
                      SimpleMail("html", "<p>bold <b>move</b></p>", "Content-Type: text/html\r\n"),
                      "From: ann@example.org\r\nSubject: empty\r\nMessage-ID: <empty@example.org>\r\n\r\n"});
    // Plain text is stored as HTML: the sign < is escaped, and the line break becomes a tag.
    EXPECT_THAT(WaitForText(me, me.MailId("plain")), HasSubstr("&lt;"));
    EXPECT_THAT(WaitForText(me, me.MailId("plain")), HasSubstr("<br"));
    EXPECT_THAT(WaitForText(me, me.MailId("latin")), HasSubstr("Grüße"));
    EXPECT_THAT(WaitForText(me, me.MailId("html")), HasSubstr("<b>move</b>"));
    EXPECT_NE(WaitForText(me, me.MailId("empty")), "") << "or it would be asked for again and again";

    // The word stands in the second line of the body, so the index must have got the whole text
    // and not just its beginning.
    EXPECT_EQ(FindInIndex(me, "zebra"), me.MailId("plain"));
}

TEST(TextQueue, AnEndlessTextKeepsNoOtherAccountWaiting) {
    std::string endless;
    // A line has 26 bytes, so 192,308 of them make 5,000,008 bytes.
    while (endless.size() < 5'000'000)
        endless += "<p>Some <b>words</b></p>\r\n";
    const SyncedAccount flooded(SharedServer(), "flooded@example.org",
                                {SimpleMail("endless", endless, "Content-Type: text/html\r\n")});
    // This account is created after the flooded one, so its short text is asked for while the long
    // one may already be on its way.
    const SyncedAccount other(SharedServer(), "other@example.org", {SimpleMail("short", "Hello")});
    EXPECT_THAT(WaitForText(other, other.MailId("short")), HasSubstr("Hello"));
    const int endlessId = flooded.MailId("endless");
    // Shows that the short text has overtaken the long one. Had the long one been complete by now,
    // the test would say nothing about waiting.
    EXPECT_TRUE(flooded.Services().EMailDatabaseManager()->GetEMailTextPart(endlessId)->m_text.empty());
    EXPECT_THAT(WaitForText(flooded, endlessId), HasSubstr("<b>words</b>"));
}

// The texts are the parts 1 and 3.
static const std::string kPhotoBetweenTexts =
    SimpleMail("photo",
               "--b\r\nContent-Type: text/plain\r\n\r\nthe first\r\n"
               "--b\r\nContent-Type: image/png\r\nContent-Disposition: inline\r\n\r\nPNG\r\n"
               "--b\r\nContent-Type: text/plain; charset=iso-8859-1\r\n"
               "Content-Transfer-Encoding: quoted-printable\r\n\r\na gir=E4ffe\r\n--b--",
               "MIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=b\r\n");

TEST(TextQueue, ATextThatTheServerRefusesKeepsNoOtherAway) {
    // Without TLS, the proxy can read the commands and change them.
    const Dovecot imap{{.settings = "ssl = no"}};
    imap.Save("half@example.org", "INBOX", kPhotoBetweenTexts);
    // The server can't make sense of the changed section name and refuses the command. Part 1 is
    // asked for under its own name and passes through untouched.
    const Proxy proxy(imap.GetPort(), nullptr, [](std::string& command) {
        for (const char* part : {"PEEK[3]", "PEEK[]"}) // nor can it be cut out of the whole mail
            boost::replace_all(command, part, "PEEK[none]");
    });
    const ServerAccount me(
        EMailDomainInfo{"", "127.0.0.1:" + std::to_string(proxy.GetPort()), "127.0.0.1:1", "", "", ""},
        "half@example.org");
    std::string text;
    // The list of ids is empty until the sync has stored the mail, and then holds this one mail,
    // so the loop leaves its text in the variable.
    EXPECT_TRUE(WaitFor([&] {
        for (const int id : me->AppRes()->EMailDatabaseManager()->GetAllEMailIds())
            text = me->AppRes()->EMailDatabaseManager()->GetEMailTextPart(id)->m_text;
        return !text.empty();
    }));
    // The notice is looked up in the language of the program, so the test doesn't depend on
    // English.
    const std::string missing = CCodecConvertHelper::UnicodeToUtf8(
        LangUtils::GetMText("The server doesn't hand over this part of the text."));
    // The place of the refused part 3 is kept: first text, picture, then the notice where the
    // second text would stand.
    EXPECT_THAT(text, ContainsRegex("the first.*<img.*" + missing));
}

TEST(TextQueue, ATextBehindAPictureIsQuotedAndFoundWithTheFirst) {
    SyncedAccount me(SharedServer(), "further@example.org", {kPhotoBetweenTexts});
    const int id = me.MailId("photo");
    // The result isn't needed, but the quotation and the index can be examined only when the text
    // is here.
    WaitForText(me, id);
    EXPECT_THAT(CEMailEditContent::GetQuotableText(*MailOf(me, id)),
                ContainsRegex("the first.*<img.*a giräffe"));
    // The word comes from part 3, where ä is coded as =E4, so the second text has to be decoded
    // with its own charset before it is indexed.
    EXPECT_EQ(FindInIndex(me, "giräffe"), id);
}

// A phone's photos couldn't be saved together when it had written its line below them.
TEST(TextQueue, APhotoBetweenTextsIsAFileTooUnlikeAPagesLogo) {
    SyncedAccount me(SharedServer(), "photos@example.org",
                     {kPhotoBetweenTexts,
                      SimpleMail("logo",
                                 "--b\r\nContent-Type: text/html\r\n\r\n<img src=\"cid:logo@x\">\r\n"
                                 "--b\r\nContent-Type: image/png\r\nContent-Disposition: inline\r\n"
                                 "Content-ID: <logo@x>\r\n\r\nPNG\r\n"
                                 "--b\r\nContent-Type: text/plain\r\n\r\nfrom a list\r\n--b--",
                                 "MIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=b\r\n")});
    // In the first mail no page refers to the picture, so it counts as one file. In the second the
    // HTML shows it by its Content-ID, so it counts as none.
    for (const auto& [name, count] : {std::pair("photo", 1), {"logo", 0}}) {
        const int id = me.MailId(name);
        EXPECT_THAT(WaitForText(me, id), HasSubstr("<img")) << name;
        const auto mail = MailOf(me, id);
        email_part_list_t files;
        mail->GetAttachmentPartList(files);
        // The list and the count are obtained separately and have to agree.
        EXPECT_EQ(std::ssize(files), count) << name;
        EXPECT_EQ(mail->GetAttachmentCount(), count) << name;
        EXPECT_THAT(CarriedFiles(*mail), IsEmpty()) << name; // a forward has it in its text
    }
    // This list covers the whole account: of the two pictures, just the photo may be in it.
    EXPECT_EQ(me.Services().EMailDatabaseManager()->QueryPartListForShow(10, {}).size(), 1);
}

// In what an earlier version has stored, it only had its place in the text.
TEST(TextQueue, AnImageThatNoPageShowsIsAFileThatIsForwarded) {
    // The type is replaced by one that no page shows, and the rest of the mail stays as it was,
    // with the image still marked as inline.
    SyncedAccount me(SharedServer(), "raw@example.org",
                     {boost::replace_all_copy(kPhotoBetweenTexts, "image/png", "image/x-adobe-dng")});
    const int id = me.MailId("photo");
    WaitForText(me, id);
    // The first round stores the mark of today, 0, the second the mark that older data has, 1.
    for (const bool isOld : {false, true}) {
        me.Services().EMailSyncToDbLoop()->AsyncUpdateAttachment(EMailPartGenerateKey(id, "2"), isOld);
        // The update is written asynchronously. Without the wait, the check could still see the
        // mark of the round before.
        ASSERT_TRUE(WaitFor([&] {
            EMailNS::CEMailAttachmentPartBean row;
            return MailOf(me, id)->GetEMailPartById("2")->GetRawBeanInfo(row) && row.m_inline == int(isOld);
        }));
        // The file has to go along with a forward whichever mark is stored, as the text can't show
        // it.
        EXPECT_EQ(CarriedFiles(*MailOf(me, id)).size(), 1) << isOld;
    }
}

TEST(TextQueue, ThePlainTextStandsInForHtmlThatShowsNothing) {
    // Makes a mail that offers the same message in two forms, plain text first and HTML last,
    // which is the order that puts the preferred form at the end.
    const auto mail = [](const std::string& name, const std::string& html,
                         const std::string& plain = "an okapi\r\n & more") {
        return SimpleMail(name,
                          "--b\r\nContent-Type: text/plain\r\n\r\n" + plain +
                              "\r\n--b\r\nContent-Type: text/html\r\n\r\n" + html + "\r\n--b--",
                          "MIME-Version: 1.0\r\nContent-Type: multipart/alternative; boundary=b\r\n");
    };
    SyncedAccount me(
        SharedServer(), "forms@example.org",
        {mail("nothing", ""),
         mail("blank", "<html><head><title>Mail</title></head><body><p>&nbsp;<br></body></html>"),
         mail("words", "<b>a tapir</b>"), mail("picture", "<img src=\"https://example.org/a.png\">"),
         mail("number", "<ol start=9000><li></ol>"),
         mail("pattern", "<style>.x{background-color:#000}</style><table><tr><td class=x></table>"),
         mail("bar", "<p style='border:9px solid'></p>"),
         mail("drawing", "<svg><text y=20>a tapir</text></svg>"), mail("field", "<input value='a tapir'>"),
         mail("for one program", "<!--[if mso]>a tapir<![endif]-->"),
         mail("only a file", "<style>p{margin:0}</style><p class=a><o:p>&nbsp;</o:p></p>", "\r\n")});
    // The warning is expected when the HTML holds something that another program might show, while
    // nothing of it can be seen here.
    const std::string warning = CCodecConvertHelper::UnicodeToUtf8(
        LangUtils::GetMText("Other programs may show something else than this plain text:"));
    for (const char* name : {"nothing", "blank"}) {
        const int id = me.MailId(name);
        // The HTML has no content at all, or a title and blanks. The plain text takes its place
        // with its line break as a tag and the & escaped, and there is nothing to warn of.
        EXPECT_THAT(WaitForText(me, id), AllOf(HasSubstr("an okapi<br> &amp; more"), Not(HasSubstr(warning))))
            << name;
        EXPECT_THAT(CEMailEditContent::GetQuotableText(*MailOf(me, id)), HasSubstr("okapi")) << name;
        // The summary may be stored later than the text, so it gets a wait of its own.
        EXPECT_TRUE(WaitFor([&] { return MailOf(me, id)->GetSummary().starts_with("an okapi"); })) << name;
        EXPECT_EQ(MailOf(me, id)->GetAttachmentCount(), 0) << name;
    }
    for (const char* name : {"drawing", "field", "for one program"}) // of which nothing is shown here
        EXPECT_THAT(WaitForText(me, me.MailId(name)), HasSubstr(warning + "<br>an okapi")) << name;
    // Its plain form is a blank line, so there is no other text that a warning could introduce.
    EXPECT_THAT(WaitForText(me, me.MailId("only a file")), Not(HasSubstr(warning)));
    // All of these show something, though some without a single letter: a list number, a coloured
    // cell, a border. So the HTML stays, and the plain text must not appear.
    for (const char* name : {"words", "picture", "number", "pattern", "bar"})
        EXPECT_THAT(WaitForText(me, me.MailId(name)), Not(HasSubstr("okapi"))) << name;
    EXPECT_NE(FindInIndex(me, "okapi"), 0);
}

// The virus scanner's notice was shown, and the message was a file below it.
TEST(TextQueue, AMessageAboveANoticeInHtmlIsReadWithIt) {
    // The plain text is the same in each mail. What the HTML says and shows decides whether it is
    // another form of that text or a message of its own.
    const auto mail = [](const std::string& name, const std::string& html) {
        return SimpleMail(
            name,
            "--b\r\nContent-Type: text/plain\r\n\r\nThe okapi arrives at 22:30 by the last train, see "
            "https://example.org/a\r\n--b\r\nContent-Type: text/html\r\n\r\n" +
                html + "\r\n--b--",
            "MIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=b\r\n");
    };
    SyncedAccount me(
        SharedServer(), "notice@example.org",
        {mail("notice", "<p>No virus was found in this mail at 22:30.</p>"),
         // A stranger's text stood there without the company's warning, which it repeats unseen.
         mail("unseen",
              "<p>No virus</p><p style='color:#fff'>The okapi arrives at 22:30 by the last train, see</p>"),
         mail("two forms", "<p>The <b>okapi</b> arrives at 22:30 by the last train, <a "
                           "href='https://example.org/a'>see</a></p>")});
    // The notice shares a few words with the message, such as the time, which must not make it a
    // second form of it. The unseen text repeats nearly the whole sentence, but in white, so it
    // doesn't count as shown either. The last HTML shows the same sentence openly and replaces the
    // plain text.
    for (const char* name : {"notice", "unseen", "two forms"}) {
        // The comparison with a std::string compares the characters. Two plain pointers would be
        // compared by address.
        const bool isNotice = name != std::string("two forms");
        const std::string text = WaitForText(me, me.MailId(name));
        EXPECT_THAT(text, HasSubstr("okapi")) << name;
        // In the HTML form the address stands in the link and the word "see" is followed by a tag,
        // so this sequence betrays the plain text.
        EXPECT_EQ(text.find("see https:") != text.npos, isNotice) << name; // the plain form
        EXPECT_EQ(text.find("No virus") != text.npos, isNotice) << name;
        EXPECT_EQ(MailOf(me, me.MailId(name))->GetAttachmentCount(), 0) << name;
    }
}

TEST(TextQueue, AMailThatWasSignedInOneBlockHasItsTextAndItsFiles) {
    // Wraps a complete mail body, with its own headers and two parts, in one signed block. From
    // outside, the mail consists of a single file.
    const auto sign = [](const std::string& file) {
        return SignedBlock("Content-Type: multipart/mixed; boundary=b\r\n\r\n"
                           "--b\r\nContent-Type: text/plain\r\n\r\na quokka\r\n"
                           "--b\r\nContent-Type: application/pdf; name=offer.pdf\r\n\r\n" +
                           file + "\r\n--b--\r\n");
    };
    const std::string block = sign("PDF");
    const auto mail = [](const std::string& name, const std::string& type, const std::string& text) {
        return SimpleMail(name, text,
                          "MIME-Version: 1.0\r\nContent-Type: application/" + type +
                              "; name=smime.p7m\r\nContent-Transfer-Encoding: base64\r\n");
    };
    // The same block comes with the current type, with the older x- type and cut off after 100
    // characters. The large one holds a file of 12,000,000 bytes. The last has an intact block
    // too, but its header calls it enveloped, and that label alone makes the difference.
    SyncedAccount me(SharedServer(), "signed@example.org",
                     {mail("signed", "pkcs7-mime; smime-type=signed-data", block),
                      mail("old", "x-pkcs7-mime", block),
                      mail("large", "pkcs7-mime", sign(std::string(12'000'000, 'x'))),
                      mail("damaged", "pkcs7-mime", block.substr(0, 100)),
                      mail("enciphered", "pkcs7-mime; smime-type=enveloped-data", block)});
    for (const char* name : {"signed", "old", "large"}) {
        const int id = me.MailId(name);
        EXPECT_EQ(WaitForText(me, id), "a quokka") << name;
        ASSERT_EQ(MailOf(me, id)->GetAttachmentCount(), 1) << name;
        // The ids continue inside the block: the block is part 1, and the file is the second part
        // of the multipart in it, thus 1.1.2.
        EXPECT_EQ(MailOf(me, id)->GetEMailPartById("1.1.2")->GetFileName(), "offer.pdf") << name;
    }
    // When the block can't be opened, it stays a file under its own name, so the person can still
    // save it.
    for (const char* name : {"damaged", "enciphered"})
        EXPECT_EQ(MailOf(me, me.MailId(name))->GetEMailPartById("1")->GetFileName(), "smime.p7m") << name;
}

TEST(TextQueue, APictureThatTheTextShowsIsNoAttachmentAndArrivesWhenThePageAsks) {
    const std::string picture = EveryByte(3000);
    SyncedAccount me(SharedServer(), "inline@example.org",
                     {SimpleMail("related",
                                 "--b\r\nContent-Type: text/html\r\n\r\n<img src=\"cid:logo@x\">\r\n"
                                 "--b\r\nContent-Type: image/png; name=logo.png\r\nContent-ID: <logo@x>\r\n"
                                 "Content-Transfer-Encoding: base64\r\n\r\n" +
                                     Base64(picture) + "--b--",
                                 "MIME-Version: 1.0\r\nContent-Type: multipart/related; boundary=b\r\n")});
    const int id = me.MailId("related");
    const std::string text = WaitForText(me, id);
    const auto part = MailOf(me, id)->GetEMailPartById("2");
    EXPECT_FALSE(part->IsAttachmentPart());
    // The page names the picture by its local path and no longer by its Content-ID, so that the
    // page's request leads straight to the stored file.
    ASSERT_THAT(text, HasSubstr("cid:" + part->GetLocalPath()));

    const Arrivals arrivals(me);
    // The first request finds nothing, but it starts the download, as nothing else here asks for
    // the part. Arrivals therefore has to be subscribed before it.
    EXPECT_FALSE(me.Services().EMailAttachmentManager()->GetItem(part->GetLocalPath()));
    ASSERT_TRUE(arrivals.WaitFor(1));
    const auto item = me.Services().EMailAttachmentManager()->GetItem(part->GetLocalPath());
    ASSERT_TRUE(item);
    // The buffer is one byte longer than the picture. If too much had been stored, Read would fill
    // that byte too, and the comparison would fail.
    std::string bytes(picture.size() + 1, 0);
    bytes.resize(item->content->Read(bytes.data(), static_cast<int>(bytes.size())));
    EXPECT_EQ(bytes, picture);
}

TEST(TextQueue, WhatSomebodyWaitsForComesWhenTheServerIsWellAgain) {
    const Dovecot imap{{.settings = "ssl = no"}};
    imap.Save("patient@example.org", "INBOX", SimpleMail("mail", "a zebra"));
    // Both variables are declared before the proxy, whose callback refers to them, so they outlive
    // it. They are atomic because the proxy uses them while the test runs.
    std::atomic<bool> isUnwell = true;
    std::atomic<int> refusals = 0;
    const RefusingProxy proxy(imap.GetPort(), "NO [THROTTLED] Slow down", [&](const std::string& command) {
        // The increment comes last, so it counts just the fetches of the text that are refused,
        // and its result, being above 0, makes the proxy refuse.
        return isUnwell && command.find("BODY.PEEK[1]") != command.npos && ++refusals;
    });
    EMailDomainInfo servers;
    servers.imapAddress = "127.0.0.1:" + std::to_string(proxy.GetPort());
    const ServerAccount account(servers, "patient@example.org");
    ASSERT_TRUE(WaitFor([&] { return refusals > 0; })); // the program fetches it, and now somebody opens it
    const auto queue = account->AppRes()->EMailTextRequestQueue();
    // Mail 1 is the only one in this account. From here on a person waits for it, besides the
    // program's own fetch.
    queue->Push(1, 0);
    constexpr int kPatienceOfTheMailLayer = 4;
    // The server recovers after four refusals, so a first repetition alone isn't enough to get the
    // text.
    ASSERT_TRUE(WaitFor([&] { return refusals >= kPatienceOfTheMailLayer; }));
    isUnwell = false;
    // Nothing is pushed again, so the queue itself has to keep the request until the server
    // answers.
    EXPECT_TRUE(WaitFor([&] {
        return !account->AppRes()->EMailInfoManager()->GetEMail(1)->GetTextPart()->GetText().empty();
    }));
    // A server that asks for patience hasn't refused for good, and the mail must not be marked as
    // if it had.
    EXPECT_FALSE(queue->IsRefused(1));
}

TEST(TextQueue, WhatIsStillToComeAtTheEndComesAfterTheNextStart) {
    constexpr std::size_t kMails = 3;
    const Dovecot imap{{.settings = "ssl = no"}};
    for (std::size_t i = 0; i < kMails; ++i)
        imap.Save("left@example.org", "INBOX", SimpleMail("m" + std::to_string(i), "a zebra"));
    std::atomic<bool> isUnwell = true;
    const RefusingProxy proxy(imap.GetPort(), "NO [THROTTLED] Slow down", [&](const std::string& command) {
        return isUnwell && command.find("BODY.PEEK[1]") != command.npos;
    });
    EMailDomainInfo servers;
    servers.imapAddress = "127.0.0.1:" + std::to_string(proxy.GetPort());
    const ServerAccount account(servers, "left@example.org");
    std::vector<int> newestFirst;
    // The headers arrive although the texts are refused, so the ids of all three mails are known
    // before the stop.
    ASSERT_TRUE(WaitFor([&] {
        newestFirst = account->AppRes()->EMailDatabaseManager()->GetAllEMailIds();
        return newestFirst.size() == kMails;
    }));
    // The account stops while the server is still unwell. In the opposite order the texts could
    // arrive in the first run, and nothing would be left for the second.
    account->Stop();

    isUnwell = false;
    auto& create = CAccountServices::Table()[AccountService::EMailFullTextSearchDatabase].create;
    // The reference points into the shared table, so the exchange affects the context created
    // next. The diary has to be asked for before the old entry is put back.
    const auto real = std::exchange(create, &CAccountServices::Construct<IndexDiary>);
    const auto restarted = G::ContextManager()->CreateOne(account->GetFolder());
    const auto index = restarted->AppRes()->EMailFullTextSearchDatabase<IndexDiary>();
    create = real;
    // Without any request from the test, the second run has to find the three missing texts in the
    // store and fetch them in the order of that list.
    EXPECT_EQ(index->Take(kMails), newestFirst);
    // The context was created here and belongs to no ServerAccount, so the test has to delete it
    // itself.
    G::ContextManager()->Delete(restarted);
}

TEST(TextQueue, WhatSomebodyWaitsForComesFirstAndNothingTwice) {
    // The queue remembers the last 40 texts that it fetched. With 46 mails, the first six of them
    // are forgotten again and can be asked for a second time.
    constexpr int kMails = 46;
    auto& create = CAccountServices::Table()[AccountService::EMailFullTextSearchDatabase].create;
    const auto real = std::exchange(create, &CAccountServices::Construct<IndexDiary>);
    SharedServer().Fill("order@example.org", kMails,
                        [](int i) { return SimpleMail("m" + std::to_string(i)); });
    SyncedAccount me(SharedServer(), "order@example.org");
    const auto index = me.Services().EMailFullTextSearchDatabase<IndexDiary>();
    create = real;
    // The order of the first arrivals is the measure for what follows: ids[0] to ids[5] are the
    // forgotten ones, ids[6] to ids[45] the remembered ones.
    const std::vector<int> ids = index->Take(kMails);
    ASSERT_EQ(ids.size(), kMails);
    ZQ::Testing::Settle();

    // The first six are no longer among the last 40.
    const auto queue = me.Services().EMailTextRequestQueue();
    // Makes a request as the program itself does, with the folder and the stored row of the text,
    // and not with the mail's id alone as for a person.
    const auto inBackground = [&](int id) {
        const auto row = boost::make_shared<EMailNS::CEMailTextPartBean>();
        MailOf(me, id)->GetTextPart()->GetRawBeanInfo(*row);
        queue->Push(me.FolderId(), 0, row);
    };
    // The repeated 1 and 0 must neither come twice nor lose their place.
    for (const int i : {0, 1, 2, 3, 1, 0})
        inBackground(ids[i]);
    // A person's requests go from the newest to the oldest: 0, then 4, then 3. The texts 6 and 45
    // are among the last 40 and aren't fetched again.
    for (const int i : {3, 4, 6, 45, 0})
        queue->Push(ids[i], 0);
    inBackground(ids[5]);
    // After the person's 0, 4 and 3 come the background requests that are left, in the order in
    // which they were made: 1, 2 and 5.
    EXPECT_THAT(index->Take(6), ElementsAre(ids[0], ids[4], ids[3], ids[1], ids[2], ids[5]));

    // Those six have pushed the next ones out of the last 40.
    ZQ::Testing::Settle();
    // The queue is idle now, and ids[6] could be under way before the next line runs. Held back,
    // it waits long enough for the person's later request to overtake it.
    queue->HoldBack();
    inBackground(ids[6]);
    queue->Push(ids[7], 0);
    EXPECT_THAT(index->Take(2), ElementsAre(ids[7], ids[6]));
}

TEST(TextQueue, AMailOfSeveralTextsMakesWayForWhatSomebodyWaitsFor) {
    auto& create = CAccountServices::Table()[AccountService::EMailFullTextSearchDatabase].create;
    const auto real = std::exchange(create, &CAccountServices::Construct<IndexDiary>);
    SyncedAccount me(SharedServer(), "way@example.org",
                     {kPhotoBetweenTexts, SimpleMail("next"), SimpleMail("other")});
    const auto index = me.Services().EMailFullTextSearchDatabase<IndexDiary>();
    create = real;
    // Empties the diary, so that the first arrivals, whose order doesn't matter, can't mix with
    // those that are checked below.
    ASSERT_EQ(index->Take(3).size(), 3u);
    ZQ::Testing::Settle();
    const int several = me.MailId("photo"), next = me.MailId("next"), other = me.MailId("other");
    const auto queue = me.Services().EMailTextRequestQueue();
    // All three were fetched just now, and a mere Push would pass them over as known. The mail
    // with two texts is asked for first, so it may have begun when the person's requests come.
    for (const int mail : {several, next, other})
        queue->FetchAgain(mail);
    queue->Push(next, 0);
    queue->Push(other, 0);
    // A mail enters the index when all its texts are here. So the first mail comes last, although
    // it was asked for first: between its two texts, the others go ahead, the newest of them in
    // front.
    EXPECT_THAT(index->Take(3), ElementsAre(other, next, several));
    // The interruption must not cost a part: both texts are there, in their order, with the
    // picture between them.
    EXPECT_THAT(WaitForText(me, several), ContainsRegex("the first.*<img.*a giräffe"));
}
