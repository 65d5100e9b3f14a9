#include "Postwerk/email/sync/download/JoinedText.h"

#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/helper/MimeUtils.h"

#include <algorithm>

namespace Varnu::PluginNS {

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
    std::string joined;
    for (const auto& [text, isOwnHtml] : m_pieces) {
        if (!isHtml) {
            joined += (joined.empty() ? "" : "\n") + text;
        } else if (isOwnHtml) {
            joined += "<div>" + text + "</div>";
        } else { // the reading page makes links in what has this class
            std::string lines = text;
            TextToHtml(lines);
            joined += "<div class=\"plain-text\" style=\"white-space:pre-wrap\">" + lines + "</div>";
        }
    }
    return joined;
}

} // namespace Varnu::PluginNS
