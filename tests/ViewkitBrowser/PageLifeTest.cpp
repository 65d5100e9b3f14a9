/*
 * Puts a browser view through what can befall a page: it hangs, its renderer is killed, it is
 * replaced, printed, given another look or released. Pages report through callNative, whose
 * arguments gather in calls, while document counts finished loads and lists the addresses that
 * failed. The engine works in processes of its own, so the tests wait with WaitFor until these
 * show the expected state before they take the next step.
 */
#include "tests/ViewkitBrowser/Browser.h"
#include "tests/ViewkitBrowser/Renderers.h"
#include "tests/ViewkitBrowser/WebServer.h"

#include <gmock/gmock.h>

#include <signal.h>
#include <sys/stat.h>

#include <filesystem>
#include <thread>

using testing::ElementsAre;

TEST_F(BrowserTest, OffersAnAddressToThePageThatStands) {
    factory->pages["fs://res/other.html"] = {"<script>var page = 'other'</script>"};
    // The hook keeps an address with a query in page and answers true. For other.html it answers
    // false, so the view has to load that one.
    Open("<script>var page = 'first'; takeAddress = address => address.includes('?') && !!(page = "
         "address)</script>");
    view->OpenUrl(L"zorvan://render/x?a=%23é");
    view->CallJS("callNative(page)");
    // An address that the page takes counts as a finished load too, though no new page came.
    ASSERT_TRUE(WaitFor([&] { return document->finished == 2 && calls.size() == 1; }));
    view->OpenUrl(L"fs://res/other.html");
    view->CallJS("callNative(page)");
    ASSERT_TRUE(WaitFor([&] { return document->finished == 3 && calls.size() == 2; }));
    EXPECT_THAT(calls, ElementsAre("zorvan://render/x?a=%23é", "other"));
    // Three loads finished, but the factory was asked twice: the address that the page took led to
    // no request.
    EXPECT_EQ(factory->asked.size(), 2u);
}

TEST_F(BrowserTest, GoesOnWhenThePageHangs) {
    Open("first");
    // The call comes before the endless loop, so its arrival tells that the renderer is in the
    // script and about to hang.
    view->CallJS("callNative('hanging'); for (;;);");
    ASSERT_TRUE(WaitFor([&] { return !calls.empty(); }));
    Open("<title>second</title>");
    EXPECT_TRUE(WaitForTitle(L"second"));
    // A page that is replaced while it hangs is not reported as failed.
    EXPECT_THAT(document->failed, ElementsAre());
}

TEST_F(BrowserTest, GoesOnWhenThePageHangsAfterItHasTakenAnAddress) {
    factory->pages["fs://res/next.html"] = {"<title>second</title>"};
    // The hook returns before the timer starts the loop, so the view first hears that the address
    // was taken and the hang follows. The expected title can come from next.html alone.
    Open("<script>takeAddress = () => { setTimeout(() => { for (;;); }); return 'slow'; }</script>");
    view->OpenUrl(L"fs://res/next.html");
    EXPECT_TRUE(WaitForTitle(L"second"));
    EXPECT_THAT(document->failed, ElementsAre());
}

// Its scripts and its layout run on one thread, and others paint it.
TEST_F(BrowserTest, TellsThePageWhatHeldItUpWhenItWasDrawnBefore) {
    constexpr int kPatience = 300'000; // the processor's time counts, and others use it too
    // The length of heldUpBy picks the work. The first load finds it empty, names "part 0" and
    // loops for good. The second finds one entry, names "part 1" and lays out text that is costly
    // to paint. The third finds two, gets undefined from the list and stays. The part is named
    // before the work starts, as a stuck page could no longer do it.
    Open(R"(<p>words</p><script>
        callNative(callNative.heldUpBy.join());
        const heavy = [() => { for (;;); }, () => {
            document.body.innerHTML = '<b>words</b> '.repeat(5000);
            document.body.style.textShadow = Array.from({length: 200}, (_, i) => `${i}px ${i}px ${99 + i}px red`).join();
        }][callNative.heldUpBy.length];
        if (heavy)
            setTimeout(() => { callNative.drawing(`part ${callNative.heldUpBy.length}`, 0); heavy(); });
    </script>)");
    EXPECT_TRUE(WaitFor([&] { return calls.size() == 3; }, kPatience));
    EXPECT_THAT(calls, ElementsAre("", "part 0", "part 0,part 1"));
}

// A mail may end its page each time.
TEST_F(BrowserTest, LoadsAPageThatHasEndedOnceMoreAndOpensTheNext) {
    Open("<script>callNative('first')</script>");
    // The first round kills the renderer after the first load, which brings a second load and no
    // failure. The second round kills it after that one, and now the address lands in failed.
    for (const std::size_t loads : {1, 2}) {
        ASSERT_TRUE(WaitFor([&] { return document->finished == int(loads) && calls.size() == loads; }));
        EXPECT_THAT(document->failed, ElementsAre());
        for (const pid_t renderer : OwnRenderers())
            kill(renderer, SIGKILL);
    }
    ASSERT_TRUE(WaitFor([&] { return !document->failed.empty(); }));
    Open("<script>callNative('second')</script>");
    EXPECT_TRUE(WaitFor([&] { return calls.size() == 3; }));
    // The second "first" comes from the repeated load, as the script runs again with it.
    EXPECT_THAT(calls, ElementsAre("first", "first", "second"));
    EXPECT_THAT(document->failed, ElementsAre("fs://res/page.html"));
}

// Delete threw the conversation away that somebody was answering.
TEST_F(BrowserTest, RunsNoCommandForWhoeverTypesOnWhereThePageHasEnded) {
    const auto deleted = std::make_shared<int>(); // hot keys stay for the whole program
    Services().GetHotKeyService()->RegisterForWindow(
        "Del", "test", new FunctionKey([=](ZQ::UI::INativeWindow*) { ++*deleted; }));
    Open("<title>-</title><input id='field' oninput='document.title = this.value'>");
    window["view"]->SetFocus();
    view->CallJS("document.getElementById('field').focus(); callNative('typing')");
    ASSERT_TRUE(WaitFor([&] { return !calls.empty(); }));
    Type(L"x");
    ASSERT_TRUE(WaitForTitle(L"x"));
    const auto pressDelete = [] {
        PressKey(ZQ::Types::KeyDelete);
        WaitFor([] { return false; }, 300); // or it would pass for a second press of the one before
    };
    // The condition is run again and again, so it also kills the renderer of the repeated load,
    // and Delete is pressed in each state between: page gone, loading and back.
    ASSERT_TRUE(WaitFor([&] { // it is loaded once more
        for (const pid_t renderer : OwnRenderers())
            kill(renderer, SIGKILL);
        PressKey(ZQ::Types::KeyDelete);
        return !document->failed.empty();
    }));
    pressDelete();
    pressDelete();
    EXPECT_EQ(*deleted, 0);
    // A click ends the typing, and Delete is a command again. This also proves that the hot key
    // works, without which the zero above would mean nothing.
    Click(window["view"]);
    pressDelete();
    EXPECT_EQ(*deleted, 1);
}

// An input method leaves no key to the page.
TEST_F(BrowserTest, RunsNoCommandWhereAPageHasEndedThatWasWrittenInWithoutAKey) {
    // The handler keeps its own share of the counter, as it outlives this test.
    const auto deleted = std::make_shared<int>();
    Services().GetHotKeyService()->RegisterForWindow(
        "Del", "test", new FunctionKey([=](ZQ::UI::INativeWindow*) { ++*deleted; }));
    Open("<title>-</title><input id='field' oninput='document.title = this.value'>");
    window["view"]->SetFocus();
    view->CallJS("document.getElementById('field').focus()");
    // Each try enters one more character, as the first may come before the field has the focus.
    // Two in a row in the title show that the field takes them.
    ASSERT_TRUE(WaitFor([&] {
        InputMethod(L"", L"好");
        return document->title.ends_with(L"好好");
    }));
    for (const pid_t renderer : OwnRenderers())
        kill(renderer, SIGKILL);
    // The page is back, but with an empty field and without the focus that the script gave it.
    // Delete must still run no command.
    ASSERT_TRUE(WaitFor([&] { return document->finished == 2; }));
    PressKey(ZQ::Types::KeyDelete);
    WaitFor([] { return false; }, 300);
    EXPECT_EQ(*deleted, 0);
}

// People type on in a search field, or in a window of its own, while a page that hung is loaded again.
TEST(BrowserPlace, APageInANewProcessTakesNobodysKeyboard) {
    // The keyboard is first in a field beside the page, then in another window.
    for (const bool isElsewhere : {false, true}) {
        const TestWindow window(R"(<window id="test" width="400" height="300">
            <edit name="search"/><browser name="page" weight="1"/></window>)");
        auto* const page = window.As<IChromeViewAction>("page", "IChromeViewAction");
        const CMiniComPointerT<DocumentEvents> document(new DocumentEvents);
        page->SetDocumentEventCallback(document.Get());
        page->ShowHtml(L"/print.html", "first");
        ASSERT_TRUE(WaitFor([&] { return document->finished == 1; }));
        window["search"]->SetFocus();
        for (const pid_t renderer : OwnRenderers())
            kill(renderer, SIGKILL);
        ASSERT_TRUE(WaitFor([&] { return !document->failed.empty(); }));
        const auto other = isElsewhere
                               ? std::make_unique<TestWindow>(R"(<window id="other" width="300" height="100">
            <edit name="text"/></window>)")
                               : nullptr;
        const auto field = other ? (*other)["text"] : window["search"];
        field->SetFocus();
        // The field must have the focus before the new page starts, or the last check could not
        // tell a theft from a late arrival.
        ASSERT_TRUE(WaitFor([&] { return field->HasFocus(); }));
        // The renderer was killed, so this text needs a new process, whose start must leave the
        // focus alone.
        page->ShowHtml(L"/print.html", "second");
        ASSERT_TRUE(WaitFor([&] { return document->finished == 2; }));
        EXPECT_TRUE(WaitFor([&] { return field->HasFocus(); })) << isElsewhere;
    }
}

// What it holds from the web could be endless.
TEST_F(BrowserTest, GetsNoMoreMemoryThanAPageNeeds) {
    // Each array takes 100 MB and the loop stops at 30, or 3 GB. A refused array throws, and the
    // page lives on to tell how many it got: 15 to 19 put the limit between 1.5 and 2 GB.
    Open(R"(<script>const held = [];
        function hold() {
            try {
                while (held.length < 30)
                    held.push(new Uint8Array(100_000_000));
            } catch {}
            callNative(String(held.length));
        }</script>)");
    view->CallJS("hold()");
    ASSERT_TRUE(WaitFor([&] { return !calls.empty(); }));
    EXPECT_GE(std::stoi(calls[0]), 15);
    EXPECT_LT(std::stoi(calls[0]), 20);
}

TEST_F(BrowserTest, TellsOwnPagesTheLookBeforeTheyRunAndAtEachChange) {
    // The first call is made while the page's script runs, so it shows that the look and its
    // colours are set before that.
    Open(R"(<script>
        const tell = () => callNative(document.documentElement.dataset.look + ' ' +
            getComputedStyle(document.documentElement).getPropertyValue('--window').trim());
        tell();
        addEventListener('lookchange', tell);
        </script>)");
    SetDarkLook(true);
    EXPECT_TRUE(WaitFor([&] { return calls.size() == 2; }));
    SetDarkLook(false);
    EXPECT_THAT(calls, ElementsAre("light #f5f6f8", "dark #1b1e23"));
}

TEST_F(BrowserTest, APageKeepsItsScriptsWhenTheLookChangesOnItsWay) {
    factory->pages["fs://res/letter.js"] = {"var script = 'there'"};
    bool dark = false;
    for (int round = 1; round <= 5; ++round) {
        view->ShowHtml(L"letter.html", "text");
        // This is asked before the page has arrived and has to wait for it. It fails if a change
        // of look costs the page its script.
        view->CallJS("callNative(script)");
        ASSERT_TRUE(WaitFor([&] {
            // The look flips at each poll, so that changes fall into different moments of the
            // load.
            SetDarkLook(dark = !dark);
            return document->finished == round;
        }));
        // Asked after the load, so the answer must match the last flip, however many there were.
        view->CallJS("callNative(document.documentElement.dataset.look)");
        ASSERT_TRUE(WaitFor([&] { return calls.size() == 2; })) << round;
        EXPECT_THAT(std::exchange(calls, {}), ElementsAre("there", dark ? "dark" : "light"));
    }
    SetDarkLook(false);
}

// The engine ended the whole program, or the paper stayed empty.
TEST_F(BrowserTest, IsPrintedThoughItsWindowClosesAtOnce) {
    std::string lines;
    // The many lines make a long document, so that printing is still under way when the window
    // closes.
    for (int i = 0; i < 3000; ++i)
        lines += "<p>A line of text.";
    for (const std::string file : {"first.pdf", "second.pdf"}) {
        const TestWindow closing(kLayout);
        auto* const page = closing.As<IChromeViewAction>("view", "IChromeViewAction");
        page->SetDocumentEventCallback(document.Get());
        factory->pages["fs://res/long.html"] = {lines};
        // Both windows report to the same document, so the count is compared with its value before
        // this load.
        const int before = document->finished;
        page->OpenUrl(L"fs://res/long.html");
        ASSERT_TRUE(WaitFor([&] { return document->finished > before; }));
        AnswerFilePanel({std::filesystem::absolute(file).wstring()});
        page->Print();
        closing->Close(1);
        EXPECT_TRUE(WaitFor([&] {
            std::error_code none;
            // For a missing file the size is the largest number of its type, and adding 1 makes it
            // 0. A file that is not there yet thus fails the comparison instead of passing it.
            return std::filesystem::file_size(file, none) + 1 > 1000;
        })) << file;
    }
}

// Another user's link in a shared folder may lead to any file of the person's.
TEST_F(BrowserTest, IsPrintedInPlaceOfALinkOrNotAtAll) {
    namespace fs = std::filesystem;
    Open("text");
    const auto print = [&](const fs::path& file) {
        AnswerFilePanel({fs::absolute(file).wstring()});
        view->Print();
    };
    TakeMessages();
    // The folder does not exist, so a message has to come instead of a file.
    print("missing/plan.pdf");
    EXPECT_TRUE(WaitFor([] { return !TakeMessages().empty(); }, 20'000)) << "that it could not be saved";

    fs::remove("plan.pdf");
    fs::remove("key");
    // The link leads to a file that does not exist. Writing through it would create key, which the
    // last check would find.
    fs::create_symlink("key", "plan.pdf");
    print("plan.pdf");
    // exists follows links, so it stays false for the dangling one until a real file has taken its
    // place.
    EXPECT_TRUE(WaitFor([] { return fs::exists("plan.pdf"); }));
    EXPECT_FALSE(fs::is_symlink("plan.pdf"));
    EXPECT_FALSE(fs::exists("key"));
}

// Qt's dialog opens the file that it prints to. Another user may have put a pipe there, and all windows would
// wait for good.
TEST_F(BrowserTest, IsPrintedWhereTheFilePanelSays) {
    namespace fs = std::filesystem;
    Open("text");
    for (const bool isPipe : {true, false}) {
        fs::remove("plan.pdf");
        // Opening a pipe for writing blocks until somebody reads from it, and here nobody does.
        if (isPipe)
            mkfifo("plan.pdf", 0600);
        // Old messages are dropped, as the comparison below wants exactly one.
        TakeMessages();
        view->Print();
        AnswerFilePanel({fs::absolute("plan.pdf").wstring()});
        EXPECT_TRUE(WaitFor([&] {
            PressKey(ZQ::Types::KeyReturn); // in the dialog, once it is there
            return isPipe ? TakeMessages() == std::vector<std::wstring>{L"plan.pdf could not be saved."}
                          : fs::exists("plan.pdf");
        }));
    }
    ForgetAnswers();
}

// The program ended with it when the page was given up as silent, as a long mail with a logo was.
TEST_F(BrowserTest, IsPrintedThoughItIsBusyAndHasAPictureOfTheWeb) {
    WebServer web;
    // The script reports and then keeps the page busy for seven seconds, during which it can
    // answer nothing.
    factory->pages["fs://res/print.js"] = {
        "callNative('here'); for (const end = Date.now() + 7000; Date.now() < end;);"};
    view->ShowHtml(L"/print.html", ("words <img src='" + web.Url("/logo") + "'>").c_str());
    // Printing starts once the script is running and the picture has been asked for.
    ASSERT_TRUE(WaitFor([&] { return calls.size() == 1 && web.WasAsked("/logo"); }));
    AnswerFilePanel({std::filesystem::absolute("busy.pdf").wstring()});
    view->Print();
    EXPECT_TRUE(WaitFor([] {
        std::error_code none;
        return std::filesystem::file_size("busy.pdf", none) + 1 > 1000;
    }));
    // A repeated load would run the script again and add a second "here".
    EXPECT_THAT(calls, ElementsAre("here"));
}

// As in the next test, a fault shows under the address sanitizer.
TEST_F(BrowserTest, EndsWhileItsRendererOwesAnAnswer) {
    Open("first");
    view->CallJS("callNative('hanging'); for (;;);");
    ASSERT_TRUE(WaitFor([&] { return !calls.empty(); }));
    // The looping page can never say whether it takes this address. The test ends with the
    // question open, and the view is torn down around it.
    view->OpenUrl(L"fs://res/page.html");
}

// A fault here is a use of freed memory, which the address sanitizer shows.
TEST_F(BrowserTest, EndsWhenItIsReleasedOutsideAWindow) {
    AddLayout("loose.xml", R"(<browser name="view"/>)");
    ZQ::UI::IUIObject* const loose = Services().GetXmlUIService()->CreateView("loose.xml");
    const auto witness = std::make_shared<int>();
    // The callback holds a second share of witness, so its count falls back to 1 when the view has
    // let go of the callback.
    static_cast<IChromeViewAction*>(loose->GetAction("IChromeViewAction"))
        ->AddJavaCallback(
            new PageCalls([witness](const std::string&, const ReplyPointer&) { return false; }));
    // Nobody else holds the view, so giving back this one reference ends it.
    loose->AddRef();
    loose->Release();
    EXPECT_TRUE(WaitFor([&] { return witness.use_count() == 1; }));
}

// The engine tells late that a page has arrived, above all to a program that was busy.
TEST_F(BrowserTest, RunsNothingInTheFormerPageThatArrivesLate) {
    factory->pages["fs://res/edit.js"] = {"callNative('former')"};
    for (int luck = 0; luck < 4; ++luck) {
        calls.clear();
        view->ShowHtml(L"/edit.html", "former");
        ASSERT_TRUE(WaitFor([&] { return !calls.empty(); }));
        // The sleep handles no events, so news of the former page's arrival can still be queued
        // when the next page is asked for.
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        view->ShowHtml(L"/next.html", "next");
        // This must wait for the next page. Run too early, it would report "former" a second time.
        view->CallJS("callNative(document.body.innerText)");
        ASSERT_TRUE(WaitFor([&] { return calls.size() == 2; }));
        EXPECT_THAT(calls, ElementsAre("former", "next"));
    }
}

// A new mail of Sean O'Brien's was missing in the window that shows his.
TEST_F(BrowserTest, APageArrivesWhoseAddressTheEngineWritesInAnotherWay) {
    // The page is served under %27 but opened with a plain apostrophe. The view has to see both as
    // one address, or it would go on waiting for a page that is already there.
    factory->pages["fs://res/page.html?name=O%27Brien"] = {"words"};
    view->OpenUrl(L"fs://res/page.html?name=O'Brien");
    view->CallJS("callNative(document.body.innerText)");
    EXPECT_TRUE(WaitFor([&] { return document->finished == 1 && !calls.empty(); }));
}
