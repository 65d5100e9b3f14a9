#pragma once

#include <string>

namespace Varnu {

// The id of the provider that takes in this domain's mail; empty when it is none of those in the file
// "mxpattern". Waits for a name server: not for the UI thread.
std::string FindProviderByMx(const std::string& domain);

} // namespace Varnu
