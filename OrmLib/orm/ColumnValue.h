#pragma once

#include "platform/json11/Json.h"

#include <string>
#include <type_traits>
#include <vector>

namespace ZQ::ORM {

// A value in the type in which a statement takes it: any integer or enumeration, any text, bytes. 64-bit
// numbers keep their bits, so negative ones work as well. A list of integers or texts becomes a JSON array:
// "recordid in (select value from json_each({ids}))".
template <class V>
auto ToColumnValue(const V& value) {
    if constexpr (std::is_enum_v<V>)
        return ToColumnValue(static_cast<std::underlying_type_t<V>>(value));
    else if constexpr (std::is_integral_v<V> && sizeof(V) > sizeof(int))
        return static_cast<unsigned long long>(value);
    else if constexpr (std::is_same_v<V, unsigned int>)
        return value;
    else if constexpr (std::is_integral_v<V>)
        return static_cast<int>(value);
    else if constexpr (std::is_floating_point_v<V>)
        return static_cast<double>(value);
    else if constexpr (std::is_convertible_v<const V&, std::string>)
        return std::string(value);
    else if constexpr (std::is_convertible_v<const V&, std::wstring>)
        return std::wstring(value);
    else if constexpr (std::is_same_v<V, std::vector<unsigned char>>)
        return value;
    else if constexpr (std::is_integral_v<typename V::value_type>) {
        // Not through json11, whose numbers are doubles.
        std::string list = "[";
        for (const auto item : value)
            list += (list.size() > 1 ? "," : "") +
                    std::to_string(std::make_signed_t<typename V::value_type>(item));
        return list + "]";
    } else
        return json11::Json(json11::Json::array(value.begin(), value.end())).dump();
}

} // namespace ZQ::ORM
