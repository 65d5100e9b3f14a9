#pragma once

#include "DllUIWrapper/loop/HostLookup.h"
#include "SockLink/ClientDataHandler.h"

#include <array>
#include <atomic>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <deque>
#include <memory>
#include <string>

namespace NetNS {

// The connection: connects, reads frames, writes those of the consumer one after the other. Any thread may
// call it; the work is done on the io context's thread, where the handler hears of it. A failed connection is
// closed and can be made anew with Create and Connect; it then sends what was still waiting.
class CClientSocket : public std::enable_shared_from_this<CClientSocket> {
public:
    CClientSocket(boost::asio::io_context& io, std::shared_ptr<CClientDataHandler> handler);

    bool Create(unsigned int ip, unsigned short port);
    void Connect(const std::string& hostPort);
    void Send(const char* data, int length);
    void Close(); // for good

private:
    using tcp = boost::asio::ip::tcp;

    enum class State { Closed, Open, Connecting, Connected, Ended };

    template <class Handler>
    auto __WhileItLasts(Handler handler);
    bool __Open();
    void __Lookup(const std::string& host, const std::string& port);
    void __ConnectTo(std::deque<tcp::endpoint> servers);
    void __ReadHead();
    void __ReadBody(std::size_t length);
    void __Queue(std::string frame);
    void __Write();
    void __Close(State next);
    void __FailConnecting(failure_cause_t cause);
    void __FailReading(failure_cause_t cause);
    void __FailWriting();

    boost::asio::io_context& m_io;
    const std::shared_ptr<CClientDataHandler> m_handler;
    tcp::socket m_socket;
    tcp::endpoint m_local;
    Varnu::CHostLookup m_lookup;
    std::atomic<State> m_state = State::Closed;
    unsigned m_connection = 0; // counts them: handlers of a former one may be late
    std::array<char, 4096> m_received;
    std::deque<std::string> m_frames; // waiting, the first perhaps being written
    bool m_sending = false;
};

} // namespace NetNS
