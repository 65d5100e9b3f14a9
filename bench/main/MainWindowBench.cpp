#include "bench/main/RunningProgram.h"
#include "tests/mailwire/servers/Dovecot.h"
#include "tests/sample/Letter.h"
#include "tests/sample/SampleHome.h"
#include "tests/sample/SampleMail.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <map>
#include <thread>

// The main window of the whole program with 5,000 and with 50,000 stored mails, from the person's action to
// the pixels. Like the tests it needs root, and a screen of its own with a window manager:
//     xvfb-run -s "-screen 0 1400x900x24" sh -c "openbox & build/release/bundle/bench/main_bench"
namespace {

using Program = RunningProgram;

const std::string kUser = "sam@example.org";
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

void Time(benchmark::State& state, const std::function<void()>& action) {
    const auto begin = std::chrono::steady_clock::now();
    action();
    state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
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

// To the filled inbox or, without an account, to the start page.
void Start(benchmark::State& state) {
    const SampleHome& home = Mailbox::Of(int(state.range()));
    for (auto _ : state) {
        WaitUntil([] { return Program::ColorAt(kAvatarX, kRowY) == 0; }, "the empty screen");
        std::unique_ptr<Program> program;
        Time(state, [&] {
            program = std::make_unique<Program>(home);
            WaitUntil(
                [&] { return state.range() ? IsListFilled() : Program::ColorAt(kAvatarX, kRowY) == kWhite; },
                "the window");
        });
        state.counters["resident_MB"] = program->GetMegabytes();
        state.counters["engine_loaded"] += program->HasBrowserEngine();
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
        Time(state, [] {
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
        Time(state, [] {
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
        Time(state, [&] {
            Program::Press({"Return"});
            WaitUntil([&] { return IsFirstRowUnread() != wasUnread; }, "the mark");
        });
    });
}

// The selection steps to the second row, which then becomes the first.
void Delete(benchmark::State& state) {
    InProgram(state, [&] {
        OpenMenu({"Up", "Up"});
        Time(state, [] {
            Program::Press({"Return"});
            WaitUntil([] { return !IsFirstRowSelected(); }, "the selection to move");
            WaitUntil(IsFirstRowSelected, "the row to go");
        });
    });
}

#define MEASURE(name)                                                                                        \
    BENCHMARK(name)->UseManualTime()->Iterations(8)->Unit(benchmark::kMillisecond)->Arg(5'000)->Arg(50'000)
MEASURE(Start)->Arg(0);
MEASURE(ChangeFolder);
MEASURE(Search);
MEASURE(Mark);
MEASURE(Delete);

} // namespace
