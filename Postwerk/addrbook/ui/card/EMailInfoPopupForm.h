#pragma once

#include "Postwerk/addrbook/model/AddrBookContext.h"

namespace Varnu::UI {

class CXmlForm;

// The pop-up that tells of one address or label, and leads to what can be done with it. It holds itself until
// the person clicks elsewhere. UI thread.
class IEMailInfoPopupFormAction {
public:
    // At the pointer. The name counts for an address that is no contact's.
    static void ShowEMailInfo(const ab_context_ptr& context, const std::string& name,
                              const std::string& address, bool readOnly);
    static void ShowLabelInfo(const ab_context_ptr& context, int labelId, bool readOnly);

    // The program doesn't call what follows.

    // At that place on the screen. Null, and nothing opens, for an address that is no contact's.
    static boost::shared_ptr<CXmlForm> ShowHoverForm(const ab_context_ptr& context, const std::string& name,
                                                     const std::string& address, int x, int y, bool readOnly);
};

} // namespace Varnu::UI
