/*
 * Times a large mail on its way out through the account's send loop and, in the same iteration,
 * through curl, and reports the means and their ratio. A first mail goes out untimed, and the copy
 * that arrives is what curl uploads later. The benchmark's lambda uses the fixture and the test's
 * locals by reference, so it is registered and run before the test body ends.
 */
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "bench/support/Stopwatch.h"
#include "tests/Postwerk/send/Sender.h"

#include <benchmark/benchmark.h>

#include <filesystem>
#include <random>

using namespace Varnu;

namespace {

// A mail with a file of 20 MB, beside curl with the same bytes. Also the longest pause of the UI thread
// meanwhile.
TEST_F(SenderTest, LargeFile) {
    const std::filesystem::path home = std::getenv("HOME");
    std::string content(20'000'000, '\0');
    std::ranges::generate(content, std::minstd_rand());
    FileContentHelper::Save(home / "large.bin", content);
    SignIn();
    const auto send = [&](const std::string& to, double& longestPause) {
        const auto draft = Write({to}, "Large");
        draft->SetAttachmentList({Drafts::File(home / "large.bin", "1")});
        auto lastLook = Clock::now();
        Start(draft);
        ZQ::Testing::WaitFor([&] {
            // std::exchange hands back the previous look and stores the present one, so the
            // difference is the gap between two checks. The maximum carries over between sends
            // that pass the same variable.
            longestPause = std::max(longestPause, MillisecondsSince(std::exchange(lastLook, Clock::now())));
            return !Services().EMailSendLoop()->IsSending(draft->GetEMailId());
        });
    };
    double unused = 0;
    send("bob@example.org", unused);
    FileContentHelper::Save(home / "large.eml", WaitForMail("bob@example.org"));
    // Gives each line exactly one carriage return at its end, whether the saved copy had none or
    // several.
    RunCommand({"sed", "-i", "s/\\r*$/\\r/", home / "large.eml"});

    benchmark::RegisterBenchmark(
        "Send20MB",
        [&](benchmark::State& state) {
            double ours = 0, plain = 0, longestPause = 0;
            for (auto _ : state) {
                auto start = Clock::now();
                RunCommand({"curl", "-s", "--cacert", Dovecot::GetTrustFile(), "-u", me + ":secret",
                            "--mail-from", me, "--mail-rcpt", "nobody@elsewhere.example", "-T",
                            home / "large.eml", "smtps://localhost:" + std::to_string(smtp.GetTlsPort())});
                plain += MillisecondsSince(start);
                start = Clock::now();
                send("nobody@elsewhere.example", longestPause);
                ours += MillisecondsSince(start);
            }
            // The ratio needs no division by the iterations, as both sums cover the same ones.
            state.counters = {{"ours_ms", ours / state.iterations()},
                              {"curl_ms", plain / state.iterations()},
                              {"ratio", ours / plain},
                              {"ui_pause_ms", longestPause}};
        })
        ->Iterations(5)
        ->Unit(benchmark::kMillisecond);
    benchmark::RunSpecifiedBenchmarks();
}

} // namespace
