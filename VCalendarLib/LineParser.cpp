#include "VCalendarLib/LineParser.h"

#include <new>
#include <vector>

namespace Varnu::ICNS {

CLineParser::CLineParser(const std::string& line) : m_parser(CARD_ParserCreate()) {
    if (!m_parser)
        throw std::bad_alloc();
    CARD_SetUserData(m_parser, this);
    CARD_SetPropHandler(m_parser, HandleProp);
    CARD_SetDataHandler(m_parser, HandleData);
    CARD_Parse(m_parser, line.data(), static_cast<int>(line.size()), true);
}

CLineParser::~CLineParser() {
    CARD_ParserFree(m_parser);
}

void CLineParser::HandleProp(void* self, const char* name, const char** params) {
    static_cast<CLineParser*>(self)->PropHandler(name, params);
}

void CLineParser::HandleData(void* self, const char* data, int length) {
    static_cast<CLineParser*>(self)->DataHandler(data, length);
}

void CLineParser::PropHandler(const char* name, const char** params) {
    constexpr std::size_t kMost = 30; // no honest line has more, and each of its values asks for them

    m_key = name;
    std::vector<std::string> texts;
    for (; *params; ++params)
        texts.emplace_back(*params);
    if (texts.size() % 2 == 0 && texts.size() <= 2 * kMost)
        for (std::size_t i = 0; i < texts.size(); i += 2)
            m_params[texts[i]] = texts[i + 1];
}

void CLineParser::DataHandler(const char* data, int length) {
    if (length > 0)
        m_value.assign(data, static_cast<std::size_t>(length));
}

} // namespace Varnu::ICNS
