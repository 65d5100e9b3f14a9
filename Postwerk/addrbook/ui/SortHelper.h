#pragma once

#include "Postwerk/addrbook/ui/ContactDataUnit.h"
#include "Postwerk/addrbook/ui/list/BuddyInfoItem.h"

namespace Varnu::UI {

// The order of contacts: by name, then by address, each in byte order with A to Z in lower case.
class CSortHelper {
public:
    static int CompareName(const std::string& a, const std::string& b); // -1, 0 or 1
    static bool CompareBuddyInfoItem(const buddy_item_ptr& a, const buddy_item_ptr& b);
    // A nickname counts instead of the name. Addresses come before labels.
    static bool CompareContactsItem(const PluginNS::CContactsItem::ptr& a,
                                    const PluginNS::CContactsItem::ptr& b);

private:
    static bool __CompareAddress(const std::string& a, const std::string& b) { return CompareName(a, b) < 0; }
};

} // namespace Varnu::UI
