/*
 * Turns a blocking address look-up into an event on an io context. Start makes a pair of connected
 * sockets and a detached thread that owns the Question; the thread stores its answer in a promise
 * and then sends a byte. That byte makes m_answered readable, and the waiting handler passes the
 * answer to the callback.
 */
#include "DllUIWrapper/loop/HostLookup.h"

#include <boost/asio/io_context.hpp>
#include <boost/asio/local/connect_pair.hpp>
#include <boost/asio/post.hpp>
#include <future>
#include <memory>
#include <thread>

namespace Varnu {

namespace asio = boost::asio;
using boost::system::error_code;

namespace {

struct Answer {
    error_code error;
    CHostLookup::Endpoints endpoints;
};

// Used by the waiting thread, which may outlive the io context of the one who asked.
struct Question {
    void Run() {
        Answer answer;
        const auto found = asio::ip::tcp::resolver(io).resolve(
            host, service, asio::ip::resolver_base::address_configured, answer.error);
        answer.endpoints.assign(found.begin(), found.end());
        // The promise is filled before the byte goes out, so get() in the handler finds the answer
        // and doesn't block the io context.
        promise.set_value(std::move(answer));
        error_code ignored;
        done.send(asio::buffer("", 1), 0, ignored);
    }

    std::string host;
    std::string service;
    std::promise<Answer> promise;
    asio::io_context io;
    asio::local::stream_protocol::socket done{io};
};

} // namespace

void CHostLookup::Start(const std::string& host, const std::string& service, const Callback& callback) {
    Cancel();
    try {
        __Ask(host, service, callback);
    } catch (const std::exception&) { // no more sockets or threads
        // Posted rather than called here, so the callback doesn't run inside Start on this path
        // either.
        asio::post(m_answered.get_executor(),
                   [callback] { callback(asio::error::host_not_found_try_again, {}); });
    }
}

void CHostLookup::__Ask(const std::string& host, const std::string& service, const Callback& callback) {
    const auto question = std::make_shared<Question>();
    question->host = host;
    question->service = service;
    asio::local::connect_pair(m_answered, question->done);
    std::thread([question] { question->Run(); }).detach();
    m_answered.async_wait(
        asio::socket_base::wait_read,
        [callback, answer = question->promise.get_future().share()](const error_code& error) {
            if (error)
                callback(error, {});
            else
                callback(answer.get().error, answer.get().endpoints);
        });
}

void CHostLookup::Cancel() {
    // Closing the socket ends the pending wait with an error. The look-up thread goes on, and its
    // late send fails into an ignored error.
    error_code ignored;
    m_answered.close(ignored);
}

} // namespace Varnu
