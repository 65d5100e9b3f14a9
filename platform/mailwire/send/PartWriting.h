#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Mailwire {

struct PartHeading {
    std::string type; // with its parameters
    std::string fileName;
    std::string disposition;
    std::string contentId;
};

// One part of an outgoing mail, header and content. The content arrives byte by byte as it is, whatever mail
// servers do to lines.
std::string WritePart(const PartHeading& heading, std::string_view content);

// All parts as one; a first part without others stays as it is.
std::string JoinParts(const std::string& type, const std::string& first,
                      const std::vector<std::string>& others);

} // namespace Mailwire
