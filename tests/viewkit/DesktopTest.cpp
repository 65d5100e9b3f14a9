#include "platform/viewkit/HotKeys.h"
#include "platform/viewkit/Images.h"
#include "platform/viewkit/Testing.h"
#include "platform/viewkit/Theme.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

using namespace ZQ::Services;
using namespace ZQ::Testing;
using testing::ElementsAre;

namespace {

struct KeyCallback : CBaseMiniComImplT<KeyCallback, INativeHotKeyCallback> {
    explicit KeyCallback(std::function<void(ZQ::UI::INativeWindow*)> function)
        : function(std::move(function)) {}
    void OnKey(ZQ::UI::IQueryObject* object) override {
        function(static_cast<ZQ::UI::INativeWindow*>(object->GetAction("INativeWindow")));
    }
    std::function<void(ZQ::UI::INativeWindow*)> function;
};

std::string Picture(const TestWindow& window) {
    EXPECT_TRUE(SavePicture(window.Get(), "theme.png"));
    std::ifstream file("theme.png", std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

} // namespace

TEST(HotKeys, OnlyTheNarrowestRunsAndNoneWhileTextIsTyped) {
    const TestWindow first(R"(<window id="first" width="300" height="100">
        <panel name="list"><edit name="search"/><button name="button" text="x"/></panel>
        <edit name="other"/></window>)");
    const auto ran = std::make_shared<std::vector<std::string>>(); // hot keys stay for the whole program
    const auto note = [&](const char* name) {
        return new KeyCallback([ran, name](ZQ::UI::INativeWindow* window) {
            ran->push_back(name + std::string(" in ") + window->GetId());
        });
    };
    auto& keys = *Services().GetHotKeyService();
    keys.RegisterForApplication("Ctrl+Shift+J", note("application"));
    keys.RegisterForWindow("Ctrl+Shift+J", "first", note("window"));
    keys.RegisterForView("Ctrl+Shift+J", "list", note("view"));
    keys.RegisterForWindow("Del", "first", note("delete"));
    keys.RegisterForWindow("Shift+Del", "first", note("shift delete"));
    keys.RegisterForApplication("", note("empty"));

    const auto press = [](ZQ::UI::IUIObject* focus, int key, int modifiers = 0) {
        focus->SetFocus();
        PressKey(key, modifiers);
    };
    auto* search = first["search"];
    press(search, 'J', Ctrl | Shift);
    press(first["other"], 'J', Ctrl | Shift);
    search->SetText(L"ab");
    press(search, ZQ::Types::KeyDelete);
    press(search, ZQ::Types::KeyDelete, Shift);
    press(first["button"], ZQ::Types::KeyDelete);
    press(first["button"], ZQ::Types::KeyDelete, Shift);

    const TestWindow second(R"(<window id="second"><button name="button" text="x"/></window>)");
    press(second["button"], 'J', Ctrl | Shift);
    press(second["button"], 'J');
    EXPECT_THAT(*ran, ElementsAre("view in first", "window in first", "delete in first",
                                  "shift delete in first", "application in second"));
}

TEST(Themes, ChangeOpenWindowsAndGiveTheOldLookBack) {
    const TestWindow window(R"(<window width="200" height="100"><text text="Text"/></window>)");
    const std::string before = Picture(window);
    auto& themes = *Services().GetThemeService();
    CMiniComPointerT<INativeOneTheme> theme;
    ASSERT_TRUE(themes.CreateTheme(theme.Receive()));
    theme->SetColor("window", {255, 0, 0});
    themes.ApplyTheme(theme.Get());
    CMiniComPointerT<ZQ::UI::INativeColor> color;
    ASSERT_TRUE(Services().GetResourceService()->LoadColor("window", color.Receive()));
    EXPECT_EQ(color->GetColor(), (ZQ::Types::ZQColor{255, 0, 0}));
    EXPECT_NE(Picture(window), before);
    themes.ApplyTheme(nullptr);
    EXPECT_NE(color->GetColor(), (ZQ::Types::ZQColor{255, 0, 0})); // names stay live
    EXPECT_EQ(Picture(window), before);
}
