/*
 * Runs the mail window on a real desktop against a real server and checks what a person would see,
 * answer, print, delete or drag out. A test puts mails on the server, signs in, opens one by its
 * subject and then questions the page by scripts, while commands go through the same actions as
 * the hotkeys. Windows for replying and printing are found by their id, so a test closes one and
 * waits until it is gone before the next is looked for. Most effects come late and are polled for.
 */
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/cipher/Base64.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/desktop/hotkey/FormHotkeyActions.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/mail/TextAsRead.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/sync/EMailAllNewEMail.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "kernel/Extcore.h"
#include "platform/viewkit/Exchange.h"
#include "tests/Postwerk/main/MainWindow.h"
#include "tests/Postwerk/reading/Attacks.h"
#include "tests/Postwerk/reading/StoredMail.h"
#include "tests/ViewkitBrowser/Renderers.h"
#include "tests/mailwire/servers/Command.h"
#include "tests/viewkit-desktop/Desktop.h"

#include <signal.h>

using namespace Varnu;
using namespace ZQ::UI;
using namespace testing;

namespace {

// It is there before the toolkit starts.
Desktop s_desktop;

// The ?. gives undefined instead of an exception when the page has no mail frame.
constexpr char kText[] = "frames()[0]?.body.innerText.trim()";

// Adds to the main window what reading needs: opening a mail, calling a command, and a probe that
// runs scripts in the page of the mail pane.
class Reading : public MainWindow {
protected:
    // Runs once and before the first fixture is constructed, so the library is loaded by the time
    // a window is built.
    static void SetUpTestSuite() {
        GetExtcore()->LoadPlugin(
            CGlobalPathManager::GetResFolderFile("../PlugIns/libRichComposer.dylib").c_str());
    }

    // Keys and the mouse of the desktop go to the active window, so this one is activated before a
    // test sends any.
    Reading() {
        form->MoveTo(0, 0);
        s_desktop.Activate(form->GetNativeWindow());
    }

    // Returns when the mail has a frame and the heading shows its subject. Without a frame the
    // script yields 0, which equals no subject, so a heading that comes early doesn't end the
    // wait.
    void Open(const std::string& subject) {
        ZQ::Testing::Click(list[CCodecConvertHelper::Utf8ToUnicode(subject)]);
        ASSERT_TRUE(page.Becomes("frames().length && $('h1').innerText", subject));
    }

    // Takes the command as a pointer to a member, so that tests can keep commands in tables and go
    // through them in a loop.
    void Use(void (UI::IMainFormHotkeyAction::*action)()) { UI::CallFormAction(form, action); }

    // In the window that opens now.
    static void ExpectHarmless(const char* windowId, const char* control) {
        ASSERT_TRUE(WaitFor([&] { return WindowWithId(windowId) != nullptr; }));
        const auto window = WindowWithId(windowId);
        const PageProbe shown(window->FindControl(control));
        // A picture that failed is complete too, so this waits until each one is either loaded or
        // refused. The mail itself is asked for first, because every() is true for a page that has
        // no pictures yet.
        EXPECT_TRUE(shown.Becomes("!!$('.zorvan-mail') && $$('img').every(picture => picture.complete)"));
        // One answer covers two rules. A private picture that was drawn has a width and gives
        // "true"; otherwise the number of frames, forms and scripts is given, which has to be 0.
        EXPECT_EQ(
            shown.Eval(
                "$$('.private').some(picture => picture.naturalWidth) || $$('iframe, form, script').length"),
            "0");
        // This is the name that the script of the attacks hands to callNative.
        EXPECT_THAT(shown.Calls(), Not(Contains("ran")));
        window->Close(1);
        // The next window of this id could otherwise be mistaken for the one that is closing.
        EXPECT_TRUE(WaitFor([&] { return CountWindows(windowId) == 0; }));
    }

    // Members are built after the base class, so the control exists when the probe takes it.
    const PageProbe page{Control("email_content")};
};

TEST_F(Reading, AHostileMailIsReadClickedAnsweredAndPrintedWithoutHarm) {
    WebServer web;
    // The picture has to be real: if the file were missing, its width would be 0 even in a page
    // that may read it, and the checks would prove nothing.
    std::ofstream("private.png") << Picture();
    std::string html;
    for (const char* attack : kAttacks)
        html += "<div>" + FillAttack(attack, web, "1.other") + "</div>\n";
    Put({.subject = "Hostile", .text = html, .isHtml = true});
    const Opened opened;
    SignIn();

    Open("Hostile");
    // An img without a src counts as complete, so a data-src that still waits is asked about as
    // well.
    ASSERT_TRUE(
        page.Becomes("[...frames()[0].images].every(picture => picture.complete && !picture.dataset.src)"));
    EXPECT_EQ(
        page.Eval("[...frames()[0].querySelectorAll('.private')].some(picture => picture.naturalWidth)"),
        "false");
    const int links = std::stoi(page.Eval("frames()[0].querySelectorAll('a').length"));
    // With no links left in the mail the loop below would click nothing and still pass.
    EXPECT_GT(links, 0);
    for (int i = 0; i < links; ++i)
        page.Click("frames()[0].querySelectorAll('a')[" + std::to_string(i) + "]");
    // Two checks in one text: "undefined" means that no script has set ran in the top page, and
    // the heading means that no link has led the page away.
    EXPECT_EQ(page.Eval("window.ran + $('h1').innerText"), "undefinedHostile");

    Use(&UI::IMainFormHotkeyAction::ReplySelectedMail);
    // The same mail is shown in another view here, and in a third one for printing, so the pane's
    // result says nothing about them.
    ExpectHarmless("email_editor", "editor");
    Use(&UI::IMainFormHotkeyAction::PrintSelectedMail);
    ExpectHarmless("email_print", "viewer");

    EXPECT_THAT(page.Calls(), Not(Contains("ran")));
    EXPECT_THAT(opened.all, IsEmpty());
    // Comes last, so that it covers the requests of the pane, the reply and the print window
    // together.
    ExpectOnlyPicturesFetched(web);
}

// Their windows are wider than the pane.
TEST_F(Reading, AMailIsPassedOnAndPrintedWithTheWordsThatThePersonHasRead) {
    // In a pane narrower than 600 the class b is shown, a stays hidden and d is hidden by the last
    // rule, which makes "Pay " + "2" + "00". In a wide window the same styles would choose a, and
    // the sum would be 100. The strings with "@media " and braces, and the nested rule, defeat a
    // search that takes the styles for plain text.
    Put({.subject = "Invoice",
         .text = "<style>.a,.b{display:none;font-family:'@media '}.c{font-family:'{} * {display:none} '}"
                 "@media '{'{.c{top:0}}@media (min-width:600px){.a{display:inline}}"
                 "@media screen{@media (max-width:600px){.b{display:inline}}}"
                 ".d{font-family:'@media '}@media only screen{.d{display:none}}</style>"
                 "Pay <i class=a>1</i><i class=b>2</i><i class=d>3</i>00",
         .isHtml = true});
    SignIn();
    Open("Invoice");
    EXPECT_EQ(page.Eval(kText), "Pay 200");
    // The program has heard of it. Nobody clicks that fast.
    const auto mail = (*account)->AppRes()->EMailInfoManager()->GetEMailLatestNInboxList(1).at(0);
    // The two texts differ once the words that were hidden in the pane are gone from the one as
    // read. Forwarding earlier would start from a text in which the choice is still open.
    ASSERT_TRUE(WaitFor([&] { return PluginNS::TextAsRead::Get(*mail) != mail->GetTextPart()->GetText(); }));

    const std::tuple<void (UI::IMainFormHotkeyAction::*)(), const char*, const char*> places[] = {
        {&UI::IMainFormHotkeyAction::ForwardSelectedMail, "email_editor", "editor"},
        {&UI::IMainFormHotkeyAction::PrintSelectedMail, "email_print", "viewer"},
    };
    for (const auto& [use, windowId, control] : places) {
        Use(use);
        ASSERT_TRUE(WaitFor([&, id = windowId] { return WindowWithId(id) != nullptr; }));
        const auto window = WindowWithId(windowId);
        // The width is part of the check: at 600 or less "Pay 200" would come from the styles
        // themselves and not from what was read. A narrow window gives "false", which doesn't
        // match.
        EXPECT_TRUE(PageProbe(window->FindControl(control))
                        .Becomes("innerWidth > 600 && $('.zorvan-mail')?.innerText.trim()", "Pay 200"));
        window->Close(1);
        EXPECT_TRUE(WaitFor([&, id = windowId] { return CountWindows(id) == 0; }));
    }
}

TEST_F(Reading, GoesOnAfterTheRenderersEndAndKeepsItsPlaceDuringASearch) {
    Put({.subject = "One", .text = "first"});
    Put({.subject = "Two", .text = "second"});
    SignIn();
    Open("One");
    // The mark has reached the server before the renderers are ended, so the rest of the test
    // doesn't depend on it.
    EXPECT_SOON(OnServer("INBOX", "SEEN"), {"One"});

    const auto renderers = OwnRenderers();
    // An empty list would make the loop kill nothing, and the test would pass without its subject.
    ASSERT_THAT(renderers, Not(IsEmpty()));
    for (const pid_t renderer : renderers)
        kill(renderer, SIGKILL);
    // The same probe and the same pane are used again, so the view has to have got a new renderer
    // by itself.
    Open("Two");
    EXPECT_EQ(page.Eval(kText), "second");

    // Taken before the search gets the focus, to be compared with the place afterwards.
    const int top = Control("email_content")->GetRect().y;
    Use(&UI::IMainFormHotkeyAction::FocusToSearch);
    Settle();
    EXPECT_EQ(Control("email_toolbar")->GetVisible(), 1);
    EXPECT_EQ(Control("email_content")->GetRect().y, top);
}

TEST_F(Reading, LetsAReplyBeTypedOnThoughAnotherProgramMovesItsMail) {
    Put({.subject = "One", .text = "first"});
    SignIn();
    Open("One");
    // The one click of this test into the field. The second part is typed without another, so the
    // field has to keep its focus as well as its text.
    page.Click("$('textarea')");
    Type(L"Dear Ann");
    ASSERT_TRUE(page.Becomes("$('textarea').value", "Dear Ann"));
    Server().Admin({"move", "-u", user, "Trash", "mailbox", "INBOX", "all"});
    // Waits until the program has noticed the move. Typed earlier, the rest would reach a page
    // that nothing has happened to yet.
    EXPECT_SOON(list.Titles(), Texts{});
    Type(L", thank you");
    // The ?. turns a field that has vanished into a plain mismatch instead of an exception in the
    // page.
    EXPECT_TRUE(page.Becomes("$('textarea')?.value", "Dear Ann, thank you"));
}

TEST_F(Reading, LetsAReplyBeTypedOnThoughAnotherProgramDeletesTheFolder) {
    CreateFolder("Projects");
    Put({.subject = "One", .text = "first", .folder = "Projects"});
    SignIn();
    Click("btn_email_folder");
    ZQ::Testing::Click(folders[L"Projects"]);
    Open("One");
    page.Click("$('textarea')");
    Type(L"Dear Ann");
    ASSERT_TRUE(page.Becomes("$('textarea').value", "Dear Ann"));
    Server().Admin({"mailbox", "delete", "-u", user, "Projects"});
    // Asks for a fetch at once; the list of folders then shows when the program has learned of the
    // deletion.
    PluginNS::CEMailAllNewEMail::GetAllNewEMails();
    EXPECT_SOON(folders.Titles(), Texts{});
    Type(L", thank you");
    EXPECT_TRUE(page.Becomes("$('textarea')?.value", "Dear Ann, thank you"));
}

// It lies below a long mail, and may be somebody else's.
TEST_F(Reading, NoCommandMeansAnAnswerThatThePersonHasYetToSee) {
    // Already read and older than the others, this mail is the one that is shown after the
    // deletion at the end.
    Put({.subject = "Lunch", .text = "noon", .read = true});
    // The 200 line breaks push whatever is appended to the conversation out of sight. The id is
    // what the answers below refer to.
    Put({.from = "ann@example.org",
         .subject = "Plan",
         .text = std::string(200, '\n') + "Ann",
         .id = "plan@x"});
    SignIn();
    // The table is shared by the whole process, so a copy is kept and put back at the end.
    const auto wired = CAppActions::Table();
    std::string answered;
    // Notes whom the reply would go to instead of opening a window.
    CAppActions::Table().replyToEMail = [&](const auto&, const auto& mail, const auto&, bool) {
        answered = mail->GetFromEMail();
    };
    // The field in the page and the command have to name the same person, so both are checked.
    const auto expectAnswerTo = [&](const std::string& name) {
        EXPECT_TRUE(page.Becomes("$('textarea').placeholder.includes('" + name + "')", "true"));
        // The same name is expected twice in a row, and the old value would end the wait before
        // the command has acted.
        answered.clear();
        Use(&UI::IMainFormHotkeyAction::ReplySelectedMail);
        EXPECT_TRUE(WaitFor([&] { return answered == name + "@example.org"; })) << answered;
    };
    Open("Plan");
    expectAnswerTo("ann");
    const auto answer = [&](const std::string& subject) {
        Put({.from = "carl@example.org", .subject = subject, .text = "No", .answers = "plan@x"});
        ASSERT_TRUE(page.Becomes("document.body.innerText.includes('carl')", "true"));
    };
    // The answer is in the page but below the long mail, so the reply still goes to ann. After
    // scrolling to the end it goes to carl.
    answer("Re: Plan");
    expectAnswerTo("ann");
    page.Eval("scrollTo(0, 1e6)");
    expectAnswerTo("carl");

    // Back at the top, the second answer arrives unseen. Deleting then takes the two mails that
    // were in sight before and leaves this one in the inbox, still unread.
    page.Eval("scrollTo(0, 0)");
    answer("Re: Re: Plan");
    Click("tab_delete");
    EXPECT_SOON(OnServer("Trash"), {"Plan", "Re: Plan"});
    EXPECT_EQ(OnServer("INBOX", "UNSEEN"), std::vector<std::string>{"Re: Re: Plan"});
    EXPECT_TRUE(page.Becomes("$('h1').innerText", "Lunch")); // the next one
    CAppActions::Table() = wired;
}

TEST_F(Reading, NoCommandMeansWhatALaterMailHasJoinedWithTheOpenOne) {
    Put({.subject = "Lunch", .text = "noon", .read = true});
    // Nothing has the id order@x yet, so this mail stands alone for now.
    Put({.subject = "Plan", .answers = "order@x", .read = true}); // a machine's answer to what is filed later
    SignIn();
    // The lookup is what matters and its result is dropped: Plan is to be in the list on its own
    // before Offer comes.
    list[L"Plan"];
    Put({.subject = "Offer", .id = "offer@x", .answers = "also-missing@x"});
    Open("Offer");
    // This mail closes the gap: it answers Offer, and Plan answers it, so the open conversation
    // grows from one mail to three.
    Put({.subject = "Order", .id = "order@x", .answers = "offer@x", .folder = "Sent"});
    EXPECT_TRUE(page.Becomes("$$('.mail').length", "3"));
    EXPECT_SOON(OnServer("INBOX", "UNSEEN"), {});
    // All three are shown and read by now, yet deleting takes the mail that was opened. Plan came
    // in by a later link and stays in the inbox.
    Click("tab_delete");
    EXPECT_SOON(OnServer("Trash"), {"Offer"});
    EXPECT_EQ(OnServer("INBOX"), (std::vector<std::string>{"Lunch", "Plan"}));
}

TEST_F(Reading, PrintsTheMailInSightWhateverHappensToTheList) {
    Put({.subject = "One", .text = "first"});
    Put({.subject = "Two", .text = "second"});
    SignIn();
    // Each entry has a name for the failure message, something that happens after "One" was
    // opened, and the text that has to be printed. Four of them touch the list but leave the pane
    // alone, so "first" is expected; the double click opens the other mail, so it is "second".
    const std::tuple<const char*, std::function<void()>, const char*> happenings[] = {
        {"a right click", [&] { RightClick(list[L"Two"]), PressKey(ZQ::Types::KeyEscape); }, "first"},
        {"a Ctrl+click", [&] { ZQ::Testing::Click(list[L"Two"], Button::Left, Ctrl); }, "first"},
        {"a reload", [] { G::GlobalNotificationManager()->onVIPContactGroupTypeChanged.Fire(); }, "first"},
        {"an arrival", [&] { Put({.subject = "Three", .text = "third"}), list[L"Three"]; }, "first"},
        {"a double click", [&] { ZQ::Testing::DoubleClick(list[L"Two"]); }, "second"},
    };
    for (const auto& [name, happen, text] : happenings) {
        SCOPED_TRACE(name);
        // Opened again in each round, so that no happening builds on the one before.
        Open("One");
        happen();
        Use(&UI::IMainFormHotkeyAction::PrintSelectedMail);
        ASSERT_TRUE(WaitFor([&] { return WindowWithId("email_print") != nullptr; }));
        const auto window = WindowWithId("email_print");
        EXPECT_TRUE(PageProbe(window->FindControl("viewer"))
                        .Becomes("document.body.innerText.includes('" + std::string(text) + "')"));
        window->Close(1);
        // An assertion, since a window left over would be taken for that of the next round.
        ASSERT_TRUE(WaitFor([&] { return CountWindows("email_print") == 0; }));
    }
    WindowWithId("email_form")->Close(1);
}

// Its letters were as small as upright.
TEST_F(Reading, PrintsAWideTableAsWideAsThePaperThatIsTurned) {
    setenv("CUPS_SERVER", "/nowhere", 1); // no printer of this computer
    // The right cell ends at the table's right edge, so the word "last" shows how much of the
    // paper's width is used.
    Put({.subject = "Wide",
         .text = "<table width=1800><tr><td>first</td><td align=right>last</td></tr></table>",
         .isHtml = true});
    SignIn();
    Open("Wide");
    Use(&UI::IMainFormHotkeyAction::PrintSelectedMail);
    ASSERT_TRUE(WaitFor([&] { return WindowWithId("email_print") != nullptr; }));
    const auto window = WindowWithId("email_print");
    // Printing starts from what the viewer shows, so the mail has to be there before the button is
    // clicked.
    ASSERT_TRUE(
        PageProbe(window->FindControl("viewer")).Becomes("document.body.innerText.includes('first')"));
    s_desktop.Activate(window.Get());
    const std::string file = getenv("HOME") + std::string("/Wide.pdf");
    // The wait below looks for this file, and one from an earlier run would satisfy it at once.
    std::filesystem::remove(file);
    ZQ::Testing::Click(window->FindControl("btn_print"));
    // The dialogs are worked by keys from a separate process, which lets the test go on waiting
    // meanwhile. Each step waits for a window title before it sends keys. The title is matched
    // from ^ to $, as "Print" would otherwise find "Printer Properties" too.
    s_desktop.Start({"sh", "-c", R"(
        shown() { xdotool search --onlyvisible --name "^$1$"; }
        until shown Print; do sleep 0.1; done
        xdotool windowactivate --sync $(shown Print) key alt+r
        until shown 'Printer Properties'; do sleep 0.1; done
        xdotool windowactivate --sync $(shown 'Printer Properties') key Tab Tab Tab Down Return
        while shown 'Printer Properties'; do sleep 0.1; done
        xdotool windowactivate --sync $(shown Print) key Return
        until shown 'Save as'; do sleep 0.1; done
        xdotool windowactivate --sync $(shown 'Save as') key Return)"});
    // A PDF ends with %%EOF, so the file isn't read while it is half written.
    ASSERT_TRUE(WaitFor([&] { return FileContentHelper::Load(file).find("%%EOF") != std::string::npos; }));
    const std::string words = RunCommand({"pdftotext", "-bbox", file, "-"});
    // The boxes come in the order of the words, and the last one belongs to the right cell.
    const std::size_t last = words.rfind("xMax=\"");
    ASSERT_NE(last, words.npos);
    // Skips the six characters of xMax=" and reads up to the closing quote. Upright A4 is 595
    // points wide, so more than 700 is possible only on the turned page.
    EXPECT_GT(std::stod(words.substr(last + 6)), 700) << words; // of 842 points
    window->Close(1);
}

TEST_F(Reading, AFileAndAPictureAreDraggedOutAsTheyWereSent) {
    // Stands in for another program: it accepts a drag that carries files and keeps the paths it
    // is given.
    struct Target : CBaseMiniComImplT<Target, IDragDropCallback> {
        bool OnDragOver(IDragDropParam* dragged) override { return dragged->HasFiles(); }
        bool OnDrop(IDragDropParam* dragged) override {
            CMiniComPointerT<IDllList> list;
            dragged->GetFiles(list.Receive());
            DllUtils::DllListToWStringList(list.Get(), files);
            return true;
        }
        std::vector<std::wstring> files;
    };
    // The line ends and the two bytes that aren't valid UTF-8 would be changed by any conversion
    // of text on the way.
    const std::string bytes = "first line\r\nLatin-1 \xE9\xFF\r\nlast line";
    Put({.subject = "File", .files = {{"../Plan.bin", "application/octet-stream", bytes}}});
    const std::string picture = "R0lGODlhAQABAAAAACwAAAAAAQABAAA=";
    // Written out by hand because the picture has to be a related part: the cid in the html names
    // its Content-ID. It is drawn at 90 by 90, large enough to be hit and dragged.
    Server().Put(user, "INBOX",
                 "Subject: Photo\nMIME-Version: 1.0\nContent-Type: multipart/related; boundary=b\n\n"
                 "--b\nContent-Type: text/html\n\n<img src=\"cid:photo@x\" width=90 height=90>\n"
                 "--b\nContent-Type: image/gif; name=Beach.gif\nContent-ID: <photo@x>\n"
                 "Content-Transfer-Encoding: base64\n\n" +
                     picture + "\n--b--\n",
                 "", std::time(nullptr));
    SignIn();
    const CMiniComPointerT<Target> target = new Target;
    Control("email_list")->SetDropTarget(target.Get());

    // Controls and page elements are placed relative to the window, while the mouse needs places
    // on the screen. A window at 10,20 and a point at 5,5 give "15 25".
    const auto onScreen = [window = form->GetNativeWindow()->GetRect()](int x, int y) {
        return std::to_string(window.x + x) + ' ' + std::to_string(window.y + y);
    };
    const auto aim = Control("email_list")->GetRect();
    // The mail, the element to take hold of, the end of the dropped path and the bytes that are
    // expected.
    const std::tuple<const char*, const char*, const wchar_t*, std::string> sources[] = {
        {"File", "$('.file .kind')", L"/Plan.bin", bytes},
        {"Photo", "frames()[0].querySelector('img')", L"/Beach.gif", DecodeBase64(picture)}};
    for (const auto& [subject, element, name, content] : sources) {
        Open(subject);
        // Files from the first source would otherwise end the attempts for the second before one
        // was made.
        target->files.clear();
        const auto source = page.PlaceOf(element);
        // The first drag may find the file still on the server, and on a loaded machine a drop is sometimes
        // missed.
        for (int attempt = 0; attempt < 8 && target->files.empty(); ++attempt) {
            // The script creates this file as its last step, so it must not be there from the
            // attempt before.
            std::filesystem::remove("dropped");
            // Six steps of 5 pixels make the press a drag of 30 pixels. Then the pointer goes to
            // the list six times, each time with a nudge of one pixel, so that the target sees
            // movement above it before the button is released.
            s_desktop.Start(
                {"sh", "-c",
                 "xdotool mousemove " + onScreen(source.x, source.y) +
                     " sleep 0.2 mousedown 1;"
                     "for i in 1 2 3 4 5 6; do xdotool mousemove_relative 5 0 sleep 0.1; done;"
                     "for i in 1 2 3 4 5 6; do xdotool mousemove " +
                     onScreen(aim.x + 40, aim.y + 200) +
                     " sleep 0.1 mousemove_relative 1 1; done; xdotool mouseup 1; touch dropped"});
            // The result isn't checked here or in the next wait: a drop that was missed leads to
            // another attempt, and the assertion after the loop decides.
            WaitFor([] { return std::filesystem::exists("dropped"); });
            WaitFor([&] { return !target->files.empty(); }, 2'000);
        }
        ASSERT_THAT(target->files, ElementsAre(EndsWith(name)));
        EXPECT_TRUE(FileContentHelper::Load(target->files[0]) == content);
    }
}

} // namespace
