/*
 * Judges addresses by their form alone; nothing is looked up.
 */
#include "Postwerk/helper/AddressText.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/Patterns.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "DllUIWrapper/helper/format/WideText.h"

#include <boost/algorithm/string/predicate.hpp>

#include <algorithm>
#include <cstring>

namespace Varnu {

bool IsAddress(const std::wstring& text) {
    static const boost::wregex pattern(LR"(^\w+.*@\w+[_\-\.\w]*\.\w+$)");
    // The length comes first, so that the costly pattern never runs on an overlong text.
    return text.size() <= kLongestAddress && Patterns::MatchesWhole(text, pattern);
}

bool IsAddress(const std::string& text) {
    return IsAddress(Wide(text));
}

bool IsOneAddress(const std::string& text) {
    // The separators are refused even inside a quoted user name, and strchr also finds the closing
    // zero, so a zero byte fails too.
    return std::ranges::count(text, '@') == 1 && std::ranges::none_of(text, [](char c) {
               return AsciiText::IsControl(c) || std::strchr(" ,;:<>\"", c);
           });
}

bool IsOneMailbox(const std::string& text) {
    return IsOneAddress(text) && text.find_first_of("()") == text.npos;
}

std::string WithoutQuotes(const std::string& address) {
    const bool isQuotedUser = address.starts_with('"') && address.find("\"@") != address.npos;
    return isQuotedUser ? address : PluginNS::StringFormatUtils::ClearQuote(address);
}

bool IsWebAddress(std::string_view text) {
    return boost::istarts_with(text, "http://") || boost::istarts_with(text, "https://");
}

} // namespace Varnu
