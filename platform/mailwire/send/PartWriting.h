#pragma once

#include <span>
#include <string>
#include <vector>

namespace Mailwire {

// One part of an outgoing mail.
struct OutgoingPart {
    std::string type; // with its parameters
    std::string content;
    std::string disposition;
    std::string fileName;
    std::string contentId;
};

// Parts that go with a body, and the type that holds them together with it.
struct Companions {
    const char* type;
    const std::vector<OutgoingPart>& parts;
};

// Adds a body to the message, within a multipart for each of the companions that has parts, the first one
// outermost. Contents arrive byte by byte as they are, whatever mail servers do to lines.
void WriteParts(std::string& message, const OutgoingPart& body, std::span<const Companions> companions);

} // namespace Mailwire
