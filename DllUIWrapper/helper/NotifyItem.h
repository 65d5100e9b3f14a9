#pragma once

#include <boost/function.hpp>

#include <memory>
#include <string>
#include <utility>

namespace Varnu::UI {

// A subscription; it ends when the wrapper is destroyed or another one is moved into it.
class CTypedNotifyWrapper {
public:
    CTypedNotifyWrapper();
    CTypedNotifyWrapper(CTypedNotifyWrapper&&) noexcept;
    CTypedNotifyWrapper& operator=(CTypedNotifyWrapper&&) noexcept;
    ~CTypedNotifyWrapper();

    bool IsConnected() const;

private:
    friend class CNotifySignal;
    struct Connection;
    std::unique_ptr<Connection> m_connection;
};

// The signal behind every notification. It doesn't know its callbacks' type, so it is compiled once and not
// for each signature in each file.
class CNotifySignal {
public:
    using call_t = void (*)(const void* callback, const void* arguments);

    CNotifySignal();
    CNotifySignal(CNotifySignal&&) noexcept;
    ~CNotifySignal();

    CTypedNotifyWrapper Add(std::shared_ptr<const void> callback);
    void Fire(call_t call, const void* arguments);

private:
    struct Signal;
    std::unique_ptr<Signal> m_signal;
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
        return m_signal.Add(std::make_shared<callback_t>(callback));
    }

    void Fire(Args... values) {
        const auto call = [&](const callback_t& callback) { callback(values...); };
        m_signal.Fire(
            [](const void* callback, const void* arguments) {
                (*static_cast<decltype(&call)>(arguments))(*static_cast<const callback_t*>(callback));
            },
            &call);
    }

private:
    using callback_t = boost::function<void(Args...)>;

    CNotifySignal m_signal;
};

} // namespace Varnu::UI

// Declares a member of a hub that knows its own name: NOTIFY_ITEM(onThemeChanged, void(std::string));
#define NOTIFY_ITEM(name, ...)                                                                               \
    class CNamedNotifyItemT_##name : public Varnu::UI::CNotifyItemT<__VA_ARGS__> {                           \
        std::string GetName() override { return #name; }                                                     \
    } name
