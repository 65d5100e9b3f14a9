/*
 * Tests lists, grids, month views and choice buttons as a person meets them: a small XML layout is
 * opened in a window, clicks and keys are sent to it, and the resulting state and events are
 * compared. The fixture's Open puts one element into a window and hands out its action. Listeners
 * write short strings into the fixture's events, and TakeEvents empties them, so a check sees what
 * has happened since the last one. Adapters and builders count what the views ask of them.
 */
#include "platform/viewkit/Lists.h"
#include "platform/viewkit/Menu.h"
#include "platform/viewkit/Testing.h"
#include "platform/viewkit/Window.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

#include <ctime>

using namespace ZQ::Testing;
using namespace ZQ::UI;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class List : public testing::Test {
protected:
    // With its margins a cell takes 60 x 40, which is where the click positions in the tests come
    // from. Both layouts have to be known before a test opens an element that names them.
    List() {
        AddLayout("cell.xml",
                  R"(<panel width="50" height="30" margin="0,0,10,10"><panel name="text"/></panel>)");
        AddLayout("bar.xml", R"(<panel><panel name="bar" height="10"/><panel weight="1"/></panel>)");
    }
    // The window is null in tests that make a TestWindow of their own. Closing and settling happen
    // here, while the events that the listeners refer to still exist, because members go after
    // this body.
    ~List() override {
        if (window)
            window->Close(1);
        Settle();
    }

    // A window that holds only the element.
    template <class Action>
    Action* Open(const std::string& element, const char* action, int width, int height) {
        // The element must be named "it", since the control is looked up by that name and used
        // without a null check.
        AddLayout("window.xml", "<window width=\"" + std::to_string(width) + "\" height=\"" +
                                    std::to_string(height) + "\">" + element + "</window>");
        window = Services().GetXmlUIService()->CreateNativeWindow("window.xml");
        window->Show();
        control = window->FindControl("it");
        // The cast is unchecked, so the action's name and the template argument have to agree.
        return static_cast<Action*>(control->GetAction(action));
    }
    static IUIObject* Cell() { return Services().GetXmlUIService()->CreateView("cell.xml"); }
    // Hands over the recorded events and leaves the vector empty for the next check.
    std::vector<std::string> TakeEvents() { return std::exchange(events, {}); }

    CMiniComPointerT<INativeWindow> window;
    IUIObject* control = nullptr;
    std::vector<std::string> events;
};

// Writes "+2" when row 2 becomes selected and "-2" when it no longer is, so one string holds both
// the row and the direction.
struct RowListener : CBaseMiniComImplT<RowListener, IListBoxItemSelectionListener> {
    explicit RowListener(std::vector<std::string>& events) : events(events) {}
    void OnItemSelectionChanged(int index, bool selected) override {
        events.push_back((selected ? "+" : "-") + std::to_string(index));
    }
    std::vector<std::string>& events;
};

TEST_F(List, BoxSelectsByLeftClickAndByTheProgramAndNeverANeighbour) {
    auto* const box =
        Open<ISimpleListBoxAction>(R"(<list name="it" weight="1"/>)", "ISimpleListBoxAction", 200, 200);
    box->SetSelectionListener(new RowListener(events));
    const CMiniComPointerT<IUIObject> held = Cell();
    box->AddItem(Cell());
    box->AddItem(held.Get());
    // Inserting at 0 moves the others down: the held cell was row 1 and is now row 2.
    box->InsertItemAt(0, Cell());
    EXPECT_EQ(box->GetItem(2), held.Get());

    // Rows are 40 high, so y = 45 lies in row 1 and y = 15 in row 0. The right click on row 0 must
    // leave no event.
    ClickAt(window.Get(), 100, 45);
    ClickAt(window.Get(), 100, 15, Button::Right);
    EXPECT_THAT(TakeEvents(), ElementsAre("+1"));
    box->SelectItemIndex(2);
    EXPECT_THAT(TakeEvents(), ElementsAre("-1", "+2"));
    EXPECT_TRUE(held->IsSelected());

    // The selected row 2 becomes row 1 when row 0 goes. The same item stays selected, so nothing
    // is reported.
    box->RemoveItem(0);
    EXPECT_EQ(box->GetSelectedItemIndex(), 1);
    EXPECT_THAT(TakeEvents(), IsEmpty());
    // This takes away the selected row itself, so no selection is left. The item lives on because
    // the test holds a reference of its own.
    box->RemoveItem(1);
    Settle();
    EXPECT_EQ(box->GetSelectedItemIndex(), -1);
    EXPECT_EQ(box->GetCount(), 1);
    EXPECT_EQ(held->GetParent(), nullptr); // and still there
    // One row is left, so the item comes back as row 1, again under y = 45.
    box->AddItem(held.Get());
    ClickAt(window.Get(), 100, 45);
    EXPECT_EQ(box->GetSelectedItemIndex(), 1);
    box->ClearItemSelect(1);
    EXPECT_EQ(box->GetSelectedItemIndex(), -1);

    // Empties the box from inside its own selection event, so the box has to get through the rest
    // of the click without the row that was hit.
    struct Clearing : CBaseMiniComImplT<Clearing, IListBoxItemSelectionListener> {
        explicit Clearing(ISimpleListBoxAction& box) : box(box) {}
        void OnItemSelectionChanged(int, bool) override { box.Clear(); }
        ISimpleListBoxAction& box;
    };
    box->SetSelectionListener(new Clearing(*box));
    ClickAt(window.Get(), 100, 45); // a row that goes by its own selection
    Settle();
    EXPECT_EQ(box->GetCount(), 0);
}

TEST_F(List, BoxHoldsTextRowsToo) {
    auto* const texts = Open<ISimpleTextListBoxAction>(R"(<list name="it" weight="1"/>)",
                                                       "ISimpleTextListBoxAction", 200, 200);
    // Text that looks like markup must come back unchanged, and the data pointer is returned as it
    // was given. Index 1 is one past the end and gives null instead of a neighbour's text.
    texts->AddTextItem(L"<b>one & only</b>", control, 0, nullptr);
    EXPECT_STREQ(texts->GetItemText(0), L"<b>one & only</b>");
    EXPECT_EQ(texts->GetItemData(0), control);
    EXPECT_EQ(texts->GetItemText(1), nullptr);
}

// An adapter that counts the views it has to create and remembers the index of the last tile
// clicked.
struct Tiles : IGridViewAdapter {
    int count = 0, made = 0;
    std::vector<int> asked;
    int GetCellCount() override { return count; }
    item_id_t GetItemId(int index) override { return index; }
    int GetViewType(int) override { return 0; }
    IUIObject* GetView(int index, IUIObject* reused) override {
        asked.push_back(index);
        // Adds one only when the grid offers no old view, so "made" is the number of views created
        // and not the number of requests.
        made += !reused;
        IUIObject* const view = reused ? reused : Services().GetXmlUIService()->CreateView("cell.xml");
        view->SetUserData(reinterpret_cast<void*>(std::intptr_t(index)));
        // The index is read from the view at the time of the click. Had the handler captured it, a
        // view reused for another tile could report the wrong one if an old handler were still in
        // place.
        view->SetEvent(GuiEvent::Click, new FunctionEvent([this, view] {
                           clicked = static_cast<int>(reinterpret_cast<std::intptr_t>(view->GetUserData()));
                       }));
        return view;
    }
    int clicked = -1;
};

TEST_F(List, GridPlacesTilesInReadingOrderAndFillsOnlyWhatIsInSight) {
    Tiles tiles;
    tiles.count = 1000;
    auto* const grid = Open<IGridViewAction>(R"(<grid name="it" weight="1"/>)", "IGridViewAction", 200, 100);
    grid->SetAdapter(&tiles);
    grid->NotifyDataSetChanged();
    Settle();
    // A width of 200 holds three tiles of 60. The point (80, 60) is in row 1 and column 1, so the
    // tile is 1 * 3 + 1 = 4.
    ClickAt(window.Get(), 60 + 20, 40 + 20); // 60 x 40 each, with their margins; three in a row
    EXPECT_EQ(tiles.clicked, 4);
    // A height of 100 touches at most three rows of 40, which makes nine views at most out of 1000
    // tiles.
    EXPECT_LE(tiles.made, 9);

    tiles.count = 2;
    grid->NotifyDataSetChanged();
    Settle();
    // Tile 4 no longer exists, so the click meets nothing and the old value stays. The next click,
    // in row 0 and column 1, shows that the grid still answers.
    ClickAt(window.Get(), 80, 60);
    EXPECT_EQ(tiles.clicked, 4);
    ClickAt(window.Get(), 80, 20);
    EXPECT_EQ(tiles.clicked, 1);
}

TEST_F(List, GridIsSteeredByKeys) {
    Tiles tiles;
    tiles.count = 1000;
    auto* const grid = Open<IGridViewAction>(R"(<grid name="it" weight="1"/>)", "IGridViewAction", 200, 100);
    grid->SetAdapter(&tiles);
    grid->NotifyDataSetChanged();
    Settle();
    window->FindControl("it")->SetFocus();
    // Tile 4 is one row down and one column right of tile 0. The first Down therefore only enters
    // the grid at tile 0, the second leads to 3 and Right to 4.
    for (const int key : {ZQ::Types::KeyDown, ZQ::Types::KeyDown, ZQ::Types::KeyRight, ZQ::Types::KeyReturn})
        PressKey(key);
    EXPECT_EQ(tiles.clicked, 4);
    PressKey(KeyEnd); // which was out of sight
    Settle();
    // The space bar clicks the current tile just as Return does. Settling first gives the grid
    // time to bring the last tile into view.
    Type(L" ");
    EXPECT_EQ(tiles.clicked, 999);
}

struct MonthEvents : CBaseMiniComImplT<MonthEvents, ICalendarActionEvent> {
    explicit MonthEvents(std::vector<std::string>& events) : events(events) {}
    void OnMonthChanged() override { events.push_back("month"); }
    void OnDaySelected(int row, int column) override {
        events.push_back("day " + std::to_string(row) + ',' + std::to_string(column));
    }
    std::vector<std::string>& events;
};

// Records what the month view asks its callback to fill: a sum over the day cells, the number of
// headers, and one event and one view for each week.
struct MonthBuilder : CBaseMiniComImplT<MonthBuilder, IBuildUIViewCallback> {
    explicit MonthBuilder(std::vector<std::string>& calls) : calls(calls) {}
    void BindView(IUIObject*, int row, int column) override { cells += row * 7 + column; }
    void SetCellText(IUIObject*, const wchar_t*) override {}
    void SetHeaderCellText(IUIObject*, const wchar_t*) override { ++headers; }
    void BindRowView(IUIObject* view, int row) override {
        calls.push_back("week " + std::to_string(row));
        weeks.push_back(view);
    }
    std::vector<std::string>& calls;
    int cells = 0, headers = 0;
    std::vector<IUIObject*> weeks;
};

// The grid of days begins on a Sunday. 1 February 2026 is one and comes first itself, while 1
// March 2027 is a Monday, so that grid starts on 28 February.
TEST_F(List, MonthStartsOnTheSundayBeforeAndReportsEachChangeOnce) {
    auto* const month = Open<ICalendarViewAction>(R"(<month name="it" weight="1" cell="cell.xml"/>)",
                                                  "ICalendarViewAction", 700, 620);
    month->SetCalendarEvent(new MonthEvents(events));
    struct Case {
        int year, month, firstYear, firstMonth, firstDay;
    } const cases[] = {
        {2026, 2, 2026, 2, 1}, {2027, 3, 2027, 2, 28}, {2024, 12, 2024, 12, 1}, {2025, 1, 2024, 12, 29}};
    IUIObject* const cell = month->GetCellView(0, 0);
    for (const Case& c : cases) {
        month->SetMonth(c.year, c.month);
        // Setting the month that is already shown must not report a change, so the two calls
        // together give one event.
        month->SetMonth(c.year, c.month);
        EXPECT_THAT(TakeEvents(), ElementsAre("month"));
        int day = 0;
        // The day arrives as seconds since 1970 and is read as UTC, so the time zone of the
        // machine cannot move it to a neighbouring date.
        month->GetDay(0, 0, &day);
        const std::time_t time = day;
        const std::tm* const date = std::gmtime(&time);
        EXPECT_THAT(std::vector({date->tm_year + 1900, date->tm_mon + 1, date->tm_mday}),
                    ElementsAre(c.firstYear, c.firstMonth, c.firstDay));
    }
    // Changing the month refills the same cell views, so pointers and handlers set on them stay
    // good. There are six weeks, rows 0 to 5, and row 6 gives null. The text is that of the last
    // case, 29 December.
    EXPECT_EQ(month->GetCellView(0, 0), cell);
    EXPECT_EQ(month->GetCellView(6, 0), nullptr);
    EXPECT_STREQ(cell->FindChild("text")->GetText(), L"29");
}

TEST_F(List, ArrowsClickOnTheDaysOfAMonth) {
    AddLayout("key_day.xml", R"(<panel><text name="text"/></panel>)");
    const TestWindow window(
        R"(<window width="300" height="300"><month name="month" arrows="yes" cell="key_day.xml"/></window>)");
    auto* const month = window.As<ICalendarViewAction>("month", "ICalendarViewAction");
    month->SetMonth(2020, 3); // begins on a Sunday
    std::vector<std::pair<int, int>> clicked;
    // Each handler captures its row and column by value, because the loop variables are gone by
    // the time a key clicks the cell.
    for (int row = 0; row < 6; ++row)
        for (int column = 0; column < 7; ++column)
            month->GetCellView(row, column)->SetEvent(GuiEvent::Click, new FunctionEvent([&, row, column] {
                                                          clicked.emplace_back(row, column);
                                                      }));
    window["month"]->SetFocus();
    using namespace ZQ::Types;
    for (const int key : {KeyRight, KeyDown, KeyLeft, KeyUp, KeyUp}) // the last one leads into February
        PressKey(key);
    // From 1 March at (0, 0), Up goes back a week to 23 February. The grid for February 2020
    // starts on 26 January, which puts that day in row 4, column 0.
    EXPECT_THAT(clicked, ElementsAre(std::pair(0, 1), std::pair(1, 1), std::pair(1, 0), std::pair(0, 0),
                                     std::pair(4, 0)));
}

TEST_F(List, MonthHasItsPlacesBeforeItShows) {
    const TestWindow window(
        R"(<window width="700" height="600"><month name="it" weight="1" cell="cell.xml"/></window>)", false);
    auto* const month = window.As<ICalendarViewAction>("it", "ICalendarViewAction");
    // The cell in the last week and last column has to end exactly at the window's right and
    // bottom edges.
    const auto last = month->GetCellView(5, 6)->GetRect();
    EXPECT_EQ(last.x + last.width, 700);
    EXPECT_EQ(last.y + last.height, 600);
}

TEST_F(List, MonthShowsDaysThatNobodyHasAskedFor) {
    AddLayout("day.xml", R"(<panel><text name="text"/></panel>)");
    const TestWindow window(
        R"(<window width="700" height="600"><month weight="1" cell="day.xml"/></window>)");
    // No month is set here, so the view opens on one of its own choice. Each month has a 28th,
    // whichever that is.
    EXPECT_THAT(AccessibleNames(window.Get()), testing::Contains(L"text: 28"));
}

TEST_F(List, DaysBelowAWeekGetWhatNothingOverThemTakes) {
    auto* const month = Open<ICalendarViewAction>(
        R"(<month name="it" weight="1" cell="cell.xml" row="bar.xml"/>)", "ICalendarViewAction", 700, 600);
    // The test keeps its own reference because it reads the counters and the week views after
    // handing the builder over.
    const CMiniComPointerT<MonthBuilder> builder = new MonthBuilder(events);
    month->SetCallback(builder.Get());
    month->ShowHeader(false);
    // Cells are numbered row * 7 + column, from 0 to 41, and these numbers add up to 861 when each
    // cell is bound once.
    EXPECT_EQ(builder->cells, 41 * 42 / 2);
    EXPECT_EQ(builder->headers, 7);
    EXPECT_EQ(TakeEvents().size(), 6u);

    month->SetCalendarEvent(new MonthEvents(events));
    month->GetCellView(1, 2)->SetEvent(GuiEvent::Click,
                                       new FunctionEvent([this] { events.push_back("cell"); }));
    builder->weeks[1]->FindChild("bar")->SetEvent(GuiEvent::Click,
                                                  new FunctionEvent([this] { events.push_back("bar"); }));
    // Without the header a day is 100 x 100, so (250, 150) is week 1, column 2. The bar covers y =
    // 100 to 110 there, and the point below it has to fall through the week's view to the day.
    ClickAt(window.Get(), 250, 150);
    EXPECT_THAT(TakeEvents(), ElementsAre("day 1,2", "cell"));
    // y = 105 is inside the bar, which keeps the click: neither the day nor its cell hears of it.
    ClickAt(window.Get(), 250, 105);
    EXPECT_THAT(TakeEvents(), ElementsAre("bar"));
}

struct MenuPicked : CBaseMiniComImplT<MenuPicked, IMenuCallback> {
    explicit MenuPicked(std::function<void(int)> function) : function(std::move(function)) {}
    void OnItemClick(IUIObject*, int id) override { function(id); }
    std::function<void(int)> function;
};

// Ids count up from 10 in the order of the titles, so the second item has id 11. Callers pass on a
// pointer from a temporary, so whoever receives the menu has to hold it beyond that statement.
CMiniComPointerT<IQueryObject> MenuOf(std::vector<const wchar_t*> titles, IMenuCallback* callback = nullptr) {
    const CMiniComPointerT<IQueryObject> menu = GetApplication()->CreateObject("popupmenu");
    auto* const action = static_cast<IPopupMenuAction*>(menu->GetAction("IPopupMenuAction"));
    for (int id = 10; const wchar_t* title : titles)
        action->AddItem(nullptr, title, id++, nullptr);
    action->SetCallback(callback);
    return menu;
}

TEST_F(List, ChoiceShowsAnItemOfItsMenu) {
    auto* const choice =
        Open<IPopupButtonAction>(R"(<choice name="it" width="100"/>)", "IPopupButtonAction", 200, 200);
    EXPECT_EQ(choice->GetSelectedIndex(), -1);
    choice->SetMenu(MenuOf({L"a", L"b"}).Get());
    EXPECT_STREQ(choice->GetText(), L"a");
    choice->SetSelectedIndex(1);
    // "b" is in this menu too, and the choice stays on it. The next menu has no "b", so the choice
    // falls back to its first item.
    choice->SetMenu(MenuOf({L"c", L"b"}).Get());
    EXPECT_EQ(choice->GetSelectedIndex(), 1);
    // Asking for the index inside the callback shows that the choice has already moved when the
    // pick is reported.
    choice->SetMenu(MenuOf({L"c", L"d"}, new MenuPicked([&](int id) {
                               events.push_back(std::to_string(id) + " shows " +
                                                std::to_string(choice->GetSelectedIndex()));
                           }))
                        .Get());
    EXPECT_EQ(choice->GetSelectedIndex(), 0);
    choice->SetSelectedIndex(1);
    EXPECT_THAT(TakeEvents(), IsEmpty()); // only what the person picks
    // A text set from outside is shown in place of the item's title until the next pick.
    control->SetText(L"other");
    EXPECT_STREQ(choice->GetText(), L"other");

    for (int i = 0; i < 2; ++i) { // the same item twice: both are reported
        Click(control);
        PickFromMenu(L"d");
    }
    EXPECT_THAT(TakeEvents(), ElementsAre("11 shows 1", "11 shows 1"));
    EXPECT_STREQ(choice->GetText(), L"d");
}

TEST_F(List, ChoiceOpensByTheArrows) {
    auto* const choice =
        Open<IPopupButtonAction>(R"(<choice name="it" width="100"/>)", "IPopupButtonAction", 200, 200);
    choice->SetMenu(MenuOf({L"a", L"b"}).Get());
    Settle();
    control->SetFocus();
    PressKey(ZQ::Types::KeyDown);
    EXPECT_TRUE(PickFromMenu(L"b"));
    EXPECT_STREQ(choice->GetText(), L"b");
}

TEST(Choice, LeavesTheKeyboardInTheFieldWhereThePersonWrites) {
    const TestWindow window(
        R"(<window width="300" height="100"><edit name="field"/><choice name="it"/></window>)");
    static_cast<IPopupButtonAction*>(window["it"]->GetAction("IPopupButtonAction"))
        ->SetMenu(MenuOf({L"a", L"b"}).Get());
    window["field"]->SetFocus();
    Click(window["it"]);
    EXPECT_TRUE(PickFromMenu(L"b"));
    // Opening the menu and picking from it must not take the focus from the field.
    EXPECT_TRUE(window["field"]->HasFocus());
}

} // namespace
