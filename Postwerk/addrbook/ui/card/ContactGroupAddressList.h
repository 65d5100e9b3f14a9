#pragma once

#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "Postwerk/addrbook/model/AddrBookContext.h"

namespace Varnu::UI {

struct CContactsAddrItem {
    std::string address, name, memo;
};

// The members of a label, one row for each address. UI thread.
class CContactGroupAddressListView : public CAddrBookContextObject, private ZQ::UI::ITableViewAdapter {
public:
    ~CContactGroupAddressListView() override { m_table.SetAdapter(nullptr); }

    void Attach(ZQ::UI::IUIObject* table);
    void Load(int labelId, bool readOnly); // rows that are read-only have no menu
    void SetFilter(const std::string& text);
    std::vector<std::string> GetAddressList() const; // whatever the filter

private:
    using index_path_t = ZQ::UI::index_path_t;

    void _OnContextChanged() override;
    void __BuildRows();
    void __PopupMenu(index_path_t path) const;

    int GetSectionCount() override { return 1; }
    int GetRowCount(int) override { return int(m_shown.size()); }
    ZQ::UI::item_id_t GetItemId(index_path_t path) override;
    ZQ::UI::IUIObject* GetView(index_path_t path, ZQ::UI::IUIObject* reused) override;
    int GetItemHeight(index_path_t) override;
    int GetViewType(index_path_t path) override { return path.row % 2; }
    int GetSectionItemHeight(int) override { return 0; }

    CTableViewWrapper m_table;
    int m_labelId = 0;
    bool m_readOnly = false;
    std::string m_filter;
    std::vector<CContactsAddrItem> m_items;
    std::vector<const CContactsAddrItem*> m_shown;
};

} // namespace Varnu::UI
