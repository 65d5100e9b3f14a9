/*
 * Checks how a stored mail is shown in the reading pane, printed and copied, by running the real
 * page and asking it with scripts. A test first stores its mail with Add, AddAnswer or AddPart,
 * then opens a Pane or a Paper on the account, and compares what page.Eval returns as text with an
 * expected string. What the page does later, such as loading pictures or making room, is awaited
 * with Becomes before a single Eval looks at it. Text given straight to Add is a plain mail whose
 * lines are parted by <br>, while Html marks a formatted one. Parts are named by "cid:" with the
 * number of their mail, which starts at 1 in each test, so the order in which mails are added
 * matters.
 */
#include "DllUIWrapper/helper/cipher/Base64.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/mail/TextAsRead.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "platform/viewkit/Exchange.h"
#include "tests/Postwerk/reading/StoredMail.h"
#include "tests/ViewkitBrowser/WebServer.h"
#include "tests/mailwire/servers/Command.h"
#include "tests/support/Repeat.h"
#include "tests/viewkit/Helpers.h"

#include <boost/algorithm/string/replace.hpp>

using testing::ElementsAre;

namespace {

using MailBody = StoredMailTest;

// True when the mail's document is no higher than the frame around it, so nothing has to be
// scrolled inside the frame. Tests poll it with Becomes, as the frame takes its new height some
// time after the content has changed.
constexpr char kFitsItsFrame[] =
    "(root => root.scrollHeight - root.clientHeight)(frames()[0].documentElement) <= 0";

// The file that it is printed to.
std::string Print(const Paper& paper) {
    // An earlier print would satisfy the wait below at once and be returned in place of the new
    // one, so the old file has to go first. The call does nothing if there is none.
    std::filesystem::remove("mail.pdf");
    // The answer has to be in place before the click, which is what brings up the panel. The path
    // is absolute, so that the file lands where the relative name below looks for it.
    AnswerFilePanel({std::filesystem::absolute("mail.pdf").wstring()});
    Click(paper.window->FindControl("btn_print"));
    // Reads the file anew at each call. The mark "%%EOF" stands at the end of a PDF, so finding it
    // tells that the file has been written to its end and not just created. If it doesn't come in
    // time, the expectation fails but the test goes on with whatever the file holds.
    const auto printed = [] { return Varnu::FileContentHelper::Load(std::string("mail.pdf")); };
    EXPECT_TRUE(WaitFor([&] { return printed().find("%%EOF") != std::string::npos; }));
    return printed();
}

} // namespace

TEST_F(MailBody, PlainTextKeepsItsBlanksAndGetsLinks) {
    const Pane pane(account.Context());
    // The text is in the form in which plain mails are stored: <br> for a line end, and &amp; and
    // &gt; for the signs themselves. The addresses are set among brackets, a comma and a full
    // stop, to see where each link ends.
    pane.ShowMail(Add("a   b<br>  See https://example.org/a_(b)?c=1&amp;d=2, (www.example.org) or "
                      "ann.lee+x@example.org.<br>" +
                      Repeat("long", 100) + "<br>שלום, עולם!<br>&gt; a question<br>its answer"));
    EXPECT_EQ(pane.page.Eval("[...frames()[0].links].map(link => link.getAttribute('href')).join(' ')"),
              "https://example.org/a_(b)?c=1&d=2 http://www.example.org mailto:ann.lee+x@example.org");
    EXPECT_THAT(
        pane.page.Eval("frames()[0].body.innerText"),
        testing::AllOf(testing::StartsWith("a   b\n  See"), testing::EndsWith("> a question\nits answer")));
    // A mail that isn't zoomed has an empty zoom, and an empty string plus true gives "true". A
    // zoom of 0.8 would make it "0.8true", and a fold button "false", so one comparison checks
    // that the long word needs no zoom and that a question with its answer below isn't folded.
    EXPECT_EQ(pane.page.Eval("frames()[0].body.style.zoom + !$('.quote')"), "true");
    pane.page.SavePictures("plain");
}

// In a duty roster, Friday's shift stood below Thursday.
TEST_F(MailBody, KeepsTheColumnsOfPlainTextBelowEachOther) {
    // How many lines the table has, and whether their last words end below each other.
    constexpr char kTable[] =
        "(table => { const ends = [...table.childNodes].filter(node => node.data).map(text => {"
        "const range = new Range; range.selectNodeContents(text);"
        "return Math.round(range.getBoundingClientRect().right); });"
        "return `${ends.length} ${new Set(ends).size === 1}`; })";
    const std::string roster = "Name     Mon  Tue  Wed  Thu  Fri<br>--------------------------------<br>"
                               "Ann        L    L    E    E    -<br>Will       E    E    -    L    L<br><br>"
                               "Bo         -    L    L    E    E";
    const std::string words = "Hello,<br>yes.  I come  on Friday,<br>if it is  fine.";
    const std::string log = "<br>09:10  ERROR  " + std::string(90, 'x');
    // Each line ends in 70,000 tabs, so building a cell for each of them would take very long. The
    // test asks no more than that the words are there afterwards.
    const std::string emptyCells(70'000, '\t'); // of rows that were copied whole
    // The first two are no tables of blanks: in the letter, double blanks stand in lines by chance
    // or in lines of a log, and the second has its columns parted by tabs. The other three have
    // columns that are kept by blanks alone.
    const int letter = Add(words + log + log),
              ofWholeRows = Add("Name\tMon\tT" + emptyCells + "<br>William\tE\tL" + emptyCells),
              fromDatabase = Add("+-----+----+<br>| iii | 10 |<br>| WWW |  9 |<br>+-----+----+"),
              ofOneRow = Add("Medicine  Noon  Night<br>---------------------<br>Ramipril            1"),
              mail = Add(words + "<br><br>" + roster + "<br><br>Regards");
    const Pane pane(account.Context());
    pane.ShowMail(letter);
    // Double blanks in two neighbouring lines aren't enough for a table. Were they, ordinary
    // sentences would be set in the letters of a table.
    EXPECT_EQ(pane.page.Eval("frames()[0].querySelectorAll('.table').length"), "0");
    pane.ShowMail(ofWholeRows);
    EXPECT_THAT(pane.page.Eval("frames()[0].body.innerText"), testing::HasSubstr("William"));
    pane.ShowMail(fromDatabase);
    // kTable counts the text nodes that stand directly in the table and puts their rounded right
    // edges into a set. Here each of the four lines has the same number of characters, so with
    // letters of equal width they end at one place and the set has one member. In proportional
    // letters "iii" and "WWW" would push the ends apart.
    EXPECT_EQ(pane.page.Eval(kTable + std::string("(frames()[0].querySelector('.table'))")), "4 true");
    pane.ShowMail(ofOneRow);
    EXPECT_EQ(pane.page.Eval(kTable + std::string("(frames()[0].querySelector('.table'))")), "3 true");
    pane.ShowMail(mail);
    // The roster has six lines, one of them empty. The empty one has no text node of its own,
    // which leaves five. The lines of the letter above and below must stay outside the table, or
    // the count would be higher.
    EXPECT_EQ(pane.page.Eval(kTable + std::string("(frames()[0].querySelector('.table'))")), "5 true");
    const std::string lines = words + "\n\n" + roster + "\n\nRegards";
    // What is read from the page must be the mail's text again, with each blank and each empty
    // line. Taking the table out of the running text must therefore neither add a line end around
    // it nor lose one.
    EXPECT_EQ(pane.page.Eval("frames()[0].body.innerText"), boost::replace_all_copy(lines, "<br>", "\n"));
    const Paper paper(account.Context(), mail);
    EXPECT_TRUE(paper.page.Becomes("!!$('.print-body .table')"));
    EXPECT_EQ(paper.page.Eval(kTable + std::string("($('.print-body .table'))")), "5 true");
}

// In a poll, Bo's Tuesday stood below Monday.
TEST_F(MailBody, KeepsTheColumnsOfPlainTextThatWasCopiedFromASheet) {
    // The columns in which each line has words.
    constexpr char kColumns[] =
        "(body => { const nodes = document.createTreeWalker(body, 5), range = new Range, lines = [];"
        "let line, table, edges;"
        "for (let node; (node = nodes.nextNode());) {"
        "const here = node.parentElement.closest('table');"
        "if (/^(br|tr)$/.test(node.localName) || here !== table) line = null;"
        "if (here !== table) [table, edges] = [here, new Set];"
        "for (const {0: cell, index} of node.data?.matchAll(/\\S[^\\t\\n]*/g) ?? []) {"
        "range.setStart(node, index); range.setEnd(node, index + cell.length);"
        "const left = Math.round(range.getBoundingClientRect().left);"
        "if (!line) lines.push(line = {edges, words: []});"
        "line.words.push(left); edges.add(left); } }"
        "return lines.map(({edges, words}) => words.map(left => [...edges].filter(edge => edge < "
        "left).length)"
        ".join('')).join(' '); })";
    // kColumns turns each line into digits, one for each cell: how many different left edges in
    // the same table lie further left. For "\tMon\tTue", "Alexandra Kim\tx\t" and "Bo\t\tx" there
    // are three edges, so the lines give "12", "01" and "02". A cell with blanks in it counts as
    // one, and lines without words don't appear.
    const std::string wholeRow(16'000, '\t');
    // Edges are counted anew where a table begins or ends, so text around a sheet gives "0". From
    // the eleventh column on, a number has two digits: the row of "Insurance" has cells in the
    // columns 0, 3 and 13 and reads "0313". Blank lines, short rows, empty cells at the ends and
    // whole copied rows of 16,000 tabs each have a case.
    const std::pair<std::string, const char*> sheets[] = {
        {"Name\tMon\tT<br>William\tE\tL<br>Alexandra\tL\tE", "012 012 012"},
        {"\tMon\tT<br>Alexandra Kim\tL\tE<br><br>Bo\tE\tL", "12 012 012"},
        {"\tMon\tTue<br>Alexandra Kim\tx\t<br>Bo\t\tx", "12 01 02"},
        {"\tMon\tTue" + wholeRow + "<br>Alexandra Kim\tx\t" + wholeRow + "<br>Bo\t\tx" + wholeRow,
         "12 01 02"},
        {"See:<br>Item\tMay\tJune<br>Office\t\t<br>Chairs for the large room on the first floor\t12\t<br>"
         "Lamp\t\t5<br>Fine?",
         "0 012 0 01 02 0"},
        {"&gt; Day\tEarly\tLate<br>&gt; Monday\tAlexandra\tBo<br>&gt;<br>&gt; Fine?", "012 012 0 0"},
        {"Day\tEarly\tLate<br>Monday\tAlexandra\t<br><br>Item\tMay\tJune\tJuly<br>Large lamps\t\t5\t",
         "012 01 0123 02"},
        {"Item\t1\t2\t3\t4\t5\t6\t7\t8\t9\t10\t11\t12\tSum<br>Insurance\t\t\t9\t\t\t\t\t\t\t\t\t\t9",
         "012345678910111213 0313"},
        {"\tName\tMon\tTue<br>\tAlexandra Kim\tx\t<br>\tBo\t\tx", "012 01 02"},
        {"Name\tMon\tTue\tWed<br>Alexandra Kim\tx\t\tx<br>Bo\tx<br>Dee<br>Cy\t\tx", "0123 013 01 0 02"},
        {"Item\tQ1\tQ2\tQ3<br>Rent\t9\t9\t9<br><br>Hardware\t\t5", "0123 0123 02"},
        {"Name\tMon\tTue\tRemark<br>Alexandra\tx\t\t" + Repeat("long ", 60) + "<br>Bo\t\tx\t", "0123 013 02"},
    };
    const Pane pane(account.Context());
    for (const auto& [text, columns] : sheets) {
        const int mail = Add(text);
        pane.ShowMail(mail);
        // The message shows the first hundred characters, since some of these texts have tens of
        // thousands of tabs.
        EXPECT_EQ(pane.page.Eval(std::string(kColumns) + "(frames()[0].body)"), columns)
            << text.substr(0, 100);
        const Paper paper(account.Context(), mail);
        // The body for printing is filled after the page has loaded. Waiting for its last child
        // keeps the measuring below from meeting an empty body, which would give an empty string.
        EXPECT_TRUE(paper.page.Becomes("!!$('.print-body.plain')?.lastChild"));
        EXPECT_EQ(paper.page.Eval(std::string(kColumns) + "($('.print-body'))"), columns)
            << text.substr(0, 100);
    }
}

// "alexandra.kim@uni.example-school.org" led to "kim@uni.ex".
TEST_F(MailBody, ALongAddressInAPlainSheetIsWholeAndLeavesRoomBesideIt) {
    // The second address has over 300 characters without a blank. It has to be broken over lines
    // inside its cell, while the link that it carries must remain in one piece.
    const std::string address = "alexandra.kim@uni.example-school.org",
                      web = "https://example.org/" + std::string(300, 'x');
    const Pane pane(account.Context());
    pane.ShowMail(Add("Name\tMail\tPage<br>Ann\t" + address + "\t" + web));
    EXPECT_EQ(pane.page.Eval("[...frames()[0].links].map(link => link.getAttribute('href')).join(' ')"),
              "mailto:" + address + " " + web);
    // A table whose content reaches beyond its own box has a scrollWidth above its clientWidth. So
    // this tells that neither address runs into the column beside it or out of the table.
    EXPECT_EQ(pane.page.Eval(
                  "(table => table.scrollWidth > table.clientWidth)(frames()[0].querySelector('table'))"),
              "false");
}

// In a poll of eight days, it had a word in each line.
TEST_F(MailBody, ARemarkBesideManyColumnsOfAPlainSheetHasFewLines) {
    const Pane pane(account.Context());
    // Twenty narrow columns compete with one remark of twenty words. If the remark got just the
    // width of its longest word, it would need twenty lines.
    pane.ShowMail(Add("Name" + Repeat("\tMonday", 20) + "\tRemark<br>Bo" + Repeat("\tx", 20) + "\t" +
                      Repeat("word ", 20)));
    // The height of the first row serves as the measure of a line, so the test doesn't depend on
    // the size of the letters. The remark must need less than six of them.
    EXPECT_EQ(pane.page.Eval("(([head, row]) => row.offsetHeight < 6 * "
                             "head.offsetHeight)(frames()[0].querySelectorAll('tr'))"),
              "true");
}

TEST_F(MailBody, PlainLinesBeginAtTheRightWhereTheyAreReadFromThere) {
    // Whether the last letter stands left of the first one.
    constexpr char kReadsFromTheRight[] =
        "(text => { const range = document.createRange();"
        "const left = index => (range.setStart(text, index), range.setEnd(text, index + 1), "
        "range.getBoundingClientRect().left);"
        "return left(text.length - 1) < left(text.length - 6); })";
    // The quoted line mixes both directions on purpose. Its sixth character from the end is the
    // "2" of "TK12", and its last is the end of the word behind it. Read from the right, that word
    // stands left of "TK12"; if the line began at the left, it would stand to the right of it, so
    // comparing the two places tells the direction of the line.
    const int mail = Add("Yes<br><br>On 3 May, ann@example.org wrote:<br>&gt; שלום TK12 עולם");
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    EXPECT_EQ(pane.page.Eval(std::string(kReadsFromTheRight) +
                             "(frames()[0].querySelector('[data-quoted]').lastChild)"),
              "true");
    const Paper paper(account.Context(), mail);
    EXPECT_TRUE(paper.page.Becomes("!!$('.print-body.plain')?.lastChild"));
    EXPECT_EQ(paper.page.Eval(std::string(kReadsFromTheRight) + "($('.print-body').lastChild)"), "true");
}

// The words of each line, from the left.
constexpr char kWords[] =
    "(body => { const nodes = document.createTreeWalker(body, 5), range = new Range, lines = [[]];"
    "const left = (node, {0: word, index}) => (range.setStart(node, index), "
    "range.setEnd(node, index + word.length), range.getBoundingClientRect().left);"
    "for (let node; (node = nodes.nextNode());) if (node.localName === 'br') lines.push([]);"
    "else for (const word of node.data?.matchAll(/\\S+/g) ?? []) lines.at(-1).push([left(node, word), "
    "word[0]]);"
    "return lines.map(line => line.sort(([a], [b]) => a - b).map(([, word]) => word).join(' ')).join('|'); "
    "})";

// "10:30 - 12:00" stood there as "12:00 - 10:30".
TEST_F(MailBody, PlainLinesKeepTheirNumbersInOrderBelowOneThatIsReadFromTheRight) {
    // kWords sorts the words of each line by their left edges, so it gives the order that the eye
    // meets and not that of the text. The first, third and fifth lines are read from the right and
    // the ones between them hold numbers, which shows whether a line takes over the direction of
    // the one above.
    const int mail = Add("שלום<br>10:30 - 12:00<br>דוד:<br>&gt; 3 &amp; 4 May, 2<br>שלום<br>5 6 עולם<br>7 8");
    // In the sixth line, a word that is read from the right decides for the whole line, so "5"
    // stands at the right, "6" beside it and the word at the left. The last line has no letters
    // and keeps "7" before "8", though the line above it runs the other way.
    const std::string words = "שלום|10:30 - 12:00|דוד:|> 3 & 4 May, 2|שלום|עולם 6 5|7 8";
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    EXPECT_EQ(pane.page.Eval(std::string(kWords) + "(frames()[0].body)"), words);
    const Paper paper(account.Context(), mail);
    EXPECT_TRUE(paper.page.Becomes("!!$('.print-body.plain')?.lastChild"));
    EXPECT_EQ(paper.page.Eval(std::string(kWords) + "($('.print-body'))"), words);
}

// In a bank's list, a debit stood below "credit".
TEST_F(MailBody, PlainTablesThatAreReadFromTheRightHaveTheirNumbersBelowTheirHeadings) {
    const int mail = Add("שלום,<br><br>תאריך    חובה    זכות<br>01/06    120     0<br>02/06    0       "
                         "80<br>USD      7       9<br>A עד B   5       6");
    // The whole table is mirrored as one. The row "01/06 120 0" reads "0 120 01/06" from the left,
    // which puts 120 below the second heading. Rows whose first cell has Latin letters, such as
    // "USD", must follow the table and not their own letters, or their numbers would change
    // places.
    const std::string words = "זכות חובה תאריך|0 120 01/06|80 0 02/06|9 7 USD|6 5 B עד A";
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    EXPECT_EQ(pane.page.Eval(std::string(kWords) + "(frames()[0].querySelector('.table'))"), words);
    const Paper paper(account.Context(), mail);
    EXPECT_TRUE(paper.page.Becomes("!!$('.print-body .table')"));
    EXPECT_EQ(paper.page.Eval(std::string(kWords) + "($('.print-body .table'))"), words);
    // A sheet with tabs becomes a real table, so here the place of the table itself is checked:
    // its right edge has to be that of the printed body.
    const Paper sheet(account.Context(), Add("יום\tבוקר\tערב<br>א\tדנה\tיוסי"));
    EXPECT_TRUE(
        sheet.page.Becomes("(table => table && table.getBoundingClientRect().right === "
                           "$('.print-body').getBoundingClientRect().right)($('.print-body table'))"));
}

// They add lines of their own below it, as some programs do with the signature.
TEST_F(MailBody, FoldsTheQuoteInAnAnswerToAMailingList) {
    constexpr char kRule[] = "_______________________________________________";
    // Each case has the lines that follow the quote, and what may be seen of the whole answer
    // then. A list's footer and a signature leave the quote folded, together with the line that
    // announces it. With "So do I." the person writes on below the quote, so folding would tear
    // the answer from what it answers, and the text stays whole.
    const std::pair<std::string, std::string> cases[] = {
        {std::string(kRule) + "<br>list@example.org", std::string("Yes\n") + kRule + "\nlist@example.org"},
        {"<br>-- <br>Ben", "Yes\n-- \nBen"},
        {"<br>So do I.", "Yes\n\nOn 3 May, ann@example.org wrote:\n> I agree.\n\nSo do I."},
    };
    const Pane pane(account.Context());
    for (const auto& [rest, shown] : cases) {
        const int mail = Add("I agree.");
        SetReferences(mail);
        AddAnswer(mail, "Yes<br><br>On 3 May, ann@example.org wrote:<br>&gt; I agree.<br>" + rest);
        pane.ShowMail(mail);
        // As it would be copied, too.
        EXPECT_EQ(pane.page.Eval("(mail => (mail.getSelection().selectAllChildren(mail.body), "
                                 "String(mail.getSelection())))(frames().at(-1))"),
                  shown);
    }
}

// "Who has the key?" was gone from before "Ben.", and so was a list.
TEST_F(MailBody, FoldsNoLinesAboveARuleThatNothingAnnouncesAsAQuote) {
    const Pane pane(account.Context());
    for (const std::string answer : {
             "Dear Ann,<br><br>&gt; Who has the key?<br>--<br>Ben.",
             "On 3 May, ann@example.org wrote:<br>&gt; Who comes?<br>I do.<br>"
             "&gt; Who has the key?<br>--<br>Ben.",
             "We need:<br><br>&gt; cake<br>&gt; tea<br><br>-- <br>Ben",
         }) {
        const int mail = Add("Who has the key?");
        SetReferences(mail);
        AddAnswer(mail, answer);
        pane.ShowMail(mail);
        // The attribute data-quoted is what marks the lines to fold, so its absence from the whole
        // frame means that nothing can be folded there.
        EXPECT_EQ(pane.page.Eval("!!frames().at(-1).querySelector('[data-quoted]')"), "false") << answer;
    }
    // The counterpart: the announcement is broken over two lines and empty lines stand around the
    // quote, but nothing of the person's own comes between. Here the mark must be present, which
    // also shows that the checks above look for the right thing.
    const int mail = Add("Who has the key?");
    SetReferences(mail);
    AddAnswer(
        mail,
        "Ben<br><br>On 3 May 2026, Ann &lt;ann@example.org&gt;<br>wrote:<br><br>&gt; Who?<br><br>-- <br>Ben");
    pane.ShowMail(mail);
    EXPECT_EQ(pane.page.Eval("!!frames().at(-1).querySelector('[data-quoted]')"), "true");
}

// As programs do that keep lines short.
TEST_F(MailBody, AnAddressInItsBracketsIsWholeThoughItWasBrokenOverLines) {
    const Pane pane(account.Context());
    // The first address is put together from three lines, and "f<g>" behind the second isn't drawn
    // into it. In the third, the next line holds a blank, which no address has, so the link ends
    // with the line at "/h". The fourth goes on behind a quote mark and also ends with its line,
    // at "/i".
    pane.ShowMail(Add(
        "&lt;https://example.org/a/<br>b?c=1&amp;<br>d=2&gt; &lt;https://example.org/e&gt;<br>f&lt;g&gt;<br>"
        "&lt;https://example.org/h<br>two words&gt;<br>&gt; &lt;https://example.org/i<br>&gt; j&gt;"));
    EXPECT_EQ(
        pane.page.Eval("[...frames()[0].links].map(link => link.getAttribute('href')).join(' ')"),
        "https://example.org/a/b?c=1&d=2 https://example.org/e https://example.org/h https://example.org/i");
}

// As many programs send them, this one among them.
TEST_F(MailBody, HasLinksAlsoWhereAddressesWereTypedIntoFormattedText) {
    const Pane pane(account.Context());
    // A <wbr> may stand within an address without being part of it, so the search has to look
    // across the pieces of text that it parts. The words between <a> tags already have a link and
    // must not get a second one inside.
    pane.ShowMail(Add(Html(
        "<div style=\"color:white;background:navy\">See https://example.org/<wbr>a?b=1. <b>key<wbr>s"
        "</b> <a href=\"https://example.org/c\">www.example.org</a> ann@shop.ex<wbr>ample.org.<wbr></div>")));
    EXPECT_EQ(pane.page.Eval("[...frames()[0].links].map(link => link.getAttribute('href')).join(' ')"),
              "https://example.org/a?b=1 https://example.org/c mailto:ann@shop.example.org");
    // The three left are one in each of the two new links and one in the bold word; the last one
    // stands behind the full stop, outside. So the places where a line may break survive the
    // making of links. The colour is that of the words around, since a blue link would be hard to
    // read on this mail's navy ground.
    EXPECT_EQ(pane.page.Eval("frames()[0].querySelectorAll('a wbr, b wbr').length + ' ' + "
                             "getComputedStyle(frames()[0].links[0]).color"),
              "3 rgb(255, 255, 255)");
}

// It would read "https://bank.example/".
TEST_F(MailBody, AnAddressThatReadsBackwardsIsNoLink) {
    const Pane pane(account.Context());
    // The character U+202E makes what follows run from right to left on the screen, so the address
    // that is seen isn't the one that a click would open. The second address has such a control
    // character only behind it, and is linked without it.
    pane.ShowMail(Add("See https://\u202e@evil.example/elpmaxe.knab\u202c or www.example.org\u2069."));
    EXPECT_EQ(pane.page.Eval("[...frames()[0].links].map(link => link.getAttribute('href')).join(' ')"),
              "http://www.example.org");
}

TEST_F(MailBody, IsZoomedToTheWidthAndThenScrollsSideways) {
    const Pane pane(account.Context());
    // With the 534 pixels that later tests expect of a full-width picture, a table of 700 needs a
    // zoom of about 0.76, shown as 0.8. One of 1400 would need less than 0.4, which is too small
    // to read, so the zoom stops at 0.6 and the rest has to be scrolled.
    const std::pair<int, const char*> widths[] = {
        {400, "1.0 fits"}, {700, "0.8 fits"}, {1400, "0.6 scrolls"}};
    for (const auto& [width, expected] : widths) {
        pane.ShowMail(Add(Html("<table bgcolor=\"#eeeeee\" width=\"" + std::to_string(width) + "\">" +
                               Repeat("<tr>" + Repeat("<td>a cell</td>", 6) + "</tr>", 12) + "</table>")));
        // An unzoomed body has an empty zoom, which counts as 1 here. The width of the document is
        // compared with that of the frame, since a frame that scrolls sideways has more content
        // than width.
        EXPECT_EQ(
            pane.page.Eval(
                "Number(frames()[0].body.style.zoom || 1).toFixed(1) + "
                "(frames()[0].documentElement.scrollWidth > $('iframe').clientWidth ? ' scrolls' : ' fits')"),
            expected);
        EXPECT_TRUE(pane.page.Becomes(kFitsItsFrame)) << width;
    }
    pane.page.SavePictures("wide");
}

TEST_F(MailBody, StaysReadableWhereABoxIsTooWideAtAnySize) {
    const Pane pane(account.Context());
    // The padding of 20 pixels comes on top of a width of 100%, so the box sticks out by 40 pixels
    // whatever the zoom is. Going on to make the mail smaller would never end the overflow and
    // leave tiny letters.
    pane.ShowMail(Add(
        Html("<div style=\"width:100%;padding:20px\">" + Repeat("words ", 200) + "</div><img width=\"9\">")));
    // The condition is never true, so this waits out its whole time. A later step that made the
    // mail smaller once more would otherwise go unseen.
    WaitFor([] { return false; }, 500); // for what changes late
    EXPECT_GT(std::stod(pane.page.Eval("frames()[0].body.style.zoom || 1")), 0.8);
    EXPECT_TRUE(pane.page.Becomes(kFitsItsFrame));
}

// There the end of a line is what would be cut.
TEST_F(MailBody, IsWholeAlsoWhereItReadsFromTheRight) {
    const std::string table = "<table width=\"900\"><tr><td>סכום</td><td id=\"sum\">1200</td></tr></table>";
    const Pane pane(account.Context());
    // The direction comes from an attribute, an inline style and a style sheet in turn, so it has
    // to be taken from the computed style. In the last case just one paragraph is read from the
    // right, and the table behind it isn't.
    for (const std::string& html :
         {"<div dir=\"rtl\">" + table + "</div>", "<div style=\"direction:rtl\">" + table + "</div>",
          "<div id=\"r\">" + table + "</div><style>#r{direction:rtl}</style>",
          "<p dir=\"rtl\">שלום</p><p>hello</p>" + table}) {
        const int mail = Add(Html(html));
        pane.ShowMail(mail);
        // What overflows at the side where reading begins can't be reached by scrolling. So the
        // cell is first scrolled into sight as far as that goes; if it still lies left of 0
        // afterwards, no reader can get to it.
        pane.page.Eval("frames()[0].getElementById('sum').scrollIntoView({inline: 'nearest'})");
        // The rectangle is measured in the zoomed document and the frame in the page around it, so
        // the right edge has to be multiplied by the zoom before the two can be compared.
        EXPECT_EQ(pane.page.Eval("(({left, right}) => left >= 0 && right * frames()[0].body.style.zoom <= "
                                 "$('iframe').clientWidth)(frames()[0].getElementById('sum')"
                                 ".getBoundingClientRect())"),
                  "true")
            << html;
        const Paper paper(account.Context(), mail);
        EXPECT_TRUE(paper.page.Becomes("$('.print-body')?.style.getPropertyValue('--fit') < 0.8"));
    }
}

// There nothing is printed either.
TEST_F(MailBody, ShowsATableThatStandsInTheMarginOfItsPage) {
    // Two things stand left of the page: a table by about 47 pixels, as text processors do it, and
    // a text by 999, where nobody is meant to see it. The first has to be brought into sight, the
    // second must not be taken into account.
    const int mail =
        Add(Html("<p>Dear all</p><table style=\"margin-left:-35.45pt\"><tr><td>12</td></tr></table>"
                 "<i style=\"margin-left:-999px\">aside</i>"));
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    // The cell may begin no further left than two pixels outside. The paragraph must stay below
    // 60, as making room for the 999 pixels would push it far to the right.
    EXPECT_EQ(pane.page.Eval("(left => left('td') > -2 && left('p') < 60)"
                             "(tag => frames()[0].querySelector(tag).getBoundingClientRect().left)"),
              "true");
    const Paper paper(account.Context(), mail);
    // Rounding to tens accepts a padding from 35 to just under 45 pixels, so the test doesn't hang
    // on the exact margins around the table.
    EXPECT_TRUE(paper.page.Becomes("Math.round(parseFloat($('.print-body')?.style.paddingLeft) / 10)", "4"));
}

TEST_F(MailBody, OfATextProcessorBeginsOnTheFirstPageOfItsPrint) {
    // The style property "page" puts a box on a kind of page of its own, and a change of that kind
    // forces a page break. Left as it is, the break would come between the head of the print and
    // the mail.
    const int mail = Add(Html("<div class=\"WordSection1\"><p>Dear all</p></div><style>.WordSection1{page:"
                              "WordSection1}</style>"));
    const Paper paper(account.Context(), mail);
    EXPECT_TRUE(paper.page.Becomes("!!$('.WordSection1')"));
    // The number of pages in a PDF stands behind "/Count" in its page tree. The same text is
    // looked for in the other tests that count pages.
    EXPECT_THAT(Print(paper), testing::HasSubstr("/Count 1"));
}

TEST_F(MailBody, HasRoomForEachLineOfLargeLettersOnPaper) {
    // Two lines of 40 pixels need more than 80 pixels together. A fixed line height that suits
    // ordinary letters would let the lines run into each other.
    const int mail = Add(Html("<p style=\"font-size:40px\">Block C, row 14<br>Seats 7 and 8</p>"));
    const Paper paper(account.Context(), mail);
    EXPECT_TRUE(paper.page.Becomes("$('.print-body p')?.clientHeight > 80"));
}

// Boxes of a fixed height cut off what their sender's program didn't.
TEST_F(MailBody, OfItsOwnDesignHasLinesAsHighOnPaperAsInThePane) {
    // Two lines of 26 pixels fit into 70 at the usual height of a line. At one and a half times
    // the size of the letters they would need 78, and the second would be cut off.
    const int mail = Add(Html("<div style=\"height:70px;overflow:hidden;font-size:26px;color:#222\">"
                              "Row 12<br>Seat 7</div>"));
    const Paper paper(account.Context(), mail);
    // The property --fit is set when the page has made room for the mail, so the first half waits
    // for that step. Equal heights then mean that nothing of the text lies below the edge of the
    // box.
    EXPECT_TRUE(
        paper.page.Becomes("!!$('.print-body')?.style.getPropertyValue('--fit') && "
                           "(box => box.scrollHeight === box.clientHeight)($('.zorvan-mail > div'))"));
}

// Who reads with large letters has a page that is half as wide as the pane.
TEST_F(MailBody, ReadOnANarrowPageIsPrintedAsWideAsItsRulesAllow) {
    const int id = Add(
        "<div class=\"zorvan-mail zorvan-mail-7\"><table width=\"600\"><tr><td>DE12 3456</td></tr></table>"
        "<style>@media screen and (max-width: 600px){table{width:100%}}</style></div>");
    const auto mail = account.Services().EMailInfoManager()->GetEMail(id);
    // Notes the rule for narrow screens together with a width of 280, before the print is opened.
    // If the print went by that width, the rule would apply to it and the table would follow the
    // page, where 600 is what the mail asks for.
    Varnu::PluginNS::TextAsRead::Note(*mail, {"screen and (max-width: 600px)"}, 280);
    const Paper paper(account.Context(), id);
    EXPECT_TRUE(paper.page.Becomes("$('.print-body table')?.clientWidth", "600"));
}

// On paper nobody scrolls.
TEST_F(MailBody, IsPrintedWithWhatItsBoxesCutOffOrScroll) {
    // The table of 760 pixels is wider than the page, and each box deals with it differently: by
    // cutting it off, by scrolling it sideways, or by scrolling it downwards within 50 pixels. In
    // the first two the price at the right would be lost on paper, in the third most of the
    // height.
    for (const char* box :
         {"max-width:760px;overflow:hidden", "overflow-x:auto", "height:50px;overflow-y:auto"}) {
        const int mail = Add(Html("<div id=\"box\" style=\"" + std::string(box) +
                                  "\"><table width=\"760\" height=\"90\"><tr><td>Total</td>"
                                  "<td align=\"right\">24.99</td></tr></table></div>"));
        const Paper paper(account.Context(), mail);
        // One pixel is allowed in each direction, as these sizes are rounded to whole numbers and
        // may differ though nothing is cut off.
        EXPECT_TRUE(
            paper.page.Becomes("(box => box.scrollWidth <= box.clientWidth + 1 && box.scrollHeight <= "
                               "box.clientHeight + 1)($('#box'))"))
            << box;
    }
}

// An order's goods and the code of a ticket stand so.
TEST_F(MailBody, IsPrintedWithAPictureAsWideAsSentBesideACellThatTakesAllTheWidth) {
    // A picture that is limited to the width of its cell gives that cell no least width, so a
    // neighbour with 100% can squeeze it to nothing. The picture made by Picture is 40 pixels wide
    // and has to keep them. In the second table two equal pictures are too wide together and must
    // shrink alike.
    const int mail =
        Add(Html("<table><tr><td><img src=\"cid:1.a.png\"></td><td width=\"100%\">Seat 7</td></tr></table>"
                 "<table><tr><td><img width=\"400\"></td><td><img width=\"400\"></td></tr></table>"));
    AddPart(mail, "a.png", Picture(), true);
    const Paper paper(account.Context(), mail);
    EXPECT_TRUE(paper.page.Becomes("document.images[0]?.clientWidth", "40"));
    EXPECT_EQ(paper.page.Eval("document.images[1].clientWidth === document.images[2].clientWidth"), "true");
}

// Who prints at once has the code of a ticket on the way still.
TEST_F(MailBody, IsPrintedWithAPictureAsWideAsSentThatComesLate) {
    const int mail =
        Add(Html("<table><tr><td><img src=\"cid:1.a.png\"></td><td width=\"100%\">Seat 7</td></tr></table>"));
    const Paper paper(account.Context(), mail);
    // The picture has to have been asked for and refused before the part is stored. Otherwise it
    // would simply load, and the step that makes room again for a late picture would go untested.
    ASSERT_TRUE(paper.page.Becomes("document.readyState === 'complete' && document.images[0].complete"));
    const std::string key = AddPart(mail, "a.png", Picture(), true);
    // The notification takes the part of the key behind its first underscore. Storing the part
    // isn't enough in itself: this message is what the page hears of it by.
    account.Context()->UINotifyManager()->onAttachmentDownloaded.Fire(mail, key.substr(key.find('_') + 1));
    EXPECT_TRUE(paper.page.Becomes("document.images[0].clientWidth", "40"));
}

TEST_F(MailBody, OfGridsWithinGridsIsPrinted) {
    std::string grids = "end";
    // Wraps the text in twenty grids, one in the other. Work that doubled with each level would
    // grow a millionfold here, so a step that lays out or measures each grid more than once would
    // keep the page from ever getting ready.
    for (int level = 0; level < 20; ++level)
        grids = "<div style=\"display:grid;grid-template-columns:auto auto\">x" + grids + "</div>";
    const Paper paper(account.Context(), Add(Html(grids)));
    EXPECT_TRUE(paper.page.Becomes("!!$('.print-body')?.textContent.includes('end')"));
    EXPECT_THAT(Print(paper), testing::HasSubstr("/Count 1"));
}

// As a phone's pictures of tickets are. They were cut through at the end of each page.
TEST_F(MailBody, IsPrintedWithEachHighPictureOnAPageOfItsOwn) {
    const std::string wide = "<table width=\"1000\"><tr><td>Total</td></tr></table>"; // makes all smaller
    // The first mail needs no shrinking in width, just its pictures are higher than a page. In the
    // second, the table of 1000 pixels makes the whole mail smaller, so the height of a page has
    // to be converted by the same factor before pictures are held to it.
    for (const std::string& html : {std::string("<p><img width=\"600\" height=\"1600\" src=\"cid:1.a.png\">"),
                                    wide + "<p><img width=\"900\" height=\"2100\" src=\"cid:2.a.png\">"}) {
        // What begins at "<img" is repeated three times, which makes four pictures in all. The
        // table at the beginning of the second mail isn't repeated.
        const int mail = Add(Html(html + Repeat(html.substr(html.find("<img")), 3)));
        AddPart(mail, "a.png", Picture(), true);
        const Paper paper(account.Context(), mail);
        EXPECT_TRUE(paper.page.Becomes("document.images[3]?.naturalWidth", "40"));
        // Four pictures of a page each and the page with the head make five. A picture that was a
        // little too high would spill onto a further page and raise the count.
        EXPECT_TRUE(Print(paper).find("/Count 5") != std::string::npos) << html;
    }
}

// As tickets are. Each stayed with the next one, whose end was missing where both were higher than a page.
TEST_F(MailBody, IsPrintedWithEachBoxThatStandsInALineOnOnePage) {
    // Three boxes of 590 pixels stand in one paragraph of lines. Two of them are higher than a
    // page together, so each needs its own, and keeping neighbours together would make a piece
    // that no page can hold.
    const int mail = Add(Html(Repeat("<div style=\"display:inline-block\"><img src=\"cid:1.a.png\" "
                                     "width=\"400\" height=\"590\"></div>",
                                     3)));
    AddPart(mail, "a.png", Picture(), true);
    const Paper paper(account.Context(), mail);
    EXPECT_TRUE(paper.page.Becomes("document.images[2]?.naturalWidth", "40"));
    Print(paper);
    // Lists just the pictures that are drawn on the second page. A picture that is cut through is
    // drawn on both pages that it touches, so with two lines of headings a third line means one
    // whole picture there.
    const std::string pictures = RunCommand({"pdfimages", "-list", "-f", "2", "-l", "2", "mail.pdf"});
    EXPECT_EQ(std::ranges::count(pictures, '\n'), 3) << pictures; // two lines of headings
}

// As the code of a ticket is. The engine cuts such boxes through, and what stands in them, be they higher
// than a page or not.
TEST_F(MailBody, IsPrintedWithThePictureOfAFlexibleBoxOnOnePage) {
    const std::string words = "<p style=\"height:750px\">Seat 7</p>",
                      picture = "<img src=\"cid:N.a.png\" width=\"300\" height=\"300\">";
    int number = 0;
    for (const std::string& html :
         {words + "<div style=\"display:flex\">" + picture + "<p>Row 12</p></div>",
          words + "<div style=\"display:grid\">" + picture + "</div>",
          "<div style=\"display:flex;flex-direction:column\">" + words + picture + "</div>"}) {
        // Each round adds a new mail, so the picture has to name the number of that mail. The
        // letter N stands for it and is replaced with 1, 2 and 3.
        const int mail = Add(Html(boost::replace_all_copy(html, "N.", std::to_string(++number) + ".")));
        AddPart(mail, "a.png", Picture(), true);
        const Paper paper(account.Context(), mail);
        EXPECT_TRUE(paper.page.Becomes("document.images[0]?.naturalWidth", "40"));
        Print(paper);
        const std::string pictures = RunCommand({"pdfimages", "-list", "mail.pdf"});
        // Without a page range, the whole print is listed. One line below the headings means that
        // the picture was drawn once, and so on one page.
        EXPECT_EQ(std::ranges::count(pictures, '\n'), 3) << html << pictures; // two lines of headings
    }
}

TEST_F(MailBody, IsPrintedWithTheColumnsOfALongFlexibleBoxBesideEachOther) {
    for (const std::string direction : {"ltr", "rtl"}) {
        // The first two columns take 90% of a line and the third wraps below them. At 900 pixels
        // the box is too long to be kept on a page, so its columns become floats, which the engine
        // can break between lines.
        const Paper paper(
            account.Context(),
            Add(Html("<div dir=\"" + direction +
                     "\" style=\"display:flex;flex-wrap:wrap;padding:9px\"><p style=\"width:30%\">"
                     "Seat</p><p style=\"width:60%;height:900px\">Row</p><p style=\"width:30%\">"
                     "Door</p></div>")));
        EXPECT_TRUE(
            paper.page.Becomes("$('.print-body p')?.style.float", direction == "ltr" ? "left" : "right"));
        // The comparison "<" binds closer than "===", so the places of the two columns are
        // compared first and the result with true or false. "Door" must begin where "Seat" does
        // and below the end of "Row"; with plain floats it could slip into the free space beside
        // the long column.
        EXPECT_EQ(paper.page.Eval("(([seat, row, door]) => seat.y === row.y && seat.x < row.x === " +
                                  std::string(direction == "ltr" ? "true" : "false") +
                                  " && Math.abs(door.x - seat.x) < 1 && door.y >= row.bottom)"
                                  "([...$$('.print-body p')].map(box => box.getBoundingClientRect()))"),
                  "true");
    }
}

// On some papers the last one stood below the others, as the engine had rounded their widths.
TEST_F(MailBody, IsPrintedWithManyColumnsOfALongGridBesideEachOther) {
    // Five columns divide most widths into finite fractions, and seven don't. At 650 pixels, a
    // seventh is about 92.86; if each were rounded up to 93, they would need 651 and the last
    // would fall below the others.
    for (const int columns : {5, 7}) {
        const Paper paper(
            account.Context(),
            Add(Html("<div style=\"display:grid;grid-template-columns:" + Repeat("1fr ", columns) + "\">" +
                     Repeat("<p style=\"height:900px\"></p>", columns) + "</div>")));
        EXPECT_TRUE(paper.page.Becomes("$('.print-body p')?.style.float", "left")) << columns;
        // Sets the printed body to several widths, as different papers would, and counts those at
        // which the columns don't all begin at the same height. One number for all of them keeps
        // the test to a single look at the page.
        EXPECT_EQ(
            paper.page.Eval("[650, 657.64, 679.92, 933.5].filter(width => {"
                            "$('.print-body').style.width = `${width}px`;"
                            "return new Set([...$$('.print-body p')].map(box => box.offsetTop)).size > 1; "
                            "}).length"),
            "0")
            << columns;
    }
}

TEST_F(MailBody, IsPrintedWithALongFlexibleBoxAsWideInItsCell) {
    // The cell beside it asks for all the width. A floated column can give up its width where the
    // flexible one didn't, so the 300 pixels have to be kept when the layout is changed.
    const Paper paper(
        account.Context(),
        Add(Html("<table><tr><td><div style=\"display:flex\"><p style=\"width:300px;height:900px\">"
                 "Seat</p></div></td><td width=\"100%\">Row</td></tr></table>")));
    EXPECT_TRUE(paper.page.Becomes("$('.print-body p')?.style.float", "left"));
    // Leaves up to two pixels for rounding, while a column that was squeezed would be far
    // narrower.
    EXPECT_EQ(paper.page.Eval("$('.print-body p').clientWidth > 297"), "true");
}

// The last word began a line of its own as soon as its column floated, so the box was cut through after all.
TEST_F(MailBody, IsPrintedWithALongFlexibleBoxWhoseWordsJustFit) {
    // Two words of 150 pixels fill the column of 300 exactly. If the floated column were narrower
    // by a fraction, the second word would wrap and the column would grow from 450 to 900 pixels.
    // That the float remains shows that the change was kept and not taken back.
    const std::string word = "<b style=\"display:inline-block;width:150px;height:450px\"></b>";
    const Paper paper(account.Context(),
                      Add(Html("<div style=\"display:grid;grid-template-columns:300px 300px\">" +
                               Repeat("<p>" + word + word + "</p>", 4) + "</div>")));
    EXPECT_TRUE(paper.page.Becomes("$('.print-body p')?.style.float", "left"));
}

// As a newsletter's are. The engine cut the line or the picture there through at the end of each page.
TEST_F(MailBody, IsPrintedWithWholePicturesInLongColumnsBesideEachOther) {
    // Six pictures of 290 pixels make each column 1740 high, more than a page, so the columns
    // can't be moved as a whole. The breaks have to fall between the pictures, and at the same
    // time in both columns.
    const int mail =
        Add(Html("<table width=\"600\"><tr><td style=\"font-size:0\">" +
                 Repeat("<div style=\"display:inline-block;width:50%;vertical-align:top\">" +
                            Repeat("<img src=\"cid:1.a.png\" width=\"290\" height=\"290\">", 6) + "</div>",
                        2) +
                 "</td></tr></table>"));
    AddPart(mail, "a.png", Picture(), true);
    const Paper paper(account.Context(), mail);
    EXPECT_TRUE(paper.page.Becomes("document.images[11]?.naturalWidth", "40"));
    Print(paper);
    const std::string pictures = RunCommand({"pdfimages", "-list", "mail.pdf"});
    // Twelve pictures, each drawn once. One that was cut through would be listed for both of its
    // pages and raise the number.
    EXPECT_EQ(std::ranges::count(pictures, '\n'), 2 + 12) << pictures; // two lines of headings
}

// The name stood on one page, and the code of its ticket alone on the next.
TEST_F(MailBody, IsPrintedWithEachRowOfATableAndEachCardOnOnePage) {
    int number = 0;
    // The name and the picture belong together in four ways: in a row, in a box with a border, in
    // such a box within a row, and in the rows of a table with round corners. The last shows that
    // a table that looks like a card is kept whole, and not just each of its rows.
    for (const std::string ticket :
         {"<table><tr><td>IMG</td><td>Seat 7</td></tr></table>",
          "<div style=\"border:1px solid\"><p>Seat 7</p>IMG</div>",
          "<table><tr><td><div style=\"border:1px solid\">Seat 7<br>IMG</div></td></tr></table>",
          "<table style=\"border-radius:9px\"><tr><td>Seat 7</td></tr><tr><td>IMG</td></tr></table>"}) {
        const std::string picture =
            "<img src=\"cid:" + std::to_string(++number) + ".a.png\" width=\"300\" height=\"300\">";
        const int mail = Add(
            Html("<p style=\"height:700px\">Tickets</p>" + boost::replace_all_copy(ticket, "IMG", picture)));
        AddPart(mail, "a.png", Picture(), true);
        const Paper paper(account.Context(), mail);
        EXPECT_TRUE(paper.page.Becomes("document.images[0]?.naturalWidth", "40"));
        Print(paper);
        // The 700 pixels above leave no room for the picture on the first page. The text from the
        // second page on has to hold the name too, so it has moved along with the picture.
        EXPECT_THAT(RunCommand({"pdftotext", "-f", "2", "mail.pdf", "-"}), testing::HasSubstr("Seat 7"))
            << ticket;
    }
}

// It stood on the next one, as the padding below it had no room.
TEST_F(MailBody, IsPrintedWithARowOfATableOnThePageThatItFits) {
    // The row with the picture is 300 high and fits below the 500 pixels of text. Its outer row
    // adds a padding of 90, which may be left to the end of the page and must not count as
    // something to keep together.
    const int mail =
        Add(Html("<p style=\"height:500px\">Tickets</p><table><tr><td style=\"padding-bottom:90px\">"
                 "<table><tr><td><img src=\"cid:1.a.png\" width=\"300\" height=\"300\"></td>"
                 "<td>Seat 7</td></tr></table></td></tr></table>"));
    AddPart(mail, "a.png", Picture(), true);
    const Paper paper(account.Context(), mail);
    EXPECT_TRUE(paper.page.Becomes("document.images[0]?.naturalWidth", "40"));
    Print(paper);
    EXPECT_THAT(RunCommand({"pdftotext", "-l", "1", "mail.pdf", "-"}), testing::HasSubstr("Seat 7"));
}

// The first page held only the lines that say whose mail it is: what was low enough for one page was kept
// together, also when its picture had come and made it higher.
TEST_F(MailBody, IsPrintedFromTheFirstPageOnWhenAPictureMakesItsCardHigher) {
    // Without its picture the box is about 500 pixels high and may be kept on one page. With the
    // picture at a width of 640 it is too high for that, so the decision has to be made anew.
    const int mail = Add(Html("<div style=\"border:1px solid\"><p style=\"height:500px\">Seat 7</p>"
                              "<img src=\"cid:1.a.png\" width=\"640\"></div>"));
    const Paper paper(account.Context(), mail);
    ASSERT_TRUE(paper.page.Becomes("document.readyState === 'complete' && document.images[0].complete"));
    const std::string key = AddPart(mail, "a.png", Picture(), true);
    account.Context()->UINotifyManager()->onAttachmentDownloaded.Fire(mail, key.substr(key.find('_') + 1));
    // The picture has to be there before the styles are checked. Before that, the box is still low
    // and may rightly be kept together.
    ASSERT_TRUE(paper.page.Becomes("document.images[0].naturalWidth", "40"));
    // No inline style within the mail may forbid breaks any longer. One that was left from the
    // first look would push the whole box to the next page and leave the first one with the head
    // alone.
    EXPECT_TRUE(paper.page.Becomes("!$('.print-body [style*=break-inside]')"));
    Print(paper);
    EXPECT_THAT(RunCommand({"pdftotext", "-l", "1", "mail.pdf", "-"}), testing::HasSubstr("Seat 7"));
}

// Two pages were left empty before it.
TEST_F(MailBody, IsPrintedFromTheFirstPageOnWithWhatStandsInTheMiddleBesideALongText) {
    // The long column is 3600 pixels high, so centred beside it, "Seat 7" would stand some 1800
    // pixels down, pages away from the beginning. As floats, both columns begin at the top.
    const Paper paper(account.Context(),
                      Add(Html("<div style=\"display:flex;align-items:center\"><p>Seat 7</p>"
                               "<div><p>Terms</p>" +
                               Repeat("<p style=\"height:600px\">Text</p>", 6) + "</div></div>")));
    EXPECT_TRUE(paper.page.Becomes("$('.print-body p')?.style.float", "left"));
    Print(paper);
    EXPECT_THAT(RunCommand({"pdftotext", "-l", "1", "mail.pdf", "-"}),
                testing::AllOf(testing::HasSubstr("Seat 7"), testing::HasSubstr("Terms")));
}

// The engine lays out the mail for each look at its widths. The window stood still for ten seconds.
TEST_F(MailBody, IsMadeReadyForPaperByFewLooksAtItsPictures) {
    const Paper paper(
        account.Context(),
        Add(Html("<table width=\"200\">" +
                 Repeat("<tr><td><img width=\"300\" style=\"width:100%\"></td></tr>", 30) + "</table>")));
    ASSERT_TRUE(paper.page.Becomes("document.readyState === 'complete' && !!$('.print-body')"));
    // Gives the printed body a property of its own that hides the engine's clientWidth and counts
    // how often it is read. With 30 pictures, one look for each would exceed the limit of ten. The
    // constant 650 stands in for the width, so the function can still do its sums.
    EXPECT_EQ(paper.page.Eval("(looks => { Object.defineProperty($('.print-body'), 'clientWidth', "
                              "{get: () => (++looks, 650)}); makeRoom(); return looks < 10; })(0)"),
              "true");
}

// Its last words stood below each other, letter by letter, and did so within nine quotes of programs that
// don't say how far each is set in.
TEST_F(MailBody, IsPrintedWithRoomForTheWordsOfALongExchange) {
    // Fifty quotes that are set in by 13 pixels take 650, the width that other tests give the
    // page, which leaves nothing for the words. Nine with the usual margins of 40 pixels on both
    // sides take 720. The insets have to give way so that over 300 pixels remain.
    for (const auto& [quote, count] :
         {std::pair("<blockquote style=\"margin:0 0 0 6px;padding-left:7px\">", 50),
          std::pair("<blockquote type=\"cite\">", 9)}) {
        const Paper paper(account.Context(),
                          Add(Html(Repeat(quote, count) + "<p>Friday</p>" + Repeat("</blockquote>", count))));
        EXPECT_TRUE(paper.page.Becomes("$('.print-body p')?.clientWidth > 300")) << quote;
    }
}

// An invoice that was laid out for the paper left one empty, below the lines that say whose it is.
TEST_F(MailBody, AsHighAsThePaperIsPrintedOnOnePage) {
    // The box asks for the full height of an A4 sheet, and the head of the print stands above it.
    // Taken at its word, it wouldn't fit below the head and would begin on the next page.
    const Paper paper(account.Context(),
                      Add(Html("<div style=\"width:210mm;min-height:297mm\">Invoice</div>")));
    EXPECT_TRUE(paper.page.Becomes("$('.print-body')?.innerText", "Invoice"));
    EXPECT_THAT(Print(paper), testing::HasSubstr("/Count 1"));
}

// On paper that lies across, it is wider, and was cut through.
TEST_F(MailBody, IsPrintedWithAPhotoNoHigherThanAPageThatLiesAcross) {
    const Paper paper(account.Context(), Add(Html("<img width=\"640\" height=\"480\">")));
    // The picture is low enough for an upright page, so it would seem to need no limit. The limit
    // has to be set all the same, and as a variable, since the height of the page changes with the
    // paper that is chosen later.
    EXPECT_TRUE(paper.page.Becomes("document.images[0]?.style.maxHeight", "var(--page)"));
}

TEST_F(MailBody, IsPrintedWithAllColumnsOfATableThatIsWiderThanItsCentredBox) {
    const Paper paper(
        account.Context(),
        Add(Html("<div style=\"max-width:600px;margin:0 auto\"><table width=\"760\"><tr><td>Total"
                 "</td><td align=\"right\">24.99</td></tr></table></div>")));
    // Sets the width that the paper would give: 650 pixels divided by the factor. For a table of
    // 760, a factor of about 0.855 widens the body to 760 before it is made smaller, so the whole
    // table has room. A factor that was taken from the box of 600 would leave the price outside.
    EXPECT_TRUE(
        paper.page.Becomes("(body => { const fit = body?.style.getPropertyValue('--fit');"
                           "if (fit) body.style.width = `${650 / fit}px`;"
                           "return !!fit && body.scrollWidth <= body.clientWidth; })($('.print-body'))"));
}

// The prices of an Arabic invoice were missing on A5, and the right column of a long newsletter.
TEST_F(MailBody, IsPrintedWithAllColumnsOfATableOnSmallPaper) {
    // Two of these columns stand side by side without a blank between them, so they fill the cell
    // exactly. At 900 pixels they are also long enough to be rearranged for paper.
    const std::string column = "<div style=\"display:inline-block;width:50%;height:900px\"></div>";
    for (const std::string& html : std::initializer_list<std::string>{
             "<div dir=\"rtl\"><table width=\"600\"><tr><td>Total</td><td>24.99</td></tr></table></div>",
             "<div style=\"overflow:hidden\"><table width=\"600\"><tr><td>24.99</td></tr></table></div>",
             "<table width=\"100%\"><tr><td>" + column + column + "</td></tr></table>"}) {
        const Paper paper(account.Context(), Add(Html(html)));
        // There is a second factor for small papers, which is tried here with a width of 415
        // pixels. For a table of 600 it has to be about 0.69, as 415 divided by that gives 600
        // again.
        EXPECT_TRUE(paper.page.Becomes("(body => { const fit = body?.style.getPropertyValue('--fit-small');"
                                       "if (fit) body.style.width = `${415 / fit}px`;"
                                       "return !!fit && $('table[width]').clientWidth <= body.clientWidth; })"
                                       "($('.print-body'))"))
            << html;
    }
}

// What stands beside a long column can't become as narrow as the paper.
TEST_F(MailBody, IsPrintedWithThePricesBesideALongColumnOnSmallPaper) {
    // The column of 900 pixels asks for all the width, and the price beside it may not be broken.
    // So both can't shrink below a certain width, which the factor for small paper has to allow
    // for.
    const Paper paper(account.Context(),
                      Add(Html("<div style=\"display:flex\"><p style=\"width:100%;height:900px\"></p>"
                               "<b style=\"white-space:nowrap\">24.99 EUR</b></div>")));
    EXPECT_TRUE(paper.page.Becomes("(body => { const fit = body?.style.getPropertyValue('--fit-small');"
                                   "if (fit) body.style.width = `${415 / fit}px`;"
                                   "return !!fit && body.scrollWidth <= body.clientWidth + 1; })"
                                   "($('.print-body'))"));
}

// A price was printed without its last letters.
TEST_F(MailBody, IsPrintedWithTheEndsOfTheLinesInABoxThatIsWiderThanAnyPage) {
    for (const char* dir : {"ltr", "rtl"}) {
        // A padding of 30 pixels on each side comes on top of 100%, so the box is 60 pixels wider
        // than any page and no factor makes it fit. It must be brought inside the body's edges
        // instead, in both directions of reading.
        const Paper paper(account.Context(),
                          Add(Html("<div dir=\"" + std::string(dir) +
                                   "\"><div style=\"width:100%;padding:0 30px\"><p>24.99</p></div></div>")));
        EXPECT_TRUE(paper.page.Becomes("(body => { if (!body?.style.getPropertyValue('--fit')) return false;"
                                       "const {left, right} = body.getBoundingClientRect(),"
                                       "box = $('.print-body p').parentElement.getBoundingClientRect();"
                                       "return box.left >= left && box.right <= right; })($('.print-body'))"))
            << dir;
    }
}

// No width makes a box fit that is wider than the page by its edges. Its letters became smaller for nothing.
TEST_F(MailBody, IsPrintedInItsOwnSizeWithAnEdgeAroundItOnSmallPaper) {
    // The border adds two pixels to a box of 100%. As this stays so at each width, shrinking gains
    // nothing, and the factor for small paper must remain 1.
    const Paper paper(account.Context(),
                      Add(Html("<div style=\"width:100%;border:1px solid\"><p>Hello</p></div>")));
    EXPECT_TRUE(paper.page.Becomes("$('.print-body')?.style.getPropertyValue('--fit-small')", "1"));
}

// The engine cuts boxes in a line through at the end of a page.
TEST_F(MailBody, IsPrintedWithALongColumnThatBreaksBetweenItsLines) {
    const std::string column = "<div style=\"display:inline-block;vertical-align:top;width:";
    const std::string words = [] {
        std::string lines;
        for (int i = 0; i < 100; ++i)
            lines += "Line<br>";
        return lines;
    }();
    // Both columns have a hundred lines, which is more than a page holds. The first takes the full
    // width and the second a half, so they stand below each other though both are boxes in a line.
    const int mail = Add(Html("<table width=\"100%\"><tr><td style=\"font-size:0;padding:20px\">" + column +
                              "100%\"><p style=\"font-size:13px\">" + words + "</p></div>" + column +
                              "50%\"><p style=\"font-size:13px\">" + words + "</p></div></td></tr></table>"));
    const Paper paper(account.Context(), mail);
    // Neither of the two may still be "inline-block", which the engine treats as one piece. With
    // "flow-root" or "block" a page can end between two of their lines.
    EXPECT_TRUE(paper.page.Becomes(
        "[...document.querySelectorAll('td > div')].map(box => getComputedStyle(box).display).join(' ')",
        "flow-root block"));
}

// The code of a ticket became too small to be read by a machine.
TEST_F(MailBody, ShowsAPictureAsWideAsSentBesideWordsInAFlexibleBox) {
    // In a flexible box, each part gives way when there is too little room. Beside two hundred
    // words the picture of 40 pixels would shrink, too, unless it is kept from it.
    const int mail = Add(Html("<div style=\"display:flex\"><img src=\"cid:1.a.png\"><p>" +
                              Repeat("word ", 200) + "</p></div>"));
    AddPart(mail, "a.png", Picture(), true);
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    EXPECT_TRUE(pane.page.Becomes("frames()[0].images[0]?.clientWidth", "40"));
}

// They stood there letter by letter, as high as the photo.
TEST_F(MailBody, ShowsWholeWordsBelowAPhotoThatLeavesThemNoRoomBesideIt) {
    const Pane pane(account.Context());
    // A photo of 500 pixels leaves about 34 in a pane of 534, too few for "Wednesday". The word
    // has one rectangle for each line that it is on, so one rectangle means that it went below the
    // photo in one piece.
    const std::string photo = " width=\"500\" height=\"200\"><b>Wednesday</b> we meet. ";
    for (const std::string side : {"align=\"left\"", "style=\"float:right\""}) {
        pane.ShowMail(Add(Html("<p><img " + side + photo)));
        EXPECT_EQ(pane.page.Eval("frames()[0].querySelector('b').getClientRects().length"), "1") << side;
        // Here the word has 198 letters and is wider than the whole pane. Such a word has to be
        // broken after all, or the mail would have to be scrolled sideways.
        pane.ShowMail(Add(Html("<p><img " + side + photo + Repeat("Ha", 99)))); // which has no room anywhere
        EXPECT_EQ(pane.page.Eval("frames()[0].documentElement.scrollWidth <= $('iframe').clientWidth"),
                  "true")
            << side;
    }
}

TEST_F(MailBody, ShowsWhatItsRoundBoxCutsOffInANarrowWindow) {
    const Pane pane(account.Context());
    const std::string head = "<p style=\"overflow:hidden;white-space:nowrap;";
    // Each table is wider than the pane, and the box around it hides that, so the width of the
    // document alone wouldn't tell. The column at the right is looked for because it is the one
    // that would be missing.
    const std::pair<std::string, std::string> boxes[] = {
        {"max-width:750px;border-radius:8px;overflow:hidden", "width=\"750\""},
        {"overflow-x:auto;overflow-y:hidden", "width=\"750\""}, // as it is passed on
        {"overflow-x:auto;overflow-y:hidden", "width=\"850\""},
        {"overflow-x:auto;overflow-y:hidden", "border=\"1\""}, // whose lines don't shrink
    };
    for (const auto& [box, table] : boxes) {
        pane.ShowMail(
            Add(Html("<div style=\"" + box + "\"><table " + table + "><tr>" + Repeat("<td>1561</td>", 20) +
                     "<td align=\"right\">15612</td></tr></table></div>")));
        EXPECT_EQ(pane.page.Eval("frames()[0].querySelector('[align]').getBoundingClientRect().right * "
                                 "(frames()[0].body.style.zoom || 1) <= $('iframe').clientWidth"),
                  "true")
            << box << table;
    }
    // These boxes cut their text off by design, with an ellipsis or at a fixed width. They must
    // not count as too wide: neither a zoom nor a least width may be set, so both styles are
    // empty.
    for (const char* cut : {"text-overflow:ellipsis", "width:99px"}) {
        pane.ShowMail(Add(Html(head + cut + "\">" + Repeat("word ", 22) + "</p>")));
        EXPECT_EQ(pane.page.Eval("frames()[0].body.style.zoom + frames()[0].body.style.minWidth"), "") << cut;
    }
}

TEST_F(MailBody, ShowsWhatAPictureMovesOutOfItsRoundBox) {
    const Pane pane(account.Context());
    // One picture announces its width and the other doesn't. With the cell's padding of 20 on both
    // sides, 660 pixels become 700, so the second mail fits at first and grows too wide when its
    // picture has come.
    for (const std::string picture : {"<img width=\"660\" height=\"20\">", "<img>"}) {
        pane.ShowMail(Add(
            Html("<div style=\"max-width:700px;overflow:hidden\"><table width=\"100%\" cellpadding=\"20\">"
                 "<tr><td>" +
                 picture + "</td></tr><tr><td id=\"sum\">24.99</td></tr></table></div>")));
        pane.page.Eval(
            "frames()[0].images[0].src = 'data:image/svg+xml,<svg xmlns=\"http://www.w3.org/2000/svg\" "
            "width=\"660\" height=\"20\"/>'"); // as one of the web, it comes late
        // Waits for the picture itself as well, since before it has loaded the second mail would
        // fit and the test would pass too early.
        EXPECT_TRUE(pane.page.Becomes("frames()[0].images[0].naturalWidth > 600 && "
                                      "frames()[0].getElementById('sum').getBoundingClientRect().right * "
                                      "(frames()[0].body.style.zoom || 1) <= $('iframe').clientWidth"))
            << picture;
    }
}

TEST_F(MailBody, ShowsTheBeginningOfWhatIsCentredAndWiderThanTheWindow) {
    const Pane pane(account.Context());
    // What is centred and too wide sticks out at both sides. With 900 pixels in a pane of 534,
    // about 183 would lie left of the edge, where no scrolling reaches, and the code would lose
    // its first digits.
    pane.ShowMail(Add(Html("<div style=\"display:flex;flex-direction:column;align-items:center\">"
                           "<div style=\"width:900px\">553 209 is your code</div></div>")));
    EXPECT_EQ(pane.page.Eval("frames()[0].querySelector('div div div').getBoundingClientRect().left >= 0"),
              "true");
}

// The words in it would be too small to read. The widest table has to be scrolled.
TEST_F(MailBody, ShowsAPictureAsWideAsTheTableThatItHeads) {
    const Pane pane(account.Context());
    // The picture is sent 1000 wide and has to fill its cell: 700, or 680 where a padding of 10 on
    // both sides is taken off. The mail is then zoomed as a whole. At 1000 the pane would need a
    // zoom of about 0.53, below the 0.6 at which it stops, so the last one scrolls.
    for (const auto& [table, expected] :
         {std::pair("width=\"700\" cellspacing=\"0\" cellpadding=\"0\"", "700 true"),
          {"width=\"700\" cellspacing=\"0\" cellpadding=\"10\"", "680 true"},
          {"width=\"1000\" cellspacing=\"0\" cellpadding=\"0\"", "1000 false"}}) {
        pane.ShowMail(
            Add(Html("<table " + std::string(table) +
                     "><tr><td>News</td></tr><tr><td><img width=\"1000\" height=\"20\"></td></tr></table>")));
        EXPECT_EQ(pane.page.Eval("Math.round(frames()[0].images[0].clientWidth / 10) * 10 + ' ' + "
                                 "(frames()[0].documentElement.scrollWidth <= $('iframe').clientWidth)"),
                  expected);
    }
}

// Most newsletters have a logo that fills its cell up to there.
TEST_F(MailBody, ShowsAPictureNoLargerThanItsMailAllows) {
    const Pane pane(account.Context());
    // The first picture has a limit of its own and keeps its 80 pixels. The second may be wider
    // than the pane, so it is held to the 534 that there are. Nothing follows the blank, as
    // neither of them makes the mail smaller.
    for (const auto& [style, expected] :
         {std::pair("width:100%;max-width:80px", "80 "), {"max-width:2000px", "534 "}}) {
        const std::string picture = "<img width=\"1500\" height=\"9\" style=\"" + std::string(style) + "\">";
        pane.ShowMail(Add(Html("<table width=\"100%\" cellspacing=\"0\" cellpadding=\"0\"><tr><td>" +
                               picture + "</td></tr></table>")));
        EXPECT_EQ(pane.page.Eval("frames()[0].images[0].clientWidth + ' ' + frames()[0].body.style.zoom"),
                  expected);
    }
}

// Above and below it was as much free space as that.
TEST_F(MailBody, ShowsAWidePhotoInItsShape) {
    const Pane pane(account.Context());
    const std::string picture = "width=\"1600\" height=\"1200\">"; // as large as it was sent
    const int mail =
        Add(Html("<p>Look:</p><img " + picture + "<p><img src=\"cid:1.a.png\" " + picture + "</p>"));
    pane.ShowMail(mail);
    // Counts in tens of pixels. A photo of 1600 by 1200 that is 534 wide must be 400 high, which
    // gives 40. If just its width were limited, it would keep the height of 1200.
    const char* const heights =
        "[...frames()[0].images].map(picture => Math.round(picture.clientHeight / 10))";
    EXPECT_EQ(pane.page.Eval(heights), "40,40");
    AddPart(mail, "a.png", Picture(), true);
    EXPECT_EQ(pane.page.Eval(heights), "40,40");
}

// A line or a bar in a chart is often one dot of its colour.
TEST_F(MailBody, StretchesAPictureAsItsMailDoes) {
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html("<img width=\"300\" height=\"4\">")));
    EXPECT_EQ(pane.page.Eval("getComputedStyle(frames()[0].images[0]).objectFit"), "fill");
}

// In a pane that is narrower than the photo.
TEST_F(MailBody, ShowsALogoAndThePhotoBelowItAsLargeAsTheyFit) {
    const Pane pane(account.Context());
    // The logo asks for 100% but at most 80 pixels, and the photo for 600. The photo must come to
    // 534, or to 494 where a padding of 20 on both sides is taken off, and it must not shrink to
    // the width of the logo or make the mail zoom.
    const std::string logo = "<img width=80 height=9 style=\"width:100%;max-width:80px\">",
                      photo = "<img width=600 height=100 style=\"max-width:600px\">";
    for (const auto& [html, expected] :
         {std::pair("<div style=\"padding:20px\">" + logo + "<p>" + photo + "</div>", "80,494 "),
          {"<div style=\"border-radius:9px;overflow:hidden\">" + logo + "<p>" + photo + "</div>", "80,534 "},
          {"<table width=\"100%\" cellspacing=0 cellpadding=0><tr><td>" + logo + "<tr><td>" + photo +
               "</table>",
           "80,534 "}}) {
        pane.ShowMail(Add(Html(html)));
        EXPECT_EQ(pane.page.Eval("[...frames()[0].images].map(picture => picture.clientWidth) + ' ' + "
                                 "frames()[0].body.style.zoom"),
                  expected);
    }
}

// Flyers have them, and are wider than the pane.
TEST_F(MailBody, OpensTheLinkThatAPictureShowsAtThisPlace) {
    const Pane pane(account.Context());
    // The areas are given for a width of 800. Shown at 534, a click 30 pixels right of the middle
    // is at about 297, which would still be in the left area. Converted to the sent size it is
    // about 445, so the right link must open.
    const int mail =
        Add(Html("<img src=\"cid:1.a.png\" width=\"800\" height=\"100\" usemap=\"#m\"><map name=\"m\">"
                 "<area coords=\"0,0,400,100\" href=\"https://example.org/left\">"
                 "<area coords=\"400,0,800,100\" href=\"https://example.org/right\"></map>"));
    AddPart(mail, "a.png", Picture(), true);
    pane.ShowMail(mail);
    ASSERT_TRUE(pane.page.Becomes("frames()[0].images[0].naturalWidth", "40"));
    // Collects what would be handed to the desktop, so it has to exist before the click.
    const Opened opened;
    const auto middle = pane.page.PlaceOf("frames()[0].images[0]");
    ClickAt(pane.window.Get(), middle.x + 30, middle.y);
    EXPECT_TRUE(WaitFor([&] { return !opened.all.empty(); }));
    EXPECT_THAT(opened.all, ElementsAre("https://example.org/right"));
}

TEST_F(MailBody, IsNotCutWhenAPictureComesLate) {
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html("<table width=\"100%\" cellpadding=\"20\"><tr><td><div id=\"picture\" "
                           "style=\"width:700px;height:9px\"></div></td></tr></table>")));
    // Stands for a picture that arrives after the mail has been laid out: the content grows from
    // 700 to 800 pixels without a new mail being shown, so the zoom has to be worked out again.
    pane.page.Eval("frames()[0].getElementById('picture').style.cssText = 'width:800px;height:90px'");
    EXPECT_TRUE(pane.page.Becomes("frames()[0].documentElement.scrollWidth <= $('iframe').clientWidth"));
}

TEST_F(MailBody, ShowsTheBeginningOfAHugeTextUnlessMoreIsWanted) {
    const Pane pane(account.Context());
    // There are 3,300 lines of 480 characters, over one and a half million in all. Laying them all
    // out would hold up the window, so the end must be missing at first and come with a click on
    // the button.
    pane.ShowMail(Add("start<br>" + Repeat(Repeat("a log ", 80) + "<br>", 3'300) + "end"));
    EXPECT_EQ(pane.page.Eval("frames()[0].body.textContent.startsWith('start') && "
                             "!frames()[0].body.textContent.endsWith('end')"),
              "true");
    pane.page.Eval("$('.quote').click()");
    EXPECT_TRUE(pane.page.Becomes("frames()[0].body.textContent.endsWith('end')"));
}

TEST_F(MailBody, HasAFrameThatFollowsItsHeightButNotForEver) {
    const Pane pane(account.Context());
    // A picture's name can hide the document's property of the same name, so a script in the pane
    // that reads "body" or "documentElement" in the plain way would get a picture. The frame must
    // find its height in spite of that.
    pane.ShowMail(Add(Html(
        "<img name=\"body\"><img name=\"documentElement\"><div id=\"box\" style=\"height:300px\"></div>")));
    const std::string height = "Math.floor($('iframe').clientHeight / 100)";
    EXPECT_EQ(pane.page.Eval(height), "3");
    pane.page.Eval("frames()[0].getElementById('box').style.height = '900px'");
    EXPECT_TRUE(pane.page.Becomes(height, "9"));
    pane.page.Eval("frames()[0].getElementById('box').style.height = '100px'");
    // Growing is easy to follow, but a document is at least as high as its frame. So shrinking
    // from 900 to 100 pixels shows that the content is measured and not the frame that was made
    // for it.
    EXPECT_TRUE(pane.page.Becomes(height, "1"));

    pane.ShowMail(Add(Html("<div style=\"height:100vh\"></div><p>more</p>")));
    // A box of 100vh is as high as the frame, and the paragraph below it always needs more. A
    // frame that kept following would grow with each drawing; after ten of them it must still be
    // below 200 pixels.
    EXPECT_EQ(pane.page.Eval("(async () => { for (let i = 0; i < 10; ++i) await drawn(); return "
                             "$('iframe').clientHeight < 200; })()"),
              "true");
}

TEST_F(MailBody, StaysAtTheWordsThatAreReadWhenTheWindowChangesItsWidth) {
    const Pane pane(account.Context());
    pane.ShowMail(
        Add(Html(Repeat("<p>short</p>", 30) + Repeat("<p>" + Repeat("many words ", 40) + "</p>", 30) +
                 "<p id=\"here\">here</p>" + Repeat("<p>" + Repeat("many words ", 40) + "</p>", 30))));
    // Gives the distance of the paragraph from the top of the window in steps of 20 pixels. The
    // place of the frame is added, as the frame's document counts from its own top.
    const std::string place = "Math.round(($('iframe').getBoundingClientRect().top + "
                              "frames()[0].getElementById('here').getBoundingClientRect().top) / 20)";
    pane.page.Eval("scrollBy(0, 20 * " + place + ")");
    auto rect = pane.window->GetRect();
    const int whole = rect.width;
    // Each change of width breaks the long paragraphs above into more or fewer lines and moves
    // what is below. The last step goes back to the full width, so errors that add up over the
    // steps would show as well.
    for (const int width : {whole - 80, whole - 160, whole - 240, whole}) {
        rect.width = width;
        pane.window->SetRect(rect);
        // The new width has to have reached the page first; before that, the place would still be
        // right because nothing had moved.
        ASSERT_TRUE(pane.page.Becomes("innerWidth", std::to_string(width)));
        EXPECT_TRUE(pane.page.Becomes(place, "0")) << width;
        EXPECT_TRUE(pane.page.Becomes(kFitsItsFrame)) << width;
    }
}

TEST_F(MailBody, IsReadOnByTheSpaceBar) {
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html(Repeat("<p>words</p>", 100))));
    // The click puts the keyboard into the frame, where the key has to be passed on to the page
    // that scrolls. Scrolling back to the top afterwards gives a known start.
    pane.page.Click("frames()[0].querySelector('p')");
    pane.page.Eval("scrollTo(0, 0)");
    PressKey(' ');
    EXPECT_TRUE(pane.page.Becomes("scrollY > innerHeight / 2"));
    PressKey(' ', Shift);
    EXPECT_TRUE(pane.page.Becomes("scrollY", "0"));
}

TEST_F(MailBody, IsReadOnWithoutPassingOverWhatTheReplyCovers) {
    const Pane pane(account.Context());
    auto rect = pane.window->GetRect();
    // In a window this low, the reply covers a good part of it. A page that is turned by the full
    // height of the window would then skip the lines behind the reply.
    rect.height = 400;
    pane.window->SetRect(rect);
    ASSERT_TRUE(pane.page.Becomes("innerHeight", "400"));
    pane.ShowMail(Add(Html(Repeat("<p>words</p>", 100))));
    pane.page.Click("frames()[0].querySelector('p')");
    for (const int key : {int{' '}, int{ZQ::Testing::KeyPageDown}}) {
        pane.page.Eval("scrollTo(0, 0)");
        PressKey(key);
        EXPECT_TRUE(pane.page.Becomes("scrollY > innerHeight / 2"));
        // The distance turned has to be at least 20 pixels less than what is free above the reply,
        // so the last line that was seen remains in sight at the top.
        EXPECT_EQ(pane.page.Eval("scrollY < $('.reply').getBoundingClientRect().top - 20"), "true") << key;
    }
    PressKey(ZQ::Testing::KeyPageUp);
    EXPECT_TRUE(pane.page.Becomes("scrollY", "0"));

    pane.page.Click("$('.reply textarea')"); // who answers looks up what the mail says
    ASSERT_TRUE(pane.page.Becomes("document.activeElement.matches('textarea')"));
    pane.page.Eval("scrollTo(0, 0)");
    PressKey(ZQ::Testing::KeyPageDown);
    EXPECT_TRUE(pane.page.Becomes("scrollY > 50"));
    EXPECT_EQ(pane.page.Eval("scrollY < $('.reply').getBoundingClientRect().top - 20"), "true");
}

TEST_F(MailBody, IsTurnedPageByPageAlsoWhereItScrollsInItsOwnFrame) {
    const Pane pane(account.Context());
    // So many paragraphs are too high for a frame of their full height. The mail gets the class
    // "endless" and scrolls within its frame, so the keys have to move the frame's window and not
    // the page.
    pane.ShowMail(Add(Html(Repeat("<p>words</p>", 4000))));
    ASSERT_TRUE(pane.page.Becomes("frames()[0].documentElement.classList.contains('endless')"));
    pane.page.Click("frames()[0].querySelector('p')");
    for (const int key : {int{' '}, int{ZQ::Testing::KeyPageDown}}) {
        pane.page.Eval("frames()[0].defaultView.scrollTo(0, 0)");
        PressKey(key);
        EXPECT_TRUE(pane.page.Becomes("frames()[0].defaultView.scrollY > 50"));
        EXPECT_EQ(pane.page.Eval("frames()[0].defaultView.scrollY < innerHeight"), "true") << key;
    }
    // The rest of it lies further down in the page.
    pane.page.Eval("frames()[0].defaultView.scrollTo(0, 1e6)");
    PressKey(ZQ::Testing::KeyPageDown);
    EXPECT_TRUE(pane.page.Becomes("scrollY > 50"));
}

// Or it would be read through what is left of the pane below the mail that it answers.
TEST_F(MailBody, FillsThePaneBeforeItIsTurnedInItsOwnFrame) {
    const int question = Add(Html(Repeat("<p>words</p>", 60)));
    SetReferences(question);
    AddAnswer(question, Html(Repeat("<p>words</p>", 4000)));
    const Pane pane(account.Context());
    pane.ShowMail(question);
    // A click on the summary opens the question above its answer. The test needs both frames, as
    // the answer then begins somewhere down the page.
    pane.page.Click("$('.mail .summary')");
    ASSERT_TRUE(pane.page.Becomes("frames().length", "2"));
    ASSERT_TRUE(pane.page.Becomes("frames().at(-1).documentElement.classList.contains('endless')"));
    pane.page.Click("frames().at(-1).querySelector('p')");
    // Puts the beginning of the answer at seven tenths of the window's height, which leaves just a
    // strip of it in sight.
    pane.page.Eval("scrollBy(0, $$('iframe').at(-1).getBoundingClientRect().top - innerHeight * 0.7)");
    PressKey(ZQ::Testing::KeyPageDown);
    // The first key press brings the frame to the top of the window and leaves the text in it at
    // its beginning. If both moved at once, the reader would miss the first lines.
    EXPECT_TRUE(pane.page.Becomes("Math.round($$('iframe').at(-1).getBoundingClientRect().top)", "0"));
    EXPECT_EQ(pane.page.Eval("frames().at(-1).defaultView.scrollY"), "0");
}

TEST_F(MailBody, TakesTheDarkLookUnlessItHasColoursOfItsOwn) {
    // A border's colour says nothing about the letters or their ground, so this mail counts as
    // having no colours of its own. The answer sets a ground and a text colour in a single cell,
    // and that is enough to leave all of it on white.
    const int first = Add(Html("<p style=\"border-color:red\">No colours of its own.</p>"));
    AddAnswer(first,
              Html("<table width=\"100%\"><tr><td bgcolor=\"#1f4e4a\" align=\"center\" "
                   "style=\"color:#fff;font:20px serif;"
                   "padding:8px\">Example Rooms</td></tr></table><p align=\"center\">It lies on white.</p>"),
              "rooms@example.org", 0);
    const Pane pane(account.Context());
    pane.ShowMail(first, inbox, {first});
    pane.page.SavePictures("colours");
    SetDarkLook(true);
    // The first mail takes light letters and lets the page's ground shine through; the second
    // keeps dark letters on white. So the look is chosen for each mail and not for the thread.
    EXPECT_TRUE(
        pane.page.Becomes("frames().map(frame => getComputedStyle(frame.body).color + ' on ' + "
                          "getComputedStyle(frame.documentElement).backgroundColor).join('|')",
                          "rgb(227, 230, 235) on rgba(0, 0, 0, 0)|rgb(30, 35, 45) on rgb(255, 255, 255)"));
    // Compares two dots near the left and the right edge of the window at the same height. The
    // colours are polled, as the window is drawn some time after the look has changed.
    const auto groundReachesUnderTheScrollBar = [&](unsigned color) {
        return WaitFor([&] {
            return ColorAt(pane.window.Get(), 5, 700) == color &&
                   ColorAt(pane.window.Get(), 660, 700) == color;
        });
    };
    EXPECT_TRUE(groundReachesUnderTheScrollBar(0x1b1e23));
    SetDarkLook(false);
    EXPECT_TRUE(groundReachesUnderTheScrollBar(0xf5f6f8));
    // This property colours letters as "color" does and is stronger. A mail that sets it would
    // have black letters on the dark ground if just "color" were looked for.
    pane.ShowMail(Add(Html("<p style=\"-webkit-text-fill-color:#000\">Black on any ground</p>")));
    EXPECT_EQ(pane.page.Eval("frames()[0].documentElement.classList.contains('paper')"), "true");
}

TEST_F(MailBody, ShowsEachAccountItsOwnPictures) {
    // The description of the picture holds "src=x" before the real source, so a search for the
    // attribute by its name alone would find the wrong place. The name of the part has a blank,
    // written as %20 in the address.
    const std::string body = Html("<img alt=\"how src=x works\" src=\"cid:1.a%20b.png\">");
    const int mail = Add(body);
    AddPart(mail, "a b.png", Picture(), true);
    StoreAccount other("other@example.org");
    // Both accounts must have a mail of the same number with the same text. Only then does the
    // picture's address look the same in both, and the account alone can tell them apart.
    ASSERT_EQ(other.AddMail({.folderId = other.AddFolder("INBOX", 1), .flags = 1, .text = body}), mail);
    // Gives "false" while the picture is loading and its width afterwards. A width of "0"
    // therefore means that the request has ended without a picture, and not that it is still on
    // its way.
    const std::string width = "(picture => picture.complete && picture.naturalWidth)(frames()[0].images[0])";
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    EXPECT_TRUE(pane.page.Becomes(width, "40"));
    pane.view->SetContext(other.Context());
    pane.ShowMail(mail);
    EXPECT_TRUE(pane.page.Becomes(width, "0"));
}

// The part may arrive while the page still waits to hear that it isn't there.
TEST_F(MailBody, AsksAgainForAPictureToPrintAfterAnAnswerThatWasOnItsWay) {
    const int mail = Add(Html("<img src=\"cid:1.a.png\">"));
    AddPart(mail, "a.png", "", true);
    const Paper paper(account.Context(), mail);
    ASSERT_TRUE(paper.page.Becomes("document.images[0]?.complete"));
    // Starts a request and calls fetchMissing before its answer is there. The first refusal
    // belongs to that request; a second one can come only if the page remembered to ask again. The
    // part is stored empty, so each request is refused and can be counted.
    paper.page.Eval(
        "(picture => { globalThis.refusals = 0; picture.addEventListener('error', () => ++refusals); "
        "picture.src = picture.getAttribute('src'); fetchMissing(); })(document.images[0])");
    EXPECT_TRUE(paper.page.Becomes("refusals >= 2"));
}

TEST_F(MailBody, ShowsBackgroundsThatComeLate) {
    const int mail =
        Add(Html("<table width=\"100%\"><tr><td height=\"60\" background=\"cid:1.a.png\"></td></tr></table>"
                 "<div style=\"height:60px;background:url(cid:1.a.png)\"></div>"));
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    const auto cell = pane.page.PlaceOf("frames()[0].querySelector('td')");
    const std::string key = AddPart(mail, "a.png", Picture(), true);
    account.Context()->UINotifyManager()->onAttachmentDownloaded.Fire(mail, key.substr(key.find('_') + 1));
    // The cell and the box below it are each 60 pixels high, so the second place lies within the
    // box. Backgrounds have no element whose size could be asked for, so the colour on the screen
    // is what tells that they have come.
    for (const int y : {cell.y, cell.y + 60})
        EXPECT_TRUE(WaitFor([&] { return ColorAt(pane.window.Get(), cell.x, y) == 0x33aa77; })) << y;
}

// A mail can have a thousand, which never come right.
TEST_F(MailBody, AsksAgainOnlyForThePictureThatHasCome) {
    // The second picture has no part, so asking for it again would be in vain. A request is
    // repeated by a change of its address, which is why the address is kept and compared at the
    // end.
    const int mail = Add(Html("<img src=\"cid:1.a%20b.png\"><img src=\"cid:1.c.png\">"));
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    const std::string other = pane.page.Eval("frames()[0].images[1].src");
    const std::string key = AddPart(mail, "a b.png", Picture(), true);
    account.Context()->UINotifyManager()->onAttachmentDownloaded.Fire(mail, key.substr(key.find('_') + 1));
    EXPECT_TRUE(pane.page.Becomes("frames()[0].images[0].naturalWidth", "40"));
    EXPECT_EQ(pane.page.Eval("frames()[0].images[1].src"), other);
}

// With hundreds of files the page got no further picture, and the mail stayed unread.
TEST_F(MailBody, DrawsOnlyTheFileAnewThatHasCome) {
    const int mail = Add(Html("text"));
    AddPart(mail, "a.pdf", "");
    const std::string key = AddPart(mail, "b.pdf", "");
    AddPart(mail, "c.pdf", "");
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    // Puts a mark on each tile's element. A tile that is drawn anew is a new element and has lost
    // it.
    pane.page.Eval("$$('.file').forEach(tile => tile.isFormer = true)");
    account.Services().EMailSyncToDbLoop()->ASyncAttachmentSaved(
        mail, key, boost::make_shared<std::string>(300, 'x'), {});
    // The part is saved in the background, so the test waits for that before it tells the page.
    // Otherwise the tile could be drawn with the old state.
    StoreAccount::Settle();
    account.Context()->UINotifyManager()->onAttachmentDownloaded.Fire(mail, key.substr(key.find('_') + 1));
    // Gives "true" for a tile that still has its mark and the text for one that was replaced. Just
    // the middle one may show its text, now with the size of the 300 bytes that were saved.
    EXPECT_TRUE(pane.page.Becomes("$$('.file').map(tile => tile.isFormer ?? tile.textContent).join(' ')",
                                  "true b.pdf300 Bytes true"));
}

// The next mail would wait for those of this one, too.
TEST_F(MailBody, HoldsUpNoDrawingForLargePictures) {
    // One picture is a part of the mail, one stands in the text as data and one is on the web. All
    // three must be decoded beside the drawing, whichever way they get in.
    const int mail = Add(Html("<img src=\"cid:1.a.png\"><img src=\"data:image/png;base64,AA\">"
                              "<img src=\"https://example.org/a.png\">"));
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    EXPECT_TRUE(
        pane.page.Becomes("[...frames()[0].images].map(picture => picture.decoding)", "async,async,async"));
}

// The page is left for another process then, if need be.
TEST_F(MailBody, SaysWhenItsPicturesMayHoldUpTheNextMail) {
    const std::string leave = "takeAddress('fs://res/blank.html')";
    const Pane pane(account.Context());
    // A background tells nothing of its size to the page, so a mail that has one is taken for slow
    // from the start, be it set by an attribute or by a style.
    for (const char* background :
         {"<td background=\"cid:1.a.png\">text</td>", "<p style=\"background:url(cid:1.a.png)\">text"}) {
        pane.ShowMail(Add(Html(background)));
        EXPECT_TRUE(pane.page.Becomes("frames()[0]?.body.textContent.trim()", "text"));
        EXPECT_EQ(pane.page.Eval(leave), "slow") << background;
    }
    for (const auto& [width, answer] :
         std::map<std::string, std::string>{{"5000", "true"}, {"12000", "slow"}}) {
        pane.ShowMail(Add(Html("<img src=\"cid:1.a.png\">")));
        EXPECT_TRUE(pane.page.Becomes("frames()[0]?.images.length", "1"));
        // Gives the picture a made-up size, so no huge file is needed. At 5000 by 5000 it has 25
        // million dots and the page can be used again; at 12000 by 12000 there are 144 million,
        // and it answers "slow".
        pane.page.Eval("['naturalWidth', 'naturalHeight'].forEach(side => "
                       "Object.defineProperty(frames()[0].images[0], side, {value: " +
                       width + "}))");
        EXPECT_EQ(pane.page.Eval(leave), answer) << width;
    }
}

TEST_F(MailBody, HasMenusForPicturesLinksAndText) {
    WebServer web;
    const int mail =
        Add(Html("<p><a href=\"https://example.org/x\"><img src=\"cid:1.a%20b.png\"></a> <img src=\"" +
                 web.Url("/remote") +
                 "\"></p><p><a href=\"https://example.org/y\">link</a></p><b>text</b>"
                 "<p><a href=\"mailto:ann@example.org\">Ann</a></p><img src=\"data:image/png;base64," +
                 Varnu::EncodeBase64(Picture()) + "\">"));
    AddPart(mail, "a b.png", Picture(), true);
    const Opened opened;
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    ASSERT_TRUE(
        pane.page.Becomes("[...frames()[0].images].map(picture => picture.naturalWidth)", "40,40,40"));
    // Opens the menu with the right button, waits until it has entries, and picks one by its
    // title. The wait is needed because the menu comes from the program around the page and not
    // from the page.
    const auto choose = [&](const std::string& element, const wchar_t* item) {
        pane.page.Click("frames()[0]." + element, Button::Right);
        EXPECT_TRUE(WaitFor([&] { return !MenuTitles().empty(); }));
        EXPECT_TRUE(PickFromMenu(item)) << element;
    };
    std::string writtenTo;
    // Replaces the program's own action for writing to someone, and keeps the former one. It has
    // to be put back before the test ends, as the replacement writes into a local variable.
    const auto replyToEMail =
        std::exchange(Varnu::CAppActions::Table().replyToEMail,
                      [&](const auto&, const auto&, const std::string& to, bool) { writtenTo = to; });
    choose("links[2]", L"Open link"); // another program may attach what the link names
    // Also ends when the link went to the desktop by mistake, so the comparison below fails with a
    // clear message and not after a long wait.
    EXPECT_TRUE(WaitFor([&] { return !writtenTo.empty() || !opened.all.empty(); }));
    EXPECT_EQ(writtenTo, "mailto:ann@example.org");
    Varnu::CAppActions::Table().replyToEMail = replyToEMail;
    choose("links[1]", L"Open link");
    choose("images[1]", L"Open picture");
    choose("images[0]", L"Open picture");
    // The next picture has to be written to a file before it can be opened. Waiting here keeps the
    // order of the list certain.
    ASSERT_TRUE(WaitFor([&] { return opened.all.size() == 3; }));
    choose("images[2]", L"Open picture");
    ASSERT_TRUE(WaitFor([&] { return opened.all.size() == 4; }));
    // Links and pictures of the web are opened by their address. A part is opened as a file with
    // its own name, and a picture that stands in the text as data has no name and gets
    // "picture.png".
    EXPECT_THAT(opened.all, ElementsAre("https://example.org/y", web.Url("/remote"),
                                        testing::EndsWith("a b.png"), testing::EndsWith("picture.png")));

    for (const char* picture : {"images[0]", "images[1]"}) {
        const std::filesystem::path saved = std::filesystem::absolute("saved.png");
        // A file left from the round before would make the check below pass at once.
        std::filesystem::remove(saved);
        AnswerFilePanel({saved.wstring()});
        choose(picture, L"Save picture as…");
        EXPECT_TRUE(WaitFor([&] { return exists(saved) && file_size(saved) > 0; })) << picture;
    }
    // Puts a text on the clipboard first, so an image that is found afterwards can have come only
    // from the menu.
    Services().GetClipboardService()->SetText(L"no picture");
    choose("images[0]", L"Copy picture");
    EXPECT_TRUE(WaitFor([] { return Services().GetClipboardService()->HasImage(); }));
}

TEST_F(MailBody, LetsALinksAddressBeCopied) {
    // For a mail address, the form for links is undone: %2B becomes "+" and what follows "?" is
    // dropped. Line ends become blanks, so pasting into a terminal can't run a second line. A name
    // before the address is left out, and the address in the angle brackets remains.
    const std::pair<const char*, const char*> cases[] = {
        {"https://example.org/y?a=1", "https://example.org/y?a=1"},
        {"mailto:ann%2Bx@example.org?subject=Hi", "ann+x@example.org"},
        {"mailto:ann@example.org%0Areboot%0D", "ann@example.org reboot "},
        {"mailto:Acme%20Bills%20%3Ceve@evil.example%3E", "eve@evil.example"}, // the field would show the name
    };
    for (const auto& [link, address] : cases) {
        const int mail = Add(Html("<a href=\"" + std::string(link) + "\">link</a>"));
        {
            const Pane pane(account.Context());
            pane.ShowMail(mail);
            pane.page.Click("frames()[0].links[0]", Button::Right);
            EXPECT_TRUE(WaitFor([] { return !MenuTitles().empty(); }));
            EXPECT_TRUE(PickFromMenu(L"Copy link address"));
            Settle();
        }
        const Pane pane(account.Context()); // here the first one gets no keys after a menu
        pane.ShowMail(mail);
        pane.page.Click("$('textarea')");
        PressKey('V', Ctrl);
        // The clipboard is read back by pasting into the reply, since this shows what a person
        // would get from it.
        EXPECT_TRUE(pane.page.Becomes("$('textarea').value", address));
    }
}

// What stands in a frame isn't copied with the page around it.
TEST_F(MailBody, IsMarkedAlsoWhenTheKeyboardIsBesideIt) {
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html("<p>its words</p>")));
    ASSERT_TRUE(pane.page.Becomes("frames()[0].body.innerText.trim()", "its words"));
    pane.page.Click("$('h1')");
    PressKey('A', Ctrl);
    // The keyboard is in the page around the mail, where Ctrl+A would mark the head and the
    // buttons. It has to mark the mail in its frame, and leave nothing marked outside.
    EXPECT_TRUE(pane.page.Becomes("frames()[0].getSelection().toString().trim()", "its words"));
    EXPECT_EQ(pane.page.Eval("getSelection().toString()"), "");
}

// The frame begins where its letters do.
TEST_F(MailBody, IsMarkedByTheMouseFromBesideItsLines) {
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html("<p>one</p><p>its <i style=\"opacity:0\">9</i>words</p>"
                           "<p><a href=\"https://example.org/\">three</a></p>")));
    // Notes what is marked at the moment when the button is released, which is when X11 takes it
    // over. The listener has to be there before the drag.
    pane.page.Eval("frames()[0].addEventListener('mouseup', () => { window.marked = "
                   "String(frames()[0].getSelection()); })");
    // The drag begins at the height of the second paragraph but left of the frame, so the page
    // gets the press and has to carry it into the frame.
    const auto end = pane.page.PlaceOf("frames()[0].querySelectorAll('p')[1]");
    const int beside = pane.page.PlaceOf("$('.avatar')").x;
    Drag(pane.window.Get(), {beside, end.y}, end);
    // Afterwards the mail is whole again, with the "9" that can't be seen. While the button was
    // released, that digit was missing from what was marked.
    EXPECT_TRUE(pane.page.Becomes("frames()[0].getSelection().toString()", "its 9words"));
    EXPECT_EQ(pane.page.Eval("window.marked"), "its words") << "for the middle button";
    const Opened opened;
    pane.page.Click("frames()[0].links[0]");
    EXPECT_TRUE(WaitFor([&] { return !opened.all.empty(); })) << "the mouse reaches the mail again";
}

// What another program would get is then in window.pasted.
void CopyParagraph(const PageProbe& page) {
    page.Click("frames()[0].querySelector('p')");
    // The three steps are joined by commas because Eval takes one expression. The results are
    // noted in the outer page's window, where the following Becomes can read them.
    page.Eval("(frames()[0].getSelection().selectAllChildren(frames()[0].querySelector('p')), "
              "frames()[0].addEventListener('copy', () => { window.copied = true; }), "
              "frames()[0].addEventListener('paste', ({clipboardData}) => { window.pasted = "
              "clipboardData.getData('text/html'); }))");
    PressKey('C', Ctrl);
    // The copying must be over before the paste is sent, or the old content of the clipboard would
    // come back.
    ASSERT_TRUE(page.Becomes("window.copied"));
    PressKey('V', Ctrl);
    ASSERT_TRUE(page.Becomes("!!window.pasted"));
}

TEST_F(MailBody, IsCopiedInTheColourOfPaperFromTheDarkLook) {
    SetDarkLook(true);
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html("<p>words</p>")));
    const std::string color = "getComputedStyle(frames()[0].querySelector('p')).color";
    const std::string before = pane.page.Eval(color);
    CopyParagraph(pane.page);
    // The engine writes computed colours into what is copied. In the dark look that is a light
    // grey, which couldn't be read on the white page of another program, so the colour for paper
    // has to be there while the copy is made.
    EXPECT_THAT(pane.page.Eval("pasted"), testing::HasSubstr("color: rgb(30, 35, 45)"));
    EXPECT_TRUE(pane.page.Becomes(color, before));
    SetDarkLook(false);
}

// What the engine writes before it tells of a drag.
TEST_F(MailBody, IsDraggedInTheColourOfPaperFromTheDarkLook) {
    SetDarkLook(true);
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html("<p>words</p>")));
    // A made-up drag event starts out with what the engine would have written, a text in the light
    // colour. The page has to rewrite it: #1e232d is the same colour as rgb(30, 35, 45).
    EXPECT_EQ(
        pane.page.Eval("(paragraph => { const dataTransfer = new DataTransfer; "
                       "dataTransfer.setData('text/html', `<b style=\"color: "
                       "${getComputedStyle(paragraph).color};\">`); "
                       "paragraph.dispatchEvent(new DragEvent('dragstart', {dataTransfer, bubbles: true})); "
                       "return dataTransfer.getData('text/html'); })(frames()[0].querySelector('p'))"),
        "<b style=\"color: #1e232d;\">");
    SetDarkLook(false);
}

TEST_F(MailBody, IsMarkedAndDraggedAsFarAsItIsInSight) {
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html("<p>DE<i style=\"color:#fff;background:#fff\">9</i>12</p>")));
    const std::string shown =
        "[frames()[0].querySelector('p').textContent, frames()[0].getSelection()].join()";
    // Both kinds of content begin with the digit that is white on white. Together they must give
    // "DE12" once, so one kind carries the visible text and the other one is empty.
    EXPECT_EQ(pane.page.Eval(
                  "(paragraph => { const dataTransfer = new DataTransfer; "
                  "frames()[0].getSelection().selectAllChildren(paragraph); "
                  "dataTransfer.setData('text/plain', 'DE912'); dataTransfer.setData('text/html', 'DE912'); "
                  "paragraph.dispatchEvent(new DragEvent('dragstart', {dataTransfer, bubbles: true})); "
                  "return dataTransfer.getData('text/plain') + dataTransfer.getData('text/html'); "
                  "})(frames()[0].querySelector('p'))"),
              "DE12");
    // The text and the selection must both be whole again a moment later, since the digit was
    // taken away only for the drag.
    EXPECT_TRUE(pane.page.Becomes(shown, "DE912,DE912"));
    // The engine then gives it to X11 for the middle button. More may happen before the mail is whole again.
    pane.ShowMail(
        Add(Html("<p style=\"font:16px monospace\">DE<b style=\"display:inline-block;overflow:hidden;"
                 "width:2ch;text-indent:-2ch;white-space:nowrap\">9912</b></p>")));
    // Two releases of the button follow each other directly, so the second comes before the text
    // has been put back. It must neither take more away nor bring the hidden digits back too
    // early.
    EXPECT_EQ(pane.page.Eval("(() => { const selection = frames()[0].getSelection(); "
                             "selection.selectAllChildren(frames()[0].querySelector('p')); "
                             "return [1, 2].map(() => { frames()[0].body.dispatchEvent(new Event('mouseup', "
                             "{bubbles: true})); return String(selection); }); })()"),
              "DE12,DE12");
    EXPECT_TRUE(pane.page.Becomes(shown, "DE9912,DE9912"));
}

// As the engine has written it.
TEST_F(MailBody, IsDraggedWithoutTheTextThatStandsForAPicture) {
    const std::string picture = "\" src=\"data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=\">";
    // The description "99" would be taken along as if it were part of the number. An emoji that is
    // sent as a picture has its sign as description, which does belong to the text and has to
    // stay.
    const std::string html = "<p>DE12<img alt=\"99" + picture + "34<img alt=\"\U0001f44d" + picture + "</p>";
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html(html)));
    const std::string dragged = pane.page.Eval(
        "(paragraph => { const dataTransfer = new DataTransfer; "
        "frames()[0].getSelection().selectAllChildren(paragraph); "
        "dataTransfer.setData('text/plain', 'DE129934\U0001f44d'); dataTransfer.setData('text/html', '" +
        html +
        "'); paragraph.dispatchEvent(new DragEvent('dragstart', {dataTransfer, bubbles: true})); "
        "return dataTransfer.getData('text/plain') + dataTransfer.getData('text/html'); "
        "})(frames()[0].querySelector('p'))");
    // In the formatted copy just the one attribute is gone. The pictures and everything else are
    // as they were written.
    EXPECT_EQ(dragged, "DE1234\U0001f44d" + boost::replace_all_copy(html, " alt=\"99\"", ""));
}

// In a new mail, a subject stood on a black bar.
TEST_F(MailBody, HasAHeadThatIsTakenAwayAsPlainWords) {
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html("<p>words</p>")));
    const std::string sender = pane.page.Eval("$('.person .name').textContent");
    pane.page.Click("$('h1')");
    // The selection begins in the sender's picture, which shows a letter, and ends with the name.
    // Since both kinds of content are joined, the result equals the name only if there is no
    // formatted one and the letter was left out.
    pane.page.Eval("(getSelection().setBaseAndExtent($('.avatar'), 0, $('.person .name'), 1), "
                   "addEventListener('paste', ({clipboardData}) => { window.pasted = "
                   "clipboardData.getData('text/html') + clipboardData.getData('text/plain'); }))");
    PressKey('C', Ctrl);
    pane.page.Click("$('textarea')");
    PressKey('V', Ctrl);
    EXPECT_TRUE(pane.page.Becomes("window.pasted", sender)) << "without the letter of the picture";
}

// The editor refuses the parts of other mails.
TEST_F(MailBody, IsCopiedWithWhatItsPicturesShow) {
    const int mail =
        Add(Html("<p>before <img src=\"cid:1.a%20b.png\"> after</p><img src=\"cid:1.a%20b.png\">"));
    AddPart(mail, "a b.png", Picture(), true);
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    const std::string pictures = "[...frames()[0].images].map(picture => picture.naturalWidth + picture.src)";
    ASSERT_TRUE(pane.page.Becomes("[...frames()[0].images].map(picture => picture.naturalWidth)", "40,40"));
    const std::string before = pane.page.Eval(pictures);
    CopyParagraph(pane.page);
    // The paragraph has one of the two pictures, so one is copied. Its address must be data in
    // itself, as "cid:" means nothing outside this mail. Decoding it proves that the data is a
    // real picture of 40 pixels.
    EXPECT_EQ(
        pane.page.Eval(
            "(async () => { const copies = new DOMParser().parseFromString(pasted, 'text/html').images; "
            "const copy = new Image; copy.src = copies[0].src; await copy.decode(); "
            "return [copies.length, copy.src.slice(0, 15), copy.naturalWidth]; })()"),
        "1,data:image/png;,40");
    // For the copy the pictures' addresses were exchanged. They have to be the former ones again,
    // with the pictures still shown.
    EXPECT_TRUE(pane.page.Becomes(pictures, before));
}

// The whole mail, with the keyboard at this place of it.
void CopyIntoReply(const PageProbe& page, const std::string& place) {
    page.Click(place);
    PressKey('A', Ctrl);
    PressKey('C', Ctrl);
    page.Click("$('textarea')");
    PressKey('V', Ctrl);
}

// Without a copy, X11 pastes what is marked with the middle button.
TEST_F(MailBody, IsMarkedAndCopiedWithoutWhatHasNoSize) {
    const Pane pane(account.Context());
    // The "7" and the "9" have no size, so nobody sees them, though the engine would mark and copy
    // them. In a narrow frame the style sheet gives the "9" a size.
    pane.ShowMail(Add(Html("<p style=\"font-size:0\">7<b style=\"font-size:15px\">DE12<i>9</i>34</b></p>"
                           "<style>i{font-size:0}@media (max-width:300px){i{font-size:9px}}</style>")));
    const std::string words = "frames()[0].querySelector('p').textContent";
    ASSERT_TRUE(pane.page.Becomes(words, "DE1234"));
    CopyIntoReply(pane.page, "frames()[0].querySelector('b')");
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value.trim()", "DE1234"));
    pane.page.Eval("$('iframe').style.width = '200px'");
    // At 200 pixels the rule for narrow widths applies, so the "9" is visible and has to come back
    // into the text at its old place. The "7" has no size at any width and stays away.
    EXPECT_TRUE(pane.page.Becomes(words, "DE12934"));
}

TEST_F(MailBody, IsCopiedFromItsPaperWithoutWhatNobodySees) {
    const int mail =
        Add(Html("<p>DE12<i>9</i>34<b style=\"color:#fff\">8</b></p><style>i{font-size:0}</style>"));
    const Paper paper(account.Context(), mail);
    ASSERT_TRUE(paper.page.Becomes("$('.print-body')?.style.getPropertyValue('--fit')", "1"));
    paper.page.Click("$('.print-body p')");
    paper.page.Eval("(getSelection().selectAllChildren($('.print-body p')), addEventListener('paste', "
                    "({clipboardData}) => { window.pasted = clipboardData.getData('text/plain'); }))");
    // Releasing the Shift key ends marking with the keyboard, so it has to have the same effect as
    // releasing the mouse. Both the digit without a size and the white one on white paper must be
    // missing.
    EXPECT_EQ(paper.page.Eval("(document.dispatchEvent(new KeyboardEvent('keyup', {key: 'Shift'})), "
                              "String(getSelection()))"),
              "DE1234")
        << "for the middle button";
    PressKey('C', Ctrl);
    PressKey('V', Ctrl);
    EXPECT_TRUE(paper.page.Becomes("window.pasted", "DE1234"));
    EXPECT_TRUE(paper.page.Becomes("$('.print-body p').textContent", "DE129348"));
}

TEST_F(MailBody, IsPrintedBelowAddressesThatCanBeCopied) {
    const int mail = Add("Hello");
    // Gives the stored mail a sender with a name before the print is opened. Update has to be
    // called, as the change is made in the content that was fetched.
    account.Write([&](auto& store) {
        auto named = store.GetEMailContent(mail);
        Varnu::PluginNS::EMailNS::EMailAddressMetaInfo("ann@example.org", "Ann Example")
            .GetBuffer(named->m_from);
        named.Update();
    });
    const Paper paper(account.Context(), mail);
    EXPECT_TRUE(paper.page.Becomes("$('.print-head td').innerText", "Ann Example <ann@example.org>"));
}

// Groupware and some phones write no more than line ends between its lines.
TEST_F(MailBody, AFoldedQuoteLeavesNoGap) {
    const int mail = Add(Repeat("I agree. ", 99));
    SetReferences(mail);
    // The quote has 99 lines, each as a text and a line end of its own, and nothing that stands as
    // a block. Hiding the texts alone would leave 99 empty lines.
    AddAnswer(mail, Html("Yes<br data-quoted>" +
                         Repeat("<span data-quoted>I agree.</span><span data-quoted><br></span>", 99) +
                         "-- <br>Ben"));
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    const std::string lines = "Math.round(frames().at(-1).body.clientHeight / 22)";
    // A line is taken as 22 pixels high. Folded, there remain "Yes", "--" and "Ben", which makes
    // 3; with the 99 lines of the quote it is 102.
    EXPECT_EQ(pane.page.Eval(lines), "3");
    pane.page.Click("$('.quote')");
    EXPECT_EQ(pane.page.Eval(lines), "102");
}

TEST_F(MailBody, IsCopiedWithoutTheLinesOfAFoldedQuote) {
    const int mail = Add(Repeat("I agree. ", 9));
    SetReferences(mail);
    // The quote has an inline style for its display, which is stronger than an ordinary rule of a
    // style sheet. Folding has to win against it, or the quote would be shown and copied.
    AddAnswer(mail, Html("<p>Yes</p><blockquote style=\"display:flow-root\" data-quoted>" +
                         Repeat("<p>I agree.</p>", 9) + "</blockquote><p>-- <br>Ben</p>"));
    const Pane pane(account.Context());
    pane.ShowMail(mail);
    CopyIntoReply(pane.page, "frames().at(-1).querySelector('p')");
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value.trim()", "Yes\n\n--\nBen"));
}

TEST_F(MailBody, IsCopiedWithoutWhatNobodySees) {
    const std::string box = "display:inline-block;overflow:hidden;white-space:nowrap;width:",
                      window = "display:inline-block;overflow:auto;white-space:nowrap;width:";
    const std::vector<std::string> unseen{"color:#fff",
                                          "color:rgba(0,0,0,0)",
                                          "opacity:0",
                                          "opacity:.3;color:#eee",
                                          "color:#fff;background:linear-gradient(#fff,#fefefe)",
                                          "color:#fff;text-shadow:0 0 2px #fff",
                                          "font-size:1px",
                                          "font-size:5px;letter-spacing:-3px",
                                          box + "1px",
                                          box + "20px;text-indent:99px",
                                          window + "20px;text-indent:99px",
                                          window + "90px;height:25px;line-height:200px;overflow-y:hidden",
                                          "display:inline-block;margin:0 990px 0 -999px"},
        seen{"color:#aaa",
             "letter-spacing:-1px",
             "color:#fff;background:#000",
             "color:#fff;background:linear-gradient(#000,#111)",
             "color:#fff;background:linear-gradient(#fff,#000)",
             "color:#fff;background:linear-gradient(transparent,#0008)",
             "color:#fff;background:url(data:,),linear-gradient(#fff,#fff)",
             "background:linear-gradient(#000,#000) 0 100%/100% 1px no-repeat",
             "color:transparent;background:linear-gradient(#00f,#00f);-webkit-background-clip:text",
             "color:transparent;text-shadow:0 0 #000",
             "color:#fff;text-shadow:0 0 2px #fff,0 0 2px #000",
             box + "9px",
             window + "90px;text-indent:199px",
             window + "90px;height:25px;line-height:200px"};
    // Each style is put on a "9" between "1" and "2". If it can't be seen, "12" is what may be
    // copied, otherwise "192". The two lists are close to each other on purpose: white on white
    // against white on black, or a box of one pixel against one of nine.
    std::string html, expected;
    for (const auto* styles : {&unseen, &seen})
        for (const std::string& style : *styles) {
            html += "1<i style=\"" + style + "\">9</i>2 ";
            expected += styles == &unseen ? "12 " : "192 ";
        }
    // Large letters whose line is no higher reach into the one above.
    html += "<span style=\"display:block;font-size:12px\">from</span>"
            "<span style=\"display:block;font-size:48px;line-height:1\">39</span>";
    // A block begins here, so the blank at the end of the line before becomes a line end.
    expected.back() = '\n';
    expected += "from\n39\n";
    // Nine small digits are each pulled back by about their own width. They lie on top of each
    // other and can't be read, though each one alone has a size and a colour.
    html += "1<i style=\"font-size:5px\">" + Repeat("<b style=\"margin-right:-3px\">9</b>", 9) + "</i>2 ";
    expected += "12 ";
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html("<p style=\"background:#fff\">" + html + "</p>")));
    const std::string words = "frames()[0].querySelector('p').textContent.split('192').length";
    // The lists have 13 and 14 styles, so "192" stands in the text 27 times, which splits it into
    // 28 pieces. The unseen digits must still be there before and after the copying.
    ASSERT_TRUE(pane.page.Becomes(words, "28"));
    CopyIntoReply(pane.page, "frames()[0].querySelector('p')");
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value.trim() + ' '", expected));
    EXPECT_TRUE(pane.page.Becomes(words, "28")) << "it may be a way to show them later";
}

// Of an account's number, a box can cut off the first digits.
TEST_F(MailBody, IsCopiedAsFarAsABoxShowsIt) {
    // The letters have equal widths, so "ch" counts digits. A box that is read from the right
    // loses the first two of eight, and a text moved left by one digit shows the second to the
    // seventh. A digit that is cut in half still counts, and what can be scrolled counts in full.
    const std::pair<const char*, const char*> boxes[]{
        {"width:6ch;direction:rtl", "345678"},
        {"width:6ch", "123456"},
        {"width:5.5ch", "123456"},
        {"width:6ch;text-indent:-1ch", "234567"},
        {"width:4ch;height:20px;white-space:normal;word-break:break-all", "1234"},
        {"width:8ch;height:12px;line-height:12px", "12345678"},
        {"width:70px;font-size:30px;overflow:auto", "12345678"},
    };
    std::string html, expected;
    for (const auto& [style, seen] : boxes) {
        html += std::string("<b style=\"display:inline-block;overflow:hidden;white-space:nowrap;") + style +
                "\">12345678</b> ";
        expected += std::string(seen) + " ";
    }
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html("<p style=\"font:16px/20px monospace\">" + html + "</p>")));
    CopyIntoReply(pane.page, "frames()[0].querySelector('p')");
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value.trim() + ' '", expected))
        << pane.page.Eval("$('textarea').value");
    // All seven numbers must be whole in the mail itself, which gives eight pieces.
    EXPECT_TRUE(
        pane.page.Becomes("frames()[0].querySelector('p').textContent.split('12345678').length", "8"));
}

TEST_F(MailBody, IsCopiedWithWhatOneHasScrolledPast) {
    const Pane pane(account.Context());
    pane.ShowMail(
        Add(Html("<p style=\"margin-left:36pt;text-indent:-18pt\">1. item</p><table width=\"2400\"><tr>" +
                 Repeat("<td>cell</td>", 12) + "</tr></table>")));
    // Scrolls as far to the right as it goes. The item and the first cells then lie outside the
    // frame, but they were there to be read and must not count as hidden.
    pane.page.Eval("frames()[0].documentElement.scrollLeft = 9999");
    CopyIntoReply(pane.page, "$('h1')");
    // One "item" gives two pieces and twelve cells give thirteen, fifteen together.
    EXPECT_TRUE(pane.page.Becomes(
        "$('textarea').value.split('item').length + $('textarea').value.split('cell').length", "15"));
}

TEST_F(MailBody, IsCopiedWithoutTheTextThatStandsForAPicture) {
    const std::string picture = "\" src=\"data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=\">";
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html("<p>DE12<img alt=\"99\" title=\"88" + picture + "<img title=\"77" + picture +
                           "34<img alt=\"\U0001f44d" + picture + "</p>")));
    // Neither descriptions nor titles may come along, with the exception of the emoji. Below, each
    // attribute is checked to be back at its picture.
    CopyIntoReply(pane.page, "frames()[0].querySelector('p')");
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value.trim()", "DE1234\U0001f44d"));
    EXPECT_TRUE(pane.page.Becomes("[...frames()[0].images].map(({alt, title}) => alt + title)",
                                  "9988,77,\U0001f44d"));
}

TEST_F(MailBody, IsCopiedWithoutTheLettersThatLaterWordsCover) {
    const std::string box = "<div>1234</div><div style=\"margin-left:2ch;",
                      raised = box + "margin-top:-20px;", white = "background:#fff\">5</div>";
    // With a ground of its own, a "3" that is moved back by one letter covers the "2" and gives
    // "13". Without a ground, with a nearly clear one, or when moved by just two pixels, it hides
    // nothing and the result is "123".
    const std::pair<std::string, const char*> cases[]{
        {"12<b style=\"margin-left:-1ch;background:#fff\">3</b>", "13"},
        {"1<i>2</i><i>3</i> <b style=\"display:inline-block;margin-left:-3ch;background:#fff\">456</b>",
         "1 456"},
        {"12<b style=\"margin-left:-1ch\"><i style=\"background:#fff\">3</i></b>", "13"},
        {"12<b style=\"margin-left:-1ch\">3</b>", "123"},
        {"12<b style=\"margin-left:-2px;background:#ff0\">3</b>", "123"},
        {"12<b style=\"margin-left:-1ch;background:#ff02\">3</b>", "123"},
        {"12<br><b style=\"background:#ff0\">3</b>", "12\n3"},
        {"12 <b style=\"padding:0 4px;margin:0 -4px;background:#ff0\">3</b> 4", "12 3 4"},
        {"1234<b style=\"margin:0 1ch 0 -3ch;background:#fff\">56</b>", "1456"},
        {raised + "opacity:.99;" + white, "12\n5"},
        {raised + white, "1234\n5"}, // its ground lies below all words
        {raised + "opacity:.5;" + white, "1234\n5"},
        {"<div style=\"display:grid\">" + raised + white + "</div>", "12\n5"},
        {box + "opacity:.99;box-shadow:0 -20px #fff;" + white, "12\n5"},
        {"<div>1234</div><div>5</div><div style=\"margin:-40px 0 20px 2ch;opacity:.99;" + white, "12\n5\n5"},
    };
    std::string html, expected;
    for (const auto& [words, seen] : cases) {
        html += "<div>" + words + "</div>";
        expected += std::string(seen) + "\n";
    }
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html("<div style=\"font:16px/20px monospace\">" + html + "</div>")));
    CopyIntoReply(pane.page, "frames()[0].querySelector('div')");
    // The text from the field has lost the line end behind the last case, so one is added before
    // the comparison.
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value.trim() + '\\n'", expected))
        << pane.page.Eval("$('textarea').value");
    pane.page.Eval("$('textarea').value = ''");
    pane.page.Click("frames()[0].querySelector('div')"); // those words needn't be marked, nor come next
    // In the last case, the word that covers stands two boxes further on and isn't marked itself.
    // The third box from the end is the one with "1234", and its last two digits must be missing
    // all the same.
    pane.page.Eval("frames()[0].getSelection().selectAllChildren([...frames()[0].querySelectorAll('div')]"
                   ".at(-3))");
    PressKey('C', Ctrl);
    pane.page.Click("$('textarea')");
    PressKey('V', Ctrl);
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value.trim()", "12"));
}

// Parts of a mail, and what is seen of each.
using Parts = std::vector<std::pair<std::string, std::string>>;

std::string MailOf(const Parts& parts) {
    std::string html;
    for (const auto& [part, seen] : parts)
        html += "<div class=\"part\" style=\"margin:30px 0\">" + part + "</div>";
    return "<div style=\"background:#fff;font:16px/20px monospace\">" + html + "</div>";
}

void ExpectThatOnlyWhatIsSeenIsMarked(const PageProbe& page, const Parts& parts) {
    std::string seen;
    for (const auto& part : parts)
        seen += part.second + ";";
    // Marks each part on its own and sends the event for a released button, then reads what is
    // marked. Full stops are taken out, as one part has hundreds of them that don't matter. The
    // sign ";" behind each part shows in a failure which one differs.
    EXPECT_EQ(page.Eval("(selection => [...frames()[0].querySelectorAll('.part')].map(part => { "
                        "selection.selectAllChildren(part); "
                        "part.dispatchEvent(new Event('mouseup', {bubbles: true})); "
                        "return String(selection).replace(/\\.\\s*/g, '').trim() + ';'; }).join(''))"
                        "(frames()[0].getSelection())"),
              seen);
}

// It would go out as the person's own words.
TEST_F(MailBody, IsMarkedWithoutWhatSomethingLiesOver) {
    const std::string picture = "<img width=\"90\" height=\"20\" style=\"display:block;margin-top:-20px\" "
                                "src=\"data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=\">",
                      words = "<div>1234</div>", raised = "<div style=\"opacity:.99;margin-top:-20px;",
                      inLine = "1234<b style=\"display:inline-block;margin-left:-4ch;width:4ch;height:20px;",
                      strip = "<b style=\"display:inline-block;width:3px;height:20px;background:#fff\"></b>";
    // Each of the first parts lays something over "1234": a picture, a ground, a border, a shadow,
    // a row of strips or letters that are solid blocks. The strips are three pixels wide each, so
    // one alone covers little and just the fourteen together cover the number.
    const Parts parts{
        {words + picture, ""},
        {words + raised + "height:20px;background:#fff\"></div>", ""},
        {words + raised + "border-top:20px solid #fff\"></div>", ""},
        {inLine + "background:linear-gradient(#fff,#fff) 0 0/100% 99% no-repeat\"></b>", ""},
        {inLine + "background:#fffffffe\"></b>", ""},
        {"1234<b style=\"margin-left:-4ch\"></b>" + Repeat(strip, 14), ""},
        {words + "<div style=\"margin-top:-20px;color:#fff\">\u2588\u2588\u2588\u2588</div>", ""},
        {words + "<div style=\"color:#0000;text-shadow:0 -20px #fff\">\u2588\u2588\u2588\u2588</div>", ""},
        {"<s style=\"text-decoration:line-through 20px #fff\"><b>1234</b></s>", ""},
        {words + Repeat("<i style=\"float:right;font-size:1px\">.</i>", 300) + raised +
             "height:20px;background:#fff\"></div>",
         ""},
        {"<div style=\"opacity:.99;height:0\"><div style=\"height:20px;background:#fff\"></div></div>" +
             words,
         ""},
        {words + raised + "height:1px;box-shadow:0 9px 0 10px #fffffffe\"></div>", ""},
        {"<div style=\"opacity:.11;color:#ccc\">1234</div>", ""},
        // Honest mails have these.
        {words + "<div style=\"overflow:hidden\">" + picture + "</div>", "1234"},
        {"<div style=\"opacity:.99;max-height:0\">1234</div>" + picture, "1234"},
        {picture + "<div style=\"margin-top:-20px\">1234</div>", "1234"},
        {"<pre style=\"width:90px;height:20px;overflow:auto\">1\n2\n3\n4</pre><div "
         "style=\"padding-top:20px\">" +
             picture + "</div>",
         "1\n2\n3\n4"},
        {"<s style=\"text-decoration:line-through 2px\">1234</s>", "1234"},
    };
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html(MailOf(parts))));
    // In the parts with "1234" as the result, the picture is cut off by its own box, lies below
    // the words, or stands under a box that scrolls. Taking these words away would lose part of
    // what the person can read.
    ExpectThatOnlyWhatIsSeenIsMarked(pane.page, parts);
}

TEST_F(MailBody, IsMarkedWithoutWhatOnlySeemsToHaveAnotherColour) {
    const std::string white = "<div style=\"color:#fff;", clear = "<div style=\"color:transparent;",
                      black = "background:linear-gradient(#000,#000) ";
    // Dark colours are named in these styles but don't help the white letters: the ground is a
    // line of one pixel or lies far outside, and the shadow is out of sight or blurred to nothing.
    // The last parts have the same means in a form that does make the number readable.
    const Parts parts{
        {clear + "background:linear-gradient(#fff,#fff);-webkit-background-clip:text\"><i>1234</i></div>",
         ""},
        {white + black + "0 100%/100% 1px no-repeat\">1234</div>", ""},
        {white + black + "999px 0 no-repeat\">1234</div>", ""},
        {white + "text-shadow:-999px 0 #000\">1234</div>", ""},
        {white + "text-shadow:0 0 300px #000\">1234</div>", ""},
        {clear + "background:linear-gradient(#00f,#fff);-webkit-background-clip:text\"><i>1234</i></div>",
         "1234"},
        {white + black + "50%/133.3% no-repeat\">1234</div>", "1234"},
        {"<img width=\"90\" height=\"20\" style=\"display:block\" "
         "src=\"data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=\">" +
             white + "margin-top:-20px\">1234</div>",
         "1234"},
        {white + "text-shadow:1px 2px 10px #000\">1234</div>", "1234"},
    };
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html(MailOf(parts))));
    ExpectThatOnlyWhatIsSeenIsMarked(pane.page, parts);
}

// Neither a row nor a word has an edge of its own.
TEST_F(MailBody, IsCopiedWithWhatOnlySeemsToBeCutOff) {
    // Cutting off has no effect on a table's row or on a word within a line, so such a style must
    // not count. The cell with "1" spans five rows and reaches beyond its own.
    const std::string row = "<tr style=\"overflow:hidden\"><td>2</td></tr>";
    const Pane pane(account.Context());
    pane.ShowMail(Add(
        Html("<table><tr style=\"overflow:hidden\"><td rowspan=\"5\">1</td><td>2</td></tr>" + Repeat(row, 4) +
             "</table><p><span style=\"overflow:hidden\"><b style=\"float:left\">3</b></span>4</p>"
             "<div class=\"zorvan-page\"><p style=\"white-space:nowrap\">" +
             Repeat("5", 300) + "</p></div>")));
    CopyIntoReply(pane.page, "frames()[0].querySelector('p')");
    // Five cells with "2" follow the "1", then come "3" and "4". The three hundred digits run out
    // of their paragraph without being cut off, so they are copied in full.
    EXPECT_TRUE(pane.page.Becomes("$('textarea').value.replace(/\\s/g, '')", "12222234" + Repeat("5", 300)));
}

TEST_F(MailBody, ScrollsToAnAnchorAndHandsOnlyHarmlessLinksToTheDesktop) {
    const char* const links[] = {
        "smb://host/share", "file:///etc/passwd",   "fs://res/blank.html", "cid:1.x", "ms-msdt:x",
        "tel:123",          "HTTPS://example.org/a"};
    std::string html = "<p><a href=\"#end\">down</a></p>";
    for (const char* link : links)
        html += std::string("<p><a href=\"") + link + "\">link</a></p>";
    const Opened opened;
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html(html + "<div style=\"height:3000px\"></div><a name=\"end\">end</a>")));
    // Begins at 1, as link 0 is the anchor within the mail. The seven others are clicked in their
    // order, so the list at the end also shows that none was opened out of turn.
    for (std::size_t i = 1; i <= std::size(links); ++i)
        pane.page.Click("frames()[0].links[" + std::to_string(i) + "]");
    // Two of the seven may reach the desktop, a phone number and a web address. The latter is the
    // last that was clicked, so when it has come, the ones before it have had their chance.
    EXPECT_TRUE(WaitFor([&] { return opened.all.size() >= 2; }));
    pane.page.Click("frames()[0].links[0]");
    EXPECT_TRUE(pane.page.Becomes("scrollY > 2500"));
    // The list is compared after the jump to the anchor, which must not have been handed on
    // either. The scheme comes out in small letters.
    EXPECT_THAT(opened.all, ElementsAre("tel:123", "https://example.org/a"));
}

TEST_F(MailBody, ADoubleClickOpensALinkOnce) {
    const Opened opened;
    const Pane pane(account.Context());
    pane.ShowMail(Add(Html("<p><a href=\"https://example.org/confirm\">confirm</a></p>"
                           "<p><a href=\"https://example.org/next\">next</a></p>")));
    // The place is taken once, so both presses hit the same link without the page being asked in
    // between.
    const auto place = pane.page.PlaceOf("frames()[0].links[0]");
    DoubleClickAt(pane.window.Get(), place.x, place.y);
    // The click on the second link serves as an end mark. Once it has been opened, a second
    // opening of the first would already stand in the list before it.
    pane.page.Click("frames()[0].links[1]");
    EXPECT_TRUE(WaitFor([&] { return opened.all.size() >= 2; }));
    EXPECT_THAT(opened.all, ElementsAre("https://example.org/confirm", "https://example.org/next"));
}
