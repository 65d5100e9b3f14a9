#pragma once

#include "platform/json11/Json.h"

#include <string_view>

namespace Mailwire {

constexpr std::size_t kMostAddresses = 10000; // that are read of one field

// The address records of a header field, with groups flattened. Hosts stay as they are written: in their
// own letters they could pass for others.
json11::Json::array ReadAddresses(std::string_view value);

} // namespace Mailwire
