#pragma once

#include "Postwerk/addrbook/model/AddrBookContext.h"

#include <map>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::UI {

// The table of contacts and labels in the main window. A click shows the card, a right click a menu. UI
// thread.
class IAddrBookListViewAction : public CAddrBookContextObject {
public:
    static boost::shared_ptr<IAddrBookListViewAction> CreateNew(ZQ::UI::IUIObject* tableView);

    virtual void ShowAddrListView() = 0; // from the managers, with only My Buddies unfolded
    virtual void Filter(std::map<std::string, std::string> query) = 0; // by "person" and "label"
    virtual void Refresh() = 0;
    virtual void ShowPerson(int personId) = 0; // chosen, and with the card
    virtual void ShowLoading() = 0;            // until Refresh
    virtual void Release() = 0;
};

} // namespace Varnu::UI
