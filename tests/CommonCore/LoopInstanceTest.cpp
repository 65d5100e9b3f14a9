#include "DllUIWrapper/loop/LoopInstance.h"

#include <gtest/gtest.h>

#include <latch>
#include <thread>
#include <vector>

namespace {

TEST(LoopInstance, FirstCheckFromManyThreadsLosesNoPost) {
    for (int round = 0; round < 20; ++round) {
        Varnu::LoopNS::CLoopInstance loop("loop.test");
        std::latch ran(8);
        std::vector<std::jthread> threads;
        for (int i = 0; i < 8; ++i)
            threads.emplace_back([&] { loop.Check().Post([&] { ran.count_down(); }); });
        ran.wait();
        threads.clear();
        loop.Stop();
    }
}

TEST(LoopInstance, OnlyCheckRevivesAStoppedLoop) {
    Varnu::LoopNS::CLoopInstance loop("loop.test");
    bool dropped = true;
    const auto attempt = [&] {
        loop.Post([&] { dropped = false; });
        loop.PriorityPost(1, [&] { dropped = false; });
        EXPECT_FALSE(loop.DelayPost(0, [&] { dropped = false; }));
        std::latch ran(1);
        loop.Check().Post([&] { ran.count_down(); });
        ran.wait();
    };
    attempt();
    loop.Stop();
    attempt();
    loop.Stop();
    EXPECT_TRUE(dropped);
}

TEST(LoopInstance, RunsOutBeforeItStops) {
    using namespace std::chrono_literals;
    Varnu::LoopNS::CLoopInstance loop("loop.test");
    EXPECT_TRUE(loop.RunOut(1h)); // nothing can wait there
    std::latch blocked(1);
    int ran = 0;
    loop.Check().Post([&] { blocked.wait(); });
    for (int i = 0; i < 5; ++i)
        loop.Post([&] { ++ran; });
    EXPECT_FALSE(loop.RunOut(1ms));
    blocked.count_down();
    EXPECT_TRUE(loop.RunOut(1h));
    EXPECT_EQ(ran, 5);
    loop.Stop();
}

} // namespace
