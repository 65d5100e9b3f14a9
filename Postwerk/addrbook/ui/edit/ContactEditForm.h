#pragma once

#include "Postwerk/addrbook/model/AddrBookContext.h"

#include <functional>

namespace Varnu::UI {

// The window in which a contact is made or changed. It checks everything before it stores anything, and holds
// itself until it closes. UI thread.
class IABDetailInfoCardFormAction {
public:
    // Call one of the two below, which show the window.
    static boost::shared_ptr<IABDetailInfoCardFormAction> CreateNew(const ab_context_ptr& context);

    virtual void SetOnCreated(const std::function<void(int personId)>& created) = 0;
    void ShowAddNewPerson() { ShowPerson(0); }
    // One that is already open on that person, or for a new one, comes to the front instead.
    virtual void ShowPerson(int personId) = 0;

protected:
    ~IABDetailInfoCardFormAction() = default;
};

} // namespace Varnu::UI
