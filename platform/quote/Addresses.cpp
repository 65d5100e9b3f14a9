#include "platform/quote/Addresses.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "platform/quote/Document.h"

#include <boost/algorithm/string/replace.hpp>

#include <cctype>
#include <cstring>

namespace Quote {

namespace {

// No mail has more. The reading page would ask for each that it names, and show no other mail for minutes.
constexpr std::size_t kMostParts = 1000;

// As a browser reads it, on a page that came by a secure line.
std::string Normalized(std::string_view address) {
    std::string text(address);
    std::erase_if(text, [](unsigned char c) { return c < ' ' || c == 0x7F; });
    text = Trim(text);
    return text.starts_with("//") ? "https:" + text : text;
}

bool BeginsWithAny(std::string_view address, std::initializer_list<std::string_view> starts) {
    const std::string front = Varnu::AsciiText::Lower(address.substr(0, 20));
    return std::ranges::any_of(starts, [&](std::string_view start) { return front.starts_with(start); });
}

bool IsRasterData(std::string_view address) {
    const std::string type = Varnu::AsciiText::Lower(address.substr(0, address.find_first_of(";,")));
    return IsOneOf(type, {"data:image/png", "data:image/jpeg", "data:image/jpg", "data:image/gif",
                          "data:image/webp", "data:image/bmp"});
}

// Many write "example.org" or "ann@example.org" into their signatures as it is. A link to "Report.zip" beside
// the page would lead to whoever owns a host of that name.
bool BeginsLikeHost(std::string_view address) {
    const std::string_view host = address.substr(0, address.find_first_of("/?#"));
    const std::size_t dot = host.rfind('.');
    return dot != host.npos && dot > 0 && dot + 2 < host.size() &&
           !IsOneOf(
               Varnu::AsciiText::Lower(std::string(host.substr(dot + 1))),
               {"doc", "docx", "htm", "html", "jpg", "mov", "pdf", "php", "png", "xls", "xlsx", "zip"}) &&
           std::ranges::all_of(
               host,
               [](unsigned char c) { return std::isalnum(c) || c >= 0x80 || std::strchr(".-_+@", c); }) &&
           std::ranges::all_of(host.substr(dot + 1), [](unsigned char c) { return std::isalpha(c); });
}

} // namespace

bool Addresses::IsWeb(std::string_view address) {
    return BeginsWithAny(address, {"http://", "https://"});
}

void Addresses::SetBase(std::string_view address) {
    if (const std::string base = Normalized(address); m_base.empty() && IsWeb(base))
        m_base = base.substr(0, base.find_first_of("?#"));
}

std::string Addresses::FromBase(std::string_view address) const {
    const bool isWhole = address.find(':') < address.find_first_of("/?#");
    if (m_base.empty() || address.empty() || isWhole)
        return {};
    const std::size_t host = m_base.find("//") + 2, root = std::min(m_base.find('/', host), m_base.size());
    if (address.starts_with('/'))
        return m_base.substr(0, root).append(address);
    const std::size_t folder = m_base.rfind('/');
    return (folder < root ? m_base + "/" : m_base.substr(0, folder + 1)).append(address);
}

std::string Addresses::Link(std::string_view address) const {
    const std::string link = Normalized(address);
    if (IsWeb(link) || BeginsWithAny(link, {"mailto:", "tel:", "#"}))
        return link;
    if (BeginsWithAny(link, {"www."}))
        return "http://" + link;
    if (const std::string whole = FromBase(link); !whole.empty())
        return whole;
    if (!BeginsLikeHost(link))
        return {};
    return (link.find('@') < link.find_first_of("/?#") ? "mailto:" : "http://") + link;
}

std::string Addresses::Picture(std::string_view address) {
    std::string picture = Normalized(address);
    if (std::string whole = FromBase(picture); !whole.empty())
        picture = std::move(whole);
    if (!BeginsWithAny(picture, {"cid:"}))
        return IsWeb(picture) || IsRasterData(picture) ? picture : "";
    const std::string id = picture.substr(4), contentId = Varnu::CWebURLEncoder::Decode(id);
    if (id.empty() || (m_contentIds.size() >= kMostParts && !m_contentIds.contains(contentId)))
        return {};
    m_contentIds.insert(contentId);
    // What stands behind a "#" belongs to the name, too. Elsewhere it would be left out, and name another
    // part.
    return "cid:" + m_mailId + "." + boost::replace_all_copy(id, "#", "%23");
}

} // namespace Quote
