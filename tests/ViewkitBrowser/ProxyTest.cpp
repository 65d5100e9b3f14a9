/*
 * Checks that a view uses the proxy setting in force when it is made. Proxy listens on a loopback
 * port and counts CONNECT requests in a thread of its own, while the test opens a fresh window
 * before the switch is set, with it, and after it is emptied. Every load is meant to fail, and
 * that failure tells the test when to read the count.
 */
#include "platform/viewkit/Testing.h"
#include "tests/ViewkitBrowser/Browser.h"

#include <gmock/gmock.h>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <thread>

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
        // The address was bound with port 0, so the system chose a free port, whose number is
        // known only from here.
        getsockname(m_socket, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
        m_thread = std::thread([this] { Run(); });
    }
    ~Proxy() {
        // Wakes the thread from accept(), which then fails and ends the loop. The socket is closed
        // after the join, so that its number cannot be reused while the thread still works with
        // it.
        shutdown(m_socket, SHUT_RDWR);
        m_thread.join();
        close(m_socket);
    }

    std::atomic<int> connects{0};
    int port = 0;

private:
    void Run() {
        for (int client; (client = accept(m_socket, nullptr, nullptr)) >= 0; close(client)) {
            // One byte more than is read, so the text always ends with a null.
            char text[64] = {};
            if (read(client, text, sizeof text - 1) > 0 &&
                std::string(text).starts_with("CONNECT relay.test:443"))
                ++connects;
        }
    }

    const int m_socket = socket(AF_INET, SOCK_STREAM, 0);
    std::thread m_thread;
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
        // Proxy counts before it hangs up, so the count is in once the load has failed. The
        // exchange sets it back to zero for the next round.
        return proxy.connects.exchange(0) > 0;
    };
    EXPECT_FALSE(usesProxy());
    feature->SetSwitch(("proxy-server=https=http://127.0.0.1:" + std::to_string(proxy.port)).c_str());
    EXPECT_TRUE(usesProxy());
    feature->SetSwitch("");
    EXPECT_FALSE(usesProxy());
}
