#include "SockLink/ISafeClientLib.h"
#include "kernel/Extcore.h"
#include "tests/sockets/HostNames.h"
#include "tests/sockets/Peer.h"
#include "tests/sockets/Told.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <thread>

using namespace std::chrono_literals;
using namespace std::string_literals;

namespace {

const std::string kConnected = "\xEB";
const std::string kFailed = "\xEC\0\0\0\0"s;

class Router : public CBaseMiniComImplT<Router, IPacketRouter> {
public:
    void OnPacket(const char* data, int length) override {
        const std::string packet(data, length);
        if (react)
            react(packet);
        packets.Add(packet);
    }

    Told<std::string> packets;
    std::function<void(const std::string&)> react;
};

std::string MakeHead(std::int32_t length) {
    return {reinterpret_cast<const char*>(&length), sizeof length};
}
std::string MakeFrame(const std::string& body) {
    return MakeHead(static_cast<std::int32_t>(body.size())) + body;
}

struct SockLink : testing::Test {
    SockLink() { client->SetPacketRouter(router.Get()); }

    void TearDown() override {
        const auto begin = std::chrono::steady_clock::now();
        if (client)
            client->Stop();
        client.Reset();
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
    }

    void Send(const std::string& frame) { client->Send(frame.data(), static_cast<int>(frame.size())); }

    void Connect(Peer& peer) {
        EXPECT_TRUE(client->Create(0, 0));
        client->Start();
        client->Connect(port.GetAddress().c_str());
        port.Accept(peer);
        EXPECT_EQ(router->packets.Next(), kConnected);
    }

    PeerPort port;
    CMiniComPointerT<Router> router = new Router;
    CMiniComPointerT<ISafeClientLib> client =
        ExtcoreNS::CreateComponent<ISafeClientLib>("com.zorvan.socklink");
};

TEST_F(SockLink, CarriesEveryFrameWholeAndInOrder) {
    std::mt19937 random(1);
    std::vector<std::string> bodies{"a", std::string(4096, 'b'), ""};
    for (int i = 0; i < 2000; ++i)
        bodies.push_back(std::to_string(i) + std::string(random() % 4000, 'c'));
    Peer peer;
    Connect(peer);
    std::jthread echo([&] { // in pieces that end anywhere
        std::string waiting;
        for (const std::string& body : bodies) {
            waiting += peer.Hear(body.size() + 4);
            const std::size_t cut = random() % waiting.size();
            peer.Say(waiting.substr(0, cut));
            waiting.erase(0, cut);
        }
        peer.Say(waiting);
    });
    for (const std::string& body : bodies)
        Send(MakeFrame(body));
    for (const std::string& body : bodies)
        if (!body.empty()) {
            ASSERT_EQ(router->packets.Next(), body);
        }
}

TEST_F(SockLink, TellsOnceThatAConnectionBrokeAndCanMakeAnother) {
    const std::string cases[] = {"", MakeHead(10).substr(0, 3), MakeHead(10) + "123456789",
                                 MakeHead(4097) + std::string(4097, 'x'), MakeHead(-1)};
    for (const std::string& said : cases) {
        Peer peer;
        Connect(peer);
        EXPECT_FALSE(client->Create(0, 0)) << "it is open";
        peer.Say(MakeFrame("hello") + said);
        peer.EndSaying();
        EXPECT_EQ(router->packets.Next(), "hello");
        EXPECT_EQ(router->packets.Next(), kFailed);
        EXPECT_TRUE(peer.HearsEnd());
    }
}

TEST_F(SockLink, TellsWhenItCantConnect) {
    client->Start();
    client->Connect(port.GetAddress().c_str()); // without Create
    EXPECT_EQ(router->packets.Next(), kFailed);
    for (const std::string& address :
         {kUnknownHost + ":80"s, kIPv6Host + ":80"s, "127.0.0.1:1"s, "127.0.0.1:"s}) {
        EXPECT_TRUE(client->Create(0, 0)) << address;
        client->Connect(address.c_str());
        EXPECT_EQ(router->packets.Next(), kFailed) << address;
    }
    EXPECT_FALSE(client->Create(0x01020304, 0)) << "no address of this machine";
    EXPECT_TRUE(client->Create(0x7F000001, 0));
}

TEST_F(SockLink, TriesEachAddressOfAHost) {
    EXPECT_TRUE(client->Create(0, 0));
    client->Start();
    client->Connect((kTwoAddresses + ":"s + std::to_string(port.GetPort())).c_str());
    Peer peer;
    port.Accept(peer);
    peer.Say(MakeFrame("hello"));
    EXPECT_EQ(router->packets.Next(), kConnected);
    EXPECT_EQ(router->packets.Next(), "hello");
}

TEST_F(SockLink, UsesItsOwnPortWhenTheAddressHasNone) {
    using boost::asio::ip::tcp;
    boost::asio::io_context io;
    tcp::acceptor usual(io, {boost::asio::ip::make_address("127.0.0.91"), 9100});
    EXPECT_TRUE(client->Create(0, 0));
    client->Start();
    client->Connect("127.0.0.91");
    EXPECT_EQ(router->packets.Next(), kConnected);
}

TEST_F(SockLink, DropsFramesThatCantBeSentAndTellsIt) {
    Send(MakeFrame("nobody listens"));
    EXPECT_TRUE(client->Create(0, 0));
    Send(MakeFrame("too early"));
    client->Start();
    EXPECT_EQ(router->packets.Next(), kFailed);
    client->Connect(port.GetAddress().c_str());
    Peer peer;
    port.Accept(peer);
    EXPECT_EQ(router->packets.Next(), kConnected);
    for (const std::string& frame : {""s, "abc"s, MakeHead(3) + "ab", MakeHead(1) + "ab"}) {
        Send(frame);
        EXPECT_EQ(router->packets.Next(), kFailed);
    }
    Send(MakeFrame("fine"));
    EXPECT_EQ(peer.Hear(8), MakeFrame("fine"));
}

TEST_F(SockLink, StopsWhileLookingUpAndWhileConnecting) {
    boost::asio::io_context io;
    boost::asio::ip::tcp::acceptor full(io, {boost::asio::ip::address_v4::loopback(), 0});
    full.listen(0);
    const int fullPort = full.local_endpoint().port();
    const Peer first(fullPort); // the next ones wait
    for (const std::string& host : {kSilentHost + ":80"s, "127.0.0.1:" + std::to_string(fullPort)}) {
        EXPECT_TRUE(client->Create(0, 0));
        client->Start();
        client->Connect(host.c_str());
        EXPECT_FALSE(router->packets.Next(50ms));
        const auto begin = std::chrono::steady_clock::now();
        client->Stop();
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
        EXPECT_EQ(router->packets.Next(), kFailed);
    }
    EXPECT_TRUE(client->Create(0, 0)) << "and can start again";
}

TEST_F(SockLink, StopsThoughTheRouterConnectsAgain) {
    router->react = [this](const std::string& packet) {
        if (packet == kFailed && client->Create(0, 0))
            client->Connect(port.GetAddress().c_str());
    };
    Peer first, second;
    Connect(first);
    first.close();
    port.Accept(second);
    EXPECT_EQ(router->packets.Next(), kFailed);
    EXPECT_EQ(router->packets.Next(), kConnected);
}

TEST_F(SockLink, CanBeFreedByItsRouterAndWithoutAStop) {
    router->react = [this](const std::string& packet) {
        if (packet == "free")
            client.Reset();
    };
    Peer peer;
    Connect(peer);
    peer.Say(MakeFrame("free") + MakeFrame("not told"));
    EXPECT_EQ(router->packets.Next(), "free");
    EXPECT_TRUE(peer.HearsEnd());
    EXPECT_FALSE(router->packets.Next(0ms));

    client = ExtcoreNS::CreateComponent<ISafeClientLib>("com.zorvan.socklink");
    client->SetPacketRouter(router.Get());
    Peer other;
    Connect(other);
    client.Reset();
    EXPECT_TRUE(other.HearsEnd());
}

} // namespace
