#pragma once

namespace Varnu::PluginNS::EMailNS {

// What of the account's own mail went to an address.
struct writing_t {
    unsigned int date = 0;  // of the last one; 0 without any
    unsigned int begun = 0; // the date of the last that was no answer
    int begunId = 0;        // and its id
    unsigned int typed = 0; // of the last that was more than a click on "Accept" or "Unsubscribe"
};

} // namespace Varnu::PluginNS::EMailNS
