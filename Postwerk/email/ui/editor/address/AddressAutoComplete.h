#pragma once

#include "Postwerk/email/ui/editor/address/RecipientBook.h"

#include <boost/function.hpp>

namespace Varnu::PluginNS {

class CEMailSmartAddressEditor;

// The one pop-up that suggests recipients, from the address book and from the addresses that the account has
// seen. It never takes the keyboard. UI thread.
class IEMailAddressAutoCompleteFormAction {
public:
    using Chosen = boost::function<void(const recipient_ptr&)>; // by a click

    // Leaves out what the field holds already. False when nothing is left to show.
    static bool ShowNoActiveFor(const boost::shared_ptr<CEMailContext>& context, const std::wstring& query,
                                const CEMailSmartAddressEditor& editor, const Chosen& chosen, int x, int y);
    // Whom a name means that was typed without picking anybody: the only one who can be called so. Null when
    // that isn't sure.
    static recipient_ptr FindOnly(const boost::shared_ptr<CEMailContext>& context, const std::wstring& name);
    static void HideThis();
    // Only if it shows this field's suggestions.
    static void HideFor(const CEMailSmartAddressEditor& editor);

    static void SelectNextItem();
    static void SelectPreItem();
    // Hides it. Null when nothing was selected.
    static recipient_ptr ReturnCurrentItem();
};

} // namespace Varnu::PluginNS
