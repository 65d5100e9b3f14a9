#include "Postwerk/email/ui/editor/window/EMailEditorForm.h"

#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/email/send/draft/AttachedCopies.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/loop/SendReports.h"
#include "Postwerk/email/send/reply/AwaitedText.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/email/ui/editor/window/EmailEditorFormUtils.h"
#include "Postwerk/email/ui/editor/window/SendChecks.h"
#include "Postwerk/helper/Questions.h"

#include <boost/algorithm/string/erase.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

using EMailNS::CEMailDraftManager;

boost::shared_ptr<CDraftAttachmentInfo> FindMeeting(CEMailDraftItemInfo& draft) {
    const auto& all = draft.GetAttachmentList();
    const auto found = std::ranges::find_if(all, &CDraftAttachmentInfo::IsCalendar);
    return found == all.end() ? nullptr : *found;
}

// Attendees' programs take that from nobody but the organizer.
bool ChangesMeeting(const boost::shared_ptr<CDraftAttachmentInfo>& meeting) {
    return meeting && (meeting->GetFileType() == draft_file_meeting_update ||
                       meeting->GetFileType() == draft_file_meeting_cancel);
}

bool AreSameFiles(const draft_attachment_list_t& shown, draft_attachment_list_t stored) {
    std::erase_if(stored, [](const auto& file) { return !file->IsAttachment() || file->IsCalendar(); });
    return std::ranges::equal(shown, stored,
                              [](const auto& first, const auto& second) { return first->IsEqual(*second); });
}

// Undoing may have brought back the picture that stands for the recipient's name. No name is put in its place
// where all get the same mail.
void DropGreeting(html_info_t& content) {
    const std::string tag = IBatchEMailSendOpViewAction::GetTplTagList();
    if (content.source.find("data-replace=\"" + tag) == content.source.npos)
        return;
    boost::erase_all(content.handled, tag);
    boost::erase_all(content.seen, tag);
}

} // namespace

// Before it is asked for its content.
void CEMailEditorForm::__PrepareEditor() {
    m_editor.SetCloudFileBeforeGetHtml(CEMailCloudFilePanel::ToJsJson(m_attachments.GetFiles()));
    m_editor.AskForSeenHtml(m_meeting->GetCalendarContent() != nullptr); // for its notes
}

// The steps run in the order of the calls, as long as the window is open.
void CEMailEditorForm::__Fetch(const Step& step) {
    const auto run = [weak = weak_from_this(), step](const content_ptr& content) {
        if (const auto self = weak.lock(); self && self->IsOpen())
            step(content);
    };
    __PrepareEditor();
    if (!m_editor.AsyncGetHtmlContent(run))
        UILoop::Post([run] { run(nullptr); });
}

// For sending and closing, of which there is one at a time: a further click does nothing.
void CEMailEditorForm::__FetchAlone(const Step& step) {
    if (std::exchange(m_busy, true))
        return;
    __Fetch([this, step](const content_ptr& content) {
        const std::shared_ptr<void> atEnd(nullptr, [this](void*) {
            m_busy = false;
            if (std::exchange(m_quitsLater, false))
                UILoop::Post([] { CDllApplication::GetApplication()->Quit(); });
        });
        step(content);
    });
}

CEMailEditorForm::content_ptr CEMailEditorForm::__FetchNow() {
    const auto content = boost::make_shared<html_info_t>();
    __PrepareEditor();
    return m_editor.GetHtmlContent(*content) ? content : nullptr;
}

// Without content the draft gets the text that the page has reported last, and keeps the pictures that it
// has.
void CEMailEditorForm::__GetUIContent(const content_ptr& content) {
    if (const auto services = GetContext()->AppRes(); services && __IsEmailModify(content))
        services->EMailSendLoop()->GetJournal()->NoteChange(GetDraftId());
    draft_attachment_list_t attachments = m_attachments.GetFiles();
    if (content) {
        m_draft->SetBody(content->source, content->plain);
        if (!m_sendIndividually)
            DropGreeting(*content);
        m_draft->SetSendingContent(content->handled);
        m_changes.OnBodyTaken();
        CEmailEditorFormUtils::AdjustDraftAttachment(content->cidPaths, content->exists, attachments);
    } else {
        if (const auto reported = m_editor.GetReportedHtml(); m_changes.IsNewBody(nullptr, reported)) {
            m_draft->SetBody(*reported, "");
            m_changes.OnBodyTaken();
        }
        std::ranges::copy(m_draft->GetCIDList(), back_inserter(attachments));
    }
    if (const auto meeting = m_meeting->GetCalendarContent())
        attachments.push_back(meeting);
    for (const auto& attachment : attachments) {
        attachment->SetGuid(GetDraftId());
        CAttachedCopies::Follow(*attachment);
    }
    m_parts.Bring(attachments, GetContext(), GetContext()); // undoing may have brought back a picture
    m_draft->SetAttachmentList(attachments);
    m_draft->SetSubject(CCodecConvertHelper::UnicodeToUtf8(m_subject.GetText()));
    m_draft->SetFrom(CEMailSenderNameView::GetFromName(*GetContext()));
    m_draft->SetCreateTime(TimeHelper::Now());
    m_recipients.Store(*m_draft);
}

bool CEMailEditorForm::__IsEmailModify(const content_ptr& content) {
    const auto stored = FindMeeting(*m_draft);
    const bool meeting = stored
                             ? !IEMailCalendarFormat::CompareCalendar(stored, m_meeting->GetCalendarContent())
                             : m_meeting->IsCalendarModify();
    return m_changes.IsUnsaved() ||
           m_changes.IsNewBody(content, content ? std::nullopt : m_editor.GetReportedHtml()) || meeting ||
           m_subject.GetText() != m_draft->GetSubject() || m_recipients.Differs(*m_draft) ||
           !AreSameFiles(m_attachments.GetFiles(), m_draft->GetAttachmentList());
}

// An address, or a meeting's start.
void CEMailEditorForm::__CommitTyped() {
    m_recipients.Commit();
    m_meeting->Commit();
}

bool CEMailEditorForm::__PrepareMail(const content_ptr& content) {
    if (!content) {
        UI::IMessageBoxAction::ShowMessage(
            LangUtils::GetMText("The editor does not answer. The mail was not sent."));
        return false;
    }
    if (__IsEmailModify(content))
        m_changes.SetUnsaved(true);
    __CommitTyped();
    __GetUIContent(content);
    const auto meeting = FindMeeting(*m_draft);
    const bool accepted =
        SendChecks::CheckFiles(*m_draft) &&
        (__IsAppointment() ||
         (SendChecks::CheckRecipientsAndSubject(m_draft) && SendChecks::AcceptMissingQuote(*m_draft) &&
          SendChecks::AcceptMissingLinks(*m_draft) &&
          SendChecks::AcceptSecondDelivery(*m_draft, m_sendIndividually))) &&
        (!meeting ||
         (SendChecks::AcceptMeeting(
              IEMailCalendarFormat::CheckAndSetCalendar(GetContext(), m_draft, meeting, content->seen).code,
              __IsAppointment()) &&
          SendChecks::AcceptReplacement(*m_draft, *meeting, m_writtenAt)));
    if (!IsOpen()) // the account may have gone during a question
        return false;
    if (!accepted) {
        m_meeting->GoToFault();
        return false;
    }
    m_draft->SetState(send_state_waiting);
    return true;
}

// The stick that a file comes from may be pulled out as soon as the window has gone.
bool CEMailEditorForm::__AwaitsCopies() {
    if (!CAttachedCopies::IsMaking(m_attachments.GetFiles()))
        return false;
    __SetSaveMsg("copying the files");
    m_sendDue.SetDelay(100);
    m_sendDue.Restart([this] { SendEMail(); });
    return true;
}

void CEMailEditorForm::SendEMail() {
    if (__IsAppointment() || __AwaitsCopies())
        return;
    const auto getLinks = [this] { return CEMailCloudFilePanel::ToJsJson(m_attachments.GetFiles()); };
    __FetchAlone([this, getLinks, links = getLinks(), sender = m_sender.GetShown(),
                  signer = GetContext()](const content_ptr& content) {
        if (GetContext() != sender) { // it was just picked, and can't be, as the person has been told
            m_sendsOnceMoved = m_sender.GetShown() == sender; // or is being asked now
            return;
        }
        // The page has the quotation by now, the upload of a file has ended, or another account signs.
        if (content &&
            (m_quotation.HasCome(content->source) || getLinks() != links || GetContext() != signer))
            UILoop::Post(BindWeak(weak_from_this(), &CEMailEditorForm::SendEMail));
        else
            __Send(content);
    });
}

void CEMailEditorForm::__Send(const content_ptr& content) {
    if (!__PrepareMail(content))
        return;
    if (m_draft->GetRefList() != ReplyUtils::kBegunByLink)
        ReplyUtils::NameFriends(*m_draft);
    m_changes.SaveForSending(__GetType());
    const bool isWritten = __IsWritten();
    const auto services = GetContext()->AppRes();
    if (!isWritten || !services || !IsOpen())
        return;
    MeetingMail::DropUnsentUpdates(*m_draft);
    services->EMailSendLoop()->SendEMail(m_draft);
    __CloseNow();
}

void CEMailEditorForm::__Store(const content_ptr& content, bool byPerson) {
    __GetUIContent(content);
    // What it changes may have been changed elsewhere by now, which was not seen here.
    if (__IsAppointment() || ChangesMeeting(FindMeeting(*m_draft)))
        m_draft->SetCreateTime(m_writtenAt);
    m_changes.Save(byPerson, __GetType());
}

// Otherwise the person is told, and the window is the place where the text is.
bool CEMailEditorForm::__IsWritten() {
    const bool isWritten = m_changes.WaitUntilWritten();
    if (!isWritten && IsOpen())
        Inform("The text could not be saved. The disk may be full, or the account's data damaged.");
    return isWritten;
}

void CEMailEditorForm::__OnBtnSaveDraft(bool toAnotherAccount) {
    if (m_busy)
        return;
    // At once, as the person may be typing the next address when the text has come. While the program saves
    // by itself, one that is half typed stays so.
    if (!toAnotherAccount)
        __CommitTyped();
    __Fetch([this, toAnotherAccount](const content_ptr& content) {
        __Store(content, true);
        if (!__IsWritten())
            return;
        const auto account = GetContext()->EMailAccountManager();
        if (!content)
            UI::IMessageBoxAction::ShowMessage(LangUtils::GetMText(
                "The editor does not answer. The latest changes to the text may not be saved."));
        else if (toAnotherAccount && account)
            UI::Dlg::CToastDialog::ShowMessage(
                TextWith("Draft saved to %1%", CCodecConvertHelper::Utf8ToUnicode(account->GetAccount())));
        else
            UI::Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("Draft saved"));
    });
}

void CEMailEditorForm::AutoSaveDraft() {
    m_autoSave.Restart([this] { AutoSaveDraft(); });
    __Fetch([this](const content_ptr& content) {
        if (content) // the line may have been down
            m_quotation.Fetch(content->source);
        if (!m_busy && __IsEmailModify(content))
            __Store(content, false);
    });
}

void CEMailEditorForm::__SaveAppointment(bool thenClose) {
    __FetchAlone([this, thenClose](const content_ptr& content) {
        if (__IsAppointment() && __StoreAppointment(content))
            thenClose ? __CloseNow() : __SetSaveMsg("Appointment has been saved");
    });
}

bool CEMailEditorForm::__StoreAppointment(const content_ptr& content) {
    CAttachedCopies::Await(m_attachments.GetFiles());
    if (!__PrepareMail(content))
        return false;
    if (!m_appointment->SaveAppointment()) {
        m_changes.SetUnsaved(true);
        Inform("The text could not be saved. The disk may be full, or the account's data damaged.");
        return false;
    }
    m_changes.DropDraft();
    m_writtenAt = TimeHelper::Now();
    return true;
}

void CEMailEditorForm::__SetSaveMsg(const char* textId) {
    m_saveMessage.SetText(L"(" + TimeHelper::TimeToSimpleString(TimeHelper::Now()) + L" " +
                          LangUtils::GetMText(textId) + L")");
    m_saveMessage.SetVisible(1);
}

void CEMailEditorForm::ChangeAccount(const boost::shared_ptr<CEMailContext>& context) {
    if (context && context != GetContext() && ChangesMeeting(m_meeting->GetCalendarContent())) {
        m_sender.Show(GetContext());
        Inform("Only the account that has invited can change or cancel this meeting.");
    } else if (context && !m_busy)
        __Fetch([this, context](const content_ptr& content) {
            m_sendsOnceMoved = false;
            __MoveToAccount(context, content);
            if (m_sendsOnceMoved && IsOpen() && GetContext() == context)
                SendEMail();
        });
    else
        m_sender.Show(GetContext());
}

// What is still on the server is not within the other account's reach.
bool CEMailEditorForm::__HasAllToMove() {
    m_quotation.Fetch(m_draft->GetBody());
    if (AwaitedText::FindMailId(m_draft->GetBody()) > 0) {
        Inform("The quoted mail is still being downloaded. Change the account when its text is here.");
        return false;
    }
    return SendChecks::HasStoredParts(*m_draft) && SendChecks::AcceptMissingPicture(*m_draft) && IsOpen();
}

// The former account lets go of the draft last.
void CEMailEditorForm::__MoveToAccount(const boost::shared_ptr<CEMailContext>& context,
                                       const content_ptr& content) {
    const auto former = GetContext();
    if (context == former || !context->AppRes())
        return m_sender.Show(former);
    const bool isModified = __IsEmailModify(content);
    const bool isUntouched = content && !isModified && !m_draft->IsReady() && !__IsAppointment();
    if (isModified)
        m_changes.SetUnsaved(true);
    __GetUIContent(content);
    if (!__HasAllToMove())
        return IsOpen() ? m_sender.Show(former) : void();
    m_parts.Bring(m_draft->GetAttachmentList(), former, context);
    CEmailEditorFormUtils::CarrySendRecords(GetDraftId(), *former, *context);
    SetContext(context);
    m_sender.Show(context);
    if (isUntouched) // nothing is worth a draft yet
        return m_changes.OnMovedUntouched();
    if (__IsAppointment())
        m_draft->SetRefList(""); // the linked mail is the former account's
    if (!__IsAppointment() || m_changes.IsUnsaved() || m_changes.IsSavedByProgram())
        __Store(content, !__IsAppointment());
    if (!__IsWritten())
        return;
    if (const auto drafts = CEMailDraftManager::Of(former))
        drafts->Delete(GetDraftId());
    if (!__IsAppointment())
        __OnBtnSaveDraft(true); // with the new signature
}

void CEMailEditorForm::Closing(bool& cancel) {
    cancel = !m_forceClose && !m_closeNow;
    if (cancel)
        __FetchAlone([this](const content_ptr& content) {
            if (__SettleChanges(content, false))
                __CloseNow();
        });
}

// True keeps the program running.
bool CEMailEditorForm::__QueryCloseWhenExit() {
    if (m_busy && IsOpen()) // a send goes on only when this has returned
        return m_quitsLater = true;
    const auto held = shared_from_this();
    const content_ptr content = IsOpen() ? __FetchNow() : nullptr;
    if (!IsOpen())
        return false;
    if (std::exchange(m_busy, true)) // since the text was asked for
        return m_quitsLater = true;
    const bool settled = __SettleChanges(content, true);
    m_busy = false;
    if (settled)
        __CloseNow();
    return !settled;
}

// An appointment is kept as a draft, too, as nobody can be asked about it.
void CEMailEditorForm::__SaveAtForcedQuit() {
    const auto held = shared_from_this();
    const content_ptr content = IsOpen() ? __FetchNow() : nullptr;
    if (IsOpen() && __IsEmailModify(content)) {
        __CommitTyped();
        __Store(content, true);
    }
}

// Asks what is to become of the changes; false keeps the window open. What only the program has saved is a
// change, too, but stays unasked when the program quits; an appointment would remind nobody from there.
bool CEMailEditorForm::__SettleChanges(const content_ptr& content, bool quitting) {
    enum { Yes = 1, Cancel, No };
    if (m_sendDue.IsPending()) {
        m_sendDue.StopDelayPost();
        m_saveMessage.SetVisible(0);
    }
    quitting = quitting && !__IsAppointment();
    if (content && !__IsEmailModify(content) && (quitting || !m_changes.IsSavedByProgram())) {
        if (!m_draft->IsReady())
            m_changes.Undo(quitting);
        return __IsAppointment() || !m_draft->IsReady() || __IsWritten();
    }
    BringWindowToTop();
    const int answer = UI::IMessageBoxAction::ShowModalMessageYesNoCancel(
        LangUtils::GetMText(content ? "Want to save your changes?"
                                    : "The editor does not answer, so the latest changes to the text may be "
                                      "missing. Want to save the rest?"));
    if (answer == Yes && __IsAppointment())
        return __StoreAppointment(content);
    if (answer == Yes) {
        __CommitTyped();
        __Store(content, true);
    }
    if (answer == No)
        m_changes.Undo(quitting);
    return answer == Yes ? __IsWritten() : answer == No;
}

void CEMailEditorForm::__CloseNow() {
    m_closeNow = true;
    Close();
}

} // namespace Varnu::PluginNS
