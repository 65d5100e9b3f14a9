/*
 * Checks the task queue of the UI thread: order, delay, cancelling and release. Posting only
 * queues a task; it runs when the test turns the event loop by WaitFor, Settle or RunOnce, so
 * effects are looked at after one of these.
 */
#include "platform/viewkit/Testing.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

#include <thread>

using namespace ZQ::Testing;
using testing::ElementsAre;

TEST(Tasks, FromManyThreadsRunInPostingOrderOnTheUiThread) {
    constexpr int kThreads = 8, kEach = 1000;
    const auto ui = std::this_thread::get_id();
    std::vector<int> next(kThreads);
    int run = 0, wrong = 0;
    std::vector<std::thread> threads;
    for (int thread = 0; thread < kThreads; ++thread)
        threads.emplace_back([&, thread] {
            for (int i = 0; i < kEach; ++i)
                Tasks().Post(new FunctionTask([&, thread, i] {
                    // The counters need no lock, as these tasks run on the UI thread and WaitFor
                    // reads them there. A number out of its thread's turn counts as wrong.
                    wrong += next[thread]++ != i || std::this_thread::get_id() != ui;
                    ++run;
                }));
        });
    for (auto& thread : threads)
        thread.join();
    EXPECT_TRUE(WaitFor([&] { return run == kThreads * kEach; }));
    EXPECT_EQ(wrong, 0);
}

TEST(Tasks, DelayedOnesRunByTimeAndCancelledOnesNever) {
    std::vector<int> order;
    const auto note = [&](int number) {
        return new FunctionTask([&order, number] { order.push_back(number); });
    };
    Tasks().DelayPost(note(3), 500);
    // Due at the same time as 2, so Cancel has to go by the handle.
    void* const cancelled = Tasks().DelayPost(note(0), 250);
    Tasks().DelayPost(note(2), 250);
    void* const due = Tasks().DelayPost(note(1), 0);
    EXPECT_NE(due, nullptr);
    Tasks().Cancel(cancelled);
    EXPECT_TRUE(WaitFor([&] { return order.size() == 3; }));
    Tasks().Cancel(due); // late: hits nothing
    Tasks().Post(note(4));
    Settle();
    EXPECT_THAT(order, ElementsAre(1, 2, 3, 4));
}

TEST(Tasks, AreReleasedAlsoWhenTheyThrow) {
    const auto witness = std::make_shared<int>();
    Tasks().Post(new FunctionTask([witness] { throw 1; }));
    void* const never = Tasks().DelayPost(new FunctionTask([witness] {}), 100'000);
    // One owner here and one in the function of each task.
    EXPECT_EQ(witness.use_count(), 3);
    Tasks().Cancel(never);
    Settle();
    EXPECT_EQ(witness.use_count(), 1);
}

TEST(Tasks, RunInsideATaskThatWaits) {
    std::vector<int> order;
    Tasks().Post(new FunctionTask([&] {
        // The second task has to run inside this one, or the loop would not end.
        while (order.empty())
            ZQ::UI::GetApplication()->RunOnce();
        order.push_back(2);
    }));
    Tasks().Post(new FunctionTask([&] { order.push_back(1); }));
    EXPECT_TRUE(WaitFor([&] { return order.size() == 2; }));
    EXPECT_THAT(order, ElementsAre(1, 2));
}
