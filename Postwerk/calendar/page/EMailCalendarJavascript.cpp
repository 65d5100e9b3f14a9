/*
 * Passes a page's command on to a meeting: the meeting with the given id gets the response
 * "AGREE".
 */
#include "Postwerk/calendar/page/EMailCalendarJavascript.h"

#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/MeetingTexts.h"

#include <boost/lexical_cast.hpp>

namespace Varnu::PluginNS {

void CEMailCalendarJavascript::CallInWeb(const std::wstring& command,
                                         const std::vector<std::wstring>& arguments) {
    // Both arguments are read before the command is compared, so bad ones throw even for an
    // unknown command, which otherwise does nothing.
    const int number = boost::lexical_cast<int>(arguments.at(0));
    const std::string meetingId = Utf8(arguments.at(1));
    if (command == L"meeting.agree")
        __OnAgreeMeeting(number, meetingId);
}

void CEMailCalendarJavascript::__OnAgreeMeeting(int, const std::string& meetingId) {
    const auto manager = CMeetingManager::Of(GetContext());
    if (const auto meeting = manager ? manager->GetMeeting(meetingId) : nullptr)
        meeting->SetResponse("AGREE");
}

} // namespace Varnu::PluginNS
