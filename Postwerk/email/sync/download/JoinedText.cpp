#include "Postwerk/email/sync/download/JoinedText.h"

#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/protocol/EMailQuoteHelper.h"
#include "Postwerk/helper/MimeUtils.h"
#include "platform/quote/EMailHtmlLib.h"

#include <boost/regex.hpp>

#include <algorithm>
#include <cctype>

namespace Varnu::PluginNS {

namespace {

// Without tags that can't hide or draw anything.
std::string LettersOf(const std::string& html) {
    static const boost::regex tag(R"(</?(a|b|br|div|em|h\d|i|p|strong|table|tbody|td|th|tr|u))"
                                  R"(( href="[^"]*"| class="zorvan-mail[^"]*")?>|\xC2\xA0)");
    std::string letters = boost::regex_replace(html, tag, "");
    std::erase_if(letters, [](unsigned char c) { return c < 0x80 && !std::isalnum(c); });
    return letters;
}

// Some programs send two forms of one text without saying so. They are word for word the same and unadorned:
// a stranger could repeat the company's warning in letters that nobody sees, and his text stand there alone.
bool SaysTheSame(std::string plain, const std::string& html) {
    if (plain.find_first_not_of(" \t\r\n") == plain.npos)
        return true;
    std::string body, words, summary, cloudFiles;
    std::set<std::string> contentIds;
    EMailQuoteHelper::HandleQuote(0, html, {body, words, summary, contentIds, cloudFiles});
    const std::string letters = LettersOf(body);
    TextToHtml(plain);
    static const boost::regex address(R"((&lt;)?https?://[^\s<]*)"); // which HTML keeps behind its words
    return letters == LettersOf(plain) || letters == LettersOf(boost::regex_replace(plain, address, ""));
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
    if (!m_shown.insert(contentId).second)
        return;
    m_pieces.push_back({"<img src=\"cid:" + CWebURLEncoder::Encode(contentId) + "\">", true});
    m_added.insert(contentId);
}

// Of a long text only the beginning may be shown. As pages, those that others have written below it are, too.
bool CJoinedText::IsHtml() const {
    constexpr std::size_t kLong = 100'000;
    return std::ranges::any_of(m_pieces, [this](const piece_t& piece) {
        return piece.isHtml || (m_pieces.size() > 1 && piece.text.size() > kLong);
    });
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
