#pragma once

#include "platform/json11/Json.h"

namespace json11 {

// For readers to whom a text that isn't JSON is as good as none.
inline Json ParseOrNull(const std::string& text) {
    std::string error;
    return Json::parse(text, error);
}

} // namespace json11
