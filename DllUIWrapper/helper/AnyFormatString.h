#pragma once

#include <boost/format.hpp>

#include <string>

extern template class boost::basic_format<char>;
extern template class boost::basic_format<wchar_t>;

// Formats with numbered placeholders: AnyFormatString("%2% of %1%", 10, 3) gives "3 of 10". Throws an
// exception of boost::io when the placeholders don't match the arguments; texts that were translated may well
// do that.
template <class Ch, class... Args>
std::basic_string<Ch> AnyFormatString(const Ch* format, const Args&... args) {
    return (boost::basic_format<Ch>(format) % ... % args).str();
}
