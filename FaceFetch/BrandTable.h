#pragma once

#include <boost/regex.hpp>

#include <map>
#include <string>
#include <vector>

namespace Varnu {

// Knows companies by their mail addresses. Read-only once it is made.
class CBrandTable {
public:
    // In place of a logo's name: the company's site has an icon.
    static constexpr char kDownload[] = "download";

    // [{"cate": part of a domain, "reg": [[expression for the address, logo's name], ...]}, ...]
    explicit CBrandTable(const std::string& json);

    std::string GetImageName(const std::string& email) const; // empty for all others

private:
    struct rule_t {
        boost::regex expression;
        std::string imageName;
    };

    std::map<std::string, std::vector<rule_t>> m_rules;
};

} // namespace Varnu
