/*
 * Fills the table of app actions, so that other code reaches the editor, the reading window and
 * the error messages through the table. InstallAppActions has the page actions installed first,
 * then sets its own entries one after another. Some entries are the functions themselves; the
 * lambdas adapt the arguments or fetch an instance when they are called.
 */
#include "Postwerk/app/Wiring.h"

#include "Postwerk/account/ui/ChangePwdForm.h"
#include "Postwerk/desktop/VarnuApplication.h"
#include "Postwerk/desktop/traymessage/TrayErrorMessageForm.h"
#include "Postwerk/desktop/traymessage/TrayMessageManager.h"
#include "Postwerk/email/model/address/SmartFilterUtils.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"
#include "Postwerk/notify/AppActions.h"

namespace Varnu {

static void InstallEditorActions(app_actions_t& actions) {
    using Editor = PluginNS::IEMailEditorAction;
    actions.replyToEMail = Editor::CreateEditorForEMail;
    actions.forwardEMail = Editor::CreateEditorForEMailForward;
    actions.reEditEMail = Editor::CreateEditorForEMailReEdit;
    actions.showDraft = Editor::ShowEditorForDraft;
    actions.isDraftOpen = Editor::IsDraftOpen;
    // Supplies the two arguments that callers of the table do not give, nullptr and false.
    actions.writeToLabel = [](const auto& context, int labelId, const std::string& title) {
        Editor::CreateEditorForLabel(context, nullptr, labelId, title, false);
    };
}

void InstallAppActions() {
    InstallPageActions();
    auto& actions = CAppActions::Table();
    actions.displaySingleEMail = PluginNS::DisplaySingleEMailInForm;
    InstallEditorActions(actions);
    actions.showError = UI::CTrayErrorMessageForm::ShowMessage;
    // The task goes to the loop that does the writes, so it takes its turn behind those already
    // waiting there.
    actions.afterWaitingWrites = [](const LoopTask& task) {
        auto* const loop = PluginNS::EMailNS::CEMailWriteDatabaseLoop::GetInstance();
        loop->Check();
        loop->SafePost(task);
    };
    actions.askForPassword = [](int contextId, const std::wstring& error, bool receive) {
        UI::IChangePwdFormAction::ShowForm(contextId, error, receive);
    };
    actions.classifyAddresses = CSmartFilterUtils::DoFilterFor;
    // The application is looked up at the time of the call; RunApp fills this table before it
    // initialises the application.
    actions.updateBadgeCount = [](const std::string& account, int count) {
        UI::CVarnuApplication::GetInstance()->UpdateBadgeCount(account, count);
    };
    actions.showSendError = [](const auto& context, const std::wstring& text, const std::string& draftId) {
        G::TrayMessageManager()->ShowSendErrMessage(context, text, UI::icon_error, draftId);
        UI::CTrayErrorMessageForm::ShowUnsentMail(context, text,
                                                  draftId); // the desktop's message may go unseen
    };
}

} // namespace Varnu
