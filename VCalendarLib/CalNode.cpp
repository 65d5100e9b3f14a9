#include "VCalendarLib/CalNode.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/format/ContentLineText.h"

#include <boost/algorithm/string/join.hpp>

#include <set>

namespace Varnu::PluginNS {

CCalNode::CCalNode(const std::string& name)
    : m_lines{AnyFormatString("BEGIN:%1%", name), AnyFormatString("END:%1%", name)} {}

void CCalNode::AddProperty(const std::string& name, const std::string& value) {
    std::string line = name + ":" + __FormatCalStr(name, value);
    // Else a name or an address could add lines of its own.
    std::erase_if(line, [](char c) { return c == '\r' || c == '\n'; });
    m_lines.insert(m_lines.end() - 1, line);
}

void CCalNode::AddChild(const CCalNode& child) {
    const auto lines = child.m_lines; // a copy: the child may be this node
    m_lines.insert(m_lines.end() - 1, lines.begin(), lines.end());
}

std::string CCalNode::GetContent() const {
    return boost::join(m_lines, "\r\n");
}

std::string CCalNode::__FormatCalStr(const std::string& name, const std::string& value) {
    static const std::set<std::string> formatTypes = {
        "CALSCALE",    "METHOD",   "PRODID",    "VERSION", "CATEGORIES", "CLASS", "COMMENT",
        "DESCRIPTION", "LOCATION", "RESOURCES", "STATUS",  "SUMMARY",    "UID"};
    return formatTypes.contains(name) ? ContentLineText::Escape(value) : value;
}

} // namespace Varnu::PluginNS
