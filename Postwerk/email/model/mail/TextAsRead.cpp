/*
 * Turns a mail's stored HTML into the text for the pane, and into the one for answers and prints.
 * Note keeps one reading for each mail in g_readings. Get starts from GetForPane, which has
 * already taken the web pictures out of unwanted mail, and then strips the styles if the reading
 * was plain, or else settles each media rule by the conditions that held. All of this scans
 * characters without parsing, and so depends on text that was cleaned before it was stored.
 */
#include "Postwerk/email/model/mail/TextAsRead.h"

#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/store/FolderType.h"
#include "Postwerk/helper/AddressText.h"

#include <algorithm>
#include <cstdlib>
#include <map>

namespace Varnu::PluginNS::TextAsRead {
namespace {

// The blank belongs to it, so that what follows is the bare condition, as Note gets it.
constexpr std::string_view kMedia = "@media ";

struct reading_t {
    std::set<std::string> met;
    int width = 0;
    bool isPlain = false;
};

std::map<std::pair<int, int>, reading_t> g_readings; // by account and mail

std::pair<int, int> KeyOf(const CEMailInfo& mail) {
    return {mail.GetContext()->GetContextId(), mail.GetRecordId()};
}

// Where that stands in a sheet, or its end. A font's name may read like a rule, and must not become one.
std::size_t FindUnquoted(std::string_view what, std::string_view sheet, std::size_t from) {
    // Counting starts outside of quotation marks, so `from` must not lie within a quoted name.
    // Finding nothing gives the sheet's size, which callers use as a position without a test.
    for (bool isQuoted = false; from < sheet.size(); ++from)
        if (sheet[from] == '"')
            isQuoted = !isQuoted;
        else if (!isQuoted && sheet.substr(from).starts_with(what))
            break;
    return from;
}

// In pixels, if the condition says it so; else 0.
long WidestPage(const std::string& condition) {
    constexpr std::string_view kMost = "max-width:";
    const std::size_t found = condition.find(kMost);
    if (found == condition.npos)
        return 0;
    char* unit = nullptr;
    // Skips blanks before the number and stops behind its digits, so "max-width: 600px" gives 600,
    // while "max-width:40em" and "max-width:37.5px" give 0, as "px" doesn't follow at once.
    const long most = std::strtol(&condition[found + kMost.size()], &unit, 10);
    return std::string_view(unit).starts_with("px") ? most : 0;
}

// What was made for a narrow page gets no wider than its conditions allow, or its pictures would fill a large
// window. Who reads with large letters has a page that is much narrower still.
std::string LimitFor(const std::string& text, const reading_t& reading) {
    long widest = 0;
    for (const std::string& condition : reading.met)
        if (condition.find("max-") != condition.npos) {
            // For a page of 480 pixels, conditions of 600 and 800 give 600, the strictest. One in
            // another unit counts as 480, since it held at that width. No limit falls below the
            // page that was read.
            const long width = std::max<long>(WidestPage(condition), reading.width);
            widest = widest > 0 ? std::min(widest, width) : width;
        }
    constexpr std::string_view kScope = "zorvan-mail-";
    const std::size_t scope = text.find(kScope);
    // If the class name is missing, the search starts at npos and yields npos too, so one test
    // covers both cases.
    const std::size_t end = text.find_first_of("\" ", scope);
    if (widest == 0 || end == text.npos)
        return {};
    // In CSS min-width wins over max-width, so content that can't shrink still gets the room it
    // needs.
    return "." + text.substr(scope, end - scope) + "{max-width:" + std::to_string(widest) +
           "px;min-width:min-content}";
}

// Of a tag or a sheet. Only what lies between two quotation marks can be an address, and no value of a
// cleaned text holds such a mark, so nothing else is touched.
std::string WithoutWebAddresses(std::string_view code, std::string_view mark = "\"") {
    std::string kept;
    // Parts lie by turns outside and inside the marks, and the end of `kept` tells which attribute
    // a value belongs to. An image with a web address as its source keeps an empty source and its
    // other attributes.
    for (bool isValue = false;; isValue = !isValue) {
        const std::string_view part = code.substr(0, code.find(mark));
        const auto follows = [&](std::string_view name) {
            return kept.ends_with(std::string(name).append(mark));
        };
        // Within a style attribute quotation marks are written as entities, so its value is
        // searched once more with these as the mark.
        if (isValue && follows(" style="))
            kept += WithoutWebAddresses(part, "&quot;");
        else if (!isValue || !IsWebAddress(part) ||
                 !(follows(" src=") || follows(" background=") || follows("url(")))
            kept += part;
        if (part.size() == code.size())
            return kept;
        kept += mark;
        code.remove_prefix(part.size() + mark.size());
    }
}

std::string WithoutWebPictures(std::string_view html) {
    std::string kept;
    while (!html.empty()) {
        const std::size_t text = std::min(html.find('<'), html.size());
        kept.append(html.substr(0, text));
        html.remove_prefix(text);
        // A sheet is taken as one piece because its selectors may hold a closing bracket. The end
        // mark itself is left for the next round, where it is copied as text or as a tag of its
        // own.
        const std::string_view code = html.substr(0, html.find(html.starts_with("<style") ? "</style" : ">"));
        kept.append(WithoutWebAddresses(code));
        html.remove_prefix(code.size());
    }
    return kept;
}

// As plainly.js does it in the reading pane. No value of a cleaned text holds a quotation mark or a bracket.
std::string WithoutStyles(std::string_view html) {
    static const std::set<std::string_view> kTags{
        "a",    "b",      "blockquote", "br",    "del", "div", "em", "font", "h1", "h2",  "h3",
        "h4",   "h5",     "h6",         "hr",    "i",   "img", "li", "ol",   "p",  "pre", "s",
        "span", "strike", "strong",     "table", "td",  "th",  "tr", "u",    "ul"};
    static const std::set<std::string_view> kValues{"href", "src", "alt", "dir", "id", "name", "data-quoted"};
    std::string kept;
    while (!html.empty()) {
        const std::size_t text = std::min(html.find('<'), html.size());
        kept.append(html.substr(0, text));
        html.remove_prefix(text);
        std::string_view tag = html.substr(0, html.find('>'));
        // The contents of a sheet are skipped up to its closing tag, which the next round drops
        // because style is not in kTags.
        html.remove_prefix(tag == "<style" ? std::min(html.find("</style"), html.size())
                                           : std::min(tag.size() + 1, html.size()));
        const std::string_view name = tag.substr(0, tag.find(' '));
        // Leading brackets and slashes are cut off, so opening and closing tags meet the same
        // test. Only the tag goes; the text within it stays.
        if (!kTags.contains(name.substr(std::min(name.find_first_not_of("</"), name.size()))))
            continue;
        kept.append(name);
        for (tag.remove_prefix(name.size()); !tag.empty();) {
            std::size_t end = std::min(tag.find(' ', 1), tag.size());
            // A quoted value may hold blanks, so the attribute then ends behind its closing mark,
            // or at the tag's end if that mark is missing.
            if (const std::size_t quote = tag.find('"'); quote < end)
                end = std::min(tag.find('"', quote + 1), tag.size() - 1) + 1;
            const std::string_view value = tag.substr(1, end - 1);
            if (kValues.contains(value.substr(0, value.find('='))) ||
                value.starts_with("class=\"zorvan-mail"))
                kept.append(tag.substr(0, end));
            else if (value.starts_with("style=") && value.find("line-through") != value.npos)
                kept.append(" style=\"text-decoration:line-through\"");
            tag.remove_prefix(end);
        }
        kept += '>';
    }
    return kept;
}

} // namespace

bool IsUnwanted(CEMailInfo& mail) {
    const auto liesInSpam = [](const auto& link) {
        const auto folder = link->GetFolder();
        return folder && folder->GetFolderType() == folder_junk;
    };
    // One link to Spam is enough, even if the mail lies in other folders too.
    return std::ranges::any_of(mail.GetLinkList(), liesInSpam) || AnsweredMail::IsThrownAway(mail);
}

void Note(const CEMailInfo& mail, std::set<std::string> met, int width, bool isPlain) {
    // A later reading replaces the earlier one.
    g_readings[KeyOf(mail)] = {std::move(met), width, isPlain};
}

std::string GetForPane(CEMailInfo& mail) {
    const auto part = mail.GetTextPart();
    std::string text = part ? part->GetText() : "";
    if (IsUnwanted(mail))
        text = WithoutWebPictures(text);
    return text;
}

std::string Get(CEMailInfo& mail) {
    const std::string text = GetForPane(mail);
    const auto reading = g_readings.find(KeyOf(mail));
    if (reading != g_readings.end() && reading->second.isPlain)
        return WithoutStyles(text);
    // The last sheet is the one that is settled; what stands before it is copied unchanged.
    const std::size_t sheet = text.rfind("<style>");
    if (reading == g_readings.end() || sheet == text.npos)
        return text;
    std::string decided = text.substr(0, sheet);
    for (std::size_t done = sheet; done < text.size();) {
        // Each round copies up to the next rule and replaces its condition. "@media
        // (max-width:600px){" becomes "@media all{" if that condition was met, else "@media not
        // all{". The comparison is exact, blanks included. `done` stops on the bracket, which the
        // next round copies, and after the last rule all positions equal the text's size and the
        // loop ends.
        const std::size_t rule = FindUnquoted(kMedia, text, done);
        decided.append(text, done, rule - done);
        const std::size_t condition = std::min(rule + kMedia.size(), text.size());
        done = FindUnquoted("{", text, condition);
        if (condition < done)
            decided.append(kMedia).append(
                reading->second.met.contains(text.substr(condition, done - condition)) ? "all" : "not all");
    }
    // Put at the end of the sheet, where it comes after the mail's own rules and outdoes those of
    // equal weight.
    return decided.insert(decided.rfind("</style>"), LimitFor(text, reading->second));
}

} // namespace Varnu::PluginNS::TextAsRead
