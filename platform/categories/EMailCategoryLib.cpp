#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/file/FSOrFileContentHelper.h"
#include "DllUIWrapper/helper/format/Patterns.h"
#include "kernel/Extcore.h"
#include "platform/categories/IEMailCategoryLib.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/regex.hpp>

#include <algorithm>

namespace Categories {
namespace {

struct Rule {
    std::string category;
    boost::regex pattern;

    bool Matches(const std::string& address) const {
        return Varnu::Patterns::MatchesPart(address, pattern, boost::match_single_line);
    }
};

class EMailCategoryLib : public CBaseMiniComImplT<EMailCategoryLib, IEMailCategoryLib> {
public:
    bool LoadRules(const wchar_t* path) override {
        const auto file = json11::ParseOrNull(Varnu::FSOrFileContentHelper::Load(path));
        m_found = nullptr;
        m_rules.clear();
        for (const auto& entry : file.array_items())
            for (const auto& text : entry["patterns"].array_items())
                Add(entry["category"].string_value(), text.string_value());
        return file.is_array();
    }

    bool Classify(const char* address) override {
        const std::string lower = Varnu::AsciiText::Lower(address);
        const auto hit = std::ranges::find_if(m_rules, [&](const Rule& rule) { return rule.Matches(lower); });
        m_found = hit == m_rules.end() ? nullptr : hit->category.c_str();
        return m_found != nullptr;
    }

    const char* FetchCategory() override { return m_found; }

private:
    // An empty pattern would claim everybody.
    void Add(const std::string& category, const std::string& text) {
        const boost::regex pattern(text, boost::regex::no_except);
        if (!category.empty() && !text.empty() && pattern.status() == 0)
            m_rules.push_back({category, pattern});
    }

    std::vector<Rule> m_rules;
    const char* m_found = nullptr;
};

EXTCORE_REGISTER(EMailCategoryLib, kEMailCategoryComponentId);

} // namespace
} // namespace Categories
