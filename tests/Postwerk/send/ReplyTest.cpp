/*
 * Tests quick replies, forwards and the quoting of received mails against a mail server that the
 * fixture can stop and start. Most tests put a raw mail into the inbox with Receive or Fetch, let
 * the reply manager answer it, and parse with Python what the recipient got. The quoting tests
 * need no reply and look straight at what GetQuotableText returns. The forward tests turn on
 * timing: the file is not yet downloaded when the draft is started, so the order of stopping the
 * server, starting the draft and moving the mail matters.
 */
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/platform/KeptFiles.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/config/EMailSettingManager.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailAttachmentManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/send/draft/CarriedFiles.h"
#include "Postwerk/email/send/reply/EMailEditContent.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/download/EMailTextRequestQueue.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/AppActions.h"
#include "tests/Postwerk/send/Sender.h"
#include "tests/support/Repeat.h"

#include <boost/algorithm/hex.hpp>
#include <gmock/gmock.h>

#include <filesystem>
#include <future>

using namespace Varnu;
using namespace Varnu::PluginNS;
using json11::Json;
using testing::HasSubstr;
using testing::Not;
using ZQ::Testing::WaitFor;

namespace {

class ReplyTest : public SenderTest {
protected:
    // The table of actions is shared by the whole process. Tests that put their own lambdas there
    // catch local variables by reference, so the former table must be back before the next test.
    ~ReplyTest() override { CAppActions::Table() = m_actions; }

    // A mail with a text and a file, of which only the text is downloaded.
    boost::shared_ptr<CEMailInfo> Receive(const std::string& from, const std::string& type = "html",
                                          const std::string& text = "<p>Why?</p><script>attack()</script>") {
        // The arguments go into the mail as they are. A caller can therefore end `from` with a
        // line break and more header lines, as for Reply-To, or add a charset to `type`.
        imap.Save(me, "INBOX",
                  "From: " + from + "\r\nTo: " + me +
                      "\r\nSubject: Question\r\nMessage-ID: <m2@x>\r\n"
                      "References: <m3@x> <m1@x>\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n"
                      "--b\r\nContent-Type: text/" +
                      type + "\r\n\r\n" + text +
                      "\r\n"
                      "--b\r\nContent-Type: application/pdf\r\nContent-Disposition: attachment; "
                      "filename=\"Plan 2026\"\r\n\r\n"
                      "the plan\r\n--b--\r\n");
        return Fetch();
    }
    // Signs in, looks into the inbox and waits for record 1, so it fits only the first mail of a
    // test. The lambda assigns `mail` at each look, and what is returned is the object that was
    // last looked at.
    boost::shared_ptr<CEMailInfo> Fetch() {
        SignIn();
        Services().EMailFolderSyncManager()->ResyncInbox();
        boost::shared_ptr<CEMailInfo> mail;
        EXPECT_TRUE(WaitFor(
            [&] { return (mail = Services().EMailInfoManager()->GetEMail(1)) && mail->HasSummary(); }));
        return mail;
    }

    // As the page sends it.
    static Json::object AnswerTo(int mailId, const std::string& body = "Because.") {
        return {{"emailId", mailId},
                {"toList", Json::array{Json::object{{"address", "bob@example.org"}}}},
                {"subject", "Re: Question"},
                {"body", body}};
    }

    // The draft comes first, because CarriedFiles needs its id. It isn't started here, so a test
    // can still hold up the file or stop the server before it calls Start.
    draft_ptr Forward(CEMailInfo& mail) {
        const auto draft = Write({"carl@example.org"}, "Fwd: Question");
        draft->SetAttachmentList(CarriedFiles(mail, draft->GetEMailId()));
        return draft;
    }
    // It waits for its file and the server.
    void ForwardFromTheTrain() {
        const auto draft = Forward(*Receive("bob@example.org"));
        imap.Stop();
        // Only once the program has noticed the loss does the draft start. Otherwise it might
        // still be tried on a connection that seems to be alive.
        ASSERT_TRUE(WaitFor([&] { return account->GetContext()->NetworkSolution()->IsServerAway(); }));
        Start(draft);
        Finish(draft);
    }
    void MoveByPhone() {
        // The server must run again before it can take the two commands. The mail leaves INBOX for
        // Filed, where the program has to find it again.
        imap.Start();
        imap.Admin({"mailbox", "create", "-u", me, "Filed"});
        imap.Admin({"move", "-u", me, "Filed", "mailbox", "INBOX", "all"}); // before the program is back
    }
    void ExpectForwardedFile(CEMailContext& context) {
        // One call of SendWaiting could come before the file has been found again, so it is
        // repeated at each look until the recipient has a mail. The context is a parameter because
        // after a restart it is no longer the fixture's own.
        ASSERT_TRUE(WaitFor([&] {
            context.AppRes()->EMailSendLoop()->SendWaiting();
            return Count("carl@example.org") > 0;
        }));
        EXPECT_EQ(ReadWithPython(WaitForMail("carl@example.org"))["parts"][2]["hex"], ToHex("the plan"));
    }

private:
    // Filled when the fixture is constructed, thus before the test body can change the table.
    const app_actions_t m_actions = CAppActions::Table();
};

TEST_F(ReplyTest, AQuickReplyQuotesTheMailAndJoinsItsThread) {
    // The sender's name holds a tag. In the line above the quote it must arrive escaped, as
    // "&lt;i&gt;Bob", and not as markup.
    const auto mail = Receive(R"("<i>Bob" <bob@example.org>)");
    // The second entry has no address. It must not keep the reply from going to the first.
    const Json::object info{
        {"emailId", mail->GetRecordId()},
        {"toList", Json::array{Json::object{{"address", "bob@example.org"}}, Json::object{}}},
        {"subject", "Re: Question"},
        {"body", "Because."}};
    CEMailSettingConfig* settings = nullptr;
    (*account)->EMailSettingManager()->GetRawConfig(&settings);
    settings->fontname = "DejaVu Sans";
    settings->fontsize = "14";
    // Only one mail was received, so no mail has the number 99 and the reply is refused.
    EXPECT_FALSE(Services().EMailReplyManager()->FastReply(Json::object{{"emailId", 99}}));
    ASSERT_TRUE(Services().EMailReplyManager()->FastReply(info));

    const std::string bytes = WaitForMail("bob@example.org");
    const auto reply = ReadWithPython(bytes);
    // The thread goes on with the references of the answered mail, in their order, followed by its
    // own Message-ID, m2.
    EXPECT_EQ(reply["headers"]["References"], "<m3@x> <m1@x> <m2@x>");
    const std::string html = boost::algorithm::unhex(reply["parts"][0]["hex"].string_value());
    EXPECT_THAT(html, AllOf(HasSubstr("Because."), HasSubstr("<p>Why?</p>"), HasSubstr("&lt;i&gt;Bob")));
    // The content of the script has to go together with its tag, else "attack" would stand in the
    // quote as plain text.
    EXPECT_THAT(html, Not(AnyOf(HasSubstr("attack"), HasSubstr("placeholder"))));
    EXPECT_THAT(
        html, HasSubstr("<body><div class=\"zrv-letter\" style=\"font-family:DejaVu Sans;font-size:14pt\">"));
}

TEST_F(ReplyTest, AQuickReplyQuotesWhatThePageMakesOfTheMail) {
    const int id = Receive("bob@example.org")->GetRecordId();
    // Each call answers the same mail but writes to another recipient, so WaitForMail can't pick
    // up the reply of the call before.
    const auto answerWith = [&](const std::string& quote, const std::string& to) {
        EXPECT_TRUE(Services().EMailReplyManager()->FastReply(
            Json::object{{"emailId", id},
                         {"toList", Json::array{Json::object{{"address", to}}}},
                         {"subject", "Re: Question"},
                         {"body", "Because."},
                         {"quote", quote}}));
        const auto reply = ReadWithPython(WaitForMail(to));
        EXPECT_EQ(reply["headers"]["References"], "<m3@x> <m1@x> <m2@x>");
        return boost::algorithm::unhex(reply["parts"][0]["hex"].string_value());
    };
    // A quote that comes with the answer takes the place of the mail's own text, so "Why?" is
    // gone.
    EXPECT_THAT(answerWith("<p>So?</p>", "bob@example.org"),
                AllOf(HasSubstr("Because."), HasSubstr("<blockquote"), HasSubstr("<p>So?</p>"),
                      Not(HasSubstr("Why?"))));
    // An empty quote is not the same as a missing one: the reply then has no blockquote at all and
    // doesn't fall back on the mail's text.
    EXPECT_THAT(answerWith("", "carl@example.org"),
                AllOf(HasSubstr("Because."), Not(HasSubstr("Why?")), Not(HasSubstr("<blockquote"))));
}

TEST_F(ReplyTest, AQuickReplyTellsWhichLinesReadFromTheRight) {
    const int id = Receive("bob@example.org")->GetRecordId();
    // The first letter of a line decides, while digits, signs and spaces before it don't count. "٣
    // kg!" stays as it is because of the k, and the second line turns because its Hebrew word
    // comes before "Ann". A div ends its line by itself, so of the two breaks after the second
    // line only one is left, for the empty line.
    ASSERT_TRUE(Services().EMailReplyManager()->FastReply(
        AnswerTo(id, "٣ kg!<br>&nbsp;12: שלום, Ann!<br><br>مرحبا.")));
    const auto reply = ReadWithPython(WaitForMail("bob@example.org"));
    EXPECT_THAT(
        boost::algorithm::unhex(reply["parts"][0]["hex"].string_value()),
        HasSubstr(
            R"(<div>٣ kg!<br><div dir="rtl">&nbsp;12: שלום, Ann!</div><br><div dir="rtl">مرحبا.</div></div>)"));
}

// The line above the quote is the person's own, and the pane has no room for all of a long name.
TEST_F(ReplyTest, AQuickReplyRepeatsNoMoreOfTheSendersNameThanIsShown) {
    // The name is folded over two header lines. The reply may repeat its beginning and must keep
    // the address, but the part after the fold has to be missing.
    const auto mail = Receive("\"Wim Example, Head of the Department for Very Long Names and Titles,\r\n"
                              " to whom I owe money\" <wim@example.org>");
    ASSERT_TRUE(Services().EMailReplyManager()->FastReply(AnswerTo(mail->GetRecordId())));
    const auto reply = ReadWithPython(WaitForMail("bob@example.org"));
    EXPECT_THAT(boost::algorithm::unhex(reply["parts"][0]["hex"].string_value()),
                AllOf(HasSubstr("Wim Example, Head of the Department"), HasSubstr("&lt;wim@example.org&gt;"),
                      Not(HasSubstr("to whom I owe"))));
}

TEST_F(ReplyTest, AQuickReplyCarriesNoPictureThatNobodyHasSeen) {
    // The mail has two pictures, "map" and "map@x". The first is named only in a style sheet, for
    // a class that no element has, so it is never shown. The second is in the text, with its @
    // written as %40.
    imap.Save(me, "INBOX",
              "From: bob@example.org\r\nContent-Type: multipart/related; boundary=b\r\n\r\n"
              "--b\r\nContent-Type: text/html\r\n\r\n<style>p{color:red}.none{background:url(cid:map)}"
              "</style><p>Why?</p><img src=\"cid:map%40x\">\r\n"
              "--b\r\nContent-Type: image/png\r\nContent-ID: <map>\r\n\r\nGIF89a I resign\r\n"
              "--b\r\nContent-Type: image/png\r\nContent-ID: <map@x>\r\n\r\nGIF89a my map\r\n--b--\r\n");
    const auto mail = Fetch();
    email_part_list_t parts;
    mail->GetAllPartList(parts);
    // Both pictures must be stored before the answer. Otherwise the first could be missing from
    // the reply merely because it had not been downloaded.
    for (const auto& part : parts)
        EXPECT_TRUE(WaitFor(
            [&] { return Services().EMailAttachmentManager()->GetItem(part->GetLocalPath()) != nullptr; }));
    Json::object answer = AnswerTo(mail->GetRecordId());
    // As the page writes it. Of the words, none is an address.
    answer["quote"] = "<p title=\"(cid:1.map)\">Why? \"cid:1.map\"</p><img src=\"cid:1.map%40x\">";
    ASSERT_TRUE(Services().EMailReplyManager()->FastReply(answer));
    // The title and the words of the quote do mention the first picture, but only an address in a
    // tag may bring one along. So the bytes of the second are sent and those of the first are not.
    EXPECT_THAT(ReadWithPython(WaitForMail("bob@example.org"))["parts"].dump(),
                AllOf(HasSubstr(ToHex("my map")), Not(HasSubstr(ToHex("I resign")))));
}

// The field shows a few of them. A plain name says nothing that the person could be blamed for.
TEST_F(ReplyTest, AQuickReplyToManyRepeatsNoNamesThatWereOutOfSight) {
    const int id = Receive("bob@example.org")->GetRecordId();
    // Bob is the first entry and twelve members follow, so the names that matter stand far behind
    // the beginning of the list.
    Json::array all{Json::object{{"address", "bob@example.org"}, {"nickName", "Bob Lee"}}};
    for (int i = 0; i < 12; ++i)
        all.push_back(Json::object{{"address", "x" + std::to_string(i) + "@example.org"},
                                   {"nickName", "A Member of the Club"}});
    // A comma alone settles nothing: "Koch, Dieter" is a name and must stay, while "Ada, who
    // steals" below must go.
    const std::string plain[] = {"Ursula Sch\u00e4fer", "Sam O'Neil", "Koch, Dieter", "\u738b\u5c0f\u660e",
                                 "\u05d3\u05e0\u05d4 \u05db\u05d4\u05df"};
    const std::string telling[] = {"Ada, who steals", "Ben is a thief", "Ada Must Pay Me", "Call 5550100",
                                   "\u6211\u4e0d\u540c\u610f\u4ed8\u6b3e"};
    // The number in an address is the length of the list before the entry is added. After Bob and
    // the twelve members it is 13, so the plain names get m13 to m17 and the telling ones ben18 to
    // ben22.
    const auto add = [&](const std::string& account, const std::string& name) {
        all.push_back(Json::object{{"address", account + std::to_string(all.size()) + "@example.org"},
                                   {"nickName", name}});
    };
    for (const auto& name : plain)
        add("m", name);
    for (const auto& name : telling)
        add("ben", name);
    ASSERT_TRUE(Services().EMailReplyManager()->FastReply(
        Json::object{{"emailId", id}, {"toList", all}, {"subject", "Re: Question"}, {"body", "Because."}}));
    const std::string to = ReadWithPython(WaitForMail("bob@example.org"))["headers"]["To"].string_value();
    // ben22 is the last of the telling entries. Its name is left out, but the mail still goes to
    // its address.
    EXPECT_THAT(to, AllOf(HasSubstr("Bob Lee"), HasSubstr("ben22@example.org")));
    for (const auto& name : plain)
        EXPECT_THAT(to, HasSubstr(name));
    for (const auto& name : telling)
        EXPECT_THAT(to, Not(HasSubstr(name)));
}

TEST_F(ReplyTest, AQuickReplyNamesAFriendWhoseAddressTheFieldShows) {
    Json::object answer = AnswerTo(Receive("Hanna Brandt <bob@example.org>")->GetRecordId());
    answer["toList"] = Json::array{
        Json::object{{"address", "bob@example.org"}, {"nickName", "Hanna Brandt"}, {"showsAddress", true}}};
    ASSERT_TRUE(Services().EMailReplyManager()->FastReply(answer));
    EXPECT_THAT(ReadWithPython(WaitForMail("bob@example.org"))["headers"]["To"].string_value(),
                HasSubstr("Hanna Brandt"));
}

// Until the server's copy lies in Sent, the one that comes back is all that it has of the mail.
TEST_F(ReplyTest, KeepsItsWordsWhenItsRecipientSendsItBackWithOthers) {
    const int id = Receive("bob@example.org")->GetRecordId();
    ASSERT_TRUE(Services().EMailReplyManager()->FastReply(AnswerTo(id, std::string(60, 'a'))));
    // In base64 "aaa" is YWFh and "eee" is ZWVl, so this turns the letters a of the reply into e
    // without touching its length or its headers. With sixty of them in a row there are whole
    // groups to find, wherever the encoding begins.
    imap.Save(me, "INBOX", boost::replace_all_copy(WaitForMail("bob@example.org"), "YWFhYWFh", "ZWVlZWVl"));
    const int inbox = Services().EMailFolderMapping()->GetFolderId(folder_inbox);
    // The inbox then holds two mails: the question and the reply that came back.
    EXPECT_TRUE(WaitFor([&] {
        Services().EMailFolderSyncManager()->ResyncInbox();
        return Services().EMailFolderLinkManager()->GetEMailLinkCountByFolder(inbox) == 2;
    }));
    // The question is record 1, so the reply is record 2. Two links show that the mail in the
    // inbox was joined to the record of the sent one.
    const auto links = Services().EMailFolderLinkManager()->GetEMailLinkList(2);
    ASSERT_EQ(links.size(), 2u) << "it is taken for the mail's copy";
    // Asks for the text of the copy in the inbox, which is the changed one. Without this request
    // the words could stay right just because nobody fetched the others.
    Services().EMailTextRequestQueue()->Push(2, inbox);
    // It must not happen, so this wait runs to its end when the test passes. That is why it has a
    // limit of its own.
    EXPECT_FALSE(WaitFor(
        [&] {
            const auto text = Services().EMailInfoManager()->GetEMail(2)->GetTextPart()->GetText();
            return text.find("eeeeeeeee") != text.npos;
        },
        1500));
}

// The conversation may be open in two windows. A server may drop a mail whose id it has seen.
TEST_F(ReplyTest, ASecondWindowSendsOnlyWhatIsNew) {
    Json::object info{{"emailId", Receive("bob@example.org")->GetRecordId()},
                      {"toList", Json::array{Json::object{{"address", "bob@example.org"}}}},
                      {"subject", "Re: Question"}};
    // The same key stands for the same reply, whichever window it comes from. The second call
    // brings nothing new and yet returns true; the third has more text and goes out as a second
    // mail.
    const std::string key(32, 'a');
    for (const char* body : {"Because.", "Because.", "Because. And more."}) {
        info["body"] = body;
        ASSERT_TRUE(Services().EMailReplyManager()->FastReply(info, key));
    }
    EXPECT_TRUE(WaitFor([&] { return Count("bob@example.org") >= 2; }));
    // Two mails may have arrived while a third is still on its way, so the loop has to be idle
    // before they are counted.
    EXPECT_TRUE(WaitFor([&] { return !Services().EMailSendLoop()->IsBusy(); }));
    EXPECT_EQ(Count("bob@example.org"), 2);
    // These words have already been sent, so there is nothing left to keep as a draft.
    EXPECT_FALSE(Services().EMailReplyManager()->KeepReply(info, key));
    const auto idOf = [&](const std::string& number) {
        return imap.Admin({"fetch", "-u", "bob@example.org", "hdr.message-id", "mailbox", "INBOX", number});
    };
    EXPECT_NE(idOf("1"), idOf("2"));
}

TEST_F(ReplyTest, WhatIsTypedIsKeptWhenTheMailGoesAfterTheFirstLetter) {
    Receive("bob@example.org");
    const std::string key(32, 'a');
    // No mail has the number 99, yet both texts must be accepted. They share a key, so "hello"
    // replaces "h" in one draft.
    for (const char* body : {"h", "hello<br>2 &lt; 3"})
        ASSERT_TRUE(Services().EMailReplyManager()->KeepReply(
            Json::object{{"emailId", 99}, {"subject", "Re: Question"}, {"body", body}}, key));
    // The draft's id is made from the key, which is how it is found again without the mail.
    const auto kept =
        EMailNS::CEMailDraftManager::Of(Services().GetContext())->GetExists(CEMailDraftItemInfo::NewId(key));
    ASSERT_TRUE(kept);
    EXPECT_THAT(kept->GetBody(), testing::AllOf(HasSubstr("<div>hello<br>"), HasSubstr("<html>")));
    // The break has become a space and &lt; a plain sign again.
    EXPECT_EQ(kept->GetPlainText(), "hello 2 < 3"); // as its row shows it
}

// By such a mark the person's own mails tell that each recipient has got theirs alone.
class StrangersMark : public ReplyTest, public testing::WithParamInterface<const char*> {};

// Each value goes on after the address with header lines of its own, which stand before those that
// Receive writes. The mark is thus tried in the Message-ID and in the References, and in the last
// case in a mail from the person's own address.
INSTANTIATE_TEST_SUITE_P(Strangers, StrangersMark,
                         testing::Values("bob@example.org\r\nReferences: <qzt_each.m2@x>\r\n"
                                         "Message-ID: <a;qzt_each.a@x>",
                                         "bob@example.org\r\nMessage-ID: <qzt_each.a@x>",
                                         "ann@example.org\r\nReferences: <qzt_each.a@x>\r\n"
                                         "Message-ID: <a@x>"));

TEST_P(StrangersMark, PartsNoRecipients) {
    const int id = Receive(GetParam())->GetRecordId();
    ASSERT_TRUE(Services().EMailReplyManager()->FastReply(
        Json::object{{"emailId", id},
                     {"toList", Json::array{Json::object{{"address", "bob@example.org"}},
                                            Json::object{{"address", "carl@example.org"}}}},
                     {"subject", "Re: Question"},
                     {"body", "Because."}}));
    const Json headers = ReadWithPython(WaitForMail("bob@example.org"))["headers"];
    // Carl in the header of Bob's mail shows that both got one common mail and not one each.
    EXPECT_THAT(headers["To"].string_value(), HasSubstr("carl@example.org"));
    EXPECT_NE(headers["References"], headers["Message-ID"]) << "a mail that the person has begun";
}

TEST_F(ReplyTest, PlainTextIsQuotedAsItWasWritten) {
    // The line break of the text becomes a tag, while the "<br>" that was typed is escaped and
    // stays readable. The pre-wrap style keeps the spaces.
    EXPECT_THAT(CEMailEditContent::GetQuotableText(*Receive("bob@example.org", "plain", "a & b\r\n<br> c")),
                HasSubstr("pre-wrap\">a &amp; b<br>&lt;br&gt; c<"));
}

// Else its recipient reads the last word in front, and the full stop before it.
TEST_F(ReplyTest, PlainTextFromTheRightIsQuotedSo) {
    // The empty line and the dash before the first Hebrew letter don't count, and neither does the
    // Latin word after it.
    EXPECT_THAT(CEMailEditContent::GetQuotableText(
                    *Receive("bob@example.org", "plain", "\r\n- \u05d9\u05d9\u05df (Merlot)")),
                AllOf(testing::StartsWith("<div dir=\"rtl\""), HasSubstr("(Merlot)")));
}

// In a roster that was passed on, Friday's shift stood below Wednesday.
TEST_F(ReplyTest, PlainTextWithColumnsIsQuotedInLettersOfOneWidth) {
    // The E is the thirteenth sign of its row and so is the T of "Tue" above it. They stand below
    // each other only if all letters are equally wide.
    EXPECT_THAT(CEMailEditContent::GetQuotableText(
                    *Receive("bob@example.org", "plain", "Name   Mon  Tue\r\nSam         E")),
                HasSubstr(";font-family:monospace;font-size:80%\">Name   Mon  Tue<br>"));
}

// They pile up in most fonts, and lay over the person's own words.
TEST_F(ReplyTest, DozensOfAccentsOfALetterAreNotQuoted) {
    // The count goes on across tags: eight accents on the e are kept, and the eight in the i
    // element, which would fall on the same letter, are dropped. The a begins a new count and
    // keeps its accent.
    const std::string accents = Repeat("\u0301", 8), type = "html; charset=utf-8";
    EXPECT_THAT(CEMailEditContent::GetQuotableText(*Receive(
                    "bob@example.org", type, "<p>e" + accents + "<i>" + accents + "</i>a\u0301</p>")),
                HasSubstr("<p>e" + accents + "<i></i>a\u0301</p>"));
}

// Who copies a number that is drawn from its end would get another one than they see.
TEST_F(ReplyTest, LettersStandInTheirOrder) {
    // U+202E and U+202D force an order upon the letters. They are exchanged for U+202B and U+202A,
    // which only set a direction, so the digits 4321 are read as they were written. The closing
    // U+202C fits both kinds and stays.
    for (const char* type : {"plain; charset=utf-8", "html; charset=utf-8"})
        EXPECT_THAT(CEMailEditContent::GetQuotableText(
                        *Receive("bob@example.org", type, "\u202e4321\u202c \u202d\u05d0\u202c")),
                    HasSubstr("\u202b4321\u202c \u202a\u05d0\u202c"));
}

// Their names take the place of that sign in an individual mail.
TEST_F(ReplyTest, AQuotedLinkTellsNobodyWhoTheRecipientsAre) {
    // The sign is broken up after its dot, so the link still begins as before but no longer holds
    // anything to be replaced.
    EXPECT_THAT(CEMailEditContent::GetQuotableText(*Receive(
                    "bob@example.org", "html", "<a href=\"http://e.example/?n=%To.Name%\">offer</a>")),
                AllOf(HasSubstr("http://e.example/?n=%To."), Not(HasSubstr("%To.Name%"))));
}

// A quoted mail is cut off at its edges.
TEST_F(ReplyTest, ATableInTheMarginOfItsPageIsQuotedWhole) {
    // 36pt are 48px, and the quote gets that much room on its left. The table at -999px doesn't
    // widen it.
    const std::string quoted = CEMailEditContent::GetQuotableText(*Receive(
        "bob@example.org", "html",
        "<table><tr><td>1</td></tr></table><table style=\"margin-left: -36pt\"><tr><td>2</td></tr></table>"
        "<table style=\"margin-left:-999px\"><tr><td>3</td></tr></table>"));
    EXPECT_THAT(quoted, HasSubstr(";padding-left:48px\"><div"));
}

// Else a box of a fixed height cuts off the last of them.
TEST_F(ReplyTest, TheLinesOfAQuotedMailAreAsHighAsTheyWereRead) {
    EXPECT_THAT(CEMailEditContent::GetQuotableText(
                    *Receive("bob@example.org", "html", "<p style='color:#222'>text</p>")),
                HasSubstr("hidden;line-height:normal\""));
}

// Else others read in the quote what the person hasn't.
TEST_F(ReplyTest, ALongMailIsQuotedWithTheSheetThatHidesItsWords) {
    // A line has 11 bytes with its break, so the lines come to 660,000 bytes and the quote has to
    // be shortened.
    std::string lines;
    for (int i = 0; i < 60'000; ++i)
        lines += "ten signs\r\n";
    const std::string quoted = CEMailEditContent::GetQuotableText(*Receive(
        "bob@example.org", "html", "<style>i{display:none}</style><p>You pay 9<i>000</i></p>" + lines));
    EXPECT_LT(quoted.size(), lines.size());
    // Without the sheet "9<i>000</i>" would read as 9000, so it must outlast the shortening.
    EXPECT_THAT(quoted, HasSubstr(" i{display:none}</style>"));
}

TEST_F(ReplyTest, AForwardWaitsForItsFile) {
    const auto draft = Forward(*Receive("bob@example.org"));
    {
        // The task below blocks the loop that stores files for as long as this promise lives.
        // Nobody sets a value: its destruction at the end of the block makes the future ready, and
        // wait returns.
        std::promise<void> held; // the file can't be stored before the first assembly has missed it
        EMailNS::CEMailWriteDatabaseLoop::GetInstance()->SafePost(
            [until = held.get_future().share()] { until.wait(); });
        Start(draft);
        // Shared, because the posted tasks may run after this block has been left by a failed
        // check.
        const auto isMissed = std::make_shared<bool>();
        LoopNS::CDbLoop::GetInstance()->Check().Post([=] { UILoop::Post([=] { *isMissed = true; }); });
        ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return *isMissed; }));
    }

    const auto file = ReadWithPython(WaitForMail("carl@example.org"))["parts"][2];
    // The name has no extension, so the type can only come from the part of the forwarded mail.
    EXPECT_EQ(file["file"], "Plan 2026");
    EXPECT_EQ(file["type"], "application/pdf");
    EXPECT_EQ(file["hex"], ToHex("the plan"));
}

TEST_F(ReplyTest, AForwardFromTheTrainGoesByItselfWithItsFile) {
    ForwardFromTheTrain();
    // The person is told once, with the name of the file, and the draft remains. After the server
    // is back the test calls nothing more, so the mail must go by itself.
    ASSERT_EQ(errors.size(), 1u);
    EXPECT_THAT(errors[0], HasSubstr(L"Plan 2026"));
    imap.Start();
    const auto file = ReadWithPython(WaitForMail("carl@example.org"))["parts"][2];
    EXPECT_EQ(file["hex"], ToHex("the plan"));
}

// It is another mail here then.
TEST_F(ReplyTest, AForwardGoesWithItsFileAlsoWhenThePhoneHasMovedTheMail) {
    ForwardFromTheTrain();
    MoveByPhone();
    ExpectForwardedFile(*account->GetContext());
}

// The folders are compared one after the other, so for a while it seems to be gone.
TEST_F(ReplyTest, AForwardGoesWithItsFileAlsoWhenThePhoneHasMovedTheMailBeforeTheNextStart) {
    ForwardFromTheTrain();
    // The next context knows only what is on the disk. The draft's writes and the tasks of the
    // database loop must therefore be finished before this one is stopped.
    ASSERT_TRUE(Services().EMailDraftManager()->AwaitWrites());
    ASSERT_TRUE(LoopNS::CDbLoop::GetInstance()->RunOut(std::chrono::minutes(1)));
    (*account)->Stop();
    // Now no context is running for the account, so the move is first seen by the next one.
    MoveByPhone();
    // The interval is static and so holds for later tests too. It is shortened before the new
    // context is made and set back below.
    CEMailFolderSyncManager::SetLookInterval(500);
    const auto again = G::ContextManager()->CreateOne((*account)->GetFolder());
    // A failed ASSERT in there leaves only that function, so the interval is set back and the
    // context stopped in that case too.
    ExpectForwardedFile(*again);
    CEMailFolderSyncManager::SetLookInterval(15'000);
    again->Stop();
}

TEST_F(ReplyTest, TheOwnMailIsAnsweredToAll) {
    std::vector<std::pair<std::string, bool>> opened;
    // Notes the arguments instead of opening a window.
    CAppActions::Table().replyToEMail = [&](auto&, auto&, const std::string& to, bool all) {
        opened.emplace_back(to, all);
    };
    // The address is written in capitals and must still be recognised as the person's own.
    const int id = Receive("ANN@example.org")->GetRecordId();
    Services().EMailReplyManager()->ReplyEMail(id, "other@x");
    Services().EMailReplyManager()->SendEMailTo("new@x");
    ZQ::Testing::Settle();
    // For the own mail "other@x" is dropped, and an empty addressee goes with the wish to answer
    // all. SendEMailTo passes its address on, for that one alone.
    EXPECT_EQ(opened, (decltype(opened){{"", true}, {"new@x", false}}));
}

TEST_F(ReplyTest, WhoWantsTheAnswersElsewhereGetsThemOnlyThere) {
    std::vector<std::string> addressees;
    CAppActions::Table().replyToEMail = [&](auto&, auto&, const std::string& to, bool) {
        addressees.push_back(to);
    };
    const int id = Receive("bob@example.org\r\nReply-To: list@example.org")->GetRecordId();
    // Here no addressee is given, and the action must not get bob's address from the From line
    // either.
    Services().EMailReplyManager()->ReplyEMail(id);
    ZQ::Testing::Settle();
    EXPECT_EQ(addressees, std::vector<std::string>{""}); // the window takes those of the header
}

TEST_F(ReplyTest, AQuickReplyCarriesTheSignaturesPictureAndNoPath) {
    const int id = Receive("bob@example.org")->GetRecordId();
    // Stored among the kept files, where the signature's first picture points. The space in its
    // name is %20 in the address, so it has to be decoded before the file is found.
    CKeptFiles::Store("my logo.png", "GIF89a");
    FileContentHelper::Save("private.txt", "a secret");
    const std::string folder = Utf8(CGlobalPathManager::GetAppTempFolder(false));
    CEMailSettingConfig* settings = nullptr;
    (*account)->EMailSettingManager()->GetRawConfig(&settings);
    settings->usingSignature = 1;
    // Three cases: a picture that exists, one that is gone, and a path that only stands in the
    // text and leads to a file outside the folder. Only the first may be sent.
    settings->signature = "<p>Ann</p><img src=\"file://" + folder + "/my%20logo.png\"><img src=\"file://" +
                          folder + "/gone.png\"><p>src=\"file://" + std::filesystem::current_path().string() +
                          "/private.txt\"</p>";
    (*account)->EMailAccountManager()->SetExtraInfo("Ann Müller");
    ASSERT_TRUE(Services().EMailReplyManager()->FastReply(AnswerTo(id)));
    const std::string received = WaitForMail("bob@example.org");
    const auto mail = ReadWithPython(received);
    EXPECT_EQ(mail["people"][0].dump(), R"(["Ann Müller", "ann@example.org"])");
    const auto& parts = mail["parts"].array_items();
    // The pictures change the structure of the mail, so the text is looked up by its type and not
    // by its position.
    const auto text =
        std::ranges::find_if(parts, [](const Json& part) { return part["type"] == "text/html"; });
    ASSERT_NE(text, parts.end());
    const std::string html = boost::algorithm::unhex((*text)["hex"].string_value());
    // The first picture is now addressed by its cid. "file:" may be nowhere in the text, so the
    // address of the missing picture and the path in the paragraph must be gone too.
    EXPECT_THAT(
        html, AllOf(HasSubstr("<p>Ann</p><img src=\"cid:"), Not(HasSubstr("file:")), Not(HasSubstr(folder))));
    EXPECT_THAT(mail["parts"].dump(), AllOf(HasSubstr(ToHex("GIF89a")), Not(HasSubstr(ToHex("a secret")))));
}

TEST_F(ReplyTest, AQuickReplyTellsWhichLinesOfTheSignatureReadFromTheRight) {
    const int id = Receive("bob@example.org")->GetRecordId();
    CEMailSettingConfig* settings = nullptr;
    (*account)->EMailSettingManager()->GetRawConfig(&settings);
    settings->usingSignature = 1;
    // Each block is judged by its own first letter. The bare Hebrew name turns the whole, so
    // "Example Ltd." has to be marked as left to right inside it. The table keeps the order of its
    // columns with ltr, while its cells are judged one by one.
    settings->signature = "שרה<div>Example Ltd.</div><p class=\"a\">טלפון: 03</p>"
                          "<table><tr><td>דואל</td><td>ann@example.org</td></tr></table>";
    ASSERT_TRUE(Services().EMailReplyManager()->FastReply(AnswerTo(id)));
    const auto reply = ReadWithPython(WaitForMail("bob@example.org"));
    EXPECT_THAT(
        boost::algorithm::unhex(reply["parts"][0]["hex"].string_value()),
        HasSubstr(R"(<div dir="rtl">שרה<div dir="ltr">Example Ltd.</div><p dir="rtl" class="a">טלפון: 03</p>)"
                  R"(<table dir="ltr"><tr><td dir="rtl">דואל</td><td dir="ltr">ann@example.org</td></tr>)"
                  "</table></div>"));
}

TEST_F(ReplyTest, AnInvitationNamesItsSender) {
    // This test receives no mail, so it has to sign in itself.
    SignIn();
    Services().EMailReplyManager()->InviteUser("bob@example.org");
    const auto mail = ReadWithPython(WaitForMail("bob@example.org"));
    EXPECT_THAT(mail["headers"]["Subject"].string_value(), HasSubstr("ann"));
    EXPECT_THAT(boost::algorithm::unhex(mail["parts"][0]["hex"].string_value()), HasSubstr(me));
}

} // namespace
