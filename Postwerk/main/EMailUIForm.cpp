/*
 * Puts the mail area of the main window together: it owns the parts, hands each of them the
 * account, and as their section manager carries calls from one to another. Attach connects the
 * parts to their controls and has to come before the first account. With each account the parts
 * are served in a fixed order, because the left bar opens the inbox at once. A clicked mail group
 * arrives through the global hub and opens in the reading pane. Deleting means the open mail, or
 * the selected row while none is open.
 */
#include "Postwerk/main/EMailUIForm.h"

#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/calendar/ui/reminder/CalendarAlarmTimerProxy.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/ui/attachment/AttachmentDownloadForm.h"
#include "Postwerk/email/ui/editor/cloud/CloudFilePluginProxy.h"
#include "Postwerk/email/ui/folder/EMailFolderListViewHost.h"
#include "Postwerk/email/ui/list/EMailDataSources.h"
#include "Postwerk/email/ui/list/EMailListView.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/email/ui/reading/EMailRenderView.h"
#include "Postwerk/email/ui/report/EmailReportForm.h"
#include "Postwerk/email/ui/search/EMailSearchUIWrapper.h"
#include "Postwerk/main/AccountLineNotice.h"
#include "Postwerk/main/EMailBadges.h"
#include "Postwerk/main/EMailContactViews.h"
#include "Postwerk/main/EMailMainFormHost.h"
#include "Postwerk/main/EMailPlugin.h"
#include "Postwerk/main/EMailSearch.h"
#include "Postwerk/main/EMailUIFormSectionManager.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/main/NewEMailNotice.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/ToastForm.h"

namespace Varnu::PluginNS {
namespace {

// The wait between the first account's arrival and the moment when the reading pane appears.
constexpr int kReadingViewDelay = 500;
constexpr int kToastTime = 2000;

class CEMailUIForm : public IEMailUIFormAction, public IEMailUIFormSectionManager {
public:
    // CEMailPlugin keeps a bare pointer to this form, which has to be cleared while the members
    // still exist.
    ~CEMailUIForm() override { CEMailPlugin::GetInstance()->Init(nullptr); }

    void Attach(UI::CXmlForm* form) override {
        // Comes first: the lookups below go through m_root, and DoInit of the left bar and Attach
        // of the contact views ask for it through GetEMailRootUI.
        m_root.Attach(form->FindControl("main_ui"));
        m_leftBar->DoInit();
        m_badges.Attach(m_root.GetControl());
        m_list->Attach(m_root.FindControl("email_list"), m_reading);
        m_folderList->AttachUI(m_root.FindControl("email_folder_listview_host"));
        m_contactViews.Attach(*this);
        m_searchField.Attach(form);
        m_actionMessages->Init(m_root.FindControl("list_action_msg"));
        // The list may stand at a row that waits for the server.
        m_lineNotice.Attach(m_root.FindControl("offline_state"), [this] { m_list->Refresh(); });
        __AttachReadingView();
        __AttachButtons();

        const auto hub = G::GlobalNotificationManager();
        m_groupClicked = hub->onEMailGroupClicked.Add([this](int groupId) { __OnRenderEMailGroup(groupId); });
        m_mailArrived = hub->onNewEMailArrived.Add(&NotifyNewEMailComing);
        m_newMailWanted = hub->onAppNeedBringTop.Add([this] { __ShowNewMail(); });
        // Set after the parts are attached, because from here on code outside can call into them.
        CEMailPlugin::GetInstance()->Init(this);
        // Nothing here calls it again; the member keeps it for as long as the form lives.
        m_reminderTimer = UI::ICalendarAlarmTimerProxy::CreateNew();
    }

    void FocusToSearch() override {
        m_search.End(); // the field will no longer say what was searched for
        m_searchField.SetFocus();
    }
    void DeleteMailInForm() override { __Delete(false); }
    void ShiftDeleteMailInForm() override { __Delete(true); }

    ZQ::UI::IUIObject* GetEMailRootUI() override { return m_root.GetControl(); }
    void ChangeFolder(int folderType) override { m_list->SetFolderType(folderType); }
    void SetEMailListViewForFolderId(int folderId) override { m_list->ShowFolder(folderId); }
    void SetListViewDataSource(const boost::shared_ptr<IEMailGroupDataSource>& source) override {
        // Any source other than search results means that the search was left, so its words go
        // from the field. The results themselves, and a null source, leave them there.
        if (source && source->GetType() != CSearchEMailResultDataSource::kType)
            m_searchField.Clear();
        m_list->SetDataSource(source);
    }
    void RefreshFolderBadgeNum() override { m_badges.Refresh(); }
    void ChangeContactGroupId(int groupId) override { m_contactViews.ShowCategory(groupId); }
    void ShowDefaultContactView() override { m_contactViews.ShowEverybody(); }
    void ShowAddrList(const std::unordered_set<int>& addressIds) override {
        m_reading->ShowAddrList(addressIds);
    }
    void ShowDefaultPage() override {
        m_searchField.Clear();
        m_search.EndMarks();
        // The open mail waits behind the address book. When the folder changes, the list closes it.
        const int view = UI::CMainUISwitchMonitor::GetShowingType();
        // In the three views named here the pane is left alone; in others, such as
        // view_contact_list, it goes to its default page.
        if (view != UI::view_mail && view != UI::view_user_folder && view != UI::view_addrbook)
            m_reading->ShowDefaultPage();
        if (!UI::CMainUISwitchMonitor::IsShowEmail()) // the rows stay selected behind the page
            m_reading->SetSelected({});
    }

private:
    // The browser engine holds the window up as it starts, so the pane shows only after the first account's
    // list.
    void __AttachReadingView() {
        m_reading->Attach(m_root.FindControl("email_toolbar"), m_root.FindControl("email_content"), true);
        m_reading->SetVisible(false);
        // Started once, by the first account in _OnContextChanged; until then the pane stays
        // hidden.
        m_showReading.SetCallback([this] { m_reading->SetVisible(true); });
    }

    // The handlers read GetContext() at the click and not now, while there is no account, so they
    // follow each change.
    void __AttachButtons() {
        m_foldersHead.Attach(m_root.FindControl("btn_email_folder"),
                             [this] { m_folderList->ShowListView(); });
        m_foldersHead.SetRClick([this] { CEMailMenuUtils::PopupEMailFolderRightMenu(GetContext()); });
        m_attachments.Attach(m_root.FindControl("btn_download_list"), [this] {
            UI::IAttachmentDownloadFormAction::ShowBigDownloadForm(GetContext());
        });
        m_report.Attach(m_root.FindControl("btn_email_report"),
                        [this] { UI::IEmailReportFormAction::ShowReportForm(GetContext()); });
        m_cloudFiles.Attach(m_root.FindControl("btn_cloudfile_center"), [this] {
            if (GetContext())
                G::CloudFilePluginProxy()->ShowForm(GetContext()->GetFolder());
        });
    }

    void _OnContextChanged() override {
        const auto& context = GetContext();
        m_foldersHead.SetChecked(false);
        // These entries make sense only with an account, and the cloud files also need their
        // plugin.
        m_attachments.SetVisible(context != nullptr);
        m_report.SetVisible(context != nullptr);
        m_cloudFiles.SetVisible(context && G::CloudFilePluginProxy()->GetPlugin());
        // The left bar opens the inbox, so what shows it must have the account by then. Who fails on an
        // account's damaged database must leave none of the others with the former account.
        for (CBaseContextObject* part : std::initializer_list<CBaseContextObject*>{
                 &m_badges, &m_search, m_reading.get(), m_list.get(), m_leftBar.get(), m_folderList.get(),
                 &m_contactViews, &m_searchField, &m_lineNotice})
            GuardedCall([&] { part->SetContext(context); });

        // Dropped before the null test: __LeaveDeletedFolder uses GetContext() unchecked, so it
        // must not be called for the former account once there is none.
        m_foldersChanged = {};
        m_folderCreated = {};
        if (!context)
            return;
        // exchange yields the former value, false for the first account and true from then on, so
        // the delay starts once even if the account goes and another comes.
        if (!std::exchange(m_hadAccount, true))
            m_showReading.StartDelayPost(kReadingViewDelay);
        const auto hub = context->UINotifyManager();
        m_foldersChanged = hub->onEMailFolderDbChanged.Add([this](const auto&) { __LeaveDeletedFolder(); });
        // A failed creation changes nothing, and a checked head means that the folder list is
        // showing. Otherwise the list is opened, so that the new folder can be seen.
        m_folderCreated = hub->onEMailFolderCreated.Add([this](const std::string&, const auto& result) {
            if (!result->IsSuccess() || m_foldersHead.IsChecked())
                return;
            m_foldersHead.SetChecked(true);
            m_folderList->ShowListView();
        });
    }

    // The desktop's message about several mails was clicked on.
    void __ShowNewMail() {
        // The message on the desktop may still be there when the account has gone.
        if (!GetContext())
            return;
        m_leftBar->SwitchToInbox();
        // SwitchToInbox goes to the top only if mail was showing already; whoever clicked on the
        // message wants the newest from any view.
        UI::CMainUISwitchMonitor::GoToTopOfMails();
    }

    // Not while a reply is half-written there, but as soon as anything else has changed in the folders.
    void __LeaveDeletedFolder() {
        // An id of 0 names no folder that could have been deleted. Otherwise the store must have
        // lost the folder, mail must be in front and no reply begun. If one of these fails, the
        // person stays, and the next change in the folders asks again.
        const int folderId = m_list->GetFolderId();
        if (folderId && !GetContext()->AppRes()->EMailFolderManager()->GetFolderByRecordId(folderId) &&
            UI::CMainUISwitchMonitor::IsShowEmail() && !m_reading->HasReply())
            m_leftBar->SwitchToInbox();
    }

    // The mail that was open stays behind the calendar. While none is open, a key means the selected row.
    CMailInSight _GetInSight() const override {
        // Outside of the mail views nothing counts as in sight, so a key can't act on a mail
        // hidden behind another view.
        if (!UI::CMainUISwitchMonitor::IsShowEmail())
            return {};
        const CMailInSight& open = m_reading->GetInSight();
        // The open mail goes before the selected row. With nothing open and group 12 selected, the
        // result holds the account, the list's meant folder and {12}; with neither, it is the
        // empty value of the pane.
        const auto selected = open.IsNothing() ? m_list->GetSelectedGroup() : nullptr;
        return selected ? CMailInSight(GetContext(), m_list->GetMeantFolderId(), {selected->GetGroupId()})
                        : open;
    }

    // The selected row, too, but not one that was opened and is yet to be seen.
    void __Delete(bool forGood) {
        // With no mail open, a row that is selected but not opened is deleted through _GetInSight.
        // If the row was opened and the pane doesn't have its mail yet, the call goes to the pane
        // instead, so that the row isn't deleted before it was seen.
        if (m_reading->GetInSight().IsNothing() && m_list->GetSelectedGroup() && !m_list->IsSelectedOpened())
            _GetInSight().Delete(forGood);
        else
            m_reading->Delete(forGood);
    }

    void __OnRenderEMailGroup(int groupId) {
        // The click comes through the global hub, which doesn't depend on there being an account.
        if (!GetContext())
            return;
        const auto services = GetContext()->AppRes();
        const auto group = services->EMailGroupManager()->GetGroup(groupId);
        // The group may have gone since its row was drawn. The toast then says so, and the pane
        // keeps what it shows.
        if (!group)
            return IToastFormAction::Show(
                AnyFormatString(LangUtils::GetMText("No such email group:%1%"), groupId), kToastTime);
        // Mails whose text is missing are put into the request queue before the pane opens, each
        // with the folder that the list means, so the request is already made when the group is
        // shown.
        for (const auto& mail : group->GetNoTextList())
            services->EMailTextRequestQueue<IEMailTextRequests>()->Push(mail->GetRecordId(),
                                                                        m_list->GetMeantFolderId());
        m_reading->Show(m_list->GetMeantFolderId(), groupId);
    }

    UI::CPanelView m_root;
    const boost::shared_ptr<CEMailListView> m_list = CEMailListView::CreateEMaliGroupListView();
    const boost::shared_ptr<IEMailRenderViewAction> m_reading = CreateEMailRenderView(nullptr);
    const boost::shared_ptr<UI::EMailActionMessagePanel> m_actionMessages =
        UI::CreateEMailActionMessagePanel();
    // Gets *this while the form is still being built, so its constructor may only keep the
    // reference; the setup waits for DoInit.
    const boost::shared_ptr<IEMailBoxMainFormHost> m_leftBar = CreateEMailBoxMainFormHost(*this);
    const boost::shared_ptr<UI::CEMailFolderListViewHost> m_folderList =
        UI::CreateEMailFolderListViewHost(*this);
    CEMailContactViews m_contactViews;
    CEMailBadges m_badges;
    CAccountLineNotice m_lineNotice;
    CEMailSearchUIWrapper m_searchField;
    // Has to stand below m_list and m_searchField: it refers to both, and members are built in the
    // order of declaration and destroyed in reverse.
    CEMailSearch m_search{*m_list, [this](const std::wstring& text) { m_searchField.SetNote(text); }};
    UI::CCheckbox m_foldersHead;
    UI::CButton m_attachments, m_report;
    UI::CButton m_cloudFiles;
    // Never goes back to false, so the pane's delayed start isn't repeated.
    bool m_hadAccount = false;
    CDelayPostProxy m_showReading;
    boost::shared_ptr<UI::ICalendarAlarmTimerProxy> m_reminderTimer;
    // Declared last and so destroyed first, before the parts that their handlers use.
    UI::CTypedNotifyWrapper m_groupClicked, m_mailArrived, m_newMailWanted, m_foldersChanged, m_folderCreated;
};

} // namespace

boost::shared_ptr<IEMailUIFormAction> CreateEMailUIForm() {
    return boost::make_shared<CEMailUIForm>();
}

} // namespace Varnu::PluginNS
