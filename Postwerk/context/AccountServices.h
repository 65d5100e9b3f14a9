#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <boost/make_shared.hpp>

#include <functional>
#include <map>

namespace Varnu {

// What an account is made of: the services of its map, by their numbers, and the context's own parts.
enum class AccountService {
    EMailAttachmentMonitor,
    EMailLogic,
    EMailJSDataProvider,
    EMailAttachmentSystemManager,
    EMailAttachmentManager,
    EMailActionManager,
    EMailAddressManager,
    EMailReplyManager,
    MeetingManager,
    EmailContactGroupManager,
    EMailInfoManager,
    EMailGroupManager,
    EMailFolderManager,
    EMailFolderSyncManager,
    EMailFolderLinkManager,
    EMailPartManager,
    EMailDraftManager,
    EMailPartRequestQueue,
    EMailTextRequestQueue,
    EMailSentCheckQueue,
    EMailSendLoop,
    EMailSyncToDbLoop,
    EMailFullTextSearchDatabase,
    EMailDatabaseManager,
    EMailDatabaseWriteManager,
    PathManager,
    EMailImageManager,
    EMailDatabaseListener,
    EMailReportManager,
    CalendarDatabaseManager,
    CalendarDatabaseWriteManager,
    FilterManager,
    EMailFolderMapping,
    EMailFavManager,
    DialogaManager,
    GAvatarManager,
    AttachmentDataProvider,
    EMailSystemFolderBuilder,

    EMailAccountManager,
    EMailSettingManager,
    NetworkSolution,
};

// What happens to an account. Each step runs through the services that take part in it, in a fixed order.
enum class AccountStep {
    LoadSettings,
    OpenDatabases,
    OpenWhatIsLeft, // when that has failed: the account can be looked at, and no more
    Connect,        // only with a provider's record
    Adopt,          // a new account has got its folder
    Logout,
    Disconnect,
    StopServices,
    CloseDatabases,
};

// How one service is made, and what it does in the account's steps.
struct account_service_t {
    using create_t =
        std::function<boost::shared_ptr<CBaseContextObject>(const boost::shared_ptr<CEMailContext>&)>;
    using step_t = std::function<void(CBaseContextObject&)>;

    create_t create;
    std::map<AccountStep, step_t> steps;
};

class CAccountServices {
public:
    // The services that exist. Filled before the first account; tests put their own in.
    static std::map<AccountService, account_service_t>& Table();

    // Null while the table has no such service.
    static boost::shared_ptr<CBaseContextObject> Create(AccountService id,
                                                        const boost::shared_ptr<CEMailContext>& context);
    static void Run(AccountStep step, CEMailContext& context);

    // For the table's lines.
    template <class Service>
    static boost::shared_ptr<CBaseContextObject> CreateOne(const boost::shared_ptr<CEMailContext>& context) {
        return Service::CreateOne(context);
    }
    template <class Service>
    static boost::shared_ptr<CBaseContextObject> Construct(const boost::shared_ptr<CEMailContext>& context) {
        return boost::make_shared<Service>(context);
    }
    template <class Service>
    static account_service_t::step_t Call(void (Service::*operation)()) {
        return [operation](CBaseContextObject& service) { (dynamic_cast<Service&>(service).*operation)(); };
    }
};

} // namespace Varnu
