#pragma once

#include <string>
#include <string_view>

namespace Mailwire {

// Makes paragraphs of a "format=flowed" text: its lines were broken for the journey only, and one that ends
// with a blank goes on in the next. With "delsp=yes" that blank isn't the text's own. UTF-8, any thread.
std::string JoinFlowedLines(std::string_view text, bool dropsBlank);

} // namespace Mailwire
