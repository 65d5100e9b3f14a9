#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::PluginNS {

// The list of an account's correspondents, by their latest mail. It is empty until a view is chosen, and
// again for another account. UI thread.
class IMainContactListViewAction : public CBaseContextObject {
public:
    virtual void ShowVipView() = 0;
    virtual void ShowDefaultView() = 0; // everybody, with one row for each category
    virtual void ShowGroupView(int groupId) = 0;
};

boost::shared_ptr<IMainContactListViewAction>
AttachContactListView(const boost::shared_ptr<CEMailContext>& context, ZQ::UI::IUIObject* table);

} // namespace Varnu::PluginNS
