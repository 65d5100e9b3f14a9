#include "VCalendarLib/cardparser.h"

#include <boost/algorithm/string/predicate.hpp>

#include <algorithm>
#include <charconv>
#include <new>
#include <string>
#include <string_view>
#include <vector>

namespace {

enum class Place { name, beforeParameter, parameterName, beforeValue, parameterValue, value };
enum class Encoding { none, quotedPrintable, base64 };

bool IsSpace(char c) {
    return c == ' ' || (c >= '\t' && c <= '\r');
}

int Base64ToOrd(char c) {
    if (c >= 'A' && c <= 'Z')
        return c - 'A';
    if (c >= 'a' && c <= 'z')
        return c - 'a' + 26;
    if (c >= '0' && c <= '9')
        return c - '0' + 52;
    return c == '+' ? 62 : c == '/' ? 63 : 255;
}

Encoding EncodingOf(const std::vector<const char*>& params) {
    Encoding encoding = Encoding::none;
    for (std::size_t i = 0; i < params.size(); i += 2) {
        const char* name = boost::iequals(params[i], "ENCODING") && params[i + 1] ? params[i + 1] : params[i];
        if (boost::iequals(name, "QUOTED-PRINTABLE"))
            encoding = Encoding::quotedPrintable;
        else if (boost::iequals(name, "BASE64"))
            encoding = Encoding::base64;
        else if (boost::iequals(name, "8BIT"))
            encoding = Encoding::none;
    }
    return encoding;
}

} // namespace

struct CARD_ParserState {
    void* userData = nullptr;
    CARD_PropHandler propHandler = nullptr;
    CARD_DataHandler dataHandler = nullptr;

    bool Take(char c); // undoes the folding
    bool Feed(char c); // one byte of an unfolded line
    void Reset();

private:
    struct Parameter {
        std::size_t name;
        std::size_t value; // 0 when it has none
    };

    bool EndHead();
    void FeedHead(char c);
    void FeedParameterValue(char c);
    bool FeedValue(char c);
    bool FeedBase64(char c);
    bool EndLine();
    bool ForgetOpenQuote();

    // A line feed was read, which ends the line unless the next one continues it.
    bool m_lineFeed = true;
    bool m_fold = false;

    // The name and the parameters' names and values, each with a zero byte behind it; later the value.
    std::string m_line;
    std::vector<Parameter> m_params;
    Place m_place = Place::name;
    bool m_leadingSpace = true;
    bool m_escape = false;
    std::size_t m_openQuote = 0; // where in the line it stands
    bool m_quotesCount = true;

    Encoding m_encoding = Encoding::none;
    bool m_equals = false;
    std::string m_group; // what is collected for the next decoded bytes
};

bool CARD_ParserState::Take(char c) {
    if (!m_lineFeed) {
        if (c != '\n')
            return Feed(c);
        m_lineFeed = true;
        m_fold = false;
        return true;
    }
    if (c == '\n')
        return true;
    if (!m_fold && IsSpace(c)) {
        m_fold = true;
        return true;
    }
    m_lineFeed = false;
    if (m_fold)
        m_equals = false;
    return Feed(m_fold ? ' ' : '\n') && Feed(c);
}

void CARD_ParserState::Reset() {
    constexpr std::size_t keptMemory = 1024;
    m_line.clear();
    if (m_line.capacity() > keptMemory)
        m_line.shrink_to_fit();
    m_params.clear();
    m_place = Place::name;
    m_leadingSpace = true;
    m_escape = false;
    m_openQuote = 0;
    m_quotesCount = true;
    m_encoding = Encoding::none;
    m_equals = false;
    m_group.clear();
}

bool CARD_ParserState::Feed(char c) {
    if (c == '\n' && m_openQuote && !ForgetOpenQuote())
        return false;
    if (m_place == Place::value)
        return c == '\n' ? EndLine() : FeedValue(c);
    if (m_openQuote)
        FeedParameterValue(c);
    else if (m_place == Place::name && c == '\n')
        Reset();
    else if (c == ':')
        return EndHead();
    else if (!IsSpace(c))
        FeedHead(c);
    return true;
}

// Name and parameters are complete.
bool CARD_ParserState::EndHead() {
    if (m_place == Place::beforeParameter) {
        Reset();
        return false;
    }
    if (m_place == Place::beforeValue)
        m_params.back().value = m_line.size();
    m_line += '\0';
    m_place = Place::value;
    if (propHandler) {
        std::vector<const char*> params;
        for (const Parameter& param : m_params) {
            params.push_back(m_line.data() + param.name);
            params.push_back(param.value ? m_line.data() + param.value : nullptr);
        }
        m_encoding = EncodingOf(params);
        params.insert(params.end(), {nullptr, nullptr});
        propHandler(userData, m_line.data(), params.data());
    }
    m_line.clear();
    return true;
}

void CARD_ParserState::FeedHead(char c) {
    if (m_place == Place::beforeParameter) {
        m_params.push_back({m_line.size(), 0});
        m_line += c;
        m_place = Place::parameterName;
    } else if (m_place == Place::beforeValue) {
        m_params.back().value = m_line.size();
        m_place = Place::parameterValue;
        FeedParameterValue(c);
    } else if (m_place == Place::parameterValue) {
        FeedParameterValue(c);
    } else if (c == ';' || (c == '=' && m_place == Place::parameterName)) {
        m_line += '\0';
        m_place = c == ';' ? Place::beforeParameter : Place::beforeValue;
    } else {
        m_line += c;
    }
}

void CARD_ParserState::FeedParameterValue(char c) {
    if (m_openQuote) {
        if (c != '\r')
            m_line += c;
        if (c == '"')
            m_openQuote = 0;
        return;
    }
    if (c == ';' && !m_escape) {
        m_line += '\0';
        m_place = Place::beforeParameter;
        return;
    }
    if (c == '\\' && !m_escape) {
        m_escape = true;
        return;
    }
    if (c == '"' && m_quotesCount)
        m_openQuote = m_line.size();
    if (c == ';' || c == '\\')
        m_escape = false;
    m_line += c;
}

// The line has ended within quotes: what follows the quote is read once more, with quotes as any other byte.
bool CARD_ParserState::ForgetOpenQuote() {
    const std::string rest = m_line.substr(m_openQuote + 1);
    m_line.resize(m_openQuote + 1);
    m_openQuote = 0;
    m_quotesCount = false;
    return std::all_of(rest.begin(), rest.end(), [this](char c) { return Feed(c); });
}

bool CARD_ParserState::FeedValue(char c) {
    if (c == '\r' || (m_leadingSpace && IsSpace(c)))
        return true;
    m_leadingSpace = false;
    if (m_encoding == Encoding::base64)
        return IsSpace(c) || FeedBase64(c);
    if (m_encoding == Encoding::quotedPrintable && m_equals) {
        m_group += c;
        if (m_group.size() == 2) {
            unsigned char byte = 0;
            std::from_chars(m_group.data(), m_group.data() + 2, byte, 16);
            m_line += static_cast<char>(byte);
            m_equals = false;
        }
    } else if (m_encoding == Encoding::quotedPrintable && c == '=') {
        m_equals = true;
        m_group.clear();
    } else {
        m_line += c;
    }
    return true;
}

bool CARD_ParserState::FeedBase64(char c) {
    m_group += c;
    if (m_group.size() < 4)
        return true;
    const std::size_t digits = m_group[2] == '=' ? 2 : m_group[3] == '=' ? 3 : 4;
    unsigned int bits = 0;
    for (std::size_t i = 0; i < 4; ++i) {
        const int digit = i < digits ? Base64ToOrd(m_group[i]) : 0;
        if (digit == 255)
            return false;
        bits = bits << 6 | static_cast<unsigned int>(digit);
    }
    for (std::size_t i = 0; i + 1 < digits; ++i)
        m_line += static_cast<char>(bits >> (16 - 8 * i));
    m_group.clear();
    return true;
}

bool CARD_ParserState::EndLine() {
    while (m_encoding == Encoding::base64 && !m_group.empty())
        if (!FeedBase64('='))
            return false;
    if (dataHandler) {
        if (!m_line.empty())
            dataHandler(userData, m_line.data(), static_cast<int>(m_line.size()));
        dataHandler(userData, nullptr, 0);
    }
    Reset();
    return true;
}

CARD_Parser CARD_ParserCreate() {
    return new (std::nothrow) CARD_ParserState;
}

void CARD_ParserFree(CARD_Parser parser) {
    delete parser;
}

void CARD_SetUserData(CARD_Parser parser, void* userData) {
    parser->userData = userData;
}

void* CARD_GetUserData(CARD_Parser parser) {
    return parser->userData;
}

void CARD_SetPropHandler(CARD_Parser parser, CARD_PropHandler handler) {
    parser->propHandler = handler;
}

void CARD_SetDataHandler(CARD_Parser parser, CARD_DataHandler handler) {
    parser->dataHandler = handler;
}

int CARD_Parse(CARD_Parser parser, const char* bytes, int length, int isFinal) try {
    for (const char c : std::string_view(bytes, length > 0 ? static_cast<std::size_t>(length) : 0))
        if (!parser->Take(c))
            return 0;
    return !isFinal || parser->Feed('\n') ? -1 : 0;
} catch (const std::bad_alloc&) {
    parser->Reset();
    return 0;
}

const char* CARD_ParserVersion() {
    return "1.0";
}
