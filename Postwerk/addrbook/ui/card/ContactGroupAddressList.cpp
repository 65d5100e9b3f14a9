#include "Postwerk/addrbook/ui/card/ContactGroupAddressList.h"

#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/menu/MenuCallback.h"
#include "DllUIWrapper/controls/menu/PopupMenuWrapper.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactLabelManager.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/addrbook/ui/AddrBookTexts.h"
#include "Postwerk/addrbook/ui/SortHelper.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu::UI {

using namespace AddrBook;
using List = CContactGroupAddressListView;

namespace {

template <class Cell>
class CBaseCntctAddrCellView : public CLayoutCellT<Cell> {
public:
    static ZQ::UI::IUIObject* Show(ZQ::UI::IUIObject* reused, const boost::shared_ptr<CEMailContext>& context,
                                   const CContactsAddrItem& item) {
        CBaseCntctAddrCellView* const cell = Cell::HandleView(reused);
        cell->m_avatar->SetContext(context);
        cell->m_avatar->SetContact(item.address, item.name);
        cell->m_name.SetText(Wide(item.name));
        cell->m_memo.SetText(Wide(item.memo));
        cell->m_address.SetText(Wide(item.address));
        return cell->GetControl();
    }

    void OnAttach() {
        m_avatar->Attach(this->FindControl("avatar"));
        m_name.Attach(this->FindControl("member_name"));
        m_memo.Attach(this->FindControl("member_memo"));
        m_address.Attach(this->FindControl("member_email"));
    }

private:
    const boost::shared_ptr<IEMailAvatarViewAction> m_avatar = IEMailAvatarViewAction::CreateNew();
    CTextView m_name, m_memo, m_address;
};

struct CWhiteCntctAddrCellView : CBaseCntctAddrCellView<CWhiteCntctAddrCellView> {
    static constexpr const char* kLayout = "addrbook/group_contact_info_card_form_cell.xml";
};

struct CGrayCntctAddrCellView : CBaseCntctAddrCellView<CGrayCntctAddrCellView> {
    static constexpr const char* kLayout = "addrbook/group_contact_info_card_form_cell2.xml";
};

bool StandsBefore(const CContactsAddrItem& a, const CContactsAddrItem& b) {
    const auto nameOf = [](const CContactsAddrItem& item) {
        return item.name.empty() ? item.address : item.name;
    };
    const int order = CSortHelper::CompareName(nameOf(a), nameOf(b));
    return order ? order < 0 : a.address < b.address;
}

void RemoveMember(CAddrBookContext& book, int labelId, const std::string& address) {
    if (!Confirm(
            AnyFormatString(LangUtils::GetMText("Do you want to delete email address:%1%?"), Wide(address))))
        return;
    book.ABAppRes()->ContactLabelManager()->RemoveAddressFromLabel(labelId, address);
    G::GlobalNotificationManager()->onRequestUpdtGrpCntctCrdList.Fire();
    G::GlobalNotificationManager()->onContactInfoUpdated.Fire(0, labelId);
}

} // namespace

void List::Attach(ZQ::UI::IUIObject* table) {
    m_table.Attach(table);
    m_table.EnableMultiSelect(false);
    m_table.SetAdapter(this);
    m_table.SetListItemRightClick([this](index_path_t path) { __PopupMenu(path); });
}

void List::_OnContextChanged() {
    m_labelId = 0;
    m_items.clear();
    SetFilter("");
}

void List::Load(int labelId, bool readOnly) {
    m_labelId = labelId;
    m_readOnly = readOnly;
    m_items.clear();
    const auto mail = IZorvan2ABExport::For(GetContext())->GetZorvanDataPart();
    if (const auto label = _Labels()->GetContactLabelById(labelId)) {
        for (const std::string& address : label->GetAddressList()) {
            if (const auto person = _Persons()->GetContactPersonByAddr(address))
                m_items.push_back({address, person->GetName(), person->GetNickName()});
            else if (const auto seen = mail->GetPureAddressInfo(address))
                m_items.push_back({address, seen->name, seen->memo});
            else
                m_items.push_back({address, "", ""});
        }
    }
    std::ranges::sort(m_items, StandsBefore);
    __BuildRows();
}

void List::SetFilter(const std::string& text) {
    m_filter = text;
    __BuildRows();
    if (!text.empty())
        m_table.ScrollTo({0, -1});
}

void List::__BuildRows() {
    const auto matches = [this](const std::string& text) { return IsInName(text, m_filter); };
    m_shown.clear();
    for (const CContactsAddrItem& item : m_items)
        if (matches(item.address) || matches(item.name) || matches(item.memo))
            m_shown.push_back(&item);
    m_table.NotifyDataSetChanged();
}

std::vector<std::string> List::GetAddressList() const {
    std::vector<std::string> addresses;
    for (const CContactsAddrItem& item : m_items)
        addresses.push_back(item.address);
    return addresses;
}

void List::__PopupMenu(index_path_t path) const {
    enum { kSendMail, kDelete };
    if (m_readOnly || path.row < 0)
        return;
    CPopupMenuWrapper menu;
    menu.Create();
    menu.SetCallback(new CMenuFunction(
        [book = GetABContext(), labelId = m_labelId, address = m_shown[path.row]->address](int id) {
            if (id == kSendMail)
                IZorvan2ABExport::For(book->BaseContext())->GetZorvanUIPart()->ShowEMailEditor(address);
            else
                RemoveMember(*book, labelId, address);
        }));
    menu.AddItem(LangUtils::GetMText("SendMail"), kSendMail);
    menu.AddItem(LangUtils::GetMText("Delete"), kDelete);
    menu.PopupAtClick();
}

ZQ::UI::item_id_t List::GetItemId(index_path_t path) {
    return path.row < 0 ? 0 : std::hash<std::string>()(m_shown[path.row]->address);
}

ZQ::UI::IUIObject* List::GetView(index_path_t path, ZQ::UI::IUIObject* reused) {
    if (path.row < 0)
        return nullptr;
    return (path.row % 2 ? CGrayCntctAddrCellView::Show : CWhiteCntctAddrCellView::Show)(reused, GetContext(),
                                                                                         *m_shown[path.row]);
}

int List::GetItemHeight(index_path_t) {
    return CWhiteCntctAddrCellView::GetHeight();
}

} // namespace Varnu::UI
