#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <string>
#include <vector>

namespace Varnu::PluginNS {

// Carries out the command "meeting.agree" for a page that shows a meeting. UI thread.
class CEMailCalendarJavascript : public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;

    // Throws unless the arguments are a number and a meeting's id.
    void CallInWeb(const std::wstring& command, const std::vector<std::wstring>& arguments);

private:
    void __OnAgreeMeeting(int, const std::string& meetingId);
};

} // namespace Varnu::PluginNS
