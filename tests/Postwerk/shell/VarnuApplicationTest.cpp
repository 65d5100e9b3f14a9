/*
 * Checks how the application shows and hides its windows together and when it reports them as all
 * visible. The fixture opens small windows from layouts made on the spot and keeps them until its
 * destructor closes them, so that they don't count in the next test.
 */
#include "Postwerk/desktop/VarnuApplication.h"

#include "platform/viewkit/Services.h"
#include "platform/viewkit/Testing.h"

#include <gtest/gtest.h>

using namespace ZQ::UI;
using Varnu::UI::CVarnuApplication;

namespace {

class VarnuApplicationTest : public testing::Test {
protected:
    ~VarnuApplicationTest() override {
        for (const auto& window : m_windows)
            window->Close(0);
        ZQ::Testing::Settle();
    }

    INativeWindow* Open(const char* id) {
        // The layout's file name is the same each time, so the window has to be created before the
        // next call puts another id there.
        ZQ::Testing::AddLayout("test_window.xml",
                               std::string("<window width=\"90\" height=\"60\" id=\"") + id + "\"/>");
        m_windows.emplace_back(GetApplication()->GetServiceContainer()->GetXmlUIService()->CreateNativeWindow(
            "test_window.xml"));
        m_windows.back()->Show();
        return m_windows.back().Get();
    }

    std::vector<CMiniComPointerT<INativeWindow>> m_windows;
    CVarnuApplication& m_application = *CVarnuApplication::GetInstance();
};

TEST_F(VarnuApplicationTest, ShowsAndHidesAllWindows) {
    // With none of its windows open the answer is false, not true for an empty set.
    EXPECT_FALSE(m_application.IsAllVisible());
    INativeWindow* const editor = Open("email_editor");
    INativeWindow* const main = Open("main");
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return m_application.IsAllVisible(); }));

    m_application.HideAllWindow();
    EXPECT_EQ(main->GetShowState(), ShowHidden);
    EXPECT_FALSE(m_application.IsAllVisible());

    m_application.ShowAllWindow();
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return editor->IsForeground(); }));
    EXPECT_TRUE(m_application.IsAllVisible());

    // One minimized window is enough to make the answer false, and showing all restores it to its
    // normal state.
    main->SetShowState(ShowMinimized);
    EXPECT_FALSE(m_application.IsAllVisible());
    m_application.ShowAllWindow();
    EXPECT_EQ(main->GetShowState(), ShowNormal);
}

} // namespace
