#include "Postwerk/email/sync/download/JoinedText.h"

#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/helper/MimeUtils.h"

#include <boost/algorithm/string/predicate.hpp>

#include <algorithm>

namespace Varnu::PluginNS {

void CJoinedText::AddText(const std::string& mimeType, const std::string& text) {
    m_pieces.push_back({text, MimeUtils::IsHtml(mimeType)});
}

void CJoinedText::AddPicture(const std::string& contentId) {
    const auto shows = [&](const std::string& address) {
        return std::ranges::any_of(m_pieces, [&](const piece_t& piece) {
            return piece.isHtml && boost::contains(piece.text, address);
        });
    };
    const std::string address = "cid:" + CWebURLEncoder::Encode(contentId);
    if (!shows(address) && !shows("cid:" + contentId))
        m_pieces.push_back({"<img src=\"" + address + "\">", true});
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
