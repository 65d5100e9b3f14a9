/*
 * Drives the settings window and the windows it opens by clicks and keys, and checks files,
 * messages and pixels. GeneralPage resets the shared application settings around each of its
 * tests, while AccountPage opens the window over three accounts and compares its list with
 * emails.json. Several tests provoke a failed write or remove an account while a window is open.
 * The language isn't covered by the reset, so a test that changes it sets it back at its end.
 */
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "Postwerk/config/AppSettingManager.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/email/page/PageAddress.h"
#include "Postwerk/main/MainForm.h"
#include "Postwerk/theme/ThemeManager.h"
#include "platform/json11/Json.h"
#include "tests/Postwerk/setting/Windows.h"
#include "tests/Postwerk/support/StoreAccount.h"

using namespace Varnu;
using namespace Varnu::UI;
using namespace ZQ::Testing;
using namespace testing;
using ConfigNS::CAppSettingManager;

namespace {

// The settings live in a singleton that outlasts a test, so they are reset and saved both before
// and after. A test that fails halfway thus leaves nothing to the next one.
class GeneralPage : public Test {
protected:
    GeneralPage() { Reset(); }
    ~GeneralPage() override { Reset(); }
    static void Reset() {
        CAppSettingManager::GetInstance()->setting = {};
        CAppSettingManager::GetInstance()->Save();
    }
    // The file can't be written at the first time.
    static void ConfirmTwice(const Settings& window, const std::filesystem::path& file) {
        // A folder with the file's name makes the write fail. It is removed again after the first
        // OK, so that the second one, in the same window, can succeed.
        remove(file);
        create_directory(file);
        window.Click("btn_ok");
        remove(file);
        EXPECT_THAT(TakeMessages(), ElementsAre(Text("The settings could not be saved.")));
        // The window must survive the failure, as the second OK is pressed in it. A failed
        // assertion here leaves just this helper, and the calling test goes on.
        ASSERT_TRUE(window.IsOpen());
        window.Click("btn_ok");
    }
};

TEST_F(GeneralPage, StoresByOkApplyAndTheTitleBarButNotByCancelOrEscape) {
    // Each way has its name, its action, whether it stores the change, and whether the window
    // stays open. Only Apply does both.
    const std::tuple<const char*, std::function<void(const Window&)>, bool, bool> ways[] = {
        {"OK", [](auto& window) { window.Click("btn_ok"); }, true, false},
        {"Apply", [](auto& window) { window.Click("btn_apply"); }, true, true},
        {"title bar", [](auto& window) { window.Get()->Close(1); }, true, false},
        {"Cancel", [](auto& window) { window.Click("btn_cancel"); }, false, false},
        {"Escape", [](auto&) { PressKey(ZQ::Types::KeyEscape); }, false, false}};
    for (const auto& [name, leave, stores, staysOpen] : ways) {
        SCOPED_TRACE(name);
        Reset();
        const Settings window(setting_page_common);
        window.Click("hide_when_min");
        leave(window);
        EXPECT_EQ(window.IsOpen(), staysOpen);
        // A newly made manager takes its values from the file, so this shows what a restart would
        // find and not what the singleton holds in memory.
        const CAppSettingManager afterRestart;
        // The box is ticked after a reset, so one click turns it off, and the value is false
        // exactly if the change was stored.
        EXPECT_EQ(afterRestart.setting.bHideWhenMin, !stores);
        // The value is -1 until the page has been stored. Storing turns it into 1 although this
        // test never touches that box.
        EXPECT_EQ(afterRestart.setting.bHideWhenClose, stores ? 1 : -1);
        EXPECT_THAT(TakeMessages(), IsEmpty());
    }
}

TEST_F(GeneralPage, SaysOnceWhatNeedsARestart) {
    CAppSettingManager::GetInstance()->setting.bFirstTimeGmailLogin = false;
    // The test takes whichever of the two languages is not in use, so the click is a real change
    // on any computer.
    const std::string former = LangUtils::GetCurrentLanguage(), other = former == "cn" ? "en" : "cn";
    // The texts are fetched before anything is clicked. They are compared as a whole list after
    // both Apply and OK, so a message repeated by OK would fail the test.
    const std::vector said{Text("Please restart Zorvan to apply Gmail changes."),
                           Text("Please restart Zorvan so that Language changes can take effect.")};
    const Settings window(setting_page_common);
    EXPECT_TRUE(window.IsChecked(("lang_" + former).c_str()));
    window.Click(("lang_" + other).c_str());
    window.Click("gmail_origin");
    window.Click("btn_apply");
    window.Click("btn_ok");
    EXPECT_EQ(TakeMessages(), said);
    EXPECT_EQ(ReadAppFile("lang"), other);
    // The new language is in the file already, but the running program keeps the former one until
    // its restart, also in the addresses of its pages.
    EXPECT_THAT(CPageAddress("event").AddLocale().Get(), EndsWith(Text(("locale=" + former).c_str())));
    EXPECT_FALSE(CAppSettingManager().setting.bEnableGmailCustomize);
    // The stored language would otherwise stay changed for the tests that follow.
    CSingletonSupportT<PlatformMLanguage>::GetInstance()->SetLanguage(former);
}

TEST_F(GeneralPage, DecidesWhetherClosingTheMainWindowOnlyHidesIt) {
    const Window main(CreateMailForm);
    // After a reset, closing merely hides the main window, so it still counts as open and can be
    // shown again.
    main.Get()->Close(1);
    ASSERT_TRUE(main.IsOpen());
    main.Get()->Show();
    const Settings window(setting_page_common);
    // One click turns the hiding off, and the same Close(1) now really ends the window.
    window.Click("hide_when_close");
    window.Click("btn_ok");
    main.Get()->Close(1);
    EXPECT_FALSE(main.IsOpen());
}

TEST_F(GeneralPage, AFileThatCannotBeWrittenIsToldAndTheWindowStays) {
    const StoreAccount account;
    // OK on the e-mail page writes both the general settings and the account's own file. Each is
    // blocked in turn, as a failure of either must be told.
    const std::filesystem::path files[] = {CGlobalPathManager::GetAppFolderFile("setting"),
                                           account.Folder() / "emailconfig.xml"};
    for (const auto& file : files) {
        SCOPED_TRACE(file);
        const Settings window(setting_page_email);
        // This gives the account a change to store, so that OK has a reason to write
        // emailconfig.xml.
        window.Click("using_signature");
        ConfirmTwice(window, file);
        EXPECT_FALSE(window.IsOpen());
        // A regular file where the folder stood proves that the second OK really wrote.
        EXPECT_TRUE(is_regular_file(file));
    }
}

// ConfirmTwice accepts exactly one message after the failed OK, so a notice that a restart will
// bring the new language would fail the test there.
TEST_F(GeneralPage, ALanguageThatCannotBeStoredIsNotPromised) {
    const std::string former = LangUtils::GetCurrentLanguage(), other = former == "cn" ? "en" : "cn";
    const std::filesystem::path file = CGlobalPathManager::GetAppFolderFile("lang");
    const Settings window(setting_page_common);
    window.Click(("lang_" + other).c_str());
    ConfirmTwice(window, file);
    EXPECT_EQ(ReadAppFile("lang"), other);
    CSingletonSupportT<PlatformMLanguage>::GetInstance()->SetLanguage(former);
}

TEST(SettingsWindow, OffersWhatNeedsAnAccountOnlyWhileThereIsOne) {
    // The account is optional so that it can be destroyed and replaced while the window stays
    // open.
    std::optional<StoreAccount> account(std::in_place);
    const Settings window(setting_page_email);
    CTabPage pages;
    pages.Attach(window["pages"]);
    // Asking for another page while the window is open must neither open a second window nor leave
    // the page in use.
    ISystemSettingFormAction::ShowSetting(setting_page_about);
    EXPECT_EQ(CDllApplication::GetWindows().back().Get(), window.Get());
    EXPECT_EQ(pages.GetCurrentPage(), "email_pager");
    window.Click("using_signature");
    // The path has to be taken now, as the account can't be asked for it once it is gone.
    const auto file = account->Folder() / "emailconfig.xml";
    account.reset();
    // The e-mail page was in view and has just been hidden, so the window must move to a page that
    // exists without an account.
    EXPECT_EQ(pages.GetCurrentPage(), "account_pager");
    EXPECT_EQ(window["email_pager"]->GetVisible(), 0);
    EXPECT_EQ(window["notification_panel"]->GetVisible(), 0);
    // The change made for the removed account is still pending. Apply must drop it and not create
    // the file anew.
    window.Click("btn_apply");
    EXPECT_FALSE(exists(file));
    // A new account brings the hidden parts back in the same window, and the page shows its
    // address and not the former one.
    account.emplace("next@example.org");
    EXPECT_EQ(window["email_pager"]->GetVisible(), 1);
    EXPECT_EQ(window["notification_panel"]->GetVisible(), 1);
    EXPECT_EQ(window.TextOf("combo_account"), L"next@example.org");
}

TEST(SettingsWindow, LeavesTheKeyboardWhereThePersonPutsIt) {
    const Settings window(setting_page_common);
    EXPECT_TRUE(window["tabs"]->FindChild("common_pager")->HasFocus());
    window.Click("theme_pager");
    EXPECT_TRUE(window["tabs"]->FindChild("theme_pager")->HasFocus());
    window.Click("common_pager");
    window["hide_when_min"]->SetFocus();
    // The wait is for the opposite: it must run out after 300 ms without the box having lost the
    // focus.
    EXPECT_FALSE(WaitFor([&] { return !window["hide_when_min"]->HasFocus(); }, 300));
}

// Shown() reads the order from the list and Stored() reads it from emails.json, both in the same
// short form. With Ann, Ben and Cleo in this order and Ben as the default, each gives "aBc".
class AccountPage : public Test {
protected:
    AccountPage() { list.Attach(window["account_list_panel"]); }

    void Select(int row) {
        Click(list.GetItem(row)->FindChild("lab_name"));
        Settle();
    }
    // First letters, that of the default account as a capital.
    std::string Shown() const {
        std::string letters;
        for (int row = 0; row < list.GetCount(); ++row) {
            const char letter = char(list.GetItem(row)->FindChild("lab_name")->GetText()[0]);
            const bool isDefault = list.GetItem(row)->FindChild("default_account")->GetVisible() == 1;
            letters += isDefault ? char(std::toupper(letter)) : letter;
        }
        return letters;
    }
    static std::string Stored() {
        std::string letters, error;
        // Text that isn't valid JSON gives no accounts and so an empty string, which lets Expect()
        // simply try again.
        const auto accounts = json11::Json::parse(ReadAppFile("emails.json"), error);
        for (const auto& account : accounts.array_items()) {
            const char letter = account["folder"].string_value().at(0);
            letters += account["default"].bool_value() ? char(std::toupper(letter)) : letter;
        }
        return letters;
    }
    void Expect(const std::string& accounts) const {
        // The result of the wait is not needed: the two checks that follow fail by themselves and
        // show which side differs.
        WaitFor([&] { return Shown() == accounts && Stored() == accounts; });
        EXPECT_EQ(Shown(), accounts);
        EXPECT_EQ(Stored(), accounts);
    }
    // Each name is followed by a space, also the last one, and the order is that of the loop, so a
    // first row might give "delete default down ".
    std::string Enabled() const {
        std::string names;
        for (const std::string name : {"delete", "default", "up", "down"})
            names += window[("btn_" + name).c_str()]->IsEnabled() ? name + " " : "";
        return names;
    }

    // The accounts are declared before the window, so it opens with all three in its list and is
    // destroyed before they are.
    const StoreAccount ann{"ann@example.org"}, ben{"ben@example.org"}, cleo{"cleo@example.org"};
    const Settings window{setting_page_account};
    CSimpleListBoxWrapper list;
};

TEST(EarlySettings, OpenBeforeTheFirstAccountHasStarted) {
    const auto manager = G::ContextManager();
    const auto context = manager->CreateTmpContext();
    context->EMailAccountManager()->SetInfo({"early@example.org", "password", ""});
    // Without a current context, the window has to open although no account is ready. The row may
    // appear later, once the waiting start has run.
    manager->SetCurrentContext(nullptr);
    manager->UpdateContext(context); // its start waits for the UI thread
    {
        const Settings window(setting_page_account);
        CSimpleListBoxWrapper list;
        list.Attach(window["account_list_panel"]);
        EXPECT_TRUE(WaitFor([&] { return list.GetCount() == 1; }));
    }
    manager->Delete(context);
    // The deletion is finished when the context has let go of its resources. Waiting for that
    // keeps the remains out of the next test.
    EXPECT_TRUE(WaitFor([&] { return !context->AppRes(); }));
}

TEST_F(AccountPage, OpensAnAccountsOwnWindowByReturn) {
    Select(1);
    window["account_list_panel"]->SetFocus();
    PressKey(ZQ::Types::KeyReturn);
    EXPECT_TRUE(WaitFor([] { return FindInWindows("imap_addr") != nullptr; }));
}

TEST_F(AccountPage, ReordersMakesDefaultAndDeletes) {
    // Nothing is selected at first, so there is no account for the buttons to act on.
    EXPECT_EQ(Enabled(), "");
    Select(1);
    EXPECT_EQ(Enabled(), "delete default up down ");
    window.Click("btn_default");
    // Becoming the default changes the capital but not the order.
    Expect("aBc");
    window.Click("btn_down");
    Expect("acB");
    // The selection moves along with Ben, from row 1 to row 2.
    EXPECT_EQ(list.GetSelectedItemIndex(), 2);
    // Ben is now the last row and the default already, so neither Down nor Default is offered.
    EXPECT_EQ(Enabled(), "delete up ");
    Select(1);
    window.Click("btn_up");
    Expect("caB");
    // Cleo has reached the first row, which takes away Up but leaves Default.
    EXPECT_EQ(Enabled(), "delete default down ");

    AnswerMessageBox(1); // no
    window.Click("btn_delete");
    EXPECT_THAT(TakeMessages(),
                ElementsAre(Truly([](auto& text) { return text.find(L"cleo@") != text.npos; })));
    Expect("caB");
    AnswerMessageBox(0);
    window.Click("btn_delete");
    Expect("aB");
    // The selection went with the deleted row and must not pass to a neighbour, which a second
    // click would delete.
    EXPECT_EQ(Enabled(), "");
    EXPECT_FALSE(exists(cleo.Folder() / "account.json"));
}

TEST_F(AccountPage, SaysBeforeItDeletesWhatIsNowhereElse) {
    // Answering no keeps the account, so the rows stay the same from one question to the next, as
    // the last check confirms.
    const auto ask = [&](int row) {
        Select(row);
        AnswerMessageBox(1); // no
        window.Click("btn_delete");
        return TakeMessages().at(0);
    };
    const std::wstring typed = Text("What you are writing in open windows is lost, too.");
    const std::wstring unsent = AnyFormatString(
        LangUtils::GetMText("Drafts and mails that have not been sent: %1%. They are nowhere else."), 1);
    const std::wstring unfiled = AnyFormatString(
        LangUtils::GetMText("Sent mails that the server's Sent folder may not hold yet: %1%."), 1);
    const std::wstring untold = AnyFormatString(
        LangUtils::GetMText(
            "Changes to mails that the server doesn't know of yet: %1%. They will be undone."),
        1);
    const auto drafts = PluginNS::EMailNS::CEMailDraftManager::Of(ann.Context());
    const auto draft = drafts->FakeDraft("waits");
    draft->SetReady(true);
    drafts->Store(draft);
    // A mail that was sent counts as possibly not filed, and not as unsent: each of the two
    // messages must say 1.
    const auto sent = drafts->FakeDraft("sent");
    sent->SetState(PluginNS::send_state_sent);
    drafts->Store(sent);
    ann.Write([](auto& store) {
        PluginNS::EMailNS::CPendingActionBean action;
        store.SavePendingAction(action); // the server knows
        action.read = 1;
        store.SavePendingAction(action);
    });
    EXPECT_THAT(ask(0),
                AllOf(HasSubstr(unsent), HasSubstr(unfiled), HasSubstr(untold), Not(HasSubstr(typed))));
    // An open compose window is what adds the warning about typed text, and only for its own
    // account: Ben gets it, Cleo doesn't.
    const Compose page(ben.Context());
    EXPECT_THAT(ask(1), AllOf(Not(HasSubstr(unsent)), Not(HasSubstr(untold)), HasSubstr(typed)));
    EXPECT_THAT(ask(2), AllOf(Not(HasSubstr(unsent)), Not(HasSubstr(typed))));
    Expect("Abc");
}

TEST(Themes, AClickChangesWindowsAndPagesAlike) {
    const StoreAccount account;
    const Settings settings(setting_page_theme);
    Compose page(account.Context());
    // Waits until the mail page's CSS variable has exactly this value, as the page may follow a
    // change of theme later than the windows do.
    const auto pageHas = [&](const std::string& variable, const std::string& value) {
        return WaitFor([&] {
            return page.Holds("getComputedStyle(body).getPropertyValue('--" + variable + "') == '" + value +
                              "'");
        });
    };
    // The colour before any choice is kept for comparison after the return to the default.
    const unsigned builtIn = settings.ColorIn("tabs", 4, 200);
    const Window themes([&] { settings.Click("btn_more"); });
    EXPECT_EQ(themes["btn_more"]->GetVisible(), 0); // there is no shop
    const auto frameOfTheFirst = [&] { return themes.ColorIn("theme_panel", 16, 60); };
    EXPECT_EQ(frameOfTheFirst(), 0x1a5dc8u); // the built-in look is that of "Daylight"

    PressKey(ZQ::Types::KeyRight);
    PressKey(ZQ::Types::KeyReturn);
    EXPECT_EQ(ReadAppFile("theme_user.json"), R"({"theme": "Forest"})"); // beside the marked one

    themes.ClickIn("theme_panel", 100, 200); // the fourth, which is a dark one
    EXPECT_EQ(ReadAppFile("theme_user.json"), R"({"theme": "Ocean"})");
    // The mark has moved to another theme, so the place of the first one's frame now has the
    // colour of the panel beside it.
    EXPECT_EQ(frameOfTheFirst(), themes.ColorIn("theme_panel", 4, 60));
    // The windows use the same colour that the page must report as #10212b.
    EXPECT_EQ(settings.ColorIn("tabs", 4, 200), 0x10212bu);
    EXPECT_EQ(settings.ColorIn("current_theme_preview", 60, 200), 0x10212bu);
    EXPECT_TRUE(pageHas("window", "#10212b"));
    EXPECT_TRUE(pageHas("scheme", "dark"));
    EXPECT_TRUE(pageHas("text", "#e3e6eb")); // which the theme leaves to the dark look

    settings.Click("btn_restore_default");
    // The built-in look has no name of its own; an empty string stands for it.
    EXPECT_EQ(G::ThemeManager()->GetCurrent(), "");
    EXPECT_EQ(settings.ColorIn("tabs", 4, 200), builtIn);
    EXPECT_EQ(settings.ColorIn("current_theme_preview", 60, 200), builtIn);
    EXPECT_TRUE(pageHas("scheme", "light"));
}

} // namespace
