#pragma once

#include <string>
#include <tuple>
#include <vector>

namespace Varnu::PluginNS {

// The JSON text that describes a file which a mail shares through cloud storage. Any thread.
class IEMailCloudFormat {
public:
    // File id, name, size, address and expiry.
    using record_t = std::tuple<std::string, std::string, std::string, std::string, std::string>;

    static void Save(const record_t& record, std::string& out);
    // False, and nothing changes, when the text is no JSON. What it lacks is empty.
    static bool Load(record_t& record, const std::string& text);
    static bool LoadList(std::vector<record_t>& appendTo, const std::string& text);
};

} // namespace Varnu::PluginNS
