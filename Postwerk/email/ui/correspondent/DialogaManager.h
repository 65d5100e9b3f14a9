#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/ui/correspondent/ContactRenderItem.h"

#include <string>

namespace Varnu::PluginNS {

// Shows all mail exchanged with a correspondent or a category: in the main window, or as a pop-up in a window
// of its own, of which each has at most one. An address that the account doesn't know shows nothing. UI
// thread.
class IDialogaManager : public CBaseContextObject {
public:
    static boost::shared_ptr<IDialogaManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    // Also brings the main window to its correspondent list.
    virtual void StartChat(const std::string& address, bool popup) = 0;
    virtual void StartChat(const contact_item_ptr& item, bool popup) = 0;
    virtual void popupSingleChat(int addressId) = 0;
    virtual void popupOneChat(const std::string& address) = 0;
    virtual void OnChatDestroy(int key) = 0;
};

} // namespace Varnu::PluginNS
