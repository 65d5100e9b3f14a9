/*
 * Maps a mail domain to a provider's id and registers the component that does so. `SetPatterns`
 * fills the name server and a flat list of id and expression pairs, which `FindProvider` then
 * holds against the hosts found by the MX query. There is no lock, so the two calls must not
 * overlap.
 */
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/format/Patterns.h"
#include "kernel/Extcore.h"
#include "platform/json11/ParseOrNull.h"
#include "platform/mxrecord/IMxRecordLib.h"
#include "platform/mxrecord/MxQuery.h"

#include <boost/regex.hpp>

#include <algorithm>

namespace MxRecord {
namespace {

using Varnu::CCodecConvertHelper;

class MxRecordLib : public CBaseMiniComImplT<MxRecordLib, IMxRecordLib> {
public:
    bool SetPatterns(const char* json) override {
        const auto settings = json11::ParseOrNull(json);
        m_nameServer = settings["dnsServer"].string_value();
        std::ranges::replace(m_nameServer, ',', '.');
        // The old patterns go first, so a text without the list leaves none, and no provider is
        // found until a good one is set.
        m_patterns.clear();
        for (const auto& entry : settings["domainPatternList"].array_items())
            for (const auto& [providerId, patterns] : entry.object_items())
                for (const auto& text : patterns.array_items())
                    Add(providerId, text.string_value());
        return settings["domainPatternList"].is_array();
    }

    bool FindProvider(const wchar_t* domain, IDllStringW** providerId) override {
        const auto hosts = QueryMainExchangers(CCodecConvertHelper::UnicodeToUtf8(domain), m_nameServer);
        // The first match in list order wins, even if a later pattern fits too. Inside one JSON
        // object the ids come in alphabetical order.
        for (const auto& [id, pattern] : m_patterns) {
            if (std::ranges::any_of(hosts, [&](const std::string& host) {
                    return Varnu::Patterns::MatchesPart(host, pattern);
                })) {
                Varnu::DllUtils::StringToDllString(CCodecConvertHelper::Utf8ToUnicode(id), providerId);
                return true;
            }
        }
        return false;
    }

private:
    // An empty pattern would send everybody's password to that provider.
    void Add(const std::string& providerId, const std::string& text) {
        // With `no_except` a malformed expression sets `status()` instead of throwing, so it is
        // skipped and the others still load.
        const boost::regex pattern(text, boost::regex::icase | boost::regex::no_except);
        if (!text.empty() && pattern.status() == 0)
            m_patterns.emplace_back(providerId, pattern);
    }

    std::string m_nameServer;
    std::vector<std::pair<std::string, boost::regex>> m_patterns;
};

EXTCORE_REGISTER(MxRecordLib, kMxRecordComponentId);

} // namespace
} // namespace MxRecord
