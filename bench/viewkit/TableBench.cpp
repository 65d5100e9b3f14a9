#include "bench/viewkit/Rows.h"
#include "platform/viewkit/Application.h"
#include "platform/viewkit/Services.h"
#include "platform/viewkit/Testing.h"
#include "platform/viewkit/Window.h"

#include <benchmark/benchmark.h>

// A table of 100,000 rows in a window, beside the bare calls to its adapter that a reload can't do without.

namespace {

using namespace ZQ::UI;

struct Shown {
    Rows rows;
    CMiniComPointerT<INativeWindow> window;
    ITableViewAction* table;

    Shown() {
        [[maybe_unused]] static const auto* const toolkit = CreateApplication();
        ZQ::Testing::AddLayout(
            "table.xml",
            R"(<window id="t" width="400" height="600"><table name="list" weight="1"/></window>)");
        ZQ::Testing::AddLayout(
            "row.xml",
            R"(<panel height="60"><text name="subject"/><text text="From"/><text text="Date"/></panel>)");
        window = GetApplication()->GetServiceContainer()->GetXmlUIService()->CreateNativeWindow("table.xml");
        table = static_cast<ITableViewAction*>(window->FindControl("list")->GetAction("ITableViewAction"));
        table->SetAdapter(&rows);
        table->NotifyDataSetChanged();
        window->Show();
        ZQ::Testing::Settle();
    }
    ~Shown() {
        window->Close(1);
        ZQ::Testing::Settle();
    }
};

void BareCallsOfAReload(benchmark::State& state) {
    Rows rows;
    ITableViewAdapter* const adapter = &rows;
    for (auto _ : state)
        for (int row = 0; row < kRows; ++row) {
            benchmark::DoNotOptimize(adapter->GetItemId({0, row}));
            benchmark::DoNotOptimize(adapter->GetViewType({0, row}));
            benchmark::DoNotOptimize(adapter->GetItemHeight({0, row}));
        }
}
BENCHMARK(BareCallsOfAReload)->Unit(benchmark::kMicrosecond);

void Reload(benchmark::State& state) {
    Shown shown;
    const index_path_t selected{0, 5000};
    static_cast<ITableViewSelectModel*>(shown.window->FindControl("list")->GetAction("ITableViewSelectModel"))
        ->SelectItem(selected);
    for (auto _ : state)
        shown.table->NotifyDataSetChanged();
}
BENCHMARK(Reload)->Unit(benchmark::kMicrosecond);

// One row further each time, drawn.
void ScrollStep(benchmark::State& state) {
    Shown shown;
    const int before = shown.rows.asked;
    int row = 0;
    for (auto _ : state) {
        shown.table->ScrollTo({0, ++row % (kRows - 10)});
        ZQ::Testing::Settle();
    }
    state.counters["views asked for in a step"] = double(shown.rows.asked - before) / state.iterations();
    state.counters["views made for 10 rows in sight"] = shown.rows.made;
}
BENCHMARK(ScrollStep)->Unit(benchmark::kMicrosecond);

} // namespace
