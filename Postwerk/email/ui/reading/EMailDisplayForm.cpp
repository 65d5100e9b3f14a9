/*
 * Shows a conversation or a single mail in its own window, and keeps the open windows in two
 * registries, found by account and id. The form hosts a render view and listens for mails being
 * removed or moved, which can close it. Closing takes two passes: the first attempt is refused
 * while the reply in the page is being saved, and a posted task then closes the window for real.
 * Work that could end the form is posted and holds it weakly, so it lapses if the form has gone.
 */
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"

#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/AccountForms.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/BaseAppXmlForm.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/mail/FindMail.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/ui/reading/EMailRenderView.h"
#include "Postwerk/email/ui/reading/SelectedMailKeys.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "platform/viewkit/HotKeys.h"

namespace Varnu::PluginNS {
namespace {

using context_t = boost::shared_ptr<CEMailContext>;

class CEMailDisplayForm : public UI::CBaseAppXmlFormT<CEMailDisplayForm>, public CSelectedMailKeys {
public:
    explicit CEMailDisplayForm(const context_t& context)
        : CBaseAppXmlFormT("email/email_form.xml", context) {}

    void* QueryInterface(const std::string& name) override {
        // The cast matters: through a void pointer the caller must get the address of the
        // interface's own subobject, which can differ from that of the form.
        return name == "IMainFormHotkeyAction" ? static_cast<IMainFormHotkeyAction*>(this) : nullptr;
    }

    void BuildUI() override {
        CBaseAppXmlFormT::BuildUI();
        m_renderView = CreateEMailRenderView(GetContext());
        // Has to precede Attach, which passes the flag on to the script bridge. The false below
        // keeps folder switches in the main window from emptying this one.
        m_renderView->SetPopForm(true);
        m_renderView->Attach(FindControl("email_toolbar"), FindControl("email_content"), false);
        m_accountInfo.Attach(FindControl("account_info"));
        __SetAccountTitle();
        // This hub serves all accounts, so the handler compares the context id before it changes
        // the title.
        m_nickNameChanged = G::GlobalNotificationManager()->onNickNameChanged.Add([this](int contextId) {
            if (contextId == GetContext()->GetContextId())
                __SetAccountTitle();
        });
        const auto hub = GetContext()->UINotifyManager();
        // Removed mails close the window even over a half-written reply, while moved ones go
        // through CloseWithoutMails, which spares it.
        m_mailsRemoved = hub->onEMailListViewSelectNext.Add([this](const std::vector<int>& mailIds) {
            __OnMailsLeaving(mailIds, &CEMailDisplayForm::__CloseForGood);
        });
        m_mailsMoved = hub->onEMailListViewMoveToFolder.Add([this](const std::vector<int>& mailIds) {
            __OnMailsLeaving(mailIds, &CEMailDisplayForm::CloseWithoutMails);
        });
        if (auto* const content = FindControl("email_content"))
            content->SetFocus();
    }

    void ShowGroup(int groupId, int folderId, const std::vector<int>& highlightIds) {
        if (__BeginGroup(groupId, folderId))
            m_renderView->ShowEx(folderId, groupId, highlightIds);
    }

    void SetFolder(int folderId) { m_renderView->SetFolder(folderId); }

    void ShowSingleEmail(const CEMailInfo& mail) {
        if (!__BeginGroup(mail.GetGroupId(), 0))
            return;
        // Replaces the title that __BeginGroup took from the conversation's first mail with the
        // subject of this one.
        SetWindowsText(mail.GetSubject(), true);
        m_renderView->ShowSingleEmail(mail.GetRecordId());
    }

    // Not under the hands of somebody who types a reply: the next keys would go to another window.
    void CloseWithoutMails() {
        if (!m_renderView->HasReply())
            return __CloseForGood();
        // With a reply in progress, each change of the drafts tries again, until the reply is gone
        // and the window can close. The retry is posted because a direct call could replace
        // m_draftsChanged from within its own handler.
        m_draftsChanged = GetContext()->UINotifyManager()->onEMailDraftBeanDbChanged.Add([this](const auto&) {
            UILoop::Post(BindWeak(weak_from_this(), &CEMailDisplayForm::CloseWithoutMails));
        });
    }

    void Closing(bool& cancel) override {
        // On the first attempt both flags are false, so the close is cancelled and
        // __CloseWithReply is posted. Further attempts during the wait are cancelled as well, but
        // the exchange then returns true and nothing more is posted. Once m_isReplyKept is set,
        // the close goes through.
        cancel = !m_forceClose && !m_isReplyKept;
        if (cancel && !std::exchange(m_isClosing, true))
            UILoop::Post(BindWeak(weak_from_this(), &CEMailDisplayForm::__CloseWithReply));
    }

    void FocusToSearch() override {}
    void DeleteMailInForm() override { m_renderView->Delete(false); }
    void ShiftDeleteMailInForm() override { m_renderView->Delete(true); }

private:
    // Once the person has filed or thrown away all that the window is for, its buttons would do nothing.
    void __OnMailsLeaving(const std::vector<int>& leaving, void (CEMailDisplayForm::*close)()) {
        // Mails that leave while others in sight remain don't close the window.
        if (_GetInSight().IsWithin(leaving))
            UILoop::Post(BindWeak(weak_from_this(), close));
    }

    // Who throws a mail away wants its answer to go from sight, too. The page may yet tell of that.
    void __CloseForGood() {
        // Must be set before Close: that attempt is normally cancelled, and __CloseWithReply reads
        // the flag later to choose the close code.
        m_isWithoutMails = true;
        Close();
    }

    void __CloseWithReply() {
        // The wait handles events, so the window may be gone when it returns; hence the check
        // below. m_isReplyKept is set only afterwards, or a close during the wait would get
        // through too early.
        m_renderView->AwaitReply();
        m_isReplyKept = true;
        if (GetNativeWindow())
            GetNativeWindow()->Close(m_isWithoutMails ? ZQ::Services::kGoneUnasked : 1);
    }

    void __SetAccountTitle() {
        m_accountInfo.SetText(CCodecConvertHelper::Utf8ToUnicode(ReplyUtils::GetSender(*GetContext())));
    }

    // Downloads what is missing. False when there is no such conversation.
    bool __BeginGroup(int groupId, int folderId) {
        const auto services = GetContext()->AppRes();
        const auto group = services ? services->EMailGroupManager()->GetGroup(groupId) : nullptr;
        if (!group)
            return false;
        const auto queue = services->EMailTextRequestQueue<IEMailTextRequests>();
        // Only mails that lack their text are queued; the folder goes along with each request.
        for (const auto& mail : group->GetNoTextList())
            queue->Push(mail->GetRecordId(), folderId);
        const email_list_t mails = group->GetEMailList();
        SetWindowsText(mails.empty() ? L"" : mails.front()->GetSubject(), true);
        return true;
    }

    CMailInSight _GetInSight() const override { return m_renderView->GetInSight(); }

    boost::shared_ptr<IEMailRenderViewAction> m_renderView;
    UI::CTextView m_accountInfo;
    // These go from false to true and are never reset, so a closing that has begun isn't started
    // over.
    bool m_isClosing = false, m_isReplyKept = false, m_isWithoutMails = false;
    UI::CTypedNotifyWrapper m_nickNameChanged, m_mailsRemoved, m_mailsMoved, m_draftsChanged;
};

using forms_t = UI::CAccountFormsT<CEMailDisplayForm>;

// Two registries, because conversation 7 and mail 7 are different things and would collide under
// one key.
forms_t g_EMailDisplayForms, g_singleEMailDisplayForms;

void CloseWithoutMails(forms_t& forms, const context_t& context, int id) {
    // The form is looked up when the task runs, so a window closed in the meantime is simply not
    // found. The reference to the registry stays valid because both registries are globals.
    UILoop::Post([&forms, context, id] {
        if (const auto form = forms.Find(context, id))
            form->CloseWithoutMails();
    });
}

} // namespace

void DisplayEMailInForm(const context_t& context, int groupId, int folderId) {
    DisplayEMailInFormEx(context, groupId, folderId, {});
}

void DisplayEMailInFormEx(const context_t& context, int groupId, int folderId,
                          const std::vector<int>& highlightIds) {
    // An open window gets the new folder here; a new one gets it through ShowGroup.
    if (const auto open = g_EMailDisplayForms.Find(context, groupId))
        open->SetFolder(folderId); // what is deleted there is what the person has just pointed at
    g_EMailDisplayForms.Open(
        context, groupId, [&](CEMailDisplayForm& form) { form.ShowGroup(groupId, folderId, highlightIds); });
}

void DisplaySingleEMailInForm(const context_t& context, int emailId) {
    // An unknown mail opens no window, rather than an empty one.
    if (const auto mail = FindMail(context, emailId))
        g_singleEMailDisplayForms.Open(context, emailId,
                                       [&](CEMailDisplayForm& form) { form.ShowSingleEmail(*mail); });
}

void ClosePopedForm(const context_t& context, int groupId) {
    CloseWithoutMails(g_EMailDisplayForms, context, groupId);
}

void ClosePopedSingleEmailForm(const context_t& context, int emailId) {
    CloseWithoutMails(g_singleEMailDisplayForms, context, emailId);
}

} // namespace Varnu::PluginNS
