/*
 * Sets up one curl download, streams its body out and turns its end into one callback. Without a
 * proxy, a socket is opened only after IsPublic accepts the address, which covers redirects too.
 * The loopback flag is read at each check, the certificate file when a Transfer is built.
 */
#include "platform/webwire/Transfer.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstring>
#include <netinet/in.h>

namespace Webwire {
namespace {

constexpr std::size_t kSizeLimit = 2 << 20;
constexpr long kSecondsLimit = 20;
constexpr long kRedirectLimit = 5;

std::atomic<bool> s_allowsLoopback = false;
std::string s_trusted;

bool IsPublic(std::uint32_t ipv4) {
    constexpr std::pair<std::uint32_t, int> closed[] = {
        {0x00000000, 8},  {0x0a000000, 8},  {0x64400000, 10}, {0x7f000000, 8},  {0xa9fe0000, 16},
        {0xac100000, 12}, {0xc0000000, 24}, {0xc0a80000, 16}, {0xc6120000, 15}, {0xe0000000, 3}};
    // The XOR clears the bits that agree and the shift keeps the network part: 0x0a010203 against
    // {0x0a000000, 8} leaves 0x00010203, which is 0 after a shift by 24, so it is refused. Lengths
    // must be 1 to 32, as a shift by 32 is undefined.
    return (ipv4 == INADDR_LOOPBACK && s_allowsLoopback) || std::ranges::none_of(closed, [&](auto net) {
               return (ipv4 ^ net.first) >> (32 - net.second) == 0;
           });
}

bool IsPublic(const curl_sockaddr& peer) {
    if (peer.family == AF_INET)
        return IsPublic(ntohl(reinterpret_cast<const sockaddr_in&>(peer.addr).sin_addr.s_addr));
    if (peer.family != AF_INET6)
        return false;
    in6_addr address;
    std::memcpy(&address, reinterpret_cast<const char*>(&peer.addr) + offsetof(sockaddr_in6, sin6_addr),
                sizeof address);
    const bool isTranslated = ntohl(address.s6_addr32[0]) == 0x0064ff9b;
    if (isTranslated || IN6_IS_ADDR_V4MAPPED(&address))
        return IsPublic(ntohl(address.s6_addr32[3]));
    return address.s6_addr[0] >> 5 == 1; // 2000::/3
}

// Here the address is known for sure, whatever names and redirects have led to it.
curl_socket_t OpenSocket(void*, curlsocktype, curl_sockaddr* peer) {
    return IsPublic(*peer) ? socket(peer->family, peer->socktype | SOCK_CLOEXEC, peer->protocol)
                           : CURL_SOCKET_BAD;
}

} // namespace

Transfer::Transfer(const char* url, const std::string& proxy, IMiniStream* out,
                   IHttpDownloadCallback* callback)
    : m_out(out)
    , m_callback(callback) {
    curl_easy_setopt(m_curl, CURLOPT_URL, url ? url : "");
    // Set even when empty, which keeps curl from taking a proxy from the environment.
    curl_easy_setopt(m_curl, CURLOPT_PROXY, proxy.c_str());
    curl_easy_setopt(m_curl, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(m_curl, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(m_curl, CURLOPT_MAXREDIRS, kRedirectLimit);
    curl_easy_setopt(m_curl, CURLOPT_TIMEOUT, kSecondsLimit);
    curl_easy_setopt(m_curl, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(m_curl, CURLOPT_QUICK_EXIT,
                     1L); // a name that is still being looked up holds nothing back
    curl_easy_setopt(m_curl, CURLOPT_FAILONERROR, 1L);
    curl_easy_setopt(m_curl, CURLOPT_ACCEPT_ENCODING, "");
    curl_easy_setopt(m_curl, CURLOPT_WRITEFUNCTION, Write);
    curl_easy_setopt(m_curl, CURLOPT_WRITEDATA, this);
    if (!s_trusted.empty())
        curl_easy_setopt(m_curl, CURLOPT_CAINFO, s_trusted.c_str());
    if (proxy.empty()) // a proxy may well stand in the own network
        curl_easy_setopt(m_curl, CURLOPT_OPENSOCKETFUNCTION, OpenSocket);
}

// The size is counted here, where the body is unpacked.
std::size_t Transfer::Write(char* data, std::size_t, std::size_t size, void* transfer) {
    auto& self = *static_cast<Transfer*>(transfer);
    self.m_received += size;
    // A count other than size makes curl abort with CURLE_WRITE_ERROR, 23, which TellEnd reports
    // as 1023. Chunks from before the limit are already in the stream.
    return self.m_received > kSizeLimit ? 0 : self.m_out->Write(data, static_cast<int>(size));
}

void Transfer::TellEnd(CURLcode result) {
    long status = 0;
    curl_easy_getinfo(m_curl, CURLINFO_RESPONSE_CODE, &status);
    // The status goes first, as FAILONERROR makes curl fail as well: a 404 is reported as 404, not
    // as 1022. A timeout, 28, gives 1028.
    if (status >= 400)
        m_callback->OnDownloadError(static_cast<int>(status));
    else if (result != CURLE_OK)
        m_callback->OnDownloadError(1000 + result);
    else
        m_callback->OnDownloadFinished();
}

void AllowLoopback(bool allow) {
    s_allowsLoopback = allow;
}

void Trust(const std::string& certificateFile) {
    // Has to be set before another thread builds transfers, as the string is read without a lock.
    s_trusted = certificateFile;
}

} // namespace Webwire
