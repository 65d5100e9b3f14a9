#pragma once

#include "Postwerk/email/model/Forward.h"
#include "Postwerk/email/store/Writing.h"
#include "Postwerk/email/ui/editor/address/RecipientBook.h"

#include <string>
#include <tuple>
#include <unordered_map>

namespace Varnu::PluginNS {

class IEMailAddressManager;

// In what order the address completion offers the matches of a text. Of two, the one with the greater rank
// comes first: a text at the beginning of a word says more than one in its middle, or in a provider's name.
// Of equal matches it is to whom the person wrote last, for anybody can take a friend's name and write each
// day; then the latest correspondent, and addresses without mail. An address that the book outdoes counts as
// never written to, and what went to one that a contact has left counts for the one where the contact is now.
// A group is what its whole title means. UI thread.
class CSuggestionRanking {
public:
    using rank_t = std::tuple<bool, unsigned int, bool, int>;

    CSuggestionRanking(IEMailAddressManager& index, const std::string& text);

    rank_t Of(const CEMailAddress& seen) const;
    rank_t Of(const CDraftAddressMetaInfo& suggestion) const;

private:
    rank_t __Of(bool beginsWord, const CEMailAddress* seen) const;
    unsigned int __LastWrittenTo(const CDraftAddressMetaInfo& group) const;
    unsigned int __LastWrittenToFormer(const CDraftAddressMetaInfo& contact) const;
    bool __BeginsWord(const std::string& name, const std::string& address) const;

    IEMailAddressManager& m_index;
    const std::string m_text;
    const std::unordered_map<int, EMailNS::writing_t>& m_writings;
    mutable std::unordered_map<int, unsigned int> m_groupDates;          // that were asked for, by label
    mutable std::unordered_map<std::string, unsigned int> m_formerDates; // by name
};

} // namespace Varnu::PluginNS
