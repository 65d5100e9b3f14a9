/*
 * Splits a mail header into fields and takes apart what stands in their values: encoded words,
 * quoted strings, comments and ids. The functions that measure look only at the beginning of their
 * text and return 0 if no complete item stands there, so callers can step over an item or leave
 * the text as it is. DecodeWords measures each word before ReadWord cuts it up, as ReadWord checks
 * nothing itself.
 */
#include "platform/mailwire/mime/HeaderText.h"

#include "platform/mailwire/mime/Decoding.h"
#include "platform/mailwire/mime/Gmime.h"

#include <algorithm>
#include <tuple>
#include <utility>
#include <vector>

namespace Mailwire {

namespace {

constexpr std::size_t kLongestField = 256 << 10; // some thousand recipients
constexpr std::size_t npos = std::string_view::npos;

// The next line with its continuations joined to it; empty at the end of the header. A return within it goes:
// no answer could be sent to what holds one.
std::string TakeLine(std::string_view& lines) {
    std::string line;
    do {
        const std::size_t end = std::min(lines.find('\n'), lines.size());
        std::string_view part = lines.substr(0, end);
        lines.remove_prefix(std::min(end + 1, lines.size()));
        if (part.ends_with('\r'))
            part.remove_suffix(1);
        // What exceeds the limit is still taken off the input, so the next call starts at a new
        // field and not within this one.
        line += part.substr(0, kLongestField - line.size());
    } while (!line.empty() && (lines.starts_with(' ') || lines.starts_with('\t')));
    std::erase(line, '\r');
    return line;
}

struct Word {
    std::string charset;
    std::string bytes;
};

// Needs a word that EncodedWordLength has accepted. In "=?utf-8?Q?a?=" the mark is at 7 and the
// size is 13, so the text starts at 10 and is 13 - 7 - 5 = 1 long.
Word ReadWord(std::string_view word) {
    const std::size_t mark = word.find('?', 2);
    const std::string_view charset = word.substr(2, mark - 2);
    std::string text(word.substr(mark + 3, word.size() - mark - 5));
    const bool isBase64 = g_ascii_tolower(word[mark + 1]) == 'b';
    // Comes before the escapes are decoded, so that an underscore written as "=5F" remains one.
    if (!isBase64)
        std::ranges::replace(text, '_', ' ');
    return {Lower(std::string(charset.substr(0, charset.find('*')))), // a language may follow
            isBase64 ? DecodeBase64(text) : DecodeEscapes(text, '=')};
}

} // namespace

std::string_view ForEachField(std::string_view lines, const TakeField& take) {
    std::vector<std::tuple<std::string, std::string, bool>> late;
    for (std::string line = TakeLine(lines); !line.empty(); line = TakeLine(lines)) {
        const std::string_view text = line;
        const std::size_t colon = text.find(':');
        if (colon == npos)
            continue;
        std::string name = Lower(Trim(text.substr(0, colon))), value = Trim(text.substr(colon + 1));
        // A line of just this length counts as cut as well.
        const bool isCut = line.size() == kLongestField;
        // A shorter name had blanks around it, as in "Subject :". Such fields are handed over
        // after all others, so a caller that keeps the first of a name prefers the one written
        // properly.
        if (name.size() == colon)
            take(name, std::move(value), isCut);
        else
            late.emplace_back(std::move(name), std::move(value), isCut);
    }
    for (auto& [name, value, isCut] : late)
        take(name, std::move(value), isCut);
    // What is left begins after the empty line, with the mail's body.
    return lines;
}

// Blanks and question marks are let pass inside, as senders write them; the next word's beginning is not.
std::size_t EncodedWordLength(std::string_view text) {
    const std::size_t mark = text.starts_with("=?") ? text.find('?', 2) : npos;
    if (mark == npos || mark + 2 >= text.size() || text[mark + 2] != '?' ||
        std::string_view("bBqQ").find(text[mark + 1]) == npos)
        return 0;
    // Starts behind the third question mark, or the "?=" in "?Q?=41?=" would end the word before
    // its text.
    for (std::size_t end = text.find('?', mark + 3); end != npos; end = text.find('?', end + 1)) {
        if (end + 1 < text.size() && text[end + 1] == '=')
            return end + 2;
        if (text[end - 1] == '=')
            break;
    }
    return 0;
}

std::size_t QuotedLength(std::string_view text) {
    const char* const bytes = text.data();
    for (std::size_t i = 1, size = text.starts_with('"') ? text.size() : 0; i < size; ++i) {
        if (bytes[i] == '"')
            return i + 1;
        // Steps over the escaped character, so that \" doesn't end the string.
        i += bytes[i] == '\\' ? 1 : 0;
    }
    return 0;
}

std::size_t CommentLength(std::string_view text) {
    // Comments may be nested: in "(a(b))" the depth goes 1, 2, 1, 0, and the length is 6.
    int depth = 0;
    for (std::size_t i = 0, size = text.starts_with('(') ? text.size() : 0; i < size; ++i) {
        depth += text[i] == '(' ? 1 : text[i] == ')' ? -1 : 0;
        if (depth == 0)
            return i + 1;
        i += text[i] == '\\' ? 1 : 0;
    }
    return 0;
}

// Needs both quotation marks, as QuotedLength measures them; a shorter text would make the size
// wrap.
std::string Unquote(std::string_view quoted) {
    const std::string_view inner = quoted.substr(1, quoted.size() - 2);
    if (inner.find('\\') == npos)
        return std::string(inner);
    std::string text;
    for (std::size_t i = 0; i < inner.size(); ++i) {
        // Only before punctuation is a backslash an escape: \" becomes a quotation mark, while
        // "C:\dir" keeps its backslash.
        const bool isEscape = inner[i] == '\\' && i + 1 < inner.size() && g_ascii_ispunct(inner[i + 1]);
        text += inner[isEscape ? ++i : i];
    }
    return text;
}

std::string WithoutComments(std::string_view text) {
    std::string rest;
    for (std::size_t open; (open = text.find('(')) != npos;) {
        const std::size_t length = CommentLength(text.substr(open));
        // A parenthesis that is never closed is no comment; it stays, with all that follows.
        if (length == 0)
            break;
        rest += text.substr(0, open);
        text.remove_prefix(open + length);
    }
    return rest.append(text);
}

// A letter may be split between two words, so those of one character set are converted together; but not
// past the sequence that ends Japanese text, after which another one counts as damage.
std::string DecodeWords(std::string_view text, bool isAmongChinese) {
    std::string decoded;
    Word run;
    // Exchanging the bytes for none empties the run, so a second call adds nothing.
    const auto endRun = [&] {
        if (!run.bytes.empty())
            decoded += ToUtf8(std::exchange(run.bytes, {}), run.charset);
    };
    std::size_t done = 0;
    for (std::size_t start = text.find("=?"); start != npos; start = text.find("=?", start)) {
        const std::size_t length = EncodedWordLength(text.substr(start));
        if (length == 0) {
            start += 2;
            continue;
        }
        const std::string_view between = text.substr(done, start - done);
        // Blanks between two encoded words belong to the encoding and are dropped: "=?utf-8?Q?a?=
        // =?utf-8?Q?b?=" gives "ab". Before the first word they are kept.
        const bool follows = done > 0 && between.find_first_not_of(" \t") == npos;
        const Word word = ReadWord(text.substr(start, length));
        if (!follows || word.charset != run.charset || run.bytes.ends_with("\x1b(B") ||
            run.bytes.ends_with("\x1b(J"))
            endRun();
        // Must come after the run has ended, since this text stands behind it.
        if (!follows)
            decoded += ToValidUtf8(std::string(between), isAmongChinese);
        run.charset = word.charset;
        run.bytes += word.bytes;
        done = start += length;
    }
    endRun();
    return decoded + ToValidUtf8(std::string(text.substr(done)), isAmongChinese);
}

std::string ReadId(std::string_view text) {
    // Leading comments go first, so that a "<" inside one isn't taken for the id's: "(<x>) <a@b>"
    // gives "a@b".
    while (const std::size_t length = text.starts_with(' ') ? 1 : CommentLength(text))
        text.remove_prefix(length);
    const std::size_t open = text.find('<');
    if (open == npos)
        return ToValidUtf8(Trim(WithoutComments(text)));
    // Passes over doubled brackets. Without a closing one, the id reaches to the end of the text.
    text.remove_prefix(std::min(text.find_first_not_of('<', open), text.size()));
    return ToValidUtf8(Trim(text.substr(0, text.find('>'))));
}

} // namespace Mailwire
