#pragma once

#include "Postwerk/addrbook/model/AddrBookContext.h"

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::UI {

// Shows the card of a person or that of a label beside the address book's list, never both. A label's card
// asks before it gives up a name that is being typed. There is one, until the at-exit manager ends. UI
// thread.
class IAbookContactCardManager : public CAddrBookContextObject {
public:
    static boost::shared_ptr<IAbookContactCardManager> CreateOrGet();

    virtual void InitUI(ZQ::UI::IUIObject* host) = 0;
    virtual void ShowPeronalContactCard(const std::string& address) = 0;
    virtual void ShowLabelContactCard(int labelId) = 0;
    // In a window of its own, to look at.
    virtual void ShowStandAloneLabelContactCard(const ab_context_ptr& context, int labelId) = 0;
    virtual bool Hide(bool force) = 0; // false when the person stays, or without a host

    // The program doesn't call what follows.
    void ShowStandAlonePeronalContactCard(const std::string&) {}
};

} // namespace Varnu::UI
