/*
 * Checks the look of the controls by reading pixels from windows and comparing them with the named
 * colors of the theme. Token and ColorsIn both give colors as 0xRRGGBB, so Shows and HasInk can
 * work on plain sets of numbers. The BothLooks tests run once in the light and once in the dark
 * look. The others measure sizes, compare pixels of two texts, or time when something appears.
 * Look and theme are shared by all windows, so a test that changes them has to change them back.
 */
#include "platform/viewkit/Images.h"
#include "platform/viewkit/Theme.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

#include <cmath>
#include <set>

using namespace ZQ::Testing;
using ZQ::Types::ZQRect;

namespace {

// An unknown name throws, so a misspelt one ends the test instead of being compared as some
// accidental color.
unsigned Token(const char* name) {
    CMiniComPointerT<ZQ::UI::INativeColor> color;
    if (!Services().GetResourceService()->LoadColor(name, color.Receive()))
        throw std::runtime_error(name);
    const auto value = color->GetColor();
    return value.red << 16 | value.green << 8 | value.blue;
}

// The rectangle is in window coordinates and its right and bottom edges are excluded. An empty one
// gives an empty set.
std::set<unsigned> ColorsIn(const TestWindow& window, const ZQRect& rect) {
    std::set<unsigned> colors;
    for (int y = rect.y; y < rect.y + rect.height; ++y)
        for (int x = rect.x; x < rect.x + rect.width; ++x)
            colors.insert(ColorAt(window.Get(), x, y));
    return colors;
}

bool Shows(const TestWindow& window, const char* control, const char* token) {
    // The match is exact: at least one pixel must have the pure color, and a blended edge does not
    // count.
    return ColorsIn(window, window[control]->GetRect()).contains(Token(token));
}

// Whether more is drawn there than its ground.
bool HasInk(const TestWindow& window, const ZQRect& rect) {
    return ColorsIn(window, rect).size() > 1;
}

// Relative luminance as WCAG defines it, from 0 for black to 1 for white. The lambda masks its
// argument to the lowest byte, so the shifts below need no masks.
double Luminance(unsigned rgb) {
    const auto linear = [](unsigned byte) {
        const double value = (byte & 0xFF) / 255.0;
        return value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(rgb >> 16) + 0.7152 * linear(rgb >> 8) + 0.0722 * linear(rgb);
}

double Contrast(const char* ink, const char* ground) {
    // The braces matter: minmax of a list returns copies, while minmax of two arguments would
    // return references to temporaries. Sorting makes the order of ink and ground irrelevant, and
    // black on white gives 1.05 / 0.05 = 21.
    const auto [dark, light] = std::minmax({Luminance(Token(ink)), Luminance(Token(ground))});
    return (light + 0.05) / (dark + 0.05);
}

class BothLooks : public testing::TestWithParam<bool> {
protected:
    BothLooks() { SetDarkLook(GetParam()); }
    // Returns to the light look, so a test that runs later does not inherit the dark one.
    ~BothLooks() override { SetDarkLook(false); }
};

} // namespace

TEST_P(BothLooks, TextsCanBeReadOnEveryGround) {
    // 4.5 is the contrast WCAG asks for text of normal size at level AA. All 40 pairs are checked,
    // and a failing one is named.
    for (const char* ink : {"text", "gray3", "gray4", "hint", "accent", "red", "green", "icon"})
        for (const char* ground : {"window", "panel", "sidebar", "field", "selected"})
            EXPECT_GE(Contrast(ink, ground), 4.5) << ink << " on " << ground;
    for (const char* ground : {"accent", "accent_hover", "accent_pressed"})
        EXPECT_GE(Contrast("accent_text", ground), 4.5) << ground;
    for (const char* ground : {"avatar_1", "avatar_2", "avatar_3", "avatar_4", "avatar_5", "avatar_6"})
        EXPECT_GE(Contrast("avatar_text", ground), 4.5) << ground;
}

TEST_P(BothLooks, AnIconHasTheColorOfItsControl) {
    const TestWindow window(R"(<window dir="row" width="300" height="40">
        <button name="plain" style="flat" image="icon_picture"/>
        <button name="primary" style="primary" image="icon_picture"/>
        <button name="off" style="flat" image="icon_picture"/>
        <group><radio name="tab" style="side_tab" image="icon_picture"/></group>
        <check name="star" style="star" checked="yes"/></window>)");
    // The "off" button is otherwise the same as "plain", so the different color can come only from
    // its state.
    window["off"]->SetEnabled(false);
    EXPECT_TRUE(Shows(window, "plain", "icon"));
    EXPECT_TRUE(Shows(window, "primary", "accent_text"));
    EXPECT_TRUE(Shows(window, "off", "disabled"));
    EXPECT_FALSE(Shows(window, "off", "line")) << "a disabled flat button has no frame";
    EXPECT_TRUE(Shows(window, "star", "star"));
    EXPECT_TRUE(Shows(window, "tab", "icon"));
    // The same icon has to change from the icon color to the accent once its tab is chosen.
    Click(window["tab"]);
    EXPECT_TRUE(Shows(window, "tab", "accent"));
}

TEST_P(BothLooks, AHintHasItsOwnColor) {
    // Full blocks fill whole pixels, so the pure hint color is sure to be found. Thin letters
    // might leave nothing but blended edges.
    const TestWindow window(R"(<window width="60"><button/><edit name="field" hint="███"/></window>)");
    EXPECT_TRUE(Shows(window, "field", "hint"));
}

INSTANTIATE_TEST_SUITE_P(Look, BothLooks, testing::Bool());

TEST(Look, AThemeColorsTheIconsOfOpenWindows) {
    const TestWindow window(R"(<window dir="row"><image name="dot" image="icon_unread"/>
        <check name="star" style="star" checked="yes"/></window>)");
    CMiniComPointerT<ZQ::Services::INativeOneTheme> theme;
    Services().GetThemeService()->CreateTheme(theme.Receive());
    theme->SetColor("accent", {1, 200, 3});
    theme->SetColor("star", {200, 2, 200});
    // The window is already open, so its icons must take the new colors without being built again.
    // The color {1, 200, 3} reads as 0x01C803.
    Services().GetThemeService()->ApplyTheme(theme.Get());
    EXPECT_THAT(ColorsIn(window, window["dot"]->GetRect()), testing::Contains(0x01C803));
    EXPECT_THAT(ColorsIn(window, window["star"]->GetRect()), testing::Contains(0xC802C8));
    // Takes the theme off again for the tests that follow. The checks above do not stop the test
    // when they fail, so this line is still reached.
    Services().GetThemeService()->ApplyTheme(nullptr);
}

TEST(Look, ControlsHaveTheirHeights) {
    // Each entry is the inside of a tag, to which the loop adds the name. The last one has a line
    // break in its text and must still be one line high.
    const std::pair<std::string, int> cases[] = {
        {R"(button text="a")", 32},
        {R"(button text="a" style="primary")", 32},
        {R"(button image="icon_add" style="flat")", 32},
        {R"(button text="a" style="small_button")", 28},
        {R"(button text="a" style="menu_entry")", 28},
        {R"(edit)", 32},
        {R"(choice)", 32},
        {R"(radio text="a" style="side_tab")", 30},
        {R"(text text="a" style="small")", 18},
        {R"(check text="a&#10;b" style="strong_if_checked")", 18},
    };
    for (const auto& [element, height] : cases) {
        const TestWindow window("<window height='100'><" + element + " name='it'/></window>");
        EXPECT_EQ(window["it"]->GetRect().height, height) << element;
    }
}

TEST(Look, AJoinedEmojiIsOneSignInColor) {
    const TestWindow window(R"(<window><text name="text" place="start" text="👍"/></window>)");
    const int one = window["text"]->GetRect().width;
    for (const wchar_t* emoji :
         {L"❤️‍🔥", L"🏳️‍🌈", L"👩‍❤️‍👨", L"👍🏽", L"🇩🇪"}) {
        window["text"]->SetText(emoji);
        // A sequence that fell apart into its signs would be wider than the single thumb.
        EXPECT_EQ(window["text"]->GetRect().width, one);
        // Plain text is gray, with red and blue about equal. A pixel with far more red than blue
        // shows that the sign was drawn in color.
        EXPECT_TRUE(std::ranges::any_of(ColorsIn(window, window["text"]->GetRect()),
                                        [](unsigned rgb) { return (rgb >> 16) > (rgb & 0xFF) + 60; }));
    }
}

// "->" is no arrow, and "2x3" has no sign for times.
TEST(Look, SignsStayAsTheyWereWritten) {
    for (const auto& [part, whole] : {std::pair(L"a-", L"a->"), std::pair(L"2x", L"2x3")}) {
        const TestWindow window(R"(<window width='200'><text name='text' place='start'/></window>)");
        window["text"]->SetText(part);
        // The place is measured with the shorter text and kept, so both pictures cover the same
        // pixels. A joined sign would change the second letter in them.
        const auto place = window["text"]->GetRect();
        const auto pixels = [&] {
            std::vector<unsigned> colors;
            for (int x = place.x; x < place.x + place.width - 3; ++x) // the next letter lies close
                for (int y = place.y; y < place.y + place.height; ++y)
                    colors.push_back(ColorAt(window.Get(), x, y));
            return colors;
        };
        const auto alone = pixels();
        // Two blank pictures would be equal too, so the first must show something.
        ASSERT_TRUE(HasInk(window, place));
        window["text"]->SetText(whole);
        EXPECT_TRUE(pixels() == alone) << std::string(whole, whole + 2);
    }
}

TEST(Look, SignsStayAsTheyAreTyped) {
    const TestWindow window(R"(<window width='200'><edit name='field' style='bare'/><edit/></window>)");
    const auto place = window["field"]->GetRect();
    const auto firstSigns = [&](const wchar_t* text) {
        window["field"]->SetText(text);
        std::vector<unsigned> colors;
        for (int x = place.x; x < place.x + 14; ++x)
            for (int y = place.y; y < place.y + place.height; ++y)
                colors.push_back(ColorAt(window.Get(), x, y));
        return colors;
    };
    // The first 14 columns hold the "a" and the dash, which must look the same whether or not ">"
    // follows.
    EXPECT_TRUE(firstSigns(L"a-> b") == firstSigns(L"a- b"));
    // Proves that the strip reaches the dash: with a space in its place the picture must differ.
    EXPECT_FALSE(firstSigns(L"a-> b") == firstSigns(L"a  b"));
}

// The dots at the end of the text are low, so the upper half is empty on their side.
TEST(Look, RightToLeftTextEndsAtTheLeftButKeepsTheLeftEdge) {
    for (const std::string element : {"text", "check style='strong_if_checked'"}) {
        const TestWindow window("<window width='200'><" + element +
                                " name='it' width='200' text='שלום.....'/></window>");
        EXPECT_FALSE(HasInk(window, {0, 0, 12, 10})) << element;
        EXPECT_TRUE(HasInk(window, {0, 10, 12, 8})) << element;
    }
}

TEST(Look, ASpinnerDoesNotShowForWhatIsOverSoon) {
    const TestWindow window(R"(<window width="20" height="20"><busy name="busy"/></window>)");
    // Taken before Start, so the measured time cannot come out shorter than the real delay.
    const auto start = std::chrono::steady_clock::now();
    window.As<ZQ::UI::IIndicatorViewAction>("busy", "IIndicatorViewAction")->Start();
    ASSERT_TRUE(WaitFor([&] { return HasInk(window, {0, 10, 4, 1}); }));
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(290));
}
