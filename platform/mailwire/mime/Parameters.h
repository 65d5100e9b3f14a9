#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Mailwire {

// What follows the semicolons of a content type or a disposition.
class Parameters {
public:
    Parameters() = default;
    explicit Parameters(std::string_view field);
    void Add(std::string name, std::string value); // as it was written, without quotes

    std::string GetWritten(const std::string& name) const;
    // Put together from its pieces and decoded, as UTF-8.
    std::string GetText(const std::string& name) const;

private:
    std::string GetExtended(const std::string& name) const;

    std::vector<std::pair<std::string, std::string>> m_parameters; // names in lower case
};

} // namespace Mailwire
