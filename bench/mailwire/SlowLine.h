#pragma once

#include <chrono>
#include <thread>

// Makes a server on this computer seem far away. Its clients have to close their connections before it goes.
class SlowLine {
public:
    static constexpr std::chrono::milliseconds kRoundTrip{100};

    // The rate is that of each connection; 0 sets no limit.
    explicit SlowLine(int serverPort, double bytesPerSecond = 0);
    ~SlowLine();

    int GetPort() const { return m_port; }

private:
    int m_port = 0;
    const int m_listener;
    std::thread m_thread;
};
