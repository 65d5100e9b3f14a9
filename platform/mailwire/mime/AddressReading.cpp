/*
 * Turns the value of an address header into JSON records with an email and a name, and copes with
 * much that breaks the rules. AddressReader goes through the value once: ReadNext looks at the
 * next sign and gathers words, a bracketed address and a comment for the current entry. EndEntry,
 * called at a comma, a semicolon, the end or where another address begins, decides which words are
 * addresses and which are the name. Add then cleans both and appends the record. Words that may
 * belong to the next entry wait in m_loose.
 */
#include "platform/mailwire/mime/AddressReading.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "platform/mailwire/mime/Decoding.h"
#include "platform/mailwire/mime/Gmime.h"
#include "platform/mailwire/mime/HeaderText.h"
#include "platform/mailwire/record/AddressLook.h"
#include "platform/mailwire/record/LetterLook.h"

#include <boost/algorithm/string.hpp>

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

namespace Mailwire {

namespace {

using json11::Json;

constexpr std::size_t npos = std::string_view::npos;

void Join(std::string& text, const char* between, std::string_view more) {
    // Nothing is put between when either side is empty, so callers needn't check for missing
    // parts.
    if (!text.empty() && !more.empty())
        text += between;
    text += more;
}

// By false letters a name looks like a friend's: among Latin ones in a word, or as words beside Latin ones.
// Alone they are a name, such as that of many a Russian. Capitals may be a company's, as in "MTC Support".
bool PassesForLatin(const std::string& name) {
    Letters word, all;
    bool hasFalseWord = false;
    // An ASCII name holds no false letters and skips the loop.
    for (const char* next = g_str_is_ascii(name.c_str()) ? "" : name.c_str(); *next;) {
        const char* const sign = std::exchange(next, g_utf8_next_char(next));
        if (g_unichar_isalpha(g_utf8_get_char(sign))) {
            word.Add({sign, next});
            all.Add({sign, next});
        } else if (static_cast<unsigned char>(*sign) < 0x80) {
            // An ASCII sign that is no letter ends the word. Other signs don't, so one put between
            // two letters can't hide that they are mixed.
            word = {};
        }
        if (word.areFalse && word.areLatin)
            return true;
        // At the end of the name this reads the closing NUL, which is no letter, so the last word
        // counts as whole too.
        const bool isWhole = !g_unichar_isalpha(g_utf8_get_char(next));
        hasFalseWord |= isWhole && word.areFalse && word.areSmall && !word.areOthers;
    }
    return hasFalseWord && (all.areLatin || all.areRare) && !all.areOthers;
}

// Where a name is missing, people see what stands before the last "@".
std::string NameOfNameless(std::string_view email) {
    const std::size_t end = email.rfind('@');
    const bool holdsAnother = WithPlainSigns(email.substr(0, end)).find('@') != npos;
    // For "ann@x@y" this is "y", the host that counts; "ann@x" gives nothing. Without any "@" the
    // position wraps to 0 and the whole text would be taken.
    return holdsAnother ? std::string(email.substr(end + 1)) : "";
}

// Good for one Read, which uses up the value and moves the records out. It keeps views into the
// value, which must outlive it.
class AddressReader {
public:
    AddressReader(std::string_view value, bool isSender, bool isAmongChinese)
        : m_rest(value)
        , m_isSender(isSender)
        , m_isAmongChinese(isAmongChinese) {}

    Json::array Read() {
        // Each ReadNext takes at least one byte, so this ends.
        while (!m_rest.empty() && m_addresses.size() < kMostAddresses)
            ReadNext();
        // The end counts as a semicolon, so that words still waiting for a next entry are dealt
        // with.
        EndEntry(';');
        return std::move(m_addresses);
    }

private:
    struct Word {
        // As it stands in the header, quotes included; this becomes the address, while the text
        // goes into names.
        std::string_view written;
        std::string text;
        bool hasAt = false; // outside quotes
    };

    std::string_view Take(std::size_t length) {
        // A length of npos takes all the rest, which callers use when a search finds nothing.
        const std::string_view taken = m_rest.substr(0, length);
        m_rest.remove_prefix(taken.size());
        return taken;
    }

    // What found no end once is not looked for again.
    std::size_t Measure(bool& mayEnd, std::size_t (*length)(std::string_view)) {
        // A value full of "(" without a ")" would otherwise be searched to its end for each of
        // them. At 0 the sign is read as plain text.
        const std::size_t found = mayEnd ? length(m_rest) : 0;
        mayEnd = found > 0;
        return found;
    }

    // The rest of a group.
    bool HoldsAddress() const {
        const std::size_t next = m_rest.find_first_of("@;");
        return next != npos && m_rest[next] == '@';
    }

    void ReadNext() {
        const char c = m_rest.front();
        // A ">" is skipped like a space, as ReadBracketed leaves it behind.
        if (c == ' ' || c == '\t' || c == '>') {
            Take(1);
        } else if (c == ',' || c == ';') {
            EndEntry(Take(1).front());
        } else if (c == ':') {
            Take(1);
            EndGroupName();
        } else if (c == '<') {
            ReadBracketed();
        } else if (const std::size_t length = c == '(' ? Measure(m_commentsEnd, CommentLength) : 0) {
            m_comment = Unquote(Take(length));
        } else {
            ReadWord();
        }
    }

    std::size_t PlainLength() const {
        // Starts at 1, so that a quote or parenthesis without an end is taken as text and the
        // reading moves on.
        std::size_t length = 1;
        const char* const bytes = m_rest.data();
        for (const std::size_t size = m_rest.size(); length < size; ++length) {
            // A quote, "=" or "[" ends the piece but not the word; ReadWord looks at it anew.
            // strchr finds the NUL that closes its list as well, so a NUL byte also ends a piece.
            if (std::strchr(" \t,;:<>(\"=[", bytes[length]))
                break;
        }
        return length;
    }

    void ReadWord() {
        Word word;
        const char* const begin = m_rest.data();
        do {
            const char c = m_rest.front();
            const std::size_t encoded = c == '=' ? EncodedWordLength(m_rest) : 0;
            if (const std::size_t quoted = c == '"' ? Measure(m_quotesEnd, QuotedLength) : 0) {
                word.text += Unquote(Take(quoted));
            } else if (encoded > 0) {
                // Stays encoded here; Add decodes the name once it is complete.
                word.text += Take(encoded);
            } else {
                // In "ann@[IPv6:2001::1]" the colons belong to the host, so all before the "]" is
                // taken in one piece.
                const bool isNumberedHost = c == '[' && word.text.ends_with('@');
                const std::string_view plain = Take(isNumberedHost ? m_rest.find(']') : PlainLength());
                word.hasAt |= plain.find('@') != npos;
                word.text += plain;
            }
        } while (!m_rest.empty() && std::string_view(" \t,;:<>(").find(m_rest.front()) == npos);
        word.written = {begin, m_rest.data()};
        if (m_bracketed && word.hasAt) // another address, without a comma before it
            EndEntry(';');
        // Added after EndEntry, which empties m_words, so that the word belongs to the new entry.
        m_words.push_back(std::move(word));
    }

    void ReadBracketed() {
        if (m_bracketed)
            EndEntry(';');
        Take(1);
        // In "<@a,@b:j@x>" the comma is part of the route, so the end is looked for from the colon
        // on. What is left after the route is cut off is "j@x".
        const std::size_t routeEnd = m_rest.starts_with('@') ? m_rest.find_first_of("<>:") : 0;
        std::string address = Trim(WithoutComments(Take(m_rest.find_first_of("<>,", routeEnd))));
        if (address.starts_with('@') || address.starts_with("mailto:")) // a route may come first
            address.erase(0, address.find(':') + 1);
        // Turns "j @ x" into "j@x", but spaces in a quoted name before the "@" count.
        if (!address.starts_with('"'))
            std::erase_if(address, [](char c) { return c == ' ' || c == '\t'; });
        m_bracketed = std::move(address);
    }

    // A group may be called like somebody's address. Nobody is in it where none follows.
    void EndGroupName() {
        // "Friends: ann@x;" loses its first word as the group's name, while "ann@x:;" keeps the
        // address, since none follows.
        if (m_bracketed || (std::ranges::any_of(m_words, &Word::hasAt) && !HoldsAddress()))
            return EndEntry(';');
        m_words.clear();
        m_comment.clear();
    }

    // Words without an address before a comma are the beginning of the next name, as in "Doe, John <j@x>".
    void EndEntry(char mark) {
        // Next to a bracketed address no word counts as one, so in "ann@x <j@y>" the first is the
        // name.
        const auto count = m_bracketed ? 0 : std::ranges::count_if(m_words, &Word::hasAt);
        std::string name;
        for (const Word& word : m_words)
            Join(name, " ", count > 0 && word.hasAt ? "" : word.text);
        // For "Doe, John <j@x>" the first entry left "Doe" in m_loose, and here the name becomes
        // "Doe, John".
        if (m_bracketed && !name.empty()) {
            std::string whole;
            for (const Word& loose : std::exchange(m_loose, {}))
                Join(whole, ", ", loose.text);
            Join(whole, ", ", name);
            name = std::move(whole);
        }
        if (!m_bracketed && count == 0 && !name.empty())
            m_loose.push_back({m_words.size() == 1 ? m_words.front().written : "", name});
        // No bracketed address can claim the waiting words any more, so they are added on their
        // own, before this entry's address to keep the order.
        if (m_bracketed || count > 0 || mark != ',')
            AddLoose();
        // The old style "j@x (Ann Lee)" has its name in the comment.
        if (name.empty())
            name = std::move(m_comment);
        else if (const std::string whole = name + " " + m_comment; Varnu::WithoutMember(whole) != whole)
            name = whole; // as some lists name a member: "Ann Lee <pets@x> (via pets Mailing List)"
        if (m_bracketed)
            Add(*m_bracketed, name);
        for (const Word& word : m_words) {
            // With several addresses in one entry nobody knows whose the name is, so none gets it.
            if (count > 0 && word.hasAt)
                Add(word.written, count == 1 ? name : "");
        }
        m_words.clear();
        m_comment.clear();
        m_bracketed.reset();
    }

    // A plain word alone is a user of the sender's own host.
    void AddLoose() {
        for (const Word& loose : std::exchange(m_loose, {})) {
            // Quoted or encoded words are names and are dropped. Several words together have
            // nothing in "written", which Add turns away.
            if (loose.written.find_first_of("\"=()") == npos)
                Add(loose.written, "");
        }
    }

    void Add(std::string_view written, const std::string& name) {
        if (written.empty() || m_addresses.size() >= kMostAddresses)
            return;
        std::string address(written);
        std::ranges::replace_if(address, Varnu::AsciiText::IsControl, '?'); // or it would vanish
        const std::string email = WithoutDisguise(ToValidUtf8(std::move(address)), m_isSender);
        const std::string plainName = WithPlainSigns(Varnu::PlainName(DecodeWords(name, m_isAmongChinese)));
        // A name that passes for Latin is dropped altogether; the record then gets what
        // NameOfNameless finds, often an empty name.
        const std::string shown = PassesForLatin(plainName) ? "" : WithoutOtherAddresses(plainName, email);
        Json::object record;
        record.emplace("email", email);
        record.emplace("name", shown.empty() ? NameOfNameless(email) : shown);
        m_addresses.emplace_back(std::move(record));
    }

    std::string_view m_rest;
    const bool m_isSender;
    const bool m_isAmongChinese;
    // Both turn false for good when Measure finds no end.
    bool m_quotesEnd = true;
    bool m_commentsEnd = true;
    Json::array m_addresses;
    std::vector<Word> m_loose;

    // Of the entry that is being read.
    std::vector<Word> m_words;
    std::string m_comment;
    // An empty "<>" sets it too: the entry then has an address, if one that gives no record, and
    // its words are not taken for others.
    std::optional<std::string> m_bracketed;
};

} // namespace

Json::array ReadAddresses(std::string_view value, bool isSender, bool isAmongChinese) {
    return AddressReader(value, isSender, isAmongChinese).Read();
}

} // namespace Mailwire
