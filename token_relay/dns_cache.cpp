#include "token_relay/dns_cache.h"

#include <mutex>
#include <unordered_map>

namespace TokenRelay {

namespace {

std::mutex mutex;
std::unordered_map<std::string, std::uint32_t> addresses;

} // namespace

std::uint32_t dns_cache::get_ip(const std::string& name) {
    const std::lock_guard lock(mutex);
    const auto found = addresses.find(name);
    return found == addresses.end() ? 0 : found->second;
}

void dns_cache::put_ip(const std::string& name, std::uint32_t address) {
    const std::lock_guard lock(mutex);
    addresses[name] = address;
}

} // namespace TokenRelay
