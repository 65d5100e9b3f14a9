#include "FaceFetch/BrandTable.h"

#include "FaceFetch/ImageCallback.h"
#include "platform/json11/Json.h"

namespace Varnu {
namespace {

bool Matches(const std::string& email, const boost::regex& expression) {
    try {
        return expression.status() == 0 && boost::regex_search(email, expression);
    } catch (const std::runtime_error&) { // too complex
        return false;
    }
}

} // namespace

CBrandTable::CBrandTable(const std::string& json) {
    std::string error;
    const auto table = json11::Json::parse(json, error);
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
        brand->second, [&](const rule_t& each) { return Matches(email, each.expression); });
    return rule == brand->second.end() ? "" : rule->imageName;
}

} // namespace Varnu
