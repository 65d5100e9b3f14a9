/*
 * Checks how the global settings, here the first-theme flag and the saved window states, are read
 * from and written to one file in the application data folder. A test puts text into that file or
 * saves one config, then looks at what a config makes of it or at the text written. The tests use
 * the same file, so each begins by removing or rewriting it.
 */
#include "Postwerk/config/GlobalSettingConfig.h"
#include "TestAccounts.h"

#include <boost/make_shared.hpp>
#include <gtest/gtest.h>

using namespace TestAccounts;
using namespace Varnu::ConfigNS;

namespace {

// A function rather than a constant, so that the data folder is asked for when a test runs and not
// during static initialisation.
const auto file = [] { return Folder("globals"); };

boost::shared_ptr<CWindowBean> Window(const std::string& id, std::uint32_t length) {
    return boost::make_shared<CWindowBean>(id, length, 0, 1, ZQ::Types::ZQPoint{1, 2},
                                           ZQ::Types::ZQPoint{-3, 4}, ZQ::Types::ZQRect{10, 20, 100, 200},
                                           CWindowBean::region_list_t());
}

std::vector<std::string> Ids(const CGlobalSettingConfig& config) {
    std::vector<std::string> ids;
    for (const auto& window : config.windowState.GetWinList())
        ids.push_back(window["windowid"].string_value());
    return ids;
}

TEST(GlobalSetting, FirstThemeFlag) {
    // Text that cannot be parsed, empty or cut off, gives 0. In a readable object a missing flag,
    // an empty one or a number instead of a string gives 1.
    struct {
        const char* stored;
        int flag;
    } const cases[] = {
        {R"({"firstSetBgTheme": "1"})", 1},
        {R"({"firstSetBgTheme": "0"})", 0},
        {R"({"firstSetBgTheme": ""})", 1},
        {R"({"firstSetBgTheme": 0})", 1},
        {"{}", 1},
        {"", 0},
        {"{\"first", 0},
    };
    remove(file());
    EXPECT_EQ(CGlobalSettingConfig().GetFirstSetTheme(), 1);
    EXPECT_EQ(ReadFile(file()), R"({"firstSetBgTheme": "1"})");
    for (const auto& [stored, flag] : cases) {
        WriteFile(file(), stored);
        EXPECT_EQ(CGlobalSettingConfig().GetFirstSetTheme(), flag) << stored;
    }
    // 7 is stored as "1". The broken text left by the last case is replaced, and the empty window
    // list is written too.
    CGlobalSettingConfig().SetFirstSetTheme(7);
    EXPECT_EQ(ReadFile(file()), R"({"firstSetBgTheme": "1", "windowstate": []})");
}

TEST(GlobalSetting, DamagedWindowStatesAreReplaced) {
    WriteFile(file(), R"({"windowstate": [{"windowid": "main", "length": "abc", "flags": "-1", "showCmd": "3",
        "ptMinPosition": "5", "ptMaxPosition": "7,,8", "rcNormalPosition": "10,20,110,220",
        "regionstate": [{"regionid": "left", "regionrect": "1,2,3"}, {}]}, {}]})");
    CGlobalSettingConfig config;
    const auto window = config.windowState.GetWinBeanById("main");
    // The file holds two corners, while ZQRect takes a position and a size: 110 - 10 = 100 and 220
    // - 20 = 200.
    EXPECT_EQ(window->rcNormalPosition, (ZQ::Types::ZQRect{10, 20, 100, 200}));
    // The empty part in "7,,8" is skipped.
    EXPECT_EQ(window->ptMaxPosition, (ZQ::Types::ZQPoint{7, 8}));
    EXPECT_EQ(window->regions.size(), 2u);
    // Bad values don't cost the window its place. "abc" and "-1" both end as 4294967295, which is
    // -1 in 32 unsigned bits; the missing half of "5" becomes -1, and a rectangle with three
    // numbers becomes all zeros.
    EXPECT_EQ(
        window->ToJsonObject().dump(),
        R"({"flags": "4294967295", "length": "4294967295", "ptMaxPosition": "7,8", "ptMinPosition": "5,-1", )"
        R"("rcNormalPosition": "10,20,110,220", "regionstate": [{"regionid": "left", "regionrect": "0,0,0,0"}, )"
        R"({"regionid": "", "regionrect": "0,0,0,0"}], "showCmd": "3", "windowid": "main"})");
}

TEST(GlobalSetting, ALaterStateReplacesTheFormerOne) {
    remove(file());
    CGlobalSettingConfig first, second;
    first.windowState.AddWindowBean(Window("a", 1));
    first.windowState.AddWindowBean(Window("b", 1));
    second.windowState.AddWindowBean(Window("a", 2));
    second.Save();
    // Sync merges the file into what the config holds: "b", which the file lacks, stays, and the
    // stored "a" of length 2 replaces the one of length 1 and moves behind "b".
    first.Sync();
    EXPECT_EQ(Ids(first), (std::vector<std::string>{"b", "a"}));
    EXPECT_EQ(first.windowState.GetWinBeanById("a")->length, 2u);
    EXPECT_EQ(first.windowState.GetWinBeanById("c"), nullptr);
}

} // namespace
