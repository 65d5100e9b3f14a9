#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/store/query/Queries.h"

namespace Varnu::PluginNS::EMailNS {

using Draft = CEMailDraftBean;

BeanPointerT<Draft> IEMailDatabaseReadManager::GetEmailDraft(const std::string& guid) {
    return m_database.QueryForId<Draft>(guid);
}

void IEMailDatabaseReadManager::QueryDraftList(BeanListT<Draft>& appendTo) {
    std::ranges::move(Rows<Draft>(m_database, "where bReady=1 order by m_createdate desc"),
                      std::back_inserter(appendTo));
}

BeanListT<Draft> IEMailDatabaseReadManager::QueryDraftListOfType(int type) {
    return Rows<Draft>(m_database, "where bReady=1 and m_draftType=" + std::to_string(type));
}

BeanListT<Draft> IEMailDatabaseReadManager::QuerySentDraftList() {
    return Rows<Draft>(m_database, "where bReady=0 and m_state=1 order by m_createdate");
}

int IEMailDatabaseReadManager::GetDraftCount() {
    return Count(m_database, "from emailDraftBean_t where bReady=1");
}

int IEMailDatabaseReadManager::GetSendErrorCount() {
    return Count(m_database, "from emailDraftBean_t where bReady=1 and m_state=2");
}

BeanPointerT<Draft> CEMailDatabaseManager::GetOrCreateEmailDraft(const std::string& guid) {
    if (const auto found = GetEmailDraft(guid); found.IsValid())
        return found;
    Draft draft;
    draft.m_guid = guid;
    return m_database.CopyBean(draft);
}

void CEMailDatabaseManager::CreateEmailDraft(const Draft& draft) {
    m_database.CopyBean(draft);
}

BeanListT<DraftAttachmentBean> IEMailDatabaseReadManager::GetAttachmentList(const std::string& guid) {
    return Rows<DraftAttachmentBean>(m_database, "where guid={guid} order by recordid", guid);
}

BeanPointerT<DraftAttachmentBean>
CEMailDatabaseManager::CreateDraftAttachment(const DraftAttachmentBean& attachment) {
    return m_database.CopyBean(attachment);
}

BeanPointerT<DraftAttachmentBean> CEMailDatabaseManager::GetEmailDraftAttachment(int recordId) {
    return m_database.QueryForId<DraftAttachmentBean>(recordId);
}

BeanPointerT<CEMailAccountBean> CEMailDatabaseManager::GetOrCreateAccount(const std::string& address) {
    const auto found = m_database.QueryForId<CEMailAccountBean>(address);
    return found.IsValid() ? found : m_database.CopyBean(CEMailAccountBean{.m_email = address});
}

} // namespace Varnu::PluginNS::EMailNS
