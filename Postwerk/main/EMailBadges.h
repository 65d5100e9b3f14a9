#pragma once

#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/email/ui/folder/CountView.h"

#include <vector>

namespace Varnu::PluginNS {

// The counts and marks of the left bar, which follow the account's store. UI thread.
class CEMailBadges : public CBaseContextObject {
public:
    void Attach(ZQ::UI::IUIObject* root);
    void Refresh();

private:
    void _OnContextChanged() override;
    void __InitFolderBadges();
    void __InitDraftBadge();
    void __InitDialogaBadge();

    UI::CCountView m_inbox, m_drafts, m_junk, m_folders;
    UI::CImageView m_sendError, m_dialoga, m_vip;
    std::vector<UI::CTypedNotifyWrapper> m_subscriptions;
};

} // namespace Varnu::PluginNS
