/*
 * Each match of a typed text becomes a tuple that compares from left to right: whether the text
 * begins a word, the last writing, whether the index knows the address, and its latest mail. Both
 * Of() overloads meet in __Of(), which finds the writing by record id, while a label is ranked by
 * its title and its members. What is found for groups and for namesakes is kept as long as the
 * object lives. The index is held by reference and has to outlive it.
 */
#include "Postwerk/email/ui/editor/address/SuggestionRanking.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"

#include <limits>

namespace Varnu::PluginNS {

CSuggestionRanking::CSuggestionRanking(IEMailAddressManager& index, const std::string& text)
    : m_index(index)
    , m_text(SmallName(text))
    , m_writings(index.GetWritings()) {}

CSuggestionRanking::rank_t CSuggestionRanking::Of(const CEMailAddress& seen) const {
    return __Of(__BeginsWord(seen.GetName(), seen.GetEMail()), &seen);
}

CSuggestionRanking::rank_t CSuggestionRanking::Of(const CDraftAddressMetaInfo& suggestion) const {
    // The greatest unsigned number beats any date, so a group whose title is typed in full leads
    // the matches that are equal in the first place.
    if (suggestion.GetType() == CDraftAddressMetaInfo::type_label)
        return {__BeginsWord(suggestion.GetTitle(), ""),
                SmallName(suggestion.GetTitle()) == m_text ? std::numeric_limits<unsigned int>::max()
                                                           : __LastWrittenTo(suggestion),
                false, 0};
    const std::string& address = suggestion.GetEMail();
    bool beginsWord = __BeginsWord(suggestion.GetTitle(), address);
    if (!beginsWord)
        if (const auto person = RecipientBook::FindPerson(m_index.GetContext(), address))
            beginsWord = __BeginsWord(person->nickName, "");
    rank_t rank = __Of(beginsWord, m_index.GetEMailAddress(address).get());
    unsigned int& written = std::get<1>(rank);
    // With 100 for the address itself and 250 for a former one, the contact's default address gets
    // 250 and its other addresses stay at 100.
    if (const unsigned int former = __LastWrittenToFormer(suggestion);
        former > written && RecipientBook::FindDefaultAddress(m_index.GetContext(), address) == address)
        written = former;
    return rank;
}

CSuggestionRanking::rank_t CSuggestionRanking::__Of(bool beginsWord, const CEMailAddress* seen) const {
    if (!seen)
        return {beginsWord, 0, false, 0};
    const auto found = m_writings.find(seen->GetRecordId());
    // A copy, as the book may ask for them anew when a mail has come.
    const auto writing = found == m_writings.end() ? EMailNS::writing_t() : found->second;
    const bool isWrittenTo =
        writing.typed != 0 && !RecipientBook::IsOutdone(m_index.GetContext(), *seen, writing);
    // So {true, 40, true, 3} comes before {true, 0, true, 900}: the latest mail decides only when
    // all before it is equal.
    return {beginsWord, isWrittenTo ? writing.typed : 0, true, seen->GetLatestEMailId()};
}

// A mail to each of its members was none to the group.
unsigned int CSuggestionRanking::__LastWrittenTo(const CDraftAddressMetaInfo& group) const {
    const auto [known, isNew] = m_groupDates.try_emplace(group.GetLabelId());
    if (isNew)
        known->second = m_index.GetLastWrittenToAll(group.GetLabelAddrList());
    return known->second;
}

// The book doesn't keep whose an address was, but the mail knows its name.
unsigned int CSuggestionRanking::__LastWrittenToFormer(const CDraftAddressMetaInfo& contact) const {
    // The first contact of a name fills the entry, which starts at 0. Others called alike get the
    // same answer without a search.
    const auto [known, isNew] = m_formerDates.try_emplace(LookOfName(contact.GetTitle()));
    unsigned int& latest = known->second;
    if (!isNew) // of thousands, all may be called alike
        return latest;
    for (const auto& seen : m_index.GetNamesakes(contact.GetTitle(), contact.GetEMail())) {
        const auto found = m_writings.find(seen->GetRecordId());
        // The book is asked only about a writing that would raise the result. An address that
        // belongs to a person in the book now isn't a left one.
        if (found != m_writings.end() && found->second.date > latest &&
            RecipientBook::IsFormerDefault(m_index.GetContext(), seen->GetEMail(), found->second) &&
            !RecipientBook::FindPerson(m_index.GetContext(), seen->GetEMail()))
            latest = found->second.date;
    }
    return latest;
}

bool CSuggestionRanking::__BeginsWord(const std::string& name, const std::string& address) const {
    constexpr std::string_view kBetweenWords = " .,-_+'\"(";
    constexpr unsigned char kEastAsian = 0xE3; // from here on; there, names are written without blanks
    // The first byte is enough, as 0xE3 leads the UTF-8 characters from U+3000 on.
    const bool isWord = !m_text.empty() && static_cast<unsigned char>(m_text.front()) >= kEastAsian;
    // In an address, a match has to start before the "@". "ann" in "joe.ann@mail" is found at 4,
    // after a dot, and counts; in "joann@mail" it is found at 2, after a letter, and doesn't.
    for (const auto& [text, end] : {std::pair(NameAsTyped(name, m_text), std::string::npos),
                                    std::pair(AsciiText::Lower(address), address.find('@'))})
        for (std::size_t at = text.find(m_text); at < end; at = text.find(m_text, at + 1))
            if (isWord || at == 0 || kBetweenWords.find(text[at - 1]) != kBetweenWords.npos ||
                (at >= 3 && text.compare(at - 3, 3, "\u2019") == 0)) // as in "O'Neil"
                return true;
    return IsTurnedName(name, m_text);
}

} // namespace Varnu::PluginNS
