/*
 * Ties one mail to one folder, based on a stored link row. The mail and folder objects are looked
 * up through their managers when first asked for and remembered by weak pointers, so a link
 * doesn't keep them alive. Whatever changes the ids in the row must also drop these pointers, as
 * SetEMailRecordId and Reload do.
 */
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"

#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

boost::shared_ptr<CEMailFolderLinkInfo>
CEMailFolderLinkInfo::CreateNew(const boost::shared_ptr<CEMailContext>& context, const row_t& row) {
    return boost::make_shared<CEMailFolderLinkInfo>(context, row);
}

CEMailFolderLinkInfo::CEMailFolderLinkInfo(const boost::shared_ptr<CEMailContext>& context, const row_t& row)
    : CBaseContextObject(context)
    , m_row(row) {}

int CEMailFolderLinkInfo::GetRecordId() const {
    return m_row->recordId;
}

int CEMailFolderLinkInfo::GetEMailRecordId() const {
    return m_row->emailRecordId;
}

int CEMailFolderLinkInfo::GetFolderId() const {
    return m_row->folderId;
}

unsigned int CEMailFolderLinkInfo::GetUID() const {
    return m_row->GetUID();
}

void CEMailFolderLinkInfo::SetEMailRecordId(int mailId) {
    m_row->emailRecordId = mailId;
    // Without this GetEMailInfo would go on returning the mail of the former id while it is alive.
    m_mail.reset();
}

boost::shared_ptr<CEMailInfo> CEMailFolderLinkInfo::GetEMailInfo() {
    auto mail = m_mail.lock();
    // An id of 0 or below means no mail, and null is returned without asking. A lookup that finds
    // nothing is repeated at the next call.
    if (!mail && GetEMailRecordId() > 0)
        m_mail = mail = CModelServices(*this).Mails()->GetEMail(GetEMailRecordId());
    return mail;
}

boost::shared_ptr<CEMailFolder> CEMailFolderLinkInfo::GetFolder() {
    auto folder = m_folder.lock();
    if (!folder)
        m_folder = folder = CModelServices(*this).Folders()->GetFolderByRecordId(GetFolderId());
    return folder;
}

boost::shared_ptr<CEMailFolderLinkInfo> CEMailFolderLinkInfo::Clone() {
    // Copies the row itself, so changing the clone leaves this link alone. The clone looks up its
    // mail and folder anew.
    return CreateNew(GetContext(), boost::make_shared<EMailNS::CEMailFolderLinkPlainBean>(*m_row));
}

void CEMailFolderLinkInfo::Reload() {
    const auto row = CModelServices(*this).Database()->GetEMailLink(GetRecordId());
    // If the link is gone from the store, the old row and the remembered objects stay.
    if (!row.IsValid())
        return;
    m_row = row.GetBean();
    m_mail.reset();
    m_folder.reset();
}

} // namespace Varnu::PluginNS
