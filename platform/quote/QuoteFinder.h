#pragma once

#include "platform/quote/Lines.h"

namespace Quote {

// Nodes in document order.
struct QuotedNodes {
    int begin;
    int end;
};

bool HasClassOfQuote(const Node& node); // as mail programs mark what they quote

// The earlier mail at the end of a reply. A signature or a mailing list's own lines may follow it below a
// rule. Without such a quote, or without anything before it, it begins at the number of nodes.
QuotedNodes FindQuote(const Document& document, const std::vector<Line>& lines);

} // namespace Quote
