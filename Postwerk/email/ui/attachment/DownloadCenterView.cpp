#include "Postwerk/email/ui/attachment/DownloadCenterView.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/FileActionUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/wrapper/EMailShellIconManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/ui/attachment/AttachmentDataProvider.h"

#include <boost/algorithm/string.hpp>

namespace Varnu::UI {
namespace {

constexpr auto Wide = CCodecConvertHelper::Utf8ToUnicode;

void Show(CTextView& view, const std::wstring& text, const std::wstring& tip) {
    view.SetText(text);
    view.SetToolTip(tip);
}

// Marks that turn the writing around could make "gnp.exe" read as a picture.
std::wstring PlainName(const std::string& name) {
    constexpr std::wstring_view kMarks =
        L"\u200e\u200f\u202a\u202b\u202c\u202d\u202e\u2066\u2067\u2068\u2069";
    std::wstring plain = Wide(name);
    std::erase_if(plain, [&](wchar_t character) { return kMarks.find(character) != kMarks.npos; });
    return plain;
}

// For a desktop that has none.
const char* OwnIcon(const std::string& extension) {
    constexpr std::pair<file_group_t, const char*> kIcons[] = {{doc_files, "file_text"},
                                                               {pic_files, "file_picture"},
                                                               {zip_files, "icon_packed_file"},
                                                               {media_files, "file_media"},
                                                               {program_files, "icon_program_file"}};
    if (boost::iequals(extension, "pdf"))
        return "file_pdf";
    for (const auto& [group, icon] : kIcons)
        if (std::ranges::count(GetExtListByFileType(group), boost::to_lower_copy(extension)) > 0)
            return icon;
    return "icon_file";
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
    const std::string name = part->GetFileName(), extension = name.substr(name.rfind('.') + 1);
    Show(m_name, PlainName(name), PlainName(name));
    if (const auto icon = G::EMailShellIconManager()->GetIconByExt(extension))
        m_icon.SetImage(icon.Get());
    else
        m_icon.SetResourceDrawable(OwnIcon(extension));
    m_size.SetText(Wide(FileActionUtils::GetReadableSize(part->GetLength())));
    const auto services = part->GetContext()->AppRes();
    __ShowMail(services ? services->EMailInfoManager()->GetEMail(part->GetEMailRecordId()) : nullptr);
}

void CDownloadCenterView::__ShowMail(const boost::shared_ptr<PluginNS::CEMailInfo>& mail) {
    if (!mail) {
        for (CTextView* const view : {&m_subject, &m_from, &m_time})
            Show(*view, L"", L"");
        return;
    }
    Show(m_subject, mail->GetSubject(), mail->GetSubject());
    const auto sender = mail->GetHeader() ? *mail->GetHeader()->GetFrom() : PluginNS::EMailAddressMetaInfo();
    Show(m_from, Wide(sender.GetDisplayName()), Wide(sender.GetEMail()));
    Show(m_time, TimeHelper::DateToReadableString(TimeHelper::FetchDate(mail->GetDate())),
         TimeHelper::TimeToFormatedTime(mail->GetDate(), "%Y-%m-%d %H:%M"));
}

} // namespace Varnu::UI
