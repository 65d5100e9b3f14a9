/*
 * Fills the print template with one mail's data and returns the finished page as a string. GetHtml
 * opens a root section, and the helpers above it write values there or add subsections, one per
 * recipient, label or attachment. Nothing here waits for a download: a body that is still empty
 * turns on a loading section instead.
 */
#include "Postwerk/email/ui/print/EMailPrintContentRender.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/TextAsRead.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/helper/EMailTplManager.h"
#include "Postwerk/helper/HtmlRenderHelper.h"

namespace Varnu::PluginNS {
namespace {

using values_t = std::initializer_list<std::pair<const char*, std::string>>;

// Each call asks the parent for one more section. If it gives none, the values are dropped without
// an error.
void AddSection(CHtmlRenderSection& parent, const char* name, values_t values) {
    if (const auto section = parent.AddSection(name))
        for (const auto& [key, value] : values)
            section->SetValue(key, value);
}

void AddAddresses(CHtmlRenderSection& parent, const char* name, const CEMailHeader::address_list_t& persons) {
    for (const auto& person : persons)
        AddSection(parent, name, {{"NAME", person->GetTitle()}, {"EMAIL", person->GetEMail()}});
}

void AddHeader(CHtmlRenderSection& root, CEMailHeader& header) {
    root.SetValue("FROM", header.GetFrom()->GetTitle());
    root.SetValue("FROM_EMAIL", header.GetFrom()->GetEMail());
    AddAddresses(root, "TO_ADDRESS", header.GetToAddressList());
    // The section is requested only when there are copies, so a mail without them leaves that part
    // of the template out.
    if (const auto copies = header.GetCcList().empty() ? nullptr : root.AddSection("CC_SECTION"))
        AddAddresses(*copies, "CC_ADDRESS", header.GetCcList());
}

void AddLabels(CHtmlRenderSection& root, const CEMailInfo& mail) {
    std::vector<std::string> labels;
    mail.GetLabelsForRender(labels);
    if (const auto section = labels.empty() ? nullptr : root.AddSection("LABEL_SECTION"))
        for (const std::string& label : labels)
            AddSection(*section, "LABEL_SECTION_ITEM", {{"LABEL", label}});
}

void AddFiles(CHtmlRenderSection& root, CEMailInfo& mail) {
    email_part_list_t parts;
    mail.GetAttachmentPartList(parts);
    // A part must be binary and not inline to be listed, so a picture that belongs to the body
    // isn't offered as a file too.
    for (const auto& part : parts)
        if (part->IsBinaryPart() && !part->IsInline())
            AddSection(root, "FILE_LIST",
                       {{"FILE_ID", part->GetPrimaryKey()},
                        {"EXT_ICON", part->GetExt()},
                        {"FILE_NAME", part->GetFileName()}});
}

} // namespace

std::string CEMailPrintContentRender::GetHtml(const boost::shared_ptr<CEMailInfo>& mail) {
    // Built at the first call and kept until the program ends, so a template changed later has no
    // effect.
    static const CHtmlRenderHelper render(CEMailTplManager::GetInstance()->GetOneEMailPrintTpl());
    const auto root = render.CreateSection();
    // Without a header the sender and recipients stay unset, but the rest of the page is still
    // filled.
    if (const auto header = mail->GetHeader())
        AddHeader(*root, *header);
    AddLabels(*root, *mail);
    root->SetValue("SENTDATE", mail->GetDateString(false));
    root->SetValue("SUBJECT", CCodecConvertHelper::UnicodeToUtf8(mail->GetSubject()));
    if (mail->HasCalendar())
        root->AddSection("CALENDAR");
    // There are three cases: an empty text part shows the loading section, a filled one gives the
    // content, and a mail without a text part sets neither.
    if (const auto text = mail->GetTextPart(); text && text->IsEmpty())
        root->ShowSection("CONTENT_LOADING");
    else if (text)
        root->SetValue("CONTENT", TextAsRead::Get(*mail));
    root->SetValue("EMAIL_ID", std::to_string(mail->GetRecordId()));
    AddFiles(*root, *mail);
    std::string html;
    render.GetResult(html, root);
    return html;
}

} // namespace Varnu::PluginNS
