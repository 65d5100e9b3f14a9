#include "DllUIWrapper/helper/NotifyItem.h"

#include <boost/signals2.hpp>

namespace Varnu::UI {

struct CTypedNotifyWrapper::Connection : boost::signals2::scoped_connection {
    using scoped_connection::scoped_connection;
};

CTypedNotifyWrapper::CTypedNotifyWrapper() = default;
CTypedNotifyWrapper::CTypedNotifyWrapper(CTypedNotifyWrapper&&) noexcept = default;
CTypedNotifyWrapper& CTypedNotifyWrapper::operator=(CTypedNotifyWrapper&&) noexcept = default;
CTypedNotifyWrapper::~CTypedNotifyWrapper() = default;

bool CTypedNotifyWrapper::IsConnected() const {
    return m_connection && m_connection->connected();
}

struct CNotifySignal::Signal : boost::signals2::signal<void(call_t, const void*)> {};

CNotifySignal::CNotifySignal() : m_signal(std::make_unique<Signal>()) {}
CNotifySignal::CNotifySignal(CNotifySignal&&) noexcept = default;
CNotifySignal::~CNotifySignal() = default;

CTypedNotifyWrapper CNotifySignal::Add(std::shared_ptr<const void> callback) {
    CTypedNotifyWrapper subscription;
    subscription.m_connection = std::make_unique<CTypedNotifyWrapper::Connection>(
        m_signal->connect([callback = std::move(callback)](call_t call, const void* arguments) {
            call(callback.get(), arguments);
        }));
    return subscription;
}

void CNotifySignal::Fire(call_t call, const void* arguments) {
    (*m_signal)(call, arguments);
}

} // namespace Varnu::UI
