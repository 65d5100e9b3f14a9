#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/ui/correspondent/ContactSections.h"
#include "platform/viewkit/Table.h"

#include <map>
#include <optional>

namespace Varnu::PluginNS {

// The rows of the correspondent list. Its last two sections can be folded, and are so at first. UI thread.
class ContactListSection : public ZQ::UI::ITableViewAdapter, public CBaseContextObject {
public:
    using index_path_t = ZQ::UI::index_path_t;

    void SetSectionInfo(std::vector<itemSection_t> sections) { m_sections = std::move(sections); }
    contact_item_ptr GetRawItem(index_path_t path) const; // null for what is no row
    index_path_t Find(const CContactBaseRenderItem& item) const;

    std::optional<bool> IsFolded(int section) const; // nothing for one that can't be
    void SetFolded(int section, bool folded);

    int GetSectionCount() override { return int(m_sections.size()); }
    int GetRowCount(int section) override { return int(m_sections[section].items.size()); }
    ZQ::UI::item_id_t GetItemId(index_path_t path) override;
    ZQ::UI::IUIObject* GetView(index_path_t path, ZQ::UI::IUIObject* reused) override;
    int GetItemHeight(index_path_t) override;
    int GetViewType(index_path_t path) override;
    int GetSectionItemHeight(int) override;

private:
    ZQ::UI::IUIObject* __GetHeader(int section, ZQ::UI::IUIObject* reused) const;

    std::vector<itemSection_t> m_sections;
    std::map<int, bool> m_folded{{section_may_know, true}, {section_hidden, true}}; // by type
};

} // namespace Varnu::PluginNS
