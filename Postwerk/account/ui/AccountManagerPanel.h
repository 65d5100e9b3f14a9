#pragma once

#include <boost/shared_ptr.hpp>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::UI {

// The main window's list of the accounts, with their unread mail: a click switches to one. UI thread.
class IAccountManagerPanelAction {
public:
    static boost::shared_ptr<IAccountManagerPanelAction> CreateNew();
    virtual ~IAccountManagerPanelAction() = default;

    // The host holds the list "account_list_panel" and the buttons "add_account" and "main_setting".
    virtual void Attach(ZQ::UI::IUIObject* host) = 0;
};

} // namespace Varnu::UI
