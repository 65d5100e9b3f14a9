#pragma once

#include <concepts>
#include <cstddef>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <variant>
#include <vector>

namespace json11 {

// A JSON value that never changes once it is made, so copies are cheap and any thread may read one. An
// accessor that doesn't fit the value's type answers with an empty value of its own type: 0, false, "", no
// items.
class Json final {
public:
    enum Type { NUL, NUMBER, BOOL, STRING, ARRAY, OBJECT };
    using array = std::vector<Json>;
    using object = std::map<std::string, Json>;

    Json() noexcept = default;
    Json(std::nullptr_t) noexcept {}
    Json(double value) : m_value(value) {}
    Json(int value) : m_value(double(value)) {}
    Json(std::same_as<bool> auto value) : m_value(value) {}
    Json(std::string value) : m_value(std::make_shared<const std::string>(std::move(value))) {}
    Json(const char* value) : Json(std::string(value)) {}
    Json(array items) : m_value(std::make_shared<array>(std::move(items))) {}
    Json(object members) : m_value(std::make_shared<object>(std::move(members))) {}
    template <class T>
    Json(const std::vector<T>& items) : Json(array(items.begin(), items.end())) {}
    template <class T>
    Json(const std::set<T>& items) : Json(array(items.begin(), items.end())) {}
    template <class T>
    Json(const std::map<std::string, T>& members) : Json(object(members.begin(), members.end())) {}

    Json(const Json&) = default;
    Json(Json&& other) noexcept : m_value(std::exchange(other.m_value, nullptr)) {}
    Json& operator=(Json other) noexcept {
        m_value.swap(other.m_value);
        return *this;
    }
    ~Json();

    Type type() const { return Type(m_value.index()); }
    bool is_null() const { return type() == NUL; }
    bool is_number() const { return type() == NUMBER; }
    bool is_bool() const { return type() == BOOL; }
    bool is_string() const { return type() == STRING; }
    bool is_array() const { return type() == ARRAY; }
    bool is_object() const { return type() == OBJECT; }

    double number_value() const;
    int int_value() const; // cut to a whole number, and to the nearest int when it is out of range
    bool bool_value() const;
    const std::string& string_value() const;
    const array& array_items() const;
    const object& object_items() const;
    const Json& operator[](std::size_t index) const; // null when there is no such item
    const Json& operator[](const std::string& key) const;

    bool operator==(const Json& other) const;

    // Members in byte order, ", " and ": " between them. Text is kept byte for byte, whether it is UTF-8 or
    // not.
    std::string dump() const;
    void dump(std::string& out) const;

    // Null with a message in `error` when `text` isn't JSON; an empty message when it is.
    static Json parse(const std::string& text, std::string& error);

private:
    // In the order of Type.
    std::variant<std::nullptr_t, double, bool, std::shared_ptr<const std::string>, std::shared_ptr<array>,
                 std::shared_ptr<object>>
        m_value = nullptr;
};

} // namespace json11
