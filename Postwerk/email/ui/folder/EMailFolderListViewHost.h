#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TableViewWrapper.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/email/ui/folder/EMailFolderTableSection.h"

namespace Varnu::PluginNS {
class IEMailUIFormSectionManager;
}

namespace Varnu::UI {

// The person's own folders in the left bar. Choosing one shows it in the conversation list. The list begins
// folded for every account. UI thread.
class CEMailFolderListViewHost : public CBaseContextObject {
public:
    explicit CEMailFolderListViewHost(PluginNS::IEMailUIFormSectionManager& sectionManager)
        : m_sectionManager(sectionManager) {}
    ~CEMailFolderListViewHost() override { m_table.SetAdapter(nullptr); }

    void AttachUI(ZQ::UI::IUIObject* host);
    // Unfolds the list, or folds it.
    void ShowListView() { m_panel.SetVisible(m_panel.GetVisible() != 1); }
    void ClearSelection() { m_table.SelectIndexList({}); }

private:
    void _OnContextChanged() override;
    void __RefreshListView();
    void __ShowNameOfSelected();
    void __OnFolderItemSelectedChanged(ZQ::UI::index_path_t path);

    PluginNS::IEMailUIFormSectionManager& m_sectionManager;
    CPanelView m_panel;
    CTableViewWrapper m_table;
    EMailFolderTableSection m_section;
    CDelayPostProxy m_refocus;
    CTypedNotifyWrapper m_foldersChanged, m_folderSwitched;
};

} // namespace Varnu::UI
