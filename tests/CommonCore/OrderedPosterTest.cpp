/*
 * Posts tasks to a named loop through a poster and checks the order in which they run. The fixture
 * starts the loop before each test and stops it afterwards. Latches hold a task back, so that more
 * can be queued behind it or the loop stopped over it. RunOut then waits for the queue to drain,
 * so that the results can be read without a lock.
 */
#include "DllUIWrapper/loop/OrderedPoster.h"

#include <gtest/gtest.h>

#include <latch>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

using namespace std::chrono_literals;

namespace {

class OrderedPoster : public testing::Test {
protected:
    OrderedPoster() { loop->Start(); }
    ~OrderedPoster() override { loop->Stop(); }

    const boost::shared_ptr<Varnu::ICommonLoopAction> loop = Varnu::CreateNamedLoop("loop.test");
    Varnu::COrderedPoster poster{loop};
};

TEST_F(OrderedPoster, KeepsPostingOrderWithinEachPriority) {
    std::string ran;
    std::latch begin(1);
    // Holds the loop until everything is queued, or early tasks would run before later ones of
    // higher priority arrive.
    poster.Post([&] { begin.wait(); });
    for (char name = 'a'; name <= 'j'; ++name) {
        poster.Post([&ran, name] {
            ran += name;
            throw std::runtime_error("the next one runs all the same");
        });
        poster.PriorityPost(5, [&ran, name] { ran += char(name - 'a' + 'A'); });
    }
    poster.Post({});
    EXPECT_FALSE(poster.RunOut(0ms));
    begin.count_down();
    EXPECT_TRUE(poster.RunOut(10s));
    EXPECT_EQ(ran, "ABCDEFGHIJabcdefghij");
}

TEST_F(OrderedPoster, KeepsTheOrderOfEachOfManyThreads) {
    // With -1 the first task needs no special case: exchange gives -1, which is 0 - 1.
    std::vector<int> last(8, -1);
    bool ordered = true;
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 8; ++thread)
        threads.emplace_back([&, thread] {
            for (int i = 0; i < 1000; ++i)
                poster.Post([&, thread, i] { ordered = ordered && std::exchange(last[thread], i) == i - 1; });
        });
    // Joins the threads, so that nothing is posted after RunOut has begun.
    threads.clear();
    EXPECT_TRUE(poster.RunOut(10s));
    EXPECT_TRUE(ordered);
    EXPECT_EQ(last, std::vector<int>(8, 999));
}

TEST_F(OrderedPoster, StoppedLoopDropsWhatWaitsAndStartsAfresh) {
    std::string ran;
    std::latch stopped(1);
    std::latch begun(1);
    poster.Post([&] {
        begun.count_down();
        stopped.wait();
    });
    begun.wait();
    poster.Post([&] { ran += "old"; });
    poster.PriorityPost(1, [&] { ran += "old"; });
    std::jthread stop([&] { loop->Stop(); });
    // Were the first task let go earlier, the loop could still run the old ones.
    while (loop->IsStarted())
        std::this_thread::yield();
    stopped.count_down();
    stop.join();
    poster.Post([&] { ran += "dropped"; });
    EXPECT_TRUE(poster.RunOut(0ms));

    loop->Start();
    poster.Post([&] { ran += "new"; });
    EXPECT_TRUE(poster.RunOut(10s));
    EXPECT_EQ(ran, "new");
}

} // namespace
