#pragma once

#include <boost/shared_ptr.hpp>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu {
class CEMailContext;
}

namespace Varnu::UI {

class CXmlForm;

// The page on which the person chooses an account's picture: a built-in one, or a file. The form that it
// stands in owns it. UI thread.
class IAvatarEditorAction {
public:
    static boost::shared_ptr<IAvatarEditorAction> CreateNew(const boost::shared_ptr<CEMailContext>& context,
                                                            CXmlForm* form, ZQ::UI::IUIObject* control);
    virtual ~IAvatarEditorAction() = default;

    virtual bool SaveChoice() = 0; // tells the person when it fails; nothing without a choice
};

} // namespace Varnu::UI
