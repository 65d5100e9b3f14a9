#pragma once

#include "kernel/Export.h"

#include <climits>
#include <string>

// Whole contents to and from zlib streams. Any thread.
class ZORVAN_API CZLibStreamUtils {
public:
    static void ZipStream(const void* data, unsigned long length, std::string& out);
    // False, with `out` untouched, when the bytes are no whole zlib stream or inflate to more than the limit.
    static bool UnZipStream(const void* data, unsigned long length, std::string& out,
                            std::size_t limit = INT_MAX);
};
