/*
 * Presents one stored mail with its header, text, parts and folder links. The row and the header
 * are there from the start; parts, links and text are read on first use and then kept.
 * CheckForRender fetches these three at once, and the const methods GetLabelsForRender and
 * HasAttachmentPart count on that, since they look only at what is already loaded. Reload drops
 * what was read and takes over a new row, while the object stays the same for its holders.
 */
#include "Postwerk/email/model/mail/EMailInfo.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/MeetingSummary.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/model/part/EMailPartManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <algorithm>
#include <boost/algorithm/string/trim.hpp>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

// The test gets the object, not the pointer, and may be a lambda or a pointer to a member. Null
// when nothing matches.
template <class List, class Test>
typename List::value_type FindFirst(const List& list, const Test& test) {
    const auto found = std::ranges::find_if(list, [&](const auto& item) { return std::invoke(test, *item); });
    return found == list.end() ? nullptr : *found;
}

template <class List>
List CloneAll(const List& list) {
    List copies;
    for (const auto& item : list)
        copies.push_back(item->Clone());
    return copies;
}

} // namespace

boost::shared_ptr<CEMailInfo> CEMailInfo::CreateNew(const boost::shared_ptr<CEMailContentBean>& row) {
    return boost::shared_ptr<CEMailInfo>(new CEMailInfo(row));
}

CEMailInfo::CEMailInfo(const boost::shared_ptr<CEMailContentBean>& row)
    : CBaseContextObject(row->GetContext()) {
    __SetRow(row);
}

// Row and header are replaced together, because a header stays bound to the row it was made with.
// Whoever holds the former header goes on reading the former row.
void CEMailInfo::__SetRow(const boost::shared_ptr<CEMailContentBean>& row) {
    m_row = row;
    m_header = boost::make_shared<CEMailHeader>(row);
}

int CEMailInfo::GetRecordId() const {
    return m_row->contentid;
}

int CEMailInfo::GetFlags() const {
    return m_row->m_flags;
}

bool CEMailInfo::IsReaded() const {
    return m_row->m_flags & kMailRead;
}

bool CEMailInfo::IsStarred() const {
    return m_row->m_flags & kMailStarred;
}

bool CEMailInfo::HasLabels() const {
    return m_row->HasLabels();
}

// The server's date, by contrast with CEMailHeader::GetDate, which gives the row's m_date.
int CEMailInfo::GetDate() const {
    return static_cast<int>(m_row->serverdate);
}

int CEMailInfo::GetCreateDate() const {
    return static_cast<int>(m_row->m_createDate);
}

std::string CEMailInfo::GetDateString(bool relative) const {
    return TimeHelper::TimeToShortStringA(m_row->serverdate, relative);
}

int CEMailInfo::GetFromAddressId() const {
    return m_row->fromaddressId;
}

// Loads the links if need be. A link whose folder can't be found counts as no match.
template <class Test>
bool CEMailInfo::__LiesIn(const Test& isMeant) {
    return std::ranges::any_of(__Links(), [&](const auto& link) {
        const auto folder = link->GetFolder();
        return folder && isMeant(*folder);
    });
}

// The row is checked first, so the links are read only when the sender's id is 0 and the unique id
// doesn't settle it.
bool CEMailInfo::IsSentByPerson() {
    return m_row->fromaddressId == 0 &&
           (m_row->uniqueId.starts_with("qzt_") ||
            __LiesIn([](const auto& folder) { return folder.GetFolderType() == folder_sent; }));
}

// Wider than IsSentByPerson: with sender id 0 it is enough that the mail lies in no inbox and in
// no folder of others. So a mail that lies only in an archive counts, and one in the inbox counts
// only if IsSentByPerson holds.
bool CEMailInfo::IsFromPerson() {
    const auto canOthersFill = [](const auto& folder) {
        return folder.GetFolderType() == folder_inbox || folder.IsOfOthers();
    };
    return IsSentByPerson() || (m_row->fromaddressId == 0 && !__LiesIn(canOthersFill));
}

int CEMailInfo::GetGroupId() const {
    return m_row->groupid;
}

std::uint64_t CEMailInfo::GetDisplayPriority() const {
    return m_row->display_priority;
}

int CEMailInfo::GetAttachmentCount() const {
    return m_row->attach_count;
}

void CEMailInfo::SetAttachmentCount(int count) {
    m_row->attach_count = count;
}

std::wstring CEMailInfo::GetSubject() const {
    const std::wstring subject = m_header->GetSubject();
    // Only the check trims; a subject with words is returned with its blanks.
    return boost::trim_copy(subject).empty() ? LangUtils::GetMText("No Subject") : subject;
}

std::string CEMailInfo::GetFromEMail() const {
    return m_header->GetFrom()->GetEMail();
}

// The sender comes first, then "To" and "Cc". "Bcc" is left out, and an address that occurs twice
// is listed twice.
std::vector<std::string> CEMailInfo::GetAddressList() const {
    std::vector<std::string> addresses;
    if (std::string from = GetFromEMail(); !from.empty())
        addresses.push_back(std::move(from));
    m_header->GetToEmailList(addresses);
    m_header->GetCcEmailList(addresses);
    return addresses;
}

// A single blank stands for a body without words; an empty summary for one that isn't downloaded.
std::string CEMailInfo::GetSummary() {
    // An invitation's summary goes before anything that the row says.
    if (const auto invitation = SummarizeInvitation(*this))
        return *invitation;
    if (m_row->m_summary == " " && HasInlinePictures())
        return CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText("No content, has inline Pictures"));
    // A mail that has no text gets the single blank, so that it isn't taken for one still to be
    // downloaded.
    return m_row->m_summary.empty() && !m_row->m_hastext ? " " : m_row->m_summary;
}

// The order matters: the row answers without a query, and GetTextPart must have run before m_text
// is used.
bool CEMailInfo::HasSummary() {
    return !m_row->m_summary.empty() || !m_row->m_hastext || (GetTextPart() && m_text->HasSummary());
}

boost::shared_ptr<CEMailGroup> CEMailInfo::GetGroup() {
    auto group = m_group.lock();
    // The group is held weakly, since it holds its mails in turn. Comparing the ids notices that
    // this mail has moved to another conversation while the former group is still alive.
    if (!group || group->GetGroupId() != GetGroupId()) // conversations get merged
        m_group = group = CModelServices(*this).Groups()->GetGroup(GetGroupId());
    return group;
}

// An unset optional means "not read yet", so a mail without parts is queried only once.
const email_part_list_t& CEMailInfo::__Parts() {
    if (!m_parts) {
        email_part_list_t parts;
        CModelServices(*this).Parts()->GetEMailPartList(GetRecordId(), parts);
        m_parts = std::move(parts);
    }
    return *m_parts;
}

// Replaces what the caller passes, whereas the two methods below append.
void CEMailInfo::GetAllPartList(email_part_list_t& out) {
    out = __Parts();
}

void CEMailInfo::GetAttachmentPartList(email_part_list_t& out) {
    std::ranges::copy_if(__Parts(), std::back_inserter(out), &CEMailAttachmentPartInfo::IsAttachmentPart);
}

void CEMailInfo::GetImagePartList(email_part_list_t& out) {
    std::ranges::copy_if(__Parts(), std::back_inserter(out), &CEMailAttachmentPartInfo::IsImagePart);
}

bool CEMailInfo::HasCalendar() {
    return std::ranges::any_of(__Parts(), &CEMailAttachmentPartInfo::IsCalendar);
}

// Null without a calendar part, and also when the part found is of another class than the meeting
// one.
boost::shared_ptr<CEMailMeetingPartInfo> CEMailInfo::GetCalendarPart() {
    return boost::dynamic_pointer_cast<CEMailMeetingPartInfo>(
        FindFirst(__Parts(), &CEMailAttachmentPartInfo::IsCalendar));
}

bool CEMailInfo::HasInlinePictures() {
    return std::ranges::any_of(__Parts(),
                               [](const auto& part) { return part->IsImagePart() && part->IsInline(); });
}

boost::shared_ptr<CEMailAttachmentPartInfo> CEMailInfo::GetEMailPartById(const std::string& partId) {
    return FindFirst(__Parts(), [&](auto& part) { return part.GetPartId() == partId; });
}

boost::shared_ptr<CEMailAttachmentPartInfo> CEMailInfo::GetEMailPartByKey(const std::string& key) {
    return FindFirst(__Parts(), [&](auto& part) { return part.GetPrimaryKey() == key; });
}

// Gives false as long as the parts aren't loaded, because a const method can't fetch them.
bool CEMailInfo::HasAttachmentPart() const {
    return m_parts && std::ranges::any_of(*m_parts, &CEMailAttachmentPartInfo::IsAttachmentPart);
}

void CEMailInfo::SetAttachmentList(const email_part_list_t& parts) {
    // Parts that were already read win over those handed in; to replace them, call ResetParts.
    if (!m_parts)
        m_parts = parts;
}

// Reads the parts again at once, unlike ResetLinks, which leaves that to the next use.
void CEMailInfo::ResetParts() {
    m_parts.reset();
    __Parts();
}

boost::shared_ptr<CEMailTextPartInfo> CEMailInfo::GetTextPart() {
    CheckText();
    return m_text;
}

void CEMailInfo::CheckText() {
    if (!IsTextLoaded())
        SetText(CModelServices(*this).Database()->GetEMailTextPart(GetRecordId()));
}

// A mail without text counts as loaded, which keeps CheckText from asking the database in vain.
bool CEMailInfo::IsTextLoaded() const {
    return !m_row->m_hastext || m_text;
}

// Does nothing if a text is there already. An invalid row leaves the mail unloaded, so the next
// CheckText asks again. Because of shared_from_this, a shared_ptr must already own the mail, so
// the constructor can't call this.
void CEMailInfo::SetText(const BeanPointerT<CEMailTextPartBean>& row) {
    if (!IsTextLoaded() && row.IsValid())
        m_text = CEMailTextPartInfo::CreateByRaw(row.GetBean(), shared_from_this());
}

const email_link_list_t& CEMailInfo::__Links() {
    if (!m_linksLoaded) {
        m_links = CModelServices(*this).Links()->GetEMailLinkList(GetRecordId());
        m_linksLoaded = true;
    }
    return m_links;
}

email_link_list_t CEMailInfo::GetLinkList() {
    return __Links();
}

void CEMailInfo::ResetLinks() {
    m_links.clear();
    m_linksLoaded = false;
}

int CEMailInfo::GetLinkListCountForFolder(int folderId) {
    return static_cast<int>(std::ranges::count(__Links(), folderId, &CEMailFolderLinkInfo::GetFolderId));
}

boost::shared_ptr<CEMailFolderLinkInfo> CEMailInfo::GetFirstLinkForFolder(int folderId) {
    return FindFirst(__Links(), [&](auto& link) { return link.GetFolderId() == folderId; });
}

void CEMailInfo::GetLabelsForRender(std::vector<std::string>& folderNames) const {
    for (const auto& link : m_links) {
        if (const auto folder = link->GetFolder())
            folderNames.push_back(folder->GetFolderName());
    }
}

// Afterwards m_parts is set, on which Clone relies.
void CEMailInfo::CheckForRender() {
    __Parts();
    __Links();
    CheckText();
}

void CEMailInfo::Reload() {
    const auto row = CModelServices(*this).Database()->GetEMailContent(GetRecordId());
    Reload(row.IsValid() ? row.GetBean() : nullptr);
}

// Without a row the former one stays, but links and text are dropped and the parts read again
// nevertheless. The text has to go, since SetText wouldn't replace it.
void CEMailInfo::Reload(const boost::shared_ptr<CEMailContentBean>& row) {
    ResetLinks();
    ResetParts();
    m_text.reset();
    if (row)
        __SetRow(row);
}

boost::shared_ptr<CEMailInfo> CEMailInfo::Clone() {
    // Must come first: it fills the parts that are dereferenced below, and the text and links to
    // be copied.
    CheckForRender();
    // The row is copied as well, so that SetAttachmentCount on one of the two doesn't change the
    // other.
    const auto copy = CreateNew(boost::make_shared<CEMailContentBean>(*m_row));
    copy->m_text = m_text ? m_text->Clone() : nullptr;
    copy->m_links = CloneAll(m_links);
    copy->m_parts = CloneAll(*m_parts);
    return copy;
}

} // namespace Varnu::PluginNS
