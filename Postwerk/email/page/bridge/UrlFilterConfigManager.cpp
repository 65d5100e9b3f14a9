#include "Postwerk/email/page/bridge/UrlFilterConfigManager.h"

#include "DllUIWrapper/helper/file/FSOrFileContentHelper.h"
#include "DllUIWrapper/helper/format/Patterns.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/algorithm/string.hpp>
#include <boost/regex.hpp>

namespace Varnu {

CUlrFilterConfigManager::CUlrFilterConfigManager()
    : CUlrFilterConfigManager(
          FSOrFileContentHelper::Load(CGlobalPathManager::GetResFolderFile("config.fs@url.json"))) {}

CUlrFilterConfigManager::CUlrFilterConfigManager(const std::string& json) {
    const auto config = json11::ParseOrNull(json);
    for (const json11::Json& filter : config["filters"].array_items()) {
        if (!filter["regex"].is_string())
            break;
        m_patterns.emplace_back(filter["regex"].string_value(), boost::regex::no_except);
    }
}

CUlrFilterConfigManager::~CUlrFilterConfigManager() = default;

bool CUlrFilterConfigManager::IsValid(const std::string& url) const {
    constexpr const char* kSafePrefixes[] = {"file://",   "fs://", "editor://",
                                             "avatar://", "cid:",  "zorvan://"};
    return std::ranges::any_of(kSafePrefixes,
                               [&](const char* safe) { return boost::istarts_with(url, safe); }) ||
           std::ranges::any_of(
               m_patterns, [&](const boost::regex& pattern) { return Patterns::MatchesWhole(url, pattern); });
}

} // namespace Varnu
