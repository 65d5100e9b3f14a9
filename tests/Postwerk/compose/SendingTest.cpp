/*
 * Drives compose windows and stored drafts against mail servers that the tests control, then reads
 * what was delivered. A test signs in, opens a window or a draft, acts on it as a person would,
 * and polls with WaitFor, since syncing, storing and sending go on while the test runs. A
 * delivered mail goes through ReadWithPython into JSON, from which Parts picks the decoded
 * contents to compare. Much of the checking is about what must not happen: a second delivery, a
 * recipient who learns of another, or a file that the writer never chose.
 */
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/cipher/Base64.h"
#include "DllUIWrapper/loop/PlaceLoops.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailAttachmentManager.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/send/sent/EMailSentCheckQueue.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "platform/viewkit/Exchange.h"
#include "tests/Postwerk/addrbook/Book.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/send/Sender.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <boost/algorithm/hex.hpp>
#include <gmock/gmock.h>

#include <latch>

using namespace Varnu::PluginNS;
using namespace ZQ::Testing;
using namespace testing;
using json11::Json;

namespace {

// One pixel wide, so that scripts in the page can tell this picture from others by its
// naturalWidth of 1.
constexpr char kDot[] =
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==";

// Ends without a line break, because Parts has to give back exactly these bytes: the break that
// Receive puts after it belongs to the MIME boundary that follows.
constexpr char kTasks[] =
    "BEGIN:VCALENDAR\r\nBEGIN:VTODO\r\nUID:t\r\nSUMMARY:Paint\r\nEND:VTODO\r\nEND:VCALENDAR";

// From the window to the recipient's mailbox, through real servers.
class SendingTest : public SenderTest {
protected:
    SendingTest() { Compose::Prepare(); }

    // Puts a mail with every kind of part into the inbox and then signs in, so a test that calls
    // this must not sign in first. The html goes in as it stands and may refer to the picture as
    // cid:dot@x and to the PDF as cid:plan@x. The nesting matters: the picture is related to the
    // html, while the PDF and the calendar are siblings of both in the outer multipart.
    boost::shared_ptr<CEMailInfo> Receive(const std::string& html) {
        imap.Save(me, "INBOX",
                  "From: Bob <bob@example.org>\r\nTo: " + me +
                      "\r\nSubject: Question\r\nMessage-ID: <m2@x>\r\n"
                      "Content-Type: multipart/mixed; boundary=m\r\n\r\n--m\r\nContent-Type: "
                      "multipart/related; boundary=r\r\n\r\n"
                      "--r\r\nContent-Type: text/html\r\n\r\n" +
                      html +
                      "\r\n"
                      "--r\r\nContent-Type: image/png\r\nContent-ID: <dot@x>\r\nContent-Transfer-Encoding: "
                      "base64\r\n\r\n" +
                      kDot +
                      "\r\n--r--\r\n--m\r\nContent-Type: application/pdf\r\nContent-Disposition: attachment; "
                      "filename=plan.pdf\r\nContent-ID: <plan@x>\r\n\r\n"
                      "the plan\r\n--m\r\nContent-Type: text/calendar; name=tasks.ics\r\n\r\n" +
                      kTasks + "\r\n--m--\r\n");
        return ReadFirst();
    }
    // Expects the mail to be on the server already and to be the first of a fresh account, as it
    // is looked up by the number 1.
    boost::shared_ptr<CEMailInfo> ReadFirst() {
        SignIn();
        Services().EMailFolderSyncManager()->ResyncInbox();
        boost::shared_ptr<CEMailInfo> mail;
        // EXPECT and not ASSERT, which can't be used in a function that returns a value. After a
        // timeout the caller gets whatever the last poll found, which may be null.
        EXPECT_TRUE(WaitFor(
            [&] { return (mail = Services().EMailInfoManager()->GetEMail(1)) && mail->HasSummary(); }));
        return mail;
    }

    // The contents of the parts of this type, or of this file name.
    static std::vector<std::string> Parts(const Json& mail, const std::string& type) {
        std::vector<std::string> contents;
        // One test for type or name, so a part that matches both is taken once. The order of the
        // mail is kept, which callers rely on when they compare with ElementsAre. The contents
        // come as hex because raw bytes, such as those of a picture, would not survive as JSON
        // text.
        for (const Json& part : mail["parts"].array_items())
            if (part["type"] == type || part["file"] == type)
                contents.push_back(boost::algorithm::unhex(part["hex"].string_value()));
        return contents;
    }
    // A closed window alone proves little, as the send loop may still be at work on its draft;
    // both have to be over. A failing ASSERT leaves only this helper, and the calling test goes
    // on.
    void WaitUntilSent(const Compose& window) {
        ASSERT_TRUE(WaitFor([&] {
            return !window->IsOpen() && !Services().EMailSendLoop()->IsSending(window->GetDraftId());
        }));
    }
};

TEST_F(SendingTest, TwoClicksAndASaveBetweenThemSendOneMailWithBothFilesOfOneName) {
    SignIn();
    Compose window(account->GetContext());
    window.TypeInto("to", L"Bob <bob@example.org>");
    Click(window["folder_bccc"]);
    window.TypeInto("bcc", L"eve@example.org");
    // Same name from two folders: neither may replace the other, and the order in which they were
    // attached must hold.
    window.Attach({MakeFile("one/notes.csv", "first"), MakeFile("two/notes.csv", "second")});
    window.Write("Both are here.");
    // Nothing waits between these four calls, so the save, the second click and the closing all
    // meet a sending that has just been asked for.
    window->SendEMail();
    window->AutoSaveDraft();
    window->SendEMail();
    window->Close();
    WaitUntilSent(window);

    const Json mail = ReadWithPython(WaitForMail("bob@example.org"));
    EXPECT_THAT(Parts(mail, "notes.csv"), ElementsAre("first", "second"));
    EXPECT_THAT(Parts(mail, "text/html"), ElementsAre(HasSubstr("Both are here.")));
    // The address must be missing from the headers, yet the mail has to reach that mailbox too,
    // which the next line waits for.
    EXPECT_TRUE(mail["headers"]["Bcc"].is_null());
    WaitForMail("eve@example.org");
    EXPECT_EQ(Count("bob@example.org"), 1);
    // The draft may be gone or may remain, but it must not be left ready, or it could be sent once
    // more.
    const auto draft = window.Stored();
    EXPECT_FALSE(draft && draft->IsReady());
}

TEST_F(SendingTest, AMailLeavesWithTheCopyOfAFileThatComesFromASlowStick) {
    // 2 << 20 is 2,097,152 bytes, or 2 MiB.
    constexpr std::size_t kSize = 2 << 20;
    SignIn();
    // The job posted below blocks on this latch and so plays the slow stick. It is posted before
    // the file is attached, to be ahead of any work on the photo. It holds a reference to the
    // latch, so the test must not end before count_down.
    std::latch stick(1);
    const auto photo = std::filesystem::absolute(MakeFile("stick/photo.jpg", std::string(kSize, 'x')));
    Varnu::CPlaceLoops::Post(photo, [&] { stick.wait(); });
    Compose window(account->GetContext());
    window.TypeInto("to", L"bob@example.org");
    window.Attach({photo});
    window.Write("It is here.");
    window.Press("tab_save_draft");
    // While the stick hangs there is no copy yet, so the stored draft has to name the original;
    // otherwise the attachment would be lost with the program.
    EXPECT_EQ(window.Stored()->GetAttachmentList().at(0)->GetFullPath(), photo) << "in case the program ends";
    window.Press("tb_send");
    // Send was pressed, but the window has to stay until the file has been read.
    EXPECT_TRUE(window->IsOpen());
    stick.count_down();
    ASSERT_TRUE(WaitFor([&] { return !window->IsOpen(); }));
    // Removed as soon as the window has closed and before the sending is known to be over: from
    // here on the mail can only be complete if it uses the copy.
    std::filesystem::remove(photo);
    WaitUntilSent(window);
    EXPECT_THAT(Parts(ReadWithPython(WaitForMail("bob@example.org")), "photo.jpg"),
                ElementsAre(SizeIs(kSize)));
}

// A second Send would deliver it twice, and what was written meanwhile would go with the sent draft.
TEST_F(SendingTest, AMailThatIsOnItsWayIsNotOpenedAgain) {
    SignIn();
    const auto draft = Write({"bob@example.org"}, "Hello");
    // Everything between Start and Finish meets the draft while it is being sent. Asking for its
    // editor must leave no window that OpenExistsEditForm could find.
    Start(draft);
    IEMailEditorAction::ShowEditorForDraft(account->GetContext(), draft);
    EXPECT_FALSE(IEMailEditorAction::OpenExistsEditForm(account->GetContext(), draft->GetEMailId()));
    Finish(draft);
}

// Its window has held it back.
TEST_F(SendingTest, AMailThatWaitsGoesWhenItsWindowIsClosedUnlessItWasChanged) {
    SignIn();
    // With the server stopped, both drafts fail to go out and stay behind as waiting ones.
    smtp.Stop();
    // Tries to send the draft, waits for the outcome and opens the window on the draft as it is
    // stored after that.
    const auto open = [&](const draft_ptr& draft) {
        Start(draft);
        IEMailEditorAction::ShowEditorForDraft(account->GetContext(), Finish(draft));
    };
    const auto corrected = Write({"ben@example.org"}, "Lunch"), read = Write({"cleo@example.org"}, "Dinner");
    open(corrected);
    Compose first;
    first.Write("at two");
    // The failed attempt may already have reported this subject. Only a message that comes after
    // the closing shows that the person was told.
    errors.clear();
    first.Close(ZQ::UI::AnswerYes);
    EXPECT_TRUE(WaitFor([&] {
        return std::ranges::any_of(errors, [](const auto& text) { return text.find(L"Lunch") != text.npos; });
    })) << "the person believes that it goes by itself";

    open(read);
    Compose second;
    // The attempts fail while the server is still down and lengthen the pause before the next one.
    // Once the server is back, the mail can't simply be due again soon, so its arrival is owed to
    // the closing of the window.
    for (int attempt = 0; attempt < 4; ++attempt) // each is followed by a longer pause
        Services().EMailSendLoop()->SendWaiting();
    smtp.Start();
    second.Close();
    WaitForMail("cleo@example.org");
    // Counted after the other mail has arrived, when the server had been reachable for a while:
    // the changed draft must wait for a new Send.
    EXPECT_EQ(Count("ben@example.org"), 0);
}

// As a server may drop the second mail of a Message-ID.
TEST_F(SendingTest, AMailThatMayHaveArrivedIsAskedAboutAndIsAnotherOneOnceItIsChanged) {
    // Atomic because the handler below reads it while the test changes it.
    std::atomic<bool> answers = true;
    // The server has taken the mail when it gives this reply. Emptying the reply keeps that from
    // the sender, who then can't know whether the mail arrived.
    SignInThrough([&](std::string& reply) {
        if (!answers && reply.starts_with("250 2.0.0 Ok: queued"))
            reply.clear();
    });
    ServerAccount office(imap, "office@example.org", &smtp);
    const std::wstring question =
        Varnu::LangUtils::GetMText("The recipients may have this mail already. Send it again?");
    // Each case changes the open draft in its own way; ids is the number of different Message-IDs
    // that the two delivered mails should have. An untouched mail keeps its ID, which makes 1.
    // Other text or another sending account makes it a new mail, which makes 2.
    const struct {
        std::string to;
        std::function<void(Compose&)> change;
        std::size_t ids;
    } cases[] = {{"ben", [](Compose&) {}, 1},
                 {"cleo", [](Compose& window) { window.Write("changed"); }, 2},
                 {"dan",
                  [](Compose& window) {
                      // The change goes through the store here: the window is closed with saving
                      // and the draft is opened anew, so that the new ID can't depend on the first
                      // window.
                      window.Write("changed");
                      window.Close(ZQ::UI::AnswerYes);
                      IEMailEditorAction::ShowEditorForDraft(window->GetContext(), window.Stored());
                  },
                  2},
                 {"eve",
                  [&](Compose& window) {
                      // The sender alone changes, not the text. The draft must have reached the
                      // other account's store before Send is pressed.
                      window->ChangeAccount(office.GetContext());
                      ASSERT_TRUE(WaitFor([&] { return window.StoredIn(office.GetContext()) != nullptr; }));
                  },
                  2}};
    for (const auto& [name, change, ids] : cases) {
        SCOPED_TRACE(name);
        const std::string to = name + "@example.org";
        answers = false;
        const auto draft = Write({to}, "Hello");
        Start(draft);
        // Failed for the sender, although the next line finds the mail in the mailbox: just the
        // state that the question is about.
        ASSERT_EQ(Finish(draft)->GetState(), send_state_failed);
        WaitForMail(to);
        answers = true;

        IEMailEditorAction::ShowEditorForDraft(account->GetContext(), Finish(draft));
        Compose first;
        change(first);
        // Only the case that closes its window needs a second Compose, which takes over the window
        // opened last. The others go on in the first.
        std::optional<Compose> reopened;
        if (!first->IsOpen())
            reopened.emplace();
        // The answer has to be set before the press, since the question comes up during it. Press
        // hands back the messages that were shown.
        AnswerMessageBox(ZQ::UI::AnswerOK);
        EXPECT_THAT((reopened ? *reopened : first).Press("tb_send"), Contains(HasSubstr(question)));
        EXPECT_TRUE(WaitFor([&] { return Count(to) == 2; }));
        const std::string headers =
            imap.Admin({"fetch", "-u", to, "hdr.message-id", "mailbox", "INBOX", "all"});
        // Collects what stands between each "qzt_" and the next '@'. As a set it drops repeats:
        // two mails with one ID give size 1, two with different IDs give 2.
        std::set<std::string> found;
        for (std::size_t at = 0; (at = headers.find("qzt_", at)) != headers.npos; ++at)
            found.insert(headers.substr(at, headers.find('@', at) - at));
        EXPECT_EQ(found.size(), ids) << headers;
        // After the second delivery the draft must be gone or no longer ready, so that it doesn't
        // go a third time.
        EXPECT_TRUE(WaitFor([&] {
            const auto left = Services().EMailDraftManager()->GetExists(draft->GetEMailId());
            return !left || !left->IsReady();
        }));
    }
}

TEST_F(SendingTest, AChangedIndividualMailIsAnotherOneForWhomMayHaveTheFirst) {
    // Counts the acceptances that may still pass. With 1, the first reply takes it to 0 and is
    // kept; the second takes it to -1 and is emptied. Ben's mail is thus known to be sent, while
    // Cleo's is in doubt.
    std::atomic<int> answers = 1;
    SignInThrough([&](std::string& reply) {
        if (reply.starts_with("250 2.0.0 Ok: queued") && --answers < 0)
            reply.clear();
    });
    const auto draft = Write({"ben@example.org", "cleo@example.org"}, "Hello");
    // Makes one mail for each recipient, each with its own reply from the server, so the two can
    // end differently.
    draft->SetDraftType(draft_type_individually);
    Start(draft);
    ASSERT_EQ(Finish(draft)->GetState(), send_state_failed);
    const std::string first = ReadWithPython(WaitForMail("cleo@example.org"))["headers"]["Message-ID"].dump();
    // Enough for all further replies to pass.
    answers = 10;

    IEMailEditorAction::ShowEditorForDraft(account->GetContext(), Finish(draft));
    Compose window;
    window.Write("changed");
    AnswerMessageBox(ZQ::UI::AnswerOK);
    // One question, and it names only the recipient in doubt. Ben is not asked about and, as the
    // last line checks, gets nothing more.
    EXPECT_THAT(window.Press("tb_send"), ElementsAre(HasSubstr(L"cleo@example.org")));
    ASSERT_TRUE(WaitFor([&] { return Count("cleo@example.org") == 2; }));
    // Fetches only the second mail, so its ID can be compared with that of the first.
    const std::string headers =
        imap.Admin({"fetch", "-u", "cleo@example.org", "hdr.message-id", "mailbox", "INBOX", "2"});
    // first is a dumped JSON string, so it begins with a quotation mark and '<'. Starting at 2
    // skips both and leaves 36 characters of the ID itself.
    EXPECT_THAT(headers, AllOf(HasSubstr("qzt_"), Not(HasSubstr(first.substr(2, 36)))));
    EXPECT_EQ(Count("ben@example.org"), 1);
}

TEST_F(SendingTest, AReplyWithAPastedPictureIsSavedOpenedAgainAndSentWithEachPictureOnce) {
    // A file on this computer that the received html points to by path. Neither its bytes nor its
    // name may leave with the reply.
    const auto secret = std::filesystem::absolute(MakeFile("secret.png", "nobody's business"));
    const auto question =
        Receive("<p>Which <b>one</b>?</p><img src='cid:dot@x'><img data-qzt-cid=1 src='file://" +
                secret.string() + "'>");
    IEMailEditorAction::CreateEditorForEMail(account->GetContext(), question, "", false);
    Compose first;
    first.Write("This one:");
    const std::string dot = Varnu::DecodeBase64(kDot);
    const auto services = Varnu::CDllApplication::GetServices();
    const CMiniComPointerT small(services->GetImageService()->Decode(dot.data(), int(dot.size())));
    // The same picture enlarged to 9 by 9, so that its width tells the pasted picture from the
    // quoted one.
    services->GetClipboardService()->SetImage(
        CMiniComPointerT(services->GetImageService()->Resize(small.Get(), {}, 9, 9)).Get());
    PressKey('V', Ctrl);
    first.Close(ZQ::UI::AnswerYes);
    ASSERT_TRUE(WaitFor([&] { return !first->IsOpen(); })); // once the picture is stored

    IEMailEditorAction::ShowEditorForDraft(account->GetContext(), first.Stored());
    Compose again;
    // The pasted picture stands first, above the quote, hence 9 before 1. The filter drops images
    // of width 0, such as the one that points to the local file, which must not load.
    ASSERT_TRUE(WaitFor([&] {
        return again.Holds("[...document.images].map(i => i.naturalWidth).filter(Boolean) == '9,1'");
    }));
    again.Press("tb_send");

    const Json reply = ReadWithPython(WaitForMail("bob@example.org"));
    EXPECT_EQ(reply["headers"]["References"], "<m2@x>");
    // Exactly two pictures: the quoted one byte for byte, and the pasted one, whose encoding isn't
    // known here and which is therefore checked by its PNG signature alone.
    EXPECT_THAT(Parts(reply, "image/png"), UnorderedElementsAre(dot, AllOf(StartsWith("\x89PNG"), Ne(dot))));
    const std::string html = Parts(reply, "text/html").at(0);
    EXPECT_THAT(html, AllOf(HasSubstr("<p>Which <b>one</b>?</p>"), Not(HasSubstr("secret"))));
    // Each part with a Content-ID must be used by the html. The ID comes as <id>, so its first and
    // last characters are cut off; the closing quotation mark keeps a longer ID from matching by
    // its beginning.
    for (const Json& part : reply["parts"].array_items())
        if (const std::string id = part["cid"].string_value(); !id.empty()) {
            EXPECT_THAT(html, HasSubstr("cid:" + id.substr(1, id.size() - 2) + '"'));
        }
}

// The row shows that address, as his name alone could mean the other one.
TEST_F(SendingTest, AnAnswerNamesAFriendWhoWritesFromASecondAddress) {
    const auto question = Receive("<p>Which one?</p>");
    const Book book(account->GetContext());
    // The address book knows him by another address than the one he wrote from.
    book.Add("Bob", {"bob@work.example"});
    IEMailEditorAction::CreateEditorForEMail(account->GetContext(), question, "", false);
    Compose window;
    ASSERT_THAT(window.Tokens("to"), ElementsAre(L"bob@example.org"));
    window.Write("This one");
    window.Press("tb_send");
    EXPECT_THAT(ReadWithPython(WaitForMail("bob@example.org"))["headers"]["To"].string_value(),
                HasSubstr("Bob"));
}

TEST_F(SendingTest, ANewMailNamesThemToo) {
    Receive("<p>Which one?</p>");
    const Book book(account->GetContext());
    book.Add("Bob", {"bob@work.example"});
    Compose window(account->GetContext());
    // Only the beginning of the address is typed. Return is pressed once the list of suggestions
    // is there, and it has to pick the full address.
    window.TypeInto("to", L"bob@exa");
    ASSERT_TRUE(WaitFor([] { return FindInWindows("address_list") != nullptr; }));
    PressKey(ZQ::Types::KeyReturn);
    ASSERT_THAT(window.Tokens("to"), ElementsAre(HasSubstr(L"bob@example.org")));
    window["subject"]->SetText(L"Hello");
    window.Write("This one");
    window.Press("tb_send");
    EXPECT_THAT(ReadWithPython(WaitForMail("bob@example.org"))["headers"]["To"].string_value(),
                HasSubstr("Bob"));
}

// By what only reads like the address of a picture in its styles.
TEST_F(SendingTest, AReplyTakesNoPartOfAnotherMailAlong) {
    // Three decoys that name the file 2.contract without loading it: a string in a style sheet, a
    // font name, and a single quoted url whose text contains what looks like the end of one url
    // and the start of another.
    const auto question = Receive("<style>p::before { content: 'url(cid:2.contract)' }</style>"
                                  "<p style='font-family: \"url(cid:2.contract)\"'>Which one?</p>"
                                  "<p style='background: url(\"cid:x)url(cid:2.contract\")'>This?</p>");
    // The second mail of the account, so its file is stored under the number 2 and its Content-ID:
    // "2.contract", the very key that the decoys name.
    imap.Save(me, "INBOX",
              "From: bank@example.org\r\nMessage-ID: <m3@x>\r\nContent-Type: application/pdf\r\n"
              "Content-ID: <contract>\r\n\r\nnobody's business");
    Services().EMailFolderSyncManager()->ResyncInbox();
    // Without this wait the test could pass merely because there was no such file to take along
    // yet.
    ASSERT_TRUE(
        WaitFor([&] { return Services().EMailAttachmentManager()->GetItem("2.contract") != nullptr; }));
    IEMailEditorAction::CreateEditorForEMail(account->GetContext(), question, "", false);
    Compose window;
    window.Write("This one");
    window.Press("tb_send");
    EXPECT_THAT(Parts(ReadWithPython(WaitForMail("bob@example.org")), "application/pdf"), IsEmpty());
}

TEST_F(SendingTest, AForwardBringsTheFilesAndThePictureThatWereStillOnTheServer) {
    // The PDF is also named by an image of width 0. It must still arrive as a file, and only once.
    // The real picture comes first, as the check of document.images[0] needs.
    const auto question = Receive("<p>See <img src='cid:dot@x'><img src='cid:plan@x' width=0></p>");
    IEMailEditorAction::CreateEditorForEMailForward(account->GetContext(), question);
    Compose window;
    window.TypeInto("to", L"cleo@example.org");
    // Until the picture has come, sending without it is asked about.
    ASSERT_TRUE(WaitFor([&] { return window.Holds("document.images[0]?.naturalWidth"); }));
    window.Press("tb_send");
    const Json mail = ReadWithPython(WaitForMail("cleo@example.org"));
    EXPECT_THAT(Parts(mail, "plan.pdf"), ElementsAre("the plan"));
    EXPECT_THAT(Parts(mail, "tasks.ics"), ElementsAre(kTasks));
    EXPECT_THAT(Parts(mail, "image/png"), SizeIs(1));
}

// Each account numbers its mails by itself, and the pictures of many are called "logo".
TEST_F(SendingTest, AnotherSenderSendsThePartsOfTheQuotedMailAndKeepsThoseOfItsOwn) {
    using std::string_literals::operator""s;
    // The suffix s keeps the length of the literal: the picture contains zero bytes, and a plain C
    // string would end at the first.
    const std::string dot = Varnu::DecodeBase64(kDot),
                      logo = "GIF89a\1\0\1\0\x80\0\0\0\0\0\xff\xff\xff,\0\0\0\0\1\0\1\0\0\2\2D\1\0;"s;
    Receive("<img src='cid:dot@x'>");
    // Reads a stored part from whichever account's services are passed in. A missing part gives an
    // empty string, so it can be polled and compared without a separate check.
    const auto partOf = [](auto& services, const std::string& key) {
        std::string name;
        IEMailAttachmentSystemManager::bytes_t bytes;
        return services.EMailAttachmentSystemManager()->Get(key, name, bytes) ? *bytes : "";
    };
    // Both parts must be stored in this account before the other one gets different contents under
    // the same keys; the clash is what the test is about.
    for (const char* key : {"1.dot@x", "1.plan@x"})
        ASSERT_TRUE(WaitFor([&] { return Services().EMailAttachmentManager()->GetItem(key) != nullptr; }));

    StoreAccount office("office@example.org");
    const int id = office.AddMail({.folderId = office.AddFolder("INBOX", 1),
                                   .text = R"(<div class="zorvan-mail">Our <img src="cid:1.dot@x"></div>)"});
    // Gives the office's mail a file as well, stored under "1.plan@x". The fields are set first,
    // and Update comes last to write them.
    office.Write([&](auto& store) {
        auto file = store.GetOrCreateAttachmentPart("1_3", EMailNS::kAttachmentPart, id);
        std::tie(file->m_fileName, file->localpath) = std::pair("plan.pdf", "1.plan@x");
        file.Update();
    });
    // Same keys as in the first account, other bytes. No callback is passed, so the end of each
    // save is found by reading the part back.
    for (const auto& [key, bytes] : {std::pair("1.dot@x"s, logo), {"1.plan@x", "the office's"}}) {
        office.Services().EMailAttachmentSystemManager()->AsyncSave(
            key, key == "1.plan@x" ? "plan.pdf" : "logo.gif", boost::make_shared<std::string>(bytes), {});
        ASSERT_TRUE(WaitFor([&] { return partOf(office.Services(), key) == bytes; }));
    }

    // Straight changes the sender once. Undone empties the text before the change and brings it
    // back by undo afterwards, so the quoted picture returns under another account. ThereAndBack
    // changes to the account, back to the office and to the account again. All three end with the
    // same sender and must send the same parts.
    enum way_t { Straight, Undone, ThereAndBack };
    for (const auto& [way, recipient] : {std::pair(Straight, "bob@example.org"s),
                                         {Undone, "cleo@example.org"},
                                         {ThereAndBack, "dan@example.org"}}) {
        IEMailEditorAction::CreateEditorForEMailForward(office.Context(),
                                                        office.Services().EMailInfoManager()->GetEMail(id));
        Compose window;
        window.TypeInto("to", Varnu::CCodecConvertHelper::Utf8ToUnicode(recipient));
        window.Write("Look");
        // Changing the account is finished when the page answers scripts again and the draft is in
        // the new account's store. Going on earlier could meet the old page or the old draft.
        const auto moveTo = [&](const auto& context) {
            window->ChangeAccount(context);
            EXPECT_TRUE(WaitFor([&] { return window.Holds("true") && window.StoredIn(context); }));
        };
        if (way == Undone) {
            PressKey('A', Ctrl);
            PressKey(ZQ::Types::KeyDelete);
            ASSERT_TRUE(WaitFor([&] { return window.Holds("!document.images.length"); }));
        }
        moveTo(account->GetContext());
        if (way == ThereAndBack) {
            moveTo(office.Context());
            moveTo(account->GetContext());
        }
        if (way == Undone) {
            PressKey('Z', Ctrl);
            ASSERT_TRUE(WaitFor([&] { return window.Holds("document.images[0]?.naturalWidth"); }));
        }
        window.Press("tab_save_draft");
        window.Close();

        // The draft is saved, closed and opened again before it is sent, so the right parts have
        // to be in the store and not just in the first page.
        IEMailEditorAction::ShowEditorForDraft(account->GetContext(), window.Stored());
        Compose again;
        EXPECT_TRUE(WaitFor([&] { return again.Holds("document.images[0]?.naturalWidth"); }));
        again.Press("tb_send");
        const Json mail = ReadWithPython(WaitForMail(recipient));
        // The mail must carry the office's bytes, not those that the sending account holds under
        // the same keys. On a failure, way tells the round: 0, 1 or 2.
        EXPECT_THAT(Parts(mail, "image/gif"), ElementsAre(logo)) << way;
        EXPECT_THAT(Parts(mail, "image/png"), IsEmpty()) << way;
        EXPECT_THAT(Parts(mail, "plan.pdf"), ElementsAre("the office's")) << way;
        // Nor may sending write over what either account had stored under these keys.
        EXPECT_EQ(partOf(Services(), "1.dot@x"), dot) << way;
        EXPECT_EQ(partOf(Services(), "1.plan@x"), "the plan") << way;
        EXPECT_EQ(partOf(office.Services(), "1.dot@x"), logo) << way;
    }
}

// The window shows them by what they hold, whatever they are called.
TEST_F(SendingTest, AnAnswerTakesAlongThePicturesThatItsQuoteShowsAndNoOtherFile) {
    const std::string webp = "UklGRiQAAABXRUJQVlA4IBgAAAAwAQCdASoBAAEADMDOJaQAA3AA/uxnAAA=",
                      pdf = "JVBERi0xLjQ=";
    std::string html, files;
    // Type, name and content in base64, often at odds: a picture sent as a plain byte stream, one
    // named like a program, and two PDFs that call themselves PNG. The content alone must decide.
    for (const auto& [type, name, content] : {std::array<std::string, 3>{"image/webp", "price.webp", webp},
                                              {"application/octet-stream", "image001", kDot},
                                              {"image/png", "Invoice.hta", kDot}, // and a program
                                              {"image/png", "offer.odt", pdf},
                                              {"image/png", "offer", pdf}}) {
        // The images are added in the order of the table, so the widths checked below can be read
        // row by row.
        html += "<img src='cid:" + name + "'>";
        files += "--r\r\nContent-Type: " + type + "; name=" + name + "\r\nContent-ID: <" + name +
                 ">\r\nContent-Transfer-Encoding: base64\r\n\r\n" + content + "\r\n";
    }
    imap.Save(
        me, "INBOX",
        "From: bob@example.org\r\nSubject: Prices\r\nContent-Type: multipart/related; boundary=r\r\n\r\n"
        "--r\r\nContent-Type: text/html\r\n\r\n" +
            html + "\r\n" + files + "--r--\r\n");
    const auto question = ReadFirst();
    IEMailEditorAction::CreateEditorForEMail(account->GetContext(), question, "", false);
    Compose window;
    window.Write("This one");
    // The first three rows are pictures and have a width of 1; the two PDFs can't be shown and
    // stay at 0.
    ASSERT_TRUE(WaitFor(
        [&] { return window.Holds("[...document.images].map(i => i.naturalWidth) == '1,1,1,0,0'"); }));
    // Those that are no pictures have come, too.
    ASSERT_TRUE(WaitFor([&] { return Services().EMailAttachmentManager()->GetItem("1.offer") != nullptr; }));
    window.Press("tb_send");
    const Json reply = ReadWithPython(WaitForMail("bob@example.org"));
    EXPECT_THAT(Parts(reply, "image/webp"), ElementsAre(Varnu::DecodeBase64(webp)));
    // Both arrive as image/png, whatever type they came with: one was declared a byte stream, the
    // other had the name of a program.
    EXPECT_THAT(Parts(reply, "image/png"), ElementsAre(Varnu::DecodeBase64(kDot), Varnu::DecodeBase64(kDot)));
    // The name must end in .png now. The quotation mark stands for the end of the name, so
    // "Invoice.hta.png" doesn't count as "Invoice.hta".
    EXPECT_THAT(reply.dump(), AllOf(HasSubstr("Invoice.hta.png\""), Not(HasSubstr("Invoice.hta\""))));
}

TEST_F(SendingTest, EachRecipientOfAnIndividualMailIsGreetedByName) {
    SignIn();
    const Book book(account->GetContext());
    book.Add("Dan Lee", {"dan@example.org"});
    // Dan is reached through a label only, so his name has to come from the address book, while
    // the names of the other two are typed with their addresses.
    book.data->CreateLabel("Crew", {"dan@example.org"});
    book.Settle();
    Compose window(account->GetContext());
    window.TypeInto("to", L"crew");
    PressKey(ZQ::Types::KeyReturn);
    window.TypeInto("to", L"Bob <bob@example.org>, Cleo <cleo@example.org>");
    window["subject"]->SetText(L"Hello");
    window.PickMore("tb_editor_individually_send");
    window.Write(", welcome");
    window.Press("tab_save_draft");
    // The greeting is a placeholder in the draft until each mail is made; the summary must not
    // show its raw form with the percent sign.
    EXPECT_THAT(window.Stored()->GetSummary(), AllOf(HasSubstr(L", welcome"), Not(HasSubstr(L"%"))));
    window.Press("tb_send");
    EXPECT_THAT(Parts(ReadWithPython(WaitForMail("bob@example.org")), "text/html"),
                ElementsAre(HasSubstr("Bob, welcome")));
    EXPECT_THAT(Parts(ReadWithPython(WaitForMail("cleo@example.org")), "text/html"),
                ElementsAre(HasSubstr("Cleo, welcome")));
    EXPECT_THAT(Parts(ReadWithPython(WaitForMail("dan@example.org")), "text/html"),
                ElementsAre(HasSubstr("Dan Lee, welcome")));
}

// Whatever follows such a mail, also on another device, which has the server's copy alone.
TEST_F(SendingTest, TheRecipientsOfAnIndividualMailNeverLearnOfOneAnother) {
    const std::string bob = "bob@example.org", cleo = "cleo@example.org";
    SignIn();
    // Has the sent mail uploaded to the server, where the second sign-in below will find it.
    Services().EMailSentCheckQueue()->SetAutoSaveMethod(CEMailSentCheckQueue::method_upload);
    {
        Compose window(account->GetContext());
        window.TypeInto("to", L"bob@example.org, cleo@example.org,");
        window["subject"]->SetText(L"Offer");
        window.PickMore("tb_editor_individually_send");
        window.Write(", welcome");
        window.Press("tb_send");
        WaitUntilSent(window);
    }
    WaitForMail(me, "Sent");
    // From here on the account is a fresh one that knows the sent mail only from the server's Sent
    // folder.
    account.reset();
    SignIn();
    Services().EMailFolderSyncManager()->ResyncSentbox();
    boost::shared_ptr<CEMailInfo> mail;
    ASSERT_TRUE(WaitFor([&] {
        mail = Services().EMailInfoManager()->GetEMail(1);
        return mail && !mail->GetTextPart()->IsEmpty();
    }));

    const auto context = account->GetContext();
    const Json quickReply =
        Json::object{{"emailId", 1},
                     {"toList", Json::array{Json::object{{"address", bob}}, Json::object{{"address", cleo}}}},
                     {"subject", "Re: Offer"},
                     {"body", "PS"}};
    // KeepReply stores the draft under an ID made from this key, and NewId with the same key finds
    // it again.
    const std::string key(32, 'a');
    // Four ways from the sent mail back to a window with both recipients: editing it again,
    // answering all, moving a quick reply to the full editor, and opening a quick reply that was
    // kept as a draft.
    const std::function<void()> ways[] = {
        [&] { IEMailEditorAction::CreateEditorForEMailReEdit(context, mail); },
        [&] { IEMailEditorAction::CreateEditorForEMail(context, mail, "", true); },
        [&] { Services().EMailReplyManager()->SwitchToFullEditor(quickReply); },
        [&] {
            Services().EMailReplyManager()->KeepReply(quickReply, key);
            IEMailEditorAction::ShowEditorForDraft(
                context, Services().EMailDraftManager()->GetExists(CEMailDraftItemInfo::NewId(key)));
        }};
    // Starts at 1 for the mail sent above, and each way adds one for each recipient. Waiting for
    // the count in every round keeps the mails in order, so that the second in the mailbox is the
    // one edited again.
    for (int mails = 1; const auto& open : ways) {
        open();
        Settle();
        Compose window;
        EXPECT_THAT(window.Tokens("to"), SizeIs(2));
        window.Press("tb_send");
        WaitUntilSent(window);
        ++mails;
        EXPECT_TRUE(WaitFor([&] { return Count(bob) == mails; })); // one may overtake another
    }
    Services().EMailReplyManager()->FastReply(quickReply);
    for (const auto& [person, other] : {std::pair{bob, cleo}, {cleo, bob}}) {
        // 1 original, 4 from the ways above and 1 from FastReply make 6. The headers of all of
        // them are searched for the other address.
        EXPECT_TRUE(WaitFor([&] { return Count(person) == 6; })) << person;
        EXPECT_THAT(imap.Admin({"fetch", "-u", person, "hdr", "mailbox", "INBOX", "all"}),
                    Not(HasSubstr(other)));
    }
    // The first line of the output is a label of the fetch command and is cut off, which leaves
    // the text of the mail for the parser.
    const std::string second = imap.Admin({"fetch", "-u", bob, "text", "mailbox", "INBOX", "2"});
    EXPECT_THAT(Parts(ReadWithPython(second.substr(second.find('\n') + 1)), "text/html"),
                ElementsAre(HasSubstr("bob, welcome")));
}

TEST_F(SendingTest, AnIndividualInvitationNamesNobodyElse) {
    SignIn();
    Compose window(account->GetContext());
    window.TypeInto("to", L"bob@example.org, cleo@example.org,");
    window["subject"]->SetText(L"Party");
    for (const char* const entry : {"tb_editor_individually_send", "tb_editor_new_meeting"})
        window.PickMore(entry);
    window.Write(", come");
    Varnu::TimeHelper::SetNow(Varnu::TimeHelper::Now() - 3600); // or it may have begun by now
    window.Press("tb_send");
    Varnu::TimeHelper::SetNow(0);
    const Json mail = ReadWithPython(WaitForMail("bob@example.org"));
    // The backslash before the comma is how iCalendar escapes commas in text. Greeting and
    // attendee are those of this recipient alone.
    EXPECT_THAT(Parts(mail, "text/calendar"),
                ElementsAre(AllOf(HasSubstr("MAILTO:bob@example.org"), Not(HasSubstr("cleo")),
                                  HasSubstr("DESCRIPTION:bob\\, come"))));
    // Nor does what changes it.
    const auto& meetings = CMeetingManager::Of(account->GetContext());
    show_list_t shown;
    // The meeting is stored apart from the delivery, so it is polled for; the check for an empty
    // list has to come before shown[0].
    ASSERT_TRUE(WaitFor([&] {
        shown = meetings->GetDisplayMeetingList(0, INT_MAX);
        return !shown.empty() && shown[0].meeting->GetInvitation();
    }));
    EXPECT_THAT(shown[0].meeting->GetDescription(), Not(HasSubstr("%")));
    // Only built, not sent: the notice of a change has to keep both recipients and still be an
    // individual mail.
    const auto update = MeetingMail::DraftChange(*shown[0].meeting, draft_file_meeting_update, "");
    EXPECT_EQ(update->GetDraftType(), draft_type_individually);
    EXPECT_THAT(update->GetTo()->GetList(), SizeIs(2));
}

TEST_F(SendingTest, AGreetingStandsBeforeWhatWasWritten) {
    SignIn();
    Compose window(account->GetContext());
    window.TypeInto("to", L"carl@example.org");
    window["subject"]->SetText(L"Hello");
    // The text is written before the option is picked, so the greeting has to be put in front of
    // what is there, and apart from it: "carlPlease" must not arise.
    window.Write("Please come");
    window.PickMore("tb_editor_individually_send");
    window.Press("tb_send");
    const std::string html = Parts(ReadWithPython(WaitForMail("carl@example.org")), "text/html").at(0);
    EXPECT_THAT(html, AllOf(HasSubstr("carl"), HasSubstr("Please come"), Not(HasSubstr("carlPlease"))));
}

TEST_F(SendingTest, AGreetingThatUndoBringsBackIsNotSentToAllAtOnce) {
    SignIn();
    Compose window(account->GetContext());
    window.TypeInto("to", L"carl@example.org");
    window["subject"]->SetText(L"Hello");
    window.Write("Please come");
    // Picked twice: the first time adds one placeholder, the second turns the option off and
    // removes it.
    for (const char* const shown : {"1", "0"}) {
        window.PickMore("tb_editor_individually_send");
        ASSERT_TRUE(WaitFor([&] {
            return window.Holds(std::string("body.querySelectorAll('[data-replace]').length == ") + shown);
        }));
    }
    // Undo has to go to the text, so the editor needs the focus. Afterwards the placeholder is
    // back while the option is still off, and it must not go out raw.
    window["editor"]->SetFocus();
    PressKey('Z', Ctrl);
    ASSERT_TRUE(WaitFor([&] { return window.Holds("body.querySelector('[data-replace]')"); }));
    window.Press("tb_send");
    const std::string html = Parts(ReadWithPython(WaitForMail("carl@example.org")), "text/html").at(0);
    EXPECT_THAT(html, AllOf(HasSubstr("Please come"), Not(HasSubstr("%To"))));
}

// What can't be sent at all is refused while the window is open, and no large file holds it up.
TEST_F(SendingTest, AFileIsRefusedWhenItIsAttachedOrNotAtAll) {
    SignIn();
    // Makes a file of one byte and stretches it to the wanted size. The name is returned as a
    // relative path, so the file has to be in the working directory.
    const auto resize = [](const char* name, std::uintmax_t size) {
        std::filesystem::resize_file(MakeFile(name, "x"), size); // it takes no room on the disk
        return std::filesystem::path(name);
    };
    Compose window(account->GetContext());
    window.Attach({resize("clip.mkv", 30'000'000)});
    AnswerMessageBox(1);
    window.Attach({resize("film.mkv", 980'000'000)});
    // One message for both attachments: 30,000,000 bytes are accepted in silence, 980,000,000 are
    // refused by name.
    EXPECT_THAT(TakeMessages(), ElementsAre(AllOf(HasSubstr(L"film.mkv"), Not(HasSubstr(L"clip.mkv")))));
    window.Press("tab_save_draft");
    EXPECT_TRUE(WaitFor([&] { // the original may be deleted now
        // Only the accepted file is in the draft, and its path has to change from the original to
        // another one once the copy is made.
        const auto& files = window.Stored()->GetAttachmentList();
        return files.size() == 1 && files[0]->GetFullPath() != std::filesystem::absolute("clip.mkv");
    }));
}

} // namespace
