#include "platform/json11/Json.h"

#include <charconv>
#include <cmath>

namespace json11 {

namespace {

void WriteNumber(double value, std::string& out) {
    if (!std::isfinite(value)) {
        out += "null";
        return;
    }
    char text[32];
    const auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::general, 17).ptr;
    out.append(text, end);
}

// Pages put JSON into scripts, where the line separators U+2028 and U+2029 would end a string.
bool IsLineSeparator(const std::string& text, std::size_t at) {
    return text.compare(at, 3, "\xE2\x80\xA8") == 0 || text.compare(at, 3, "\xE2\x80\xA9") == 0;
}

void WriteControl(unsigned char c, std::string& out) {
    static constexpr std::string_view letters = "btn?fr"; // of the codes 8 to 13
    if (c >= 8 && c <= 13 && c != 11) {
        out += {'\\', letters[c - 8]};
        return;
    }
    static constexpr char digits[] = "0123456789abcdef";
    out += "\\u00";
    out += {digits[c >> 4], digits[c & 15]};
}

void WriteString(const std::string& text, std::string& out) {
    out += '"';
    std::size_t plain = 0; // start of what is copied as it is
    for (std::size_t i = 0; i < text.size(); ++i) {
        const unsigned char c = text[i];
        const bool separator = c == 0xE2 && IsLineSeparator(text, i);
        if (c >= 0x20 && c != '"' && c != '\\' && !separator)
            continue;
        out.append(text, plain, i - plain);
        if (separator) {
            out += text[i + 2] == '\xA8' ? "\\u2028" : "\\u2029";
            i += 2;
        } else if (c < 0x20) {
            WriteControl(c, out);
        } else {
            out += {'\\', char(c)};
        }
        plain = i + 1;
    }
    out.append(text, plain);
    out += '"';
}

// An array or object that is being written.
class Open {
public:
    explicit Open(const Json& container)
        : m_container(container)
        , m_member(container.object_items().begin()) {}

    // Writes what stands before the next value and returns that value; closes the container after the last.
    const Json* Next(std::string& out) {
        if (m_container.is_array()) {
            const auto& items = m_container.array_items();
            if (m_count == items.size()) {
                out += ']';
                return nullptr;
            }
            Separate(out);
            return &items[m_count - 1];
        }
        if (m_member == m_container.object_items().end()) {
            out += '}';
            return nullptr;
        }
        Separate(out);
        WriteString(m_member->first, out);
        out += ": ";
        return &(m_member++)->second;
    }

private:
    void Separate(std::string& out) {
        if (m_count++ > 0)
            out += ", ";
    }

    const Json& m_container;
    std::size_t m_count = 0;
    Json::object::const_iterator m_member;
};

const Json* NextValue(std::vector<Open>& open, std::string& out) {
    while (!open.empty()) {
        if (const Json* next = open.back().Next(out))
            return next;
        open.pop_back();
    }
    return nullptr;
}

} // namespace

void Json::dump(std::string& out) const {
    std::vector<Open> open;
    for (const Json* value = this; value; value = NextValue(open, out)) {
        switch (value->type()) {
        case NUL:
            out += "null";
            break;
        case NUMBER:
            WriteNumber(value->number_value(), out);
            break;
        case BOOL:
            out += value->bool_value() ? "true" : "false";
            break;
        case STRING:
            WriteString(value->string_value(), out);
            break;
        case ARRAY:
            out += '[';
            open.emplace_back(*value);
            break;
        case OBJECT:
            out += '{';
            open.emplace_back(*value);
            break;
        }
    }
}

std::string Json::dump() const {
    std::string out;
    dump(out);
    return out;
}

} // namespace json11
