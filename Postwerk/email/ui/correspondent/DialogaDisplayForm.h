#pragma once

#include "Postwerk/email/model/Forward.h"

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

// The window with the mail of one correspondent or category. It owns itself, and at its end gives its key
// back to the account's correspondent manager. UI thread.
class IDialogaDisplayFormAction {
public:
    // Built and filled, but not shown yet.
    static boost::shared_ptr<IDialogaDisplayFormAction>
    CreateDialogaDisplayForm(const boost::shared_ptr<CEMailContext>& context, const id_set_t& addressIds,
                             int key);

    virtual ~IDialogaDisplayFormAction() = default;
    virtual void ShowFront() = 0;
    virtual void ShowFirst() = 0;
    // No address, or the same ones again, leave the page as it is.
    virtual void ShowAddrList(const id_set_t& addressIds) = 0;
};

} // namespace Varnu::PluginNS
