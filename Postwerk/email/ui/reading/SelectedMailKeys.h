#pragma once

#include "Postwerk/desktop/hotkey/FormHotkeyActions.h"

namespace Varnu::PluginNS {

class CEMailInfo;

// Answers, forwards and prints the mail that a window names. UI thread.
class CSelectedMailKeys : public UI::IMainFormHotkeyAction {
public:
    void ReplySelectedMail() override;
    void ReplyAllSelectedMail() override;
    void ForwardSelectedMail() override;
    void PrintSelectedMail() override;

protected:
    virtual boost::shared_ptr<CEMailInfo> _GetSelectedMail() const = 0; // or null
};

} // namespace Varnu::PluginNS
