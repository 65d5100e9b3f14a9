#pragma once

#include "SockLink/ISafeClientLib.h"

#include <mutex>

namespace NetNS {

enum failure_cause_t { kNotConnected, kNoServerReached, kLookupFailed, kBadHead, kBadBody, kWriteFailed };

// Turns what happens on the connection into packets for the router, if there is one. Any thread.
class CClientDataHandler {
public:
    void SetRouter(IPacketRouter* router);

    void OnConnected();
    void OnDataReceived(const char* data, int length);
    // The router gets the same packet for each of these, and never the cause.
    void OnConnectFailed(int /*cause*/) { __TellFailure(); }
    void OnSendException(int /*cause*/, const char* /*data*/, int /*length*/) { __TellFailure(); }
    void OnRecvException(int /*cause*/) { __TellFailure(); }

private:
    void __TellFailure();

    std::mutex m_mutex;
    CMiniComPointerT<IPacketRouter> m_router;
};

} // namespace NetNS
