#include "Postwerk/email/sync/intake/EMailDllHandlerImpl.h"

#include "DllUIWrapper/helper/RawLogger.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/email/sync/action/ActionDelivery.h"
#include "platform/mailwire/Sender.h"

#include <boost/algorithm/string/join.hpp>
#include <boost/algorithm/string/trim.hpp>

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;

struct CEMailDllHandlerImpl::identity_t {
    unsigned uid = 0;
    unsigned date = 0;
    std::string messageId;
    std::string uniqueId; // a mail is stored once under it, however many folders hold it
    std::string threadId; // where the server has conversations of its own
    std::string marker;   // of a mail that this program has sent
    int flags = 0;
    bool isLocal = false; // it has just been sent

    unsigned long long GetDisplayPriority() const {
        return static_cast<unsigned long long>(date) << 32 | uid;
    }
};

namespace {

constexpr unsigned kLastHeaderDate = 0x7FFFFFFE;

bool IsOwnMessageId(std::string_view id) {
    static const std::string start = "qzt_", end = std::string("@") + kMailIdHost;
    return id.size() > start.size() + end.size() && id.starts_with(start) && id.ends_with(end);
}

std::string ___RemoveReturnAndBlank(std::string subject) {
    std::erase(subject, '\r');
    std::ranges::replace(subject, '\n', ' ');
    boost::trim_if(subject, [](char c) { return c == ' ' || (c >= '\t' && c <= '\r'); });
    return subject;
}

} // namespace

bool FollowServerFlags(CEMailDatabaseManager& database, CEMailContentBean& mail, int flags, int folderId) {
    const auto liesElsewhere = [&] {
        return std::ranges::any_of(mail.GetLinks(), [&](const auto& link) {
            return link->folderId != folderId && link->GetUID() != 0;
        });
    };
    if ((flags & kMailRead) && !mail.IsReaded() && liesElsewhere()) {
        const auto folder = database.GetFolder(folderId);
        if (folder.IsValid() && folder->m_folderType == folder_sent)
            flags &= ~kMailRead;
    }
    return mail.UpdateEMailFlag(flags);
}

CEMailDllHandlerImpl::CEMailDllHandlerImpl(CEMailDatabaseManager& database, int folderId)
    : m_database(database)
    , m_folderId(folderId)
    , m_isTrash(folderId != 0 && folderId == database.GetTrashFolderId())
    , m_pending(database, folderId)
    , m_addresses(database, GetOwnAddress(*database.GetContext()))
    , m_conversations(database) {}

CEMailDllHandlerImpl::mail_ptr_t CEMailDllHandlerImpl::Store(const IEMailContent& record,
                                                             const std::string& localId) {
    const auto header = record.GetHeader();
    if (!header)
        return {};
    identity_t identity = Identify(record, *header, localId);
    if (!identity.isLocal && m_pending.OnArrived(identity.uniqueId, identity.messageId, identity.uid))
        m_followUps.push_back([context = m_database.GetContext()](auto&, auto&) {
            if (const auto services = context->AppRes())
                services->ActionDelivery()->CarryOut();
        });
    if (!identity.isLocal && m_pending.IsLeaving(identity.uid))
        return {};
    identity.flags = m_pending.Keep(identity.uid, record.GetFlags());

    mail_ptr_t mail = identity.isLocal ? mail_ptr_t() : FindWaiting(identity, *header);
    if (mail.IsValid())
        AdoptServerCopy(mail, record, identity);
    else if (mail = m_database.GetEMailByUniqueId(identity.uniqueId); mail.IsValid())
        RefreshKnown(mail, identity);
    else
        return Create(record, *header, identity);
    m_hasMetKnownMail = true;
    mail->CheckBodyStruct();
    return mail;
}

CEMailDllHandlerImpl::identity_t CEMailDllHandlerImpl::Identify(const IEMailContent& record,
                                                                const IEMailHeader& header,
                                                                const std::string& localId) const {
    identity_t identity;
    identity.uid = record.GetUID();
    identity.date = record.GetInternalDate() ? record.GetInternalDate() : header.GetDate();
    identity.messageId = header.GetMessageId();
    if (identity.messageId.empty())
        identity.messageId = UUIDHelper::RandomOne();
    identity.marker = record.GetZorvanInfo();
    identity.isLocal = !localId.empty();
    const bool isMisleading = !identity.isLocal && IsMisleading(identity.marker, header);
    if (isMisleading)
        identity.marker.clear();

    if (const auto gmail = record.GetGMailInfo(); gmail && !gmail->GetMessageUniqueId().empty()) {
        identity.uniqueId = gmail->GetMessageUniqueId();
        identity.threadId = gmail->GetMessageThreadId();
    } else if (!identity.marker.empty()) {
        identity.uniqueId = identity.marker;
    } else if (identity.isLocal) {
        identity.uniqueId = localId;
    } else if (!isMisleading && IsOwnMessageId(identity.messageId)) {
        identity.uniqueId = identity.messageId;
    } else {
        identity.uniqueId = std::to_string(m_folderId) + "." + std::to_string(identity.uid);
    }
    return identity;
}

// Any sender can write a marker, and bounces carry that of the mail they answer. A server may change the
// Message-ID and a list the subject; a mail that shares neither is another. A number is some other mail's id.
bool CEMailDllHandlerImpl::IsMisleading(const std::string& marker, const IEMailHeader& header) const {
    if (marker.find_first_not_of("0123456789.") == marker.npos)
        return !marker.empty();
    const mail_ptr_t marked = m_database.GetEMailByUniqueId(marker);
    return marked.IsValid() && marked->m_messageID != header.GetMessageId() &&
           marked->m_subject != ___RemoveReturnAndBlank(header.GetSubject());
}

// A mail that was stored when it was sent, or that the person has moved here.
CEMailDllHandlerImpl::mail_ptr_t CEMailDllHandlerImpl::FindWaiting(const identity_t& identity,
                                                                   const IEMailHeader& header) const {
    mail_ptr_t mail;
    if (!identity.marker.empty())
        mail = m_database.GetLocalSameEMail(identity.marker);
    if (!mail.IsValid() && m_pending.AwaitsMail())
        mail = m_database.GetMovedEMail(m_folderId, header.GetMessageId(),
                                        ___RemoveReturnAndBlank(header.GetSubject()), identity.date);
    return mail;
}

void CEMailDllHandlerImpl::AdoptServerCopy(mail_ptr_t& mail, const IEMailContent& record,
                                           const identity_t& identity) {
    LOG_LINE(info) << "Find local email[" << mail->contentid << "],update the status";
    mail->serverdate = identity.date;
    mail->display_priority = identity.GetDisplayPriority();
    FollowServerFlags(m_database, *mail.GetBean(), identity.flags, m_folderId);

    if (Link(mail, identity.uid))
        mail->uniqueId = identity.uniqueId;
    CPartIntake(m_database, record.GetPart()).__UpdateLocalBodyStructure(mail->contentid);

    m_conversations.__UpdateGroupInfo(mail->groupid);
    if (!identity.threadId.empty()) {
        const int groupId = m_conversations.FindByThreadId(identity.threadId);
        if (std::exchange(mail->groupid, groupId) != groupId)
            LOG_LINE(info) << "Modfiy local sent email[" << mail->contentid << "] 's groupId";
        m_conversations.__UpdateGroupInfo(groupId);
    }
    mail.Update();
}

// Other changes of its flags come with the flags' own synchronisation.
void CEMailDllHandlerImpl::RefreshKnown(mail_ptr_t& mail, const identity_t& identity) {
    if (!identity.isLocal && !(identity.flags & kMailRead) && mail->SetReaded(false)) {
        mail.Update();
        m_conversations.__UpdateGroupInfo(mail->groupid);
    }
    Link(mail, identity.uid);
    CountForSender(mail, false);
}

CEMailDllHandlerImpl::mail_ptr_t CEMailDllHandlerImpl::Create(const IEMailContent& record,
                                                              const IEMailHeader& header,
                                                              const identity_t& identity) {
    CEMailContentBean row;
    row.display_priority = identity.GetDisplayPriority();
    row.m_createDate = TimeHelper::Now();
    row.SetFlags(identity.isLocal ? kMailRead : identity.flags);
    row.uniqueId = identity.uniqueId;
    row.serverdate = identity.date;
    const unsigned headerDate = header.GetDate();
    row.m_date = headerDate <= kLastHeaderDate ? headerDate : identity.date;
    row.m_messageID = identity.messageId;
    row.m_subject = ___RemoveReturnAndBlank(header.GetSubject());

    std::vector<std::string> references = header.GetRefAsList();
    row.m_references = boost::join(references, ";");
    references.push_back(identity.messageId);
    row.groupid = identity.threadId.empty() ? m_conversations.__FixGroupIdByRefs(references)
                                            : m_conversations.FindByThreadId(identity.threadId);

    const auto searched = boost::make_shared<FullTextContext_t>();
    const mail_addresses_t addresses(header);
    addresses.Describe(row, *searched);
    row.fromaddressId = m_addresses.GetSenderId(addresses);
    CPartIntake parts(m_database, record.GetPart());
    parts.Describe(row);

    mail_ptr_t mail = m_database.CreateEMailContent(row);
    m_conversations.Add(*mail.GetBean());
    m_addresses.__HandleAddressLink(addresses, mail->contentid);
    searched->attList = parts.__HandleBodyStructure(mail, m_followUps);
    searched->subject = row.m_subject;
    searched->display_priority = row.display_priority;
    m_followUps.push_back([id = mail->contentid, searched](auto&, auto& index) {
        index.AddItemSubject(std::to_string(id), searched);
    });

    if (m_folderId != 0)
        mail->AddLink(m_database.CreateFolderLinkItem(mail->contentid, m_folderId, identity.uid));
    CountForSender(mail, m_folderId != 0);
    return mail;
}

// True when the mail has waited here for its UID.
bool CEMailDllHandlerImpl::Link(mail_ptr_t& mail, unsigned uid) {
    auto& links = mail->GetLinks();
    const auto find = [&](unsigned wanted) {
        return std::ranges::find_if(links, [&](const auto& link) {
            return link->folderId == m_folderId && link->GetUID() == wanted;
        });
    };
    const auto waiting = find(0);
    // What was just sent has no UID, and may have come already.
    if (m_folderId == 0 || find(uid) != links.end() || (uid == 0 && mail->HasLinkTo(m_folderId)))
        return false;
    if (waiting == links.end()) {
        mail->AddLink(m_database.CreateFolderLinkItem(mail->contentid, m_folderId, uid));
        return false;
    }
    (*waiting)->emailUID = static_cast<int>(uid);
    waiting->Update();
    return true;
}

void CEMailDllHandlerImpl::CountForSender(const mail_ptr_t& mail, bool isNew) {
    if (!m_isTrash && mail->fromaddressId != 0)
        m_addresses.CountForSender(*mail.GetBean(), isNew);
}

void CEMailDllHandlerImpl::Finish() {
    m_conversations.Finish();
    m_addresses.Finish();
}

void CEMailDllHandlerImpl::Announce() {
    const auto services = m_database.GetContext()->AppRes();
    const auto writer = services ? services->EMailSyncToDbLoop() : nullptr;
    const auto index = services ? services->EMailFullTextSearchDatabase() : nullptr;
    if (!writer || !index)
        return;
    for (const follow_up_t& followUp : std::exchange(m_followUps, {}))
        followUp(*writer, *index);
}

} // namespace Varnu::PluginNS
