#pragma once

#include "SockLink/ISafeClientLib.h"

#include <mutex>

namespace NetNS {

// Turns what happens on the connection into packets for the router, if there is one. Any thread.
class CClientDataHandler {
public:
    void SetRouter(IPacketRouter* router);

    void OnConnected();
    void OnDataReceived(const char* data, int length);
    void OnFailure(); // whatever failed

private:
    std::mutex m_mutex;
    CMiniComPointerT<IPacketRouter> m_router;
};

} // namespace NetNS
