/*
 * Opens the windows in which mail is written, and finds those already open. The public calls turn
 * their request into a draft and an InnerContext, and __CreateEditorInUI shows them. Two tests
 * avoid a second window: one by the draft's id, and one by the mail answered, the action and the
 * first addressees. Both search g_editForms, which holds the windows weakly and is cleaned with
 * each search.
 */
#include "Postwerk/email/ui/editor/EMailEditorAction.h"

#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/page/data/EMailJSPageManger.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/ui/editor/NewDrafts.h"
#include "Postwerk/email/ui/editor/window/EMailEditorForm.h"
#include "platform/json11/Json.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

using context_ptr = IEMailEditorAction::context_ptr;
using mail_ptr = IEMailEditorAction::mail_ptr;

// Which mail a window answers, and how. Mail 0: none.
struct answer_t {
    // These fields together are the key by which a repeated answer finds its window, so a field
    // added here also narrows what counts as the same.
    int contextId = 0, mailId = 0;
    draftAction_t action = draft_action_none;
    // The first addressees with their labels, as CreateAnswer writes them.
    std::string to;
    bool operator==(const answer_t&) const = default;
};

// How a window opens.
struct InnerContext {
    answer_t answer = {};
    // No value: no calendar panel. 0 or less: the panel opens at the present time.
    std::optional<int> meetingStart = {};
    // No value opens the window for plain editing; 0 still opens it for an appointment, one that
    // belongs to no mail.
    std::optional<int> appointmentOfMail = {}; // 0: of none
};

struct open_form_t {
    boost::weak_ptr<CEMailEditorForm> form;
    answer_t answer;
};
// Shared by all accounts, so a search for one account has to compare the context, too.
std::vector<open_form_t> g_editForms;

bool IsRunning(const context_ptr& context) {
    return context && context->AppRes();
}

// Gives the first open window that passes the test, or null. Entries whose window is gone or
// closed are erased first, which is why the loop can use each locked pointer without testing it.
template <class Test>
boost::shared_ptr<CEMailEditorForm> FindForm(const Test& test) {
    std::erase_if(g_editForms, [](const open_form_t& entry) {
        const auto form = entry.form.lock();
        return !form || !form->IsOpen();
    });
    for (const open_form_t& entry : g_editForms)
        if (const auto form = entry.form.lock(); test(*form, entry.answer))
            return form;
    return nullptr;
}

// The context is compared as well as the id, so a window of another account doesn't match.
boost::shared_ptr<CEMailEditorForm> FindFormOfDraft(const context_ptr& context, const std::string& id) {
    return FindForm([&](const CEMailEditorForm& form, const answer_t&) {
        return form.GetContext() == context && form.GetDraftId() == id;
    });
}

// All ways to a new window end here. If the draft already has one, that is brought to the top and
// how is ignored, so its mode and calendar panel stay as they are.
void __CreateEditorInUI(const context_ptr& context, const draft_ptr& draft, const InnerContext& how) {
    if (!IsRunning(context) || !draft)
        return;
    if (const auto open = FindFormOfDraft(context, draft->GetEMailId()))
        return open->BringToTop();
    const auto form = boost::make_shared<CEMailEditorForm>(context, *draft);
    g_editForms.push_back({form, how.answer});
    form->BuildUI();
    form->BindingData();
    // A start time of 0 or less can't be used and gives way to now.
    if (how.meetingStart)
        form->ShowCalendarPanel(*how.meetingStart > 0 ? *how.meetingStart : TimeHelper::Now());
    if (how.appointmentOfMail)
        form->ShowForAppointment(*how.appointmentOfMail);
    else
        form->ShowForEdit();
}

void CreateNew(const context_ptr& context, const InnerContext& how) {
    if (!IsRunning(context))
        return;
    const draft_ptr draft = NewDrafts::Answer(context, nullptr, draft_action_none, {});
    if (how.appointmentOfMail) // nobody receives it, so it needs no signature
        draft->SetBody("<div><br></div>", "");
    __CreateEditorInUI(context, draft, how);
}

// The window shows each of them, which takes its time.
bool HasTooManyRecipients(CEMailInfo& mail) {
    constexpr std::size_t kMost = 1000;
    const auto header = mail.GetHeader();
    const auto countBcc = [&] { return mail.IsFromPerson() ? 0 : header->GetBccList().size(); };
    return header && header->GetToAddressList().size() + header->GetCcList().size() + countBcc() > kMost;
}

// The context must be running, which the callers test. A mail of null means a new mail to the
// addressees, and such a window is not searched for, so each call opens another.
void CreateAnswer(const context_ptr& context, const mail_ptr& mail, draftAction_t action,
                  const std::vector<recipient_ptr>& first) {
    if (mail && action == draft_action_reply_all && HasTooManyRecipients(*mail)) {
        UI::Dlg::CToastDialog::ShowMessage(LangUtils::GetMText(
            "This mail went to too many people to answer them all. The answer goes to its sender."));
        // Changed before the key is built, so that this answer and a plain reply to the same mail
        // share one window.
        action = draft_action_reply;
    }
    answer_t answer{context->GetContextId(), mail ? mail->GetRecordId() : 0, action, ""};
    // With addresses a and b and labels 0 and 7 this gives "a:0;b:7;". The order counts: the same
    // people the other way round make another key.
    for (const auto& addressee : first)
        answer.to += addressee->GetEMail() + ":" + std::to_string(addressee->GetLabelId()) + ";";
    if (const auto open =
            FindForm([&](const auto&, const answer_t& other) { return mail && other == answer; }))
        return open->BringToTop();
    // The key is stored with the new window, where the search above finds it the next time.
    __CreateEditorInUI(context, NewDrafts::Answer(context, mail, action, first), {.answer = answer});
}

draftAction_t ReplyAction(bool toAll) {
    return toAll ? draft_action_reply_all : draft_action_reply;
}

} // namespace

void IEMailEditorAction::CreateNewEditor(const context_ptr& context) {
    CreateNew(context, {});
}

void IEMailEditorAction::CreateEditorForEMail(const context_ptr& context, const mail_ptr& mail,
                                              const std::string& to, bool replyAll) {
    if (!IsRunning(context))
        return;
    // A link is taken as such just where no mail is answered; with a mail, the text is read as
    // addressees.
    if (!mail && NewDrafts::IsLink(to))
        return __CreateEditorInUI(context, NewDrafts::ForLink(context, to), {});
    CreateAnswer(context, mail, ReplyAction(replyAll), NewDrafts::Addressees(context, to));
}

void IEMailEditorAction::CreateEditorForLabel(const context_ptr& context, const mail_ptr& mail, int labelId,
                                              const std::string&, bool replyAll) {
    if (!IsRunning(context))
        return;
    const auto label = RecipientBook::FindLabel(context, labelId);
    // One addressee if the label was found, else an empty list rather than a list with a null in
    // it.
    CreateAnswer(context, mail, ReplyAction(replyAll), std::vector<recipient_ptr>(label ? 1 : 0, label));
}

void IEMailEditorAction::CreateEditorForEMailForward(const context_ptr& context, const mail_ptr& mail) {
    if (IsRunning(context))
        CreateAnswer(context, mail, draft_action_forward, {});
}

void IEMailEditorAction::CreateEditorForEMailReEdit(const context_ptr& context, const mail_ptr& mail) {
    if (!IsRunning(context) || !mail)
        return;
    // The person's own mail is written again to all its recipients, however many. For a mail from
    // somebody else the limit holds, and the message tells that not all of them are taken over.
    const bool isToAll = mail->IsFromPerson() || !HasTooManyRecipients(*mail);
    if (!isToAll)
        UI::Dlg::CToastDialog::ShowMessage(
            LangUtils::GetMText("This mail went to too many people to write to them all."));
    __CreateEditorInUI(context, NewDrafts::Repeat(context, *mail, isToAll), {});
}

void IEMailEditorAction::CreateNewCalendar(const context_ptr& context, int startTime) {
    CreateNew(context, {.meetingStart = startTime});
}

// Both values are set, so the window first shows its calendar panel and then opens as an
// appointment.
void IEMailEditorAction::CreateNewAppointment(const context_ptr& context, int linkedMailId, int startTime) {
    CreateNew(context, {.meetingStart = startTime, .appointmentOfMail = linkedMailId});
}

// The draft passed in serves for its id alone; what the window shows is the draft that the manager
// holds under that id.
void IEMailEditorAction::ShowEditorForDraft(const context_ptr& context, const draft_ptr& draft) {
    const auto drafts = EMailNS::CEMailDraftManager::Of(context);
    if (!drafts || !draft)
        return;
    const std::string id = draft->GetEMailId();
    // A second Send would deliver it twice, and what is written into it would go with the sent draft.
    if (context->AppRes()->EMailSendLoop()->IsSending(id))
        return UI::Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("Sending email"));
    // A draft without an id gets a random one, so that it doesn't meet another draft under the
    // empty id.
    const draft_ptr stored = drafts->CreateOrGet(id.empty() ? "qzt_" + UUIDHelper::RandomOne() : id);
    stored->UpdateDraftState(draft_saved);
    InnerContext how;
    // Here the reference list holds the id of the linked mail: "42" gives 42. An empty text gives
    // 0, an appointment of no mail.
    if (stored->GetDraftType() == draft_type_appointment)
        how.appointmentOfMail = std::atoi(stored->GetRefList().c_str());
    __CreateEditorInUI(context, stored, how);
    // This is told even when the draft's window was already open and has just been brought up.
    if (stored->GetDraftType() == draft_type_quick_reply) // or it could go out from its page, too
        UI::CEMailJSPageManger::GetInstance()->TellOfReply(context, "", "replyHandedOver",
                                                           CEMailReplyManager::Identify(*stored));
}

// Opens for plain editing with no panel asked for, unlike the appointment call below.
void IEMailEditorAction::ShowEditorForCalendarDraft(const context_ptr& context, const draft_ptr& draft) {
    __CreateEditorInUI(context, draft, {});
}

// Works on the draft it is given, without fetching the stored one as ShowEditorForDraft does.
void IEMailEditorAction::ShowEditorForAppointment(const context_ptr& context, int linkedMailId,
                                                  const draft_ptr& draft) {
    __CreateEditorInUI(context, draft, {.appointmentOfMail = linkedMailId});
}

bool IEMailEditorAction::IsAnyOpen(const context_ptr& context) {
    return bool(FindForm(
        [&](const CEMailEditorForm& form, const answer_t&) { return form.GetContext() == context; }));
}

bool IEMailEditorAction::IsDraftOpen(const context_ptr& context, const std::string& draftGuid) {
    return bool(FindFormOfDraft(context, draftGuid));
}

// A meeting is recognised by a file in the draft: the content id and the type must both match in
// the same file. The result tells the caller whether a window was found and raised.
bool IEMailEditorAction::OpenExistsMeetingForm(const context_ptr& context, const std::string& meetingId,
                                               draft_file_type_t kind) {
    const auto isMeant = [&](const auto& file) {
        return file->GetCID() == meetingId && file->GetFileType() == kind;
    };
    const auto form = FindForm([&](const CEMailEditorForm& open, const answer_t&) {
        return open.GetContext() == context &&
               std::ranges::any_of(open.GetDraft().GetAttachmentList(), isMeant);
    });
    if (form)
        form->BringToTop();
    return bool(form);
}

// False means that no open window has this draft, and nothing was opened.
bool IEMailEditorAction::OpenExistsEditForm(const context_ptr& context, const std::string& draftGuid) {
    const auto form = FindFormOfDraft(context, draftGuid);
    if (form)
        form->BringToTop();
    return bool(form);
}

} // namespace Varnu::PluginNS
