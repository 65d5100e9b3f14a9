/*
 * Checks how controls report what the person does, how clicks find their handler, how long
 * controls live and how layouts are measured. Tests build a window from a layout text, look
 * controls up by name and send input through helpers such as Click, Type and PressKey. Small log
 * objects and counters, set as listeners, record the calls that come back, often to show that one
 * did not come. Where work is put off, a test calls Settle or WaitFor before it compares.
 */
#include "tests/support/ProcessorTime.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

using namespace ZQ::Testing;
using namespace ZQ::UI;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Keeps keys and characters apart, as the field reports them by separate calls. With takeKeys set
// it claims each key as handled, which must keep the field from acting on it.
struct EditLog : CBaseMiniComImplT<EditLog, ITextChangedCallback> {
    int changes = 0;
    std::wstring typed;
    std::vector<int> keys;
    bool takeKeys = false;
    void OnTextChanged(IUIObject*) override { ++changes; }
    void OnKeyDown(int key, bool* handled) override {
        keys.push_back(key);
        *handled = takeKeys;
    }
    void OnChar(wchar_t character) override { typed += character; }
};

// Records only the changes reported through OnCheckedChanged; the second call is required by the
// interface and left empty.
struct CheckLog : CBaseMiniComImplT<CheckLog, IOnCheckedChangeListener> {
    std::vector<bool> changes;
    void OnCheckedChanged(IUIObject*, bool checked) override { changes.push_back(checked); }
    void OnUICheckedChanged(IUIObject*, bool) override {}
};

struct GroupLog : CBaseMiniComImplT<GroupLog, IItemCheckedListener> {
    std::vector<std::string> items;
    void OnItemChecked(IUIObject*, IUIObject* item) override { items.push_back(item->GetName()); }
};

// The event keeps a reference to the counter, so the counter must live as long as the event can
// still fire.
CMiniComPointerT<FunctionEvent> Count(int& counter) {
    return new FunctionEvent([&counter] { ++counter; });
}

} // namespace

TEST(Edit, ReportsEveryNewTextAndTypedCharactersApartFromKeys) {
    TestWindow window(R"(<window width="300" height="100"><edit name="field"/></window>)");
    auto* const edit = window.As<IEditViewAction>("field", "IEditViewAction");
    const CMiniComPointerT<EditLog> log = new EditLog;
    edit->SetCallback(log.Get());
    window["field"]->SetText(L"a");
    // The same text again is no change, so the count stays at 1.
    window["field"]->SetText(L"a");
    EXPECT_EQ(log->changes, 1);
    window["field"]->SetFocus();
    Type(L"b;");
    PressKey(ZQ::Types::KeyReturn);
    // A word in the making is shown but not reported as typed. Only the text that the second call
    // commits reaches OnChar.
    InputMethod(L"w", L"");
    PressKey(ZQ::Types::KeyDown); // chooses among the input method's words
    InputMethod(L"", L"\xff1b");
    EXPECT_EQ(log->typed, L"b;\r\xff1b");
    // The semicolon comes as key 0 and Return as 13. The arrow key is missing because it was
    // pressed while the input method had an unfinished word.
    EXPECT_THAT(log->keys, ElementsAre('B', 0, 13));
    EXPECT_STREQ(window["field"]->GetText(), L"ab;\xff1b");
    // The text is "ab;" and the committed character, four in all, with the caret behind them. The
    // Return was reported as a character but added nothing to the field.
    EXPECT_EQ(edit->GetCaretPos(), 4);
    log->takeKeys = true;
    // The log now claims the key, so Backspace deletes nothing.
    PressKey(ZQ::Types::KeyBackspace);
    EXPECT_STREQ(window["field"]->GetText(), L"ab;\xff1b");
}

TEST(Check, ReportsOnlyThePerson) {
    TestWindow window(R"(<window width="300" height="100"><check name="box" text="Box"/></window>)");
    auto* const check = window.As<ICheckableAction>("box", "ICheckableAction");
    const CMiniComPointerT<CheckLog> log = new CheckLog;
    check->SetListener(log.Get());
    // Set by the program, so the listener hears nothing. The click then turns the box off again,
    // and that single false is all the log holds.
    check->SetChecked(true);
    EXPECT_THAT(log->changes, IsEmpty());
    Click(window["box"]);
    EXPECT_THAT(log->changes, ElementsAre(false));
}

TEST(Check, ReturnUnfoldsAListAndChoosesNothing) {
    TestWindow window(R"(<window width="300" height="100"><check name="box" text="Box"/>
        <check name="list" style="fold" text="List"/></window>)");
    for (const char* name : {"box", "list"}) {
        window[name]->SetFocus();
        PressKey(ZQ::Types::KeyReturn);
        // Return must leave the plain box unchecked and open the folding list; the first letter
        // tells the two apart.
        EXPECT_EQ(window.As<ICheckableAction>(name, "ICheckableAction")->IsChecked(), name[0] == 'l');
    }
}

TEST(Check, PassiveOneLeavesTheClickToItsRow) {
    TestWindow window(R"(<window width="300" height="100">
        <panel name="row"><check name="mark" passive="yes" text="Mark"/></panel></window>)");
    int clicks = 0;
    window["row"]->SetEvent(GuiEvent::Click, Count(clicks).Get());
    Click(window["mark"]);
    EXPECT_EQ(clicks, 1);
    // The click counted for the row alone: the passive mark doesn't change, and the row's handler
    // would have to set it.
    EXPECT_FALSE(window.As<ICheckableAction>("mark", "ICheckableAction")->IsChecked());
}

TEST(Panel, PassiveOneLeavesTheClickToWhatItLiesOn) {
    TestWindow window(
        R"(<window width="300" height="100"><panel dir="stack"><button name="below" text="Below"/>
        <panel passive="yes" place="center"><text name="note" text="Note"/></panel></panel></window>)");
    int clicks = 0;
    window["below"]->SetEvent(GuiEvent::Click, Count(clicks).Get());
    // The note lies in a passive panel above the button. The click has to fall through both to the
    // button below, which is a neighbour in the stack and not a parent.
    Click(window["note"]);
    EXPECT_EQ(clicks, 1);
}

TEST(Group, ReportsEveryChangeAndKeepsOneItem) {
    TestWindow window(R"(<window width="300" height="200"><group name="group">
        <radio name="a" text="A"/><panel><radio name="b" text="B"/></panel><radio name="c" text="C"/></group></window>)");
    auto* const group = window.As<IRadioGroupAction>("group", "IRadioGroupAction");
    const CMiniComPointerT<GroupLog> log = new GroupLog;
    group->SetListener(log.Get());
    EXPECT_EQ(group->GetCheckedItem(), nullptr);
    // Unlike a check box set by the program, a group reports an item that is chosen by CheckItem.
    group->CheckItem("a");
    Click(window["b"]);
    // The item is already chosen, so this second click neither reports it again nor takes the
    // choice away.
    Click(window["b"]);
    EXPECT_EQ(group->GetCheckedItem(), window["b"]);
    // An item can be cleared by the program, which leaves the group with none. As no item was
    // chosen by that, the log stays at "a" and "b". The one in the inner panel belongs to the
    // group as well.
    window.As<ICheckableAction>("b", "ICheckableAction")->SetChecked(false);
    EXPECT_EQ(group->GetCheckedItem(), nullptr);
    EXPECT_THAT(log->items, ElementsAre("a", "b"));
}

TEST(Control, KeepsItsVisibleNumberOnHiddenPagesAndInHiddenWindows) {
    TestWindow window(R"(<window width="300" height="200"><pages name="pages">
        <panel name="first"><text name="shown"/></panel>
        <panel name="second"><text name="there"/><text name="gone" visible="0"/><text name="kept" visible="2"/></panel>
        </pages></window>)");
    // GetVisible gives back the control's own setting, not whether it can be seen now. It must
    // stay the same on a page that isn't shown and in a hidden window, or code that saves and
    // restores it would store the wrong value.
    const auto numbers = [&] {
        return std::vector{window["shown"]->GetVisible(), window["there"]->GetVisible(),
                           window["gone"]->GetVisible(), window["kept"]->GetVisible()};
    };
    EXPECT_THAT(numbers(), ElementsAre(1, 1, 0, 2));
    window->Hide();
    EXPECT_THAT(numbers(), ElementsAre(1, 1, 0, 2));
    auto* const pages = window.As<IPageContainer>("pages", "IPageContainer");
    EXPECT_STREQ(pages->GetCurrentPage(), "first");
    pages->ShowPage("second");
    EXPECT_THAT(numbers(), ElementsAre(1, 1, 0, 2));
    EXPECT_GT(window["there"]->GetRect().width, 0);
}

TEST(Control, GivesTheMouseToWhoeverHandlesItAround) {
    TestWindow window(R"(<window width="300" height="200"><panel name="row" dir="row">
        <text name="subject" text="Subject"/><button name="delete" text="Delete"/></panel></window>)");
    int clicks = 0, doubles = 0, rights = 0, deletes = 0;
    window["row"]->SetEvent(GuiEvent::Click, Count(clicks).Get());
    window["row"]->SetEvent(GuiEvent::DoubleClick, Count(doubles).Get());
    window["row"]->SetEvent(GuiEvent::RightClick, Count(rights).Get());
    window["delete"]->SetEvent(GuiEvent::Click, Count(deletes).Get());
    Click(window["subject"]);
    EXPECT_EQ(clicks, 1);
    // The first press of a double click counts as a click and the second only as the double click,
    // so clicks rises by one to 2.
    DoubleClick(window["subject"]);
    EXPECT_EQ(clicks, 2);
    EXPECT_EQ(doubles, 1);
    Click(window["subject"], Button::Right);
    // The button has no handler for the right button, so the press goes on to the row around it.
    Click(window["delete"], Button::Right);
    EXPECT_EQ(rights, 2);
    DoubleClick(window["delete"]); // two quick presses
    EXPECT_EQ(deletes, 2);
    // The button handles its own clicks, so none of them reached the row.
    EXPECT_EQ(clicks, 2);
}

TEST(Control, AButtonCanTakeADoubleClickForOne) {
    TestWindow window(
        R"(<window width="300" height="200"><button name="file" hasty="no" text="File"/></window>)");
    int clicks = 0;
    window["file"]->SetEvent(GuiEvent::Click, Count(clicks).Get());
    DoubleClick(window["file"]);
    // A third quick press still belongs to the same series and is left out too. Only the separate
    // click that follows counts, which makes 2.
    ClickAgain(window["file"]);
    EXPECT_EQ(clicks, 1);
    Click(window["file"]);
    EXPECT_EQ(clicks, 2);
}

TEST(Control, TheSecondHalfOfADoubleClickIsNotForTheButtonThatHasComeUp) {
    TestWindow window(R"(<window width="300" height="200"><panel dir="row">
        <button name="first" hasty="no" text="File" width="80"/>
        <button name="second" hasty="no" text="File" width="80"/></panel></window>)");
    int clicks = 0;
    window["first"]->SetEvent(GuiEvent::Click, Count(clicks).Get());
    window["second"]->SetEvent(GuiEvent::Click, Count(clicks).Get());
    Click(window["first"]);
    ClickAgain(window["second"]); // another place, so the person means it
    EXPECT_EQ(clicks, 2);
    Click(window["first"]);
    // Hiding the first button moves the second to its place, under the resting mouse. Settle lets
    // that happen before the next press.
    window["first"]->SetVisible(0);
    Settle();
    ClickAgain(window["second"]);
    // Two clicks came before and the one on the first button made three. The quick press at the
    // same place is taken as the rest of that click, though another button is there now.
    EXPECT_EQ(clicks, 3);
    Click(window["second"]);
    EXPECT_EQ(clicks, 4);
}

TEST(Control, RowTakenOutDuringAClickInItLivesUntilThatEnds) {
    TestWindow window(R"(<window width="300" height="200"><panel name="list"/></window>)");
    AddLayout("row.xml", R"(<panel height="30"><button name="remove" text="Remove"/></panel>)");
    struct LifeLog : CBaseMiniComImplT<LifeLog, IGuiControlLifeCycle> {
        int destroyed = 0;
        void OnDestroy(IUIObject*) override { ++destroyed; }
    };
    const CMiniComPointerT<LifeLog> log = new LifeLog;
    auto* const list = window.As<IContainerAction>("list", "IContainerAction");
    IUIObject* const row = Services().GetXmlUIService()->CreateView("row.xml");
    row->SetLifeCycle(log.Get());
    list->AddChild(row);
    Settle();
    // Stays at -1 if the handler never runs, so a lost click can't pass for "nothing destroyed".
    int destroyedDuring = -1;
    IUIObject* const button = row->FindChild("remove");
    // The handler removes the row that holds its own button, by a task that runs in a loop inside
    // the click. The row has left the list when that loop ends, yet it must not be destroyed while
    // this handler is still running.
    button->SetEvent(GuiEvent::Click, new FunctionEvent([&] {
                         // As a question would do, while the list is filled anew.
                         Tasks().Post(new FunctionTask([&] { list->RemoveChild(row); }));
                         while (list->GetChildCount() > 0)
                             ZQ::UI::GetApplication()->RunOnce();
                         Settle();
                         destroyedDuring = log->destroyed;
                     }));
    Click(button);
    EXPECT_EQ(destroyedDuring, 0);
    // Once the click is over, the row must really go, and just once.
    EXPECT_TRUE(WaitFor([&] { return log->destroyed == 1; }));
}

TEST(Control, OnlyWhatIsHeldOutlivesThePanelAroundIt) {
    TestWindow window(R"(<window width="300" height="200"><panel name="list"><panel name="row">
        <panel><text name="free"/><panel name="held"><button name="inside" text="Go"/></panel></panel>
        </panel></panel></window>)");
    auto* const list = window.As<IContainerAction>("list", "IContainerAction");
    // This pointer is what keeps the panel alive when the row around it goes. The text beside it
    // is not held by one.
    const CMiniComPointerT<IUIObject> held = window["held"];
    // The life object outlasts its control and can still be asked once the control is gone, which
    // a plain pointer to the text could not.
    const CMiniComPointerT<IGuiObjectLife> free = window["free"]->GetLife();
    list->RemoveChild(window["row"]);
    ASSERT_TRUE(WaitFor([&] { return !free->IsAlive(); }));
    // The held panel was freed from its dead parent, so it can be put into a list again, with its
    // button still working.
    EXPECT_EQ(held->GetParent(), nullptr);

    list->AddChild(held.Get());
    int clicks = 0;
    window["inside"]->SetEvent(GuiEvent::Click, new FunctionEvent([&] { ++clicks; }));
    Click(window["inside"]);
    EXPECT_EQ(clicks, 1);
}

TEST(Control, TextsAreShownAsTheyAre) {
    TestWindow window(R"(<window width="300" height="200">
        <text name="text"/><button name="button"/><check name="check"/><edit name="edit"/></window>)");
    for (const char* const name : {"text", "button", "check", "edit"}) {
        // The text holds what a toolkit could take for markup or for a shortcut mark: tags, a
        // single ampersand and a double one. It must come back letter for letter from each kind of
        // control.
        window[name]->SetText(L"Tom & <b>Jerry</b> && more");
        EXPECT_STREQ(window[name]->GetText(), L"Tom & <b>Jerry</b> && more") << name;
    }
}

// Qt looks at the whole rest of a word for each of its lines.
TEST(Control, ShowsAnEndlessWordInTime) {
    TestWindow window(R"(<window width="300" height="200"><richedit name="note"/></window>)");
    std::wstring word;
    // This gives 30,000 characters without a space, in which a Latin and a Hebrew letter take
    // turns, so the writing direction changes at each of them.
    for (int i = 0; i < 15'000; ++i)
        word += L"b\u05d0";
    // std::clock counts the processor time of this process, so other load on the machine weighs
    // little. Settle lies inside the measured stretch so that work put off by SetText is counted
    // as well.
    const std::clock_t begin = std::clock();
    window["note"]->SetText(word.c_str());
    Settle();
    EXPECT_EQ(window["note"]->GetText(), word);
    window["note"]->SetText(L"next");
    Settle();
    EXPECT_LT(std::clock() - begin, ProcessorTime(1));
}

// The window isn't shown here, so sizes must be right without a first display. The bar gets 400 -
// 20 = 380 in width and takes 5 + 40 + 5 = 50 in height, which leaves 250 for the rest. Behind the
// fixed 60, the remaining 320 are shared 1 to 3, as 80 and 240.
TEST(Layout, IsRightBeforeTheWindowShows) {
    TestWindow window(R"(<window width="400" height="300">
        <panel name="bar" height="40" dir="row" margin="10,5,10,5">
          <text name="fixed" width="60"/><text name="one" weight="1"/><text name="three" weight="3"/>
        </panel>
        <panel name="rest" weight="1"/></window>)",
                      false);
    const auto rect = [&](const char* name) { return window[name]->GetRect(); };
    EXPECT_EQ(rect("bar"), (ZQ::Types::ZQRect{10, 5, 380, 40}));
    EXPECT_EQ(rect("rest"), (ZQ::Types::ZQRect{0, 50, 400, 250}));
    EXPECT_EQ(rect("one").x, 70);
    EXPECT_EQ(rect("one").width, 80);
    EXPECT_EQ(rect("three").width, 240);
    // With 0 the control gives up its room, and its neighbour moves from 70 to 10. With 2 its 60
    // pixels are kept again.
    window["fixed"]->SetVisible(0);
    EXPECT_EQ(rect("one").x, 10);
    window["fixed"]->SetVisible(2);
    EXPECT_EQ(rect("one").x, 70);
}

TEST(Layout, ShortensTheTextsOfMarksBeforeItCutsOffTheirNeighbours) {
    const std::string text = "A subject that is longer than the whole line of this narrow window can ever be";
    for (const std::string mark : {"check", "radio"}) {
        TestWindow window("<window width=\"200\" height=\"60\"><panel dir=\"row\"><" + mark +
                          " weight=\"1\" text=\"" + text +
                          "\"/><button name=\"star\" text=\"*\"/></panel></window>");
        // The star must end exactly at the window's width of 200: the long text gives way, and the
        // button is neither cut off nor pushed out.
        const auto star = window["star"]->GetRect();
        EXPECT_EQ(star.x + star.width, 200) << mark;
    }
}

TEST(Layout, LetsAFieldFollowTheTokensThatAreAddedToItsPanel) {
    TestWindow window(R"(<window width="300" height="200">
        <panel name="tokens" dir="flow"><edit name="field" weight="1"/></panel></window>)");
    AddLayout("token.xml", R"(<panel width="100" height="30"/>)");
    const auto tokens = window.As<ZQ::UI::IContainerAction>("tokens", "IContainerAction");
    EXPECT_EQ(window["field"]->GetRect().width, 300);
    tokens->AddChild(Services().GetXmlUIService()->CreateView("token.xml"));
    EXPECT_EQ(window["field"]->GetRect().x, 100);
    EXPECT_EQ(window["field"]->GetRect().width, 200);
    // Three tokens of 100 fill the line of 300, so the field moves to a second line, below the
    // token height of 30. With one token it took the 200 that were left.
    for (int i = 0; i < 2; ++i)
        tokens->AddChild(Services().GetXmlUIService()->CreateView("token.xml"));
    EXPECT_EQ(window["field"]->GetRect().x, 0);
    EXPECT_EQ(window["field"]->GetRect().y, 30);
}

TEST(Layout, MakesAWindowHighEnoughForItsTexts) {
    TestWindow window(R"(<window width="200" height="20">
        <text name="text" wrap="yes" text="More words than the one line that the window's height has room for"/>
        <panel><button name="ok" text="OK"/></panel></window>)");
    const auto text = window["text"]->GetRect(), ok = window["ok"]->GetRect();
    EXPECT_GT(text.height, 30);
    EXPECT_GT(ok.height, 20);
    // The layout asks for a height of 20, but the wrapped text and the button need more. The
    // window grows to exactly the button's lower end.
    EXPECT_EQ(window->GetRect().height, ok.y + ok.height);
}

TEST(Layout, RefusesWhatItDoesNotKnow) {
    // Each layout breaks one rule: an unknown element, an unknown attribute, a width that is no
    // number, a child inside a text, a tag left open, and a root that is no window.
    const char* const wrong[] = {
        "<window><nonsense/></window>",
        "<window><text colour=\"red\"/></window>",
        "<window><text width=\"wide\"/></window>",
        "<window><text><text/></text></window>",
        "<window><text></window>",
        "<panel/>",
    };
    for (const char* const layout : wrong) {
        AddLayout("wrong.xml", layout);
        EXPECT_EQ(Services().GetXmlUIService()->CreateNativeWindow("wrong.xml"), nullptr) << layout;
    }
    // The sizes start at 7 to show that a failed call leaves them alone; the sum is then still 14.
    int width = 7, height = 7;
    EXPECT_FALSE(Services().GetXmlUIService()->GetLayoutSize("missing.xml", &width, &height));
    EXPECT_EQ(width + height, 14);
}

TEST(Control, HearsTheMouseComeAndGoButNotOntoItsOwnChild) {
    TestWindow window(R"(<window width="300" height="200">
        <panel name="row" height="60"><button name="close" text="Close"/></panel></window>)");
    int entered = 0, left = 0;
    window["row"]->SetEvent(GuiEvent::MouseEntered, Count(entered).Get());
    window["row"]->SetEvent(GuiEvent::MouseLeft, Count(left).Get());
    const auto close = window["close"]->GetRect();
    // The mouse starts below the row, so that the next move is a real entry. Going on to the
    // button inside the row counts neither as leaving nor as a second entry.
    MoveMouseTo(window.Get(), 10, 150);
    MoveMouseTo(window.Get(), 10, 55);
    MoveMouseTo(window.Get(), close.x + 5, close.y + 5);
    EXPECT_EQ(entered, 1);
    EXPECT_EQ(left, 0);
    MoveMouseTo(window.Get(), 10, 150);
    EXPECT_EQ(left, 1);
}

TEST(Control, HearsTheKeyboardComeAndGo) {
    TestWindow window(R"(<window width="300" height="200"><edit name="one"/><edit name="two"/></window>)");
    int got = 0, lost = 0;
    window["one"]->SetEvent(GuiEvent::GotFocus, Count(got).Get());
    window["one"]->SetEvent(GuiEvent::LostFocus, Count(lost).Get());
    Click(window["two"]);
    EXPECT_EQ(lost, 1); // a new window's first field has the keyboard
    Click(window["one"]);
    // The focus that the window gave this field at the start came before the handler was set, so
    // only the return by click is counted.
    EXPECT_EQ(got, 1);
    PressKey(ZQ::Types::KeyTab);
    EXPECT_EQ(lost, 2);
    EXPECT_TRUE(window["two"]->HasFocus());
}
