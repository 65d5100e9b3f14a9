#include "Ferrykit/ISimpleFileClient.h"
#include "kernel/Extcore.h"
#include "tests/mailwire/servers/Command.h"
#include "tests/mailwire/servers/Loopback.h"
#include "tests/sockets/Clock.h"
#include "tests/sockets/HostNames.h"
#include "tests/sockets/Peer.h"
#include "tests/sockets/Told.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <future>

using namespace std::chrono_literals;
using namespace std::string_literals;

namespace {

class Callback : public CBaseMiniComImplT<Callback, IFileClientCallback> {
public:
    void OnError(int code) override { told.Add("error " + std::to_string(code)); }
    void OnFinish(const char* data, int length) override { told.Add("finish " + std::string(data, length)); }
    void OnProgress(unsigned total, unsigned done) override {
        parts = total;
        partsDone = done;
        if (onProgress)
            onProgress();
    }

    Told<std::string> told;
    std::atomic<unsigned> parts = 0;
    std::atomic<unsigned> partsDone = 0;
    std::function<void()> onProgress;
};

struct Ferrykit : testing::Test {
    void TearDown() override {
        const auto begin = std::chrono::steady_clock::now();
        if (client)
            client->Stop();
        client.Reset();
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
        EXPECT_FALSE(callback->told.Next(0ms)) << "one outcome for each transfer";
    }

    int Upload(const std::string& address, const std::string& key, const std::string& content) {
        return client->Upload(address.c_str(), key.c_str(), "Ämilie", content.data(),
                              static_cast<int>(content.size()), callback.Get());
    }
    int UploadBatch(const std::string& address, const std::vector<std::string>& files) {
        const CMiniComPointerT<IFileBatchInfo> batch = client->CreateBatchInfo();
        for (const std::string& file : files)
            batch->AddFile(file.substr(0, 5).c_str(), file.data(), static_cast<int>(file.size()));
        return client->UploadBatch(address.c_str(), "Ämilie", batch.Get(), callback.Get());
    }
    int Download(const std::string& address, const std::string& key) {
        return client->Download(address.c_str(), key.c_str(), "Ämilie", callback.Get());
    }
    // Everything that was asked for before has begun when this returns.
    void WaitForWorker() {
        const CMiniComPointerT<Callback> other = new Callback;
        client->Download("127.0.0.1:1", "", "", other.Get());
        EXPECT_EQ(other->told.Next(), "error 1");
    }

    PeerPort port;
    CMiniComPointerT<Callback> callback = new Callback;
    CMiniComPointerT<ISimpleFileClient> client =
        ExtcoreNS::CreateComponent<ISimpleFileClient>("com.varnu.fileclient");
};

std::string MakeContent(const std::string& name, std::size_t size) {
    std::string content = name;
    while (content.size() < size)
        content += static_cast<char>(content.size() * 31 >> 3);
    return content;
}

std::string MakeFrame(char type, const std::string& body) {
    const std::uint32_t length = static_cast<std::uint32_t>(body.size() + 1);
    return std::string(reinterpret_cast<const char*>(&length), 4) + type + body;
}

std::string HearFrame(Peer& peer) {
    const std::string head = peer.Hear(4);
    return head.size() < 4 ? "" : peer.Hear(*reinterpret_cast<const std::uint32_t*>(head.data()));
}

const std::string kHeaderAck = MakeFrame(5, "\x0A\0\x12\0\x18\0"s);
std::string MakePartAck(char index) {
    return MakeFrame(4, "\x0A\0\x10"s + index);
}

TEST_F(Ferrykit, ExchangesFilesWithAServerInAnotherLanguage) {
    const int serverPort = FreePort();
    const Process server({"python3", FILE_SERVER, std::to_string(serverPort)});
    WaitForPort(serverPort, "");
    const std::string address = "127.0.0.1:" + std::to_string(serverPort);
    client->Start();

    const std::string files[] = {MakeContent("one  ", 4096), MakeContent("two  ", 4097),
                                 MakeContent("three", 1'000'000)};
    for (const std::string& file : files) {
        EXPECT_GT(Upload(address, file.substr(0, 5), file), 0);
        EXPECT_EQ(callback->told.Next(), "finish ");
    }
    EXPECT_EQ(callback->partsDone, 245u);
    Upload(address, "one  ", "the server has it");
    EXPECT_EQ(callback->told.Next(), "finish ");

    const std::vector<std::string> batch = {MakeContent("four ", 9000), "five ", "six  \0x"s};
    EXPECT_GT(UploadBatch(address, batch), 0);
    EXPECT_EQ(callback->told.Next(), "finish ");
    EXPECT_EQ(callback->partsDone, 3u);

    for (const std::string& file : {files[0], files[1], files[2], batch[0], batch[1], batch[2]}) {
        Download(address, file.substr(0, 5));
        EXPECT_TRUE(callback->told.Next() == "finish " + file) << file.substr(0, 5);
    }
}

TEST_F(Ferrykit, SendsAFewPartsAhead) {
    client->Start();
    Upload(port.GetAddress(), "", MakeContent("", 12 * 4096));
    Peer server;
    port.Accept(server);
    EXPECT_EQ(HearFrame(server), "\x03\x0A\x07\xC3\x84milie\x20\0\x2A\x03jpg\x3A\0\x48\x0C"s)
        << "no empty key";
    server.Say(kHeaderAck);
    const auto hearPart = [&server] { return int(HearFrame(server)[4]); }; // after the type and an empty key
    for (int part = 0; part < 4; ++part)
        EXPECT_EQ(hearPart(), part);
    server.Say(MakePartAck(0) + MakePartAck(1));
    EXPECT_EQ(hearPart(), 4);
    EXPECT_EQ(hearPart(), 5);
    WaitForWorker();
    EXPECT_EQ(server.rdbuf()->in_avail() + server.socket().available(), 0u);
    server.Say(MakePartAck(10) + MakePartAck(11) + MakePartAck(11));
    EXPECT_EQ(callback->told.Next(), "finish ");
    EXPECT_EQ(callback->partsDone, 12u);
    SkipTime(200s);
}

TEST_F(Ferrykit, GivesEveryAnswerOneOutcome) {
    enum Kind { Single, Batch, File };
    const struct {
        Kind kind;
        std::string answer;
        std::string outcome;
    } cases[] = {
        {Single, "", "error 3"},
        {Single, kHeaderAck.substr(0, 8), "error 3"},
        {Single, "\0\0\0\0\x05"s, "error 16"},
        {Single, MakeFrame(2, ""), "error 16"},
        {Single, MakeFrame(1, "whatever"), "finish "},
        {Single, MakeFrame(5, "\x0A\0\x12\0\x18\x01"s) + "more", "finish "},
        {Single, MakeFrame(5, "\x0A\0\x18\x01"s), "error 19"}, // lacks a field
        {Single, MakeFrame(5, "\x0A\x7F"), "error 19"},        // ends within a field
        {Single, MakeFrame(4, ""), "error 19"},
        {Batch, MakeFrame(1, ""), "error 16"},
        {Batch, MakeFrame(16, "\x0A\0\x10\x01"s), "finish "},
        {Batch, MakeFrame(17, "\x0A\0"s), "error 19"},
        {File, MakeFrame(4, "\x0A\x02hi"), "error 16"},
        {File, MakeFrame(3, "\x10\x01"), "error 16"},
        {File, MakeFrame(3, "\x0A\x02hi"), "finish hi"},
        {File, MakeFrame(3, "\x0A\0"s), "finish "},
        {File, "\x05\0\0\x7F\x03\x0A\x02hi"s, "finish hi"}, // the length's last byte doesn't count
        {File, MakeFrame(3, "\x0A\x7Fhi"), "error 16"},
        {File, "\xFF\xFF\xFF\0\x03"s, "error 3"},
    };
    client->Start();
    for (const auto& [kind, answer, outcome] : cases) {
        const std::string address = port.GetAddress();
        kind == Single  ? Upload(address, "key", "x")
        : kind == Batch ? UploadBatch(address, {"x"})
                        : Download(address, "key");
        Peer server;
        port.Accept(server);
        EXPECT_NE(HearFrame(server), "");
        server.Say(answer);
        server.EndSaying();
        EXPECT_EQ(callback->told.Next(), outcome) << testing::PrintToString(answer);
        EXPECT_TRUE(server.HearsEnd());
    }
}

TEST_F(Ferrykit, TellsHowFarADownloadIs) {
    client->Start();
    Download(port.GetAddress(), "key");
    Peer server;
    port.Accept(server);
    const std::string answer = MakeFrame(3, "\x0A\x06"
                                            "abcdef");
    Told<unsigned> progress;
    callback->onProgress = [&] { progress.Add(callback->partsDone); };
    server.Say(answer.substr(0, 7));
    EXPECT_EQ(progress.Next(), 2u);
    EXPECT_EQ(callback->parts, 8u);
    server.Say(answer.substr(7, 3));
    EXPECT_EQ(progress.Next(), 5u);
    server.Say(answer.substr(10));
    EXPECT_EQ(callback->told.Next(), "finish abcdef");
}

TEST_F(Ferrykit, StartsNothingWithoutAnAddressOrABatch) {
    EXPECT_EQ(Upload("127.0.0.1", "key", "x"), 0);
    EXPECT_EQ(client->UploadBatch("127.0.0.1:1", "", nullptr, callback.Get()), 0);
    EXPECT_EQ(Upload("127.0.0.1:1", "key", "x"), 1); // waits for Start
    EXPECT_EQ(Download(kUnknownHost + ":80"s, "key"), 2);
    EXPECT_EQ(UploadBatch("127.0.0.1:1", {"x"}), 3);
    client->Start();
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(callback->told.Next(), "error 1");
    client->Stop();
    client->Start();
    EXPECT_EQ(Download("127.0.0.1:1", "key"), 4);
    EXPECT_FALSE(callback->told.Next(50ms)) << "stopped for good";
}

TEST_F(Ferrykit, KeepsTheCallbackOfATransferThatHasYetToBegin) {
    struct Outcome : Callback {
        explicit Outcome(std::promise<int>& code) : code(code) {}
        void OnError(int error) override { code.set_value(error); }
        std::promise<int>& code;
    };
    std::promise<int> download, upload;
    client->Download("127.0.0.1:1", "", "", CMiniComPointerT<Callback>(new Outcome(download)).Get());
    client->Upload("127.0.0.1:1", "", "", "x", 1, CMiniComPointerT<Callback>(new Outcome(upload)).Get());
    client->Start();
    EXPECT_EQ(download.get_future().get(), 1);
    EXPECT_EQ(upload.get_future().get(), 1);
}

TEST_F(Ferrykit, GivesUpOnASilentServer) {
    client->Start();
    const struct {
        std::function<int()> begin;
        std::string said;
        std::chrono::seconds limit;
    } cases[] = {
        {[this] { return Upload(port.GetAddress(), "key", "x"); }, "", 160s},
        {[this] { return Upload(port.GetAddress(), "key", "x"); }, kHeaderAck.substr(0, 7), 160s},
        {[this] { return UploadBatch(port.GetAddress(), {}); }, "", 160s},
        {[this] { return Download(port.GetAddress(), "key"); }, "", 30s},
        {[this] { return Download(port.GetAddress(), "key"); }, "abc", 30s},
    };
    for (const auto& [begin, said, limit] : cases) {
        begin();
        Peer server;
        port.Accept(server);
        server.Say(said);
        WaitForWorker();
        SkipTime(limit - 15s); // the machine's own time goes on as well
        EXPECT_FALSE(callback->told.Next(20ms));
        SkipTime(16s);
        EXPECT_EQ(callback->told.Next(), "error 18");
    }
    Upload(kSilentHost + ":80"s, "key", "x");
    WaitForWorker();
    SkipTime(31s);
    EXPECT_EQ(callback->told.Next(), "error 17");
}

TEST_F(Ferrykit, CancelsATransferAndNoOther) {
    client->Start();
    const int cancelled = Upload(port.GetAddress(), "key", MakeContent("", 3 * 4096));
    Peer server, otherServer;
    port.Accept(server);
    const int other = Download(port.GetAddress(), "key");
    port.Accept(otherServer);
    EXPECT_NE(HearFrame(server), "");
    callback->onProgress = [&] { client->CancelUpload(cancelled); };
    client->CancelDownload(cancelled);
    client->CancelUpload(other);
    server.Say(kHeaderAck + MakePartAck(0) + MakePartAck(2)); // the last one comes too late
    server.HearAll();
    EXPECT_EQ(callback->partsDone, 1u);
    otherServer.Say(MakeFrame(3, "\x0A\x02hi"));
    EXPECT_EQ(callback->told.Next(), "finish hi");
    SkipTime(161s);
    EXPECT_EQ(callback->told.Next(), "error 18") << "this much is told of a cancelled one";
}

TEST_F(Ferrykit, CanBeFreedByACallbackAndWhileItWorks) {
    client->Start();
    Upload(port.GetAddress(), "key", MakeContent("", 3 * 4096));
    Download(kSilentHost + ":80"s, "key");
    Peer server;
    port.Accept(server);
    std::promise<void> freed;
    callback->onProgress = [&] {
        client.Reset();
        freed.set_value();
    };
    server.Say(kHeaderAck + MakePartAck(0) + MakePartAck(2));
    freed.get_future().wait();
    server.HearAll();
    EXPECT_EQ(callback->partsDone, 1u);
}

} // namespace
