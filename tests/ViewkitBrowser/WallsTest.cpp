/*
 * Checks what a text or page in the view can reach: the network, local files, the program's own
 * content and its native calls, and that the view recovers when a page hangs or its process dies.
 * Most tests show HTML that tries both allowed and forbidden things, wait for a sign that it had
 * its chance, and then compare what the web server, the page factory or the script calls noted.
 * Without that wait an empty list would prove nothing.
 */
#include "tests/ViewkitBrowser/Browser.h"
#include "tests/ViewkitBrowser/Renderers.h"
#include "tests/ViewkitBrowser/WebServer.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <signal.h>

using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::Pair;

TEST_F(BrowserTest, LetsATextFetchNothingButPictures) {
    WebServer web;
    // If the file were shown in a frame or object, its picture would give that away by a request
    // to the server.
    std::ofstream("secret.html") << "<img src='" + web.Url("/file-was-shown") + "'>";
    const std::string folder = "file://" + std::filesystem::current_path().string();
    view->ShowHtml(L"/tmp/print.html",
                   ("<!DOCTYPE html><iframe src='" + folder + "/secret.html'></iframe><object data='" +
                    folder + "/secret.html'></object><iframe src='" + web.Url("/frame.html") +
                    "'></iframe><link rel=stylesheet href='" + web.Url("/style") +
                    "'><link rel=prefetch href='" + web.Url("/ahead") + "'><style>@import '" +
                    web.Url("/import") + "';</style><video src='" + web.Url("/film") +
                    "'></video><img src='" + web.Url("/picture") + "'>")
                       .c_str());
    // A document with its doctype answers "CSS1Compat", one without it "BackCompat".
    view->CallJS("callNative(document.compatMode)");
    ASSERT_TRUE(WaitFor([&] { return document->finished == 1 && !calls.empty(); }));
    // The exact list matters: the frame, style sheets, prefetch and film must not show up beside
    // the picture.
    EXPECT_THAT(web.Paths(), ElementsAre("/picture"));
    EXPECT_THAT(calls, ElementsAre("CSS1Compat")) << "the doctype no longer counts";
}

TEST_F(BrowserTest, FetchesPicturesWithoutCookieOrReferrer) {
    WebServer web;
    Open("<img src='" + web.Url("/first") + "'>");
    // Asks for the full address as referrer, which must not help, and comes after an answer that
    // has already offered a cookie.
    Open("<img referrerpolicy='unsafe-url' src='" + web.Url("/second") + "'>");
    EXPECT_THAT(web.Paths(), ElementsAre("/first", "/second"));
    EXPECT_THAT(web.Requests(), Each(AllOf(Not(HasSubstr("Cookie")), Not(HasSubstr("Referer")))));

    // A sign-in needs its cookies.
    web.SetPage("<img src='/third'>");
    const std::string page = web.LoopbackUrl("/page.html"); // where cookies need no encryption
    view->OpenUrl(std::wstring(page.begin(), page.end()).c_str());
    ASSERT_TRUE(WaitFor([&] { return web.WasAsked("/third"); }));
    // The server offers the cookie with /page.html, and the picture from the same host has to
    // bring it back.
    EXPECT_THAT(web.Requests(), Contains(AllOf(HasSubstr("/third"), HasSubstr("Cookie: seen"))));
}

// A drawing without end holds it up, or takes all memory. The program itself shows a text again.
TEST_F(BrowserTest, ComesBackWithoutThePictureThatEndedIt) {
    WebServer web;
    // The handler tells the test that the picture was held back: its error makes the call 'back'.
    const std::string picture = "<img src='" + web.Url("/drawing") + "'>",
                      script = "document.images[0].onerror = () => callNative('back');";
    // The endless loop in onload blocks the page. The first call can only come from onerror, once
    // the page is shown again without the picture.
    Open(picture + "<script>" + script + "document.images[0].onload = () => { for (;;); }</script>");
    EXPECT_TRUE(WaitFor([&] { return calls.size() == 1; }));
    // A different page must still get its own picture.
    factory->pages["fs://res/next.html"] = {"<img src='" + web.Url("/next") + "'>"};
    view->OpenUrl(L"fs://res/next.html");
    EXPECT_TRUE(WaitFor([&] { return web.WasAsked("/next"); }));
    const int before = document->finished;

    factory->pages["fs://res/edit.js"] = {script};
    // The HTML has no script here, so the error handler has to come from edit.js.
    view->ShowHtml(L"/edit.html", (picture + "<img src='" + web.Url("/text") + "'>").c_str());
    ASSERT_TRUE(WaitFor([&] { return document->finished > before && web.WasAsked("/text"); }));
    for (const pid_t renderer : OwnRenderers())
        kill(renderer, SIGKILL);
    // The death of the process is reported as a failed load, on which the test shows the text
    // again as the program would.
    ASSERT_TRUE(WaitFor([&] { return !document->failed.empty(); }));
    view->ShowHtml(L"/edit.html", picture.c_str());
    EXPECT_TRUE(WaitFor([&] { return calls.size() == 2; }));

    view->SetDocumentEventCallback(nullptr); // then nobody would show it again
    factory->pages["fs://res/print.js"] = {script};
    view->ShowHtml(L"/print.html", ("<img src='" + web.Url("/print") + "'>").c_str());
    view->CallJS("callNative('stands')");
    // The calls add up over the test: one after the endless loop, one after the edit text was
    // shown again, and 'stands' as the third.
    ASSERT_TRUE(WaitFor([&] { return calls.size() == 3 && web.WasAsked("/print"); }));
    for (const pid_t renderer : OwnRenderers())
        kill(renderer, SIGKILL);
    // Nobody called ShowHtml() after this kill, so the view itself has to bring the text back for
    // the fourth call.
    EXPECT_TRUE(WaitFor([&] { return calls.size() == 4; }));
}

// Where a router or a printer may do what the address says.
TEST_F(BrowserTest, FetchesNoPictureFromTheNetworkAroundTheComputer) {
    WebServer web, home(INADDR_LOOPBACK + 1); // to which a name of the web leads
    // Takes the last colon and what follows, such as ":8080", as the first colon belongs to
    // "http:".
    const std::string port = web.Url().substr(web.Url().rfind(':'));
    // The first request is allowed, but the redirect it gets points to a loopback address and must
    // not be followed.
    std::string html = "<img src='" + web.Url("/led-there?to=" + web.LoopbackUrl("/router")) + "'>";
    // Several spellings of the same place: "127.1" and 2130706433, which is 127 * 2^24 + 1, both
    // mean 127.0.0.1.
    for (const std::string host :
         {"127.0.0.1", "127.1", "2130706433", "0", "localhost", "x.localhost", "[::1]", "[::ffff:127.0.0.1]",
          "localhost.", "router", "router.lan", "100.64.0.1"})
        html += "<img src='http://" + host + port + "/router'>";
    for (const std::string host : {"192.168.1.1", "10.0.0.1", "172.31.0.1", "[fe80::1]", "printer.local"})
        html += "<img src='http://" + host + "/'>";
    html += "<img src='http://home.example" + port + "/router'><p style='background:url(http://home.example" +
            port + "/router)'>text</p>";
    Open(html + "<script>onload = () => callNative('loaded')</script>");
    // The load event waits for the pictures to succeed or fail, so the lists are complete by then.
    EXPECT_TRUE(WaitFor([&] { return !calls.empty(); }));
    EXPECT_THAT(web.Paths(), ElementsAre(HasSubstr("/led-there")));
    EXPECT_THAT(home.Paths(), ElementsAre());
}

TEST_F(BrowserTest, KeepsOwnContentFromPagesOfTheWeb) {
    WebServer web;
    factory->pages["cid:part"] = factory->pages["fs://res/a.js"] = {"private", "text/plain"};
    // loadend comes after success and failure alike, so a refused read gives an empty text and the
    // title is set in either case.
    web.SetPage(R"(<script>
        const read = address => new Promise(done => {
            const request = new XMLHttpRequest;
            request.onloadend = () => done(request.responseText);
            request.open('GET', address);
            request.send();
        });
        Promise.all(['cid:part', 'fs://res/a.js'].map(read))
            .then(texts => document.title = `got ${texts.join('')}. ${typeof callNative}`);
        </script>)");
    const std::string page = web.Url("/page.html");
    view->OpenUrl(std::wstring(page.begin(), page.end()).c_str());
    // Both texts are empty and the page has no callNative. Had the reads worked, the title would
    // begin with "got privateprivate".
    EXPECT_TRUE(WaitForTitle(L"got . undefined"));
    EXPECT_THAT(factory->asked, ElementsAre());
}

// A part of a mail may be a page too.
TEST_F(BrowserTest, OpensNoPartOfAMailAndNoFrameByItsAddress) {
    const CMiniComPointerT<Filter> filter(new Filter);
    // The filter lets every jump pass, so the refusal has to come from the view.
    filter->refuse = false;
    view->SetBrowseNavigateFilter(filter.Get());
    factory->pages["cid:part"] = factory->pages["fs://res/other.html"] = {"<title>opened</title>"};
    Open("<title>own</title><iframe src='cid:part'></iframe><iframe src='other.html'></iframe>");
    view->CallJS("location.href = 'cid:part'");
    // Proves that the jump was tried before the title is read. An opened part would have changed
    // it to "opened".
    ASSERT_TRUE(WaitFor([&] { return !filter->asked.empty(); }));
    view->CallJS("callNative(document.title)");
    ASSERT_TRUE(WaitFor([&] { return !calls.empty(); }));
    EXPECT_THAT(calls, ElementsAre("own"));
    EXPECT_THAT(factory->asked, ElementsAre(Pair(testing::_, "fs://res/page.html")));
}

// The first frame shares the origin of the page, while the sandboxed one has an origin of its own.
// The load event of the page waits for both, so their calls would come before "loaded".
TEST_F(BrowserTest, TakesNoCallsFromFrames) {
    Open(R"html(<iframe srcdoc="<script>prompt('call:1', 'frame')</script>"></iframe>
        <iframe sandbox="allow-scripts allow-modals" srcdoc="<script>prompt('call:1', 'boxed')</script>"></iframe>
        <script>onload = () => callNative('loaded')</script>)html");
    EXPECT_TRUE(WaitFor([&] { return !calls.empty(); }));
    EXPECT_THAT(calls, ElementsAre("loaded"));
}
