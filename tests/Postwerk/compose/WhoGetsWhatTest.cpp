/*
 * Sends mail from the compose window through servers and counts what arrives in the mailboxes of a
 * fixed set of people. A table lists ways to begin a mail together with the people who must get
 * it. Each way is sent at once, from a stored draft, after a change of account and after a restart
 * of that account, and the expected counts grow by one for each person and sending. The counts are
 * compared as a whole, so a copy to the wrong person fails the test just as a missing one does.
 */
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "platform/json11/Json.h"
#include "tests/Postwerk/addrbook/Book.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/send/Sender.h"

#include <gmock/gmock.h>

using namespace Varnu::PluginNS;
using namespace ZQ::Testing;
using namespace testing;
using Editor = IEMailEditorAction;
using json11::Json;

namespace {

// The local parts of the mailboxes that are counted. Some get nothing in these tests, which shows
// mail that went astray.
constexpr const char* kPeople[] = {"ben", "cleo", "dan",  "eve", "mum",
                                   "dad", "boss", "list", "ann", "office"};

auto HasNoQuestion() {
    // Looks for the ordinary and the full-width question mark, so questions in Chinese are found
    // too.
    return Not(Contains(AnyOf(HasSubstr(L"?"), HasSubstr(L"？"))));
}

// From the window to the mailboxes of everybody, through real servers.
class WhoGetsWhatTest : public SenderTest {
protected:
    using counts_t = std::map<std::string, int>;

    WhoGetsWhatTest() {
        Compose::Prepare();
        SignIn();
        // Reply-To names list although the mail is from ben, so a reply must reach list and not
        // ben. With reply to all, cleo and dan come in from To and Cc.
        imap.Save(
            me, "INBOX",
            "From: Ben <ben@example.org>\r\nReply-To: Ben <list@example.org>\r\nTo: " + me +
                ", cleo@example.org\r\nCc: dan@example.org\r\nSubject: Question\r\nMessage-ID: <q@x>\r\n"
                "Content-Type: text/html\r\n\r\n<p>Which one?</p>\r\n");
        Services().EMailFolderSyncManager()->ResyncInbox();
        // Waits for the summary too, not just for the mail, and leaves the result in question for
        // the tests.
        EXPECT_TRUE(WaitFor([&] {
            return (question = Services().EMailInfoManager()->GetEMail(1)) && question->HasSummary();
        }));
    }

    counts_t CountAll() {
        counts_t counts;
        for (const std::string person : kPeople)
            counts[person] = Count(person + "@example.org");
        return counts;
    }

    boost::shared_ptr<CEMailInfo> question;
};

TEST_F(WhoGetsWhatTest, WhomThePersonSeesWhateverHappensToTheDraft) {
    const auto context = account->GetContext();
    const Book book(context);
    // Typing "fam" below must find this label, and the mail must then go to both its members.
    book.data->CreateLabel("Family", {"mum@example.org", "dad@example.org"});
    book.Settle();
    const std::tuple<const char*, std::function<void()>, std::function<void(Compose&)>, std::set<std::string>>
        ways[] = {
            {"each row",
             [&] { Editor::CreateNewEditor(context); },
             [](Compose& window) {
                 window.TypeInto("to", L"ben@example.org, cleo@example.org");
                 window.TypeInto("cc", L"dan@example.org");
                 Click(window["folder_bccc"]);
                 window.TypeInto("bcc", L"boss@example.org");
                 // The second click would fold the row away; with somebody in it, it must stay
                 // visible.
                 Click(window["folder_bccc"]);
                 EXPECT_EQ(window["bcc_panel"]->GetVisible(), 1);
             },
             {"ben", "cleo", "dan", "boss"}},
            {"group",
             [&] { Editor::CreateNewEditor(context); },
             [](Compose& window) {
                 window.TypeInto("to", L"fam");
                 PressKey(ZQ::Types::KeyReturn);
             },
             {"mum", "dad"}},
            {"individually",
             [&] { Editor::CreateNewEditor(context); },
             [](Compose& window) {
                 window.TypeInto("to", L"ben@example.org, eve@example.org");
                 window.PickMore("tb_editor_individually_send");
             },
             {"ben", "eve"}},
            {"reply", [&] { Editor::CreateEditorForEMail(context, question, "", false); }, {}, {"list"}},
            {"reply to all",
             [&] { Editor::CreateEditorForEMail(context, question, "", true); },
             {},
             {"list", "cleo", "dan"}},
            {"quick reply",
             [&] {
                 // Goes from the quick reply into the full editor, with the recipient handed over
                 // as data and not typed.
                 Services().EMailReplyManager()->SwitchToFullEditor(Json::object{
                     {"emailId", 1},
                     {"subject", "Re: Question"},
                     {"body", "begun"},
                     {"toList",
                      Json::array{Json::object{{"address", "list@example.org"}, {"nickName", "Ben"}}}}});
                 Settle();
             },
             {},
             {"list"}},
            {"forward",
             [&] { Editor::CreateEditorForEMailForward(context, question); },
             [](Compose& window) { window.TypeInto("to", L"eve@example.org"); },
             {"eve"}},
        };
    ServerAccount other(imap, "office@example.org", &smtp);
    // Read now, because the account is started again from this folder after other has been
    // stopped.
    const std::string folder = other->GetFolder();
    const auto write = [](const auto& open, const auto& fill) {
        open();
        auto window = std::make_unique<Compose>();
        // An empty function means that the window already has its recipients.
        if (fill)
            fill(*window);
        // A mail without a subject gets one, so that a question about that can't come up when
        // sending.
        if (std::wstring((*window)["subject"]->GetText()).empty())
            (*window)["subject"]->SetText(L"Subject");
        window->Write("typed");
        return window;
    };
    const auto store = [](Compose& window) {
        window.Press("tab_save_draft");
        EXPECT_THAT(window.Close(), HasNoQuestion());
    };
    const auto changeAccount = [&](Compose& window) {
        window->ChangeAccount(other.GetContext());
        // The draft must have arrived in the new account and left the old one; otherwise the next
        // step might work on the wrong copy.
        EXPECT_TRUE(
            WaitFor([&] { return window.StoredIn(other.GetContext()) && !window.StoredIn(context); }));
    };

    // Starts from what is in the mailboxes already, so only the mails sent from here on matter.
    counts_t expected = CountAll();
    const auto send = [&](Compose& window, const std::set<std::string>& people) {
        EXPECT_THAT(window.Press("tb_send"), HasNoQuestion());
        for (const std::string& person : people)
            ++expected[person];
    };
    for (const auto& [name, open, fill, people] : ways) {
        SCOPED_TRACE(name);
        send(*write(open, fill), people);
        const auto stored = write(open, fill);
        store(*stored);
        Editor::ShowEditorForDraft(context, stored->Stored());
        // The window made for the reopened draft lives until the end of this statement, so it is
        // there while send uses it.
        send(*std::make_unique<Compose>(), people);
        const auto moved = write(open, fill);
        changeAccount(*moved);
        send(*moved, people);
    }
    const Json reply = Json::object{
        {"emailId", 1},
        {"subject", "Re: Question"},
        {"body", "at once"},
        {"toList", Json::array{Json::object{{"address", "list@example.org"}, {"nickName", "Ben"}}}}};
    EXPECT_TRUE(Services().EMailReplyManager()->FastReply(reply));
    ++expected["list"];
    // For list, three ways with three sendings each and the fast reply make ten more mails than at
    // the start.
    EXPECT_TRUE(WaitFor([&] { return CountAll() == expected; })) << PrintToString(CountAll());

    std::vector<std::string> drafts;
    for (const auto& [name, open, fill, people] : ways) {
        SCOPED_TRACE(name);
        const auto window = write(open, fill);
        window->Press("tab_save_draft");
        // Taken before the change of account; the same id must find the draft in the other account
        // after the restart.
        drafts.push_back((*window)->GetDraftId());
        changeAccount(*window);
        store(*window);
    }

    other->Stop();
    const auto restarted = G::ContextManager()->CreateOne(folder);
    // The restarted account must know its folder for sent mail before anything is sent from it.
    ASSERT_TRUE(
        WaitFor([&] { return restarted->AppRes()->EMailFolderMapping()->GetFolderId(folder_sent) != 0; }));
    // The drafts were added in the order of the ways, so one index fits both.
    for (std::size_t i = 0; i < std::size(ways); ++i) {
        SCOPED_TRACE(std::get<0>(ways[i]));
        Editor::ShowEditorForDraft(restarted,
                                   EMailNS::CEMailDraftManager::Of(restarted)->GetExists(drafts[i]));
        send(*std::make_unique<Compose>(), std::get<3>(ways[i]));
    }
    EXPECT_TRUE(WaitFor([&] { return CountAll() == expected; })) << PrintToString(CountAll());
    restarted->Stop();
}

} // namespace
