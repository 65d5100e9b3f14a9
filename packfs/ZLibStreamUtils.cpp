#include "packfs/ZLibStreamUtils.h"

#include <climits>
#include <zlib.h>

void CZLibStreamUtils::ZipStream(const void* data, unsigned long length, std::string& out) {
    uLongf size = compressBound(length);
    std::string packed(size, '\0');
    const int result =
        compress(reinterpret_cast<Bytef*>(packed.data()), &size, static_cast<const Bytef*>(data), length);
    packed.resize(result == Z_OK ? size : 0);
    out = std::move(packed);
}

bool CZLibStreamUtils::UnZipStream(const void* data, unsigned long length, std::string& out,
                                   std::size_t limit) {
    if (length > UINT_MAX)
        return false;
    z_stream stream{};
    stream.next_in = static_cast<Bytef*>(const_cast<void*>(data));
    stream.avail_in = static_cast<uInt>(length);
    if (inflateInit(&stream) != Z_OK)
        return false;

    // The room grows with what really comes out, so a few hostile bytes can't claim much memory.
    std::string text;
    int result = Z_OK;
    while (result == Z_OK && text.size() <= limit) {
        char part[16384];
        stream.next_out = reinterpret_cast<Bytef*>(part);
        stream.avail_out = sizeof part;
        result = inflate(&stream, Z_NO_FLUSH);
        text.append(part, sizeof part - stream.avail_out);
    }
    inflateEnd(&stream);
    if (result != Z_STREAM_END || text.size() > limit)
        return false;
    out = std::move(text);
    return true;
}
