#include "platform/viewkit/Testing.h"
#include "tests/ViewkitBrowser/Browser.h"

#include <gmock/gmock.h>

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <thread>
#include <vector>

using testing::StartsWith;

namespace {

// Writes down the first line of whatever connects, and hangs up.
class Proxy {
public:
    Proxy() {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        bind(m_socket, reinterpret_cast<sockaddr*>(&address), size);
        listen(m_socket, 8);
        getsockname(m_socket, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
    }
    ~Proxy() {
        shutdown(m_socket, SHUT_RDWR);
        m_thread.join();
        close(m_socket);
    }

    std::atomic<int> connects{0};
    int port = 0;

private:
    // The browser also opens connections that it may never use: none may hold up the others.
    void Run() {
        std::vector<pollfd> sockets{{m_socket, POLLIN, 0}};
        while (poll(sockets.data(), sockets.size(), -1) > 0) {
            const bool knocks = sockets.front().revents;
            std::erase_if(sockets, [this](const pollfd& client) {
                return client.fd != m_socket && client.revents && Answer(client.fd);
            });
            const int client = knocks ? accept(m_socket, nullptr, nullptr) : 0;
            if (client < 0)
                break;
            if (client > 0)
                sockets.push_back({client, POLLIN, 0});
        }
        for (std::size_t i = 1; i < sockets.size(); ++i)
            close(sockets[i].fd);
    }

    bool Answer(int client) {
        char text[64] = {};
        if (read(client, text, sizeof text - 1) > 0 &&
            std::string(text).starts_with("CONNECT relay.test:443"))
            ++connects;
        return close(client) == 0;
    }

    const int m_socket = socket(AF_INET, SOCK_STREAM, 0);
    std::thread m_thread{[this] { Run(); }};
};

} // namespace

TEST_F(BrowserTest, MakesViewsThatGoThroughTheProxyOfTheirTime) {
    Proxy proxy;
    const auto usesProxy = [&] {
        const TestWindow fresh(kLayout);
        auto* freshView = fresh.As<IChromeViewAction>("view", "IChromeViewAction");
        freshView->SetDocumentEventCallback(document.Get());
        const auto before = document->failed.size();
        freshView->OpenUrl(L"https://relay.test/");
        EXPECT_TRUE(WaitFor([&] { return document->failed.size() > before; }));
        return proxy.connects.exchange(0) > 0;
    };
    EXPECT_FALSE(usesProxy());
    feature->SetSwitch(("proxy-server=https=http://127.0.0.1:" + std::to_string(proxy.port)).c_str());
    EXPECT_TRUE(usesProxy());
    feature->SetSwitch("");
    EXPECT_FALSE(usesProxy());
}
