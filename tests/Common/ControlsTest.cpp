#include "DllUIWrapper/controls/Controls.h"
#include "DllUIWrapper/controls/table/ControlCell.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/form/XmlUIHelper.h"
#include "platform/viewkit/Testing.h"

#include <gmock/gmock.h>

using namespace Varnu::UI;
using namespace ZQ::Testing;
using testing::ElementsAre;
using ZQ::UI::IUIObject;

namespace {

// A shown form of the controls in `content`, closed at the end of the test.
class CTestForm {
public:
    explicit CTestForm(const std::string& content) {
        AddLayout("test/controls.xml", "<window width=\"400\" height=\"300\">" + content + "</window>");
        m_form = new CXmlForm("test/controls.xml");
        m_form->BuildUI();
        m_form->Show();
        Settle();
    }
    ~CTestForm() {
        m_form->Close();
        Settle();
    }
    IUIObject* operator[](const char* name) const { return m_form->FindControl(name); }
    CXmlForm* operator->() const { return m_form; }

private:
    CXmlForm* m_form;
};

} // namespace

TEST(Controls, ReportEachOfTheirEvents) {
    const CTestForm form(R"(<edit name="first"/><panel name="panel" height="50"/><edit name="second"/>)");
    std::vector<std::string> events;
    const auto note = [&](const char* event) { return [&events, event] { events.push_back(event); }; };
    CPanelView panel;
    panel.Attach(form["panel"], note("click"));
    panel.SetOnDbClick(note("double click"));
    panel.SetRClick(note("right click"));
    panel.SetOnVisibleChanged(note("visible"));
    panel.SetOnSizeChanged(note("size"));
    panel.SetOnGotHoverCallback(note("hover"));
    panel.SetOnLoseHoverCallback(note("unhover"));

    const auto rect = form["panel"]->GetRect();
    MoveMouseTo(form->GetNativeWindow(), 5, 5);
    MoveMouseTo(form->GetNativeWindow(), rect.x + 5, rect.y + 5);
    Click(form["panel"]);
    Click(form["panel"], Button::Right);
    MoveMouseTo(form->GetNativeWindow(), 5, 5);
    form->Resize(500, 300);
    Settle();
    panel.SetVisible(0);
    EXPECT_THAT(events, ElementsAre("hover", "click", "right click", "unhover", "size", "visible"));
    panel.SetVisible(1);
    events.clear();
    DoubleClick(form["panel"]);
    EXPECT_THAT(events, ElementsAre("hover", "click", "double click"));

    CEditView edit;
    edit.Attach(form["first"]);
    IUIObject* left = nullptr;
    edit.SetOnLoseFocusCallback([&](IUIObject* control) { left = control; });
    edit.SetFocus();
    form["second"]->SetFocus();
    EXPECT_EQ(left, form["first"]);
}

TEST(Controls, AreSilentOnceTheirWrapperHasGone) {
    const CTestForm form(R"(<button name="button" text="OK"/><edit name="edit"/><check name="check"/>)");
    int calls = 0;
    auto button = std::make_unique<CButton>();
    button->Attach(form["button"], [&] {
        ++calls;
        button.reset(); // also from its own click
    });
    Click(form["button"]);
    Click(form["button"]);
    EXPECT_EQ(calls, 1);
    {
        CEditView edit;
        CCheckbox check;
        edit.Attach(form["edit"]);
        edit.SetOnTextChanged([&] { ++calls; });
        check.Attach(form["check"]);
        check.SetOnCheckChanged([&](bool) { ++calls; });
    }
    form["edit"]->SetText(L"new");
    Click(form["check"]);
    EXPECT_EQ(calls, 1);
}

TEST(Controls, WithoutAControlDoNothing) {
    CEditView edit;
    CTabPage pages;
    CRichEditView rich;
    CTableViewWrapper table;
    edit.Attach(nullptr, [] {});
    edit.SetText(L"text");
    edit.RemoveFromParent();
    edit.ChangeLayoutWidth(5);
    table.NotifyDataSetChanged();
    std::vector<ZQ::UI::index_path_t> paths;
    EXPECT_EQ(edit.GetText(), L"");
    EXPECT_EQ(edit.GetScreenRect(), ZQ::Types::ZQRect());
    EXPECT_EQ(pages.GetCurrentPage(), "");
    EXPECT_TRUE(rich.GetWantReturn());
    EXPECT_FALSE(table.GetSelectedIndexList(paths));
    EXPECT_FALSE(table.GetVisibleCells(paths));

    const CTestForm form(R"(<button name="button"/>)");
    pages.Attach(form["button"]); // of another kind
    pages.ShowPage("page");
    EXPECT_EQ(pages.GetCurrentPage(), "");
}

TEST(EditView, ReportsKeysCharactersAndChanges) {
    const CTestForm form(R"(<edit name="edit"/>)");
    CEditView edit;
    std::string events;
    edit.SetOnKeyDownCallback([&](int key, bool* handled) {
        events += "k" + std::to_string(key) + " ";
        *handled = key == 'X';
    });
    edit.SetOnCharCallback([&](wchar_t character) { events += std::string("c") + char(character) + " "; });
    edit.Attach(form["edit"]);
    edit.SetOnTextChanged([&] { events += "t "; });
    edit.SetFocus();
    Type(L"ax");
    EXPECT_EQ(events, "k65 ca t k88 ");
    EXPECT_EQ(edit.GetText(), L"a");
    EXPECT_EQ(edit.GetCaretPos(), 1);
}

TEST(RichEditView, ReportsTheReturnKeysThatItDoesNotWant) {
    const CTestForm form(R"(<richedit name="edit" height="80"/>)");
    CRichEditView edit;
    edit.Attach(form["edit"]);
    std::vector<bool> keys;
    edit.SetCallback([&](bool ctrl) { keys.push_back(ctrl); });
    edit.SetEditWantReturn(true);
    edit.SetEditWantCtrlReturn(false);
    edit.SetFocus();
    Type(L"a");
    PressKey(ZQ::Types::KeyReturn);
    PressKey(ZQ::Types::KeyReturn, Ctrl);
    EXPECT_EQ(edit.GetText(), L"a\n");
    EXPECT_THAT(keys, ElementsAre(true));
}

TEST(Checkbox, ReportsOnlyTheUser) {
    const CTestForm form(R"(<check name="check" text="Star"/>)");
    CCheckbox check;
    check.Attach(form["check"]);
    std::vector<bool> states;
    check.SetOnCheckChanged([&](bool checked) { states.push_back(checked); });
    check.SetChecked(true);
    EXPECT_TRUE(check.IsChecked());
    Click(form["check"]);
    EXPECT_THAT(states, ElementsAre(false));
}

TEST(TabPage, ShowsItsPagesByName) {
    const CTestForm form(
        R"(<pages name="pages"><panel name="one"/><panel name="two"><text name="deep"/></panel></pages>)");
    CTabPage pages;
    pages.Attach(form["pages"]);
    EXPECT_EQ(pages.GetCurrentPage(), "one");
    pages.ShowPage("two");
    EXPECT_EQ(pages.GetCurrentPage(), "two");
    pages.ShowPage(form["one"]);
    EXPECT_EQ(pages.GetCurrentPage(), "one");
    pages.RemovePage("one");
    pages.RemovePage("missing");
    EXPECT_EQ(pages.GetChildCount(), 1);
    pages.RemoveAndFreeAll();
    EXPECT_TRUE(pages.IsEmpty());
}

TEST(RadioGroupView, KeepsItsTabsByTheirData) {
    const CTestForm form(R"(<group name="tabs" dir="row" height="30"/>)");
    CRadioGroupView tabs;
    form->Resize(600, 300); // room for three tabs
    tabs.Attach(form["tabs"]);
    std::vector<IUIObject*> checked;
    tabs.SetCallback([&](IUIObject* item) { checked.push_back(item); });
    int one = 1, two = 2, three = 3;
    tabs.AddItem(nullptr, L"One", &one, false);
    CRadioBoxView* second = tabs.AddItem(nullptr, L"Two", &two, true);
    IUIObject* third = tabs.AddItem(nullptr, L"Three", &three, false)->GetControl();
    Settle();
    EXPECT_TRUE(second->IsChecked());
    tabs.ShowItem(&one);
    EXPECT_FALSE(second->IsChecked());
    EXPECT_THAT(checked, ElementsAre());
    Click(third);
    EXPECT_THAT(checked, ElementsAre(third));

    const auto rect = second->GetControl()->GetRect();
    MoveMouseTo(form->GetNativeWindow(), rect.x + 5, rect.y + 5); // its hover callbacks are due when it goes
    tabs.RemoveItem(&two);
    MoveMouseTo(form->GetNativeWindow(), 300, 200);
    Settle();
    EXPECT_EQ(tabs.GetItem(&two), nullptr);
    EXPECT_EQ(tabs.GetChildCount(), 2);
    EXPECT_EQ(tabs.GetChildAt(1), tabs.GetItem(&three)->GetControl());
    tabs.RemoveAndFreeAll();
    Settle();
    EXPECT_EQ(tabs.GetItem(&three), nullptr);
}

TEST(RadioGroupView, OutlivesItsWindow) {
    CRadioGroupView tabs;
    int one = 1;
    {
        const CTestForm form(R"(<group name="tabs" dir="row"/>)");
        tabs.Attach(form["tabs"]);
        ASSERT_TRUE(tabs.AddItem(nullptr, L"One", &one, false));
    }
    Settle();
    tabs.ShowItem(&one);
    tabs.RemoveItem(&one);
    EXPECT_EQ(tabs.GetItem(&one), nullptr);
}

TEST(RadioGroupWrapper, ChecksByNameAndReportsIt) {
    const CTestForm form(
        R"(<group name="group"><radio name="a" text="A"/><radio name="b" text="B"/></group>)");
    CRadioGroupWrapper group;
    group.Attach(form["group"]);
    std::vector<IUIObject*> checked;
    group.SetCallback([&](IUIObject* item) { checked.push_back(item); });
    group.SetCheckedItem("b");
    EXPECT_EQ(group.GetCheckedItem(), form["b"]);
    Click(form["a"]);
    EXPECT_THAT(checked, ElementsAre(form["b"], form["a"]));
    group.ClearChecked();
    EXPECT_EQ(group.GetCheckedItem(), nullptr);
}

TEST(SimpleControls, PassTheirValuesOn) {
    const CTestForm form(
        R"(<text name="badge"/><progress name="progress"/><panel name="panel" width="50"/>)");
    CBadgeView badge;
    badge.Attach(form["badge"]);
    for (const int number : {0, 1000, -3}) {
        badge.SetBadge(number);
        EXPECT_EQ(badge.GetText(), std::to_wstring(number));
    }
    CProgressBar progress;
    progress.Attach(form["progress"]);
    progress.SetRange(0, 100);
    progress.SetPosition(99);
    progress.StepIt();
    auto* action =
        static_cast<ZQ::UI::IProgressBarAction*>(form["progress"]->GetAction("IProgressBarAction"));
    EXPECT_EQ(action->GetPosition(), 100);
    CPanelView panel;
    panel.Attach(form["panel"]);
    panel.ChangeLayoutWidth(70);
    EXPECT_EQ(form["panel"]->GetLayout().width, 70);
    panel.RemoveFromParent();
    EXPECT_EQ(form["panel"], nullptr);
}
