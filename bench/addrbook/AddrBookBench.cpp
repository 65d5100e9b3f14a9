// Importing, opening and searching 10,000 contacts in the main window, beside the same for 1,000.
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "Postwerk/addrbook/ui/ABModuleMain.h"
#include "Postwerk/main/MainForm.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "bench/support/Stopwatch.h"
#include "tests/Postwerk/addrbook/Book.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <benchmark/benchmark.h>

using namespace Varnu;
using namespace ZQ::Testing;

namespace {

using times_t = std::map<std::string, double>;

// Writes `count` contacts whose numbers come in scattered order. The step 7919 is prime, so `i *
// 7919 % count` meets each number below `count` exactly once unless `count` is a multiple of 7919.
// With 1,000 cards the numbers start 0, 919, 838.
std::string Cards(int count) {
    std::string text;
    for (int i = 0; i < count; ++i) {
        const std::string n = std::to_string(i * 7919 % count);
        text += "BEGIN:VCARD\r\nVERSION:3.0\r\nFN:Person " + n + "\r\nN:" + n + ";Person;;;\r\nEMAIL:p" + n +
                "@example.org\r\nTEL;TYPE=cell:555 " + n + "\r\nORG:Works\r\nEND:VCARD\r\n";
    }
    return text;
}

// Runs import, open and filter in that order on one fresh account and returns their milliseconds
// by name. The static counter gives each call an address of its own, so no call finds contacts of
// an earlier one.
times_t Measure(UI::CMainForm& form, int count) {
    static int accounts = 0;
    const auto address = [] { return "me" + std::to_string(++accounts) + "@example.org"; };
    times_t times;
    const StoreAccount account(address());
    const Book book(account.Context());
    // The form has to show the new account before a button is clicked, or the import would not go
    // to it.
    WaitFor([&] { return form.GetContext() == account.Context(); });
    Click(form.FindControl("btn_contact"));
    const auto file = account.Folder() / "cards.vcf";
    FileContentHelper::Save(file.string(), Cards(count));
    AnswerFilePanel({file.wstring()});
    Click(form.FindControl("btn_more_func"));
    Settle();

    auto start = Clock::now(), lastLook = start;
    Click(FindInWindows("btn_import_vcf"));
    EXPECT_TRUE(WaitFor([&] {
        // "pause" is the longest gap between two evaluations of this condition, counted from the
        // click on. A UI thread that is busy can't evaluate it, so the gap shows how long the
        // window stood still, with the sleep of WaitFor included.
        times["pause"] = std::max(times["pause"], MillisecondsSince(std::exchange(lastLook, Clock::now())));
        // Relies on ids running from 1 in a new book, so that the contact with id `count` is the
        // last one imported.
        return !!book.persons->GetContactPersonById(count);
    }));
    times["import"] = MillisecondsSince(start);

    // From the file to the rows, as at the start of the program.
    start = Clock::now();
    const auto reopened = boost::make_shared<CAddrBookContext>(account.Context());
    reopened->DoInit();
    EXPECT_EQ(int(reopened->ABAppRes()->ContactPersonManager()->GetContactPersonList().size()), count);
    IABModuleMain::GetOrCreateABModule()->SetContext(account.Context());
    Settle();
    times["open"] = MillisecondsSince(start);
    reopened->Stop();

    start = Clock::now();
    // One time for all five searches together: from a letter that each card contains, through a
    // word that none has, to the empty text.
    for (const char* text : {"p", "person 1", "12 example", "nobody", ""}) {
        G::GlobalNotificationManager()->onSearchAddrBook.Fire({{"person", text}});
        Settle();
    }
    times["filter"] = MillisecondsSince(start);
    return times;
}

TEST(AddrBookBench, TenThousandContactsBesideOneThousand) {
    UI::CMainForm* const form = UI::CreateMailForm();
    Measure(*form, 100); // layouts and fonts are loaded
    benchmark::RegisterBenchmark(
        "Contacts",
        [&](benchmark::State& state) {
            // Sums of thirds: each of the three iterations adds its time divided by 3, so the maps
            // end up holding means.
            times_t few, many;
            for (auto _ : state)
                for (const auto& [count, sums] : {std::pair{1'000, &few}, std::pair{10'000, &many}})
                    for (const auto& [step, time] : Measure(*form, count))
                        (*sums)[step] += time / state.max_iterations;
            // With ten times the contacts, a ratio of 10 means that the step grows in proportion;
            // well above it, faster than that.
            for (const std::string step : {"import", "open", "filter"}) {
                state.counters[step + "_10000_ms"] = many[step];
                state.counters[step + "_ratio"] = many[step] / few[step];
            }
            state.counters["ui_pause_ms"] = many["pause"];
        })
        ->Iterations(3)
        ->Unit(benchmark::kMillisecond);
    // Has to run before the test returns, because the registered lambda refers to `form` on this
    // stack frame.
    benchmark::RunSpecifiedBenchmarks();
    form->ForceClose();
    Settle();
}

} // namespace
