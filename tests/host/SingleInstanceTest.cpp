/*
 * Claims a folder in this process and then starts a forked child that claims the same one, to see
 * whether the running program's callback fires. The child reports through its exit status, and the
 * parent waits for it before reading the atomic counter. The first test changes the child's user,
 * the second occupies a socket name beforehand.
 */
#include "host/SingleInstance.h"

#include <gtest/gtest.h>

#include <atomic>
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Where another user reaches it.
std::string MakeFolder() {
    const auto folder =
        std::filesystem::temp_directory_path() / ("single_instance_test." + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    return folder;
}

// Starts the program once more, as this user. Who isn't answered asks again, for so many seconds.
void StartAgain(const std::string& folder, uid_t user, unsigned patience) {
    const pid_t child = fork();
    if (child == 0) {
        // A handler or ignore setting inherited over fork would keep the alarm from ending a child
        // that is still asking.
        signal(SIGALRM, SIG_DFL);
        alarm(patience);
        CSingleInstance second;
        // Zero means that the user was changed and Claim returned false, so the child didn't
        // become the first instance.
        _exit(setuid(user) != 0 || second.Claim(folder, [] { return true; }));
    }
    int status = 0;
    waitpid(child, &status, 0);
    // Death by signal passes too, as an unanswered child ends that way. The counter tells the two
    // outcomes apart.
    EXPECT_TRUE(WIFSIGNALED(status) || WEXITSTATUS(status) == 0);
}

TEST(SingleInstance, OnlyItsOwnUserRaisesTheProgram) {
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can start a program as somebody else";
    const std::string folder = MakeFolder();
    std::atomic<int> raised = 0;
    CSingleInstance first;
    ASSERT_TRUE(first.Claim(folder, [&] { return ++raised > 0; }));
    StartAgain(folder, geteuid(), 30);
    EXPECT_EQ(raised, 1);
    constexpr uid_t kNobody = 65534;
    StartAgain(folder, kNobody, 1);
    EXPECT_EQ(raised, 1);
    std::filesystem::remove_all(folder);
}

// Whoever has seen its name in the list of sockets can take it while the program doesn't run.
TEST(SingleInstance, IsReachedAlsoWhenSomebodyElseHoldsTheNameOfItsSocket) {
    const std::string folder = MakeFolder();
    struct stat status {};
    ASSERT_EQ(stat(folder.c_str(), &status), 0);
    sockaddr_un name{AF_UNIX, {}};
    // Byte 0 stays zero, which on Linux puts the name in the abstract namespace, not in the file
    // system.
    std::snprintf(name.sun_path + 1, sizeof name.sun_path - 1, "zorvan-%ju-%ju",
                  std::uintmax_t(status.st_dev), std::uintmax_t(status.st_ino));
    const int other = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    ASSERT_EQ(bind(other, reinterpret_cast<const sockaddr*>(&name), sizeof name), 0);
    ASSERT_EQ(listen(other, 1), 0);

    std::atomic<int> raised = 0;
    CSingleInstance first;
    ASSERT_TRUE(first.Claim(folder, [&] { return ++raised > 0; }));
    StartAgain(folder, geteuid(), 30);
    EXPECT_EQ(raised, 1);
    close(other);
    std::filesystem::remove_all(folder);
}

} // namespace
