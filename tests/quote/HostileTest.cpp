/*
 * Gives ProcessMail mails that are huge, broken or split into pages, and checks that it ends in
 * time, keeps the text that counts and drops what would hold up a browser engine. Repeat builds
 * most inputs. The id 7 returns in class names such as zorvan-mail-7 and in addresses such as
 * cid:7.0. Many limits are tested from both sides, with an amount that must stay and a larger one
 * that must go, so a new limit in the cleaner may need new numbers here. The tests share no state.
 */
#include "platform/quote/CleanMail.h"
#include "platform/quote/EMailHtmlLib.h"

#include <boost/algorithm/string/erase.hpp>
#include <boost/algorithm/string/replace.hpp>
#include <gmock/gmock.h>

#include <ctime>
#include <random>

using Quote::ProcessMail;
using namespace std::string_literals;

namespace {

// "#" becomes the number of the repetition.
std::string Repeat(const std::string& text, int count) {
    std::string all;
    // Counting starts at 0, so Repeat("a#=1 ", 3) gives "a0=1 a1=1 a2=1 ". A count of 0 gives an
    // empty string.
    for (int i = 0; i < count; ++i)
        all += boost::replace_all_copy(text, "#", std::to_string(i));
    return all;
}

TEST(Hostile, EndsInTimeAndKeepsItsLastWord) {
    // The numbers make the tags differ, as an HTML parser keeps no more than three equal open
    // formatting elements. It reopens those it keeps in each new paragraph, so 5,000 times "<p><b
    // a=#>" would grow to some 12 million elements. The last input needs its s suffix, or the
    // string would end at the \0.
    for (const std::string& html : {
             Repeat("<div>", 60'000),
             Repeat("<span>", 60'000) + "<frameset>",
             Repeat("<table><tr><td>", 20'000),
             Repeat("<ul><li>", 30'000),
             Repeat("<p><b a=#>", 5'000),
             "<p>" + Repeat("<b a=#>", 2'000) + Repeat("<p>x", 5'000),
             Repeat("<a><p>", 20'000) + Repeat("</a>", 20'000),
             Repeat("<span>", 20'000) + Repeat("</i>", 20'000),
             "<p " + Repeat("a#=1 ", 50'000) + ">",
             Repeat("<body a#=1>", 20'000),
             Repeat(kNextPage + "<p><b a=#>"s, 20'000),
             "<style>" + Repeat("@media a{", 30'000) + "</style>",
             Repeat("<span><style>a{}</style>", 40'000),
             "<div class='" + Repeat("c# ", 30'000) + "'>" + Repeat("<style>a{}</style>", 13'000),
             "<style>" + Repeat(":not(", 30'000) + "{top:0}</style>",
             "<p style='top:" + Repeat("calc(", 30'000) + "'>",
             "<table><svg>x</template>x<desc>\0<![CDATA[y]]>"s,
         }) {
        // By the C standard this is processor time, not time on the wall.
        const std::clock_t start = std::clock();
        const auto mail = ProcessMail(html + " finis", 7);
        // Unguarded, some take minutes. This leaves room for a build with sanitizers.
        EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC) << html.substr(0, 40);
        EXPECT_THAT(mail.plainText, testing::EndsWith("finis")) << html.substr(0, 40);
    }
}

// A company's warning may stand beside a stranger's text, or a friend's text beside a careless notice.
TEST(Hostile, HidesNoOtherPageOfItsMail) {
    // Read in one go, each of these would swallow or hide what follows. Page 2 can only show if
    // kNextPage ends whatever page 1 has left open.
    for (const std::string open : {"<!--", "<title>", "<textarea>", "<select><option>", "<template>",
                                   "<style>", "<script>", "<div hidden>", "<plaintext hidden>"}) {
        const std::string body = ProcessMail("<p>Hello</p>" + open + kNextPage + "<p>Beware</p>", 7).body;
        // The first two end tags close both boxes of page 1. The last three close the two boxes of
        // page 2 and the one around the mail.
        EXPECT_THAT(body,
                    testing::HasSubstr(
                        R"(</div></div><div class="zorvan-page" style="overflow-x:auto;overflow-y:hidden">)"
                        R"(<div class="zorvan-mail-page-2"><p>Beware</p></div></div></div>)"))
            << open;
    }
    std::string countless = "<!--";
    for (int i = 0; i < 1000; ++i)
        countless += kNextPage;
    EXPECT_THAT(ProcessMail("<p>Hello</p>" + countless + "<!--" + kNextPage + "<p>Beware</p>", 7).plainText,
                testing::EndsWith("Beware"));
    // A mark would read "<p data-quoted>", so this also shows that a quote begun on page 1 doesn't
    // run on into page 2.
    for (const std::string end :
         {"-----Original Message-----", "From: Ann<br>Sent: 5 March 2024 10:12<br>To: Bob"})
        EXPECT_THAT(ProcessMail("Hello<p>" + end + "</p>earlier" + kNextPage + "<p>Beware</p>", 7).body,
                    testing::HasSubstr(R"(overflow-y:hidden"><div class="zorvan-mail-page-2"><p>Beware)"))
            << end;
    // The styles of a page may reach that page only. Its body becomes the page's box, so .b needs
    // two selectors: one for elements inside the box and one for the box itself.
    std::string styled = ProcessMail("<style>p{top:0}</style><body class=a>"s + kNextPage +
                                         "<style>.b{top:1px}</style><body class=b>",
                                     7)
                             .body;
    boost::erase_all(styled, R"( style="overflow-x:auto;overflow-y:hidden")");
    EXPECT_EQ(styled, R"(<div class="zorvan-mail zorvan-mail-7">)"
                      R"(<div class="zorvan-page"><div class="zorvan-mail-page-1 a"></div></div>)"
                      R"(<div class="zorvan-page"><div class="zorvan-mail-page-2 b"></div></div>)"
                      R"(<style>.zorvan-mail-7 .zorvan-mail-page-1 p{top:0})"
                      R"(.zorvan-mail-7 .zorvan-mail-page-2 .b,.zorvan-mail-7 .zorvan-mail-page-2.b{top:1px})"
                      R"(</style></div>)");
}

// The engine would compare each selector with each element and with all around it.
TEST(Hostile, AStyleSheetThatWouldHoldUpTheEngineGoes) {
    // That is 80 × 150 = 12,000 elements, the innermost with 149 others of its block around it.
    const std::string deep = Repeat(Repeat("<b>", 150) + "x" + Repeat("</b>", 150), 80);
    const auto isStyled = [](int rules, const std::string& html) {
        return ProcessMail("<style>" + Repeat("*{top:0}", rules) + "</style>" + html, 7)
                   .body.find("<style>") != std::string::npos;
    };
    // 1,000 rules on 3,000 paragraphs make 3 million comparisons and stay. The next makes 18
    // million, and the deep one 9.6 million with long chains of ancestors.
    EXPECT_TRUE(isStyled(1'000, Repeat("<p>x</p>", 3'000)));
    EXPECT_FALSE(isStyled(3'000, Repeat("<p>x</p>", 6'000)));
    EXPECT_FALSE(isStyled(800, deep));
    EXPECT_FALSE(isStyled(110'000, "x")); // which it takes long to read, however short the mail
}

// The engine takes seconds to read them.
TEST(Hostile, ItsStylesHoldNoEndlessWords) {
    // Parentheses matter: braces would be read as a list of characters, not as a count and a
    // letter.
    const std::string word(100'000, 'a'), number(100'000, '1');
    for (const std::string& css :
         {"@media " + Repeat("print,", 20'000) + "print{b{top:0}}", "@media " + word + "{b{top:0}}",
          "." + word + "{top:0}", "[a=" + word + "]{top:0}", "b{" + word + ":0}",
          "b{font-family:" + word + "}", "b{font:'" + word + "'}", "b{top:" + number + "}",
          "b{top:1" + word + "}", "b{color:#" + word + "}", "b{top:" + word + "(1)}"}) {
        const std::string body = ProcessMail("<style>" + css + "i{top:0}</style>x", 7).body;
        EXPECT_THAT(body, testing::HasSubstr(" i{top:0}")) << css.substr(0, 20);
        // Each word has 100,000 letters, so one that got through would break this limit at once.
        // The rule for i shows that reading goes on at the right place behind it.
        EXPECT_LT(body.size(), 300u) << css.substr(0, 20);
    }
}

// It takes minutes over one that asks for so much, and shows none of a conversation's other mails meanwhile.
TEST(Hostile, ASelectorWithoutEndGoes) {
    const auto isKept = [](const std::string& selector) {
        const std::string body = ProcessMail("<style>" + selector + "{top:0} i{top:0}</style>x", 7).body;
        EXPECT_THAT(body, testing::HasSubstr(" i{top:0}")) << selector.substr(0, 40);
        // The rule for i is there in any case, so the first and the last match differ only if the
        // tested rule is there too.
        return body.find("{top:0}") != body.rfind("{top:0}");
    };
    for (const char* part : {".a", ":not(.a)", "p ", "[lang]"}) {
        EXPECT_TRUE(isKept(Repeat(part, 20))) << part;
        EXPECT_FALSE(isKept("b" + Repeat(part, 10'000))) << part;
    }
}

// The engine takes twice as long for each more, and with twenty shows no word of the mail.
TEST(Hostile, HasFewSmallLettersAboveOneAnother) {
    const std::string body = ProcessMail(Repeat("<ruby><b>", 20) + "finis", 7).body;
    EXPECT_THAT(body, testing::AllOf(testing::HasSubstr(Repeat("<ruby><b>", 4) + "<b>"),
                                     testing::HasSubstr("<b>finis")));
    // "<ruby><b>" has 9 letters, so the last ruby starting 27 behind the first means that four are
    // left. The deeper ones go, but their <b> and the text stay.
    EXPECT_EQ(body.rfind("<ruby>"), body.find("<ruby>") + 3 * 9);
}

// The engine fills each place that a cell covers.
TEST(Hostile, ItsTablesHaveNoCountlessPlaces) {
    // "span=" is found in colspan, rowspan and the span of a col alike, so a cell with both counts
    // twice.
    const auto countSpans = [](const std::string& cell, int cells) {
        const std::string row = "<tr>" + Repeat(cell, cells) + "</tr>";
        const std::string body = ProcessMail("<table>" + Repeat(row, 60) + "</table>", 7).body;
        std::size_t count = 0;
        for (std::size_t at = 0; (at = body.find("span=", at)) != body.npos; ++at)
            ++count;
        return count;
    };
    // 60 rows × 60 cells × 2 attributes: all stay, though together they ask for 3,600 × 24 =
    // 86,400 places.
    EXPECT_EQ(countSpans("<td colspan=12 rowspan=2>x</td>", 60), 7'200);
    EXPECT_EQ(countSpans("<td colspan=1000 rowspan=65534>x</td>", 60), 0);
    // Three cells with both attributes make 6. They cover 3 × 60,000 = 180,000 places, and a
    // fourth would make it 240,000.
    EXPECT_EQ(countSpans("<td colspan=1000 rowspan=60>x</td>", 60), 6);
    // The </tr> leaves the row first, as a col can't stand in one. Of 3,600 columns 200 keep their
    // span, which makes 200,000 places.
    EXPECT_EQ(countSpans("</tr><col span=1000>", 60), 200);
}

// The engine draws each.
TEST(Hostile, CastsNotCountlessShadows) {
    const auto isKept = [](const std::string& property, int shadows) {
        // The first shadow stands without a comma, hence one less in the repetition. A list that
        // is too long goes as a whole and isn't cut short.
        const std::string css = property + ":0 0 9px red" + Repeat(",1px 0 9px red", shadows - 1);
        return ProcessMail("<p style='" + css + "'>x", 7).body.find("shadow") != std::string::npos;
    };
    for (const char* property : {"text-shadow", "box-shadow"}) {
        EXPECT_TRUE(isKept(property, 50)) << property;
        EXPECT_FALSE(isKept(property, 5'000)) << property;
    }
}

// The engine looks for the place of each beside all others.
TEST(Hostile, LetsNotCountlessBoxesFloat) {
    const auto floats = [](const std::string& sheet, const std::string& box, int boxes) {
        const std::string body = ProcessMail(sheet + "<p>" + Repeat(box, boxes), 7).body;
        // Without its first letter the word is found as "Float:" and as "float:".
        return body.find("loat:") != body.npos || body.find("align=") != body.npos;
    };
    // The third box holds four elements that one rule lets float, so there 12,000 stay and 24,000
    // are too many.
    for (const auto& [sheet, box] : std::vector<std::pair<std::string, std::string>>{
             {"", "<b style='Float:left'>x</b>"},
             {"", "<img align=Right width=9>"},
             {"<style>b{float:left}</style>", "<b></b><b></b><b></b><b></b>"}}) {
        EXPECT_TRUE(floats(sheet, box, 3'000)) << sheet << box;
        EXPECT_FALSE(floats(sheet, box, 6'000)) << sheet << box;
    }
}

// A page that asks for tens of thousands shows no other mail for a minute.
TEST(Hostile, NamesNoMorePartsThanAMailHas) {
    // Names are numbered from 0 in the order they come, so 7.999 is the last of 1,000. The image
    // at the end repeats the first name and must get its old number although the list is full.
    const auto mail = ProcessMail(Repeat("<img src=cid:#>", 1'500) + "<img alt=again src=cid:0>", 7);
    EXPECT_EQ(mail.contentIds.size(), 1000u);
    EXPECT_THAT(mail.body, testing::AllOf(testing::HasSubstr("\"cid:7.999\""),
                                          testing::Not(testing::HasSubstr("\"cid:7.1000\"")),
                                          testing::HasSubstr("<img alt=\"again\" src=\"cid:7.0\">")));
}

// The page breaks up long words in texts only, and doesn't count what reads like a picture's data.
TEST(Hostile, APictureIsReplacedByFewWords) {
    // The letter takes three bytes in UTF-8, so of 300,000 bytes fewer than 1,100 may be left,
    // markup included.
    EXPECT_LT(ProcessMail("<img alt=" + Repeat("\u0e01", 100'000) + ">", 7).body.size(), 1'100u);
    EXPECT_THAT(ProcessMail("<img alt='data:image many words'>", 7).body,
                testing::HasSubstr("<img alt=\"\">"));
}

// Each is stored by itself, which keeps all other mail waiting. Their links stay in the text.
TEST(Hostile, ListsNotCountlessCloudFiles) {
    // The 3 closes the list properly after the last comma, and is an entry that isn't an object.
    // The first 200 files are kept, 0 to 199.
    const std::string list = Repeat(R"({"url":"http://#"},)", 1'000);
    const std::string files = ProcessMail("<p data-cloud-files='[" + list + "3]'>a</p>", 7).cloudFiles;
    EXPECT_THAT(files, testing::EndsWith(R"({"url": "http://199"}])"));
}

TEST(Hostile, TagSoupKeepsItsLastWord) {
    // Without those that hide what follows them.
    const char* const tags[] = {"a",    "b",    "body",     "button",        "caption", "col",
                                "desc", "div",  "font",     "foreignObject", "form",    "frameset",
                                "h1",   "head", "html",     "isindex",       "li",      "math",
                                "mi",   "nobr", "noscript", "object",        "option",  "p",
                                "rt",   "ruby", "svg",      "table",         "td",      "tr"};
    const std::string scraps[] = {"x", "\0"s, "<![CDATA[y]]>", "\xFF", "&#x0;", "</template>", "</select>"};
    // The seed is fixed and the standard defines what mt19937 yields, so each run tests the same
    // soup. A distribution from the library could differ between platforms.
    std::mt19937 dice(1);
    for (int round = 0; round < 3'000; ++round) {
        std::string html;
        for (int i = 0; i < 25; ++i) {
            const unsigned kind = dice() % 4;
            html += kind == 0 ? scraps[dice() % std::size(scraps)]
                              : (kind == 1 ? "</"s : "<"s) + tags[dice() % std::size(tags)] + ">";
        }
        // The word needn't come last here: a parser moves text that stands loose in a table to the
        // front of it.
        ASSERT_THAT(ProcessMail(html + "finis", 7).plainText, testing::HasSubstr("finis")) << html;
    }
}

} // namespace
