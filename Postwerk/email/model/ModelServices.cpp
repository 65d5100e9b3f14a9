/*
 * Hands out the services of one account, each under its own type. The named getters all go through
 * __Require, which throws when the service isn't there, so their callers get no null pointer but
 * must be ready for CDatabaseError, as when an account stops while work for it goes on.
 */
#include "Postwerk/email/model/ModelServices.h"

#include "OrmLib/orm/DatabaseError.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailPartManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"

namespace Varnu::PluginNS {

boost::shared_ptr<CBaseContextObject> CModelServices::__Find(AccountService id) const {
    // Without a context the answer is null, not a call through a null pointer.
    return m_context ? m_context->GetService(id) : nullptr;
}

// The body stands in this .cpp, so only code here can instantiate it; that suits the getters
// below.
template <class Service>
boost::shared_ptr<Service> CModelServices::__Require(AccountService id) const {
    auto service = Find<Service>(id);
    if (!service)
        throw ZQ::ORM::CDatabaseError("the account has stopped");
    // The caller shares ownership, so the service object lives at least as long as the returned
    // pointer is held.
    return service;
}

boost::shared_ptr<EMailNS::IEMailDatabaseReadManager> CModelServices::Database() const {
    // Type and id are chosen separately in each getter, so a new one has to name the type that
    // belongs to its id.
    return __Require<EMailNS::IEMailDatabaseReadManager>(AccountService::EMailDatabaseManager);
}

boost::shared_ptr<IEMailSyncToDbLoopAction> CModelServices::Writer() const {
    return __Require<IEMailSyncToDbLoopAction>(AccountService::EMailSyncToDbLoop);
}

boost::shared_ptr<IEMailInfoManager> CModelServices::Mails() const {
    return __Require<IEMailInfoManager>(AccountService::EMailInfoManager);
}

boost::shared_ptr<CEMailGroupManager> CModelServices::Groups() const {
    return __Require<CEMailGroupManager>(AccountService::EMailGroupManager);
}

boost::shared_ptr<CEMailFolderManager> CModelServices::Folders() const {
    return __Require<CEMailFolderManager>(AccountService::EMailFolderManager);
}

boost::shared_ptr<CEMailFolderMapping> CModelServices::FolderMapping() const {
    return __Require<CEMailFolderMapping>(AccountService::EMailFolderMapping);
}

boost::shared_ptr<IEMailFolderLinkManager> CModelServices::Links() const {
    return __Require<IEMailFolderLinkManager>(AccountService::EMailFolderLinkManager);
}

boost::shared_ptr<CEMailPartManager> CModelServices::Parts() const {
    return __Require<CEMailPartManager>(AccountService::EMailPartManager);
}

boost::shared_ptr<IEMailAddressManager> CModelServices::Addresses() const {
    return __Require<IEMailAddressManager>(AccountService::EMailAddressManager);
}

} // namespace Varnu::PluginNS
