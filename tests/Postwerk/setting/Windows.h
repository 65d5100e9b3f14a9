/*
 * Helpers for tests that drive a real window by the names of its controls. Window loads the
 * plug-in, prepares the accounts and mail side through Compose, runs the callback and takes the
 * last entry of the application's window list as its own. Its methods send input or read text,
 * checks and colours, and let the UI settle after input, so that a test can look at the result at
 * once. Settings is the same for one page of the settings, and IsNear compares sampled colours.
 */
#pragma once

#include "DllUIWrapper/controls/Controls.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "Postwerk/setting/SystemSettingForm.h"
#include "tests/Postwerk/compose/Compose.h"

#include <gmock/gmock.h>

inline std::wstring Text(const char* id) {
    return Varnu::LangUtils::GetMText(id);
}

// The window that was opened last, as a person uses it. At the end it is left with Escape.
class Window {
public:
    explicit Window(const std::function<void()>& open) {
        // Being static, it loads the plug-in for the first Window only; later ones check the same
        // result again.
        static const bool loaded = GetExtcore()->LoadPlugin(
            Varnu::CGlobalPathManager::GetResFolderFile("../PlugIns/libFaceFetch.dylib").c_str());
        EXPECT_TRUE(loaded);
        Compose::Prepare();
        open();
        ZQ::Testing::Settle();
        // The callback returns nothing, so the window is found by its place: it has to be the last
        // in the list once the UI has settled.
        m_window = Varnu::CDllApplication::GetWindows().back();
    }
    ~Window() {
        // A test may have closed the window itself, so the owner is asked for only while the
        // window is still listed.
        if (auto* const form = static_cast<Varnu::UI::CXmlForm*>(IsOpen() ? m_window->GetOwner() : nullptr)) {
            bool handled = false;
            form->KeyDown({ZQ::Types::KeyEscape}, handled);
            m_window->Close(1);
        }
        ZQ::Testing::Settle();
    }

    ZQ::UI::INativeWindow* Get() const { return m_window.Get(); }
    ZQ::UI::IUIObject* operator[](const char* name) const { return m_window->FindControl(name); }
    bool IsOpen() const {
        ZQ::Testing::Settle();
        return std::ranges::count(Varnu::CDllApplication::GetWindows(), m_window);
    }

    void Click(const char* name) const {
        ZQ::Testing::Click((*this)[name]);
        ZQ::Testing::Settle();
    }
    void Pick(const char* choice, const std::wstring& title) const {
        ZQ::Testing::Click((*this)[choice]);
        // The menu may open late. A failed ASSERT leaves only this method, and the calling test
        // goes on.
        ASSERT_TRUE(ZQ::Testing::WaitFor([] { return !ZQ::Testing::MenuTitles().empty(); }));
        EXPECT_TRUE(ZQ::Testing::PickFromMenu(title));
        ZQ::Testing::Settle();
    }
    std::wstring TextOf(const char* name) const { return (*this)[name]->GetText(); }
    bool IsChecked(const char* name) const {
        return static_cast<ZQ::UI::ICheckableAction*>((*this)[name]->GetAction("ICheckableAction"))
            ->IsChecked();
    }
    // 0xRRGGBB, at a place within the control.
    unsigned ColorIn(const char* name, int x, int y) const {
        // With a control at 20, 30 the place 5, 5 is 25, 35 in the window.
        const auto rect = (*this)[name]->GetRect();
        return ZQ::Testing::ColorAt(Get(), rect.x + x, rect.y + y);
    }
    void ClickIn(const char* name, int x, int y) const {
        const auto rect = (*this)[name]->GetRect();
        ZQ::Testing::ClickAt(Get(), rect.x + x, rect.y + y);
        ZQ::Testing::Settle();
    }

private:
    CMiniComPointerT<ZQ::UI::INativeWindow> m_window;
};

struct Settings : Window {
    explicit Settings(Varnu::UI::eSettingFormPage_t page)
        : Window([page] { Varnu::UI::ISystemSettingFormAction::ShowSetting(page); }) {}
};

inline std::string ReadAppFile(const std::string& name) {
    return Varnu::FileContentHelper::Load(Varnu::CGlobalPathManager::GetAppFolderFile(name));
}

// Whether a colour is that one, but for what JPEG loses.
MATCHER_P(IsNear, color, "") {
    // Each of the three channels may differ by 11 at most: 0xF50000 is near 0xFF0000 (245 and
    // 255), 0xF30000 is not (243). The casts to int keep a negative difference from wrapping.
    return std::ranges::all_of(std::array{0, 8, 16}, [&](int shift) {
        return std::abs(int(arg >> shift & 255) - int(color >> shift & 255)) < 12;
    });
}
