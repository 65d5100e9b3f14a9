/*
 * Makes the stored forms of a mail body. HTML is taken apart by HandleQuote and its results are
 * calmed afterwards; plain text is calmed first, copied as the plain form and then escaped into
 * HTML. HasColumns relies on the <br> that TextToHtml puts between lines.
 */
#include "Postwerk/email/model/part/EMailTextContentHandler.h"

#include "DllUIWrapper/helper/format/HtmlTextHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/email/protocol/EMailQuoteHelper.h"

#include <boost/algorithm/string/replace.hpp>
#include <boost/make_shared.hpp>
#include <boost/regex.hpp>

#include <algorithm>

namespace Varnu::PluginNS {

// Copied from a document, the points of its lists are letters of a font that few computers have.
static void ShowPoints(std::string& text) {
    for (const auto& [letter, point] : {std::pair("\uF0B7", "\u2022"), std::pair("\uF0A7", "\u25AA"),
                                        std::pair("\uF0D8", "\u27A2"), std::pair("\uF0FC", "\u2713")})
        boost::replace_all(text, letter, point);
}

// Thousands of signs that turn the direction of a text leave the page blank for a minute.
static std::string Calm(const std::string& text, bool isHtml = false) {
    // A sign such as U+202E takes 3 bytes in UTF-8, so the bytes lost give the number of signs:
    // above 15000 bytes the text without them is used, up to that they stay.
    constexpr std::size_t kMostTurns = 5000, kSizeOfTurn = 3;
    if (IsAscii(text)) // as most are
        return text;
    const std::string straight = WithoutTurns(text, isHtml);
    return WithoutPiles(text.size() - straight.size() > kMostTurns * kSizeOfTurn ? straight : text, isHtml);
}

bool EMailTextContentHandler::Process(bool isHtml, int mailId, const boost::shared_ptr<std::string>& text,
                                      std::string& plain, boost::shared_ptr<std::string>& summary,
                                      std::set<std::string>& contentIds, std::string& cloudFiles) {
    if (!isHtml) {
        ShowPoints(*text);
        // The plain form has to be taken before TextToHtml, or it would hold escaped signs.
        plain = *text = Calm(*text);
        return TextToHtml(*text);
    }
    summary = boost::make_shared<std::string>();
    // The summary must exist by now, as it is dereferenced here.
    if (!EMailQuoteHelper::HandleQuote(mailId, *text, {*text, plain, *summary, contentIds, cloudFiles}))
        return false;
    *text = Calm(*text, true);
    plain = Calm(plain);
    *summary = Calm(*summary);
    return true;
}

EMailTextContentHandler::words_t EMailTextContentHandler::WordsOfHtml(const std::string& html) {
    std::string all, cloudFiles;
    boost::shared_ptr<std::string> unquoted;
    std::set<std::string> contentIds;
    // Process changes its text in place, so it gets a copy. On the HTML path it also sets the
    // summary, which the next line dereferences.
    Process(true, 0, boost::make_shared<std::string>(html), all, unquoted, contentIds, cloudFiles);
    return {all, *unquoted, contentIds};
}

bool TextToHtml(std::string& text) {
    std::string html;
    // The <= keeps the empty line behind a final line break: "a\nb\n" becomes "a<br>b<br>".
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t end = std::min(text.find('\n', start), text.size());
        std::string_view line = std::string_view(text).substr(start, end - start);
        // A line of nothing but \r finds no position; npos + 1 is 0, which leaves it empty.
        line = line.substr(0, line.find_last_not_of('\r') + 1);
        line.remove_prefix(std::min(line.find_first_not_of('\r'), line.size()));
        html += (start > 0 ? "<br>" : "") + HtmlTextHelper::Escape(line);
        start = end + 1;
    }
    text = std::move(html);
    return true;
}

bool HasColumns(const std::string& html) {
    // "Name   Price" is a gap; "Name:   Price" and the indent after a <br> are not.
    static const boost::regex kGap(R"([^\s:;>](?: {3,}|\t)[^\s<])");
    boost::smatch gap;
    if (!boost::regex_search(html, gap, kGap))
        return false;
    // The second gap must be in a later line, so two in one line are not enough.
    const std::size_t end = std::min(html.find("<br>", gap.position()), html.size());
    return boost::regex_search(html.begin() + end, html.end(), kGap);
}

} // namespace Varnu::PluginNS
