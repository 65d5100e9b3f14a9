#include "platform/quote/CleanMail.h"

#include "DllUIWrapper/helper/format/HtmlTextHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "platform/json11/ParseOrNull.h"
#include "platform/quote/Cleaner.h"
#include "platform/quote/Markup.h"
#include "platform/quote/Parser.h"

#include <boost/algorithm/string/replace.hpp>

#include <set>

namespace Quote {

namespace {

using Varnu::HtmlTextHelper;

void WriteStartTag(const Node& node, bool isQuote, std::string& html) {
    html += "<" + node.tag;
    for (const auto& [name, value] : node.attributes)
        html += " " + name + "=\"" + HtmlTextHelper::Escape(value) + "\"";
    html += isQuote ? " data-quoted>" : ">";
    if (node.tag == "pre")
        html += '\n'; // a parser skips the first one
}

// Where a long mail is quoted it is cut, as it may be in the reading pane. What is left of it would be
// counted otherwise from its end, and a rule that does so would have others read other words.
constexpr std::size_t kMostCounted = 200'000;
constexpr std::size_t kWeightOfTag = 20;

bool IsLong(const std::string& html) {
    return html.size() + std::ranges::count(html, '<') * kWeightOfTag > kMostCounted;
}

std::string WithoutCountsFromEnd(std::string sheet) {
    const auto replace = [&](const char* name, const char* other) {
        boost::ireplace_all(sheet, name, other, std::locale::classic());
    };
    for (const char* name : {":last-child", ":last-of-type", ":only-child", ":only-of-type"})
        replace(name, ":not(*)");
    replace(":nth-last-", ":not(*):nth-");
    return sheet;
}

std::string WriteBody(const CleanDocument& document) {
    const EarlierMail& earlier = document.earlier;
    std::string html;
    int endOfFrame = 0;
    std::set<int> endedLines; // by their parents
    const auto isTopOf = [&](QuotedNodes nodes, int index) {
        const auto isIn = [&](int other) {
            return other >= nodes.begin && document.nodes[other].end <= nodes.end;
        };
        return isIn(index) && !isIn(document.nodes[index].parent);
    };
    const auto enter = [&](int index) {
        const Node& node = document.nodes[index];
        const bool isBlank = node.IsText() && Trim(node.text).empty();
        if (index >= endOfFrame && !isBlank && isTopOf(earlier.bare, index) &&
            MayHoldQuote(document.nodes, node.parent)) {
            html += std::string("<div style=\"") + kPlaceOfQuote + "\"><div class=\"" + kQuoteClass +
                    "\" style=\"" + kGroundOfQuote + "\">";
            endOfFrame = std::min(document.nodes[node.parent].end, earlier.bare.end);
        }
        const bool isTopOfQuote = isTopOf(earlier.quote, index);
        // Neither a text nor a line's end can be hidden by itself. The first one may end the answer's line.
        const bool isHiddenLineEnd = isTopOfQuote && node.tag == "br" &&
                                     (index < endOfFrame || !endedLines.insert(node.parent).second);
        const bool isHiddenInSpan = isHiddenLineEnd || (isTopOfQuote && node.IsText() && !isBlank);
        if (isHiddenInSpan)
            html += "<span data-quoted>";
        if (!node.IsText())
            WriteStartTag(node, isTopOfQuote && !isHiddenInSpan, html);
        else
            html += HtmlTextHelper::Escape(node.text);
        if (isHiddenInSpan)
            html += "</span>";
    };
    const auto leave = [&](int index) {
        const Node& node = document.nodes[index];
        if (index == 0 && !document.styleSheet.empty()) // last, so that ":first-child" stays right
            html += "<style>" +
                    (IsLong(html) ? WithoutCountsFromEnd(document.styleSheet) : document.styleSheet) +
                    "</style>";
        if (!node.IsText() && !FindElement(node.tag)->isVoid)
            html += "</" + node.tag + ">";
        if (node.end == endOfFrame && isTopOf(earlier.bare, index))
            html += "</div></div>";
    };
    Walk(document.nodes, enter, leave);
    return html;
}

std::string JoinLines(const std::vector<Line>& lines, int endNode, const char* separator) {
    std::string text;
    for (const Line& line : lines) {
        if (line.firstNode < endNode && !line.text.empty())
            text.append(text.empty() ? "" : separator).append(line.text);
    }
    return text;
}

// What are more stay links in the text.
constexpr std::size_t kMostCloudFiles = 200;

std::string ListCloudFiles(const Document& document, QuotedNodes quote) {
    json11::Json::array files;
    for (int index = 0; index < std::ssize(document); ++index) {
        if (document[index].cloudFiles.empty() || (index >= quote.begin && index < quote.end))
            continue;
        const json11::Json list = json11::ParseOrNull(document[index].cloudFiles);
        for (const json11::Json& item : list.array_items()) {
            json11::Json::object file = item.object_items();
            if (!Addresses::IsWeb(item["url"].string_value()))
                continue;
            if (const std::string& name = item["filename"].string_value(); !name.empty())
                file["filename"] = Varnu::WithoutWideBlanks(Varnu::PlainName(name), 1);
            files.emplace_back(std::move(file));
        }
    }
    files.resize(std::min(files.size(), kMostCloudFiles));
    return files.empty() ? "" : json11::Json(files).dump();
}

} // namespace

CleanMail ProcessMail(std::string_view html, int mailId) {
    const std::string id = std::to_string(mailId);
    Addresses addresses(id);
    const CleanDocument document = Clean(ParseHtml(html), id, addresses);
    const QuotedNodes quote = document.earlier.quote;
    const std::string summary = JoinLines(document.lines, quote.begin, " ");
    return {WriteBody(document), JoinLines(document.lines, document.nodes[0].end, "\n"),
            summary.empty() ? " " : summary, addresses.GetContentIds(),
            ListCloudFiles(document.nodes, quote)};
}

} // namespace Quote
