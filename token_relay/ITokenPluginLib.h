#pragma once

#include "kernel/MiniCom.h"

// Component "com.zorvan.gmail.token": a proxy on the loopback address that carries a browser's connections
// through a relay server. Set both addresses, then start. One thread at a time.
struct ZORVAN_API ITokenPluginLib : IMiniComBase {
    virtual void SetRemote(const char* hostPort) = 0; // the relay server, "host:port"
    virtual void SetLocalPort(int port) = 0;
    // Throws boost::system::system_error when the port can't be had, for example because it is taken.
    virtual void Start() = 0;
    virtual void Stop() = 0;
};
