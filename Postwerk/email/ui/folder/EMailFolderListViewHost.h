#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::PluginNS {
class IEMailUIFormSectionManager;
}

namespace Varnu::UI {

// The person's own folders in the left bar. Choosing one shows it in the conversation list. The list begins
// folded for every account. UI thread.
class CEMailFolderListViewHost : public CBaseContextObject {
public:
    virtual void AttachUI(ZQ::UI::IUIObject* host) = 0;
    virtual void ShowListView() = 0; // unfolds the list, or folds it

    // The program doesn't call what follows.
    virtual void ClearSelection() = 0;
};

boost::shared_ptr<CEMailFolderListViewHost>
CreateEMailFolderListViewHost(PluginNS::IEMailUIFormSectionManager& sectionManager);

} // namespace Varnu::UI
