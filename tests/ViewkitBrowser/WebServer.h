#pragma once

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// A socket at a loopback address and, after the first one, at its port.
inline int BindTo(in_addr_t host, int& port) {
    const int made = socket(AF_INET, SOCK_STREAM, 0), yes = 1;
    setsockopt(made, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(host);
    socklen_t size = sizeof address;
    bind(made, reinterpret_cast<sockaddr*>(&address), size);
    getsockname(made, reinterpret_cast<sockaddr*>(&address), &size);
    port = ntohs(address.sin_port);
    return made;
}

// Kept for the whole program, as the engine is told once which port counts as one of the web.
inline int s_port = 0;
inline const int s_reserved = BindTo(INADDR_LOOPBACK, s_port);

// Lets the engine find the server under a name, as no mail may fetch pictures from a loopback address; and
// under names that lead to the network around the computer.
inline const bool s_isNamed =
    setenv("QTWEBENGINE_CHROMIUM_FLAGS",
           ("--host-resolver-rules=\"MAP web.example 127.0.0.1, MAP router 127.0.0.1, "
            "MAP *.lan 127.0.0.1, MAP 100.64.0.1 127.0.0.1, MAP home.example 127.0.0.2\" "
            "--ip-address-space-overrides=127.0.0.1:" +
            std::to_string(s_port) + "=public")
               .c_str(),
           1) == 0;

// A server on the loopback address that writes down each request. It answers with a page where the path ends
// in ".html", else with a picture, and tries to leave a cookie. "?to=ADDRESS" redirects.
class WebServer {
public:
    explicit WebServer(in_addr_t host = INADDR_LOOPBACK) : m_socket(BindTo(host, s_port)) {
        listen(m_socket, 64);
        m_thread = std::thread([this] { Run(); });
    }
    ~WebServer() {
        shutdown(m_socket, SHUT_RDWR);
        m_thread.join();
        close(m_socket);
    }

    std::string Url(const std::string& path = "") const {
        return "http://web.example:" + std::to_string(s_port) + path;
    }
    std::string LoopbackUrl(const std::string& path) const {
        return "http://127.0.0.1:" + std::to_string(s_port) + path;
    }
    void SetPage(std::string html) {
        const std::lock_guard lock(m_mutex);
        m_page = std::move(html);
    }
    void SetPicture(std::string type, std::string bytes) {
        const std::lock_guard lock(m_mutex);
        m_type = std::move(type);
        m_picture = std::move(bytes);
    }
    // Each with its header lines.
    std::vector<std::string> Requests() const {
        const std::lock_guard lock(m_mutex);
        return m_requests;
    }
    std::vector<std::string> Paths() const {
        std::vector<std::string> paths;
        for (const std::string& request : Requests())
            paths.push_back(PathOf(request));
        return paths;
    }
    bool WasAsked(const std::string& path) const { return std::ranges::count(Paths(), path) > 0; }

private:
    static std::string PathOf(const std::string& request) {
        const std::size_t start = request.find(' ') + 1;
        return request.substr(start, request.find(' ', start) - start);
    }

    // A browser also opens connections on which it says nothing.
    void Run() {
        std::vector<pollfd> sockets{{m_socket, POLLIN, 0}};
        while (poll(sockets.data(), sockets.size(), -1) >= 0 && !(sockets[0].revents & POLLHUP)) {
            std::erase_if(sockets, [this](const pollfd& one) {
                return one.fd != m_socket && one.revents && (Answer(one.fd), true);
            });
            if (sockets[0].revents)
                sockets.push_back({accept(m_socket, nullptr, nullptr), POLLIN, 0});
        }
        for (std::size_t i = 1; i < sockets.size(); ++i)
            close(sockets[i].fd);
    }

    void Answer(int client) {
        char request[8192] = {};
        if (read(client, request, sizeof request - 1) > 0) {
            const std::lock_guard lock(m_mutex);
            m_requests.push_back(request);
            const bool isPage = PathOf(request).ends_with(".html");
            const std::size_t target = PathOf(request).find("?to=");
            const std::string answer =
                target != std::string::npos
                    ? "HTTP/1.0 302 Found\r\nLocation: " + PathOf(request).substr(target + 4) + "\r\n\r\n"
                    : std::string(
                          "HTTP/1.0 200 OK\r\nSet-Cookie: seen=1; SameSite=None; Secure\r\nContent-Type: ") +
                          (isPage ? "text/html\r\n\r\n" + m_page : m_type + "\r\n\r\n" + m_picture);
            send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
        }
        close(client);
    }

    const int m_socket;
    mutable std::mutex m_mutex;
    std::string m_page, m_type = "image/svg+xml";
    std::string m_picture = "<svg xmlns='http://www.w3.org/2000/svg' width='40' height='30'/>";
    std::vector<std::string> m_requests;
    std::thread m_thread;
};
