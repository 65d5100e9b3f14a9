#pragma once

#include <functional>
#include <string>
#include <thread>

// Stands between a client and a server on this computer and may change what they send.
class Proxy {
public:
    using Change = std::function<void(std::string& bytes)>;

    Proxy(int serverPort, Change changeReply, Change changeCommand = nullptr);
    ~Proxy();
    Proxy(const Proxy&) = delete;
    Proxy& operator=(const Proxy&) = delete;

    int GetPort() const { return m_port; }

private:
    void Run();

    const int m_serverPort;
    const Change m_changeReply;
    const Change m_changeCommand;
    int m_port = 0;
    int m_listener = -1;
    int m_end[2];
    std::thread m_thread;
};
