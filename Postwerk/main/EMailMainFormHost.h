#pragma once

#include "DllUIWrapper/controls/RadioBoxView.h"
#include "DllUIWrapper/controls/RadioGroupWrapper.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"

#include <deque>

namespace Varnu::PluginNS {

class IEMailSentListViewAction;
class IEMailUIFormSectionManager;

// The upper part of the left bar: new mail, receiving, and the entries of the system folders. Every account
// begins in its inbox. UI thread.
class CEMailMainFormHost : public CBaseContextObject {
public:
    explicit CEMailMainFormHost(IEMailUIFormSectionManager& sectionManager)
        : m_sectionManager(sectionManager) {}

    void DoInit();
    bool CheckStarBoxSelected() const { return __IsChosen("star"); }
    bool CheckDraftBoxSelected() const { return __IsChosen("draft"); }
    void SwitchToStarFolder();
    void SwitchToInbox();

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

    IEMailUIFormSectionManager& m_sectionManager;
    UI::CPanelView m_root;
    UI::CRadioGroupWrapper m_entries;
    UI::CButton m_receive;
    std::deque<UI::CButton> m_buttons;
    boost::shared_ptr<IEMailSentListViewAction> m_drafts; // made when it is first shown
    CDelayPostProxy m_receivePause;
    UI::CTypedNotifyWrapper m_foldersChanged;
};

} // namespace Varnu::PluginNS
