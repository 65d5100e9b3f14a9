#pragma once

#include "Postwerk/email/ui/menu/ChosenMails.h"

namespace Varnu::PluginNS {

// The items that take mails out of their folder, by the ids that one menu gives them. UI thread.
struct filing_items_t {
    // Carries out one of these, or an item of the "Move to" sub-menu. Any other command does nothing.
    void CarryOut(int command, const CChosenMails& chosen) const;

    int trash, deleteForGood, spam, notSpam, archive;
};

} // namespace Varnu::PluginNS
