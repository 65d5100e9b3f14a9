#include "platform/viewkit/Notifications.h"
#include "platform/viewkit/Testing.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>

using namespace ZQ::Services;
using namespace ZQ::Testing;
using testing::ElementsAre;

namespace {

// A desktop with a session bus of its own.
class Desktop {
public:
    Desktop() {
        std::remove(kSeen);
        const std::string folder = std::string(std::getenv("TEST_DATA")) + "/../viewkit/";
        m_server = popen(
            ("dbus-run-session -- /usr/bin/python3 " + folder + "notification_server.py > " + kSeen).c_str(),
            "w");
        if (WaitFor([] { return !Lines().empty(); }))
            setenv("DBUS_SESSION_BUS_ADDRESS", Lines().front().c_str(), 1);
    }
    ~Desktop() { pclose(m_server); }

    void Click(int number) {
        std::fprintf(m_server, "click %d\n", number);
        std::fflush(m_server);
    }
    // What was shown, when there is as much as expected.
    std::vector<std::string> Shown(std::size_t count) {
        EXPECT_TRUE(WaitFor([&] { return Lines().size() > count; }));
        const auto lines = Lines();
        return {lines.begin() + std::min<std::ptrdiff_t>(lines.size(), 1), lines.end()};
    }

private:
    static std::vector<std::string> Lines() {
        std::vector<std::string> lines;
        std::ifstream file(kSeen);
        for (std::string line; std::getline(file, line) && !file.eof();)
            lines.push_back(line);
        return lines;
    }

    static constexpr const char* kSeen = "notifications.txt";
    std::FILE* m_server;
};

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
    Desktop desktop;
    const auto clicks = std::make_shared<int>();
    {
        const auto notification = Notification(L"Zorvan", L"Ann <b>& Bob</b>: é");
        notification->SetSubtitle(L"New");
        notification->SetSound(L"");
        notification->SetCallback(new Activated(clicks));
        Deliver(notification);
    }
    EXPECT_THAT(desktop.Shown(1),
                ElementsAre("1|Zorvan|Zorvan|New/Ann &lt;b&gt;&amp; Bob&lt;/b&gt;: é|['default', '']|"
                            "[('sound-name', 'message-new-email')]|-1"));
    const auto failure = [] {
        const auto notification = Notification(L"Zorvan", L"not sent");
        notification->SetSubtitle(nullptr);
        notification->SetId("mail7");
        Deliver(notification);
    };
    failure();
    desktop.Shown(2);
    failure(); // takes the place of the first
    EXPECT_THAT(desktop.Shown(3).back(), "2|Zorvan|Zorvan|not sent|[]|[('suppress-sound', True)]|-1");

    EXPECT_EQ(clicks.use_count(), 2); // the notification alone holds its callback
    desktop.Click(1);
    desktop.Click(2);
    EXPECT_TRUE(WaitFor([&] { return clicks.use_count() == 1; }));
    EXPECT_EQ(*clicks, 1);
}
