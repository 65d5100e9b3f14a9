#pragma once

#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/email/send/draft/DraftAttachmentInfo.h"

namespace Varnu::PluginNS {

// What an account's calendar does by a mail or in a compose window. UI thread.
class CMeetingManagerImpl : public CMeetingManager {
public:
    using CMeetingManager::CMeetingManager;

    void ReplyMeeting(const std::string& id, ical_response_type_t answer) override;
    void UpdateMeeting(const std::string& id) override;
    void CancelMeeting(const std::string& id) override;
    void UpdateAppointment(const std::string& id) override;
    void AskAndDelete(const std::string& id) override;

    // An entry's window follows it.
    void UpdateIfExists(const ids_t& ids) override;
    void UpdateMembersIfExists(const ids_t& ids) override;
    void RemoveFromCache(const ids_t& ids) override;

private:
    bool __AwaitsSentFolder(const CEMailMeetingInfo& meeting) const;
    static bool __HasBegun(CEMailMeetingInfo& meeting);
    void __UpdateOrCancelMeeting(const std::string& id, draft_file_type_t kind);
};

} // namespace Varnu::PluginNS
