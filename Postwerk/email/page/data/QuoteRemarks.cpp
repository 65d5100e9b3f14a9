#include "Postwerk/email/page/data/QuoteRemarks.h"

#include <algorithm>

namespace Varnu::UI::QuoteRemarks {
namespace {

constexpr std::size_t kNone = std::string_view::npos;
constexpr std::size_t kLeast = 8; // letters by which a place is found

constexpr std::size_t kMostLetters = 100'000; // of a quote; nobody reads on

// So many letters in a row stand in two mails only if one quotes the other.
constexpr std::size_t kSure = 20;

bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}

// A single letter may be a list's sign, or one that was lost on the way.
bool SaysSomething(std::string_view added) {
    const auto weigh = [](unsigned char c) {
        return (c & 0xC0) == 0x80 ? 0 : c >= 0xE3 || IsDigit(c) ? 2 : 1;
    };
    int weight = 0;
    for (const char c : added)
        weight += weigh(c);
    return weight >= 2;
}

// An answer's quote beside an earlier mail.
class CComparison {
public:
    CComparison(const letters_t& answer, const letters_t& mail)
        : m_answer(answer)
        , m_mail(mail)
        , m_quote(std::string_view(answer.all)
                      .substr(answer.quoteBegin, std::min(answer.quoteEnd - answer.quoteBegin, kMostLetters)))
        , m_known(std::string_view(mail.all).substr(0, 2 * kMostLetters)) {
        FindStart();
    }

    // Where the mail begins in the quote, or kNone.
    std::size_t GetStart() const { return m_start; }

    bool SaysMore() const {
        constexpr int kMostTries = 100;
        if (m_quote.substr(0, m_start).ends_with(kStruckOut) &&
            !m_known.substr(0, m_startInMail).ends_with(kStruckOut))
            return true;
        std::size_t i = m_start, j = m_startInMail;
        for (int tries = 0; tries < kMostTries; ++tries) {
            const auto [here, there] = std::ranges::mismatch(m_quote.substr(i), m_known.substr(j));
            if (ChangesNumber(i, here - m_quote.begin(), j))
                return true;
            i = here - m_quote.begin();
            j = there - m_known.begin();
            if (i == m_quote.size())
                return false;
            if (j == m_known.size())
                break;
            const bool isLast = m_quote.size() - i < kLeast; // "Ja" stands in many a name
            const std::size_t next = isLast ? kNone : m_known.find(m_quote.substr(i, kSure), j);
            std::size_t back = m_quote.find(m_known.substr(j, kSure), i);
            if (next != kNone && (back == kNone || next - j <= back - i)) {
                j = next; // the quote leaves something out
                continue;
            }
            std::size_t passed = 0;
            while (back == kNone && ++tries < kMostTries && j + (passed += kSure) < m_known.size())
                back = m_quote.find(m_known.substr(j + passed, kSure), i);
            if (back == kNone)
                break;
            while (passed > 0 && back > i && m_quote[back - 1] == m_known[j + passed - 1])
                --back, --passed;
            const bool isAtEnd = j <= m_mail.quoteBegin && j + passed >= m_mail.quoteBegin;
            const bool isMoved = back - i >= kLeast && // "No" stands in many a word
                                 m_known.substr(j, passed).find(m_quote.substr(i, back - i)) != kNone;
            if ((!isMoved || m_mail.isStrangers) && IsRemark(i, back, isAtEnd, j))
                return true;
            i = back;
            j += passed;
        }
        return IsRemark(i, m_quote.size(), true, j);
    }

private:
    // Within words that are the same from `place` on. Of a list's items, some may only begin alike.
    bool ChangesNumber(std::size_t begin, std::size_t end, std::size_t place) const {
        constexpr auto position = &letters_t::number_t::first;
        const std::size_t last = end == m_quote.size() ? end : std::max(end, kSure) - kSure;
        for (auto number =
                 std::ranges::lower_bound(m_answer.numbers, m_answer.quoteBegin + begin, {}, position);
             number != m_answer.numbers.end() && number->first <= m_answer.quoteBegin + last; ++number) {
            const std::size_t there = number->first - m_answer.quoteBegin - begin + place;
            const auto known = std::ranges::lower_bound(m_mail.numbers, there, {}, position);
            if (known != m_mail.numbers.end() && known->first == there &&
                (known->second & number->second).none())
                return true;
        }
        return false;
    }

    // Above it stands who has written the mail, and what a gateway has put there; in the store's copy, too.
    void FindStart() {
        constexpr std::size_t kLongestHead = 4000, kLongestBanner = 300;
        if (m_known.size() < kLeast)
            return;
        const std::string_view top = m_quote.substr(0, kLongestHead);
        const auto tryAt = [&](std::size_t place) {
            if (const std::size_t found = top.find(m_known.substr(place, kSure)); found < m_start) {
                m_start = found;
                m_startInMail = place;
            }
        };
        const std::size_t ownEnd = m_mail.quoteBegin > 0 ? m_mail.quoteBegin : m_known.size();
        tryAt(0);
        for (std::size_t place = kSure; place + kSure <= std::min(ownEnd, kLongestBanner); place += kSure)
            if (m_start == kNone || top.find(m_known.substr(place, kSure), m_start) == kNone)
                tryAt(place); // else only the lines above the quote are like the mail's own
        for (std::size_t place = m_startInMail; place-- > 0;)
            tryAt(place);
        // A remark may stand behind the first words. Two quotes' first lines only begin alike, and one stands
        // first in a mail that is answered below.
        const std::size_t found = top.substr(0, m_start).rfind(m_known.substr(0, kLeast));
        if (found == kNone || found == 0 || (m_startInMail == 0 && m_start != kNone))
            return;
        const auto [here, there] = std::ranges::mismatch(top.substr(found), m_known);
        const std::size_t same = there - m_known.begin();
        if (m_start == kNone ? same + kSure >= ownEnd : same >= m_startInMail) {
            m_start = found;
            m_startInMail = 0;
        }
    }

    // At the end of what somebody has written, companies add an address or a notice. `place` is where the
    // mail has nothing of what was added.
    bool IsRemark(std::size_t begin, std::size_t end, bool isAtEnd, std::size_t place) const {
        constexpr std::size_t kLongest = 200, kShortestPicture = 4, kLongestPicture = 1000;
        const std::string_view added = m_quote.substr(begin, end - begin);
        if (m_mail.isStrangers)
            return SaysSomething(added);
        const bool isPicture = added.size() >= kShortestPicture && added.size() <= kLongestPicture &&
                               std::string_view(m_mail.pictures).substr(0, kMostLetters).find(added) != kNone;
        return SaysSomething(added) && !isPicture &&
               !(isAtEnd &&
                 (added.size() > kLongest || HasPhoneNumber(added) || HasAddress(begin, end, place) ||
                  (added.size() >= kSure && m_known.find(added) != kNone)));
    }

    static bool HasPhoneNumber(std::string_view added) {
        constexpr int kLeastDigits = 9;
        int digits = 0;
        return std::ranges::any_of(added, [&](char c) {
            digits = IsDigit(c) ? digits + 1 : 0;
            return digits == kLeastDigits;
        });
    }

    // The mail itself may have ended with one, as many signatures do.
    bool HasAddress(std::size_t begin, std::size_t end, std::size_t place) const {
        const bool isBefore = std::ranges::binary_search(m_mail.addresses, place);
        const auto found =
            std::ranges::lower_bound(m_answer.addresses, m_answer.quoteBegin + begin + isBefore);
        return found != m_answer.addresses.end() && *found <= m_answer.quoteBegin + end;
    }

    const letters_t &m_answer, &m_mail;
    const std::string_view m_quote, m_known;
    std::size_t m_start = kNone, m_startInMail = 0;
};

} // namespace

bool AreIn(const letters_t& answer, const std::vector<const letters_t*>& earlier) {
    // Several may begin alike.
    std::size_t first = kNone;
    bool saysMore = false;
    for (const letters_t* mail : earlier) {
        const CComparison comparison(answer, *mail);
        const std::size_t start = comparison.GetStart();
        if (start == kNone || start > first)
            continue;
        saysMore = (start < first || saysMore) && comparison.SaysMore();
        first = start;
    }
    return saysMore;
}

bool BeginsWithOneOf(const letters_t& answer, const std::vector<const letters_t*>& earlier,
                     std::size_t longestHead) {
    return std::ranges::any_of(
        earlier, [&](const letters_t* mail) { return CComparison(answer, *mail).GetStart() <= longestHead; });
}

} // namespace Varnu::UI::QuoteRemarks
