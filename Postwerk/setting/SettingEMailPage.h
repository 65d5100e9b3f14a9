#pragma once

#include <boost/shared_ptr.hpp>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::UI {

// The page of the settings window with the signature and the font of one account after the other. UI thread.
class ISettingEMailPageAction {
public:
    static boost::shared_ptr<ISettingEMailPageAction> CreateNew(ZQ::UI::IUIObject* view);
    virtual ~ISettingEMailPageAction() = default;

    // The page comes into sight. Until then its editor is left empty, so that nobody waits for the browser.
    virtual void Start() = 0;
    // Stores what the person has changed, for each account. Handles events while it waits for the editor.
    // False when a file could not be written.
    virtual bool Save() = 0;
    // Whether a signature has words that Save would store. It doesn't wait.
    virtual bool HasTypedSignature() = 0;
    virtual void Stop() = 0;
};

} // namespace Varnu::UI
