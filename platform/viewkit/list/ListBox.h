#pragma once

#include "platform/viewkit/Lists.h"
#include "platform/viewkit/table/TableView.h"

namespace Viewkit {

// The layout element "list": a table of one section that is its own adapter. Its rows are views that the
// program has built, or texts.
class ListBox : public TableView,
                public ZQ::UI::ITableViewAdapter,
                public ZQ::UI::ISimpleListBoxAction,
                public ZQ::UI::ISimpleTextListBoxAction {
public:
    ListBox();

    void* GetAction(const char* name) override;

    // ISimpleListBoxAction
    void AddItem(ZQ::UI::IUIObject* view) override { InsertItemAt(GetCount(), view); }
    void InsertItemAt(int index, ZQ::UI::IUIObject* view) override;
    void RemoveItem(int index) override;
    ZQ::UI::IUIObject* GetItem(int index) override;
    int GetCount() override { return static_cast<int>(m_rows.size()); }
    void Clear() override;
    void SelectItemIndex(int index) override { SelectItem({0, index}); }
    void ClearItemSelect(int index) override;
    int GetSelectedItemIndex() override;
    void SetSelectionListener(ZQ::UI::IListBoxItemSelectionListener* listener) override {
        m_listener = listener;
    }

    // ISimpleTextListBoxAction
    void AddTextItem(const wchar_t* text, void* data, int height, ZQ::UI::INativeFont* font) override;
    const wchar_t* GetItemText(int index) override;
    void* GetItemData(int index) override;

    // ITableViewAdapter
    int GetSectionCount() override { return 1; }
    int GetRowCount(int) override { return GetCount(); }
    item_id_t GetItemId(index_path_t path) override;
    ZQ::UI::IUIObject* GetView(index_path_t path, ZQ::UI::IUIObject*) override { return GetItem(path.row); }
    int GetItemHeight(index_path_t path) override;
    int GetViewType(index_path_t path) override;
    int GetSectionItemHeight(int) override { return 0; }

protected:
    void TellSelection(bool byUser) override;

private:
    struct Row {
        CMiniComPointerT<Control> view;
        int number; // tells the rows apart, so that none gets another's view
        bool isText = false;
    };

    Row* At(int index);
    void Insert(int index, Control* view, bool isText);

    std::vector<Row> m_rows;
    int m_lastNumber = 0;
    int m_selected = 0; // number of the row that was reported as selected; 0 for none
    CMiniComPointerT<ZQ::UI::IListBoxItemSelectionListener> m_listener;
};

} // namespace Viewkit
