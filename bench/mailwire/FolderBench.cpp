#include "bench/mailwire/SlowLine.h"
#include "bench/support/Stopwatch.h"
#include "platform/mailwire/net/Stream.h"
#include "tests/mailwire/client/FolderStore.h"
#include "tests/mailwire/client/TestServer.h"
#include "tests/mailwire/servers/Proxy.h"

#include <benchmark/benchmark.h>

#include <fstream>

// How long it takes until the flags, dates, headers and structures of a large folder are there as records,
// beside a plain socket that reads the same replies from the same server and looks at nothing. Then the
// same and more over a line with a round trip of 100 ms.

namespace {

constexpr int kCount = 10000;
constexpr const char* kUser = "bench";

std::string MakeRichMail(int i) {
    const std::string number = std::to_string(i);
    return "From: =?utf-8?Q?J=C3=BCrgen_M=C3=BCller?= <juergen." + number +
           "@example.org>\r\n"
           "To: Bob <bob@example.org>, \"Smith, Carol\" <carol@example.com>\r\nCc: team@example.org\r\n"
           "Subject: =?utf-8?B?UmU6IEJlc3ByZWNodW5nIMO8YmVyIA==?= number " +
           number +
           "\r\n"
           "Date: Sat, 26 Dec 2026 10:00:00 +0100\r\nMessage-ID: <" +
           number +
           "@example.org>\r\n"
           "References: <a" +
           number + "@example.org>\r\n <b" + number +
           "@example.org>\r\nMIME-Version: 1.0\r\n"
           "Content-Type: multipart/mixed; boundary=m\r\n\r\n--m\r\nContent-Type: multipart/alternative; "
           "boundary=a\r\n\r\n"
           "--a\r\nContent-Type: text/plain; charset=utf-8\r\n\r\ntext\r\n"
           "--a\r\nContent-Type: text/html; charset=utf-8\r\nContent-Transfer-Encoding: "
           "quoted-printable\r\n\r\n<b>text</b>\r\n"
           "--a--\r\n--m\r\nContent-Type: application/pdf; name=\"report.pdf\"\r\n"
           "Content-Disposition: attachment; filename=\"report.pdf\"\r\nContent-Transfer-Encoding: "
           "base64\r\n\r\nAAAA\r\n--m--\r\n";
}

const Dovecot& Server() {
    static const std::unique_ptr<Dovecot> server = [] {
        Dovecot::Options options;
        options.settings = "ssl = no";
        auto made = std::make_unique<Dovecot>(options);
        made->Fill(kUser, kCount, MakeRichMail);
        return made;
    }();
    return *server;
}

// Only the last bytes are looked at, where the server says that it is done.
std::size_t ReadUntilTag(Mailwire::Stream& stream, const std::string& tag) {
    constexpr std::size_t kLongestEnd = 2000;
    static char buffer[64 << 10];
    std::string tail = "\r\n";
    std::size_t total = 0;
    while (tail.find("\r\n" + tag + " OK") == std::string::npos) {
        const std::size_t length = stream.Read(buffer, sizeof buffer);
        total += length;
        tail.append(buffer + length - std::min(length, kLongestEnd), buffer + length);
        tail.erase(0, tail.size() - std::min(tail.size(), kLongestEnd));
    }
    return total;
}

const std::string kFetchHeaders =
    "UID FETCH 1:* (UID FLAGS INTERNALDATE BODYSTRUCTURE BODY.PEEK[HEADER.FIELDS "
    "(Message-ID Date From To Cc Bcc Reply-To Subject References In-Reply-To X-Zorvan-Guid)])";

// Signed in, with the inbox open.
class PlainClient {
public:
    PlainClient(int port, const std::string& user) : m_stream("127.0.0.1", port, m_wake) {
        char greeting[1000];
        m_stream.Read(greeting, sizeof greeting);
        Ask("LOGIN " + user + " secret");
        Ask("SELECT INBOX");
    }

    std::size_t Ask(const std::string& command) {
        const std::string line = "a " + command + "\r\n";
        m_stream.Write(line.data(), line.size());
        return ReadUntilTag(m_stream, "a");
    }

private:
    const Mailwire::Wake m_wake;
    Mailwire::Stream m_stream;
};

void PlainSocket(benchmark::State& state) {
    PlainClient client(Server().GetPort(), kUser);
    client.Ask(kFetchHeaders); // fills the server's cache
    std::size_t bytes = 0;
    for (auto _ : state)
        bytes += client.Ask(kFetchHeaders);
    state.SetBytesProcessed(static_cast<int64_t>(bytes));
}

// Asks for everything and keeps nothing.
class Sink : public CBaseMiniComImplT<Sink, IFolderSyncPolicy> {
public:
    explicit Sink(std::promise<int>& finished) : m_finished(finished) {}

    void DoFilter(const unsigned* uids, int count, IFolderSyncResponse* response) override {
        response->Answer(uids, count, nullptr, 0);
    }
    void DoWithHeaderList(IDllJsonData* mails) override { m_count += static_cast<int>(Items(mails).size()); }
    void OnSyncFinished(int) override { m_finished.set_value(m_count); }
    void DoWithFlagList(IDllJsonData*) override {}
    bool IsContinue(IDllJsonData*) override { return true; }
    void DoWhenError(IDllErrorCode*) override { std::abort(); }

private:
    std::promise<int>& m_finished;
    int m_count = 0;
};

// The process's largest size since the last call, in MB.
double TakePeak() {
    std::ifstream status("/proc/self/status");
    double peak = 0;
    for (std::string line; std::getline(status, line);) {
        if (line.starts_with("VmHWM:"))
            peak = std::stod(line.substr(6)) / 1024;
    }
    std::ofstream("/proc/self/clear_refs") << 5;
    return peak;
}

void Records(benchmark::State& state) {
    const auto client = MakeClient(Server(), kUser);
    Settings settings = SettingsFor(Server(), kUser);
    settings.imapAddress = "127.0.0.1:" + std::to_string(Server().GetPort());
    settings.tls = false;
    client->SetConfig(settings);
    client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); });
    TakePeak();
    const double before = TakePeak();
    for (auto _ : state) {
        std::promise<int> finished;
        CMiniComPointerT<IEMailFolderSync> sync;
        client->GetLib().CreateSyncFolder("INBOX", new Sink(finished), sync.Receive());
        sync->Start();
        if (finished.get_future().get() != kCount)
            state.SkipWithError("mail is missing");
    }
    state.counters["extra_MB"] = TakePeak() - before;
}

void Report(benchmark::State& state, double ours, double plain, double limit) {
    for (auto _ : state)
        state.SetIterationTime(ours);
    state.counters["plain_ms"] = plain * 1000;
    state.counters["times_plain"] = ours / plain;
    state.counters["at_most"] = limit;
}

double RoundTrip(const SlowLine& line) {
    PlainClient plain(line.GetPort(), kUser);
    return Seconds([&] { plain.Ask("NOOP"); });
}

void Require(bool holds) {
    if (!holds)
        throw std::runtime_error("the mail layer did not do what is measured");
}

void SyncInbox(MailClient& client, int count) {
    std::promise<int> finished;
    CMiniComPointerT<IEMailFolderSync> sync;
    client.GetLib().CreateSyncFolder("INBOX", new Sink(finished), sync.Receive());
    sync->Start();
    Require(finished.get_future().get() == count);
}

void CommandsUntilFirstBatch(benchmark::State& state) {
    Server().Fill("few", 50, MakeRichMail);
    std::atomic<long> commands = 0;
    const Proxy proxy(Server().GetPort(), nullptr,
                      [&](std::string& bytes) { commands += std::ranges::count(bytes, '\n'); });
    const SlowLine line(proxy.GetPort());
    const auto client = MakePlainClient(line.GetPort(), "few");
    for (auto _ : state) {
        client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); });
        SyncInbox(*client, 50);
    }
    state.counters["commands"] = static_cast<double>(commands);
    state.counters["at_most"] = 6;
}

// Both with their sign-in.
void FarHeaders(benchmark::State& state) {
    PlainClient(Server().GetPort(), kUser).Ask(kFetchHeaders);
    const SlowLine line(Server().GetPort());
    const double plain = Seconds([&] { PlainClient(line.GetPort(), kUser).Ask(kFetchHeaders); });
    Report(state, Seconds([&] { SyncInbox(*MakePlainClient(line.GetPort(), kUser), kCount); }), plain, 3);
}

// The plain socket has its folder open already; the layer still has to sign in for downloads.
void FarTexts(benchmark::State& state) {
    Server().Fill("texts", 50, MakeRichMail);
    const SlowLine line(Server().GetPort());
    PlainClient plain(line.GetPort(), "texts");
    const auto client = MakePlainClient(line.GetPort(), "texts");
    SyncInbox(*client, 50);
    const double ours = Seconds([&] {
        for (unsigned uid = 50; uid > 0; --uid)
            Require(client->Download("INBOX", uid, "1.2").bytes == "<b>text</b>");
    });
    Report(state, ours, Seconds([&] { plain.Ask("UID FETCH 1:50 (BODYSTRUCTURE BODY.PEEK[1.2])"); }), 5);
}

void FarTextDuringAttachment(benchmark::State& state) {
    Server().Fill("large", 2,
                  [](int i) { return MakeMail("mail", std::string(i == 0 ? 12 << 20 : 10, 'x')); });
    const SlowLine line(Server().GetPort(), 2.5e6);
    const double plain = RoundTrip(line);
    std::atomic<unsigned long> received = 0;
    const auto client = MakePlainClient(line.GetPort(), "large");
    auto file = client->StartDownload("INBOX", 1, "1", nullptr, new ProgressSum(received), true);
    Require(WaitUntil([&] { return received > 0; }));
    Report(state, Seconds([&] { Require(client->Download("INBOX", 2, "1").IsSuccess()); }), plain, 5);
    Require(file.get().IsSuccess());
}

// The slowest of the flags that are set for as long as ten folders are synchronised.
void FarFlagDuringSyncs(benchmark::State& state) {
    Server().Fill("busy", 1500, MakeRichMail);
    std::vector<std::string> folders;
    for (int i = 0; i < 10; ++i) {
        folders.push_back("Box" + std::to_string(i));
        Server().Admin({"mailbox", "create", "-u", "busy", folders.back()});
        Server().Admin({"copy", "-u", "busy", folders.back(), "mailbox", "INBOX", "all"});
    }
    const SlowLine line(Server().GetPort());
    const double plain = RoundTrip(line);
    const auto client = MakePlainClient(line.GetPort(), "busy");
    client->Ask([](auto& lib, auto* cb) { lib.ListFolder(cb); });
    std::vector<std::shared_ptr<FolderStore>> stores;
    std::vector<CMiniComPointerT<IEMailFolderSync>> syncs;
    for (const std::string& folder : folders)
        syncs.push_back(stores.emplace_back(FolderStore::Create())->Start(*client, folder.c_str()));
    double slowest = 0;
    for (unsigned uid = 1; !std::ranges::all_of(stores, &FolderStore::HasFinished); ++uid) {
        const auto flag = [&](auto& lib, auto* cb) { lib.DoEMailFlag("INBOX", &uid, 1, 1, 4, cb); };
        slowest = std::max(slowest, Seconds([&] { Require(client->Ask(flag).IsSuccess()); }));
        std::this_thread::sleep_for(std::chrono::milliseconds(330));
    }
    Report(state, slowest, plain, 5);
}

void Once(benchmark::internal::Benchmark* measured) {
    measured->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1);
}

BENCHMARK(CommandsUntilFirstBatch)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);
BENCHMARK(FarHeaders)->Apply(Once);
BENCHMARK(FarTexts)->Apply(Once);
BENCHMARK(FarTextDuringAttachment)->Apply(Once);
BENCHMARK(FarFlagDuringSyncs)->Apply(Once);
BENCHMARK(PlainSocket)->Unit(benchmark::kMillisecond)->UseRealTime()->MinTime(2);
BENCHMARK(Records)->Unit(benchmark::kMillisecond)->UseRealTime()->MinTime(2);

} // namespace
