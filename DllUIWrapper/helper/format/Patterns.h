#pragma once

#include <boost/regex.hpp>

#include <stdexcept>
#include <string>

// Regular expressions over text from outside. A pattern that did not compile, and a text that is too complex
// for it, count as no match. Any thread.
namespace Varnu::Patterns {

template <class Char>
bool MatchesWhole(const std::basic_string<Char>& text, const boost::basic_regex<Char>& pattern) try {
    return pattern.status() == 0 && boost::regex_match(text, pattern);
} catch (const std::runtime_error&) {
    return false;
}

inline bool MatchesPart(const std::string& text, const boost::regex& pattern,
                        boost::match_flag_type flags = boost::match_default) try {
    return pattern.status() == 0 && boost::regex_search(text, pattern, flags);
} catch (const std::runtime_error&) {
    return false;
}

} // namespace Varnu::Patterns
