/*
 * Runs the part of an OAuth sign-in that needs a person. `AskInBrowser` first binds a listener to
 * a free loopback port, then opens the provider's page with that address as the redirect target.
 * The listener serves connections on the calling thread until a request brings back the expected
 * state, the time runs out or a stop is requested. The code from that request is returned with the
 * redirect address and the verifier, ready to be traded for a token.
 */
#include "platform/oauth/BrowserGrant.h"

#include "platform/oauth/Failure.h"

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/read_until.hpp>
#include <boost/asio/write.hpp>

#include <fcntl.h>
#include <optional>

namespace OAuth {
namespace {

namespace asio = boost::asio;
using asio::ip::tcp;
using boost::system::error_code;

// Past this size the read ends with an error, and the connection is dropped without an answer.
constexpr std::size_t kLongestRequest = 64 * 1024;

// Waits for the one request that carries our state. Browsers also open connections that stay silent, and ask
// for other things.
class RedirectListener {
public:
    explicit RedirectListener(const std::string& state) : m_state(state) {
        fcntl(m_acceptor.native_handle(), F_SETFD, FD_CLOEXEC); // the browser shall not inherit it
    }

    std::string GetUrl() const {
        return "http://127.0.0.1:" + std::to_string(m_acceptor.local_endpoint().port());
    }

    // The fields of its query.
    std::optional<Fields> Wait(std::chrono::milliseconds limit, const std::stop_token& stop) {
        // `stop()` may be called from another thread. If the stop came earlier, the callback runs
        // right here, and `run_for` then returns at once.
        const std::stop_callback wake(stop, [this] { m_io.stop(); });
        Accept();
        m_io.run_for(limit);
        return m_result;
    }

private:
    // Shared with the read handler, which keeps socket and buffer alive while the read is pending.
    struct Visit {
        tcp::socket socket;
        std::string request;
    };

    void Accept() {
        m_acceptor.async_accept([this](const error_code& error, tcp::socket socket) {
            // An aborted connection concerns one visitor only, so listening goes on. Other errors
            // end the wait without a result.
            if (error && error != asio::error::connection_aborted)
                return m_io.stop();
            const auto visit = std::make_shared<Visit>(Visit{std::move(socket), {}});
            asio::async_read_until(visit->socket, asio::dynamic_buffer(visit->request, kLongestRequest),
                                   "\r\n\r\n", [this, visit](const error_code& unread, std::size_t) {
                                       if (!unread)
                                           Answer(*visit);
                                   });
            // Listens again before this visitor has sent anything, so a silent connection can't
            // hold up the one that matters.
            Accept();
        });
    }

    void Answer(Visit& visit) {
        constexpr std::string_view kStart = "GET /?";
        // "GET /?code=a&state=b HTTP/1.1" is cut at the first space after the "?", and
        // `DecodeFields` gets "code=a&state=b".
        const std::string line = visit.request.substr(0, visit.request.find(' ', kStart.size()));
        Fields query = line.starts_with(kStart) ? DecodeFields(line.substr(kStart.size())) : Fields();
        // A missing state reads as empty and can't match, as `MakeSecret` gives 43 characters.
        // Such a request gets a 404, and the wait goes on.
        const bool awaited = query["state"] == m_state;
        const std::string page = awaited ? TextOf("oauth_page_done") : "";
        const std::string answer = std::string("HTTP/1.1 ") + (awaited ? "200 OK" : "404 Not Found") +
                                   "\r\nContent-Type: text/plain; charset=utf-8\r\nConnection: close\r\n"
                                   "Content-Length: " +
                                   std::to_string(page.size()) + "\r\n\r\n" + page;
        // The code has arrived already, so a browser that closes early doesn't spoil the sign-in.
        error_code ignored;
        asio::write(visit.socket, asio::buffer(answer), ignored);
        if (!awaited)
            return;
        m_result = query;
        m_io.stop();
    }

    const std::string m_state;
    asio::io_context m_io;
    // Port 0 lets the system pick a free one. Must be declared after `m_io`, which it is built
    // from.
    tcp::acceptor m_acceptor{m_io, {asio::ip::address_v4::loopback(), 0}};
    std::optional<Fields> m_result;
};

} // namespace

Fields AskInBrowser(const Settings& settings, const std::string& address, const std::stop_token& stop) {
    // The state travels openly in the address. Of the verifier only the hash does, until the token
    // request.
    const std::string state = MakeSecret(), verifier = MakeSecret();
    RedirectListener listener(state);
    // `EncodeFields` drops empty values, so without an address there is no "login_hint".
    settings.openBrowser(settings.authorizeUrl + "?" +
                         EncodeFields({{"response_type", "code"},
                                       {"client_id", settings.clientId},
                                       {"redirect_uri", listener.GetUrl()},
                                       {"scope", settings.scope},
                                       {"state", state},
                                       {"code_challenge", ChallengeOf(verifier)},
                                       {"code_challenge_method", "S256"},
                                       {"access_type", "offline"},
                                       {"prompt", "consent"},
                                       {"login_hint", address}}));
    auto answer = listener.Wait(settings.browserLimit, stop);
    if (!answer)
        throw Failure("oauth_no_answer");
    // A person who declines comes back with the right state but an "error" field instead of a
    // code.
    if ((*answer)["code"].empty())
        throw Failure("oauth_refused", (*answer)["error"]);
    // The redirect address must equal the one in the first request, so the listener is still there
    // to tell its port.
    return {{"grant_type", "authorization_code"},
            {"code", (*answer)["code"]},
            {"redirect_uri", listener.GetUrl()},
            {"code_verifier", verifier}};
}

} // namespace OAuth
