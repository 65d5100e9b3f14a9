#pragma once

#include "Postwerk/calendar/model/MeetingManager.h"

// The occurrences of other meetings that overlap one. Meetings that only touch don't. UI thread.
namespace Varnu::PluginNS::MeetingConflicts {

show_list_t Find(const boost::shared_ptr<CEMailContext>& context, int start, int end,
                 const std::string& ownId);
// Of a stored meeting; of a series in its first 30 days.
show_list_t Find(const boost::shared_ptr<CEMailContext>& context, const std::string& meetingId);
bool Has(const boost::shared_ptr<CEMailContext>& context, const std::string& meetingId);

} // namespace Varnu::PluginNS::MeetingConflicts
