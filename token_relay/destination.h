#pragma once

#include <optional>
#include <string>

namespace TokenRelay {

// Where a proxy's client wants to go.
struct destination {
    std::string host;
    int port;
    bool tunnel; // the client waits for an answer before it sends anything for the destination

    // Reads the head of an HTTP request; empty when it names no usable destination.
    static std::optional<destination> from_head(const std::string& head);
};

} // namespace TokenRelay
