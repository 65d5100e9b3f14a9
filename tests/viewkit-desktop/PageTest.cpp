/*
 * Runs a browser control in windows on a live desktop and checks its keyboard focus, selection,
 * typing and printing while other programs act at the same time. Outside programs such as xdotool,
 * started through TheDesktop(), send the keys and bring windows to the front. Pages report back by
 * two ways: DocumentEvents counts finished loads and collects failures, and callNative hands
 * strings to a PageCalls callback. As page, window manager and helpers run in processes of their
 * own, the tests poll with WaitFor for a state before they go on. The printing tests set
 * CUPS_SERVER before they call Print.
 */
#include "tests/ViewkitBrowser/Pages.h"
#include "tests/ViewkitBrowser/Renderers.h"
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>

#include <signal.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>

using namespace ZQ::Testing;

// The next letters that the person types there would be commands here.
TEST(Page, LeavesTheKeyboardToAnotherProgramWhenItComesInANewProcess) {
    // The application has a key window only while one of its own windows holds the keyboard, so
    // null here means that another program is in front.
    const auto hasKeyboard = [] { return ZQ::UI::GetApplication()->GetKeyWindow() != nullptr; };
    const TestWindow window(
        R"(<window width="400" height="300"><edit name="search"/><browser name="page" weight="1"/></window>)");
    auto* const page = window.As<IChromeViewAction>("page", "IChromeViewAction");
    const CMiniComPointerT<DocumentEvents> document(new DocumentEvents);
    page->SetDocumentEventCallback(document.Get());
    page->ShowHtml(L"/print.html", "first");
    ASSERT_TRUE(WaitFor([&] { return document->finished == 1; }));
    // The keyboard is once in the field beside the page and once in the page itself. A load in a
    // new renderer must fetch it back in neither case.
    for (const char* const focused : {"search", "page"}) {
        SCOPED_TRACE(focused);
        TheDesktop().Activate(window.Get());
        window[focused]->SetFocus();
        // Without this, the failure noted in the first round would satisfy the wait below before
        // the second round's renderer is dead.
        document->failed.clear();
        for (const pid_t renderer : OwnRenderers())
            kill(renderer, SIGKILL);
        ASSERT_TRUE(WaitFor([&] { return !document->failed.empty(); }));
        // The shell leaves xmessage in the background and becomes xdotool, which waits for that
        // window and activates it. The anchors keep the pattern from fitting longer class names.
        const int other = TheDesktop().Start({"sh", "-c",
                                              "xmessage -name other words & exec xdotool search --sync "
                                              "--onlyvisible --classname '^other$' windowactivate"});
        ASSERT_TRUE(WaitFor([&] { return !hasKeyboard(); }));

        // The count goes on over both rounds, so only a rise above this value shows that the new
        // page has loaded.
        const int before = document->finished;
        page->ShowHtml(L"/print.html", "next");
        // Either outcome ends this wait: a keyboard wrongly taken, or a finished load. The half
        // second after it catches a window that comes forward only once the load is over.
        EXPECT_TRUE(WaitFor([&] { return hasKeyboard() || document->finished > before; }));
        EXPECT_FALSE(WaitFor(hasKeyboard, 500)); // the window manager has seen it all
        TheDesktop().Stop(other);
        // With the other program gone, the keyboard has to return to the very control that had it,
        // not just to the window.
        EXPECT_TRUE(WaitFor([&] { return window[focused]->HasFocus(); }));
    }
}

// They make a link of them, choose a font or send the mail there. The words were gone.
TEST(Page, KeepsTheMarkedWordsAtTheCommandsOfOtherPrograms) {
    const TestWindow window(R"(<window width="400" height="300"><browser name="page" weight="1"/></window>)");
    auto* const page = window.As<IChromeViewAction>("page", "IChromeViewAction");
    const CMiniComPointerT<DocumentEvents> document(new DocumentEvents);
    page->SetDocumentEventCallback(document.Get());
    page->ShowHtml(L"/edit.html", "<body contenteditable>words</body>");
    ASSERT_TRUE(WaitFor([&] { return document->finished == 1; }));
    std::string told;
    page->AddJavaCallback(new PageCalls([&](const std::string& value, const ReplyPointer&) {
        told = value;
        return true;
    }));
    // Each poll asks the page again, since the answer arrives later through the callback. An
    // answer to an earlier poll may still be in told, which does no harm: the loop goes on until
    // the value fits or the time is up.
    const auto becomes = [&](const std::string& script, const std::string& value) {
        return WaitFor([&] {
            page->CallJS(("callNative(String(" + script + "))").c_str());
            return told == value;
        });
    };
    TheDesktop().Activate(window.Get());
    window["page"]->SetFocus();
    // The keys below go to whatever has the keyboard, so the page must confirm that it has it
    // before anything is marked or pressed.
    ASSERT_TRUE(becomes("document.hasFocus()", "true"));
    page->CallJS("document.body.focus(); getSelection().selectAllChildren(document.body);");
    ASSERT_TRUE(becomes("getSelection()", "words"));
    // One xdotool run sends the keys in this order. If a shortcut cut or replaced the selection,
    // "words" would be damaged; otherwise End drops the selection, the caret stands behind the
    // text, and "1" makes it "words1".
    TheDesktop().Start({"xdotool", "key", "ctrl+k", "ctrl+d", "alt+s", "ctrl+shift+a", "End", "1"});
    EXPECT_TRUE(becomes("document.body.innerText", "words1")) << told;
}

// Of "Hi, see below" there stood "sHi, ee below". The keys come as fast as they can, or one would seldom be
// on its way just then.
TEST(Page, KeepsTheOrderOfWhatIsTypedWhileItComes) {
    CMiniComPointerT<IChromeAppFeature> browsers;
    ZQ::UI::GetApplication()->QueryInterface("IChromeAppFeature", browsers.ReceiveVoid());
    const CMiniComPointerT<PageFactory> pages(new PageFactory);
    // The body can be edited only once this script has run, so keys may come before there is a
    // place for them. It reports the text only when it ends with a full stop, which is the last
    // key sent; told therefore stays empty until then.
    pages->pages["fs://res/edit.js"] = {
        "const {body} = document; callNative.showText(); body.contentEditable = 'true'; body.focus();"
        "body.oninput = () => body.textContent.endsWith('.') && callNative(body.textContent)"};
    browsers->RegisterSchemeHandlerFactory("fs://", pages.Get());
    std::string words;
    // The letters run from a to z over and over (25 gives z, 26 gives a again), so neighbours
    // always differ and a swapped pair shows.
    for (int i = 0; i < 200; ++i)
        words += char('a' + i % 26);
    // Where the keys meet the load varies from run to run, so several fresh windows give the
    // mistake more chances to appear.
    for (int load = 0; load < 8; ++load) {
        std::string told;
        const TestWindow window(
            R"(<window width="400" height="300"><browser name="page" weight="1"/></window>)");
        auto* const page = window.As<IChromeViewAction>("page", "IChromeViewAction");
        page->AddJavaCallback(new PageCalls([&](const std::string& value, const ReplyPointer&) {
            told = value;
            return true;
        }));
        // Nothing waits for the end of this load: typing has to start while the page is still on
        // its way.
        page->ShowHtml(L"/edit.html", "<body>");
        TheDesktop().Activate(window.Get());
        window["page"]->SetFocus();
        TheDesktop().Start({"xdotool", "type", "--delay", "1", words + "."});
        ASSERT_TRUE(WaitFor([&] { return !told.empty(); }));
        EXPECT_EQ(told, words + ".");
    }
}

// The second ticket was to take the place of the first, and a stick took none that came as an answer.
TEST(Page, IsPrintedToAFileThatIsCalledLikeIt) {
    setenv("CUPS_SERVER", "/nowhere", 1); // no printer of this computer
    const TestWindow window(R"(<window width="400" height="300"><browser name="page" weight="1"/></window>)");
    auto* const page = window.As<IChromeViewAction>("page", "IChromeViewAction");
    const CMiniComPointerT<DocumentEvents> document(new DocumentEvents);
    page->SetDocumentEventCallback(document.Get());
    page->ShowHtml(L"/print.html", R"(<title>AW: "Fahrkarte" 12/2026, ab 9:30?</title>)");
    ASSERT_TRUE(WaitFor([&] { return document->finished == 1; }));
    TheDesktop().Activate(window.Get());
    page->Print();
    // The name comes from the title without what a file name can't hold: quotes, question mark and
    // the colon after "AW" vanish, while the slash in 12/2026 and the colon in 9:30 become
    // hyphens.
    const std::filesystem::path file =
        std::filesystem::path(getenv("HOME")) / "AW Fahrkarte 12-2026, ab 9-30.pdf";
    // A file left by an earlier run would end the wait below at once. Removing it here is early
    // enough, as Return is pressed only by the loop that starts next.
    std::filesystem::remove(file);
    // On a busy machine, the key may reach the window behind.
    const int press =
        TheDesktop().Start({"sh", "-c",
                            "while :; do timeout 9 xdotool search --sync --onlyvisible "
                            "--name '^(Print|Save as)$' windowactivate --sync key Return; sleep 2; done"});
    EXPECT_TRUE(WaitFor([&] { return std::filesystem::exists(file); }));
    // The loop has no end of its own and would go on pressing Return in later dialogs of these
    // names.
    TheDesktop().Stop(press);
}

// All windows stood still for minutes.
TEST(Page, IsNotHeldUpByAPrintServerThatDoesntAnswer) {
    // The socket listens but nobody accepts. The system still completes the connection from its
    // queue, so a client gets through and then waits for an answer that doesn't come.
    const int server = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    // The port is left at zero, so the system picks a free one, and getsockname below reads it
    // back for CUPS_SERVER.
    ASSERT_EQ(bind(server, reinterpret_cast<sockaddr*>(&address), size) | listen(server, 9), 0);
    getsockname(server, reinterpret_cast<sockaddr*>(&address), &size);
    setenv("CUPS_SERVER", ("127.0.0.1:" + std::to_string(ntohs(address.sin_port))).c_str(), 1);
    const TestWindow window(R"(<window width="400" height="300"><browser name="page" weight="1"/></window>)");
    const auto begin = std::chrono::steady_clock::now();
    window.As<IChromeViewAction>("page", "IChromeViewAction")->Print();
    // The condition is never true, so this is a plain wait of seven seconds that gives the print
    // request time to hold something up. Together with Print it must stay below thirty.
    WaitFor([] { return false; }, 7000);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(30));
    close(server);
}
