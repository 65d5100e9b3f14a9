/*
 * Measures how soon a mail is on the screen after a conversation is chosen, and how memory grows
 * as conversations are shown. Clicks and BareFrames each prepare a pane and return a function that
 * shows one more body and gives the seconds it took; the benchmarks hand two of these to Compare.
 * The page itself reports "drawn" through callNative, and SecondsUntilDrawn runs the application's
 * loop until that call arrives. So a page must have been given tellDrawn, and something that calls
 * it, before the loop can end.
 */
#include "bench/support/Stopwatch.h"
#include "bench/support/Turns.h"
#include "platform/json11/Json.h"
#include "platform/viewkit/Application.h"
#include "tests/Postwerk/reading/Pane.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/ViewkitBrowser/Renderers.h"

#include <benchmark/benchmark.h>

#include <random>

// From the click on a conversation to the second frame with its mail, whose body is stored; beside it, what
// the bare view takes to write the same body into a frame of a page that stands. Each click is on another
// conversation.

namespace {

constexpr int kClicks = 40;
// The inner callback runs at the start of the second frame, when the first with the new content
// has been through layout and painting.
constexpr char kTellDrawn[] =
    "window.tellDrawn = () => requestAnimationFrame(() => requestAnimationFrame(() => "
    "callNative('drawn')))";

std::string Short(int number) {
    return "<div class=\"zorvan-mail\"><p>Hello both,</p><p>the large room is ours on day " +
           std::to_string(number) + ".</p><p>Ben</p></div>";
}

std::string Newsletter(int number) {
    std::string html =
        "<div class=\"zorvan-mail\"><table width=\"560\" align=\"center\" bgcolor=\"#f4f4f4\">";
    // Stops at the first story that brings the text to 55,000 characters. A story is far longer
    // than 55 characters, so there are fewer than 1000 and the numbers of two newsletters never
    // meet: the third has 3000, 3001 and so on.
    for (int story = 0; html.size() < 55'000; ++story)
        html +=
            "<tr><td style=\"padding:12px 16px;font-family:Arial,sans-serif;font-size:14px;color:#333333\">"
            "<table width=\"100%\"><tr><td width=\"120\" bgcolor=\"#1f4e4a\"></td><td "
            "style=\"padding-left:12px\">"
            "<h2 style=\"margin:0;font-size:18px\">Story " +
            std::to_string(number * 1000 + story) +
            "</h2><p>Rooms with daylight make for better meetings, and a long table for shorter ones. We "
            "asked "
            "twelve teams how they plan their spring.</p><a href=\"https://example.org/story\" "
            "style=\"color:#1a5dc8\">Read on</a></td></tr></table></td></tr>";
    return html + "</table></div>";
}

// Gives the conversations' ids.
std::vector<int> AddConversations(StoreAccount& account, int count, int mailsInEach,
                                  std::string (*body)(int)) {
    const int inbox = account.AddFolder("INBOX", 1);
    std::vector<int> groupIds(count);
    account.Write([&](StoreAccount::Store& store) {
        int number = 0;
        for (int& groupId : groupIds)
            for (int i = 0; i < mailsInEach; ++i) {
                // The first mail of a conversation goes in with group 0. The id that the store
                // gave it is read back and passed along with the following mails, which joins them
                // to it.
                const int mailId =
                    account.AddMail(store, {inbox, "Subject", "ann@example.org", 1, groupId, body(++number)});
                groupId = store.GetEMailContent(mailId)->groupid;
            }
    });
    return groupIds;
}

// Starts at any moment between two frames, as a person does.
double SecondsUntilDrawn(const PageProbe& page, const std::function<void()>& start) {
    // Has the default seed, so each run waits the same series of spans.
    static std::mt19937 random;
    // The condition never holds, so the whole span passes. Its 17 possible lengths, 60 to 76,
    // shift the start against the frames.
    WaitFor([] { return false; }, 60 + random() % 17);
    // Calls from earlier clicks stay in the list, so only those after this place count. It is kept
    // as an index, since new calls may move the elements.
    const std::size_t before = page.Calls().size();
    const auto begin = Clock::now();
    start();
    while (std::find(page.Calls().begin() + before, page.Calls().end(), "drawn") == page.Calls().end())
        ZQ::UI::GetApplication()->RunOnce();
    return SecondsSince(begin);
}

IChromeViewAction& ViewOf(const Pane& pane) {
    return *static_cast<IChromeViewAction*>(
        pane.window->FindControl("email_content")->GetAction("IChromeViewAction"));
}

void TellEachConversationDrawn(const PageProbe& page) {
    // Must come before the observer, which calls it as soon as a frame is added to the body.
    page.Eval(kTellDrawn);
    page.Eval(
        "new MutationObserver(() => $('iframe') && tellDrawn()).observe(document.body, {childList: true})");
}

// Each shows one body after the other, until it is drawn.
next_t Clicks(int mailsInEach, std::string (*body)(int), bool keepsPage = true) {
    // Gives each reader an address of its own, as a comparison of two Clicks has both accounts
    // alive at once.
    static int count = 0;
    // The account comes before the pane, which takes its context, and so also outlives it.
    struct Reader {
        StoreAccount account{"reader" + std::to_string(++count) + "@example.org"};
        std::vector<int> groupIds;
        Pane pane{account.Context()};
    };
    const auto reader = std::make_shared<Reader>();
    // Each call uses up one conversation from the end, so the function may be called at most
    // kClicks + 1 times.
    reader->groupIds = AddConversations(reader->account, kClicks + 1, mailsInEach, body);
    TellEachConversationDrawn(reader->pane.page);
    return [reader, keepsPage] {
        const Pane& pane = reader->pane;
        // Done before the clock starts, so that only the click and the loading count.
        if (!keepsPage)
            pane.page.Eval("takeAddress = undefined");
        return SecondsUntilDrawn(pane.page, [&] {
            pane.view->Show(0, reader->groupIds.back());
            reader->groupIds.pop_back();
            // A page loaded anew has lost tellDrawn and the observer. This defines the function
            // again and looks for the frame until it is there.
            if (!keepsPage)
                ViewOf(pane).CallJS((std::string(kTellDrawn) +
                                     "; (function look() { document.querySelector('iframe') ? "
                                     "tellDrawn() : setTimeout(look); })()")
                                        .c_str());
        });
    };
}

next_t BareFrames(std::string (*body)(int)) {
    const auto pane = std::make_shared<Pane>(nullptr);
    pane->page.Eval("takeAddress = undefined");
    // The page must stand before the functions are put into it, as loading another would drop
    // them.
    pane->view->ShowUrl(L"fs://res/blank.html");
    pane->page.Eval(kTellDrawn);
    // The sandbox lets this page write into the frame but runs no scripts of the mail. Reading
    // scrollHeight forces the layout, so its cost is in the time.
    pane->page.Eval(R"(window.show = html => {
        const frame = Object.assign(document.createElement('iframe'), {sandbox: 'allow-same-origin', width: 600});
        document.body.replaceChildren(frame);
        frame.contentDocument.write('<!DOCTYPE html>' + html);
        frame.contentDocument.close();
        frame.height = frame.contentDocument.documentElement.scrollHeight;
        tellDrawn();
    })");
    return [pane, body, number = 0]() mutable {
        // Built before the clock starts. Dumping the body as JSON turns it into a quoted string
        // that the script can hold.
        const std::string script = "show(" + json11::Json(body(++number)).dump() + ")";
        return SecondsUntilDrawn(pane->page, [&] { ViewOf(*pane).CallJS(script.c_str()); });
    };
}

void ShortMailBesideBareFrame(benchmark::State& state) {
    Compare(state, Clicks(1, Short), BareFrames(Short));
}

void NewsletterBesideBareFrame(benchmark::State& state) {
    Compare(state, Clicks(1, Newsletter), BareFrames(Newsletter));
}

// Both sides have equally short mails, so the difference comes from their number alone.
void FiftyMailsBesideTwo(benchmark::State& state) {
    Compare(state, Clicks(50, Short), Clicks(2, Short));
}

void KeptPageBesideOneLoadedAnew(benchmark::State& state) {
    Compare(state, Clicks(1, Short), Clicks(1, Short, false));
}

// Each process with its share of the pages that they have in common.
double Megabytes() {
    double kilobytes = 0;
    for (const pid_t process : OwnProcesses()) {
        const std::string memory = ProcessFile(process, "smaps_rollup");
        // The line break in front keeps "SwapPss:" from matching, and 5 is the length of what is
        // searched for. A page shared by four processes counts a quarter in each.
        if (const auto found = memory.find("\nPss:"); found != std::string::npos)
            kilobytes += std::atof(memory.c_str() + found + 5);
    }
    return kilobytes / 1024;
}

// Every fourth is a newsletter.
void MemoryAfterConversations(benchmark::State& state) {
    StoreAccount account;
    // 600 mails in all, numbered from 1 throughout: the first conversation has mails 1 to 3, all
    // short, and the second begins with newsletter 4.
    const auto groupIds = AddConversations(
        account, 200, 3, [](int number) { return number % 4 ? Short(number) : Newsletter(number); });
    const Pane pane(account.Context());
    TellEachConversationDrawn(pane.page);
    for (auto _ : state)
        for (std::size_t shown = 1; shown <= groupIds.size(); ++shown) {
            // The time is not used; the call makes sure that each conversation is drawn before the
            // next is shown or the memory is read.
            SecondsUntilDrawn(pane.page, [&] { pane.view->Show(0, groupIds[shown - 1]); });
            if (shown == 10 || shown == 200)
                state.counters["MB_after_" + std::to_string(shown)] = Megabytes();
        }
    // Near 1 if the memory doesn't grow with the conversations shown.
    state.counters["ratio"] = state.counters["MB_after_200"] / state.counters["MB_after_10"];
}

void Timed(benchmark::internal::Benchmark* one) {
    // The number of rounds is fixed, since Clicks prepares conversations for just so many and one
    // more. The time is the one handed over, not that of the whole loop.
    one->UseManualTime()->Iterations(kClicks)->Unit(benchmark::kMillisecond);
}

// Registered first and so run first, before the panes of the other benchmarks can add to the
// memory of the process.
BENCHMARK(MemoryAfterConversations)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK(ShortMailBesideBareFrame)->Apply(Timed);
BENCHMARK(NewsletterBesideBareFrame)->Apply(Timed);
BENCHMARK(FiftyMailsBesideTwo)->Apply(Timed);
BENCHMARK(KeptPageBesideOneLoadedAnew)->Apply(Timed);

// As a test, they have the surroundings of the running program.
TEST(Reading, Benchmarks) {
    benchmark::RunSpecifiedBenchmarks();
}

} // namespace
