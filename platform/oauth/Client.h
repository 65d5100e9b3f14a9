#pragma once

#include "platform/oauth/IGMailoAuthLib.h"
#include "platform/oauth/Settings.h"
#include "platform/oauth/Token.h"

#include <atomic>
#include <mutex>
#include <thread>

namespace OAuth {

// The component. Each start runs on a thread of its own, and its callback must neither release nor start the
// component there. Started again after a failure it pauses first, and it opens the browser only once.
class Client : public CBaseMiniComImplT<Client, IGMailoAuthLib> {
public:
    explicit Client(const Settings& settings) : m_settings(settings) {}

    bool HasValidToken() override { return GetToken().IsFresh(); }
    void GetTokenInfo(IDllJsonData** out) override;
    void StartOAuth(const char* address) override;
    void SetCallback(IGMailoAuthCallback* callback) override { m_callback = callback; }
    void SetSerialization(ISerialization* storage) override;
    void SetProxy(const char* hostPort) override { m_settings.proxy = hostPort; }
    bool HasAskedPerson() override { return m_hasOpenedBrowser; }

private:
    Token GetToken();
    void Load();
    void Run(const std::stop_token& stop, const std::string& address);
    Token Obtain(const std::stop_token& stop, const std::string& address);

    Settings m_settings;
    CMiniComPointerT<IGMailoAuthCallback> m_callback;
    CMiniComPointerT<ISerialization> m_storage;
    bool m_hasFailed = false;
    std::atomic<bool> m_hasOpenedBrowser = false;
    std::mutex m_mutex; // for the token
    Token m_token;
    std::jthread m_thread; // last, so that it ends first
};

} // namespace OAuth
