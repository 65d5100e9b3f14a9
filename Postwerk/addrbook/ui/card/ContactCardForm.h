#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/addrbook/model/ContactPerson.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"

namespace Varnu::UI {

// The card that shows one person, and follows their changes. UI thread.
class CAddrBookContactCardForm : public CAddrBookContextObject {
public:
    void InitUI(ZQ::UI::IUIObject* host);

    // With a context. For nobody the card is empty.
    void Show(const std::string& address);
    void Show(int personId);
    void Hide();

private:
    void _OnContextChanged() override { m_avatar->SetContext(GetContext()); }
    void __Show(const PluginNS::person_ptr& person);
    void __Reload();
    bool __Set(const std::string& field, const std::string& row, const std::string& text) const;

    const boost::shared_ptr<IEMailAvatarViewAction> m_avatar = IEMailAvatarViewAction::CreateNew();
    CPanelView m_panel;
    CButton m_send, m_edit;
    CTypedNotifyWrapper m_infoUpdated;
    PluginNS::person_ptr m_person;
};

} // namespace Varnu::UI
