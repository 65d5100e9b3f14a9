#include "DllUIWrapper/loop/IoThread.h"
#include "DllUIWrapper/loop/HostLookup.h"
#include "tests/sockets/HostNames.h"
#include "tests/sockets/NoDescriptors.h"

#include <boost/asio/error.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/steady_timer.hpp>
#include <gtest/gtest.h>

#include <future>
#include <stdexcept>

namespace asio = boost::asio;
using namespace std::chrono_literals;
using Varnu::CHostLookup;
using Varnu::CIoThread;

namespace {

TEST(IoThread, OutlivesExceptionsAndStartsAgain) {
    CIoThread thread("io.test");
    std::promise<void> first, second;
    asio::post(thread.GetIo(), [] { throw std::runtime_error("a handler's fault"); });
    asio::post(thread.GetIo(), [&first] { first.set_value(); });
    thread.Start();
    first.get_future().wait();
    thread.Stop();
    asio::post(thread.GetIo(), [&second] { second.set_value(); });
    EXPECT_EQ(second.get_future().wait_for(0s), std::future_status::timeout);
    second = {};
    thread.Start();
    second.get_future().wait();
}

TEST(IoThread, StopWaitsForWhatIsUnderWayOnlyAsLongAsItMay) {
    CIoThread thread("io.test");
    bool ran = false;
    asio::steady_timer soon(thread.GetIo(), 10ms);
    soon.async_wait([&ran](auto) { ran = true; });
    thread.Start();
    thread.Stop(1min);
    EXPECT_TRUE(ran);
    asio::steady_timer never(thread.GetIo(), 24h);
    never.async_wait([](auto) { ADD_FAILURE(); });
    thread.Start();
    thread.Stop(10ms);
    thread.Start();
    thread.Stop();
}

TEST(IoThread, CanBeFreedByItsOwnHandler) {
    auto* const thread = new CIoThread("io.test");
    thread->Start();
    std::promise<void> posted, freed;
    const auto tellFreed = [&freed](void*) { freed.set_value(); };
    asio::post(thread->GetIo(), [thread, &posted, held = std::shared_ptr<void>(&freed, tellFreed)]() mutable {
        posted.get_future().wait();
        asio::post(thread->GetIo(), [held = std::move(held)] { ADD_FAILURE(); });
        EXPECT_THROW(thread->Stop(), boost::thread_resource_error);
        delete thread;
    });
    posted.set_value();
    freed.get_future().wait();
}

struct Found {
    boost::system::error_code error;
    CHostLookup::Endpoints endpoints;
};

TEST(HostLookup, FindsAddressesAndTellsWhenThereAreNone) {
    CIoThread thread("io.test");
    thread.Start();
    CHostLookup lookup(thread.GetIo().get_executor());
    const auto find = [&lookup](const char* host) {
        std::promise<Found> found;
        lookup.Start(host, "80", [&found](const auto& error, const auto& endpoints) {
            found.set_value({error, endpoints});
        });
        return found.get_future().get();
    };
    const Found two = find(kTwoAddresses);
    EXPECT_FALSE(two.error);
    ASSERT_EQ(two.endpoints.size(), 2u);
    EXPECT_EQ(two.endpoints[1], asio::ip::tcp::endpoint(asio::ip::make_address("127.0.0.1"), 80));
    EXPECT_EQ(find(kUnknownHost).error, asio::error::host_not_found);
    const NoDescriptors noDescriptors;
    EXPECT_EQ(find(kTwoAddresses).error, asio::error::host_not_found_try_again);
}

TEST(HostLookup, HoldsUpNobodyWhenTheSystemIsSilent) {
    CIoThread thread("io.test");
    thread.Start();
    CHostLookup lookup(thread.GetIo().get_executor());
    std::promise<boost::system::error_code> told;
    const auto tell = [&told](const auto& error, const auto&) { told.set_value(error); };
    lookup.Start(kSilentHost, "80", tell);
    lookup.Cancel();
    EXPECT_EQ(told.get_future().get(), asio::error::operation_aborted);
    lookup.Start(kSilentHost, "80", [](const auto&, const auto&) { ADD_FAILURE(); });
    thread.Stop();
}

} // namespace
