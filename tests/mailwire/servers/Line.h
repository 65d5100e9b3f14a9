#pragma once

#include <chrono>
#include <deque>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// The way to a server on this computer, which can be slow, dead or cut. Any thread.
class Line {
public:
    explicit Line(int serverPort);
    ~Line();
    Line(const Line&) = delete;
    Line& operator=(const Line&) = delete;

    int GetPort() const { return m_port; }

    void Delay(std::chrono::milliseconds eachWay);
    void Die();                       // nothing passes any more, and neither end hears of it
    void Cut();                       // ends the connections and lets nobody in
    void CutAfter(std::size_t bytes); // once, when so many more have passed; then new connections work
    void Repair();                    // what was made before has ended

private:
    using Clock = std::chrono::steady_clock;
    enum class State { Whole, Dead, Cut };

    struct Way {
        int from;
        int to;
        std::deque<std::pair<Clock::time_point, std::string>> bytes;
    };
    struct Connection {
        Way ways[2];
        bool hasEnded = false;
    };

    void Run();
    void Accept();
    void Receive(Connection& connection, Way& way);
    void Deliver(Connection& connection, Way& way);
    void EndAll();

    const int m_serverPort;
    int m_port = 0;
    int m_listener = -1;
    std::mutex m_mutex; // for what follows
    State m_state = State::Whole;
    std::chrono::milliseconds m_delay{0};
    std::size_t m_bytesLeft = 0; // 0: no end
    std::vector<Connection> m_connections;
    bool m_isOver = false;
    std::thread m_thread;
};
