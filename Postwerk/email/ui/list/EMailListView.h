#pragma once

#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "Postwerk/email/ui/list/EMailGroupTableViewSection.h"
#include "Postwerk/email/ui/menu/MailInSight.h"

namespace Varnu::PluginNS {

class IEMailRenderViewAction;

// The conversation list of the main window: which conversations it shows, and what a click on one does.
// Opening one fires onEMailGroupClicked; the reading view beside the list hears at once what has been chosen.
// UI thread.
class CEMailListView : public IGroupTableViewAction, public CBaseContextObject {
public:
    static boost::shared_ptr<CEMailListView> CreateEMaliGroupListView();
    ~CEMailListView() override { m_table.SetAdapter(nullptr); }

    void Attach(ZQ::UI::IUIObject* table, const boost::shared_ptr<IEMailRenderViewAction>& reading);

    // A folder that the account doesn't have yet shows as soon as it is known.
    void SetFolderType(int type);
    void ShowFolder(int folderId); // where the person was reading, if it is the one of before
    void SetFolderId(int folderId);
    int GetFolderId() const { return m_folderId; } // 0 while anything but one folder is shown
    // The one whose mails a command means, which the inbox's unread mail has, too; 0 for all folders.
    int GetMeantFolderId() const { return m_folderId ? m_folderId : m_section.GetFollowedId(); }
    void SetDataSource(const boost::shared_ptr<IEMailGroupDataSource>& source);
    // Back to what was shown before a search.
    void ResetFolder();
    // Both show the loading row; the first also forgets the folder.
    void Clear();
    void ShowLoading();

    boost::shared_ptr<CEMailGroup> GetSelectedGroup() const; // null unless exactly one is selected
    // Whether that one was opened. The reading view may have yet to show it.
    bool IsSelectedOpened() const;
    void SetFocus() { m_table.SetFocus(); }
    void Refresh() override;
    int GetOpenedId() const override { return m_opened; }

private:
    using index_path_t = ZQ::UI::index_path_t;

    void _OnContextChanged() override;
    void __Show(const boost::shared_ptr<IEMailGroupDataSource>& source);
    std::vector<index_path_t> __GetSelection() const;
    boost::shared_ptr<CEMailGroup> __GetOpened() const;
    index_path_t __FindShown() const;          // row -1 when none is shown, or not here
    std::vector<int> __GetSelectedIds() const; // of conversations
    void __TellSelected();
    void __OpenSelected();
    void __OpenNext(index_path_t last);
    void __FollowOpened();
    void __CloseIfGone();
    void __ComeBack();
    void __OnDoubleClick(index_path_t path);
    void __OnRightClick(index_path_t path);
    void __SelectOpened(int menuGroupId);
    void __OnMailsLeaving(const std::vector<int>& mailIds);

    boost::shared_ptr<IEMailRenderViewAction> m_reading;
    UI::CTableViewWrapper m_table;
    CEMailGroupTableViewSection m_section;
    CMailInSight m_selected; // nothing: there aren't several
    int m_awaitedFolderType = 0;
    int m_folderId = 0;
    int m_resetFolderId = 0;
    boost::shared_ptr<IEMailGroupDataSource> m_resetSource; // when that was no folder
    int m_opened = 0, m_justOpened = 0;                     // ids of conversations
    int m_listCount = 0;                                    // of those shown so far
    CDelayPostProxy m_forgetOpened;
    CLifeToken m_life;
    UI::CTypedNotifyWrapper m_foldersChanged, m_mailsRemoved, m_mailsMoved, m_draftsChanged;
};

} // namespace Varnu::PluginNS
