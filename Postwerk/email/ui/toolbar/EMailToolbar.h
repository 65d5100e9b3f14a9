#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/email/ui/menu/MailInSight.h"

namespace Varnu::UI {

// The buttons above the reading view, which act on what it shows. While several conversations are selected
// beside it, those are what is moved or deleted. The view holds the toolbar and gives it its account. UI
// thread.
class CEMailToolbar : public CBaseContextObject {
public:
    // `toolbar` holds "tab_delete", "tab_archive", "tab_spam", "tab_reply", "tab_replyAll" and "tab_forward".
    void Attach(ZQ::UI::IUIObject* toolbar);
    void SetShown(const PluginNS::CMailInSight& shown); // nothing: no mail is shown any more
    // Another one is about to be shown that the person hasn't chosen: until then the buttons do nothing.
    void AwaitNext() { m_shown = {}; }
    const PluginNS::CMailInSight& GetShown() const { return m_shown; }
    void SetSelected(const PluginNS::CMailInSight& several); // nothing: there aren't several
    void Delete(bool forGood) { __GetFiled().Delete(forGood); }
    // Its room is kept, so that the page below stays in its place.

private:
    void _OnContextChanged() override;
    void __OnEMailSystemFolderChanged();
    void __UpdateButtons();
    bool __CanBeSpam(int folderType) const;
    const PluginNS::CMailInSight& __GetFiled() const { return m_several.IsNothing() ? m_shown : m_several; }

    CButton m_delete, m_archive, m_spam, m_reply, m_replyAll, m_forward;
    PluginNS::CMailInSight m_shown, m_several;
    CPanelView m_panel;
    CTypedNotifyWrapper m_foldersChanged, m_mailsMoved;
};

} // namespace Varnu::UI
