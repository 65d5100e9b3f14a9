#include "platform/viewkit/Services.h"
#include "platform/viewkit/Testing.h"
#include "platform/viewkit/Window.h"
#include "tests/support/Files.h"
#include "tests/viewkit/Helpers.h"

#include <gtest/gtest.h>

#include <cstdlib>

using namespace ZQ::Testing;

// A click on a ticket did nothing at all: the desktop's opener starts in any case, and says by its end that
// it knows no program for the file.
TEST(Opener, TellsThatTheDesktopKnowsNoProgram) {
    CMiniComPointerT<ZQ::Services::INativePlatformService> desktop;
    ZQ::UI::GetApplication()->QueryInterface("INativePlatformService", desktop.ReceiveVoid());
    const std::string path = std::getenv("PATH");
    const std::filesystem::path folder = std::filesystem::absolute("opener"), opener = folder / "xdg-open";
    setenv("PATH", (folder.string() + ":" + path).c_str(), 1);
    for (const bool isKnown : {true, false}) {
        WriteFile(opener, "#!/bin/sh\nprintf %s \"$1\" > '" + folder.string() + "/asked'\nexit " +
                              (isKnown ? "0" : "4"));
        std::filesystem::permissions(opener, std::filesystem::perms::owner_all);
        TakeMessages();
        EXPECT_TRUE(desktop->OpenFile(L"/tmp/my ticket.pkpass"));
        EXPECT_EQ(WaitFor([] { return !TakeMessages().empty(); }, isKnown ? 1000 : 20'000), !isKnown);
        EXPECT_EQ(ReadFile(folder / "asked"), "file:///tmp/my%20ticket.pkpass");
    }
    setenv("PATH", path.c_str(), 1);
}
