/*
 * Fills a mailbox on a local Dovecot, lets the program fetch it all in a first run, and measures
 * in a second run how long the window is deaf during each of several actions. Between the runs,
 * the program's database is changed directly to make the VIPs. The actions build on one another
 * through selection, focus and open menus, so their order and the rests between them matter. Each
 * result becomes a counter of the benchmark.
 */
#include "bench/main/RunningProgram.h"
#include "tests/mailwire/servers/Dovecot.h"
#include "tests/sample/Letter.h"
#include "tests/sample/SampleHome.h"
#include "tests/sample/SampleMail.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>

// How long the window stands still while a person does something to much mail at once: 40,000 unread mails in
// the inbox, 20,000 in the trash, 400 folders, and three VIPs who have written a tenth of it each. No wait
// should be longer than 100 ms.
namespace {

using Program = RunningProgram;

const std::string kUser = "sam@example.org";
constexpr int kInbox = 40'000, kTrash = 20'000, kFolders = 400;

// Places in the window.
constexpr int kEntryX = 130, kInboxY = 133, kTrashY = 313, kFoldersY = 353;
constexpr int kRowX = 520, kRowY = 127;

void Rest(int milliseconds = 1000) {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

// A failing command counts as "0", so that AwaitStored can ask before the program has made the
// database or its table.
std::string Sql(const SampleHome& home, const std::string& text) try {
    return RunCommand({"sqlite3", home.GetDataFolder() + "/" + kUser + "/emails.db", text});
} catch (const std::runtime_error&) { // not made yet
    return "0";
}

// Counts the links of all folders together, which is why the second wait in FetchAll is for 60,000
// and not for the trash's 20,000.
void AwaitStored(const SampleHome& home, int count) {
    WaitUntil(
        [&] {
            Rest();
            return std::stoi(Sql(home, "select count(*) from emailFolderLinkBean_t")) >= count;
        },
        "the synchronisation", 600);
}

void FillMailbox(const Dovecot& server) {
    PutFillerMail(server, kUser, kInbox + kTrash, 1);
    // All 60,000 mails arrive in the inbox first. Moving the uids 1 to 20,000 leaves 40,000 there,
    // which holds only for a new mailbox, whose uids start at 1.
    server.Admin({"move", "-u", kUser, "Trash", "mailbox", "INBOX", "uid", "1:" + std::to_string(kTrash)});
    std::vector<std::string> create{"mailbox", "create", "-u", kUser};
    for (int i = 0; i < kFolders; ++i)
        create.push_back("Folder " + std::to_string(i));
    server.Admin(create);
}

// The program lives only within this function, so it has quit before Waits writes to its database.
void FetchAll(const SampleHome& home) {
    Program program(home);
    program.FindWindow();
    AwaitStored(home, kInbox);
    Program::Click(kEntryX, kTrashY);
    AwaitStored(home, kInbox + kTrash);
    Rest(5000);
}

void Waits(benchmark::State& state) {
    const Dovecot server{{.settings = kAllSystemFolders}};
    FillMailbox(server);
    const SampleHome home(server, nullptr, {kUser});
    FetchAll(home);
    // The group is added only if there is none of this type, so that the subquery below finds one
    // to point to.
    Sql(home, "insert into emailContactGroupBean_t(groupType) select 1 where not exists"
              " (select 1 from emailContactGroupBean_t where groupType=1);"
              "update emailPureAddressBean_t set m_type=(select recordid from emailContactGroupBean_t"
              " where groupType=1) where m_address like 'ada@%' or m_address like 'ben@%' or m_address like "
              "'eva@%'");
    Program program(home);
    program.FindWindow();
    Rest(8000);

    for (auto _ : state) {
        // The letters go out from the action's thread, 2 s apart, while the window is being asked;
        // this part takes over 6 s.
        state.counters["mail_of_a_vip"] = Program::LongestWait([&] {
            for (const char* subject : {"One", "Two", "Three"}) {
                Letter{.from = "ada@example.org", .subject = subject}.PutInto(server, kUser);
                Rest(2000);
            }
        });
        Program::Click(kRowX, kRowY);
        Rest(2000);
        state.counters["end_of_the_list"] = Program::LongestWait([] { Program::Press({"End"}); });
        // Back to the top, so that shift+End then stretches the selection over the whole list.
        Program::Press({"Home"});
        Rest(2000);
        state.counters["select_all"] = Program::LongestWait([] { Program::Press({"shift+End"}); });
        state.counters["unfold_folders"] = Program::LongestWait([] { Program::Click(kEntryX, kFoldersY); });
        // The menu is opened and its entry chosen outside the measurement. Only the last Return is
        // measured.
        Program::Click(kEntryX, kTrashY, 3);
        Rest();
        Program::Press({"Down", "Down", "Return"});
        Rest();
        state.counters["empty_the_trash"] = Program::LongestWait([] { Program::Press({"Return"}); }, 10);
        Program::Click(kEntryX, kInboxY, 3);
        Rest();
        // Taken before the action, and compared only after LongestWait has returned, 15 s after
        // the action's end, so passing peaks don't count.
        const double before = program.GetMegabytes();
        state.counters["mark_all_as_read"] = Program::LongestWait(
            [] {
                Program::Press({"Down", "Return"});
            },
            15);
        state.counters["MB_that_it_left"] = program.GetMegabytes() - before;
    }
}
// Once only: afterwards the trash is emptied and the mails are read, and a second round would
// measure something else.
BENCHMARK(Waits)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
