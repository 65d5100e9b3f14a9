/*
 * Asks for a folder's name in a window and passes it on, for a new folder or for one that gets
 * another name. Both forms go the same way: the confirmed name reaches _OnConfirmed, which lays a
 * tips window over the form and hands the request to EMailLogic. The answer comes back as a
 * notification of the account's UI hub, not as a return value, and ends the waiting. Creating
 * hears of failures too and shows them, while renaming hears just of the changed folder.
 */
#include "Postwerk/email/ui/folder/EMailFolderAction.h"

#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/sync/connection/EMailLogic.h"
#include "Postwerk/helper/NameForm.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <boost/algorithm/string/trim.hpp>

#include <optional>

namespace Varnu::PluginNS {
namespace {

using context_ptr = boost::shared_ptr<CEMailContext>;

// Lies over its window while the server is asked.
class CFolderTipsForm : public UI::CBaseAppXmlFormT<CFolderTipsForm> {
public:
    CFolderTipsForm(const context_ptr& context, bool escapeCloses)
        : CBaseAppXmlFormT("email/email_folder_create_tips.xml", context)
        , m_escapeCloses(escapeCloses) {}

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        // Without m_escapeCloses the second operand isn't evaluated, so the key doesn't reach
        // _CloseOnEscape and is left unhandled.
        handled = m_escapeCloses && _CloseOnEscape(info);
    }

private:
    const bool m_escapeCloses;
};

// Waits for the server's answer once the name is confirmed.
class CFolderNameForm : public UI::CNameForm {
public:
    using CNameForm::CNameForm;

protected:
    // Has to run before the request is sent: an answer that came at once would otherwise find
    // nothing in m_tips, and the tips would stay up after it. ShowModal must return while the tips
    // are still open, as the callers send the request after this.
    void _BeginWaiting(const char* textId, bool escapeCloses) {
        const auto tips = boost::make_shared<CFolderTipsForm>(GetContext(), escapeCloses);
        tips->BuildUI();
        tips->TopMost();
        tips->FindControl("msg")->SetText(LangUtils::GetMText(textId));
        tips->ShowModal(this);
        m_tips = tips;
    }

    // Who has gone on in another window stays there. False then.
    bool _EndWaiting() {
        const auto tips = m_tips.lock();
        // Asked before the tips are closed, since closing them may hand the foreground to another
        // window. Both windows count, as the tips lie in front of the form while it waits.
        const bool isInFront = IsForegroundWindow() || (tips && tips->IsForegroundWindow());
        if (tips)
            tips->Close();
        if (isInFront)
            SetForegroundWindow();
        return isInFront;
    }

    // The callbacks capture the form, so the subscription is kept in it and must not outlive it.
    UI::CTypedNotifyWrapper m_answered;

private:
    // Weak, so the form doesn't keep alive a tips window that was closed with Escape.
    boost::weak_ptr<CFolderTipsForm> m_tips;
};

class CEMailFolderEditor : public CFolderNameForm {
public:
    explicit CEMailFolderEditor(const context_ptr& context)
        : CFolderNameForm("email/email_folder_create.xml", context) {
        m_answered = context->UINotifyManager()->onEMailFolderCreated.Add(
            [this](const std::string& name, const auto& result) { __OnCreateFolderCallback(name, *result); });
    }

private:
    void _OnConfirmed(const std::wstring& typed) override {
        // Set before the request, as the callback knows its own answer by this name.
        m_pending = CCodecConvertHelper::UnicodeToUtf8(typed);
        // An empty name is sent as well, but without tips. _EndWaiting then has none to close.
        if (!typed.empty())
            _BeginWaiting("Create Folder", false);
        GetContext()->AppRes()->EMailLogic()->CreateEMailFolder(*m_pending);
    }

    void __OnCreateFolderCallback(const std::string& name, IEMailErrorInfoWrapper& result) {
        // The hub also tells of folders created elsewhere. While "Bills" is awaited, an answer
        // about "Trips" is passed over. Before the first confirmation m_pending holds nothing and
        // equals no name, not even an empty one.
        if (name != m_pending)
            return;
        const bool isHere = _EndWaiting();
        // After a failure the form stays open, so the name can be changed and confirmed again.
        if (result.IsSuccess())
            return Close();
        const std::wstring reason = CCodecConvertHelper::Utf8ToUnicode(result.GetErrorInfo());
        // The reason goes on a line of its own, and there is no line break when none was given.
        const std::wstring text =
            LangUtils::GetMText("Create Folder Failed.") + (reason.empty() ? reason : L"\n" + reason);
        isHere ? UI::IMessageBoxAction::ShowMessage(text) : CAppActions::Table().showError(text);
    }

    std::optional<std::string> m_pending;
};

class CFolderNameEditForm : public CFolderNameForm {
public:
    CFolderNameEditForm(const context_ptr& context, int folderId, const std::wstring& name)
        : CFolderNameForm("email/email_folder_rename_form.xml", context)
        , m_folderId(folderId)
        , m_oldName(name) {
        // A failure is shown by whoever renames.
        m_answered = context->UINotifyManager()->onFolderChanged.Add([this](int id, ChangeItemTypeEnum) {
            // A change of this folder ends the form whichever kind it is, even if no name has been
            // confirmed here.
            if (id != m_folderId)
                return;
            _EndWaiting();
            Close();
        });
    }

private:
    void _OnConfirmed(const std::wstring& typed) override {
        const std::wstring name = boost::trim_copy(typed);
        // Compared after trimming: "Bills" typed with a blank at its end closes the form and sends
        // nothing, if the folder is called "Bills".
        if (name == m_oldName)
            return Close();
        const auto services = GetContext()->AppRes();
        // Looked up now and not when the form opened, as the folder may have gone since. In that
        // case, as with a name of nothing but blanks, nothing is sent and the form stays open.
        const auto folder = services->EMailFolderManager()->GetFolderByRecordId(m_folderId);
        if (name.empty() || !folder)
            return;
        // Escape may close these tips: no failure reaches this form, so nothing else would take
        // them away after one.
        _BeginWaiting("Now Renameing Folder...", true);
        services->EMailLogic()->RenameFolder(folder, CCodecConvertHelper::UnicodeToUtf8(name));
    }

    const int m_folderId;
    const std::wstring m_oldName;
};

} // namespace

void EMailFolderAction::CreateNewFolder(const context_ptr& context) {
    // Nothing here holds the form once Open has returned, so its lifetime rests with the open
    // window.
    boost::make_shared<CEMailFolderEditor>(context)->Open("folder_name", L"");
}

void EMailFolderAction::EditFolderName(const context_ptr& context, int folderId,
                                       const std::string& currentName) {
    const std::wstring name = CCodecConvertHelper::Utf8ToUnicode(currentName);
    boost::make_shared<CFolderNameEditForm>(context, folderId, name)->Open("rename", name);
}

} // namespace Varnu::PluginNS
