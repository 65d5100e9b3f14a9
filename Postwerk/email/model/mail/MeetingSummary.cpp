/*
 * Decides what a mail with a calendar part means for its meeting. FindMeeting leads from the
 * part's meeting id to the account's meeting manager, and both public functions then compare the
 * sender with the organizer: the organizer's mail is summarized, anybody else's counts as an
 * answer. Hence a mail can be one of the two but never both.
 */
#include "Postwerk/email/model/mail/MeetingSummary.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"

#include <algorithm>
#include <map>

namespace Varnu::PluginNS {

namespace {

std::string Text(const char* id) {
    return CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText(id));
}

std::optional<meeting_summary_t> FindMeeting(CEMailInfo& mail) {
    const auto part = mail.GetCalendarPart();
    // Without a meeting id there is nothing to look up, and both callers take the empty result as
    // a plain mail.
    if (!part || part->GetMeetingId().empty())
        return {};
    const auto meetings = CModelServices(mail).Find<IMeetingSummaries>(AccountService::MeetingManager);
    return meetings ? meetings->GetMeetingSummary(part->GetMeetingId()) : std::nullopt;
}

// With a blank behind it; nothing for the organizer and for those who were not invited.
std::string OwnAnswer(const meeting_summary_t& meeting, const std::string& account) {
    static const std::map<std::string, const char*> textIds{
        {"ACCEPTED", "Accepted_status"}, {"DECLINED", "Declined_status"}, {"TENTATIVE", "Tentative_status"}};
    const auto member = std::ranges::find(meeting.members, account, &meeting_summary_t::member_t::address);
    if (account == AsciiText::Lower(meeting.organizer) || member == meeting.members.end())
        return {};
    const auto textId = textIds.find(member->result);
    return (textId == textIds.end() ? "" : Text(textId->second)) + " ";
}

} // namespace

bool AnswersInvitation(CEMailInfo& mail) {
    const auto meeting = FindMeeting(mail);
    // Only the organizer is lowered, so this relies on GetFromEMail giving lower case.
    return meeting && mail.GetFromEMail() != AsciiText::Lower(meeting->organizer);
}

std::optional<std::string> SummarizeInvitation(CEMailInfo& mail) {
    const auto meeting = FindMeeting(mail);
    if (!meeting || mail.GetFromEMail() != AsciiText::Lower(meeting->organizer))
        return {};

    // A cancelled meeting is reported as such even for an outdated invitation, so this test comes
    // first.
    if (meeting->method == "CANCEL")
        return Text("This Meeting Has Been Cancelled");
    // With 12 as the latest invitation, mail 9 is called updated and mail 12 goes on to the time.
    // A 0 can't outdate any mail.
    if (meeting->mailId != 0 && meeting->mailId != mail.GetRecordId())
        return Text("This Meeting Has Been Updated");
    // Attendees are stored in lower case, the account's address as it was typed.
    const auto account = mail.GetContext()->EMailAccountManager();
    return (account ? OwnAnswer(*meeting, AsciiText::Lower(account->GetAccount())) : "") + meeting->time;
}

} // namespace Varnu::PluginNS
