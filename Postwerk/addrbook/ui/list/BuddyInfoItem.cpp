/*
 * Gives the list's items their first address and tests them against the words of a search.
 */
#include "Postwerk/addrbook/ui/list/BuddyInfoItem.h"

#include "DllUIWrapper/helper/format/NameText.h"

#include <algorithm>

namespace Varnu::UI::AddrBook::Cell {

const std::string& IBaseBuddyInfoItem::GetFirstAddress() const {
    // Static, because the caller gets a reference that must outlive the call.
    static const std::string none;
    return m_addresses.empty() ? none : m_addresses.front();
}

bool IBaseBuddyInfoItem::Filter(const std::vector<std::string>& words) const {
    // Words may match in different places, one in the title, another in an address.
    return !words.empty() && std::ranges::all_of(words, [this](const std::string& word) {
        const auto holdsWord = [&](const std::string& text) { return IsInName(text, word); };
        return holdsWord(m_title) || std::ranges::any_of(m_addresses, holdsWord);
    });
}

} // namespace Varnu::UI::AddrBook::Cell
