/*
 * Fills one row of the attachment list with a file's name, icon and size and with the subject,
 * sender and time of the mail that it came in. OnAttach binds the controls and has to run before
 * SetData. SetData writes what the part itself knows, then looks up the mail by its record id and
 * hands it to __ShowMail, which also copes with a mail that is not found.
 */
#include "Postwerk/email/ui/attachment/DownloadCenterView.h"

#include "DllUIWrapper/controls/FileIcon.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/ui/attachment/AttachmentDataProvider.h"

namespace Varnu::UI {
namespace {

void Show(CTextView& view, const std::wstring& text, const std::wstring& tip) {
    view.SetText(text);
    view.SetToolTip(tip);
}

// Marks that turn the writing around could make "gnp.exe" read as a picture. Behind many blanks, an ending
// would be out of sight.
std::wstring NameInSight(const std::string& name) {
    return Wide(WithoutWideBlanks(PlainName(name), 1));
}

// A stranger's invoice must not pass for a friend's, as it is opened here without its mail. The end of an
// address says whose it is.
std::wstring SenderName(const boost::shared_ptr<CEMailContext>& context,
                        const PluginNS::EMailAddressMetaInfo& sender) {
    constexpr std::size_t kRoom = 13;
    return Wide(PluginNS::MayBeAnother(context, sender.GetTitle(), sender.GetEMail())
                    ? PluginNS::EndInSight(sender.GetEMail(), kRoom)
                    : sender.GetDisplayName());
}

} // namespace

void CDownloadCenterView::OnAttach() {
    m_icon.Attach(FindControl("file_icon"));
    m_name.Attach(FindControl("file_name"));
    m_size.Attach(FindControl("file_size"));
    m_subject.Attach(FindControl("email_subject"));
    m_from.Attach(FindControl("email_from"));
    m_time.Attach(FindControl("email_time"));
}

void CDownloadCenterView::SetData(const boost::shared_ptr<PluginNS::CEMailAttachmentPartInfo>& part) {
    if (!part)
        return;
    const std::string name = part->GetFileName();
    // The tool tip gets the same cleaned name as the label, so hovering does not bring back what
    // NameInSight took out.
    Show(m_name, NameInSight(name), NameInSight(name));
    ShowFileIcon(m_icon, name);
    m_size.SetText(Wide(FileActionUtils::GetReadableSize(part->GetLength())));
    // Without the account's services the mail counts as not found, and its three columns are
    // emptied.
    const auto services = part->GetContext()->AppRes();
    __ShowMail(services ? services->EMailInfoManager()->GetEMail(part->GetEMailRecordId()) : nullptr);
}

void CDownloadCenterView::__ShowMail(const boost::shared_ptr<PluginNS::CEMailInfo>& mail) {
    if (!mail) {
        // Texts and tips are both cleared, or a row filled before would show this file beside
        // another mail's sender.
        for (CTextView* const view : {&m_subject, &m_from, &m_time})
            Show(*view, L"", L"");
        return;
    }
    Show(m_subject, mail->GetSubject(), mail->GetSubject());
    // A mail without a header gets an empty sender, so the line below needs no case of its own.
    const auto sender = mail->GetHeader() ? *mail->GetHeader()->GetFrom() : PluginNS::EMailAddressMetaInfo();
    // The tip holds the full address, whichever form SenderName chose.
    Show(m_from, SenderName(mail->GetContext(), sender), Wide(sender.GetEMail()));
    Show(m_time, TimeHelper::DateToReadableString(TimeHelper::FetchDate(mail->GetDate())),
         TimeHelper::TimeToFormatedTime(mail->GetDate(), "%Y-%m-%d %H:%M"));
}

} // namespace Varnu::UI
