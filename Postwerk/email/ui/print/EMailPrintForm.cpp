/*
 * Opens a print window for one mail and keeps its page supplied while pieces of the mail still
 * arrive. Print builds and shows the form, then LoadEMail writes the page, subscribes to download
 * notices and queues a missing body. A notice that concerns the mail runs fetchMissing in the
 * page, and the page's requests come in through CPrintPageCallback, which answers with the body or
 * the meeting card.
 */
#include "Postwerk/email/ui/print/EMailPrintForm.h"

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "DllUIWrapper/wrapper/ChromeView.h"
#include "Postwerk/calendar/page/EMailMeetingRender.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/BaseAppXmlForm.h"
#include "Postwerk/context/PathManager.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/mail/TextAsRead.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/page/BrowseIdToCtxIdManager.h"
#include "Postwerk/email/page/bridge/JavascriptCallback.h"
#include "Postwerk/email/ui/print/EMailPrintContentRender.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "RichComposer/EMailEditorCmdUtlis.h"

#include <boost/lexical_cast/try_lexical_convert.hpp>

namespace Varnu::PluginNS {
namespace {

using context_t = boost::shared_ptr<CEMailContext>;

// Gives the print page the body and the meeting card.
class CPrintPageCallback : public CBaseMiniComImplT<CPrintPageCallback, IJavascriptCallback> {
public:
    explicit CPrintPageCallback(const context_t& context) : m_context(context) {}

    // The command picks one of the two static readers below: email_content with email_id 42 leads
    // to __Content for mail 42. For another command the handled flag stays as it was.
    void OnCall(const char*, const char* text, bool* handled, IJavascriptCallbackAsync* reply) override {
        std::map<std::string, std::string> values;
        EMailEditorCmdUtlis::ParseCommand(text ? text : "", values);
        const auto read = values["cmd"] == "email_content"    ? __Content
                          : values["cmd"] == "email_calendar" ? __Calendar
                                                              : nullptr;
        if (!read)
            return;
        *handled = true;
        int mailId = 0;
        // The id is text from the page, so it is converted without exceptions; "12a" fails and
        // ends the call here.
        if (!boost::conversion::try_lexical_convert(values["email_id"], mailId))
            return;
        // The task captures copies and not this, so it doesn't depend on the callback object still
        // being there. The services are looked up when it runs, since they may be gone by then.
        UILoop::Post([context = m_context, reply = CMiniComPointerT(reply), read, mailId] {
            const auto services = context->AppRes();
            const auto mail = services ? services->EMailInfoManager()->GetEMail(mailId) : nullptr;
            // A mail that can't be found is answered with an empty string, so the page still gets
            // its reply.
            UI::AnswerPage(reply, mail ? read(*mail) : std::string());
        });
    }

private:
    static std::string __Content(CEMailInfo& mail) {
        const auto text = mail.GetTextPart();
        if (!text)
            return {};
        // A refusal matters only while the text is empty. A body that is already here is shown
        // even if the queue has the mail marked as refused.
        const auto queue = mail.GetContext()->AppRes()->EMailTextRequestQueue<IEMailTextRequests>();
        return text->IsEmpty() && queue->IsRefused(mail.GetRecordId())
                   ? Utf8(LangUtils::GetMText("The server doesn't hand over this mail."))
                   : TextAsRead::Get(mail);
    }

    static std::string __Calendar(CEMailInfo& mail) {
        const auto invitation = mail.GetCalendarPart();
        // Without a meeting id there is nothing to look the meeting up by, so the card stays
        // empty.
        if (!invitation || invitation->GetMeetingId().empty())
            return {};
        return CEMailMeetingRender(mail.GetContext(), invitation->GetEMailRecordId(),
                                   invitation->GetMeetingId())
            .GetHtml();
    }

    const context_t m_context;
};

class CEMailPrintForm : public UI::CBaseAppXmlFormT<CEMailPrintForm> {
public:
    explicit CEMailPrintForm(const context_t& context) : CBaseAppXmlFormT("email/email_print.xml", context) {}
    // Takes back the entry that BuildUI made for this browser.
    ~CEMailPrintForm() override { G::BrowseIdToCtxIdManager()->Remove(m_browserId); }

    void BuildUI() override {
        CBaseAppXmlFormT::BuildUI();
        m_view.Attach(FindControl("viewer"));
        m_view.AddJavaCallback(new CPrintPageCallback(GetContext()));
        m_browserId = m_view.GetBrowserId();
        // Ties the browser to its account. LoadEMail narrows this entry to one mail, so BuildUI
        // has to run first.
        G::BrowseIdToCtxIdManager()->Push(m_browserId, GetContext()->GetContextId());
        m_print.Attach(FindControl("btn_print"), [this] { m_view.Prirnt(); });
        m_print.SetFocus();
    }

    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        handled = _CloseOnEscape(info);
    }

    void LoadEMail(const boost::shared_ptr<CEMailInfo>& mail) {
        const auto services = GetContext()->AppRes();
        // The limit is set before the page loads, so it already holds for the page's first
        // request.
        G::BrowseIdToCtxIdManager()->LimitToMails(m_browserId, {mail->GetRecordId()});
        m_view.ShowHtml(CEMailPrintContentRender::GetHtml(mail), services->PathManager()->GetPrintHtmlFile());
        // Subscribes before the body is queued, so that its arrival can't slip by unnoticed.
        __FollowDownloads(mail->GetRecordId());
        const auto queue = services->EMailTextRequestQueue<IEMailTextRequests>();
        if (const auto text = mail->GetTextPart(); text && text->IsEmpty())
            queue->Push(mail->GetRecordId(), 0);
    }

private:
    // Body, meeting and pictures may still be on the server.
    void __FollowDownloads(int mailId) {
        const auto hub = GetContext()->UINotifyManager();
        const auto changed = [this, mailId](const id_set_t& mailIds) {
            if (mailIds.contains(mailId))
                m_view.CallJS("fetchMissing();");
        };
        m_contentChanged = hub->onEMailContentDbChange.Add(changed);
        m_calendarChanged = hub->onEMailCalendarChanged.Add(changed);
        // This notice names a single id, so it is wrapped in a set of one to pass through the same
        // check as the other two.
        m_partArrived =
            hub->onAttachmentDownloaded.Add([changed](int id, const std::string&) { changed({id}); });
    }

    UI::CChromeView m_view;
    UI::CButton m_print;
    int m_browserId = 0;
    // Members are destroyed in reverse order, so these go before m_view, which their handlers use.
    UI::CTypedNotifyWrapper m_contentChanged, m_calendarChanged, m_partArrived;
};

} // namespace

void EMailPrintFormAction::Print(const context_t& context, const boost::shared_ptr<CEMailInfo>& mail) {
    // LoadEMail uses the services and the mail unchecked, so both are tested here, before a window
    // appears.
    if (!context || !context->AppRes() || !mail)
        return;
    const auto form = boost::make_shared<CEMailPrintForm>(context);
    form->BuildUI();
    form->Show();
    form->LoadEMail(mail);
}

} // namespace Varnu::PluginNS
