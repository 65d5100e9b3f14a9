#include "FaceFetch/BrandTable.h"

#include "DllUIWrapper/helper/format/Patterns.h"
#include "FaceFetch/ImageCallback.h"
#include "platform/json11/ParseOrNull.h"

namespace Varnu {

CBrandTable::CBrandTable(const std::string& json) {
    const auto table = json11::ParseOrNull(json);
    for (const auto& brand : table.array_items())
        for (const auto& rule : brand["reg"].array_items())
            m_rules[brand["cate"].string_value()].push_back(
                {boost::regex(rule[0].string_value(), boost::regex::no_except), rule[1].string_value()});
}

std::string CBrandTable::GetImageName(const std::string& email) const {
    const std::string domain = DomainOf(email);
    const auto brand = std::ranges::find_if(
        m_rules, [&](const auto& entry) { return domain.find(entry.first) != domain.npos; });
    if (domain == email || brand == m_rules.end())
        return {};
    const auto rule = std::ranges::find_if(
        brand->second, [&](const rule_t& each) { return Patterns::MatchesPart(email, each.expression); });
    return rule == brand->second.end() ? "" : rule->imageName;
}

} // namespace Varnu
