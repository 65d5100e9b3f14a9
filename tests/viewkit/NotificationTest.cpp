/*
 * Sends notifications through the program's service to a server on a test bus and compares what
 * arrives there, line by line. Clicks are then sent back the other way, and a shared counter shows
 * both how often the callback ran and whether it still exists.
 */
#include "platform/viewkit/Notifications.h"
#include "platform/viewkit/Testing.h"
#include "tests/viewkit/Helpers.h"
#include "tests/viewkit/SessionBus.h"

#include <gmock/gmock.h>

using namespace ZQ::Services;
using namespace ZQ::Testing;
using testing::ElementsAre;

namespace {

// Shares the counter instead of referring to it, so its use count tells whether this callback is
// still alive.
struct Activated : CBaseMiniComImplT<Activated, INativeUserNotificationCallback> {
    explicit Activated(std::shared_ptr<int> count) : count(std::move(count)) {}
    void OnActivateNotification(void*) override { ++*count; }
    void OnActionButton(void*) override {}
    std::shared_ptr<int> count;
};

CMiniComPointerT<INativeUserNotification> Notification(const wchar_t* title, const wchar_t* text) {
    CMiniComPointerT<INativeUserNotification> notification;
    Services().GetUserNotificationService()->CreateUserNotification(notification.Receive());
    notification->SetTitle(title);
    notification->SetText(text);
    return notification;
}

void Deliver(const CMiniComPointerT<INativeUserNotification>& notification) {
    Services().GetUserNotificationService()->Deliver(notification.Get());
}

} // namespace

TEST(Notifications, ShowTheirTextsAsTheyAreAndReportAClickOnce) {
    SessionBus desktop("viewkit/notification_server.py");
    const auto clicks = std::make_shared<int>();
    {
        const auto notification = Notification(L"Zorvan", L"Ann <b>& Bob</b>: é");
        notification->SetSubtitle(L"New");
        notification->SetSound(L"");
        notification->SetCallback(new Activated(clicks));
        Deliver(notification);
    }
    // The title arrives as it is, while subtitle and text are joined by a slash and have their
    // markup escaped.
    EXPECT_THAT(desktop.Hear(1),
                ElementsAre("1|Zorvan|Zorvan|New/Ann &lt;b&gt;&amp; Bob&lt;/b&gt;: é|['default', '']|"
                            "[('sound-name', 'message-new-email')]|-1"));
    // Both calls use the same id, so the second has to replace the first and keep its number, 2.
    const auto failure = [] {
        const auto notification = Notification(L"Zorvan", L"not sent");
        notification->SetSubtitle(nullptr);
        notification->SetId("mail7");
        Deliver(notification);
    };
    failure();
    desktop.Hear(2);
    failure(); // takes the place of the first
    EXPECT_THAT(desktop.Hear(3).back(), "2|Zorvan|Zorvan|not sent|[]|[('suppress-sound', True)]|-1");

    // One owner is the test and the other the callback.
    EXPECT_EQ(clicks.use_count(), 2); // the notification alone holds its callback
    desktop.Tell("click 1");
    desktop.Tell("click 2");
    // After the click the callback is released, which brings the count down to the test's own.
    EXPECT_TRUE(WaitFor([&] { return clicks.use_count() == 1; }));
    EXPECT_EQ(*clicks, 1);
}
