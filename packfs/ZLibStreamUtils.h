#pragma once

#include "kernel/Export.h"

#include <string>

// Whole contents to and from zlib streams. Any thread.
class ZORVAN_API CZLibStreamUtils {
public:
    static void ZipStream(const void* data, unsigned long length, std::string& out);
    // False, with `out` untouched, when the bytes are no whole zlib stream or inflate to 2 GiB and more.
    static bool UnZipStream(const void* data, unsigned long length, std::string& out);
};
