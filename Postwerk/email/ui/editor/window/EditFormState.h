#pragma once

#include "Postwerk/email/ui/editor/address/RecipientBook.h"

#include <boost/weak_ptr.hpp>

namespace Varnu::PluginNS {

class CEMailEditorForm;

// How a compose window arranges its rows of recipients, by two switches: M, the mail is an invitation, and F,
// it is sent individually. The recipients of a row that a state has no use for travel from state to state
// until the row comes back. UI thread.
class IEditFormState {
public:
    static boost::shared_ptr<IEditFormState> CreateNew(const boost::weak_ptr<CEMailEditorForm>& form,
                                                       bool meeting, bool individually);
    virtual ~IEditFormState() = default;

    // Gives the window the state for these switches, which ends this one.
    virtual void handle(bool meeting, bool individually) = 0;
    virtual void layoutUI() = 0;
    // Null for a row that holds its recipients itself, as To always does.
    virtual void SetCache(const recipient_list_ptr& cc, const recipient_list_ptr& bcc) = 0;
};

} // namespace Varnu::PluginNS
