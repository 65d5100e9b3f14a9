#include "Postwerk/account/AddrAuthQueue.h"

#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/SingletonSupport.h"
#include "DllUIWrapper/loop/HostLookup.h"
#include "DllUIWrapper/loop/IoThread.h"

#include <boost/asio/post.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/make_shared.hpp>

#include <list>

namespace Varnu {
namespace {

using boost::asio::ip::tcp;
using boost::system::error_code;

constexpr std::chrono::seconds kLimit(3);

// One check. All addresses of the host are tried side by side, so that a silent one hides none that answers.
// It lives as long as one of its operations.
class CCheckClient : public std::enable_shared_from_this<CCheckClient> {
public:
    CCheckClient(boost::asio::io_context& io, const boost::function<void(int)>& callback)
        : m_lookup(io.get_executor())
        , m_timer(io)
        , m_callback(callback) {}

    void Connect(const std::string& host, const std::string& port) {
        m_timer.expires_after(kLimit);
        m_timer.async_wait([self = shared_from_this()](const error_code&) {
            self->__Report(self->m_sockets.empty() ? AddrUnknownHost : AddrNoConnection);
        });
        m_lookup.Start(host, port, [self = shared_from_this()](const error_code& error, const auto& found) {
            if (error)
                self->__Report(AddrUnknownHost);
            else if (!self->m_reported)
                self->__TryAll(found);
        });
    }

private:
    void __TryAll(const CHostLookup::Endpoints& endpoints) {
        for (const tcp::endpoint& endpoint : endpoints)
            m_sockets.emplace_back(m_timer.get_executor())
                .async_connect(endpoint, [self = shared_from_this()](const error_code& error) {
                    if (!error || ++self->m_refused == self->m_sockets.size())
                        self->__Report(error ? AddrNoConnection : AddrReached);
                });
    }
    void __Report(AddrCheckResult result) {
        if (std::exchange(m_reported, true))
            return;
        m_timer.cancel();
        m_lookup.Cancel();
        m_sockets.clear();
        CallCopy(m_callback, result);
    }

    CHostLookup m_lookup;
    boost::asio::steady_timer m_timer;
    std::list<tcp::socket> m_sockets;
    std::size_t m_refused = 0;
    bool m_reported = false;
    const boost::function<void(int)> m_callback;
};

class CAddrAuthQueueImpl : public IAddrAuthQueue {
public:
    void Push(const std::string& address, const boost::function<void(int)>& callback) override {
        const std::size_t colon = address.rfind(':');
        if (m_stopped || colon == std::string::npos)
            return CallCopy(callback, AddrNotChecked);
        m_thread.Start();
        auto& io = m_thread.GetIo();
        boost::asio::post(io,
                          [&io, host = address.substr(0, colon), port = address.substr(colon + 1), callback] {
                              std::make_shared<CCheckClient>(io, callback)->Connect(host, port);
                          });
    }
    void Stop() override {
        m_stopped = true;
        m_thread.Stop();
    }

private:
    CIoThread m_thread{"loop.addr.auth"};
    bool m_stopped = false;
};

} // namespace

boost::shared_ptr<IAddrAuthQueue> IAddrAuthQueue::CreateNew() {
    return boost::make_shared<CAddrAuthQueueImpl>();
}

} // namespace Varnu

Varnu::IAddrAuthQueue* G::AddrAuthQueue() {
    return CSingletonSupportT<Varnu::CAddrAuthQueueImpl>::GetInstance();
}
