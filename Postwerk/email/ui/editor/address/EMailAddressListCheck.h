#pragma once

#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace Varnu::PluginNS {

struct smtpAddress_t {
    std::string name;
    std::string address;
};

// Reads recipients between ";", each an address or a name with the address in angle brackets, up to the first
// that is neither. Use one object for one text. UTF-8.
class CEMailAddressListCheck {
public:
    void SetAddressListString(const std::string& text) { m_valid = __Handle(text); }

    bool IsValid() const { return m_valid; }
    // A bare address is its own name.
    void GetResult(std::vector<boost::shared_ptr<smtpAddress_t>>& out) const { out = m_result; }
    // From the first unreadable recipient on.
    const std::string& GetOtherStr() const { return m_other; }

private:
    bool __Handle(const std::string& text);

    std::vector<boost::shared_ptr<smtpAddress_t>> m_result;
    std::string m_other;
    bool m_valid = false;
};

} // namespace Varnu::PluginNS
