#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/PathManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/email/sync/folder/ServerFolderList.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "bench/support/Stopwatch.h"
#include "bench/sync/PlainRows.h"
#include "platform/mailwire/Solution.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/Postwerk/support/SyncedAccount.h"

#include <benchmark/benchmark.h>
#include <gtest/gtest.h>

#include <fstream>
#include <future>
#include <malloc.h>
#include <thread>

// The first synchronisation of inboxes with 5,000 and 50,000 mails from a Dovecot on this computer, beside
// its two halves: fetching the headers alone, and storing them alone, which in turn stands beside plain
// SQLite.
namespace {

using namespace Varnu;
using namespace Varnu::PluginNS;
using namespace std::chrono_literals;
using Lists = std::vector<CMiniComPointerT<IDllList>>;
using ZQ::Testing::WaitFor;

constexpr int kPatience = 900'000;

// 3,000 senders, conversations of three mails, and an attachment in each fifth.
std::string MakeMail(int i) {
    const auto id = [](int of) { return "<" + std::to_string(of * 7919 % 1'000'003) + ".list@example.org>"; };
    const std::string sender = std::to_string(i * 7 % 3000);
    std::string mail = "From: Sender " + sender + " <s" + sender +
                       "@example.org>\r\nTo: Team <team@example.org>\r\n" + "Subject: Plans for week " +
                       std::to_string(i / 3) +
                       "\r\nDate: Sat, 26 Dec 2026 10:00:00 +0100\r\nMessage-ID: " + id(i) + "\r\n" +
                       (i % 3 ? "References: " + id(i - i % 3) + "\r\n" : "") + "MIME-Version: 1.0\r\n";
    if (i % 5 != 0)
        return mail + "Content-Type: text/plain; charset=utf-8\r\n\r\ntext\r\n";
    return mail + "Content-Type: multipart/mixed; boundary=m\r\n\r\n--m\r\nContent-Type: "
                  "text/html\r\n\r\n<b>text</b>\r\n"
                  "--m\r\nContent-Type: application/pdf; name=report.pdf\r\n\r\nAAAA\r\n--m--\r\n";
}

std::string AddressFor(int mails) {
    return "bench" + std::to_string(mails) + "@example.org";
}

// Asks for every mail.
class Sink : public CBaseMiniComImplT<Sink, IFolderSyncPolicy> {
public:
    void DoFilter(const unsigned* uids, int count, IFolderSyncResponse* response) override {
        response->Answer(uids, count, nullptr, 0);
    }
    void DoWithHeaderList(IDllJsonData* mails) override {
        if (kept)
            mails->GetList(kept->emplace_back().Receive());
    }
    void OnSyncFinished(int) override { finished.set_value(); }
    void DoWithFlagList(IDllJsonData*) override {}
    bool IsContinue(IDllJsonData*) override { return true; }
    void DoWhenError(IDllErrorCode*) override { std::abort(); }

    Lists* kept = nullptr;
    std::promise<void> finished;
};

// An account that knows its folders and has no mail yet.
class NewAccount : public ServerAccount {
public:
    explicit NewAccount(int mails) : ServerAccount(Server(mails), AddressFor(mails)) {
        const auto list = std::make_shared<CServerFolderList>(GetContext());
        list->Sync([](const auto&) {});
        WaitFor([&] { return InboxId() != 0; });
        StoreAccount::Settle();
    }
    ~NewAccount() { GetContext()->Stop(); }

    int InboxId() const { return GetContext()->AppRes()->EMailFolderMapping()->GetFolderId(folder_inbox); }

    double Fetch(Lists* kept = nullptr) const {
        const CMiniComPointerT<Sink> sink(new Sink);
        sink->kept = kept;
        CMiniComPointerT<IEMailFolderSync> sync;
        IEMailOneSolution::Of(GetContext())->CreateSyncFolder("INBOX", sink.Get(), sync.Receive());
        const auto start = Clock::now();
        sync->Start();
        sink->finished.get_future().wait();
        return SecondsSince(start);
    }

private:
    static const Dovecot& Server(int mails) {
        static const Dovecot server;
        static std::set<int> filled;
        if (filled.insert(mails).second) {
            server.Fill(AddressFor(mails), mails, MakeMail);
            NewAccount(mails).Fetch(); // the server learns the mails' structures
        }
        return server;
    }
};

double StatusMB(const std::string& name) {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
        if (line.starts_with(name))
            return std::stod(line.substr(name.size())) / 1024;
    }
    return 0;
}

// Asks again and again from a thread of its own, and keeps the longest wait for the answer.
class Probe {
public:
    explicit Probe(std::function<void(std::function<void()>)> ask)
        : m_thread([this, ask](std::stop_token stop) {
            while (!stop.stop_requested()) {
                const auto answered = std::make_shared<std::promise<void>>();
                const auto start = Clock::now();
                ask([answered] { answered->set_value(); });
                for (auto answer = answered->get_future();
                     answer.wait_for(10ms) == std::future_status::timeout;) {
                    if (stop.stop_requested())
                        return;
                }
                m_longest = std::max(m_longest.load(), SecondsSince(start));
                std::this_thread::sleep_for(20ms);
            }
        }) {}

    double GetLongestMilliseconds() const { return m_longest * 1000; }

private:
    std::atomic<double> m_longest = 0;
    std::jthread m_thread;
};

void FirstSync(benchmark::State& state) {
    const NewAccount account(state.range(0));
    const auto services = account->AppRes();
    const int inbox = account.InboxId();
    malloc_trim(0);
    std::ofstream("/proc/self/clear_refs") << 5;
    const double memoryBefore = StatusMB("VmHWM:");

    const Probe ui([](const auto& answer) { UILoop::Post(answer); });
    const Probe draft([writer = services->EMailSyncToDbLoop()](const auto& answer) {
        EMailNS::CEMailDraftBean row;
        row.m_guid = "draft";
        writer->ASyncCreateOrUpdateEMailDraft(row, [answer](bool) { answer(); });
    });
    for (auto _ : state) {
        const auto start = Clock::now();
        double first = 0, all = 0;
        const auto notify = account->UINotifyManager();
        const auto stored = notify->onEMailFolderDbChanged.Add([&](const auto&) {
            if (first == 0 && services->EMailDatabaseManager()->GetFolder(inbox)->display_priority != 0)
                first = SecondsSince(start);
        });
        const auto ended =
            notify->onEMailInFolderSyncFinished.Add([&](int, int) { all = SecondsSince(start); });
        services->EMailFolderSyncManager()->Init();
        services->EMailFolderSyncManager()->SyncInbox();
        WaitFor([&] { return all > 0; }, kPatience);
        state.SetIterationTime(all);
        state.counters["first_batch_ms"] = first * 1000;
    }
    state.counters["peak_MB"] = StatusMB("VmHWM:") - memoryBefore;
    state.counters["ui_wait_ms"] = ui.GetLongestMilliseconds();
    state.counters["draft_wait_ms"] = draft.GetLongestMilliseconds();
    if (services->EMailDatabaseManager()->GetEMailLinkCountByFolder(inbox) != state.range(0))
        state.SkipWithError("mail is missing");
}

void FetchAlone(benchmark::State& state) {
    const NewAccount account(state.range(0));
    for (auto _ : state)
        state.SetIterationTime(account.Fetch());
}

// Through the writer and the listeners.
void StoreAlone(benchmark::State& state) {
    const NewAccount account(state.range(0));
    Lists lists;
    account.Fetch(&lists);
    double seconds = 0;
    for (auto _ : state) {
        const auto start = Clock::now();
        std::atomic<std::size_t> stored = 0;
        for (const auto& list : lists)
            account->AppRes()->EMailSyncToDbLoop()->AsyncEMailHeaderContent(
                account.InboxId(), list, [&](const auto&, bool) { ++stored; });
        WaitFor([&] { return stored == lists.size(); }, kPatience);
        StoreAccount::Settle();
        state.SetIterationTime(seconds = SecondsSince(start));
    }
    const std::filesystem::path file = account->AppRes()->PathManager()->GetFileInPrivateFolder("emails.db");
    account->Stop(); // so that its index is not written meanwhile
    const double plain = InsertSameRows(file);
    state.counters["us_a_mail"] = seconds * 1e6 / state.range(0);
    state.counters["batch_ms"] = seconds * 1000 / state.range(0) * 1000;
    state.counters["plain_sqlite_ms"] = plain * 1000;
    state.counters["times_plain"] = seconds / plain;
}

void Once(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(5'000)->Arg(50'000)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
}
BENCHMARK(FirstSync)->Apply(Once);
BENCHMARK(FetchAlone)->Apply(Once);
BENCHMARK(StoreAlone)->Apply(Once);

// The tests' environment gives them the surroundings of the running program.
TEST(Synchronisation, Benchmarks) {
    // An account synchronises nothing until a benchmark asks for it.
    CAccountServices::Table()[AccountService::EMailFolderSyncManager].steps[AccountStep::Connect] =
        [](auto&) {};
    benchmark::RunSpecifiedBenchmarks();
}

} // namespace
