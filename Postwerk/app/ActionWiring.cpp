#include "Postwerk/app/Wiring.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/account/ui/ChangePwdForm.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/desktop/VarnuApplication.h"
#include "Postwerk/desktop/traymessage/TrayErrorMessageForm.h"
#include "Postwerk/desktop/traymessage/TrayMessageManager.h"
#include "Postwerk/email/model/address/SmartFilterUtils.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/EMailAllNewEMail.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"
#include "Postwerk/email/ui/editor/address/RecipientBook.h"
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"
#include "Postwerk/notify/AppActions.h"

namespace Varnu {
namespace {

std::optional<mail_summary_t> FindMail(const boost::shared_ptr<CEMailContext>& context, int mailId) {
    const auto services = context->AppRes();
    const auto mail = services ? services->EMailInfoManager()->GetEMail(mailId) : nullptr;
    if (!mail)
        return {};
    return mail_summary_t{CCodecConvertHelper::Utf8ToUnicode(mail->GetHeader()->GetFrom()->GetDisplayName()),
                          mail->GetSubject(), mail->GetGroupId()};
}

} // namespace

static void InstallEditorActions(app_actions_t& actions) {
    using Editor = PluginNS::IEMailEditorAction;
    PluginNS::editor_neighbours_t::Table().book = PluginNS::CreateRecipientBook();
    actions.createNewEditor = Editor::CreateNewEditor;
    actions.replyToEMail = Editor::CreateEditorForEMail;
    actions.forwardEMail = Editor::CreateEditorForEMailForward;
    actions.reEditEMail = Editor::CreateEditorForEMailReEdit;
    actions.showDraft = Editor::ShowEditorForDraft;
    actions.writeToLabel = [](const auto& context, int labelId, const std::string& title) {
        Editor::CreateEditorForLabel(context, nullptr, labelId, title, false);
    };
}

void InstallAppActions() {
    InstallPageActions();
    auto& actions = CAppActions::Table();
    actions.displayEMail = PluginNS::DisplayEMailInForm;
    actions.displaySingleEMail = PluginNS::DisplaySingleEMailInForm;
    InstallEditorActions(actions);
    actions.showError = UI::CTrayErrorMessageForm::ShowMessage;
    actions.afterWaitingWrites = [](const LoopTask& task) {
        auto* const loop = PluginNS::EMailNS::CEMailWriteDatabaseLoop::GetInstance();
        loop->Check();
        loop->SafePost(task);
    };
    actions.askForPassword = [](int contextId, const std::wstring& error, bool receive) {
        UI::IChangePwdFormAction::ShowForm(contextId, error, receive);
    };
    actions.findMail = FindMail;
    actions.classifyAddresses = CSmartFilterUtils::DoFilterFor;
    actions.receiveAllEMail = PluginNS::CEMailAllNewEMail::GetAllNewEMails;
    actions.updateBadgeCount = [](const std::string& account, int count) {
        UI::CVarnuApplication::GetInstance()->UpdateBadgeCount(account, count);
    };
    actions.showSendError = [](const auto& context, const std::wstring& text, const std::string& draftId) {
        G::TrayMessageManager()->ShowSendErrMessage(context, text, UI::icon_error, draftId);
    };
}

} // namespace Varnu
