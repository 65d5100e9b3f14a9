#pragma once

#include <boost/function.hpp>
#include <boost/signals2.hpp>

#include <string>
#include <utility>

namespace Varnu::UI {

// A subscription; it ends when the wrapper is destroyed or another one is moved into it.
class CTypedNotifyWrapper {
public:
    CTypedNotifyWrapper() = default;
    explicit CTypedNotifyWrapper(const boost::signals2::connection& connection) : m_connection(connection) {}

    bool IsConnected() const { return m_connection.connected(); }

private:
    boost::signals2::scoped_connection m_connection;
};

template <class Signature, bool = false>
class CNotifyItemT;

// A typed notification: every callback runs on the thread that fires, in the order of subscription. All
// operations may be used from any thread. Callbacks must not throw.
template <class... Args, bool Flag>
class CNotifyItemT<void(Args...), Flag> {
public:
    virtual std::string GetName() { return {}; }

    [[nodiscard]] CTypedNotifyWrapper Add(const boost::function<void(Args...)>& callback) {
        return CTypedNotifyWrapper(m_signal.connect(callback));
    }

    template <class... Values>
    void Fire(Values&&... values) {
        m_signal(std::forward<Values>(values)...);
    }

private:
    boost::signals2::signal<void(Args...)> m_signal;
};

} // namespace Varnu::UI

// Declares a member of a hub that knows its own name: NOTIFY_ITEM(onThemeChanged, void(std::string));
#define NOTIFY_ITEM(name, ...)                                                                               \
    class CNamedNotifyItemT_##name : public Varnu::UI::CNotifyItemT<__VA_ARGS__> {                           \
        std::string GetName() override { return #name; }                                                     \
    } name
