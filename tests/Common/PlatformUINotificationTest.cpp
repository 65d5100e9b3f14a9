/*
 * Checks how listeners are added to named events, how long they stay and what resetting a client
 * means. Add returns a handle, and the listener hears its event until that handle is destroyed or
 * reset or is passed to Remove. The clients are thin: they reach one shared service, so a listener
 * added through one hears what another fires.
 */
#include "DllUIWrapper/helper/SingletonSupport.h"
#include "DllUIWrapper/platform/PlatformUINotificationServiceWrapper.h"

#include <gmock/gmock.h>

#include <vector>

using testing::ElementsAre;

namespace {

// Empties the service after each test, so that no listener is carried into the next one.
struct PlatformUINotificationTest : testing::Test {
    // Also what links the library that registers the service.
    ~PlatformUINotificationTest() override { G::PlatformUINotificationService()->Clear(); }
};

TEST_F(PlatformUINotificationTest, ListenersHearTheirEventUntilTheirHandleGoes) {
    auto& events = *CSingletonSupportT<CPlatformUINotificationServiceWrapper>::GetInstance();
    std::vector<std::string> heard;
    const auto listen = [&](const std::string& event, const std::string& name) {
        // The name is copied because the listener outlives this call; the caller must keep the
        // returned handle or the listener goes.
        return events.Add(event, [&heard, name](IMiniComBase*) { heard.push_back(name); });
    };
    auto first = listen("test", "first");
    auto second = listen("test", "second");
    {
        const auto third = listen("test", "third");
        const auto other = listen("other", "other");
        events.Fire("test", nullptr);
    }
    EXPECT_THAT(heard, ElementsAre("first", "second", "third"));

    heard.clear();
    // Moving passes the listener on without registering it again, so it keeps its place before
    // second.
    CPlatformNotifyItemHoldWrapper moved(std::move(first));
    first.Reset(); // holds nothing any more
    events.Fire("test", nullptr);
    EXPECT_THAT(heard, ElementsAre("first", "second"));
    // A listener can be ended from its handle or through the service; after both ways the count
    // stays at 2.
    moved.Reset();
    events.Remove(second);
    events.Fire("test", nullptr);
    events.Fire("nobody listens", nullptr);
    EXPECT_EQ(heard.size(), 2u);
}

TEST_F(PlatformUINotificationTest, ClientDoesNothingAfterItsReset) {
    CPlatformUINotificationServiceWrapper client;
    int heard = 0;
    const auto before = client.Add("reset", [&](IMiniComBase*) { ++heard; });
    client.Reset();
    const auto after = client.Add("reset", [&](IMiniComBase*) { ++heard; });
    // A client that was reset hands out an empty handle instead of registering anything.
    EXPECT_EQ(after.GetItem(), nullptr);
    client.Fire("reset", nullptr);
    client.Remove(before);
    EXPECT_EQ(heard, 0);
    // A fresh client still reaches the listener added before the reset, as before holds it and the
    // Remove above had no effect.
    CPlatformUINotificationServiceWrapper().Fire("reset", nullptr);
    EXPECT_EQ(heard, 1) << "the listener itself stays";
}

} // namespace
