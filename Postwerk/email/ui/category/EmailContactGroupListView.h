#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::PluginNS {

class IEMailUIFormSectionManager;

// The sender categories in the left bar. Choosing one shows its correspondents. The list begins folded for
// every account. UI thread.
class IEmailContactGroupListViewAction : public CBaseContextObject {
public:
    virtual void ShowGroupView() = 0; // unfolds the list, or folds it
    virtual void ClearSelection() = 0;
};

boost::shared_ptr<IEmailContactGroupListViewAction>
AttachContactGroupListView(ZQ::UI::IUIObject* host, IEMailUIFormSectionManager& sections);

} // namespace Varnu::PluginNS
