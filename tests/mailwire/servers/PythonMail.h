#pragma once

#include "platform/json11/Json.h"

#include <string>

// How Python reads a mail, to check what this program writes and reads: {"headers": {name: text}, "people":
// [[name, address]], "defects": number, "parts": [{"type", "file", "cid", "method", "hex"}]}, the parts in
// the order of the mail and "hex" only for those without children.
json11::Json ReadWithPython(const std::string& mail);

std::string ToHex(const std::string& bytes);
