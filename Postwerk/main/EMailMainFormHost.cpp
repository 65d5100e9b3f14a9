/*
 * Runs the upper entries of the left bar. A table ties each system folder to its control and
 * caption, and a click goes from there to the section manager, which fills the mail list; the
 * starred, unread and draft entries take their own ways. DoInit binds the buttons once, then each
 * new account decides which entries are visible and opens the inbox. The checked entry is also
 * state: a late answer asks for it, to learn whether its view is still the chosen one.
 */
#include "Postwerk/main/EMailMainFormHost.h"

#include "DllUIWrapper/controls/RadioBoxView.h"
#include "DllUIWrapper/controls/RadioGroupWrapper.h"
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/sync/EMailAllNewEMail.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"
#include "Postwerk/email/ui/list/EMailDataSources.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/email/ui/outbox/EMailSentListView.h"
#include "Postwerk/main/EMailSearch.h"
#include "Postwerk/main/EMailUIFormSectionManager.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <algorithm>
#include <deque>

namespace Varnu::PluginNS {
namespace {

// How long the receive button stays disabled after a click, as StartDelayPost takes it.
constexpr int kReceivePause = 3000;

// Ties a folder type to the control's name in the layout, the id of the caption text, and whether
// the entry disappears when the account has no such folder.
struct entry_t {
    int type;
    const char* control;
    const char* caption;
    bool hidesWithoutFolder;
};

// Every type given to __ShowSystemFolder needs a row here, as the lookup there has no fallback.
constexpr entry_t kSystemFolders[] = {
    {folder_inbox, "email_tab", "Inbox_menu", false},  {folder_sent, "sent", "Sent_menu", true},
    {folder_allmail, "allmail", "Archive_menu", true}, {folder_trash, "delete", "Delete_menu", false},
    {folder_junk, "junk", "Junk_menu", true},
};

void Switch(const char* captionId, UI::main_view_t view) {
    G::GlobalNotificationManager()->onCaptionChanged.Fire(LangUtils::GetMText(captionId));
    UI::CMainUISwitchMonitor::Show(view);
}

class CEMailMainFormHost : public IEMailBoxMainFormHost {
public:
    explicit CEMailMainFormHost(IEMailUIFormSectionManager& sectionManager)
        : m_sectionManager(sectionManager) {}

    void DoInit() override;
    bool CheckStarBoxSelected() const override { return __IsChosen("star"); }
    bool CheckDraftBoxSelected() const override { return __IsChosen("draft"); }
    void SwitchToStarFolder() override;
    void SwitchToInbox() override;

private:
    void _OnContextChanged() override;
    UI::CButton& __Bind(const char* name, const UI::CBaseControl::Callback& onClick);
    bool __IsChosen(const char* name) const;
    int __GetFolderId(int type) const;
    void __ShowSystemFolder(int type);
    void __PopupFolderMenu(int type);
    void __ShowUnread();
    void __ShowDrafts();
    void __ReceiveAll();
    void __CheckUI();

    // A reference that the click handlers use, so the section manager has to outlive this object.
    IEMailUIFormSectionManager& m_sectionManager;
    UI::CPanelView m_root;
    UI::CRadioGroupWrapper m_entries;
    UI::CButton m_receive;
    // A deque, because __Bind hands out references to its elements: appending leaves those valid,
    // whereas a vector could move buttons that are already attached.
    std::deque<UI::CButton> m_buttons;
    boost::shared_ptr<IEMailSentListViewAction> m_drafts; // made when it is first shown
    CDelayPostProxy m_receivePause;
    // Guards the callback given to the folder search, which captures this and may be answered
    // late.
    CLifeToken m_life;
    UI::CTypedNotifyWrapper m_foldersChanged;
};

void CEMailMainFormHost::DoInit() {
    // Comes first, since the lookups below go through m_root.
    m_root.Attach(m_sectionManager.GetEMailRootUI());
    m_entries.Attach(m_root.FindControl("left_menu_group"));
    m_receive.Attach(m_root.FindControl("tab_collect"), [this] { __ReceiveAll(); });
    m_receivePause.SetCallback([this] { m_receive.SetEnabled(true); });

    __Bind("email_new", [this] { IEMailEditorAction::CreateNewEditor(GetContext()); });
    __Bind("email_badge", [this] { __ShowUnread(); });
    __Bind("star", [this] { SwitchToStarFolder(); });
    __Bind("draft", [this] { __ShowDrafts(); }).SetRClick([this] {
        CEMailMenuUtils::PopupDraftFolderRightMenu(GetContext());
    });
    // Both clicks of a row carry its type: for "sent", the left one opens folder_sent and the
    // right one its menu.
    for (const entry_t& entry : kSystemFolders)
        __Bind(entry.control, [this, type = entry.type] {
            __ShowSystemFolder(type);
        }).SetRClick([this, type = entry.type] { __PopupFolderMenu(type); });
    // There is no account yet, so each folder id is 0 and the sent, archive and junk entries begin
    // hidden.
    __CheckUI();
}

// Keeps the button in m_buttons, as a local one would end with this call, and returns it so that
// the caller can add a right click in the same expression.
UI::CButton& CEMailMainFormHost::__Bind(const char* name, const UI::CBaseControl::Callback& onClick) {
    UI::CButton& button = m_buttons.emplace_back();
    button.Attach(m_root.FindControl(name), onClick);
    return button;
}

void CEMailMainFormHost::_OnContextChanged() {
    __CheckUI();
    if (m_drafts)
        GuardedCall([this] { m_drafts->SetContext(GetContext()); }); // its table may be damaged
    m_foldersChanged = {};
    if (!GetContext())
        return;
    // By now __CheckUI has set the entries for the new account, and the drafts list, if there is
    // one, has been given it.
    SwitchToInbox();
    m_foldersChanged =
        GetContext()->UINotifyManager()->onEMailSystemFolderChanged.Add([this] { __CheckUI(); });
}

// Rows without the flag yield a null control and are passed over, so inbox and trash stay visible.
// For the others, the parent is hidden and not just the control, so that what stands beside it
// goes too.
void CEMailMainFormHost::__CheckUI() {
    for (const entry_t& entry : kSystemFolders)
        if (ZQ::UI::IUIObject* const control =
                entry.hidesWithoutFolder ? m_root.FindControl(entry.control) : nullptr)
            control->GetParent()->SetVisible(__GetFolderId(entry.type) != 0);
}

bool CEMailMainFormHost::__IsChosen(const char* name) const {
    ZQ::UI::IUIObject* const chosen = m_entries.GetCheckedItem();
    // Nothing is checked after __ShowUnread; without the first test, that null would equal a
    // control that isn't found.
    return chosen && chosen == m_root.FindControl(name);
}

// 0 means either no account or no such folder; callers treat both alike.
int CEMailMainFormHost::__GetFolderId(int type) const {
    return GetContext() ? GetContext()->AppRes()->EMailFolderMapping()->GetFolderId(type) : 0;
}

void CEMailMainFormHost::SwitchToInbox() {
    __ShowSystemFolder(folder_inbox);
}

void CEMailMainFormHost::__ShowSystemFolder(int type) {
    // The result isn't compared with the end, because callers pass a type from the table itself or
    // folder_inbox, which has a row.
    const entry_t& entry = *std::ranges::find(kSystemFolders, type, &entry_t::type);
    // Asked before Switch, which brings the mail view up and so would make the answer useless.
    const bool wasShown = UI::CMainUISwitchMonitor::IsShowEmail();
    m_entries.SetCheckedItem(entry.control);
    Switch(entry.caption, UI::view_mail);
    if (type == folder_sent)
        GetContext()->AppRes()->EMailFolderSyncManager()->SyncSentbox();
    // Without a trash folder, what the list showed before must not pass for deleted mail.
    if (type == folder_trash && __GetFolderId(type) == 0)
        m_sectionManager.SetEMailListViewForFolderId(0);
    else
        m_sectionManager.ChangeFolder(type);
    if (wasShown) // else the person comes back to where they were reading
        UI::CMainUISwitchMonitor::GoToTopOfMails();
}

void CEMailMainFormHost::__PopupFolderMenu(int type) {
    CEMailMenuUtils::PopupEMailFolderMenu(GetContext(), __GetFolderId(type));
}

void CEMailMainFormHost::SwitchToStarFolder() {
    m_entries.SetCheckedItem("star");
    Switch("Stared_menu", UI::view_mail);
    m_sectionManager.SetListViewDataSource(CEMailStarredDataSource::CreateNew(GetContext()));
    // The answer may come after the person has moved on. The account captured at the click must
    // still be the present one and the star entry still checked, or else the folder stays null and
    // no note appears.
    const auto note = m_life.Guard(boost::function<void(int)>([this, context = GetContext()](int folderId) {
        const auto folder = context == GetContext() && CheckStarBoxSelected()
                                ? context->AppRes()->EMailFolderManager()->GetFolderByRecordId(folderId)
                                : nullptr;
        if (folder && folder->GetFolderType() != folder_inbox) // which comes by itself
            UI::EMailActionMessagePanel::DisplayMessage(NoteToOpen(*folder, "starred_lacks_folder"));
    }));
    // The starred mails that are known are listed by now; this only adds the note about a folder
    // that still has to be opened.
    GetContext()->AppRes()->EMailFolderSyncManager()->FindUnsearchedFolder(note);
}

void CEMailMainFormHost::__ShowUnread() {
    // The unread view has no entry in the group, so none may stay checked; CheckStarBoxSelected is
    // then false, too.
    m_entries.ClearChecked();
    Switch("Inbox unread", UI::view_mail);
    m_sectionManager.SetListViewDataSource(CreateEMailInboxUnreadDataSource(GetContext()));
}

void CEMailMainFormHost::__ShowDrafts() {
    Switch("Drafts_menu", UI::view_outbox);
    if (m_drafts)
        return;
    // Made with the present account; later ones reach it through _OnContextChanged, so further
    // clicks just switch the view.
    m_drafts = IEMailSentListViewAction::CreateNew(GetContext());
    m_drafts->Attach(m_root.FindControl("email_sent_list"));
}

void CEMailMainFormHost::__ReceiveAll() {
    CEMailAllNewEMail::GetAllNewEMails();
    // Stays disabled until m_receivePause enables it again, so that repeated clicks don't start
    // one round after another.
    m_receive.SetEnabled(false);
    m_receivePause.StartDelayPost(kReceivePause);
}

} // namespace

boost::shared_ptr<IEMailBoxMainFormHost>
CreateEMailBoxMainFormHost(IEMailUIFormSectionManager& sectionManager) {
    return boost::make_shared<CEMailMainFormHost>(sectionManager);
}

} // namespace Varnu::PluginNS
