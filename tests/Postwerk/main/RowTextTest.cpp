/*
 * Checks the short texts that a row of the mail list shows: people, subject and summary, and the
 * hints offered for a search. They are plain functions from input to text, so no window is opened
 * and most rules stand as tables of input and expected result. MainWindow.h is needed for Said,
 * which gives the wording that the program itself would show.
 */
#include "Postwerk/email/ui/list/RowText.h"

#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/email/ui/search/SearchHints.h"
#include "tests/Postwerk/main/MainWindow.h"

using namespace Varnu::PluginNS;

namespace {

// People are told apart by address: {a, a} is one person and keeps the full name, while {a, b, a,
// me} makes three. Beyond three, dots follow. First names are used only where the name surely has
// one, so "Prof. Ann Lee" and "Uncle Per" stay whole, and "O'Brien, Maeve" gives the part before
// the comma. A stranger who is called "me" is shown by address, as only the own address may be.
TEST(RowText, NamesOnePersonInFullAndSeveralByFirstName) {
    const EMailAddressMetaInfo a("a@x.org", "Alpha One"), b("b@x.org", "Beta Two"), c("c@x.org", "Gamma"),
        d("d@x.org", "Delta"), me("me@x.org", "Own Name");
    const struct {
        std::vector<EMailAddressMetaInfo> people;
        std::wstring shown;
    } cases[] = {
        {{}, L""},
        {{a, a}, L"Alpha One"},
        {{a, b, a, me}, L"Alpha, Beta, " + Said("me")},
        {{a, b, c, d, me}, L"Alpha, Beta, Gamma, ..."},
        {{{"l@x.org", "The Harbour Letter"}, {"l2@x.org", "Prof. Ann Lee"}, {"m@x.org", "Mr Lee"}},
         L"The Harbour Letter, Prof. Ann Lee, Mr Lee"},
        {{{"t@x.org", "Theo Lee"}, a}, L"Theo, Alpha"},
        {{{"o@x.org", "O'Brien, Maeve"},
          {"v@x.org", "van der Berg, Jan"},
          {"l@x.org", "Ann Lee (Sales, North)"}},
         L"O'Brien, van der Berg, Ann"},
        {{{"p@x.org", "Uncle Per"},
          {"d@x.org", "van Dyke"},
          {"o@x.org", "O'Brien, Maeve"},
          {"b@x.org", "ben lee"}},
         L"Uncle Per, van Dyke, O'Brien, ..."},
        {{{"b@x.org", "ben lee"}, a}, L"ben, Alpha"},
        {{{"o@x.org", "O'Brien, Maeve"}}, L"O'Brien, Maeve"},
        {{{"e@x.org", "first.last@mail.example.org"}}, L"first.last"},
        {{{"e@x.org, b@y.org", "e@x.org, b@y.org"}}, L"e@x.org, b@y.org"},
        {{{"e@x.org", "Meet @ noon"}}, L"Meet @ noon"},
        {{{"e@x.org", ""}}, L"e"},
        {{{"e@x.org", Varnu::Utf8(Said("me"))}}, L"e@x.org"}, // but somebody else
        {{{"e@x.org", Varnu::Utf8(Said("me")) + "."}}, L"e@x.org"},
        {{{"e@x.org", "Two\r\nLines"}}, L"Two Lines"},
    };
    for (const auto& [people, shown] : cases)
        EXPECT_EQ(RowText::Names(people, "me@x.org"), shown);
}

// Who throws their conversation away would throw away the other's mail, too.
TEST(RowText, NoNamePushesAnotherOutOfTheRow) {
    // Among several people a name is cut after ten letters, "Discount-S", or after five wide
    // characters; "Katharina" has nine and stays whole. A person alone is not cut.
    const EMailAddressMetaInfo ann("ann@x.org", "Ann Lee"), ben("ben@x.org", "Ben Ott"),
        katharina("k@x.org", "Katharina Roy"), shop("shop@x.org", "Discount-Shoe-Warehouse-Online"),
        eve("eve@x.org", "Eve Sly"),
        stranger("eve@x.org", "\u65b0\u5bbf\u9774\u5e97\u672c\u65e5\u9650\u308a\u534a\u984d"),
        wide("wide@x.org", stranger.GetTitle());
    const struct {
        std::vector<EMailAddressMetaInfo> people;
        std::wstring shown;
    } cases[] = {
        {{shop, ann}, L"Discount-S\u2026, Ann"},
        {{ben, shop, ann}, L"Ben, Discount-S\u2026, Ann"},
        {{wide, ben, ann}, L"\u65b0\u5bbf\u9774\u5e97\u672c\u2026, Ben, Ann"},
        {{stranger, ben, ann}, L"\u65b0\u5bbf\u9774\u5e97\u672c\u2026, Ben, Ann"},
        {{eve, ben, ann, katharina}, L"Eve, Ben, Ann, ..."}, // who wrote the words below
        {{katharina, ben, ann}, L"Katharina, Ben, Ann"},
        {{shop}, L"Discount-Shoe-Warehouse-Online"},
    };
    // Only Eve's address is unknown. "wide" bears the same name as "stranger" at a known address,
    // and both are cut alike.
    const auto isKnown = [](const std::string& address) { return address != "eve@x.org"; };
    for (const auto& [people, shown] : cases)
        EXPECT_EQ(RowText::Names(people, "me@x.org", isKnown), shown);
}

TEST(RowText, SubjectsAndSummariesAreOneShortLine) {
    // The quotes around the whole are taken off in both layers, but the apostrophe inside and the
    // tags stay.
    EXPECT_EQ(RowText::Subject("'\"It's <b>so</b>\"'"), L"It's <b>so</b>");
    EXPECT_EQ(RowText::Subject(""), Said("No Subject"));
    // An empty summary means that the text has not come yet, a blank one that there is none.
    EXPECT_EQ(RowText::Summary(""), Said("loading..."));
    EXPECT_EQ(RowText::Summary(" "), Said("No content"));
    EXPECT_EQ(RowText::Summary("one\ntwo\u2028three"), L"one two three");
    EXPECT_EQ(RowText::Summary("Hello,\r\n\r\n  how"), L"Hello, how");
    // A person alone is shown in full, yet 10,000 letters must not reach the row.
    EXPECT_LT(RowText::Names({{"e@x.org", std::string(10'000, 'a') + "@"}}, "").size(), 300u);
}

// "x" is missing from the second list, and "e" and "a" come twice in the first, the latter once as
// "A". The result keeps the order of the second list, where sorting by character code would put
// "D" first.
TEST(SearchHints, SuggestsThreeOfTheFourMostRecentMatches) {
    EXPECT_THAT(
        Varnu::UI::PickSuggestions({"e", "x", "e", "D", "c", "A", "b", "a"}, {"a", "b", "c", "D", "e"}),
        testing::ElementsAre("b", "c", "D"));
}

} // namespace
