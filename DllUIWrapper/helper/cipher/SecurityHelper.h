#pragma once

#include <string>
#include <vector>

namespace Varnu::Helper {

// MD5 digests, as names for contents; they protect nothing. Any thread.
class CSecurityHelper {
public:
    static std::vector<unsigned char> Md5(const char* data, int length);
    // 32 lowercase hexadecimal digits.
    static std::string Md5ToString(const char* data, int length);
    static std::string Md5ToString(const std::string& data);
    static std::string Md5ToString(const std::vector<unsigned char>& data);
};

} // namespace Varnu::Helper
