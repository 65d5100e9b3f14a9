#include "host/SingleInstance.h"

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

using namespace std::chrono_literals;

constexpr char kChannel[] = ".channel";

// Anybody on this computer can connect to the socket, or take its name first.
bool IsOwnUser(int line) {
    ucred peer{};
    socklen_t size = sizeof peer;
    return getsockopt(line, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

// `join` binds or connects it; -1 when that fails. In the folder nobody else can take its name. Where that
// can't hold one, as on some disks, its name belongs to no file.
int OpenSocket(int folder, int (*join)(int, const sockaddr*, socklen_t)) {
    struct stat status {};
    fstat(folder, &status);
    sockaddr_un inside{AF_UNIX, {}}, outside{AF_UNIX, {}};
    std::snprintf(inside.sun_path, sizeof inside.sun_path, "/proc/self/fd/%d/%s", folder, kChannel);
    std::snprintf(outside.sun_path + 1, sizeof outside.sun_path - 1, "zorvan-%ju-%ju",
                  std::uintmax_t(status.st_dev), std::uintmax_t(status.st_ino));
    const int result = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    for (const sockaddr_un& address : {inside, outside})
        if (join(result, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0)
            return result;
    close(result);
    return -1;
}

bool AskToRaise(int folder) {
    const int line = OpenSocket(folder, connect);
    if (line < 0)
        return false;
    const timeval patience{10, 0};
    setsockopt(line, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    char answer = 0;
    const bool isRaised = IsOwnUser(line) && read(line, &answer, 1) == 1;
    close(line);
    return isRaised;
}

} // namespace

// The system keeps a process, and its locks, as long as one of its threads writes to a share that is gone.
CSingleInstance::~CSingleInstance() {
    if (m_thread.joinable()) {
        shutdown(m_listener, SHUT_RDWR);
        m_thread.join();
        close(m_listener);
    }
    close(m_folder);
}

bool CSingleInstance::Claim(const std::string& folder, const raise_t& raise) {
    m_folder = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (m_folder < 0)
        return true;
    const auto limit = std::chrono::steady_clock::now() + 40s;
    while (flock(m_folder, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        if (AskToRaise(m_folder) || std::chrono::steady_clock::now() > limit)
            return false;
        std::this_thread::sleep_for(100ms);
    }
    unlinkat(m_folder, kChannel, 0); // left by the last program
    m_listener = OpenSocket(m_folder, bind);
    if (listen(m_listener, 4) == 0)
        m_thread = std::thread([this, raise] { __Listen(raise); });
    return true;
}

void CSingleInstance::__Listen(const raise_t& raise) {
    for (;;) {
        const int line = accept4(m_listener, nullptr, nullptr, SOCK_CLOEXEC);
        if (line < 0 && errno == EINTR)
            continue;
        if (line < 0)
            return;
        if (IsOwnUser(line) && raise())
            send(line, "!", 1, MSG_NOSIGNAL);
        close(line);
    }
}
