/*
 * Fills one row of the outbox from a draft. OnAttach binds the controls by name and has to run
 * before SetData writes to them. A failed draft shows the reason from the send journal in place of
 * its summary. The text of the time depends on the row's width, so it is made again when the size
 * changes, from the date that SetData has kept.
 */
#include "Postwerk/email/ui/outbox/EMailDraftCellView.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/ui/list/RowText.h"

#include <boost/algorithm/string/join.hpp>

namespace Varnu::PluginNS {
namespace {

const char* IconOf(int state) {
    switch (state) {
    case send_state_saved:
        return "icon_draft_saved";
    case send_state_failed:
        return "email.failed";
    case send_state_sent:
        return "email.sent";
    }
    // Any state not named above is shown as still being sent.
    return "email.sending";
}

std::wstring WhyUnsent(const CEMailDraftItemInfo& draft) {
    // The journal is asked for failed drafts only. An empty result means that the draft hasn't
    // failed or that no reason is known, and the summary is shown.
    const auto services = draft.GetState() == send_state_failed ? draft.GetContext()->AppRes() : nullptr;
    return services ? CCodecConvertHelper::Utf8ToUnicode(
                          services->EMailSendLoop()->GetJournal()->Get(draft.GetEMailId()).reason)
                    : L"";
}

} // namespace

void CEMailDraftCellView::OnAttach() {
    m_subject.Attach(FindControl("email_title"));
    m_recipients.Attach(FindControl("email_to"));
    m_summary.Attach(FindControl("email_summary"));
    m_time.Attach(FindControl("email_time"));
    m_state.Attach(FindControl("sent_flag"));
    m_delete.Attach(FindControl("btn_del"));
    SetOnSizeChanged([this] { __SetTime(); });
}

void CEMailDraftCellView::SetData(const boost::shared_ptr<CEMailDraftItemInfo>& draft,
                                  const Callback& onDelete) {
    std::vector<std::string> recipients;
    for (const auto& entry : draft->GetTo()->GetList())
        recipients.push_back(entry->GetType() == CDraftAddressMetaInfo::type_address
                                 ? entry->GetDisplayName()
                                 : entry->GetInputFormat());
    // Joined first and made into one line afterwards, so that this holds for each name: "Ann" and
    // "Bob" give "Ann, Bob".
    m_recipients.SetText(RowText::OneLine(boost::join(recipients, ", ")));
    m_subject.SetText(RowText::OneLine(draft->GetSubject()));
    const std::wstring reason = WhyUnsent(*draft);
    m_summary.SetText(RowText::OneLine(reason.empty() ? draft->GetSummary() : reason));
    // Set even when empty: rows are reused, and this one would otherwise keep the reason of the
    // draft it showed before.
    m_summary.SetToolTip(reason);
    m_state.SetResourceDrawable(IconOf(draft->GetState()));
    m_delete.SetOnClick(onDelete);
    // Has to be stored before __SetTime, which reads it.
    m_createDate = draft->GetCreateDate();
    __SetTime();
}

void CEMailDraftCellView::__SetTime() {
    m_time.SetText(RowText::Time(m_createDate, GetControl()->GetRect().width));
}

} // namespace Varnu::PluginNS
