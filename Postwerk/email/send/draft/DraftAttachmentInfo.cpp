/*
 * Wraps the stored row of one draft file, some of whose fields change their meaning with the kind
 * of file. The getters for texts return references into the bean and the setters write to that
 * same bean, so a returned reference shows later changes. The key of the mail part sits in cid for
 * attachments and in content for other files, which GetPartKey and SetPartKey hide.
 */
#include "Postwerk/email/send/draft/DraftAttachmentInfo.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "Postwerk/email/protocol/EMailCloudFormat.h"
#include "Postwerk/email/store/bean/EMailDraftBeans.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

boost::shared_ptr<CDraftAttachmentInfo> CDraftAttachmentInfo::CreateNew(const bean_t& bean) {
    // The bean is copied, so later setters leave the caller's own one alone.
    return boost::make_shared<CDraftAttachmentInfo>(boost::make_shared<bean_t>(bean));
}

int CDraftAttachmentInfo::GetRecordId() const {
    return m_bean->recordid;
}

int CDraftAttachmentInfo::GetFileType() const {
    return m_bean->fileType;
}

const std::string& CDraftAttachmentInfo::GetName() const {
    return m_bean->filename;
}

const std::string& CDraftAttachmentInfo::GetFullPath() const {
    return m_bean->fullPath;
}

void CDraftAttachmentInfo::SetFullPath(const std::wstring& path) {
    m_bean->fullPath = CCodecConvertHelper::UnicodeToUtf8(path);
}

const std::string& CDraftAttachmentInfo::GetCID() const {
    return m_bean->cid;
}

// CAttachedCopies looks copies up by this id, so after a change the file no longer finds an entry
// made under the earlier one.
void CDraftAttachmentInfo::SetCID(const std::string& cid) {
    m_bean->cid = cid;
}

const std::string& CDraftAttachmentInfo::GetPartKey() const {
    return IsAttachment() || m_bean->content.empty() ? m_bean->cid : m_bean->content;
}

void CDraftAttachmentInfo::SetPartKey(const std::string& key) {
    if (IsAttachment())
        m_bean->cid = key;
    else
        m_bean->content = key == m_bean->cid ? "" : key;
}

const std::string& CDraftAttachmentInfo::GetContent() const {
    return m_bean->content;
}

void CDraftAttachmentInfo::SetContent(const std::string& content) {
    m_bean->content = content;
}

void CDraftAttachmentInfo::SetGuid(const std::string& draftId) {
    m_bean->guid = draftId;
}

bool CDraftAttachmentInfo::IsAttachment() const {
    return m_bean->bAttachment != 0;
}

bool CDraftAttachmentInfo::IsCalendar() const {
    // Relies on the calendar types standing side by side in the enum.
    return GetFileType() >= draft_file_invitation && GetFileType() <= draft_file_meeting_cancel;
}

bool CDraftAttachmentInfo::IsAwaited() const {
    // A cloud file is awaited when its record loads but the fourth field is empty; a record that
    // fails to load counts as not awaited.
    IEMailCloudFormat::record_t record;
    return GetFileType() == draft_file_cloud && IEMailCloudFormat::Load(record, GetContent()) &&
           std::get<3>(record).empty();
}

bool CDraftAttachmentInfo::IsHandled() const {
    return !m_bean->guid.empty();
}

bool CDraftAttachmentInfo::IsEqual(const CDraftAttachmentInfo& other) const {
    if (GetFileType() != other.GetFileType())
        return false;
    if (GetFileType() == draft_file_cloud)
        return GetContent() == other.GetContent();
    // Different paths mean different files. When both paths are empty they prove nothing, so the
    // cids have to match too.
    return GetFullPath() == other.GetFullPath() && (!GetFullPath().empty() || GetCID() == other.GetCID());
}

bool CDraftAttachmentInfo::GetRawInfo(bean_t& out) const {
    out = *m_bean;
    return true;
}

} // namespace Varnu::PluginNS
