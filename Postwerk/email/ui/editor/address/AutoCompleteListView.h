#pragma once

#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "Postwerk/email/ui/editor/address/RecipientBook.h"

namespace Varnu::PluginNS {

// The suggestions of the address completion: a title for each section, then a row for each recipient.
class CEMailAddressACAddressListView : public CBaseContextObject, private ZQ::UI::ITableViewAdapter {
public:
    ~CEMailAddressACAddressListView() override { m_table.SetAdapter(nullptr); }

    void Attach(ZQ::UI::IUIObject* table);
    void SetOnChosen(const std::function<void(const recipient_ptr&)>& chosen);
    // Shows them from the top, with nothing selected.
    void SetResultList(const std::vector<suggestion_section_t>& sections);
    int GetHeight();

    void SelectFirst() { m_table.SelectItem({0, 0}); }
    void SelectNext() { m_table.SelectNext(); }
    void SelectPrevious() { m_table.SelectPrevious(); }
    recipient_ptr GetCurrentItem() const; // null when nothing is selected

private:
    using index_path_t = ZQ::UI::index_path_t;

    recipient_ptr __GetRawItem(index_path_t path) const;

    int GetSectionCount() override { return int(m_sections.size()); }
    int GetRowCount(int section) override { return section < 0 ? 0 : int(m_sections[section].items.size()); }
    ZQ::UI::item_id_t GetItemId(index_path_t path) override;
    ZQ::UI::IUIObject* GetView(index_path_t path, ZQ::UI::IUIObject* reused) override;
    int GetItemHeight(index_path_t) override;
    int GetViewType(index_path_t path) override { return path.row >= 0; }
    int GetSectionItemHeight(int) override;

    UI::CTableViewWrapper m_table;
    std::vector<suggestion_section_t> m_sections;
};

} // namespace Varnu::PluginNS
