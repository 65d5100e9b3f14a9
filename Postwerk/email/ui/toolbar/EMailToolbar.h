#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"

namespace Varnu::PluginNS {
class CChosenMails;
class CEMailGroup;
} // namespace Varnu::PluginNS

namespace Varnu::UI {

// The buttons above the reading view, which act on the conversation that it shows. The view holds the toolbar
// and gives it its account. UI thread.
class CEMailToolbar : public CBaseContextObject {
public:
    // `toolbar` holds "tab_delete", "tab_archive", "tab_spam", "tab_reply", "tab_replyAll" and "tab_forward".
    void Attach(ZQ::UI::IUIObject* toolbar);
    // Folder 0: the conversation is shown outside of any folder.
    void SetContextInfo(int folderId, int groupId);
    // Nothing is shown any more.
    void DoEMailFolderSwitch();
    // Its room is kept, so that the page below stays in its place.
    void SetShow(bool show) { m_panel.SetVisible(show ? 1 : 2); }

private:
    void _OnContextChanged() override;
    void __OnEMailSystemFolderChanged();
    bool __CanBeSpam() const;
    boost::shared_ptr<PluginNS::CEMailGroup> __GetGroup() const;
    PluginNS::CChosenMails __GetShownMails() const;
    void __OnDelete();

    CButton m_delete, m_archive, m_spam, m_reply, m_replyAll, m_forward;
    int m_folderId = 0;
    int m_folderType = 0;
    int m_groupId = 0;
    CPanelView m_panel;
    CTypedNotifyWrapper m_foldersChanged;
};

} // namespace Varnu::UI
