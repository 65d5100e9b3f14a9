/*
 * Checks how the settings come out of a file that was edited by hand, and what is written back.
 * Constructing a CAppSettingManager loads the file, so each check makes a fresh one and compares
 * its setting as the short text that Show builds. Saved files are read by Python, as a parser
 * independent of the program's own.
 */
#include "Postwerk/config/AppSettingManager.h"
#include "Python.h"
#include "TestAccounts.h"

#include <gtest/gtest.h>

using namespace TestAccounts;
using Varnu::ConfigNS::CAppSettingManager;

namespace {

// One digit for each flag in the order of the braces, then bHideWhenClose as a number: "0011111
// -1" has the first two flags off, the other five on and -1 at the end.
std::string Show(const Varnu::ConfigNS::AppSetting& setting) {
    std::string text;
    for (const bool flag : {setting.bDefaultEMailClient, setting.bAutoStart, setting.bHideWhenMin,
                            setting.bEnableGmailCustomize, setting.bFirstTimeGmailLogin,
                            setting.bSoundNotifyWhenNewEMail, setting.bWinNotifyWhenNewEMail})
        text += flag ? '1' : '0';
    return text + " " + std::to_string(setting.bHideWhenClose);
}

TEST(AppSetting, EditedFilesLoadWithTheirFallBacks) {
    // A file that cannot be parsed gives other values than an empty object: bHideWhenMin is on and
    // bHideWhenClose is -1, not 0. A null counts as missing, so bEnableGmailCustomize stays on,
    // while a 1 in place of a boolean reads as false. The number 2.9 is cut to 2.
    struct {
        const char* file;
        const char* loaded; // client, start, minimised, both of Gmail, sound, window; hide when closed
    } const cases[] = {
        {"", "0011111 -1"},
        {"{\"bAutoStart\": true", "0011111 -1"}, // cut short
        {"{}", "0001111 0"},
        {"[1]", "0001111 0"},
        {R"({"bDefaultEMailClient": true, "bAutoStart": 1, "bHideWhenMin": "true", "bHideWhenClose": true})",
         "1001111 0"},
        {R"({"bHideWhenClose": 2.9, "bEnableGmailCustomize": null, "bFirstTimeGmailLogin": 1})", "0001011 2"},
    };
    for (const auto& [file, loaded] : cases) {
        WriteFile(Folder("setting"), file);
        EXPECT_EQ(Show(CAppSettingManager().setting), loaded) << file;
        // Loading must not rewrite the file, not even a broken one.
        EXPECT_EQ(ReadFile(Folder("setting")), file);
    }
}

TEST(AppSetting, IsSavedAsJsonOfSixMembers) {
    remove(Folder("setting"));
    CAppSettingManager manager;
    EXPECT_FALSE(exists(Folder("setting")));
    manager.setting.bHideWhenClose = 1;
    manager.setting.bAutoStart = true;
    manager.setting.bSoundNotifyWhenNewEMail = false;
    manager.Save();
    EXPECT_EQ(RunPython("import json, sys; print(json.load(open(sys.argv[1])))", Folder("setting")),
              "{'bAutoStart': True, 'bDefaultEMailClient': False, 'bEnableGmailCustomize': True, "
              "'bFirstTimeGmailLogin': True, 'bHideWhenClose': 1, 'bHideWhenMin': True}\n");
    // The sound flag was switched off above but is no member of the file, so it loads as on again.
    EXPECT_EQ(Show(CAppSettingManager().setting), "0111111 1");

    manager.ConfirmSetting(); // this desktop never starts the program by itself
    EXPECT_EQ(Show(CAppSettingManager().setting), "0011111 1");
    remove(Folder("setting"));
    // With the file gone, confirming must not create a new one.
    manager.ConfirmSetting();
    EXPECT_FALSE(exists(Folder("setting")));
}

} // namespace
