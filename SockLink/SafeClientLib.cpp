#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/loop/IoThread.h"
#include "SockLink/ClientSocket.h"
#include "kernel/Extcore.h"

namespace NetNS {

class CSafeClientLib : public CBaseMiniComImplT<CSafeClientLib, ISafeClientLib> {
public:
    ~CSafeClientLib() override {
        Varnu::GuardedCall([this] { Stop(); }); // which fails when the router gives the last reference back
        m_handler->SetRouter(nullptr);
    }

    bool Create(unsigned int ip, unsigned short port) override { return __GetSocket().Create(ip, port); }

    bool Start() override {
        m_thread.Start();
        return true;
    }

    void Stop() override {
        if (m_socket) {
            m_thread.Start(); // it does the closing
            m_socket->Close();
        }
        m_thread.Stop(std::chrono::milliseconds(500)); // for a router that takes its time
        m_socket.reset();
    }

    void Send(const char* data, int length) override {
        if (m_socket)
            m_socket->Send(data, length);
    }

    void SetPacketRouter(IPacketRouter* router) override { m_handler->SetRouter(router); }

    void Connect(const char* hostPort) override { __GetSocket().Connect(hostPort); }

private:
    CClientSocket& __GetSocket() {
        if (!m_socket)
            m_socket = std::make_shared<CClientSocket>(m_thread.GetIo(), m_handler);
        return *m_socket;
    }

    Varnu::CIoThread m_thread{"sock.link"};
    const std::shared_ptr<CClientDataHandler> m_handler = std::make_shared<CClientDataHandler>();
    std::shared_ptr<CClientSocket> m_socket;
};

EXTCORE_REGISTER(CSafeClientLib, "com.zorvan.socklink");

} // namespace NetNS
