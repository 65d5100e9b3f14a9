#include "bench/main/RunningProgram.h"
#include "bench/support/Stopwatch.h"
#include "tests/mailwire/servers/Dovecot.h"
#include "tests/sample/Letter.h"
#include "tests/sample/SampleHome.h"
#include "tests/sample/SampleMail.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <map>
#include <thread>

// The main window of the whole program with 5,000 and with 50,000 stored mails, from the person's action to
// the pixels. Like the tests it needs root.
namespace {

using Program = RunningProgram;

const std::string kUser = "sam@example.org";
constexpr int kSmall = 5'000, kLarge = 50'000;
constexpr unsigned kWhite = 0xFFFFFF;

// Places in the window.
constexpr int kEntryX = 130, kInboxY = 133, kSentY = 223;
constexpr int kRowY = 127, kDotX = 270, kAvatarX = 284, kRowX = 520, kRowGroundX = 605;

bool HasColor(unsigned color) {
    const auto [least, most] = std::minmax({color >> 16, color >> 8 & 255, color & 255});
    return most - least > 40;
}
bool IsListFilled() {
    return HasColor(Program::ColorAt(kAvatarX, kRowY));
}
bool IsFirstRowUnread() {
    return HasColor(Program::ColorAt(kDotX, kRowY));
}
bool IsFirstRowSelected() {
    const unsigned color = Program::ColorAt(kRowGroundX, kRowY);
    return (color & 255) > (color >> 16) + 16; // bluish
}

void Rest(int milliseconds = 400) {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

void WaitForAnotherList() {
    WaitUntil([] { return !IsListFilled(); }, "the list to go");
    WaitUntil(IsListFilled, "the list");
}

// What was measured, by name and size of the mailbox. At the end its medians are set against their limits.
class Figures {
public:
    void Add(const std::string& name, int size, double value) { m_values[name][size].push_back(value); }

    ~Figures() {
        constexpr double kListDelay = 100; // milliseconds
        for (const int size : {kSmall, kLarge}) {
            Print("(start - 100 ms) at " + std::to_string(size) + " / without an account",
                  (Median("start", size) - kListDelay) / Median("start", 0), 1.5);
            Print("memory at " + std::to_string(size) + " / without an account",
                  Median("memory", size) / Median("memory", 0), 1.6);
        }
        for (const std::string name : {"start", "folder", "search", "mark", "delete"})
            Print(name + " at 50000 / at 5000", Median(name, kLarge) / Median(name, kSmall),
                  name == "start" ? 1.2 : 2);
    }

    double Median(const std::string& name, int size) {
        std::vector<double>& values = m_values[name][size];
        std::ranges::sort(values);
        return values.empty() ? NAN : values[values.size() / 2];
    }

private:
    static void Print(const std::string& name, double ratio, double limit) {
        if (!std::isnan(ratio))
            std::printf("%-50s %5.2f  (at most %.1f)%s\n", name.c_str(), ratio, limit,
                        ratio > limit ? "  MISSED" : "");
    }

    std::map<std::string, std::map<int, std::vector<double>>> m_values;
} s_figures;

void Time(benchmark::State& state, const char* name, const std::function<void()>& action) {
    const double milliseconds = Milliseconds(action);
    state.SetIterationTime(milliseconds / 1000);
    s_figures.Add(name, int(state.range()), milliseconds);
}

// A home that has fetched a mailbox of that size, with equally many unread mails at each. Size 0 has no
// account.
class Mailbox {
public:
    static const SampleHome& Of(int size) {
        static std::map<int, Mailbox> all;
        return all.try_emplace(size, size).first->second.m_home;
    }

    explicit Mailbox(int size) : m_home(m_server, nullptr, std::vector(size > 0, kUser)) {
        if (size > 0) {
            PutFillerMail(m_server, kUser, size, size / 500);
            PutSampleMail(m_server, kUser);
        }
        Program program(m_home);
        program.FindWindow();
        WaitUntil([&] { return Rest(), size == 0 || CountStored() >= size; }, "the first synchronisation",
                  1200);
        Rest(2000);
    }

private:
    int CountStored() const try {
        return std::stoi(
            RunCommand({"sqlite3", "-readonly", m_home.GetDataFolder() + "/" + kUser + "/emails.db",
                        "select count(*) from emailContentBean_t"}));
    } catch (const std::runtime_error&) { // not made yet
        return 0;
    }

    const Dovecot m_server{{.settings = kAllSystemFolders}};
    const SampleHome m_home;
};

// To the filled inbox or, without an account, to the start page. The sizes take turns, so that whatever else
// the machine does weighs on all of them.
void Start(benchmark::State& state) {
    const int sizes[] = {0, kSmall, kLarge};
    for (const int size : sizes)
        Mailbox::Of(size);
    for (auto _ : state)
        for (const int size : sizes) {
            WaitUntil([] { return Program::ColorAt(kAvatarX, kRowY) == 0; }, "the empty screen");
            std::unique_ptr<Program> program;
            s_figures.Add(
                "start", size, Milliseconds([&] {
                    program = std::make_unique<Program>(Mailbox::Of(size));
                    WaitUntil(
                        [&] { return size ? IsListFilled() : Program::ColorAt(kAvatarX, kRowY) == kWhite; },
                        "the window");
                }));
            s_figures.Add("memory", size, program->GetMegabytes());
            state.counters["engine_loaded"] += program->HasBrowserEngine();
        }
    for (const int size : sizes) {
        state.counters["ms_" + std::to_string(size)] = s_figures.Median("start", size);
        state.counters["MB_" + std::to_string(size)] = s_figures.Median("memory", size);
    }
}

// Runs the step once for each iteration, in a program that has become quiet.
void InProgram(benchmark::State& state, const std::function<void()>& step) {
    const Program program(Mailbox::Of(int(state.range())));
    WaitUntil([&] { return IsListFilled() && program.HasBrowserEngine(); }, "the program");
    Rest(4000);
    for (auto _ : state) {
        step();
        Rest();
    }
}

void ChangeFolder(benchmark::State& state) {
    InProgram(state, [&] {
        Program::Click(kEntryX, kSentY);
        WaitForAnotherList();
        Rest();
        Time(state, "folder", [] {
            Program::Click(kEntryX, kInboxY);
            WaitForAnotherList();
        });
    });
}

void Search(benchmark::State& state) {
    InProgram(state, [&] {
        Program::Press({"ctrl+f"});
        Rest();
        Program::Type("workshop");
        Rest();
        Time(state, "search", [] {
            Program::Press({"Return"});
            WaitForAnotherList();
        });
        Rest();
        Program::Press({"BackSpace"});
        WaitForAnotherList();
    });
}

// Goes to an item of the first row's menu.
void OpenMenu(const std::vector<std::string>& keys) {
    Program::Click(kRowX, kRowY, 3);
    Rest();
    Program::Press(keys);
    Rest();
}

void Mark(benchmark::State& state) {
    InProgram(state, [&] {
        const bool wasUnread = IsFirstRowUnread();
        OpenMenu(std::vector<std::string>(6, "Down"));
        Time(state, "mark", [&] {
            Program::Press({"Return"});
            WaitUntil([&] { return IsFirstRowUnread() != wasUnread; }, "the mark");
        });
    });
}

// The selection steps to the second row, which then becomes the first.
void Delete(benchmark::State& state) {
    InProgram(state, [&] {
        OpenMenu({"Up", "Up"});
        Time(state, "delete", [] {
            Program::Press({"Return"});
            WaitUntil([] { return !IsFirstRowSelected(); }, "the selection to move");
            WaitUntil(IsFirstRowSelected, "the row to go");
        });
    });
}

#define MEASURE(name)                                                                                        \
    BENCHMARK(name)->UseManualTime()->Iterations(8)->Unit(benchmark::kMillisecond)->Arg(kSmall)->Arg(kLarge)
BENCHMARK(Start)->Iterations(9)->Unit(benchmark::kMillisecond);
MEASURE(ChangeFolder);
MEASURE(Search);
MEASURE(Mark);
MEASURE(Delete);

} // namespace
