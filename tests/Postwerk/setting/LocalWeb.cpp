#include "tests/Postwerk/setting/LocalWeb.h"

#include "platform/webwire/Transfer.h"

#include <atomic>
#include <cctype>
#include <dlfcn.h>
#include <netdb.h>
#include <string>

namespace {
std::atomic<int> s_port = 0;
}

LocalWeb::LocalWeb(int port) {
    s_port = port;
    Webwire::AllowLoopback(true);
}

LocalWeb::~LocalWeb() {
    s_port = 0;
}

// Takes the place of the system's function for everything in the process.
extern "C" __attribute__((visibility("default"))) int getaddrinfo(const char* name, const char* service,
                                                                  const addrinfo* hints, addrinfo** result) {
    static const auto system = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    const std::string host = name ? name : "";
    if (host.find('.') == host.npos || !std::isalpha(static_cast<unsigned char>(host.back())))
        return system(name, service, hints, result);
    const int port = s_port;
    return port ? system("127.0.0.1", std::to_string(port).c_str(), hints, result) : EAI_NONAME;
}
