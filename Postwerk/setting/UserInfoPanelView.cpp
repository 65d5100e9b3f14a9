/*
 * Shows the nickname and the address of one account in two labels and opens its settings form when
 * either is clicked. Attach binds the labels and subscribes to nickname changes, while a change of
 * context refills them. Both ways end in __BindingData, which reads the account afresh, so no copy
 * of the data is kept here.
 */
#include "Postwerk/setting/UserInfoPanelView.h"

#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "Postwerk/setting/UserInfoSettingForm.h"

namespace Varnu::UI {
namespace {

class CUserInfoPanelView : public IUserInfoPanelViewAction {
public:
    void Attach(ZQ::UI::IUIObject* view) override {
        m_name.Attach(view->FindChild("lab_name"));
        m_address.Attach(view->FindChild("email_lab"));
        for (CTextView* label : {&m_name, &m_address})
            label->SetOnClick([this] { IUserInfoSettingFormAction::ShowSetting(GetContext()); });
        m_nameChanged = G::GlobalNotificationManager()->onNickNameChanged.Add([this](int contextId) {
            // The notification carries the id of the account it is about, so a change in another
            // account leaves these labels alone. Without a context the id is compared with -1.
            if (contextId == (GetContext() ? GetContext()->GetContextId() : -1))
                __BindingData();
        });
    }

private:
    void _OnContextChanged() override { __BindingData(); }

    void __BindingData() {
        // Without a context or an account manager both labels are emptied, so nothing of the
        // previous account stays visible.
        const auto account = GetContext() ? GetContext()->EMailAccountManager() : nullptr;
        m_name.SetText(CCodecConvertHelper::Utf8ToUnicode(account ? account->GetNickName() : ""));
        m_address.SetText(CCodecConvertHelper::Utf8ToUnicode(account ? account->GetAccount() : ""));
    }

    CTextView m_name, m_address;
    CTypedNotifyWrapper m_nameChanged;
};

} // namespace

boost::shared_ptr<IUserInfoPanelViewAction> IUserInfoPanelViewAction::CreateNew() {
    return boost::make_shared<CUserInfoPanelView>();
}

} // namespace Varnu::UI
