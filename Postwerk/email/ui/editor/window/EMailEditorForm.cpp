/*
 * Runs a compose window on its own copy of a draft, from building its fields, editor page and
 * panels to closing them. BuildUI attaches the controls, BindingData fills them from the draft,
 * and ShowForEdit or ShowForAppointment then shows the window, in this order. After that clicks,
 * keys, dropped files and a change of account are passed on to the parts concerned. The two
 * switches, meeting and sending individually, decide the title, the note and the draft's type, so
 * each change of them is reported to the form's state object.
 */
#include "Postwerk/email/ui/editor/window/EMailEditorForm.h"

#include "DllUIWrapper/controls/FileDropTarget.h"
#include "DllUIWrapper/dlg/FileDialogs.h"
#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/form/FormScreenUtils.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/format/HtmlTextHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/platform/ClipboardHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/mail/FindMail.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/page/BrowseIdToCtxIdManager.h"
#include "Postwerk/email/page/data/EMailJSPageManger.h"
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/loop/SendReports.h"
#include "Postwerk/email/send/reply/EMailEditContent.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/email/ui/editor/window/EmailEditorFormUtils.h"
#include "Postwerk/email/ui/editor/window/MagicMoreForm.h"
#include "Postwerk/jsplugin/JSPluginCallback.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "platform/json11/Json.h"

#include <boost/algorithm/string/join.hpp>
#include <boost/algorithm/string/replace.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

using paths_t = std::vector<std::wstring>;

// What was typed into a reading page answers as that mail was sent.
bool GoesIndividually(const CEMailDraftItemInfo& draft) {
    // A quick reply has a type of its own, which hides how the mail was sent that it answers. So
    // the mails that it refers to are asked.
    return draft.GetDraftType() == draft_type_individually ||
           (draft.GetDraftType() == draft_type_quick_reply &&
            ReplyUtils::AnswersIndividual(draft.GetRefList()));
}

draft_ptr CopyFor(const boost::shared_ptr<CEMailContext>& context, const CEMailDraftItemInfo& draft) {
    const auto copy = draft.Clone();
    copy->SetContext(context);
    // The state is carried over expressly, as both CDraftChanges and BindingData decide by it
    // whether this draft was stored before.
    copy->UpdateDraftState(draft.GetDraftState());
    return copy;
}

} // namespace

// The window's copy goes to m_changes, so that both work on one object, while m_parts reads its
// prefix from the draft as it came in. `context` stays the home of the quoted pictures even if the
// sender changes later. A draft without a date counts as written now.
CEMailEditorForm::CEMailEditorForm(const boost::shared_ptr<CEMailContext>& context,
                                   const CEMailDraftItemInfo& draft)
    : CBaseAppXmlFormT("email/email_editor.xml", context)
    , m_draft(CopyFor(context, draft))
    , m_parts(context, draft)
    , m_writtenAt(draft.GetCreateDate() != 0 ? draft.GetCreateDate() : TimeHelper::Now())
    , m_changes(m_draft,
                [this](bool isWritten) {
                    __SetSaveMsg(isWritten ? "has been saved to Drafts" : "could not be saved");
                })
    , m_sendIndividually(GoesIndividually(draft)) {}

void CEMailEditorForm::BuildUI() {
    CBaseAppXmlFormT::BuildUI();
    m_captionTitle.Attach(FindControl("caption_edit_title"));
    m_captionSuffix.Attach(FindControl("caption_tex"));
    m_saveMessage.Attach(FindControl("edit_save_msg"));
    __AttachButton("tb_send", [this] { SendEMail(); });
    __AttachButton("tb_attach", [this] { __OnBtnAddAttach(); });
    __AttachButton("tab_save_draft", [this] { __OnBtnSaveDraft(false); });
    __AttachButton("btn_save_appointment", [this] { __SaveAppointment(true); });
    __AttachButton("tb_editor_magic_dropdown_btn", [this] { __ShowMore(20); });
    __AttachButton("tb_editor_magic_dropdown_arrow", [this] { __ShowMore(0); });

    m_sender.Attach(FindControl("btn_email_account"), GetContext(), this);
    m_recipients.SetContext(GetContext());
    m_recipients.Attach(*this, m_subject);
    m_recipients.SetOnToChanged([this] {
        const auto renew = [this] {
            // Asked when the posted call runs and not when it is posted, as the switch may have
            // been turned off in between.
            if (m_sendIndividually)
                __ShowSendIndividuallyNote();
        };
        m_noteDue.Reset(UILoop::DelayPost(renew, 0)); // once for all that come together
    });
    m_subject.Attach(FindControl("subject"));
    m_subject.SetOnTextChanged([this] { __SubjectTxtChanged(); });
    // Return is taken from the subject field and moves the keyboard on to the text.
    m_subject.SetOnKeyDownCallback([this](int key, bool* handled) {
        *handled = key == ZQ::Types::KeyReturn;
        if (*handled)
            m_editor.SetFocus();
    });
    __BuildEditor();
    __BuildAttachments();
    __BuildNeighbours();

    // Once somebody has cancelled the closing, this window does not ask the person as well.
    m_quitQuestion = G::GlobalNotificationManager()->onAppCloseQuery.Add(
        [this](bool* cancel) { *cancel = *cancel || __QueryCloseWhenExit(); });
    m_forcedQuit = G::GlobalNotificationManager()->onAppMustClose.Add([this] { __SaveAtForcedQuit(); });
}

void CEMailEditorForm::__AttachButton(const char* name, const boost::function<void()>& click) {
    UI::CButton& button = m_buttons.emplace_back();
    button.Attach(FindControl(name), click);
}

void CEMailEditorForm::__BuildEditor() {
    m_editor.Attach(FindControl("full_editor_id"));
    m_page.Attach(FindControl(RichComposerNS::ResNS::kAttachViewId));
    m_page.AddJavaCallback(CMiniComPointerT(new CJSPluginCallbackImpl).Get());
    // Comes after the page is attached, as it registers the page's browser id.
    __TiePageToQuotedMail();
}

void CEMailEditorForm::__BuildAttachments() {
    m_attachments.SetContext(GetContext());
    m_attachments.SetDraftGuid(GetDraftId());
    m_attachments.Attach(FindControl("pager_host"));
    m_splitter.Attach(FindControl("spliter"));
    m_attachments.SetOnVisibilityChanged(
        [this] { m_splitter.SetVisible(m_attachments.IsPanelViewVisable()); });
    m_attachments.SetOnKeyboardLeft([this] { m_editor.SetFocus(); });

    // A click on a file means it for the next key, until something else is clicked. What takes the keyboard
    // then shows in KeyDown, and the mouse's way to the buttons leads across the page.
    m_attachments.SetOnPicked([this] { m_editor.SetFocus(); });
    const auto unpick = [this] { m_attachments.Unpick(); };
    m_ground.Attach(FindControl("email_editor"), unpick);
    m_page.SetOnLoseHoverCallback(unpick);

    // Needs a form that a shared pointer owns already, so BuildUI can't be called from the
    // constructor.
    const auto add = BindWeak(weak_from_this(), &CEMailEditorForm::__AddFilesToAttachmentPanel);
    m_editor.SetJSDropCallback(add);
    // Later, as the program that the files come from waits until the drop is over.
    const auto addLater = [add](const paths_t& paths) { UILoop::Post([add, paths] { add(paths); }); };
    m_attachments.SetOnAttachmentDropped(addLater);
    FindControl("email_editor")->SetDropTarget(new UI::CFileDropTarget(addLater));
}

// Its pictures come from its account's store, whoever the sender is by now, and some only after the window
// has opened.
void CEMailEditorForm::__TiePageToQuotedMail() {
    const auto& home = m_parts.GetHome();
    G::BrowseIdToCtxIdManager()->Push(m_page.GetBrowserId(), home->GetContextId());
    // The text names its pictures without this prefix. It has to be put in front to find them in
    // the home account's store.
    G::BrowseIdToCtxIdManager()->SetPartPrefix(m_page.GetBrowserId(), m_parts.GetPrefix());
    m_quotation.SetContext(home);
    if (const auto signals = home->UINotifyManager())
        m_partArrived = signals->onAttachmentDownloaded.Add([this](int mailId, const std::string& partId) {
            // The signal tells of all attachments that the home account downloads, so the mail or
            // the part may not be found. The path goes to the page as a quoted JSON string.
            const auto mail = FindMail(m_parts.GetHome(), mailId);
            if (const auto part = mail ? mail->GetEMailPartById(partId) : nullptr)
                m_page.CallJS("qzt_editor_reload_parts(" + json11::Json(part->GetLocalPath()).dump() + ");");
        });
}

void CEMailEditorForm::__BuildNeighbours() {
    m_meeting = IEMailCalendarPanelAction::CreateNew();
    m_meeting->Attach(this);
    m_appointment = IEditAppointmentPanelAction::CreateNew(GetContext());
    m_appointment->Attach(this, m_draft);
    // Made as a shared object before Init, which registers the panel by a weak pointer to itself.
    m_cloud = boost::make_shared<CEMailCloudFilePanel>(GetContext());
    m_cloud->Init(this, this, GetDraftId());
    m_attachments.SetOpenCloudAction([this] { m_cloud->BtnCloudFile(); });
}

void CEMailEditorForm::BindingData() {
    std::string page;
    CEMailDraftTplContent(GetContext(), boost::make_shared<std::string>(m_draft->GetBody())).GetResult(page);
    // Both marks are put right behind the tag's name. With both of them, data-signed therefore
    // stands in front of data-begun. The signature is HTML itself, so it is escaped to fit into an
    // attribute.
    if (m_draft->GetDraftState() == draft_saved)
        boost::replace_first(page, "<body", "<body data-begun");
    if (m_draft->GetRefList().empty()) // perhaps a sent mail that is edited as new
        boost::replace_first(page, "<body",
                             "<body data-signed=\"" +
                                 HtmlTextHelper::Escape(ReplyUtils::GetSignature(*GetContext())) + "\"");
    m_editor.LoadHtml(page);
    // After the page has been loaded, since a text that is in the store already is given to the
    // page within this call.
    m_quotation.Fetch(m_draft->GetBody());

    m_recipients.Load(*m_draft);
    m_subject.SetText(m_draft->GetSubject());
    __SubjectTxtChanged();
    const auto& all = m_draft->GetAttachmentList();
    // Pictures in the text are no attachments and stay out of the panel. The first calendar file
    // goes to the meeting panel below.
    draft_attachment_list_t files;
    std::ranges::copy_if(all, back_inserter(files),
                         [](const auto& file) { return file->IsAttachment() && !file->IsCalendar(); });
    m_attachments.SetFiles(files);
    if (const auto meeting = std::ranges::find_if(all, &CDraftAttachmentInfo::IsCalendar);
        meeting != all.end())
        m_meeting->SetContent(*meeting);
    // The note is made from the recipient fields, so they have to be loaded before.
    if (m_sendIndividually)
        __ShowSendIndividuallyNote();
}

void CEMailEditorForm::ShowCalendarPanel(int startTime) {
    m_meeting->ShowCalendarPanel(startTime);
}

void CEMailEditorForm::ShowForEdit() {
    SetEditorState(IEditFormState::CreateNew(weak_from_this(), IsCalendarVisible(), m_sendIndividually));
    __Show(true);
}

void CEMailEditorForm::ShowForAppointment(int linkedMailId) {
    // The panel holds the same draft since Attach, so the link to the mail is set before it is
    // shown.
    m_draft->SetRefList(std::to_string(linkedMailId));
    m_appointment->ShowPanel(linkedMailId);
    __Show(false);
}

// An appointment comes first: even with the switch for sending individually on, its type is that
// of an appointment.
draft_type_t CEMailEditorForm::__GetType() const {
    return __IsAppointment()    ? draft_type_appointment
           : m_sendIndividually ? draft_type_individually
                                : draft_type_normal;
}

// The fields drop what is doubled and read what was typed. That is no change of the person's.
void CEMailEditorForm::__Show(bool toRecipients) {
    m_autoSave.SetDelay(60'000);
    m_autoSave.Restart([this] { AutoSaveDraft(); });
    m_recipients.Store(*m_draft);
    m_draft->SetSubject(CCodecConvertHelper::UnicodeToUtf8(m_subject.GetText()));
    __SubjectTxtChanged(); // the title tells a meeting and an appointment from a mail
    // Reads the recipients that Store has just put into the draft. A forwarded mail with a subject
    // but no recipient starts in the To field, a reply that has both in the text, and an
    // appointment in its subject.
    if (toRecipients && m_draft->GetTo()->GetList().empty())
        m_recipients.FocusTo();
    else if (!toRecipients || m_subject.GetText().empty())
        m_subject.SetFocus();
    else
        m_editor.SetFocus();
    Show();
}

// The title asks whether the calendar is visible, so the panel is switched first.
void CEMailEditorForm::SetIcalPanelVisible(bool visible) {
    m_meeting->SetVisible(visible);
    __SubjectTxtChanged();
    __ReportSwitches();
}

void CEMailEditorForm::SetEditorState(const boost::shared_ptr<IEditFormState>& state) {
    m_state = state;
    if (m_state)
        m_state->layoutUI();
}

void CEMailEditorForm::__ReportSwitches() {
    // The local pointer keeps the state alive until handle returns, even if SetEditorState
    // replaces m_state during the call.
    if (const auto state = m_state)
        state->handle(IsCalendarVisible(), m_sendIndividually);
}

void CEMailEditorForm::__SubjectTxtChanged() {
    constexpr int kMostBlanks = 10; // a page may have copied more words than the field shows
    std::wstring subject = m_subject.GetText();
    // The shortened text is assigned to `subject` in the same step, so the title below shows what
    // the field holds.
    if (const std::wstring close = Wide(WithoutWideBlanks(Utf8(subject), kMostBlanks)); close != subject)
        m_subject.SetText(subject = close);
    const char* const untitled = __IsAppointment()     ? "No Subject"
                                 : IsCalendarVisible() ? "New meeting"
                                                       : "Untitled";
    m_captionTitle.SetText(subject.empty() ? LangUtils::GetMText(untitled) : subject);
    SetWindowsText(m_captionTitle.GetText() + m_captionSuffix.GetText(), false);
}

void CEMailEditorForm::__ShowMore(int overlap) {
    // The meeting switch is bound to the opposite of what is shown as the menu opens. The other
    // one needs no value, as its handler turns the flag over itself.
    const CMagicMoreForm::switch_t meeting{
        IsCalendarVisible(),
        BindWeak(weak_from_this(), &CEMailEditorForm::SetIcalPanelVisible, !IsCalendarVisible())};
    const auto popup = boost::make_shared<CMagicMoreForm>(
        CMagicMoreForm::switch_t{
            m_sendIndividually,
            BindWeak(weak_from_this(), &CEMailEditorForm::__OnBtnSendIndividuallyClicked)},
        meeting);
    popup->SetParent(this);
    popup->BuildUI();
    const auto button = UI::CFormScreenUtils::GetScreenRect(FindControl("tb_editor_magic_dropdown_btn"));
    // With the button at x 500, y 100 and a height of 30, the menu goes to x 399. Its y is 110
    // when the button opened it with an overlap of 20, and 130 when the arrow did with 0.
    popup->MoveTo(button.x - 101,
                  button.y + button.height - overlap); // the layout's "shift" makes up for both
    popup->Show();
}

void CEMailEditorForm::__OnBtnSendIndividuallyClicked() {
    // Turned over first, as __ReportSwitches passes the new value on. Switching off removes the
    // greeting's tags from the text again, wherever they stand by then.
    m_sendIndividually = !m_sendIndividually;
    if (m_sendIndividually) {
        __ShowSendIndividuallyNote();
        m_editor.InsertHtml(IBatchEMailSendOpViewAction::GetGreetingPicture(), R"({position: "top"})");
    } else {
        m_editor.HideEditorNote();
        m_editor.RemoveTplStr(IBatchEMailSendOpViewAction::GetTplTagList());
    }
    __ReportSwitches();
}

void CEMailEditorForm::__ShowSendIndividuallyNote() {
    // The fields go into a clone, so that showing a note does not put half-typed recipients into
    // the draft.
    const auto shown = m_draft->Clone();
    m_recipients.Store(*shown);
    m_editor.ShowEditorNote(
        CCodecConvertHelper::UnicodeToUtf8(CEmailEditorFormUtils::GetSendIndividuallyNote(shown)).c_str());
}

void* CEMailEditorForm::QueryInterface(const std::string& name) {
    return name == "IEditorFormHotkeyAction" ? static_cast<IEditorFormHotkeyAction*>(this) : nullptr;
}

void CEMailEditorForm::KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) {
    const bool deletes = info.key == ZQ::Types::KeyDelete || info.key == ZQ::Types::KeyBackspace;
    // The focus is tested first, so a Delete typed into the subject removes no file. A deleted
    // file marks the key as handled. Unpick has to follow and not precede, and it runs for any
    // key, so a pick lasts for one key only.
    handled = deletes && m_page.GetControl()->HasFocus() && m_attachments.DeletePicked();
    m_attachments.Unpick();
    if (info.ctrl && info.key == 'S')
        __IsAppointment() ? __SaveAppointment(false) : __OnBtnSaveDraft(false);
    else if (info.ctrl && info.key == 'V')
        handled = __PasteOnForm();
}

// False leaves the pasting to the field with the keyboard.
bool CEMailEditorForm::__PasteOnForm() {
    // The paste counts as handled here, so no field gets it.
    if (ClipboardHelper::IsSilent())
        return true;
    auto* const clipboard = CDllApplication::GetServices()->GetClipboardService();
    // Files are looked for first, so a clipboard that holds files and a picture adds the files as
    // attachments, wherever the keyboard is.
    if (CMiniComPointerT<IDllList> files; clipboard->GetFiles(files.Receive())) {
        paths_t paths;
        CEmailEditorFormUtils::IDllListToWStrList(paths, files);
        __AddFilesToAttachmentPanel(paths);
        return true;
    }
    // A picture or an address goes to the editor only while the page has the keyboard. Other
    // fields paste by themselves.
    const bool forEditor = m_page.GetControl()->HasFocus() && (clipboard->HasImage() || clipboard->HasUrl());
    if (forEditor)
        m_editor.DoImagePaste();
    return forEditor;
}

void CEMailEditorForm::__OnBtnAddAttach() {
    UI::Dlg::COpenFileDialog::OpenFor(
        this, true, LangUtils::GetMText("all file filter"),
        [weak = weak_from_this()](bool, const paths_t& paths) {
            // Posted, so that the files are added after the dialog's callback has returned, and
            // bound weakly, as the window may be gone by then.
            UILoop::Post(BindWeak(weak, &CEMailEditorForm::__AddFilesToAttachmentPanel, paths));
        });
    m_editor.SetFocus();
}

void CEMailEditorForm::__AddFilesToAttachmentPanel(const paths_t& paths) {
    // These numbers are compared with the message box's answer, so neither they nor their order
    // can be changed freely.
    enum { Upload = 1, Cancel, Attach };
    auto [ordinary, large] = CEMailEditorAttachmentPanel::Check(paths);
    // Without large files, or without a cloud to take them, nobody is asked and all files are
    // attached.
    const int answer = large.empty() || !CEMailCloudFilePanel::IsAvailable()
                           ? Attach
                           : UI::IMessageBoxAction::ShowModalMessageYesNoCancel(TextWith(
                                 "The following file size exceeds 20M. Do you need use ZorvanCloud?\n%1%",
                                 boost::join(large, L"\n") + L"\n"));
    // Cancel concerns the large files alone. With a small a.txt and a large b.iso, Cancel attaches
    // a.txt, Upload attaches it and sends b.iso to the cloud, and Attach attaches both.
    if (answer == Cancel)
        large.clear();
    // Has to stand before the upload, which empties `large`. An empty subject gets the name of the
    // first ordinary file, or of the first large one if there are no others. After a Cancel that
    // leaves no file it stays empty.
    if (const paths_t& named = ordinary.empty() ? large : ordinary;
        !named.empty() && m_subject.GetText().empty())
        m_subject.SetText(FileActionUtils::GetFileName(named.front()));
    // The exchange leaves `large` empty, so the files that go to the cloud are not attached below
    // as well.
    if (answer == Upload)
        m_cloud->DoUpload(std::exchange(large, {}));
    ordinary.insert(ordinary.end(), large.begin(), large.end());
    m_attachments.AddFiles(ordinary);
}

void CEMailEditorForm::_OnContextChanged() {
    const auto context = GetContext();
    // The cloud and appointment panels are null until __BuildNeighbours has run, hence the test.
    // m_quotation is not in this list, since the quoted mail stays in the home account.
    for (CBaseContextObject* const part : std::initializer_list<CBaseContextObject*>{
             m_draft.get(), &m_recipients, &m_attachments, m_cloud.get(), m_appointment.get()})
        if (part)
            part->SetContext(context);
    if (__IsAppointment()) // nobody receives it, so it needs no signature
        return;
    // Sent as a JSON object, so that quotes and line breaks in the signature do not break the
    // script.
    const json11::Json signature = json11::Json::object{{"signature", ReplyUtils::GetSignature(*context)}};
    m_page.CallJS("qzt_editor_replace_sig(" + signature.dump() + ");");
}

void CEMailEditorForm::OnClosed() {
    m_closed = true;
    // The posted calls for the note and for saving hold a bare pointer to this form, so they must
    // not run after it has closed.
    m_noteDue.Reset();
    m_sendDue.StopDelayPost();
    const auto services = GetContext()->AppRes();
    // A mail that goes by itself has been held back while it could be changed here.
    if (services && services->EMailSendLoop()->GetJournal()->Get(GetDraftId()).again)
        PostToAccount(GetContext(), [](CApplicationResource& now) { now.EMailSendLoop()->SendWaiting(); });
    m_autoSave.StopDelayPost();
    m_editor.Close();
    // Takes back the registration that __TiePageToQuotedMail made for this page.
    G::BrowseIdToCtxIdManager()->Remove(m_page.GetBrowserId());
    // A quick reply that was only looked at here is typed on in its page.
    UI::CEMailJSPageManger::GetInstance()->TellOfReply(GetContext(), "", "replyKept", {});
}

} // namespace Varnu::PluginNS
