/*
 * Runs the menu bar of a main window through real clicks. The fixture ties the menu to a MailForm
 * and makes that the main window; Open searches the bar for a menu with a given item, and Choose
 * then picks it. The tests check that mail commands reach the form and that the list of open
 * windows follows the windows as they come and go.
 */
#include "Postwerk/desktop/menu/ApplicationMenu.h"
#include "MailForm.h"
#include "Postwerk/notify/AppActions.h"
#include "platform/viewkit/Application.h"

#include <gmock/gmock.h>

using namespace Varnu;
using namespace ZQ::Testing;
using testing::Contains;
using testing::ElementsAre;

namespace {

// The menu bar of a main window.
class ApplicationMenuTest : public testing::Test {
protected:
    ApplicationMenuTest() {
        auto* const application = ZQ::UI::GetApplication();
        UI::SetMainMenu(application, m_form, "menu/main_menu.xml");
        application->SetMainWindow(m_form->GetNativeWindow());
        m_form->Show();
        Settle();
    }
    ~ApplicationMenuTest() override {
        // Taken back before the form closes, so that the application is not left with a closed
        // main window for the next test.
        ZQ::UI::GetApplication()->SetMainWindow(nullptr);
        m_form->Close();
        Settle();
    }

    // Opens the menu that has the item.
    void Open(const std::wstring& item) {
        // The places of the titles are not known, so it clicks along the bar in steps of 15, from
        // 10 to 385, until a menu shows the item.
        for (int x = 10; x < 400; x += 15) {
            ClickAt(m_form->GetNativeWindow(), x, 10);
            const auto titles = MenuTitles();
            if (std::ranges::count(titles, item))
                return;
            // A wrong menu has to be closed before the next click. Without an open menu no key is
            // sent, as it would go elsewhere.
            if (!titles.empty())
                PressKey(ZQ::Types::KeyEscape);
        }
        FAIL() << "no menu has the item";
    }
    bool Choose(const std::wstring& item) {
        Open(item);
        return PickFromMenu(item);
    }

    MailForm* const m_form = new MailForm;
};

TEST_F(ApplicationMenuTest, MailCommandsGoToTheMainWindow) {
    for (const wchar_t* item : {L"搜索", L"回复", L"回复全部", L"转发", L"打印"})
        EXPECT_TRUE(Choose(item));
    // The form adds a word and a space for each command, so this checks the order too, and that
    // none came twice.
    EXPECT_EQ(m_form->asked, "search reply reply to all forward print ");
}

TEST_F(ApplicationMenuTest, ListsTheOpenWindowsAnewEachTime) {
    AddLayout("titled.xml", R"(<window text="R&amp;D" width="200" height="100"/>)");
    // It has no title, and the exact match below shows that such a window is left out of the list.
    AddLayout("untitled.xml", "<window/>");
    auto* const untitled = new UI::CXmlForm("untitled.xml");
    auto* const other = new UI::CXmlForm("titled.xml");
    untitled->Show();
    other->Show();
    m_form->SetForegroundWindow();
    // The second round would show entries that were left over from the first.
    for (int i = 0; i < 2; ++i) {
        Open(L"打开的窗口");
        // Picking this item opens its submenu, whose titles are the windows.
        EXPECT_TRUE(PickFromMenu(L"打开的窗口"));
        EXPECT_THAT(MenuTitles(), ElementsAre(L"Mails", L"R&D"));
        EXPECT_TRUE(PickFromMenu(L"R&D"));
        EXPECT_TRUE(WaitFor([&] { return other->IsForegroundWindow(); }));
        m_form->SetForegroundWindow();
        EXPECT_TRUE(WaitFor([&] { return m_form->IsForegroundWindow(); }));
    }
    Open(L"打开的窗口");
    PickFromMenu(L"打开的窗口");
    other->Close(); // while the menu still shows it
    Settle();
    // The entry now stands for a closed window; picking it must do no harm and leave the main
    // window in front.
    PickFromMenu(L"R&D");
    EXPECT_TRUE(WaitFor([&] { return m_form->IsForegroundWindow(); }));
    untitled->Close();
}

} // namespace
