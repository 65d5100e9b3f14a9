#include "tests/Postwerk/setting/LocalWeb.h"

#include "platform/webwire/Transfer.h"
#include "tests/mailwire/servers/Loopback.h"

#include <atomic>
#include <cctype>
#include <dlfcn.h>
#include <netdb.h>
#include <string>

namespace {
std::atomic<int> s_port = 0;

// The handshake is put off until the first read, in the connection's own thread, so a client that
// connects and stays silent can't hold up the accepting loop.
constexpr char kServer[] = R"(
import functools, http.server, ssl, sys
port, folder = sys.argv[1:]
handler = functools.partial(http.server.SimpleHTTPRequestHandler, directory=folder)
server = http.server.ThreadingHTTPServer(("127.0.0.1", int(port)), handler)
context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
context.load_cert_chain("site.pem", "site.key")
server.socket = context.wrap_socket(server.socket, server_side=True, do_handshake_on_connect=False)
server.serve_forever()
)";
} // namespace

LocalWeb::LocalWeb(const std::string& host, const std::string& folder) {
    const int port = FreePort();
    RunCommand({"openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1",
                "-nodes", "-days", "30", "-keyout", "site.key", "-out", "site.pem", "-subj", "/CN=" + host,
                "-addext", "subjectAltName=DNS:" + host});
    m_server = std::make_unique<Process>(
        std::vector<std::string>{"/usr/bin/python3", "-c", kServer, std::to_string(port), folder});
    WaitForPort(port, "");
    Webwire::Trust("site.pem");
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
