#pragma once

#include "Postwerk/desktop/hotkey/FormHotkeyActions.h"
#include "Postwerk/email/ui/menu/MailInSight.h"

namespace Varnu::PluginNS {

// Answers, forwards and prints the mail that a window shows. UI thread.
class CSelectedMailKeys : public UI::IMainFormHotkeyAction {
public:
    void ReplySelectedMail() override;
    void ReplyAllSelectedMail() override;
    void ForwardSelectedMail() override;
    void PrintSelectedMail() override;

protected:
    virtual CMailInSight _GetInSight() const = 0;
};

} // namespace Varnu::PluginNS
