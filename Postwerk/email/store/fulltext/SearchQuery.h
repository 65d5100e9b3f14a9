#pragma once

#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"

namespace ZQ::ORM {
class CDatabase;
}

namespace Varnu::PluginNS {

// The newest mails of an open index that meet all conditions, up to that many. No character of a condition
// has a meaning of its own: only its words count. Where people are searched for, a word of somebody's name
// stands for their address, too.
std::vector<std::string> SearchIndex(ZQ::ORM::CDatabase& index,
                                     const CEMailFullTextSearchDatabase::conditions_t& conditions,
                                     const CEMailFullTextSearchDatabase::names_t& names, int limit);

} // namespace Varnu::PluginNS
