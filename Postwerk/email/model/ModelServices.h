#pragma once

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/email/model/Forward.h"

namespace Varnu::PluginNS {

// The services of an object's account. Views may hold objects for longer than their account runs: then asking
// for a service throws CDatabaseError, as reading its closed database would.
class CModelServices {
public:
    explicit CModelServices(const CBaseContextObject& object) : m_context(object.GetContext()) {}

    boost::shared_ptr<EMailNS::IEMailDatabaseReadManager> Database() const;
    boost::shared_ptr<IEMailSyncToDbLoopAction> Writer() const;
    boost::shared_ptr<IEMailInfoManager> Mails() const;
    boost::shared_ptr<CEMailGroupManager> Groups() const;
    boost::shared_ptr<CEMailFolderManager> Folders() const;
    boost::shared_ptr<CEMailFolderMapping> FolderMapping() const;
    boost::shared_ptr<IEMailFolderLinkManager> Links() const;
    boost::shared_ptr<CEMailPartManager> Parts() const;
    boost::shared_ptr<IEMailAddressManager> Addresses() const;

    // Null instead of an exception. The service may stand on a higher floor, behind an interface of this one.
    template <class Service>
    boost::shared_ptr<Service> Find(AccountService id) const {
        return boost::dynamic_pointer_cast<Service>(__Find(id));
    }

private:
    boost::shared_ptr<CBaseContextObject> __Find(AccountService id) const;
    template <class Service>
    boost::shared_ptr<Service> __Require(AccountService id) const;

    const boost::shared_ptr<CEMailContext> m_context;
};

} // namespace Varnu::PluginNS
