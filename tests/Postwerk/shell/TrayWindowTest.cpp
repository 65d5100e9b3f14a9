/*
 * Drives the tray's windows as a user would: the close query, the error message, the stacked tips
 * and the panel. Windows are found by their id in the application's list, controls by name, and
 * clicks or keys do the rest. Closing and moving take effect later, so the tests let the loop
 * settle or wait for a condition before they look again.
 */
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/desktop/trayicon/TrayPopupForm.h"
#include "Postwerk/desktop/traymessage/TrayErrorMessageForm.h"
#include "Postwerk/desktop/traymessage/TrayQueryCloseForm.h"
#include "Postwerk/desktop/traymessage/TraySmallTips.h"
#include "platform/viewkit/Application.h"
#include "platform/viewkit/Dialogs.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/SyncedAccount.h"

#include <boost/make_shared.hpp>
#include <gtest/gtest.h>

#include <string_view>

using namespace Varnu;
using namespace Varnu::UI;
using namespace ZQ::Testing;

namespace {

// Null means that no window with this id is listed, which is how the tests see that one has gone.
ZQ::UI::INativeWindow* FindWindow(std::string_view id) {
    auto* const application = ZQ::UI::GetApplication();
    for (int i = 0; i < application->GetWindowCount(); ++i)
        if (application->GetWindow(i)->GetId() == id)
            return application->GetWindow(i);
    return nullptr;
}

TEST(TrayWindows, TheCloseQueryWaitsForItsAnswer) {
    // An accepted answer is 1, plus 1 for exit_software and plus 2 for remember_result, so both
    // give 1 + 1 + 2 = 4. Cancel gives 0 whatever was ticked. Unused places in clicks are null and
    // are skipped below.
    struct {
        const char* clicks[3];
        int answer;
    } const cases[] = {
        {{"ok"}, 1},
        {{"exit_software", "ok"}, 2},
        {{"remember_result", "ok"}, 3},
        {{"exit_software", "remember_result", "ok"}, 4},
        {{"exit_software", "remember_result", "cancel"}, 0},
    };
    for (const auto& [clicks, answer] : cases) {
        // Posted beforehand, because ShowModalMessage returns only once it has its answer; the
        // clicks run while it waits. That also keeps the reference to clicks valid.
        UILoop::Post([&clicks] {
            auto* const window = FindWindow("tray_soft_close");
            SavePicture(window, "close_query.png");
            for (const char* control : clicks)
                if (control)
                    Click(window->FindControl(control));
        });
        EXPECT_EQ(CTrayQueryCloseForm::ShowModalMessage(), answer);
    }
    Settle();
    EXPECT_EQ(FindWindow("tray_soft_close"), nullptr);
}

TEST(TrayWindows, AnErrorStaysUntilItIsClosed) {
    CTrayErrorMessageForm::ShowMessage(L"The server mail.example.org did not answer.");
    auto* const window = FindWindow("tray_error");
    ASSERT_TRUE(window);
    SavePicture(window, "error.png");
    EXPECT_STREQ(window->GetTitle(), L"The server mail.example.org did not answer.");
    EXPECT_STREQ(window->FindControl("error_msg")->GetText(), window->GetTitle());
    EXPECT_EQ(window->FindControl("cancel")->GetVisible(), 0);
    Click(window->FindControl("ok"));
    Settle();
    EXPECT_EQ(FindWindow("tray_error"), nullptr);

    CTrayErrorMessageForm::ShowMessage(L"Another one.");
    // The key press names no window, so the form must be in front before Return can reach it.
    FindWindow("tray_error")->SetForeground();
    Settle();
    PressKey(ZQ::Types::KeyReturn);
    Settle();
    EXPECT_EQ(FindWindow("tray_error"), nullptr);
}

// As a full disk is met by many changes.
TEST(TrayWindows, AnErrorIsShownOnceUntilItIsClosed) {
    auto* const application = ZQ::UI::GetApplication();
    const int before = application->GetWindowCount();
    // Within a round the second, equal message adds no window. The second round shows that closing
    // the form lets the same text appear again.
    for (int round = 0; round < 2; ++round) {
        CTrayErrorMessageForm::ShowMessage(L"The disk is full.");
        CTrayErrorMessageForm::ShowMessage(L"The disk is full.");
        EXPECT_EQ(application->GetWindowCount(), before + 1);
        Click(FindWindow("tray_error")->FindControl("ok"));
        Settle();
        EXPECT_EQ(application->GetWindowCount(), before);
    }
}

// Some mail servers explain at length why they refuse a mail.
TEST(TrayWindows, ALongErrorLeavesItsButtonInSight) {
    std::wstring text;
    for (int i = 0; i < 12; ++i)
        text += L"This message has been blocked. For more information, visit our web site.\n";
    CTrayErrorMessageForm::ShowMessage(text);
    auto* const window = FindWindow("tray_error");
    Settle();
    SavePicture(window, "long_error.png");
    const auto button = window->FindControl("ok")->GetRect();
    // The button's rectangle counts from the window's own corner, so its lower edge is compared
    // with the window's height alone.
    EXPECT_LE(button.y + button.height, window->GetRect().height);
    Click(window->FindControl("ok"));
    Settle();
}

TEST(TrayWindows, TipsStackInTheCornerAndTheFifthWaits) {
    CTraySmallTipsManager& manager = *CTraySmallTipsManager::GetInstance();
    for (const wchar_t* text : {L"first", L"second", L"third", L"fourth", L"fifth"})
        manager.ShowMessage(text);
    const auto tips = manager.GetFormList();
    ASSERT_EQ(tips.size(), 4u);
    SavePicture(tips[0]->GetNativeWindow(), "tip.png");
    const auto corner = tips[0]->GetWindowRect();
    EXPECT_GT(corner.y, 0);
    // The second tip sits directly on the first: with a corner at y 900 and a height of 100 it
    // starts at 800.
    EXPECT_EQ(tips[1]->GetWindowRect(),
              (ZQ::Types::ZQRect{corner.x, corner.y - corner.height, corner.width, corner.height}));

    // The list has four entries before the close and after the fifth tip has moved up, so the size
    // alone proves nothing; the wait also asks that the second tip has become the first.
    tips[0]->Close();
    ASSERT_TRUE(
        WaitFor([&] { return manager.GetFormList().size() == 4 && manager.GetFormList()[0] == tips[1]; }));
    EXPECT_EQ(tips[1]->GetWindowRect(), corner);
    EXPECT_STREQ(manager.GetFormList()[3]->FindControl("msg")->GetText(), L"fifth");
    for (CTraySmallTipsForm* const tip : manager.GetFormList())
        tip->Close();
    EXPECT_TRUE(WaitFor([&] { return manager.GetFormList().empty(); }));
}

TEST(TrayWindows, ATipGoesByItself) {
    // An empty message must still leave some text on the form, and the short duration lets the
    // test see it vanish unaided.
    struct Item : ITraySmallPopupItem {
        std::wstring GetMessage() override { return L""; }
        int GetDuration() override { return 50; }
    };
    auto* const tip = new CTraySmallTipsForm;
    tip->BuildUI();
    // A pointer of the test's own, because the form goes by itself and the window is still asked
    // for its state afterwards.
    const CMiniComPointerT<ZQ::UI::INativeWindow> window = tip->GetNativeWindow();
    tip->SetParam(boost::make_shared<Item>());
    tip->ShowNoActive();
    EXPECT_STRNE(window->FindControl("msg")->GetText(), L"");
    EXPECT_TRUE(WaitFor([&] { return window->GetShowState() == ZQ::UI::ShowHidden; }));
}

TEST(TrayWindows, ThePanelWritesAndReceivesForAnAccount) {
    const auto open = [] {
        auto* const panel = new CTrayPopupForm;
        panel->BuildUI();
        panel->Show();
        return panel;
    };
    CTrayPopupForm* panel = open();
    // Without an account there is nothing to write from or to collect for, but leaving must stay
    // possible.
    EXPECT_FALSE(panel->FindControl("btn_email")->IsEnabled());
    EXPECT_FALSE(panel->FindControl("btn_collect")->IsEnabled());
    EXPECT_TRUE(panel->FindControl("btn_exit")->IsEnabled());
    panel->Close();

    const Dovecot imap;
    const SyncedAccount me(imap, "tray@example.org");
    imap.Save("tray@example.org", "Sent", SimpleMail("fetched")); // nobody watches this folder
    panel = open();
    SavePicture(panel->GetNativeWindow(), "tray_panel.png");
    Click(panel->FindControl("btn_collect"));
    // The id is 0 until the mail is in the store; as the folder isn't watched, its arrival is due
    // to the button.
    EXPECT_TRUE(WaitFor([&] { return me.MailId("fetched", "Sent") != 0; }));
    Settle();
    Click(open()->FindControl("btn_email"));
    ASSERT_TRUE(WaitFor([] { return FindWindow("email_editor") != nullptr; }));
    // Arranged before Close, since the question comes up while the editor is closing.
    AnswerMessageBox(ZQ::UI::AnswerNo); // there is no editor here that could say that nothing was typed
    static_cast<CXmlForm*>(FindWindow("email_editor")->GetOwner())->Close();
    EXPECT_TRUE(WaitFor([] { return !FindWindow("email_editor"); }));
}

} // namespace
