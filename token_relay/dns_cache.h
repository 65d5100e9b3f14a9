#pragma once

#include <cstdint>
#include <string>

namespace TokenRelay {

// The IPv4 addresses of hosts that connections have looked up, for the whole process. Any thread.
class dns_cache {
public:
    static std::uint32_t get_ip(const std::string& name); // 0 when it isn't known
    static void put_ip(const std::string& name, std::uint32_t address);
};

} // namespace TokenRelay
