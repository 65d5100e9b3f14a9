#pragma once

#include <string>

namespace Varnu {

class CScriptTextHelper {
public:
    // The UTF-8 text as it stands between quotes, of either kind, in a JavaScript source. It has no line end,
    // so it also fits into a line comment.
    static std::string Escape(const std::string& text);
};

} // namespace Varnu
