#pragma once

#include "DllUIWrapper/helper/AsciiText.h"
#include "Postwerk/calendar/store/MeetingBeans.h"

namespace Varnu::PluginNS {

constexpr const char* MEETING_ACCEPTED = "ACCEPTED";
constexpr const char* MEETING_TENTATIVE = "TENTATIVE";
constexpr const char* MEETING_DECLINED = "DECLINED";
constexpr const char* MEETING_NEEDSACTION = "NEEDS-ACTION";

// One attendee of a meeting, and their answer.
class CEMailMeetingResponseInfo {
public:
    explicit CEMailMeetingResponseInfo(const boost::shared_ptr<EMailNS::CEMailMeetingResponseBean>& row)
        : m_row(row) {}

    // Empty for what is no answer.
    static std::string TextOf(ical_response_type_t type) {
        constexpr const char* texts[] = {MEETING_ACCEPTED, MEETING_TENTATIVE, MEETING_DECLINED};
        return type >= 0 && type < std::ssize(texts) ? texts[type] : "";
    }
    // "X-ACCEPTED" counts as it is shown, so that nobody gets past by it.
    static ical_response_type_t TypeOf(const std::string& answer) {
        for (const auto type : {ical_response_accepted, ical_response_tentative, ical_response_declined})
            if (AsciiText::ContainsNoCase(answer, TextOf(type)))
                return type;
        return ical_response_needs_action;
    }

    const std::string& GetEMail() const { return m_row->email; }
    const std::string& GetMeetingId() const { return m_row->meetingid; }
    const std::string& GetResult() const { return m_row->response; }
    int GetRequired() const { return m_row->required; }
    int GetSyncFlag() const { return m_row->syncflag; }
    int GetLastestEmailId() const { return m_row->emailrecordid; }

    ical_response_type_t GetResponseType() const { return TypeOf(m_row->response); }
    // Given by the person here, and not known to have failed.
    bool IsSent(ical_response_type_t type) const {
        return GetResponseType() == type && m_row->syncflag == EMailNS::response_sync_recorded;
    }
    void SetResponseType(ical_response_type_t type) { // in memory only
        m_row->response = TextOf(type);
        m_row->syncflag = EMailNS::response_sync_recorded;
    }

private:
    const boost::shared_ptr<EMailNS::CEMailMeetingResponseBean> m_row;
};

} // namespace Varnu::PluginNS
