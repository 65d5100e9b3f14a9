#pragma once

namespace Varnu::PluginNS::EMailNS {

// What of the account's own mail went to an address.
struct writing_t {
    unsigned int date = 0; // of the last one; 0 without any
    bool isBegun = false;  // not all of them were answers
};

} // namespace Varnu::PluginNS::EMailNS
