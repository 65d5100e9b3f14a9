/*
 * Shows a category's members in a table, grouped by initial and narrowed by a filter. The section
 * class keeps the full list and the filter text, and rebuilds its groups from both whenever either
 * changes; the table then reads counts, ids and views from those groups. The view around it passes
 * lists and filter text on and must refresh the table afterwards. A deletion, by button or key,
 * only calls onDelete, and the owner answers with a new list.
 */
#include "Postwerk/email/ui/category/ContactCategoryListView.h"

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/controls/table/TableKeyCallback.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/ui/list/RowText.h"
#include "Postwerk/helper/PlatformCalls.h"

#include <boost/algorithm/string.hpp>

#include <map>

namespace Varnu::PluginNS {
namespace {

using member_ptr = boost::shared_ptr<CEMailAddress>;

class CContactCategoryCellView : public UI::CLayoutCellT<CContactCategoryCellView> {
public:
    static constexpr const char* kLayout = "contact/cell/contact_categoty_form_cell.xml";

    void OnAttach() {
        m_name.Attach(FindControl("email_lab"));
        m_avatar->Attach(FindControl("avatar"));
        m_delete.Attach(FindControl("delete"));
    }

    void SetCellData(const member_ptr& member, const ContactCategoryListSection::delete_handler_t& onDelete) {
        // Quotes, commas and opening angle brackets are cut from both ends only, so "Ann", with
        // its quotes and comma becomes Ann.
        m_name.SetText(
            RowText::OneLine(boost::trim_copy_if(member->GetDisplayFullName(), boost::is_any_of("<,\""))));
        m_avatar->SetContext(member->GetContext());
        m_avatar->SetEMail(member->GetEMail());
        // The handler is set anew at each fill, so a reused row deletes the member that it now
        // shows.
        m_delete.SetOnClick([member, onDelete] { onDelete(member); });
    }

private:
    UI::CTextView m_name;
    UI::CButton m_delete;
    const boost::shared_ptr<UI::IEMailAvatarViewAction> m_avatar = UI::IEMailAvatarViewAction::CreateNew();
};

struct CContactCategorySectionCellView : UI::CLayoutCellT<CContactCategorySectionCellView> {
    static constexpr const char* kLayout = "contact/cell/contact_categoty_form_label_cell.xml";
};

// The place of a member's section among the others, and its title.
std::pair<int, std::wstring> SectionOf(const CEMailAddress& member) {
    const auto initial = [](const std::wstring& word) {
        return boost::to_upper_copy(boost::trim_copy(word.substr(0, 1)));
    };
    // Uses the first character in upper case, so a word "anna" gives {0, "A"}. If nothing is left,
    // the address decides: 7up@... gives {1, "0-9"}. Anything else goes to place 2, behind letters
    // and digits.
    std::wstring letter =
        initial(CWordCategory::GetWordCategory(CCodecConvertHelper::Utf8ToUnicode(member.GetDisplayName())));
    if (letter.empty())
        letter = initial(CCodecConvertHelper::Utf8ToUnicode(member.GetEMail()));
    if (letter >= L"A" && letter <= L"Z")
        return {0, letter};
    if (letter >= L"0" && letter <= L"9")
        return {1, L"0-9"};
    return {2, L"UNKOWN"};
}

} // namespace

void ContactCategoryListSection::SetAddressList(email_address_list_t members) {
    m_members = std::move(members);
    __BuildCells();
}

void ContactCategoryListSection::SetFilter(const std::string& text) {
    // exchange returns the old filter, so the groups are rebuilt only if the text differs.
    if (std::exchange(m_filter, text) != text)
        __BuildCells();
}

void ContactCategoryListSection::__BuildCells() {
    // The map's key sorts by place first and then by title. A key arises only together with a
    // member, so no group is empty, and members keep their given order within it.
    std::map<std::pair<int, std::wstring>, email_address_list_t> sections;
    for (const member_ptr& member : m_members)
        if (member->IsContain(m_filter))
            sections[SectionOf(*member)].push_back(member);
    m_sections.clear();
    for (auto& [place, members] : sections)
        m_sections.push_back({place.second, std::move(members)});
}

member_ptr ContactCategoryListSection::GetMember(index_path_t path) const {
    // A negative row stands for a group's header. Other paths must lie within the current groups,
    // as they are not checked against their sizes.
    return path.section >= 0 && path.row >= 0 ? m_sections[path.section].members[path.row] : nullptr;
}

ZQ::UI::item_id_t ContactCategoryListSection::GetItemId(index_path_t path) {
    const member_ptr member = GetMember(path);
    // A row is known by its member object, which m_members keeps alive, and a header by its title,
    // so both keep their ids when the groups are rebuilt.
    return member ? reinterpret_cast<std::uintptr_t>(member.get())
                  : std::hash<std::wstring>()(m_sections[path.section].title);
}

int ContactCategoryListSection::GetItemHeight(index_path_t) {
    return CContactCategoryCellView::GetHeight();
}

// One initial above all members would tell nothing.
int ContactCategoryListSection::GetSectionItemHeight(int) {
    return m_sections.size() > 1 ? CContactCategorySectionCellView::GetHeight() : 0;
}

ZQ::UI::IUIObject* ContactCategoryListSection::GetView(index_path_t path, ZQ::UI::IUIObject* reused) {
    if (const member_ptr member = GetMember(path)) {
        auto* const row = CContactCategoryCellView::HandleView(reused);
        row->SetCellData(member, onDelete);
        return row->GetControl();
    }
    auto* const header = CContactCategorySectionCellView::HandleView(reused);
    header->FindControl("label")->SetText(m_sections[path.section].title.c_str());
    return header->GetControl();
}

void CContactCategoryListView::Attach(ZQ::UI::IUIObject* table) {
    CTableViewWrapper::Attach(table);
    SetAdapter(&m_section);
    SetCallback(new UI::CTableKeyCallback(m_keysLife, [this](int key) { return __OnKey(key); }));
}

void CContactCategoryListView::SetAddressList(email_address_list_t members) {
    m_section.SetAddressList(std::move(members));
    RefreshUI();
}

void CContactCategoryListView::Filter(const std::wstring& text) {
    m_section.SetFilter(CCodecConvertHelper::UnicodeToUtf8(text));
    // The table has to learn of the new rows before it is scrolled to the first header.
    // SetAddressList does not scroll, so a deletion leaves the list where it was.
    RefreshUI();
    ResetListView();
}

bool CContactCategoryListView::__OnKey(int key) {
    ZQ::UI::index_path_t path;
    if (key != ZQ::Types::KeyDelete || !GetSelectedIndex(&path))
        return false;
    // The member is fetched first: SelectNext moves the selection, and onDelete may rebuild the
    // groups, after which path could point to another row.
    const member_ptr member = m_section.GetMember(path);
    SelectNext();
    m_section.onDelete(member);
    return true;
}

} // namespace Varnu::PluginNS
