#pragma once

#include "Postwerk/context/AccountServices.h"

#include <boost/enable_shared_from_this.hpp>

#include <map>
#include <mutex>

namespace Varnu {

class IEMailAttachmentManager;
class IEMailAttachmentMonitor;
class IEMailLogic;
class IAttachmentDataProvider;
class IGAvatarManager;
class CPathManager;

namespace UI {
class IEMailJSDataProvider;
}

namespace PluginNS {
class CEMailActionManager;
class CEMailFavManager;
class CEMailFilterManager;
class CEMailFolderManager;
class CEMailFolderMapping;
class CEMailFolderSyncManager;
class CEMailFullTextSearchDatabase;
class CEMailGroupManager;
class CEMailImageManager;
class CEMailPartManager;
class CEMailPartRequestQueue;
class CEMailReplyManager;
class CEMailReportManager;
class CEMailSentCheckQueue;
class CEMailSystemFolderBuilder;
class CEMailTextRequestQueue;
class CMeetingManager;
class IDialogaManager;
class IEMailAddressManager;
class IEMailAttachmentSystemManager;
class IEMailDatabaseListener;
class IEMailFolderLinkManager;
class IEMailInfoManager;
class IEMailSendLoop;
class IEMailSyncToDbLoopAction;
class IEmailContactGroupManager;

namespace EMailNS {
class CCalendarDatabaseManager;
class CEMailDatabaseManager;
class CEMailDraftManager;
class ICalendarDatabaseReadManager;
class IEMailDatabaseReadManager;
} // namespace EMailNS
} // namespace PluginNS

// One account's services. Each is made by the first who asks for it, on any thread, and lives as long as this
// map; the accessor of a service that does not exist answers null. A caller needs the service's own header.
class CApplicationResource : public CBaseContextObject,
                             public boost::enable_shared_from_this<CApplicationResource> {
public:
    using CBaseContextObject::CBaseContextObject;

    // The name of the accessor is the service's name in AccountService.
#define SERVICE(name, ...)                                                                                   \
    template <class Service = __VA_ARGS__>                                                                   \
    boost::shared_ptr<Service> name() {                                                                      \
        return boost::dynamic_pointer_cast<Service>(GetService(AccountService::name));                       \
    }
    SERVICE(EMailAttachmentMonitor, IEMailAttachmentMonitor)
    SERVICE(EMailLogic, IEMailLogic)
    SERVICE(EMailJSDataProvider, UI::IEMailJSDataProvider)
    SERVICE(EMailAttachmentSystemManager, PluginNS::IEMailAttachmentSystemManager)
    SERVICE(EMailAttachmentManager, IEMailAttachmentManager)
    SERVICE(EMailActionManager, PluginNS::CEMailActionManager)
    SERVICE(EMailAddressManager, PluginNS::IEMailAddressManager)
    SERVICE(MeetingManager, PluginNS::CMeetingManager)
    SERVICE(EmailContactGroupManager, PluginNS::IEmailContactGroupManager)
    SERVICE(EMailInfoManager, PluginNS::IEMailInfoManager)
    SERVICE(EMailGroupManager, PluginNS::CEMailGroupManager)
    SERVICE(EMailFolderManager, PluginNS::CEMailFolderManager)
    SERVICE(EMailFolderSyncManager, PluginNS::CEMailFolderSyncManager)
    SERVICE(EMailFolderLinkManager, PluginNS::IEMailFolderLinkManager)
    SERVICE(EMailPartManager, PluginNS::CEMailPartManager)
    SERVICE(EMailDraftManager, PluginNS::EMailNS::CEMailDraftManager)
    SERVICE(EMailPartRequestQueue, PluginNS::CEMailPartRequestQueue)
    SERVICE(EMailTextRequestQueue, PluginNS::CEMailTextRequestQueue)
    SERVICE(EMailSentCheckQueue, PluginNS::CEMailSentCheckQueue)
    SERVICE(EMailSendLoop, PluginNS::IEMailSendLoop)
    SERVICE(EMailSyncToDbLoop, PluginNS::IEMailSyncToDbLoopAction)
    SERVICE(EMailFullTextSearchDatabase, PluginNS::CEMailFullTextSearchDatabase)
    SERVICE(EMailDatabaseManager, PluginNS::EMailNS::IEMailDatabaseReadManager)
    SERVICE(EMailDatabaseWriteManager, PluginNS::EMailNS::CEMailDatabaseManager)
    SERVICE(PathManager, CPathManager)
    SERVICE(EMailDatabaseListener, PluginNS::IEMailDatabaseListener)
    SERVICE(EMailReportManager, PluginNS::CEMailReportManager)
    SERVICE(CalendarDatabaseManager, PluginNS::EMailNS::ICalendarDatabaseReadManager)
    SERVICE(CalendarDatabaseWriteManager, PluginNS::EMailNS::CCalendarDatabaseManager)
    SERVICE(FilterManager, PluginNS::CEMailFilterManager)
    SERVICE(EMailFolderMapping, PluginNS::CEMailFolderMapping)
    SERVICE(EMailFavManager, PluginNS::CEMailFavManager)
    SERVICE(DialogaManager, PluginNS::IDialogaManager)
    SERVICE(GAvatarManager, IGAvatarManager)
    SERVICE(AttachmentDataProvider, IAttachmentDataProvider)
    SERVICE(EMailSystemFolderBuilder, PluginNS::CEMailSystemFolderBuilder)
#undef SERVICE

    // Valid while the map lives.
    template <class Service = PluginNS::CEMailReplyManager>
    Service* EMailReplyManager() {
        return dynamic_cast<Service*>(GetService(AccountService::EMailReplyManager).get());
    }
    template <class Service = PluginNS::CEMailImageManager>
    Service* EMailImageManager() {
        return dynamic_cast<Service*>(GetService(AccountService::EMailImageManager).get());
    }

    boost::shared_ptr<CBaseContextObject> GetService(AccountService id);

    // UI thread. A database that can't be opened throws.
    void DoInit();
    void Stop();
    // Returns at once; the databases close a second later.
    void AsyncStop();
    void ContinueStop();

private:
    // Services ask for others while they are made.
    std::recursive_mutex m_mutex;
    std::map<AccountService, boost::shared_ptr<CBaseContextObject>> m_services;
};

} // namespace Varnu
