#pragma once

#include "Postwerk/calendar/model/EMailMeetingInfo.h"
#include "platform/json11/Json.h"

namespace Varnu::PluginNS {

// One meeting as the card of a page, or for printing. Made for one request. UI thread.
class CEMailMeetingRender : public CBaseContextObject {
public:
    CEMailMeetingRender(const boost::shared_ptr<CEMailContext>& context, int emailRecordId,
                        const std::string& meetingId)
        : CBaseContextObject(context)
        , m_meetingId(meetingId)
        , m_emailRecordId(emailRecordId) {}
    CEMailMeetingRender(const boost::shared_ptr<CEMailContext>& context, const std::string& meetingId)
        : CEMailMeetingRender(context, -1, meetingId) {}

    // Writes nothing for an unknown meeting. "summary" and "content" are HTML, all else is plain text.
    void GetJson(json11::Json::object& card) const;
    const std::string& GetHtml();

private:
    meeting_info_ptr __Meeting() const;

    const std::string m_meetingId;
    const int m_emailRecordId;
    std::string m_html;
};

} // namespace Varnu::PluginNS
