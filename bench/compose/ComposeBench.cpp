#include "Postwerk/email/ui/editor/address/AutoCompleteListView.h"
#include "Postwerk/email/ui/editor/address/RecipientText.h"
#include "bench/support/Stopwatch.h"
#include "platform/viewkit/webengine/bench/BareView.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/viewkit/Helpers.h"

#include <benchmark/benchmark.h>
#include <gtest/gtest.h>

#include <map>

// Writing mail, each beside what it is measured against:
//     opening a window     at most 1.5 times a bare further browser view
//     address completion   over 20,000 addresses at most 3 times that over 2,000, and within a frame of a
//     bare reload a typed letter       above a quoted newsletter of 1 MB no slower than in the bare view
namespace {

using namespace Varnu::PluginNS;
using namespace ZQ::Testing;

constexpr const char* kSmallPage = "data:text/html,<p>text</p>";

// Without the sleep of WaitFor, which is longer than some of what is measured here.
void Spin(const std::function<bool()>& done) {
    while (!done())
        Varnu::CDllApplication::RunLoop();
}

template <class Work>
void Measure(benchmark::State& state, const Work& work) {
    state.SetIterationTime(Seconds(work));
}

// Until the editor's page runs scripts, and so shows what is typed.
void OpenWindow(benchmark::State& state) {
    const StoreAccount account;
    Compose first(account.Context());
    first.Holds("true");
    for (auto _ : state) {
        std::optional<Compose> window;
        Measure(state, [&] {
            window.emplace(account.Context());
            window->Action<IChromeViewAction>("editor", "IChromeViewAction")->CallJS("callNative('there')");
            Spin([&] { return window->Heard("there"); });
        });
    }
}

void OpenBareView(benchmark::State& state) {
    const Viewkit::BareView first(kSmallPage);
    WaitFor([&] { return first.IsLoaded(); });
    for (auto _ : state) {
        std::optional<Viewkit::BareView> view;
        Measure(state, [&] { Spin([&, &opened = view.emplace(kSmallPage)] { return opened.IsLoaded(); }); });
        view.reset();
        Settle();
    }
}

// A frequent beginning, and a text that only three addresses hold, so that all are looked at.
void Complete(benchmark::State& state) {
    const StoreAccount account;
    account.Write([&](auto& store) {
        store.Atomically([&] {
            for (int i = 0; i < state.range(0); ++i)
                store.GetOrCreatePureEMailAddress((i < 3 ? "rare" : "person") + std::to_string(i) +
                                                  "@example.org");
        });
    });
    Compose window(account.Context());
    window.Holds("true");
    window.TypeInto("to", L"p");
    for (bool rare = false; auto _ : state)
        Measure(state, [&] {
            window.Input("to")->SetText((rare = !rare) ? L"rar" : L"per");
            Settle();
        });
    if (!FindInWindows("address_list"))
        state.SkipWithError("nothing was suggested");
}

void ReloadBareTable(benchmark::State& state) {
    const StoreAccount account;
    const TestWindow window(R"(<window width="300" height="320"><table name="list" weight="1"/></window>)");
    CEMailAddressACAddressListView list;
    list.SetContext(account.Context());
    list.Attach(window["list"]);
    for (bool few = false; auto _ : state) {
        suggestion_section_t section;
        for (int i = (few = !few) ? 3 : 15; i > 0; --i)
            section.items.push_back(
                RecipientText::MakeAddress("person" + std::to_string(i) + "@example.org", ""));
        Measure(state, [&] {
            list.SetResultList({section});
            Settle();
        });
    }
}

std::string ReplyToNewsletter() {
    std::string rows;
    while (rows.size() < 1'000'000)
        rows +=
            R"(<tr><td style="padding:8px;font:14px Arial"><h3>News of the week</h3><p>Some words about )"
            R"(<a href="https://example.org/news">what has happened</a>, and a few more to fill the line.</p></td></tr>)";
    return R"(<div><br></div><div class="-qZt-show-quote-placeholder"><blockquote type="cite"><table>)" +
           rows + "</table></blockquote></div>";
}

// From the key to the page's new layout.
void MeasureTyping(benchmark::State& state, ZQ::UI::IUIObject* control, const std::string& prepare) {
    auto* const view = static_cast<IChromeViewAction*>(control->GetAction("IChromeViewAction"));
    const auto laidOut = std::make_shared<int>(0);
    view->AddJavaCallback(new PageCalls([laidOut](const std::string& call, const ReplyPointer&) {
        *laidOut += call == "laid out";
        return false;
    }));
    control->SetFocus();
    view->CallJS((prepare + "; const done = () => { document.body.offsetHeight; callNative('laid out'); };"
                            "document.addEventListener('input', done); done();")
                     .c_str());
    WaitFor([&] { return *laidOut > 0; });
    for (auto _ : state)
        Measure(state, [&, before = *laidOut] {
            Type(before % 6 ? L"a" : L" ");
            Spin([&] { return *laidOut > before; });
        });
}

void TypeInEditor(benchmark::State& state, const char* prepare) {
    const StoreAccount account;
    const auto draft = EMailNS::CEMailDraftManager::Of(account.Context())->CreateOrGet("long");
    draft->SetBody(ReplyToNewsletter(), "");
    IEMailEditorAction::ShowEditorForDraft(account.Context(), draft);
    const Compose window;
    MeasureTyping(state, window["editor"], prepare);
}

void TypeInBareView(benchmark::State& state) {
    const TestWindow window(R"(<window width="824" height="400"><browser name="view" weight="1"/></window>)");
    window.As<IChromeViewAction>("view", "IChromeViewAction")
        ->ShowHtml(L"bare.html", ("<body contenteditable>" + ReplyToNewsletter()).c_str());
    MeasureTyping(state, window["view"],
                  "document.body.focus(); getSelection().collapse(document.body.firstChild, 0)");
}

void InMilliseconds(benchmark::internal::Benchmark* benchmark) {
    benchmark->UseManualTime()->Unit(benchmark::kMillisecond);
}

BENCHMARK(OpenWindow)->Apply(InMilliseconds)->Iterations(15);
BENCHMARK(OpenBareView)->Apply(InMilliseconds)->Iterations(15);
BENCHMARK(Complete)->Arg(2'000)->Arg(20'000)->Apply(InMilliseconds)->Iterations(100);
BENCHMARK(ReloadBareTable)->Apply(InMilliseconds)->Iterations(100);
BENCHMARK_CAPTURE(TypeInEditor, folded, "")->Apply(InMilliseconds)->Iterations(200);
BENCHMARK_CAPTURE(TypeInEditor, unfolded, "Fold.open()")->Apply(InMilliseconds)->Iterations(200);
BENCHMARK(TypeInBareView)->Apply(InMilliseconds)->Iterations(200);

class Ratios : public benchmark::ConsoleReporter {
    void ReportRuns(const std::vector<Run>& runs) override {
        ConsoleReporter::ReportRuns(runs);
        for (const Run& run : runs)
            m_times[run.run_name.function_name + run.run_name.args] = run.GetAdjustedRealTime();
    }
    void Finalize() override {
        for (const auto& [what, against, most] : {std::tuple{"OpenWindow", "OpenBareView", 1.5},
                                                  {"Complete20000", "Complete2000", 3.0},
                                                  {"TypeInEditor/folded", "TypeInBareView", 1.0},
                                                  {"TypeInEditor/unfolded", "TypeInBareView", 1.0}})
            std::printf("%s / %s = %.2f (at most %.1f)\n", what, against, m_times[what] / m_times[against],
                        most);
        std::printf("Complete20000 - ReloadBareTable = %.1f ms (at most 16.7)\n",
                    m_times["Complete20000"] - m_times["ReloadBareTable"]);
    }

    std::map<std::string, double> m_times;
};

// The tests' environment is the running program's.
TEST(Compose, Benchmarks) {
    Compose::Prepare();
    Ratios ratios;
    benchmark::RunSpecifiedBenchmarks(&ratios);
}

} // namespace
