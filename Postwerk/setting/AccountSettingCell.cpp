#include "Postwerk/setting/AccountSettingCell.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "Postwerk/setting/UserInfoSettingForm.h"

namespace Varnu::UI::AMNS {

void AccountCellView::OnAttach() {
    m_avatar->Attach(FindControl("account_avatar"));
    m_address.Attach(FindControl("lab_name"));
    m_defaultMark.Attach(FindControl("default_account"));
    m_settingButton.Attach(FindControl("more_account"), [this] { __BtnSetting(); });
    m_defaultChanged = G::GlobalNotificationManager()->onDefaultContextChanged.Add([this](int contextId) {
        m_defaultMark.SetVisible(m_context && m_context->GetContextId() == contextId);
    });
}

void AccountCellView::Show(const boost::shared_ptr<CEMailContext>& context) {
    m_context = context;
    const std::string address = context->EMailAccountManager()->GetAccount();
    m_address.SetText(CCodecConvertHelper::Utf8ToUnicode(address));
    m_avatar->SetContext(context);
    m_avatar->SetEMail(address);
    m_defaultMark.SetVisible(context->IsDefault());
}

void AccountCellView::__BtnSetting() {
    IUserInfoSettingFormAction::ShowSetting(m_context);
}

} // namespace Varnu::UI::AMNS
