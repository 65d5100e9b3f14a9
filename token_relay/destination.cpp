#include "token_relay/destination.h"

#include <boost/algorithm/string.hpp>
#include <charconv>
#include <vector>

namespace TokenRelay {

namespace {

// 0 for anything but a port.
unsigned short ReadPort(const std::string& text) {
    unsigned short port = 0;
    const char* const end = text.data() + text.size();
    return std::from_chars(text.data(), end, port).ptr == end ? port : 0;
}

} // namespace

std::optional<destination> destination::from_head(const std::string& head) {
    std::vector<std::string> lines;
    boost::split(lines, head, boost::is_any_of("\r\n"), boost::token_compress_on);
    for (const std::string& line : lines) {
        const bool tunnel = boost::istarts_with(line, "CONNECT ");
        if (!tunnel && !boost::istarts_with(line, "HOST: "))
            continue;
        const std::string value = boost::trim_left_copy(line.substr(line.find(' ')));
        const std::string target = value.substr(0, value.find(' '));
        const std::size_t colon = target.find(':');
        const int usualPort = tunnel ? 443 : 80;
        const int port = colon == target.npos ? usualPort : ReadPort(target.substr(colon + 1));
        if (colon == 0 || target.empty() || port == 0)
            return {};
        return destination{target.substr(0, colon), port, tunnel};
    }
    return {};
}

} // namespace TokenRelay
