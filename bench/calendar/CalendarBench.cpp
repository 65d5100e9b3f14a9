// Turning the month in the main window with 10,000 stored meetings, beside the same with 1,000. The months
// that are shown hold equally many; the others lie before and after them.
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/main/MainForm.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/calendar-page/Diary.h"

#include <benchmark/benchmark.h>
#include <gmock/gmock.h>

#include <chrono>

using namespace Varnu;
using namespace ZQ::Testing;

namespace {

using Clock = std::chrono::steady_clock;

// The number of turns has to be even: the turns go to April and back, and each measurement must
// leave the calendar in March, where the next one and the final check expect it.
constexpr int kShown = 150, kTurns = 10;

// Gives each diary the same first 150 meetings, one every 11 hours from 1 March; the last, 149 *
// 11 = 1,639 hours later, falls on 8 May. So March and April look alike whether 1,000 or 10,000
// are stored.
void Fill(const Diary& diary, int count) {
    std::vector<Diary::Entry> entries;
    for (int i = 0; i < count; ++i) {
        // From 150 on, odd numbers go back from 1 February and even ones forward from 1 June, four
        // hours for each number. Meeting 150 is 600 hours, or 25 days, after 1 June; meeting 151
        // falls on 7 January.
        const int start = i < kShown ? At("2026-03-01 09:00") + i * 11 * 3600
                          : i % 2    ? At("2026-02-01 09:00") - i * 4 * 3600
                                     : At("2026-06-01 09:00") + i * 4 * 3600;
        // Every fiftieth repeats weekly. Numbers 0, 50 and 100 start in the months shown, the
        // later ones in June or after, so no additional series reaches into what is drawn.
        const bool recurs = i % 50 == 0 && start > At("2026-02-02 00:00");
        entries.push_back(
            {.subject = "Meeting " + std::to_string(i), .start = start, .frequency = recurs ? "WEEKLY" : ""});
    }
    diary.Add(entries);
}

double MillisecondsPerTurn(UI::CMainForm& form, const Diary& diary) {
    form.SetContext(diary.Context());
    Click(form.FindControl("btn_calendar"));
    Settle();
    // Switching the account and opening the page are over by now, so only the turns are counted.
    const auto start = Clock::now();
    for (int turn = 0; turn < kTurns; ++turn) {
        Click(form.FindControl(turn % 2 ? "month_left" : "month_right"));
        Settle();
        EXPECT_EQ(form.FindControl("caption_title_time")->GetText(),
                  PluginNS::MeetingTexts::Text("%d Y %d M", 2026, turn % 2 ? 3 : 4));
    }
    const std::chrono::duration<double, std::milli> time = Clock::now() - start;
    // After the last turn March is shown again. Meeting 2, on 2 March, must be there, or an empty
    // calendar would have been measured.
    EXPECT_THAT(AccessibleNames(form.GetNativeWindow()), testing::Contains(L"text: Meeting 2"));
    return time.count() / kTurns;
}

TEST(CalendarBench, TenThousandMeetingsBesideOneThousand) {
    const MarchInBerlin clock;
    UI::CMainForm* const form = UI::CreateMailForm();
    {
        // The diaries live in a block of their own and are gone before the form is closed, but
        // outlast the benchmark, which refers to them.
        const Diary small("few@example.org"), large("many@example.org");
        Fill(small, 1'000);
        Fill(large, 10'000);
        MillisecondsPerTurn(*form, small); // layouts and fonts are loaded
        benchmark::RegisterBenchmark("TurnTheMonth",
                                     [&](benchmark::State& state) {
                                         double few = 0, many = 0;
                                         for (auto _ : state) {
                                             // Both diaries take turns in each iteration, so a
                                             // slow spell of the machine weighs on both.
                                             few += MillisecondsPerTurn(*form, small) / state.max_iterations;
                                             many += MillisecondsPerTurn(*form, large) / state.max_iterations;
                                         }
                                         state.counters["turn_1000_ms"] = few;
                                         state.counters["turn_10000_ms"] = many;
                                         // Close to 1 if the meetings outside the shown months
                                         // cost nothing.
                                         state.counters["ratio"] = many / few;
                                     })
            ->Iterations(3)
            ->Unit(benchmark::kMillisecond);
        benchmark::RunSpecifiedBenchmarks();
    }
    form->ForceClose();
    Settle();
}

} // namespace
