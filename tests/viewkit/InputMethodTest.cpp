#include "tests/viewkit/Helpers.h"
#include "tests/viewkit/SessionBus.h"

#include <filesystem>

using namespace ZQ::Testing;

namespace {

// A program chooses its input method at its start.
int RunWithInputMethod(const std::string& test) {
    const std::string self = std::filesystem::read_symlink("/proc/self/exe");
    return std::system(
        ("env -u GTEST_TOTAL_SHARDS -u GTEST_SHARD_INDEX QT_IM_MODULE=ibus IBUS_USE_PORTAL=1 " + self +
         " --gtest_also_run_disabled_tests --gtest_filter=" + test)
            .c_str());
}

} // namespace

// In Korean that is always the last syllable.
TEST(InputMethod, DISABLED_Program) {
    TestWindow window(R"(<window width="300" height="100"><edit name="subject"/>
        <button name="send" text="Send"/></window>)");
    window["subject"]->SetFocus();
    EXPECT_TRUE(WaitFor([&] { // the syllable has come
        Click(window["send"]);
        return std::wstring(window["subject"]->GetText()) == L"녕";
    }));
}

TEST(InputMethod, HasTypedWhatItStillHoldsWhenAButtonIsPressed) {
    const SessionBus desktop("viewkit/input_method.py");
    EXPECT_EQ(RunWithInputMethod("InputMethod.DISABLED_Program"), 0);
}
