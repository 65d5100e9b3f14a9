/*
 * Drives a table in a window of 300 by 200 with simulated clicks and keys, and checks the paths
 * that it shows, selects and reports. The fixture opens the window, gives the table its adapter
 * and writes what the listeners hear into events as short strings. A test changes data first and
 * then calls NotifyDataSetChanged, which tells the table to read it anew. Visible gives the new
 * cells without a turn of the event loop; after a mere scroll the views may wait until Settle.
 */
#include "tests/viewkit/TableFixture.h"

#include <gmock/gmock.h>

#include <numeric>
#include <stdexcept>

using namespace ZQ::Testing;
using namespace ZQ::UI;
using testing::ElementsAre;
using testing::IsEmpty;
using Path = index_path_t;

namespace ZQ::UI {
// GoogleTest finds PrintTo by the namespace of the argument's type, so it has to stand in ZQ::UI.
// A failed check then shows (0, 3) in place of raw bytes.
void PrintTo(const index_path_t& path, std::ostream* out) {
    *out << '(' << path.section << ", " << path.row << ')';
}
} // namespace ZQ::UI

namespace {

constexpr int kPage = 200; // height of the table

struct SelectListener : CBaseMiniComImplT<SelectListener, ITableViewSelectListener> {
    using Function = std::function<void(std::vector<Path>, bool)>;
    explicit SelectListener(Function function) : function(std::move(function)) {}
    void OnItemSelectedChanged(const Path* paths, int count, bool byUser) override {
        // The paths come as a pointer and a count; the vector holds copies, and a count of 0 makes
        // an empty one.
        function({paths, paths + count}, byUser);
    }
    Function function;
};

struct EventListener : CBaseMiniComImplT<EventListener, ITableViewSelectEventListener> {
    explicit EventListener(std::function<void(Path)> function) : function(std::move(function)) {}
    void OnFire(Path path) override { function(path); }
    std::function<void(Path)> function;
};

class Table : public testing::Test {
protected:
    Table() {
        AddLayout("table.xml",
                  R"(<window id="t" width="300" height="200"><table name="list" weight="1"/></window>)");
        AddLayout(
            "folding.xml",
            R"(<window id="t" width="300" height="200"><table name="list" weight="1" fold="yes"/></window>)");
        AddLayout("row.xml", R"(<panel height="20" dir="row"><panel name="inner" width="40"/>
            <button name="button" width="40"/><edit name="edit" width="40"/></panel>)");
    }
    // The window goes while data and events still exist: the table has data as its adapter, and
    // the listeners write to events. Settle runs the work that closing leaves behind.
    ~Table() override {
        if (window)
            window->Close(1);
        Settle();
    }

    void Open(const char* layout = "table.xml") {
        window = Services().GetXmlUIService()->CreateNativeWindow(layout);
        IUIObject* const control = window->FindControl("list");
        // static_cast checks nothing at run time, so the name asked for and the type must go
        // together.
        table = static_cast<ITableViewAction*>(control->GetAction("ITableViewAction"));
        select = static_cast<ITableViewSelectModel*>(control->GetAction("ITableViewSelectModel"));
        table->SetAdapter(&data);
        select->AddSelectListener(new SelectListener([this](auto paths, bool byUser) {
            events.push_back("select" + std::to_string(paths.size()) + (byUser ? " user" : ""));
        }));
        const auto note = [this](const char* name) {
            return new EventListener([this, name](Path path) {
                // The brackets matter: name + ' ' alone would move the pointer by 32 characters
                // instead of joining text. The result reads "click 0,1".
                events.push_back(name + (' ' + std::to_string(path.section)) + ',' +
                                 std::to_string(path.row));
            });
        };
        select->SetClickListener(note("click"));
        select->SetDoubleClickListener(note("double"));
        select->SetRightClickListener(note("right"));
    }
    void ShowTable(const char* layout = "table.xml") {
        Open(layout);
        table->NotifyDataSetChanged();
        window->Show();
        Settle();
    }

    // Goes from the cells in sight back to their paths, from top to bottom. A header comes as row
    // -1.
    std::vector<Path> Visible() {
        CMiniComPointerT<IDllPlainList> cells;
        table->GetVisibleCells(cells.Receive());
        std::vector<Path> paths;
        for (int i = 0; i < cells->GetCount(); ++i) {
            Path path;
            EXPECT_TRUE(table->GetIndexByVisibleCell(static_cast<IUIObject*>(cells->GetItem(i)), &path));
            paths.push_back(path);
        }
        return paths;
    }
    std::vector<Path> Selected() {
        CMiniComPointerT<IDllPlainList> list;
        select->GetSelectedIndexList(list.Receive());
        std::vector<Path> paths;
        for (int i = 0; i < list->GetCount(); ++i)
            paths.push_back(*static_cast<Path*>(list->GetItem(i)));
        return paths;
    }
    std::vector<std::string> TakeEvents() { return std::exchange(events, {}); }

    Lists data;
    CMiniComPointerT<INativeWindow> window;
    ITableViewAction* table = nullptr;
    ITableViewSelectModel* select = nullptr;
    std::vector<std::string> events;
};

std::vector<item_id_t> Numbers(item_id_t from, int count) {
    std::vector<item_id_t> numbers(count);
    std::iota(numbers.begin(), numbers.end(), from);
    return numbers;
}

TEST_F(Table, AHandThatSlipsWhileItClicksMeansTheRowThatItHasPressed) {
    data.sections = {{1, Numbers(100, 5)}};
    ShowTable();
    // Rows are 20 high, so y 58 is in row 2 and y 62 in row 3, yet the press decides. The last
    // drag goes from row 0 to row 4 and leaves row 2 selected from the case before, so the cases
    // depend on their order.
    const struct {
        ZQ::Types::ZQPoint from, to;
        std::vector<Path> selected;
    } cases[] = {
        {{38, 30}, {41, 32}, {{0, 1}}}, // to another part of the row
        {{20, 58}, {22, 62}, {{0, 2}}}, // to the next row
        {{20, 10}, {20, 90}, {{0, 2}}}, // that is no click
    };
    for (const auto& [from, to, selected] : cases) {
        Drag(window.Get(), from, to);
        EXPECT_EQ(Selected(), selected) << to.x << ',' << to.y;
    }
}

TEST_F(Table, AsksForViewsInSightOnlyAndUsesThemAgainByType) {
    data.sections = {{1, Numbers(100, 10'000)}};
    data.typeOf = [](item_id_t id) { return id % 3 == 0 ? 2 : 1; };
    Open();
    table->NotifyDataSetChanged();
    // The wish is kept while the table is hidden: once shown it stands with row 99 at the bottom,
    // so rows 90 to 99 are in sight.
    table->MakeItemShowFully({0, 99});
    Settle();
    EXPECT_THAT(data.asked, IsEmpty()); // a hidden table shows nothing

    window->Show();
    EXPECT_EQ(Visible().size(), 10u);
    EXPECT_EQ(Visible().back(), (Path{0, 99}));
    EXPECT_EQ(data.asked.size(), 10u);
    // Steps of 7 on a page of 10 leave three rows in sight, and the others should come from views
    // offered again. Two types with at most 10 views in sight each give the bound of 20.
    for (int row = 0; row < 2'000; row += 7) {
        table->ScrollTo({0, row});
        Visible();
    }
    table->ScrollTo({0, 9'999});
    EXPECT_EQ(Visible().back(), (Path{0, 9'999}));
    EXPECT_LE(data.made, 20);
    EXPECT_EQ(data.wrongType, 0);

    data.asked.clear();
    // From rows 9990 to 9999 the table goes to rows 9988 to 9997: eight views stay, and the two
    // new rows are asked for only when the loop runs.
    table->ScrollTo({0, 9'988}); // two rows up
    EXPECT_THAT(data.asked, IsEmpty());
    Settle();
    EXPECT_THAT(data.asked, ElementsAre(Path{0, 9'988}, Path{0, 9'989}));

    for (const Button button : {Button::Left, Button::Right}) // the scroll bar is no row
        ClickAt(window.Get(), 297, 20, button);
    EXPECT_THAT(TakeEvents(), IsEmpty());
    EXPECT_TRUE(MenuTitles().empty());
}

TEST_F(Table, RowsInSightStayThroughAReloadUnlessTheListIsAtItsTop) {
    std::vector<item_id_t> rows(40);
    std::iota(rows.begin(), rows.end(), 100);
    data.sections = {{1, rows}};
    ShowTable();
    auto& now = data.sections[0].rows;
    now.insert(now.begin(), 99);
    table->NotifyDataSetChanged();
    EXPECT_EQ(Visible().front(), (Path{0, 0}));

    table->ScrollTo({0, 20});
    now.insert(now.begin(), {97, 98});
    // Index 22 holds 119, which was first in sight, and it moves to index 0. 120 keeps its place
    // as second in sight at index 23, so 118, now at index 22, stands above it.
    std::rotate(now.begin(), now.begin() + 22, now.begin() + 23); // the first one in sight goes to the top
    table->NotifyDataSetChanged();
    EXPECT_EQ(Visible().front(), (Path{0, 22}));
}

TEST_F(Table, ANewFirstRowIsSeenWhereTheFormerOneWas) {
    data.headerHeight = 30;
    Open();
    window->Show();
    const struct {
        const char* name;
        Path scrolledTo;
        int section; // the row comes above its first one
        bool isSeen;
    } cases[] = {
        {"stepped up to the first row, which leaves its header out of sight", {0, 0}, 0, true},
        {"the first row just out of sight", {0, 1}, 0, true},
        {"another section's first row", {1, 0}, 1, true},
        {"the section above", {1, 0}, 0, false},
        {"scrolled on", {1, 9}, 1, false},
    };
    for (const auto& [name, scrolledTo, section, isSeen] : cases) {
        table->Reset();
        data.sections = {{1, Numbers(100, 10)}, {2, Numbers(200, 40)}};
        table->NotifyDataSetChanged();
        table->ScrollTo(scrolledTo);
        const Path last = Visible().back();
        for (const item_id_t id : {99, 98, 97}) {
            auto& rows = data.sections[section].rows;
            rows.insert(rows.begin(), id);
            table->NotifyDataSetChanged();
            EXPECT_EQ(std::ranges::count(Visible(), Path{section, 0}), isSeen) << name;
        }
        // Three rows came in above. With row 9 on top the last one in sight was 18 and is 21 now;
        // if they went to the other section, its number stays.
        const Path kept{last.section, last.row + 3 * (last.section == section)};
        EXPECT_TRUE(isSeen || Visible().back() == kept) << name;
    }
}

// As a conversation does that is answered. It may be the one above the heading that the person sees.
TEST_F(Table, RowsInSightStayWhenTheOneAboveThemGoesToTheTop) {
    data.headerHeight = 30;
    data.sections = {{1, Numbers(100, 20)}, {2, Numbers(200, 40)}};
    ShowTable();
    // The last row of section 0 is just above the heading that has scrolled out. If the table held
    // on to that row, it would jump to the top with it.
    table->ScrollTo({1, 0});
    const std::vector<Path> seen = Visible();
    auto& rows = data.sections.front().rows;
    std::ranges::rotate(rows, rows.end() - 1);
    table->NotifyDataSetChanged();
    EXPECT_EQ(Visible(), seen);
}

TEST_F(Table, SelectionAndFoldingStayWithTheirItems) {
    data.headerHeight = 10;
    data.sections = {{1, {11, 12, 13}}, {2, {21, 22}}, {3, {31}}};
    ShowTable();
    const Path both[] = {{0, 1}, {1, 0}};
    select->SelectIndexList(both, 2);
    EXPECT_THAT(TakeEvents(), ElementsAre("select2"));
    table->ShowSection(1, false);
    EXPECT_THAT(Visible(), ElementsAre(Path{0, -1}, Path{0, 0}, Path{0, 1}, Path{0, 2}, Path{1, -1},
                                       Path{2, -1}, Path{2, 0}));

    // Section 2 is folded, but 21 stays selected in it and is found at 1,1 after the swap. The
    // event lacks "user", since the loss of 12 comes from the data.
    data.sections = {{3, {31}}, {2, {22, 21}}, {1, {13, 11}}}; // 12 is gone, and nothing takes its place
    table->NotifyDataSetChanged();
    EXPECT_THAT(Selected(), ElementsAre(Path{1, 1}));
    EXPECT_THAT(Visible(),
                ElementsAre(Path{0, -1}, Path{0, 0}, Path{1, -1}, Path{2, -1}, Path{2, 0}, Path{2, 1}));
    EXPECT_THAT(TakeEvents(), ElementsAre("select1"));

    data.sections = {{3, {31}}};
    table->NotifyDataSetChanged();
    // Section 2 was away for one reload: its folding is remembered, the selection of 21 is not.
    // Reset below forgets the folding too.
    data.sections = {{2, {21}}, {3, {31}}};
    table->NotifyDataSetChanged();
    EXPECT_THAT(Selected(), IsEmpty());
    EXPECT_THAT(Visible(), ElementsAre(Path{0, -1}, Path{1, -1}, Path{1, 0})); // still folded

    table->Reset();
    EXPECT_THAT(Visible(), IsEmpty());
    table->NotifyDataSetChanged();
    EXPECT_EQ(Visible().size(), 4u);
}

TEST_F(Table, ReportsWhatTheMouseDoes) {
    data.headerHeight = 20;
    data.sections = {{1, {11, 12, 13}}};
    ShowTable();

    // The header takes y 0 to 20, so rows 0, 1 and 2 start at 20, 40 and 60.
    ClickAt(window.Get(), 200, 50); // row 1
    EXPECT_THAT(TakeEvents(), ElementsAre("select1 user", "click 0,1"));
    PressKey(ZQ::Types::KeyUp); // the keyboard has followed the mouse
    PressKey(ZQ::Types::KeyDown);
    EXPECT_THAT(TakeEvents(), ElementsAre("select1 user", "select1 user"));
    // Row 1 is selected already, so no select event comes; the second press gives "double" in
    // place of another "click".
    DoubleClickAt(window.Get(), 200, 50);
    EXPECT_THAT(TakeEvents(), ElementsAre("click 0,1", "double 0,1"));
    ClickAt(window.Get(), 200, 30, Button::Right);
    EXPECT_THAT(TakeEvents(), ElementsAre("right 0,0"));
    // Ctrl adds row 2 to row 1; Shift then takes the range from row 2 up to row 0.
    ClickAt(window.Get(), 200, 70, Button::Left, Ctrl);
    ClickAt(window.Get(), 200, 30, Button::Left, Shift);
    EXPECT_THAT(TakeEvents(), ElementsAre("select2 user", "click 0,2", "select3 user", "click 0,0"));
    ClickAt(window.Get(), 200, 10); // the header
    ClickAt(window.Get(), 200, 150);
    EXPECT_THAT(TakeEvents(), ElementsAre("click 0,-1", "click -1,-1"));
    EXPECT_EQ(Selected().size(), 3u);
}

TEST_F(Table, ADoubleClickStaysWithARowThatMovesMeanwhile) {
    data.sections = {{1, {11, 12, 13}}};
    ShowTable();
    // The first press is on 12, which is at row 2 when the second one comes, though the mouse is
    // then over 11.
    Click(table->GetVisibleCellByIndex({0, 1}));
    data.sections = {{1, {10, 11, 12, 13}}};
    table->NotifyDataSetChanged();
    TakeEvents();
    ClickAgain(table->GetVisibleCellByIndex({0, 1})); // where 11 is now
    EXPECT_THAT(TakeEvents(), ElementsAre("double 0,2"));
}

TEST_F(Table, ControlsInCellsTakeTheirOwnClicks) {
    data.sections = {{1, {11, 12}}};
    data.dress = [this](IUIObject* view, Path) {
        for (const GuiEvent event : {GuiEvent::Click, GuiEvent::RightClick, GuiEvent::DoubleClick})
            view->FindChild("inner")->SetEvent(event,
                                               new FunctionEvent([this] { events.push_back("cell"); }));
    };
    ShowTable();
    // x 20 falls in the inner panel, whose handler keeps a left click from the row: no select and
    // no click event. Right and double clicks reach both.
    ClickAt(window.Get(), 20, 30);
    EXPECT_THAT(TakeEvents(), ElementsAre("cell"));
    ClickAt(window.Get(), 20, 30, Button::Right);
    EXPECT_THAT(TakeEvents(), ElementsAre("cell", "right 0,1"));
    DoubleClickAt(window.Get(), 20, 30);
    EXPECT_THAT(TakeEvents(), ElementsAre("cell", "cell", "double 0,1"));

    for (const char* const name : {"button", "edit"}) { // made for clicks: not even a double one goes on
        IUIObject* const control = table->GetVisibleCellByIndex({0, 1})->FindChild(name);
        DoubleClick(control);
        EXPECT_THAT(TakeEvents(), IsEmpty()) << name;
        Click(control, Button::Right);
        EXPECT_THAT(TakeEvents(), ElementsAre("right 0,1")) << name;
    }

    IUIObject* const edit = table->GetVisibleCellByIndex({0, 1})->FindChild("edit");
    edit->SetFocus();
    // 12 moves up with its own view, so the focus in its edit field is not lost.
    std::swap(data.sections[0].rows[0], data.sections[0].rows[1]);
    table->NotifyDataSetChanged();
    Settle();
    EXPECT_TRUE(edit->HasFocus());
    EXPECT_EQ(table->GetVisibleCellByIndex({0, 0})->FindChild("edit"), edit);
}

TEST_F(Table, ARowMayReloadOrEmptyItsListFromItsOwnClick) {
    data.sections = {{1, {11, 12, 13}}};
    const auto reload = [this] {
        data.sections[0].rows.erase(data.sections[0].rows.begin());
        table->Reset();
        table->NotifyDataSetChanged();
        Visible();
    };
    data.dress = [&](IUIObject* view, Path) {
        view->FindChild("inner")->SetEvent(GuiEvent::RightClick, new FunctionEvent(reload));
    };
    ShowTable();
    // The handler in the cell runs first and reloads the list within the click. It leaves 12 and
    // 13, and the table drops its own right click event.
    ClickAt(window.Get(), 20, 30, Button::Right);
    EXPECT_THAT(TakeEvents(), IsEmpty()); // the path means another row now
    EXPECT_EQ(Visible().size(), 2u);

    select->SetClickListener(new EventListener([&](Path) { reload(); }));
    ClickAt(window.Get(), 20, 30);
    EXPECT_EQ(Visible().size(), 1u);
}

TEST_F(Table, StepsOverHeadersAndFoldedRows) {
    data.headerHeight = 50;
    data.sections = {{1, {11}}, {2, {21, 22}}, {3, {31, 32, 33, 34, 35}}};
    ShowTable();
    table->ShowSection(1, false);
    table->SelectPrevious();
    EXPECT_THAT(Selected(), ElementsAre(Path{0, 0}));
    table->SelectPrevious(); // the end
    EXPECT_THAT(Selected(), ElementsAre(Path{0, 0}));
    // Five steps lead past the fold to the last row, and the three left over change nothing.
    for (int i = 0; i < 8; ++i)
        table->SelectNext();
    EXPECT_THAT(Selected(), ElementsAre(Path{2, 4}));
    EXPECT_EQ(Visible().back(), (Path{2, 4}));
    EXPECT_EQ(TakeEvents().back(), "select1 user");

    window->FindControl("list")->SetFocus();
    PressKey(ZQ::Types::KeyUp);
    PressKey(ZQ::Types::KeyUp, Shift);
    EXPECT_THAT(Selected(), ElementsAre(Path{2, 2}, Path{2, 3}));

    select->SelectItem({2, 4});
    // The content is 270 high (three headers of 50, six rows of 20) and scrolled by 70, so the
    // last row covers y 180 to 200.
    ClickAt(window.Get(), 200, 190, Button::Left, Ctrl); // the same row, the last one in sight: off again
    EXPECT_THAT(Selected(), IsEmpty());
    data.sections.resize(1);
    table->NotifyDataSetChanged();
    PressKey(ZQ::Types::KeyUp, Shift); // from a row that is gone
    EXPECT_THAT(Selected(), ElementsAre(Path{0, 0}));
}

TEST_F(Table, FoldsBySectionHeadersWhenTheLayoutSaysSo) {
    data.headerHeight = 20;
    data.sections = {{1, {11}}, {2, {21}}};
    ShowTable("folding.xml");
    ClickAt(window.Get(), 200, 10);
    EXPECT_THAT(Visible(), ElementsAre(Path{0, -1}, Path{1, -1}, Path{1, 0}));
    ClickAt(window.Get(), 200, 10);
    EXPECT_EQ(Visible().size(), 4u);
}

TEST_F(Table, AReloadInsideAnAdapterCallRunsRightAfterIt) {
    data.sections = {{1, Numbers(100, 5)}};
    data.dress = [this](IUIObject*, Path path) {
        // The check of the size makes this happen once. GetView is still at work on its view here,
        // so the reload has to wait for the call to end.
        if (data.sections[0].rows.size() == 5 && path.row == 2) {
            data.sections[0].rows.resize(1);
            table->NotifyDataSetChanged();
        }
    };
    ShowTable();
    EXPECT_THAT(Visible(), ElementsAre(Path{0, 0}));

    // A reload asks for views, and dressing them asks for another reload; Settle has to return all
    // the same.
    data.dress = [this](IUIObject*, Path) { table->NotifyDataSetChanged(); }; // without end
    table->NotifyDataSetChanged();
    Settle();
    data.dress = [](auto*, auto) { throw std::runtime_error("no view"); };
    // An exception from GetView leaves no cells in sight and does not reach the caller.
    table->NotifyDataSetChanged();
    EXPECT_THAT(Visible(), IsEmpty());
}

} // namespace
