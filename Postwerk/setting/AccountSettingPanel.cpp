#include "Postwerk/setting/AccountSettingPanel.h"

#include "DllUIWrapper/controls/table/TableViewSelectModelWrapper.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "Postwerk/account/ui/BaseDisplayModel.h"
#include "Postwerk/account/ui/LoginFormAction.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "Postwerk/setting/AccountSettingCell.h"
#include "Postwerk/setting/UserInfoSettingForm.h"

namespace Varnu::UI {

using context_t = boost::shared_ptr<CEMailContext>;

namespace AMNS {

class CDiaplayModel : public CBaseDisplayModelT<CDiaplayModel, context_t, AccountCellView> {
public:
    using CBaseDisplayModelT::CBaseDisplayModelT;

    static std::string GetKeyFromData(const context_t& context) { return GetOwnAddress(*context); }
};

} // namespace AMNS

namespace {

// What a person may not think of when they delete the account to sign in anew.
std::wstring WhatIsNowhereElse(const context_t& context) {
    std::wstring text;
    const auto drafts = PluginNS::EMailNS::CEMailDraftManager::Of(context);
    if (const int count = drafts ? drafts->GetDraftCount() : 0; count > 0)
        text +=
            L"\n\n" + AnyFormatString(LangUtils::GetMText("Drafts and mails that have not been sent: %1%. "
                                                          "They are nowhere else."),
                                      count);
    const auto services = context->AppRes();
    if (const std::size_t count =
            services ? services->EMailDatabaseManager()->QuerySentDraftList().size() : 0;
        count > 0)
        text += L"\n\n" +
                AnyFormatString(
                    LangUtils::GetMText("Sent mails that the server's Sent folder may not hold yet: %1%."),
                    count);
    if (const int count = services ? services->EMailDatabaseManager()->CountPendingActions() : 0; count > 0)
        text += L"\n\n" + AnyFormatString(LangUtils::GetMText("Changes to mails that the server doesn't know "
                                                              "of yet: %1%. They will be undone."),
                                          count);
    if (PluginNS::IEMailEditorAction::IsAnyOpen(context))
        text +=
            std::wstring(L"\n\n") + LangUtils::GetMText("What you are writing in open windows is lost, too.");
    return text;
}

class CAccountManagerView : public IAccountSettingPanelAction {
public:
    void Attach(ZQ::UI::IUIObject* page);

private:
    void __BindingData(const std::vector<context_t>& accounts);
    void __OnSelected(int row);
    void __OnBtnDelete();
    void __OnBtnDefault();
    void __SetPos(bool up);
    void __OnCtxPosChanged();

    CSimpleListBoxWrapper m_listBox;
    TableViewSelectModelWrapper m_rows;
    AMNS::CDiaplayModel m_model{&m_listBox};
    CButton m_new, m_delete, m_default, m_up, m_down;
    CTypedNotifyWrapper m_listChanged, m_orderChanged;
};

void CAccountManagerView::Attach(ZQ::UI::IUIObject* page) {
    m_listBox.Attach(page->FindChild("account_list_panel"));
    m_listBox.SetCallback([this](int row) { __OnSelected(row); });
    m_rows.DoInit(page->FindChild("account_list_panel"));
    m_rows.SetListItemDbClick(
        [this](auto) { IUserInfoSettingFormAction::ShowSetting(m_model.GetSelectedData()); });
    m_new.Attach(page->FindChild("btn_new"), ILoginFormAction::LoginNewAccount);
    m_delete.Attach(page->FindChild("btn_delete"), [this] { __OnBtnDelete(); });
    m_default.Attach(page->FindChild("btn_default"), [this] { __OnBtnDefault(); });
    m_up.Attach(page->FindChild("btn_up"), [this] { __SetPos(true); });
    m_down.Attach(page->FindChild("btn_down"), [this] { __SetPos(false); });
    const auto hub = G::GlobalNotificationManager();
    m_listChanged = hub->onContextListChanged.Add([this] { __OnCtxPosChanged(); });
    m_orderChanged = hub->onContextOrderChanged.Add([this] { __OnCtxPosChanged(); });
    // At the start, accounts are listed a moment before their databases are open. The list's signal follows.
    const auto manager = G::ContextManager();
    __BindingData(manager->GetCurrentContext() ? manager->GetList() : std::vector<context_t>());
}

void CAccountManagerView::__BindingData(const std::vector<context_t>& accounts) {
    m_model.Reconcile(accounts);
    for (CButton* button : {&m_delete, &m_default, &m_up, &m_down})
        button->SetEnabled(false);
}

void CAccountManagerView::__OnSelected(int row) {
    const auto& items = m_model.GetItems();
    m_delete.SetEnabled(true);
    m_up.SetEnabled(row > 0);
    m_down.SetEnabled(row < std::ssize(items) - 1);
    m_default.SetEnabled(!items.at(row).data->IsDefault());
}

void CAccountManagerView::__OnBtnDelete() {
    const context_t context = m_model.GetSelectedData();
    if (!context)
        return;
    const std::wstring question =
        AnyFormatString(LangUtils::GetMText("Are you sure to delete the account %1%"),
                        CCodecConvertHelper::Utf8ToUnicode(m_model.GetKeyFromData(context)));
    if (!Confirm(question + WhatIsNowhereElse(context)))
        return;
    m_model.DeleteSelectedItem();
    G::ContextManager()->Delete(context);
}

void CAccountManagerView::__OnBtnDefault() {
    if (const context_t context = m_model.GetSelectedData(); context && !context->IsDefault())
        LoopNS::CDbLoop::GetInstance()->Check().Post([context] { G::ContextManager()->SetDefault(context); });
}

void CAccountManagerView::__SetPos(bool up) {
    if (const context_t context = m_model.GetSelectedData())
        LoopNS::CDbLoop::GetInstance()->Check().Post(
            [context, up] { G::ContextManager()->SetPos(context, up); });
}

void CAccountManagerView::__OnCtxPosChanged() {
    const context_t selected = m_model.GetSelectedData();
    m_model.ClearSelect();
    __BindingData(G::ContextManager()->GetList());
    m_model.SelectItem(selected);
}

} // namespace

boost::shared_ptr<IAccountSettingPanelAction> IAccountSettingPanelAction::CreateNew(ZQ::UI::IUIObject* page) {
    const auto view = boost::make_shared<CAccountManagerView>();
    view->Attach(page);
    return view;
}

} // namespace Varnu::UI
