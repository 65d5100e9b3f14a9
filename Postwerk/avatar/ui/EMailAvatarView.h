#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <boost/function.hpp>

#include <string>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::UI {

// A person's avatar in an image control: what is known at once, or a letter, and then what the lookup finds.
// Set the context, attach it, set the address. UI thread.
class IEMailAvatarViewAction : public CBaseContextObject {
public:
    static boost::shared_ptr<IEMailAvatarViewAction> CreateNew();

    virtual void SetEMail(const std::string& address) = 0;
    // For a name that is known already; the address does not become one of the mail's by being shown.
    virtual void SetContact(const std::string& address, const std::string& name) = 0;
    virtual void Attach(ZQ::UI::IUIObject* control) = 0;
    virtual void SetOnClickCallback(const boost::function<void()>& onClick) = 0;
    virtual void Refresh() = 0;
    // A picture of the look instead of a person's.
    virtual void SetAvatarRes(const std::string& resourceName) = 0;
    virtual void SetContactGroup(const std::string& title) = 0;
};

} // namespace Varnu::UI
