#pragma once

#include <string>

namespace Varnu {

class CFileHashUtils {
public:
    // The fingerprint by which records and stored objects know a file, so the rule must never change. It sees
    // every byte, as two devices that store different files under one fingerprint replace each other's.
    // Empty when the file can't be read.
    static std::string HashWholeFile(const std::wstring& path);
    // The same up to 1 MiB. Above, that of older records, which sees only the length and the first 10330
    // bytes.
    static std::string HashFile(const std::wstring& path);
};

} // namespace Varnu
