/*
 * Checks that the main window follows the current account and the global notifications, and that
 * closing it merely hides it. The fixture opens the real form with the test accounts in place; the
 * tests change the current context or fire a notification, then read pages, texts and visibility
 * from the form's controls by name.
 */
#include "Postwerk/main/MainForm.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "TestAccounts.h"
#include "platform/viewkit/Controls.h"
#include "platform/viewkit/Testing.h"

#include <gtest/gtest.h>

using namespace Varnu;

namespace {

class MainFormTest : public testing::Test {
protected:
    // The current context is cleared while the form still exists to follow the change. ForceClose
    // is needed because an ordinary close would leave the form hidden but alive.
    ~MainFormTest() override {
        G::ContextManager()->SetCurrentContext(nullptr);
        m_form->ForceClose();
        ZQ::Testing::Settle();
    }

    std::string Page() {
        // The tab host gives its page interface by name, and the cast relies on getting just that
        // one.
        const auto pages = m_form->FindControl("main_tab_host")->GetAction("IPageContainer");
        return static_cast<ZQ::UI::IPageContainer*>(pages)->GetCurrentPage();
    }
    std::wstring Text(const char* name) { return m_form->FindControl(name)->GetText(); }
    int Visible(const char* name) { return m_form->FindControl(name)->GetVisible(); }

    const TestAccounts::Use m_accounts;
    UI::CMainForm* const m_form = UI::CreateMailForm();
};

TEST_F(MainFormTest, FollowsTheCurrentAccount) {
    EXPECT_EQ(Page(), "loading_page");
    const auto context = G::ContextManager()->CreateTmpContext();
    context->EMailAccountManager()->SetInfo({"me@x.org", "", ""});
    G::ContextManager()->SetCurrentContext(context);
    // The account's address comes from the context, but the folder's name arrives through this
    // notification.
    G::GlobalNotificationManager()->onCaptionChanged.Fire(L"Inbox");
    EXPECT_EQ(Page(), "form_page");
    EXPECT_EQ(Text("caption_address"), L"me@x.org");
    EXPECT_EQ(Text("caption_lab"), L"Inbox");
    EXPECT_EQ(Visible("account_caption_panel"), 1);
    EXPECT_EQ(Visible("empty_caption_panel"), 0);
    ZQ::Testing::SavePicture(m_form->GetNativeWindow(), "main_form.png");

    // Without an account the form must go back to its first state and keep nothing of the former
    // address.
    G::ContextManager()->SetCurrentContext(nullptr);
    EXPECT_EQ(Page(), "loading_page");
    EXPECT_EQ(Text("caption_address"), L"");
    EXPECT_EQ(Visible("account_caption_panel"), 0);
    // Stopped once it is no longer the current context, so the form isn't showing it any more.
    context->Stop();
}

TEST_F(MainFormTest, ClosingHidesIt) {
    m_form->SetFullScreen(true);
    // Closing also ends full screen, and the same form can be shown again by the notification
    // below.
    m_form->GetNativeWindow()->Close(0);
    EXPECT_FALSE(m_form->IsVisible());
    EXPECT_FALSE(m_form->IsFullScreen());
    G::GlobalNotificationManager()->onAppNeedBringTop.Fire();
    EXPECT_TRUE(m_form->IsVisible());
}

} // namespace
