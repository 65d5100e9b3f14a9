#include "Postwerk/email/ui/correspondent/ContactListSection.h"

#include "Postwerk/email/ui/correspondent/EMailAddressCellView.h"
#include "Postwerk/email/ui/correspondent/EMailAddressDayCellView.h"
#include "Postwerk/email/ui/correspondent/EMailHiddenAccountCell.h"

#include <algorithm>

namespace Varnu::PluginNS {

contact_item_ptr ContactListSection::GetRawItem(index_path_t path) const {
    if (path.section < 0 || path.section >= std::ssize(m_sections))
        return nullptr;
    const auto& items = m_sections[path.section].items;
    return path.row >= 0 && path.row < std::ssize(items) ? items[path.row] : nullptr;
}

ZQ::UI::index_path_t ContactListSection::Find(const CContactBaseRenderItem& item) const {
    for (int section = 0; section < std::ssize(m_sections); ++section) {
        const auto& items = m_sections[section].items;
        const auto found = std::ranges::find(items, item.GetId(), &CContactBaseRenderItem::GetId);
        if (found != items.end())
            return {section, int(found - items.begin())};
    }
    return {};
}

std::optional<bool> ContactListSection::IsFolded(int section) const {
    const auto found = section >= 0 && section < std::ssize(m_sections)
                           ? m_folded.find(m_sections[section].type)
                           : m_folded.end();
    return found == m_folded.end() ? std::nullopt : std::optional(found->second);
}

void ContactListSection::SetFolded(int section, bool folded) {
    if (IsFolded(section).has_value())
        m_folded[m_sections[section].type] = folded;
}

ZQ::UI::item_id_t ContactListSection::GetItemId(index_path_t path) {
    const auto item = GetRawItem(path);
    return item ? item->GetId() : m_sections[path.section].type;
}

int ContactListSection::GetViewType(index_path_t path) {
    const auto item = GetRawItem(path);
    return item ? item->GetCellType() : CContactBaseRenderItem::cell_header;
}

int ContactListSection::GetItemHeight(index_path_t) {
    return CEMailAddressCellView::GetHeight();
}

int ContactListSection::GetSectionItemHeight(int) {
    return CEMailAddressDayCellView::GetHeight();
}

ZQ::UI::IUIObject* ContactListSection::GetView(index_path_t path, ZQ::UI::IUIObject* reused) {
    const auto item = GetRawItem(path);
    if (!item)
        return __GetHeader(path.section, reused);
    if (item->GetCellType() == CContactBaseRenderItem::cell_address) {
        auto* const row = CEMailAddressCellView::HandleView(reused);
        row->SetData(GetContext(), boost::static_pointer_cast<CContactAddressRenderItem>(item));
        return row->GetControl();
    }
    auto* const row = CEMailHiddenAccountCell::HandleView(reused);
    row->SetContext(GetContext());
    row->SetData(boost::static_pointer_cast<CContactGroupRenderItem>(item));
    return row->GetControl();
}

ZQ::UI::IUIObject* ContactListSection::__GetHeader(int section, ZQ::UI::IUIObject* reused) const {
    auto* const header = CEMailAddressDayCellView::HandleView(reused);
    if (const int type = m_sections[section].type; type < section_may_know)
        header->SetDay(time_of_label_t(type));
    else
        header->SetText(LangUtils::GetMText(type == section_hidden ? "hidden" : "mayknow"));
    header->SetFolded(IsFolded(section));
    return header->GetControl();
}

} // namespace Varnu::PluginNS
