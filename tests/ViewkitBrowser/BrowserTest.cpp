/*
 * Drives a real browser view through its interfaces and checks calls between page and program,
 * loading, navigation, menus, keys, focus and downloads. Results arrive while events are
 * processed, so the tests wait for a condition instead of looking at once. Pages opened by address
 * come from the fixture's factory and may run their scripts; pages handed over with ShowHtml are
 * text whose scripts must stay silent, though the program can still run its own there. Scripts
 * often end with a callNative that tells the test how far the page has come.
 */
#include "tests/ViewkitBrowser/Browser.h"
#include "platform/viewkit/HotKeys.h"
#include "platform/viewkit/PlatformWindowFeature.h"
#include "tests/ViewkitBrowser/WebServer.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <thread>

using testing::Contains;
using testing::ElementsAre;
using testing::Pair;
using testing::UnorderedElementsAre;

TEST_F(BrowserTest, AnswersPageCallsAtOnceLaterFromAnotherThreadOrNever) {
    ReplyPointer later;
    std::thread thread;
    view->AddJavaCallback(new PageCalls([&](const std::string& text, const ReplyPointer& reply) {
        // Quotes, a line break, a backslash and a letter outside ASCII show whether the answer is
        // escaped correctly on its way into the page. The title turns the line break into a blank
        // and drops blanks at its end.
        const auto answer = KernelText(text + " \"é\"\n\\");
        if (text == "now")
            reply->Answer(answer.Get());
        else if (text == "later")
            later = reply;
        else if (text == "thread")
            thread = std::thread([reply, answer] { reply->Answer(answer.Get()); });
        else if (text == "empty")
            reply->Answer(nullptr);
        // True says that the call is taken, even if the answer comes later. Only "never" is passed
        // on, to the callback added below.
        return text != "never";
    }));
    int unhandled = 0;
    view->AddJavaCallback(
        new PageCalls([&](const std::string&, const ReplyPointer&) { return ++unhandled, true; }));
    Open(R"(<script>
        const got = [];
        for (const text of ['never', 'now', 'thread', 'later', 'empty'])
            callNative(text, answer => { got.push(text + ':' + answer); document.title = got.sort().join('|'); });
        </script>)");
    // Both the kept reply and the thread have to exist before they are used below.
    ASSERT_TRUE(WaitFor([&] { return later && thread.joinable(); }));
    thread.join();
    later->Answer(KernelText("last").Get());
    // A second answer to the same call must have no effect; the title checked next shows "last".
    later->Answer(KernelText("too late").Get());
    EXPECT_TRUE(WaitForTitle(L"empty:|later:last|now:now \"é\" \\|thread:thread \"é\" \\"));
    EXPECT_THAT(calls, ElementsAre("never", "now", "thread", "later", "empty"));
    EXPECT_EQ(unhandled, 1);
}

TEST_F(BrowserTest, KeepsItsSettingsFromProgramsThatAreOpened) {
    // Environment variables are inherited by the programs that this one starts, so the engine's
    // settings must not stay in them.
    EXPECT_STREQ(std::getenv("QTWEBENGINE_DICTIONARIES_PATH"), nullptr);
    EXPECT_THAT(std::getenv("QTWEBENGINE_CHROMIUM_FLAGS"), testing::Not(testing::HasSubstr("js-flags")));
}

TEST_F(BrowserTest, AsksTheFactoryForEachAddressAsWritten) {
    // Upper case in the host, percent signs, braces and the "@" are the things a URL class tends
    // to rewrite, while the factory has to see them untouched.
    const std::vector<std::string> written{
        "zorvan://render/page?x=1",    "cid:part1%25@Host", "avatar://Ann.Lee@example.com",
        "localfile://icon/Report.PDF", "fs://res/pic.png",  "zorvanplugin://{AB-cd}/Pic.png",
    };
    std::string html;
    for (const auto& address : written)
        html += "<img src='" + address + "'>";
    Open(html + "<img src='cid:second#mail7'>");
    std::vector<std::string> asked;
    for (const auto& [id, address] : factory->asked) {
        EXPECT_EQ(id, view->GetBrowserId());
        asked.push_back(address);
    }
    // The page itself was asked for too, so the list holds more than the pictures.
    EXPECT_THAT(asked, testing::IsSupersetOf(written));
    // The part from "#" on belongs to the page and is not sent to the factory.
    EXPECT_THAT(asked, Contains("cid:second"));
}

TEST_F(BrowserTest, TakesContentLateAndFromAnotherThread) {
    ResponsePointer waiting;
    std::thread thread;
    // Four ways to serve a script: the test releases it later, another thread releases it, the
    // response is dropped unanswered, or it is cancelled. The latter two must count as ended, or
    // the page would wait for them and not finish.
    factory->pages["fs://res/late.js"] = {"document.title += ' late'", "text/javascript",
                                          [&](const ResponsePointer& response) { waiting = response; }};
    factory->pages["fs://res/thread.js"] = {
        "document.title += ' thread'", "text/javascript",
        [&](const ResponsePointer& response) { thread = std::thread([response] { response->Ready(); }); }};
    factory->pages["fs://res/dropped.js"] = {"document.title += ' dropped'", "text/javascript",
                                             [](const ResponsePointer&) {}};
    factory->pages["fs://res/cancelled.js"] = {"document.title += ' cancelled'", "text/javascript",
                                               [](const ResponsePointer& response) { response->Cancel(); }};
    factory->pages["fs://res/page.html"] = {
        "<title>-</title><script src='late.js'></script><script src='thread.js'></script>"
        "<script src='dropped.js'></script><script src='cancelled.js'></script>"};
    view->OpenUrl(L"fs://res/page.html");
    ASSERT_TRUE(WaitFor([&] { return static_cast<bool>(waiting); }));
    // Takes the reference out of the variable, so that the test does not keep the response beyond
    // this call.
    std::exchange(waiting, {})->Ready();
    EXPECT_TRUE(WaitFor([&] { return document->finished == 1; }));
    // Scripts without async run in the order of the page, however late their content comes, and
    // the two that failed add nothing.
    EXPECT_EQ(document->title, L"- late thread");
    thread.join();
}

// A page that stays for hours has thousands of them.
TEST_F(BrowserTest, KeepsNoAnswerThatThePageHasDoneWith) {
    // Thirty answers of 300,000 characters make nine million. The page collects garbage before
    // each call, so the heap measured at the end shows what is still held and not what merely
    // awaits collection.
    view->AddJavaCallback(new PageCalls([](const std::string&, const ReplyPointer& reply) {
        reply->Answer(KernelText(std::string(300'000, 'x')).Get());
        return true;
    }));
    Open(R"(<script>
        let left = 30;
        const next = () => {
            gc();
            left-- ? callNative('next', next) : document.title = performance.memory.usedJSHeapSize < 15e6;
        };
        next();
        </script>)");
    EXPECT_TRUE(WaitForTitle(L"true"));
}

// What a mail brings along must not run where it could reach the program.
TEST_F(BrowserTest, RunsNothingOfAPageThatIsHandedOverAsText) {
    // The counterpart: in a page opened by its address a script does run, so silence below is not
    // due to a broken callNative.
    Open("<script>callNative('scripts run here')</script>");
    // The text handed over below does not mention this script, so it has to be loaded by the view.
    // The timer that is cleared must stay quiet, while the other one has to fire.
    factory->pages["fs://res/edit.js"] = {
        "function greet(name) { callNative('hello ' + name, answer => callNative('answer ' + answer)); }"
        "clearTimeout(setTimeout(() => callNative('cleared'), 1)); setTimeout(() => callNative('later'), "
        "10)"};
    view->AddJavaCallback(new PageCalls([](const std::string& text, const ReplyPointer& reply) {
        if (text == "hello Ann")
            reply->Answer(KernelText("yes").Get());
        return true;
    }));
    view->ShowHtml(L"/tmp/edit.html", R"html(<!doctype html><body onload="callNative('load')">
        <script>callNative('script'); prompt('call:1', 'prompt');</script>
        <img src="x" onerror="prompt('call:1', 'error')">
        <iframe srcdoc="<script>prompt('call:1', 'frame')</script>"></iframe>
        <a id="link" href="javascript:prompt('call:1', 'link')">x</a>)html");
    view->CallJS("document.getElementById('link').click()");
    view->CallJS("greet('Ann')");
    // Four calls are the one from the first page and three from the second; each page finishes
    // once.
    EXPECT_TRUE(WaitFor([&] { return calls.size() == 4 && document->finished == 2; }));
    // Gives calls that must not come the time to arrive, before the list is checked.
    Settle();
    // The order is left open because the timer and the answer to greet race each other.
    EXPECT_THAT(calls, UnorderedElementsAre("scripts run here", "hello Ann", "answer yes", "later"));
}

TEST_F(BrowserTest, KeepsATextWhereItIs) {
    // Two ways out of the text, a refresh after no time and a link, both lead to the same address,
    // which must not be loaded.
    view->ShowHtml(L"/tmp/print.html",
                   "<title>text</title><meta http-equiv='refresh' content='0; url=fs://res/a.html'>"
                   "<a id='link' href='fs://res/a.html'>x</a>");
    view->CallJS("document.getElementById('link').click(); callNative('clicked')");
    EXPECT_TRUE(WaitFor([&] { return !calls.empty() && document->finished == 1; }));
    // The title tells which page answers: "text" is still the one that was handed over.
    view->CallJS("callNative(document.title)");
    EXPECT_TRUE(WaitFor([&] { return calls.size() == 2; }));
    EXPECT_EQ(calls.back(), "text");
    // The factory was not even asked, so the navigation was stopped before any loading.
    EXPECT_THAT(factory->asked, testing::Not(Contains(Pair(testing::_, "fs://res/a.html"))));
}

TEST_F(BrowserTest, AsksTheFilterWhereAPageMayGo) {
    const CMiniComPointerT<Filter> filter(new Filter);
    view->SetBrowseNavigateFilter(filter.Get());
    Open(R"(<title>first</title><a id="link" href="http://example.com/a%20b?c#d">x</a>
        <iframe srcdoc="text"></iframe>)");
    // Neither the program's own OpenUrl nor the frame inside the page is put to the filter.
    EXPECT_THAT(filter->asked, ElementsAre());
    view->CallJS("document.getElementById('link').click()");
    EXPECT_TRUE(WaitFor([&] { return filter->asked.size() == 1; }));
    view->CallJS("window.open('http://example.com/new')");
    EXPECT_TRUE(WaitFor([&] { return filter->asked.size() == 2; }));
    // The filter sees the address as written, with its %20 and the part behind "#", and is told a
    // new window from a jump.
    EXPECT_THAT(filter->asked,
                ElementsAre("jump http://example.com/a%20b?c#d", "popup http://example.com/new"));
    // The old title shows that the refused jump left the page alone.
    EXPECT_EQ(document->title, L"first");
    EXPECT_THAT(document->failed, ElementsAre()); // a refusal is no error

    view->ShowHtml(L"/home/Ann/edit.html", "<title>second</title>");
    view->CallJS("location.reload()");
    EXPECT_TRUE(WaitFor([&] { return filter->asked.size() == 3; }));
    // A page that was handed over as text goes by the path given to ShowHtml, without a scheme in
    // front of it.
    EXPECT_EQ(filter->asked.back(), "jump /home/Ann/edit.html");
    EXPECT_EQ(document->title, L"second");
}

TEST_F(BrowserTest, KeepsScriptsForThePageThatIsOnItsWay) {
    Open("<script>var page = 'old'</script>");
    factory->pages["fs://res/next.html"] = {"<script>var page = 'next'</script><img src='cid:never'>"};
    // Keeping the response stops the picture, and with it the page, from completing. Scripts must
    // therefore not wait for the finished event. The shared pointer is needed because the captured
    // response has to be set from inside a lambda that is const.
    factory->pages["cid:never"].process = [held = std::make_shared<ResponsePointer>()](auto response) {
        *held = response; // the page is never complete, and yet it works
    };
    view->OpenUrl(L"fs://res/next.html");
    // The old page is still shown at this moment and has a variable of the same name, so a script
    // that ran too early would report "old".
    view->CallJS("callNative(page)");
    EXPECT_TRUE(WaitFor([&] { return !calls.empty(); }));
    EXPECT_THAT(calls, ElementsAre("next"));
    // Lets go of the held response while the view still lives.
    factory->pages.clear();
}

TEST_F(BrowserTest, ReportsAPageThatIsMissing) {
    view->OpenUrl(L"fs://res/missing.html");
    EXPECT_TRUE(WaitFor([&] { return !document->failed.empty(); }));
    EXPECT_THAT(document->failed, ElementsAre("fs://res/missing.html"));
    // A failed page is reported through the failure alone and does not count as finished too.
    EXPECT_EQ(document->finished, 0);
}

TEST_F(BrowserTest, TellsWhatWasClickedInPlaceOfTheBrowsersOwnMenu) {
    struct Handler : CBaseMiniComImplT<Handler, IChromeContextMenuHandler> {
        void OnContextMenu(IChromeContextMenuParam* param) override {
            // The parts are joined without a separator, which is why the first expected text runs
            // "x" and "link" together.
            clicks.push_back(
                (param->IsImage() ? "image " + Text(&IChromeContextMenuParam::GetImageUrl, *param) : "") +
                (param->IsLink() ? "link " + Text(&IChromeContextMenuParam::GetLinkUrl, *param) : "") +
                (param->IsSelectedText() ? "text" : ""));
        }
        std::vector<std::string> clicks;
    };
    const CMiniComPointerT<Handler> handler(new Handler);
    view->SetContextMenuHandler(handler.Get());
    Open(R"(<style>body, body * { display: block; height: 50px; margin: 0 }</style><body>
        <a href="http://example.com/A"><img src="cid:Pic@x" width="50"></a>
        <a href="http://example.com/B">link</a><p>text</p></body>)");
    const auto click = [&](int y) {
        const std::size_t before = handler->clicks.size();
        ClickAt(window.Get(), 10, y, Button::Right);
        // One click is waited for before the next, so that the texts stay in the order of the
        // clicks.
        EXPECT_TRUE(WaitFor([&] { return handler->clicks.size() > before; }));
    };
    // The blocks are 50 pixels high and lie one below the other: 25 hits the picture inside its
    // link, 75 the second link, and 250 the empty space. After everything is selected, 110 hits
    // the paragraph.
    click(25);
    click(75);
    click(250);
    view->SelectAll();
    click(110);
    EXPECT_THAT(handler->clicks, ElementsAre("image cid:Pic@xlink http://example.com/A",
                                             "link http://example.com/B", "", "text"));
}

TEST_F(BrowserTest, WhatAKeyOpensBelongsToItsButton) {
    CMiniComPointerT<ZQ::UI::IPlatformWindowFeature> windows;
    ASSERT_TRUE(ZQ::UI::GetApplication()->QueryInterface("IPlatformWindowFeature", windows.ReceiveVoid()));
    Open("<button style='position: fixed; left: 200px; top: 100px; width: 50px; height: 20px'></button>");
    view->CallJS(
        "const button = document.querySelector('button'); button.focus();"
        "button.onclick = button.oncontextmenu = event => { event.preventDefault(); callNative('open'); };"
        "callNative('ready')");
    // The script above has already reported its handlers or will do so soon; the wait for "ready"
    // keeps the first key from coming before them.
    window["view"]->SetFocus();
    ASSERT_TRUE(WaitFor([&] { return calls.size() == 1; }));
    const ZQ::Types::ZQRect origin = window->GetRect();
    for (const int key : std::initializer_list<int>{ZQ::Types::KeyReturn, KeyMenu}) {
        // Moves the pointer away before each key, so that a place left over from the key before
        // cannot pass.
        MoveMouseTo(window.Get(), 10, 10);
        const std::size_t before = calls.size();
        PressKey(key);
        ASSERT_TRUE(WaitFor([&] { return calls.size() > before; })) << key;
        const ZQ::Types::ZQPoint place = windows->GetPointerPosition();
        // The expected place is the lower left corner of the button: left 200, and top 100 plus
        // height 20. The browser fills the window, so page and window share their origin.
        EXPECT_EQ(place.x - origin.x, 200) << key;
        EXPECT_EQ(place.y - origin.y, 120) << key;
    }
}

TEST_F(BrowserTest, KnowsItsIdFromItsFirstMomentToItsLast) {
    struct LifeCycle : CBaseMiniComImplT<LifeCycle, IBrowserViewLifeCycle> {
        void OnUICreated() override { events.push_back(view->GetBrowserId()); }
        // The negative sign tells the end from the beginning in one list, while the number still
        // shows that the id is valid and unchanged.
        void OnUIDestroy() override { events.push_back(-view->GetBrowserId()); }
        IChromeViewAction* view = nullptr;
        std::vector<int> events;
    };
    const CMiniComPointerT<LifeCycle> lifeCycle(new LifeCycle);
    lifeCycle->view = view;
    view->SetViewLifeCycle(lifeCycle.Get());
    const int id = view->GetBrowserId();
    EXPECT_GT(id, 0);
    // The page closes the window that it is in.
    view->AddJavaCallback(new PageCalls([this](const std::string&, const ReplyPointer& reply) {
        window->Close(1);
        // The answer comes after the window was told to close, and the call must survive that.
        reply->Answer(nullptr);
        return true;
    }));
    factory->pages["fs://res/page.html"] = {"<script>callNative('close')</script>"};
    view->OpenUrl(L"fs://res/page.html");
    EXPECT_TRUE(WaitFor([&] { return lifeCycle->events.size() == 2; }));
    EXPECT_THAT(lifeCycle->events, ElementsAre(id, -id));
}

TEST_F(BrowserTest, LeavesPlainKeysToAPageThatTakesText) {
    struct Callback : CBaseMiniComImplT<Callback, ZQ::Services::INativeHotKeyCallback> {
        void OnKey(ZQ::UI::IQueryObject*) override { ++count; }
        int count = 0;
    };
    const CMiniComPointerT<Callback> hotKey(new Callback);
    Services().GetHotKeyService()->RegisterForWindow("Del", "test", hotKey.Get());
    Open("<title>-</title><input id='field' value='abc' oninput='document.title = this.value'>");
    window["view"]->SetFocus();
    // The caret is put at the very beginning, so that "x" goes before "abc" and Delete then
    // removes the "a", which gives "xbc".
    view->CallJS(
        "const field = document.getElementById('field'); field.focus(); field.setSelectionRange(0, 0);"
        "callNative('typing')");
    EXPECT_TRUE(WaitFor([&] { return calls.size() == 1; }));
    Type(L"x");
    EXPECT_TRUE(WaitForTitle(L"xabc")); // by now the view knows that the page takes text
    PressKey(ZQ::Types::KeyDelete);
    EXPECT_TRUE(WaitForTitle(L"xbc"));
    // The same key is registered as a hot key for the window, and the field has to get it first.
    EXPECT_EQ(hotKey->count, 0);
    // Without a focused field the page takes no text, and Delete goes to the hot key again.
    view->CallJS("document.activeElement.blur(); callNative('reading')");
    EXPECT_TRUE(WaitFor([&] { return calls.size() == 2; }));
    PressKey(ZQ::Types::KeyDelete); // once: a page that answers late would make a second one a held key
    EXPECT_TRUE(WaitFor([&] { return hotKey->count == 1; }));
}

TEST_F(BrowserTest, SavesAPictureWhereThePersonChooses) {
    const auto folder = std::filesystem::current_path();
    std::ofstream("local.png") << "GIF89a local";
    factory->pages["cid:picture"] = {"GIF89a mail", "image/png"};
    const auto save = [&](const std::string& address) {
        AnswerFilePanel({folder.wstring() + L"/saved.png"});
        view->Download(address.c_str());
        std::string content;
        // The result of the wait is not checked, because an empty content is a valid outcome for
        // the caller: it means that nothing was saved in time.
        WaitFor([&] {
            std::ifstream file("saved.png");
            content.assign(std::istreambuf_iterator<char>(file), {});
            return !content.empty();
        });
        // Removes the file, or the next download would seem to succeed with the old content.
        std::remove("saved.png");
        return content;
    };
    std::remove("saved.png");
    Open("text");
    EXPECT_EQ(save("cid:picture"), "GIF89a mail");
    EXPECT_EQ(save("data:image/png;base64,R0lGODlhIG1haWw="), "GIF89a mail");
    const WebServer server;
    // A redirect between ordinary addresses is followed to the picture.
    EXPECT_THAT(save(server.Url("/old?to=" + server.Url("/new"))), testing::HasSubstr("<svg"));
    // A redirect to the loopback address is refused, and the next line checks that the request was
    // not even sent.
    EXPECT_EQ(save(server.Url("/once?to=" + server.LoopbackUrl("/restart"))), "");
    EXPECT_FALSE(server.WasAsked("/restart")) << "as a router may do what an address says";
    view->ShowHtml(L"/tmp/edit.html", "text");
    EXPECT_EQ(save("file://" + folder.string() + "/local.png"), "GIF89a local");
}

// The desktop goes by the name when it opens the file. A server may send another one than it has shown.
TEST_F(BrowserTest, SavesOnlyPicturesAndNamesThemSo) {
    const auto folder = std::filesystem::path(std::getenv("HOME")) / "Documents"; // that the panel shows
    const std::string jpeg = "\xff\xd8\xff\xe0", png = "\x89PNG\r\n\x1a\n",
                      launcher = "[Desktop Entry]\nExec=x";
    // The name's ending has to fit the content. Bytes decide whether it is a picture: a launcher
    // sent as image/jpeg is refused, while a JPEG sent as plain bytes is saved. In "Tour v1.5" the
    // ".5" is no picture ending, so ".png" is added. The SVG has its tag behind a comment of 300
    // dashes, beyond a short look at the beginning.
    const struct {
        std::string path, type, bytes, saved;
    } cases[] = {
        {"/a.jpg%20%20%20%20%20%20%20%20.desktop", "image/jpeg", jpeg, "a.jpg"},
        {"/a.jpg", "image/jpeg", launcher, ""},
        {"/gone.png", "text/html", "<html>Not found", ""},
        {"/my%20photo.JPEG?width=9", "application/octet-stream", jpeg, "my photo.JPEG"},
        {"/image?id=5", "image/png", png, "image.png"},
        {"/photo.php", "image/gif", "GIF89a", "photo.gif"},
        {"/Tour%20v1.5", "image/png", png, "Tour v1.5.png"},
        {"/", "image/svg+xml", "<?xml version='1.0'?><!--" + std::string(300, '-') + "--><svg/>",
         "picture.svg"},
    };
    Open("text");
    // No server is running yet, so the connection fails, and one message has to tell so.
    view->Download(("http://web.example:" + std::to_string(s_port) + "/refused").c_str());
    EXPECT_TRUE(WaitFor([] { return TakeMessages().size() == 1; }));
    WebServer server;
    for (const auto& [path, type, bytes, saved] : cases) {
        // Empties Documents below HOME for each case, so HOME must point to a folder made for the
        // tests.
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder);
        // Takes away older messages, so that those found below belong to this download.
        TakeMessages();
        server.SetPicture(type, bytes);
        view->Download(server.Url(path).c_str());
        std::vector<std::string> names;
        std::vector<std::wstring> told;
        EXPECT_TRUE(WaitFor(
            [&] {
                // The panel opens at some moment after the download begins, so the key is pressed
                // again in each round until a file or a message appears.
                PressKey(ZQ::Types::KeyReturn); // in the panel, once it is there
                names.clear();
                for (const auto& entry : std::filesystem::directory_iterator(folder))
                    names.push_back(entry.path().filename());
                told = TakeMessages();
                // The size is compared because the file can be seen before it is written
                // completely.
                return !told.empty() || (!names.empty() && file_size(folder / names[0]) == bytes.size());
            },
            10'000))
            << path;
        EXPECT_EQ(names, saved.empty() ? std::vector<std::string>() : std::vector{saved}) << path;
        // Either a file or a message: a refusal must not go unmentioned, and a success must not be
        // reported as trouble.
        EXPECT_EQ(told.empty(), !saved.empty()) << path;
    }
}

// As an editor does that is asked for its text while its window closes, or from a call of its page.
TEST_F(BrowserTest, AnswersWhileTheProgramWaitsForIt) {
    Open("text");
    int answers = 0;
    view->AddJavaCallback(new PageCalls([&](const std::string& text, const ReplyPointer&) {
        answers += text == "content";
        return true;
    }));
    const auto ask = [&] {
        const int before = answers;
        view->CallJS("callNative('content')");
        // Processes events in a loop of its own, since the answer arrives as one of them. The loop
        // also ends when RunOnce returns false.
        while (answers == before && ZQ::UI::GetApplication()->RunOnce()) {
        }
    };
    for (int i = 0; i < 50; ++i) {
        // As a task, the question runs inside an event that is being handled, so the loop in ask
        // is nested in the outer one. Fifty rounds give a call that gets stuck now and then a
        // chance to show.
        Tasks().Post(new FunctionTask(ask));
        Settle();
    }
    EXPECT_EQ(answers, 50);
}

TEST(BrowserPlace, TheTabKeyComesToAPageWhereItStands) {
    // Uses a layout of its own, because the fixture's window has nothing before or behind the
    // browser that Tab could come from or go to.
    const TestWindow window(R"(<window id="test" width="400" height="300">
        <edit name="before"/><browser name="page" weight="1"/><edit name="after"/></window>)");
    auto* const page = window.As<IChromeViewAction>("page", "IChromeViewAction");
    const CMiniComPointerT<DocumentEvents> document(new DocumentEvents);
    page->SetDocumentEventCallback(document.Get());
    page->ShowHtml(L"/edit.html", "<body contenteditable>text</body>");
    ASSERT_TRUE(WaitFor([&] { return document->finished > 0; }));
    window["before"]->SetFocus();
    PressKey(ZQ::Types::KeyTab);
    // The window gives the view the focus first; the page learns of it later, which the loop below
    // waits for.
    EXPECT_TRUE(WaitFor([&] { return window["page"]->HasFocus(); }));
    bool isHeard = false; // the engine drops keys that come before the page knows of its focus
    page->AddJavaCallback(new PageCalls(
        [&](const std::string& hasFocus, const ReplyPointer&) { return isHeard |= hasFocus == "true"; }));
    EXPECT_TRUE(WaitFor([&] {
        // Asks again in each round, since a single question could be answered before the focus
        // arrives.
        page->CallJS("callNative(String(document.hasFocus()))");
        return isHeard;
    }));
    // Even an editable page must pass Tab on, or the person could not leave it with the keyboard.
    PressKey(ZQ::Types::KeyTab);
    EXPECT_TRUE(WaitFor([&] { return window["after"]->HasFocus(); }));
}
