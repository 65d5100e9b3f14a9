#include "platform/quote/Addresses.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "platform/quote/Document.h"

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

} // namespace

bool Addresses::IsWeb(std::string_view address) {
    return BeginsWithAny(address, {"http://", "https://"});
}

std::string Addresses::Link(std::string_view address) {
    const std::string link = Normalized(address);
    if (BeginsWithAny(link, {"www."})) // as many write it into their signatures
        return "http://" + link;
    return IsWeb(link) || BeginsWithAny(link, {"mailto:", "tel:", "#"}) ? link : "";
}

std::string Addresses::Picture(std::string_view address) {
    const std::string picture = Normalized(address);
    if (!BeginsWithAny(picture, {"cid:"}))
        return IsWeb(picture) || IsRasterData(picture) ? picture : "";
    const std::string id = picture.substr(4), contentId = Varnu::CWebURLEncoder::Decode(id);
    if (id.empty() || (m_contentIds.size() >= kMostParts && !m_contentIds.contains(contentId)))
        return {};
    m_contentIds.insert(contentId);
    return "cid:" + m_mailId + "." + id;
}

} // namespace Quote
