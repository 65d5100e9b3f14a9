#pragma once

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {

enum AddrCheckResult { AddrReached, AddrUnknownHost, AddrNoConnection, AddrNotChecked };

// Tries whether a connection to a server can be opened, within three seconds. Nothing is sent. UI thread.
class IAddrAuthQueue {
public:
    // One with a thread of its own.
    static boost::shared_ptr<IAddrAuthQueue> CreateNew();
    virtual ~IAddrAuthQueue() = default;

    // The callback gets an AddrCheckResult, once, on the queue's thread. An address that is not "host:port"
    // is answered at once, and so is everything after Stop.
    virtual void Push(const std::string& address, const boost::function<void(int)>& callback) = 0;
    virtual void Stop() = 0;
};

} // namespace Varnu

namespace G {
Varnu::IAddrAuthQueue* AddrAuthQueue();
} // namespace G
