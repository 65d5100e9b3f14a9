#pragma once

#include <boost/shared_ptr.hpp>
#include <boost/weak_ptr.hpp>

namespace Varnu::PluginNS {

class CEMailEditorForm;

// How a compose window arranges its rows of recipients, by two switches: M, the mail is an invitation, and F,
// it is sent individually. UI thread.
class IEditFormState {
public:
    static boost::shared_ptr<IEditFormState> CreateNew(const boost::weak_ptr<CEMailEditorForm>& form,
                                                       bool meeting, bool individually);
    virtual ~IEditFormState() = default;

    // Gives the window the state for these switches, which ends this one.
    virtual void handle(bool meeting, bool individually) = 0;
    virtual void layoutUI() = 0;
};

} // namespace Varnu::PluginNS
