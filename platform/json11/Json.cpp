#include "platform/json11/Json.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>

namespace json11 {

namespace {

const Json noValue;
const std::string noText;
const Json::array noItems;
const Json::object noMembers;

// Making the copy waits for what other threads did before they let go; a look at the owner's count doesn't.
bool IsOnlyCopy(auto copy) {
    return copy.use_count() == 2;
}

} // namespace

// Nested values are taken apart one by one, because the depth of a value must not become the depth of the
// stack.
Json::~Json() {
    std::vector<Json> nested;
    const auto keep = [&nested](Json& value) {
        if (value.is_array() || value.is_object())
            nested.push_back(std::move(value));
    };
    const auto empty = [&keep](Json& value) {
        if (auto* items = std::get_if<ARRAY>(&value.m_value); items && IsOnlyCopy(*items))
            std::ranges::for_each(**items, keep);
        else if (auto* members = std::get_if<OBJECT>(&value.m_value); members && IsOnlyCopy(*members))
            std::ranges::for_each(**members | std::views::values, keep);
    };
    empty(*this);
    while (!nested.empty()) {
        Json next = std::move(nested.back());
        nested.pop_back();
        empty(next);
    }
}

double Json::number_value() const {
    const auto* value = std::get_if<NUMBER>(&m_value);
    return value ? *value : 0;
}

int Json::int_value() const {
    using Limits = std::numeric_limits<int>;
    const double value = number_value();
    return std::isnan(value) ? 0 : int(std::clamp<double>(value, Limits::min(), Limits::max()));
}

bool Json::bool_value() const {
    const auto* value = std::get_if<BOOL>(&m_value);
    return value && *value;
}

const std::string& Json::string_value() const {
    const auto* value = std::get_if<STRING>(&m_value);
    return value ? **value : noText;
}

const Json::array& Json::array_items() const {
    const auto* value = std::get_if<ARRAY>(&m_value);
    return value ? **value : noItems;
}

const Json::object& Json::object_items() const {
    const auto* value = std::get_if<OBJECT>(&m_value);
    return value ? **value : noMembers;
}

const Json& Json::operator[](std::size_t index) const {
    const array& items = array_items();
    return index < items.size() ? items[index] : noValue;
}

const Json& Json::operator[](const std::string& key) const {
    const object& members = object_items();
    const auto found = members.find(key);
    return found != members.end() ? found->second : noValue;
}

bool Json::operator==(const Json& other) const {
    return type() == other.type() && number_value() == other.number_value() &&
           bool_value() == other.bool_value() && string_value() == other.string_value() &&
           array_items() == other.array_items() && object_items() == other.object_items();
}

} // namespace json11
