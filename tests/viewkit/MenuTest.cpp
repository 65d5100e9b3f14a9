/*
 * Tests popup menus, built by calls or read from XML, by opening them and picking items by title.
 * Callbacks record the ids of picked items, decide which items are enabled and add one more item
 * just before the menu shows.
 */
#include "platform/viewkit/Menu.h"
#include "platform/viewkit/Testing.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

using namespace ZQ::Testing;
using namespace ZQ::UI;
using testing::ElementsAre;

namespace {

struct Picked : CBaseMiniComImplT<Picked, IMenuCallback> {
    explicit Picked(std::vector<int>& ids) : ids(ids) {}
    void OnItemClick(IUIObject*, int id) override { ids.push_back(id); }
    std::vector<int>& ids;
};

// The values run against the name: the test below expects 1 to make an item impossible to pick and
// 0 to make it available. Id 3 gets 2, the answer for all other ids.
struct States : CBaseMiniComImplT<States, IMenuItemStateCallback> {
    int CheckItemEnabled(int id) override { return id == 1 ? 1 : id == 2 ? 0 : 2; }
};

// Adds an item while the menu is about to open. It holds references, so menu and counter must
// outlive it.
struct Openings : CBaseMiniComImplT<Openings, IMenuEventCallback> {
    Openings(IPopupMenuAction& menu, int& closed) : menu(menu), closed(closed) {}
    void OnMenuWillOpen() override { menu.AddItem(nullptr, L"late", 9, nullptr); }
    void OnMenuDidClose() override { ++closed; }
    IPopupMenuAction& menu;
    int& closed;
};

IPopupMenuAction* Action(IQueryObject* menu) {
    return static_cast<IPopupMenuAction*>(menu->GetAction("IPopupMenuAction"));
}

// The only pointer to the menu ends with the inner block while the menu is open, so the open menu
// must keep itself and its callback alive.
TEST(Menu, DeliversAClickAfterItsMakerHasForgottenIt) {
    std::vector<int> ids;
    {
        const CMiniComPointerT<IQueryObject> menu = GetApplication()->CreateObject("popupmenu");
        IPopupMenuAction* const action = Action(menu.Get());
        action->AddItem(nullptr, L"<b>R&D</b>\tx", 1, nullptr);
        action->AddSeparator();
        void* const more = action->AddItem(nullptr, L"More", 2, nullptr);
        action->AddItem(more, L"Inner", 3, nullptr);
        action->SetCallback(new Picked(ids));
        action->Popup(20, 20);
    }
    // Markup stays literal, the tab shows as a space, and the separator is not among the titles.
    EXPECT_THAT(MenuTitles(), ElementsAre(L"<b>R&D</b> x", L"More"));
    EXPECT_TRUE(PickFromMenu(L"More"));
    EXPECT_TRUE(PickFromMenu(L"Inner"));
    EXPECT_THAT(ids, ElementsAre(3));
    EXPECT_TRUE(MenuTitles().empty());
}

TEST(Menu, FileGivesNestedItemsInOrder) {
    AddLayout("menu.xml", R"(<menu><item text="File"><item id="101" text="New"/><line/>
        <item id="6" text="Quit" key="Ctrl+Q"/></item><item id="7" text="Help"/></menu>)");
    const CMiniComPointerT<IQueryObject> menu = Services().GetXmlUIService()->LoadMenu("menu.xml");
    ASSERT_TRUE(menu);
    IPopupMenuAction* const action = Action(menu.Get());
    // Items count in reading order, parents before children and without the line: File 0, New 1,
    // Quit 2, Help 3.
    EXPECT_EQ(action->GetItemCount(), 4);
    EXPECT_STREQ(action->GetTitle(2), L"Quit");
    EXPECT_EQ(action->GetPosition(action->GetHandleByMenuId(7)), 3);
    // The new title is the menu's own string, which must survive being replaced by itself.
    action->SetTitle(2, action->GetTitle(2));
    action->RemoveItem(nullptr, action->GetHandleByMenuId(101)); // nested, though named from the top
    EXPECT_STREQ(action->GetTitle(1), L"Quit");
    EXPECT_EQ(action->GetHandleByMenuId(101), nullptr);
    // A null handle is ignored here and has position -1.
    action->EnableMenuItem(nullptr, false);
    EXPECT_EQ(action->GetPosition(nullptr), -1);

    // An unknown element, an unknown attribute or another root gives no menu at all.
    for (const char* const wrong :
         {"<menu><entry/></menu>", "<menu><item colour=\"red\"/></menu>", "<panel/>"}) {
        AddLayout("wrong.xml", wrong);
        EXPECT_EQ(Services().GetXmlUIService()->LoadMenu("wrong.xml"), nullptr) << wrong;
    }
}

TEST(Menu, AsksForItemsAndStatesWhenItOpens) {
    const CMiniComPointerT<IQueryObject> menu = GetApplication()->CreateObject("popupmenu");
    IPopupMenuAction* const action = Action(menu.Get());
    std::vector<int> ids;
    int closed = 0;
    action->SetCallback(new Picked(ids));
    action->SetStateCallback(new States);
    action->SetEventCallback(new Openings(*action, closed));
    for (int id = 1; id <= 3; ++id)
        action->AddItem(nullptr, std::to_wstring(id).c_str(), id, nullptr);
    action->EnableMenuItem(action->GetHandleByMenuId(2), false);
    action->PopupAtClick();
    EXPECT_THAT(MenuTitles(), ElementsAre(L"1", L"2", L"3", L"late"));
    EXPECT_FALSE(PickFromMenu(L"1"));
    // The state callback outweighs the earlier EnableMenuItem, and the refused pick before has
    // left the menu open.
    EXPECT_TRUE(PickFromMenu(L"2"));
    EXPECT_THAT(ids, ElementsAre(2));
    EXPECT_EQ(closed, 1);
}

} // namespace
