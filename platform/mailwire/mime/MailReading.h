#pragma once

#include "platform/json11/Json.h"

#include <string>
#include <string_view>

struct mailimap_body;

// From what mail servers send to the records that the program reads. Any thread.
namespace Mailwire {

// The header record of a mail's header lines.
json11::Json ReadHeader(std::string_view lines);

// The part record of a structure that the server reported.
json11::Json ReadStructure(const mailimap_body* structure);

// A mail record of a whole mail with "header" and "body"; null when it can't be read as a mail.
json11::Json ReadMessage(std::string_view message, bool withContent);

// Undoes a transfer encoding ("base64", "quoted-printable"); other encodings leave the bytes as they are.
std::string DecodeTransfer(std::string_view bytes, const std::string& encoding);

// Text of this character set as valid UTF-8.
std::string ToUtf8(const std::string& text, const std::string& charset);
// The same when nobody says which set it is: what isn't UTF-8 is read as Windows-1252.
std::string ToValidUtf8(std::string text);

} // namespace Mailwire
