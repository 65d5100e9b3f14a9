#pragma once

#include "kernel/MiniCom.h"

// Told of everything that happens on a connection, always on the component's own thread. Implemented by the
// consumer.
struct ZORVAN_API IPacketRouter : IMiniComBase {
    // One of three: the body of a frame; the single byte 0xEB after a connection was made; 0xEC and four zero
    // bytes after anything failed. The data is valid during the call only.
    virtual void OnPacket(const char* data, int length) = 0;
};

// Component "com.zorvan.socklink": one TCP connection that carries frames. A frame is the length of its body,
// 32 bits, little-endian, and the body, at most 4096 bytes when it is received. Set the router, create the
// socket, start, connect.
struct ZORVAN_API ISafeClientLib : IMiniComBase {
    // Opens a socket bound to this local address in host byte order; 0 leaves the choice to the system. False
    // when there is an open one or the address can't be had.
    virtual bool Create(unsigned int ip, unsigned short port) = 0;
    virtual bool Start() = 0;
    // Closes the connection and ends the thread; not to be called by the router.
    virtual void Stop() = 0;
    virtual void Send(const char* data, int length) = 0; // one whole frame with its length
    virtual void SetPacketRouter(IPacketRouter* router) = 0;
    virtual void
    Connect(const char* hostPort) = 0; // "host" or "host:port"; the port is 9100 when it is missing
};
