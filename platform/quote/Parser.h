#pragma once

#include "platform/quote/Document.h"

namespace Quote {

// The tree that a browser makes of any bytes, without comments; its root is <html>. Time and memory grow no
// faster than the input: what would take more gives its text alone. Unknown elements are named "unknown". Of
// several pages, each is an <html> below the root.
Document ParseHtml(std::string_view html);

} // namespace Quote
