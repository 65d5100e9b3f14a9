/*
 * Looks up which hosts take in a domain's mail, as a blocking call around the asynchronous c-ares
 * library. The domain goes through ICU into its ASCII form, and one MX query is sent on a channel
 * made for this call. `Step` then drives the channel until `TakeAnswer` has noted an outcome or
 * the time is up. Hosts are sorted by preference on arrival, so the first group in the map is the
 * result. Failures and timeouts give an empty list.
 */
#include "platform/mxrecord/MxQuery.h"

#include <ares.h>
#include <arpa/nameser.h>
#include <poll.h>
#include <unicode/bytestream.h>
#include <unicode/idna.h>

#include <algorithm>
#include <chrono>
#include <map>
#include <memory>

namespace MxRecord {
namespace {

using namespace std::chrono_literals;

// Bounds the whole wait. One server is given up after about 1 + 2 = 3 seconds, but several servers
// would add up to more.
constexpr auto kLimit = 4s;
constexpr int kFirstWait = 1000; // milliseconds; the second try waits twice as long

// `came` is separate from the hosts because an error or a domain without MX records also ends the
// wait. Records 10 a, 10 b and 20 c become {10: [a, b], 20: [c]}.
struct Answer {
    bool came = false;
    std::map<int, std::vector<std::string>> hostsByPreference;
};

// Empty for a text that is no domain.
std::string ToAscii(const std::string& domain) {
    UErrorCode error = U_ZERO_ERROR;
    // Nontransitional keeps letters such as the German sharp s: "faß.de" becomes "xn--fa-hia.de",
    // not "fass.de", which may be another domain.
    const std::unique_ptr<icu::IDNA> idna(
        icu::IDNA::createUTS46Instance(UIDNA_NONTRANSITIONAL_TO_ASCII, error));
    std::string ascii;
    icu::StringByteSink<std::string> sink(&ascii);
    icu::IDNAInfo info;
    if (idna)
        idna->nameToASCII_UTF8(domain, sink, info, error);
    // ICU reports a bad name, such as one with an empty label, in `info` and not in `error`, so
    // both count.
    return U_SUCCESS(error) && !info.hasErrors() ? ascii : "";
}

// c-ares calls this for failures too, and from `ares_destroy` for a query still open. `came` is
// therefore set before the status is looked at.
void TakeAnswer(void* target, int status, int, unsigned char* bytes, int length) {
    auto& answer = *static_cast<Answer*>(target);
    answer.came = true;
    ares_mx_reply* records = nullptr;
    if (status != ARES_SUCCESS || ares_parse_mx_reply(bytes, length, &records) != ARES_SUCCESS)
        return;
    for (const ares_mx_reply* record = records; record; record = record->next)
        if (*record->host) // an empty one says that the domain takes no mail
            answer.hostsByPreference[record->priority].push_back(record->host);
    ares_free_data(records);
}

// Waits a moment for the channel's sockets, and lets it go on.
void Step(ares_channel channel) {
    ares_socket_t sockets[ARES_GETSOCK_MAXNUM];
    // The low 16 bits of the mask ask for reading and the next 16 for writing: bits 0 and 16 both
    // belong to `sockets[0]`.
    const unsigned wanted = ares_getsock(channel, sockets, ARES_GETSOCK_MAXNUM);
    std::vector<pollfd> watched;
    for (int i = 0; i < ARES_GETSOCK_MAXNUM; ++i)
        if (const short events =
                (wanted >> i & 1 ? POLLIN : 0) | (wanted >> (i + ARES_GETSOCK_MAXNUM) & 1 ? POLLOUT : 0))
            watched.push_back({sockets[i], events, 0});
    // Without an event c-ares must still be called, as only then does it notice timeouts and send
    // the second try.
    if (poll(watched.data(), watched.size(), 50) <= 0)
        return ares_process_fd(channel, ARES_SOCKET_BAD, ARES_SOCKET_BAD);
    // Error and hang-up bits count as readable, so that c-ares meets the error when it reads.
    for (const pollfd& socket : watched)
        ares_process_fd(channel, socket.revents & ~POLLOUT ? socket.fd : ARES_SOCKET_BAD,
                        socket.revents & POLLOUT ? socket.fd : ARES_SOCKET_BAD);
}

} // namespace

std::vector<std::string> QueryMainExchangers(const std::string& domain, const std::string& nameServer) {
    static const bool ready = ares_library_init(ARES_LIB_INIT_ALL) == ARES_SUCCESS;
    const std::string name = ToAscii(domain);
    Answer answer; // outlives the channel, whose end answers too
    ares_options options{};
    options.timeout = kFirstWait;
    options.tries = 2;
    ares_channel channel = nullptr;
    // The flags tell c-ares which fields of `options` to heed; `timeout` is in milliseconds only
    // through ARES_OPT_TIMEOUTMS.
    if (!ready || name.empty() || ares_init_options(&channel, &options, ARES_OPT_TIMEOUTMS | ARES_OPT_TRIES))
        return {};
    const std::unique_ptr<ares_channeldata, decltype(&ares_destroy)> owner(channel, ares_destroy);
    if (!nameServer.empty() && ares_set_servers_ports_csv(channel, nameServer.c_str()) != ARES_SUCCESS)
        return {};

    ares_query(channel, name.c_str(), ns_c_in, ns_t_mx, TakeAnswer, &answer);
    const auto deadline = std::chrono::steady_clock::now() + kLimit;
    while (!answer.came && std::chrono::steady_clock::now() < deadline)
        Step(channel);
    if (answer.hostsByPreference.empty())
        return {};
    return answer.hostsByPreference.begin()->second;
}

} // namespace MxRecord
