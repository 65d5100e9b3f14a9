/*
 * Sends new-mail, progress and error messages through the tray message manager and compares what a
 * notification server on a private session bus hears, line by line. Then it clicks the
 * notifications and follows the way back into the program: the program is brought to the top, the
 * account is switched and the mail opens in its own window. Deleting from that window must name
 * just the mail that was announced.
 */
#include "Postwerk/config/AppSettingManager.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/desktop/traymessage/TrayMessageManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/FindMail.h"
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/viewkit/SessionBus.h"

#include <boost/make_shared.hpp>
#include <gmock/gmock.h>

using namespace Varnu;
using namespace Varnu::UI;
using testing::ElementsAre;

namespace {

// A desktop with a notification server, and an account with one mail.
class TrayMessageTest : public testing::Test {
protected:
    StoreAccount m_account{"work@example.org"};
    const boost::shared_ptr<CEMailContext> m_context = m_account.Context();
    const int m_mail = m_account.AddMail({.folderId = m_account.AddFolder("INBOX", 1),
                                          .subject = "Hi\u2028<b>",
                                          .from = "a-sender@that.leaves-the-subject-room.example",
                                          .text = "text"});
    std::string m_opened;
    // Declared after m_opened and so destroyed before it; the callback writes to that string
    // through this.
    const CTypedNotifyWrapper m_bringTop =
        G::GlobalNotificationManager()->onAppNeedBringTop.Add([this] { m_opened += "program "; });
};

TEST_F(TrayMessageTest, TellsOfNewMailAndOpensIt) {
    const int conversation = PluginNS::FindMail(m_context, m_mail)->GetGroupId();
    // A second mail of the same conversation in another folder, so that the delete button below
    // has something it must leave out.
    m_account.AddMail({.folderId = m_account.AddFolder("Projects"), .groupId = conversation});
    m_account.Services().EMailFolderMapping()->SyncFromDb();
    SessionBus desktop("viewkit/notification_server.py");
    // Without a second account the check of the current context below could not tell a switch from
    // a context that was current all along.
    const StoreAccount shown("home@example.org"); // in the main window
    m_context->EMailAccountManager()->SetExtraInfo("work");
    ITrayMessageManager& messages = *G::TrayMessageManager();
    auto& setting = ConfigNS::CAppSettingManager::GetInstance()->setting;
    messages.ShowNewEMailMessage(m_context, {m_mail});
    // Each step waits for its own message, so the sound setting changes only after the one before
    // was heard.
    desktop.Hear(1);
    messages.ShowNewEMailMessage(m_context, {m_mail, 8, 9});
    desktop.Hear(2);
    setting.bSoundNotifyWhenNewEMail = false;
    messages.ShowNewEMailMessage(m_context, {8});
    desktop.Hear(3);
    setting.bSoundNotifyWhenNewEMail = true;
    messages.ShowNewEMailMessage(m_context, {});
    desktop.Hear(4);
    // These three calls add a single line at the server, the fifth, with the text "not sent".
    messages.ShowProgressMessage(m_context, 1, "sending");
    messages.ShowICalSendErrMessage(m_context, L"not sent", icon_error, "a");
    messages.ShowSendErrMessage(m_context, L"not sent", icon_error, "a");
    EXPECT_THAT(desktop.Hear(5),
                ElementsAre("1|Zorvan|Zorvan|新邮件/…hat.leaves-the-subject-room.example: Hi &lt;b&gt;|"
                            "['default', '']|[('sound-name', 'message-new-email')]|-1",
                            "2|Zorvan|Zorvan|新邮件/work，收到 3 封新邮件。|['default', '']|[('sound-name', "
                            "'message-new-email')]|-1",
                            "3|Zorvan|Zorvan|新邮件|['default', '']|[('suppress-sound', True)]|-1",
                            "4|Zorvan|Zorvan|新邮件/work，收到 0 封新邮件。|['default', '']|[('sound-name', "
                            "'message-new-email')]|-1",
                            testing::StartsWith("5|Zorvan|Zorvan|not sent|[]|[('picture'")));
    // Messages 3 and 4, made for the id 8 and for no mail, are clicked before the two that include
    // m_mail.
    for (const int number : {3, 4, 1, 2})
        desktop.Tell("click " + std::to_string(number));
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return m_opened == "program "; })) << m_opened;
    EXPECT_EQ(G::ContextManager()->GetCurrentContext(), m_context);
    ZQ::UI::IUIObject* const heading = ZQ::Testing::FindInWindows("account_info"); // of a mail's own window
    ASSERT_TRUE(heading);
    std::vector<int> deleted; // not what was filed long before
    const auto heard = m_context->UINotifyManager()->onEMailListViewSelectNext.Add(
        [&](const std::vector<int>& mailIds) { deleted = mailIds; });
    ZQ::Testing::Click(ZQ::Testing::FindInWindows("tab_delete"));
    EXPECT_THAT(deleted, ElementsAre(m_mail));
    PluginNS::ClosePopedForm(m_context, conversation);
    EXPECT_TRUE(ZQ::Testing::WaitFor([] { return !ZQ::Testing::FindInWindows("account_info"); }));
}

} // namespace
