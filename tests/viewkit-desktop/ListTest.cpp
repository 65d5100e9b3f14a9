/*
 * Tests lists with a real pointer that xdotool moves and clicks. The first two tests share a
 * fixture that puts the pointer on a table's first row; then the rows move while the pointer
 * rests, and the rows' own enter and leave events tell whether they noticed. The last test opens a
 * choice of a hundred items and picks one near the selected item.
 */
#include "platform/viewkit/Lists.h"
#include "platform/viewkit/Menu.h"
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/TableFixture.h"

#include <gtest/gtest.h>

#include <numeric>
#include <set>

using namespace ZQ::UI;

namespace {

// Fifty rows, with the pointer on the first.
struct ListUnderPointer {
    // The adapter is filled before the table gets it, with the ids 100 to 149. The window stands
    // at 100,100 and the pointer goes to 150,155, which is 55 down and so within the first row's
    // height of 60.
    explicit ListUnderPointer(decltype(Lists::dress) dress) {
        lists.rowHeight = 60;
        lists.sections = {{1, std::vector<item_id_t>(50)}};
        std::iota(lists.sections[0].rows.begin(), lists.sections[0].rows.end(), 100);
        lists.dress = std::move(dress);
        table->SetAdapter(&lists);
        table->NotifyDataSetChanged();
        window->MoveTo(100, 100);
        TheDesktop().Activate(window.Get());
        TheDesktop().Start({"xdotool", "mousemove", "150", "155"});
    }
    // The table is given a plain pointer to lists, so it has to let go before the members are
    // destroyed.
    ~ListUnderPointer() { table->SetAdapter(nullptr); }

    Lists lists;
    const TestWindow window{R"(<window width="200" height="300"><table name="list" weight="1"/></window>)"};
    ITableViewAction* const table = window.As<ITableViewAction>("list", "ITableViewAction");
};

} // namespace

TEST(List, TheRowThatIsScrolledUnderThePointerKnowsIt) {
    ZQ::Testing::AddLayout("row.xml", R"(<panel height="60"/>)");
    int entered = -1;
    const ListUnderPointer list([&](IUIObject* view, index_path_t path) {
        // The path is copied because the parameter is gone when the event fires, while entered
        // lives on in the test.
        view->SetEvent(GuiEvent::MouseEntered, new FunctionEvent([&entered, path] { entered = path.row; }));
    });
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return entered == 0; }));
    // Button 5 is the wheel turned down. The pointer itself stays still, so row 1 can learn of it
    // only through the scrolling.
    TheDesktop().Start({"xdotool", "click", "5"});
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return entered == 1; })) << entered;
}

// Else a click at the same place leaves it looking as if the pointer were there, until that comes and goes.
TEST(List, ARowThatGoesFromUnderThePointerKnowsIt) {
    ZQ::Testing::AddLayout("row.xml", R"(<panel height="60"/>)");
    // Holds views rather than row numbers, since numbers shift when the first row is erased. The
    // pointers are only compared, never followed.
    std::set<IUIObject*> hovered;
    ListUnderPointer list([&](IUIObject* view, index_path_t) {
        view->SetEvent(GuiEvent::MouseEntered, new FunctionEvent([&, view] { hovered.insert(view); }));
        view->SetEvent(GuiEvent::MouseLeft, new FunctionEvent([&, view] { hovered.erase(view); }));
    });
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return hovered.size() == 1; }));
    list.lists.sections[0].rows.erase(list.lists.sections[0].rows.begin());
    list.table->NotifyDataSetChanged();
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return hovered.empty(); }));
}

TEST(Choice, AListThatIsHigherThanTheScreenStaysAtTheChosenItemWhileTheMouseIsOnItsField) {
    const TestWindow window(R"(<window width="200" height="60"><choice name="it" height="60"/></window>)");
    const CMiniComPointerT<IQueryObject> menu = GetApplication()->CreateObject("popupmenu");
    auto* const items = static_cast<IPopupMenuAction*>(menu->GetAction("IPopupMenuAction"));
    for (int id = 0; id < 100; ++id)
        items->AddItem(nullptr, std::to_wstring(id).c_str(), id, nullptr);
    auto* const choice = window.As<IPopupButtonAction>("it", "IPopupButtonAction");
    choice->SetMenu(menu.Get());
    choice->SetSelectedIndex(50);
    window->MoveTo(100, 300);
    TheDesktop().Activate(window.Get());
    const auto isOpen = [] { return !ZQ::Testing::MenuTitles().empty(); };
    // The check comes before each press, because another click on a list that is already open
    // could close it or choose something.
    for (int tries = 0; tries < 5 && !isOpen(); ++tries) { // a new window may not hear the first press
        TheDesktop().Start({"xdotool", "mousemove", "150", "345", "click", "1"});
        ZQ::Testing::WaitFor(isOpen, 10'000);
    }
    ASSERT_TRUE(isOpen());
    TheDesktop().Start(
        {"sh", "-c", "xdotool sleep 1 mousemove 151 345 sleep 1 mousemove 350 480 sleep 0.2 click 1"});
    EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return choice->GetSelectedIndex() != 50; }));
    // The pointer ends 135 pixels below the field's point. With the check above, 51 to 56 pass: a
    // few items past 50, as when the list has stayed where it opened.
    EXPECT_NEAR(choice->GetSelectedIndex(), 53, 3);
}
