#include "tests/Postwerk/main/MainWindow.h"

#include "DllUIWrapper/controls/TabPage.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "Postwerk/notify/TipMessagePanel.h"

#include <chrono>

using namespace Varnu;

namespace {

class MainForm : public MainWindow {
protected:
    std::string Page() const {
        UI::CTabPage pages;
        pages.Attach(Control("main_tab_host"));
        return pages.GetCurrentPage();
    }
};

TEST_F(MainForm, FollowsTheCurrentAccount) {
    EXPECT_EQ(Page(), "loading_page");
    Put({});
    SignIn();
    EXPECT_EQ(Page(), "form_page");
    EXPECT_SOON(Shown("caption_address"), std::wstring(user.begin(), user.end()));
    EXPECT_SOON(Shown("caption_lab"), Said("Inbox_menu"));
    EXPECT_SOON(Control("account_caption_panel")->GetVisible(), 1);
    EXPECT_SOON(Control("empty_caption_panel")->GetVisible(), 0);
    ZQ::Testing::Click(list[L"Subject"]);
    EXPECT_THAT(ZQ::Testing::AccessibleNames(form->GetNativeWindow()),
                testing::Each(testing::Not(
                    testing::AnyOf(L"button: ", L"check: ", L"radio: ", L"field: ", L"list: ", L"row: "))));

    account.reset();
    EXPECT_EQ(Page(), "loading_page");
    EXPECT_SOON(Shown("caption_address"), L"");
    EXPECT_SOON(Control("account_caption_panel")->GetVisible(), 0);
}

TEST_F(MainForm, ClosingHidesIt) {
    form->SetFullScreen(true);
    form->GetNativeWindow()->Close(0);
    EXPECT_FALSE(form->IsVisible());
    EXPECT_FALSE(form->IsFullScreen());
    G::GlobalNotificationManager()->onAppNeedBringTop.Fire();
    EXPECT_TRUE(form->IsVisible());
}

TEST_F(MainForm, MessageBarsShowTheNewestTextAndGoByThemselves) {
    UI::EMailActionMessagePanel::DisplayMessage(L"First");
    G::TipMessagePanel()->ShowMessage(L"Sending", 99);
    EXPECT_SOON(Shown("list_action_msg_text"), L"First");
    Pause(1000);
    const auto second = std::chrono::steady_clock::now();
    G::TipMessagePanel()->ShowMessage(L"Sent", 100);
    UI::EMailActionMessagePanel::DisplayEMailActionError(L"Second");
    EXPECT_SOON(Shown("list_action_msg_text"), L"Second");

    EXPECT_SOON(Control("list_action_msg")->GetVisible(), 0);
    EXPECT_GT(std::chrono::steady_clock::now() - second, std::chrono::milliseconds(2700));
    EXPECT_SOON(Control("app_msg_panel")->GetVisible(), 0);
    EXPECT_GT(std::chrono::steady_clock::now() - second, std::chrono::milliseconds(4500));
    EXPECT_EQ(Shown("app_msg"), L"Sent");
}

} // namespace
