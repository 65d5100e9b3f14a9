/*
 * Sorts a server's refusal into a Result, as a NO or otherwise and as temporary or not, and tells
 * when the server has lost the session. The bracketed code is weighed first, and the words are
 * searched where it leaves the matter open. For that search quotations and addresses are dropped,
 * the rest is reduced to words in small letters, and a phrase that the command or folder name
 * holds too does not count.
 */
#include "platform/mailwire/imap/Refusal.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "platform/mailwire/mime/Decoding.h"

#include <algorithm>
#include <functional>
#include <span>

namespace Mailwire {

namespace {

using Varnu::PluginNS::StringFormatUtils;
using Words = std::span<const std::string_view>;

constexpr std::size_t kLongestText = 2000; // bytes, of which people read the first ones

// These lists are in small letters because HasCodeOf lowers the server's code and then compares it
// whole.
constexpr std::string_view kCodesOfNotNow[] = {"unavailable", "inuse", "limit", "throttled", "serverbug"};
constexpr std::string_view kCodesOfSignIn[] = {"authenticationfailed", "authorizationfailed", "expired"};
// Nothing is wrong with the server and the session.
constexpr std::string_view kCodesOfRequest[] = {"nonexistent", "trycreate", "alreadyexists",
                                                "overquota",   "noperm",    "cannot"};

// For the many servers that say it in words only, of which the last may be longer.
constexpr std::string_view kWordsOfNotNow[] = {
    "try again later", "try later",      "too many",          "temporar",  "bandwidth limit",    "rate limit",
    "server busy",     "server is busy", "frequency limited", "throttled", "server unavailable",
};
constexpr std::string_view kWordsOfLostSession[] = {
    "not connected", "not authenticated", "not logged in",   "log in again",
    "login again",   "invalid state",     "session expired",
};

std::string_view ReadCode(const Response& refusal) {
    const std::string_view code = refusal.GetCode();
    return code.substr(0, code.find(' '));
}

bool HasCodeOf(Words codes, const Response& refusal) {
    return std::ranges::find(codes, Varnu::AsciiText::Lower(ReadCode(refusal))) != codes.end();
}

constexpr bool IsLetterOrDigit(char c) {
    return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
}

// In small letters, each behind a blank.
std::string ReadWords(std::string_view text) {
    std::string words = ' ' + Varnu::AsciiText::Lower(text);
    // Lowering has to come first, as IsLetterOrDigit knows small letters only. "Try-again later"
    // becomes " try again later".
    std::ranges::replace_if(words, std::not_fn(IsLetterOrDigit), ' ');
    return words;
}

// Which addresses and quotations are.
std::string LeaveOutNames(std::string_view text) {
    std::string rest;
    while (!text.empty()) {
        const std::size_t close = text.front() == '"' ? text.find('"', 1) : text.npos;
        const std::size_t end = close == text.npos ? text.find_first_of(" \"", 1) : close + 1;
        const std::string_view piece = text.substr(0, end);
        if (close == text.npos && piece.find('@') == piece.npos)
            rest += piece;
        text.remove_prefix(piece.size());
    }
    return rest;
}

bool SaysOneOf(Words phrases, const Response& refusal, const std::string& named) {
    const std::string said = ReadWords(LeaveOutNames(refusal.GetStatusText())), names = ReadWords(named);
    return std::ranges::any_of(phrases, [&](std::string_view phrase) {
        // The blank ties a phrase to the start of a word while its end stays open: "temporar"
        // finds "temporarily".
        const std::string words = ' ' + std::string(phrase);
        return said.find(words) != said.npos && names.find(words) == names.npos;
    });
}

} // namespace

bool TellsOfLostSession(const Response& refusal, const std::string& named) {
    return !HasCodeOf(kCodesOfRequest, refusal) && SaysOneOf(kWordsOfLostSession, refusal, named);
}

Result ReadRefusal(const Response& refusal, const std::string& named) {
    Result result = Refused(refusal.kind.Is("NO") ? Refusal::No : Refusal::Bad, ReadStatusText(refusal),
                            ToValidUtf8(std::string(ReadCode(refusal))));
    // A known code outweighs the words: "[OVERQUOTA] Too many mails" is not temporary, but "Too
    // many connections" without a code is, unless the command or folder says "too many" itself.
    result.isTemporaryRefusal =
        HasCodeOf(kCodesOfNotNow, refusal) ||
        (!HasCodeOf(kCodesOfSignIn, refusal) && !HasCodeOf(kCodesOfRequest, refusal) &&
         SaysOneOf(kWordsOfNotNow, refusal, named));
    return result;
}

std::string ReadStatusText(const Response& response) {
    return StringFormatUtils::Shorten(ToValidUtf8(std::string(response.GetStatusText())), kLongestText);
}

} // namespace Mailwire
