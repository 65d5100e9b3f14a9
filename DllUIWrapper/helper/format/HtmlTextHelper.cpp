/*
 * Replaces special characters in a single pass, so the ampersands it writes aren't escaped again;
 * a character and its reference share one index.
 */
#include "DllUIWrapper/helper/format/HtmlTextHelper.h"

namespace Varnu {

std::string HtmlTextHelper::Escape(std::string_view text) {
    constexpr std::string_view special = "&<>\"'";
    constexpr const char* references[] = {"&amp;", "&lt;", "&gt;", "&quot;", "&#39;"};
    std::string html;
    for (const char c : text) {
        if (const auto index = special.find(c); index != special.npos)
            html += references[index];
        else
            html += c;
    }
    return html;
}

} // namespace Varnu
