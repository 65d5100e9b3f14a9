/*
 * Keeps rows of views and serves them to TableView as its own adapter; inserting, removing and
 * clearing each end in Reload. A row gets a number that stays with it while its index shifts, and
 * this number is its id and its view type. TellSelection compares numbers to find out whether the
 * selection went to another row, then reports the row that was left and the one that was entered.
 */
#include "platform/viewkit/list/ListBox.h"

#include "platform/viewkit/image/Image.h"
#include "platform/viewkit/layout/ElementRegistry.h"

#include <QLabel>

#include <algorithm>
#include <cstring>

namespace Viewkit {
namespace {

const Element<ListBox> s_element("list");

class TextRow : public Control {
public:
    TextRow(const wchar_t* text, ZQ::UI::INativeFont* font) : Control(new QLabel) {
        // By default a label guesses the format, and a text with tags in it would be shown as
        // markup.
        Label()->setTextFormat(Qt::PlainText);
        // A null font, or one that is not a Font, leaves the label with its own.
        if (const auto* own = dynamic_cast<Font*>(font))
            Label()->setFont(own->Value());
        Label()->setContentsMargins(8, 4, 8, 4);
        SetStyle("row");
        SetText(text);
    }

    bool IsText() const override { return true; }

protected:
    void ShowText(const QString& text) override { Label()->setText(text); }

private:
    QLabel* Label() const { return static_cast<QLabel*>(Widget()); }
};

} // namespace

ListBox::ListBox() {
    SetAdapter(this);
    EnableMultiSelect(false);
}

void* ListBox::GetAction(const char* name) {
    if (std::strcmp(name, "ISimpleListBoxAction") == 0)
        return static_cast<ZQ::UI::ISimpleListBoxAction*>(this);
    if (std::strcmp(name, "ISimpleTextListBoxAction") == 0)
        return static_cast<ZQ::UI::ISimpleTextListBoxAction*>(this);
    // The list is its own adapter, so the table's interface is refused here instead of being
    // passed on to TableView.
    return std::strcmp(name, "ITableViewAction") == 0 ? nullptr : TableView::GetAction(name);
}

ListBox::Row* ListBox::At(int index) {
    // The pointer leads into m_rows and holds until rows are next inserted or erased.
    return index >= 0 && index < GetCount() ? &m_rows[index] : nullptr;
}

void ListBox::Insert(int index, Control* view, bool isText) {
    if (!view)
        return;
    // An index out of range goes to the nearer end: in a list of 3, index 9 appends and -2 puts
    // the row first. Numbers begin at 1, which leaves 0 for "no row".
    m_rows.insert(m_rows.begin() + std::clamp(index, 0, GetCount()), {view, ++m_lastNumber, isText});
    Reload();
}

void ListBox::InsertItemAt(int index, ZQ::UI::IUIObject* view) {
    Insert(index, static_cast<Control*>(view), false);
}

void ListBox::RemoveItem(int index) {
    if (const Row* row = At(index)) {
        // Has to come before the erase, which destroys the row that the pointer leads to.
        TakeOut(row->view.Get());
        m_rows.erase(m_rows.begin() + index);
        Reload();
    }
}

void ListBox::Clear() {
    m_rows.clear();
    RemoveViews();
    Reload();
}

ZQ::UI::IUIObject* ListBox::GetItem(int index) {
    const Row* row = At(index);
    return row ? row->view.Get() : nullptr;
}

void ListBox::ClearItemSelect(int index) {
    if (GetSelectedItemIndex() == index)
        SelectItem({});
}

int ListBox::GetSelectedItemIndex() {
    index_path_t path;
    return GetSelectedIndex(&path) ? path.row : -1;
}

void ListBox::TellSelection(bool byUser) {
    TableView::TellSelection(byUser);
    const int index = GetSelectedItemIndex();
    const int selected = index < 0 ? 0 : m_rows[index].number;
    // Stored before the listener is called, so that a change made from within a report is compared
    // with the new state. If row number 5 moves from index 2 to 3, both numbers are 5 and nothing
    // is reported.
    const int former = std::exchange(m_selected, selected);
    if (selected == former) // other rows came or went before it
        return;
    const auto listener = m_listener;
    // A row that has been removed is not found, and neither is 0, so in both cases there is no
    // report of a row left.
    const auto left = std::ranges::find(m_rows, former, &Row::number);
    const int leftIndex = left == m_rows.end() ? -1 : static_cast<int>(left - m_rows.begin());
    if (listener && leftIndex >= 0)
        Call([&] { listener->OnItemSelectionChanged(leftIndex, false); });
    if (listener && index >= 0 &&
        index == GetSelectedItemIndex()) // the first report may have changed the list
        Call([&] { listener->OnItemSelectionChanged(index, true); });
}

void ListBox::AddTextItem(const wchar_t* text, void* data, int height, ZQ::UI::INativeFont* font) {
    const CMiniComPointerT<Control> row = new TextRow(text, font);
    ZQ::UI::layout_record_t layout;
    // With a height of 0 or less, GetItemHeight falls back on the label's size hint.
    layout.height = height;
    row->SetLayout(layout);
    row->SetUserData(data);
    Insert(GetCount(), row.Get(), true);
}

const wchar_t* ListBox::GetItemText(int index) {
    const Row* row = At(index);
    // Rows built by the program give null too, just as an index out of range does.
    return row && row->isText ? row->view->GetText() : nullptr;
}

void* ListBox::GetItemData(int index) {
    const Row* row = At(index);
    return row && row->isText ? row->view->GetUserData() : nullptr;
}

item_id_t ListBox::GetItemId(index_path_t path) {
    return path.row < 0 ? 0 : m_rows[path.row].number;
}

int ListBox::GetViewType(index_path_t path) {
    // No two rows share a type, and a negative row gives 0, which no row has.
    return path.row < 0 ? 0 : m_rows[path.row].number;
}

int ListBox::GetItemHeight(index_path_t path) {
    Control* const view = m_rows[path.row].view.Get();
    const int height = view->GetLayout().height;
    return height > 0 || !view->Widget() ? height : view->Widget()->sizeHint().height();
}

} // namespace Viewkit
