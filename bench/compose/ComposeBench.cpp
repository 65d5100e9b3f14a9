/*
 * Times the steps of writing a mail, each against a yardstick. Functions such as `Windows`,
 * `Completions` or `Keys` do the costly preparation once and return a closure; each call of it
 * performs one step and returns the seconds it took. A benchmark hands two such closures to
 * `Compare`. The closures hold accounts and windows by shared pointer, which keeps these alive
 * between calls. Where a web page is involved, its script calls back once the step is done, and
 * the program runs its message loop without sleeping until then. All of it runs inside one test,
 * after `Compose::Prepare`.
 */
#include "DllUIWrapper/platform/ClipboardHelper.h"
#include "Postwerk/email/ui/editor/address/AutoCompleteListView.h"
#include "Postwerk/email/ui/editor/address/RecipientText.h"
#include "bench/support/Stopwatch.h"
#include "bench/support/Turns.h"
#include "platform/viewkit/webengine/bench/BareView.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/viewkit/Helpers.h"

#include <benchmark/benchmark.h>
#include <gtest/gtest.h>

#include <memory>
#include <optional>

// Writing mail, each in turns with what it is measured against:
//     opening a window     at most 1.5 times a bare further browser view
//     address completion   over 20,000 addresses at most 3 times that over 2,000, and 16.7 ms more than a
//     bare
//                          reload of its list
//     a typed letter       above a quoted newsletter of 1 MB no slower than in the bare view
namespace {

using namespace Varnu::PluginNS;
using namespace ZQ::Testing;

constexpr const char* kSmallPage = "data:text/html,<p>text</p>";

// Else what is typed would go to the other window.
void BringToFront(ZQ::UI::IUIObject* control) {
    control->GetWindow()->SetForeground();
    control->SetFocus();
    // Lets the change of focus arrive before the caller types.
    Settle();
}

// Without the sleep of WaitFor, which is longer than some of what is measured here.
void Spin(const std::function<bool()>& done) {
    while (!done())
        Varnu::CDllApplication::RunLoop();
}

// Until the editor's page runs scripts, and so shows what is typed.
next_t Windows() {
    const auto account = std::make_shared<StoreAccount>();
    // Stays open as long as the closure lives, so that each window measured is a further one and
    // the engine's start isn't in the time.
    const auto first = std::make_shared<Compose>(account->Context());
    first->Holds("true");
    return [account, first] {
        // Declared outside the timed part, so that closing the window isn't counted.
        std::optional<Compose> window;
        return Seconds([&] {
            window.emplace(account->Context());
            window->Action<IChromeViewAction>("editor", "IChromeViewAction")->CallJS("callNative('there')");
            Spin([&] { return window->Heard("there"); });
        });
    };
}

next_t BareViews() {
    const auto first = std::make_shared<Viewkit::BareView>(kSmallPage);
    WaitFor([&] { return first->IsLoaded(); });
    return [first] {
        std::optional<Viewkit::BareView> view;
        // The view is created in the lambda's capture, once and inside Seconds; the body then only
        // asks whether it has loaded.
        const double seconds =
            Seconds([&] { Spin([&, &opened = view.emplace(kSmallPage)] { return opened.IsLoaded(); }); });
        // Closed and settled after the time is taken, so the next call starts with nothing left to
        // do.
        view.reset();
        Settle();
        return seconds;
    };
}

// A frequent beginning, and a text that only three addresses hold, so that all are looked at.
next_t Completions(int addresses) {
    // The count is in the address, so the two sizes that one benchmark compares get an account
    // each.
    const auto account = std::make_shared<StoreAccount>("a" + std::to_string(addresses) + "@example.org");
    account->Write([&](auto& store) {
        // Writes all addresses as one unit, which spares a transaction for each of up to 20,000.
        store.Atomically([&] {
            for (int i = 0; i < addresses; ++i)
                store.GetOrCreatePureEMailAddress((i < 3 ? "rare" : "person") + std::to_string(i) +
                                                  "@example.org");
        });
    });
    const auto window = std::make_shared<Compose>(account->Context());
    window->Holds("true");
    // `rare` lives in the closure and flips at each call, which is why the lambda is mutable. The
    // searches alternate, so the text differs from the one before and the list really has to
    // change.
    return [account, window, rare = false]() mutable {
        BringToFront(window->Input("to"));
        window->Input("to")->SetText(L"");
        window->TypeInto("to", L"p"); // the list is open, as after the first letter
        // Without an open list the step would measure next to nothing, so it fails loudly instead.
        if (!FindInWindows("address_list"))
            throw std::runtime_error("nothing was suggested");
        return Seconds([&] {
            // The first call looks for "rar", which three addresses begin with; the second for
            // "per", which all the others do.
            window->Input("to")->SetText((rare = !rare) ? L"rar" : L"per");
            Settle();
        });
    };
}

next_t BareReloads() {
    struct Table {
        const StoreAccount account;
        const TestWindow window{
            R"(<window width="300" height="320"><table name="list" weight="1"/></window>)"};
        // Declared last and so destroyed first, while the window it is attached to and the account
        // still exist.
        CEMailAddressACAddressListView list;
    };
    const auto table = std::make_shared<Table>();
    table->list.SetContext(table->account.Context());
    table->list.Attach(table->window["list"]);
    return [table, few = false]() mutable {
        suggestion_section_t section;
        // Switches between 3 and 15 rows, starting with 3, so that each reload changes the list.
        // The section is filled before the clock starts.
        for (int i = (few = !few) ? 3 : 15; i > 0; --i)
            section.items.push_back(
                RecipientText::MakeAddress("person" + std::to_string(i) + "@example.org", ""));
        return Seconds([&] {
            table->list.SetResultList({section});
            Settle();
        });
    };
}

// Begins with an empty line above the quote, where the letters are typed. The quote grows row by
// row until the rows reach a million bytes.
std::string ReplyToNewsletter() {
    std::string rows;
    while (rows.size() < 1'000'000)
        rows +=
            R"(<tr><td style="padding:8px;font:14px Arial"><h3>News of the week</h3><p>Some words about )"
            R"(<a href="https://example.org/news">what has happened</a>, and a few more to fill the line.</p></td></tr>)";
    return R"(<div><br></div><div class="-qZt-show-quote-placeholder"><blockquote type="cite"><table>)" +
           rows + "</table></blockquote></div>";
}

// From the key to the page's new layout. `owner` is what keeps the control.
next_t Keys(const std::shared_ptr<void>& owner, ZQ::UI::IUIObject* control, const std::string& prepare,
            const std::function<void(int)>& press) {
    auto* const view = static_cast<IChromeViewAction*>(control->GetAction("IChromeViewAction"));
    // Counts the page's reports. It is shared, because both the callback in the view and the
    // returned closure use it after this function has ended.
    const auto laidOut = std::make_shared<int>(0);
    view->AddJavaCallback(new PageCalls([laidOut](const std::string& call, const ReplyPointer&) {
        *laidOut += call == "laid out";
        return false;
    }));
    BringToFront(control);
    // Reading offsetHeight forces the layout to be computed at once, so the report comes after it
    // and not before. `done` also runs once right away, which tells the wait below that the
    // listener is in place. An empty `prepare` leaves only an empty statement.
    view->CallJS((prepare + "; const done = () => { document.body.offsetHeight; callNative('laid out'); };"
                            "document.addEventListener('input', done); done();")
                     .c_str());
    WaitFor([&] { return *laidOut > 0; });
    return [owner, control, laidOut, press] {
        BringToFront(control);
        // The count is taken before the key is pressed, so the wait ends only with a report that
        // came after it.
        return Seconds([&, before = *laidOut] {
            press(before);
            Spin([&] { return *laidOut > before; });
        });
    };
}

// Turns the running count into text: a space whenever it is divisible by 6, otherwise an "a". That
// makes words of five letters, which can wrap, instead of one endless word.
void Letter(int before) {
    Type(before % 6 ? L"a" : L" ");
}

next_t LettersInEditor(const char* prepare) {
    // The window is optional because it can be taken hold of only once the editor has been shown
    // for the draft. Standing after the account, it is also closed before it.
    struct Reply {
        const StoreAccount account;
        std::optional<Compose> window;
    };
    const auto reply = std::make_shared<Reply>();
    const auto draft = EMailNS::CEMailDraftManager::Of(reply->account.Context())->CreateOrGet("long");
    draft->SetBody(ReplyToNewsletter(), "");
    IEMailEditorAction::ShowEditorForDraft(reply->account.Context(), draft);
    reply->window.emplace();
    return Keys(reply, (*reply->window)["editor"], prepare, Letter);
}

// The same quote in the same kind of browser control, but without the editor's scripts. The caret
// is put into the first child, the empty line above the quote, as in the editor.
next_t LettersInBareView() {
    const auto window = std::make_shared<TestWindow>(
        R"(<window width="824" height="400"><browser name="view" weight="1"/></window>)");
    window->As<IChromeViewAction>("view", "IChromeViewAction")
        ->ShowHtml(L"bare.html", ("<body contenteditable>" + ReplyToNewsletter()).c_str());
    return Keys(window, (*window)["view"],
                "document.body.focus(); getSelection().collapse(document.body.firstChild, 0)", Letter);
}

// Adds whole lines of 80 characters: 12,500 of them for a million, 3,125 for 250,000.
std::wstring Log(std::size_t length) {
    std::wstring text;
    while (text.size() < length)
        text += L"2026-12-27 08:00:00 something has happened, and this line of the log tells what\n";
    return text;
}

// Into an empty text, from the key to the page's new layout with all of it.
double SecondsToPaste(ZQ::UI::IUIObject* control, const std::wstring& text) {
    auto* const view = static_cast<IChromeViewAction*>(control->GetAction("IChromeViewAction"));
    const auto heard = std::make_shared<std::string>();
    // Only calls that begin with "bench " are kept. The editor's page makes calls of its own, and
    // these must not overwrite the answer waited for.
    view->AddJavaCallback(new PageCalls([heard](const std::string& call, const ReplyPointer&) {
        *heard = call.starts_with("bench ") ? call : *heard;
        return false;
    }));
    BringToFront(control);
    // The page looks every 9 ms whether it has the focus, because a paste before that would go
    // nowhere.
    view->CallJS(
        "(function look() { document.hasFocus() ? callNative('bench ready') : setTimeout(look, 9); })()");
    WaitFor([&] { return *heard == "bench ready"; });
    Varnu::ClipboardHelper::SetText(text);
    const double seconds = Seconds([&] {
        PressKey('V', Ctrl);
        // Sent right after the key, so the page answers when it has dealt with the paste.
        // offsetHeight forces the layout, and the length in the answer tells how much text has
        // arrived.
        view->CallJS("document.body.offsetHeight; callNative('bench ' + document.body.textContent.length)");
        Spin([&] { return *heard != "bench ready"; });
    });
    // Skips the six characters of "bench " and reads the length. Of 1,000,000 characters at least
    // 900,000 must be there; the margin leaves room for line ends, which a page may hold as
    // elements and not as text.
    if (std::stoul(heard->substr(6)) < text.size() * 9 / 10)
        throw std::runtime_error("the page has " + *heard);
    return seconds;
}

next_t PastesInEditor(std::size_t length) {
    const auto account = std::make_shared<StoreAccount>("paste" + std::to_string(length) + "@example.org");
    return [account, text = Log(length)] {
        // A new window for each paste, so the text is empty and no earlier paste adds to the
        // layout.
        const Compose window(account->Context());
        return SecondsToPaste(window["editor"], text);
    };
}

next_t PastesInBareView(std::size_t length) {
    return [text = Log(length)] {
        const TestWindow window(
            R"(<window width="824" height="400"><browser name="view" weight="1"/></window>)");
        auto* const view = window.As<IChromeViewAction>("view", "IChromeViewAction");
        view->ShowHtml(L"bare.html", "<body contenteditable=plaintext-only><br>");
        view->CallJS("document.body.focus()");
        return SecondsToPaste(window["view"], text);
    };
}

void Window(benchmark::State& state) {
    // A statement of its own, since C++ doesn't fix the order in which a call's arguments are
    // evaluated.
    const next_t ours = Windows(); // the program starts the engine, with its own settings
    Compare(state, ours, BareViews());
}
void TwentyThousandAddressesBesideTwo(benchmark::State& state) {
    Compare(state, Completions(20'000), Completions(2'000));
}
void CompletionBesideBareReload(benchmark::State& state) {
    Compare(state, Completions(20'000), BareReloads());
}
void LetterAboveFoldedQuote(benchmark::State& state) {
    Compare(state, LettersInEditor(""), LettersInBareView());
}
void LetterAboveOpenQuote(benchmark::State& state) {
    // The quote is opened as part of the preparation, before the first key is timed.
    Compare(state, LettersInEditor("Fold.open()"), LettersInBareView());
}
void PasteBesideBareView(benchmark::State& state) {
    Compare(state, PastesInEditor(1'000'000), PastesInBareView(1'000'000));
}
// Four times the text: a time that grows with the length alone is four times as long.
void PasteBesideQuarter(benchmark::State& state) {
    Compare(state, PastesInEditor(1'000'000), PastesInEditor(250'000));
}

// Manual time counts only what a benchmark reports itself, so preparing and closing between the
// steps stay out of it.
void Timed(benchmark::internal::Benchmark* one) {
    one->UseManualTime()->Unit(benchmark::kMillisecond);
}

BENCHMARK(Window)->Apply(Timed)->Iterations(15);
BENCHMARK(TwentyThousandAddressesBesideTwo)->Apply(Timed)->Iterations(100);
BENCHMARK(CompletionBesideBareReload)->Apply(Timed)->Iterations(100);
BENCHMARK(LetterAboveFoldedQuote)->Apply(Timed)->Iterations(200);
BENCHMARK(LetterAboveOpenQuote)->Apply(Timed)->Iterations(200);
BENCHMARK(PasteBesideBareView)->Apply(Timed)->Iterations(5);
BENCHMARK(PasteBesideQuarter)->Apply(Timed)->Iterations(5);

// The tests' environment is the running program's.
TEST(Compose, Benchmarks) {
    // Must come first, as the benchmarks open accounts and windows as soon as they run.
    Compose::Prepare();
    benchmark::RunSpecifiedBenchmarks();
}

} // namespace
