/*
 * Creates error windows and finds them again through the application's list of windows, as it
 * keeps no list of its own. Plain messages are matched by window title, those about an unsent mail
 * by the draft id in the form. The latter also hold two subscriptions: one closes the window when
 * the draft is gone or sent, the other stops the program from quitting for the first three
 * seconds.
 */
#include "Postwerk/desktop/traymessage/TrayErrorMessageForm.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/ClipboardHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/viewkit/HotKeys.h"

#include <algorithm>

namespace Varnu::UI {

CTrayErrorMessageForm* CTrayErrorMessageForm::__Create(const std::wstring& text) {
    auto* const form = new CTrayErrorMessageForm; // it belongs to its window
    form->BuildUI();
    form->SetMessage(text);
    // ShowMessage recognizes a window that says the same by this title, so it has to be the
    // unchanged text.
    form->SetWindowsText(text, false);
    return form;
}

CTrayErrorMessageForm* CTrayErrorMessageForm::__Show(const std::wstring& text) {
    CTrayErrorMessageForm* const form = __Create(text);
    form->HideCancelBtn();
    form->ShowNoActive(); // it comes while the person types elsewhere
    return form;
}

void CTrayErrorMessageForm::ShowMessage(const std::wstring& text) {
    const auto windows = CDllApplication::GetWindows();
    const auto shown =
        std::ranges::find_if(windows, [&](const auto& window) { return window->GetTitle() == text; });
    if (shown == windows.end())
        __Show(text);
    else
        (*shown)->ShowNoActivate(); // a click has put the main window before it
}

// It may promise that the mail goes by itself, which is so no longer.
void CTrayErrorMessageForm::__CloseFormer(const std::string& draftId) {
    for (const auto& window : CDllApplication::GetWindows()) {
        // The id has to be compared before the casts, as static_cast checks nothing: another kind
        // of window would be taken for this form.
        auto* const form =
            std::string_view(window->GetId()) == "tray_error"
                ? static_cast<CTrayErrorMessageForm*>(static_cast<CXmlForm*>(window->GetOwner()))
                : nullptr;
        // Forms that ShowMessage made have an empty m_draftId, so the id of a real draft leaves
        // them open.
        if (form && form->m_draftId == draftId)
            window->Close(ZQ::Services::kGoneUnasked);
    }
}

void CTrayErrorMessageForm::ShowUnsentMail(const boost::shared_ptr<CEMailContext>& context,
                                           const std::wstring& text, const std::string& draftId) {
    constexpr int kReadingTime = 3000; // milliseconds
    // This has to come before the new form gets the same draft id, or it would close that one too.
    __CloseFormer(draftId);
    CTrayErrorMessageForm* const form = __Show(text);
    form->m_draftId = draftId;
    // Each quit query is cancelled while this subscription lasts. The delayed call below ends it
    // after 3000 ms by assigning an empty wrapper.
    form->m_quitQuestion =
        G::GlobalNotificationManager()->onAppCloseQuery.Add([](bool* cancel) { *cancel = true; });
    // The form holds this subscription, so a shared pointer in the callback would keep the account
    // alive as long as the window is open.
    form->m_draftChanged = context->UINotifyManager()->onEMailDraftBeanDbChanged.Add(
        [form, draftId, account = boost::weak_ptr<CEMailContext>(context)](const auto&) {
            const auto drafts = PluginNS::EMailNS::CEMailDraftManager::Of(account.lock());
            const auto draft = drafts ? drafts->GetExists(draftId) : nullptr;
            // Without a draft manager nothing is known about the draft, so the window stays. With
            // one, a draft that isn't found counts as gone.
            if (drafts && (!draft || draft->GetState() == PluginNS::send_state_sent))
                form->GetNativeWindow()->Close(ZQ::Services::kGoneUnasked);
        });
    form->m_read.Reset(UILoop::DelayPost([form] { form->m_quitQuestion = {}; }, kReadingTime));
}

int CTrayErrorMessageForm::ShowModalMessage(const std::wstring& text, const std::wstring& helpAddress) {
    CTrayErrorMessageForm* const form = __Create(text);
    form->SetHelpUrl(helpAddress);
    form->Show();
    return 0;
}

int CTrayErrorMessageForm::ShowModalMessageEX(const std::wstring& text) {
    CTrayErrorMessageForm* const form = __Create(text);
    form->HideCancelBtn();
    form->HideSysMintBtn();
    form->Show();
    return 0;
}

void CTrayErrorMessageForm::BuildUI() {
    CXmlForm::BuildUI();
    m_caption.Attach(FindControl("caption_tex"));
    m_message.Attach(FindControl("error_msg"));
    m_copy.Attach(FindControl("copy"), [this] { __Copy(); });
    m_solution.Attach(FindControl("solution"));
    m_ok.Attach(FindControl("ok"), [this] { Close(); });
    m_cancel.Attach(FindControl("cancel"), [this] { Close(); });
    m_minimize.Attach(FindControl("sys_min"));
    m_help.Attach(FindControl("tview_help"), [this] { __OpenHelp(); });
}

void CTrayErrorMessageForm::KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) {
    // Assigned for each key, so it becomes false for all but Return and Escape, whatever it was
    // before.
    handled = info.key == ZQ::Types::KeyReturn || info.key == ZQ::Types::KeyEscape;
    if (handled)
        Close();
}

void CTrayErrorMessageForm::__Copy() {
    // An empty message leaves the clipboard as it was.
    if (const std::wstring text = m_message.GetText(); !text.empty())
        ClipboardHelper::SetText(text);
}

void CTrayErrorMessageForm::__OpenHelp() {
    COSCallManager::GetInstance()->OpenUrl(m_helpUrl.empty() ? LangUtils::GetMText("help") : m_helpUrl);
}

} // namespace Varnu::UI
