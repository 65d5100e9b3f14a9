/*
 * Escapes text for a JavaScript string literal by running one replacement after another over a
 * copy.
 */
#include "DllUIWrapper/helper/format/ScriptTextHelper.h"

#include <boost/algorithm/string.hpp>

#include <utility>

namespace Varnu {

std::string CScriptTextHelper::Escape(const std::string& text) {
    // The backslash comes first: later, it would double those that the other replacements put in.
    static constexpr std::pair<const char*, const char*> replacements[] = {
        {"\\", "\\\\"}, {"'", "\\'"},          {"\"", "\\\""},        {"\n", "\\n"},
        {"\r", "\\r"},  {"\u2028", "\\u2028"}, {"\u2029", "\\u2029"},
    };
    std::string escaped = text;
    for (const auto& [plain, replacement] : replacements)
        boost::replace_all(escaped, plain, replacement);
    return escaped;
}

} // namespace Varnu
