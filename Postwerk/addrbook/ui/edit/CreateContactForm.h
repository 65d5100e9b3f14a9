#pragma once

#include "Postwerk/addrbook/model/AddrBookContext.h"

namespace Varnu::UI {

// The small window that makes a contact of a name and one address. UI thread.
class INewContactFormAction {
public:
    static void CreateNewContactForm(const ab_context_ptr& context);
};

} // namespace Varnu::UI
