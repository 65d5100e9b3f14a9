#pragma once

#include <boost/asio/any_io_executor.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/local/stream_protocol.hpp>
#include <functional>
#include <string>
#include <vector>

namespace Varnu {

// Looks up a host's addresses for code that runs on an io context. The system's own look-up can't be
// interrupted; a thread of its own waits for it, so that the io context can be stopped and freed at any time.
class CHostLookup {
public:
    using Endpoints = std::vector<boost::asio::ip::tcp::endpoint>;
    using Callback = std::function<void(const boost::system::error_code&, const Endpoints&)>;

    explicit CHostLookup(const boost::asio::any_io_executor& executor) : m_answered(executor) {}

    // The service is a port or its name. Without an error there is at least one endpoint. One look-up at a
    // time: a new one cancels the former.
    void Start(const std::string& host, const std::string& service, const Callback& callback);
    // The callback is told operation_aborted.
    void Cancel();

private:
    void __Ask(const std::string& host, const std::string& service, const Callback& callback);

    boost::asio::local::stream_protocol::socket m_answered; // readable when there is an answer
};

} // namespace Varnu
