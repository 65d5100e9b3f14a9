#include "Postwerk/email/page/data/QuoteRemarks.h"

#include <boost/algorithm/string/replace.hpp>
#include <boost/algorithm/string/trim.hpp>

#include <algorithm>
#include <array>
#include <utility>

namespace Varnu::UI::QuoteRemarks {
namespace {

constexpr std::size_t kNone = std::string_view::npos;
constexpr std::string_view kFormatted = "<div class=\"zorvan-mail"; // how cleaned HTML begins
constexpr std::size_t kLeast = 8;                                   // letters by which a place is found
constexpr char kStruckOut = '\xFF';                                 // stands before such words

bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}

bool IsAsciiLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

template <std::size_t count>
bool StartsWithOneOf(std::string_view text, const std::array<std::string_view, count>& starts) {
    return std::ranges::any_of(starts, [&](std::string_view start) { return text.starts_with(start); });
}

class CReader {
public:
    explicit CReader(std::string_view text) : m_text(text) {}

    letters_t Run() {
        m_letters.all.reserve(m_text.size());
        if (!m_text.starts_with(kFormatted)) {
            const auto [begin, end] = FindClosingQuote();
            ReadTo(begin);
            m_letters.quoteBegin = m_letters.all.size();
            ReadTo(end);
            m_letters.quoteEnd = m_letters.all.size();
        }
        ReadTo(m_text.size());
        return std::move(m_letters);
    }

private:
    std::string_view Rest() const { return m_text.substr(m_place); }

    // The lines that the reading pane folds (see plaintext.js), with the one that announces them.
    std::pair<std::size_t, std::size_t> FindClosingQuote() const {
        constexpr std::string_view kLineEnd = "<br>";
        std::size_t begin = 0, end = 0, announced = kNone;
        bool isQuoted = false;
        for (std::size_t start = 0, lineEnd; start < m_text.size(); start = lineEnd + kLineEnd.size()) {
            lineEnd = std::min(m_text.find(kLineEnd, start), m_text.size());
            const std::string_view line = m_text.substr(start, lineEnd - start);
            if (line.starts_with("&gt;")) {
                begin = std::exchange(isQuoted, true) ? begin : std::min(start, announced);
                end = lineEnd;
            } else if (const std::size_t last = line.find_last_not_of(" \t\r\n"); last != line.npos) {
                isQuoted = false;
                const std::string_view words = line.substr(0, last + 1);
                announced = words.ends_with(':') || words.ends_with("：") ? start : kNone;
            }
        }
        return {begin, end};
    }

    void ReadTo(std::size_t end) {
        while (m_place < end)
            Step();
    }

    void Step() {
        const char c = m_text[m_place];
        const bool isInWord = std::exchange(m_isInWord, false);
        if (c == '<')
            return ReadTag();
        if (c == '[')
            return SkipInsertion("[", "]");
        if (c == '&')
            return Rest().starts_with("&lt;") ? SkipInsertion("&lt;", "&gt;") : SkipSign();
        if (!isInWord && (SkipAddress() || SkipNumber()))
            return;
        if (static_cast<unsigned char>(c) >= 0x80)
            return ReadLetter();
        m_isInWord = IsDigit(c) || IsAsciiLetter(c);
        if (m_isInWord)
            Add({&c, 1});
        else if (c == '@')
            NoteAddress();
        ++m_place;
    }

    // Such as "&amp;".
    void SkipSign() {
        constexpr std::size_t kLongest = 10;
        const std::size_t end = Rest().substr(0, kLongest).find(';');
        m_place += end == kNone ? 1 : end + 1;
    }

    void SkipStyles() {
        constexpr std::string_view kEnd = "</style>";
        const std::size_t end = m_text.find(kEnd, m_place);
        m_place = end == kNone ? m_text.size() : end + kEnd.size();
    }

    void ReadTag() {
        const std::size_t end = std::min(m_text.find('>', m_place), m_text.size() - 1);
        const std::string_view tag = m_text.substr(m_place + 1, end - m_place - 1);
        m_place = end + 1;
        if (tag == "style")
            return SkipStyles();
        if (tag.starts_with("img "))
            ReadPicture(tag);
        const bool isQuote = tag.ends_with(" data-quoted");
        if (isQuote && m_letters.quoteEnd == 0)
            m_letters.quoteBegin = m_letters.all.size();
        if (tag.starts_with('/')) {
            if (m_depth > 0 && --m_depth == 0)
                m_letters.quoteEnd = m_letters.all.size();
            if (m_struckDepth > 0)
                --m_struckDepth;
        } else if (!IsVoid(tag)) {
            m_depth += isQuote || m_depth > 0;
            m_struckDepth += m_struckDepth > 0 || StrikesOut(tag);
        }
    }

    static bool StrikesOut(std::string_view tag) {
        static constexpr std::array<std::string_view, 3> kNames{"s", "del", "strike"};
        return std::ranges::count(kNames, tag.substr(0, tag.find(' '))) > 0 ||
               tag.find("line-through") != tag.npos;
    }

    // Where a mail is quoted as plain text, this may stand in its place.
    void ReadPicture(std::string_view tag) {
        constexpr std::string_view kName = " alt=\"";
        const std::size_t name = tag.find(kName);
        if (name == kNone)
            return;
        const std::string_view value = tag.substr(name + kName.size());
        m_letters.pictures += CReader(value.substr(0, value.find('"'))).Run().all;
    }

    static bool IsVoid(std::string_view tag) {
        static constexpr std::array<std::string_view, 6> kVoid{"br", "img", "hr", "wbr", "col", "area"};
        return std::ranges::count(kVoid, tag.substr(0, tag.find(' '))) > 0;
    }

    // One that somebody has written in brackets marks no company's notice.
    void NoteAddress() {
        if (m_place >= m_remarkEnd)
            m_letters.addresses.push_back(m_letters.all.size());
    }

    // What stands there for a picture or a file, or behind a link. None holds another one: else a text of
    // nothing but such signs would take half a minute.
    void SkipInsertion(std::string_view begin, std::string_view end) {
        constexpr std::size_t kLongest = 4000;
        m_place += begin.size();
        const std::string_view near = Rest().substr(0, kLongest), rest = near.substr(0, near.find(begin));
        const std::string_view inserted = rest.substr(0, rest.find(end));
        if (inserted.size() == rest.size())
            return;
        if (!IsInsertion(WithoutTags(inserted))) {
            m_remarkEnd = m_place + inserted.size();
            return;
        }
        m_place += inserted.size() + end.size();
        NoteAddress();
    }

    static std::string WithoutTags(std::string_view html) {
        std::string text;
        for (std::size_t end = 0; end < html.size();) {
            const std::size_t tag = std::min(html.find('<', end), html.size());
            text += html.substr(end, tag - end);
            end = std::min(html.find('>', tag), html.size() - 1) + 1;
        }
        boost::replace_all(text, "\u00a0", " ");
        boost::trim(text);
        return text;
    }

    // People write addresses in brackets, too, but among other words.
    static bool IsInsertion(std::string_view text) {
        const auto isIn = [](std::string_view words) {
            return [=](std::string_view sign) { return words.find(sign) != words.npos; };
        };
        static constexpr std::array<std::string_view, 2> kPictures{"image:", "cid:"};
        static constexpr std::array<std::string_view, 3> kAddresses{"://", "@", "www."};
        if (std::ranges::any_of(kPictures, isIn(text)) || text.starts_with("mailto:"))
            return true;
        const std::string_view last = text.substr(text.find_last_of(" \t\r\n") + 1);
        return std::ranges::any_of(kAddresses, isIn(last)) ? last == text : IsFileName(last);
    }

    static bool IsFileName(std::string_view text) {
        constexpr std::size_t kLongestType = 4;
        const std::size_t type = text.rfind('.') + 1;
        return type > 0 && type < text.size() && text.size() - type <= kLongestType &&
               IsAsciiLetter(text[type]);
    }

    bool SkipAddress() {
        static constexpr std::array<std::string_view, 3> kStarts{"http://", "https://", "www."};
        if (!StartsWithOneOf(Rest(), kStarts))
            return false;
        NoteAddress();
        static constexpr std::string_view kPause = "<wbr>";
        static constexpr std::array<std::string_view, 3> kEnds{"&lt;", "&gt;", "&quot;"};
        while (m_place < m_text.size() && !StartsWithOneOf(Rest(), kEnds))
            if (Rest().starts_with(kPause))
                m_place += kPause.size();
            else if (IsBlankOrTag())
                break;
            else
                ++m_place;
        return true;
    }

    bool IsBlankOrTag() const {
        return std::string_view(" \t\r\n<").find(m_text[m_place]) != kNone || Rest().starts_with("\u00a0");
    }

    // Of a list's item, or a day.
    bool SkipNumber() {
        std::size_t end = m_place;
        while (end < m_text.size() && IsDigit(m_text[end]))
            ++end;
        if (end == m_place || end > m_place + 2 || end == m_text.size() ||
            (m_text[end] != '.' && m_text[end] != ')'))
            return false;
        const std::size_t begin = std::exchange(m_place, end + 1);
        if (m_place < m_text.size() && !IsBlankOrTag()) {
            m_place = begin;
            return false;
        }
        auto& numbers = m_letters.numbers;
        if (numbers.empty() || numbers.back().first != m_letters.all.size())
            numbers.emplace_back(m_letters.all.size(), 0);
        numbers.back().second.set(std::stoi(std::string(m_text.substr(begin, end - begin))));
        return true;
    }

    // Passes over signs, accents of their own and emoji.
    void ReadLetter() {
        const std::size_t begin = m_place++;
        while (m_place < m_text.size() && (m_text[m_place] & 0xC0) == 0x80)
            ++m_place;
        const std::string_view letter = m_text.substr(begin, m_place - begin);
        static constexpr std::array<std::string_view, 7> kSigns{"\xC2",     "\xCC", "\xCD", "\xE2",
                                                                "\xE3\x80", "\xEF", "\xF0"};
        m_isInWord = !StartsWithOneOf(letter, kSigns);
        if (m_isInWord)
            Add(letter);
    }

    void Add(std::string_view letter) {
        const bool isStruckOut = m_struckDepth > 0;
        if (!std::exchange(m_wasStruckOut, isStruckOut) && isStruckOut)
            m_letters.all += kStruckOut;
        m_letters.all += letter;
    }

    const std::string_view m_text;
    std::size_t m_place = 0;
    std::size_t m_depth = 0; // within the quote
    std::size_t m_struckDepth = 0;
    std::size_t m_remarkEnd = 0; // of the last words in brackets
    bool m_isInWord = false, m_wasStruckOut = false;
    letters_t m_letters;
};

constexpr std::size_t kMostLetters = 100'000; // of a quote; nobody reads on

// So many letters in a row stand in two mails only if one quotes the other.
constexpr std::size_t kSure = 20;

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

bool MayQuote(std::string_view storedText) {
    return storedText.find(storedText.starts_with(kFormatted) ? " data-quoted>" : "&gt;") != kNone;
}

letters_t Read(std::string_view storedText) {
    return CReader(storedText).Run();
}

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
