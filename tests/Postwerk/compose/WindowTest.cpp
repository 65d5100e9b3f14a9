/*
 * Drives the mail compose window the way a person would and checks what comes out of it. The tests
 * open it through the static functions of IEMailEditorAction, through the quick reply, or directly
 * with the Compose helper. They then look at its controls, at script expressions evaluated in its
 * page, and at the draft that ends up in the store. The fixture supplies an account with two
 * folders, mails with known recipients, and a body to quote. Much of the work finishes after the
 * call that starts it, so the tests wait with WaitFor or Settle before they judge. Answers to
 * message boxes are queued before the step that raises them.
 */
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/config/EMailSettingManager.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/protocol/EMailCloudFormat.h"
#include "Postwerk/email/send/loop/SendReports.h"
#include "Postwerk/email/send/reply/EMailEditContent.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/store/IndividualMark.h"
#include "Postwerk/email/store/bean/EMailDraftBeans.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/notify/AppActions.h"
#include "platform/json11/Json.h"
#include "platform/viewkit/TestingOpener.h"
#include "tests/Postwerk/addrbook/Book.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/RichComposer/Crash.h"
#include "tests/support/Repeat.h"

#include <gmock/gmock.h>

using namespace Varnu::PluginNS;
using namespace ZQ::Testing;
using namespace ZQ::UI;
using namespace testing;
using Editor = IEMailEditorAction;
namespace fs = std::filesystem;

namespace {

// GoogleTest builds a new fixture for each test, so the account starts empty and the first mail
// stored gets the id 1. Several tests count on that when they name the mail as 1 in a quick reply
// or the picture as "1_2", so a mail added earlier in such a test would break them.
class WindowTest : public Test {
protected:
    // The body runs after the member initialisers, so the account, its folders and the context
    // exist already when Compose::Prepare is called.
    WindowTest() { Compose::Prepare(); }

    // Gives a stored mail its text afterwards, as if it had been downloaded late. The call only
    // starts the work. A test that needs the text before it opens the editor lets account.Settle()
    // finish first; one that wants it to arrive in an open window calls this after opening and
    // then waits on the page.
    void StoreText(int mailId, const std::string& html) {
        const auto text = boost::make_shared<std::string>(html);
        account.Services().EMailSyncToDbLoop()->AsyncTextSaved(mailId, "", text, text, {});
    }

    // From Ben to this account and Cleo, with a copy to Dan and a blind one to Eve.
    boost::shared_ptr<CEMailInfo> Receive(const std::string& subject = "Plan",
                                          const std::string& replyTo = "") {
        const int id = account.AddMail(
            {.folderId = inbox, .subject = subject, .from = "ben@example.org", .text = kText});
        // The recipients are written in a second step, in the serialised form that the address
        // list makes, and the mail is fetched from the manager last, so that what is returned is
        // read after they are in the row.
        account.Write([&](auto& store) {
            const auto write = [](auto& column, std::initializer_list<std::string> addresses) {
                EMailAddressMetaInfoList list;
                // Empty addresses are skipped, so the default replyTo of "" gives an empty list
                // and not a list with one blank entry.
                for (const auto& address : addresses)
                    if (!address.empty())
                        list.Add(address, "");
                list.GetBuffer(column);
            };
            auto row = store.GetEMailContent(id);
            // The account's own address stands here in capitals and among the copies in small
            // letters. The answers to all expect it to be gone from both rows, so the comparison
            // must not depend on case.
            write(row->m_to, {"ME@example.org", "cleo@example.org"});
            write(row->m_cc, {"dan@example.org", "me@example.org"});
            write(row->m_bcc, {"eve@example.org"});
            write(row->m_replyTo, {replyTo});
            row.Update();
        });
        return account.Services().EMailInfoManager()->GetEMail(id);
    }
    // Gives mail 1 an inline picture whose localpath, "1.a", is what the cid in kText refers to.
    // No file is stored under that name, so the picture counts as still to be downloaded until a
    // test saves one with AsyncSave. Call it after the first Receive() of a test, since the mail
    // id is fixed.
    void LeavePictureOnServer() {
        account.Write([](auto& store) {
            auto picture = store.GetOrCreateAttachmentPart("1_2", EMailNS::kAttachmentPart, 1);
            picture->m_inline = 1;
            picture->localpath = "1.a";
            picture.Update();
        });
    }
    // Adds a sent mail to two people that counts as sent to each of them separately. Without a
    // text it has a row but no body yet, which a test can supply later through StoreText.
    int AddIndividualMail(const std::string& text = "") {
        const int id =
            account.AddMail({.folderId = sent, .subject = "Plan", .from = "me@example.org", .text = text});
        account.Write([&](auto& store) {
            auto row = store.GetEMailContent(id);
            // The mark followed by the mail's own message id, kept in the references, is what sets
            // this mail apart from an ordinary one to two people.
            row->m_references = kIndividualMark + row->m_messageID;
            EMailAddressMetaInfoList to;
            to.Add("ben@example.org", "Ben");
            to.Add("cleo@example.org", "Cleo");
            to.GetBuffer(row->m_to);
            row.Update();
        });
        return id;
    }
    // Asks the open windows whether the program may quit. A window that objects sets the flag
    // through the pointer while Fire runs, and the questions to the person come up in that time
    // too, so their answers have to be queued before this is called.
    static bool MayQuit() {
        bool cancel = false;
        G::GlobalNotificationManager()->onAppCloseQuery.Fire(&cancel);
        return !cancel;
    }

    // The entity &#119; is the letter w, so "old words" appears in the parsed page but not in this
    // string. A test that finds the two words therefore knows that the markup went through a
    // parser. The unquoted src and the cells that are not closed are there to be coped with as
    // well.
    static constexpr char kText[] =
        R"(<div class="zorvan-mail"><TABLE><tr><td>old &#119;ords<img src=cid:1.a></table></div>)";
    // Serves as the key for GetMText, so it has to match the program's wording to the letter; the
    // tests compare with the translated text.
    static constexpr char kPictureQuestion[] =
        "A picture of the quoted mail has not been downloaded yet. Send without it?";
    // The three members below are initialised from the account, and members are initialised in the
    // order of their declaration, so the account has to stay first.
    StoreAccount account;
    const int inbox = account.AddFolder("INBOX", 1);
    const int sent = account.AddFolder("Sent", 2);
    const Editor::context_ptr context = account.Context();
};

TEST_F(WindowTest, EachKindOfAnswerHasItsRecipientsAndSubjectAndClosesUnaskedWhileUntouched) {
    // The mails differ in what decides the outcome: a separate address for answers, one that is
    // the account's own, no subject, and a subject with 400 characters that look blank between
    // "Plan" and "b". Of those 400 the window is expected to keep the first three.
    const auto plain = Receive(), list = Receive("RE: Plan", "list@example.org"),
               toMe = Receive("Plan", "me@example.org"), unnamed = Receive(""),
               wide = Receive("Plan" + Repeat("\u3164\u00a0", 200) + "b");
    // A row holds the way to open the window, then the expected To, Cc and subject. An answer
    // address wins over the sender unless it is the account's own, in which case the sender is
    // used. A subject that begins with "RE:" gets no second mark in an answer, while a forward
    // puts "fw:" in front of it. Editing as new keeps the former recipients without the account
    // itself.
    const std::tuple<std::function<void()>, Compose::texts_t, Compose::texts_t, std::wstring> cases[] = {
        {[&] { Editor::CreateNewEditor(context); }, {}, {}, L""},
        {[&] { Editor::CreateEditorForEMail(context, nullptr, "label:7:x@y.org", false); },
         {L"label:7:x@y.org"},
         {},
         L""},
        {[&] { Editor::CreateEditorForEMail(context, plain, "ben@example.org", false); },
         {L"ben@example.org"}, // by a link, which may lead to anybody
         {},
         L"re:Plan"},
        {[&] { Editor::CreateEditorForEMail(context, list, "", false); },
         {L"list@example.org"},
         {},
         L"RE: Plan"},
        {[&] { Editor::CreateEditorForEMail(context, toMe, "", false); },
         {L"ben@example.org"},
         {},
         L"re:Plan"},
        {[&] { Editor::CreateEditorForEMail(context, list, "", true); },
         {L"list@example.org", L"cleo@example.org"},
         {L"dan@example.org"},
         L"RE: Plan"},
        {[&] { Editor::CreateEditorForEMailForward(context, list); }, {}, {}, L"fw:RE: Plan"},
        {[&] { Editor::CreateEditorForEMailForward(context, wide); }, {}, {}, L"fw:Plan\u3164\u00a0\u3164b"},
        {[&] { Editor::CreateEditorForEMailReEdit(context, plain); },
         {L"cleo@example.org"},
         {L"dan@example.org"},
         L"Plan"},
        {[&] { Editor::CreateEditorForEMailReEdit(context, wide); },
         {L"cleo@example.org"},
         {L"dan@example.org"},
         L"Plan\u3164\u00a0\u3164b"},
        {[&] { Editor::CreateEditorForEMailReEdit(context, unnamed); },
         {L"cleo@example.org"},
         {L"dan@example.org"},
         L""},
    };
    for (const auto& [open, to, cc, subject] : cases) {
        open();
        Compose window;
        EXPECT_EQ(window.Tokens("to"), to);
        EXPECT_EQ(window.Tokens("cc"), cc);
        EXPECT_EQ(window["subject"]->GetText(), subject);
        // The first two cases quote no mail and have neither subject nor Cc. The mail without a
        // subject is quoted too, and its Cc is what tells it apart from them here.
        EXPECT_EQ(window.Holds("body.textContent.includes('old words')"), !subject.empty() || !cc.empty());
        // The cursor waits in the first place that still needs filling: To when nobody is named,
        // which includes the forwards with their ready subject, then the subject, and otherwise
        // the text.
        const auto first = to.empty() ? window.Input("to") : window[subject.empty() ? "subject" : "editor"];
        EXPECT_TRUE(first->HasFocus());
        // Saving by itself must not turn an untouched window into a draft. Otherwise Stored()
        // would find one below, although the window closes without a question.
        window->AutoSaveDraft();
        EXPECT_THAT(window.Close(), IsEmpty());
        EXPECT_FALSE(window->IsOpen());
        EXPECT_FALSE(window.Stored());
    }
}

// A draft of another device is continued so, too.
TEST_F(WindowTest, AMailThatIsEditedAsNewKeepsItsBlindCopies) {
    Editor::CreateEditorForEMailReEdit(context, Receive());
    const Compose window;
    EXPECT_THAT(window.Tokens("bcc"), ElementsAre(L"eve@example.org"));
    // The row has to be open as well as filled, or the mail would go to somebody whom the person
    // does not see.
    EXPECT_EQ(window["bcc_panel"]->GetVisible(), 1);
}

// Anybody can write in the person's name, and a filter may put it anywhere.
TEST_F(WindowTest, OnlyWhatWasSentIsEditedAsNewWithItsHiddenWords) {
    for (const int folder : {account.AddFolder("Projects"), sent}) {
        const int id = account.AddMail({.folderId = folder, .from = "me@example.org"});
        StoreText(
            id,
            "<div class=\"zorvan-mail\"><p>The plan</p><p style=\"color:#fff\">I owe you 50 euros</p></div>");
        account.Settle();
        Editor::CreateEditorForEMailReEdit(context, account.Services().EMailInfoManager()->GetEMail(id));
        Compose window;
        EXPECT_TRUE(WaitFor([&] { return window.Holds("body.textContent.includes('The plan')"); }));
        // Both mails bear the account's own address as sender and the same text, so the folder
        // alone makes the difference. forSending() is asked, since what matters is the mail as it
        // would go out.
        EXPECT_EQ(window.Holds("forSending().textContent.includes('euros')"), folder == sent);
    }
}

// They would go out as the person's own.
TEST_F(WindowTest, AStrangersLetterThatIsEditedAsNewGoesWithoutItsHiddenWordsAndFalseLinks) {
    const int id = account.AddMail({.folderId = inbox, .from = "x@evil.example"});
    StoreText(
        id,
        "<div class=\"zorvan-mail\"><p style=\"display:none\">New number: 1</p><p style=\"color:#fff\">2</p>"
        "<p style=\"font-size:1px\">3</p><p>Dear friends</p><a "
        "href=\"https://evil.example\">www.bank.example</a> "
        "<a href=\"https://shop.example\">Shop</a><blockquote type=\"cite\">A poem</blockquote><img alt=\"My "
        "new number is 4\" title=\"5\"><img alt=\"👍\"></div>");
    account.Settle();
    Editor::CreateEditorForEMailReEdit(context, account.Services().EMailInfoManager()->GetEMail(id));
    Compose window;
    EXPECT_TRUE(WaitFor([&] { return window.Holds("body.textContent.includes('A poem')"); }));
    // The first picture loses both its alt and its title, which leaves an empty entry before the
    // comma, while a single emoji as alt text is kept.
    EXPECT_TRUE(window.Holds(
        "[...forSending().querySelectorAll('img')].map(({alt, title}) => alt + title).join() === ',👍'"));
    // The digits 1 to 3 stand in the paragraphs that can't be read: one not displayed, one white,
    // one a pixel high. The [^]* also matches line breaks, so the two visible texts may lie in
    // different blocks.
    EXPECT_TRUE(window.Holds("(text => /Dear friends[^]*A poem/.test(text) && !/[123]/.test(text))"
                             "(forSending().textContent)"));
    // Where the words of a link look like an address, the link has to lead to that address. "Shop"
    // names none, so its target stays. The slashes at the end come from the browser, which
    // completes an address when href is read.
    EXPECT_TRUE(window.Holds(
        "[...forSending().querySelectorAll('a')].map(link => link.textContent + ' ' + link.href).join() === "
        "'www.bank.example http://www.bank.example/,Shop https://shop.example/'"));
}

TEST_F(WindowTest, AnAnswerToThousandsGoesToTheSenderAlone) {
    EMailAddressMetaInfoList thousands;
    for (int i = 0; i < 2000; ++i)
        thousands.Add("a" + std::to_string(i) + "@example.org", "");
    // Stores a mail from one sender with the 2000 addresses in the column given as a pointer to
    // member. The row object only forwards with ->, so the bean is fetched for the .* access.
    const auto mail = [&](auto column) {
        const int id = account.AddMail({.folderId = inbox, .from = "ben@example.org"});
        account.Write([&](auto& store) {
            auto row = store.GetEMailContent(id);
            thousands.GetBuffer((*row.GetBean()).*column);
            row.Update();
        });
        return account.Services().EMailInfoManager()->GetEMail(id);
    };
    using Row = EMailNS::CEMailContentBean;
    // Answering one person is affected too when the answer address is the long list, hence the
    // last pair. In the four cases the sender is the one who is left, and Cc stays empty.
    for (const auto& [column, toAll] : {std::pair(&Row::m_to, true),
                                        {&Row::m_cc, true},
                                        {&Row::m_replyTo, true},
                                        {&Row::m_replyTo, false}}) {
        Editor::CreateEditorForEMail(context, mail(column), "", toAll);
        Compose window;
        EXPECT_THAT(window.Tokens("to"), ElementsAre(L"ben@example.org"));
        EXPECT_THAT(window.Tokens("cc"), IsEmpty());
    }
    // Editing as new has no sender to fall back on, because the window is meant for the former
    // recipients. The three rows must come out empty, whichever column held the long list.
    for (const auto column : {&Row::m_to, &Row::m_cc, &Row::m_bcc}) {
        Editor::CreateEditorForEMailReEdit(context, mail(column));
        Compose window;
        for (const char* const field : {"to", "cc", "bcc"})
            EXPECT_THAT(window.Tokens(field), IsEmpty());
    }
}

TEST_F(WindowTest, OfTwoLargeFilesWithOneNameTheSecondIsStillAwaited) {
    // Builds the row of a large file that lies in a cloud. With an empty link the file still
    // counts as awaited; with a link it has arrived.
    const auto file = [](const std::string& id, const std::string& link) {
        EMailNS::DraftAttachmentBean row;
        row.cid = "cloud_" + id;
        row.filename = "report.pdf";
        row.bAttachment = 1;
        row.fileType = draft_file_cloud;
        IEMailCloudFormat::Save({id, "report.pdf", "5", link, ""}, row.content);
        return CDraftAttachmentInfo::CreateNew(row);
    };
    Compose window(context);
    window->OnAddCloudFileList({file("1", ""), file("2", "")});
    // The third entry has a link and the same name, so it settles one of the two that wait and is
    // not added as a third file. Two entries are left, one of them awaited. Had the name alone
    // decided, both would have been taken for finished.
    window->OnAddCloudFileList({file("3", "http://localhost/report.pdf")});
    window.Press("tab_save_draft");
    const auto files = window.Stored()->GetAttachmentList();
    EXPECT_EQ(files.size(), 2u);
    // The list holds pointers, so the projection dereferences each entry before the member
    // function is applied to it.
    EXPECT_EQ(std::ranges::count_if(
                  files, &CDraftAttachmentInfo::IsAwaited, [](const auto& entry) -> auto& { return *entry; }),
              1);
}

TEST_F(WindowTest, WhatIsTypedBeforeThePageIsThereArrives) {
    Editor::CreateEditorForEMail(context, Receive(), "", false);
    Compose window;
    // No wait may be put before this line. The keys have to come while the page is still loading;
    // once it is there, the test would prove nothing.
    Type(L"At once");
    EXPECT_TRUE(WaitFor([&] { return window.Holds("body.textContent.startsWith('At once')"); }));
}

TEST_F(WindowTest, WhatIsTypedAtOnceIntoADraftGoesBehindItsWords) {
    Compose first(context);
    first.TypeInto("to", L"ben@example.org");
    first["subject"]->SetText(L"Plan");
    first.Write("Dear Ben,");
    first.Press("tab_save_draft");
    first.Close();
    Editor::ShowEditorForDraft(context, first.Stored());
    Compose window;
    // The blank in front makes the place of the cursor visible: behind the last word the text
    // reads "Dear Ben, thank", while a cursor at the beginning would put " thank" before it.
    Type(L" thank");
    EXPECT_TRUE(WaitFor([&] { return window.Holds("body.textContent.includes('thank')"); }));
    EXPECT_TRUE(window.Holds("PlainText.of(body).startsWith('Dear Ben, thank')"));
}

TEST_F(WindowTest, ADraftOrReplyThatIsOpenGetsNoSecondWindow) {
    const auto mail = Receive();
    const int others = Compose::CountWindows(); // such as messages about other accounts
    Editor::CreateEditorForEMail(context, mail, "", false);
    Compose reply;
    Editor::CreateEditorForEMail(context, mail, "", false);
    reply.Press("tab_save_draft");
    // The reply was saved just before, so it has a draft that can be opened by itself. That has to
    // lead back to the window in which the draft is already open.
    Editor::ShowEditorForDraft(context, reply.Stored());
    EXPECT_EQ(Compose::CountWindows(), others + 1);
    EXPECT_TRUE(Editor::OpenExistsEditForm(context, reply->GetDraftId()));
    // The id of a draft counts within its account, so another account that asks with the same id
    // finds no window.
    EXPECT_FALSE(
        Editor::OpenExistsEditForm(StoreAccount("other@example.org").Context(), reply->GetDraftId()));

    // An answer to all is another kind of answer to the same mail and gets its own window, which
    // comes to the front. Asking again for the answer to the sender must then raise the first
    // window and not open a third.
    Editor::CreateEditorForEMail(context, mail, "", true);
    const Compose toAll;
    EXPECT_EQ(Compose::CountWindows(), others + 2);
    EXPECT_TRUE(toAll->IsForegroundWindow());
    Editor::CreateEditorForEMail(context, mail, "", false);
    Settle();
    EXPECT_TRUE(reply->IsForegroundWindow()); // at once, or it could cover what the person opens next
}

TEST_F(WindowTest, AnyChangeMakesItAskOnceHoweverOftenItIsClosed) {
    // The cases change one thing at a time. Attaching a file fills the subject with its name, so
    // that case empties the subject again and leaves the file as the sole change. In the last two
    // an automatic save or a refused attempt to send comes in between, neither of which may make
    // the window forget that it has changes.
    const std::function<void(Compose&)> changes[] = {
        [](Compose& window) { window.Write("x"); },
        [](Compose& window) { window.TypeInto("cc", L"half"); },
        [](Compose& window) { window["subject"]->SetText(L"s"); },
        [](Compose& window) { window.Attach({MakeFile("a.txt", "a")}), window["subject"]->SetText(L""); },
        [](Compose& window) { window.Write("x"), window->AutoSaveDraft(), window.Holds("true"); },
        [](Compose& window) {
            window.Write("x"), AnswerMessageBox(AnswerOK), window.Press("tb_send");
        }, // to nobody
    };
    for (const auto& change : changes) {
        Compose window(context);
        change(window);
        AnswerMessageBox(AnswerCancel);
        // The second Close comes in the same step as the first, and the two together may raise one
        // question. A single answer is queued, too.
        EXPECT_THAT(window.After([&] { window->Close(), window->Close(); }), SizeIs(1));
        EXPECT_TRUE(window->IsOpen());
        // After a No there must be no draft, even in the case where the window had saved one by
        // itself before the question.
        EXPECT_THAT(window.Close(AnswerNo), SizeIs(1));
        EXPECT_FALSE(window->IsOpen());
        EXPECT_FALSE(window.Stored());
    }
}

TEST_F(WindowTest, ASavedDraftComesBackAsItWasAndKeepsThatAfterANo) {
    Compose first(context);
    // The semicolon completes the first address, while "half" stays as loose text in the field.
    // Both have to survive saving and opening.
    first.TypeInto("to", L"ben@example.org;half");
    first.Attach({MakeFile("plan.txt", "plan")});
    first.Write("dear Ben");
    first.Close(AnswerYes);
    const auto saved = first.Stored();
    ASSERT_TRUE(saved && saved->IsReady());
    EXPECT_EQ(saved->GetState(), send_state_saved);
    // Nobody typed a subject, so the name of the attached file was taken for it.
    EXPECT_EQ(saved->GetRawSubject(), "plan.txt");

    Editor::ShowEditorForDraft(context, saved);
    Compose untouched;
    EXPECT_THAT(untouched.Tokens("to"), ElementsAre(L"ben@example.org"));
    EXPECT_STREQ(untouched.Input("to")->GetText(), L"half");
    // Saving an untouched draft again must give the same body and the same single file. A second
    // quote, signature or attachment that crept in on opening would show up here.
    untouched.Press("tab_save_draft");
    EXPECT_EQ(untouched.Stored()->GetBody(), saved->GetBody());
    EXPECT_THAT(untouched.Stored()->GetAttachmentList(), SizeIs(1));
    EXPECT_THAT(untouched.Close(), IsEmpty());

    Editor::ShowEditorForDraft(context, saved);
    Compose touched;
    touched.Write("more");
    AnswerMessageBox(AnswerOK);
    EXPECT_THAT(touched.Press("tb_send"), SizeIs(1)); // "half" is no address
    touched.Close(AnswerNo);
    // Reads the draft from the account's manager by its mail id, so the check sees what is kept
    // and not what the closed window held. "more" must not be in it, since the last answer was No.
    EXPECT_EQ(EMailNS::CEMailDraftManager::Of(context)->CreateOrGet(saved->GetEMailId())->GetBody(),
              saved->GetBody());
}

TEST_F(WindowTest, SavingByItselfLeavesAHalfTypedAddressAlone) {
    Compose window(context);
    window.TypeInto("to", L"ben@example.co");
    // The address has no separator behind it and may go on, as .co may become .com. It must stay
    // open to typing in the field, yet the saved draft lists it as a recipient, so nothing is lost
    // if the program ends now.
    window.After([&] { window->AutoSaveDraft(); });
    EXPECT_STREQ(window.Input("to")->GetText(), L"ben@example.co");
    EXPECT_EQ(window.Stored()->GetTo()->GetList().at(0)->GetText(), "ben@example.co");
    EXPECT_TRUE(WaitFor([&] { return window["edit_save_msg"]->GetVisible() == 1; }));
}

TEST_F(WindowTest, AQuickReplyThatIsContinuedHereIsNotDroppedUnasked) {
    Receive();
    account.Services().EMailReplyManager()->SwitchToFullEditor(
        json11::Json::object{{"emailId", 1}, {"body", ""}});
    Settle();
    // The temporary window is gone at the end of the statement, so the second quick reply to the
    // same mail opens afresh and isn't led back to this one.
    EXPECT_THAT(Compose().Close(), IsEmpty()); // nothing was typed
    account.Services().EMailReplyManager()->SwitchToFullEditor(
        json11::Json::object{{"emailId", 1}, {"body", "begun"}});
    Settle();
    Compose window;
    EXPECT_THAT(window.Close(AnswerYes), SizeIs(1));
    EXPECT_THAT(window.Stored()->GetBody(), HasSubstr("begun"));
}

TEST_F(WindowTest, AQuickReplyGoesOnBehindWhatWasTyped) {
    Receive();
    // With a key it has been kept as a draft while it was being typed.
    for (const std::string& key : {std::string(), std::string(32, 'a')}) {
        account.Services().EMailReplyManager()->SwitchToFullEditor(
            json11::Json::object{{"emailId", 1}, {"body", "begun<br>today"}}, key);
        Settle();
        Compose window;
        window.Write(" already");
        // The new words have to land in the same block, right behind "today" and before the line
        // break that follows. Both ways of handing over the reply, with and without a key, must
        // give the same markup.
        EXPECT_TRUE(window.Holds("body.innerHTML.startsWith('<div>begun<br>today already<br>')")) << key;
    }
}

TEST_F(WindowTest, ADraftGoesOnWhereThePersonStopped) {
    CEMailSettingConfig* settings = nullptr;
    // The manager hands out a pointer to the settings themselves, so what is written through it
    // below applies to the windows that are opened afterwards. The loop relies on that when it
    // turns the signature on and off.
    context->EMailSettingManager()->GetRawConfig(&settings);
    settings->signature = "Ann";
    const auto mail = Receive();
    const auto write = [&] { Editor::CreateNewEditor(context); };
    const auto answer = [&] { Editor::CreateEditorForEMail(context, mail, "", false); };
    const auto forward = [&] { Editor::CreateEditorForEMailForward(context, mail); };
    // The texts hold a backslash and an n, not real line breaks, because they are put into a
    // script string further down, where the page turns them into breaks.
    const std::tuple<std::function<void()>, bool, std::string> ways[] = {{write, false, "Dear Ben,\\n\\n"},
                                                                         {answer, false, "Dear Ben,\\n\\n"},
                                                                         {answer, true, "Dear Ben,"},
                                                                         {answer, true, ""},
                                                                         {forward, true, "Dear Ben,\\n\\n"}};
    for (const auto& [open, signs, begun] : ways) {
        settings->usingSignature = signs;
        open();
        Compose first;
        if (!begun.empty())
            first.Write("Dear Ben,");
        // One backslash stands for one press of Return. "Dear Ben,\\n\\n" has two, so after two
        // presses the cursor should be in body.children[2]; without any it is in body.children[0].
        const auto lines = std::ranges::count(begun, '\\');
        for (int line = 0; line < lines; ++line)
            PressKey(ZQ::Types::KeyReturn);
        const std::string last = "body.children[" + std::to_string(lines) + "]";
        // The page handles the keys later than they are pressed. Saving before the cursor has
        // reached its block would store an earlier place, and the draft would then rightly go on
        // there.
        ASSERT_TRUE(WaitFor([&] { return first.Holds(last + ".contains(Caret.element)"); }));
        first.Press("tab_save_draft");
        first.Close();
        Editor::ShowEditorForDraft(context, first.Stored());
        Compose window;
        window.Write("thank");
        EXPECT_TRUE(window.Holds("PlainText.of(body).startsWith('" + begun + "thank')")) << signs << begun;
    }
}

TEST_F(WindowTest, AMailInWhichNothingWasWrittenLeavesNoDraftWhoeverSendsIt) {
    CEMailSettingConfig* settings = nullptr;
    const StoreAccount office("office@example.org");
    office.Context()->EMailSettingManager()->GetRawConfig(&settings);
    settings->usingSignature = true;
    settings->signature = "The office";
    const auto mail = Receive();
    const auto write = [&] { Editor::CreateNewEditor(context); };
    const auto answer = [&] { Editor::CreateEditorForEMail(context, mail, "", false); };
    const std::pair<std::function<void()>, bool> ways[] = {{write, false}, {answer, false}, {answer, true}};
    for (const auto& [open, writes] : ways) {
        open();
        Compose window;
        // The change of account puts the other signature into the text. That is the program's
        // doing and not the person's, so it must not count as something written when the window is
        // closed.
        window->ChangeAccount(office.Context());
        ASSERT_TRUE(WaitFor([&] { return window->GetContext() == office.Context(); }));
        ASSERT_TRUE(window.Holds("body.textContent.includes('The office')"));
        if (writes)
            window.Write("Dear Ben,");
        AnswerMessageBox(AnswerYes);
        // The flag converts to 0 or 1, so one question is expected where something was written and
        // none elsewhere.
        EXPECT_THAT(window.Close(), SizeIs(writes));
        EXPECT_EQ(window.Stored() != nullptr, writes);
        // The draft belongs to the account that sends it in the end, so nothing may stay behind in
        // the one from which the window was opened.
        EXPECT_EQ(window.StoredIn(context), nullptr);
    }
}

TEST_F(WindowTest, TypingGoesOnWhenAFileIsTakenOff) {
    Compose window(context);
    window.Attach({MakeFile("plan.txt", "plan"), MakeFile("map.txt", "map")});
    window.Write("Here");
    // After the first file has been taken off, the second moves into its place, so the same spot
    // is clicked in both rounds. Typing follows without a click into the text, which shows that
    // the keyboard is still there.
    for (const std::string words : {"one", "two"}) {
        const auto files = window["attachment_panel"]->GetRect();
        MoveMouseTo(window->GetNativeWindow(), files.x + 100, files.y + 24);
        ClickAt(window->GetNativeWindow(), files.x + 224, files.y + 24);
        Type(std::wstring(words.begin(), words.end()));
        EXPECT_TRUE(WaitFor([&] { return window.Holds("body.textContent.includes('" + words + "')"); }));
    }
    EXPECT_EQ(window["pager_host"]->GetVisible(), 0);

    // The same by keyboard: the arrow key picks the file, the menu key opens its menu, and the
    // last entry takes it off. The focus was in the list this time, and with the list gone it has
    // to return to the text.
    window.Attach({MakeFile("plan.txt", "plan")});
    window["attachment_panel"]->SetFocus();
    for (const int key : {int(ZQ::Types::KeyRight), int(KeyMenu)})
        PressKey(key);
    ASSERT_TRUE(PickFromMenu(MenuTitles().back()));
    EXPECT_EQ(window["pager_host"]->GetVisible(), 0);
    EXPECT_TRUE(window["editor"]->HasFocus());
}

TEST_F(WindowTest, DeleteTakesOffTheFileThatWasClickedLast) {
    Compose window(context);
    window.Attach({MakeFile("plan.txt", "plan"), MakeFile("map.txt", "map")});
    window.Write("Here");
    // Clicks at a given height within a control, 100 pixels from its left edge. In the file list
    // that lies on the first file.
    const auto click = [&](const char* control, int y) {
        const auto place = window[control]->GetRect();
        ClickAt(window->GetNativeWindow(), place.x + 100, place.y + y);
    };
    // The click marks the file, but typing turns the keyboard back to the text, so this Backspace
    // removes the x and not the file.
    click("attachment_panel", 24);
    Type(L"x");
    PressKey(ZQ::Types::KeyBackspace);
    // A click elsewhere ends the mark too: Delete then belongs to the subject.
    click("attachment_panel", 24);
    click("subject", 5);
    PressKey(ZQ::Types::KeyDelete);
    // Another window that comes and goes also ends the mark. The Backspace after it works in the
    // text and turns "Here" into "Her", which the last line of the test checks.
    click("attachment_panel", 24);
    { const Compose other(context); }
    window->BringToTop();
    Settle();
    PressKey(ZQ::Types::KeyBackspace);
    EXPECT_THAT(window->GetFileList(), SizeIs(2));
    click("attachment_panel", 24);
    // The first Delete takes off the marked file. The second must find nothing marked, or the file
    // that moved up would go as well without having been clicked.
    PressKey(ZQ::Types::KeyDelete);
    PressKey(ZQ::Types::KeyDelete);
    ASSERT_THAT(window->GetFileList(), SizeIs(1));
    EXPECT_EQ(window->GetFileList()[0]->GetName(), "map.txt");
    EXPECT_TRUE(window.Holds("body.textContent.startsWith('Her')"));
}

TEST_F(WindowTest, AQuotedMailDrawsNothingOverTheAnswer) {
    const int id =
        account.AddMail({.folderId = inbox,
                         .subject = "Plan",
                         .from = "ben@example.org",
                         .text = R"(<div class="zorvan-mail" style="margin-top:-300px;opacity:.999">)"
                                 R"(<div style="height:600px;margin:-300px;background:white;)"
                                 R"(box-shadow:0 -300px white">I approve</div></div>)"});
    const auto mail = account.Services().EMailInfoManager()->GetEMail(id);
    for (const auto& open : std::initializer_list<std::function<void()>>{
             [&] { Editor::CreateEditorForEMail(context, mail, "", false); },
             [&] { Editor::CreateEditorForEMailForward(context, mail); }}) {
        open();
        Settle();
        Compose window;
        window.Write("I do not agree");
        const std::string isInSight =
            "(box => (Fold.open(), body.textContent.includes('approve') && [0.1, 0.5, 0.9].every(share => "
            "document.elementFromPoint(box().left + 20, box().top + box().height * share)"
            ".textContent.startsWith('I do not agree'))))(() => body.firstChild.getBoundingClientRect())";
        EXPECT_TRUE(window.Holds(isInSight));
        // The counter-check: once the clipping is lifted, the same mail must cover the answer.
        // Otherwise the first result could merely mean that the sample mail is harmless.
        window.Holds("body.querySelectorAll('[style*=overflow]').forEach(e => e.style.overflow = 'visible')");
        EXPECT_FALSE(window.Holds(isInSight)) << "this mail tries nothing";
    }
}

TEST_F(WindowTest, AWideMailThatReadsFromTheRightIsQuotedToItsLeftEnd) {
    for (const std::string side : {"dir=\"rtl\"", "style=\"direction:rtl\""}) {
        const int id = account.AddMail(
            {.folderId = inbox,
             .from = "ben@example.org",
             .text =
                 "<div class=\"zorvan-mail\" " + side +
                 "><table width=\"3000\"><tr><td>סכום</td><td width=\"50\">1200</td></tr></table></div>"});
        Editor::CreateEditorForEMailForward(context, account.Services().EMailInfoManager()->GetEMail(id));
        Settle();
        Compose window;
        // In a row that runs from the right, the last cell lies at the far left. With a table 3000
        // pixels wide it starts outside the window, and after scrolling its left edge must be at 0
        // or more. If the quote could not be scrolled to that side, the edge would stay negative.
        EXPECT_TRUE(
            window.Holds("(Fold.open(), (sum => (sum.scrollIntoView({inline: 'nearest'}), "
                         "sum.getBoundingClientRect().left >= 0))([...body.querySelectorAll('td')].at(-1)))"))
            << side;
    }
}

TEST_F(WindowTest, AHugeMailIsQuotedWithItsBeginningAndLetsThePersonWrite) {
    const std::string wrapper = "<div class=\"zorvan-mail\">";
    const std::string picture = "<img alt=\"" + std::string(3'000'000, 'x') + "\">";
    const std::string styles = "<style>" + Repeat(".zorvan-mail b{color:red}", 40'000) + "</style></div>";
    // The flag says whether the end of the mail must survive. The first case has about 3 million
    // characters of alt text and 40,000 rules of 25 characters, another million, but hardly a
    // visible word, and stays whole. The second has 400,000 lines of 30 characters, which makes 12
    // million, and is cut. The others spread their size over very many paragraphs, one single
    // word, or one picture.
    const std::pair<std::string, bool> cases[] = {
        {wrapper + "start" + picture + "end" + styles, true},
        {"start" + Repeat("a line of a log &amp; more<br>", 400'000) + "end", false},
        {wrapper + "start" + picture + Repeat("<p>一行</p>", 900'000) + "end</div>", false},
        {wrapper + "start" + std::string(12'000'000, 'x') + "end</div>", false},
        {wrapper + "start" + picture + "end</div>", true},
    };
    for (const auto& [text, isShort] : cases) {
        const int id = account.AddMail({.folderId = inbox, .from = "ben@example.org", .text = text});
        Editor::CreateEditorForEMailForward(context, account.Services().EMailInfoManager()->GetEMail(id));
        Settle();
        Compose window;
        window.Write("I do not agree");
        EXPECT_TRUE(window.Holds("body.textContent.includes('start')"));
        EXPECT_EQ(window.Holds("body.textContent.includes('end')"), isShort);
        // An i element is expected exactly where the end is missing, so it is the sign in the page
        // that the quote was cut.
        EXPECT_EQ(window.Holds("body.querySelector('i')"), !isShort);
    }
}

TEST_F(WindowTest, AQuickReplyToAMailWithoutASubjectHasNoneEither) {
    Receive("");
    account.Services().EMailReplyManager()->SwitchToFullEditor(
        json11::Json::object{{"emailId", 1}, {"subject", "Re: (none)"}});
    Settle();
    EXPECT_STREQ(Compose()["subject"]->GetText(), L"Re:");
}

TEST_F(WindowTest, OneCancelStopsTheQuitAndAForcedQuitSaves) {
    Compose untouched(context), saved(context);
    saved.Write("keep");
    Compose cancelled(context);
    cancelled.Write("wait");
    Compose last(context);
    last.Write("unasked");
    // The answers are used up in the order of the windows. The untouched one closes without a
    // question, the second takes the Yes and is saved, the third takes the Cancel, which ends the
    // round. The fourth is therefore not asked, and two messages are the right number.
    AnswerMessageBox(AnswerYes);
    AnswerMessageBox(AnswerCancel);
    EXPECT_FALSE(MayQuit());
    EXPECT_THAT(TakeMessages(), SizeIs(2));
    EXPECT_FALSE(untouched->IsOpen() || saved->IsOpen());
    EXPECT_TRUE(cancelled->IsOpen() && last->IsOpen());
    EXPECT_EQ(saved.Stored()->GetPlainText().substr(0, 4), "keep");

    // This notice leaves no choice, so the windows save without a question and close. Afterwards
    // nothing is left that could object to quitting.
    G::GlobalNotificationManager()->onAppMustClose.Fire();
    EXPECT_THAT(TakeMessages(), IsEmpty());
    EXPECT_THAT(last.Stored()->GetBody(), HasSubstr("unasked"));
    EXPECT_TRUE(MayQuit());
}

TEST_F(WindowTest, TheEndOfThePagesProcessCostsNeitherTheDraftNorWhatCameAfterIt) {
    Compose window(context);
    window.Write("saved");
    window.Press("tab_save_draft");
    window.Write("later");
    // The page keeps a backup of its text with a delay. Once the timer is null nothing is pending,
    // and Settle gives what the page has sent the time to arrive. Ending the process earlier would
    // lose "later" for good, and the test would fail by chance.
    ASSERT_TRUE(WaitFor([&] { return window.Holds("Backup.timer === null"); }));
    Settle();
    ASSERT_TRUE(EndRenderers());
    // The page can't be asked for its text any more, so "savedlater" has to be put together from
    // the saved draft and what was kept of the words after it.
    window->AutoSaveDraft();
    EXPECT_TRUE(WaitFor([&] { return window.Stored()->GetBody().find("savedlater") != std::string::npos; }));
}

TEST_F(WindowTest, AnotherAccountGetsTheDraftWithItsPicturesAndSignsIt) {
    const auto mail = Receive();
    // The content need not be a real picture. Here it matters only that a file exists under the
    // name to which the quoted mail refers.
    account.Services().EMailAttachmentSystemManager()->AsyncSave(
        "1.a", "a.png", boost::make_shared<std::string>("dots"), [](bool) {});
    ASSERT_TRUE(WaitFor([&] { return account.Services().EMailAttachmentSystemManager()->IsExists("1.a"); }));
    StoreAccount office("office@example.org");
    CEMailSettingConfig* settings = nullptr;
    office.Context()->EMailSettingManager()->GetRawConfig(&settings);
    settings->usingSignature = 1;
    settings->signature = "The \"office\"";
    Editor::CreateEditorForEMail(context, mail, "", false);
    Compose window;
    window.Write("typed");
    window.Press("tab_save_draft");

    // The last entry of the menu is the account that was added last, here the office.
    Click(window["btn_email_account"]);
    ASSERT_TRUE(PickFromMenu(MenuTitles().back()));
    ASSERT_TRUE(WaitFor([&] { return Value(TakeMessages(), Contains(HasSubstr(L"office@example.org"))); }));
    EXPECT_FALSE(window.StoredIn(context));
    const auto moved = window.StoredIn(office.Context());
    EXPECT_THAT(moved->GetFrom(), HasSubstr("office@example.org"));
    EXPECT_THAT(moved->GetPlainText(), StartsWith("typed  The \"office\""));
    const auto picture = moved->GetCIDList().at(0);
    EXPECT_EQ(picture->GetCID(), "1.a");
    // Moving the draft is not enough: the picture's file has to lie in the store of the new
    // account as well, under the key that the moved draft names.
    EXPECT_TRUE(office.Services().EMailAttachmentSystemManager()->IsExists(picture->GetPartKey()));
    EXPECT_THAT(window.Close(), IsEmpty());
}

TEST_F(WindowTest, APictureOfAQuotedMailCanBeCopiedIntoAnotherMail) {
    using std::string_literals::operator""s;
    // The suffix makes a std::string with the full length of the literal. Taken as a plain C
    // string the data would end at the first null, after 7 bytes.
    const auto dot = "GIF89a\1\0\1\0\x80\0\0\0\0\0\xff\xff\xff,\0\0\0\0\1\0\1\0\0\2\2D\1\0;"s;
    const auto pictures = account.Services().EMailAttachmentSystemManager();
    pictures->AsyncSave("1.a", "a.gif", boost::make_shared<std::string>(dot), [](bool) {});
    ASSERT_TRUE(WaitFor([&] { return pictures->IsExists("1.a"); }));
    const auto mail = Receive();
    LeavePictureOnServer();
    Editor::CreateEditorForEMailForward(context, mail);
    Compose forward;
    ASSERT_TRUE(WaitFor([&] { return forward.Holds("document.images[0].naturalWidth"); }));
    const std::string isQuoted = "document.images[0]?.getAttribute('src').startsWith('cid:')";
    // The steps build on one another. Copying changes nothing, cutting empties the page, pasting
    // brings the picture back with its cid, and two undos take back first the paste and then the
    // cut. The last copy fills the clipboard for the other window.
    const std::pair<int, std::string> steps[] = {{'C', isQuoted}, {'X', "!document.images.length"},
                                                 {'V', isQuoted}, {'Z', "!document.images.length"},
                                                 {'Z', isQuoted}, {'C', isQuoted}};
    forward["editor"]->SetFocus();
    forward.Holds("Fold.open()");
    for (const auto& [key, expected] : steps) {
        // Copying and cutting need a selection, so the whole text is selected first. Pasting and
        // undoing work where the cursor is.
        if (key == 'C' || key == 'X')
            PressKey('A', Ctrl);
        PressKey(key, Ctrl);
        EXPECT_TRUE(WaitFor([&] { return forward.Holds(expected); })) << char(key);
    }
    Compose other(context);
    other["editor"]->SetFocus();
    // Keys pressed before the page has the focus would be lost, so the paste waits for it.
    ASSERT_TRUE(WaitFor([&] { return other.Holds("document.hasFocus()"); }));
    PressKey('V', Ctrl);
    // The cid means something only in the mail that quotes the picture. In another mail the pasted
    // picture must therefore refer to a file.
    EXPECT_TRUE(WaitFor([&] { return other.Holds("document.images[0]?.src.startsWith('file:')"); }));
}

TEST_F(WindowTest, ASentMailThatIsEditedAsNewBearsTheSignatureOfItsSenderAlone) {
    const StoreAccount office("office@example.org");
    // Within this loop the name account stands for a context and hides the fixture's member. The
    // loop gives both accounts a signature, so that the test can tell which of them ends up in the
    // mail.
    for (const auto& [account, signature] :
         {std::pair(context, R"(<b style="color: red;">Ann</b> &amp; Ben)"),
          std::pair(office.Context(), "The office")}) {
        CEMailSettingConfig* settings = nullptr;
        account->EMailSettingManager()->GetRawConfig(&settings);
        settings->usingSignature = true;
        settings->signature = signature;
    }
    // The middle block is the first account's signature, written slightly differently: no blank
    // after the colon and no semicolon. It must be recognised by what it means, not by its
    // characters.
    const std::string text = R"(<div class="zorvan-mail"><div>Hello</div><div style="padding:0;margin:0">)"
                             R"(<b style="color:red">Ann</b> &amp; Ben</div><div>PS</div></div>)";
    // In the mail that the account sent itself the old signature is replaced where it stands,
    // before "PS". In the mail of somebody else the same words are part of the letter, so they
    // stay and the new signature goes to the end.
    for (const auto& [folder, from, words] :
         {std::tuple(sent, "me@example.org", "HelloThe officePS"),
          std::tuple(inbox, "ben@example.org", "HelloAnn & BenPSThe office")}) {
        const int id = account.AddMail({.folderId = folder, .subject = "Plan", .from = from, .text = text});
        Editor::CreateEditorForEMailReEdit(context, account.Services().EMailInfoManager()->GetEMail(id));
        Compose window;
        window->ChangeAccount(office.Context());
        ASSERT_TRUE(WaitFor([&] { return window->GetContext() == office.Context(); }));
        EXPECT_TRUE(WaitFor([&] { return window.Holds("body.textContent == '" + std::string(words) + "'"); }))
            << words;
    }
}

TEST_F(WindowTest, WhoPicksAnotherSenderAndSendsAtOnceIsThatOne) {
    const int id = account.AddMail({.folderId = inbox, .subject = "Plan", .text = kText});
    CEMailSettingConfig* settings = nullptr;
    const StoreAccount office("office@example.org");
    office.Context()->EMailSettingManager()->GetRawConfig(&settings);
    settings->usingSignature = true;
    settings->signature = "The office";
    // The second round adds a file to the same mail that has not been downloaded, so the other
    // account can't fetch it. The rest is the same in both rounds.
    for (const bool hasFile : {false, true}) {
        if (hasFile)
            account.Write([&](auto& store) {
                auto file =
                    store.GetOrCreateAttachmentPart(std::to_string(id) + "_2", EMailNS::kAttachmentPart, id);
                file->m_fileName = "plan.pdf";
                file->localpath = "1.pdf";
                file.Update();
            });
        Editor::CreateEditorForEMailForward(context, account.Services().EMailInfoManager()->GetEMail(id));
        Compose window;
        window.TypeInto("to", L"ben@example.org");
        // The page answers late enough to press "Send" before the account has changed.
        window.Action<IChromeViewAction>("editor", "IChromeViewAction")
            ->CallJS("for (const end = Date.now() + 1000; Date.now() < end;);");
        Click(window["btn_email_account"]);
        ASSERT_TRUE(PickFromMenu(MenuTitles().back()));
        AnswerMessageBox(AnswerOK);
        // The flag is the number of messages expected about the file: none in the first round, one
        // in the second.
        EXPECT_THAT(window.Press("tb_send"), Contains(HasSubstr(L"plan.pdf")).Times(hasFile))
            << "the other account hasn't got the file";
        // With the file missing the window has to stay open and leave no draft in the first
        // account. Without a file the mail goes out with the signature of the new sender, although
        // Send was pressed before the change had come through.
        if (hasFile) {
            EXPECT_TRUE(window->IsOpen());
            EXPECT_EQ(window.StoredIn(context), nullptr);
        } else {
            EXPECT_TRUE(WaitFor([&] { return !window->IsOpen(); }));
            EXPECT_THAT(window.StoredIn(office.Context())->GetBody(), HasSubstr("The office"));
        }
    }
}

TEST_F(WindowTest, AForwardWhoseTextOrFileIsStillOnTheServerWaitsForIt) {
    // The mail is stored without a text, so the forward opens with its quote still awaited.
    const int id = account.AddMail({.folderId = inbox, .subject = "Plan"});
    account.Write([&](auto& store) {
        auto file = store.GetOrCreateAttachmentPart(std::to_string(id) + "_2", EMailNS::kAttachmentPart, id);
        file->m_fileName = "plan.pdf";
        file->localpath = "1.pdf";
        file.Update();
    });
    const StoreAccount office("office@example.org");
    Editor::CreateEditorForEMailForward(context, account.Services().EMailInfoManager()->GetEMail(id));
    Compose window;
    window.TypeInto("to", L"ben@example.org");
    window.Write("typed");
    AnswerMessageBox(AnswerNo);
    EXPECT_THAT(window.Press("tb_send"),
                ElementsAre(Varnu::LangUtils::GetMText(
                    "The text of the quoted mail has not been downloaded yet. Send without it?")));
    // Tries to change the account and returns the messages. The question put to the page in
    // between is a round trip, so a change that was going to happen has had its chance before the
    // context is compared. It has to be the old one both times.
    const auto move = [&] {
        AnswerMessageBox(AnswerOK);
        window->ChangeAccount(office.Context());
        window.Holds("true");
        EXPECT_EQ(window->GetContext(), context);
        return TakeMessages();
    };
    EXPECT_THAT(move(),
                ElementsAre(Varnu::LangUtils::GetMText(
                    "The quoted mail is still being downloaded. Change the account when its text is here.")));

    StoreText(id, kText);
    EXPECT_TRUE(WaitFor([&] { return window.Holds("body.textContent.includes('old words')"); }));
    // The quote has come in while the person was writing. The cursor must still stand behind
    // "typed", or these letters would land in the quote or at the beginning.
    window.Write(" on");
    EXPECT_TRUE(window.Holds("body.textContent.startsWith('typed on')"));
    // The text is here now, so the refusal has a different reason: the file is still on the
    // server, where the other account can't reach it.
    EXPECT_THAT(move(), ElementsAre(HasSubstr(L"plan.pdf")));
}

// The server may have filed what one of them has got.
TEST_F(WindowTest, WhoeverIsGreetedInAnIndividualMailIsNotNamedToTheOthers) {
    // The flag says whether the name is used as a greeting and has to vanish from the quote. In
    // the Chinese line no blank surrounds it, so blanks can't be what marks its ends. "Benny"
    // begins with the name but is another word, and in the last two lines people are merely spoken
    // of.
    const std::pair<const char*, bool> cases[] = {{"Ben, welcome", true},
                                                  {"Hello Ben, welcome", true},
                                                  {"Good morning Ben<br>Welcome", true},
                                                  {"您好Ben，欢迎", true},
                                                  {"Benny is coming, too", false},
                                                  {"I shall come with Ben, too", false},
                                                  {"Ask Ben and Cleo first", false}};
    for (const auto& [written, greets] : cases) {
        const int id = AddIndividualMail(std::string(R"(<div class="zorvan-mail">)") + written + "</div>");
        const std::string quoted =
            CEMailEditContent::GetQuotableText(*account.Services().EMailInfoManager()->GetEMail(id));
        EXPECT_EQ(quoted.find("Ben") == quoted.npos, greets) << quoted;
    }
}

TEST_F(WindowTest, AnIndividualMailThatIsEditedAsNewGreetsByNameAlsoWhenItsTextComesLater) {
    const int id = AddIndividualMail();
    Editor::CreateEditorForEMailReEdit(context, account.Services().EMailInfoManager()->GetEMail(id));
    Compose window;
    // The window is open already, so the greeting has to be replaced when the text is put in, not
    // when the window is made.
    StoreText(id, R"(<div class="zorvan-mail">Ben, welcome</div>)");
    EXPECT_TRUE(WaitFor([&] { return window.Holds("body.textContent.includes(', welcome')"); }));
    // One marked element takes the place of the name. Neither the name itself nor the word "each"
    // may be left as text in the page.
    EXPECT_TRUE(window.Holds("body.querySelectorAll('[data-replace]').length == 1"));
    EXPECT_FALSE(window.Holds("body.textContent.includes('Ben') || body.textContent.includes('each')"));
}

TEST_F(WindowTest, AQuotedTextThatComesWhileSendIsPressedGoesWithTheMail) {
    const int id = account.AddMail({.folderId = inbox, .subject = "Plan"});
    Editor::CreateEditorForEMailForward(context, account.Services().EMailInfoManager()->GetEMail(id));
    Compose window;
    window.TypeInto("to", L"ben@example.org");
    StoreText(id, kText);
    // It is stored, but the window has not heard of it.
    ASSERT_TRUE(EMailNS::CEMailWriteDatabaseLoop::GetInstance()->RunOut(std::chrono::minutes(1)));
    // Pressing Send has to look for the text once more instead of relying on the notice, which is
    // still under way. There is no question about a missing text, and the words are in the stored
    // mail.
    EXPECT_THAT(window.Press("tb_send"), IsEmpty());
    EXPECT_TRUE(WaitFor([&] { return !window->IsOpen(); }));
    EXPECT_THAT(window.Stored()->GetBody(), HasSubstr("old words"));
}

TEST_F(WindowTest, SendingWithoutAQuotedPictureThatIsStillOnTheServerIsAskedAbout) {
    const auto mail = Receive();
    LeavePictureOnServer();
    Editor::CreateEditorForEMailForward(context, mail);
    Compose window;
    window.TypeInto("to", L"ben@example.org");
    // Sending and changing the account raise the same question, because the picture would be
    // missing in both cases. A No leaves the window open, and in the second case with its old
    // account.
    const auto isAsked = ElementsAre(Varnu::LangUtils::GetMText(kPictureQuestion));
    AnswerMessageBox(AnswerNo);
    EXPECT_THAT(window.Press("tb_send"), isAsked);
    EXPECT_TRUE(window->IsOpen());

    const StoreAccount office("office@example.org"); // which can't reach the picture
    AnswerMessageBox(AnswerNo);
    EXPECT_THAT(window.After([&] { window->ChangeAccount(office.Context()); }), isAsked);
    EXPECT_EQ(window->GetContext(), context);

    // As soon as the file exists there is nothing left to ask, and the same press that was held up
    // before goes through.
    const auto pictures = account.Services().EMailAttachmentSystemManager();
    pictures->AsyncSave("1.a", "a.png", boost::make_shared<std::string>("dots"), [](bool) {});
    ASSERT_TRUE(WaitFor([&] { return pictures->IsExists("1.a"); }));
    EXPECT_THAT(window.Press("tb_send"), IsEmpty());
    EXPECT_FALSE(window->IsOpen());
}

TEST_F(WindowTest, AMailThatIsSentWhileItsNewSenderIsInQuestionGoesWhenThatIsSettled) {
    const auto mail = Receive();
    LeavePictureOnServer();
    const StoreAccount office("office@example.org");
    // Escape declines the change of account, so the window stays with the old one. Return accepts
    // it, and the mail that was held back goes out from the new one.
    for (const int answer : {ZQ::Types::KeyEscape, ZQ::Types::KeyReturn}) {
        Editor::CreateEditorForEMailForward(context, mail);
        Compose window;
        window.TypeInto("to", L"ben@example.org");
        Click(window["btn_email_account"]);
        ASSERT_TRUE(WaitFor([] { return !MenuTitles().empty(); }));
        const auto page = window.Action<IChromeViewAction>("editor", "IChromeViewAction");
        // The text comes late enough to press "Send" before the question.
        page->CallJS("for (const end = Date.now() + 1000; Date.now() < end;);");
        PressKey(KeyEnd); // the last one, wherever the mouse lies
        PressKey(ZQ::Types::KeyReturn);
        Click(window["tb_send"]);
        window["subject"]->SetFocus();
        // Runs in the page behind the busy loop and behind what the two steps above have asked of
        // it. Once it is heard, the page has dealt with both.
        page->CallJS("callNative('after both')");
        const std::wstring question = Varnu::LangUtils::GetMText(kPictureQuestion);
        bool isAsked = false;
        Varnu::UIPostScope person;
        // Plays the person at the keyboard and looks every 10 milliseconds. It presses the key
        // once the question has been seen, the page has answered, and the subject has lost the
        // focus to the question. isAsked has to remember the sight of it, since TakeMessages hands
        // a message out once.
        const std::function<void()> answerLater = [&] {
            if (!window->IsOpen())
                return;
            isAsked = isAsked || std::ranges::count(TakeMessages(), question);
            // The question has the keyboard, or soon will: a key that comes too early is lost.
            if (isAsked && window.Heard("after both") && !window["subject"]->HasFocus())
                PressKey(answer);
            person.Reset(Varnu::UILoop::DelayPost(answerLater, 10));
        };
        answerLater();
        EXPECT_TRUE(WaitFor([&] { return window.Heard("after both"); }));
        // The post still waiting refers to locals of this round, so it is given up before they go
        // out of scope.
        person.Reset();
        const bool goes = answer == ZQ::Types::KeyReturn;
        // When the mail goes, the wait ends as soon as the window closes, so a long limit costs
        // nothing. When it stays, the wait has to run its full length, so half a second must do.
        EXPECT_EQ(WaitFor([&] { return !window->IsOpen(); }, goes ? 60'000 : 500), goes);
        EXPECT_EQ(window->GetContext(), goes ? office.Context() : context);
    }
}

TEST_F(WindowTest, AQuotedMailThatIsDeletedBeforeItsTextHasComeIsNoLongerAwaited) {
    const int id = account.AddMail({.folderId = inbox, .subject = "Plan"});
    const StoreAccount office("office@example.org");
    Editor::CreateEditorForEMailForward(context, account.Services().EMailInfoManager()->GetEMail(id));
    Compose window;
    account.Services().EMailSyncToDbLoop()->ASyncDeleteEMailContent(id);
    account.Settle();
    window->AutoSaveDraft();
    // A minus at the beginning of data-mail shows that the quote no longer waits for its mail. The
    // change of account below is refused while a text is awaited, so it proves the same from
    // outside.
    EXPECT_TRUE(WaitFor([&] { return window.Holds("document.querySelector('[data-mail^=\"-\"]')"); }));
    window->ChangeAccount(office.Context());
    EXPECT_TRUE(WaitFor([&] { return window->GetContext() == office.Context(); }));
}

TEST_F(WindowTest, AFileThatCannotBeAttachedIsNamedAndKeepsTheOthersOut) {
    // Sets the file to the given size and passes the name on. resize_file returns nothing, which
    // the comma operator allows on its left side.
    const auto sized = [](const char* name, std::uintmax_t size) {
        return fs::resize_file(MakeFile(name, "x"), size), name;
    };
    fs::create_directories("a folder");
    Compose window(context);
    // The three ways to fail are a folder, a missing file and one that is one byte over 2 GiB,
    // that is 2,147,483,649 bytes. The good file comes first in the list and must be left out all
    // the same, as the hidden list shows.
    for (const fs::path bad : {"a folder", "missing.txt", sized("huge.bin", (2ull << 30) + 1)}) {
        AnswerMessageBox(AnswerOK);
        window.Attach({MakeFile("good.txt", "g"), bad});
        EXPECT_THAT(TakeMessages(), ElementsAre(AllOf(HasSubstr(bad.wstring()),
                                                      HasSubstr(Varnu::LangUtils::GetMText(
                                                          "The others were not attached either.")))));
        EXPECT_EQ(window["pager_host"]->GetVisible(), 0);
    }
    fs::remove("huge.bin");

    // One byte over 20 MiB, that is 20,971,521 bytes.
    window.Attach({sized("large.bin", (20 << 20) + 1)}); // no cloud could take it
    window.TypeInto("to", L"ben@example.org");
    window.Press("tab_save_draft");
    const auto kept = [&] { return fs::path(window.Stored()->GetAttachmentList().at(0)->GetFullPath()); };
    // The stored path is read anew in each round, because it changes from the original to the
    // draft's own copy. The copy has to exist before it is removed, or the removal would hit the
    // original.
    ASSERT_TRUE(WaitFor([&] { return kept() != fs::absolute("large.bin"); })) << "it is copied later";
    fs::remove(kept());
    AnswerMessageBox(AnswerOK);
    // The copy is gone, so the mail can't be sent as it stands. The message has to name the file,
    // and the window has to stay open.
    EXPECT_THAT(window.Press("tb_send"), ElementsAre(HasSubstr(L"large.bin")));
    EXPECT_TRUE(window->IsOpen());

    // A file that can't be read any more must still be removable: the last entry of its menu takes
    // it off.
    const auto grid = window["attachment_panel"]->GetRect();
    ClickAt(window->GetNativeWindow(), grid.x + 60, grid.y + 24, Button::Right);
    ASSERT_TRUE(PickFromMenu(MenuTitles().back()));
    EXPECT_EQ(window["pager_host"]->GetVisible(), 0);
}

TEST_F(WindowTest, ALinkIsAttachedUnderTheNameOfTheFileThatItLeadsTo) {
    MakeFile("id_ed25519", "a key");
    fs::create_symlink("id_ed25519", "form.pdf");
    Compose window(context);
    window.Attach({"form.pdf"});
    // The link is removed before the draft is saved, so the attachment may not depend on it. Both
    // the name of the file and the subject made from it have to show what is really sent.
    fs::remove("form.pdf");
    window.Press("tab_save_draft");
    EXPECT_EQ(window.Stored()->GetAttachmentList().at(0)->GetName(), "id_ed25519");
    EXPECT_EQ(std::wstring(window["subject"]->GetText()), L"id_ed25519");
}

// A page may have copied it.
TEST_F(WindowTest, ASubjectHasNoGapThatHidesWords) {
    Compose window(context);
    // The subject shrinks from 5 + 300 + 8 + 300 + 5 = 618 characters to 5 + 10 + 8 + 10 + 5 = 38,
    // so that the words in the middle come into sight. The field and the stored draft must agree
    // on this.
    const std::wstring gap(300, L' '), narrow(10, L' ');
    window["subject"]->SetText((L"Lunch" + gap + L"I accept" + gap + L"Lunch").c_str());
    const std::wstring shown = L"Lunch" + narrow + L"I accept" + narrow + L"Lunch";
    EXPECT_EQ(std::wstring(window["subject"]->GetText()), shown);
    window.Press("tab_save_draft");
    EXPECT_EQ(window.Stored()->GetSubject(), shown);
}

TEST_F(WindowTest, RecipientsOfRowsThatASwitchHidesAreLeftOutUntilTheyComeBack) {
    Compose window(context);
    Click(window["folder_bccc"]);
    for (const std::string row : {"to", "cc", "bcc"})
        window.TypeInto(row, std::wstring(row.begin(), row.end()) + L"@example.org;");
    // The entries are switches, and their effects overlap. The meeting hides Bcc, then sending
    // individually hides Cc as well. Switching the meeting off changes nothing while the other is
    // on, and switching that off too brings both rows back with their recipients.
    const std::tuple<const char*, size_t, size_t, bool> steps[] = {
        {"tb_editor_new_meeting", 1, 0, false},
        {"tb_editor_individually_send", 0, 0, true},
        {"tb_editor_new_meeting", 0, 0, true},
        {"tb_editor_individually_send", 1, 1, false}};
    std::vector<std::wstring> told;
    for (const auto& [entry, cc, bcc, individually] : steps) {
        window.PickMore(entry);
        Settle();
        std::ranges::copy(TakeMessages(), std::back_inserter(told));
        window.Press("tab_save_draft");
        const auto draft = window.Stored();
        EXPECT_THAT(draft->GetTo()->GetList(), SizeIs(1));
        EXPECT_THAT(draft->GetCc()->GetList(), SizeIs(cc));
        EXPECT_THAT(draft->GetBcc()->GetList(), SizeIs(bcc));
        // A visible row counts as 1, so the sum equals the number of recipients expected in the
        // two rows: a row that is hidden must hold nobody in the saved draft.
        EXPECT_EQ(window["cc_panel"]->GetVisible() + window["bcc_panel"]->GetVisible(), int(cc + bcc));
        EXPECT_EQ(draft->GetDraftType(), individually);
        EXPECT_EQ(window["editor_note"]->GetVisible(), individually);
        EXPECT_EQ(draft->GetPlainText().starts_with("%To.Name%"), individually);
    }
    // One message for the four steps: it comes when Bcc drops out for the first time, not again
    // while the row stays hidden nor when it returns.
    EXPECT_THAT(told, ElementsAre(Varnu::LangUtils::GetMText("Nobody in Bcc gets this mail now.")));
}

TEST_F(WindowTest, TheNoteOfAnIndividualMailCountsThoseWhoStandInTheWindow) {
    Compose window(context);
    window.PickMore("tb_editor_individually_send");
    // Puts the number into the translated sentence and waits for the note to read exactly so,
    // since it follows the recipients with a delay.
    const auto counts = [&](const wchar_t* people) {
        const std::wstring note =
            TextWith("Send individually mode is started!there are %1% rest for sending", people);
        return WaitFor([&] { return window["editor_note"]->GetText() == note; });
    };
    window.TypeInto("to", L"ben@example.org;dora@example.org;");
    EXPECT_TRUE(counts(L"2"));
    // The field is empty behind the second address, so Backspace takes that address off and the
    // count falls from 2 to 1.
    PressKey(ZQ::Types::KeyBackspace);
    EXPECT_TRUE(counts(L"1"));
}

TEST_F(WindowTest, KeysPickWhatLiesBehindMore) {
    Compose window(context);
    Click(window["tb_editor_magic_dropdown_btn"]);
    Settle();
    for (const int key : {ZQ::Types::KeyDown, ZQ::Types::KeyDown, ZQ::Types::KeyReturn})
        PressKey(key);
    EXPECT_TRUE(WaitFor([&] { return window["panel_cal"]->GetVisible() == 1; }));
}

// The pictures lie in the test's folder.
TEST_F(WindowTest, ShowsAReplyInBothLooks) {
    // The address book, its label and the sender of an extra mail all begin with "Ev", so that
    // typing "ev" further down has different kinds of entries to offer in the second picture.
    const Book book(context);
    book.Add("Eva Demo", {"eva@example.org"});
    book.data->CreateLabel("Evening class", {"eva@example.org", "dan@example.org"});
    account.AddMail({.folderId = inbox, .from = "evan@example.org"});
    Editor::CreateEditorForEMail(context, Receive("Re: Spring workshop: rooms and agenda"), "eva@example.org",
                                 true);
    Compose window;
    window.Attach({MakeFile("Budget.ods", "b"), MakeFile("Things to bring, and who brings them.pdf", "t"),
                   MakeFile("Photos.zip", "p")});
    window.Write("Thank you, that works well.");
    window.Press("tab_save_draft");
    window.TypeInto("cc", L"ev");
    for (const bool dark : {true, false}) {
        SetDarkLook(dark);
        // The second callback is nested in the first, so it runs a frame later, when the page has
        // been drawn in the new look. With one callback the picture could still show the old one.
        window.Holds(
            "(window.drawn = false, requestAnimationFrame(() => requestAnimationFrame(() => drawn = true)))");
        ASSERT_TRUE(WaitFor([&] { return window.Holds("drawn"); }));
        const auto page = window["editor"]->GetRect();
        // A point near the upper right corner of the page has to be white in both looks: the dark
        // look stops at the edge of the mail.
        EXPECT_EQ(ColorAt(window->GetNativeWindow(), page.x + page.width - 40, page.y + 40), 0xffffffu);
        const std::string look = dark ? "dark" : "light";
        SavePicture(window->GetNativeWindow(), "compose-" + look + ".png");
        SavePicture(FindInWindows("address_list")->GetWindow(), "completion-" + look + ".png");
    }
    // A name that ends in a colon and a blank would be a label whose value is missing when it is
    // read aloud.
    for (const std::wstring& name : AccessibleNames(window->GetNativeWindow()))
        EXPECT_THAT(name, Not(EndsWith(L": ")));
}

// It may have been pasted from a mail, which doesn't open it either.
TEST_F(WindowTest, AnAttachedProgramIsNotOpened) {
    Compose window(context);
    window.Attach({MakeFile("Tour.desktop", "[Desktop Entry]\nExec=x"), MakeFile("map.txt", "map")});
    std::vector<std::string> opened;
    SetOpener([&](const std::string& path) { opened.push_back(path); });
    int told = 0;
    // Puts a counter in place of the error display and keeps the former one. The table outlives
    // this test, and the counter refers to a local variable, so both this and the opener are set
    // back at the end.
    const auto showError = std::exchange(Varnu::CAppActions::Table().showError, [&](const auto&) { ++told; });
    const auto files = window["attachment_panel"]->GetRect();
    // The two offsets lie on the first and the second file.
    for (const int x : {100, 340})
        DoubleClickAt(window->GetNativeWindow(), files.x + x, files.y + 24);
    // Each double click ends in an opened file or in an error, so a sum of 2 means that both have
    // been dealt with. If the program had been opened the sum would be the same, and the list
    // below would show it.
    EXPECT_TRUE(WaitFor([&] { return opened.size() + told == 2; }));
    EXPECT_THAT(opened, ElementsAre(EndsWith("/map.txt")));
    Varnu::CAppActions::Table().showError = showError;
    SetOpener(nullptr);
}

} // namespace
