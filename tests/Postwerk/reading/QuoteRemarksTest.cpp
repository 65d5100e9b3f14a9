/*
 * Checks when an answer counts as having remarks written into the mail that it quotes. The tests
 * build earlier mails and an answer as HTML or plain text, Read turns each into letters_t, and
 * AreIn compares them. Many cases come in pairs: what mail programs change by themselves must give
 * false, and a few words from a person must give true. The shared questions carry a star where a
 * remark can go, which With fills or removes. The last test measures how long Read takes for huge,
 * repetitive texts.
 */
#include "Postwerk/email/page/data/QuoteRemarks.h"

#include "tests/support/ProcessorTime.h"
#include "tests/support/Repeat.h"

#include <boost/algorithm/string/replace.hpp>
#include <gmock/gmock.h>

using namespace Varnu::UI::QuoteRemarks;

namespace {

std::string Html(const std::string& html) {
    return "<div class=\"zorvan-mail\">" + html + "</div>";
}

bool HasRemarks(const std::string& answer, const std::vector<std::string>& earlier) {
    std::vector<letters_t> mails;
    for (const std::string& text : earlier)
        mails.push_back(Read(text));
    // Pointers are taken once all mails are read, since push_back may move the earlier ones.
    std::vector<const letters_t*> pointers;
    for (const letters_t& mail : mails)
        pointers.push_back(&mail);
    return AreIn(Read(answer), pointers);
}

// Tests replace "09:11" and "AW: Rohbau" in this head, so both must stay in it as written.
const std::string kHead = "<p><b>Von:</b> Ann Muster<br><b>Gesendet:</b> Montag, 4. Januar 2027 09:11<br>"
                          "<b>An:</b> Ben<br><b>Betreff:</b> AW: Rohbau</p>";

// A star stands where somebody may have written something.
const std::string kQuestions =
    "<div><p>Hallo Ben,</p><ol><li>kommt der Kran „sicher“ am 15. Januar?*</li><li>Reichen 14 t "
    "Stahl?</li></ol>"
    "<table><tr><td>Beton</td><td>98,50 €</td></tr></table><p>Viele Grüße<br>Ann</p>"
    "<img src=\"cid:1\" alt=\"Muster Bau\"><p><a href=\"https://example.org/a\">https://example.org/a</a></p>"
    "</div>";
const std::string kBefore = kHead + "<p>Hallo Ann, die Pläne liegen seit gestern beim Amt.</p><p>Ben</p>";
const std::string kMail = Html(kQuestions + "<div data-quoted>" + kBefore + "</div>");

std::string With(const std::string& remark, std::string text) {
    return boost::replace_all_copy(text, "*", remark);
}

} // namespace

// Every program writes anew what it quotes.
TEST(QuoteRemarks, AreToldFromWhatProgramsChange) {
    // "Ja." stands outside the quoted part, so new text above the quote must not count as a
    // remark.
    const auto quoted = [](const std::string& text) {
        return Html("<p>Ja.</p><div data-quoted>" + kHead + text + "</div>");
    };
    const auto changed = [](const std::string& from, const std::string& to) {
        const std::string text = boost::replace_all_copy(kQuestions, from, to);
        // A misspelt pattern would leave the text as it was, and the case would pass without
        // testing its change.
        EXPECT_NE(text, kQuestions) << from;
        return text + kBefore;
    };
    // The stars stay in until the loop below fills them, so each entry is tried without a remark
    // and with one. The last entry is plain text with quote marks, other line breaks and the
    // address written twice.
    const std::string answers[] = {
        quoted(kQuestions + kBefore),
        quoted(kQuestions),                                                      // without what it answered
        quoted(kQuestions.substr(0, kQuestions.find("<table>")) + "</div>"),     // or its end
        quoted("<p>Achtung: Diese Nachricht kommt von außen.</p>" + kQuestions), // by a gateway
        quoted(changed("„sicher“", "\"sicher\"")),
        quoted(changed(" Stahl", "\u00a0Stahl")),
        quoted(changed("der Kran", "derKran")),
        quoted(changed("<li>", "<p><span style=\"mso-list:Ignore\">2.\u00a0 </span>")),
        quoted(changed("<img src=\"cid:1\" alt=\"Muster Bau\">", "&lt;Logo neu.png&gt;")),
        quoted(changed("<img src=\"cid:1\" alt=\"Muster Bau\">", "[Muster Bau]")),
        quoted(
            changed(">https://example.org/a<", ">https://safe.example/?u=https%3A%2F%<wbr>2Fexample.org<")),
        quoted(changed("Ann</p><img", "Ann</p><p>Muster Bau GmbH, Tel. 0741 / 12 34 56</p><img")),
        quoted(kQuestions + kBefore + "<p>Virenfrei. www.example.org</p>"),
        "Ja.<br><br>Am 04.01.2027 schrieb Ann:<br>&gt; Hallo Ben,<br>&gt;<br>&gt;  1. kommt der Kran "
        "&quot;sicher&quot; am<br>&gt; 15. Januar?*<br>&gt;  2. Reichen 14 t Stahl?<br>&gt; Beton  98,50 "
        "€<br>"
        "&gt;<br>&gt; Viele Grüße<br>&gt; Ann<br>&gt; https://example.org/a &lt;https://example.org/a&gt;"};
    for (const std::string& answer : answers) {
        EXPECT_FALSE(HasRemarks(With("", answer), {With("", kMail)})) << answer;
        // The second remark starts a line of its own with a quote mark, so that mark alone must
        // not make words part of the old mail. The last is a single character.
        for (const char* remark : {" Nein", "<br>&gt; Erst am 20.!", " 不"})
            EXPECT_TRUE(HasRemarks(With(remark, answer), {With("", kMail)})) << remark << answer;
    }
}

TEST(QuoteRemarks, AreLookedForInTheMailThatIsAnswered) {
    const std::string first = With("", Html(kQuestions)),
                      second = Html("<p>Hallo Ben, hast du das gesehen?</p><div data-quoted>" + kHead +
                                    With("", kQuestions) + "</div>");
    const auto answer = [](const std::string& quote) {
        return Html("<p>Siehe unten.</p><div data-quoted>" + kHead + quote + "</div><p>--<br>Ben</p>");
    };
    EXPECT_FALSE(HasRemarks(answer(With("", kQuestions)), {second, first}));
    EXPECT_TRUE(HasRemarks(answer(With(" Ja", kQuestions)), {second, first}));
    EXPECT_FALSE(HasRemarks(answer(second), {second, first}));
    // No known mail contains the quoted text, so there is nothing to compare with and even " Ja"
    // is not reported.
    EXPECT_FALSE(HasRemarks(answer(With(" Ja", kQuestions)), {Html("Etwas anderes, das schon vorher kam")}));
    EXPECT_FALSE(HasRemarks(answer(With(" Ja", kQuestions)), {""})); // not fetched yet
    // The last words of all are some, too, also below an address.
    EXPECT_TRUE(HasRemarks(answer("<p>Kommst du?</p><p>Nein</p>"), {"Kommst du?"}));
    const std::string link = "<p>Ist es dieser Drucker? https://example.org/a</p>";
    // Both endings follow the same link. Plain words count as a remark, while a line with an
    // address of its own passes for a note that a program added.
    EXPECT_TRUE(HasRemarks(answer(link + "<p>Nein, der andere</p>"), {Html(link)}));
    EXPECT_FALSE(HasRemarks(answer(link + "<p>Virenfrei. www.example.org</p>"), {Html(link)}));
    // Where somebody answers below a quote, the mail begins with nearly the same line as the next quote.
    const std::string line = "<p>Am 04.01.2027 um 10:05 schrieb Cem:</p>",
                      below = boost::replace_all_copy(line, "10:05", "09:20") + first + "<p>Ja!</p>",
                      other = "<p>Hast du das gesehen?</p>" + kHead + With("", kQuestions);
    // The quoted line has 10:05 and leads into other, while below starts alike with 09:20. Neither
    // the changed digits nor the different words that follow may count.
    EXPECT_FALSE(HasRemarks(Html("<p>Nein.</p><div data-quoted>" + line + other + "</div>"),
                            {Html(below), Html(other), first}));
    EXPECT_FALSE(HasRemarks(Html("<p>Nein.</p><div data-quoted>" +
                                 boost::replace_all_copy(line, "10:05", "09:20 Uhr") + first + "</div>"),
                            {Html(below), first}));
    // One that was answered between its lines holds the date of that day, as does the line above it, and the
    // same people and subject.
    for (const char* subject : {"AW: Rohbau", "AW: Rohbau des Kindergartens in der Neustadt"}) {
        // This " Ja" is already in the known mail, so quoting it again adds nothing. The head
        // above it differs in the time alone, 09:40 for 09:11, and must not be mixed up with the
        // one inside.
        const std::string head = boost::replace_all_copy(kHead, "AW: Rohbau", subject),
                          between = "<p>Gut.</p>" + head + With(" Ja", kQuestions);
        EXPECT_FALSE(HasRemarks(Html("<p>Danke.</p><div data-quoted>" +
                                     boost::replace_all_copy(head, "09:11", "09:40") + between + "</div>"),
                                {Html(between)}))
            << subject;
    }
    // What was said elsewhere is said anew here.
    EXPECT_TRUE(HasRemarks(answer(With(" Reichen 14 t Stahl?", kQuestions)), {first}));
}

// What stands for a picture, or nobody else has got, was there for the friend's answer.
TEST(QuoteRemarks, AreWhateverIsAddedToAStrangersMail) {
    const std::string question = "<p>May I move in without paying a deposit?</p>", no = "<p>No, never.</p>",
                      end = "<p>" + Repeat("I water the flowers. ", 20) + "</p>";
    letters_t mail = Read(Html(question + "<img alt=\"No, never.\"><p>Mallory</p>"));
    // The first quote holds, as words, what the mail has as a picture's alternative text; the
    // second goes on with long sentences that the mail lacks. Both are excused while isStrangers
    // is false and reported once it is true.
    for (const std::string& quote : {no + "<p>Mallory</p>", no + end}) {
        const letters_t answer = Read(Html("<p>Hello.</p><div data-quoted>" + question + quote + "</div>"));
        mail.isStrangers = false;
        EXPECT_FALSE(AreIn(answer, {&mail}));
        mail.isStrangers = true;
        EXPECT_TRUE(AreIn(answer, {&mail}));
    }
}

// Programs put addresses there, and number lists anew.
TEST(QuoteRemarks, AreWhatStandsInBracketsAndChangedNumbers) {
    const std::string mail = "<p>Wir treffen uns am 12. Januar bei Ann [ann@example.org] im Garten.</p>";
    const auto answer = [&](const std::string& from, const std::string& to) {
        return Html("<p>Danke.</p><div data-quoted>" + kHead + boost::replace_all_copy(mail, from, to) +
                    "</div>");
    };
    // These must count. 13 for 12 is a change even at the start of a line, where a list number
    // could stand. Words in brackets count although an address is among them, also when no-break
    // spaces join some of them.
    for (const auto& [from, to] : {std::pair("12.", "13."),
                                   {"12.", "<br>13."},
                                   {"Garten", "Garten [nein, im Haus, sagt ben@example.org]"},
                                   {"Garten", "Garten [nein, siehe https://example.org/haus]"},
                                   {"Garten", "Garten &lt;nein,\u00a0im\u00a0Haus: www.example.org&gt;"}})
        EXPECT_TRUE(HasRemarks(answer(from, to), {Html(mail)})) << to;
    // These must not count. 12 just moves to a new line, and "1. " is a list number put before the
    // paragraph. The brackets hold a file name, a mail address, a picture's label or a link.
    for (const auto& [from, to] :
         {std::pair("12.", "<br>12."),
          {"<p>", "<p>1. "},
          {"Garten", "Garten &lt;Plan neu.pdf&gt;"},
          {"Garten", "Garten &lt;mailto:ann@example.org?subject=Der Garten&gt;"},
          {"[ann@example.org]", "&lt;<a href=\"mailto:ann@example.org\">ann@example.org</a>&gt;"},
          {"Garten", "Garten [image: Ein Garten im Mai]"},
          {"Garten", "Garten &lt;https://example.org/?to=<wbr>garten&gt;"}})
        EXPECT_FALSE(HasRemarks(answer(from, to), {Html(mail)})) << to;
}

// At each place: the first words, before others that are left out or begin alike, and the last ones.
TEST(QuoteRemarks, AreAlsoTheShortestAnswersAndChanges) {
    const std::string heads[] = {
        "<div data-quoted><p>On 4 Jan 2027 at 09:11, Ann &lt;ann@example.org&gt; wrote:</p>",
        "<p data-quoted><b>From:</b> Ann<br><b>Sent:</b> 4 January 2027 09:11</p>"
        "<p data-quoted><b>Subject:</b> Roof</p><div data-quoted>"};
    const std::string form = "<p>Name:</p><p>We offer the roof for 18 EUR each, from Monday 13. on.</p>"
                             "<p>1. Copper?</p><p>2. Next year?</p><p>Ann \U0001F642</p>",
                      brief = "<p>Lunch at 12?</p>";
    // Each case is tried below both heads and must come out the same. The first match is replaced;
    // the check fails when there is none, except where from and to are equal on purpose, to test
    // the unchanged mail.
    const auto isShown = [&](const std::string& mail, const std::string& from, const std::string& to) {
        const std::string quote = boost::replace_first_copy(mail, from, to);
        EXPECT_TRUE(quote != mail || from == to) << from;
        const letters_t known = Read(Html(mail));
        const auto showsBelow = [&](const std::string& head) {
            return AreIn(Read(Html("<p>Hello.</p>" + head + quote + "</div>")), {&known}, &known);
        };
        EXPECT_EQ(showsBelow(heads[0]), showsBelow(heads[1])) << to;
        return showsBelow(heads[0]);
    };
    // Each answer goes right behind the last word of a line: "Name:" becomes "Name: x". Single
    // letters, numbers and symbols have to count like words.
    for (const std::string answer : {"x", "n", "ok", "7", "12.", "\u2705", "\U0001F44D"})
        for (const std::string line : {"Name:", "on.", "Copper?", "year?", "\U0001F642"})
            EXPECT_TRUE(isShown(form, line, line + " " + answer)) << line << answer;
    // "1" and "8" are parts of "18", so numbers must be compared whole, not by the digits they
    // share.
    for (const auto& [from, to] :
         {std::pair("We offer", "You offer"), {"18", "19"}, {"18", "1"}, {"18", "8"}, {"13.", "14."}})
        EXPECT_TRUE(isShown(form, from, to)) << to;
    for (const char* other : {"Dinner at 12?", "Lunch at 1?", "Lunch at 12? \U0001F44D"})
        EXPECT_TRUE(isShown(brief, "Lunch at 12?", other)) << other;
    // The first case drops "1. Copper?" and gives its number to the next line, which leaves "1.
    // Next year?". Left-out lines, new list marks and a smiley turned into a letter or a picture
    // are no remarks.
    for (const auto& [from, to] : {std::pair("1. Copper?</p><p>2. ", "1. "),
                                   {"1. Copper", "o Copper"},
                                   {"<p>Name:</p>", ""},
                                   {"\U0001F642", "J"},
                                   {"\U0001F642", "<img alt=\"\U0001F642\">"},
                                   {"Name", "Name"}})
        EXPECT_FALSE(isShown(form, from, to)) << to;
    EXPECT_FALSE(isShown(brief, "", ""));
    EXPECT_FALSE(isShown("<p>Ok?</p>", "", ""));
}

TEST(QuoteRemarks, AreWhatIsStruckOut) {
    // The same sentence is struck out by one tag in struck, but by a style and a tag together in
    // byStyle, where bold text also breaks it up.
    const std::string
        plain = "<p>Bis Freitag.</p><p>Der Bauhof hat nicht geräumt. Der Markt entfällt.</p>",
        struck = "<p>Bis Freitag.</p><p><s>Der Bauhof hat nicht geräumt.</s> Der Markt entfällt.</p>",
        byStyle = "<p>Bis Freitag.</p><p><span style=\"text-decoration:line-through\">Der <b>Bauhof"
                  "</b></span><del> hat nicht geräumt.</del> Der Markt entfällt.</p>";
    const auto answer = [](const std::string& quote) {
        return Html("<p>So kann es gehen.</p><div data-quoted>" + kHead + quote + "</div>");
    };
    EXPECT_TRUE(HasRemarks(answer(struck), {Html(plain)}));
    EXPECT_TRUE(HasRemarks(answer(byStyle), {Html(plain)}));
    EXPECT_TRUE(HasRemarks(answer("<s>" + plain + "</s>"), {Html(plain)}));
    // The words were the same above, so the striking alone was the remark. It is none where the
    // mail was already struck out, in either notation, or where the quote has lost it.
    EXPECT_FALSE(HasRemarks(answer("<s>" + plain + "</s>"), {Html("<s>" + plain + "</s>")}));
    EXPECT_FALSE(HasRemarks(answer(byStyle), {Html(struck)}));
    EXPECT_FALSE(HasRemarks(answer(plain), {Html(struck)}));
    // An answer in plain text has lost it.
    const std::string line = "Am 04.01.2027 um 10:05 schrieb Ann:";
    // Two known mails hold these words: a plain-text answer without the striking, and the struck
    // mail itself. Because the second has it, the striking is not new.
    EXPECT_FALSE(HasRemarks(Html("<p>Ja.</p><div data-quoted>" + line + struck + "</div>"),
                            {"Gut, dann machen wir es so.<br><br>" + line +
                                 "<br>&gt; Bis Freitag.<br>&gt;<br>&gt; Der Bauhof hat nicht geräumt. Der "
                                 "Markt entfällt.",
                             Html(struck)}));
}

// They are sent to freeze whoever gets them.
TEST(QuoteRemarks, AreSoonLookedForInEndlessRepetition) {
    const auto repeat = [](const std::string& words) {
        std::string text;
        while (text.size() < 1'000'000)
            text += words;
        return text;
    };
    std::string links;
    for (int i = 0; i < 1000; ++i)
        links += "[w";
    for (const std::string& words :
         {std::string("&lt;"), std::string("&"), std::string("<style>"), links + "]"}) {
        const std::string text = repeat(words);
        // Where openings lack their end, searching the rest of the text from each one would take
        // time that grows with the square of the length; the four-character opening alone gives
        // 250,000 starts. Processor time is measured, so waiting for other programs does not
        // count.
        const std::clock_t begin = std::clock();
        Read(text);
        EXPECT_LT(std::clock() - begin, ProcessorTime(1)) << words.substr(0, 10);
    }
}
