#include "Postwerk/account/oauth/GMailTokenProxy.h"

#include "Postwerk/account/oauth/EMailProxyConfig.h"
#include "kernel/Extcore.h"
#include "token_relay/ITokenPluginLib.h"

#include <boost/make_shared.hpp>

#include <random>

namespace Varnu {
namespace {

constexpr int kPortsToTry = 20;

bool StartOn(ITokenPluginLib& relay, int port) try {
    relay.SetLocalPort(port);
    relay.Start();
    return true;
} catch (const std::runtime_error&) { // the port is taken
    return false;
}

class GMailTokenProxyImpl : public IGMailTokenProxy {
public:
    explicit GMailTokenProxyImpl(const std::string& relayAddress) : m_relayAddress(relayAddress) {}

    bool Start() override {
        if (m_port != 0 || m_relayAddress.empty())
            return m_port != 0;
        const auto relay = ExtcoreNS::CreateComponent<ITokenPluginLib>("com.zorvan.gmail.token");
        if (!relay)
            return false;
        relay->SetRemote(m_relayAddress.c_str());
        std::random_device random;
        for (int tries = 0; tries < kPortsToTry; ++tries) {
            if (const int port = std::uniform_int_distribution(10000, 19999)(random); StartOn(*relay, port)) {
                m_relay = relay;
                m_port = port;
                return true;
            }
        }
        return false;
    }
    int GetPort() override { return m_port; }
    void Stop() override {
        if (m_relay)
            m_relay->Stop();
        m_relay.Reset();
    }

private:
    const std::string m_relayAddress;
    CMiniComPointerT<ITokenPluginLib> m_relay;
    int m_port = 0;
};

} // namespace

boost::shared_ptr<IGMailTokenProxy> IGMailTokenProxy::CreateNew(const std::string& relayAddress) {
    return boost::make_shared<GMailTokenProxyImpl>(relayAddress);
}

} // namespace Varnu

Varnu::IGMailTokenProxy* G::GMailTokenProxy() {
    static Varnu::GMailTokenProxyImpl proxy(
        Varnu::PluginNS::CEMailProxyConfigManager::GetInstance()->GetOAuth2Proxy());
    return &proxy;
}
