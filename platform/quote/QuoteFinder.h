#pragma once

#include "platform/quote/Lines.h"

namespace Quote {

// The earlier mail at the end of a reply is this node and all that follow it in document order. Without such
// a quote, or without anything before it, it is the number of nodes.
int FindQuote(const Document& document, const std::vector<Line>& lines);

} // namespace Quote
