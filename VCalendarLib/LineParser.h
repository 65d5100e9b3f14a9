#pragma once

#include "VCalendarLib/cardparser.h"

#include <map>
#include <string>
#include <tuple>

namespace Varnu::ICNS {

// Splits one unfolded line into its name, its parameters and its value. The name stays empty when the line
// can't be read. Parameters keep their quotes, and blanks within quotes only; they are all dropped when one
// of them has no value, or when they are countless.
class CLineParser {
public:
    using Parameters = std::map<std::string, std::string>;

    explicit CLineParser(const std::string& line);
    ~CLineParser();
    CLineParser(const CLineParser&) = delete;
    CLineParser& operator=(const CLineParser&) = delete;

    std::tuple<std::string, Parameters, std::string> GetResult() const { return {m_key, m_params, m_value}; }

private:
    static void HandleProp(void* self, const char* name, const char** params);
    static void HandleData(void* self, const char* data, int length);
    void PropHandler(const char* name, const char** params);
    void DataHandler(const char* data, int length);

    const CARD_Parser m_parser;
    std::string m_key;
    std::string m_value;
    Parameters m_params;
};

} // namespace Varnu::ICNS
