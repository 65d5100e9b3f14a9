#pragma once

#include "platform/quote/Lines.h"

namespace Quote {

// Nodes in document order.
struct QuotedNodes {
    int begin;
    int end;
};

struct EarlierMail {
    QuotedNodes quote; // which is folded away
    // Below a header, and often the whole page of somebody else, which no element holds. What is passed on,
    // too.
    QuotedNodes bare;
};

bool HasClassOfQuote(const Node& node); // as mail programs mark what they quote

// The earlier mail at the end of a reply. A signature or a mailing list's own lines may follow it below a
// rule. What there is none of, or has nothing before it, begins at the number of nodes.
EarlierMail FindEarlierMail(const Document& document, const std::vector<Line>& lines);

} // namespace Quote
