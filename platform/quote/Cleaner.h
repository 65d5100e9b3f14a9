#pragma once

#include "platform/quote/Addresses.h"
#include "platform/quote/Document.h"
#include "platform/quote/QuoteFinder.h"

namespace Quote {

// Of the element around each page, where a mail has several. No mail can give it to another.
inline constexpr const char* kPageClass = "zorvan-page";

// Above and below a quote stands what others have written, which it could paint over.
inline constexpr const char* kPlaceOfQuote = "display:flow-root;overflow:visible clip;isolation:isolate";

// Of what stands in such a place below a header.
inline constexpr const char* kQuoteClass = "zorvan-mail-quote";
// Which has the colour of the quoted page: that goes as far as the margins of its texts.
inline constexpr const char* kGroundOfQuote = "display:flow-root";

// Whether it can have such a place in it. A parser would end a paragraph there, and put the words of a table
// above it.
bool MayHoldQuote(const Document& document, int element);

struct CleanDocument {
    Document nodes; // the root is the div that stands for html and body
    std::string styleSheet;
    std::vector<Line> lines{};
    EarlierMail earlier{};
};

// Copies what is allowed. Written out, the copy parses into elements that all lie inside its root.
CleanDocument Clean(const Document& source, const std::string& mailId, Addresses& addresses);

} // namespace Quote
