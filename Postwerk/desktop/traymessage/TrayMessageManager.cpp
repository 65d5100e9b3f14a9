/*
 * Turns mail events into desktop notifications. The methods that show something get a message from
 * CreateMessage, which may be empty, then add icon, sound, id or callback, and show it last. For
 * new mail the callback object keeps the account and the mail ids, so that a later click can open
 * the one mail or bring the program to the front. The manager is a singleton without data of its
 * own, reached through G::TrayMessageManager.
 */
#include "Postwerk/desktop/traymessage/TrayMessageManager.h"

#include "DllUIWrapper/dlg/UserNotificationDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/SingletonSupport.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/config/AppSettingManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/FindMail.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/ui/list/RowText.h"
#include "Postwerk/email/ui/reading/EMailDisplayForm.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu::UI {
namespace {

const char* IconResource(icon_mask_t icon) {
    // The place in the table is the value of the enum, which starts at 1, so place 0 is a filler:
    // icon_error is 4 and finds the fifth entry. A new icon needs its name at the matching place.
    static constexpr const char* names[] = {"",           "icon_tips",        "icon_warning", "icon_question",
                                            "icon_error", "icon_sucessfully", "icon_receive"};
    // Values outside 1 to 6 give an empty name instead of a read outside the table.
    return icon >= icon_tips && icon <= icon_receive ? names[icon] : "";
}

// Empty where the desktop takes no messages.
boost::shared_ptr<Dlg::UserNotificationDialog> CreateMessage(const std::wstring& text,
                                                             const std::wstring& subtitle) {
    const auto message = Dlg::CreateUserNotification();
    if (message) {
        message->SetText(text);
        message->SetTitle(L"Zorvan", subtitle);
    }
    return message;
}

// Keeps the account as long as the desktop keeps the notification.
class NewEmailNotificationCallBack
    : public CBaseMiniComImplT<NewEmailNotificationCallBack, ZQ::Services::INativeUserNotificationCallback> {
public:
    NewEmailNotificationCallBack(ITrayMessageManager::context_ptr context, const std::vector<int>& mailIds)
        : m_context(std::move(context))
        , m_mailIds(mailIds) {}

    void OnActivateNotification(void*) override {
        // An empty list, or a single mail that FindMail doesn't find, leaves the click without
        // effect.
        if (m_mailIds.size() > 1)
            __ShowAccount();
        else if (m_mailIds.size() == 1)
            if (const auto mail = PluginNS::FindMail(m_context, m_mailIds.front()))
                PluginNS::DisplayEMailInForm(m_context, mail->GetGroupId(), __FolderOf(*mail));
    }
    void OnActionButton(void*) override {}

private:
    // The main window may show another one by then, in which there is no new mail.
    void __ShowAccount() const {
        // This object can hold the account longer than the context manager lists it, so it is made
        // current only if its id is still found. The program comes to the front either way.
        if (G::ContextManager()->GetContext(m_context->GetContextId()))
            G::ContextManager()->SetCurrentContext(m_context);
        G::GlobalNotificationManager()->onAppNeedBringTop.Fire();
    }

    // Who deletes a new mail doesn't mean those of its conversation that were filed long ago.
    int __FolderOf(PluginNS::CEMailInfo& mail) const {
        const int inboxId = m_context->AppRes()->EMailFolderMapping()->GetFolderId(PluginNS::folder_inbox);
        // A mail without a link to the inbox when the click comes gives 0 instead of a folder id.
        return mail.HasLinkItemFor(inboxId) ? inboxId : 0;
    }

    const ITrayMessageManager::context_ptr m_context;
    // A copy, as the click can come long after the caller's vector is gone.
    const std::vector<int> m_mailIds;
};

constexpr std::size_t kRoomOfSender = 36; // letters, as some desktops show only the first line

// A single mail is described by its sender and subject, any other number by account and count:
// three mails put the nickname in %1% and 3 in %2%. The text is empty when the single mail isn't
// found.
std::wstring NewMailText(const ITrayMessageManager::context_ptr& context, const std::vector<int>& mailIds) {
    if (mailIds.size() == 1) {
        const auto mail = PluginNS::FindMail(context, mailIds.front());
        if (!mail)
            return {};
        // On one line, or others of a stranger's would seem to be the program's.
        const auto sender = mail->GetHeader()->GetFrom();
        return PluginNS::RowText::OneLine(PluginNS::NameWithOrigin(context, sender->GetDisplayName(),
                                                                   sender->GetEMail(), kRoomOfSender)) +
               L": " + PluginNS::RowText::OneLine(mail->GetSubject());
    }
    const auto account = context->EMailAccountManager();
    // Without an account manager the name is empty, and the count is still told.
    const std::wstring name = CCodecConvertHelper::Utf8ToUnicode(account ? account->GetNickName() : "");
    return AnyFormatString(LangUtils::GetMText("%1% , %2% new email received."), name, mailIds.size());
}

class CTrayPopMessageFormManager : public ITrayMessageManager,
                                   public CSingletonSupportT<CTrayPopMessageFormManager> {
public:
    void ShowMessage(const std::wstring& text) override {
        if (const auto message = CreateMessage(text, L""))
            message->Show();
    }

    // The two unnamed numbers have no effect here.
    void ShowMessage(const std::wstring& text, const std::wstring& subtitle, int, icon_mask_t icon,
                     int) override {
        if (const auto message = CreateMessage(text, subtitle)) {
            message->SetIcon(IconResource(icon));
            message->Show();
        }
    }

    void ShowNewEMailMessage(context_ptr context, const std::vector<int>& mailIds) override {
        const auto message =
            CreateMessage(NewMailText(context, mailIds), LangUtils::GetMText("New EMail Received"));
        if (!message)
            return;
        // Set before Show, so that the callback is in place when the notification can first be
        // clicked.
        message->SetCallback(new NewEmailNotificationCallBack(context, mailIds));
        // The setting governs the sound of new mail only; ShowSendErrMessage calls SetSound
        // whatever it says.
        if (ConfigNS::CAppSettingManager::GetInstance()->setting.bSoundNotifyWhenNewEMail)
            message->SetSound(L"");
        message->Show();
    }

    void ShowSendErrMessage(context_ptr, const std::wstring& text, icon_mask_t icon,
                            const std::string& id) override {
        if (const auto message = CreateMessage(text, L"")) {
            message->SetId(id);
            message->SetIcon(IconResource(icon));
            message->SetSound(L"");
            message->Show();
        }
    }

    void ShowProgressMessage(context_ptr, int, const std::string&) override {}
    void ShowICalSendErrMessage(context_ptr, const std::wstring&, icon_mask_t, const std::string&) override {}
};

} // namespace
} // namespace Varnu::UI

// The class itself is hidden in the unnamed namespace, so this is the way to reach it. The
// singleton keeps the object, and callers must not delete it.
Varnu::UI::ITrayMessageManager* G::TrayMessageManager() {
    return Varnu::UI::CTrayPopMessageFormManager::GetInstance();
}
