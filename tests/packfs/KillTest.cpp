/*
 * Kills a process at changing moments while it adds, deletes and rebuilds, and then checks in the
 * parent that the package opens, that the entries from before are intact and that each listed
 * entry can be read. The child works on its copy of the Package object but on the same file.
 */
#include "tests/packfs/Package.h"

#include <gtest/gtest.h>

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Adds, deletes and rebuilds until it is killed.
[[noreturn]] void ChangeForEver(Package& package) {
    package.Open();
    for (int round = 0;; ++round) {
        const std::string name = std::to_string(round % 7) + ".txt";
        package->Delete(name.c_str());
        // Sizes differ from round to round, and the seven names soon come back, so slots are freed
        // and used again.
        Add(*package, name, std::string(round % 5000, 'x'));
        if (round % 5 == 0)
            package->Rebuild();
    }
}

TEST(KillTest, ProcessKilledWhileItChangesAPackageLeavesItWhole) {
    Package package("killed/package.fs");
    std::filesystem::create_directory("killed");
    ASSERT_TRUE(package.Create(2));
    for (int i = 0; i < 5; ++i)
        ASSERT_TRUE(Add(*package, "kept" + std::to_string(i), std::string(3000, 'a' + i)));
    for (int kill = 0; kill < 60; ++kill) {
        const pid_t child = fork();
        if (child == 0)
            ChangeForEver(package);
        // From 1 up to about 9 milliseconds.
        usleep(1000 + kill * 137); // any moment will do
        ::kill(child, SIGKILL);
        // Waits until the child is really gone, so that it can't write any more.
        waitpid(child, nullptr, 0);

        ASSERT_TRUE(package.Open());
        for (int i = 0; i < 5; ++i)
            ASSERT_EQ(Read(*package, "kept" + std::to_string(i)), std::string(3000, 'a' + i));
        for (const auto& [name, content] : ReadAll(*package))
            ASSERT_NE(content, "missing") << name;
    }
    std::filesystem::remove_all("killed");
}

} // namespace
