#include "Postwerk/email/page/data/QuoteRemarks.h"

#include <algorithm>
#include <span>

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

// A single letter may be one that was lost on the way.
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
        std::size_t i = FindWords(), j = i == m_start ? m_startInMail : 0, firstMark = i;
        for (int tries = 0; tries < kMostTries; ++tries) {
            const auto [here, there] = std::ranges::mismatch(m_quote.substr(i), m_known.substr(j));
            i = here - m_quote.begin();
            j = there - m_known.begin();
            if (i == m_quote.size())
                return ChangesMark(firstMark, i, j) || ShortensNumber(i, j, j + 1);
            const bool isLast = m_quote.size() - i < kLeast; // "Ja" stands in many a name
            const std::size_t next = isLast ? kNone : m_known.find(m_quote.substr(i, kSure), j);
            std::size_t back = j == m_known.size() ? kNone : m_quote.find(m_known.substr(j, kSure), i);
            const bool leavesOut = next != kNone && (back == kNone || next - j <= back - i);
            if (ChangesMark(firstMark, i, j, leavesOut ? next : kNone))
                return true;
            if (leavesOut && ShortensNumber(i, j, next))
                return true;
            if (leavesOut) {
                firstMark = i + 1;
                j = next;
                continue;
            }
            std::size_t passed = 0;
            while (back == kNone && ++tries < kMostTries && j + (passed += kSure) < m_known.size())
                back = m_quote.find(m_known.substr(j + passed, kSure), i);
            if (back == kNone)
                break;
            while (passed > 0 && back > i && m_quote[back - 1] == m_known[j + passed - 1])
                --back, --passed;
            const bool isAtEnd =
                m_start != kNone && j <= m_mail.quoteBegin && j + passed >= m_mail.quoteBegin;
            const bool isMoved = back - i >= kLeast && // "No" stands in many a word
                                 m_known.substr(j, passed).find(m_quote.substr(i, back - i)) != kNone;
            if ((!isMoved || m_mail.isStrangers) && IsRemark(i, back, isAtEnd, j))
                return true;
            i = firstMark = back;
            j += passed;
        }
        return IsRemark(i, m_quote.size(), m_start != kNone, j);
    }

private:
    // The mail's first words may have been changed.
    std::size_t FindWords() const {
        if (m_answer.quoteLines.empty() || (m_start != kNone && m_startInMail == 0))
            return m_start;
        constexpr std::size_t kLabel = 4;
        const auto isFirst = [&](std::size_t line) {
            return std::string_view(m_answer.all).substr(line).starts_with(m_known.substr(0, kLabel));
        };
        const auto found = std::ranges::find_if(m_answer.quoteLines, isFirst);
        const std::size_t line = found == m_answer.quoteLines.end() ? m_answer.quoteLines.back() : *found;
        return std::min({line - m_answer.quoteBegin, m_start, m_quote.size()});
    }

    // Within words that are the same up to these places. In the mail, those that follow in the quote may
    // stand further on, at `next`.
    bool ChangesMark(std::size_t begin, std::size_t end, std::size_t endInMail,
                     std::size_t next = kNone) const {
        const auto last = m_answer.marks.begin() + m_answer.quoteMarksEnd;
        auto mark = std::lower_bound(
            m_answer.marks.begin() + m_answer.quoteMarksBegin, last, m_answer.quoteBegin + begin,
            [](const auto& other, std::size_t place) { return other.place < place; });
        for (; mark != last && mark->place <= m_answer.quoteBegin + end; ++mark) {
            const std::size_t behind = m_answer.quoteBegin + end - mark->place;
            const bool isOfNext = next != kNone && m_known.substr(next - behind, behind) ==
                                                       m_quote.substr(end - behind, behind);
            const bool isOfAddition = next == kNone && behind == 0 && end < m_quote.size() && !mark->endsLine;
            if (!IsKnown(*mark, endInMail - behind) && !isOfAddition &&
                !(isOfNext && HasMark(*mark, next - behind)))
                return true;
        }
        return false;
    }

    // By leaving out what stands there in the mail: "18500" may have become "1500".
    bool ShortensNumber(std::size_t end, std::size_t gap, std::size_t gapEnd) const {
        const bool isInNumber =
            (end > 0 && IsDigit(m_quote[end - 1])) || (end < m_quote.size() && IsDigit(m_quote[end]));
        return isInNumber && gap < m_known.size() && gap != m_mail.quoteBegin &&
               std::ranges::all_of(m_known.substr(gap, gapEnd - gap), IsDigit);
    }

    bool HasMark(const letters_t::mark_t& mark, std::size_t place) const {
        return std::ranges::any_of(MarksAt(place), [&](const auto& known) {
            return (mark.numbers.none() || (mark.numbers & known.numbers).any()) &&
                   known.signs.find(mark.signs) != known.signs.npos;
        });
    }

    // Programs number lists.
    bool IsKnown(const letters_t::mark_t& mark, std::size_t place) const {
        const auto hasNumber = [](const auto& known) { return known.numbers.any(); };
        return HasMark(mark, place) ||
               (mark.signs.empty() && !mark.endsLine && std::ranges::none_of(MarksAt(place), hasNumber));
    }

    std::span<const letters_t::mark_t> MarksAt(std::size_t place) const {
        return std::ranges::equal_range(m_mail.marks, place, {}, &letters_t::mark_t::place);
    }

    // Above it stands who has written the mail, and what a gateway has put there; in the store's copy, too.
    void FindStart() {
        constexpr std::size_t kLongestHead = 4000, kLongestBanner = 300;
        if (m_known.size() < kLeast) {
            const std::size_t words = FindWords();
            if (words != kNone && !m_known.empty() && m_quote.substr(words).starts_with(m_known))
                m_start = words;
            return;
        }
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
        const bool saysSomething = SaysSomething(added) || HasLoneLetter(begin, end);
        if (m_mail.isStrangers)
            return saysSomething;
        const bool isPicture = added.size() >= kShortestPicture && added.size() <= kLongestPicture &&
                               std::string_view(m_mail.pictures).substr(0, kMostLetters).find(added) != kNone;
        return saysSomething && !isPicture &&
               !(isAtEnd &&
                 (added.size() > kLongest || HasPhoneNumber(added) || HasAddress(begin, end, place) ||
                  (added.size() >= kSure && m_known.find(added) != kNone)));
    }

    // Such as the first "n" in "Ann? n Next", where only one more is seen.
    bool HasLoneLetter(std::size_t begin, std::size_t end) const {
        while (begin > 0 && begin < end && m_quote[begin - 1] == m_quote[begin])
            --begin;
        const auto found = std::ranges::lower_bound(m_answer.loneLetters, m_answer.quoteBegin + begin);
        return found != m_answer.loneLetters.end() && *found < m_answer.quoteBegin + end;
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

bool AreIn(const letters_t& answer, const std::vector<const letters_t*>& earlier, const letters_t* answered) {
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
    if (first == kNone && answered != nullptr && !answered->all.empty())
        return CComparison(answer, *answered).SaysMore();
    return saysMore;
}

bool BeginsWithOneOf(const letters_t& answer, const std::vector<const letters_t*>& earlier,
                     std::size_t longestHead) {
    return std::ranges::any_of(
        earlier, [&](const letters_t* mail) { return CComparison(answer, *mail).GetStart() <= longestHead; });
}

} // namespace Varnu::UI::QuoteRemarks
