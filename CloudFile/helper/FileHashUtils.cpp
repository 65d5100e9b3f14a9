/*
 * Makes MD5 fingerprints of files by two rules, which agree up to 1 MiB, also for an empty file.
 * One digests the file piece by piece, the other takes a sample when the file is larger. An
 * unreadable file gives an empty string.
 */
#include "CloudFile/helper/FileHashUtils.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/cipher/SecurityHelper.h"

#include <filesystem>
#include <fstream>

namespace Varnu {
namespace {

constexpr std::size_t kLargestWhole = 1 << 20;
constexpr std::size_t kDigest = 32;
constexpr std::size_t kChunks = 10, kChunkSize = 10240, kChunkStep = 10;

std::string Read(std::ifstream& file, std::size_t offset, std::size_t length) {
    std::string bytes(length, '\0');
    file.seekg(offset).read(bytes.data(), length);
    return bytes;
}

// The length comes first, as eight bytes with the lowest in front. The ten chunks overlap: they
// start at 0, 10, up to 90, and the last ends at 90 + 10240 = 10330.
std::string Sample(std::ifstream& file, std::uint64_t size) {
    std::string sample;
    for (int shift = 0; shift < 64; shift += 8)
        sample += char(size >> shift);
    for (std::size_t i = 0; i < kChunks; ++i)
        sample += Read(file, i * kChunkStep, kChunkSize);
    return sample;
}

} // namespace

std::string CFileHashUtils::HashFile(const std::wstring& path) {
    const std::string name = CCodecConvertHelper::UnicodeToUtf8(path);
    std::error_code error;
    const auto size = std::filesystem::file_size(name, error);
    if (error)
        return {};
    std::ifstream file(name, std::ios::binary);
    const std::string bytes = size > kLargestWhole ? Sample(file, size) : Read(file, 0, size);
    // One check for all: a failed opening, seek or short read leaves the stream failed.
    return file ? Helper::CSecurityHelper::Md5ToString(bytes) : "";
}

// The digest of its only piece, or else that of the digests of its pieces.
std::string CFileHashUtils::HashWholeFile(const std::wstring& path) {
    std::ifstream file(CCodecConvertHelper::UnicodeToUtf8(path), std::ios::binary);
    std::string digests, piece(kLargestWhole, '\0');
    // The last read is usually short and fails, yet gcount still tells its length. 2.5 MiB give
    // three digests, 96 characters, which are digested once more.
    while (file.read(piece.data(), piece.size()).gcount() > 0)
        digests += Helper::CSecurityHelper::Md5ToString(piece.data(), int(file.gcount()));
    if (!file.eof())
        return {};
    return digests.size() == kDigest ? digests : Helper::CSecurityHelper::Md5ToString(digests);
}

} // namespace Varnu
