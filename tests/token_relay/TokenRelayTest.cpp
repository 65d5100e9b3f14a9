/*
 * Drives the relay over loopback sockets, with the test playing both the client and, in most
 * cases, the relay server. The fixture has a listening server, a free port and a new component for
 * each test; Start sets the remote address and the port before it starts the component, and
 * TearDown stops it within a time limit. For a CONNECT the relay answers the client itself, then
 * sends the server eight bytes that say where to go, and from there on carries bytes both ways.
 */
#include "kernel/Extcore.h"
#include "tests/mailwire/servers/Command.h"
#include "tests/mailwire/servers/Loopback.h"
#include "tests/mailwire/servers/WaitUntil.h"
#include "tests/sockets/HostNames.h"
#include "tests/sockets/NoDescriptors.h"
#include "tests/sockets/Peer.h"
#include "tests/support/Files.h"
#include "token_relay/ITokenPluginLib.h"

#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>

using namespace std::chrono_literals;
using namespace std::string_literals;

namespace {

// Comes before the relay server is reached, so a client hears it even when there is none.
const std::string kTunnelAnswer = "HTTP/1.1 200 Connection Established\r\n\r\n";

struct TokenRelay : testing::Test {
    static void SetUpTestSuite() { ASSERT_TRUE(GetExtcore()->LoadPlugin(PLUGIN)); }

    void TearDown() override {
        const auto begin = std::chrono::steady_clock::now();
        // Must also end what is still waiting, such as a look-up of kSilentHost.
        relay->Stop();
        relay.Reset();
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
    }

    void Start(const std::string& remote) {
        relay->SetRemote(remote.c_str());
        relay->SetLocalPort(port);
        relay->Start();
    }

    // A client's tunnel, seen from both ends.
    void Connect(Peer& client, Peer& remote) {
        Start(server.GetAddress());
        client.Connect(port);
        client.Say("CONNECT 1.2.3.4:443 HTTP/1.1\r\n\r\n");
        server.Accept(remote);
        EXPECT_EQ(client.Hear(kTunnelAnswer.size()), kTunnelAnswer);
        // The address, the port and the two bytes after them, taken off so that tests hear only
        // what was sent on.
        EXPECT_EQ(remote.Hear(8).size(), 8u);
    }

    // Listens from its construction on, so a connection of the relay can wait until the test calls
    // Accept.
    PeerPort server;
    const int port = FreePort();
    CMiniComPointerT<ITokenPluginLib> relay =
        ExtcoreNS::CreateComponent<ITokenPluginLib>("com.zorvan.gmail.token");
};

TEST_F(TokenRelay, CarriesWhatCurlFetches) {
    const int serverPort = FreePort();
    const Process relayServer({"python3", RELAY_SERVER, std::to_string(serverPort)});
    WaitForPort(serverPort, "");
    const int pagePort = FreePort();
    const Process pageServer(
        {"python3", "-m", "http.server", "--bind", "127.0.0.1", std::to_string(pagePort)});
    WaitForPort(pagePort, "");
    std::string page;
    // Each number tells where it stands (8, 9, 10, 12, 14 and so on), so a lost, doubled or
    // misplaced piece changes the page.
    while (page.size() < 5'000'000)
        page += std::to_string(page.size());
    std::ofstream("page.html", std::ios::binary) << page;

    Start("localhost:" + std::to_string(serverPort));
    const std::string proxy = "http://127.0.0.1:" + std::to_string(port);
    const std::string address = "http://127.0.0.1:" + std::to_string(pagePort) + "/page.html";
    std::filesystem::remove("fetched");
    // The empty --noproxy overrules a no_proxy in the environment, and --proxytunnel makes curl
    // send CONNECT for plain HTTP, too.
    RunCommand({"curl", "-sS", "--noproxy", "", "--proxytunnel", "-x", proxy, "-o", "fetched", address});
    EXPECT_TRUE(ReadFile("fetched") == page);
}

TEST_F(TokenRelay, TellsTheServerWhereToGoAndSendsTheRestAsItIs) {
    // The address comes in reverse and the port with its low byte first: 443 is 0x01BB and arrives
    // as BB 01, 8080 is 0x1F90 and arrives as 90 1F. Without a port CONNECT means 443 and Host
    // means 80. The head of a CONNECT stays with the relay, that of a GET travels on.
    const struct {
        std::string request;
        std::string answer; // at once
        std::string heard;  // by the relay server, after the address and before the tag
        std::string rest;
    } cases[] = {
        {"connect 1.2.3.4:443 HTTP/1.1\r\nHost: 5.6.7.8\r\n\r\nhello", kTunnelAnswer, "\xBB\x01", "hello"},
        {"CONNECT 1.2.3.4 HTTP/1.1\r\n\r\n", kTunnelAnswer, "\xBB\x01", ""},
        {"GET / HTTP/1.1\r\nA: b\r\nhost: 1.2.3.4\r\n\r\nbody", "", "\x50\0"s,
         "GET / HTTP/1.1\r\nA: b\r\nhost: 1.2.3.4\r\n\r\nbody"},
        {"GET / HTTP/1.1\r\nHost: 1.2.3.4:8080\r\n\r\n", "", "\x90\x1F",
         "GET / HTTP/1.1\r\nHost: 1.2.3.4:8080\r\n\r\n"},
    };
    Start(server.GetAddress());
    for (const auto& [request, answer, heard, rest] : cases) {
        Peer client(port), remote;
        client.Say(request);
        EXPECT_EQ(client.Hear(answer.size()), answer);
        server.Accept(remote);
        EXPECT_EQ(remote.Hear(6), "\x04\x03\x02\x01" + heard);
        EXPECT_EQ(remote.Hear(2), "\0\0"s);
        EXPECT_EQ(remote.Hear(rest.size()), rest);
        remote.Say("welcome");
        EXPECT_EQ(client.Hear(7), "welcome");
        client.Say("more");
        EXPECT_EQ(remote.Hear(4), "more");
        client.close();
        EXPECT_TRUE(remote.HearsEnd());
    }
}

TEST_F(TokenRelay, EndsConnectionsThatLeadNowhere) {
    Start(server.GetAddress());
    const std::string six = kIPv6Host, unknown = kUnknownHost;
    // 65979 is 65536 + 443 and would pass for 443 if cut to 16 bits. The IPv6 host has no address
    // that fits the four bytes, and the last request never ends its head.
    for (const std::string& request : {
             "GET / HTTP/1.1\r\nAccept: */*\r\n\r\n"s,
             "GET / HTTP/1.1\r\nHost:1.2.3.4\r\n\r\n"s,
             "GET / HTTP/1.1\r\nHost: 1.2.3.4:0\r\n\r\n"s,
             "CONNECT 1.2.3.4:65979 HTTP/1.1\r\n\r\n"s,
             "CONNECT 1.2.3.4:-1 HTTP/1.1\r\n\r\n"s,
             "CONNECT :443 HTTP/1.1\r\n\r\n"s,
             "GET / HTTP/1.1\r\nHost: " + six + "\r\n\r\n",
             "GET / HTTP/1.1\r\nHost: " + unknown + "\r\n\r\n",
             "GET /" + std::string(70'000, 'a'),
         }) {
        Peer client(port);
        client.Say(request);
        EXPECT_TRUE(client.HearsEnd()) << request.substr(0, 60);
    }
}

TEST_F(TokenRelay, EndsConnectionsWhenThereIsNoRelayServer) {
    for (const std::string& remote : {"127.0.0.1:" + std::to_string(FreePort()), "127.0.0.1"s, ""s}) {
        Start(remote);
        Peer client(port);
        client.Say("CONNECT 1.2.3.4:443 HTTP/1.1\r\n\r\n");
        EXPECT_EQ(client.HearAll(), kTunnelAnswer) << remote;
        // The framework calls TearDown again after the test, so the component that it dropped has
        // to be replaced.
        TearDown();
        relay = ExtcoreNS::CreateComponent<ITokenPluginLib>("com.zorvan.gmail.token");
    }
}

TEST_F(TokenRelay, DeliversAllThatCameBeforeTheServerEnded) {
    Peer client, remote;
    Connect(client, remote);
    std::string answer;
    while (answer.size() < 8'000'000)
        answer += std::to_string(answer.size());
    // On a thread of its own, since Say blocks once the buffers are full and only the client's
    // reading below empties them.
    std::jthread sender([&remote, &answer] {
        remote.Say(answer);
        remote.EndSaying();
        remote.HearAll();
    });
    client.Say("still talking");
    EXPECT_TRUE(client.HearAll() == answer);
}

TEST_F(TokenRelay, KeepsOnlyALittleForASlowClient) {
    Peer client, remote;
    Connect(client, remote);
    std::atomic<int> sent = 0; // MiB
    std::jthread sender([&remote, &sent] {
        const std::string block(1 << 20, 'x');
        for (remote.Say(block); remote; remote.Say(block))
            ++sent;
    });
    EXPECT_FALSE(WaitUntil([&sent] { return sent > 100; }, 300ms)); // the system's own buffers take some, too
    // Ends the sender: once the relay drops the connection Say fails and the loop stops. Otherwise
    // the join would wait until the Peer gives up.
    client.close();
}

TEST_F(TokenRelay, StopsInEveryState) {
    Start(server.GetAddress());
    Peer silent(port), halfHead(port), lookingUp(port), transferring(port), remote;
    halfHead.Say("CONNECT 1.2.3.4");
    lookingUp.Say("CONNECT "s + kSilentHost + ":443 HTTP/1.1\r\n\r\n");
    EXPECT_EQ(lookingUp.Hear(kTunnelAnswer.size()), kTunnelAnswer);
    transferring.Say("CONNECT 1.2.3.4:443 HTTP/1.1\r\n\r\n");
    server.Accept(remote);
    remote.Say(std::string(100'000, 'x'));
    relay->Stop();
    relay->Stop();
}

TEST_F(TokenRelay, AcceptsAgainAfterItRanOutOfDescriptors) {
    Start(server.GetAddress());
    boost::asio::io_context io;
    // Opened while descriptors can still be had. Connecting needs no new one, and the kernel
    // completes it without the relay's accept.
    boost::asio::ip::tcp::socket client(io, boost::asio::ip::tcp::v4());
    {
        const NoDescriptors noDescriptors;
        client.connect({boost::asio::ip::address_v4::loopback(), static_cast<unsigned short>(port)});
        std::this_thread::sleep_for(20ms); // for the first attempt, which fails
    }
    Peer peer;
    peer.socket() = std::move(client);
    peer.Say("CONNECT 1.2.3.4:443 HTTP/1.1\r\n\r\n");
    EXPECT_EQ(peer.Hear(kTunnelAnswer.size()), kTunnelAnswer);
}

TEST_F(TokenRelay, NeedsAFreePortAndServesAgainAfterAStop) {
    Start(server.GetAddress());
    const auto second = ExtcoreNS::CreateComponent<ITokenPluginLib>("com.zorvan.gmail.token");
    second->SetLocalPort(port);
    EXPECT_THROW(second->Start(), std::exception);
    relay->Stop();
    // The remote and the port are not set again, so they have to outlast Stop.
    relay->Start();
    Peer client(port);
    client.Say("CONNECT 1.2.3.4:443 HTTP/1.1\r\n\r\n");
    EXPECT_EQ(client.Hear(kTunnelAnswer.size()), kTunnelAnswer);
}

} // namespace
