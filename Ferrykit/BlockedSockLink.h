#pragma once

#include "DllUIWrapper/loop/HostLookup.h"

#include <array>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <deque>
#include <memory>
#include <string>

// Told what happens on a link.
class ISockLinkEvent {
public:
    virtual ~ISockLinkEvent() = default;
    virtual void OnData(const char* data, int length) = 0; // valid during the call only
    virtual void OnConnected() = 0;
    virtual void
    OnError(int code) = 0; // 1 no connection, 3 receiving failed or the peer closed, 4 sending failed
};

// One connection to a file server. Used on the io context's thread; it lives until its last operation has
// ended.
class CBlockedSockLink : public std::enable_shared_from_this<CBlockedSockLink> {
public:
    explicit CBlockedSockLink(boost::asio::io_context& io) : m_socket(io), m_lookup(io.get_executor()) {}

    void Connect(const std::string& host, const std::string& port,
                 const std::weak_ptr<ISockLinkEvent>& event);
    void Send(std::string frame); // in the order of the calls; nothing happens while there is no connection
    void Close();                 // the event hears nothing more

private:
    void __Connect(const boost::asio::ip::tcp::endpoint& server);
    void __Read();
    void __Write();
    void __Fail(int code);

    std::array<char, 2048> m_received;
    boost::asio::ip::tcp::socket m_socket;
    Varnu::CHostLookup m_lookup;
    std::deque<std::string> m_frames; // the first is being written
    std::weak_ptr<ISockLinkEvent> m_event;
};
