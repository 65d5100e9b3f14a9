#pragma once

#include <string>

namespace Varnu::PluginNS {

// The content types of outgoing attachments. Text and HTML files travel as plain data. Any thread.
class CEMailMimeMapping {
public:
    static std::string GetMime(const std::string& path);
};

} // namespace Varnu::PluginNS
