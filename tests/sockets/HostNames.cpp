/*
 * Answers look-ups of the test names by itself and passes other names on to the next getaddrinfo
 * that dlsym finds behind this one.
 */
#include "tests/sockets/HostNames.h"

#include <dlfcn.h>
#include <netdb.h>
#include <string>
#include <unistd.h>

// Takes the place of the system's function for everything in the process.
extern "C" __attribute__((visibility("default"))) int getaddrinfo(const char* name, const char* service,
                                                                  const addrinfo* hints, addrinfo** result) {
    static const auto system = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    const std::string host = name ? name : "";
    if (host == kSilentHost)
        for (;;)
            pause();
    if (host == kUnknownHost)
        return EAI_NONAME;
    // Without the caller's hints, so even one that wants IPv4 alone gets ::1.
    if (host == kIPv6Host)
        return system("::1", service, nullptr, result);
    if (host != kTwoAddresses)
        return system(name, service, hints, result);
    const int error = system("127.0.0.2", service, hints, result);
    return error ? error : system("127.0.0.1", service, hints, &(*result)->ai_next);
}
