#include "Postwerk/email/sync/download/JoinedText.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/protocol/EMailQuoteHelper.h"
#include "Postwerk/helper/MimeUtils.h"
#include "platform/quote/EMailHtmlLib.h"

#include <algorithm>
#include <iterator>
#include <sstream>

namespace Varnu::PluginNS {

namespace {

// Sorted, and without web addresses, which HTML keeps behind its words.
std::vector<std::string> WordsOf(const std::string& text) {
    std::istringstream stream(AsciiText::Lower(text));
    std::vector<std::string> words{std::istream_iterator<std::string>(stream), {}};
    std::erase_if(words, [](const std::string& word) { return word.find("://") != word.npos; });
    std::ranges::sort(words);
    return words;
}

// Some programs send two forms of one text without saying so. They may differ in a few signs.
bool SaysTheSame(const std::string& plain, const std::string& html) {
    std::string body, htmlWords, summary, cloudFiles;
    std::set<std::string> contentIds;
    EMailQuoteHelper::HandleQuote(0, html, {body, htmlWords, summary, contentIds, cloudFiles});
    const std::vector<std::string> one = WordsOf(plain), other = WordsOf(htmlWords);
    std::vector<std::string> common;
    std::ranges::set_intersection(one, other, std::back_inserter(common));
    return one.empty() || common.size() * 5 >= std::max(one.size(), other.size()) * 4;
}

} // namespace

void CJoinedText::AddText(const std::string& mimeType, const std::string& text) {
    constexpr std::string_view kScheme = "cid:";
    constexpr std::size_t kMost = 1000; // which no mail shows
    m_pieces.push_back({text, MimeUtils::IsHtml(mimeType)});
    if (!m_pieces.back().isHtml)
        return;
    for (auto end = text.find(kScheme); end != text.npos && m_shown.size() < kMost;
         end = text.find(kScheme, end)) {
        const auto start = end + kScheme.size();
        end = std::min(text.find_first_of("\"'()<>&\r\n", start), text.size());
        const std::string id = CWebURLEncoder::Decode(text.substr(start, end - start));
        m_shown.insert({id, id.substr(0, id.find(' '))}); // without quotation marks it ends at the blank
    }
}

void CJoinedText::AddPicture(const std::string& contentId) {
    if (m_shown.insert(contentId).second)
        m_pieces.push_back({"<img src=\"cid:" + CWebURLEncoder::Encode(contentId) + "\">", true});
}

bool CJoinedText::IsHtml() const {
    return std::ranges::any_of(m_pieces, &piece_t::isHtml);
}

std::string CJoinedText::Get() const {
    if (m_pieces.size() == 1)
        return m_pieces.front().text;
    const bool isHtml = IsHtml();
    if (m_pieces.size() == 2 && m_pieces[0].isHtml != m_pieces[1].isHtml) {
        const auto& [plain, html] =
            std::minmax(m_pieces[0], m_pieces[1],
                        [](const auto& one, const auto& other) { return one.isHtml < other.isHtml; });
        if (SaysTheSame(plain.text, html.text))
            return html.text;
    }
    std::string joined;
    for (const auto& [text, isOwnHtml] : m_pieces) {
        if (isHtml && !joined.empty()) // or what one leaves open would hide the next
            joined += kNextPage;
        if (!isHtml) {
            joined += (joined.empty() ? "" : "\n") + text;
        } else if (isOwnHtml) {
            joined += text;
        } else { // the reading page makes links in what has this class
            std::string lines = text;
            TextToHtml(lines);
            joined += "<div class=\"plain-text\" style=\"white-space:pre-wrap\">" + lines + "</div>";
        }
    }
    return joined;
}

} // namespace Varnu::PluginNS
