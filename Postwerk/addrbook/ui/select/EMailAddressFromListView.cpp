/*
 * Shows addresses and labels as a table in sections, filters them and moves the selected ones to a
 * second list. m_items holds all of them in the order of arrival; __Rebuild derives m_sections
 * from it through the filter, and the methods that the table calls read only those sections.
 * Setting items, a new filter and a move all end in a rebuild, after which older index paths no
 * longer hold.
 */
#include "Postwerk/addrbook/ui/select/EMailAddressFromListView.h"

#include "Postwerk/addrbook/model/ContactGroupManager.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/addrbook/ui/AddrBookTexts.h"
#include "Postwerk/addrbook/ui/SortHelper.h"
#include "Postwerk/addrbook/ui/list/BuddyCells.h"
#include "Postwerk/email/send/draft/DraftAddressList.h"

#include <boost/algorithm/string.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

using namespace UI::AddrBook;
using List = CEMailAddressFromListView;

namespace {

// Cuts quotes, commas and opening brackets off both ends only: "Lee, Ann", becomes Lee, Ann and
// keeps the inner comma.
std::wstring Trimmed(const std::string& name) {
    return Wide(boost::trim_copy_if(name, boost::is_any_of("<,\"")));
}

class CEMailSelectAddressNameView : public UI::CLayoutCellT<CEMailSelectAddressNameView> {
public:
    static constexpr const char* kLayout = "email/cell/email_address_label_section_cell.xml";

    void OnAttach() { title.Attach(FindControl("label")); }

    UI::CTextView title;
};

class CEMailSelectAddressView : public UI::CLayoutCellT<CEMailSelectAddressView> {
public:
    static constexpr const char* kLayout = "email/cell/email_address_cell.xml";

    void OnAttach() {
        m_name.Attach(FindControl("email_lab"));
        m_address.Attach(FindControl("email_address"));
        m_avatar->Attach(FindControl("avatar"));
    }

    void SetCellData(const boost::shared_ptr<CEMailContext>& context, const CAddressExtInfo& info) {
        m_name.SetText(Trimmed(info.name));
        m_address.SetText(Wide("<" + EndInSight(info.address, kRoomOfCell) + ">"));
        m_avatar->SetContext(context);
        m_avatar->SetContact(info.address, info.name);
    }

private:
    UI::CTextView m_name, m_address;
    const boost::shared_ptr<UI::IEMailAvatarViewAction> m_avatar = UI::IEMailAvatarViewAction::CreateNew();
};

class CEMailSelectLabelView : public UI::CLayoutCellT<CEMailSelectLabelView> {
public:
    static constexpr const char* kLayout = "email/cell/email_label_cell.xml";

    void OnAttach() {
        m_title.Attach(FindControl("label_name"));
        m_count.Attach(FindControl("label_number"));
        m_avatar.Attach(FindControl("avatar"));
    }

    void SetCellData(const CLabelExtInfo& info) {
        m_title.SetText(Trimmed(info.title));
        m_count.SetText(AnyFormatString(L"[%1%]", info.addresses.size()));
        Cell::ShowLabelAvatar(m_avatar, info.title);
    }

private:
    UI::CTextView m_title, m_count;
    UI::CImageView m_avatar;
};

} // namespace

void List::Attach(ZQ::UI::IUIObject* table, bool showLabelCells) {
    m_showLabelCells = showLabelCells;
    m_table.Attach(table);
    m_table.SetAdapter(this);
}

void List::SetRenderInfoList(std::vector<item_ptr> items) {
    m_items = std::move(items);
    __Rebuild();
}

void List::Filter(const std::wstring& text) {
    // std::exchange stores the new text and returns the old one, so setting the same text again
    // ends here, without a rebuild.
    if (std::exchange(m_filter, Utf8(text)) == Utf8(text))
        return;
    __Rebuild();
    if (!text.empty())
        m_table.ScrollTo({0, -1});
}

void List::MoveSelectedTo(List& other) {
    std::vector<index_path_t> paths;
    m_table.GetSelectedIndexList(paths);
    std::vector<item_ptr> moved;
    // The items are collected before a rebuild, because the paths point into m_sections, which it
    // replaces.
    for (const index_path_t path : paths)
        moved.push_back(GetRawItem(path));
    for (const item_ptr& item : moved) {
        // Erased by pointer but looked up by IsEquals: an item whose equal already stands in the
        // other list leaves this one and is not added again.
        std::erase(m_items, item);
        if (std::ranges::none_of(other.m_items, [&](const item_ptr& own) { return own->IsEquals(item); }))
            other.m_items.push_back(item);
    }
    __Rebuild();
    other.__Rebuild();
}

// Sections without items are not made, so m_sections is empty when nothing passes the filter, and
// IsEmpty relies on that. std::map puts the groups in the order of their ids: with groups 7 and 3
// the sections are labels, 3, 7, others.
void List::__Rebuild() {
    std::vector<item_ptr> labels, others;
    std::map<int, std::vector<item_ptr>> byGroup;
    const auto groups = _Groups();
    for (const item_ptr& item : m_items) {
        if (!item->IsContain(m_filter))
            continue;
        // A group id of 0, or one that the manager does not find, puts the address among the
        // others.
        if (const auto& address = item->addressInfo)
            (address->groupId && groups->GetContactGroupById(address->groupId) ? byGroup[address->groupId]
                                                                               : others)
                .push_back(item);
        else
            labels.push_back(item);
    }

    m_sections.clear();
    if (m_showLabelCells && !labels.empty())
        m_sections.push_back({0, LangUtils::GetMText("Contact Label"), contact_labels, labels});
    for (auto& [id, items] : byGroup) {
        // Used without a check: an id is in byGroup only because the same lookup found its group
        // above.
        const auto group = groups->GetContactGroupById(id);
        m_sections.push_back({id, group->GetWGroupTitle(), group->GetGroupType(), std::move(items)});
    }
    if (m_showPureAddrCells && !others.empty())
        m_sections.push_back({-1, LangUtils::GetMText("normal contacts"), contact_none, std::move(others)});
    for (contactsSection_t& section : m_sections)
        std::ranges::stable_sort(section.items, UI::CSortHelper::CompareContactsItem);
    m_table.NotifyDataSetChanged();
}

// Null means a title, whose row is -1. Other paths must lie within the current sections.
List::item_ptr List::GetRawItem(index_path_t path) const {
    return path.section < 0 || path.row < 0 ? nullptr : m_sections[path.section].items[path.row];
}

boost::shared_ptr<CDraftAddressMetaInfoList> List::GetList() const {
    const auto list = boost::make_shared<CDraftAddressMetaInfoList>();
    for (const item_ptr& item : m_items)
        list->Add(item->GetMetaInfo());
    return list;
}

// Rebuilds reuse the item objects and the text of the titles, so a row keeps its id through them.
ZQ::UI::item_id_t List::GetItemId(index_path_t path) {
    return path.row < 0 ? std::hash<std::wstring>()(m_sections[path.section].title)
                        : reinterpret_cast<std::uintptr_t>(GetRawItem(path).get());
}

// One number for each cell class that GetView picks, 0 for titles, 1 for addresses and 3 for
// labels; both methods must choose alike.
int List::GetViewType(index_path_t path) {
    return path.row < 0 ? 0 : GetRawItem(path)->labelInfo ? 3 : 1;
}

ZQ::UI::IUIObject* List::GetView(index_path_t path, ZQ::UI::IUIObject* reused) {
    const item_ptr item = GetRawItem(path);
    if (!item) {
        auto* const header = CEMailSelectAddressNameView::HandleView(reused);
        header->title.SetText(m_sections[path.section].title);
        return header->GetControl();
    }
    if (item->labelInfo) {
        auto* const row = CEMailSelectLabelView::HandleView(reused);
        row->SetCellData(*item->labelInfo);
        return row->GetControl();
    }
    auto* const row = CEMailSelectAddressView::HandleView(reused);
    row->SetCellData(GetContext(), *item->addressInfo);
    return row->GetControl();
}

// Labels get this height too, so their layout must fit into an address row.
int List::GetItemHeight(index_path_t) {
    return CEMailSelectAddressView::GetHeight();
}

int List::GetSectionItemHeight(int) {
    return CEMailSelectAddressNameView::GetHeight();
}

} // namespace Varnu::PluginNS
