#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/table/ControlCell.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"

namespace Varnu::UI::AMNS {

// An account in the settings window's list. UI thread.
class AccountCellView : public CBaseControlSelfFreeCellT<AccountCellView> {
public:
    static constexpr char kLayout[] = "setting/system_setting_account/system_setting_account_cell.xml";

    void OnAttach();
    void Show(const boost::shared_ptr<CEMailContext>& context);

private:
    void __BtnSetting();

    const boost::shared_ptr<IEMailAvatarViewAction> m_avatar = IEMailAvatarViewAction::CreateNew();
    CPanelView m_address, m_defaultMark;
    CButton m_settingButton;
    CTypedNotifyWrapper m_defaultChanged;
    boost::shared_ptr<CEMailContext> m_context;
};

} // namespace Varnu::UI::AMNS
