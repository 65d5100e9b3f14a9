#pragma once

#include "Postwerk/addrbook/model/AddrBookContext.h"

namespace ZQ::UI {
struct INativeWindow;
}

namespace Varnu::UI {

// The main window's page of contacts: its buttons, the list and the cards. UI thread.
class IAddrBookUIViewAction : public CAddrBookContextObject {
public:
    static boost::shared_ptr<IAddrBookUIViewAction> CreateNew();

    virtual void InitUI(ZQ::UI::INativeWindow* window) = 0;
    virtual void PrepareData() = 0; // shows the book of its context
    virtual void Release() = 0;     // shows nothing
};

} // namespace Varnu::UI
