#include "tests/mailwire/servers/Loopback.h"

#include "tests/mailwire/servers/WaitUntil.h"

#include <arpa/inet.h>
#include <fstream>
#include <mutex>
#include <random>
#include <sstream>
#include <stdexcept>
#include <sys/socket.h>
#include <sys/un.h>
#include <thread>
#include <unistd.h>

namespace {

sockaddr_in Loopback(int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

constexpr int kBlockSize = 100;

// The first of some ports that no other test program takes while this one runs. They lie below the ports that
// the system hands out: one of those could go to somebody else before the server has it.
int ClaimBlock() {
    constexpr int kFirst = 20000, kBlocks = 120;
    // The claim lasts as long as this descriptor. SOCK_CLOEXEC keeps started servers from
    // inheriting it and holding the block after the test has ended.
    const int claim = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0); // stays open
    const int start = std::random_device()() % kBlocks;
    for (int i = 0; i < kBlocks; ++i) {
        // With start 119 the third try (i = 2) gives block 1, which is ports 20100 to 20199.
        const int first = kFirst + (start + i) % kBlocks * kBlockSize;
        // A leading zero byte in sun_path puts the name into Linux's abstract namespace, where it
        // disappears together with its socket.
        sockaddr_un name{.sun_family = AF_UNIX, .sun_path = {}}; // without a file
        ("test ports " + std::to_string(first)).copy(name.sun_path + 1, sizeof name.sun_path - 1);
        if (bind(claim, reinterpret_cast<const sockaddr*>(&name), sizeof name) == 0)
            return first;
    }
    throw std::runtime_error("all ports are taken");
}

} // namespace

int Listen(int& port) {
    const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address = Loopback(0);
    socklen_t length = sizeof address;
    // Port 0 lets the system choose, and getsockname tells which port it was.
    if (bind(socket, reinterpret_cast<sockaddr*>(&address), length) != 0 || listen(socket, 8) != 0 ||
        getsockname(socket, reinterpret_cast<sockaddr*>(&address), &length) != 0)
        throw std::runtime_error("no port on the loopback address");
    port = ntohs(address.sin_port);
    return socket;
}

int ConnectTo(int port) {
    const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const sockaddr_in address = Loopback(port);
    if (connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0)
        return socket;
    close(socket);
    return -1;
}

int FreePort() {
    static std::mutex mutex;
    static int next = 0;
    const std::lock_guard lock(mutex);
    for (;;) {
        // True at the first call and after the last port of a block: 20199 is followed by 20200,
        // which may belong to another program, so a new block is claimed.
        if (next % kBlockSize == 0)
            next = ClaimBlock();
        const int port = next++, socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        const sockaddr_in address = Loopback(port);
        const bool isFree = bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
        close(socket);
        if (isFree)
            return port;
    }
}

void WaitForPort(int port, const std::string& logFile) {
    const auto deadline = std::chrono::steady_clock::now() + Patience();
    while (std::chrono::steady_clock::now() < deadline) {
        if (const int socket = ConnectTo(port); socket >= 0) {
            close(socket);
            return;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    std::ostringstream log;
    log << std::ifstream(logFile).rdbuf();
    throw std::runtime_error("the server does not answer: " + log.str());
}

void WaitForClosedPort(int port) {
    WaitUntil([port] {
        const int socket = ConnectTo(port);
        if (socket >= 0)
            close(socket);
        return socket < 0;
    });
}
