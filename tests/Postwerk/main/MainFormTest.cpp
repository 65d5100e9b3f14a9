/*
 * Checks the main window as a whole: which page and captions it shows as accounts come and go,
 * what closing does, how long message bars stay, and what is left of one account after a change to
 * another. The tests act through contexts, notifications and clicks, then read controls back by
 * name. EXPECT_SOON is used where the window catches up through events, a plain comparison where
 * the state must already hold.
 */
#include "tests/Postwerk/main/MainWindow.h"

#include "DllUIWrapper/controls/TabPage.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "Postwerk/notify/TipMessagePanel.h"
#include "tests/Postwerk/support/StoreAccount.h"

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
    // The matchers compare whole strings, so "button: " fails the test while "button: Send" would
    // pass: each control needs a name after its role.
    EXPECT_THAT(ZQ::Testing::AccessibleNames(form->GetNativeWindow()),
                testing::Each(testing::Not(
                    testing::AnyOf(L"button: ", L"check: ", L"radio: ", L"field: ", L"list: ", L"row: "))));

    // The page is compared without waiting, so it has to change while the account is being
    // destroyed. The captions get time to follow.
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
    // Closing must leave the window object alive, since the notification has to bring the same one
    // back.
    G::GlobalNotificationManager()->onAppNeedBringTop.Fire();
    EXPECT_TRUE(form->IsVisible());
}

TEST_F(MainForm, MessageBarsShowTheNewestTextAndGoByThemselves) {
    UI::EMailActionMessagePanel::DisplayMessage(L"First");
    G::TipMessagePanel()->ShowMessage(L"Sending", 99);
    EXPECT_SOON(Shown("list_action_msg_text"), L"First");
    // Uses up part of the first text's time. A bar that went on counting from the first text would
    // vanish about 1000 ms too early for the bounds below, which count from the second.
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

// What one account's damaged table keeps from being shown must not leave the window with the former account.
TEST_F(MainForm, LeavesTheFormerAccountForOneThatIsDamaged) {
    // The handler is shared by the whole program, so it is silenced for the loop and put back at
    // the end.
    const auto showError = std::exchange(CAppActions::Table().showError, [](const auto&) {});
    for (const char* table : {"emailDraftBean_t", "emailFolderBean_t", "emailGroupBean_t",
                              "emailPureAddressBean_t", "emailContactGroupBean_t"}) {
        SCOPED_TRACE(table);
        // Optional, so that this account can be destroyed in the middle of a round while the
        // damaged one lives on.
        std::optional<StoreAccount> sound(std::in_place, "sound@example.org");
        sound->AddMail({.folderId = sound->AddFolder("INBOX", 1), .subject = "Sound"});
        sound->Services().EMailFolderMapping()->SyncFromDb();
        const StoreAccount damaged("damaged@example.org");
        G::ContextManager()->SetCurrentContext(sound->Context());
        // Waits for the row and throws if it does not come, so the switch below really starts from
        // a filled list.
        list[L"Sound"];
        RunCommand(
            {"sqlite3", (damaged.Folder() / "emails.db").string(), std::string("drop table ") + table});
        G::ContextManager()->SetCurrentContext(damaged.Context());
        EXPECT_SOON(Shown("caption_address"), L"damaged@example.org");
        EXPECT_SOON(list.Titles(), Texts{});

        // The second way to lose an account: it is destroyed while it is the current one, and the
        // window must turn to the one that remains.
        G::ContextManager()->SetCurrentContext(sound->Context());
        list[L"Sound"];
        sound.reset();
        EXPECT_SOON(Shown("caption_address"), L"damaged@example.org");
        for (const char* entry :
             {"star", "email_badge", "email_tab", "btn_email_folder", "cbx_dialoga_group"})
            Click(entry);
        // The list is already empty, so waiting for that would succeed at once. The pause gives a
        // late row the time to appear.
        Pause(200);
        EXPECT_EQ(list.Titles(), Texts{});
    }
    CAppActions::Table().showError = showError;
}

} // namespace
