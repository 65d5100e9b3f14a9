#pragma once

#include "platform/json11/Json.h"

#include <glib.h>

#include <cstdlib>

// Ends the program where a record's text is not the UTF-8 that the layer promises.
inline void RequireValidText(const json11::Json& record) {
    const std::string& text = record.string_value();
    if (!g_utf8_validate_len(text.data(), text.size(), nullptr))
        std::abort();
    for (const json11::Json& item : record.array_items())
        RequireValidText(item);
    for (const auto& [key, member] : record.object_items())
        RequireValidText(member);
}
