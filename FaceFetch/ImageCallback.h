#pragma once

#include <boost/make_shared.hpp>

#include <functional>
#include <string>
#include <vector>

namespace Varnu {

using image_bytes_t = boost::shared_ptr<std::vector<unsigned char>>;
// The bytes are null when nothing was found.
using ImageCallback = std::function<void(int code, image_bytes_t bytes)>;

inline image_bytes_t ToImageBytes(std::string_view content) {
    return boost::make_shared<std::vector<unsigned char>>(content.begin(), content.end());
}

// All of it when it has no at sign.
inline std::string DomainOf(const std::string& address) {
    return address.substr(address.rfind('@') + 1);
}

} // namespace Varnu
