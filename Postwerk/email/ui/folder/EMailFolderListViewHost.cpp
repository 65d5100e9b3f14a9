/*
 * Fills the left bar's folder list and turns a choice in it into a switch of the mail view. The
 * rows come from the account's folder manager through m_section, which the table reads as its
 * adapter. A choice by the person goes to the section manager, while a switch made elsewhere
 * arrives as onEmailFolderSwitch and just moves the selection. A change of context folds the list,
 * refills it and moves the subscription to the new account.
 */
#include "Postwerk/email/ui/folder/EMailFolderListViewHost.h"

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/ui/folder/EMailFolderTableSection.h"
#include "Postwerk/email/ui/list/RowText.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/main/EMailUIFormSectionManager.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <utility>

namespace Varnu::UI {

using ZQ::UI::index_path_t;

namespace {

class CEMailFolderListViewHostImpl : public CEMailFolderListViewHost {
public:
    explicit CEMailFolderListViewHostImpl(PluginNS::IEMailUIFormSectionManager& sectionManager)
        : m_sectionManager(sectionManager) {}
    // The table is given a bare pointer to m_section, which is destroyed before the table, being
    // declared after it. Taking the adapter away first keeps the table from reaching a dead one.
    ~CEMailFolderListViewHostImpl() override { m_table.SetAdapter(nullptr); }

    void AttachUI(ZQ::UI::IUIObject* host) override;
    // A visibility of 1 folds the list, and another value unfolds it.
    void ShowListView() override { m_panel.SetVisible(m_panel.GetVisible() != 1); }
    void ClearSelection() override { m_table.SelectIndexList({}); }

private:
    void _OnContextChanged() override;
    void __RefreshListView();
    void __ShowNameOfSelected();
    void __OnFolderItemSelectedChanged(ZQ::UI::index_path_t path);

    PluginNS::IEMailUIFormSectionManager& m_sectionManager;
    CPanelView m_panel;
    CTableViewWrapper m_table;
    EMailFolderTableSection m_section;
    bool m_hasComeBack = false; // by this click, to where the person was reading
    CTypedNotifyWrapper m_foldersChanged, m_folderSwitched;
};

void CEMailFolderListViewHostImpl::AttachUI(ZQ::UI::IUIObject* host) {
    m_panel.Attach(host ? host->FindChild("email_folder_listview_part") : nullptr);
    // Looked up within the panel, so the panel has to be attached first.
    m_table.Attach(m_panel.FindControl("folder_listbox"));
    m_table.SetAdapter(&m_section);
    m_table.EnableMultiSelect(false);
    // Goes by the row that was clicked, not by the selection, so the menu may be for a folder that
    // isn't open.
    m_table.SetListItemRightClick([this](index_path_t path) {
        if (const auto folder = m_section.GetItemInfo(path))
            PluginNS::CEMailMenuUtils::PopupEMailFolderMenu(GetContext(), folder->GetRecordId());
    });
    // Counts on the selection listener having run first for the same click. If that click brought
    // the mails back from another view, the flag is used up and the list stays where it was;
    // otherwise the click goes to the top.
    m_table.SetListItemClick([this](index_path_t) {
        if (!std::exchange(m_hasComeBack, false))
            CMainUISwitchMonitor::GoToTopOfMails();
    });
    m_table.AddSelectListener([this](const std::vector<index_path_t>& paths, bool byUser) {
        // Selections made by code, such as SelectItem below, must not open the folder once more:
        // the switch they follow has already taken place.
        if (byUser && !paths.empty())
            __OnFolderItemSelectedChanged(paths.front());
    });
    // The list also comes back to a folder by itself, at the end of a search.
    m_folderSwitched = G::GlobalNotificationManager()->onEmailFolderSwitch.Add([this](int, int folderId) {
        // Ends by itself, as GetItemInfo gives null after the last row. With three folders, rows 0
        // to 2 are compared and row 3 ends the loop. A folder that isn't listed leaves the
        // selection alone.
        for (index_path_t path{0, 0}; const auto folder = m_section.GetItemInfo(path); ++path.row)
            if (folder->GetRecordId() == folderId)
                m_table.SelectItem(path);
    });
}

void CEMailFolderListViewHostImpl::_OnContextChanged() {
    m_panel.SetVisible(0);
    m_table.ResetAll();
    // Dropped before the refill, so the former account can no longer change the list.
    m_foldersChanged = {};
    // Runs without a context too, which empties the list. Returning earlier would leave the former
    // account's folders in it.
    __RefreshListView();
    if (!GetContext())
        return;
    m_foldersChanged =
        GetContext()->UINotifyManager()->onEMailFolderDbChanged.Add([this](const auto& change) {
            // One may stay stored only as a part of the names of others, or become a folder again.
            const auto shown = GetContext()->AppRes()->EMailFolderManager()->GetNormalFolderList();
            // The count catches what the two sets don't tell: with five rows, a folder that has
            // become a mere part of other names leaves four to show, and the rows are rebuilt. For
            // a changed name or unread count the rows stay, as the cells follow those themselves.
            if (!change->createSet.empty() || !change->deleteSet.empty() ||
                std::ssize(shown) != m_section.GetRowCount(0))
                __RefreshListView();
            __ShowNameOfSelected(); // it may be new
        });
}

void CEMailFolderListViewHostImpl::__RefreshListView() {
    // The table reads its rows through m_section, so the new folders have to be in place before it
    // is told.
    m_section.SetFolders(GetContext() ? GetContext()->AppRes()->EMailFolderManager()->GetNormalFolderList()
                                      : PluginNS::email_folder_list_t());
    m_table.NotifyDataSetChanged();
}

void CEMailFolderListViewHostImpl::__ShowNameOfSelected() {
    index_path_t path;
    // With nothing selected, or a path that is no longer a row, the caption is left as it is.
    if (const auto folder = m_table.GetSelectedIndex(&path) ? m_section.GetItemInfo(path) : nullptr)
        G::GlobalNotificationManager()->onCaptionChanged.Fire(
            PluginNS::RowText::OneLine(folder->GetFolderName()));
}

void CEMailFolderListViewHostImpl::__OnFolderItemSelectedChanged(index_path_t path) {
    const auto folder = m_section.GetItemInfo(path);
    if (!folder)
        return;
    __ShowNameOfSelected();
    // Read before Show, which brings the mails up and would change the answer. The click handler
    // uses it.
    m_hasComeBack = !CMainUISwitchMonitor::IsShowEmail();
    CMainUISwitchMonitor::Show(view_user_folder);
    m_sectionManager.SetEMailListViewForFolderId(folder->GetRecordId());
    // Comes last, as switching the view may take the focus from the list.
    m_table.SetFocus();
}

} // namespace

boost::shared_ptr<CEMailFolderListViewHost>
CreateEMailFolderListViewHost(PluginNS::IEMailUIFormSectionManager& sectionManager) {
    return boost::make_shared<CEMailFolderListViewHostImpl>(sectionManager);
}

} // namespace Varnu::UI
