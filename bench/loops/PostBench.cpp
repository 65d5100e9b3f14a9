#include "DllUIWrapper/loop/CommonLoop.h"
#include "DllUIWrapper/loop/OrderedPoster.h"

#include <benchmark/benchmark.h>
#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/post.hpp>
#include <malloc.h>

#include <atomic>
#include <latch>
#include <thread>

// Eight threads hand small tasks to one loop thread, measured until the last task has run.
namespace {

constexpr int POSTERS = 8;
constexpr int POSTS = 50000; // of each thread

template <class Post>
void PostFromAll(benchmark::State& state, const Post& post) {
    std::size_t heapBefore = 0;
    std::size_t heapAfter = 0;
    for (auto _ : state) {
        std::latch ran(POSTERS * POSTS);
        std::vector<std::jthread> posters;
        for (int i = 0; i < POSTERS; ++i)
            posters.emplace_back([&] {
                for (int n = 0; n < POSTS; ++n)
                    post([&ran] { ran.count_down(); });
            });
        ran.wait();
        posters.clear();
        heapAfter = mallinfo2().uordblks;
        if (heapBefore == 0)
            heapBefore = heapAfter;
    }
    state.SetItemsProcessed(state.iterations() * POSTERS * POSTS);
    state.counters["heap growth"] = double(heapAfter) - double(heapBefore);
}

void BareAsioPost(benchmark::State& state) {
    boost::asio::io_context io;
    auto work = boost::asio::make_work_guard(io);
    std::jthread thread([&io] { io.run(); });
    PostFromAll(state, [&io](auto task) { boost::asio::post(io, task); });
    work.reset();
}

void NamedLoop(benchmark::State& state) {
    const auto loop = Varnu::CreateNamedLoop("loop.bench");
    loop->Start();
    PostFromAll(state, [&loop](auto task) { loop->Post(task); });
    loop->Stop();
}

void OrderedPoster(benchmark::State& state) {
    const auto loop = Varnu::CreateNamedLoop("loop.bench");
    loop->Start();
    Varnu::COrderedPoster poster(loop);
    PostFromAll(state, [&poster](auto task) { poster.Post(task); });
    loop->Stop();
}

BENCHMARK(BareAsioPost)->UseRealTime()->Unit(benchmark::kMillisecond)->MinTime(2);
BENCHMARK(NamedLoop)->UseRealTime()->Unit(benchmark::kMillisecond)->MinTime(2);
BENCHMARK(OrderedPoster)->UseRealTime()->Unit(benchmark::kMillisecond)->MinTime(2);

} // namespace
