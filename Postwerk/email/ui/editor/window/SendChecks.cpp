/*
 * Puts a draft through separate checks, where false keeps it from going on. Plain faults end in
 * Refuse, which shows a message, while doubtful cases go to Confirm and leave the decision to the
 * person. A check that finds nothing returns true without a word. Some also act: HasStoredParts
 * and the picture check request what is missing, so that a later attempt can find it, and
 * CheckRecipientsAndSubject marks a faulty draft as refused.
 */
#include "Postwerk/email/ui/editor/window/SendChecks.h"

#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/part/EMailAttachmentManager.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/model/part/EMailPartManager.h"
#include "Postwerk/email/protocol/EMailCloudFormat.h"
#include "Postwerk/email/send/draft/EMailDraftValidator.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/loop/SendReports.h"
#include "Postwerk/email/send/reply/AwaitedText.h"
#include "Postwerk/helper/Questions.h"

#include <boost/algorithm/string/join.hpp>

namespace Varnu::PluginNS::SendChecks {
namespace {

constexpr char kNotDownloaded[] = R"(File:"%1%" not exist.Please check directory and filename)";

// The constant false lets a check report and fail in one return statement.
bool Refuse(const std::wstring& reason) {
    UI::IMessageBoxAction::ShowMessage(reason);
    return false;
}

bool RefuseWithout(const std::vector<std::string>& files, const char* textId) {
    return Refuse(TextWith(textId, CCodecConvertHelper::Utf8ToUnicode(boost::join(files, "\n"))));
}

// The sending waits for a part that is still on the server.
bool CanHavePart(CEMailContext& context, const std::string& key) {
    const auto services = context.AppRes();
    return services && (services->EMailAttachmentSystemManager()->IsExists(key) ||
                        services->EMailPartManager()->GetPartByLocalPath(key));
}

// A quoted picture that is still on the server is asked for again.
bool AwaitsPicture(CEMailDraftItemInfo& draft) {
    const auto services = draft.GetContext()->AppRes();
    bool awaits = false;
    for (const auto& picture : draft.GetCIDList())
        if (services && picture->GetFileType() == draft_file_stored_part &&
            !services->EMailAttachmentSystemManager()->IsExists(picture->GetPartKey()) &&
            services->EMailPartManager()->GetPartByLocalPath(picture->GetPartKey())) {
            // No early exit here, although one picture settles the answer: each one that is
            // missing gets requested. A picture that the part manager doesn't know either is not
            // counted, as there is nothing to wait for.
            services->EMailAttachmentManager()->GetItem(picture->GetPartKey());
            awaits = true;
        }
    return awaits;
}

} // namespace

// Sorts what is missing into three lists and shows one message for each list that isn't empty: two
// lost files and one lost part make two messages. A stored part passes if it can still be fetched;
// whether it has arrived is for HasStoredParts. Stored pictures inside the text are left out here.
bool CheckFiles(CEMailDraftItemInfo& draft) {
    std::vector<std::string> files, pictures, parts;
    for (const auto& file : draft.GetAttachmentList()) {
        if (file->GetFileType() == draft_file_local &&
            !FileActionUtils::IsExists(CCodecConvertHelper::Utf8ToUnicode(file->GetFullPath())))
            (file->IsAttachment() ? files : pictures).push_back(file->GetFullPath());
        if (file->GetFileType() == draft_file_stored_part && file->IsAttachment() &&
            !CanHavePart(*draft.GetContext(), file->GetCID()))
            parts.push_back(file->GetName());
    }
    bool whole = true;
    for (const auto& [missing, textId] : {std::pair{files, R"(File:"%1%" not found.)"},
                                          {pictures, R"(Inline File:"%1%" not found.)"},
                                          {parts, kNotDownloaded}})
        if (!missing.empty())
            whole = RefuseWithout(missing, textId);
    return whole;
}

// Stricter than CheckFiles, as the part has to be here already. It uses the account's services
// without a test; CheckFiles refuses a draft with stored attachments when there are none, so it
// belongs before this.
bool HasStoredParts(CEMailDraftItemInfo& draft) {
    const auto services = draft.GetContext()->AppRes();
    std::vector<std::string> missing;
    for (const auto& file : draft.GetAttachmentList())
        if (file->IsAttachment() && file->GetFileType() == draft_file_stored_part &&
            !services->EMailAttachmentSystemManager()->IsExists(file->GetCID())) {
            services->EMailAttachmentManager()->GetItem(file->GetCID()); // asks the server for it
            missing.push_back(file->GetName());
        }
    return missing.empty() || RefuseWithout(missing, kNotDownloaded);
}

bool CheckRecipientsAndSubject(const draft_ptr& draft) {
    // Any value but 0 is a fault and ends the check before the subject is looked at. An empty
    // subject is no fault but a question, and a "no" to it leaves the draft's state alone.
    if (const int fault = EMailDraftValidator::Validate(draft)) {
        draft->SetState(send_state_refused);
        EMailDraftValidator::ShowErrorMessage(fault, draft);
        return false;
    }
    return !draft->GetRawSubject().empty() ||
           Confirm("You have not filled in subject of the message. Are you sure you want to continue?");
}

bool AcceptMissingQuote(CEMailDraftItemInfo& draft) {
    // If the quoted text itself is missing, its question stands for the pictures too: they are
    // neither asked about nor requested in this call.
    if (AwaitedText::FindMailId(draft.GetBody()))
        return Confirm("The text of the quoted mail has not been downloaded yet. Send without it?");
    return AcceptMissingPicture(draft);
}

bool AcceptMissingPicture(CEMailDraftItemInfo& draft) {
    // AwaitsPicture runs first and requests the downloads, so they are under way whatever the
    // person answers.
    return !AwaitsPicture(draft) ||
           Confirm("A picture of the quoted mail has not been downloaded yet. Send without it?");
}

bool AcceptMissingLinks(CEMailDraftItemInfo& draft) {
    std::vector<std::wstring> missing, expired;
    for (const auto& file : draft.GetAttachmentList()) {
        const std::wstring name = CCodecConvertHelper::Utf8ToUnicode(file->GetName());
        if (file->IsAwaited())
            missing.push_back(name);
        IEMailCloudFormat::record_t record;
        // The record is loaded just for cloud files, and one that can't be read is passed over
        // without a question.
        if (file->GetFileType() != draft_file_cloud || !IEMailCloudFormat::Load(record, file->GetContent()))
            continue;
        // atoll gives 0 for text that isn't a number, and 0 or less counts as no expiry. If now is
        // 1000, then 999 has expired and 1000 has not.
        const long long expiry = std::atoll(std::get<4>(record).c_str());
        if (expiry > 0 && expiry < TimeHelper::Now())
            expired.push_back(name);
    }
    const auto accept = [](const std::vector<std::wstring>& names, const char* textId) {
        return names.empty() || Confirm(TextWith(textId, boost::join(names, L"\n")));
    };
    // The second question comes up only if the first list was empty or accepted.
    return accept(
               missing,
               "These files are not uploaded, and the mail would lack them:\n%1%\nSend it without them?") &&
           accept(expired, "The links to these files have expired, and nobody can open them:\n%1%\nSend the "
                           "mail all the same?");
}

// Of individual copies the sending itself asks, by the recipient's name.
bool AcceptSecondDelivery(CEMailDraftItemInfo& draft, bool individually) {
    const auto& journal = draft.GetContext()->AppRes()->EMailSendLoop()->GetJournal();
    const std::string& id = draft.GetEMailId();
    // Copies that were handed over count like delivered ones, since they may have arrived as well.
    auto served = journal->Find(id, send_record_t::delivered);
    for (const std::string& recipient : journal->Find(id, send_record_t::handed_over))
        served.push_back(recipient);
    const bool hadCopies =
        std::ranges::any_of(served, [](const auto& recipient) { return !recipient.empty(); });
    // Records that name a recipient show that individual copies went out. If the mail now goes
    // individually again, nothing is asked here; if it goes as one mail, the question comes.
    // Without such copies, the journal's record of the whole mail decides in both modes.
    const bool mayHaveArrived = hadCopies ? !individually : journal->Get(id).MayHaveArrived();
    return !mayHaveArrived || Confirm("The recipients may have this mail already. Send it again?");
}

// The first two results can't be overruled, the next two are up to the person, and any other
// passes. isAppointment changes just the wording of the questions.
bool AcceptMeeting(calendar_check_result_t::code_t result, bool isAppointment) {
    switch (result) {
    case calendar_check_result_t::ends_too_early:
        return Refuse(LangUtils::GetMText("Meeting end time should be later than start time."));
    case calendar_check_result_t::format_error:
        return Refuse(LangUtils::GetMText("Calendar format error."));
    case calendar_check_result_t::lies_in_the_past:
        return Confirm(
            isAppointment
                ? "Appointment start time is earlier than current time. Are you sure to save this "
                  "Appointment?"
                : "Meeting start time is earlier than current time. Are you sure to send this meeting?");
    case calendar_check_result_t::has_conflicts:
        return Confirm(isAppointment ? "Conflict with other meetings.Are you sure to save this Appointment?"
                                     : "Conflict with other meetings.Are you sure to send this meeting?");
    default:
        return true;
    }
}

bool AcceptReplacement(const CEMailDraftItemInfo& draft, const CDraftAttachmentInfo& meeting, int writtenAt) {
    const auto meetings = CMeetingManager::Of(draft.GetContext());
    const auto stored = meetings ? meetings->GetMeeting(meeting.GetCID()) : nullptr;
    // With no manager or no stored meeting there is nothing to replace. Equal times pass too: for
    // writtenAt 100, a change at 100 is accepted and one at 101 goes on to the questions.
    if (!stored || stored->GetLastModifiedTime() <= writtenAt)
        return true;
    // A changed appointment is asked about whatever the file type, a changed meeting only when an
    // update is being sent.
    if (stored->IsAppointment())
        return Confirm("This appointment was changed after you had written this. Replace it?");
    return meeting.GetFileType() != draft_file_meeting_update ||
           Confirm("This meeting was changed after you had written this. Send your update all the same?");
}

} // namespace Varnu::PluginNS::SendChecks
