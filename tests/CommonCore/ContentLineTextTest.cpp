#include "DllUIWrapper/helper/format/ContentLineText.h"

#include <gmock/gmock.h>

#include <random>

using testing::ElementsAre;
using Varnu::ContentLineText;

TEST(ContentLineReaderTest, JoinsFoldedLines) {
    const auto read = [](std::string_view text, std::string_view lineEnd) {
        std::vector<std::string> lines;
        Varnu::ContentLineReader reader(text, lineEnd);
        for (std::string line; reader.Next(line);)
            lines.push_back(line);
        return lines;
    };
    EXPECT_THAT(read("A:one\r\n  two\r\n\tthree\r\n\r\nB:x\r\n", "\r\n"),
                ElementsAre("A:one twothree", "", "B:x"));
    EXPECT_THAT(read(" A:one\n B:x", "\n"), ElementsAre(" A:oneB:x"));
    EXPECT_THAT(read("", "\n"), ElementsAre());
}

TEST(ContentLineTextTest, FindsASeparatorOutsideQuotes) {
    EXPECT_EQ(ContentLineText::Find("A;B=\"x:y\":z:", ':'), 9);
    EXPECT_EQ(ContentLineText::Find("A;B=5\" x:y", ':'), 8);
    EXPECT_EQ(ContentLineText::Find("A;B=\"x:y\"", ':'), std::string::npos);
}

TEST(ContentLineTextTest, EscapesWhatWouldEndAValue) {
    EXPECT_EQ(ContentLineText::Escape("a;b,c\\n\r\nd\re\x01\x7F\t"), "a\\;b\\,c\\\\n\\nd\\ne\t");
    EXPECT_EQ(ContentLineText::Unescape("a\\;b\\,c\\\\n\\Nd\\x\\"), "a;b,c\\n\nd\\x\\");
    EXPECT_EQ(ContentLineText::QuoteParameter("Doe, Jane: \"Sales\"\r\nX:y"), "\"Doe, Jane: SalesX:y\"");
}

TEST(ContentLineTextTest, ReadsEveryTextBack) {
    std::minstd_rand random;
    for (int i = 0; i < 2000; ++i) {
        std::string text;
        for (auto length = random() % 12; length > 0; --length)
            text += "\\\n;,:\"nN a\xC3"[random() % 11];
        EXPECT_EQ(ContentLineText::Unescape(ContentLineText::Escape(text)), text);
    }
}
