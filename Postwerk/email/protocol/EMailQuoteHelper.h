#pragma once

#include <set>
#include <string>
#include <tuple>

namespace Varnu::PluginNS {

// The way to the quote utility, which cleans received HTML. Any thread.
class EMailQuoteHelper {
public:
    // The cleaned body, which may be the source itself; the plain text; the summary; the content ids that it
    // refers to; its cloud files as JSON.
    using results_t =
        std::tuple<std::string&, std::string&, std::string&, std::set<std::string>&, std::string&>;

    // Always true. Without the utility the body is the escaped source, and the other results stay as they
    // are.
    static bool HandleQuote(int mailId, const std::string& source, const results_t& results);
};

} // namespace Varnu::PluginNS
