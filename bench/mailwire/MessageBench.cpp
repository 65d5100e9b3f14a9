#include "platform/mailwire/mime/MailReading.h"
#include "platform/mailwire/send/OutgoingMail.h"

#include <benchmark/benchmark.h>

#include <glib.h>

#include <random>

// A mail with a large attachment, written and read, beside the bare encoding and decoding of its bytes.

namespace {

const std::string& Attachment() {
    static const std::string bytes = [] {
        std::mt19937 random(7);
        std::string made(14 << 20, '\0');
        for (char& byte : made)
            byte = static_cast<char>(random());
        return made;
    }();
    return bytes;
}

CMiniComPointerT<Mailwire::OutgoingMail> MakeMail() {
    const CMiniComPointerT<Mailwire::OutgoingMail> mail = new Mailwire::OutgoingMail;
    mail->AddAttachment("application/pdf", "report.pdf", Attachment().data(),
                        static_cast<int>(Attachment().size()));
    return mail;
}

void BareEncoding(benchmark::State& state) {
    for ([[maybe_unused]] auto _ : state)
        g_free(g_base64_encode(reinterpret_cast<const guchar*>(Attachment().data()), Attachment().size()));
}
BENCHMARK(BareEncoding)->Unit(benchmark::kMillisecond);

void WriteMessage(benchmark::State& state) {
    const auto mail = MakeMail();
    for ([[maybe_unused]] auto _ : state)
        benchmark::DoNotOptimize(mail->Compose());
}
BENCHMARK(WriteMessage)->Unit(benchmark::kMillisecond);

void BareDecoding(benchmark::State& state) {
    const std::string message = MakeMail()->Compose();
    gsize length = 0;
    for ([[maybe_unused]] auto _ : state)
        g_free(g_base64_decode(message.c_str(), &length));
}
BENCHMARK(BareDecoding)->Unit(benchmark::kMillisecond);

void ReadMessage(benchmark::State& state) {
    const std::string message = MakeMail()->Compose();
    for ([[maybe_unused]] auto _ : state)
        benchmark::DoNotOptimize(Mailwire::ReadMessage(message, true));
}
BENCHMARK(ReadMessage)->Unit(benchmark::kMillisecond);

} // namespace
