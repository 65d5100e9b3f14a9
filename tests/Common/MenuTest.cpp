/*
 * Drives popup menus built in code, loaded from a layout and attached to a button, with
 * PickFromMenu in the part of the user. An item is reached through the handle from AddItem,
 * through its command id or through its position, and the tests keep these apart. They also fix
 * what happens when a wrapper is destroyed while its menu is still open: a plain menu goes on to
 * report the choice, a button no longer does.
 */
#include "DllUIWrapper/controls/menu/PopupButtonWrapper.h"
#include "DllUIWrapper/controls/menu/PopupMenuWrapper.h"
#include "DllUIWrapper/controls/menu/PopupXmlMenuWrapper.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "platform/viewkit/Testing.h"

#include <gmock/gmock.h>

using namespace Varnu::UI;
using namespace ZQ::Testing;
using testing::ElementsAre;

namespace {

// Collects the reported command ids in a vector of the test, which has to outlive the menu since
// only a reference is kept. The tests create it with new, hand it to SetCallback and do not delete
// it.
class CPickedIds : public CBaseMiniComImplT<CPickedIds, ZQ::UI::IMenuCallback> {
public:
    explicit CPickedIds(std::vector<int>& ids) : m_ids(ids) {}
    void OnItemClick(ZQ::UI::IUIObject*, int id) override { m_ids.push_back(id); }

private:
    std::vector<int>& m_ids;
};

} // namespace

TEST(PopupMenu, ReportsTheChoiceAfterItsOwnerHasGone) {
    std::vector<int> ids;
    {
        CPopupMenuWrapper menu;
        EXPECT_EQ(menu.AddItem(L"Lost", 1), nullptr); // not made yet
        menu.Create();
        menu.SetCallback(new CPickedIds(ids));
        menu.AddItem(L"Reply", 1);
        menu.AddSeparator();
        void* more = menu.AddItem(L"More", 2);
        // The handle of an item serves as the parent for further items, which turns it into a
        // submenu.
        menu.AddItem(more, L"Star", 3);
        menu.SetSelected(more, true);
        EXPECT_TRUE(menu.IsSelected(more));
        menu.Popup(20, 20);
    }
    // The wrapper is gone here, but the open menu and its callback live on. Neither the separator
    // nor the items of the submenu appear among the titles.
    EXPECT_THAT(MenuTitles(), ElementsAre(L"Reply", L"More"));
    // Picking an item with a submenu only opens it and reports no id, so just 3 arrives in the
    // end.
    EXPECT_TRUE(PickFromMenu(L"More"));
    EXPECT_TRUE(PickFromMenu(L"Star"));
    EXPECT_THAT(ids, ElementsAre(3));
}

TEST(PopupMenu, FromAFileIsChangedByCommandId) {
    AddLayout("test/menu.xml", R"(
        <menu><item text="Move"><item id="1" text="Inbox"/></item><item id="2" text="Delete"/></menu>)");
    AddLayout("test/empty.xml", "<menu/>");
    CPopupXmlMenuWrapper menu;
    EXPECT_TRUE(menu.IsNull());
    EXPECT_EQ(menu.GetIndexByHandle(nullptr), -1);
    // A file without items counts as no menu, so IsNull stays true.
    menu.LoadMenu("test/empty.xml");
    EXPECT_TRUE(menu.IsNull());
    menu.LoadMenu("test/menu.xml");
    EXPECT_FALSE(menu.IsNull());

    // Command id 1 belongs to an item inside the submenu of Move; the search goes below the top
    // level.
    menu.ModifyTitleByMenuId(1, L"Archive");
    // A null parent puts the item at the top level, and an unknown icon name does not keep it from
    // being added.
    menu.AddItem(nullptr, L"Print", 4, "no such icon");
    EXPECT_TRUE(menu.RemoveMenuItem(2));
    EXPECT_FALSE(menu.RemoveMenuItem(2));
    std::vector<int> ids;
    menu.SetCallback(new CPickedIds(ids));
    menu.PopupAtClick();
    EXPECT_THAT(MenuTitles(), ElementsAre(L"Move", L"Print"));
    // Archive can be picked only once its submenu is open.
    PickFromMenu(L"Move");
    EXPECT_TRUE(PickFromMenu(L"Archive"));
    EXPECT_THAT(ids, ElementsAre(1));
}

TEST(PopupButton, ShowsThePickedItem) {
    AddLayout("test/choice.xml", R"(<window width="200" height="80"><choice name="choice"/></window>)");
    auto* form = new CXmlForm("test/choice.xml");
    form->Show();
    CPopupMenuWrapper menu;
    menu.Create();
    menu.AddItem(L"Work", 1);
    menu.AddItem(L"Home", 2);
    CPopupButtonWrapper button;
    EXPECT_LT(button.GetSelectedIndex(), 0);
    button.Attach(form->FindControl("choice"));
    button.SetMenu(&menu);
    // This is a position counted from 0, not a command id: 1 selects Home, whose id is 2.
    button.SetSelectedIndex(1);
    EXPECT_EQ(button.GetText(), L"Home");
    Click(button.GetControl());
    PickFromMenu(L"Work");
    EXPECT_EQ(button.GetSelectedIndex(), 0);
    form->Close();
    Settle();
}

// A window may go while a menu of its is open, as one that first has to store what was typed.
TEST(PopupButton, WhatIsPickedAfterTheWindowHasGoneIsToldToNobody) {
    AddLayout("test/choice.xml", R"(<window width="200" height="80"><choice name="choice"/></window>)");
    auto* form = new CXmlForm("test/choice.xml");
    form->Show();
    bool isTold = false;
    // Held by pointer so that the wrapper can be destroyed while the menu it opened is still
    // showing.
    auto button = std::make_unique<CPopupButtonWrapper>();
    button->Attach(form->FindControl("choice"));
    button->SetChoices({L"Work", L"Home"}, [&](int) { isTold = true; });
    Click(button->GetControl());
    button.reset();
    // The item can still be picked, but the callback given to SetChoices must no longer run.
    EXPECT_TRUE(PickFromMenu(L"Home"));
    EXPECT_FALSE(isTold);
    form->Close();
    Settle();
}
