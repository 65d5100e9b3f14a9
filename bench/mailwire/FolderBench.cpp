#include "platform/mailwire/net/Stream.h"
#include "tests/mailwire/client/TestServer.h"

#include <benchmark/benchmark.h>

#include <fstream>

// How long it takes until the flags, dates, headers and structures of a large folder are there as records,
// beside a plain socket that reads the same replies from the same server and looks at nothing.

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
    std::string tail;
    std::size_t total = 0;
    while (tail.find("\r\n" + tag + " OK") == std::string::npos) {
        const std::size_t length = stream.Read(buffer, sizeof buffer);
        total += length;
        tail.append(buffer + length - std::min(length, kLongestEnd), buffer + length);
        tail.erase(0, tail.size() - std::min(tail.size(), kLongestEnd));
    }
    return total;
}

void PlainSocket(benchmark::State& state) {
    const Mailwire::Wake wake;
    Mailwire::Stream stream("127.0.0.1", Server().GetPort(), wake);
    const auto ask = [&](const std::string& tag, const std::string& command) {
        const std::string line = tag + " " + command + "\r\n";
        stream.Write(line.data(), line.size());
        return ReadUntilTag(stream, tag);
    };
    ask("a", std::string("LOGIN ") + kUser + " secret");
    ask("b", "SELECT INBOX");
    const std::string fetch = "UID FETCH 1:* (UID FLAGS INTERNALDATE BODYSTRUCTURE BODY.PEEK[HEADER.FIELDS "
                              "(Message-ID Date From To Cc Bcc "
                              "Reply-To Subject References X-Zorvan-Guid)])";
    ask("c", fetch); // fills the server's cache
    std::size_t bytes = 0;
    for (auto _ : state)
        bytes += ask("d", fetch);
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

BENCHMARK(PlainSocket)->Unit(benchmark::kMillisecond)->UseRealTime()->MinTime(2);
BENCHMARK(Records)->Unit(benchmark::kMillisecond)->UseRealTime()->MinTime(2);

} // namespace
