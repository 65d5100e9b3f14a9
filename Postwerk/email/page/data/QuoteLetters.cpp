/*
 * Reduces a stored mail, cleaned HTML or plain text with "<br>" and escaped signs, to its letters
 * and digits, so that a quote can be compared with an earlier mail although blanks, punctuation
 * and layout have changed. One pass goes over the text in steps; a step adds a letter or passes
 * over something else, and may note where an address, a list's number or a tick stood. Such places
 * are byte offsets into the letters gathered so far and thus ascend, as the binary searches in
 * QuoteRemarks.cpp need. In HTML a marked element bounds the quote; in plain text it is looked for
 * beforehand.
 */
#include "Postwerk/email/page/data/QuoteLetters.h"

#include <boost/algorithm/string/replace.hpp>
#include <boost/algorithm/string/trim.hpp>

#include <algorithm>
#include <array>
#include <utility>

namespace Varnu::UI::QuoteRemarks {
namespace {

constexpr std::size_t kNone = std::string_view::npos;
constexpr std::string_view kFormatted = "<div class=\"zorvan-mail"; // how cleaned HTML begins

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

// Holds only a view of the text, which must outlive the reader. `m_place` and `m_lineBegin` count
// bytes of the text, but places in `m_letters` count bytes of `m_letters.all`; the two must not be
// mixed.
class CReader {
public:
    explicit CReader(std::string_view text) : m_text(text) {}

    // Can run only once, since it moves the result out. A plain text without a quote gets an empty
    // one at 0.
    letters_t Run() {
        m_letters.all.reserve(m_text.size());
        if (!m_text.starts_with(kFormatted)) {
            const auto [begin, end] = FindClosingQuote();
            ReadTo(begin);
            BeginQuote();
            ReadTo(end);
            EndQuote();
        }
        ReadTo(m_text.size());
        return std::move(m_letters);
    }

private:
    std::string_view Rest() const { return m_text.substr(m_place); }

    // The lines that the reading pane folds (see plaintext.js), with the one that announces them.
    std::pair<std::size_t, std::size_t> FindClosingQuote() const {
        // Of several quoted blocks the last one wins, as a new block overwrites `begin`. Blank
        // lines neither end a block nor part it from its announcement. In "Hi<br>Ann
        // wrote:<br><br>&gt; Yes<br>Bye", `begin` is 6, where "Ann wrote:" starts, and `end` lies
        // behind "Yes".
        constexpr std::string_view kLineEnd = "<br>";
        std::size_t begin = 0, end = 0, announced = kNone;
        bool isQuoted = false;
        for (std::size_t start = 0, lineEnd; start < m_text.size(); start = lineEnd + kLineEnd.size()) {
            lineEnd = std::min(m_text.find(kLineEnd, start), m_text.size());
            const std::string_view line = m_text.substr(start, lineEnd - start);
            if (line.starts_with("&gt;")) {
                // Without an announcement `announced` is kNone, the largest value, so the minimum
                // is `start`.
                begin = std::exchange(isQuoted, true) ? begin : std::min(start, announced);
                end = lineEnd;
            } else if (const std::size_t last = line.find_last_not_of(" \t\r\n"); last != line.npos) {
                isQuoted = false;
                const std::string_view words = line.substr(0, last + 1);
                announced = EndsInColon(words) ? start : kNone;
            }
        }
        return {begin, end};
    }

    void BeginQuote() {
        m_letters.quoteBegin = m_letters.all.size();
        m_letters.quoteLines = {m_letters.quoteBegin};
        // Both are set to the same count, by which MarkHere() knows that the quote has no mark
        // yet.
        m_letters.quoteMarksBegin = m_letters.quoteMarksEnd = m_letters.marks.size();
        m_lineBegin = m_place;
        m_isInHead = true;
    }

    void EndQuote() {
        m_letters.quoteEnd = m_letters.all.size();
        m_letters.quoteMarksEnd = m_letters.marks.size();
    }

    // A quote begins with a line such as "Ann wrote:", or several such as "From: Ann".
    void EndLine(std::size_t end) {
        // ReadTag() has already moved `m_place` behind the tag, so the next line begins there,
        // while `end` is where the tag itself starts.
        const std::size_t begin = std::exchange(m_lineBegin, m_place);
        m_lineStart = m_letters.all.size();
        auto& lines = m_letters.quoteLines;
        // A line that gave no letters is passed over, so blank lines don't end the head.
        if (!m_isInHead || m_lineStart == lines.back())
            return;
        const std::string line = WithoutTags(m_text.substr(begin, end - begin));
        const bool isFirst = lines.back() == m_letters.quoteBegin, isAnnouncement = EndsInColon(line);
        m_isInHead = !isAnnouncement && HasLabel(line);
        // The quote's own beginning stays a candidate only if its first line is no head. "From:
        // Ann", "Sent: Monday", "Hi Bob" give 7 and 17, counted from the quote's start; "Hi Bob",
        // "Yes" give 0 and 5.
        if (isFirst && (isAnnouncement || m_isInHead))
            lines.clear();
        if (isFirst || isAnnouncement || m_isInHead)
            lines.push_back(m_lineStart);
    }

    static bool EndsInColon(std::string_view line) { return line.ends_with(':') || line.ends_with("："); }

    static bool HasLabel(std::string_view line) {
        // In bytes. A colon further on is taken for part of a sentence.
        constexpr std::size_t kLongest = 24;
        const std::string_view begin = line.substr(0, kLongest);
        return begin.find(':') != kNone || begin.find("：") != kNone || begin.starts_with("--");
    }

    static bool EndsLine(std::string_view tag) {
        static constexpr std::array<std::string_view, 9> kNames{"br", "p",  "div",   "tr",        "li",
                                                                "hr", "ol", "table", "blockquote"};
        // Removes one character or none, so a closing tag ends a line just as an opening one does.
        tag.remove_prefix(tag.starts_with('/'));
        return std::ranges::count(kNames, tag.substr(0, tag.find(' '))) > 0;
    }

    // Whether nothing else follows on the line.
    bool EndsLineAt(std::size_t place) const {
        // Blanks, closing punctuation and tags within a line are passed over; a tag that ends the
        // line, or the end of the text, decides for true. It only looks ahead and leaves `m_place`
        // alone.
        while (place < m_text.size()) {
            const std::string_view rest = m_text.substr(place);
            if (rest.starts_with("\u00a0")) {
                place += 2;
            } else if (std::string_view(" \t\r\n.,;!?)]").find(rest[0]) != kNone) {
                ++place;
            } else if (rest[0] == '<') {
                const std::string_view tag = rest.substr(1, rest.find('>') - 1);
                if (EndsLine(tag))
                    return true;
                place += tag.size() + 2;
            } else {
                return false;
            }
        }
        return true;
    }

    void ReadTo(std::size_t end) {
        // A step takes a whole tag, address or insertion, so `m_place` may come to lie beyond
        // `end`. Each step must move it on, or this never ends.
        while (m_place < end)
            Step();
    }

    void Step() {
        const char c = m_text[m_place];
        // Reset here, so only a step that reads a letter or digit keeps the word going; tags and
        // signs end it.
        const bool isInWord = std::exchange(m_isInWord, false);
        if (c == '<')
            return ReadTag();
        if (c == '[')
            return SkipInsertion("[", "]");
        if (c == '&')
            return Rest().starts_with("&lt;") ? SkipInsertion("&lt;", "&gt;") : SkipSign();
        // Only at a word's start: within "112." the last two digits would else be taken for a
        // list's "12." and be lost.
        if (!isInWord && (SkipAddress() || SkipNumber()))
            return;
        if (static_cast<unsigned char>(c) >= 0x80)
            return ReadLetter(isInWord);
        m_isInWord = IsDigit(c) || IsAsciiLetter(c);
        if (m_isInWord)
            Add(m_text.substr(m_place, 1), isInWord);
        else if (c == '@')
            NoteAddress();
        ++m_place;
    }

    // Such as "&amp;".
    void SkipSign() {
        constexpr std::size_t kLongest = 10;
        // The limit keeps a bare "&" from swallowing the text up to some distant semicolon;
        // without one nearby, only the "&" is passed over.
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
        const std::size_t begin = std::exchange(m_place, end + 1);
        if (EndsLine(tag))
            EndLine(begin);
        // Leaves before the depths are counted, because SkipStyles() passes over the closing tag
        // as well.
        if (tag == "style")
            return SkipStyles();
        if (tag.starts_with("img "))
            ReadPicture(tag);
        const bool isQuote = tag.ends_with(" data-quoted");
        // Once a quote has ended, a further one doesn't move the beginning; its closing tag only
        // moves the end on. What stands between them then counts as part of the quote.
        if (isQuote && m_letters.quoteEnd == 0)
            BeginQuote();
        if (tag.starts_with('/')) {
            // Depths count all open elements from the quote's or the struck one's tag on, so the
            // closing tag that brings them back to 0 is its own, whatever its name. This needs
            // balanced HTML, and void tags must stay out of the count.
            if (m_depth > 0 && --m_depth == 0)
                EndQuote();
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
        // Read by the same rules as a mail, so that its letters can be found in a quote's. If it
        // has none but a sign, as with an emoji sent as a picture, the sign is noted in this mail
        // as if it were written there.
        const letters_t words = CReader(value.substr(0, value.find('"'))).Run();
        m_letters.pictures += words.all;
        for (const auto& mark : words.marks)
            if (words.all.empty() && !mark.signs.empty())
                NoteSign(mark.signs);
    }

    static bool IsVoid(std::string_view tag) {
        static constexpr std::array<std::string_view, 6> kVoid{"br", "img", "hr", "wbr", "col", "area"};
        return std::ranges::count(kVoid, tag.substr(0, tag.find(' '))) > 0;
    }

    // One that somebody has written in brackets marks no company's notice.
    void NoteAddress() {
        // SkipInsertion() sets `m_remarkEnd` when it leaves words in brackets to be read.
        if (m_place >= m_remarkEnd)
            m_letters.addresses.push_back(m_letters.all.size());
    }

    // What stands there for a picture or a file, or behind a link. None holds another one: else a text of
    // nothing but such signs would take half a minute.
    void SkipInsertion(std::string_view begin, std::string_view end) {
        constexpr std::size_t kLongest = 4000;
        m_place += begin.size();
        // Cut off at the next opening sign, so that no insertion holds another. If no closing sign
        // comes before that, only the opening one is passed over.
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
            // An unclosed tag takes the rest of the text with it.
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
        // Without a blank, npos + 1 wraps to 0 and the whole text is the last word. An address
        // must be all there is, but a file's name may have words before it: "photo 1.jpg" is an
        // insertion.
        const std::string_view last = text.substr(text.find_last_of(" \t\r\n") + 1);
        return std::ranges::any_of(kAddresses, isIn(last)) ? last == text : IsFileName(last);
    }

    static bool IsFileName(std::string_view text) {
        constexpr std::size_t kLongestType = 4;
        // 0 if there is no dot, as npos + 1 wraps around.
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
        // Two digits at most, as `numbers` has room for 0 to 99.
        if (end == m_place || end > m_place + 2 || end == m_text.size() ||
            (m_text[end] != '.' && m_text[end] != ')'))
            return false;
        const std::size_t begin = std::exchange(m_place, end + 1);
        // In "3.5" a digit follows the dot, so the place is restored and the digits are read as
        // letters. "12. Hello" sets number 12 and adds no digits.
        if (m_place < m_text.size() && !IsBlankOrTag()) {
            m_place = begin;
            return false;
        }
        auto& mark = MarkHere();
        mark.numbers.set(std::stoi(std::string(m_text.substr(begin, end - begin))));
        mark.endsLine |= EndsLineAt(m_place);
        return true;
    }

    letters_t::mark_t& MarkHere() {
        auto& marks = m_letters.marks;
        const std::size_t place = m_letters.all.size();
        // At the quote's first mark, and at the first one behind it, a new mark is begun even at
        // the same place; else signs from inside and outside the quote would share one. It also
        // keeps back() from being called on an empty list.
        const bool isAtEdge =
            marks.size() == m_letters.quoteMarksBegin || marks.size() == m_letters.quoteMarksEnd;
        if (isAtEdge || marks.back().place != place || marks.back().endsLine)
            marks.emplace_back().place = place;
        return marks.back();
    }

    // Passes over signs and accents of their own.
    void ReadLetter(bool isInWord) {
        // Takes one UTF-8 character: its first byte and the continuation bytes behind it.
        const std::size_t begin = m_place++;
        while (m_place < m_text.size() && (m_text[m_place] & 0xC0) == 0x80)
            ++m_place;
        const std::string_view letter = m_text.substr(begin, m_place - begin);
        static constexpr std::array<std::string_view, 7> kSigns{"\xC2",     "\xCC", "\xCD", "\xE2",
                                                                "\xE3\x80", "\xEF", "\xF0"};
        // Compared by first bytes, so an entry rules out every character that begins with them,
        // such as the no-break space with "\xC2". Such a sign also ends the word.
        m_isInWord = !StartsWithOneOf(letter, kSigns);
        if (m_isInWord)
            Add(letter, isInWord);
        else if (IsAnswer(letter))
            NoteSign(letter);
    }

    void NoteSign(std::string_view sign) {
        // `m_place` must already lie behind the sign, as EndsLineAt() looks at what follows. Of
        // two ticks in a row, the first doesn't end the line, so the second joins its mark.
        auto& mark = MarkHere();
        mark.signs += sign;
        mark.endsLine |= EndsLineAt(m_place);
    }

    static bool IsAnswer(std::string_view sign) {
        static constexpr std::array<std::string_view, 12> kTicks{"✅", "✓", "✔", "☑", "☒", "✗",
                                                                 "✘", "✕", "✖", "❌", "❎", "❤"};
        constexpr std::string_view kEmoji = "\xF0\x9F";
        return sign.starts_with(kEmoji) || std::ranges::count(kTicks, sign) > 0;
    }

    // Before other words, a letter may be a list's sign, and programs make a "J" of a smile.
    bool IsWord(std::string_view letter) const {
        // Works only if `letter` is a view into `m_text` itself, not a copy.
        const std::size_t end = letter.data() + letter.size() - m_text.data();
        const unsigned char next = end < m_text.size() ? m_text[end] : ' ';
        const bool goesOn = IsDigit(next) || IsAsciiLetter(next) || (next > 0xC2 && next != 0xE2);
        const bool isFirst = m_letters.all.size() == m_lineStart;
        // In "a) Apples" the "a" is first on its line with words behind it, and doesn't count; an
        // "x" there does, and so does an "a" that is alone on its line.
        return !goesOn && letter != "J" && (!isFirst || letter == "x" || letter == "X" || EndsLineAt(end));
    }

    void Add(std::string_view letter, bool isInWord) {
        // Noted before anything is appended, so the place is that of the letter, or of the
        // kStruckOut put before it.
        if (!isInWord && IsWord(letter))
            m_letters.loneLetters.push_back(m_letters.all.size());
        const bool isStruckOut = m_struckDepth > 0;
        // The exchange has to come first in the condition, so that it runs for unstruck letters,
        // too; else only the first struck passage would get its sign. "no <s>ab</s>" becomes "no",
        // kStruckOut, "ab". As UTF-8 has no byte 0xFF, the sign can't be mistaken for a letter.
        if (!std::exchange(m_wasStruckOut, isStruckOut) && isStruckOut)
            m_letters.all += kStruckOut;
        m_letters.all += letter;
    }

    const std::string_view m_text;
    std::size_t m_place = 0;
    std::size_t m_depth = 0; // within the quote
    std::size_t m_struckDepth = 0;
    std::size_t m_remarkEnd = 0;                  // of the last words in brackets
    std::size_t m_lineBegin = 0, m_lineStart = 0; // in the text, and among the letters
    bool m_isInWord = false, m_wasStruckOut = false;
    bool m_isInHead = false; // of the quote
    letters_t m_letters;
};

} // namespace

bool MayQuote(std::string_view storedText) {
    // Only a quick search, without reading the mail. In plain text "&gt;" may also close an
    // address, so true doesn't prove a quote.
    return storedText.find(storedText.starts_with(kFormatted) ? " data-quoted>" : "&gt;") != kNone;
}

letters_t Read(std::string_view storedText) {
    return CReader(storedText).Run();
}

} // namespace Varnu::UI::QuoteRemarks
