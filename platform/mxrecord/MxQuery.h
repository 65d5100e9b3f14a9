#pragma once

#include <string>
#include <vector>

namespace MxRecord {

// The hosts that take in a domain's mail in the first place, without those that only stand in for them. None
// after any error, and after four seconds. The name server is "address[:port]", or empty for the system's.
std::vector<std::string> QueryMainExchangers(const std::string& domain, const std::string& nameServer);

} // namespace MxRecord
