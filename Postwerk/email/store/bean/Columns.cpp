// The tables of "emails.db". Existing files depend on every name, and on the order of the columns.
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

namespace Varnu::PluginNS::EMailNS {

using namespace ZQ::ORM;

namespace {

constexpr int kAssignedKey = kPrimaryKey | kAutoIncrement;
// For rows that are worthless without the row they refer to: they are deleted with it, and follow
// a change of its key.
constexpr int kCascade = kDeleteCascade | kUpdateCascade;

// The fold runs from left to right, ((visitor & first) & second) and so on, so the order of the
// arguments is the order of the columns.
template <class... Fields>
void Show(IColumnVisitor& visitor, const Fields&... fields) {
    (visitor & ... & fields);
}

} // namespace

// The member's name becomes the column's name, so renaming a member breaks existing files.
// COLUMN(m_flags) gives OrmFieldT("m_flags", m_flags); COLUMN(m_key, kPrimaryKey, 30) passes both
// extras on. __VA_OPT__ leaves out the comma when there are none.
#define COLUMN(name, ...) OrmFieldT(#name, name __VA_OPT__(, ) __VA_ARGS__)
// The 0 stands where COLUMN passes its options: a reference has none. The key is passed as text,
// so the compiler doesn't notice when the column it names is renamed in the other bean.
#define REFERENCE(name, Bean, key, actions) OrmFieldT(#name, name, 0, Bean::GetClassName(), #key, actions)

void CEMailFolderBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(recordid, kAssignedKey), COLUMN(m_folderType), COLUMN(m_folderRawName, kIndexed),
         COLUMN(m_folderName), COLUMN(m_folderDelimiter), COLUMN(m_flags), COLUMN(m_version),
         COLUMN(m_nMsgCount), COLUMN(m_nUnSeenCount), COLUMN(m_nNextUID), COLUMN(m_validUID), COLUMN(hidden),
         COLUMN(latestTick), COLUMN(canSelected), COLUMN(syncAll), COLUMN(latestIndex), COLUMN(dbtablehash),
         COLUMN(display_priority));
}

// m_latestEMailId is a plain number, not a REFERENCE: the database doesn't correct it when that
// mail is deleted.
void CEMailGroupBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(groupid, kAssignedKey), COLUMN(m_threadId), COLUMN(m_latestEMailId),
         COLUMN(m_fromServer), COLUMN(display_priority, kIndexed), COLUMN(m_num), COLUMN(m_readed),
         COLUMN(m_starred), COLUMN(m_date));
}

// Deleting a conversation leaves its mails in place and only empties their groupid. The unique
// index refuses a second row with the same uniqueId, so a mail in several folders has one row here
// and several folder links.
void CEMailContentBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(contentid, kAssignedKey), COLUMN(m_flags), COLUMN(m_createDate), COLUMN(m_summary),
         REFERENCE(groupid, CEMailGroupBean, groupid, kDeleteSetNull | kUpdateCascade), COLUMN(localid),
         COLUMN(m_hastext), COLUMN(uniqueId, kUniqueIndex), COLUMN(attach_count), COLUMN(m_readed),
         COLUMN(m_starred), COLUMN(serverdate), COLUMN(display_priority, kIndexed));
    // The header's columns stand behind the mail's own. The part tables below do it the other way
    // round; neither order may change.
    CEMailContentHeaderBean::TableMetaInfo(visitor);
}

// No key and no table of its own: these columns become part of the mail's table. fromaddressId is
// a plain number, so the database lets a mail outlive the address row it names.
void CEMailContentHeaderBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(fromaddressId), COLUMN(m_from), COLUMN(m_messageID, kIndexed), COLUMN(m_references),
         COLUMN(m_inReplyTo), COLUMN(m_replyTo), COLUMN(m_sender), COLUMN(m_subject), COLUMN(m_date),
         COLUMN(m_cc), COLUMN(m_to), COLUMN(m_bcc));
}

// The columns with which both part tables begin. The key is not assigned by the database, so m_key
// must be set before a part is stored. Parts go when their mail goes.
void CEMailContentPartBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(m_key, kPrimaryKey, 30), COLUMN(m_mimeType), COLUMN(m_partId), COLUMN(m_len),
         COLUMN(m_fileName), COLUMN(m_encoding), COLUMN(m_charset), COLUMN(m_contentId, kIndexed),
         COLUMN(m_inline), REFERENCE(contentid, CEMailContentBean, contentid, kCascade));
}

void CEMailTextPartBean::TableMetaInfo(IColumnVisitor& visitor) {
    CEMailContentPartBean::TableMetaInfo(visitor);
    Show(visitor, COLUMN(m_text));
}

void CEMailAttachmentPartBean::TableMetaInfo(IColumnVisitor& visitor) {
    CEMailContentPartBean::TableMetaInfo(visitor);
    Show(visitor, COLUMN(localpath, kIndexed), COLUMN(beantype), COLUMN(meetingid));
}

void CEMailAccountBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(m_email, kPrimaryKey), COLUMN(m_userId), COLUMN(m_expiry), COLUMN(m_isPrimary));
}

// m_guid must be set before the insert, since the database assigns none. VisitStoredTexts names
// m_body and m_senthtml in its SQL, so a change of these names has to be made there too.
void CEMailDraftBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(m_guid, kPrimaryKey), COLUMN(m_from), COLUMN(m_subject), COLUMN(m_to), COLUMN(m_cc),
         COLUMN(m_bcc), COLUMN(m_body), COLUMN(m_state), COLUMN(m_createdate), COLUMN(m_refs), COLUMN(bReady),
         COLUMN(m_senthtml), COLUMN(m_plain), COLUMN(m_draftType), COLUMN(m_sent), COLUMN(answeredId),
         COLUMN(answeredSender));
}

// m_latestemailId and m_type are plain numbers with 0 for none. No reference keeps them right; for
// the latest mail, CEMailContentBean::__UpdateSender does so when a link is removed or moved.
void CEMailPureAddressBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(addressid, kAssignedKey), COLUMN(m_address, kIndexed), COLUMN(m_name),
         COLUMN(m_recvcount), COLUMN(m_sentcount), COLUMN(m_refcount), COLUMN(hidden), COLUMN(m_userid),
         COLUMN(m_latesttick), COLUMN(m_nickname), COLUMN(m_latestemail), COLUMN(m_latestemailId),
         COLUMN(m_unseencount), COLUMN(m_type, kIndexed), COLUMN(m_createdate));
}

// A link goes with whichever of its two ends is deleted first, the address or the mail.
void CEMailAddressLinkBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(recordid, kAssignedKey),
         REFERENCE(addressid, CEMailPureAddressBean, addressid, kCascade),
         REFERENCE(contentid, CEMailContentBean, contentid, kCascade), COLUMN(linktype));
}

void CEMailPlanBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(m_emailid, kPrimaryKey), COLUMN(m_from), COLUMN(m_to), COLUMN(m_createdate));
}

// With refid as the key, an id belongs to one conversation at most, and is forgotten together with
// it.
void CEMailRefIdBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(refid, kPrimaryKey), REFERENCE(groupid, CEMailGroupBean, groupid, kDeleteCascade));
}

// Deleting a folder takes its links along but not the mails, which don't refer to folders
// themselves. No index forbids two links of one mail to the same folder; that is why FindLink
// compares the UID as well.
void CEMailFolderLinkBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(recordId, kAssignedKey),
         REFERENCE(emailRecordId, CEMailContentBean, contentid, kDeleteCascade),
         REFERENCE(folderId, CEMailFolderBean, recordid, kDeleteCascade), COLUMN(emailUID, kIndexed));
}

// Nothing here is a REFERENCE: the database keeps an action even when the mail or a folder it
// names is deleted.
void CPendingActionBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(recordId, kAssignedKey), COLUMN(mailId, kIndexed), COLUMN(mailKey),
         COLUMN(folderId, kIndexed), COLUMN(uid), COLUMN(read), COLUMN(starred), COLUMN(targetId),
         COLUMN(isMoving), COLUMN(nextTargetId), COLUMN(since), COLUMN(mailDate));
}

// The rows go with their draft; the files that fullPath names are not touched by that.
// VisitStoredTexts reads fullPath and content by name.
void DraftAttachmentBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(recordid, kAssignedKey), COLUMN(cid, kIndexed), COLUMN(fullPath), COLUMN(filename),
         REFERENCE(guid, CEMailDraftBean, m_guid, kCascade), COLUMN(bAttachment), COLUMN(fileType),
         COLUMN(content));
}

void CEMailContactGroupBean::TableMetaInfo(IColumnVisitor& visitor) {
    Show(visitor, COLUMN(recordid, kAssignedKey), COLUMN(title), COLUMN(groupType));
}

} // namespace Varnu::PluginNS::EMailNS
