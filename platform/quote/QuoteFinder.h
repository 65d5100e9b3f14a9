#pragma once

#include "platform/quote/Lines.h"

namespace Quote {

// Nodes in document order.
struct QuotedNodes {
    int begin;
    int end;
};

struct EarlierMail {
    // At the end of a reply. A signature or a mailing list's own lines may follow it below a rule.
    QuotedNodes quote;
    // What stands below the header of a mail that is answered or passed on: often the whole page of somebody
    // else, with no element around it.
    QuotedNodes bare;
};

bool HasClassOfQuote(const Node& node); // as mail programs mark what they quote

// What there is none of begins at the number of nodes, and so does a quote without anything before it.
EarlierMail FindEarlierMail(const Document& document, const std::vector<Line>& lines);

} // namespace Quote
