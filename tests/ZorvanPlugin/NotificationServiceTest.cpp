/*
 * Checks the service through which components tell each other of named events: order, moving,
 * removal, and changes made by a listener during its own call. Listeners made by Hears() append
 * their name to m_heard, so the resulting string shows who was called and in what order. The
 * listeners are shared by the whole process, so each test starts from an empty list only because
 * the one before has cleared it.
 */
#include "ZorvanPlugin/PlatformUINotificationService.h"
#include "kernel/Extcore.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

class Listener : public CBaseMiniComImplT<Listener, IPlatformNotifyItem> {
public:
    explicit Listener(std::function<void(IMiniComBase*)> heard) : m_heard(std::move(heard)) {}
    void Fire(IMiniComBase* argument) override { m_heard(argument); }

private:
    const std::function<void(IMiniComBase*)> m_heard;
};

class NotificationService : public testing::Test {
protected:
    // The service outlives the fixture, and listeners from Hears() hold its `this`. One left
    // behind would write into a destroyed m_heard in a later test.
    void TearDown() override { m_service->Clear(); }

    // Gives a bare pointer, which the caller passes to Add() or puts into a counted pointer.
    IPlatformNotifyItem* Hears(std::string name) {
        return new Listener([this, name](IMiniComBase*) { m_heard += name; });
    }

    IDllUINotificationService* const m_service = G::PlatformUINotificationService();
    std::string m_heard;
};

TEST_F(NotificationService, CallsListenersInOrderWithTheArgument) {
    IMiniComBase* heard = nullptr;
    // Serves only as an object to pass along, so its empty name adds nothing to m_heard.
    CMiniComPointerT<IPlatformNotifyItem> argument = Hears("");
    // An event without listeners must do no harm.
    m_service->Fire("app.oninit", nullptr);
    m_service->Add("app.oninit", Hears("1"), 0);
    m_service->Add("app.oninit", new Listener([&](IMiniComBase* object) { heard = object; }), 0);
    m_service->Add("app.oninit", Hears("2"), 0);
    m_service->Fire("app.oninit", argument.Get());
    // Would make m_heard longer than "12" if listeners of one event also heard another.
    m_service->Fire("app.onexit", argument.Get());
    EXPECT_EQ(m_heard, "12");
    EXPECT_EQ(heard, argument.Get());
}

TEST_F(NotificationService, ListenerAddedAgainMovesToTheOtherEvent) {
    const CMiniComPointerT<IPlatformNotifyItem> item = Hears("x");
    m_service->Add("app.oninit", item.Get(), 0);
    // A listener belongs to one event at a time: this second Add() ends the first.
    m_service->Add("app.onexit", item.Get(), 0);
    m_service->Fire("app.oninit", nullptr);
    EXPECT_EQ(m_heard, "");
    m_service->Fire("app.onexit", nullptr);
    EXPECT_EQ(m_heard, "x");
    m_service->Remove(item.Get());
    // Removing a listener that is no longer there has no effect.
    m_service->Remove(item.Get());
    m_service->Fire("app.onexit", nullptr);
    EXPECT_EQ(m_heard, "x");
}

TEST_F(NotificationService, ListenerMayRemoveItselfOrClearAllWhileItIsCalled) {
    IPlatformNotifyItem* removing = nullptr; // its only reference is the service's
    // The text is long enough to live on the heap. If Remove() destroyed the listener in the
    // middle of its call, the next line would read freed memory, so the service has to hold it
    // until Fire() of the listener returns.
    removing = new Listener([&, text = std::string("a text too long to be stored in place")](IMiniComBase*) {
        m_service->Remove(removing);
        m_heard += text.substr(0, 1);
    });
    m_service->Add("event", removing, 0);
    m_service->Add("event", new Listener([this](IMiniComBase*) { m_service->Clear(); }), 0);
    // Cleared by the listener before it in the same round, it must not be called any more.
    m_service->Add("event", Hears("cleared before its turn"), 0);
    m_service->Fire("event", nullptr);
    m_service->Fire("event", nullptr);
    // Exactly one "a": the first listener ran once, and the second round found nobody.
    EXPECT_EQ(m_heard, "a");
}

TEST_F(NotificationService, ListenerMayRemoveItselfWhenItGoes) {
    struct Tidy : CBaseMiniComImplT<Tidy, IPlatformNotifyItem> {
        explicit Tidy(int& gone) : m_gone(gone) {}
        ~Tidy() override {
            // Runs while the service is letting go of this very object, inside Remove() or
            // Clear(). The service must not find the entry again, or it would release the object
            // twice.
            G::PlatformUINotificationService()->Remove(this);
            ++m_gone;
        }
        void Fire(IMiniComBase*) override {}
        int& m_gone;
    };
    int gone = 0;
    IPlatformNotifyItem* const item = new Tidy(gone);
    m_service->Add("event", item, 0);
    m_service->Remove(item);
    EXPECT_EQ(gone, 1);
    m_service->Add("event", new Tidy(gone), 0);
    m_service->Add("event", new Tidy(gone), 0);
    m_service->Clear();
    // One from Remove() and two from Clear(), each destroyed exactly once.
    EXPECT_EQ(gone, 3);
}

TEST_F(NotificationService, EveryComponentSharesTheListeners) {
    const char* id = "com.zorvan.plugins.IPlatformUINotificationService";
    const auto one = ExtcoreNS::CreateComponent<IPlatformUINotificationService>(id);
    const auto other = ExtcoreNS::CreateComponent<IPlatformUINotificationService>(id);
    ASSERT_TRUE(one && other);
    // Two objects, but one list of listeners behind them, as the calls below show.
    EXPECT_NE(one, other);
    CMiniComPointerT<IPlatformUINotificationService> same;
    EXPECT_TRUE(one->QueryInterface("IPlatformUINotificationService", same.ReceiveVoid()));
    EXPECT_EQ(same, one);

    one->Add("event", Hears("x"), 0);
    other->Fire("event", nullptr);
    EXPECT_EQ(m_heard, "x");
    other->Clear();
    // The list was emptied through the other component, so nothing is added to the "x".
    one->Fire("event", nullptr);
    EXPECT_EQ(m_heard, "x");
}

} // namespace
