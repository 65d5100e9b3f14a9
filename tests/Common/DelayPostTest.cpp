#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "DllUIWrapper/platform/LoopDelayPostProxy.h"
#include "DllUIWrapper/platform/TimerPostProxy.h"
#include "platform/viewkit/Testing.h"

#include <gtest/gtest.h>

#include <future>
#include <memory>
#include <thread>

using namespace Varnu;
using ZQ::Testing::Settle;
using ZQ::Testing::WaitFor;

TEST(UILoop, RunsPostsOnTheUiThreadAndDirectCallsOnTheCallers) {
    const auto ui = std::this_thread::get_id();
    std::thread::id posted, direct, worker;
    std::thread([&] {
        worker = std::this_thread::get_id();
        UILoop::Post([&] { posted = std::this_thread::get_id(); });
        UILoop::RunInThread([&] { direct = std::this_thread::get_id(); });
    }).join();
    Settle();
    EXPECT_EQ(posted, ui);
    EXPECT_EQ(direct, worker);
}

TEST(DelayPostProxy, RunsOnceAfterTheLastRestart) {
    CDelayPostProxy proxy;
    proxy.SetDelay(5);
    int first = 0, second = 0;
    proxy.Restart([&] { ++first; });
    proxy.Restart([&] {
        if (++second == 1)
            proxy.StartDelayPost(5);
    });
    EXPECT_TRUE(WaitFor([&] { return second == 2; }));
    EXPECT_EQ(first, 0);
}

TEST(DelayPostProxy, MayGoBeforeItsCallRunsAndWhileItRuns) {
    bool ran = false;
    auto unheard = std::make_unique<CDelayPostProxy>();
    unheard->SetCallback([&] { ran = true; });
    unheard->StartDelayPost(1);
    unheard.reset();

    auto own = std::make_unique<CDelayPostProxy>();
    const auto witness = std::make_shared<int>(7);
    int seen = 0;
    own->SetCallback([&own, &seen, witness] {
        own.reset();
        seen = *witness;
    });
    own->StartDelayPost(5);
    EXPECT_TRUE(WaitFor([&] { return seen == 7; }));
    EXPECT_FALSE(ran);
}

TEST(LoopDelayPostProxy, NeedsARunningApplicationLoopAndRunsThere) {
    auto* loop = LoopNS::CDbLoop::GetInstance();
    const auto proxy = CAppDelayPostProxy::CreateOne();
    std::promise<bool> onLoop;
    const auto worker = CreateNamedLoop("loop.test");
    worker->Start();
    bool ranEarly = false;
    proxy->SetCallback([&] { ranEarly = true; });
    proxy->StartDelayPost(0); // nobody runs it

    std::thread::id loopThread;
    loop->Check().Run([&] { loopThread = std::this_thread::get_id(); });
    loop->Run([&] { proxy->Restart([&] { onLoop.set_value(std::this_thread::get_id() == loopThread); }); });
    EXPECT_TRUE(onLoop.get_future().get());
    EXPECT_FALSE(ranEarly);
    loop->Stop();

    const auto named = CNamedDelayPostProxy::CreateOneFor(worker);
    std::promise<bool> onWorker;
    worker->RunInThread([&] { named->Restart([&] { onWorker.set_value(worker->IsSameThread()); }); });
    EXPECT_TRUE(onWorker.get_future().get());
    worker->Stop();
}

TEST(TimerPostProxy, TicksUntilItIsStoppedAlsoByItsOwnTick) {
    const auto timer = CTimerPostProxy::CreateTimer();
    timer->Stop();
    EXPECT_FALSE(timer->IsRunning());
    int ticks = 0;
    timer->SetInterval(1);
    timer->Set([&] {
        if (++ticks == 3)
            timer->Stop();
    });
    timer->Start();
    EXPECT_TRUE(WaitFor([&] { return ticks == 3; }));
    EXPECT_FALSE(timer->IsRunning());
    EXPECT_FALSE(WaitFor([&] { return ticks > 3; }, 30));
}

TEST(TimerPostProxy, MayGoDuringItsOwnTick) {
    auto timer = CTimerPostProxy::CreateTimer();
    int ticks = 0;
    timer->SetInterval(1);
    timer->Set([&] {
        ++ticks;
        timer.reset();
    });
    timer->Start();
    EXPECT_TRUE(WaitFor([&] { return ticks == 1; }));
    EXPECT_FALSE(WaitFor([&] { return ticks > 1; }, 30));
}
