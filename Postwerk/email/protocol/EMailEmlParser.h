#pragma once

#include "Postwerk/email/protocol/EMailRecords.h"

namespace Varnu::PluginNS {

// Reads the bytes of a whole mail, such as one that was just sent, like one that a server lists. Any thread.
class CEMailEmlParser {
public:
    // False, with `out` as it was, when they can't be read.
    static bool Parse(const std::vector<unsigned char>& bytes, boost::shared_ptr<IEMailContent>& out);
};

} // namespace Varnu::PluginNS
