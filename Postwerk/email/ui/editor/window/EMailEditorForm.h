#pragma once

#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "DllUIWrapper/wrapper/ChromeView.h"
#include "Postwerk/calendar/ui/compose/EMailCalendarPanel.h"
#include "Postwerk/calendar/ui/compose/EditAppointmentPanel.h"
#include "Postwerk/context/BaseAppXmlForm.h"
#include "Postwerk/desktop/hotkey/FormHotkeyActions.h"
#include "Postwerk/email/ui/editor/DllRichComposer.h"
#include "Postwerk/email/ui/editor/attachment/EMailEditorAttachmentPanel.h"
#include "Postwerk/email/ui/editor/cloud/EMailCloudFilePanel.h"
#include "Postwerk/email/ui/editor/window/AwaitedQuotation.h"
#include "Postwerk/email/ui/editor/window/CarriedParts.h"
#include "Postwerk/email/ui/editor/window/DraftChanges.h"
#include "Postwerk/email/ui/editor/window/EMailSenderNameView.h"
#include "Postwerk/email/ui/editor/window/EditFormState.h"
#include "Postwerk/email/ui/editor/window/RecipientRows.h"

#include <list>

namespace Varnu::PluginNS {

// The window in which one mail, invitation or appointment is written; IEMailEditorAction opens it. It edits a
// copy of the draft, so nobody sees a change before it is stored. Its controls are in EMailEditorForm.cpp;
// saving, sending and closing in EMailEditorFormSaving.cpp. UI thread.
class CEMailEditorForm : public UI::CBaseAppXmlFormT<CEMailEditorForm>,
                         public UI::IEditorFormHotkeyAction,
                         public IChangeAccountAction,
                         public IEMailEditorCloudAction {
public:
    CEMailEditorForm(const boost::shared_ptr<CEMailContext>& context, const CEMailDraftItemInfo& draft);

    // In this order; ShowCalendarPanel only for a new invitation.
    void BuildUI() override;
    void BindingData();
    void ShowCalendarPanel(int startTime);
    void ShowForEdit();
    void ShowForAppointment(int linkedMailId);

    const std::string& GetDraftId() const { return m_draft->GetEMailId(); }
    CEMailDraftItemInfo& GetDraft() const { return *m_draft; }
    bool IsOpen() const { return !m_closed; }
    bool IsCalendarVisible() const { return m_meeting->IsVisible(); }
    void SetIcalPanelVisible(bool visible);
    void BringToTop() { BringWindowToTop(); }

    void SetEditorState(const boost::shared_ptr<IEditFormState>& state);
    CRecipientRows& GetRecipientRows() { return m_recipients; }

    void SendEMail() override;
    void OnAddCloudFileList(const draft_attachment_list_t& files) override { m_attachments.SetFiles(files); }
    const draft_attachment_list_t& GetFileList() const override { return m_attachments.GetFiles(); }
    // Every minute: saves what has changed.
    void AutoSaveDraft();
    // Moves the draft there, with its pictures and files.
    void ChangeAccount(const boost::shared_ptr<CEMailContext>& context) override;

    void* QueryInterface(const std::string& name) override;
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override;
    // Who comes back from another window writes on.
    void OnLostFocus() override { m_attachments.Unpick(); }
    void Closing(bool& cancel) override;
    void OnClosed() override;

private:
    using content_ptr = boost::shared_ptr<html_info_t>; // null: the editor gave none
    using Step = std::function<void(const content_ptr&)>;

    void _OnContextChanged() override;
    void __BuildEditor();
    void __BuildAttachments();
    void __BuildNeighbours();
    void __TiePageToQuotedMail();
    void __AttachButton(const char* name, const boost::function<void()>& click);
    void __Show(bool toRecipients);
    void __ReportSwitches();
    void __SubjectTxtChanged();
    void __ShowMore(int overlap);
    void __OnBtnSendIndividuallyClicked();
    void __ShowSendIndividuallyNote();
    bool __PasteOnForm();
    void __OnBtnAddAttach();
    void __AddFilesToAttachmentPanel(const std::vector<std::wstring>& paths);
    bool __IsAppointment() const { return m_appointment->IsVisible(); }
    draft_type_t __GetType() const;

    void __PrepareEditor();
    void __Fetch(const Step& step);
    void __FetchAlone(const Step& step);
    content_ptr __FetchNow();
    void __GetUIContent(const content_ptr& content);
    bool __IsEmailModify(const content_ptr& content);
    void __CommitTyped();
    bool __PrepareMail(const content_ptr& content);
    bool __AwaitsCopies();
    void __Send(const content_ptr& content);
    void __Store(const content_ptr& content, bool byPerson);
    bool __IsWritten();
    void __OnBtnSaveDraft(bool toAnotherAccount);
    void __SaveAppointment(bool thenClose);
    bool __StoreAppointment(const content_ptr& content);
    void __SetSaveMsg(const char* textId);
    bool __HasAllToMove();
    void __MoveToAccount(const boost::shared_ptr<CEMailContext>& context, const content_ptr& content);
    bool __SettleChanges(const content_ptr& content, bool quitting);
    bool __QueryCloseWhenExit();
    void __SaveAtForcedQuit();
    void __CloseNow();

    const draft_ptr m_draft;
    const CCarriedParts m_parts;
    int m_writtenAt; // what it changes may have been changed elsewhere since
    CDraftChanges m_changes;
    bool m_sendIndividually = false;
    bool m_busy = false;           // with sending or closing, from the click to the end
    bool m_quitsLater = false;     // when it is no longer busy
    bool m_sendsOnceMoved = false; // to the account that was picked
    bool m_closeNow = false;
    bool m_closed = false;

    CEMailSenderNameView m_sender;
    CRecipientRows m_recipients;
    boost::shared_ptr<IEditFormState> m_state; // null in an appointment
    UI::CEditView m_subject;
    CDllRichComposer m_editor;
    UI::CChromeView m_page;
    CAwaitedQuotation m_quotation{m_page};
    CEMailEditorAttachmentPanel m_attachments;
    UI::CPanelView m_ground, m_splitter;
    UI::CTextView m_captionTitle, m_captionSuffix, m_saveMessage;
    std::list<UI::CButton> m_buttons;
    boost::shared_ptr<IEMailCalendarPanelAction> m_meeting;
    boost::shared_ptr<IEditAppointmentPanelAction> m_appointment;
    boost::shared_ptr<CEMailCloudFilePanel> m_cloud;
    CDelayPostProxy m_autoSave, m_sendDue;
    UIPostScope m_noteDue;
    UI::CTypedNotifyWrapper m_quitQuestion, m_forcedQuit, m_partArrived;
};

} // namespace Varnu::PluginNS
