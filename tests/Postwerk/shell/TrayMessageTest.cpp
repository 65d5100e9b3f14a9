#include "Postwerk/config/AppSettingManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/desktop/traymessage/TrayMessageManager.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "TestAccounts.h"
#include "tests/viewkit/SessionBus.h"

#include <boost/make_shared.hpp>
#include <gmock/gmock.h>

using namespace Varnu;
using namespace Varnu::UI;
using testing::ElementsAre;

namespace {

// A desktop with a notification server; mail 7 is the only one that exists.
class TrayMessageTest : public testing::Test {
protected:
    TrayMessageTest() {
        m_context->DoInit("");
        m_context->EMailAccountManager()->SetInfo({"work", "", ""});
        CAppActions::Table().findMail = [](const auto&, int id) {
            return id == 7 ? std::optional(mail_summary_t{L"Ann", L"Hi <b>", 70}) : std::nullopt;
        };
        CAppActions::Table().displayEMail = [this](const auto&, int group, int folder) {
            m_opened += std::to_string(group) + "/" + std::to_string(folder) + " ";
        };
    }
    ~TrayMessageTest() override {
        CAppActions::Table() = m_former;
        m_context->ContinueStop();
    }

    const TestAccounts::Use m_accounts;
    const app_actions_t m_former = CAppActions::Table();
    const boost::shared_ptr<CEMailContext> m_context = boost::make_shared<CEMailContext>(0);
    std::string m_opened;
    const CTypedNotifyWrapper m_bringTop =
        G::GlobalNotificationManager()->onAppNeedBringTop.Add([this] { m_opened += "program "; });
};

TEST_F(TrayMessageTest, TellsOfNewMailAndOpensIt) {
    SessionBus desktop("viewkit/notification_server.py");
    ITrayMessageManager& messages = *G::TrayMessageManager();
    auto& setting = ConfigNS::CAppSettingManager::GetInstance()->setting;
    messages.ShowNewEMailMessage(m_context, {7});
    desktop.Hear(1);
    messages.ShowNewEMailMessage(m_context, {7, 8, 9});
    desktop.Hear(2);
    setting.bSoundNotifyWhenNewEMail = false;
    messages.ShowNewEMailMessage(m_context, {8});
    desktop.Hear(3);
    setting.bSoundNotifyWhenNewEMail = true;
    messages.ShowNewEMailMessage(m_context, {});
    desktop.Hear(4);
    messages.ShowProgressMessage(m_context, 1, "sending");
    messages.ShowICalSendErrMessage(m_context, L"not sent", icon_error, "a");
    messages.ShowSendErrMessage(m_context, L"not sent", icon_error, "a");
    EXPECT_THAT(desktop.Hear(5),
                ElementsAre("1|Zorvan|Zorvan|新邮件/Ann: Hi &lt;b&gt;|['default', '']|[('sound-name', "
                            "'message-new-email')]|-1",
                            "2|Zorvan|Zorvan|新邮件/work，收到 3 封新邮件。|['default', '']|[('sound-name', "
                            "'message-new-email')]|-1",
                            "3|Zorvan|Zorvan|新邮件|['default', '']|[('suppress-sound', True)]|-1",
                            "4|Zorvan|Zorvan|新邮件/work，收到 0 封新邮件。|['default', '']|[('sound-name', "
                            "'message-new-email')]|-1",
                            testing::StartsWith("5|Zorvan|Zorvan|not sent|[]|[('picture'")));
    for (const int number : {3, 4, 1, 2})
        desktop.Tell("click " + std::to_string(number));
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return m_opened == "70/0 program "; })) << m_opened;
}

} // namespace
