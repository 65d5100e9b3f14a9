#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/table/ControlCell.h"
#include "DllUIWrapper/helper/NotifyItem.h"

#include <boost/shared_ptr.hpp>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {
class IEMailAvatarViewAction;
}

namespace Varnu::UI::AccountNS {

// An account in the switcher: its avatar, the unread mails of its inbox, and whether it is offline or signed
// out. UI thread.
class AccountCellView : public CBaseControlSelfFreeCellT<AccountCellView> {
public:
    static constexpr char kLayout[] = "switchaccount/main_account_panel_cell.xml";

    void OnAttach();
    void Show(const boost::shared_ptr<CEMailContext>& context);

private:
    void __InitBadge();
    int __CountUnread() const;
    void __ShowLine();
    void __BtnRClick();

    boost::shared_ptr<CEMailContext> m_context;
    std::string m_address;
    boost::shared_ptr<IEMailAvatarViewAction> m_avatar;
    CBadgeView m_badge;
    CTextView m_down;
    CTypedNotifyWrapper m_folderChanged;
    CTypedNotifyWrapper m_inboxFound;
    CTypedNotifyWrapper m_lineChanged;
};

} // namespace Varnu::UI::AccountNS
