/*
 * Finds folder links in the database by several keys and turns each row into a shared object. The
 * getters that return links pass their rows through __Adopt, which looks up or adds the object in
 * m_links under the row's record id, so that rows found by different keys lead to the same object.
 * GetEMailLink asks that cache first and queries the database when it has no such link.
 * RemoveFromCache and UpdateIfExists keep the cached objects in step with the store.
 */
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"

#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <algorithm>
#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

using link_t = IEMailFolderLinkManager::link_t;

boost::shared_ptr<IEMailFolderLinkManager>
IEMailFolderLinkManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<IEMailFolderLinkManager>(context);
}

template <class Row>
link_t IEMailFolderLinkManager::__Adopt(const Row& row) {
    if (!row.IsValid())
        return nullptr;
    return m_links.FindOrAdd(row->recordId,
                             [&] { return CEMailFolderLinkInfo::CreateNew(GetContext(), row.GetBean()); });
}

// The result has as many entries as there are rows, in the same order: an invalid row becomes a
// null entry and isn't left out.
template <class Row>
email_link_list_t IEMailFolderLinkManager::__Adopt(const std::vector<Row>& rows) {
    email_link_list_t links;
    for (const Row& row : rows)
        links.push_back(__Adopt(row));
    return links;
}

link_t IEMailFolderLinkManager::GetEMailLink(int linkId) {
    const link_t link = m_links.Find(linkId);
    return link ? link : __Adopt(CModelServices(*this).Database()->GetEMailLink(linkId));
}

link_t IEMailFolderLinkManager::GetEMailLinkByFolderAndUID(int folderId, std::uint32_t uid) {
    return __Adopt(CModelServices(*this).Database()->QueryEMailLinkItemByFolderAndUID(folderId, uid));
}

link_t IEMailFolderLinkManager::GetEMailLinkByFolderAndEMailId(int folderId, int mailId) {
    return __Adopt(CModelServices(*this).Database()->GetEMailLinkByFolderAndEMailId(folderId, mailId));
}

link_t IEMailFolderLinkManager::GetEMailByUniqueIdAndFolder(int folderId, const std::string& uniqueId) {
    return __Adopt(CModelServices(*this).Database()->GetEMailByUniqueIdAndFolder(folderId, uniqueId));
}

email_link_list_t IEMailFolderLinkManager::GetEMailLinkList(int mailId) {
    return __Adopt(CModelServices(*this).Database()->GetEMailLinkList(mailId));
}

email_link_list_t IEMailFolderLinkManager::CheckForBatchEmail(const id_set_t& mailIds) {
    return __Adopt(CModelServices(*this).Database()->GetEMailLinkListByEmailIdList(mailIds));
}

int IEMailFolderLinkManager::GetEMailLinkCountByFolder(int folderId) {
    return CModelServices(*this).Database()->GetEMailLinkCountByFolder(folderId);
}

// The mail ids must be collected before the links are removed, as they are read from the cached
// link objects. The mails are told afterwards, and only if Remove reports success.
void IEMailFolderLinkManager::RemoveFromCache(const id_set_t& linkIds) {
    id_set_t mailIds;
    for (const link_t& link : m_links.FindAll(linkIds))
        mailIds.insert(link->GetEMailRecordId());
    if (m_links.Remove(linkIds))
        CModelServices(*this).Mails()->UpdateEMailLinkIfExists(mailIds);
}

// Links are reloaded in place, so whoever holds one sees the new numbers without asking for it
// again.
void IEMailFolderLinkManager::UpdateIfExists(const id_set_t& linkIds) {
    std::ranges::for_each(m_links.FindAll(linkIds), &CEMailFolderLinkInfo::Reload);
}

} // namespace Varnu::PluginNS
