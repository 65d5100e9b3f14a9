#pragma once

#include "platform/json11/Json.h"

#include <string_view>

namespace Mailwire {

constexpr std::size_t kMostAddresses = 10000; // that are read of one field

// The address records of a header field, with groups flattened. A host whose letters could pass for others
// is written as computers write it. What nobody sees is marked; around an address it goes, but for a
// sender's, which would then pass for a friend's.
json11::Json::array ReadAddresses(std::string_view value, bool isSender = false, bool isAmongChinese = false);

} // namespace Mailwire
