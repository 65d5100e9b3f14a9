#include "Postwerk/email/ui/editor/address/SuggestionRanking.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"

namespace Varnu::PluginNS {

CSuggestionRanking::CSuggestionRanking(IEMailAddressManager& index, const std::string& text)
    : m_index(index)
    , m_text(SmallName(text))
    , m_writtenTo(index.GetWrittenToIds()) {}

CSuggestionRanking::rank_t CSuggestionRanking::Of(const CEMailAddress& seen) const {
    return __Of(seen.GetName(), seen.GetEMail(), &seen);
}

CSuggestionRanking::rank_t CSuggestionRanking::Of(const CDraftAddressMetaInfo& suggestion) const {
    return __Of(suggestion.GetTitle(), suggestion.GetEMail(),
                m_index.GetEMailAddress(suggestion.GetEMail()).get());
}

CSuggestionRanking::rank_t CSuggestionRanking::__Of(const std::string& name, const std::string& address,
                                                    const CEMailAddress* seen) const {
    const bool beginsWord = __BeginsWord(name, address);
    return seen
               ? rank_t(beginsWord, m_writtenTo.contains(seen->GetRecordId()), true, seen->GetLatestEMailId())
               : rank_t(beginsWord, false, false, 0);
}

bool CSuggestionRanking::__BeginsWord(const std::string& name, const std::string& address) const {
    constexpr std::string_view kBetweenWords = " .,-_+'\"(";
    constexpr unsigned char kEastAsian = 0xE3; // from here on; there, names are written without blanks
    const bool isWord = !m_text.empty() && static_cast<unsigned char>(m_text.front()) >= kEastAsian;
    for (const auto& [text, end] :
         {std::pair(SmallName(name), name.size()), std::pair(AsciiText::Lower(address), address.find('@'))})
        for (std::size_t at = text.find(m_text); at < end; at = text.find(m_text, at + 1))
            if (isWord || at == 0 || kBetweenWords.find(text[at - 1]) != kBetweenWords.npos ||
                (at >= 3 && text.compare(at - 3, 3, "\u2019") == 0)) // as in "O'Neil"
                return true;
    // What is in neither is a contact's nickname.
    return !IsInName(name, m_text) && !AsciiText::ContainsNoCase(address, m_text);
}

} // namespace Varnu::PluginNS
