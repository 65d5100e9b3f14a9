/*
 * Posts one blocking task into each of twenty folders, counts the threads that serve them and
 * waits for these to end.
 */
#include "DllUIWrapper/loop/PlaceLoops.h"

#include <gtest/gtest.h>

#include <fstream>
#include <latch>
#include <thread>

namespace {

int CountThreads() {
    int count = 0;
    // Linux has a folder here for each thread of the process, with the thread's name in "comm".
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
        std::string name;
        std::getline(std::ifstream(thread.path() / "comm"), name);
        count += name == "loop.place";
    }
    return count;
}

// Who saves into many folders would otherwise collect them from morning to evening.
TEST(PlaceLoops, EndTheirThreadsWithTheirWork) {
    constexpr int kFolders = 20;
    std::latch begun(kFolders), end(1);
    for (int i = 0; i < kFolders; ++i)
        Varnu::CPlaceLoops::Post("/" + std::to_string(i) + "/file", [&] {
            begun.count_down();
            end.wait();
        });
    // Were two folders to share a thread, its first task would block it and this wait would never
    // end.
    begun.wait(); // none waits for another
    EXPECT_EQ(CountThreads(), kFolders);
    end.count_down();
    // A thread may outlive its task a little, so the count is polled for up to 20 seconds.
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    while (CountThreads() > 0 && std::chrono::steady_clock::now() < deadline)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_EQ(CountThreads(), 0);
}

} // namespace
