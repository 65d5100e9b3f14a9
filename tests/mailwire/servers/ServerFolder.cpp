#include "tests/mailwire/servers/ServerFolder.h"

#include <arpa/inet.h>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <pwd.h>
#include <sstream>
#include <stdexcept>
#include <sys/socket.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

ServerFolder::ServerFolder() : m_path("/tmp/mail.XXXXXX") {
    if (!mkdtemp(m_path.data()) || chmod(m_path.c_str(), 0755) != 0)
        throw std::runtime_error("no temporary folder");
}

ServerFolder::~ServerFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(m_path, ignored);
}

void ServerFolder::Write(const std::string& name, const std::string& content) const {
    std::ofstream(*this / name, std::ios::binary) << content;
}

void ServerFolder::MakeFolder(const std::string& name, const char* owner) const {
    std::filesystem::create_directories(*this / name);
    const passwd* user = getpwnam(owner);
    if (!user || chown((*this / name).c_str(), user->pw_uid, user->pw_gid) != 0)
        throw std::runtime_error("the mail servers can only be tested as root");
}

namespace {

sockaddr_in Loopback(int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

} // namespace

int FreePort() {
    const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = Loopback(0);
    socklen_t length = sizeof address;
    bind(socket, reinterpret_cast<sockaddr*>(&address), length);
    getsockname(socket, reinterpret_cast<sockaddr*>(&address), &length);
    close(socket);
    return ntohs(address.sin_port);
}

void WaitForPort(int port, const std::string& logFile) {
    const sockaddr_in address = Loopback(port);
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (std::chrono::steady_clock::now() < deadline) {
        const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
        const bool open = connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
        close(socket);
        if (open)
            return;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    std::ostringstream log;
    log << std::ifstream(logFile).rdbuf();
    throw std::runtime_error("the server does not answer: " + log.str());
}
