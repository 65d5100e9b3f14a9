/*
 * Supplies the table of the suggestion pop-up with its rows. SetResultList replaces the sections
 * and makes the table ask again for counts, heights and views, which the adapter methods answer
 * from m_sections. In a path, a row below 0 stands for the title of the section. A click and the
 * selection both turn into a recipient through __GetRawItem, which gives null for a title.
 */
#include "Postwerk/email/ui/editor/address/AutoCompleteListView.h"

#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"

namespace Varnu::PluginNS {
namespace {

class CEMailACAddressSectionCellView : public UI::CLayoutCellT<CEMailACAddressSectionCellView> {
public:
    static constexpr char kLayout[] = "email/cell/address_ac_form_label_cell.xml";

    void OnAttach() { title.Attach(FindControl("label")); }

    UI::CTextView title;
};

class CEMailACAddressCellView : public UI::CLayoutCellT<CEMailACAddressCellView> {
public:
    static constexpr char kLayout[] = "email/cell/address_ac_form_cell.xml";

    void OnAttach() {
        m_name.Attach(FindControl("email_lab"));
        m_address.Attach(FindControl("email"));
        m_avatar->Attach(FindControl("avatar"));
    }

    // The item is taken by value, so that switching off its address changes a copy and not the
    // shared suggestion that a choice hands to the field.
    void SetCellData(const boost::shared_ptr<CEMailContext>& context, CDraftAddressMetaInfo item) {
        item.ShowAddress(false); // it stands below the name
        m_name.SetText(CCodecConvertHelper::Utf8ToUnicode(item.GetDisplayName()));
        m_avatar->SetContext(context);
        if (item.GetType() == CDraftAddressMetaInfo::type_label) {
            // A label with three members shows "[3]" where others show their address.
            m_address.SetText(L"[" + std::to_wstring(item.GetLabelAddrList().size()) + L"]");
            m_avatar->SetContactGroup(item.GetTitle());
        } else {
            m_address.SetText(CCodecConvertHelper::Utf8ToUnicode(EndInSight(item.GetEMail(), kRoomOfCell)));
            m_avatar->SetContact(item.GetEMail(), item.GetDisplayName());
        }
    }

private:
    UI::CTextView m_name, m_address;
    const boost::shared_ptr<UI::IEMailAvatarViewAction> m_avatar = UI::IEMailAvatarViewAction::CreateNew();
};

} // namespace

void CEMailAddressACAddressListView::Attach(ZQ::UI::IUIObject* table) {
    // The table keeps a pointer to this object as its adapter until the destructor takes it back.
    m_table.Attach(table);
    m_table.SetAdapter(this);
}

void CEMailAddressACAddressListView::SetOnChosen(const std::function<void(const recipient_ptr&)>& chosen) {
    m_table.SetListItemClick([this, chosen](index_path_t path) {
        // A click on a section's title yields null and is ignored.
        if (const auto item = __GetRawItem(path))
            chosen(item);
    });
}

void CEMailAddressACAddressListView::SetResultList(const std::vector<suggestion_section_t>& sections) {
    // The selection goes before the data does, so that GetCurrentItem can't apply an old path to
    // the new sections. The table is told after m_sections is set, because it reads them back
    // through the adapter.
    m_table.SelectItem({});
    m_sections = sections;
    m_table.NotifyDataSetChanged();
    // Row -1 brings the first section's title into view, too, and not just its first row.
    m_table.ScrollTo({0, -1});
}

// Two sections with three rows and two rows make two title heights and five row heights.
int CEMailAddressACAddressListView::GetHeight() {
    int height = 0;
    for (int section = 0; section < GetSectionCount(); ++section)
        height += GetSectionItemHeight(section) + GetRowCount(section) * GetItemHeight({});
    return height;
}

recipient_ptr CEMailAddressACAddressListView::GetCurrentItem() const {
    index_path_t path;
    return m_table.GetSelectedIndex(&path) ? __GetRawItem(path) : nullptr;
}

// Just negative positions are caught. Any other path must fit the present m_sections.
recipient_ptr CEMailAddressACAddressListView::__GetRawItem(index_path_t path) const {
    return path.section < 0 || path.row < 0 ? nullptr : m_sections[path.section].items[path.row];
}

// A title is known by the hash of its text and a row by its recipient object, so an entry keeps
// its id when it moves to another position.
ZQ::UI::item_id_t CEMailAddressACAddressListView::GetItemId(index_path_t path) {
    return path.row < 0 ? std::hash<std::wstring>()(m_sections[path.section].title)
                        : reinterpret_cast<std::uintptr_t>(__GetRawItem(path).get());
}

ZQ::UI::IUIObject* CEMailAddressACAddressListView::GetView(index_path_t path, ZQ::UI::IUIObject* reused) {
    // The same split as in GetViewType, so a view that is handed back for reuse has the kind that
    // this branch needs.
    if (path.row < 0) {
        auto* const header = CEMailACAddressSectionCellView::HandleView(reused);
        header->title.SetText(m_sections[path.section].title);
        return header->GetControl();
    }
    auto* const row = CEMailACAddressCellView::HandleView(reused);
    row->SetCellData(GetContext(), *__GetRawItem(path));
    return row->GetControl();
}

int CEMailAddressACAddressListView::GetItemHeight(index_path_t) {
    return CEMailACAddressCellView::GetHeight();
}

int CEMailAddressACAddressListView::GetSectionItemHeight(int) {
    return CEMailACAddressSectionCellView::GetHeight();
}

} // namespace Varnu::PluginNS
