#include "DllUIWrapper/loop/CommonLoop.h"

#include <boost/thread/thread.hpp>
#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <latch>
#include <stdexcept>
#include <thread>
#include <vector>

using Varnu::CreateNamedLoop;

namespace {

class CommonLoop : public testing::Test {
protected:
    CommonLoop() { loop->Start(); }
    ~CommonLoop() override { loop->Stop(); }

    // Keeps the loop busy as long as it lives.
    class Hold {
    public:
        explicit Hold(Varnu::ICommonLoopAction& loop) {
            std::promise<void> begun;
            loop.Post([&begun, end = m_end.get_future().share()] {
                begun.set_value();
                end.wait();
            });
            begun.get_future().wait();
        }
        ~Hold() { m_end.set_value(); }

    private:
        std::promise<void> m_end;
    };

    // Returns when all that is queued has run.
    void Finish() {
        std::promise<void> done;
        loop->PriorityPost(-1, [&done] { done.set_value(); });
        done.get_future().wait();
    }

    const boost::shared_ptr<Varnu::ICommonLoopAction> loop = CreateNamedLoop("loop.test");
};

struct Order {
    std::vector<int> priorities; // of the tasks A, B, C ... in posting order
    std::string runs;
};

class CommonLoopOrder : public CommonLoop, public testing::WithParamInterface<Order> {};

TEST_P(CommonLoopOrder, FollowsFromPrioritiesAlone) {
    std::string ran;
    std::latch left(GetParam().priorities.size());
    {
        const Hold hold(*loop);
        char name = 'A';
        for (const int priority : GetParam().priorities)
            loop->PriorityPost(priority, [&, name = name++] {
                ran += name;
                left.count_down();
            });
    }
    left.wait();
    EXPECT_EQ(ran, GetParam().runs);
}

INSTANTIATE_TEST_SUITE_P(, CommonLoopOrder,
                         testing::Values(Order{{0, 0, 0, 0, 0}, "ABDEC"},
                                         Order{{0, 0, 0, 0, 0, 0, 0, 0}, "ABDHGFEC"},
                                         Order{{0, 10, 0, 100, 10, 0}, "DBEAFC"}));

TEST_F(CommonLoop, SynchronousAndDelayedTasksPassAQueueThatNeverEnds) {
    std::atomic<bool> end = false;
    boost::function<void()> again = [&] {
        if (!end)
            loop->PriorityPost(1, again);
    };
    loop->PriorityPost(1, again);
    loop->PriorityPost(1, again);

    bool onLoop = false;
    loop->RunInThread([&] { onLoop = loop->IsSameThread(); });
    EXPECT_TRUE(onLoop);
    EXPECT_FALSE(loop->IsSameThread());

    std::promise<void> delayed;
    EXPECT_TRUE(loop->DelayPost([&] { delayed.set_value(); }, 1));
    delayed.get_future().wait();
    end = true;
    Finish();
}

TEST_F(CommonLoop, ExceptionsEndWithTheirTask) {
    const std::vector<boost::function<void()>> throwing = {[] { throw std::runtime_error("failed"); },
                                                           [] { throw 1; },
                                                           [] { throw boost::thread_interrupted(); }};
    for (const auto& task : throwing) {
        loop->Post(task);
        loop->DelayPost(task, 0);
        loop->RunInThread(task);
        loop->RunInThread([&] { loop->RunInThread(task); });
    }
    loop->Post({});
    Finish();
}

TEST_F(CommonLoop, CancelledPostNeverRunsEvenIfItWasDue) {
    bool ran = false;
    {
        const Hold hold(*loop);
        const auto due = loop->DelayPost([&] { ran = true; }, 0);
        loop->CancelPost(due);
        loop->CancelPost(due);
        loop->CancelPost({});
    }
    // Comes after the cancelled one, as its timer is later.
    std::promise<void> later;
    loop->DelayPost([&] { later.set_value(); }, 1);
    later.get_future().wait();
    EXPECT_FALSE(ran);
}

TEST_F(CommonLoop, HandleMayOutliveItsLoop) {
    auto other = CreateNamedLoop("loop.other");
    other->Start();
    const auto handle = other->DelayPost([] {}, 0);
    other->Stop();
    other.reset();
    loop->CancelPost(handle);
}

TEST_F(CommonLoop, StoppedLoopDropsPostsAndNeverKeepsACallerWaiting) {
    bool ran = false;
    const auto attempt = [&](Varnu::ICommonLoopAction& stopped) {
        EXPECT_FALSE(stopped.IsStarted());
        stopped.Post([&] { ran = true; });
        EXPECT_FALSE(stopped.DelayPost([&] { ran = true; }, 0));
        std::thread::id runner;
        stopped.RunInThread([&] { runner = std::this_thread::get_id(); });
        EXPECT_EQ(runner, std::this_thread::get_id());
        EXPECT_FALSE(stopped.IsSameThread());
    };
    attempt(*CreateNamedLoop("loop.new"));
    loop->Stop();
    attempt(*loop);
    loop->Start();
    Finish();
    EXPECT_FALSE(ran);
}

TEST_F(CommonLoop, StopDropsTheQueueAndLetsDelayedPostsRun) {
    bool queued = false;
    bool delayed = false;
    loop->DelayPost([&] { delayed = true; }, 20);
    loop->Post([&] {
        loop->Post([&] { queued = true; });
        loop->Stop();
    });
    loop->RunInThread({});
    while (loop->IsStarted())
        std::this_thread::yield();
    loop->Start();
    std::promise<void> later;
    loop->DelayPost([&] { later.set_value(); }, 21);
    later.get_future().wait();
    EXPECT_FALSE(queued);
    EXPECT_TRUE(delayed);
}

TEST_F(CommonLoop, EndDropsTheDelayedPostsAndLetsTheThreadGo) {
    bool ran = false;
    auto held = std::make_shared<std::promise<void>>();
    const auto released = held->get_future();
    loop->RunInThread([&] {
        loop->DelayPost([&] { ran = true; }, 0);
        loop->DelayPost([held = std::move(held)] {}, 3'600'000);
        loop->End();
    });
    EXPECT_EQ(released.wait_for(std::chrono::minutes(1)), std::future_status::ready);
    EXPECT_FALSE(ran);
}

// The first thread is stuck when the loop is stopped; it gets a second, then an interruption.
TEST_F(CommonLoop, RestartedLoopWaitsForTheTaskOfTheFormerThread) {
    std::promise<void> begun;
    std::atomic<bool> running = true;
    std::promise<void> restarted;
    loop->Post([&, mayEnd = restarted.get_future().share()] {
        begun.set_value();
        try {
            boost::this_thread::sleep_for(boost::chrono::hours(1));
        } catch (const boost::thread_interrupted&) {
            mayEnd.wait();
            loop->RunInThread({});
        }
        running = false;
    });
    begun.get_future().wait();
    loop->Stop();
    loop->Start();
    bool together = true;
    loop->Post([&] { together = running; });
    restarted.set_value();
    Finish();
    EXPECT_FALSE(together);
}

TEST_F(CommonLoop, StartsStopsPostsAndSynchronousCallsMayRace) {
    std::atomic<int> ran = 0;
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&, i] {
            for (int turn = 0; turn < 200; ++turn) {
                if (i == 0)
                    loop->Stop();
                loop->Start();
                loop->Post([] {});
                loop->RunInThread([&] { ++ran; });
            }
        });
    threads.clear();
    EXPECT_EQ(ran, 800);
    loop->Start();
    Finish();
}

TEST_F(CommonLoop, TenThousandPostsFromEightThreadsRunOnceAndAlone) {
    int ran = 0; // not atomic: the loop is what keeps its tasks apart
    std::vector<std::jthread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&] {
            for (int post = 0; post < 1250; ++post)
                loop->PriorityPost(post % 3, [&ran] { ++ran; });
        });
    threads.clear();
    Finish();
    EXPECT_EQ(ran, 10000);
}

TEST_F(CommonLoop, ACallOnAStoppingLoopWaitsForTheRunningTask) {
    std::atomic<bool> running = false;
    loop->Post([&] {
        running = true;
        while (loop->IsStarted())
            std::this_thread::yield();
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        running = false;
    });
    while (!running)
        std::this_thread::yield();
    const std::jthread stopper([&] { loop->Stop(); });
    while (loop->IsStarted())
        std::this_thread::yield();
    loop->RunInThread([&] { EXPECT_FALSE(running); });
}

TEST_F(CommonLoop, WhatATaskThrowsIsWrittenToTheErrorStream) {
    testing::internal::CaptureStderr();
    loop->RunInThread([] { throw std::runtime_error("no luck"); });
    EXPECT_NE(testing::internal::GetCapturedStderr().find("no luck"), std::string::npos);
}

} // namespace
