/*
 * Puts the text of a quoted mail into the editor's page once the account's store has it. Fetch
 * reads from the body which mail is awaited, tries the store at once and asks the server only if
 * that fails. Later changes of the store lead to __Take again, until m_mail is 0.
 */
#include "Postwerk/email/ui/editor/window/AwaitedQuotation.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/mail/FindMail.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"
#include "Postwerk/email/send/reply/AwaitedText.h"
#include "Postwerk/email/send/reply/EMailEditContent.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "platform/json11/Json.h"

namespace Varnu::PluginNS {

void CAwaitedQuotation::_OnContextChanged() {
    if (const auto signals = GetContext()->UINotifyManager())
        m_textArrived = signals->onEMailContentDbChange.Add([this](const auto& mailIds) {
            if (mailIds.contains(m_mail))
                __Take();
        });
}

void CAwaitedQuotation::Fetch(const std::string& body) {
    m_mail = AwaitedText::FindMailId(body);
    m_greets = AwaitedText::Greets(body);
    __Take();
    if (const auto services = GetContext()->AppRes(); services && IsAwaited())
        services->EMailTextRequestQueue<IEMailTextRequests>()->Push(m_mail, 0);
}

bool CAwaitedQuotation::HasCome(const std::string& body) {
    Fetch(body);
    // Fetch has set m_mail from the body, so a 0 here means either that the text was given to the
    // page or that the body awaits none. The second test rules out the latter.
    return m_mail == 0 && AwaitedText::FindMailId(body) != 0;
}

void CAwaitedQuotation::__Take() {
    if (!IsAwaited() || !GetContext()->AppRes())
        return;
    const auto mail = FindMail(GetContext(), m_mail);
    const auto text = mail ? mail->GetTextPart() : nullptr;
    // The mail is there but its text is not yet, so the wait goes on. A mail that is gone
    // altogether gets the mark for a lost one instead.
    if (mail && (!text || text->IsEmpty()))
        return;
    std::string html = mail ? CEMailEditContent::GetQuotableText(*mail) : AwaitedText::MarkForLost(m_mail);
    if (m_greets)
        html = IBatchEMailSendOpViewAction::GreetAgain(html);
    // Dumping the text as JSON quotes and escapes it, so that it is one valid string in the
    // script.
    m_page.CallJS("qzt_editor_take_text(" + std::to_string(m_mail) + ", " + json11::Json(html).dump() + ");");
    m_mail = 0;
}

} // namespace Varnu::PluginNS
