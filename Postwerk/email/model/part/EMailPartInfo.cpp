/*
 * Wraps the database rows of mail parts and derives from them what a part is, what it is called
 * and whether its content is there. Attachments, invitations and cloud files share one row type
 * and differ in their test for emptiness and in the type of their clones; the body text has a row
 * type of its own. A part owns a share of its row but refers to its mail weakly, so it doesn't
 * keep the mail alive.
 */
#include "Postwerk/email/model/part/EMailPartInfo.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/helper/MimeUtils.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

using namespace EMailNS;

template <class Bean>
const std::string CEMailPartBaseT<Bean>::GetMIMEType() {
    return m_row->m_mimeType;
}

template <class Bean>
const std::string CEMailPartBaseT<Bean>::GetPartId() {
    return m_row->m_partId;
}

template <class Bean>
int CEMailPartBaseT<Bean>::GetEncoding() {
    return m_row->m_encoding;
}

template <class Bean>
const std::string CEMailPartBaseT<Bean>::GetCharset() {
    return m_row->m_charset;
}

template <class Bean>
int CEMailPartBaseT<Bean>::GetEMailRecordId() {
    return m_row->contentid;
}

template <class Bean>
bool CEMailPartBaseT<Bean>::GetRawBeanInfo(Bean& out) const {
    out = *m_row;
    return true;
}

// The member definitions are in this file and the header declares both instances extern, so
// another bean type needs a line in each place or it won't link.
template class CEMailPartBaseT<CEMailAttachmentPartBean>;
template class CEMailPartBaseT<CEMailTextPartBean>;

namespace {

// The row is copied so that a later SetIsInline on the clone or on the original doesn't reach the
// other.
template <class Part>
boost::shared_ptr<Part> MakeOverCopy(const CEMailAttachmentPartBean& row) {
    return Part::CreateNew(boost::make_shared<CEMailAttachmentPartBean>(row), nullptr);
}

} // namespace

boost::shared_ptr<CEMailAttachmentPartInfo>
CEMailAttachmentPartInfo::CreateNew(const row_t& row, const boost::shared_ptr<CEMailInfo>& mail) {
    return boost::make_shared<CEMailAttachmentPartInfo>(row, mail);
}

CEMailAttachmentPartInfo::CEMailAttachmentPartInfo(const row_t& row,
                                                   const boost::shared_ptr<CEMailInfo>& mail)
    : CEMailPartBaseT(row)
    , CBaseContextObject(row->GetContext())
    , m_mail(mail) {}

int CEMailAttachmentPartInfo::GetBeanType() const {
    return m_row->beantype;
}

// Pictures shown in the text and invitations are left out. Only kInText hides a part here, while
// IsInline accepts whatever is not kNotInText, so a part can be inline and still be listed.
bool CEMailAttachmentPartInfo::IsAttachmentPart() const {
    if ((m_row->m_inline == kInText && IsInline()) || IsCalendar())
        return false;
    // Drops empty containers: "multipart/mixed" of length 0 is not listed, but with a length of 20
    // it is. A cloud file is listed whatever its length.
    return GetBeanType() == kCloudPart || GetLength() > 0 ||
           !AsciiText::Lower(m_row->m_mimeType).starts_with("multipart/");
}

bool CEMailAttachmentPartInfo::IsCalendar() const {
    return GetBeanType() == kCalendarPart;
}

bool CEMailAttachmentPartInfo::IsImagePart() const {
    return MimeUtils::IsImage(m_row->m_mimeType);
}

// Mails that were stored long ago say so of any image that their text names.
bool CEMailAttachmentPartInfo::IsInline() const {
    // For an image the flag alone is not enough: its name and type must also pass IsPicture. Other
    // parts need the flag only.
    return m_row->m_inline != kNotInText &&
           (!IsImagePart() || MimeUtils::IsPicture(m_row->m_fileName, m_row->m_mimeType));
}

// A part of length 0 is never binary, whatever its type. The text type is compared as a whole, not
// by its prefix as in IsTextMimeType.
bool CEMailAttachmentPartInfo::IsBinaryPart() const {
    return !IsHtmlPart() && AsciiText::Lower(m_row->m_mimeType) != kMimeTextString && GetLength() > 0;
}

bool CEMailAttachmentPartInfo::IsHtmlPart() const {
    return MimeUtils::IsHtml(m_row->m_mimeType);
}

bool CEMailAttachmentPartInfo::IsTextMimeType() const {
    return AsciiText::Lower(m_row->m_mimeType).starts_with("text/");
}

void CEMailAttachmentPartInfo::SetIsInline(bool isInline) {
    m_row->m_inline = isInline;
}

std::string CEMailAttachmentPartInfo::GetPrimaryKey() const {
    return m_row->m_key;
}

std::string CEMailAttachmentPartInfo::GetLocalPath() const {
    return m_row->localpath;
}

int CEMailAttachmentPartInfo::GetContentId() const {
    return m_row->contentid;
}

std::string CEMailAttachmentPartInfo::GetContentIdStr() const {
    return m_row->m_contentId;
}

int CEMailAttachmentPartInfo::GetLength() const {
    return m_row->m_len;
}

std::string CEMailAttachmentPartInfo::GetFileName() const {
    if (!m_row->m_fileName.empty())
        return m_row->m_fileName;
    // Some programs write a text of its own behind each picture.
    const bool isText = IsHtmlPart() || AsciiText::Lower(m_row->m_mimeType) == kMimeTextString;
    // The file name is empty here, so GetExt goes by the MIME type. It returns no dot, which is
    // why one is added.
    return CCodecConvertHelper::UnicodeToUtf8(
               LangUtils::GetMText(isText ? "Rest of the text" : "No Name Attachment")) +
           "." + GetExt();
}

// Extensions arrive with their dot, so a size of 1 is a dot alone and counts as none. ".pdf"
// passes and becomes "pdf". A file name without an extension gets the unknown one; its MIME type
// is not consulted.
std::string CEMailAttachmentPartInfo::GetExt() const {
    const std::string extension = m_row->m_fileName.empty() ? MimeUtils::GetExtByMime(m_row->m_mimeType)
                                                            : FileActionUtils::GetExt(m_row->m_fileName);
    return (extension.size() > 1 ? extension : MimeUtils::GetUnknownFileExt()).substr(1);
}

// Gives 0 when the mail is gone or was never set, as with the parts that CEMailPartManager makes.
int CEMailAttachmentPartInfo::GetEmailTimeOfPart() const {
    const auto mail = m_mail.lock();
    return mail ? mail->GetDate() : 0;
}

// A local path alone doesn't prove that the content is there, so the store is asked, on the
// calling thread. Without a store the part counts as empty.
bool CEMailAttachmentPartInfo::IsEmpty() {
    if (m_row->localpath.empty())
        return true;
    const auto store = CModelServices(*this).Find<IEMailAttachmentSystemManager>(
        AccountService::EMailAttachmentSystemManager);
    return !store || !store->IsExists(m_row->localpath);
}

boost::shared_ptr<CEMailAttachmentPartInfo> CEMailAttachmentPartInfo::Clone() const {
    return MakeOverCopy<CEMailAttachmentPartInfo>(*m_row);
}

boost::shared_ptr<CEMailMeetingPartInfo>
CEMailMeetingPartInfo::CreateNew(const row_t& row, const boost::shared_ptr<CEMailInfo>& mail) {
    return boost::make_shared<CEMailMeetingPartInfo>(row, mail);
}

std::string CEMailMeetingPartInfo::GetMeetingId() const {
    return m_row->meetingid;
}

// Keeps the type of the copy. The inherited Clone would make a plain attachment, whose IsEmpty
// asks the store and not the meeting id.
boost::shared_ptr<CEMailAttachmentPartInfo> CEMailMeetingPartInfo::Clone() const {
    return MakeOverCopy<CEMailMeetingPartInfo>(*m_row);
}

boost::shared_ptr<CEMailCloudPartInfo>
CEMailCloudPartInfo::CreateNew(const row_t& row, const boost::shared_ptr<CEMailInfo>& mail) {
    return boost::make_shared<CEMailCloudPartInfo>(row, mail);
}

boost::shared_ptr<CEMailAttachmentPartInfo> CEMailCloudPartInfo::Clone() const {
    return MakeOverCopy<CEMailCloudPartInfo>(*m_row);
}

boost::shared_ptr<CEMailTextPartInfo>
CEMailTextPartInfo::CreateByRaw(const row_t& row, const boost::shared_ptr<CEMailInfo>& mail) {
    return boost::make_shared<CEMailTextPartInfo>(row, mail);
}

// The database gives text rows no context.
CEMailTextPartInfo::CEMailTextPartInfo(const row_t& row, const boost::shared_ptr<CEMailInfo>& mail)
    : CEMailPartBaseT(row)
    , CBaseContextObject(mail ? mail->GetContext() : row->GetContext())
    , m_mail(mail) {}

const std::string& CEMailTextPartInfo::GetText() const {
    return m_row->m_text;
}

bool CEMailTextPartInfo::IsHtmlPart() const {
    return MimeUtils::IsHtml(m_row->m_mimeType);
}

// If the mail is gone by now, the new object has none either and takes its context from the row.
boost::shared_ptr<CEMailTextPartInfo> CEMailTextPartInfo::Clone() const {
    return CreateByRaw(m_row, GetEMail());
}

} // namespace Varnu::PluginNS
