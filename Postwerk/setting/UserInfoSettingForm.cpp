/*
 * Builds the settings form of an account, with one tab for the basic details and one for the
 * picture, and keeps track of which accounts have it open. ShowSetting finds or builds the form,
 * and BuildUI fills it and selects the first tab. The picture editor is made only when its tab is
 * first chosen. Both buttons and the Return key lead to the same __Save, which takes the picture
 * first and the details last.
 */
#include "Postwerk/setting/UserInfoSettingForm.h"

#include "DllUIWrapper/controls/Controls.h"
#include "Postwerk/avatar/ui/AvatarEditor.h"
#include "Postwerk/avatar/ui/EMailAvatarView.h"
#include "Postwerk/context/AccountForms.h"
#include "Postwerk/context/BaseAppXmlForm.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/setting/BasicInfoPage.h"

namespace Varnu::UI {
namespace {

class CUserInfoSettingForm : public CBaseAppXmlFormT<CUserInfoSettingForm> {
public:
    explicit CUserInfoSettingForm(const boost::shared_ptr<CEMailContext>& context)
        : CBaseAppXmlFormT("setting/user_setting.xml", context) {}

    void BuildUI() override;
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override;

private:
    void __OnTabChanged(const std::string& name);
    void __Save();

    boost::shared_ptr<IAvatarEditorAction> m_avatarEditor; // null until its tab is chosen
    boost::shared_ptr<CBasicInfoPage> m_basicPage;
    CTabPage m_pager;
    CRadioGroupWrapper m_tabs;
    const boost::shared_ptr<IEMailAvatarViewAction> m_avatar = IEMailAvatarViewAction::CreateNew();
    CTextView m_caption;
    CButton m_saveDetails, m_savePicture;
};

void CUserInfoSettingForm::BuildUI() {
    CBaseAppXmlFormT::BuildUI();
    m_pager.Attach(FindControl("pager"));
    m_tabs.Attach(FindControl("tabs"));
    m_tabs.SetCallback([this](ZQ::UI::IUIObject* item) { __OnTabChanged(item->GetName()); });
    m_basicPage = boost::make_shared<CBasicInfoPage>(GetContext(), this);
    m_basicPage->Attach(FindControl("basic_info"));
    m_saveDetails.Attach(FindControl("btn_ok"), [this] { __Save(); });
    // Either button saves both pages, so a change made on the page behind is not lost.
    m_savePicture.Attach(FindControl("avatar_btn_ok"), [this] { __Save(); });
    m_avatar->Attach(FindControl("user_avatar"));
    m_avatar->SetContext(GetContext());
    m_avatar->SetEMail(GetContext()->EMailAccountManager()->GetAccount());
    m_caption.Attach(FindControl("caption_tex"));
    SetWindowsText(m_caption.GetText(), true);
    m_tabs.SetCheckedItem("basic_info_box");
}

void CUserInfoSettingForm::__OnTabChanged(const std::string& name) {
    if (name == "basic_info_box") {
        m_pager.ShowPage("basic_info");
    } else if (name == "avatar_box") {
        // Built once and then kept, so going back and forth between the tabs does not drop a
        // picture choice. The pointer also tells __Save whether there is a choice to save.
        if (!m_avatarEditor)
            m_avatarEditor = IAvatarEditorAction::CreateNew(GetContext(), this, FindControl("avatar"));
        m_pager.ShowPage("avatar");
        m_tabs.GetCheckedItem()->SetFocus(); // it would fall to the other tab
    }
}

void CUserInfoSettingForm::KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) {
    if (info.key == ZQ::Types::KeyEscape) {
        handled = true;
        Close();
    } else if (info.key == ZQ::Types::KeyReturn) {
        handled = true;
        __Save();
    }
    // The base gets every key, also Escape and Return, but for those two it finds handled already
    // true.
    CBaseAppXmlFormT::KeyDown(info, handled);
}

// Both pages. Closing is left to the first one, which may have to ask or to check the servers.
void CUserInfoSettingForm::__Save() {
    // A picture tab that was never opened is passed over. If SaveChoice returns false, the details
    // are not saved either, and as only their page closes the form, it stays open.
    if (!m_avatarEditor || m_avatarEditor->SaveChoice())
        m_basicPage->OnBtnSave();
}

} // namespace

void IUserInfoSettingFormAction::ShowSetting(const boost::shared_ptr<CEMailContext>& context) {
    // One collection for all calls, so a second request for an account finds the form that the
    // first one built.
    static CAccountFormsT<CUserInfoSettingForm> forms;
    // A caller may hold a context that the manager no longer lists, or none at all, as the account
    // panel does before it gets one. No form is opened then.
    if (!context || !G::ContextManager()->GetContext(context->GetContextId()))
        return;
    if (const auto open = forms.Find(context, 0))
        open->BringWindowToTop();
    else
        forms.Build(context, 0)->Show();
}

} // namespace Varnu::UI
