/*
 * Fills the rows and headers of the list from their items. OnAttach finds the controls of the
 * layout, SetData then stores the item and fills the row through _Fill, and a notice about a
 * changed contact or label fills it again. Contacts and labels share one layout, in which a label
 * hides the address line.
 */
#include "Postwerk/addrbook/ui/list/BuddyCells.h"

#include "Postwerk/addrbook/model/ContactDetails.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/addrbook/ui/AddrBookTexts.h"
#include "Postwerk/avatar/LetterAvatar.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu::UI::AddrBook::Cell {

// Not by an avatar view, which would take the title for an address and put it among those of the mail.
void ShowLabelAvatar(CImageView& image, const std::string& title) {
    const std::wstring letter = LetterAvatar::LetterOf(title, title);
    // The colour comes from the letter alone, so titles with the same letter look alike.
    image.SetLetter(letter, LetterAvatar::ColorOf(letter));
}

CBaseBuddyCell::CBaseBuddyCell()
    : m_infoUpdated(G::GlobalNotificationManager()->onContactInfoUpdated.Add(
          [this](int personId, int labelId) { __CheckUpdate(personId, labelId); })) {}

void CBaseBuddyCell::SetData(const buddy_item_ptr& item) {
    m_item = item;
    _Fill(*item);
}

// Later, for the section data hears of it in no certain order with the rows.
void CBaseBuddyCell::__CheckUpdate(int personId, int labelId) {
    // The notice carries both numbers, and the row's type decides which one counts. The delayed
    // call reads m_item only when it runs, so a row reused meanwhile shows its new item.
    if (m_item && m_item->GetItemId() == (m_item->GetCellType() == cell_person ? personId : labelId))
        m_update.Reset(UILoop::DelayPost([this] { _Fill(*m_item); }, 0));
}

void CBuddyAddressCellView::OnAttach() {
    m_title.Attach(FindControl("title"));
    m_address.Attach(FindControl("email"));
    m_avatar->Attach(FindControl("avatar"));
}

void CBuddyAddressCellView::_Fill(const IBaseBuddyInfoItem& item) {
    const std::string& address = item.GetFirstAddress();
    // Without a title the part before the '@' stands in: with the '@' at position 4, the first
    // four characters. An address without one is shown whole.
    m_title.SetText(Wide(item.GetTitle().empty() ? address.substr(0, address.find('@')) : item.GetTitle()));
    const auto person = _Persons()->GetContactPersonById(item.GetItemId());
    m_address.SetText(Wide(person && !person->IsEmpty() ? DefaultAddress(*person) : address));
    m_avatar->SetContact(address, item.GetTitle());
}

void CBuddyLabelCellView::OnAttach() {
    m_title.Attach(FindControl("title"));
    m_address.Attach(FindControl("email"));
    m_address.SetVisible(0);
    m_avatar.Attach(FindControl("avatar"));
}

void CBuddyLabelCellView::_Fill(const IBaseBuddyInfoItem& item) {
    m_title.SetText(Wide(item.GetTitle()));
    ShowLabelAvatar(m_avatar, item.GetTitle());
}

void CBuddySectionCellView::OnAttach() {
    m_arrow.Attach(FindControl("arrow"));
    m_title.Attach(FindControl("title"));
}

} // namespace Varnu::UI::AddrBook::Cell
