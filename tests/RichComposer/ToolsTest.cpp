/*
 * Checks the editor's formatting tools through the toolbar, its pop-ups and the keyboard, and
 * partly by calling the page's script functions directly. A test usually loads a small text,
 * selects words or places the caret, uses a tool and waits with Becomes until the HTML shows the
 * effect. Many then undo, to prove that a tool counts as one step and leaves no trace. Much of the
 * rest concerns styles picked without a selection, which the page has to remember until something
 * is typed. The last test stands apart and checks the list of fonts without an editor.
 */
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "RichComposer/toolbar/CommonFontManager.h"
#include "tests/RichComposer/Editor.h"

#include <filesystem>

namespace {

class ToolsTest : public EditorTest {
protected:
    void Pick(const char* choice, const std::wstring& title) {
        Click(window[choice]);
        ASSERT_TRUE(PickFromMenu(title));
    }
    // The cell is looked up inside its row, because the rows use the same cell names.
    void PickColor(const char* button, const char* row, const char* cell) {
        Click(window[button]);
        Click(InPopup(row)->FindChild(cell));
    }
    void Align(const char* button) {
        Click(window["tb_editor_font_align_btn"]);
        Click(InPopup(button));
    }
    // Takes the words that are selected at the moment. An empty address removes their link.
    void SetLink(const std::wstring& address) {
        Click(window["tb_editor_link"]);
        InPopup("rename")->SetText(address.c_str());
        Click(InPopup("ok"));
    }
    bool IsChecked(const char* name) {
        return window.As<ZQ::UI::ICheckableAction>(name, "ICheckableAction")->IsChecked();
    }
};

TEST_F(ToolsTest, EachToolIsOneStepThatCanBeUndoneAndRedone) {
    Load("<div><br></div><div>second <b>line</b></div><div>plain</div>");
    // Holds the loaded text, the text after typing and then one entry for each tool, which is the
    // path that undo and redo must follow.
    std::vector<std::string> states{Body()};
    Type(L"first words");
    ASSERT_TRUE(Becomes(HasSubstr("first words")));
    states.push_back(Body());

    // The name is copied into the inner function, which runs long after press has returned.
    const auto press = [&](const char* name) { return [=, this] { Click(window[name]); }; };
    // The entries build on one another and cannot be reordered freely: the outdent takes back the
    // indent before it, the smaller line height follows the larger, and the style brush carries
    // the 24px that "second" got earlier. Sizes in the menu are points and those in the page
    // pixels, so 18 becomes 18 * 96 / 72 = 24px.
    const std::tuple<const char*, std::function<void()>, testing::Matcher<std::string>> tools[] = {
        {"first", press("tb_editor_font_b"), HasSubstr("<b>first</b>")},
        {"first", press("tb_editor_font_i"), HasSubstr("<i>")},
        {"words", press("tb_editor_font_u"), HasSubstr("<u>")},
        {"words", press("tb_editor_font_s"), HasSubstr("<strike>")},
        {"second", [&] { PickColor("btn_fore", "row_2", "cell_3"); }, HasSubstr("#808000")},
        {"second", [&] { Pick("tb_editor_font_size_edit", L"18"); }, HasSubstr("font-size: 24px")},
        {"second", [&] { Pick("tb_editor_font_type_edit", L"DejaVu Serif"); }, HasSubstr("DejaVu Serif")},
        {"line", [&] { PickColor("btn_bg", "row_4", "cell_3"); }, HasSubstr("rgb(255, 255, 0)")},
        {"first", press("tb_editor_increaselineheight"), HasSubstr("line-height: 1.64")},
        {"first", press("tb_editor_decreaselineheight"), HasSubstr("line-height: 1.5")},
        {"first", press("tb_editor_font_align_edit"), HasSubstr("text-align: center")},
        {"first", [&] { Align("tb_editor_justifyright"); }, HasSubstr("text-align: right")},
        {"plain", [&] { Align("tb_editor_indent"); }, HasSubstr("<blockquote")},
        {"plain", [&] { Align("tb_editor_outdent"); }, Not(HasSubstr("<blockquote"))},
        {"second",
         [&] {
             // The first click takes up the style of "second", the next one puts it on "plain".
             Click(window["tb_editor_stylebrush"]), Select("plain"), Click(window["tb_editor_stylebrush"]);
         },
         testing::ContainsRegex("24px;[^<]*>plain")},
        {"plain", press("tb_editor_order"), HasSubstr("<ol>")},
        {"first", press("tb_editor_unorder"), HasSubstr("<ul>")},
        {"line", [&] { SetLink(L"example.org/a"); }, HasSubstr("href=\"http://example.org/a\"")},
        {"line", [&] { SetLink(L"https://example.net"); }, HasSubstr("href=\"https://example.net\"")},
        {"line", [&] { SetLink(L""); }, Not(HasSubstr("href"))},
        {"words", press("tb_editor_removeformat"), Not(HasSubstr("<u>"))},
    };
    for (const auto& [words, use, effect] : tools) {
        SCOPED_TRACE(states.size());
        Select(words);
        use();
        // The effect has to be there before the text is stored, or the list would keep the state
        // before the tool.
        ASSERT_TRUE(Becomes(effect));
        states.push_back(Body());
    }

    // Starts at the last entry but one, since the last is what the page shows now. Comparing the
    // characters in any order accepts "color: red; font-size: 24px" with its two declarations
    // exchanged.
    for (auto state = states.rbegin() + 1; state != states.rend(); ++state) {
        Click(window["tb_editor_undo"]);
        ASSERT_TRUE(std::ranges::is_permutation(Body(), *state)) << Body() << "\nis not\n"
                                                                 << *state; // of styles
    }
    // After the last undo the editor must count the text as untouched again, not merely show the
    // same words.
    EXPECT_TRUE(Content().asLoaded);
    for (auto state = states.begin() + 1; state != states.end(); ++state) {
        Click(window["tb_editor_redo"]);
        ASSERT_TRUE(std::ranges::is_permutation(Body(), *state)) << Body() << "\nis not\n" << *state;
    }
    // At the end of the way back, the order of the styles has to agree as well.
    EXPECT_EQ(Body(), states.back());
}

TEST_F(ToolsTest, TheKeysUndoAToolThatCameBetweenTwoWords) {
    Load("<div><br></div>");
    Type(L"one");
    ASSERT_TRUE(Becomes("<div>one</div>"));
    Click(window["tb_editor_increaselineheight"]);
    ASSERT_TRUE(Becomes(HasSubstr("1.64")));
    Type(L"two");
    ASSERT_TRUE(Becomes(HasSubstr("onetwo")));

    // Three steps were made: a word, the line height and another word. Each key must take back
    // just one, so the first leaves the line height in place.
    PressKey('Z', Ctrl);
    EXPECT_TRUE(Becomes(R"(<div style="line-height: 1.64;">one</div>)"));
    PressKey('Z', Ctrl);
    EXPECT_TRUE(Becomes("<div>one</div>"));
    // Both customary keys for redo are used, one for each of the two steps.
    PressKey('Z', Ctrl | Shift);
    PressKey('Y', Ctrl);
    EXPECT_TRUE(Becomes(HasSubstr("onetwo")));
}

TEST_F(ToolsTest, PlainWordsTakeEachSizeThatIsPicked) {
    Load("<div>some words</div><div>line</div>");
    for (const char* words : {"words", "line"})
        for (const auto& [title, size] : {std::pair{L"18", "24px"}, {L"8", "11px"}}) {
            Select(words);
            Pick("tb_editor_font_size_edit", title);
            // The size must stand last in the tag directly before the words, so an outer tag with
            // the right size would not do.
            ASSERT_TRUE(Becomes(HasSubstr(std::string(size) + ";\">" + words)));
        }
}

TEST_F(ToolsTest, ASizeThatIsPickedWithoutASelectionHoldsForWhatIsTypedNext) {
    // The second line already has the engine's size 7, which must not be mistaken for the size
    // just picked and has to come out unchanged.
    Load(R"(<div><br></div><font size="7">large</font>)");
    Pick("tb_editor_font_size_edit", L"12");
    // The result is not needed: asking for it lets the page catch up before the keys, which reach
    // it by another road.
    Body();
    Type(L"ab");
    EXPECT_TRUE(Becomes(R"(<div><font style="font-size: 16px;">ab</font></div><font size="7">large</font>)"));
}

TEST_F(ToolsTest, ASizeThatIsPickedBeforeANewLineHoldsThere) {
    const std::string text = R"(<font style="font-size: 16px;">text</font>)";
    // Return alone and Return with Shift both have to carry the picked size over to the new line.
    for (const int modifier : {0, int(Shift)}) {
        Load("<div>Heading</div>");
        // Offset 7 is the end of "Heading", so the size is picked with nothing selected.
        Value(
            "(getSelection().collapse(body.firstChild.firstChild, 7), qzt_editor_change_font_size('16px'))");
        PressKey(ZQ::Types::KeyReturn, modifier);
        Body(); // by then, the page has heard that the caret has moved
        Type(L"text");
        EXPECT_TRUE(Becomes(HasSubstr(text)));
    }
    Load("<div>Heading</div>");
    // Here the format is removed before anything is typed, so the picked 16px must give way to
    // 14px.
    Value("(getSelection().collapse(body.firstChild.firstChild, 7), qzt_editor_change_font_size('16px'), "
          "qzt_editor_removeFormat())");
    Type(L"text");
    EXPECT_TRUE(Becomes(HasSubstr(R"(<font style="font-size: 14px;">text</font>)")));
}

// The engine's largest size stands for any size that was picked, too.
TEST_F(ToolsTest, ALargeTitleIsNotTakenForASizeThatIsStillToBeTyped) {
    Load("<div>plain</div>");
    Value("qzt_editor_change_font_size('48px')");
    Type(L"Title");
    ASSERT_TRUE(Becomes(HasSubstr("Title")));
    Select("Title");
    Value("qzt_editor_change_font_size('96px')");
    EXPECT_THAT(Body(), HasSubstr(R"(<font style="font-size: 96px;">Title</font>)"));

    // Picks 16px behind "plain" but types nothing there. Once the caret is in the title, the style
    // read must be the title's own 96, not the size left waiting.
    Select("plain");
    Value("(getSelection().collapseToEnd(), qzt_editor_change_font_size('16px'))");
    Select("Title");
    Body(); // by then, the page has heard that the caret has moved
    EXPECT_EQ(Value("Style.read().FontSize"), "96");
}

TEST_F(ToolsTest, WhatIsPickedForATitleHoldsAlsoWhenItIsThenCentredOrIndented) {
    const std::string empty = "<div><br></div><div>text</div>";
    // Both are std::function because the loop's list needs one common type, and each lambda has
    // its own.
    const std::function<void()> centre = [this] { Value("qzt_editor_change_justify('Center')"); };
    const std::function<void()> indent = [] { PressKey(ZQ::Types::KeyTab); };
    for (const auto& next : {centre, indent}) {
        Load(empty);
        // Three styles are picked in an empty line, where there is no text yet that could carry
        // them.
        Value("(getSelection().collapse(body.firstChild, 0), qzt_editor_change_font_style('b'), "
              "qzt_editor_change_text_color('#ff0000'), qzt_editor_change_font_size('24px'))");
        next();
        Type(L"Title");
        EXPECT_TRUE(
            Becomes(HasSubstr(R"(<font color="#ff0000" style="font-size: 24px;"><b>Title</b></font>)")));
        // Two undos must bring back the empty line: one for the typing, one for the centring or
        // indent. The picks are no steps of their own.
        Value("(qzt_editor_undo(), qzt_editor_undo())");
        EXPECT_EQ(Body(), empty);
    }
}

TEST_F(ToolsTest, WhatIsPickedBehindWordsHoldsAlsoWhenTheirLineIsThenFormatted) {
    const std::string before = "<div>To buy:</div><div>milk</div>";
    for (const std::string tool : {"make_unorder_list()", "make_indent()", "modifyLineheight(2)"}) {
        Load(before);
        Select("milk");
        // Bold is picked first and the whole line formatted afterwards, which may rebuild the
        // elements around the caret. The "!" must still come out bold, and "milk" must not.
        Value("(getSelection().collapseToEnd(), qzt_editor_change_font_style('b'), qzt_editor_" + tool + ")");
        Type(L"!");
        EXPECT_TRUE(Becomes(HasSubstr("milk<b>!</b>")));
        Value("(qzt_editor_undo(), qzt_editor_undo())");
        EXPECT_EQ(Body(), before);
    }
    // The same with the Tab key, which moves the item into an inner list.
    Load("<ul><li>food</li><li>milk</li></ul>");
    Select("milk");
    Value("(getSelection().collapseToEnd(), qzt_editor_change_font_style('b'))");
    PressKey(ZQ::Types::KeyTab);
    Type(L"!");
    EXPECT_TRUE(Becomes(HasSubstr("<ul><li>milk<b>!</b></li></ul>")));
}

TEST_F(ToolsTest, AMarkerEndsWhereItIsPutAway) {
    // White stands for no marker here, so the expected texts have no background at all rather than
    // a white one.
    const char* const putAway = "qzt_editor_change_text_bgcolor('#ffffff')";
    Load("<div><br></div>");
    Value("qzt_editor_change_text_bgcolor('#ffff00')");
    Type(L"closed");
    ASSERT_TRUE(Becomes(HasSubstr("closed")));
    Value(putAway);
    Type(L"open");
    // "open" has to stand outside the yellow span although it was typed directly behind it.
    EXPECT_TRUE(Becomes(R"(<div><span style="background-color: rgb(255, 255, 0);">closed</span>open</div>)"));
    // With a selection, the existing span itself must go, and the two words are joined without any
    // tag between them.
    Select("closed");
    Value(putAway);
    EXPECT_EQ(Body(), "<div>closedopen</div>");
}

// A white ground would go out with the mail, and a dark look shows pale words on it.
TEST_F(ToolsTest, AMarkerThatIsPutAwayLeavesNoWhiteGroundBehindATab) {
    Load(R"(<div><span style="background-color: rgb(255, 255, 0);">closed</span></div>)");
    // Offset 6 is the end of "closed", still inside the yellow span.
    Value("(getSelection().collapse(body.querySelector('span').firstChild, 6), "
          "qzt_editor_change_text_bgcolor('#ffffff'))");
    PressKey(ZQ::Types::KeyTab);
    Type(L"open");
    // With a closing span right before it and the end of the line right behind, "open" itself lies
    // in no span.
    EXPECT_TRUE(Becomes(HasSubstr("</span>open</div>")));
}

TEST_F(ToolsTest, WithoutASelectionTheFormattingEndsAtTheCaret) {
    // The same look can come from tags, from styles or from a font size, and removing the format
    // has to leave each of them.
    const std::string looks[] = {
        "<b><i>heading</i></b>",
        R"(<span style="background-color: yellow; color: red; font-family: serif;"><u>heading</u></span>)",
        R"(<font style="font-size: 30px;">heading</font>)",
    };
    for (const std::string& look : looks) {
        Load("<div>" + look + "</div>");
        Select("heading");
        Value("(getSelection().collapseToEnd(), qzt_editor_removeFormat())");
        Type(L"text");
        ASSERT_TRUE(Becomes(HasSubstr("text")));
        const bool isLarge = look.starts_with("<font");
        // Behind a large font the new text gets 14px explicitly; behind the other looks it must
        // follow a closing tag directly and have no wrapping of its own.
        EXPECT_THAT(Body(), testing::EndsWith(isLarge ? R"(<font style="font-size: 14px;">text</font></div>)"
                                                      : ">text</div>"));
        Value("(qzt_editor_undo(), qzt_editor_undo())");
        // Only the words are compared here, not the markup.
        EXPECT_EQ(Value("body.textContent"), "heading");
    }
}

TEST_F(ToolsTest, PlainTextKeepsItsParagraphsAlignmentAndNothingElse) {
    Load(
        R"(<div style="text-align:center"><span style="font-size:30px;background-color:yellow">large</span></div>)");
    // Alignment belongs to the paragraph, while size and background belong to the words; only the
    // latter may go.
    Select("large");
    Click(window["tb_editor_removeformat"]);
    EXPECT_TRUE(Becomes(
        testing::AllOf(HasSubstr("text-align: center"), Not(HasSubstr("30px")), Not(HasSubstr("yellow")))));
    Value("qzt_editor_undo()");
    EXPECT_TRUE(Becomes(testing::AllOf(HasSubstr("30px"), HasSubstr("yellow"))));

    // The brush brings the look of a plain line, so "bold" loses its tag, but its line stays
    // centred.
    Load(R"(<div>plain</div><div style="text-align:center"><b>bold</b></div>)");
    Select("plain");
    Click(window["tb_editor_stylebrush"]);
    Select("bold");
    Click(window["tb_editor_stylebrush"]);
    EXPECT_TRUE(Becomes(testing::AllOf(HasSubstr("text-align: center"), Not(HasSubstr("<b>")))));
}

TEST_F(ToolsTest, KeysPickAColourAndAnAlignment) {
    const auto use = [&](const char* tool, const std::vector<int>& keys) {
        Select("words");
        Click(window[tool]);
        // The pop-up must be open before the keys arrive, or they would go to the text, where
        // Return would replace the selected words.
        Settle();
        for (const int key : keys)
            PressKey(key);
    };
    Load("<div>words</div>");
    use("tb_editor_font_align_btn", {ZQ::Types::KeyRight, ZQ::Types::KeyRight, ZQ::Types::KeyReturn});
    EXPECT_TRUE(Becomes(HasSubstr("text-align: right")));
    // One down and two to the right reach the same #808000 that the first test clicks as cell_3 in
    // row_2.
    use("btn_fore", {ZQ::Types::KeyDown, ZQ::Types::KeyRight, ZQ::Types::KeyRight, ZQ::Types::KeyReturn});
    EXPECT_TRUE(Becomes(HasSubstr("#808000")));
}

TEST_F(ToolsTest, WhoMakesAListOfALineGoesOnBehindItsWords) {
    // The second pair starts from a list, where the same tool works as a switch and removes it.
    const std::pair<const char*, const char*> texts[] = {
        {"<div>To buy:</div><div>milk</div>", "<ul><li>milk, eggs</li></ul>"},
        {"<ul><li>milk</li></ul>", "milk, eggs"}, // takes it off
    };
    for (const auto& [before, after] : texts) {
        Load(before);
        Select("milk");
        // The caret stands behind "milk" without a selection, and must still be there after the
        // line has been rebuilt, or ", eggs" would land elsewhere.
        Value("(getSelection().collapseToEnd(), qzt_editor_make_unorder_list())");
        Type(L", eggs");
        EXPECT_TRUE(Becomes(HasSubstr(after)));
        Value("(qzt_editor_undo(), qzt_editor_undo())");
        EXPECT_EQ(Body(), before);
        EXPECT_EQ(Value("getSelection().isCollapsed"), "true"); // or the next key would replace the words
        Value("qzt_editor_redo()");
        EXPECT_EQ(Value("getSelection().isCollapsed"), "true");
    }
    // Bold is picked in an empty line and must survive its change into a list item.
    Load("<div><br></div>");
    Value("(qzt_editor_change_font_style('b'), qzt_editor_make_order_list())");
    Type(L"milk");
    EXPECT_TRUE(Becomes(HasSubstr("<ol><li><b>milk</b></li></ol>")));
}

TEST_F(ToolsTest, TheTabKeyIndentsAListAndGoesFromCellToCell) {
    Load("<ul><li>one</li><li>two</li></ul><table><tr><td>a</td><td>b</td></tr></table>");
    Select("two");
    PressKey(ZQ::Types::KeyTab);
    EXPECT_TRUE(Becomes(testing::ContainsRegex("<li>one</li><ul><li>two")));
    // Puts the caret before "a"; Tab then selects what the next cell holds, which is why the typed
    // "B" replaces "b" instead of joining it.
    Value("(getSelection().collapse(body.querySelector('td').firstChild, 0), 1)");
    PressKey(ZQ::Types::KeyTab);
    Type(L"B");
    EXPECT_TRUE(Becomes(HasSubstr("<td>a</td><td>B</td>")));
}

TEST_F(ToolsTest, TheTabKeyIndentsAlsoTheFirstLineBeforeAnythingIsWritten) {
    Load("<div><br></div>");
    editor->SetFocus();
    PressKey(ZQ::Types::KeyTab);
    Type(L"a");
    // A tab is written as four blanks, and each may be an ordinary or a non-breaking one.
    ASSERT_TRUE(Becomes(testing::ContainsRegex("(&nbsp;| ){4}a")));
    PressKey(ZQ::Types::KeyTab);
    Type(L"b");
    EXPECT_TRUE(Becomes(testing::ContainsRegex("a(&nbsp;| ){4}b")));
    // With everything selected, Tab must indent the lines with a blockquote and keep both letters.
    PressKey('A', Ctrl);
    PressKey(ZQ::Types::KeyTab); // which must not take the place of the whole text
    EXPECT_TRUE(Becomes(testing::ContainsRegex("<blockquote.*a.*b<.*</blockquote>")));
}

TEST_F(ToolsTest, BackspaceAndUndoTakeBackWhatOneTabHasWritten) {
    // The signs around the pattern make the count exact: ">a" must be followed by just so many
    // blanks and then a tag, so 8 do not pass for 4.
    const auto hasBlanks = [&](int count) {
        return Becomes(testing::ContainsRegex(">a(&nbsp;| ){" + std::to_string(count) + "}<"));
    };
    Load("<div><br></div>");
    Type(L"a");
    PressKey(ZQ::Types::KeyTab);
    PressKey(ZQ::Types::KeyTab);
    ASSERT_TRUE(hasBlanks(8));
    PressKey(ZQ::Types::KeyBackspace);
    ASSERT_TRUE(hasBlanks(4));
    PressKey(ZQ::Types::KeyBackspace);
    ASSERT_TRUE(hasBlanks(0));
    // Undo restores the four blanks of the last Backspace, not all eight.
    PressKey('Z', Ctrl);
    EXPECT_TRUE(hasBlanks(4));

    Load("<div><br></div>");
    Type(L"a");
    PressKey(ZQ::Types::KeyTab);
    PressKey(ZQ::Types::KeyTab);
    ASSERT_TRUE(hasBlanks(8));
    PressKey('Z', Ctrl);
    ASSERT_TRUE(hasBlanks(4));
    PressKey('Z', Ctrl);
    EXPECT_TRUE(hasBlanks(0));
    // Four blanks typed by hand look like one tab, yet Backspace takes just one and leaves three.
    Type(L"    "); // which go one by one
    PressKey(ZQ::Types::KeyBackspace);
    EXPECT_TRUE(hasBlanks(3));
}

TEST_F(ToolsTest, AWrongWordIsUnderlinedWhileTheSpellingIsChecked) {
    // Looks down a column of 12 pixels through the first line for one whose red exceeds its green
    // by more than 60. Pure red 0xff0000 passes with 255 against 0, while the greys of plain text
    // have equal parts and never do.
    const auto isUnderlined = [&] {
        const auto page = window["editor"]->GetRect();
        for (int y = 20; y < 32; ++y)
            if (const unsigned color = ColorAt(window.Get(), page.x + 30, page.y + y);
                (color >> 16) > (color >> 8 & 0xff) + 60)
                return true;
        return false;
    };
    Load("<div><br></div>");
    editor->SetFocus();
    Type(L"wrnogly spelled before");
    // The words were typed before the check is switched on, so it has to cover text that is
    // already there.
    Click(window["tb_editor_spellcheck"]);
    EXPECT_TRUE(WaitFor(isUnderlined));
    Click(window["tb_editor_spellcheck"]);
    EXPECT_TRUE(WaitFor([&] { return !isUnderlined(); }));
}

TEST_F(ToolsTest, TheToolsShowTheStyleAtTheCaret) {
    Load(
        R"(<div>plain <b style="font: bold 16px 'Some Font', serif">bold</b> <i style="font-size:17px">odd</i></div>)");
    Select("bold");
    ASSERT_TRUE(WaitFor([&] { return IsChecked("tb_editor_font_b"); }));
    // The page's 16 pixels are 12 points. The font box shows the first family only, without its
    // quotes.
    EXPECT_STREQ(window["tb_editor_font_size_edit"]->GetText(), L"12");
    EXPECT_STREQ(window["tb_editor_font_type_edit"]->GetText(), L"Some Font");
    Select("odd");
    ASSERT_TRUE(WaitFor([&] { return IsChecked("tb_editor_font_i"); }));
    EXPECT_FALSE(IsChecked("tb_editor_font_b"));
    // 17 pixels would be 12.75 points, and the box shows 12.
    EXPECT_STREQ(window["tb_editor_font_size_edit"]->GetText(), L"12");
    // Reading the style for the toolbar must not count as a change of the text.
    EXPECT_TRUE(Content().asLoaded);
}

TEST_F(ToolsTest, TheLinkFormChangesNothingUnlessAnAddressIsGiven) {
    Load("<div>words</div>");
    Select("words");
    PressKey('K', Ctrl);
    EXPECT_STREQ(InPopup("rename")->GetText(), L"http://");
    Click(InPopup("ok"));
    Settle();
    EXPECT_TRUE(Content().asLoaded);

    SetLink(L"javascript:alert('x')");
    EXPECT_TRUE(Becomes(HasSubstr("href=\"http://javascript:alert('x')\"")));
    SetLink(L"http://https://boats.example/map"); // pasted behind the proposal
    EXPECT_TRUE(Becomes(HasSubstr("href=\"https://boats.example/map\"")));
}

TEST_F(ToolsTest, OneWritesOnBehindTheWordsWhoseLinkIsSetOrTakenAway) {
    Load("<div>our plan</div>");
    Select("plan");
    Value("qzt_link_createForSelection('https://boats.example')");
    Type(L"s");
    EXPECT_TRUE(Becomes(HasSubstr("our <a href=\"https://boats.example\">plan</a>s</div>")));
    Select("plan");
    Value("qzt_link_createForSelection('')");
    // The caret stands behind "plan" and before the "s" typed earlier, so "e" makes "planes".
    Type(L"e");
    EXPECT_TRUE(Becomes(HasSubstr("our planes</div>")));
    Load("<div>our plan</div><div>next</div>");
    // This selection ends at the very start of the next line. The link must cover the first line
    // only, and the "s" must land behind it and not in "next".
    Value("getSelection().setBaseAndExtent(body.firstChild, 0, body.lastChild, 0)"); // as three clicks do
    Value("qzt_link_createForSelection('https://boats.example')");
    Type(L"s");
    EXPECT_TRUE(Becomes(HasSubstr("our plan</a>s</div><div>next</div>")));
}

TEST_F(ToolsTest, WhatIsInsertedBehindABoldWordLeavesTheBlankThatFollows) {
    const std::string before = "<div>See <b>here</b> for more</div>";
    for (const char* const insert :
         {"qzt_link_createForSelection('http://a.example')", "Paste.html('and <i>there</i>')"}) {
        Load(before);
        Select("here");
        Value(std::string("(getSelection().collapseToEnd(), ") + insert + ")");
        // The blank before "for" must come out as a non-breaking one, directly behind whatever was
        // inserted.
        EXPECT_THAT(Body(), HasSubstr(">&nbsp;for more</div>"));
        Value("qzt_editor_undo()");
        EXPECT_EQ(Body(), before);
    }
    // Here the blank begins the next line, so the insertion has no business with it and it stays
    // an ordinary one.
    Load("<div>See <b>here</b></div><div> for more</div>");
    Select("here");
    Value("(getSelection().collapseToEnd(), Paste.html('and <i>there</i>'))");
    EXPECT_THAT(Body(), HasSubstr("</i></div><div> for more</div>"));
}

TEST_F(ToolsTest, TheMenuOfAPictureResizesAndDeletesIt) {
    Load("<div>text <img src='data:image/png;base64," + std::string(kTinyPng) + "'></div>");
    // Walks through the menu and its submenus, one title for each level.
    const auto choose = [&](std::initializer_list<const wchar_t*> way) {
        // Waits until the picture is decoded, because before that it has no size and a click on
        // its middle could miss.
        ASSERT_TRUE(WaitFor([&] { return Value("document.images[0].naturalWidth") == "40"; }));
        ClickOn("img", Button::Right);
        ASSERT_TRUE(WaitFor([] { return !MenuTitles().empty(); }));
        for (const wchar_t* title : way)
            ASSERT_TRUE(PickFromMenu(title));
    };
    choose({L"Picture size", L"50%"});
    // Half of the picture's 40 pixels.
    EXPECT_TRUE(Becomes(HasSubstr("width: 20px")));
    choose({L"Delete the picture"});
    EXPECT_TRUE(Becomes(Not(HasSubstr("<img"))));
    // Resizing and deleting are one step each, so two undos must lead back to the loaded text.
    editor->EditorUndo();
    editor->EditorUndo();
    EXPECT_TRUE(Content().asLoaded) << Body();
}

TEST_F(ToolsTest, APhotoThatFillsTheWindowGetsSmaller) {
    Load(
        R"(<div><img src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='4000' height='3'/>"></div>)");
    ASSERT_TRUE(WaitFor([&] { return Value("document.images[0].naturalWidth") == "4000"; }));
    // Sets the picture directly instead of going through the menu. Half of its own 4000 pixels
    // would still overfill the window, so the percentage has to refer to the width of the text.
    Value("clickedPicture = document.images[0], qzt_editor_change_image_size('50')");
    EXPECT_EQ(Value("Math.round(document.images[0].offsetWidth / body.clientWidth * 100)"), "50");
}

TEST(Fonts, AnInstalledFontThatTheMenuLacksComesToItsTopForGood) {
    const auto file = Varnu::CGlobalPathManager::GetAppFolderFile("usedfont.json");
    // The used fonts are kept in this file, so it is removed before and after, or one run would
    // change the next.
    std::filesystem::remove(file);
    Varnu::PluginNS::CCommonFontManager fonts;
    // True is expected only when a font is newly added: not for one that is not installed, nor for
    // one the menu has, nor for the same one a second time.
    EXPECT_FALSE(fonts.DoUserSelect(L"No Such Font"));
    EXPECT_FALSE(fonts.DoUserSelect(L"DejaVu Sans"));
    EXPECT_TRUE(fonts.DoUserSelect(L"Inter Display"));
    EXPECT_FALSE(fonts.DoUserSelect(L"Inter Display"));
    EXPECT_EQ(Varnu::FileContentHelper::Load(file), R"({"fontnames": ["Inter Display"]})");

    std::vector<std::wstring> menu;
    // A second manager, which can know the font only from what the first one stored.
    Varnu::PluginNS::CCommonFontManager().GetDisplayFontList(menu);
    EXPECT_EQ(menu.at(0), L"Inter Display");
    // Behind the added font, the rest of the menu keeps its alphabetical order.
    EXPECT_TRUE(std::is_sorted(menu.begin() + 1, menu.end()));
    std::filesystem::remove(file);
}

} // namespace
