/*
 * Builds single log lines and compares their text: the head, the shortened place and the limit on
 * length.
 */
#include "DllUIWrapper/helper/RawLogger.h"

#include <gmock/gmock.h>

using log_ns::raw_logger;
using testing::EndsWith;
using testing::MatchesRegex;

namespace {

TEST(RawLogger, HeadTellsTimeSeverityThreadAndPlace) {
    raw_logger line("src/reader", "SetProperty", 391, log_ns::error);
    // Formatted and streamed parts join one line, and wide text becomes UTF-8: U+4F60 is E4 BD A0.
    line.RawLog("Not found key:%s value=%d", "X-A", 1) << std::wstring(L" \u4F60") << 2;
    EXPECT_THAT(line.str(),
                MatchesRegex("\\[[0-2][0-9]:[0-5][0-9]:[0-6][0-9]\\] \\[error\\]\t\\[tid=[0-9a-f]+\\]\t"
                             "\\[src/reader:391\\] \\[SetProperty\\] Not found key:X-A value=1 "
                             "\xE4\xBD\xA0"
                             "2"));
}

TEST(RawLogger, ShowsWhatStandsBehindTheLastBackslashOfAPath) {
    // A forward slash does not cut, which is why "src/reader" above is shown whole.
    EXPECT_THAT(raw_logger("c:\\src/x\\loader", "f", 1, log_ns::debug).str(), EndsWith("\t[loader:1] [f] "));
}

TEST(RawLogger, NegativeLevelHasNoHead) {
    EXPECT_EQ(raw_logger("a", "b", 1, log_ns::log_severityLevel(-1)).str(), "");
}

TEST(RawLogger, LongMessagesAreReplaced) {
    // 3999 characters pass unchanged. With 4000 the notice takes the place of the whole message,
    // not just of its end.
    for (const auto& [length, shown] :
         {std::pair(3999, std::string(3999, 'x')), {4000, "... message too long."}}) {
        raw_logger line("a", "b", 1, log_ns::info);
        line.RawLog("%s", std::string(length, 'x').c_str());
        EXPECT_THAT(line.str(), EndsWith("] " + shown));
    }
}

} // namespace
