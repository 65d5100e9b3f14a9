#pragma once

#include <string>
#include <string_view>

namespace Varnu {

// Puts text from outside into HTML. Any thread.
class HtmlTextHelper {
public:
    // It stays text between tags and inside a quoted attribute.
    static std::string Escape(std::string_view text);
};

} // namespace Varnu
