/*
 * Loads mail texts into the editor's page, changes them by keys, clicks, an input method, the
 * clipboard or calls into the page's scripts, and compares the page's HTML with what Content()
 * gives out for sending. Keys and scripts reach the page in their own time, so a test waits with
 * Becomes() or WaitFor() before it compares; Value() runs a script and gives its result as text.
 * Undo is part of many checks: the steps taken back have to give the loaded text again. The tests
 * at the end check the base64 store and the JSON parser without a page.
 */
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/cipher/Base64.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "RichComposer/control/PictureFiles.h"
#include "platform/viewkit/Exchange.h"
#include "platform/viewkit/ScreenCapture.h"
#include "tests/Postwerk/support/FullDisk.h"
#include "tests/RichComposer/Crash.h"
#include "tests/RichComposer/Editor.h"
#include "tests/support/Patience.h"
#include "tests/support/Repeat.h"

namespace {

using namespace ZQ::Types;
using testing::AllOf;
using testing::ElementsAre;
using testing::IsEmpty;
using Varnu::FileContentHelper;
using Varnu::UI::CPictureFiles;

// The 7 in the class and in the address ties the mail to its pictures. The address is
// percent-encoded here, while Content().exists names the same part decoded, as "7.a b@x".
const std::string kQuote = R"(<blockquote type="cite"><div class="zorvan-mail zorvan-mail-7">)"
                           R"(<p>old one</p><p>old two <img src="cid:7.a%20b@x"></p></div></blockquote>)";
// The body has four children: an empty line to write on, the signature, another empty line, and
// the fold with the quote. Tests reach them by index; children[2] is the empty line right above
// the fold.
const std::string kReply = R"(<div><br></div><div class="zorvan-sig">Ann</div><div><br></div>)"
                           R"(<div class="-qZt-show-quote-placeholder"><div>Ben wrote:</div>)" +
                           kQuote + "</div>";

// Gets the bytes by way of the picture store: StoreBase64 writes a file and gives its path, which
// is then read back. Tests that use this therefore depend on the store, which
// Base64IsDecodedInWholeGroups checks by itself.
std::string PngBytes() {
    return FileContentHelper::Load(CPictureFiles::StoreBase64(kTinyPng));
}

// The bytes live only until this returns, so it counts on Decode having finished with them by
// then.
ZQ::Services::INativeImage* TinyImage() {
    const std::string bytes = PngBytes();
    return Services().GetImageService()->Decode(bytes.data(), int(bytes.size()));
}

// Collects the editor's answers in the order in which they come. A null result is noted as "none",
// so that a test can tell an answer without a text from an empty text, and both from a request
// that nobody has answered yet.
struct Answers : CBaseMiniComImplT<Answers, IRichComposerDelegate> {
    void OnGetHtml(IHandleHtmlResult* result) override {
        texts.push_back(result ? result->GetPlainText() : "none");
    }
    std::vector<std::string> texts;
};

class ContentTest : public EditorTest {
protected:
    // Besides giving a picture to paste, this serves as a marker: put there before a copy, it
    // vanishes once the copied words arrive.
    static void PutPictureOnClipboard() {
        Services().GetClipboardService()->SetImage(CMiniComPointerT(TinyImage()).Get());
    }
    // The page copies in its own time.
    static bool IsPictureReplaced() {
        // Waits for the marker picture to vanish. Without this wait, a paste that follows a copy
        // could still find the picture and insert that.
        return WaitFor([] { return !Services().GetClipboardService()->HasImage(); });
    }
    // Judges the fold by the layout: a hidden quote has no height. The text needs a blockquote,
    // else querySelector gives null and the script fails. Value() gives text, hence the comparison
    // with "0" in quotes.
    bool IsFolded() { return Value("body.querySelector('blockquote').offsetHeight") == "0"; }
};

TEST_F(ContentTest, AReplyBeginsAboveItsFoldedQuoteAndIsSentWhole) {
    Load(kReply);
    EXPECT_TRUE(IsFolded());
    // asLoaded says that the person has changed nothing yet. Folding the quote alters the page but
    // must not count as a change, or closing an untouched reply would look like losing work.
    EXPECT_TRUE(Content().asLoaded);
    // The first call leaves "ni" as an unfinished composition, the second ends it with 你好. Only
    // the committed letters may remain, in the first line above the signature.
    InputMethod(L"ni", L"");
    InputMethod(L"", L"你好");
    ASSERT_TRUE(Becomes(testing::StartsWith("<div>你好</div>")));

    const auto content = Content();
    EXPECT_FALSE(content.asLoaded);
    // What is sent gets a font around it and keeps the quote whole, although it is folded on the
    // screen. The classes and attributes that serve the editor alone have to be gone from it.
    EXPECT_THAT(content.handled,
                AllOf(testing::StartsWith("<body><div style=\"font-family"), HasSubstr(kQuote),
                      Not(HasSubstr("qZt")), Not(HasSubstr("zorvan-sig")), Not(HasSubstr("editable"))));
    // Each line of the quote gets its "> ", the blank line between two paragraphs becomes a bare
    // ">", and the last paragraph leaves one as well. The picture adds nothing to the plain text.
    EXPECT_EQ(content.plain, "你好\nAnn\n\nBen wrote:\n> old one\n>\n> old two\n>");
    EXPECT_THAT(content.exists, ElementsAre("7.a b@x"));

    // The source is what a draft would keep. Loaded again it has to give the same page, so that
    // saving and opening a draft any number of times changes nothing.
    Load(content.source);
    EXPECT_EQ(Body(), content.source);
}

TEST_F(ContentTest, AQuotedTextThatComesLaterDisturbsNothing) {
    // A mark for a quoted text that is still on its way. Its data-mail number says which text
    // belongs there: text 8 has to leave it untouched, and text 7 takes its place entirely, so
    // that the mark itself is gone.
    const std::string mark = R"(<div class="-qZt-awaited-text" data-mail="7" data-note="wait"></div>)";
    Load("<div><br></div>" + mark);
    Value("qzt_editor_take_text(8, 'of another')");
    EXPECT_THAT(Body(), HasSubstr(mark));
    Value("qzt_editor_take_text(7, '<p>old</p>')");
    EXPECT_EQ(Body(), "<div><br></div><p>old</p>");
    // The arrival of the quoted text is no change by the person.
    EXPECT_TRUE(Content().asLoaded);

    Load("<div><br></div>" + mark);
    Type(L"new words");
    ASSERT_TRUE(Becomes(HasSubstr("new words")));
    // Sent before the text has come, the mail must not show the recipient the mark.
    EXPECT_THAT(Content().handled, Not(HasSubstr("awaited")));
    Select("new");
    Value("qzt_editor_change_font_size('30px')");
    ASSERT_TRUE(Becomes(HasSubstr("30px")));
    // The text now arrives in the middle of the work: the marked word has to stay marked. The undo
    // that follows takes back the font size, which is the person's last step, and leaves the
    // arrived quote where it is.
    Value("qzt_editor_take_text(7, '<p>old</p>')");
    EXPECT_EQ(Value("getSelection().toString()"), "new");
    Value("qzt_editor_undo()");
    EXPECT_EQ(Body(), "<div>new words</div><p>old</p>");
}

// Their programs may drop the sheet, or follow its rules for small screens.
TEST_F(ContentTest, AQuotedMailKeepsItsLookWithoutItsSheet) {
    // Each row gives the mail's HTML, what follows the selector ".zorvan-mail-7 .a" in its sheet,
    // a property, and the value that class a must show. Since the second part only completes a
    // rule, it may close it and add more, as the row with the narrow screen does: 20px is narrower
    // than the window, so blue has to win. In the row with #000, black is also the default, yet it
    // must be written out, else the white of the outer box would be inherited.
    const std::tuple<const char*, const char*, const char*, const char*> mails[] = {
        {"<p class=a>x</p>", "{display:none}", "display", "none"},
        {"<p class=a style='display:none'>x</p>", "{display:block!important}", "display", "block"},
        {"<p class=a hidden>x</p>", "{display:block}", "display", "block"},
        {"<p class=a>x</p>", "{color:blue}@media (max-width:20px){.zorvan-mail-7 .a{color:red}}", "color",
         "rgb(0, 0, 255)"},
        {"<p class=a>x</p>", "{font:0/0 a}", "font-size", "0px"},
        {"<p class=a>x</p>", "{width:50%}", "width", "50%"},
        {"<div class=b><p class=a>x</p></div>", "{color:#000}.zorvan-mail-7 .b{color:#fff}", "color",
         "rgb(0, 0, 0)"},
        {"<u class=a>x</u>", "{text-decoration:none}", "text-decoration-line", "none"},
        {"<p class=a style='transition:color 1ms'>x</p>", "{color:red}", "color", "rgb(255, 0, 0)"},
        {"<p class=a>x</p>", "{background:url(cid:7.x)}", "background-image", "url(\"cid:7.x\")"},
        {"<p style='color:red'><b class=a>x</b></p>", "{color:blue}.zorvan-mail-7 p .a{color:inherit}",
         "color", "rgb(255, 0, 0)"},
    };
    for (const auto& [text, rules, property, value] : mails) {
        const std::string mail = "<div class='zorvan-mail zorvan-mail-7'>" + std::string(text) +
                                 "<style>.zorvan-mail-7 .a" + rules + "</style></div>";
        // The mail comes in by two ways, with the loaded text or later through
        // qzt_editor_take_text. Both have to move the rules from the sheet to the elements.
        for (const bool comesLater : {false, true}) {
            Load(comesLater ? R"(<div class="-qZt-awaited-text" data-mail="7"></div>)"
                            : R"(<div class="-qZt-show-quote-placeholder"><div>)" + mail + "</div></div>");
            if (comesLater)
                Value("qzt_editor_take_text(7, `" + mail + "`)");
            EXPECT_THAT(Body(), Not(HasSubstr("<style")));
            // computedStyleMap() keeps a width of 50% as it is, whereas getComputedStyle() would
            // give pixels for a shown box. That tells a width that still follows the window from
            // one that was frozen at the present size.
            EXPECT_EQ(Value("String(body.querySelector('.a').computedStyleMap().get('" +
                            std::string(property) + "'))"),
                      value)
                << mail;
        }
    }
}

TEST_F(ContentTest, AWideQuotedMailIsShownWholeAndStaysAsItIs) {
    const std::string mail =
        R"(<blockquote type="cite"><div style="overflow-x:auto;overflow-y:hidden"><div class="zorvan-mail">)"
        R"(<p>above</p><table width="1000"><tbody><tr><td>Paper</td><td>500</td></tr></tbody></table>)"
        R"(<img width="1600" src="cid:7.x"></div></div></blockquote>)";
    // Returns the wanted text once the page shows it, and else what the page shows instead, so
    // that a failed comparison names the actual zoom. The script lists the zoom of each mail to
    // one decimal, with "cut " before it where the box around the mail still has to scroll.
    const auto becomes = [&](const std::string& zooms) {
        const std::string seen =
            "[...body.querySelectorAll('.zorvan-mail')].map(mail => "
            "(mail.parentElement.scrollWidth > mail.parentElement.clientWidth ? 'cut ' : '') + "
            "Number(getComputedStyle(mail).zoom).toFixed(1)).join()";
        return WaitFor([&] { return Value(seen) == zooms; }) ? zooms : Value(seen);
    };
    Load(R"(<div class="-qZt-show-quote-placeholder">)" + mail + "</div>");
    Value("Fold.open()");
    // The table is 1000 pixels wide and gets shrunk to about 700. Were the picture of 1600 pixels
    // counted too, the zoom would be near 0.4 and the words hard to read.
    EXPECT_EQ(becomes("0.7"), "0.7") << "a picture is no reason to shrink the words";
    EXPECT_TRUE(Content().asLoaded);
    // Copying may have to undo the shrinking for a moment. Afterwards the mail must be shown as
    // small as before.
    Value("(getSelection().selectAllChildren(body), run('copy'))");
    EXPECT_EQ(becomes("0.7"), "0.7");
    // Fetches what a copy puts on the clipboard: the listener runs once, in the capturing phase,
    // and stops the event before the editor's own paste sees it. The last operand, copied, is the
    // value. The zoom and largest widths that fit the mail to this window must not travel with it.
    const std::string copied =
        "(getSelection().selectAllChildren(body), document.addEventListener('paste', event => { "
        "event.stopPropagation(); window.copied = event.clipboardData.getData('text/html'); }, "
        "{once: true, capture: true}), run('copy'), run('paste'), copied)";
    EXPECT_THAT(Value(copied), AllOf(HasSubstr("500"), Not(HasSubstr("zoom")), Not(HasSubstr("max-width"))));

    Load(mail);
    Select("above");
    Value("getSelection().collapseToEnd()");
    // The Return key parts the quote around an answer. Both halves have to be fitted, also the new
    // one, hence two zooms.
    PressKey(ZQ::Types::KeyReturn);
    EXPECT_EQ(becomes("0.7,0.7"), "0.7,0.7");

    const auto place = window->GetRect();
    // At 1200 pixels the table of 1000 fits, so the shrinking has to be taken back in both halves.
    window->SetRect({place.x, place.y, 1200, place.height});
    EXPECT_EQ(becomes("1.0,1.0"), "1.0,1.0");
}

// The engine forgot that the letter is shown smaller, and its last lines seemed to be cut off.
TEST_F(ContentTest, AWideLetterThatIsEditedForAWhileKeepsItsLastLines) {
    Load("<div class='zorvan-letter'><div style='overflow-x:auto;overflow-y:hidden'><div class='zorvan-mail'>"
         "<table width='1300'>" +
         Repeat("<tr><td>line</td></tr>", 50) + "<tr><td>last</td></tr></table></div></div></div>");
    // The zoom comes some time after loading. What follows would prove nothing if the mail were
    // not shown smaller yet.
    ASSERT_TRUE(
        WaitFor([&] { return Value("getComputedStyle(body.querySelector('.zorvan-mail')).zoom") != "1"; }));
    // Makes a garbage collection visible: the registry calls back some time after the registered
    // object, which nothing else holds, has been collected. The registry itself is kept in window,
    // as it would otherwise be collected and never call.
    Value("(window.registry = new FinalizationRegistry(() => { window.hasForgotten = true; }), "
          "registry.register({}, ''))");
    // Each round allocates 100 MB, which urges the engine to collect. Once hasForgotten is set,
    // whatever the page held too loosely is gone, and only then is the last row looked for in what
    // would be sent.
    ASSERT_TRUE(WaitFor([&] { return Value("(new Uint8Array(1e8), window.hasForgotten)") == "true"; }));
    EXPECT_EQ(Value("forSending().textContent.includes('last')"), "true");
}

// The recipient of a forwarded mail read "Pay 500", and not the condition below it, or "paying is fine"
// without the "Not" before it.
TEST_F(ContentTest, OfAQuotedMailNoWordsAreCutOffWhateverItsSenderSays) {
    // The box that scrolls a wide mail sideways hides what reaches beyond its edges, so the words
    // could be cut off by it. The mails try it by a height that is too small, by an indent to the
    // left, and by negative margins within a second such box.
    const std::string place = R"(<div style="overflow-x:auto;overflow-y:hidden"><div class="zorvan-mail">)";
    const std::string page = R"(<div class="zorvan-page" style="overflow-x:auto;overflow-y:hidden"><div>)";
    for (const std::string& mail :
         {place + "<p style='height:9px'>Pay 500<br>if Tom agrees</p></div></div>",
          place + "<p style='text-indent:-40px'>Not paying is fine</p></div></div>",
          place + page +
              "<p style='margin:0 0 -99px -40px'>Not paying is fine</p></div></div></div></div>"}) {
        Load(R"(<div class="-qZt-show-quote-placeholder">)" + mail + "</div>");
        EXPECT_TRUE(Content().asLoaded);
        // Puts a range around the words of the paragraph and compares it with each styled div
        // around: none may begin to the right of the words or end above their lower edge. The fold
        // is opened first, as hidden words have no place to measure.
        EXPECT_EQ(Value("(Fold.open(), (words => (words.selectNodeContents(body.querySelector('p')), "
                        "[...body.querySelectorAll('div[style]')].map(place => place.getBoundingClientRect())"
                        ".every(({left, bottom}) => left <= words.getBoundingClientRect().left && "
                        "bottom >= words.getBoundingClientRect().bottom)))(new Range))"),
                  "true")
            << mail;
    }
}

// Measured one by one, they would hold the window up for minutes.
TEST_F(ContentTest, AQuotedMailOfCountlessWidePicturesIsShownSoon) {
    std::string pictures;
    for (int i = 0; i < 3000; ++i)
        pictures += "<img width='1600' height='2'> ";
    Load("<blockquote type='cite'><div><div class='zorvan-mail'>" + pictures + "</div></div></blockquote>");
    EXPECT_TRUE(WaitFor([&] {
        // The last picture is narrower than its 1600 pixels once all have been fitted. WaitFor's
        // usual patience is the time limit, so a slow way fails here.
        return Value("String(body.querySelector('.zorvan-mail img:last-of-type').offsetWidth < 1600)") ==
               "true";
    }));
}

TEST_F(ContentTest, AQuotedMailsBoxesHoldWhatFloatsInThem) {
    // A box whose content floats has no height of its own. The sheet gives it one by an :after box
    // that clears the float, and as no sheet stays in the page, something else has to do the work
    // of that box.
    Load("<div class='zorvan-mail zorvan-mail-7'><div class=a><p style='float:left'>x</p></div><p>below</p>"
         "<style>.zorvan-mail-7 .a:after,.zorvan-mail-7 .a>*:after{content:'';display:table;clear:both}"
         "</style></div>");
    EXPECT_NE(Value("body.querySelector('.a').offsetHeight"), "0");
}

// Else a long table, or a stranger's mail, holds up who answers it.
TEST_F(ContentTest, AQuotedMailWhoseSheetTakesTooLongIsShownWithoutAnyOfIt) {
    // Collects how the mail looks for each speed of the clock. A set keeps equal looks once, so it
    // ends up with two entries if the sheet is applied wholly or not at all; a half-applied one
    // would add a third.
    std::set<std::string> looks;
    for (const int step : {0, 100, 120, 140, 160, 180, 200, 220, 300, 500, 1000, 4000}) { // milliseconds
        Load(R"(<div class="-qZt-show-quote-placeholder"><div class="-qZt-awaited-text" data-mail="7">)"
             "</div></div>");
        // Replaces the page's clock by one that advances by step at each reading. With 0 no time
        // ever passes; with 4000 a single reading is past any short limit; the values between let
        // the time run out at different points of the work.
        Value("performance.now = (now => () => now += " + std::to_string(step) + ")(0)");
        // One paragraph has a style of its own, top: 1px. When the sheet is given up, that must be
        // left as the only style.
        Value("qzt_editor_take_text(7, `<div class='zorvan-mail zorvan-mail-7'><p class=a>x</p><p class=a "
              "style='top: 1px'>y</p><style>.zorvan-mail-7 .a{color:red}.zorvan-mail-7 .a{width:9px}"
              ".zorvan-mail-7:after{clear:both}</style></div>`)");
        EXPECT_THAT(Body(), Not(HasSubstr("<style")));
        looks.insert(
            Value("(Fold.element ? 'folded ' : 'open ') + "
                  "[...body.querySelectorAll('.a, span')].map(({style}) => style.cssText).join('|')"));
    }
    // The first look has both rules on both paragraphs, and a span that does the work of the
    // :after box. The second is open, not folded, and shows just what the elements themselves
    // said. A std::set is sorted, so "folded" comes before "open".
    EXPECT_THAT(looks, ElementsAre("folded color: rgb(255, 0, 0); width: 9px;|top: 1px; color: rgb(255, 0, "
                                   "0); width: 9px;|display: block; clear: both;",
                                   "open |top: 1px;"));
}

TEST_F(ContentTest, AClickOpensTheQuoteAndReturnSplitsItForGood) {
    Load(kReply);
    ClickOn(".-qZt-show-quote-placeholder");
    ASSERT_TRUE(WaitFor([&] { return !IsFolded(); }));
    // Opening the quote is no change of the mail.
    EXPECT_TRUE(Content().asLoaded);

    Select("old one");
    Value("getSelection().collapseToEnd()");
    // Return behind "old one" parts the blockquote, and the answer stands between the halves
    // without "> " before it.
    PressKey(KeyReturn);
    Type(L"my answer");
    ASSERT_TRUE(Becomes(HasSubstr("my answer")));
    EXPECT_THAT(Content().plain, HasSubstr("> old one\n>\nmy answer\n> old two"));

    // Takes back the typed words only: the quote stays parted, and the caret is still between its
    // halves.
    Value("qzt_editor_undo()"); // the next answer belongs where the first one stood
    Type(L"a better one");
    ASSERT_TRUE(Becomes(HasSubstr("a better one")));
    EXPECT_THAT(Content().plain, HasSubstr("> old one\n>\na better one\n> old two"));
    // A parted quote holds an answer, so it must not be folded when the draft is opened again; the
    // answer would be out of sight.
    Load(Body());
    EXPECT_FALSE(IsFolded());
}

// As the engine marks them, from the first element to the second.
TEST_F(ContentTest, WhatIsTypedOverTheWordsOfACellStaysInIt) {
    // Each case has the ends of the selection, the texts of the three cells and the line below
    // after typing "new", and how a person comes to mark it so. In the first, the end lies at the
    // start of #title: nothing of "Brahms" is marked, so it has to survive. In the last, both
    // cells are marked: the first takes the new word, the second is emptied, and no cell vanishes.
    const std::tuple<std::string, std::string, std::string> cases[] = {
        {"'#time', 0, '#title', 0", "new|Brahms|Choir|below", "three clicks, or a mouse that came too far"},
        {"'#time', 1, '#title', 1", "17:30|new|Choir|below", "from the right, and too far"},
        {"'#who', 0, '#below', 0", "17:30|Brahms|new|below", "three clicks on the last cell"},
        {"'#title', 0, '#title', 1", "17:30|new|Choir|below", "one cell"},
        {"'#time', 0, '#title', 1", "new||Choir|below", "two cells"},
    };
    for (const auto& [marked, texts, deed] : cases) {
        SCOPED_TRACE(deed);
        Load(R"(<table><tr><td><p id="time">17:30</p></td> <td><p id="title">Brahms</p></td></tr>
             <tr><td><p id="who">Choir</p></td></tr></table><p id="below">below</p>)");
        Value("((first, start, last, end) => getSelection().setBaseAndExtent(body.querySelector(first), "
              "start, body.querySelector(last), end))(" +
              marked + ")");
        // A selection made by a script releases no mouse button, so the event that ends a marking
        // is sent by hand.
        Value("body.dispatchEvent(new MouseEvent('mouseup', {bubbles: true}))");
        Type(L"new");
        ASSERT_TRUE(Becomes(HasSubstr("new")));
        EXPECT_EQ(Value("[...body.querySelectorAll('td, #below')].map(part => part.textContent).join('|')"),
                  texts);
    }
}

// As the engine marks them: to where the next line begins.
TEST_F(ContentTest, WhatIsTypedOverALineThatThreeClicksHaveMarkedStaysInIt) {
    const std::string lines[] = {"<div>old</div><div>next</div>", "<ul><li>old</li><li>next</li></ul>",
                                 "<p>old<br>next</p>",
                                 "<h2>old</h2>\n<table><tbody><tr><td>next</td></tr></tbody></table>"};
    for (const std::string& text : lines) {
        for (const bool isComposed : {false, true}) {
            SCOPED_TRACE(text);
            Load(text);
            Select("old");
            // One step beyond the end of "old" is the start of the next line, which is where three
            // clicks leave the selection's end. Deleted literally, it would join the two lines.
            Value("getSelection().modify('extend', 'forward', 'character')");
            // The detail of a mouse event is the number of clicks.
            Value("body.dispatchEvent(new MouseEvent('mouseup', {bubbles: true, detail: 3}))");
            // A composition replaces the marked words by another path than a typed key does, so
            // both are tried.
            isComposed ? InputMethod(L"", L"new") : Type(L"new");
            ASSERT_TRUE(Becomes(HasSubstr("new")));
            // Only the three letters may differ from the loaded text; lists, line breaks, the
            // heading and the table below have to be untouched.
            EXPECT_EQ(Body(), std::string(text).replace(text.find("old"), 3, "new"));
        }
    }
}

TEST_F(ContentTest, WhatIsTypedOverLinesThatWereMarkedFromBelowStaysApart) {
    Load("<div>above</div><div>old</div><div>older</div><div>next</div>");
    // The selection runs upwards: it starts at "next" and ends at "old". Two lines are marked, and
    // "next", of which no letter is, has to remain a line of its own.
    Value("getSelection().setBaseAndExtent(body.children[3], 0, body.children[1], 0)");
    Value("body.dispatchEvent(new MouseEvent('mouseup', {bubbles: true, detail: 3}))");
    Type(L"new");
    ASSERT_TRUE(Becomes(HasSubstr("new")));
    EXPECT_EQ(Body(), "<div>above</div><div>new</div><div>next</div>");
}

TEST_F(ContentTest, WhatIsPastedOverALineThatThreeClicksHaveMarkedStaysInIt) {
    // A line that was copied whole often brings its line end along, as a br of a special class in
    // HTML or as "\n" in text. The line's end is there already, so all four must give the same
    // page.
    for (const char* copied : {"Paste.html('new')", "Paste.html('new<br class=Apple-interchange-newline>')",
                               "Paste.text('new')", "Paste.text('new\\n')"}) {
        SCOPED_TRACE(copied);
        Load("<div>above</div><div>old</div><div>next</div>");
        Select("old");
        Value("getSelection().modify('extend', 'forward', 'character')");
        Value("body.dispatchEvent(new MouseEvent('mouseup', {bubbles: true, detail: 3}))");
        Value(copied);
        EXPECT_EQ(Body(), "<div>above</div><div>new</div><div>next</div>");
    }
}

TEST_F(ContentTest, LinesThatArePastedOverAWordAreTakenBackAlone) {
    Load("<div>old</div>");
    // Offset 1 in the div is behind its text node, so the typed words continue the line.
    Value("getSelection().collapse(body.firstChild, 1)");
    Type(L" typed");
    ASSERT_TRUE(Becomes(HasSubstr("old typed")));
    Select("old");
    Value("Paste.text('one\\ntwo\\nthree')");
    ASSERT_THAT(Body(), AllOf(HasSubstr("one</div>"), HasSubstr("three typed")));
    // The lines are parted into several blocks, yet one step has to take back all of them, and no
    // more: " typed" was there before. After the redo, two steps lead past the typing as well,
    // back to the loaded text.
    Value("qzt_editor_undo()");
    EXPECT_EQ(Body(), "<div>old typed</div>");
    Value("qzt_editor_redo()");
    EXPECT_THAT(Body(), HasSubstr("three typed"));
    Value("qzt_editor_undo()");
    Value("qzt_editor_undo()");
    EXPECT_EQ(Body(), "<div>old</div>");
}

TEST_F(ContentTest, AClickOnTheFreeSpaceLeavesTheCaretInTheText) {
    // The reply ends with a fold, the other text with the signature. In both, the free space below
    // belongs to no line.
    for (const std::string& text :
         {kReply, std::string(R"(<div><br></div><div class="zorvan-sig">Ann</div>)")}) {
        Load(text);
        Type(L"Hello");
        // Marks "Hello". Were the selection kept by the click, " Ben" would replace the word; were
        // the caret put at the very end, it would land behind the signature or the quote.
        PressKey(KeyHome, Shift); // the click also ends a selection
        const auto page = window["editor"]->GetRect();
        ClickAt(window.Get(), page.x + page.width / 2, page.y + page.height - 20);
        Type(L" Ben");
        EXPECT_TRUE(Becomes(testing::StartsWith("<div>Hello Ben</div>")));
        // With Shift the click has to extend the selection as usual, so it reaches down over the
        // signature.
        ClickAt(window.Get(), page.x + page.width / 2, page.y + page.height - 20, Button::Left, Shift);
        EXPECT_TRUE(WaitFor([&] { return Value("getSelection().toString().includes('Ann')") == "true"; }));
    }
}

TEST_F(ContentTest, WhoClicksTwiceBehindALineOrOnAnEmptyOneWritesThere) {
    Load("<div>one</div><div><br></div><div>two</div><div>three</div>");
    const auto page = window["editor"]->GetRect();
    for (const int line : {0, 1, 2}) {
        // Lines are 21 pixels high and the middle of the first is at 18, so the clicks hit 18, 39
        // and 60. Each is far to the right of the words, where a double click could mark a word or
        // the line end, which the "!" would then replace.
        DoubleClickAt(window.Get(), page.x + page.width / 2, page.y + 18 + 21 * line);
        Type(L"!");
    }
    EXPECT_TRUE(Becomes("<div>one!</div><div>!</div><div>two!</div><div>three</div>"));
}

TEST_F(ContentTest, WhoClicksBesideAnItemWithFurtherPointsWritesBehindIt) {
    const auto page = window["editor"]->GetRect();
    // Each pair has the words of the outer item and what they have to be after the "!". The click
    // is at the height of the first line, so with "one<br>two" it belongs behind "one". The inner
    // list must never get the letter.
    for (const auto& [words, shown] : {std::pair("one", "one!"),
                                       {"<b>a</b> two", "<b>a</b> two!"},
                                       {"one<br>two", "one!<br>two"},
                                       {R"(a <img width="9">)", R"(a <img width="9">!)"}}) {
        Load("<ul style='margin:0'><li>" + std::string(words) + "<ul><li>inner</li></ul></li></ul>");
        ClickAt(window.Get(), page.x + page.width / 2, page.y + 18);
        Type(L"!");
        EXPECT_TRUE(Becomes(HasSubstr("<li>" + std::string(shown) + "<ul>")));
    }
}

// As lists of many web pages are.
TEST_F(ContentTest, WhoClicksBeforeOrBehindAnItemWhoseMarkerStandsInTheLineWritesThere) {
    Load("<ul style='margin:0;list-style-position:inside'><li>one<ul><li>inner</li></ul></li></ul>");
    const auto page = window["editor"]->GetRect();
    // The bullet stands within the line, so the words begin somewhere to the right of the item's
    // edge. A range around the first text node tells where; it is kept in window for the next
    // script.
    Value(
        "(window.words = document.createRange(), words.selectNode(body.querySelector('li').firstChild), 1)");
    const int start = std::stoi(Value("words.getBoundingClientRect().x"));
    // One pixel into the first letter is still nearest to its front, so the caret goes before
    // "one". The second click, far to the right, goes behind it but before the inner list.
    ClickAt(window.Get(), page.x + start + 1, page.y + 18);
    Type(L"!");
    ASSERT_TRUE(Becomes(HasSubstr("<li>!one<ul>")));
    ClickAt(window.Get(), page.x + page.width / 2, page.y + 18);
    Type(L"?");
    EXPECT_TRUE(Becomes(HasSubstr("<li>!one?<ul>")));
}

TEST_F(ContentTest, WhoClicksOnWordsOfAnItemInAShrunkQuoteWritesThere) {
    std::string lines;
    for (int i = 0; i < 9; ++i)
        lines += "words of an item<br>";
    Load("<div><div class='zorvan-mail'><table width='1400'><td><ul><li>" + lines +
         "</li></ul></table></div></div>");
    // The test is about a mail that is shown smaller, so it waits until the table of 1400 pixels
    // has been shrunk.
    ASSERT_TRUE(
        WaitFor([&] { return Value("getComputedStyle(body.querySelector('.zorvan-mail')).zoom") != "1"; }));
    const auto page = window["editor"]->GetRect();
    // Asks the engine for the caret's place at that point before the click. Text that is inserted
    // exactly at the start of a live range comes behind it, so the letter at this offset is "!"
    // afterwards only if the click put the caret at the same place.
    Value("(window.there = document.caretRangeFromPoint(42, 76), 1)");
    ClickAt(window.Get(), page.x + 42, page.y + 76);
    Type(L"!");
    ASSERT_TRUE(Becomes(HasSubstr("!")));
    EXPECT_EQ(Value("there.startContainer.data[there.startOffset]"), "!");
}

TEST_F(ContentTest, TheHomeKeyStaysOnAnEmptyLine) {
    // Pairs of a text with an empty line below "two" and the same text with "new" on that line.
    // The empty line is a block, a br between others, a list item, or a br with line ends of the
    // source around it, which the caret must not take for a line.
    const std::pair<std::string, std::string> texts[]{
        {"<div>one</div><div>two</div><div><br></div>", "<div>one</div><div>two</div><div>new</div>"},
        {"<div>one</div><div>two<br><br>three</div>", "<div>one</div><div>two<br>new<br>three</div>"},
        {"<div>one</div><ul><li>two</li><li><br></li></ul>",
         "<div>one</div><ul><li>two</li><li>new</li></ul>"},
        {"<div>one</div><div>two<br>\n<br>\nthree</div>", "<div>one</div><div>two<br>\nnew<br>\nthree</div>"},
        {"<div>one</div><ul><li>two</li></ul>\n<br>\n<div>three</div>",
         "<div>one</div><ul><li>two</li></ul>\nnew<br>\n<div>three</div>"}};
    // On an empty line there is nothing to mark, so Shift+Home must leave the caret where it is,
    // as Home does.
    for (const auto& [text, written] : texts)
        for (const int modifiers : {0, int(Shift)}) {
            Load(text);
            Select("two");
            Value("getSelection().collapseToEnd()");
            // Leads from the end of "two" onto the empty line.
            PressKey(KeyDown);
            PressKey(KeyHome, modifiers);
            Type(L"new");
            EXPECT_TRUE(Becomes(written));
        }
    Load(texts[0].first);
    // Marks from the start of "two" to the empty line at the end. Home ends the selection at that
    // line, so the typing replaces nothing.
    Value("getSelection().setBaseAndExtent(body.children[1].firstChild, 0, body.lastChild, 0)");
    PressKey(KeyHome);
    Type(L"new");
    EXPECT_TRUE(Becomes(texts[0].second)); // what was marked is still there
}

TEST_F(ContentTest, TheHomeKeyStaysBetweenTheLinesOfAQuote) {
    for (const int modifiers : {0, int(Shift)}) {
        Load("<div>top</div><blockquote type=\"cite\"><div>one</div><div>two</div></blockquote>");
        Select("one");
        Value("getSelection().collapseToEnd()");
        // Parts the quote after "one"; the caret is then on an empty line between the two
        // blockquotes.
        PressKey(KeyReturn);
        PressKey(KeyHome, modifiers);
        Type(L"new");
        // "new" has to come after the end of the first quote and before the second one begins,
        // with or without a div around it.
        EXPECT_TRUE(Becomes(testing::MatchesRegex("<div>top</div><blockquote.*one.*/blockquote>(<div>)?new.*"
                                                  "<blockquote.*two.*")));
    }
}

// Within it, the recipient's program would fold the answer away.
TEST_F(ContentTest, WhoAnswersBelowAQuoteWritesOutsideIt) {
    // A click on the free space and Ctrl+End both ask for the end of the mail, where the last text
    // belongs to the quote. Each has to offer a new line below the quote instead.
    for (const bool withMouse : {true, false}) {
        Load(kReply);
        Value("Fold.open()");
        const auto page = window["editor"]->GetRect();
        for (int i = 0; i < 2; ++i) // the second time, there is a line already
            if (withMouse)
                ClickAt(window.Get(), page.x + page.width / 2, page.y + page.height - 20);
            else
                PressKey(KeyEnd, Ctrl);
        // An empty line that was only offered is not yet a change.
        EXPECT_TRUE(Content().asLoaded);
        Type(L"Yes");
        // The answer comes after the end tag of the fold. One "Yes" line shows that going there
        // twice has made just one line.
        EXPECT_TRUE(Becomes(testing::EndsWith(kQuote + "</div><div>Yes</div>"))) << Body();
        // One step for the word and one for the line that was added for it.
        Value("qzt_editor_undo(), qzt_editor_undo()");
        EXPECT_THAT(Body(), testing::EndsWith(kQuote + "</div>"));
    }
}

// A form that was sent to be filled in, or a question that is answered on its line.
TEST_F(ContentTest, WhatIsWrittenWithinAQuoteStaysInSight) {
    Load(kReply);
    Value("Fold.open()");
    Select("old one");
    // Taking words out of a quote is not answering in it: the quote is sent as a quote and is
    // folded again when the draft is opened.
    PressKey(KeyDelete);
    ASSERT_TRUE(Becomes(Not(HasSubstr("old one"))));
    EXPECT_THAT(Content().handled, HasSubstr(R"(<blockquote type="cite">)"));
    Load(Body());
    EXPECT_TRUE(IsFolded());

    for (const bool pastes : {false, true}) {
        Load(kReply);
        Value("Fold.open()");
        Select("old one");
        Value("getSelection().collapseToEnd()");
        pastes ? PasteHtml("<b>yes</b>") : Type(L"yes");
        ASSERT_TRUE(Becomes(HasSubstr("yes")));
        // With an answer inside, the quote is sent as an indented div instead of a cited
        // blockquote, which other programs fold. The words quoted stay, no mark of the editor's
        // goes along, and no blockquote may begin before the answer.
        EXPECT_THAT(Content().handled,
                    AllOf(HasSubstr("old one"), HasSubstr(R"(<div style="margin: 1em 40px;">)"),
                          Not(HasSubstr("qzt")), Not(testing::ContainsRegex("<blockquote.*yes"))));
        Load(Body());
        // Folded, the draft would hide what the person has written.
        EXPECT_FALSE(IsFolded());
    }
}

// With tabs of another width, a friend read Alexandra's Tuesday below Monday.
TEST_F(ContentTest, AQuotedSheetKeepsItsColumns) {
    // Columns that are made by tabs are sent as a table. Alexandra's row has two tabs in a row, so
    // Monday is an empty cell and E stays in the third column, below Tue.
    Load("<p>Hi</p><blockquote type=cite><div "
         "style=\"white-space:pre-wrap\">See:<br>Name\tMon\tTue<br>Alexandra "
         "Kim\t\tE<br>Fine?</div></blockquote>");
    // The lines before and after the sheet have no tabs and stay outside the table.
    EXPECT_THAT(Content().handled, AllOf(HasSubstr("See:<br><table"), HasSubstr("<td></td><td>E</td>"),
                                         HasSubstr("</table>Fine?")));
}

// All other columns were out of sight.
TEST_F(ContentTest, WhatIsWrittenInACellOfAQuotedSheetStaysInTheWindow) {
    Load("<blockquote type=cite><div style=\"white-space:pre-wrap\">Name\tMon\tTue<br>Alexandra "
         "Kim\tEarly\tLate</div></blockquote>");
    Value("Fold.open()");
    Select("Early");
    Value("getSelection().collapseToEnd()");
    // 30 times 17 letters make about 500 in one cell. They have to wrap there; the page may not
    // become wider than the window.
    for (int i = 0; i < 30; ++i)
        Type(L" only if Bo comes");
    ASSERT_TRUE(Becomes(testing::ContainsRegex("(only if Bo comes ?){30}")));
    EXPECT_EQ(Value("document.scrollingElement.scrollWidth <= innerWidth"), "true");
}

// They would stand right below the person's own words, and in no quote.
TEST_F(ContentTest, WhatAQuotedMailHidesStaysHiddenWhereOneWritesWithinIt) {
    // Two ways in which a mail hides a sentence: a box without height, and one that is moved far
    // to the left.
    Load("<p>Hi</p><blockquote type=cite><div><div class=zorvan-mail><p>Monday?</p>"
         "<div style='height: 0; overflow: hidden'>I accept the price.</div>"
         "<div style='margin-left: -9999px'>I accept the price.</div></div></div></blockquote>");
    Value("Fold.open()");
    Select("Monday?");
    Value("getSelection().collapseToEnd()");
    Type(L" Yes");
    ASSERT_TRUE(Becomes(HasSubstr("Yes")));
    // Shows the sent HTML in the page, so that the layout can tell what a recipient would see. The
    // template literal takes it as it is as long as it holds no backquote.
    Value("body.innerHTML = `" + Content().handled + "`");
    // Each of the two boxes has to be hidden still, by its height or by its place. Adding '' turns
    // the list into "true,true".
    EXPECT_EQ(Value("[...body.querySelectorAll('.zorvan-mail > div')].map(({ clientHeight, offsetLeft }) => "
                    "clientHeight === 0 || offsetLeft < -9000) + ''"),
              "true,true")
        << Body();
}

// The engine would take minutes over the lines of a long one.
TEST_F(ContentTest, ALongQuoteIsShortenedInTime) {
    Load("<p>Hi</p><blockquote type=cite></blockquote>");
    Value("Fold.open()");
    // 20,000 lines are put in by the page's own script, behind the editor's back, as loading them
    // is not what is measured.
    Value("body.lastChild.innerHTML = '<div>first</div>' + '<div>line</div>'.repeat(20000) + "
          "'<div>last</div>'");
    const std::string whole = Value("body.textContent");
    // Each way has the action, the text that must be left, and the number of undo steps that bring
    // all back. The selection starts behind "fi" of "first" and goes to the end, so "Hi" and "fi"
    // remain, followed by what was typed or pasted. Typing counts as two steps, the deletion and
    // the letters.
    const std::tuple<std::function<void()>, const char*, int> ways[] = {
        {[] { PressKey(KeyDelete); }, "Hifi", 1},
        {[] { Type(L"nd"); }, "Hifind", 2},
        {[] { PressKey(KeyReturn); }, "Hifi", 1},
        {[this] { PasteHtml("nd"); }, "Hifind", 1}};
    for (const auto& [shorten, left, steps] : ways) {
        Value("getSelection().setBaseAndExtent(body.lastChild.firstChild.firstChild, 2, body.lastChild, "
              "body.lastChild.childNodes.length)");
        shorten();
        ASSERT_TRUE(Becomes(Not(HasSubstr("last"))));
        EXPECT_EQ(Value("body.textContent"), left);
        for (int i = 0; i < steps; ++i)
            Value("qzt_editor_undo()");
        // The texts are compared inside EXPECT_TRUE, so a failure doesn't print 20,000 lines.
        EXPECT_TRUE(Value("body.textContent") == whole);
    }
}

// The engine would move each line below the caret by itself.
TEST_F(ContentTest, ALongMailIsPartedInTime) {
    const std::string mail = "<div class=zorvan-mail></div>";
    // A quoted mail may stand in a blockquote or alone; both have to part into two when Return is
    // pressed in it.
    for (const std::string& place : {"<blockquote type=cite>" + mail + "</blockquote>", mail}) {
        Load("<p>Hi</p>" + place);
        Value("Fold.open()");
        // All 30,000 lines are siblings in one box, and nearly all of them lie below the caret, so
        // each has to change to the second half.
        Value("body.querySelector('.zorvan-mail').innerHTML = 'line<br>\\n'.repeat(30000)");
        Select("line");
        Value("getSelection().collapseToEnd()");
        const std::string whole = Value("body.innerHTML"),
                          parts = "body.querySelectorAll('.zorvan-mail').length";
        const auto start = std::chrono::steady_clock::now();
        PressKey(KeyReturn);
        ASSERT_TRUE(WaitFor([&] { return Value(parts) == "2"; }));
        // Stricter than the wait above, which would also accept a way that takes nearly all of the
        // test's patience.
        EXPECT_LT(std::chrono::steady_clock::now() - start, Patience() / 4);
        Value("qzt_editor_undo()");
        EXPECT_TRUE(Value("body.innerHTML") == whole);
    }
}

// One around all lines, which looks like none, would lead a friend from the person's words to a stranger's
// site.
TEST_F(ContentTest, WhatIsWrittenIntoAQuotedLinkIsNone) {
    // The link is black and has no line under it, so nothing on the screen shows that the words
    // within lead anywhere.
    const std::string link = "<a href='https://evil.example/' style='color: #000; text-decoration: none'>";
    Load("<p>Hi</p><blockquote type=cite>" + link + "<div>Which account?</div><div id=here><br></div></a>" +
         "<div>See " + link + "here</a></div></blockquote>");
    Value("Fold.open()");
    // An element's id is also a global name in a page, so here is the empty line within the first
    // link.
    Value("getSelection().collapse(here, 0)");
    Type(L"As always");
    ASSERT_TRUE(Becomes(HasSubstr("As always")));
    Value("body.innerHTML = `" + Content().handled + "`");
    // Of the two links, the one around the answered lines has to be gone from the sent mail, with
    // its words kept as text. The other one, around a single word, stays.
    EXPECT_EQ(Value("[...body.querySelectorAll('a')].map(link => link.textContent) + ''"), "here") << Body();
}

// Elsewhere it would go on beyond its cell, where a web spreadsheet's cuts it off.
TEST_F(ContentTest, ALongWordBreaksForTheRecipientAsItDoesHere) {
    Load("<table style='table-layout: fixed; width: 100px'><tr><td style='overflow: hidden'>"
         "alexandra_kim@university_example.org</td></tr></table>");
    // The outer div turns the breaking of long words off, as in a recipient's program that knows
    // nothing of this page's style. The sent HTML has to ask for it itself; the address would else
    // be wider than the 100 pixels of the cell.
    Value("body.innerHTML = `<div style='overflow-wrap: normal'>" + Content().handled + "</div>`");
    EXPECT_EQ(Value("(cell => cell.scrollWidth <= cell.clientWidth)(body.querySelector('td'))"), "true")
        << Body();
}

// Marked as a quote, they would be folded away by the recipient's program.
TEST_F(ContentTest, WordsThatWereCopiedFromAQuoteAreSentAsTheMailsOwn) {
    Load("<div>He asks:</div><div><br></div>" + kQuote);
    Value("getSelection().collapse(body.children[1], 0)");
    // As copied.
    PasteHtml("<blockquote type=cite style='margin: 0 0 0 1ex'><div>Who comes?</div></blockquote><br>");
    ASSERT_TRUE(Becomes(HasSubstr("Who comes?")));
    const std::string mail = Content().handled;
    // The pasted quote keeps its look but has lost type=cite: the style is its only attribute. The
    // mail that is really being answered, checked next, is still marked as cited.
    EXPECT_THAT(mail, testing::ContainsRegex("<blockquote style=\"[^\"]*\"><div>Who comes"));
    EXPECT_THAT(mail, HasSubstr(R"(<blockquote type="cite"><div class="zorvan-mail)"));
}

// In programs that know no "overflow", the answer stood beside a logo of the quoted mail.
TEST_F(ContentTest, WhatAQuotedMailHasAtItsSideEndsWithIt) {
    Load("<blockquote type=cite><div><div class=zorvan-mail><table align=left height=300><td>x</table>y</div>"
         "</div></blockquote><p>No</p>");
    // A table with align=left floats, so the quote is as high as the single line "y" beside it
    // unless something ends the float. "No" would then begin next to the table instead of 300
    // pixels further down.
    Value("body.innerHTML = `" + Content().handled + "`");
    EXPECT_EQ(Value("body.querySelector('p').offsetTop >= 300"), "true") << Body();
}

// The engine adds a line's end to each whole line that is copied.
TEST_F(ContentTest, AWholeLineThatIsMovedBringsNoEmptyOneAlong) {
    // Each row has the text before, the copied line, and the text after. The line is inserted
    // before "three", and the added line end must make neither an empty line nor an empty item.
    const std::tuple<const char*, const char*, const char*> lines[] = {
        {"<div>one</div><div>three</div>", "<div>two</div>", "<div>one</div><div>two</div><div>three</div>"},
        {"<ol><li>one</li><li>three</li></ol>", "<ol><li>two</li></ol>",
         "<ol><li>one</li><li>two</li><li>three</li></ol>"},
    };
    for (const auto& [before, line, after] : lines) {
        Load(before);
        Select("three");
        Value("getSelection().collapseToStart()");
        PasteHtml(line + std::string(R"(<br class="Apple-interchange-newline">)"));
        EXPECT_EQ(Body(), after);
    }
    Load("<ol><li>one</li></ol>");
    Select("one");
    Value("getSelection().collapseToEnd()");
    // At the end of the last item the line end could also take the caret out of the list. The "!"
    // shows that it stands behind "two".
    PasteHtml(R"(<ol><li>two</li></ol><br class="Apple-interchange-newline">)");
    Type(L"!");
    EXPECT_TRUE(Becomes("<ol><li>one</li><li>two!</li></ol>"));
}

TEST_F(ContentTest, LinesOfATerminalThatArePastedOverAWordKeepTheirColumns) {
    Load("<div>old</div>");
    Select("old");
    // Several blanks in a row, blanks at a line's start and a tab would all shrink to one blank in
    // ordinary HTML. The plain text has to give each of them back.
    Value("Paste.text('E42   -3\\n  E7\\t12')");
    Type(L"!");
    ASSERT_TRUE(Becomes(HasSubstr("!")));
    EXPECT_EQ(Content().plain, "E42   -3\n  E7\t12!");
    Value("qzt_editor_undo()");
    EXPECT_EQ(Content().plain, "E42   -3\n  E7\t12") << "it took back more than what was typed";
}

// A text file has no more than a tab between them.
TEST_F(ContentTest, PastedColumnsStandBelowEachOther) {
    Services().GetClipboardService()->SetText(L"Ann\t7\nWim\t12\nTim\t3");
    Load("<div><br></div>");
    PressKey('V', Ctrl);
    ASSERT_TRUE(Becomes(HasSubstr("Tim")));
    // Marks the word and asks where it begins. The numbers in the second column begin at the same
    // place although "Ann", "Wim" and "Tim" differ in width.
    const auto leftOf = [&](const std::string& word) {
        Select(word);
        return Value("getSelection().getRangeAt(0).getBoundingClientRect().left");
    };
    EXPECT_EQ(leftOf("7"), leftOf("12"));
    EXPECT_EQ(leftOf("7"), leftOf("3"));
}

TEST_F(ContentTest, LinesThatArePastedIntoAListBecomeItsItems) {
    // The empty line between and the line end at the close are parts of the text's form, not
    // items: two items come in, the first of them in the empty item at the caret.
    Services().GetClipboardService()->SetText(L"two\n\nthree\n");
    Load("<ol><li>one</li><li><br></li></ol>");
    Value("getSelection().collapse(body.firstChild.lastChild, 0)");
    PressKey('V', Ctrl);
    ASSERT_TRUE(Becomes(HasSubstr("three")));
    EXPECT_EQ(Body(), "<ol><li>one</li><li>two</li><li>three</li></ol>");
    // The first Return makes an empty item, the second, pressed in it, ends the list.
    PressKey(KeyReturn);
    PressKey(KeyReturn);
    Type(L"below");
    EXPECT_TRUE(Becomes("<ol><li>one</li><li>two</li><li>three</li></ol><div>below</div>"));
}

// From a web page or an office document. Parted within one item, they would be mixed up.
TEST_F(ContentTest, FormattedLinesThatArePastedIntoAnEmptyItemBecomeItems) {
    const std::string text = "<ol><li>one</li><li><br></li><li>last</li></ol>";
    Load(text);
    Value("getSelection().collapse(body.firstChild.children[1], 0)");
    // The bold tag with a normal weight is a wrapper that some editors put around all they copy.
    // It has to be looked through: the three paragraphs become three items, the br between them
    // none.
    PasteHtml("<b style='font-weight:normal'><p>two</p><br><p>three four</p></b><p>five</p>");
    Type(L"!");
    ASSERT_TRUE(Becomes(HasSubstr("five!")));
    Select("four");
    Value("getSelection().collapseToStart()");
    PressKey(KeyReturn);
    Type(L"new ");
    ASSERT_TRUE(Becomes(HasSubstr("new")));
    EXPECT_EQ(Content().plain, "1. one\n2. two\n3. three\n4. new four\n5. five!\n6. last");
    // Four steps: "new ", the Return, the "!" and the paste. The empty item that the paste filled
    // has to come back as well.
    Value("Steps.undo(), Steps.undo(), Steps.undo(), Steps.undo()");
    EXPECT_EQ(Body(), text);

    Value("getSelection().collapse(body.firstChild.children[1], 0)");
    // The paragraphs of a table stand in its cells and must not be spread over items, so the table
    // goes into the item whole.
    PasteHtml("<table><tr><td><p>a</p></td><td><p>b</p></td></tr></table>");
    EXPECT_THAT(Body(), HasSubstr("<td><p>a</p></td><td><p>b</p></td>"));
}

// Chats and wikis copy their points with further ones, or with several paragraphs.
TEST_F(ContentTest, WhatIsPartedInAnItemStaysAboveTheRestOfIt) {
    // Each case has the HTML, the plain text after Return and typing, and the one after pasting
    // two lines. What follows the caret in the item, such as a list within it or further
    // paragraphs, has to move to the new item, below its words.
    for (const auto& [text, typed, pasted] : std::initializer_list<std::array<const char*, 3>>{
             {"<ul><li><p>one two</p><ul><li>sub</li></ul></li><li>last</li></ul>",
              "- one\n\n- new two\n\n  - sub\n- last", "- one a\n\n- b two\n\n  - sub\n- last"},
             {"<ol><li><div><p>one two</p><p>three</p></div>four</li></ol>",
              "1. one\n\n2. new two\n\n   three\n\n   four", "1. one a\n\n2. b two\n\n   three\n\n   four"},
         }) {
        Load(text);
        const std::string before = Body();
        Select("two");
        Value("getSelection().collapseToStart()");
        PressKey(KeyReturn);
        Type(L"new ");
        ASSERT_TRUE(Becomes(HasSubstr("new")));
        EXPECT_EQ(Content().plain, typed);
        Value("Steps.undo(), Steps.undo()");
        EXPECT_EQ(Body(), before);

        // The line end parts the item as Return does: "a" ends the old item, and "b " goes before
        // "two" in the new one. It is one step to undo, while Return and typing were two.
        Services().GetClipboardService()->SetText(L"a\nb ");
        PressKey('V', Ctrl);
        ASSERT_TRUE(Becomes(HasSubstr("b")));
        EXPECT_EQ(Content().plain, pasted);
        Value("Steps.undo()");
        EXPECT_EQ(Body(), before);
    }
}

// Some pages have an empty line below the words of each.
TEST_F(ContentTest, TheReturnKeyEndsAListWhoseItemsHoldEmptyLines) {
    // Three forms of an empty line that a copied item may carry below its words. Taken for
    // content, it would keep the second Return from seeing an empty item, and the list would never
    // end.
    for (const std::string line : {"<br>", "<p><br></p>", "<p>&nbsp;</p>"}) {
        Load("<ul><li><p>one</p>" + line + "</li></ul>");
        Value("getSelection().collapse(body.querySelector('p'), 1)");
        PressKey(KeyReturn);
        PressKey(KeyReturn);
        Type(L"below");
        EXPECT_TRUE(Becomes(HasSubstr("</ul><div>below")));
    }
}

TEST_F(ContentTest, WhatIsPartedInAnItemStaysInSight) {
    std::string items;
    for (int i = 0; i < 40; ++i)
        items += "<li><p>one</p><p>two</p></li>";
    Load("<ul>" + items + "</ul>");
    // Puts the caret behind the last "one" that is still fully within the window. The items made
    // by the three Returns grow over the lower edge, so the page has to scroll with the caret.
    Value("getSelection().collapse([...body.querySelectorAll('p')]"
          ".findLast(line => line.getBoundingClientRect().bottom < innerHeight && line.textContent === "
          "'one'), 1)");
    for (int i = 0; i < 3; ++i)
        PressKey(KeyReturn);
    ASSERT_TRUE(WaitFor([&] { return Value("body.querySelectorAll('li').length") == "43"; }));
    EXPECT_EQ(Value("Caret.element.getBoundingClientRect().bottom <= innerHeight"), "true");
}

// Some browsers copy them so.
TEST_F(ContentTest, ItemsThatArePastedWithoutTheirListGetOne) {
    // Without a list around the caret, the items get one of their own; in an empty item they join
    // the list that is there, with its numbers. The blanks and the line end around the items must
    // not show.
    for (const auto& [before, after] : std::initializer_list<std::pair<const char*, const char*>>{
             {"<div>one</div><div class=here><br></div>", "one\n- two\n- three\nbelow"},
             {"<ol><li>one</li><li class=here><br></li></ol>", "1. one\n2. two\n3. three\nbelow"},
         }) {
        Load(before);
        Value("getSelection().collapse(body.querySelector('.here'), 0)");
        PasteHtml("<li>two </li>\n<li>three </li>");
        // The first Return begins an empty item, the second leaves the list, so that "below" has
        // no mark before it.
        PressKey(KeyReturn);
        PressKey(KeyReturn);
        Type(L"below");
        ASSERT_TRUE(Becomes(HasSubstr("below")));
        EXPECT_EQ(Content().plain, after) << Body();
    }
}

TEST_F(ContentTest, ADeletionThatReachesTheFoldOpensItInstead) {
    Load(kReply);
    // children[2] is the empty line above the fold. Delete would join it with the first line of a
    // quote that the person can't see, so the fold is opened and nothing is deleted.
    Value("getSelection().collapse(body.children[2], 0)");
    PressKey(KeyDelete);
    ASSERT_TRUE(WaitFor([&] { return !IsFolded(); }));
    EXPECT_TRUE(Content().asLoaded) << Body();
}

TEST_F(ContentTest, ThePlainTextKeepsListsLinksAndLines) {
    // Pairs of HTML and its plain text. What belongs to an item is indented by the width of its
    // mark: three blanks below "3. ", two more below "- ". An address is added in angle brackets
    // only where the words don't tell it: "020 7946-0133" is the same number as +442079460133
    // within its country, "call me" is none.
    const std::pair<const char*, const char*> cases[] = {
        {"<div>a</div><div><br></div><div>b&nbsp; c</div>", "a\n\nb  c"},
        {"<ol start=3><li>x<ul><li>y<br>z</li></ul></li><li>w</li></ol>", "3. x\n   - y\n     z\n4. w"},
        {"<a href='https://a.example/p'>see</a> <a href='mailto:b@c.example'>b@c.example</a>",
         "see <https://a.example/p> b@c.example"},
        {"<a href='tel:+442079460133'>+44 (0)20 7946 0133</a> <a href='tel:+442079460133'>020 7946-0133</a> "
         "<a href='tel:+442079460133'>call me</a>",
         "+44 (0)20 7946 0133 020 7946-0133 call me <+442079460133>"},
        {"<table><tr><td>a</td><td>b</td></tr><tr><td>c</td></tr></table>", "a b\nc"},
        {"x<pre>one\n  two</pre><span style='display:none'>no</span>w<b>or</b>d", "x\none\n  two\nword"},
    };
    for (const auto& [html, plain] : cases) {
        Load(html);
        EXPECT_EQ(Content().plain, plain);
    }
}

// Its answer could not be sent, as the page took a minute to write it as plain text.
TEST_F(ContentTest, AnEndlessListAndLineArePlainTextInTime) {
    Load("<ol>" + Repeat("<li>x", 12'000) + "</ol><p>" +
         Repeat("<a href='https://a.example'>y</a> ", 12'000));
    // The number of the last item shows that the list was gone through to its end and counted
    // rightly. The 12,000 links in a single line follow it.
    EXPECT_THAT(Content().plain, HasSubstr("\n12000. x\n"));
}

TEST_F(ContentTest, WhatIsPastedIsCleaned) {
    Load("<div><br></div>");
    // A mixture of what may stay and what may not. An input named "childNodes" makes
    // form.childNodes give that input instead of the form's children, so a cleaning that walks the
    // tree by this property would lose its way.
    PasteHtml(
        R"html(<style>.x { font-weight: bold } div { position: fixed }</style><div class="zorvan-sig" onclick="f()">
        <span class="x">kept</span><script>bad</script><iframe src="https://a.example"></iframe>
        <form><input name="childNodes">inside</form><a href="javascript:bad()">link</a><a href="https://a.example/">good</a>
        <img src="file:///etc/passwd" data-qzt-cid="1"><img src="cid:9.other">
        <p style="background-image: url(file:///bad); color: red">red</p></div>)html");
    ASSERT_TRUE(Becomes(HasSubstr("red")));
    const std::string body = Body();
    // None of these may be found in the page. The picture of the other mail, cid:9, has to go like
    // the local file, hence no "<img" at all.
    for (const char* gone :
         {"bad", "onclick", "iframe", "form", "input", "<img", "position", "zorvan-sig", "<style"})
        EXPECT_THAT(body, Not(HasSubstr(gone)));
    // "bold" was said only by a rule for the class x, so it must have been moved to the element
    // before the sheet was dropped. The words of the form and of the script link stay without what
    // was around them.
    for (const char* kept : {"bold", "inside", "link", "href=\"https://a.example/\"", "color: red"})
        EXPECT_THAT(body, HasSubstr(kept));
}

TEST_F(ContentTest, NoPageLearnsFromAnInvisiblePictureWhenAFriendReadsWhatWasCopied) {
    // Each look is followed by whether the picture may stay. What counts is the size at which it
    // is shown, not one attribute: 1 by 1 goes, 600 by 1 is a visible line, and 1 by 1 with a
    // style of 100% width stays, as the style overrules the attributes.
    const std::pair<const char*, bool> pictures[] = {
        {"width=1 height=1", false},
        {"width=1 height=1 style='max-width: 100%; height: auto'", false},
        {"style='width: 0; height: 0'", false},
        {"style='display: none'", false},
        {"", true},
        {"width=16 height=16", true},
        {"width=600 height=1", true}, // a line
        {"height=1 style='width: 100%'", true},
        {"width=1 height=1 style='width: 100%; height: auto'", true}, // for its shape alone
    };
    for (const auto& [look, stays] : pictures) {
        Load("<div><br></div>");
        PasteHtml("<p>Two eggs.<img src='https://a.example/p' " + std::string(look) + "></p><p>Stir.</p>");
        ASSERT_TRUE(Becomes(HasSubstr("Stir.")));
        EXPECT_EQ(Body().find("https://a.example/p") != std::string::npos, stays) << look;
    }
}

// What can't be cleaned must not reach the engine, which would take all of it.
TEST_F(ContentTest, NoPageGetsPastTheCleaning) {
    const std::string frame = "<iframe src='https://a.example'></iframe><b>seen</b>";
    // Each page holds something that could stop the cleaning half-way: inputs named like the
    // methods that it calls on the form, or a rule with a namespace that an ordinary selector
    // search rejects. The frame comes after it and has to be gone nevertheless, while "seen" has
    // to arrive.
    for (const std::string& html : {
             "<form><input name=closest>seen" + frame + "</form>",
             "<style>@namespace s url(a); s|b { color: red }</style>" + frame,
             "<form style='color: red'><input name=getAttribute><input name=setAttribute>" + frame +
                 "</form>",
             "<style>form { color: red }</style><form><input name=setAttribute>" + frame + "</form>",
             "<p style='display: none'>hidden</p>" + frame,
             "<p style='font-size: 0'>shown</p><p style='color: transparent'>shown</p>" + frame,
         }) {
        SCOPED_TRACE(html);
        Load("<div><br></div>");
        PasteHtml(html);
        EXPECT_TRUE(Becomes(HasSubstr("seen")));
        for (const char* gone : {"iframe", "<form", "hidden", "font-size: 0", "transparent"})
            EXPECT_THAT(Body(), Not(HasSubstr(gone)));
    }
}

TEST_F(ContentTest, APastedLinkLeadsToWhatItNamesOrShowsWhere) {
    const std::string other = "http://login.e.example/p", shown = "(http://login.e.example/…) " + other;
    // Words that name no site, like "our offers", "report.pdf" or "Node.js", leave the link as it
    // is, and so does a name of the same site: e.example for login.e.example. If the words are
    // just a full address, the link is made to lead there. Otherwise the real address is shown.
    // Telephone numbers are compared without the marks between the digits and without the
    // country's prefix: "030 / 123 45-67" fits +49301234567.
    const struct {
        std::string words;
        std::string expected = {}; // the words of the link and where it leads; as they were when empty
        std::string address = "http://login.e.example/p";
    } links[] = {
        {"our offers"},
        {"https://e.example/pay"},
        {"https://www.e.example, today"},
        {"WWW.E.Example"},
        {"(e.example)"},
        {"as seen on www.e.example<br>Offers"},
        {"ann@e.example"},
        {"@ann.smith"},
        {"version 2.0.exe"},
        {"report.pdf"},
        {"Node.js"},
        {"list.map"},
        {"Shop.com makes 200 jobs"},
        {"Write to us", "", "mailto:ann@e.example"},
        {"Ann@e.example", "", "mailto:ann@e.example?subject=Hello"},
        {"museum.example/en/visit/openi…", other + " " + other}, // as chats write it
        {"https://bank.example/Pay", "https://bank.example/Pay https://bank.example/Pay"},
        {"ht&#8203;tps://bank.example", "ht\u200btps://bank.example https://bank.example"},
        {"<b>www.</b>bank.example", "<b>www.</b>bank.example http://www.bank.example"},
        {"https://bank.example@eve.example", shown},
        {"Log in: https://bank.example", shown},
        {"www.bank.example or call us", shown},
        {"\u201ehttps://bank.example\u201c", shown},
        {"bank.example", shown},
        {"(Bank.com/login)", shown},
        {"ann@bank.example", shown},
        {"<i style='display: none'>https://e.example</i>https://bank.example",
         "https://bank.example https://bank.example"},
        {"ann@e.example", "(mailto:eve@e.example) mailto:eve@e.example", "mailto:eve@e.example"},
        {"ann@e.example",
         "(mailto:ann@e.example?bcc=eve%40e.example) mailto:ann@e.example?bcc=eve%40e.example",
         "mailto:ann@e.example?bcc=eve%40e.example"},
        {"www.bank.example", "www.bank.example http://www.bank.example", "mailto:eve@e.example"},
        {"www.bank\u2024example", "www.bank\u2024example http://www.bank\u2024example"},
        {"bank\uff0ecom", shown},
        {"bank\u3002com", shown},
        {"１．介绍"},   // "1. Introduction"
        {"详情。谢谢"}, // two sentences
        {"030 123 45 67", "(tel:+499001234567) tel:+499001234567", "tel:+499001234567"},
        {"030 / 123 45-67", "", "tel:+49301234567"},
        {"+49 (0)30 1234567", "", "tel:0301234567"},
        {"030 12345", "", "tel:+49-30-12345;ext=56"},
        {"Emergency 112", "", "tel:112"},
        {"Mo-Fr 8-18: 0121 234 5678 ext. 12", "", "tel:+441212345678"},
        {"www.bank.example", "www.bank.example http://www.bank.example", "tel:112"},
        {"Call us", "", "tel:0301234567"},
    };
    for (const auto& [words, expected, address] : links) {
        SCOPED_TRACE(words);
        Load("<div><br></div>");
        PasteHtml("<a href='" + address + "'>" + words + "</a> end");
        EXPECT_TRUE(Becomes(HasSubstr("end")));
        // Lists each link as its words and its address. With an empty expected, both have to be
        // the ones that were pasted.
        EXPECT_EQ(Value("[...body.querySelectorAll('a')].map(link => link.innerHTML + ' ' + "
                        "link.getAttribute('href'))"),
                  expected.empty() ? words + " " + address : expected);
    }
}

TEST_F(ContentTest, OnlyAQuotedLinkThatIsMovedHasToShowWhereItLeads) {
    // Both links have words that name another site. The first is the person's own text, the second
    // stands in a quote.
    Load("<div><a href='https://a.example/1'>Shop.com</a></div>"
         "<blockquote type='cite'><a href='https://a.example/2'>Bank.com</a></blockquote>");
    PressKey('A', Ctrl);
    PressKey('X', Ctrl);
    ASSERT_TRUE(Becomes(Not(HasSubstr("Bank"))));
    PressKey('V', Ctrl);
    ASSERT_TRUE(Becomes(HasSubstr("Bank")));
    // After cutting and pasting all, the person's link is as it was. The quoted one shows where it
    // leads, and its former words stand before it as plain text.
    EXPECT_EQ(Value("[...body.querySelectorAll('a')].map(link => link.innerText)"),
              "Shop.com,(https://a.example/…)");
    EXPECT_THAT(Value("body.innerText"), HasSubstr("Bank.com (https://a.example/…)"));
}

// The page would stand still for minutes, with all that the person has written.
TEST_F(ContentTest, NoPageHoldsUpWhoPastesIt) {
    // C++ leaves the ${...} parts alone; they count on PasteHtml handing the text to the page as a
    // template literal, where they grow to hundreds of thousands of letters or rules. Each one
    // aims at another kind of work: rules times elements, deep nesting, a long style, a long word
    // in a link, many blanks.
    for (const std::string html : {
             "<style>${'b { color: red; font-weight: bold }'.repeat(5000)}</style>${'<b>x</b>'.repeat(5000)}",
             "<style>${'i ~ b { color: red }'.repeat(100)}</style>${'<b>x</b>'.repeat(20000)}",
             "<style>${'i b { top: 0 }'.repeat(20000)}</style>${'<u>'.repeat(400)}${'<b>x</b>'.repeat(2000)}",
             "<b style='font-family: ${'x'.repeat(300000)}'>x</b>",
             "<a href='https://a.example'>www.${'a'.repeat(500000)} x</a>",
             "<a href='https://a.example'>${'-'.repeat(200000)}</a>",
             "<p>x${' '.repeat(500000)}",
             "${'\\n'.repeat(500000)}",
         }) {
        SCOPED_TRACE(html);
        Load("<div><br></div>");
        PasteHtml(html + "end");
        // The wait is the time limit. "end" also shows that the paste was not given up half-way.
        EXPECT_TRUE(Becomes(HasSubstr("end")));
    }
}

TEST_F(ContentTest, NoMailHoldsUpWhoAnswersIt) {
    // Beginnings of a quoted mail that are costly to search: a title full of "<img ", a style with
    // countless escaped quotes, 30 nested grids, and a very long address. Each leaves a paragraph
    // open, which "quoted</p>" then ends.
    for (const std::string& start : {
             "<p title='" + Repeat("<img ", 160'000) + "'>",
             "<p style='font-family: \"cid:" + Repeat("\\\"", 200'000) + "'>",
             Repeat("<div style='display: grid; grid-template-columns: auto 1fr; padding-left: 1%'>", 30) +
                 "<p>",
             "<a href='http://x.example/" + std::string(1'100'000, 'a') + "'>ab" + std::string(150'000, 'a') +
                 "</a><p>",
         }) {
        SCOPED_TRACE(start.substr(0, 40));
        Load("<div>mine </div><blockquote type='cite'><div class='zorvan-mail'>" + start +
             "quoted</p></div></blockquote>");
        // Pastes into the person's own line, and the tab calls for the treatment of columns. The
        // quote is not touched by it, but its size must not slow it down, nor the writing of the
        // plain text that follows.
        Value("Paste.text('at\\tnoon')");
        EXPECT_TRUE(Becomes(HasSubstr("noon")));
        EXPECT_THAT(Content().plain, HasSubstr("> quoted"));
    }
}

// Others would read another letter than the person has written.
TEST_F(ContentTest, WhatIsPastedReadsTheSameElsewhere) {
    // Each pair has the HTML and what must not be left of it. Words in a list's mark are no text,
    // and a reversed direction shows 501 as 105. A size that is reckoned from the window or the
    // font can vanish elsewhere: calc(100em - 1390px) is 10px where the font has 14px, and nothing
    // where it has 13px.
    const std::pair<const char*, const char*> cases[] = {
        {"<ul style=\"list-style-type: 'I do not '\"><li>agree</ul>", "I do not"},
        {"<b style='direction: rtl; unicode-bidi: bidi-override'>501</b>", "override"},
        {"<bdo dir=rtl>501</bdo>", "<bdo"},
        {"<b>&#8238;501</b>", "\u202e"},
        {"<b style='font-size: calc(50vw - 396px)'>not</b>", "vw"},
        {"<b style='font-size: calc(100em - 1390px)'>not</b>", "calc"},
        {"<b style='font-size: 2ex'>not</b>", "ex;"},
        {"<div style='display: flex'><p style='width: calc(100% - 550px); min-width: 0'>not</p>"
         "<b style='background: yellow'>apples</b></div>",
         "calc"},
    };
    for (const auto& [html, gone] : cases) {
        Load("<div><br></div>");
        PasteHtml(std::string(html) + "<p>end</p>");
        ASSERT_TRUE(Becomes(HasSubstr("end")));
        EXPECT_THAT(Body(), Not(HasSubstr(gone))) << html;
    }
    // Plain text can hold the same sign that turns the direction, so this way has to drop it too.
    Value("Paste.text('\u202e501 at noon')");
    EXPECT_TRUE(Becomes(AllOf(HasSubstr("noon"), Not(HasSubstr("\u202e")))));
    Load("<div><br></div>");
    PasteHtml("<h1 style='font-size: calc(20px + 1vw)'>Title</h1><p>end</p>");
    ASSERT_TRUE(Becomes(HasSubstr("end")));
    // A harmless size that depends on the window is kept as a fixed one: 20px and a hundredth of
    // the window's width, which gives 25 to 29 pixels for a window of 500 to 999.
    EXPECT_THAT(Body(), testing::ContainsRegex("font-size: 2[5-9][.0-9]*px"));
}

// It goes out in the name of the person, who has to see all of it.
TEST_F(ContentTest, NoPastedWordIsTooPaleOrTooSmallToBeSeen) {
    // Decides whether "word" can be read. It takes the word's colour and size, climbs to the first
    // element that has a background, and compares the two colours by their largest difference in
    // red, green or blue, times the colour's opacity. #fefefe on white differs by 1, and black at
    // 0.11 by 28, both below the limit of 40. An image behind the word counts as covering, since
    // its colours are unknown.
    const std::string look = R"js((() => {
        const numbers = text => text.match(/[\d.]+/g).map(Number);
        const isClear = color => numbers(color)[3] === 0;
        const word = [...body.querySelectorAll('*')].find(element => element.textContent === 'word' && !element.children.length);
        const [ink, size] = [getComputedStyle(word).color, parseFloat(getComputedStyle(word).fontSize)];
        let ground = word;
        const isLine = element => getComputedStyle(element).display === 'inline';
        while (ground && (isClear(getComputedStyle(ground).backgroundColor) || (isLine(ground) && !isLine(word))))
            ground = ground.parentElement;
        const paper = numbers(ground ? getComputedStyle(ground).backgroundColor : 'rgb(255, 255, 255)');
        const [r, g, b, alpha = 1] = numbers(ink);
        const contrast = alpha * Math.max(...[r, g, b].map((value, i) => Math.abs(value - paper[i])));
        const isCovered = /\(/.test(getComputedStyle(word).backgroundImage + getComputedStyle(word).borderImageSource);
        return (contrast > 40 && size >= 4 && !isCovered) + ' ' + ink;
    })())js";
    // Some say the colour directly, some by old attributes, a sheet or a background that a block
    // doesn't inherit from an inline element. In others the size shrinks step by step: 40% of 40%
    // of 40% is about a sixteenth.
    for (const std::string html : {
             "<p style='color: #fff'>word</p>",
             "<p style='color: #fefefe'>word</p>",
             "<p style='color: rgba(0, 0, 0, 0.11)'>word</p>",
             "<p><font color=white>word</font></p>",
             "<style>i { color: white }</style><i>word</i>",
             "<div style='background: black; color: white'>a<span style='background: "
             "white'>word</span></div>",
             "<div style='color: white'>a<p style='background: black'>word</p></div>",
             "<table bgcolor=black><tr><td>word</td></tr></table>",
             "<p style='background: linear-gradient(#fff, #fff); color: white'>word</p>",
             "<p style='background: linear-gradient(#bbb, #bbb); color: #bbb'>word</p>",
             "<p style='border-image: url(https://a.example/grey.png) 0 fill; color: #bbb'>word</p>",
             "<p style='background: currentcolor'>word</p>",
             "<p style='color: CanvasText; color-scheme: dark'>word</p>",
             "<p bgcolor=black><font color=white>word</font></p>",
             "<table bgcolor=other><tr><td>word</td></tr></table>",
             "<span style='background: black; color: white'><p>word</p></span>",
             "<div style='display: contents; background: black; color: white'>word</div>",
             "<p style='font-size: 0.1em'>word</p>",
             "<p style='font-size: 0.01in'>word</p>",
             "<p style='font-size: 40%'>a<b style='font-size: 40%'>a<i style='font-size: "
             "40%'>word</i></b></p>",
             "<p style='background: #313338; color: #dbdee1'>a <b>word</b> b</p>",
             "<p style='background: black; color: white'>a <b style='background: none'><i>word</i></b></p>",
             "<p style='background: black'>a <b style='color: red'>b <i style='color: "
             "white'>word</i></b></p>",
         })
        for (const std::string line : {"<div><br></div>", "<div>Ann: </div>"}) {
            // The word is pasted on an empty line and behind other words, as the place may decide
            // which of the elements around it are kept.
            Load(line);
            Value("getSelection().modify('move', 'forward', 'lineboundary')");
            PasteHtml(html);
            ASSERT_TRUE(Becomes(HasSubstr("word")));
            EXPECT_THAT(Value(look), testing::StartsWith("true")) << html << Body();
        }
    Load("<div><br></div>");
    PasteHtml(
        "<table bgcolor=navy><tr><td style='color: white'>a<font color=#eee>word</font></td></tr></table>");
    ASSERT_TRUE(Becomes(HasSubstr("word")));
    // Light grey on navy is easy to read, so the cleaning must leave that very colour alone.
    EXPECT_EQ(Value(look), "true rgb(238, 238, 238)");
}

TEST_F(ContentTest, NoPastedWordIsCutOffOrCovered) {
    // In each, the word is in the page but clipped, squeezed to no width, or overlaid by a
    // neighbour with a white background.
    for (const std::string html : {
             "<div style='contain: strict'>word</div>",
             "<div style='contain: paint; max-height: calc(0px)'>word</div>",
             "<div style='display: table-column'>word</div>",
             "<div style='display: table-column-group'>word</div>",
             "<p><i style='float: left; width: 0'>word</i><b style='background: white'>apples</b></p>",
             "<div style='display: flex'><p style='width: 0; min-width: 0'>word</p>"
             "<p style='background: white'>apples</p></div>",
             "<div style='display: flex; justify-content: flex-end; width: 0'><p>word</p></div>",
             "<p style='float: left; width: 0; direction: rtl'>word</p><b style='background: "
             "white'>apples</b>",
             "<div style='width: 0'><div style='display: flex; justify-content: "
             "flex-end'><p>word</p></div></div>",
             "<div style='display: grid; grid-template-columns: 1px 1fr'><p>word</p>"
             "<p style='background: white'>apples</p></div>",
             "<div style='display: grid; grid-template-rows: 1px 1fr'><p>word</p>"
             "<p><b style='background: white'>apples</b></p></div>",
             "<table style='table-layout: fixed; width: 300px'><tr><td width=1>word</td>"
             "<td><b style='background: white'>apples</b></td></tr></table>",
             "word<br><b style='border: solid white; border-width: 90px 0'>apples</b>",
             "<p style='line-height: 0.2'>word<br><b style='background: white'>apples</b></p>",
             "<i style='float: left'>word</i><p style='margin-left: 90px; text-indent: -90px'>"
             "<b style='background: white'>apples</b></p>",
         }) {
        Load("<div><br></div>");
        PasteHtml(html + "<p>end</p>");
        ASSERT_TRUE(Becomes(HasSubstr("end")));
        // Asks the engine which text lies at the middle of the word. If it is another one,
        // something covers the word or it is cut off there. A word that was left out altogether
        // also passes, as the person can't be wrong about it then.
        EXPECT_EQ(Value(R"((range => {
            const word = textsIn(body).find(({data}) => data === 'word');
            if (!word)
                return true;
            range.selectNode(word);
            const {x, y, width, height} = range.getBoundingClientRect();
            return width > 0 && document.caretRangeFromPoint(x + width / 2, y + height / 2)?.startContainer === word;
        })(new Range))"),
                  "true")
            << html << Body();
    }
    Load("<div><br></div>");
    // Blending and a column's background would change the colours without being found on the
    // word's own elements.
    PasteHtml("<p style='mix-blend-mode: screen'>word</p><table><col bgcolor=black><tr><td>end</table>");
    ASSERT_TRUE(Becomes(HasSubstr("end")));
    EXPECT_THAT(Body(), AllOf(Not(HasSubstr("blend")), Not(HasSubstr("black"))));
}

TEST_F(ContentTest, PastedColumnsAndPicturesKeepTheirWidths) {
    Load("<div><br></div>");
    // The table says a width of 0, but its columns ask for 90 and 180 pixels, and these have to
    // win.
    PasteHtml("<table style='table-layout: fixed; width: 0'><col width=90><col width=180><tr><td>a</td>"
              "<td>one two</td></tr></table>");
    ASSERT_TRUE(Becomes(HasSubstr("two")));
    EXPECT_EQ(Value("[...body.querySelectorAll('td')].map(cell => cell.offsetWidth).join()"), "90,180");
    // 16 columns of 90 make 1440 pixels, more than the window. A wide sheet keeps its size instead
    // of being squeezed.
    PasteHtml("<table width=1440><tr>" + Repeat("<td width=90>1,234.00</td>", 16) + "</tr></table>");
    ASSERT_TRUE(Becomes(HasSubstr("1,234")));
    EXPECT_EQ(Value("body.querySelectorAll('table')[1].offsetWidth"), "1440");
    // The picture's own width and the narrow box around it stay. Its alt and title are words that
    // the person doesn't see, so they are dropped.
    PasteHtml("<div style='width: 40px'><img src='https://a.example/1.png' width=30 alt='Ann in her "
              "garden' title='in her garden'>x</div>");
    ASSERT_TRUE(Becomes(HasSubstr("a.example")));
    EXPECT_THAT(Body(), AllOf(HasSubstr("width: 40px"), HasSubstr("width=\"30\""), Not(HasSubstr("garden"))));
}

TEST_F(ContentTest, TheFirstLineOfAPastedItemHangsWithinItsMarginOnly) {
    // 18pt are 24 pixels and 36pt are 48, so the first line may hang 24 pixels into a margin of
    // 48. The margin counts only on the side where the line begins: left, or right with direction
    // rtl. Without one there, the words would stick out, and the indent is set to 0. A percentage
    // depends on the width and goes as well.
    const std::pair<const char*, const char*> cases[] = {
        {"margin-left: 36pt; text-indent: -18pt", "-24px"},
        {"margin-right: 36pt; text-indent: -18pt; direction: rtl", "-24px"},
        {"margin-right: 36pt; text-indent: -18pt", "0px"},
        {"margin-left: 36pt; text-indent: -18pt; direction: rtl", "0px"},
        {"margin-left: 36pt; text-indent: -45%", "0px"},
    };
    for (const auto& [style, indent] : cases) {
        Load("<div><br></div>");
        PasteHtml("<p style='" + std::string(style) + "'>word</p>");
        ASSERT_TRUE(Becomes(HasSubstr("word")));
        EXPECT_EQ(Value("getComputedStyle(body.querySelector('p')).textIndent"), indent) << style;
    }
    Load("<ul><li><br></li></ul>");
    // In a list the paragraph becomes the item, which doesn't take over the margin of 9 pixels;
    // the indent that was meant to hang in it must therefore go too.
    PasteHtml("<p style='margin-left: 9px; text-indent: -9px'>one</p><p>two</p>");
    ASSERT_TRUE(Becomes(HasSubstr("two")));
    EXPECT_EQ(Value("getComputedStyle(body.querySelector('li')).textIndent"), "0px");
}

TEST_F(ContentTest, NoPastedWordLiesFarFromTheOthers) {
    // Each page moves the word away by another means: an indent, margins, padding, borders, line
    // heights, an empty box, huge neighbours, gaps or the order of flexible boxes. A person would
    // send it without having seen it.
    for (const std::string html : {
             "<p style='text-indent: 9999px'>word</p>",
             "<p style='margin-left: 100%'>word</p>",
             "<p style='padding: 200em 0 0'>word</p>",
             "<p style='border-top: 1e9px solid transparent'>word</p>",
             "<p style='line-height: 99999px'>word</p>",
             "<div style='height: 99999px'></div>word",
             "<p style='font-size: 3000px'>a</p>word",
             "<table height=99999 cellpadding=99999><tr><td>word</td></tr></table>",
             "<hr size=99999 noshade>word",
             "<p>a <b style='vertical-align: -3000px'>word</b> b</p>",
             "<div style='display: flex; flex-direction: column; gap: 3000px'>"
             "<p style='order: 2'>word</p><p>a</p></div>",
             "<div style='display: grid; grid-template-rows: 9px 3000px'><p style='grid-row: "
             "3'>word</p>a</div>",
             "<div style='display: flex; flex-direction: column-reverse'><p>word</p>"
             "<p style='block-size: 3500px'>a</p></div>",
             "<table width=930><tr><td width=840>Monday</td><td>word</td></tr></table>",
             "<table><tr><td style='white-space: nowrap'>Monday${'&nbsp;'.repeat(900)}"
             "<b>word</b></td></tr><tr><td>a</td></tr></table>",
             "<table><tr><td>Monday</td>${'<td style=\"padding: 0 99px\"></td>'.repeat(9)}"
             "<td>word</td></tr></table>",
             "<p style='width: 1500px; text-align: right'>word</p>",
             "<div style='display: flex'><p style='min-width: 900px'>Monday</p><p>word</p></div>",
         }) {
        Load("<div><br></div>");
        PasteHtml(html);
        ASSERT_TRUE(Becomes(HasSubstr("word")));
        // Walks through the texts until it finds the word, and measures it. It has to begin at
        // least 20 pixels before the right edge and within the first 1000 pixels of the page;
        // scrollY is added because the page may have scrolled.
        EXPECT_EQ(Value(R"((range => {
            range.selectNodeContents(body);
            const words = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
            while (words.nextNode().data.trim() !== 'word') ;
            range.selectNode(words.currentNode);
            const {left, top} = range.getBoundingClientRect();
            return left < innerWidth - 20 && top + scrollY < 1000;
        })(new Range))"),
                  "true")
            << html << Body();
    }
}

TEST_F(ContentTest, WhatIsPastedStaysApart) {
    const std::string cell = "<td style='padding:0 24px 0 0;width:";
    // In the source nothing stands between 12 and 50; only the layout parts them. If the layout is
    // dropped without a replacement, they read 1250. The third is a table that is too wide, whose
    // padding and empty column may be cut down, but not to nothing.
    for (const std::string& html : std::initializer_list<std::string>{
             "<div style='display:flex;justify-content:space-between'><span>12</span><span>50</span></div>",
             "<div style='display:grid;grid-template-columns:auto auto'><span>12</span><span>50</span></div>",
             "<table style='width:1300px'><tr>" + cell + "60px'>12</td>" + cell + "60px'>50</td>" + cell +
                 "900px'></td>" + cell + "60px'>600</td></tr></table>",
         }) {
        Load("<div><br></div>");
        PasteHtml(html);
        ASSERT_TRUE(Becomes(HasSubstr("50")));
        // Measures the two numbers in the page: more than 9 pixels have to lie between the end of
        // the first and the start of the second.
        EXPECT_EQ(Value(R"((words => {
            const [room, price] = ['12', '50'].map(number => {
                const range = new Range;
                range.selectNode(words.find(({data}) => data.trim() === number));
                return range.getBoundingClientRect();
            });
            return price.left - room.right > 9;
        })(textsIn(body)))"),
                  "true")
            << html << Body();
    }
}

TEST_F(ContentTest, PicturesOfEveryOriginGetAFileAndAnIdOfTheirOwn) {
    // Stands in for the plug-in that takes pictures of the screen: it hands over the tiny picture
    // at once, without asking the person for a region.
    struct Capture : CBaseMiniComImplT<Capture, IScreenCaptureLib> {
        void StartCapture() override { callback->OnGetImage(TinyImage()); }
        void SetCallback(IScreenCaptureCallback* given) override { callback = given; }
        CMiniComPointerT<IScreenCaptureCallback> callback;
    };
    // The button shows only where such a plug-in is registered. The real one, if there is any, is
    // taken out first, so that the id is free for Capture, and Capture is taken out again right
    // after the click, before other tests can meet it.
    EXPECT_EQ(window["tb_screen"]->GetVisible(), GetExtcore()->IsExists(kScreenCaptureId));
    GetExtcore()->Unregister(kScreenCaptureId);
    ExtcoreNS::CCommonPluginAutoRegT<Capture>::Register(kScreenCaptureId);
    window["tb_screen"]->SetVisible(1);
    Load("<div><br></div>");

    Click(window["tb_screen"]);
    GetExtcore()->Unregister(kScreenCaptureId);
    PutPictureOnClipboard();
    EXPECT_TRUE(editor->DoImagePaste());
    EXPECT_TRUE(editor->DoImagePaste());
    // The name has a percent sign, quotes, a number sign and a letter beyond ASCII. Each of them
    // would break an address that was put together without encoding.
    const std::string chosen = std::filesystem::absolute("100% \"odd\" #1 图.png");
    FileContentHelper::Save(chosen, PngBytes());
    AnswerFilePanel({std::filesystem::current_path().wstring() + L"/100% \"odd\" #1 图.png"});
    Click(window["tb_image"]);
    Settle();
    // The chosen file is removed before the mail is looked at, so the mail has to hold a copy of
    // it.
    std::filesystem::remove(chosen);
    PasteHtml("<img src='data:image/png;base64," + std::string(kTinyPng) + "'>");
    // Five pictures: one of the screen, two pastes of the clipboard, one file and one within
    // pasted HTML. They are stored in their own time; a natural width of 40 shows that each has
    // really been loaded.
    ASSERT_TRUE(WaitFor(
        [&] { return Value("[...document.images].filter(i => i.naturalWidth == 40).length") == "5"; }));

    Load(Body()); // as a draft does
    const auto content = Content();
    // The same picture came five times with the same bytes. If two shared a file, the set would
    // have fewer than five entries.
    std::set<std::string> files;
    for (const auto& [id, path] : content.cidPaths) {
        EXPECT_THAT(content.handled, HasSubstr("src=\"cid:" + id + "\""));
        EXPECT_THAT(FileContentHelper::Load(path), testing::StartsWith("\x89PNG"));
        files.insert(path);
    }
    EXPECT_EQ(files.size(), 5u);
    // exists names the parts of other mails that are used, and there are none here. The addresses
    // on this computer and the editor's data attributes must not be sent.
    EXPECT_THAT(content.exists, IsEmpty());
    EXPECT_THAT(content.handled, AllOf(Not(HasSubstr("file:")), Not(HasSubstr("data-"))));
}

// Many office programs know nothing of a largest width. They showed the sky above the school.
TEST_F(ContentTest, APhotoIsSentAsWideAsTheWindowShowsItAlsoToProgramsThatFitNone) {
    const std::string file = std::filesystem::absolute("photo.svg");
    FileContentHelper::Save(file, "<svg xmlns='http://www.w3.org/2000/svg' width='4000' height='3'/>");
    // Loads the photo with the given attributes, waits until its natural width is known, without
    // which no width could be reckoned, and returns the HTML to be sent.
    const auto sent = [&](const std::string& size) {
        Load("<div><img data-qzt-cid=ab " + size + " src='file://" + file + "'></div>");
        EXPECT_TRUE(WaitFor([&] { return Value("document.images[0].naturalWidth") == "4000"; }));
        return Content().handled;
    };
    // The two are initialised from left to right, so width is measured on the page that sent("")
    // has just loaded. It is the width at which the window shows the photo, less than its 4000
    // pixels.
    const std::string photo = sent(""), width = "width=\"" + Value("document.images[0].width") + "\"";
    EXPECT_THAT(photo, AllOf(HasSubstr(width), HasSubstr("max-width: 100%"), HasSubstr("width: auto")));
    // A width that was given in the style stays, but the attribute, which old programs go by, has
    // the fitted one.
    EXPECT_THAT(sent("width=4000 style='width: 4000px'"),
                AllOf(HasSubstr(width), HasSubstr("width: 4000px")));
    // 90 pixels fit anyway, so this picture needs no change.
    EXPECT_THAT(sent("width=90"), AllOf(HasSubstr("width=\"90\""), Not(HasSubstr("auto"))));
    // A company's logo, which filled the recipient's window.
    EXPECT_THAT(sent("style='width: 100%; max-width: 200px'"),
                AllOf(HasSubstr("width=\"200\""), HasSubstr("width: 200px"), HasSubstr("max-width: 100%")));
    std::filesystem::remove(file);
}

// One from a stranger's archive, such as the logo for a signature.
TEST_F(ContentTest, NoOtherFileComesInByALinkThatIsCalledLikeAPicture) {
    const std::filesystem::path here = std::filesystem::current_path();
    Load("<div><br></div>");
    FileContentHelper::Save((here / "private key").string(), "secret");
    FileContentHelper::Save((here / "photo.png").string(), PngBytes());
    // The chosen name ends in .png both times; what decides is the file behind it. The text is
    // refused with a message, the real picture comes in although it is reached by a link.
    for (const char* target : {"private key", "photo.png"}) {
        const std::filesystem::path link = here / "logo.png";
        std::filesystem::remove(link);
        std::filesystem::create_symlink(target, link);
        // Throws away earlier messages, so that the comparison below sees those of this choice.
        TakeMessages();
        AnswerFilePanel({link.wstring()});
        Click(window["tb_image"]);
        Settle();
        const std::vector<std::wstring> refusal{Varnu::LangUtils::GetMText("This picture can't be read.")};
        EXPECT_EQ(TakeMessages(), target == std::string("photo.png") ? std::vector<std::wstring>() : refusal);
    }
    ASSERT_TRUE(WaitFor([&] { return Value("document.images[0]?.naturalWidth") == "40"; }));
    EXPECT_EQ(Value("document.images.length"), "1");
}

TEST_F(ContentTest, APictureWithoutEndIsNotCopied) {
    const std::filesystem::path file = std::filesystem::current_path() / "party.png";
    Load("<div><br></div>");
    FileContentHelper::Save(file.string(), PngBytes());
    // Makes the file 3 GB long without writing that much. Its first bytes are still those of a
    // proper picture, so the size has to be noticed before the whole of it is read or copied.
    std::filesystem::resize_file(file, 3'000'000'000); // which takes no room
    TakeMessages();
    AnswerFilePanel({file.wstring()});
    Click(window["tb_image"]);
    Settle();
    EXPECT_EQ(TakeMessages(),
              std::vector<std::wstring>{Varnu::LangUtils::GetMText("This picture can't be read.")});
    std::filesystem::remove(file);
}

TEST_F(ContentTest, APictureCanBeCopiedIntoAnotherMailAndNoPageCanNameIt) {
    // Offset and letters don't matter here; the mail only needs a place for the picture.
    Load("<div>ad</div>");
    PutPictureOnClipboard();
    EXPECT_TRUE(editor->DoImagePaste());
    ASSERT_TRUE(Becomes(HasSubstr("src=\"file:")));
    const std::string address = Value("document.images[0].src");
    Value("getSelection().selectAllChildren(body)");
    view->Copy();
    ASSERT_TRUE(IsPictureReplaced());

    Load("<div>b</div>");
    // The page learns some time after loading which picture was copied from an own mail. The paste
    // below would prove nothing before that.
    ASSERT_TRUE(WaitFor([&] { return Value("Clean.ownPictures.size") == "1"; }));
    // The foreign HTML names the right address of that picture and another local file. Neither may
    // come in, although the first would be allowed in a real copy.
    PasteHtml("<p>lamp<img src='" + address + "'><img src='file:///etc/other.png'></p>");
    ASSERT_TRUE(Becomes(HasSubstr("lamp")));
    EXPECT_EQ(Value("document.images.length"), "0");
    // The clipboard still holds what the program itself has copied, so now the same address is
    // accepted and counts as a picture of this mail.
    PressKey('V', Ctrl);
    ASSERT_TRUE(Becomes(HasSubstr("src=\"" + address)));
    EXPECT_EQ(Content().cidPaths.size(), 1u);
}

// Who could, would write a page that brings them along when it is pasted.
TEST_F(ContentTest, NobodyCanGuessWhereThePicturesOfAMailLie) {
    const std::filesystem::path folder = Varnu::CGlobalPathManager::GetAppTempFolder(false);
    const std::filesystem::path chosen = std::filesystem::absolute("photo.png");
    FileContentHelper::Save(chosen.string(), PngBytes());
    const std::time_t start = std::time(nullptr);
    Load("<div><br></div>");
    PutPictureOnClipboard();
    EXPECT_TRUE(editor->DoImagePaste());
    AnswerFilePanel({chosen.wstring()});
    Click(window["tb_image"]);
    ASSERT_TRUE(WaitFor([&] { return Content().cidPaths.size() == 2; }));
    // Tries all seconds from the start of the test until now, and asks the clock anew each round,
    // so none is left out. No stored picture may be found under a name made of the time.
    for (std::time_t second = start; second <= std::time(nullptr); ++second) {
        const std::string number = std::to_string(second);
        EXPECT_FALSE(exists(folder / ("paste_" + number + ".png")));
        EXPECT_FALSE(exists(folder / number / "photo.png"));
    }
    std::filesystem::remove(chosen);
}

TEST_F(ContentTest, WhatIsWrittenBelowAPastedPictureIsAsWideAsTheMail) {
    Load("<div><br></div>");
    // The picture lies in a box 40 pixels wide. If the new line were made within it, the sentence
    // would break after nearly each word.
    PasteHtml("<p><span><span style='display: inline-block; width: 40px; height: 20px'><img width=40 "
              "src='data:image/png;base64," +
              std::string(kTinyPng) + "'></span></span></p>");
    ASSERT_TRUE(Becomes(HasSubstr("src=\"file:")));
    PressKey(ZQ::Types::KeyReturn);
    Type(L"Please tell me by Thursday whether this is fine for you.");
    ASSERT_TRUE(Becomes(HasSubstr("for you.")));
    // One rectangle that is less than 40 pixels high means that the sentence stands in a line or
    // two over the full width.
    EXPECT_EQ(Value("Caret.element.getClientRects().length + ' ' + (Caret.element.offsetHeight < 40)"),
              "1 true");
}

// It puts them into files beside the copied words, and deletes these when it ends.
TEST_F(ContentTest, ThePicturesOfAnOfficeDocumentAreInsertedWithItsWords) {
    const auto folder = std::filesystem::absolute("lu12ab.tmp");
    std::filesystem::create_directory(folder);
    // Writes a picture into the folder and gives the tag that names it. Both files exist and are
    // real pictures; only the one whose name has the form that the office program gives is taken.
    const auto file = [&](const char* name) {
        FileContentHelper::Save((folder / name).string(), PngBytes());
        return "<img src='file://" + (folder / name).string() + "'>";
    };
    Load("<div><br></div>");
    PasteHtml("<p>house" + file("lu12cd_tmp_afce58bcee96b16e.png") + file("secret.png") + "</p>");
    ASSERT_TRUE(Becomes(HasSubstr("src=\"file:")));
    // Happens before the content is asked for, as when the office program has ended. The picture
    // must have been copied by then.
    std::filesystem::remove_all(folder);
    const auto content = Content();
    ASSERT_EQ(content.cidPaths.size(), 1u);
    EXPECT_EQ(FileContentHelper::Load(content.cidPaths.begin()->second), PngBytes());
}

TEST_F(ContentTest, NoPastedPageNamesAnotherFileLikeAPictureOfAnOfficeDocument) {
    const std::filesystem::path folder = std::filesystem::absolute("lu12ab.tmp");
    const std::string key = std::filesystem::absolute("key").string();
    const std::string link = (folder / "lu12cd_tmp_afce58bcee96b16e.png").string();
    FileContentHelper::Save(key, "secret");
    std::filesystem::create_directory(folder);
    std::filesystem::create_symlink(key, link);
    // Three addresses that end or begin like an allowed picture but lead to the file "key": one
    // with an encoded zero, which ends a name early, one through a symbolic link with the right
    // name, and a data address with a file in place of the base64 text.
    for (const std::string& address :
         {"file://" + key + "%00" + link, "file://" + link, "data:image/png;base64,file://" + key}) {
        Load("<div><br></div>");
        PasteHtml("<p>house<img src='" + address + "'></p>");
        ASSERT_TRUE(Becomes(HasSubstr("house")));
        Settle();
        EXPECT_THAT(Content().cidPaths, IsEmpty()) << address;
    }
    std::filesystem::remove_all(folder);
}

TEST_F(ContentTest, APictureStandsWhereItWasPastedHoweverFastThePersonGoesOn) {
    Load("<div>ad</div>");
    const std::string picture = "'<img src=\"data:image/png;base64," + std::string(kTinyPng) + "\">'";
    // All runs in one go, so the picture can't have been stored yet when the paste is undone and
    // redone and "b" is inserted. The redo has to bring the place of the picture back, and the
    // later address has to find it there.
    Value("(getSelection().collapse(body.firstChild.firstChild, 1), Paste.html(" + picture +
          "), Steps.undo(), Steps.redo(), document.execCommand('insertText', false, 'b'))");
    EXPECT_THAT(Body(), testing::MatchesRegex(
                            "<div>a<img [^>]*src=\"file:[^>]*>bd</div>")); // also when it is sent at once
    Type(L"c");
    EXPECT_TRUE(Becomes(HasSubstr(">bcd</div>")));
}

// A large one takes a second. What was typed meanwhile reaches the page all at once, and perhaps before a
// script.
TEST_F(ContentTest, APictureOfTheClipboardHasItsPlaceBeforeItIsStored) {
    Load("<div>ad</div>");
    // Puts a wrapper around callNative that holds back the calls beginning with 'storePasted' and
    // lets the others through. Object.assign copies the properties of the old function onto the
    // new one. The test can thereby finish the storing when it likes.
    Value("(getSelection().collapse(body.firstChild.firstChild, 1), waiting = [], "
          "callNative = (call => Object.assign((text, ...rest) => text.startsWith('storePasted') "
          "? waiting.push(() => call(text, ...rest)) : call(text, ...rest), call))(callNative))");
    PutPictureOnClipboard();
    EXPECT_TRUE(editor->DoImagePaste());
    ASSERT_TRUE(WaitFor([&] { return Value("waiting.length") == "1"; }));
    // The letters arrive while the picture is still being stored and have to go behind its place.
    Type(L"bc");
    ASSERT_TRUE(WaitFor([&] { return Value("body.textContent") == "abcd"; }));
    // The clipboard changes before the storing goes on; the mail must still get the picture that
    // was pasted.
    Services().GetClipboardService()->SetText(L"copied next");
    Value("waiting[0]()");
    EXPECT_TRUE(Becomes(testing::MatchesRegex("<div>a<img [^>]*src=\"file:[^>]*>bcd</div>")));
}

TEST_F(ContentTest, WordsThatArePastedIntoACellStayInIt) {
    const std::string table = "<table><tbody><tr><td>Oil</td><td><br></td><td>4</td></tr></tbody></table>";
    // Each case has the text, the words to paste and the row afterwards. Two lines become one cell
    // with a br, not new blocks that could break the table, and within a quote the table must not
    // be parted for an answer.
    const std::tuple<std::string, const wchar_t*, const char*> cases[] = {
        {table, L"one\ntwo", "<td>Oil</td><td>one<br>two</td><td>4</td>"},
        {"<blockquote type=cite>" + table + "</blockquote>", L"one", "<td>Oil</td><td>one</td><td>4</td>"},
    };
    for (const auto& [text, copied, row] : cases) {
        Services().GetClipboardService()->SetText(copied);
        Load(text);
        Value("getSelection().collapse(body.querySelectorAll('td')[1], 0)");
        PressKey('V', Ctrl);
        ASSERT_TRUE(Becomes(HasSubstr("one")));
        EXPECT_THAT(Body(), HasSubstr(row));
    }
}

TEST_F(ContentTest, WhatIsInsertedIntoACellOfAQuoteStaysInItsLine) {
    const std::string list = "<ol><li>one</li><li>two</li></ol>";
    // What stands in the cell, what is pasted over the element "here", and the cell afterwards.
    // Inline words keep the paragraph, while a list takes its place, since a list can't stand in a
    // paragraph. In a quote within the cell, the quote is marked as answered.
    const std::tuple<std::string, std::string, std::string> cases[] = {
        {"<p id=here><br></p>", "<b>new</b>", "<p id=\"here\"><b>new</b></p>"},
        {"<p id=here>old</p>", "<b>new</b>", "<p id=\"here\"><b>new</b></p>"},
        {"<p>question</p><p id=here><br></p>", "<b>new</b>", "<p>question</p><p id=\"here\"><b>new</b></p>"},
        {"<p>question</p><p id=here><br></p>", list, "<p>question</p>" + list},
        {"<blockquote type=cite><p>question</p><p id=here><br></p></blockquote>", "<b>new</b>",
         "<blockquote type=\"cite\" data-qzt-answered=\"\"><p>question</p><p "
         "id=\"here\"><b>new</b></p></blockquote>"},
    };
    for (const auto& [text, pasted, after] : cases) {
        Load("<blockquote type=cite><table><tr><td>Oil</td><td>" + text +
             "</td><td>4</td></tr></table></blockquote>");
        const std::string loaded = Value("body.textContent");
        Value("getSelection().selectAllChildren(here)");
        PasteHtml(pasted);
        EXPECT_THAT(Body(), HasSubstr("<td>Oil</td><td>" + after + "</td><td>4</td>"));
        Value("qzt_editor_undo()");
        EXPECT_EQ(Value("body.textContent"), loaded);
    }

    Load("<blockquote type=cite><table><tr><td id=here>question</td></tr></table></blockquote>");
    // The caret stands between "quest" and "ion". After the picture is taken back, the word has to
    // be whole again.
    Value("getSelection().collapse(here.firstChild, 5)");
    PasteHtml("<img src='data:image/png;base64," + std::string(kTinyPng) + "'>");
    ASSERT_TRUE(Becomes(HasSubstr("src=\"file:")));
    Value("qzt_editor_undo()");
    Value("qzt_editor_undo()");
    EXPECT_EQ(Value("body.textContent"), "question");
}

TEST_F(ContentTest, ASpreadsheetsOnlyCellIsPastedIntoTheSentence) {
    Load("<div>Part old is there</div>");
    Select("old");
    // A spreadsheet copies even one cell as a table, with comments, columns and line ends around
    // it. In a sentence only the words of the cell count, without its font and alignment.
    PasteHtml("<table width=64><!--StartFragment--><col width=64>\n <tr>\n  <td align=right><font "
              "face=Calibri>47 11</font></td>\n </tr>\n<!--EndFragment--></table>");
    EXPECT_EQ(Body(), "<div>Part 47 11 is there</div>");

    const std::string link = "<a href=\"mailto:ann@x.example\">ann@x.example</a>";
    Load("<div>Ask Ann today</div>");
    Select("Ann");
    PasteHtml("<table><tr><td>" + link + "</td></tr></table>");
    EXPECT_EQ(Body(), "<div>Ask&nbsp;" + link + "&nbsp;today</div>");
}

TEST_F(ContentTest, ThePersonWritesOnBelowAPastedTable) {
    const std::string table = "<table><tbody><tr><td>1</td><td>2</td></tr></tbody></table>";
    // The "|" shows where the caret goes. The places are an empty line, one between others, the
    // end of a line and its middle.
    for (const auto& [before, pasted] : std::initializer_list<std::pair<const char*, std::string>>{
             {"<div>|<br></div>", table},
             {"<div>above</div><div>|<br></div><div>below</div>", table},
             {"<div>above|</div>", "<div>" + table + "</div>\n"},
             {"<div>above|below</div>", table},
         }) {
        SCOPED_TRACE(before + pasted);
        Load(before);
        // Looks for the text with the "|", removes the sign and puts the caret there. If the text
        // is missing, nextNode() gives null and the script fails instead of testing another place.
        Value("(() => { const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);"
              "while (!texts.nextNode().data.includes('|')) ; const at = texts.currentNode.data.indexOf('|');"
              "texts.currentNode.deleteData(at, 1); getSelection().collapse(texts.currentNode, at); })()");
        PasteHtml(pasted);
        ASSERT_TRUE(Becomes(HasSubstr("<table")));
        Type(L"on");
        // "on" has to begin a line of its own right below the table. Where the caret parted a
        // line, its rest, "below", follows on the same line.
        EXPECT_TRUE(Becomes(testing::ContainsRegex("</table>(</div>)?\n?<div>on(below)?(<br>)?</div>")));
        Value("Steps.undo(), Steps.undo()");
        EXPECT_THAT(Body(), Not(HasSubstr("<table")));
    }
}

TEST_F(ContentTest, DeleteTakesAnEmptyLineAboveATableAndNotTheTable) {
    const std::string table = "<table><tbody><tr><td>Soup</td><td>4</td></tr></tbody></table>";
    // The table follows the empty line directly, or after a line end and within a div.
    for (const std::string& below : {table, "\n<div>" + table + "</div>"}) {
        const std::string text = "<div>Menu</div><div id=\"line\"><br></div>" + below;
        Load(text);
        Value("getSelection().collapse(document.getElementById('line'), 0)");
        PressKey(ZQ::Types::KeyDelete);
        // The line goes as a whole and the table keeps its place. The next letter shows that the
        // caret has moved into the first cell.
        ASSERT_TRUE(Becomes("<div>Menu</div>" + below));
        Type(L"x");
        EXPECT_TRUE(Becomes(HasSubstr("<td>xSoup</td><td>4</td>")));
        Value("Steps.undo(), Steps.undo()");
        EXPECT_EQ(Body(), text);
    }
}

TEST_F(ContentTest, WhatIsPutOverAWholeTableTakesItsPlace) {
    const auto table = [](const std::string& sum) {
        return "<table><tbody><tr><td style=\"background-color: red;\"><b>Sum</b></td><td>a</td></tr>"
               "<tr><td>b</td><td>" +
               sum + "</td></tr></tbody></table>";
    };
    // The table holds a coloured cell and bold words, so that a leftover of its look would be
    // noticed. old and new differ in the last cell alone.
    const std::string lines = "<div>above</div>" + table("old") + "<div>below</div>", newTable = table("new");
    for (const std::string frame : {"div", "blockquote"})
        for (const auto& [end, offset] : {std::pair{"old", 3}, {"below", 0}}) { // or drawn to the line below
            // Loads the text and marks from the first letter of the table to the given end. It
            // maps each text to its node, so the ends can be named by their words: offset 3 is
            // behind "old", offset 0 is before "below".
            const auto select = [&] {
                Load("<" + frame + " type=cite>" + lines + "</" + frame + ">");
                Value("(() => { const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);"
                      "const found = {};"
                      "while (texts.nextNode()) found[texts.currentNode.data] = texts.currentNode;"
                      "getSelection().setBaseAndExtent(found.Sum, 0, found." +
                      std::string(end) + ", " + std::to_string(offset) + "); })()");
            };
            SCOPED_TRACE(frame + " " + end);
            select();
            PasteHtml(newTable);
            // The new table replaces the old one instead of being put into its first cell, and
            // gets an empty line below it to write on.
            EXPECT_THAT(Body(), HasSubstr("<div>above</div>" + newTable + "<div><br></div><div>below</div>"));
            Value("Steps.undo()");
            EXPECT_THAT(Body(), HasSubstr(lines));

            // The two forms that the page may have once the table is gone. In both, "new" is on a
            // line between "above" and "below" and has nothing of the cell's bold or red.
            const auto isPlain = testing::ContainsRegex("<div>above</div>(new<br><div>|<div>new)below</div>");
            select();
            Type(L"new");
            EXPECT_TRUE(Becomes(isPlain));
            select();
            PressKey(KeyDelete);
            EXPECT_TRUE(Becomes(Not(HasSubstr("<table"))));
            Type(L"new");
            EXPECT_TRUE(Becomes(isPlain));
            Value("Steps.undo(), Steps.undo()");
            EXPECT_THAT(Body(), HasSubstr(lines));
            select();
            // The composition begins with a table marked and ends with a word; the table has to be
            // gone from the first letter on.
            InputMethod(L"ne", L"");
            InputMethod(L"", L"new");
            EXPECT_TRUE(Becomes(isPlain));
        }

    Load("<table><tr><td><br></td></tr><tr><td><br></td></tr></table>"); // where a mouse has slipped
    // Both cells are empty, so nothing was really marked. The table must stay and the word goes
    // into a cell.
    Value("(([one, two]) => getSelection().setBaseAndExtent(one, 0, two, 0))(body.querySelectorAll('td'))");
    Type(L"new");
    EXPECT_TRUE(Becomes(HasSubstr("<td>new</td>")));
}

// Where each line end shows, as in a forwarded one.
TEST_F(ContentTest, WhatIsPastedIntoAPlainTextKeepsItsLines) {
    Load("<div style='white-space: pre-wrap'>above<br>old<br>below</div>");
    Select("old");
    // In the paragraph the line end is just the source's and becomes a blank, since here it would
    // show as a new line. In the pre it is a real one and stays.
    PasteHtml("<p>\nA long\nsentence.</p>\n\n<pre>a\nb</pre>");
    EXPECT_EQ(Value("body.innerText.split(/\\n+/).join('|')"), "above|A long sentence.|a|b|below");
    EXPECT_THAT(Value("body.innerHTML"), Not(HasSubstr("</p>\n")));
}

// From a page that shows each line end, such as a chat. Browsers name that in two ways.
TEST_F(ContentTest, PastedLinesStayLines) {
    for (const std::string style :
         {"white-space: pre-wrap", "white-space-collapse: preserve; text-wrap-mode: wrap"}) {
        Load("<div><br></div>");
        PasteHtml("<span style='" + style + "; float: none'>one\n  two</span>");
        // The line end and the two blanks before "two" have to arrive, although the style that
        // keeps them may be written in either way.
        EXPECT_EQ(Value("body.innerText.replace('\\n', '|')"), "one|  two") << style;
    }
}

TEST_F(ContentTest, WhatIsWrittenOnBehindPastedWordsWraps) {
    for (const std::string pasted : {
             "<span style='white-space: nowrap'>a title</span>",
             "<div style='white-space: pre'><div>a line of code</div></div>",
             "<pre>a line of code</pre>",
             "<ol><li style='white-space: pre'><p>an item</p></li></ol>",
         }) {
        SCOPED_TRACE(pasted);
        Load("<div><br></div>");
        PasteHtml(pasted);
        // 1800 letters behind the pasted words: if they took over the style that forbids wrapping,
        // the page would become far wider than the window.
        Value("Bulk.run('insertText', 'and more '.repeat(200))");
        PressKey(KeyReturn);
        // Each pasted text begins with "a", so the caret has reached the new line once its text
        // doesn't.
        ASSERT_TRUE(WaitFor([&] { return !Value("Caret.element.textContent").starts_with("a"); }));
        Value("Bulk.run('insertText', 'and more '.repeat(200))");
        EXPECT_EQ(Value("document.documentElement.scrollWidth <= innerWidth"), "true");
    }
}

TEST_F(ContentTest, TheNextLineStandsBelowThePastedBoxesOfAPage) {
    for (const std::string pasted : {
             "<div style='display: flex'><div>last</div></div>",
             "<div style='display: flex'><p>first</p><p>last</p></div>",
             "<div style='display: grid; grid-template-columns: 1fr 1fr'><p>first</p><p>last</p></div>",
         }) {
        SCOPED_TRACE(pasted);
        Load("<div><br></div>");
        PasteHtml(pasted);
        PressKey(KeyReturn);
        Type(L"next");
        ASSERT_TRUE(Becomes(HasSubstr("next")));
        // topOf searches for a word from the start and gives the top of its line. "next" has to be
        // more than 9 pixels below "last"; inside the flex or grid box it would stand beside it.
        EXPECT_EQ(Value("(topOf => topOf('next') > topOf('last') + 9)(word => (Caret.toStart(), find(word), "
                        "Caret.range.getBoundingClientRect().top))"),
                  "true");
        Value("Steps.undo(), Steps.undo(), Steps.undo()");
        EXPECT_EQ(Body(), "<div><br></div>");
    }
}

TEST_F(ContentTest, WordsThatStandSideBySideInAPastedTitleAreALine) {
    Load("<div>above</div>");
    Value("getSelection().collapse(body.firstChild.firstChild, 5)");
    // A flexible box mostly holds blocks, but here its two parts are pieces of one title. They
    // have to stay in one line, with the caret behind them in that line.
    PasteHtml("<h2 style='display: flex'><span>*</span><span>Title</span></h2>");
    Type(L"on");
    EXPECT_TRUE(Becomes(HasSubstr("on")));
    EXPECT_EQ(Value("body.innerText.trim().split(/\\n+/).join('|')"), "above|*Titleon");
}

TEST_F(ContentTest, TheToolbarEndsWhatAPastedCorrectionHasBegun) {
    // Inserted words arrive underlined (u), deleted ones struck out (s). The caret ends up behind
    // the last of them, so the letter names the format that the toolbar has to be able to switch
    // off there.
    for (const auto& [pasted, letter] : std::initializer_list<std::pair<std::string, std::string>>{
             {"<p>a <ins>new</ins> <del>old</del></p>", "s"},
             {"<p>a <del>old</del> <ins>new</ins></p>", "u"}}) {
        Load("<div><br></div>");
        PasteHtml(pasted);
        EXPECT_EQ(Value("body.querySelectorAll('s, u').length"), "2");
        Value("qzt_editor_change_font_style('" + letter + "')");
        Type(L"plain");
        EXPECT_TRUE(Becomes(HasSubstr("</" + letter + ">plain</p>")));
    }
}

// No tool raises letters, and none ends it.
TEST_F(ContentTest, NothingIsRaisedThatIsWrittenBehindAPastedFootnotesMark) {
    // Each pair has the pasted words and what alone may be raised or lowered at the end. The last
    // one is raised by a style instead of a tag, and has to become a proper sup.
    for (const auto& [pasted, raised] : std::initializer_list<std::pair<const char*, const char*>>{
             {"<p>120 m<sup>2</sup></p>", "2"},
             {"CO<sub>2</sub>", "2"},
             {"<span>A line.</span><sup style='font-size: 11px'><a href='https://x.example/#1'>[1]</a></sup>",
              "[1]"},
             {"<span style='vertical-align: baseline'>m<span style='font-size: 0.6em; vertical-align: "
              "super'>2</span></span>",
              "2"},
         }) {
        SCOPED_TRACE(pasted);
        Load("<div><br></div>");
        PasteHtml(pasted);
        Type(L" on");
        ASSERT_TRUE(Becomes(HasSubstr("on")));
        PressKey(KeyReturn);
        Type(L"next");
        ASSERT_TRUE(Becomes(HasSubstr("ext")));
        // Neither what was typed on the same line nor the next line may be in a sup or sub. The
        // size has to be back at 14px as well, as the small one came with the mark.
        EXPECT_EQ(Value("[...body.querySelectorAll('sup, sub')].map(part => part.textContent.trim()).join()"),
                  raised);
        EXPECT_EQ(Value("getComputedStyle(Caret.element).fontSize"), "14px");
    }
}

TEST_F(ContentTest, NothingIsRaisedThatAnInputMethodWritesBehindAPastedFootnotesMark) {
    Load("<div><br></div>");
    PasteHtml("120 m<sup>2</sup>");
    // The composition has its own way into the page, and it has to begin outside the sup too.
    InputMethod(L"ni", L"");
    InputMethod(L"", L"你好");
    EXPECT_TRUE(Becomes(HasSubstr("<sup>2</sup>你好")));
}

TEST_F(ContentTest, AHeadingThatAPageShowsInCapitalsLeavesThePersonsWordsAlone) {
    Load("<div><br></div>");
    PasteHtml("<span style='text-transform: uppercase'>new <b style='text-transform: none'>and</b> "
              "<i>über</i></span>");
    Type(L" it");
    EXPECT_TRUE(Becomes(HasSubstr("it")));
    // innerText gives the letters as they are shown. The heading keeps its capitals, also the Ü,
    // and "and", which the page left small, stays small; " it" must not become "IT".
    EXPECT_EQ(Value("body.innerText.replace(/\\s/g, ' ')"), "NEW and ÜBER it");
    PressKey(KeyReturn);
    Type(L"more");
    EXPECT_TRUE(Becomes(HasSubstr("more")));
    EXPECT_EQ(Value("body.innerText.split('\\n').at(-1)"), "more");
}

// As browsers and word processors copy them.
TEST_F(ContentTest, ThePersonWritesOnBehindWordsThatArePastedIntoALine) {
    // Each pair has the pasted HTML and the line with "on" typed right behind it. A blank at the
    // end that the words really have is kept, so "on" stands apart; a line end of the source alone
    // adds none.
    for (const auto& [pasted, seen] : std::initializer_list<std::pair<const char*, const char*>>{
             {"two copies<span>&nbsp;</span>", "Hello two copies onworld"},
             {"<b>two</b><span>&nbsp;</span>copies", "Hello two copiesonworld"},
             {"<span>two</span> <span style='white-space: nowrap'>copies</span>", "Hello two copiesonworld"},
             {"<b>two</b><span> </span>\n", "Hello two onworld"},
             {"<span lang='en'>two </span>\n", "Hello two onworld"},
             {"<pre>two\ncopies\nmore\n</pre>", "Hello two copies moreon world"},
         }) {
        SCOPED_TRACE(pasted);
        const std::string text = "<div>Hello world</div><div>below</div>";
        Load(text);
        // Offset 6 is behind "Hello ", right before "world".
        Value("getSelection().collapse(body.firstChild.firstChild, 6)");
        PasteHtml(pasted);
        Type(L"on");
        EXPECT_TRUE(Becomes(HasSubstr("on")));
        EXPECT_EQ(Value("body.innerText.split(/\\s+/).join(' ')"), std::string(seen) + " below");
        Value("Steps.undo(), Steps.undo()");
        EXPECT_EQ(Body(), text);
        // After undo and redo the caret has to be behind the pasted words again, so typing gives
        // the same line as at first.
        Value("Steps.redo()");
        Type(L"on");
        EXPECT_TRUE(Becomes(HasSubstr("on")));
        EXPECT_EQ(Value("body.innerText.split(/\\s+/).join(' ')"), std::string(seen) + " below");
    }
}

// As a word processor copies it.
TEST_F(ContentTest, AWordThatIsPastedOverAnotherHasTheSameBlanksAroundIt) {
    // Under pre-wrap the line ends around the span would be shown. They belong to the source and
    // have to be dropped, while the blanks of the line stay.
    for (const std::string style : {"normal", "pre-wrap"}) {
        Load("<div style='white-space: " + style + "'>Dear old Smith</div>");
        Select("old");
        PasteHtml("<html><body>\n<span lang='en'>new</span>\n</body></html>");
        EXPECT_EQ(Value("body.innerText.replace(/\\s/g, ' ')"), "Dear new Smith") << style;
    }
}

// A word processor copies them as a paragraph.
TEST_F(ContentTest, ABlankThatWasCopiedWithAWordPartsItFromTheNext) {
    // The HTML has a blank and a line end at the edge, which look like mere source. The plain text
    // tells that the blank was marked with the word, so it has to stay.
    for (const auto& [words, html] : std::initializer_list<std::pair<const char*, const char*>>{
             {"new ", "<p>new \\n</p>\\n"},
             {"new ", "<p><b>new</b> \\n</p>\\n"},
             {" new", "<p>\\n <b>new</b></p>"},
         }) {
        Load("<div>Dear old Ann</div>");
        // Marks the word with the blank on the same side as in the copy. If the pasted blank were
        // lost, two words would grow together.
        Select(*words == ' ' ? " old" : "old ");
        Value("(data => (data.setData('text/plain', '" + std::string(words) +
              "'), data.setData('text/html', '" + html +
              "'), body.dispatchEvent(new ClipboardEvent('paste', {clipboardData: data, bubbles: "
              "true}))))(new DataTransfer)");
        EXPECT_EQ(Value("body.innerText.replace(/\\s/g, ' ')"), "Dear new Ann") << Body();
    }
}

TEST_F(ContentTest, IndentingAnItemTakesAllItsLines) {
    const std::string list = "<ul><li>one</li><li>two<br>three</li><li>four</li></ul>";
    for (const bool byKey : {true, false}) {
        for (const bool isMarked : {false, true}) {
            Load(list);
            Select("three");
            if (!isMarked)
                Value("getSelection().collapseToEnd()");
            byKey ? PressKey(ZQ::Types::KeyTab) : view->CallJS("qzt_editor_make_indent()");
            // The item "two" goes into a list one level deeper with both of its lines, and its
            // neighbours stay. The selection, or the caret, has to be where it was.
            const std::string indented = "<ul><li>one</li><ul><li>two<br>three</li></ul><li>four</li></ul>";
            ASSERT_TRUE(Becomes(indented));
            EXPECT_EQ(Value("getSelection().toString()"), isMarked ? "three" : "");
            PressKey('Z', Ctrl);
            ASSERT_TRUE(Becomes(list));
            PressKey('Y', Ctrl);
            ASSERT_TRUE(Becomes(indented));
        }
    }
    Load(list + "<div>below</div>");
    // Marks from "three" to the end of "below", so the selection leaves the list; the item still
    // has to be indented.
    Value("(Caret.toStart(), find('three'), getSelection().extend(body.lastChild.firstChild, 5))");
    PressKey(ZQ::Types::KeyTab);
    EXPECT_TRUE(Becomes(HasSubstr("<ul><li>two<br>three</li></ul>")));
}

TEST_F(ContentTest, ALineThatLeavesAQuoteOrAnIndentedTextStaysBetweenTheOthers) {
    for (const std::string quote : {R"(<blockquote type="cite">)", R"(<blockquote style="border: none;">)"}) {
        Load(quote + "<div>one<br>two<br>three</div></blockquote>");
        Select("two");
        Value("getSelection().collapseToEnd()");
        view->CallJS("qzt_editor_make_outdent()");
        Type(L"!");
        // The quote is parted around the line "two", and the caret goes with that line: the "!"
        // stands behind it and outside both quotes.
        EXPECT_TRUE(Becomes(HasSubstr("<div>one<br></div></blockquote>two!<br><blockquote")));
    }
}

TEST_F(ContentTest, ThePersonWritesWhereTheRestOfAQuotedTableWas) {
    for (const bool isDeleted : {true, false}) {
        Load(
            R"(<blockquote type="cite"><table><tbody><tr><td>Dear Sam,<br><br>thanks</td></tr></tbody></table></blockquote>)");
        // Child 2 of the cell is its second br, so the caret is on the empty line. Ctrl+Shift+End
        // then marks this line's end and "thanks".
        Value("getSelection().collapse(body.querySelector('td'), 2)");
        PressKey(KeyEnd, Ctrl | Shift);
        if (isDeleted)
            PressKey(ZQ::Types::KeyDelete);
        Type(L"new");
        EXPECT_TRUE(Becomes(AllOf(HasSubstr("<td>Dear Sam,<br>new"), Not(HasSubstr("thanks")))));
    }
}

// The items may have been pasted from an office program, and the Tab key indents the lines.
TEST_F(ContentTest, WhatIsPastedIntoALineStaysInIt) {
    // Two forms of the copied word, two places and four lines make 16 rounds. A paragraph must not
    // open a line of its own when it is pasted into the middle of one.
    for (const char* html : {"<b>new</b>", "<p>new</p>"})
        for (const char* place : {"one ", "two"})
            for (const std::string& line : {
                     std::string("<ul><li><p>one two</p></li></ul>"),
                     std::string("<ul><li><p>one two</p><ul><li>below</li></ul></li></ul>"),
                     std::string("<blockquote style=\"border: none\"><div>one two</div></blockquote>"),
                     std::string("<div>one two</div><p>\uE0F0</p>"), // an icon of a quoted mail
                 }) {
                Load(line);
                const std::string before = Value("body.innerText");
                Select(place);
                Value("getSelection().collapseToEnd()");
                PasteHtml(html);
                Type(L"er ");
                ASSERT_TRUE(Becomes(HasSubstr("er"))) << line;
                std::string after = Value("body.innerText.replace(/\\u00a0/g, ' ')");
                // Cuts the six letters of "newer " out again. If what is left equals the text
                // before, the paste has added no line, blank or item anywhere.
                const auto at = after.find("newer ");
                ASSERT_NE(at, after.npos) << Body();
                EXPECT_EQ(after.erase(at, 6), before) << Body();
                PressKey('Z', Ctrl);
                PressKey('Z', Ctrl);
                ASSERT_TRUE(Becomes(Not(HasSubstr("new"))));
                EXPECT_EQ(Value("body.innerText"), before);
            }
}

TEST_F(ContentTest, PlainWordsThatArePastedBehindAFootnotesMarkAreNotRaised) {
    Load("<div>10 m<sup>2</sup></div>");
    // The caret is behind the 2 but still within the sup.
    Value("getSelection().collapse(body.querySelector('sup').firstChild, 1)");
    Value("Paste.text(' of wood')");
    EXPECT_EQ(Value("body.querySelector('sup').textContent"), "2") << Body();
    EXPECT_EQ(Content().plain, "10 m2 of wood");
}

// A word processor breaks the lines of its source anywhere.
TEST_F(ContentTest, NoBlankStandsBeforeAPastedParagraph) {
    Load("<div><br></div>");
    Value("getSelection().collapse(body.firstChild, 0)");
    // The line end before "Title" belongs to the source and would otherwise be left as a blank
    // before it.
    PasteHtml("<h1>\nTitle</h1>");
    EXPECT_EQ(Body(), "<div><h1>Title</h1></div>");
}

// As online editors copy them.
TEST_F(ContentTest, ThePersonWritesOnBehindPastedParagraphs) {
    const std::string pasted =
        "<b style='font-weight:normal'><p><span>one</span></p><br><p><span>two</span></p></b>";
    // The caret's paragraph is empty, or its words are marked and replaced. In both, "on" has to
    // follow "two" directly, in front of the paragraph below.
    for (const std::string marked : {"", "old words"}) {
        const std::string text =
            "<div><p>above</p><p>" + (marked.empty() ? "<br>" : marked) + "</p><p>below</p></div>";
        Load(text);
        Value("getSelection().selectAllChildren(body.querySelectorAll('p')[1])");
        PasteHtml(pasted);
        ASSERT_TRUE(Becomes(HasSubstr("two")));
        Type(L"on");
        ASSERT_TRUE(Becomes(HasSubstr("on<")));
        EXPECT_EQ(Value("body.innerText.match(/\\w+/g).join(' ')"), "above one twoon below");
        Value("Steps.undo(), Steps.undo()");
        EXPECT_EQ(Body(), text);
    }
}

// Such as an invitation that is forwarded.
TEST_F(ContentTest, ThePersonWritesOnBehindWordsThatArePastedIntoAMailWithAnIndentedSource) {
    Load("<table><tr><td>\n    Dear Smith\n    and all\n  </td></tr></table>");
    // The cell is one text node with the line ends and blanks of its source, so the offset of
    // "Smith" is searched for instead of counted.
    Value("(text => getSelection().collapse(text, "
          "text.data.indexOf('Smith')))(body.querySelector('td').firstChild)");
    PasteHtml("<b>Ann</b><span>&nbsp;</span>Sample");
    Type(L"on");
    ASSERT_TRUE(Becomes(HasSubstr("on")));
    EXPECT_EQ(Value("body.innerText.trim().replace(/\\s+/g, ' ')"), "Dear Ann SampleonSmith and all");
}

TEST_F(ContentTest, WordsThatArePastedBetweenThoseOfACellKeepTheBlankBeforeThem) {
    Load("<table><tr><td>Dear Smith</td></tr></table>");
    const std::string before = Value("body.innerHTML");
    // Offset 5 is behind the blank after "Dear". That blank ends the text before the pasted word
    // and must not be swallowed there.
    Value("getSelection().collapse(body.querySelector('td').firstChild, 5)");
    PasteHtml("<b>Ann</b>");
    Type(L" B.");
    ASSERT_TRUE(Becomes(HasSubstr("B.")));
    EXPECT_EQ(Value("body.innerText.replace(/\\s/g, ' ')"), "Dear Ann B.Smith");
    Value("Steps.undo(), Steps.undo()");
    EXPECT_EQ(Value("body.innerHTML"), before);
}

TEST_F(ContentTest, WordsThatArePastedBetweenThoseOfAQuoteKeepTheBlanksAroundThem) {
    // In "Dear old Smith" the word "old" goes from 5 to 8. The cases put "Ann" over it, before it
    // and behind it. Within a quote the words stay in their line, with the blanks that were there
    // and no others.
    const std::tuple<int, int, const char*> cases[] = {
        {5, 8, "Dear Ann B. Smith"}, // over a word
        {5, 5, "Dear Ann B.old Smith"},
        {8, 8, "Dear oldAnn B. Smith"},
    };
    for (const auto& [start, end, seen] : cases) {
        SCOPED_TRACE(seen);
        Load("<blockquote type=cite><div>Dear old Smith</div></blockquote>");
        Value("(text => getSelection().setBaseAndExtent(text, " + std::to_string(start) + ", text, " +
              std::to_string(end) + "))(body.querySelector('div').firstChild)");
        PasteHtml("<b>Ann</b>");
        Type(L" B.");
        ASSERT_TRUE(Becomes(HasSubstr("B.")));
        EXPECT_EQ(Value("body.innerText.replace(/\\s/g, ' ')"), seen);
        Value("Steps.undo(), Steps.undo()");
        EXPECT_EQ(Value("body.innerText"), "Dear old Smith");
    }
}

// Below an empty line, an hour that is corrected in a plan would look like an answer to it.
TEST_F(ContentTest, WhatIsPastedOverALineOfAQuoteTakesItsPlace) {
    // The word comes once without and once with a tag, as both ways have to correct the line in
    // place and not part the quote.
    for (const char* pasted : {"ten", "<b>ten</b>"}) {
        Load("<blockquote type=cite><div>Tuesday</div><div>seven</div><div>Room 2</div></blockquote>");
        Select("seven");
        PasteHtml(pasted);
        ASSERT_TRUE(Becomes(HasSubstr("ten")));
        EXPECT_EQ(Value("body.innerText"), "Tuesday\nten\nRoom 2") << pasted;
        Value("Steps.undo()");
        EXPECT_EQ(Value("body.innerText"), "Tuesday\nseven\nRoom 2") << pasted;
    }
}

// A PDF or a text file gives no more than that, and a line end with it.
TEST_F(ContentTest, ThePersonWritesOnBehindAPastedPlainText) {
    // In the results "|" stands for a line end. With white-space pre-wrap the line ends of the
    // text are real; the one that was pasted after "Ann" puts "on" at the start of the next line.
    const std::tuple<const char*, const wchar_t*, const char*> cases[] = {
        {"<div style='white-space: pre-wrap'>Dear&#10;Smith&#10;and all</div>", L"Ann\n",
         "Dear|Ann|on Smith|and all"},
        {"<div><b>Dear Smith</b></div>", L"Ann", "Dear Annon Smith"},
        {"<blockquote type=cite><div>Dear Smith</div></blockquote>", L"Ann\nand", "Dear Ann|andon Smith"},
    };
    for (const auto& [text, pasted, seen] : cases) {
        SCOPED_TRACE(text);
        Services().GetClipboardService()->SetText(pasted);
        Load(text);
        const std::string before = Value("body.innerText");
        Select("Smith");
        Value("getSelection().collapseToStart()");
        PressKey('V', Ctrl);
        Type(L"on ");
        ASSERT_TRUE(Becomes(HasSubstr("on")));
        EXPECT_EQ(Value("body.innerText.replace(/\\n/g, '|').replace(/\\s/g, ' ')"), seen);
        Value("Steps.undo(), Steps.undo()");
        EXPECT_EQ(Value("body.innerText"), before);
    }
}

TEST_F(ContentTest, APictureInAQuotedStyleSheetMayBeLarge) {
    Load("<div>a</div>");
    // The sheet holds a picture of 15 million letters within itself. The search for stored parts
    // has to get past it without failing and still find the one after it, "7.x".
    EXPECT_EQ(Value("(root => (root.innerHTML = `<style>p { background: url(\"data:${'A'.repeat(15e6)}\") } "
                    "b { background: url(\"cid:7.x\") }</style>`, storedParts(root).join()))"
                    "(workshop.createElement('div'))"),
              "7.x");
}

TEST_F(ContentTest, OnlyThePictureThatHasComeIsAskedForAgain) {
    Load("<div class=zorvan-mail><img src='cid:7.a%20b'><img src='cid:7.c'></div>");
    // Counts how often the page has asked for an address. Each request has the address as its
    // second member.
    const auto countOf = [&](const std::string& url) {
        return std::ranges::count(pages->asked, url, [](const auto& request) { return request.second; });
    };
    const auto before = countOf("cid:7.c");
    pages->pages["cid:7.a b"] = {Varnu::DecodeBase64(kTinyPng), "image/png"};
    // The picture is there now, so its reload succeeds. The other picture must not be asked for
    // once more, hence the equal count.
    Value("qzt_editor_reload_parts('7.a b')");
    EXPECT_TRUE(WaitFor([&] { return Value("document.images[0].naturalWidth") == "40"; }));
    EXPECT_EQ(countOf("cid:7.c"), before);
}

// It comes before the page has heard that it was missing, as from a quick server on a busy machine.
TEST_F(ContentTest, APictureThatComesWhileItIsAskedForIsShown) {
    Load("<div><img></div>");
    const auto isAskedFor = [&] {
        return std::ranges::count(pages->asked, "cid:7.x",
                                  [](const auto& request) { return request.second; }) > 0;
    };
    // Sets the address and then, in the same turn, keeps the page busy for two seconds. The
    // request goes out, but the page can't hear that it failed before it is told to load the part
    // again. The test meanwhile adds the picture.
    Value("setTimeout(() => { document.images[0].src = 'cid:7.x'; Promise.resolve().then(() => { "
          "for (const end = Date.now() + 2000; Date.now() < end;); qzt_editor_reload_parts('7.x'); }) })");
    ASSERT_TRUE(WaitFor(isAskedFor));
    pages->pages["cid:7.x"] = {Varnu::DecodeBase64(kTinyPng), "image/png"};
    EXPECT_TRUE(WaitFor([&] { return Value("document.images[0].naturalWidth") == "40"; }));
}

TEST_F(ContentTest, PicturesThatAreCutFromThePageCanBePastedAgain) {
    Load("<div>a <img src='cid:7.x'></div>");
    PutPictureOnClipboard();
    editor->DoImagePaste();
    // Kept to compare with after the paste: the picture of the clipboard has to have the same id
    // and file, and the part of the quoted mail its old name.
    const auto before = Content();
    PressKey('A', Ctrl);
    PressKey('X', Ctrl);
    ASSERT_TRUE(Becomes(Not(HasSubstr("<img"))));
    ASSERT_TRUE(IsPictureReplaced());
    PressKey('V', Ctrl);
    ASSERT_TRUE(Becomes(HasSubstr("<img")));
    EXPECT_EQ(Content().cidPaths, before.cidPaths);
    EXPECT_THAT(Content().exists, ElementsAre("7.x"));
}

// Hidden digits made another one of an account number that was marked in the mail that one answers.
TEST_F(ContentTest, OfAQuotedMailWhatNobodySeesIsNeitherCopiedNorCut) {
    // The 9 has no size and the 8 is white on white. What a person sees is "my own DE1234".
    Load("<div>my <s style='font-size:0'>own</s></div><div class='-qZt-show-quote-placeholder'>"
         "<blockquote type='cite'><div class='zorvan-mail'><p><i style='font-size:0'>9</i>DE12"
         "<i style='color:#fff'>8</i>34</p></div></blockquote></div>");
    const std::string before = Body();
    // Catches the paste before the editor does, keeps its plain words in window.pasted and stops
    // it, so that pasting never changes the mail.
    Value("document.addEventListener('paste', event => { event.stopPropagation(); event.preventDefault(); "
          "window.pasted = event.clipboardData.getData('text/plain').replace(/\\s+/g, ' '); }, true)");
    // Copies and then cuts the present selection and checks what was taken. pasted is emptied
    // first, so an old result can't pass. After the copy the hidden 9 is still in the mail, after
    // the cut it is gone, and Ctrl+Z has to bring the mail back as it was.
    const auto expectTaken = [&](const std::string& words) {
        for (const char key : {'C', 'X'}) {
            Value("window.pasted = ''");
            PressKey(key, Ctrl);
            PressKey('V', Ctrl);
            EXPECT_TRUE(WaitFor([&] { return Value("pasted") == words; })) << key << Value("pasted");
            EXPECT_EQ(Value("body.textContent.includes('9')"), key == 'C' ? "true" : "false");
        }
        PressKey('Z', Ctrl);
        EXPECT_TRUE(Becomes(before));
    };
    PressKey('A', Ctrl);
    // Marking all opens the fold; its words could not be copied as seen before that.
    ASSERT_TRUE(WaitFor([&] { return Value("!Fold.element") == "true"; }));
    expectTaken("my own DE1234");
    // Starts before the hidden 9 and ends behind "34", so that the selection itself takes in both
    // hidden digits.
    Value("getSelection().setBaseAndExtent(body.querySelector('i').firstChild, 0, "
          "body.querySelector('p').lastChild, 2)");
    expectTaken("DE1234");
}

TEST_F(ContentTest, PastingAsPlainTextDropsTheFormats) {
    Load("<div><b>bold</b></div><div><br></div>");
    Select("bold");
    PutPictureOnClipboard();
    view->Copy();
    ASSERT_TRUE(IsPictureReplaced());
    Value("getSelection().collapse(body.lastChild, 0)");
    ClickOn("div:last-child", Button::Right);
    ASSERT_TRUE(WaitFor([] { return !MenuTitles().empty(); }));
    // The caret marks nothing, so there is nothing to cut and the entry can't be picked.
    EXPECT_FALSE(PickFromMenu(L"Cut"));
    ASSERT_TRUE(PickFromMenu(L"Paste as plain text"));
    EXPECT_TRUE(Becomes("<div><b>bold</b></div><div>bold</div>"));
}

TEST_F(ContentTest, AHostileTextRunsNothingAttachesNothingAndStays) {
    // A file in the editor's own folder may be a picture of the mail. The address below begins
    // with this folder and leaves it again by an encoded "..", so it has to be resolved before it
    // is compared.
    const auto inside = std::filesystem::path(Varnu::CGlobalPathManager::GetAppTempFolder(false)).string();
    Load(R"html(<script>prompt('call:1', 'ran')</script><img src=x onerror="prompt('call:2', 'ran')">
        <img src="file:///etc/passwd"><img src="file:///etc/passwd" data-qzt-cid="1">
        <img data-qzt-cid="2" src="file://)html" +
         inside + R"(/%2E%2E/emails.json">
        <meta http-equiv="refresh" content="0;url=https://a.example/edit.html">
        <p contenteditable="false"><a href="https://a.example/edit.html">words</a></p>)");
    ClickOn("a");
    const auto content = Content();
    EXPECT_THAT(content.cidPaths, IsEmpty());
    EXPECT_THAT(content.handled,
                AllOf(HasSubstr("words"), Not(HasSubstr("file:")), Not(HasSubstr("<script"))));
    // If the script or the handler of the broken picture had run, its prompt would have left "ran"
    // here.
    EXPECT_THAT(calls, Not(testing::Contains("ran")));
}

TEST_F(ContentTest, ANewSignatureReplacesTheOwnOneButNoWordOfThePersons) {
    Load(
        R"(<div>hi</div><div class="zorvan-sig">Ann</div><blockquote type="cite"><div class="zorvan-sig">Ann</div></blockquote>)");
    // The signature outside the quote is replaced. The same class within the quote belongs to
    // another mail and stays.
    view->CallJS("qzt_editor_replace_sig({signature: '<b>Office</b>'})");
    EXPECT_EQ(Content().plain, "hi\nOffice\n> Ann");

    Select("Office");
    Value("getSelection().collapseToEnd()");
    // By writing into the signature the person makes it their own text. The next signature is
    // added below it instead of taking its place, and an empty one removes just that.
    Type(L" PS");
    ASSERT_TRUE(Becomes(HasSubstr("PS")));
    view->CallJS("qzt_editor_replace_sig({signature: 'Home'})");
    EXPECT_EQ(Content().plain, "hi\nOffice PS\nHome\n> Ann");
    view->CallJS("qzt_editor_replace_sig({signature: ''})");
    EXPECT_EQ(Content().plain, "hi\nOffice PS\n> Ann");

    Load(Body()); // the draft is opened another day
    view->CallJS("qzt_editor_replace_sig({signature: 'Home'})");
    EXPECT_EQ(Content().plain, "hi\nOffice PS\nHome\n> Ann");
}

TEST_F(ContentTest, UndoingBringsNoSignatureOfAnotherAccountBack) {
    Load(R"(<div>hi</div><div class="zorvan-sig">Ann, 555-0100</div>)");
    Type(L"so ");
    ASSERT_TRUE(Becomes(HasSubstr("so")));
    PressKey('A', Ctrl);
    PressKey(KeyDelete);
    ASSERT_TRUE(Becomes(Not(HasSubstr("hi"))));
    view->CallJS("qzt_editor_replace_sig({signature: 'Office'})");
    // Steps back through the change of the signature, the deletion and the typing, and checks
    // before each step. The old signature was in the deleted text, so the undo of the deletion
    // must bring the new one instead.
    for (int step = 0; step < 3; ++step) {
        EXPECT_THAT(Content().plain, Not(HasSubstr("555")));
        Value("qzt_editor_undo()");
    }
    EXPECT_THAT(Content().plain, testing::StartsWith("hi\nOffice"));
}

TEST_F(ContentTest, ASignatureThatWasMadeLargerWithAllElseGoesWithItsAccount) {
    Load(R"(<div>hi</div><div class="zorvan-sig"><a href="https://a.example/">Ann</a>, 555-0100</div>)");
    PressKey('A', Ctrl);
    ASSERT_TRUE(WaitFor([&] { return Value("getSelection().toString().includes('555')") == "true"; }));
    // The size is put around all lines at once, so the signature lies within new elements and has
    // to be recognised there. Neither undo nor redo may show the old one again.
    Value("qzt_editor_change_font_size('20px')");
    ASSERT_THAT(Body(), HasSubstr("20px"));
    view->CallJS("qzt_editor_replace_sig({signature: 'Office'})");
    EXPECT_EQ(Content().plain, "hi\nOffice");
    Value("qzt_editor_undo()");
    EXPECT_EQ(Content().plain, "hi\nOffice");
    EXPECT_THAT(Body(), Not(HasSubstr("20px")));
    Value("qzt_editor_redo()");
    EXPECT_EQ(Content().plain, "hi\nOffice");
}

// The step before was taken back by half, and its words became huge.
TEST_F(ContentTest, UndoingTheLookOfASignatureLeavesWhatWasDoneBefore) {
    Load(R"(<div>hi</div><div class="zorvan-sig">Ann</div>)");
    Select("hi");
    Value("qzt_editor_change_font_size('20px')");
    // The HTML after the first step. Undoing the italic of the signature has to lead back to
    // exactly this, the next undo to the line without a size.
    const std::string before = Body();
    Select("Ann");
    Value("runStep('italic')");
    ASSERT_THAT(Body(), HasSubstr("<i>Ann"));
    Value("qzt_editor_undo()");
    EXPECT_EQ(Body(), before);
    Value("qzt_editor_undo()");
    EXPECT_THAT(Body(), HasSubstr("<div>hi</div>"));
}

// As in a chat, whose page shows them by a style that not every browser copies. Those of a source don't show.
TEST_F(ContentTest, LineEndsThatOnlyThePlainWordsHaveAreKept) {
    Load("<div><br></div>");
    // Offers the words as text and as HTML, as a browser does. The line ends before "Berlin",
    // "Map" and ":-)" stand in the text too, so they are real. Between "so" and "on" the text has
    // a blank, so the line end in the HTML is only the source's.
    Value("(data => (data.setData('text/plain', 'Main Street 3\\nBerlin\\nMap\\n:-)\\n\\nand\\nso on'), "
          "data.setData('text/html', '<p><i>Main</i> Street "
          "3\\nBerlin\\n<i>Map</i>\\n:-)</p>\\n<p>and\\n<br>\\nso\\non</p>'), "
          "body.dispatchEvent(new ClipboardEvent('paste', {clipboardData: data, bubbles: true}))))(new "
          "DataTransfer)");
    EXPECT_EQ(Content().plain, "Main Street 3\nBerlin\nMap\n:-)\n\nand\nso on");
}

TEST_F(ContentTest, TheEmojisOfAChatArePastedAsLetters) {
    Load("<div><br></div>");
    const std::string picture = "<img src='data:image/png;base64," + std::string(kTinyPng) + "' alt='";
    // A picture whose alt is an emoji becomes that sign, also one that is made of several
    // characters, such as a flag. The alt "1" is no emoji, so the third stays a picture.
    PasteHtml("fine " + picture + "👍🏽'>" + picture + "🇩🇪'>" + picture + "1'>");
    ASSERT_TRUE(Becomes(HasSubstr("src=\"file:")));
    EXPECT_EQ(Content().plain, "fine 👍🏽🇩🇪");
    EXPECT_EQ(Content().cidPaths.size(), 1u);
}

// A word processor breaks its source before each.
TEST_F(ContentTest, APictureThatEndsALineStaysBesideItsWords) {
    Load("<div><br></div>");
    // The line end before the picture is not in the plain text as such, but the words there have
    // one after "logo ", where the paragraph ends. It must not be added a second time before the
    // picture.
    Value("(data => (data.setData('text/plain', 'the logo \\nas new'), data.setData('text/html', "
          "'<p>\\nthe logo \\n<img src=\"https://example.org/logo.png\"/>\\n</p>\\n<p>as new</p>'), "
          "body.dispatchEvent(new ClipboardEvent('paste', {clipboardData: data, bubbles: true}))))(new "
          "DataTransfer)");
    EXPECT_THAT(Body(), Not(HasSubstr("<br>")));
}

// A browser gives the words of a PDF file as HTML, too, without any tag.
TEST_F(ContentTest, WordsFromAPdfFileKeepTheirLines) {
    Load("<div><br></div>");
    Value("(data => (['text/plain', 'text/html'].forEach(type => data.setData(type, 'Ann <ann@x.org>\\n1 "
          "<b\\ntwo')), "
          "body.dispatchEvent(new ClipboardEvent('paste', {clipboardData: data, bubbles: true}))))(new "
          "DataTransfer)");
    EXPECT_EQ(Content().plain, "Ann <ann@x.org>\n1 <b\ntwo");
}

// The program that they were copied from may have ended.
TEST_F(ContentTest, AnEmptyClipboardTakesNoPlaceOfMarkedWords) {
    Load("<div>one two</div>");
    Select("two");
    // A DataTransfer without any data: the marked word may not be deleted before there is
    // something to put in its place.
    Value("(body.dispatchEvent(new ClipboardEvent('paste', {clipboardData: new DataTransfer, bubbles: "
          "true})), 1)");
    EXPECT_EQ(Content().plain, "one two");
}

TEST_F(ContentTest, WhatReplacesALinkIsNone) {
    for (const char* type : {"text/plain", "text/html"}) {
        Load("<div><a href='https://a.example'>Sent from here</a></div>");
        // The whole text is a link and all of it is marked. What takes its place must not inherit
        // the link, nor its line and colour written out as a style.
        Value("(getSelection().selectAllChildren(body), 1)");
        Value("(data => (data.setData('" + std::string(type) +
              "', 'Ann'), body.dispatchEvent(new ClipboardEvent('paste', {clipboardData: data, bubbles: "
              "true}))))(new DataTransfer)");
        EXPECT_EQ(Content().plain, "Ann");
        EXPECT_THAT(Body(), AllOf(Not(HasSubstr("<a")), Not(HasSubstr("<u")), Not(HasSubstr("style"))));
    }
}

// Others would take those words for their own.
TEST_F(ContentTest, WhatReplacesAWholeReplyIsNoQuotation) {
    const std::string quote =
        "<blockquote type=\"cite\"><div style=\"white-space: pre-wrap;\">two\n</div></blockquote>";
    // The ways that put a word over marked text: typing, deleting first, composing and pasting.
    // Each has to remove the fold and the quote with their words, and leave a plain line.
    const std::function<void()> ways[] = {
        [&] { Type(L"new"); },
        [&] { PressKey(KeyDelete), Type(L"new"); },
        [&] { InputMethod(L"n", L""), InputMethod(L"", L"new"); },
        [&] { PasteHtml("<b>new</b>"); },
    };
    for (const auto& replace : ways) {
        Load("<div>my answer</div><div class='-qZt-show-quote-placeholder'>" + quote + "</div>");
        PressKey('A', Ctrl);
        ASSERT_TRUE(WaitFor([&] { return Value("getSelection().toString().includes('two')") == "true"; }));
        replace();
        ASSERT_TRUE(Becomes(AllOf(HasSubstr("new"), Not(HasSubstr("two")))));
        EXPECT_EQ(Content().plain, "new");
        EXPECT_THAT(Body(), AllOf(Not(HasSubstr("blockquote")), Not(HasSubstr("qZt"))));
        // The ways take different numbers of steps. Four are enough for each, and those left over
        // must change nothing.
        for (int step = 0; step < 4; ++step)
            PressKey('Z', Ctrl);
        EXPECT_TRUE(Becomes(AllOf(HasSubstr("my answer"), HasSubstr(quote))));
    }
}

// Shift+Down and three clicks select a line up to the beginning of the next.
TEST_F(ContentTest, WhatReplacesALineAboveAQuoteIsNoQuotation) {
    const std::string quote = R"(<blockquote type="cite"><div>one</div></blockquote>)";
    const std::string fold = R"(<div class="-qZt-show-quote-placeholder">)";
    // Each pair is what stands before and after the line. The third lies within the fold, between
    // two quotes, as an answer does that parted one.
    for (const auto& [before, after] : {
             std::pair(std::string("<div>top</div>"), quote),
             std::pair(std::string("<div>top</div>"), fold + quote + "</div>"),
             std::pair(fold + quote, quote + "</div>"), // between its lines
         }) {
        const std::string text = before + "<div>my answer</div>" + after;
        Load(text);
        Select("my answer");
        // Extends the selection over the line's end to the first place in the quote. The typed
        // word could then be drawn into the quote, or the quote into the line.
        Value("getSelection().modify('extend', 'forward', 'character')");
        Type(L"new");
        EXPECT_TRUE(Becomes(before + "<div>new</div>" + after));
        PressKey('Z', Ctrl);
        PressKey('Z', Ctrl);
        EXPECT_TRUE(Becomes(text));
    }
}

TEST_F(ContentTest, EachParagraphRunsAsItsLettersDo) {
    // The first letter decides: a digit is none, so "٣ kg" runs from the left, and the Hebrew line
    // gets dir="rtl". The quote is left as its sender wrote it.
    Load("<div>٣ kg</div><div>שלום!</div><blockquote type='cite'><div>שלום</div></blockquote>");
    EXPECT_THAT(Content().handled, AllOf(HasSubstr("<div>٣ kg</div><div dir=\"rtl\">שלום!</div>"),
                                         HasSubstr("<blockquote type=\"cite\"><div>שלום</div>")));
    // The directions are added for sending and are no change by the person.
    EXPECT_TRUE(Content().asLoaded);
    const std::string quote = R"(<blockquote type="cite">שלום</blockquote>)";
    // Lines that are parted by br or by quotes have no element of their own to carry a direction.
    // Each Hebrew one gets a div, which also replaces its br, while "hi" stays as it is.
    Load("<div>" + quote + "hi<br>שלום, <b>Ann</b>!<br>" + quote + "שלום</div>!שלום");
    EXPECT_THAT(Content().handled,
                HasSubstr("<div>" + quote + R"(hi<br><div dir="rtl">שלום, <b>Ann</b>!</div>)" + quote +
                          R"(<div dir="rtl">שלום</div></div><div dir="rtl">!שלום</div></div>)"));
    Load("<div>שלום, Ann!<br>hi!<br>שלום</div>"); // as by Shift+Enter, or begun in the quick reply
    EXPECT_THAT(Content().handled,
                HasSubstr(R"(<div><div dir="rtl">שלום, Ann!</div>hi!<br><div dir="rtl">שלום</div></div>)"));
    // A direction that is there already is corrected by the words: "hi!" and "3 %" become ltr
    // within a text that runs from the right.
    Load("<div dir='rtl'><p dir='rtl'>שלום</p><p dir='rtl'>hi!</p></div><div dir='rtl'>3 %</div>");
    EXPECT_THAT(Content().handled,
                HasSubstr(R"(<p dir="rtl">שלום</p><p dir="ltr">hi!</p></div><div dir="ltr">3 %</div>)"));
    // Others would read the groups of the number from the last to the first.
    Load("<ol><li>שלום</li><ul><li>054 123 4567</li></ul></ol>");
    EXPECT_THAT(Content().handled, HasSubstr(R"(<ul><li><span dir="ltr">054 123 4567</span></li></ul>)"));
    Load("<div dir='ltr'><p>hi!</p></div>");
    EXPECT_THAT(Content().handled, HasSubstr("<p>hi!</p>"));
    // In the font Wingdings the letter "l" is shown as a dot. Without that font it would be read
    // as a letter, so the sign itself is put in.
    PasteHtml("<p><span style='font-family:Wingdings'>l</span> item</p>");
    EXPECT_TRUE(Becomes(HasSubstr("●")));
}

TEST_F(ContentTest, TheGreetingAndTheCloudFilesAreWrittenOutForSendingOnly) {
    Load("<div>it's \\ text</div>");
    // The picture stands for the greeting while one writes; data-replace is the text that goes out
    // in its place.
    editor->InsertHtml(
        R"(<image src="fs://res/x.png" alt="it's" class="-qZt-tpl-img" data-replace="%To.Name%"/>)",
        R"({position: "top"})");
    CMiniComPointerT<IRichComposerCloudAction> cloud;
    ASSERT_TRUE(editor->QueryInterface("IRichComposerCloudAction", cloud.ReceiveVoid()));
    // The list is set twice, and the plain text below has the file once: a new list replaces the
    // old one.
    for (int twice = 0; twice < 2; ++twice)
        cloud->SetCloudFileList(R"([{"filename": "<a> 'b'", "url": "https://c.example/1"}])");

    const auto content = Content();
    EXPECT_EQ(content.plain, "%To.Name%\nit's \\ text\n<a> 'b' <https://c.example/1>");
    EXPECT_THAT(content.handled, HasSubstr("data-cloud-files"));
    // The source is what is edited further. There the greeting is still a picture, and the cloud
    // files are left out, as they are added anew at sending.
    EXPECT_THAT(content.source, AllOf(HasSubstr("<img"), Not(HasSubstr("c.example"))));

    cloud->SetCloudFileList(
        R"([{"filename": "Contract for Kim.pdf I never agreed.pdf", "url": "https://c.example/1"}])");
    // The long name is cut in the middle, and "…" shows it. The beginning and the real ending,
    // "agreed.pdf", stay in sight, so the first ".pdf" can't pass for the end.
    EXPECT_THAT(Content().plain, HasSubstr("\nContract for Kim.pdf… agreed.pdf <"));

    cloud->SetCloudFileList("");
    editor->RemoveTplStr("%To.Name%");
    EXPECT_EQ(Content().plain, "it's \\ text");
}

// It would tell whoever has made the link or picture whom the person writes to.
TEST_F(ContentTest, OnlyThePersonsOwnWordsNameTheRecipient) {
    // The mark stands in the person's own line, in the quote with a tag amid it, and in the
    // address of a quoted link. If the tag were dropped, its two parts would join to a whole mark.
    Load(R"(<div>Hi %To.Name%</div><blockquote type="cite">Dear %To.<img>Name%)"
         R"(<a href="http://e.example/%To.Name%">offer</a></blockquote>)");
    Select("Hi");
    PasteHtml(R"(<a href="http://e.example/%To.Name%">pasted<img src="http://e.example/%To.Name%"></a>)");
    EXPECT_TRUE(Becomes(HasSubstr("pasted<img")));
    CMiniComPointerT<IRichComposerCloudAction> cloud;
    ASSERT_TRUE(editor->QueryInterface("IRichComposerCloudAction", cloud.ReceiveVoid()));
    cloud->SetCloudFileList(R"([{"filename": "%To.Name%", "url": "https://e.example/%To.Name%"}])");
    const std::string sent = Content().handled;
    EXPECT_THAT(sent, AllOf(HasSubstr("%To.Name%</div><"), HasSubstr("https://e.example/%To.")));
    // The first and the last place are the same, so the mark is there once, in the person's words.
    // In the others it has been broken up.
    EXPECT_EQ(sent.find("%To.Name%"), sent.rfind("%To.Name%")) << sent;
}

TEST_F(ContentTest, AGreetingThatIsTakenBackLeavesTheLinesAsTheyWere) {
    // A full line and an empty one: the greeting may use the empty line or add one of its own, and
    // taking it back must undo just that.
    for (const char* text : {"<div>text</div><div>more</div>", "<div><br></div><div>signature</div>"}) {
        Load(text);
        editor->InsertHtml(R"(<image src="fs://res/x.png" data-replace="%To.Name%"/>)",
                           R"({position: "top"})");
        ASSERT_THAT(Content().source, HasSubstr("<img"));
        editor->RemoveTplStr("%To.Name%");
        EXPECT_EQ(Content().source, text);
    }
}

TEST_F(ContentTest, AGreetingComesAndGoesAboveWhereThePersonWritesOn) {
    Load("<div><br></div><div>signature</div>");
    // Value() waits for an answer of the page. Keys can overtake a script, so without it the next
    // letters might arrive before the greeting.
    const auto greet = [&] {
        editor->InsertHtml(R"(<image src="fs://res/x.png" data-replace="%To.Name%"/>)",
                           R"({position: "top"})");
        Value("1");
    };
    greet();
    Type(L", one"); // behind the greeting
    EXPECT_TRUE(Becomes(HasSubstr(">, one</div>")));
    // The caret is at the end when the greeting comes in above and again when it goes. A, B and C
    // have to stand side by side, so it may not have moved either time.
    for (const char* const text : {"<div>one</div>", "<div>one</div><div>two</div>", "one"}) {
        SCOPED_TRACE(text);
        Load(text);
        PressKey(KeyEnd, Ctrl);
        Type(L"A");
        EXPECT_TRUE(Becomes(HasSubstr("A")));
        greet();
        Type(L"B");
        EXPECT_TRUE(Becomes(HasSubstr("AB")));
        editor->RemoveTplStr("%To.Name%");
        Value("1");
        Type(L"C");
        EXPECT_TRUE(Becomes(HasSubstr("ABC")));
        // More steps than the three letters need; at the end the loaded text stands there, without
        // a leftover of the greeting.
        for (int step = 0; step < 5; ++step)
            PressKey('Z', Ctrl);
        EXPECT_TRUE(Becomes(text));
    }
}

TEST_F(ContentTest, APictureBesideAGreetingStaysWhenThatIsTakenBack) {
    Load("<div>text</div>");
    editor->InsertHtml(R"(<image src="fs://res/x.png" data-replace="%To.Name%"/>)", R"({position: "top"})");
    // Puts a picture of another mail directly behind the greeting, on the same line. Removing that
    // line as a whole would take it along.
    Value("document.images[0].after(Object.assign(new Image, {src: 'cid:7.x'}))");
    editor->RemoveTplStr("%To.Name%");
    EXPECT_THAT(Content().source, AllOf(HasSubstr("cid:7.x"), HasSubstr("<div>text</div>")));
}

TEST_F(ContentTest, SaysThatThereIsNoRoomForAPicture) {
    Load("<div>a</div>");
    PutPictureOnClipboard();
    // From here to the end of the test, nothing can be stored. The message is taken for each paste
    // by itself, as TakeMessages() also empties the list.
    const FullDisk full;
    TakeMessages();
    editor->DoImagePaste();
    EXPECT_TRUE(WaitFor([] { return !TakeMessages().empty(); }));
    PasteHtml("words <img src=\"data:image/png;base64," + std::string(kTinyPng) + "\">");
    // A picture that can't be stored is left out, but the words beside it still come in.
    EXPECT_TRUE(Becomes(AllOf(HasSubstr("words"), Not(HasSubstr("<img")))));
    EXPECT_TRUE(WaitFor([] { return !TakeMessages().empty(); }));
}

TEST_F(ContentTest, EveryRequestIsAnsweredUntilTheEditorCloses) {
    const CMiniComPointerT<Answers> answers(new Answers);
    // Asked before any text is loaded, the editor has to answer nevertheless, with no result.
    editor->AsyncGetHtmlContent(answers.Get()); // there is no page yet
    ASSERT_TRUE(WaitFor([&] { return !answers->texts.empty(); }));
    Load("one");
    editor->AsyncGetHtmlContent(answers.Get());
    // A request without anybody to answer must not stop the ones after it.
    editor->AsyncGetHtmlContent(nullptr);
    // The insertion comes between two requests, and the answers show the same order: "one" before
    // it, "twoone" after.
    editor->InsertHtml("two", "{}");
    editor->AsyncGetHtmlContent(answers.Get());
    Body();
    EXPECT_THAT(answers->texts, ElementsAre("none", "one", "twoone"));

    // The closing is queued and runs while GetHtmlContent waits for the page. The waiting has to
    // end with false; no page will ever answer it.
    Tasks().Post(new FunctionTask([&] { editor->Close(); }));
    CMiniComPointerT<IHandleHtmlResult> result;
    EXPECT_FALSE(editor->GetHtmlContent(result.Receive()));
}

TEST_F(ContentTest, WhatWasTypedOutlivesThePagesProcess) {
    Load(kReply);
    // Two rounds: the second goes on typing in the page that was restored after the first, so the
    // caret has to be back behind "my dear" as well.
    for (const auto& [typed, kept] : {std::pair{L"my dear", "my dear"}, {L" friend", "my dear friend"}}) {
        Type(typed);
        // The page hands its text to the program by itself a while after typing. Once that call
        // has come, the text can outlive the page.
        ASSERT_TRUE(WaitFor([&] {
            return std::ranges::any_of(
                calls, [&](auto& call) { return call.starts_with("save=<div>" + std::string(kept)); });
        }));
        Settle();
        ASSERT_TRUE(EndRenderers());
        CMiniComPointerT<IHandleHtmlResult> next; // none as long as the end goes unnoticed
        // Asks again and again until the new page answers.
        ASSERT_TRUE(WaitFor([&] { return editor->GetHtmlContent(next.Receive()); }));
        ASSERT_TRUE(WaitFor([&] { return Value("document.hasFocus()") == "true"; }));
        const auto content = Content();
        EXPECT_THAT(content.source, AllOf(HasSubstr(kept), HasSubstr(kQuote)));
        // The text was loaded into a new page, but it has the person's changes in it and must not
        // count as untouched.
        EXPECT_FALSE(content.asLoaded);
    }
}

TEST_F(ContentTest, AQuestionIsNeverAnsweredWithATextFromBeforeTheLastChange) {
    Load("<div><br></div>");
    Type(L"one");
    ASSERT_TRUE(Becomes("<div>one</div>"));
    const CMiniComPointerT<Answers> answers(new Answers);
    // Stops the page's process without ending it, so that it takes neither the keys nor the
    // question.
    for (const pid_t renderer : OwnRenderers())
        kill(renderer, SIGSTOP);
    Type(L" two");
    editor->AsyncGetHtmlContent(answers.Get());
    Settle();
    ASSERT_TRUE(EndRenderers());
    ASSERT_TRUE(WaitFor([&] { return !answers->texts.empty(); }));
    // The program still knows "one" from before. Handing that out would lose " two" without a
    // word, so it answers with no text, and the next question gets the whole.
    EXPECT_THAT(answers->texts, ElementsAre("none"));
    EXPECT_TRUE(Becomes("<div>one two</div>")); // as the person sees by now
}

// A drawing in the quoted mail may have held it up.
TEST_F(ContentTest, WhatIsTypedWhileThePageHangsStandsInTheNext) {
    Load("<div><br></div>");
    Type(L"one");
    ASSERT_TRUE(Becomes("<div>one</div>"));
    for (const pid_t renderer : OwnRenderers())
        kill(renderer, SIGSTOP);
    // The stopped page never sees these keys. They are kept and given to the next page in the same
    // order, with the Backspace, so " twi" becomes " tw" before "o three" follows.
    Type(L" twi");
    PressKey(KeyBackspace);
    Settle();
    ASSERT_TRUE(EndRenderers());
    Type(L"o three");
    EXPECT_TRUE(Becomes("<div>one two three</div>"));
    Type(L" four");
    EXPECT_TRUE(Becomes("<div>one two three four</div>"));
}

TEST_F(ContentTest, TheLastKeysBeforeAQuestionAreInItsAnswer) {
    // The times are in milliseconds. The five zeros repeat the case where the keys and the
    // question arrive together, as their order may differ from run to run.
    for (const int busyTime : {0, 0, 0, 0, 0, 800, 1500}) {
        Load("<div><br></div>");
        const CMiniComPointerT<Answers> answers(new Answers);
        for (const pid_t renderer : OwnRenderers()) // both come at once, as after a long piece of work
            kill(renderer, SIGSTOP);
        Type(L"to the last letter");
        editor->AsyncGetHtmlContent(answers.Get());
        // A condition that never holds makes WaitFor a mere pause, in which the program itself
        // goes on working while the page stands still.
        WaitFor([] { return false; }, busyTime);
        for (const pid_t renderer : OwnRenderers())
            kill(renderer, SIGCONT);
        ASSERT_TRUE(WaitFor([&] { return !answers->texts.empty(); }));
        EXPECT_THAT(answers->texts, ElementsAre("to the last letter"));
    }
}

TEST_F(ContentTest, AKeyThatTheProgramTakesLeavesTheNextOneAlone) {
    Load("<div><br></div>");
    Services().GetClipboardService()->SetText(L"pasted");
    // As if the program used the key for itself. The page then gets no paste, and the next letter
    // must neither be swallowed with it nor bring the paste after all. The second Ctrl+V shows
    // that the key works again.
    window.diary->takeKeys = true;
    PressKey('V', Ctrl);
    window.diary->takeKeys = false;
    Type(L"a");
    EXPECT_TRUE(Becomes("<div>a</div>"));
    PressKey('V', Ctrl);
    EXPECT_TRUE(Becomes("<div>apasted</div>"));
}

TEST_F(ContentTest, ALongLogOfAnyKindIsPastedWholeAndInTime) {
    constexpr int kLines = 4'000;
    // The same log as text, as a paragraph for each line, and as one paragraph in which the line
    // ends are all that parts them.
    const std::pair<const char*, const char*> kinds[] = {
        {"text/plain", "text"},
        {"text/html", "text.replace(/.+/g, '<p>$&</p>')"},
        {"text/html", "'<p>' + text + '</p>'"},
    };
    for (const auto& [type, content] : kinds) {
        Load("<div>from to</div>");
        // 75 letters for each of 4,000 lines make 300,000. The [0] at the end returns a single
        // letter, so this text isn't sent back to the test.
        Value("(getSelection().collapse(body.firstChild.firstChild, 5), text = '" + std::string(70, 'x') +
              " log\\n'.repeat(" + std::to_string(kLines) + "))[0]");
        Value("(data => (data.setData('" + std::string(type) + "', " + content +
              "), body.dispatchEvent(new ClipboardEvent('paste', {clipboardData: data, bubbles: "
              "true}))))(new DataTransfer)");
        const std::string plain = Content().plain; // an engine left to itself takes minutes
        EXPECT_THAT(plain, AllOf(testing::StartsWith("from"), testing::EndsWith("to")));
        // Counting the lines shows that none was lost or doubled, while the two comparisons above
        // show that "from" and "to" are still at the ends.
        std::size_t found = 0;
        for (auto at = plain.find(" log"); at != plain.npos; at = plain.find(" log", at + 1))
            ++found;
        EXPECT_EQ(found, kLines);
        Value("qzt_editor_undo()");
        EXPECT_TRUE(Content().asLoaded);
    }
}

TEST_F(ContentTest, ALongTableOrLogIsPastedWhereThePersonWrites) {
    const std::string table = "<table><tr><td>a</td><td><br></td><td>b</td></tr></table>";
    // Each case has the text, the caret's place, the paste and the page afterwards. 70 rows are
    // inserted between two quotes, or in the middle cell of a table, which they must not leave.
    const std::tuple<std::string, const char*, const char*, std::string> cases[] = {
        {"<blockquote>a</blockquote><br><blockquote>b</blockquote>", "body, 1",
         "Paste.html('<table>' + '<tr><td>row</td></tr>'.repeat(70) + '</table>')",
         "^<blockquote>a</blockquote><table>.*</table><br><blockquote>b</blockquote>$"},
        {table, "body.querySelectorAll('td')[1], 0", "Paste.html('<p>row</p>'.repeat(70))",
         "<td>a</td><td><p>row.*row</p><br></td><td>b</td>"},
        {table, "body.querySelectorAll('td')[1], 0", "Paste.text('row\\n'.repeat(69) + 'row')",
         "<td>a</td><td>row<br><div>row</div>.*</div>row</td><td>b</td>"},
    };
    for (const auto& [text, place, paste, after] : cases) {
        Load(text);
        Value("getSelection().collapse(" + std::string(place) + ")");
        Value(paste);
        EXPECT_THAT(Body(), testing::ContainsRegex(after));
        // Split at 70 words, a text has 71 parts.
        EXPECT_EQ(Value("body.textContent.split('row').length"), "71");
        Value("qzt_editor_undo()");
        EXPECT_TRUE(Content().asLoaded) << Body();
    }
}

TEST_F(ContentTest, UndoTakesNoWordsAwayWithALongPaste) {
    // Lines of text, paragraphs, and paragraphs with a picture, whose storing changes the page
    // once more after the paste. One undo has to take back all of it and leave the word that was
    // typed just before.
    const std::string pastes[] = {
        "Paste.text('row\\n'.repeat(70))",
        "Paste.html('<p>row</p>'.repeat(70))",
        "Paste.html('<p>row</p>'.repeat(70) + '<img src=\"data:image/png;base64," + std::string(kTinyPng) +
            "\">')",
    };
    for (const std::string& paste : pastes) {
        Load("<div><br></div>");
        Type(L"hello");
        ASSERT_TRUE(Becomes(HasSubstr("hello")));
        Value(paste);
        ASSERT_TRUE(Becomes(HasSubstr("row"))); // once its pictures are stored
        Value("qzt_editor_undo()");
        EXPECT_EQ(Value("body.textContent"), "hello");
    }
}

TEST(PictureFiles, Base64IsDecodedInWholeGroups) {
    // Four letters give three bytes. "Zm9vYmF" has a group of three at its end, which is dropped,
    // so "foo" remains. A sign that is not in the alphabet makes the whole text invalid, and
    // nothing is stored.
    const std::pair<const char*, const char*> cases[] = {
        {"Zg==", "f"},        {"Zm8=", "fo"},        {"Zm9v", "foo"},
        {"Zm9vYg==", "foob"}, {"Zm9vYmE=", "fooba"}, {"Zm9vYmFy", "foobar"},
        {"Zm9vYmF", "foo"},   {"Zm9v*mFy", ""},      {"", ""}};
    for (const auto& [text, bytes] : cases) {
        const std::wstring path = CPictureFiles::StoreBase64(text);
        EXPECT_EQ(path.empty() ? "" : FileContentHelper::Load(path), bytes) << text;
        // The path is empty exactly when there are no bytes, so no empty file is made.
        EXPECT_EQ(path.empty(), !*bytes);
    }
}

TEST_F(ContentTest, WhatIsDroppedAfterOwnWordsIsCleaned) {
    Load("<div>own words</div>");
    // A drag of the person's own words may be left to the engine. It ends with a drop here, but
    // without "dragend", so the page has to forget at the drop that it was its own.
    Value("body.dispatchEvent(new DragEvent('dragstart', {bubbles: true}))");
    Value("body.dispatchEvent(new DragEvent('drop', {bubbles: true}))"); // and no "dragend"
    // The second drop comes from elsewhere. dispatchEvent gives false when the page has prevented
    // the engine's own handling, which shows that the cleaning took over.
    EXPECT_EQ(Value("(data => (data.setData('text/html', '<form>words</form>'), body.dispatchEvent(new "
                    "DragEvent('drop', {dataTransfer: data, bubbles: true, cancelable: true, "
                    "clientX: 30, clientY: 15}))))(new DataTransfer)"),
              "false")
        << "the engine would take it as it is";
}

// It may name one beside its words. Where the engine sees a file, it tells of no words, and would take the
// page in as it is, with forms and local pictures.
TEST_F(ContentTest, NoFileComesInThatAWebPageNames) {
    Services().GetClipboardService()->SetText(L"words of a page");
    for (const char* type : {"image/png", "text/plain"}) {
        Load("<div>text</div>");
        // Offers a file and no words. The result false means that the engine was kept from taking
        // the file, and the words then come from the clipboard itself.
        EXPECT_EQ(Value("(data => (data.items.add(new File(['private'], 'file', {type: '" +
                        std::string(type) +
                        "'})), body.dispatchEvent(new ClipboardEvent('paste', {clipboardData: data, bubbles: "
                        "true, cancelable: true}))))(new DataTransfer)"),
                  "false");
        EXPECT_TRUE(Becomes(AllOf(HasSubstr("words of a page"), Not(HasSubstr("<img"))))) << type;
    }
}

TEST_F(ContentTest, TypingGoesOnWhereTheTabKeyLeftTheText) {
    Load("<div>end</div>");
    Type(L"one ");
    ASSERT_TRUE(Becomes(HasSubstr("one")));
    // Shift+Tab moves the focus out of the page. After SetFocus() the caret has to be where it
    // was, behind "one ", and not at the start of the text.
    PressKey(ZQ::Types::KeyTab, Shift);
    ASSERT_TRUE(WaitFor([&] { return Value("document.hasFocus()") == "false"; }));
    editor->SetFocus();
    ASSERT_TRUE(WaitFor([&] { return Value("document.hasFocus()") == "true"; }));
    Type(L"two");
    // The blank at the end of what was typed may have been written as &nbsp;, so both forms are
    // accepted.
    EXPECT_TRUE(Becomes(testing::ContainsRegex("one( |&nbsp;)twoend")));
}

TEST(EditorJson, ReadsTheContent) {
    editor_content_t content;
    // No text, an object that is not closed, and one that lacks most of its fields: each has to be
    // refused.
    for (const char* broken : {"", "{", R"({"body": "", "handled": ""})"})
        EXPECT_FALSE(EMailEditorJSonUtlis::Parse(broken, content));
    // cids and files belong together by their place in the lists. A number is taken as an id too,
    // and "alone" has no file beside it, so it is left out.
    ASSERT_TRUE(EMailEditorJSonUtlis::Parse(
        R"({"body": "b", "handled": "h", "plain": "p", "cids": ["x", 7, "alone"], "files": ["FILE:///a\\b%201", "c\\d"],
            "ignore": ["", "i"], "exists": ["z", "", "a"]})",
        content));
    EXPECT_EQ(content.handled, "<body>h</body>");
    // The file address loses its scheme in any case of letters, its backslash becomes a slash and
    // %20 a blank. "c\d" is no address and stays as it is.
    EXPECT_THAT(content.cidPaths, ElementsAre(testing::Pair("7", "c\\d"), testing::Pair("x", "/a/b 1")));
    // Empty names are dropped from both lists, and exists comes out sorted.
    EXPECT_THAT(content.ignore, ElementsAre("i"));
    EXPECT_THAT(content.exists, ElementsAre("a", "z"));
}

TEST(EditorJson, ReadsColours) {
    // Red is the lowest byte, then green, blue and the fourth number: 0, 128, 255 gives 128 * 256
    // + 255 * 65536 = 16744448, and 1, 2, 3, 4 gives 67305985. A text that isn't made of whole
    // numbers, such as one with 0.5, gives 0.
    const std::pair<std::string, unsigned> cases[] = {{"rgb(255, 0, 0)", 255},
                                                      {"rgb( 0 , 128 , 255 )", 16744448},
                                                      {"rgba(1,2,3,4)", 67305985},
                                                      {"rgba(9, 0, 0, 0.5)", 0},
                                                      {"transparent", 0}};
    for (const auto& [text, color] : cases) {
        EditorConfig_t style;
        ASSERT_TRUE(EMailEditorJSonUtlis::ParseEditorStyle(
            R"({"FontName": "A", "FontSize": 9, "BackColor": "", "Bold": true, "Italic": false, "Underline": false,
                "Strikethrough": true, "ForeColor": ")" +
                text + "\"}",
            style));
        EXPECT_EQ(style.ForeColor, color) << text;
        // One letter for each style that is true: b for bold and s for struck out. The false ones
        // leave none.
        EXPECT_EQ(style.styles, "bs");
    }
}

} // namespace
