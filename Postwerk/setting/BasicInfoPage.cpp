#include "Postwerk/setting/BasicInfoPage.h"

#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/account/EMailDomainInfo.h"
#include "Postwerk/account/ui/CheckAddressForm.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/algorithm/string/predicate.hpp>

namespace Varnu::UI {
namespace {

using Dlg::CToastDialog;
using LangUtils::GetMText;

bool IsListed(const CEMailContext& context) {
    return G::ContextManager()->GetContext(context.GetContextId()) != nullptr;
}

std::string HostOf(const std::string& address) {
    return AsciiText::Lower(address.substr(0, address.rfind(':')));
}

// What the former server alone holds goes with the first look at the new one.
bool AcceptLossOfMail(const std::string& newServer, const std::string& former) {
    return HostOf(newServer) == HostOf(former) ||
           Confirm(AnyFormatString(GetMText("mail_of_new_server"),
                                   CCodecConvertHelper::Utf8ToUnicode(HostOf(newServer))));
}

} // namespace

void CBasicInfoPage::Attach(ZQ::UI::IUIObject* view) {
    const auto account = GetContext()->EMailAccountManager();
    m_address.Attach(view->FindChild("account"));
    m_address.SetText(CCodecConvertHelper::Utf8ToUnicode(account->GetAccount()));
    m_address.SetReadOnly(true);
    m_nickName.Attach(view->FindChild("nickname"));
    m_nickName.SetText(CCodecConvertHelper::Utf8ToUnicode(account->GetNickName()));
    m_nickName.SetFocus();
    m_servers = IMAPConfigPanelAction::CreateNew(view->FindChild("config_panel"));
    const record_t record = account->GetDomainInfo();
    if (!record || !record->domainId.empty())
        m_servers->SetVisible(2);
    else if (m_servers->SetDomainInfo(*record))
        m_servers->SetVisible(1);
}

void CBasicInfoPage::OnBtnSave() {
    if (!__SaveNickName())
        return CToastDialog::ShowMessage(GetMText("The settings could not be saved."));
    if (!m_servers->IsVisible())
        return m_form->Close();
    record_t record;
    std::wstring error;
    if (m_servers->GetDomainInfo(record, error))
        __SaveServers(record);
    else if (!error.empty())
        CToastDialog::ShowMessage(error);
}

bool CBasicInfoPage::__SaveNickName() {
    const auto account = GetContext()->EMailAccountManager();
    const std::string name = CCodecConvertHelper::UnicodeToUtf8(m_nickName.GetText());
    const std::string former = account->GetNickName();
    if (name.empty() || !account->SetExtraInfo(name))
        return true;
    if (!account->SaveExtraInfo()) { // SetExtraInfo doesn't tell how its own write went
        account->SetExtraInfo(former);
        return false;
    }
    G::GlobalNotificationManager()->onNickNameChanged.Fire(GetContext()->GetContextId());
    return true;
}

void CBasicInfoPage::__SaveServers(const record_t& record) {
    const record_t stored =
        IsListed(*GetContext()) ? GetContext()->EMailAccountManager()->GetDomainInfo() : nullptr;
    if (!stored)
        return m_form->Close();
    const bool newImap = record->imapAddress != stored->imapAddress;
    const bool newSmtp = record->smtpAddress != stored->smtpAddress;
    const auto save = [this, record] { __SaveDomainAndClose(record); };
    if (newImap && newSmtp) {
        __Probe(record->imapAddress, GetMText("IMAP address connect failed."), [this, record, save] {
            __Probe(record->smtpAddress, GetMText("SMTP address connect failed."), save);
        });
    } else if (newImap || newSmtp) {
        const std::string& address = newImap ? record->imapAddress : record->smtpAddress;
        __Probe(address,
                AnyFormatString(GetMText("%1% connect failed."), CCodecConvertHelper::Utf8ToUnicode(address)),
                save);
    } else if (!boost::iequals(record->imapFeature, stored->imapFeature) ||
               !boost::iequals(record->smtpFeature, stored->smtpFeature)) {
        save();
    } else {
        m_form->Close();
    }
}

// The answer may come when the account has been deleted, and the form with it.
void CBasicInfoPage::__Probe(const std::string& address, const std::wstring& failure,
                             const boost::function<void()>& next) {
    PopupCheckAddressForm(m_form, address, [page = weak_from_this(), failure, next](int result) {
        const auto self = page.lock();
        if (self && IsListed(*self->GetContext()))
            result == 0 ? next() : CToastDialog::ShowMessage(failure);
    });
}

void CBasicInfoPage::__SaveDomainAndClose(const record_t& record) {
    const auto account = GetContext()->EMailAccountManager();
    const record_t former = account->GetDomainInfo();
    if (!AcceptLossOfMail(record->imapAddress, former->imapAddress) || !IsListed(*GetContext()))
        return;
    account->SetIMapInfo(record);
    if (!account->Save()) {
        account->SetIMapInfo(former);
        return CToastDialog::ShowMessage(GetMText("The servers could not be saved."));
    }
    CToastDialog::ShowMessage(GetMText("Please restart Zorvan so that IMAP changes can take effect."));
    m_form->Close();
}

} // namespace Varnu::UI
