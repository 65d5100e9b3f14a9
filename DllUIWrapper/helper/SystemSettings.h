#pragma once

#include "platform/json11/Json.h"

#include <string>

namespace Varnu {

// What the system as a whole is set to, from "system.json" in the resource folder: hosts, addresses of
// services, keys. Read once, on first use. Any thread.
class CSystemSettings {
public:
    // Null, which reads as an empty text, for a name that isn't there.
    static const json11::Json& Get(const std::string& name);
    // For tests, while no other thread reads that setting.
    static void Set(const std::string& name, const json11::Json& value);
};

} // namespace Varnu
