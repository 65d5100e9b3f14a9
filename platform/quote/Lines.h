#pragma once

#include "platform/quote/Document.h"

namespace Quote {

// What a reader sees between two breaks: words with single blanks between them, or only pictures.
struct Line {
    std::string text;
    int firstNode = 0; // of its texts and pictures
    int lastNode = 0;
};

// Of a cleaned document. Empty lines are left out.
std::vector<Line> ReadLines(const Document& document);

} // namespace Quote
