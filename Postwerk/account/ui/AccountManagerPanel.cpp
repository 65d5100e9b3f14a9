#include "Postwerk/account/ui/AccountManagerPanel.h"

#include "Postwerk/account/ui/AccountCellView.h"
#include "Postwerk/account/ui/BaseDisplayModel.h"
#include "Postwerk/account/ui/LoginFormAction.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "Postwerk/setting/SystemSettingForm.h"

namespace Varnu::UI {

namespace AccountNS {

class CDiaplayModel
    : public CBaseDisplayModelT<CDiaplayModel, boost::shared_ptr<CEMailContext>, AccountCellView> {
public:
    using CBaseDisplayModelT::CBaseDisplayModelT;

    static std::string GetKeyFromData(const boost::shared_ptr<CEMailContext>& context) {
        return std::to_string(context->GetContextId());
    }
};

} // namespace AccountNS

namespace {

class CAccountManagerPanel : public IAccountManagerPanelAction {
public:
    void Attach(ZQ::UI::IUIObject* host) override;

private:
    void __BindingData();
    void __SelectAccount();

    CButton m_addButton;
    CButton m_settingButton;
    CSimpleListBoxWrapper m_listBox;
    AccountNS::CDiaplayModel m_model{&m_listBox};
    CTypedNotifyWrapper m_listChanged;
    CTypedNotifyWrapper m_orderChanged;
    CTypedNotifyWrapper m_currentChanged;
};

void CAccountManagerPanel::Attach(ZQ::UI::IUIObject* host) {
    m_listBox.Attach(host->FindChild("account_list_panel"));
    m_addButton.Attach(host->FindChild("add_account"), ILoginFormAction::LoginNewAccount);
    m_settingButton.Attach(host->FindChild("main_setting"),
                           [] { ISystemSettingFormAction::ShowSetting(setting_page_account); });
    m_listBox.SetCallback([this](int row) {
        // The row of a deleted account is there a moment longer.
        const auto context = m_model.GetItems().at(row).data;
        if (G::ContextManager()->GetContext(context->GetContextId()))
            G::ContextManager()->SetCurrentContext(context);
    });

    const auto hub = G::GlobalNotificationManager();
    m_listChanged = hub->onContextListChanged.Add([this] { __BindingData(); });
    m_orderChanged = hub->onContextOrderChanged.Add([this] { __BindingData(); });
    m_currentChanged = hub->onCurrentContextChanged.Add([this] { __SelectAccount(); });
}

void CAccountManagerPanel::__BindingData() {
    m_model.Reconcile(G::ContextManager()->GetList());
    __SelectAccount(); // a row that was moved is no longer selected
}

void CAccountManagerPanel::__SelectAccount() {
    m_model.SelectItem(G::ContextManager()->GetCurrentContext());
}

} // namespace

boost::shared_ptr<IAccountManagerPanelAction> IAccountManagerPanelAction::CreateNew() {
    return boost::make_shared<CAccountManagerPanel>();
}

} // namespace Varnu::UI
