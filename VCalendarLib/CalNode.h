#pragma once

#include <string>
#include <vector>

namespace Varnu::PluginNS {

// One iCalendar component as its lines. A property's name may carry parameters, whose values come from
// ContentLineText::QuoteParameter when they hold somebody's text.
class CCalNode {
public:
    explicit CCalNode(const std::string& name);

    void AddProperty(const std::string& name, const std::string& value);
    void AddChild(const CCalNode& child); // as it is now

    std::string GetContent() const; // without a line end behind the last line
    const std::vector<std::string>& GetRawInfo() const { return m_lines; }

private:
    static std::string __FormatCalStr(const std::string& name, const std::string& value);

    std::vector<std::string> m_lines;
};

} // namespace Varnu::PluginNS
