#pragma once

#include <atomic>
#include <chrono>

namespace Mailwire {

// Ends whatever a thread waits for on the network. Set by any thread; cleared by the one that waits.
class Wake {
public:
    Wake();
    ~Wake();
    Wake(const Wake&) = delete;
    Wake& operator=(const Wake&) = delete;

    void Set();
    void Clear();
    bool IsSet() const { return m_set; }
    int GetHandle() const { return m_pipe[0]; } // readable while it is set

    // Waits until the socket is ready for the events of poll(); false when the time runs out. Throws a
    // Failure when somebody wakes it up.
    bool WaitFor(int socket, short events, std::chrono::milliseconds limit) const;
    // The same, but running out of time is a Failure too.
    void Require(int socket, short events, std::chrono::milliseconds limit) const;

private:
    int m_pipe[2];
    std::atomic<bool> m_set = false;
};

} // namespace Mailwire
