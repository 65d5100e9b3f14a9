#include "SockLink/ClientDataHandler.h"

namespace NetNS {

namespace {

constexpr char CONNECTED_COMMAND[] = {'\xEB'};
constexpr char DISCONNECTED_COMMAND[] = {'\xEC', 0, 0, 0, 0};

} // namespace

void CClientDataHandler::SetRouter(IPacketRouter* router) {
    CMiniComPointerT<IPacketRouter> former(router); // outlives the lock
    const std::lock_guard lock(m_mutex);
    std::swap(m_router, former);
}

void CClientDataHandler::OnConnected() {
    OnDataReceived(CONNECTED_COMMAND, sizeof CONNECTED_COMMAND);
}

void CClientDataHandler::__TellFailure() {
    OnDataReceived(DISCONNECTED_COMMAND, sizeof DISCONNECTED_COMMAND);
}

void CClientDataHandler::OnDataReceived(const char* data, int length) {
    CMiniComPointerT<IPacketRouter> router;
    {
        const std::lock_guard lock(m_mutex);
        router = m_router;
    }
    if (router)
        router->OnPacket(data, length);
}

} // namespace NetNS
