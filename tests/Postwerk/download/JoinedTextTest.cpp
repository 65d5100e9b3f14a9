/*
 * Checks how the texts and pictures of a mail are joined: which pictures get a tag of their own,
 * and when plain texts become a page.
 */
#include "Postwerk/email/sync/download/JoinedText.h"

#include <gmock/gmock.h>

namespace {

using namespace testing;

TEST(JoinedText, ShowsEachPictureOnce) {
    Varnu::PluginNS::CJoinedText text;
    text.AddText("text/html", "<img src=\"cid:p10\"><img src=cid:c width=1><img src='cid:d e'>"
                              "<p style='background:url(cid:a%20b)'></p>"
                              "<p style=\"background:url(&quot;cid:f&quot;)\">words</p>");
    // The page names all of these but p1, in different quotings and escapes. The p10 in it must
    // not pass for p1, and the second p1 must not add another tag.
    for (const char* id : {"p1", "p10", "a b", "c", "d e", "f", "p1"})
        text.AddPicture(id);
    text.AddText("text/plain", "end");
    EXPECT_THAT(text.Get(), HasSubstr("words</p>\x1e\x1c\x1e<img src=\"cid:p1\">\x1e\x1c\x1e<div class"));
}

// The page would show only its beginning, and not the company's warning below.
TEST(JoinedText, MakesALongPlainTextAPageOfItsOwn) {
    // Ten characters stay plain text without a separator, 200,000 turn the result into HTML with
    // one.
    for (const std::size_t length : {10, 200'000}) {
        Varnu::PluginNS::CJoinedText text;
        text.AddText("text/plain", std::string(length, '\t'));
        text.AddText("text/plain", "Beware");
        EXPECT_EQ(text.IsHtml(), length > 10);
        EXPECT_EQ(text.Get().find("\x1e\x1c\x1e<div") != std::string::npos, length > 10);
    }
}

} // namespace
