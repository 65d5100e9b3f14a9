/*
 * Measures what avatars add to the cost of scrolling a table of mail rows. `Senders` is the
 * table's adapter and fills a `Row` for each made-up address, with the avatar or without;
 * `MillisecondsToScroll` puts it into a window of its own and steps through the rows. The test
 * runs both variants in each iteration for three cases: unknown senders, senders seen before, and
 * a web where no host answers. It reports sums by wall clock and by the UI thread's processor
 * time, which is why scrolling has to happen on the thread that reads the clocks.
 */
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "kernel/Extcore.h"
#include "platform/viewkit/Table.h"
#include "tests/Postwerk/setting/LocalWeb.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/mailwire/servers/Loopback.h"
#include "tests/viewkit/Helpers.h"

#include <benchmark/benchmark.h>
#include <gtest/gtest.h>

#include <fstream>
#include <valarray>

// Scrolling, row by row and drawn each time, through the mail list's rows of 1,000 different senders: with
// their avatars, beside the same rows without.

using namespace Varnu;
using namespace ZQ::UI;

namespace {

constexpr int kSenders = 1000;

// Each row creates its own avatar action and ties it to the layout's control when it is attached,
// so GetView only has to hand over a context and an address.
struct Row : UI::CLayoutCellT<Row> {
    static constexpr char kLayout[] = "email/email_cell.xml";
    const boost::shared_ptr<UI::IEMailAvatarViewAction> avatar = UI::IEMailAvatarViewAction::CreateNew();

    void OnAttach() { avatar->Attach(FindControl("user_avatar")); }
};

struct Senders : ITableViewAdapter {
    Senders(const boost::shared_ptr<CEMailContext>& context, int group, bool withAvatars)
        : context(context)
        , group(group)
        , withAvatars(withAvatars) {}

    int GetSectionCount() override { return 1; }
    int GetRowCount(int) override { return kSenders; }
    // Counts from 1, so that no row has the id 0.
    item_id_t GetItemId(index_path_t path) override { return path.row + 1; }
    int GetItemHeight(index_path_t) override { return Row::GetHeight(); }
    int GetSectionItemHeight(int) override { return 0; }
    // One type for all rows, so any row's view can be reused for any other.
    int GetViewType(index_path_t) override { return 0; }
    IUIObject* GetView(index_path_t path, IUIObject* reused) override {
        const std::string address = char('a' + path.row % 26) + std::to_string(path.row) + "@" +
                                    std::to_string(group) + ".example.org";
        // Done with avatars and without, so the cost of looking up or inserting the address is in
        // both times and only the avatar makes the difference.
        const std::string name =
            context->AppRes()->EMailAddressManager()->GetOrInsert(address)->GetDisplayName();
        Row* const row = Row::HandleView(reused);
        row->FindControl("email_from")->SetText(std::wstring(name.begin(), name.end()).c_str());
        row->FindControl("email_time")->SetText(L"09:41");
        row->FindControl("email_title")
            ->SetText((L"Minutes of meeting " + std::to_wstring(path.row)).c_str());
        row->FindControl("email_summary")->SetText(L"The large room is ours on both days. I moved the rest.");
        if (withAvatars) {
            row->avatar->SetContext(context);
            row->avatar->SetEMail(address);
        }
        return row->GetControl();
    }

    boost::shared_ptr<CEMailContext> context;
    int group; // each has senders of its own
    bool withAvatars;
};

// Milliseconds: by the clock, and of the UI thread's own work, which other programs disturb less.
using Times = std::valarray<double>;

// Element 0 is the wall clock, element 1 the processor time of the calling thread. Two seconds and
// 500,000,000 nanoseconds make 2,500.
Times Now() {
    const auto read = [](clockid_t clock) {
        timespec time{};
        clock_gettime(clock, &time);
        return time.tv_sec * 1e3 + time.tv_nsec / 1e6;
    };
    return {read(CLOCK_MONOTONIC), read(CLOCK_THREAD_CPUTIME_ID)};
}

// Takes the adapter by value, since a benchmark scrolls the same const `Senders` twice and the
// table wants a pointer to one that can be changed.
Times MillisecondsToScroll(Senders senders) {
    const TestWindow window(
        R"(<window width="360" height="720" style="panel"><table name="list" weight="1"/></window>)");
    auto* const table = window.As<ITableViewAction>("list", "ITableViewAction");
    table->SetAdapter(&senders);
    table->NotifyDataSetChanged();
    // Building the window and setting the adapter lie before this point and aren't counted.
    const Times start = Now();
    for (int row = 0; row < kSenders; ++row) {
        table->ScrollTo({0, row});
        ZQ::Testing::Settle();
    }
    // The type must be written out: with `auto` the difference may be an unevaluated expression
    // that still refers to the temporary from Now().
    const Times time = Now() - start;
    // The table must let go of `senders`, which ends with this function, before the window is torn
    // down.
    table->SetAdapter(nullptr);
    return time;
}

// The second number in statm is the resident set in pages: 25,600 pages of 4,096 bytes are 100 MB.
double ResidentMegabytes() {
    long size = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> size >> resident;
    return double(resident) * sysconf(_SC_PAGESIZE) / (1 << 20);
}

TEST(Avatars, Scrolling) {
    ASSERT_TRUE(GetExtcore()->LoadPlugin(
        CGlobalPathManager::GetResFolderFile("../PlugIns/libFaceFetch.dylib").c_str()));
    const StoreAccount account;
    // Shared by all three benchmarks and raised for each adapter, so no run meets senders that
    // another has already made known.
    int group = 0;
    const auto compare = [&](benchmark::State& state, bool seenBefore) {
        // Parentheses give two zeros, one for each clock; braces would give a single element with
        // the value 2.
        Times with(2), without(2);
        for (auto _ : state) {
            const Senders plain(account.Context(), ++group, false), full(account.Context(), ++group, true);
            // A round through the same groups that isn't added to the sums, so that the next one
            // finds its senders known. The benchmark's own time does contain it; the counters
            // don't.
            if (seenBefore) {
                MillisecondsToScroll(plain);
                MillisecondsToScroll(full);
            }
            without += MillisecondsToScroll(plain);
            with += MillisecondsToScroll(full);
        }
        // The ratios are taken from the sums, so they need no division by the iterations.
        state.counters = {{"with_ms", with[0] / state.iterations()},
                          {"without_ms", without[0] / state.iterations()},
                          {"ratio", with[0] / without[0]},
                          {"ui_thread_ratio", with[1] / without[1]},
                          {"resident_MB", ResidentMegabytes()}};
    };
    const auto add = [](const char* name, const auto& run) {
        benchmark::RegisterBenchmark(name, run)->Iterations(2)->Unit(benchmark::kMillisecond);
    };
    add("NewSendersWithoutNetwork", [&](benchmark::State& state) { compare(state, false); });
    add("KnownSenders", [&](benchmark::State& state) { compare(state, true); });
    add("NewSendersWhileNoHostAnswers", [&](benchmark::State& state) {
        int port = 0;
        Listen(port); // for good, and nobody is ever accepted
        // Needs the port that Listen has filled in, and has to live until `compare` returns.
        const LocalWeb web(port);
        compare(state, false);
    });
    benchmark::RunSpecifiedBenchmarks();
}

} // namespace
