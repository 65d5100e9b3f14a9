#pragma once

#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "Postwerk/addrbook/model/AddrBookContext.h"
#include "Postwerk/addrbook/ui/ContactDataUnit.h"

namespace Varnu::PluginNS {

class CDraftAddressMetaInfoList;

// One of the two lists of the dialog for choosing addresses: the labels, the contacts by their groups, then
// the other addresses, each part sorted by name. UI thread.
class CEMailAddressFromListView : public CAddrBookContextObject, private ZQ::UI::ITableViewAdapter {
public:
    using item_ptr = CContactsItem::ptr;

    using CAddrBookContextObject::CAddrBookContextObject;
    ~CEMailAddressFromListView() override { m_table.SetAdapter(nullptr); }

    void Attach(ZQ::UI::IUIObject* table, bool showLabelCells);
    // They count from the next change on. What is not shown is still in the list.
    void SetShowLabelCells(bool show) { m_showLabelCells = show; }
    void SetShowPureAddrCells(bool show) { m_showPureAddrCells = show; }
    void SetItemDbClick(const UI::CTableViewWrapper::RowCallback& callback) {
        m_table.SetListItemDbClick(callback);
    }

    void SetRenderInfoList(std::vector<item_ptr> items);
    void Filter(const std::wstring& text);
    void MoveSelectedTo(CEMailAddressFromListView& other); // where each stands once

    bool IsEmpty() const { return m_sections.empty(); }           // or nothing was found
    boost::shared_ptr<CDraftAddressMetaInfoList> GetList() const; // all, in the order in which they came

private:
    using index_path_t = ZQ::UI::index_path_t;

    void __Rebuild();
    item_ptr GetRawItem(index_path_t path) const;

    int GetSectionCount() override { return int(m_sections.size()); }
    int GetRowCount(int section) override { return int(m_sections[section].items.size()); }
    ZQ::UI::item_id_t GetItemId(index_path_t path) override;
    ZQ::UI::IUIObject* GetView(index_path_t path, ZQ::UI::IUIObject* reused) override;
    int GetItemHeight(index_path_t) override;
    int GetViewType(index_path_t path) override;
    int GetSectionItemHeight(int) override;

    UI::CTableViewWrapper m_table;
    std::string m_filter;
    bool m_showLabelCells = true;
    bool m_showPureAddrCells = true;
    std::vector<item_ptr> m_items;
    std::vector<contactsSection_t> m_sections;
};

} // namespace Varnu::PluginNS
