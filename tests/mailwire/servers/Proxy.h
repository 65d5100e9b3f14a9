#pragma once

#include <functional>
#include <string>
#include <thread>

// Stands between a client and a server on this computer and may change what the server sends.
class Proxy {
public:
    using Change = std::function<void(std::string& received)>;

    Proxy(int serverPort, Change change);
    ~Proxy();
    Proxy(const Proxy&) = delete;
    Proxy& operator=(const Proxy&) = delete;

    int GetPort() const { return m_port; }

private:
    void Run();

    const int m_serverPort;
    const Change m_change;
    int m_port = 0;
    int m_listener = -1;
    int m_end[2];
    std::thread m_thread;
};
