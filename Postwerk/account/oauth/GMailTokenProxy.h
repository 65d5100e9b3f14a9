#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {

// Starts the local proxy that leads sign-in pages to a relay server. UI thread.
class IGMailTokenProxy {
public:
    static boost::shared_ptr<IGMailTokenProxy> CreateNew(const std::string& relayAddress);
    virtual ~IGMailTokenProxy() = default;

    // Starts it once in a run. False without a relay server, without the plug-in and without a free port.
    virtual bool Start() = 0;
    virtual int GetPort() = 0; // 0 until it has started
    virtual void Stop() = 0;
};

} // namespace Varnu

namespace G {
Varnu::IGMailTokenProxy* GMailTokenProxy();
} // namespace G
