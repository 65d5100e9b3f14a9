#pragma once

#include "DllUIWrapper/helper/SingletonSupport.h"

#include <boost/regex_fwd.hpp>

#include <string>
#include <vector>

namespace Varnu {

// Where a page may go inside its view: to the module's own schemes, and to what one of the patterns in
// "config.fs@url.json" matches as a whole. Any thread.
class CUlrFilterConfigManager : public CSingletonSupportT<CUlrFilterConfigManager> {
public:
    CUlrFilterConfigManager();
    // {"filters": [{"regex": ...}]}; the reading ends at the first entry without a pattern.
    explicit CUlrFilterConfigManager(const std::string& json);
    ~CUlrFilterConfigManager();

    bool IsValid(const std::string& url) const;

private:
    std::vector<boost::basic_regex<char>> m_patterns;
};

} // namespace Varnu
