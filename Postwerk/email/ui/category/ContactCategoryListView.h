#pragma once

#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "Postwerk/email/model/Forward.h"

namespace Varnu::PluginNS {

// The members of a category under their initials, each with a button that takes it out. UI thread.
class ContactCategoryListSection : public ZQ::UI::ITableViewAdapter {
public:
    using index_path_t = ZQ::UI::index_path_t;
    using delete_handler_t = boost::function<void(const boost::shared_ptr<CEMailAddress>&)>;

    void SetAddressList(email_address_list_t members);
    void SetFilter(const std::string& text);
    boost::shared_ptr<CEMailAddress> GetMember(index_path_t path) const; // null for what is no row

    int GetSectionCount() override { return int(m_sections.size()); }
    int GetRowCount(int section) override { return int(m_sections[section].members.size()); }
    ZQ::UI::item_id_t GetItemId(index_path_t path) override;
    ZQ::UI::IUIObject* GetView(index_path_t path, ZQ::UI::IUIObject* reused) override;
    int GetItemHeight(index_path_t) override;
    int GetViewType(index_path_t path) override { return path.row >= 0; }
    int GetSectionItemHeight(int) override;

    delete_handler_t onDelete;

private:
    struct section_t {
        std::wstring title;
        email_address_list_t members;
    };

    void __BuildCells();

    std::string m_filter;
    email_address_list_t m_members;
    std::vector<section_t> m_sections;
};

// The table around them, in which the Delete key does what the button does.
class CContactCategoryListView : public UI::CTableViewWrapper {
public:
    ~CContactCategoryListView() override { SetAdapter(nullptr); }

    void Attach(ZQ::UI::IUIObject* table) override;
    void SetOnCellDeleteCallback(const ContactCategoryListSection::delete_handler_t& handler) {
        m_section.onDelete = handler;
    }
    void SetAddressList(email_address_list_t members);
    void Filter(const std::wstring& text);
    void RefreshUI() { NotifyDataSetChanged(); }
    void ResetListView() { ScrollTo({0, -1}); }

private:
    bool __OnKey(int key);

    ContactCategoryListSection m_section;
    CLifeToken m_keysLife;
};

} // namespace Varnu::PluginNS
