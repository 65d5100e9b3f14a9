/*
 * Runs the table and list box wrappers in a real form and checks selection, scrolling and the life
 * of their cells. The table asks CRows for its rows, and CRows fills a CRowCell for each row asked
 * for, new or reused. CRowCell counts its living objects in s_alive, which shows both that the
 * table makes cells only for a small part of the rows and that closing the form frees them. Events
 * are read after Settle has laid out the form.
 */
#include "DllUIWrapper/controls/Controls.h"
#include "DllUIWrapper/controls/table/ControlCell.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/form/XmlUIHelper.h"
#include "platform/viewkit/Testing.h"

#include <gmock/gmock.h>

using namespace Varnu::UI;
using namespace ZQ::Testing;
using testing::ElementsAre;
using ZQ::UI::index_path_t;
using ZQ::UI::IUIObject;

namespace {

class CRowCell : public CBaseControlCellT<CRowCell> {
public:
    CRowCell() { ++s_alive; }
    ~CRowCell() override { --s_alive; }
    void DoInit() { Attach(CXmlUIHelper::CreateXmlViewFromFile("test/row.xml")); }
    // Binds m_title to the view that DoInit attached; SetData writes to it and so relies on this
    // having run.
    void OnAttach() { m_title.Attach(FindControl("title")); }
    void SetData(int row) { m_title.SetText(L"Row " + std::to_wstring(row)); }

    // Shared by the tests of this process, so a cell that outlives its test would falsify the
    // counts of the next one.
    static inline int s_alive = 0;

private:
    CTextView m_title;
};

class CRows : public ZQ::UI::ITableViewAdapter {
public:
    int GetSectionCount() override { return 1; }
    int GetRowCount(int) override { return count; }
    ZQ::UI::item_id_t GetItemId(index_path_t path) override { return path.row; }
    // A reused cell may have shown another row before, so its text is set on each call. Without a
    // cell to reuse, HandleView is given null and makes a new one, as the list box test also does.
    IUIObject* GetView(index_path_t path, IUIObject* reused) override {
        CRowCell* cell = CRowCell::HandleView(reused);
        cell->SetData(path.row);
        return cell->GetControl();
    }
    // Read from the layout, so that the table reckons with the same 20 that the row itself has.
    int GetItemHeight(index_path_t) override { return Varnu::UIHelper::ReadXmlHeight("test/row.xml"); }
    int GetViewType(index_path_t) override { return 0; }
    int GetSectionItemHeight(int) override { return 0; }

    int count = 1000;
};

// A shown form with a list of 400 x 300, closed at the end of the test.
class Lists : public testing::Test {
protected:
    void SetUp() override {
        AddLayout("test/row.xml", R"(<panel height="20"><text name="title"/></panel>)");
        AddLayout("test/lists.xml", R"(
            <window width="400" height="300"><table name="table" weight="1"/><list name="list"/></window>)");
        m_form = new CXmlForm("test/lists.xml");
        m_form->BuildUI();
        m_form->Show();
        Settle();
    }
    void TearDown() override {
        m_form->Close();
        // Cells may go some time after Close, hence the wait. It also fails when a cell is never
        // freed.
        EXPECT_TRUE(WaitFor([] { return CRowCell::s_alive == 0; }));
    }

    CRows m_rows;
    CXmlForm* m_form = nullptr;
};

} // namespace

TEST_F(Lists, TableShowsSelectsAndReportsRows) {
    CTableViewWrapper table;
    table.Attach(m_form->FindControl("table"));
    table.SetAdapter(&m_rows);
    table.NotifyDataSetChanged();
    Settle();
    // At 20 each, no more than about 15 rows fit into a height of 300. The limits are wide on
    // purpose and only have to catch an empty table or one that makes cells for its 1000 rows.
    EXPECT_GT(CRowCell::s_alive, 5);
    EXPECT_LT(CRowCell::s_alive, 40);

    std::vector<std::string> events;
    table.SetListItemClick([&](index_path_t path) { events.push_back("click " + std::to_string(path.row)); });
    table.AddSelectListener([&](std::vector<index_path_t> paths, bool byUser) {
        for (const index_path_t path : paths)
            events.push_back((byUser ? "user " : "program ") + std::to_string(path.row));
    });
    // The selection is reported before the click, and as made by the user.
    Click(table.GetVisibleCellByIndex({0, 2}));
    EXPECT_THAT(events, ElementsAre("user 2", "click 2"));

    events.clear();
    table.EnableMultiSelect(true);
    // Selecting by program reaches the same listener with byUser false and causes no click event.
    table.SelectIndexList({{0, 1}, {0, 4}});
    EXPECT_THAT(events, ElementsAre("program 1", "program 4"));
    // The entry put in beforehand shows that GetSelectedIndexList appends and leaves clearing to
    // the caller.
    std::vector<index_path_t> selected{{9, 9}};
    EXPECT_TRUE(table.GetSelectedIndexList(selected));
    EXPECT_THAT(selected, ElementsAre(index_path_t{9, 9}, index_path_t{0, 1}, index_path_t{0, 4}));
    // An empty list takes the selection away, after which GetSelectedIndex returns false.
    table.SelectIndexList({});
    index_path_t none;
    EXPECT_FALSE(table.GetSelectedIndex(&none));
}

TEST_F(Lists, TableScrollsToARowAndFindsItsCells) {
    CTableViewWrapper table;
    table.Attach(m_form->FindControl("table"));
    table.SetAdapter(&m_rows);
    table.NotifyDataSetChanged();
    // Asked for before the table has been laid out with its new data; the position must still hold
    // after Settle.
    table.ScrollToItem({0, 500});
    Settle();
    index_path_t first, found;
    ASSERT_TRUE(table.GetFirstVisibleItem(&first));
    EXPECT_EQ(first, (index_path_t{0, 500}));
    std::vector<index_path_t> cells{{9, 9}};
    EXPECT_TRUE(table.GetVisibleCells(cells));
    // The first visible cell is at 1, behind the entry that was there before.
    EXPECT_EQ(cells[1], first);
    EXPECT_TRUE(table.GetIndexByVisibleCell(table.GetVisibleCellByIndex(cells.back()), found));
    EXPECT_EQ(found, cells.back());
    // Row 0 has been scrolled out of view, and such a row has no cell to return.
    EXPECT_EQ(table.GetVisibleCellByIndex({0, 0}), nullptr);
}

TEST_F(Lists, ListBoxReportsWhatBecomesSelected) {
    CSimpleListBoxWrapper list;
    list.Attach(m_form->FindControl("list"));
    for (int i = 0; i < 3; ++i)
        list.AddItem(CRowCell::HandleView(nullptr)->GetControl());
    std::vector<int> selected;
    list.SetCallback([&](int index) { selected.push_back(index); });
    Settle();
    list.SelectItemIndex(2);
    Click(list.GetItem(1));
    // Clearing a selection is not reported: the callback hears 2 from the program and 1 from the
    // click, then nothing more.
    list.ClearItemSelect(1);
    EXPECT_THAT(selected, ElementsAre(2, 1));
    // A negative index means that no item is selected.
    EXPECT_LT(list.GetSelectedItemIndex(), 0);
    list.RemoveItem(0);
    EXPECT_EQ(list.GetCount(), 2);
}
