/*
 * Measures how a star set by another mail program reaches this one over a slow line, and what a
 * look without news costs. `OtherProgram` talks straight to the server, while the account's
 * connections go through a `Line`, which delays, and a `Proxy`, which reports all bytes to
 * `Traffic`. `Mailbox` ties these together and fills and syncs the account once; `Star` and
 * `LookInVain` then use it again and again. Since the work goes on in the background, a step
 * counts as over when its notification has come or when the line has been silent for `kSilence`.
 * The test takes the mailboxes down at its end.
 */
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/bean/EMailContentBean.h"
#include "Postwerk/email/store/bean/EMailFolderBean.h"
#include "Postwerk/email/store/bean/EMailFolderLinkBean.h"
#include "Postwerk/email/sync/download/EMailTextRequestQueue.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "bench/support/Stopwatch.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/SyncedAccount.h"
#include "tests/mailwire/servers/Line.h"
#include "tests/mailwire/servers/Loopback.h"
#include "tests/mailwire/servers/Proxy.h"

#include <benchmark/benchmark.h>
#include <gtest/gtest.h>

#include <sys/socket.h>
#include <unistd.h>

// A mailbox with twice 50,000 mails at the end of a line with a round trip of 100 ms, in which another
// program changes one mail: how long until the store has it and the lists are told, and what a look costs
// that finds nothing. Once at a server that counts changes (CONDSTORE), once at one that doesn't.
namespace {

using namespace Varnu;
using namespace Varnu::PluginNS;
using namespace std::chrono_literals;
using ZQ::Testing::WaitFor;

constexpr int kCount = 50'000;
// In milliseconds, so a quarter of an hour: the first sync of so many mails takes its time.
constexpr int kPatience = 900'000;
constexpr auto kOneWay = 50ms;
constexpr auto kSilence = 2s; // after which a look is over

// What passes at the server's end.
class Traffic {
public:
    void OnReply(const std::string& bytes) {
        const std::lock_guard lock(m_mutex);
        m_bytes += bytes.size();
        // The next command after a reply opens a new exchange.
        m_isAsking = false;
        m_last = Clock::now();
    }
    void OnCommand(const std::string& bytes) {
        const std::lock_guard lock(m_mutex);
        m_bytes += bytes.size();
        // Counts round trips, not commands: the flag is already set when a second command follows
        // without a reply in between, so three commands sent in a row are one exchange.
        m_exchanges += !std::exchange(m_isAsking, true);
        m_last = Clock::now();
        // A default time point stands for "no command since the last Reset".
        if (m_begin == Clock::time_point{})
            m_begin = m_last;
    }
    void Reset() {
        const std::lock_guard lock(m_mutex);
        m_bytes = m_exchanges = 0;
        m_begin = {};
        // Silence is counted from here, so it can't be reported earlier than two seconds after a
        // reset.
        m_last = Clock::now();
    }
    bool IsSilent() const {
        const std::lock_guard lock(m_mutex);
        return Clock::now() - m_last > kSilence;
    }
    double GetBytes() const { return static_cast<double>(m_bytes); }
    double GetExchanges() const { return static_cast<double>(m_exchanges); }
    Clock::time_point GetBegin() const { return m_begin; }
    Clock::time_point GetLast() const {
        const std::lock_guard lock(m_mutex);
        return m_last;
    }

private:
    mutable std::mutex m_mutex;
    std::size_t m_bytes = 0, m_exchanges = 0;
    bool m_isAsking = false;
    Clock::time_point m_begin, m_last;
};

// Beside the server, so that it loses no time.
class OtherProgram {
public:
    OtherProgram(int port, const std::string& user) : m_socket(ConnectTo(port)) {
        Ask("LOGIN " + user + " secret");
    }
    ~OtherProgram() { close(m_socket); }

    // Blocks until the server has confirmed, so the change is made when this returns. The command
    // must be one that the server grants, since the loop ends only with "a OK" or a closed
    // connection.
    void Ask(const std::string& command) const {
        const std::string line = "a " + command + "\r\n";
        send(m_socket, line.data(), line.size(), MSG_NOSIGNAL);
        std::string reply;
        char buffer[4096];
        // Searches everything received so far, so a confirmation that is split over two reads is
        // found too.
        for (ssize_t length; reply.find("a OK") == reply.npos;) {
            if ((length = recv(m_socket, buffer, sizeof buffer, 0)) <= 0)
                throw std::runtime_error("the server has hung up: " + reply);
            reply.append(buffer, length);
        }
    }

private:
    const int m_socket;
};

class Mailbox {
public:
    Mailbox(const std::string& user, const std::string& settings) : m_server({.settings = settings}) {
        // The server is filled before the account exists, so the first sync finds all mails at
        // once.
        m_server.Fill(user, kCount, [](int i) { return SimpleMail("mail " + std::to_string(i)); });
        m_server.Admin({"mailbox", "create", "-u", user, "Old"});
        m_server.Admin({"copy", "-u", user, "Old", "mailbox", "INBOX", "all"});
        // Leaves 1,000 of the 50,000 mails in each folder unread.
        m_server.Admin({"flags", "add", "-u", user, "\\Seen", "mailbox", "*", "uid", "1:49000"});
        m_other.emplace(m_server.GetPort(), user);
        const std::string server = "127.0.0.1:" + std::to_string(m_line.GetPort());
        m_account.emplace(EMailDomainInfo{"", server, "127.0.0.1:1", "", "", ""}, user);
        // An hour in milliseconds, so that no regular look falls into a measurement.
        Services().EMailFolderSyncManager()->SetLookInterval(3'600'000);
        Services().EMailTextRequestQueue()->Stop(); // or all texts would come unasked, for hours
        // For each folder: wait until the server's list has brought it, ask for a sync, and wait
        // until the store marks it as complete. An id of 0 means that the folder isn't known yet.
        for (const char* folder : {"INBOX", "Old"}) {
            int id = 0;
            WaitFor([&] { return (id = FolderId(folder)) != 0; }, kPatience);
            Services().EMailFolderSyncManager()->CheckAndSyncFolder(id);
            WaitFor([&] { return Services().EMailDatabaseManager()->GetFolder(id)->syncAll != 0; },
                    kPatience);
        }
        // Only now, or the first sync would suffer the delay as well. 50 ms each way make the
        // round trip of 100 ms.
        m_line.Delay(kOneWay);
        WaitForSilence();
    }

    // Until the lists are told that the mail has a star. Without a look of its own the program learns it from
    // the server.
    void Star(benchmark::State& state, const std::string& folder, unsigned uid, bool looks) {
        const int folderId = FolderId(folder);
        // UID STORE works on the selected folder.
        m_other->Ask("SELECT " + folder);
        WaitForSilence();
        // Finds the store's own id for the mail with this UID; notifications name mails by that
        // id. The mail must have been synced, or `at(0)` throws.
        const auto place =
            Services().EMailDatabaseManager()->QueryEMailFolderLinkList(folderId, uid, uid + 1);
        const int mailId = place.at(0)->emailRecordId;
        const auto shown = Services().EMailInfoManager()->GetEMail(mailId);
        std::optional<Clock::time_point> told, lastWord;
        const auto heard =
            (*m_account)->UINotifyManager()->onEMailContentDbChange.Add([&](const auto& mailIds) {
                // Takes the first notice that names this mail while it already shows its star;
                // others, such as those about other mails, are passed over.
                if (told || !mailIds.contains(mailId) || !shown->IsStarred())
                    return;
                told = Clock::now();
                // Read at the same moment, because traffic that follows would move the last word.
                lastWord = m_traffic.GetLast();
            });
        // Last thing before the clock starts, so the bytes and exchanges belong to this change
        // alone.
        m_traffic.Reset();
        const auto start = Clock::now();
        m_other->Ask("UID STORE " + std::to_string(uid) + " +FLAGS (\\Flagged)");
        // In a folder about which the server doesn't speak up, the program has to go and look.
        if (looks)
            Services().EMailFolderSyncManager()->ReSyncFolder(folderId);
        if (!WaitFor([&] { return told.has_value(); }, 120'000))
            return state.SkipWithError("nobody was told");
        const auto milliseconds = [](Clock::duration time) {
            return std::chrono::duration<double, std::milli>(time).count();
        };
        // SetIterationTime takes seconds, hence the division.
        state.SetIterationTime(milliseconds(*told - start) / 1000);
        // Together with the next two, splits the whole time: until the program's first command,
        // from there to the last traffic, and from there to the notice. 40, 210 and 15 ms would
        // make 265. What the server sends unasked doesn't count as the first word, since OnReply
        // leaves m_begin alone.
        state.counters["until_first_word_ms"] = milliseconds(m_traffic.GetBegin() - start);
        state.counters["line_ms"] = milliseconds(*lastWord - m_traffic.GetBegin());
        state.counters["after_last_word_ms"] = milliseconds(*told - *lastWord);
        state.counters["exchanges"] = m_traffic.GetExchanges();
        state.counters["bytes"] = m_traffic.GetBytes();
    }

    void LookInVain(benchmark::State& state, const std::string& folder) {
        WaitForSilence();
        m_traffic.Reset();
        Services().EMailFolderSyncManager()->ReSyncFolder(FolderId(folder));
        WaitForSilence();
        state.counters["exchanges"] = m_traffic.GetExchanges();
        state.counters["bytes"] = m_traffic.GetBytes();
    }

private:
    CApplicationResource& Services() const { return *(*m_account)->AppRes(); }
    int FolderId(const std::string& name) const {
        for (const auto& folder : Services().EMailDatabaseManager()->GetFolderList())
            if (folder->m_folderName == name)
                return folder->recordid;
        return 0;
    }
    void WaitForSilence() {
        // Starts anew, so that a silence from before the call doesn't count and at least two
        // seconds pass. The counters read afterwards cover only what came since.
        m_traffic.Reset();
        WaitFor([&] { return m_traffic.IsSilent(); }, kPatience);
    }

    // The order of the members matters. Each needs the ones above it when it is built, and they go
    // in reverse: the account hangs up first, and m_traffic outlives the proxy whose callbacks
    // write to it.
    const Dovecot m_server;
    Traffic m_traffic;
    const Proxy m_proxy{m_server.GetPort(), [this](std::string& bytes) { m_traffic.OnReply(bytes); },
                        [this](std::string& bytes) { m_traffic.OnCommand(bytes); }};
    Line m_line{m_proxy.GetPort()};
    std::optional<OtherProgram> m_other;
    std::optional<ServerAccount> m_account;
};

// Chosen by the first argument. The second entry makes the server announce a short list of
// abilities without CONDSTORE.
const char* const kSettings[] = {"ssl = no",
                                 "ssl = no\nprotocol imap {\n imap_capability = IMAP4rev1 UIDPLUS IDLE\n}"};
const char* const kFolders[] = {"INBOX", "Old"}; // only of the first the server tells by itself
std::optional<Mailbox> g_mailboxes[2];

// Builds a mailbox at its first use and keeps it, as filling and syncing it takes far longer than
// the measurements.
Mailbox& MailboxOf(const benchmark::State& state) {
    const auto server = static_cast<std::size_t>(state.range(0));
    if (!g_mailboxes[server])
        g_mailboxes[server].emplace("person" + std::to_string(server) + "@example.org", kSettings[server]);
    return *g_mailboxes[server];
}

void StarElsewhere(benchmark::State& state) {
    Mailbox& mailbox = MailboxOf(state);
    // One iteration only, because a mail that already has its star would bring no further change.
    // Only for "Old", folder 1, is the program told to look.
    for (auto _ : state)
        mailbox.Star(state, kFolders[state.range(1)], 20'003, state.range(1) != 0);
}

void NothingNew(benchmark::State& state) {
    Mailbox& mailbox = MailboxOf(state);
    // The waits for silence are part of this benchmark's time, so its result lies in the counters
    // for exchanges and bytes.
    for (auto _ : state)
        mailbox.LookInVain(state, kFolders[state.range(1)]);
}

BENCHMARK(StarElsewhere)
    ->ArgNames({"listing", "folder"})
    ->Args({0, 0})
    ->Args({0, 1})
    ->Args({1, 0})
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK(NothingNew)
    ->ArgNames({"listing", "folder"})
    ->ArgsProduct({{0, 1}, {0, 1}})
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

TEST(Devices, Benchmarks) {
    benchmark::RunSpecifiedBenchmarks();
    // Done here and not left to the end of the process, when global objects are destroyed and what
    // the accounts need may be gone already.
    for (auto& mailbox : g_mailboxes)
        mailbox.reset();
}

} // namespace
