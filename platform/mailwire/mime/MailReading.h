#pragma once

#include "platform/json11/Json.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// From what mail servers send to the records that the program reads. Any thread.
namespace Mailwire {

// The header record of a mail's header lines; `body` is its part record.
json11::Json ReadHeader(std::string_view lines, const json11::Json& body = {});

// The part record of a structure as the server wrote it; null when it is unreadable.
json11::Json ReadStructure(std::string_view written);

// A mail record of a whole mail with "header" and "body".
json11::Json ReadMessage(std::string_view message, bool withContent);

// A part of a mail as it was transferred.
struct RawPart {
    json11::Json header; // its record
    std::string bytes;

    // Free of the transfer encoding. The mail's own text and an invitation become UTF-8: from `charset`
    // unless that is empty, else from the one that the part names.
    std::string Decode(bool isAttachment, const std::string& charset = {}) const;
};
// All of a whole mail that aren't made of others.
std::vector<RawPart> ReadParts(std::string_view message);

// The header record of one part below this part record; null when there is none.
json11::Json FindPartHeader(const json11::Json& part, const std::string& partId);

} // namespace Mailwire
