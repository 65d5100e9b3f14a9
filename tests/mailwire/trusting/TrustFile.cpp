#include "platform/mailwire/account/Config.h"

#include <cstdlib>

// Makes the plug-in that it is linked into trust the certificates of the tests' servers.
[[maybe_unused]] static const bool trusts = [] {
    const char* const file = std::getenv("TEST_TRUST_FILE");
    Mailwire::SetTrustFile(file ? file : "");
    return true;
}();
