#pragma once

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/addrbook/model/AddrBookContext.h"
#include "Postwerk/addrbook/ui/list/BuddyInfoItem.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"

// The views of the address book's list. Each belongs to its row.
namespace Varnu::UI::AddrBook::Cell {

// A label's picture: the first letter of its title.
void ShowLabelAvatar(CImageView& image, const std::string& title);

// A row shows its item again whenever the section data may have changed that.
class CBaseBuddyCell : public CAddrBookContextObject {
public:
    static constexpr const char* kLayout = "addrbook/contact_address_cell.xml";

    CBaseBuddyCell();
    void SetData(const buddy_item_ptr& item);

protected:
    virtual void _Fill(const IBaseBuddyInfoItem& item) = 0;

    CTextView m_title, m_address;

private:
    void __CheckUpdate(int personId, int labelId);

    buddy_item_ptr m_item;
    CTypedNotifyWrapper m_infoUpdated;
    UIPostScope m_update;
};

class CBuddyAddressCellView : public CLayoutCellT<CBuddyAddressCellView>, public CBaseBuddyCell {
public:
    void OnAttach();

private:
    void _OnContextChanged() override { m_avatar->SetContext(GetContext()); }
    void _Fill(const IBaseBuddyInfoItem& item) override;

    const boost::shared_ptr<IEMailAvatarViewAction> m_avatar = IEMailAvatarViewAction::CreateNew();
};

class CBuddyLabelCellView : public CLayoutCellT<CBuddyLabelCellView>, public CBaseBuddyCell {
public:
    void OnAttach();

private:
    void _Fill(const IBaseBuddyInfoItem& item) override;

    CImageView m_avatar;
};

// The header of a section of any kind.
class CBuddySectionCellView : public CLayoutCellT<CBuddySectionCellView> {
public:
    static constexpr const char* kLayout = "addrbook/contact_group_section_cell.xml";

    void OnAttach();
    void SetTitle(const std::wstring& title) { m_title.SetText(title); }
    void SetOpen(bool open) { m_arrow.SetChecked(open); }

private:
    CCheckbox m_arrow;
    CTextView m_title;
};

} // namespace Varnu::UI::AddrBook::Cell
