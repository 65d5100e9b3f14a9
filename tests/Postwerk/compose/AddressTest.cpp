/*
 * Checks how text becomes recipients, first in the readers alone and then in the address fields of
 * a compose window. The plain tests feed strings to CEMailAddressListCheck and RecipientText and
 * compare the recipients with the text that is left over. The tests of AddressTest type, paste,
 * click and press keys in a window on a store account, and look at the tokens, at the text still
 * in the field, or at the draft after saving. Suggestions and names depend on what a test has put
 * there before: received mail, persons and labels of the address book, or a second account.
 */
#include "DllUIWrapper/platform/ClipboardHelper.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/ui/editor/address/AddressAutoComplete.h"
#include "Postwerk/email/ui/editor/address/EMailAddressListCheck.h"
#include "Postwerk/email/ui/editor/address/RecipientText.h"
#include "Postwerk/email/ui/editor/address/SuggestionRanking.h"
#include "tests/Postwerk/addrbook/Book.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/support/ProcessorTime.h"
#include "tests/support/Repeat.h"

#include <gmock/gmock.h>

#include <random>

using namespace Varnu::PluginNS;
using namespace ZQ::Testing;
using namespace ZQ::Types;
using testing::ElementsAre;
using testing::IsEmpty;
using texts_t = std::vector<std::string>;

namespace {

texts_t Written(const std::vector<recipient_ptr>& recipients) {
    texts_t texts;
    for (const auto& recipient : recipients)
        texts.push_back(recipient->GetText().empty() ? recipient->GetInputFormat()
                                                     : "text " + recipient->GetText());
    return texts;
}

TEST(AddressCheck, ReadsUpToTheFirstUnreadableRecipient) {
    const std::tuple<std::string, texts_t, std::string> cases[] = {
        {";;", {}, ""},
        {"a@b.c; ", {"a@b.c|a@b.c"}, " "},
        {"Ann <a@b.c>; word;d@e.f", {"Ann |a@b.c"}, " word;d@e.f"},
        {"Ann <a@b.c", {}, "Ann <a@b.c"},
        {"< a@b.c>", {}, "< a@b.c>"},
        {"a@localhost", {}, "a@localhost"},
        {"a@b.c,d@e.f", {"a@b.c,d@e.f|a@b.c,d@e.f"}, ""},
        {std::string(50'000, 'a') + "@", {}, std::string(50'000, 'a') + "@"},
    };
    for (const auto& [text, recipients, rest] : cases) {
        CEMailAddressListCheck check;
        check.SetAddressListString(text);
        std::vector<boost::shared_ptr<smtpAddress_t>> read;
        check.GetResult(read);
        texts_t pairs;
        for (const auto& recipient : read)
            pairs.push_back(recipient->name + "|" + recipient->address);
        EXPECT_EQ(pairs, recipients);
        EXPECT_EQ(check.GetOtherStr(), rest);
        EXPECT_EQ(check.IsValid(), rest.empty());
    }
}

// A link in a stranger's mail may hold nothing else.
TEST(TypedText, OfNothingButBlanksIsSoonRead) {
    // std::clock counts processor time, so other programs on a loaded machine do not spoil the
    // measurement. A reader that begins anew at each of the 200,000 blanks and runs to their end
    // would take about 20,000,000,000 steps.
    const std::clock_t begin = std::clock();
    EXPECT_TRUE(RecipientText::ReadTyped(Repeat(" ", 200'000) + "x").recipients.empty());
    EXPECT_LT(std::clock() - begin, ProcessorTime(1));
}

TEST(DroppedText, GivesAddressesOrALabel) {
    const std::pair<std::string, texts_t> cases[] = {
        {"Doe, Ann <a@b.c>", {"Doe, Ann<a@b.c>"}},
        {" <a@b.c>", {"a<a@b.c>"}},
        {"a@b.c\r\n", {"a<a@b.c>"}},
        {"Ann<a@b.c>", {"Ann<a@b.c>"}},
        {"a@b.c, d@e.f", {"a<a@b.c>", "d<d@e.f>"}},
        {"Ann <a@b.c>, Dan <d@e.f>, Cl", {}},
        {"LABEL:7:a@work: all", {"a@work: all[0]"}},
        {"label: 7:x", {}},
        {"label:7", {}},
        {"mailto:ann@b.c", {"ann<ann@b.c>"}}, // a link
        {"words", {}},
    };
    for (const auto& [text, recipients] : cases)
        EXPECT_EQ(Written(RecipientText::ReadDropped(text)), recipients) << text;
}

TEST(TypedText, IsReadAsATableGivesItInAnyLetters) {
    const std::pair<std::string, texts_t> cases[] = {
        {"Ann Lee\tann@x.test\r\n陈思远\tsiyuan@x.test\r\n", {"Ann Lee|ann@x.test", "陈思远|siyuan@x.test"}},
        {"Élodie Roy elodie@x.test", {"Élodie Roy|elodie@x.test"}},
        {R"("Rey, Bob" bob@x.test)", {"Rey, Bob|bob@x.test"}},
        {"Jörg Ott <joerg@bäume.test>", {"Jörg Ott|joerg@xn--bume-loa.test"}},
        {"Jörg Ott joerg@bäume.test", {"Jörg Ott|joerg@xn--bume-loa.test"}},
        {" joerg@bäume.test ", {"joerg@bäume.test|joerg@xn--bume-loa.test"}},
        // Copied with the end of its sentence.
        {"ann@x.test.", {"ann@x.test|ann@x.test"}},
        {"Ann Lee (ann@x.test).", {"Ann Lee|ann@x.test"}},
        {"（ann@x.test）。", {"ann@x.test|ann@x.test"}},
        {"Ann Lee(ann@x.test)", {"Ann Lee|ann@x.test"}},
        {"Ann (ann@x.test) <ann@x.test>", {"Ann (ann@x.test)|ann@x.test"}},
        // As old programs write them.
        {"ann@x.test (Ann Lee), bob@x.test(office (Berlin))",
         {"Ann Lee|ann@x.test", "office (Berlin)|bob@x.test"}},
        // As an office program shows those without a name.
        {"'ann@x.test'; 'bob@x.test'", {"ann@x.test|ann@x.test", "bob@x.test|bob@x.test"}},
        {"ann＠x.test", {"ann@x.test|ann@x.test"}},
        {"王小明　wang@x.test　ann@x.test", {"王小明|wang@x.test", "ann@x.test|ann@x.test"}},
        // The words of a sentence name nobody.
        {"ann@x.test and bob@x.test", {"ann@x.test|ann@x.test", "bob@x.test|bob@x.test"}},
        {"1. ann@x.test\n2) bob@x.test", {"ann@x.test|ann@x.test", "bob@x.test|bob@x.test"}},
        {"an ann@x.test и bob@x.test", {"ann@x.test|ann@x.test", "bob@x.test|bob@x.test"}},
    };
    for (const auto& [text, expected] : cases) {
        texts_t read;
        for (const auto& [name, address] : RecipientText::ReadTyped(text).recipients)
            read.push_back(name + "|" + address);
        EXPECT_EQ(read, expected);
    }
}

// Some of them would get no mail, unseen.
TEST(TypedText, IsLeftAsItIsWhereAnAddressMayBelongToAnother) {
    // In each of these texts it is open which name or address goes with which, or one address is
    // not complete. Taking just the readable ones would make the doubtful one vanish from the
    // field, so no recipient is returned and the rest equals the input to the last sign.
    for (const std::string text :
         {"ann@x.test/bob@x.test", "Ann ann@localhost bob@x.test", "ann @x.test",
          "ann@x.test Bob <bob@x.test>", "ann@x.test and Bob <bob@x.test>",
          "Ann (ann@x.test) and Bob <bob@x.test>", "ann@x.test <bob@x.test>", "ann@x.test (or bob@localhost)",
          "ann@x.test (Ann) bob@localhost (Bob)", R"(Lee, Ann" <ann@x.test>, "Rey, Bob" <bob@x.test>)",
          R"("Ann <ann@x.test>, Bob <bob@x.test>)"}) {
        const auto typed = RecipientText::ReadTyped(text);
        EXPECT_THAT(typed.recipients, IsEmpty()) << text;
        EXPECT_EQ(typed.rest, text);
    }
    // It would stand there as Ann's.
    for (const std::string sign : {"＠", "﹫"})
        EXPECT_THAT(RecipientText::ReadTyped("ann" + sign + "x.test <bob@x.test>").recipients, IsEmpty());
}

TEST(TypedText, LosesNoAddressWhateverStandsAroundIt) {
    // The seed is fixed, so a text that fails comes up again in the next run of the same program.
    // The empty name stands twice in its list and is drawn twice as often as another, as is ">"
    // among the closing signs.
    std::mt19937 random(1);
    const auto any = [&](const texts_t& of) { return of[random() % of.size()]; };
    const texts_t names = {"",          "",       "Ann",        "Lee, Ann", "\"Lee, Ann\"",
                           "'Ann Lee'", "王小明", "Ann (Team)", "Team:",    "1."};
    const texts_t opening = {" ",  " <", "<",   " (", "(", " [",       ": ",
                             "\t", "\n", " - ", "\"", ",", " <mailto:"};
    const texts_t closing = {"", ">", ">", ")", ").", "]", "\"", "'", ";", ".", ">)"};
    const texts_t between = {", ",    ",",   "; ", "\n",  "\r\n", "\t",  " ",
                             " and ", " & ", "/",  " | ", "、",   "\n- "};
    for (int i = 0; i < 5000; ++i) {
        std::string text;
        // None of the three is part of another, so finding one in the rest cannot be mistaken for
        // finding a different one.
        const texts_t addresses = {"ann@x.test", "bob.ott@x.test", "cleo-fox@x.test"};
        for (const std::string& address : addresses)
            text += any(names) + any(opening) + address + any(closing) + any(between);
        // What is read out of such a mixture is left open. Required is only that each address ends
        // up among the recipients or is still in the rest, where the person can see it.
        const auto typed = RecipientText::ReadTyped(text);
        for (const std::string& address : addresses)
            EXPECT_TRUE(typed.rest.find(address) != typed.rest.npos ||
                        std::ranges::count(typed.recipients, address, &smtpAddress_t::address))
                << address << " of " << text;
    }
}

TEST(TypedText, TakesNobodyBeforeACommaForTheNameOfTheNext) {
    for (const std::string comma : {",", ", ", "，", "、"}) {
        const auto typed = RecipientText::ReadTyped("ben" + comma + "cleo@x.test");
        EXPECT_THAT(typed.recipients, IsEmpty()) << comma;
        EXPECT_EQ(typed.rest, "ben;cleo@x.test");
    }
    // Brackets or a quoted name do not change this: the word before the comma still stands for
    // somebody of its own.
    for (const std::string cleo : {"<cleo@x.test>", "\"Cleo Fox\" <cleo@x.test>"}) {
        const auto typed = RecipientText::ReadTyped("ben, " + cleo);
        EXPECT_THAT(typed.recipients, IsEmpty()) << cleo;
        EXPECT_EQ(typed.rest, "ben;" + cleo);
    }
}

TEST(TypedText, TakesNoAddressWithoutItsAtSignForTheNameInTheNextLine) {
    for (const std::string bob : {"bob.x.test", "Bob Ott\tbob.x.test"}) {
        const auto typed = RecipientText::ReadTyped("ann@x.test\r\n" + bob + "\r\ncleo@x.test\r\n");
        EXPECT_THAT(typed.recipients, testing::SizeIs(1));
        EXPECT_EQ(typed.rest, bob + ";cleo@x.test");
    }
    // An address in angle brackets at the start of a line does take the line before as its name,
    // even if that, like "ann.lee", looks like half an address.
    const auto named = RecipientText::ReadTyped("ann.lee\r\n<ann@x.test>\r\nbob.ott\r\n<bob@x.test>");
    ASSERT_THAT(named.recipients, testing::SizeIs(2));
    EXPECT_EQ(named.recipients.back().name, "bob.ott");
}

// Who was removed by that name got the mail, and the next one to it went to somebody else.
TEST(TypedText, TakesNoNameBehindAnAddressForThatOfTheNextLine) {
    for (const std::string sign : {",", ", ", ";"})
        for (const std::string end : {"\n", "\r\n"}) {
            const auto typed = RecipientText::ReadTyped("ann@x.test" + sign + "Ann Lee" + end + "bob@x.test" +
                                                        sign + "Bob Ott");
            EXPECT_THAT(typed.recipients, testing::SizeIs(1));
            EXPECT_TRUE(typed.rest.find("Ann Lee;bob@x.test;") != typed.rest.npos) << typed.rest;
        }
    // A line break followed by a blank only continues the line, as in folded mail headers, so
    // "Bob" and "Ott" are one name and all three are read.
    const auto folded =
        RecipientText::ReadTyped("Ann <ann@x.test>, Bob\r\n Ott <bob@x.test>, Cleo\r\n <cleo@x.test>");
    EXPECT_THAT(folded.recipients, testing::SizeIs(3));
}

class AddressTest : public testing::Test {
protected:
    static void SetUpTestSuite() { Compose::Prepare(); }

    // Saves a draft and reads the recipients back from the stored mail, so it shows what was kept
    // and not what the field displays. Text that never became a token is in it, too. Each call
    // presses the button and thus writes the draft again.
    texts_t SavedTo() {
        window.Press("tab_save_draft");
        return Written(window.Stored()->GetTo()->GetList());
    }
    // Leaves a mail from this address in the inbox, which is how the tests make somebody known who
    // is not in the address book.
    void Receive(const std::string& from) { account.AddMail({.folderId = inbox, .from = from}); }

    // The order matters: the folder and the window both need the account, and members are built
    // from top to bottom and destroyed in reverse.
    StoreAccount account;
    const int inbox = account.AddFolder("INBOX", 1);
    Compose window{account.Context()};
};

// They are those of RFC 5322, appendix A.1.
TEST_F(AddressTest, TheAddressesOfAHeaderCanBeTypedAndPasted) {
    const std::pair<std::wstring, texts_t> cases[] = {
        {L"John Doe <jdoe@machine.example>", {"John Doe<jdoe@machine.example>"}},
        {LR"("Joe Q. Public" <john.q.public@example.com>)", {"Joe Q. Public<john.q.public@example.com>"}},
        {L"Mary Smith <mary@x.test>, Who? <one@y.test>", {"Mary Smith<mary@x.test>", "Who?<one@y.test>"}},
        {LR"(<boss@nil.test>, "Giant; \"Big\" Box" <sysservices@example.net>)",
         {"boss<boss@nil.test>", R"(Giant; "Big" Box<sysservices@example.net>)"}},
        {L"A Group:Ed Jones <c@a.test>,<joe@where.test>,John <jdoe@one.test>;",
         {"Ed Jones<c@a.test>", "joe<joe@where.test>", "John<jdoe@one.test>"}},
        {L"Undisclosed recipients:;", {}},
        {L"Ann Lee ann@x.test bob@x.test", {"Ann Lee<ann@x.test>", "bob@x.test<bob@x.test>"}},
        {LR"("ann@x.test via Team" <team@x.test>)", {"ann@x.test via Team<team@x.test>"}},
        {L"Ann @ Work <ann@x.test>", {"Ann @ Work<ann@x.test>"}},
        {L"Ann <ann@x.test> Bob <bob@x.test>", {"Ann<ann@x.test>", "Bob<bob@x.test>"}},
        {L"ann@x.test、bob@x.test", {"ann@x.test<ann@x.test>", "bob@x.test<bob@x.test>"}},
        {L"Ann <mailto:ann@x.test>", {"Ann<ann@x.test>"}},
        // Copied from other programs, with signs that nobody sees.
        {L"\u202aann@x.test\u202c\u00a0", {"ann@x.test<ann@x.test>"}},
        {L"\ufeffAnn\u00a0Lee <ann@x.test\u200b>", {"Ann Lee<ann@x.test>"}},
    };
    // Each text goes through the field twice, once by single keys and once from the clipboard. In
    // the second round the empty text only leads the keys to the field before Ctrl and V.
    for (const bool pasted : {false, true}) {
        for (const auto& [text, recipients] : cases) {
            Varnu::ClipboardHelper::SetText(text);
            window.TypeInto("to", pasted ? L"" : text);
            if (pasted)
                PressKey('V', Ctrl);
            PressKey(KeyReturn);
            // A group counts by its members: "A Group:" gives three tokens and no fourth for
            // itself, and the empty group gives none.
            EXPECT_EQ(window.Tokens("to").size(), recipients.size());
            EXPECT_EQ(SavedTo(), recipients);
            // The tokens are removed with their own buttons, so the next case starts with an empty
            // field.
            for (auto* const token : window.TokenViews("to"))
                Click(token->FindChild("btn"));
        }
    }
}

TEST_F(AddressTest, ASeparatorTakesOnlyAWholeTextAndSavingWhatCanBeRead) {
    window.TypeInto("to", L"a@b.org;A@B.org;c@d.org, e@f.org");
    InputMethod(L"", L"；");
    Settle();
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"a@b.org", L"c@d.org", L"e@f.org"));

    window.Input("to")->SetText(L"g@h.org; word");
    Type(L";");
    Settle();
    EXPECT_STREQ(window.Input("to")->GetText(), L"g@h.org; word;");
    EXPECT_THAT(SavedTo(), ElementsAre("a@b.org<a@b.org>", "c@d.org<c@d.org>", "e@f.org<e@f.org>",
                                       "g<g@h.org>", "text  word"));
}

TEST_F(AddressTest, ACommaAndLeavingTheFieldTakeAWholeAddress) {
    window.TypeInto("to", L"a@b.org,Doe, Jane");
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"a@b.org"));
    EXPECT_STREQ(window.Input("to")->GetText(), L"Doe, Jane");
    window.Input("to")->SetText(L"c@d.org");
    InputMethod(L"", L"，");
    Settle();
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"a@b.org", L"c@d.org"));
    window.Input("to")->SetText(L"d@e.org");
    // Comma and further letters arrive in one piece. The address before the comma becomes a token,
    // and what follows it stays in the field.
    InputMethod(L"", L",g@h"); // who types quickly is ahead
    Settle();
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"a@b.org", L"c@d.org", L"d@e.org"));
    EXPECT_STREQ(window.Input("to")->GetText(), L"g@h");
    window.Input("to")->SetText(L"");
    // Leaving the field with the tab key works like a separator: a whole address is taken, and
    // "half" stays for the person to finish.
    for (const wchar_t* typed : {L"e@f.org", L"half"}) {
        window.TypeInto("to", typed);
        PressKey(KeyTab);
        Settle();
    }
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"a@b.org", L"c@d.org", L"d@e.org", L"e@f.org"));
    EXPECT_STREQ(window.Input("to")->GetText(), L"half");
    window.Input("to")->SetText(L"");
    // "ben" is no address, so the comma at the end takes neither of the two. The draft keeps them
    // together as one text, with a semicolon between them.
    window.TypeInto("to", L"ben,cleo@example.org,");
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"a@b.org", L"c@d.org", L"d@e.org", L"e@f.org"));
    EXPECT_THAT(SavedTo(), testing::Contains("text ben;cleo@example.org"));
}

TEST_F(AddressTest, ManyRecipientsLeaveRoomForTheTextAndTheFieldInSight) {
    std::wstring list;
    for (int i = 0; i < 200; ++i)
        list += L"person" + std::to_wstring(i) + L"@example.org;";
    window.Input("to")->SetText(list.c_str());
    PressKey(ZQ::Types::KeyReturn);
    Settle();
    ASSERT_THAT(window.Tokens("to"), testing::SizeIs(200));
    // However many rows the tokens need, the editor has to keep more than 250 of its height.
    EXPECT_GT(window["editor"]->GetRect().height, 250);
    // The field stands behind 200 tokens, so its upper and lower edges are compared with those of
    // the panel: it has to lie fully inside the visible part.
    const auto row = window["to_panel"]->GetRect(), field = window.Input("to")->GetRect();
    EXPECT_GE(field.y, row.y);
    EXPECT_LE(field.y + field.height, row.y + row.height);
}

TEST_F(AddressTest, ReturnBelongsToAComposedInput) {
    window.TypeInto("to", L"a@b.org");
    InputMethod(L"zhang", L"");
    PressKey(KeyReturn);
    InputMethod(L"", L"");
    EXPECT_THAT(window.Tokens("to"), IsEmpty());
}

TEST_F(AddressTest, KeysSelectAndRemoveTokens) {
    window.TypeInto("to", L"a@x.org;b@x.org;c@x.org;d@x.org;e@x.org;");
    // A star marks the selected token, and each step starts from the result of the one before.
    // Reached by arrow keys, the selection acts like a caret in front of the token: with "*c" the
    // backspace key removes b, and the delete key then removes c and selects d. At the left end
    // both left and backspace change nothing, and with no selection the delete key does nothing
    // either.
    const std::pair<int, Compose::texts_t> steps[] = {
        {KeyBackspace, {L"a@x.org", L"b@x.org", L"c@x.org", L"d@x.org"}},
        {KeyLeft, {L"a@x.org", L"b@x.org", L"c@x.org", L"*d@x.org"}},
        {KeyLeft, {L"a@x.org", L"b@x.org", L"*c@x.org", L"d@x.org"}},
        {KeyBackspace, {L"a@x.org", L"*c@x.org", L"d@x.org"}},
        {KeyDelete, {L"a@x.org", L"*d@x.org"}},
        {KeyRight, {L"a@x.org", L"d@x.org"}},
        {KeyDelete, {L"a@x.org", L"d@x.org"}},
        {KeyLeft, {L"a@x.org", L"*d@x.org"}},
        {KeyLeft, {L"*a@x.org", L"d@x.org"}},
        {KeyLeft, {L"*a@x.org", L"d@x.org"}},
        {KeyBackspace, {L"*a@x.org", L"d@x.org"}},
        {KeyTab, {L"a@x.org", L"d@x.org"}},
    };
    for (const auto& [key, tokens] : steps) {
        PressKey(key);
        ASSERT_EQ(window.Tokens("to"), tokens) << key;
    }
    EXPECT_TRUE(window.Input("cc")->HasFocus());
    PressKey(KeyTab);
    EXPECT_TRUE(window["subject"]->HasFocus());
    PressKey(KeyReturn);
    EXPECT_TRUE(window["editor"]->HasFocus());
}

TEST_F(AddressTest, BackspaceRemovesWhoWasClickedAndThenTheLast) {
    window.TypeInto("to", L"a@x.org;b@x.org;c@x.org;d@x.org;");
    // A click differs from the arrow keys: backspace now removes the clicked token itself. The
    // selection is gone afterwards, so the next backspace takes the last token, d.
    Click(window.TokenViews("to")[1]->FindChild("title"));
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"a@x.org", L"*b@x.org", L"c@x.org", L"d@x.org"));
    PressKey(KeyBackspace);
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"a@x.org", L"c@x.org", L"d@x.org"));
    PressKey(KeyBackspace);
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"a@x.org", L"c@x.org"));
    // Writing puts the keys into the editor. The click has to bring them back to the tokens, or
    // backspace would shorten "typed" instead.
    window.Write("typed");
    Click(window.TokenViews("to")[0]->FindChild("title"));
    PressKey(KeyBackspace);
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"c@x.org"));
    EXPECT_TRUE(window.Holds("body.textContent.includes('typed')"));
}

TEST_F(AddressTest, BackspaceRemovesWhoWasClickedInAnotherFieldThanTheOneInUse) {
    window.TypeInto("to", L"a@x.org;b@x.org;");
    // The cc field was used last and also has a token that backspace could take. It has to stay as
    // it is.
    window.TypeInto("cc", L"c@x.org;");
    Click(window.TokenViews("to")[0]->FindChild("title"));
    PressKey(KeyBackspace);
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"b@x.org"));
    EXPECT_THAT(window.Tokens("cc"), ElementsAre(L"c@x.org"));
}

TEST_F(AddressTest, BackspaceTakesSelectedTextAndNotWhoStandsBeforeIt) {
    window.TypeInto("to", L"ann@x.org;ben@");
    // Shift and Home select all of "ben@". Afterwards the field is empty and the caret stands
    // directly behind Ann's token, but one press removes one thing only.
    PressKey(KeyHome, Shift);
    PressKey(KeyBackspace);
    EXPECT_STREQ(window.Input("to")->GetText(), L"");
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"ann@x.org"));
}

TEST_F(AddressTest, TheTabKeyGoesRoundTheWindowWithoutAStopAtAButtonThatRemovesSomebody) {
    window.TypeInto("to", L"a@x.org;b@x.org;");
    auto* const text = window["editor"];
    Click(window["subject"]);
    PressKey(KeyTab);
    // The page takes the focus with a delay. Shift and Tab pressed earlier would not start from
    // the text.
    ASSERT_TRUE(WaitFor([&] { return window.Holds("document.hasFocus()"); }));
    PressKey(KeyTab, Shift);
    EXPECT_TRUE(WaitFor([&] { return window["subject"]->HasFocus(); }));
    window["tb_send"]->SetFocus(); // where the text, in which the key indents, would lead
    // Walks from the send button through all stops until the editor is reached, and looks at each
    // stop whether a token's button has the focus. The limit of 100 ends the test should the round
    // never get to the editor.
    for (int stops = 0; !text->HasFocus(); ++stops) {
        ASSERT_LT(stops, 100);
        for (auto* const token : window.TokenViews("to"))
            EXPECT_FALSE(token->FindChild("btn")->HasFocus());
        PressKey(KeyTab);
        Settle();
    }
}

TEST_F(AddressTest, ShiftAndTabLeadBackFromFieldToField) {
    Click(window["folder_bccc"]);
    ASSERT_TRUE(WaitFor([&] { return window.Input("bcc")->HasFocus(); }));
    for (const char* field : {"cc", "to"}) {
        // The button that opens the bcc field may itself be a stop on the way back. It is passed
        // over, so the test does not depend on whether it is one.
        do
            PressKey(KeyTab, Shift);
        while (window["folder_bccc"]->HasFocus());
        EXPECT_TRUE(window.Input(field)->HasFocus()) << field;
    }
    int steps = 0;
    for (; steps < 10 && !window["tb_attach"]->HasFocus(); ++steps)
        PressKey(KeyTab, Shift);
    EXPECT_LT(steps, 10);              // not through all the tools for the text
    ASSERT_TRUE(window.Holds("true")); // the page is there
    // The tools for the text lie outside the round from field to field, but somebody who stands on
    // one must still get on to the send button.
    window["tb_editor_spellcheck"]->SetFocus();
    PressKey(KeyTab);
    EXPECT_TRUE(window["tb_send"]->HasFocus());
}

TEST_F(AddressTest, CompletionOffersTheLatestWhoseNameBeginsSoFirstAndNobodyTwice) {
    for (const char* from :
         {"alex.evans@example.org", "eve@example.org", "steve@evening.example", "bob@example.org"})
        Receive(from);
    // Return takes the first row, which is eve, the later of the two that begin so. In the next
    // round alex is first, and one step down leads to steve. Then alex alone is left for the
    // click.
    window.TypeInto("to", L"ev");
    EXPECT_TRUE(window.Input("to")->HasFocus());
    PressKey(KeyReturn);
    window.TypeInto("to", L"ev");
    PressKey(KeyDown);
    PressKey(KeyReturn);
    window.TypeInto("to", L"ev");
    Click(FindInWindows("address_list")); // its middle is the one row
    Settle();
    EXPECT_THAT(window.Tokens("to"),
                ElementsAre(L"eve@example.org", L"steve@evening.example", L"alex.evans@example.org"));
    EXPECT_STREQ(window.Input("to")->GetText(), L"");

    // All who match are in the field already, so no list opens at all.
    window.TypeInto("to", L"ev");
    EXPECT_FALSE(FindInWindows("address_list"));
    window.TypeInto("cc", L"bo");
    PressKey(KeyEscape);
    EXPECT_FALSE(FindInWindows("address_list"));
}

TEST_F(AddressTest, AMatchAtTheBeginningOfAWordIsSuggestedBeforeOthers) {
    const std::tuple<const char*, const char*, const char*, bool> cases[] = {
        {"MA", "Maria Lopez", "m@example.org", true},     {"lop", "Maria Lopez", "m@example.org", true},
        {"ari", "Maria Lopez", "m@example.org", false},   {"neil", "Sam O\u2019Neil", "s@example.org", true},
        {"lopez", "", "maria.lopez@example.org", true},   {"ma", "Bob", "bob@mail.example", false},
        {"小明", "王小明", "wang@example.org", true},     // names without blanks
        {"óscar", "Lopez, Óscar", "l@example.org", true}, // whatever the case
        {"oscar", "Lopez, Óscar", "l@example.org", true}, // as many type it
        {"beth", "Elizabeth", "liz@example.org", true},   // the address book knows her so, too
        {"beth", "Elizabeth", "e@example.org", false},
    };
    const Book book(account.Context());
    book.data->CreateNewPerson("Elizabeth", "Beth", "liz@example.org", "", {});
    book.Settle();
    for (const auto& [text, name, address, isFirst] : cases) {
        // A default rank_t stands for no match at a beginning, so anything greater is placed
        // before the other matches.
        const CSuggestionRanking ranking(*account.Services().EMailAddressManager(), text);
        EXPECT_EQ(ranking.Of(*RecipientText::MakeAddress(address, name)) > CSuggestionRanking::rank_t(),
                  isFirst)
            << text << " in " << name;
    }
}

TEST_F(AddressTest, WhatStandsBehindASeparatorIsCompletedAlone) {
    Receive("ben@example.org");
    Book(account.Context()).Add("Lee, Cleo", {"cleo@example.org"});
    // Only "ben" behind the last separator is looked up and taken. What stands before it stays in
    // the field unchanged, including the blank and the wide comma.
    for (const wchar_t* before : {L"dan, ", L"dan，", L"dan; "}) {
        SCOPED_TRACE(testing::Message() << before);
        window.TypeInto("to", before + std::wstring(L"ben"));
        PressKey(KeyReturn);
        EXPECT_THAT(window.Tokens("to"), ElementsAre(L"ben@example.org"));
        EXPECT_STREQ(window.Input("to")->GetText(), before);
        window.Input("to")->SetText(L"");
        // The token has to go, since somebody who is in the field already would not be suggested
        // in the next round.
        Click(window.TokenViews("to").front()->FindChild("btn"));
    }
    // Here the comma belongs to the name. "Lee, C" fits the entry "Lee, Cleo" as a whole, so no
    // "Lee, " is left behind.
    window.TypeInto("to", L"Lee, C");
    PressKey(KeyReturn);
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"Lee, Cleo"));
    EXPECT_STREQ(window.Input("to")->GetText(), L"");
}

TEST_F(AddressTest, ANameIsCompletedAlsoAsAListHasIt) {
    const Book book(account.Context());
    for (const std::string name : {"Anna Behrens", "Anna Huber", "Anna Lee", "Rey, Anna"})
        book.Add(name, {name.substr(name.size() - 3) + "@example.org"});
    // The words are matched in either order, with or without a comma and also when only begun:
    // "lee an" finds Anna Lee, and "anna rey" the entry "Rey, Anna". Anna Behrens and the other
    // Annas must not get in the way.
    for (const wchar_t* typed : {L"Huber, Anna", L"lee an", L"anna rey"}) {
        window.TypeInto("to", typed);
        PressKey(KeyReturn);
        EXPECT_STREQ(window.Input("to")->GetText(), L"");
    }
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"Anna Huber", L"Anna Lee", L"Rey, Anna"));
}

// The keys lie side by side.
TEST_F(AddressTest, ACommaInsteadOfAPointInAnAddressAsksForNobody) {
    Receive("ada@example.org");
    window.TypeInto("to", L"ben@example,org");
    PressKey(KeyReturn);
    EXPECT_THAT(window.Tokens("to"), IsEmpty());
}

TEST_F(AddressTest, ANameIsFoundWhateverTheCaseOfItsLetters) {
    const Book book(account.Context());
    // Both names begin with a capital outside ASCII, so comparing without case must not be limited
    // to the letters A to Z.
    book.Add("Ólafur", {"ann@example.org"});
    book.Add("Иван", {"bob@example.org"});
    for (const wchar_t* typed : {L"ólaf", L"иван"}) {
        window.TypeInto("to", typed);
        PressKey(KeyReturn);
    }
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"Ólafur", L"Иван"));
}

// Many book names hold one.
TEST_F(AddressTest, ACommaBehindSomebodyWhoIsTakenAlreadyAsksForNobody) {
    const Book book(account.Context());
    book.Add("Gia", {"gia@example.org"});
    book.Add("Lee, Ben", {"ben@example.org"});
    // Gia is a token after the first round. The second leaves only a comma and a blank in the
    // field, which are also contained in "Lee, Ben"; leaving the field must not pick him for that.
    for (const wchar_t* typed : {L"gia", L", "}) {
        window.TypeInto("to", typed);
        PressKey(KeyTab);
    }
    // The comma in front is skipped, so Dan is read as if his entry stood alone.
    window.TypeInto("to", L", Dan <dan@example.org>;");
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"Gia", L"Dan (dan@example.org)"));
}

// A superior stands in the book and writes each day, and nobody writes to him.
TEST_F(AddressTest, AStrangerIsToldFromWhomOnlyTheBookKnows) {
    const Book book(account.Context());
    book.Add("Robert Lind", {"robert@office.example"});
    Receive("robert@office.example");
    Receive("robert@evil.example");
    EXPECT_EQ(WhoIsCalled(account.Context(), "Robert Lind", "robert@evil.example"), bearer_t::Another);
    EXPECT_EQ(WhoIsCalled(account.Context(), "Robert Lind", "robert@office.example"), bearer_t::Unclear);
    EXPECT_EQ(NameWithOrigin(account.Context(), "Robert Lind", "robert@office.example"), "Robert Lind");
    // The accent makes no difference: "Jose" without it is still the name of José in the book.
    book.Add("Jos\u00e9 Lima", {"jose@office.example"});
    EXPECT_EQ(WhoIsCalled(account.Context(), "Jose Lima", "jose@evil.example"), bearer_t::Another);
}

// Anybody can write to the person under any name, so the address stays in sight.
TEST_F(AddressTest, WhoHasOnlyWrittenToThePersonIsSuggestedAndWrittenToByNameBesideTheAddress) {
    const auto name = [&](const std::string& address, const std::string& name) {
        account.Write([&](auto& store) {
            auto row = store.GetOrCreatePureEMailAddress(address);
            row->m_name = name;
            row.Update();
        });
    };
    const auto expectSuggestion = [&](const wchar_t* typed, const std::wstring& suggested) {
        window.TypeInto("to", typed);
        // A failed ASSERT leaves only this lambda and not the test, so the test goes on to the
        // next step.
        ASSERT_TRUE(FindInWindows("address_list"));
        EXPECT_THAT(AccessibleNames(FindInWindows("address_list")->GetWindow()),
                    testing::Contains(testing::HasSubstr(suggested)));
    };
    for (const char* from : {"hb1957@gmx.example", "rl@evil.example", "kw3@gmx.example"})
        Receive(from);
    name("hb1957@gmx.example", "Hannelore Brandt");
    name("kw3@gmx.example", "Karl Wolf");
    name("rl@evil.example", "Robert Lind");     // as somebody in the book
    name("m7@club.example", "Ida, who steals"); // by another's mail
    Book(account.Context()).Add("Robert Lind", {"boss@office.example"});
    // Karl is taken by a comma behind his name, the others below by the return key. Both ways have
    // to lead to the same kind of token.
    expectSuggestion(L"karl", L"Karl Wolf");
    window.TypeInto("to", L",");
    for (const auto& [typed, suggested] : {std::pair(L"hannelore", L"Hannelore Brandt"),
                                           {L"rl", L"Robert Lind"},
                                           {L"ida", L"Ida, who steals"}}) {
        expectSuggestion(typed, suggested);
        PressKey(KeyReturn);
    }
    EXPECT_THAT(window.Tokens("to"),
                ElementsAre(L"Karl Wolf (kw3@gmx.example)", L"Hannelore Brandt (hb1957@gmx.example)",
                            L"rl@evil.example", L"m7@club.example"));
    // Called only to have the draft stored. The mail must not carry the two refused names either:
    // "rl" and "m7" are the parts before the at sign.
    SavedTo();
    texts_t names;
    for (const auto& recipient : window.Stored()->GetTo()->GetList())
        names.push_back(recipient->GetDisplayName());
    EXPECT_THAT(names, ElementsAre("Karl Wolf", "Hannelore Brandt", "rl", "m7"));
}

// Privately one writes to Robert Lind, and at the office to many a Robert.
TEST_F(AddressTest, AStrangerIsToldFromAFriendOfTheOtherAccount) {
    // A second account with a book of its own. The questions below are asked in the first one,
    // whose book has no Robert Lind.
    const StoreAccount home("gia.roy@home.example");
    const Book book(home.Context());
    book.Add("Robert Lind", {"robert@home.example"});
    // The full name decides: "Robert Berg" and "Robert" share only the first name with the friend
    // and stay Unclear, and so does a name at the address that it belongs to.
    const std::tuple<const char*, const char*, bearer_t> cases[] = {
        {"Robert Lind", "robert@evil.example", bearer_t::Another},
        {"Robert Lind", "robert@home.example", bearer_t::Unclear},
        {"Robert Berg", "robert@office.example", bearer_t::Unclear},
        {"Gia Roy", "gia@evil.example", bearer_t::Another}, // as the person's own other address
        {"Gia Roy", "gia.roy@home.example", bearer_t::Unclear},
        {"Robert", "bob@office.example", bearer_t::Unclear},
    };
    for (const auto& [name, address, bearer] : cases)
        EXPECT_EQ(WhoIsCalled(account.Context(), name, address), bearer) << name << " " << address;
}

// With "Lee," the person may go on to "Lee, Ben".
TEST_F(AddressTest, ANameBeforeASeparatorStandsForWhoAloneIsCalledSo) {
    const Book book(account.Context());
    for (const std::string name : {"Gia Example", "Ada", "Adam", "Ben Lee", "Rey, Cleo"})
        book.Add(name, {name.substr(0, name.find_first_of(" ,")) + "@example.org"});
    Receive("ida@stranger.example");
    Receive("bo@stranger.example");
    // "ada" fits Ada and Adam, "lee" and "rey" may be family names that go on behind the comma,
    // and "x" in front of "gia" stands for nobody. Each text has to stay as typed.
    for (const wchar_t* unclear : {L"ada,", L"lee,", L"rey,", L"x,gia,"}) {
        window.TypeInto("to", unclear);
        EXPECT_STREQ(window.Input("to")->GetText(), unclear);
        window.Input("to")->SetText(L"");
    }
    EXPECT_THAT(window.Tokens("to"), IsEmpty());
    window.TypeInto("to", L"bo");
    PressKey(ZQ::Types::KeyReturn);
    // Adam is in the field by the last one, and may be meant all the same.
    for (const wchar_t* typed : {L"gia,", L"ida,", L"adam;", L"ada;"})
        window.TypeInto("to", typed);
    // "gia" and "ida" each fit one person. "ada;" stays in the field even though Adam is a token
    // by then, because a name that fits two people is not decided by one of them being taken.
    EXPECT_THAT(window.Tokens("to"),
                ElementsAre(L"bo@stranger.example", L"Gia Example", L"ida@stranger.example", L"Adam"));
    EXPECT_STREQ(window.Input("to")->GetText(), L"ada;");
}

TEST_F(AddressTest, ANameBeforeACommaMayHaveSeveralAddresses) {
    Book(account.Context())
        .Add("Dara Quinn", {"dara@former.example", "dara@new.example"},
             "BEGIN:VCARD\nEMAIL:dara@former.example\nEMAIL;PREF=1:dara@new.example\nEND:VCARD\n");
    window.TypeInto("to", L"dara,");
    EXPECT_THAT(SavedTo(), ElementsAre("Dara Quinn<dara@new.example>"));
}

TEST_F(AddressTest, SendingNamesTheEntryThatIsNoAddress) {
    window.TypeInto("to", L"ann@example.org;");
    // Only the entry in the middle cannot be read. The message has to end with it, with its comma
    // and without its two neighbours.
    window.Input("cc")->SetText(L"cleo@example.org;lee, ben;dan@example.org");
    // The answer is set before the button is pressed, as the message box appears during the press.
    AnswerMessageBox(ZQ::UI::AnswerOK);
    EXPECT_THAT(window.Press("tb_send"), ElementsAre(testing::EndsWith(L"\nlee, ben")));
}

TEST_F(AddressTest, ATokenNamesNobodyWhoHasLeftItsAddress) {
    const Book book(account.Context());
    const auto ann = book.Add("Ann", {"ann@former.example"});
    window.TypeInto("to", L"ann");
    PressKey(KeyReturn);
    ASSERT_THAT(window.Tokens("to"), ElementsAre(L"Ann"));
    // The new address is added before the old one is removed, so the person keeps an address all
    // the time. The token still holds the old one.
    book.persons->AsyncAddAddressToPerson(ann->GetPersonId(), "ann@new.example", {});
    book.persons->RemoveAddressFromPerson(ann->GetPersonId(), "ann@former.example");
    // Fired by hand to make the field look at its tokens again. The old address is nobody's now,
    // so it is shown itself instead of "Ann".
    G::GlobalNotificationManager()->onContactInfoUpdated.Fire(ann->GetPersonId(), 0);
    EXPECT_THAT(window.Tokens("to"), ElementsAre(L"ann@former.example"));
}

TEST_F(AddressTest, OfTwoGroupsOfOneNameEitherCanBeChosen) {
    const Book book(account.Context());
    // The two labels differ only in their members. The number in brackets from Written is the
    // count of these, which tells them apart: one for the first, two for the second.
    book.data->CreateLabel("Team", {"ann@example.org"});
    book.data->CreateLabel("Team", {"bob@example.org", "cleo@example.org"});
    book.Settle();
    window.TypeInto("to", L"team");
    PressKey(KeyDown);
    PressKey(KeyReturn);
    EXPECT_THAT(SavedTo(), ElementsAre("Team[2]"));
    // The dialog opens with the larger group already chosen. Home and return then pick the first
    // row, and the equal name must not make it pass for a duplicate.
    Click(window["to"]);
    Opened("address_list")->SetFocus();
    PressKey(KeyHome);
    PressKey(KeyReturn);
    Click(Opened("btn_ok"));
    ASSERT_TRUE(Closed("address_list"));
    EXPECT_THAT(SavedTo(), ElementsAre("Team[2]", "Team[1]"));
}

TEST_F(AddressTest, AWholeAddressIsNotCompletedToAnotherOne) {
    Receive("eve@example.org");
    Receive("steve@example.org");
    for (const wchar_t* typed : {L"eve@example.org", L"teve@example.org", L"steve@example.o"}) {
        window.TypeInto("to", typed);
        PressKey(KeyReturn);
    }
    EXPECT_THAT(window.Tokens("to"),
                ElementsAre(L"eve@example.org", L"teve@example.org", L"steve@example.org"));
    EXPECT_THAT(SavedTo(), testing::Contains("steve<steve@example.org>"));
}

TEST_F(AddressTest, ThePopupGoesWithItsWindow) {
    Receive("eve@example.org");
    {
        // The window is destroyed at the end of this block while its list of suggestions is still
        // open.
        Compose second(account.Context());
        second.TypeInto("to", L"ev");
        ASSERT_TRUE(FindInWindows("address_list"));
    }
    // With the list gone there is no current item left to return, so the call has to give false.
    EXPECT_FALSE(IEMailAddressAutoCompleteFormAction::ReturnCurrentItem());
}

TEST_F(AddressTest, TheAddressBookSuggestsRenamesShowsAndSelects) {
    const Book book(account.Context());
    const auto eva = book.Add("Eva Demo", {"eva@example.org"});
    book.data->CreateLabel("Evening class", {"eva@example.org", "dan@example.org"});
    book.Settle();
    Receive("eva@example.org");
    // "even" fits only the label and "eva" the person. Each is taken by its first suggestion.
    for (const wchar_t* typed : {L"even", L"eva"}) {
        window.TypeInto("to", typed);
        PressKey(KeyReturn);
    }
    EXPECT_THAT(window.Tokens("to"), testing::UnorderedElementsAre(L"Evening class", L"Eva Demo"));

    book.data->UpdateLabel(1, "Crew", {"eva@example.org"});
    book.data->ChangePersonNameInfo(eva->GetPersonId(), "Eva Sample", "");
    book.Settle();
    // Both names were changed in the data alone. The notification makes the tokens show the new
    // ones without being entered again.
    G::GlobalNotificationManager()->onContactInfoUpdated.Fire(eva->GetPersonId(), 0);
    const auto tokens = window.Tokens("to");
    ASSERT_THAT(tokens, testing::UnorderedElementsAre(L"Crew", L"Eva Sample"));

    Click(window["to"]);
    Opened("select_list")->SetFocus();
    PressKey(KeyHome);
    PressKey(KeyReturn); // the label stands first, and goes back to the other list
    window->SetForegroundWindow();
    Settle();
    window.TypeInto("to", L"late@example.org;half");
    Click(Opened("btn_ok"));
    ASSERT_TRUE(Closed("select_list"));
    EXPECT_THAT(window.Tokens("to"), testing::UnorderedElementsAre(L"Eva Sample", L"late@example.org"));
    EXPECT_STREQ(window.Input("to")->GetText(), L"half");

    // A click on the title of a token opens the details of its contact.
    Click(window.TokenViews("to")[0]->FindChild("title"));
    EXPECT_EQ(Opened("vip_panel")->GetVisible(), 1) << "the card of a contact";
}

} // namespace
