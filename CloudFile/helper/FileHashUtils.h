#pragma once

#include <string>

namespace Varnu {

class CFileHashUtils {
public:
    // The fingerprint by which records and stored objects know a file, so the rule must never change. Above
    // 1 MiB it sees only the length and the first 10330 bytes. Empty when the file can't be read.
    static std::string HashFile(const std::wstring& path);
    static bool IsSampled(unsigned long long size);
    // Takes the fingerprint's place for a file that shares it with another content. Reads every byte.
    static std::string HashWholeFile(const std::wstring& path);
};

} // namespace Varnu
