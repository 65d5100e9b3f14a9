#include "DllUIWrapper/loop/IoThread.h"
#include "kernel/Extcore.h"
#include "token_relay/ITokenPluginLib.h"
#include "token_relay/server.h"

namespace TokenRelay {

class TokenPluginLibImpl : public CBaseMiniComImplT<TokenPluginLibImpl, ITokenPluginLib> {
public:
    ~TokenPluginLibImpl() override { Stop(); }

    void SetRemote(const char* hostPort) override { m_remoteAddress = hostPort; }
    void SetLocalPort(int port) override { m_localPort = port; }
    void Start() override {
        m_listener.reset(); // it may hold the same port
        m_listener = std::make_shared<server>(m_thread.GetIo(), m_remoteAddress, m_localPort);
        m_listener->start_accept();
        m_thread.Start();
    }
    void Stop() override { m_thread.Stop(); }

private:
    Varnu::CIoThread m_thread{"token.relay"};
    std::shared_ptr<server> m_listener;
    std::string m_remoteAddress;
    int m_localPort = 0;
};

EXTCORE_REGISTER(TokenPluginLibImpl, "com.zorvan.gmail.token");

} // namespace TokenRelay
