/*
 * Tests how focus, selection and the focus ring follow keys and clicks, in tables, groups of radio
 * buttons and fields. Each test shows a window, sends input to it and then looks at the focus, the
 * selected rows or the colour of single points. The fixture connects a table to the adapter lists;
 * Fill changes the data and notifies the table, and must come before input that needs rows. Tests
 * with a second table move the adapter over to it first.
 */
#include "tests/viewkit/TableFixture.h"

#include <gmock/gmock.h>

#include <numeric>

using namespace ZQ::Testing;
using namespace ZQ::Types;
using namespace ZQ::UI;
using testing::ElementsAre;

namespace {

// The colour of the focus ring, and the background that HasInk takes for empty.
constexpr unsigned kAccent = 0x1a5dc8, kPanel = 0xffffff;

struct PathListener : CBaseMiniComImplT<PathListener, ITableViewSelectEventListener> {
    // Keeps the row and drops the section, which is enough as Fill makes a single section.
    void OnFire(index_path_t path) override { rows.push_back(path.row); }
    std::vector<int> rows;
};

// Five rows of 20 are in sight.
class RowsInAWindow : public testing::Test {
protected:
    RowsInAWindow() {
        // Must be registered before the table makes its first row.
        AddLayout("row.xml",
                  R"(<panel dir="row" height="20"><check name="name" style="strong_if_checked" passive="yes"/>
            <text text="Lunch" weight="1"/><text text="hidden" visible="0"/>
            <check name="star" style="row_star" tip="Star"/><button style="row_button" image="icon_more" tip="More"/></panel>)");
        lists.dress = [](IUIObject* row, index_path_t path) {
            row->FindChild("name")->SetText((L"Ann " + std::to_wstring(path.row)).c_str());
        };
        // No rows are filled in here: one test needs the state in which the table has an adapter
        // but no word of its data yet.
        table->SetAdapter(&lists);
    }

    // Replaces all data with one section whose ids count from 1, so row 0 has id 1. Only the
    // fixture's own table is notified; a second table on the same lists needs its own call.
    void Fill(int rows) {
        lists.sections = {{1000, std::vector<item_id_t>(rows)}};
        std::iota(lists.sections[0].rows.begin(), lists.sections[0].rows.end(), 1);
        table->NotifyDataSetChanged();
    }
    int Selected() const {
        index_path_t path;
        selection->GetSelectedIndex(&path);
        return path.row;
    }
    // Looks along one horizontal line at half the height and reports any point that is not
    // background. Marks above or below that line are not seen.
    bool HasInk(const ZQRect& rect) const {
        for (int x = rect.x; x < rect.x + rect.width; ++x)
            if (ColorAt(window.Get(), x, rect.y + rect.height / 2) != kPanel)
                return true;
        return false;
    }

    // Declared before the window, so that the adapter outlives the table that uses it. The two
    // pointers below are taken from the window and have to follow it.
    Lists lists;
    TestWindow window{R"(<window width="200" height="200" style="panel">
        <table name="list" height="100" label="Mails" empty="Nothing here" empty_image="empty_inbox"/>
        <text text="Name"/><edit name="field" hint="Ann"/>
        <panel dir="row"><edit hint="Search" weight="1"/><button image="icon_add" tip="Add &amp; go"/></panel></window>)"};
    ITableViewAction* const table = window.As<ITableViewAction>("list", "ITableViewAction");
    ITableViewSelectModel* const selection =
        window.As<ITableViewSelectModel>("list", "ITableViewSelectModel");
};

} // namespace

TEST_F(RowsInAWindow, TheTableIsOneTabStop) {
    Fill(3);
    window["list"]->SetFocus();
    std::vector<bool> inTable;
    // The stops are the table, two fields and a button, so the fourth Tab is back at the table and
    // the fifth leaves it. The check and button inside the rows do not add stops.
    for (int i = 0; i < 5; ++i) {
        PressKey(KeyTab);
        inTable.push_back(window["list"]->HasFocus());
    }
    EXPECT_THAT(inTable, ElementsAre(false, false, false, true, false));
}

TEST_F(RowsInAWindow, TheRingShowsOnlyWhileTheKeyboardSteers) {
    Fill(3);
    window["field"]->SetFocus();
    PressKey(KeyTab, Shift);
    // The table is 100 high, so 99 is its lowest line.
    EXPECT_EQ(ColorAt(window.Get(), 100, 99), kAccent) << "around the table while no row is selected";
    ClickAt(window.Get(), 100, 10);
    EXPECT_NE(ColorAt(window.Get(), 100, 0), kAccent);
    // The click chose row 0, so this goes on to row 1, whose upper edge is at 20. The ring returns
    // with the first key.
    PressKey(KeyDown);
    EXPECT_EQ(ColorAt(window.Get(), 100, 20), kAccent);
    PressKey(KeyTab);
    EXPECT_NE(ColorAt(window.Get(), 100, 20), kAccent);

    // Brings the ring back by key, so that the click after it has something to switch off.
    PressKey(KeyTab, Shift);
    ClickAt(window.Get(), 10, 110); // a text that leaves the focus, as the name of a folder does
    ASSERT_TRUE(window["list"]->HasFocus());
    // Without rows the ring would go around the whole table again, but the last input was a click.
    Fill(0);
    EXPECT_NE(ColorAt(window.Get(), 100, 99), kAccent);
}

TEST_F(RowsInAWindow, HomeEndAndThePageKeysSelect) {
    Fill(50);
    window["list"]->SetFocus();
    // Each pair is a key and the row it must lead to. With nothing selected, the first page key
    // picks row 0. A page is four rows, one less than are in sight, so one row stays as a link: 0
    // to 4, and 49 back to 45. Steps beyond an end stop there, as from 1 to 0.
    const std::pair<int, int> steps[] = {{KeyPageDown, 0}, {KeyPageDown, 4}, {KeyEnd, 49}, {KeyPageDown, 49},
                                         {KeyPageUp, 45},  {KeyHome, 0},     {KeyDown, 1}, {KeyPageUp, 0}};
    for (const auto& [key, row] : steps) {
        PressKey(key);
        EXPECT_EQ(Selected(), row);
        // The selected row must also have been scrolled into sight.
        EXPECT_TRUE(table->GetVisibleCellByIndex({0, row}));
    }
    // The selection stands at row 0, so extending it to the end takes in all 50.
    PressKey(KeyEnd, Shift);
    CMiniComPointerT<IDllPlainList> all;
    selection->GetSelectedIndexList(all.Receive());
    EXPECT_EQ(all->GetCount(), 50);
}

TEST_F(RowsInAWindow, TheMenuKeyAndReturnActOnTheSelectedRow) {
    const CMiniComPointerT<PathListener> menus = new PathListener, opened = new PathListener;
    selection->SetRightClickListener(menus.Get());
    selection->SetDoubleClickListener(opened.Get());
    Fill(3);
    window["list"]->SetFocus();
    // The first two keys come while nothing is selected and must call nobody. End then selects row
    // 2 for the menu, and Up selects row 1 for Return.
    for (const int key : std::initializer_list<int>{KeyMenu, KeyReturn, KeyEnd, KeyMenu, KeyUp, KeyReturn})
        PressKey(key);
    EXPECT_THAT(menus->rows, ElementsAre(2));
    EXPECT_THAT(opened->rows, ElementsAre(1));
}

TEST_F(RowsInAWindow, AScreenReaderGetsEveryName) {
    Fill(1);
    // The hidden text is left out, and buttons with only an image are called by their tip. The
    // first field takes its name from the text before it rather than from its hint; the second has
    // no such text and uses the hint.
    EXPECT_THAT(AccessibleNames(window.Get()),
                ElementsAre(L"list: Mails", L"row: Ann 0, Lunch", L"check: Ann 0", L"text: Lunch",
                            L"check: Star", L"button: More", L"text: Name", L"field: Name", L"field: Search",
                            L"button: Add & go"));
}

TEST_F(RowsInAWindow, AStyleSeesThatItsRowIsHovered) {
    Fill(2);
    const ZQRect star = table->GetVisibleCellByIndex({0, 0})->FindChild("star")->GetRect();
    // Starts below the table, so that the next move really enters the row.
    MoveMouseTo(window.Get(), 60, 150);
    MoveMouseTo(window.Get(), 60, 10);
    EXPECT_TRUE(HasInk(star));
    MoveMouseTo(window.Get(), 60, 30);
    EXPECT_FALSE(HasInk(star));
}

TEST_F(RowsInAWindow, WordsShowOnlyWhenTheListIsKnownToBeEmpty) {
    const ZQRect middle{0, 20, 200, 30};
    // Nothing has been reported yet, so the table must not claim to be empty.
    EXPECT_FALSE(HasInk(middle));
    Fill(0);
    EXPECT_TRUE(HasInk(middle));
    Fill(1);
    EXPECT_FALSE(HasInk(middle));
}

TEST_F(RowsInAWindow, ATableCanTakeTheHeightOfItsRowsAndScrollThePanelAround) {
    const TestWindow side(R"(<window width="200" height="100"><scroll weight="1">
        <table name="list" fit="yes"/><text name="below"/></scroll></window>)");
    // The adapter is taken from the fixture's table before the second table gets it.
    table->SetAdapter(nullptr);
    auto* const fitting = side.As<ITableViewAction>("list", "ITableViewAction");
    fitting->SetAdapter(&lists);
    for (const int rows : {2, 0, 10}) {
        Fill(rows);
        fitting->NotifyDataSetChanged();
        // The table is exactly as high as its rows, so the text below starts at 40, then 0, then
        // 200.
        EXPECT_EQ(side["below"]->GetRect().y, rows * 20);
    }
    side["list"]->SetFocus();
    PressKey(KeyEnd);
    // The rows are 200 high and the window 100. Showing the last row scrolls the panel by 100,
    // which moves the text from 200 to 100.
    EXPECT_EQ(side["below"]->GetRect().y, 100);
}

TEST_F(RowsInAWindow, AHighTableMakesItsRowsInPortions) {
    const TestWindow side(R"(<window width="200" height="100"><scroll weight="1">
        <table name="list" fit="yes"/></scroll></window>)");
    table->SetAdapter(nullptr);
    auto* const fitting = side.As<ITableViewAction>("list", "ITableViewAction");
    fitting->SetAdapter(&lists);
    Fill(400);
    // Reset after Fill, so that only the rows made for this table count.
    lists.made = 0;
    fitting->NotifyDataSetChanged();
    CMiniComPointerT<IDllPlainList> cells;
    fitting->GetVisibleCells(cells.Receive());
    // All 400 rows belong to the table's height, yet even a request for the cells must not make
    // them at once; the rest follow while WaitFor lets events run.
    EXPECT_LT(lists.made, 50);
    EXPECT_TRUE(WaitFor([&] { return lists.made == 400; }));
}

TEST(Keyboard, ReturnPressesTheButtonThatHasTheFocus) {
    const TestWindow window(
        R"(<window width="200"><edit name="field"/><button name="cancel" text="Cancel"/></window>)");
    int clicks = 0;
    window["cancel"]->SetEvent(GuiEvent::Click, new FunctionEvent([&] { ++clicks; }));
    window["field"]->SetFocus();
    PressKey(KeyReturn);
    EXPECT_EQ(clicks, 0);
    PressKey(KeyTab);
    PressKey(KeyReturn);
    EXPECT_EQ(clicks, 1);
}

TEST(Keyboard, AGroupIsOneStopInWhichArrowsPick) {
    const TestWindow window(R"(<window width="200" height="300"><edit name="before"/><group name="group">
        <radio name="a" text="A"/><panel><radio name="b" text="B" checked="yes"/></panel>
        <radio text="hidden" visible="0"/><radio name="c" text="C"/></group><edit name="after"/></window>)");
    auto* const group = window.As<ZQ::UI::IRadioGroupAction>("group", "IRadioGroupAction");
    std::vector<std::string> clicked;
    // The name is captured by value, because the loop variable is gone when the click comes.
    for (const char* const name : {"a", "b", "c"})
        window[name]->SetEvent(GuiEvent::Click, new FunctionEvent([&, name] { clicked.push_back(name); }));
    window["before"]->SetFocus();
    PressKey(KeyTab);
    // Tab enters at the checked item, not at the first one, even though it lies in a nested panel.
    EXPECT_TRUE(window["b"]->HasFocus());
    // An arrow moves the focus and checks the item in one step, passing over the hidden one.
    PressKey(KeyDown);
    EXPECT_TRUE(window["c"]->HasFocus());
    EXPECT_EQ(group->GetCheckedItem(), window["c"]);
    PressKey(KeyDown); // the last one
    // The second Down neither wraps around nor clicks again, so there is one entry.
    EXPECT_EQ(clicked, std::vector<std::string>{"c"});
    PressKey(KeyTab);
    EXPECT_TRUE(window["after"]->HasFocus());
    group->ClearChecked();
    window["before"]->SetFocus();
    PressKey(KeyTab);
    // With nothing checked, the first item is the way in.
    EXPECT_TRUE(window["a"]->HasFocus());
}

// From the calendar, the Tab key leads back to the folders, of which none is checked then.
TEST(Keyboard, APartOfAGroupMayBeAStopByItself) {
    const TestWindow window(R"(<window width="200" height="300"><group>
        <panel><radio name="inbox" text="Inbox"><button name="unread" text="7"/></radio><radio text="Sent"/></panel>
        <panel own_stop="yes"><radio name="calendar" text="Calendar" checked="yes"/><radio text="Contacts"/></panel>
        </group></window>)");
    window["calendar"]->SetFocus();
    // Going backwards, the button inside the item comes before the item itself. "Sent" is passed
    // over, as its panel offers one radio button as a stop.
    for (const char* const stop : {"unread", "inbox"}) {
        PressKey(KeyTab, Shift);
        EXPECT_TRUE(window[stop]->HasFocus()) << stop;
    }
    PressKey(KeyReturn);
    EXPECT_TRUE(window["inbox"]->IsSelected());
    // The panel with its own stop still belongs to the group, so checking an item elsewhere
    // unchecks this one.
    EXPECT_FALSE(window["calendar"]->IsSelected());
}

TEST(Keyboard, ATabAndAFieldOfTokensShowTheFocus) {
    const TestWindow window(R"(<window width="200"><panel style="field"><edit style="bare"/></panel>
        <group><radio name="tab" style="side_tab" text="Inbox"/></group></window>)");
    const int tab = window["tab"]->GetRect().y;
    // The bare field has the focus from the start, and the panel around it draws the ring in its
    // place.
    EXPECT_EQ(ColorAt(window.Get(), 100, 0), kAccent);
    EXPECT_NE(ColorAt(window.Get(), 100, tab), kAccent);
    PressKey(KeyTab);
    EXPECT_NE(ColorAt(window.Get(), 100, 0), kAccent);
    EXPECT_EQ(ColorAt(window.Get(), 100, tab), kAccent);
}

TEST(Keyboard, WhatAClickHidesLeavesNoRingAroundItsHeir) {
    const TestWindow window(R"(<window width="200" height="200" style="panel"><text name="away" text="Away"/>
        <edit name="field"/><table name="list" height="100"/></window>)");
    // The field has the focus when the window opens. Hiding it during the click passes the focus
    // on to the table.
    window["away"]->SetEvent(GuiEvent::Click, new FunctionEvent([&] { window["field"]->SetVisible(0); }));
    ClickAt(window.Get(), 10, 5);
    ASSERT_TRUE(window["list"]->HasFocus());
    // The empty table would show its ring along this upper edge, but the focus came by mouse.
    EXPECT_NE(ColorAt(window.Get(), 100, window["list"]->GetRect().y), kAccent);
}

TEST(Edit, WhatIsTypedNextTakesThePlaceOfAPassword) {
    TestWindow window(R"(<window width="300" height="200"><edit name="field" password="yes"/></window>)");
    window["field"]->SetText(L"wrong");
    window["field"]->SetFocus();
    // The old text must be replaced as a whole, with no letter of it left before or after the new
    // one.
    Type(L"right");
    EXPECT_STREQ(window["field"]->GetText(), L"right");
}
