#include "Postwerk/app/Wiring.h"

#include "Postwerk/avatar/GAvatarManager.h"
#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "Postwerk/calendar/ui/MeetingManagerImpl.h"
#include "Postwerk/config/EMailSettingManager.h"
#include "Postwerk/context/AccountServices.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PathManager.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/address/EMailReportManager.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/folder/EMailSystemFolderBuilder.h"
#include "Postwerk/email/model/mail/EMailFavManager.h"
#include "Postwerk/email/model/mail/EMailFilterManager.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailAttachmentManager.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/model/part/EMailPartManager.h"
#include "Postwerk/email/page/data/EMailJSDataProvider.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendInfo.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/send/sent/EMailSentCheckQueue.h"
#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/email/store/listener/EMailDatabaseListener.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/sync/connection/EMailLogic.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/download/EMailAttachmentMonitor.h"
#include "Postwerk/email/sync/download/EMailPartRequestQueue.h"
#include "Postwerk/email/sync/download/EMailTextRequestQueue.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/email/ui/attachment/AttachmentDataProvider.h"
#include "Postwerk/email/ui/correspondent/DialogaManager.h"

namespace Varnu {
namespace {

using namespace PluginNS;
using Id = AccountService;
using Step = AccountStep;

template <class Service>
void Add(Id id, std::map<Step, account_service_t::step_t> steps = {}) {
    CAccountServices::Table()[id] = {CAccountServices::CreateOne<Service>, std::move(steps)};
}

// For a service without CreateOne.
template <class Service>
void AddPlain(Id id, std::map<Step, account_service_t::step_t> steps = {}) {
    CAccountServices::Table()[id] = {CAccountServices::Construct<Service>, std::move(steps)};
}

template <class Service>
account_service_t::step_t Call(void (Service::*operation)()) {
    return CAccountServices::Call(operation);
}

void AddAccount() {
    Add<CPathManager>(Id::PathManager);
    Add<IEMailAccountManager>(Id::EMailAccountManager);
    Add<CEMailNetworkSolution>(Id::NetworkSolution, {{Step::Connect, Call(&CEMailNetworkSolution::Connect)},
                                                     {Step::Logout, Call(&CEMailNetworkSolution::Logout)},
                                                     {Step::Disconnect, Call(&CEMailNetworkSolution::Stop)}});
    Add<IEMailLogic>(Id::EMailLogic, {{Step::StopServices, Call(&IEMailLogic::Stop)}});
    Add<IEMailSettingManager>(Id::EMailSettingManager,
                              {{Step::LoadSettings, Call(&IEMailSettingManager::DoInit)}});
}

void AddStores() {
    using Reader = EMailNS::IEMailDatabaseReadManager;
    Add<Reader>(Id::EMailDatabaseManager, {{Step::OpenDatabases, Call(&Reader::InitForRead)},
                                           {Step::OpenWhatIsLeft, Call(&Reader::InitAfterFailure)},
                                           {Step::CloseDatabases, Call(&Reader::Close)}});
    CAccountServices::Table()[Id::EMailDatabaseWriteManager] = {
        CAccountServices::Construct<EMailNS::CEMailDatabaseManager>,
        {{Step::CloseDatabases, Call(&Reader::Close)}}};
    Add<IEMailDatabaseListener>(Id::EMailDatabaseListener);

    using Calendar = EMailNS::ICalendarDatabaseReadManager;
    Add<Calendar>(Id::CalendarDatabaseManager, {{Step::OpenDatabases, Call(&Calendar::InitForRead)},
                                                {Step::OpenWhatIsLeft, Call(&Calendar::InitAfterFailure)},
                                                {Step::CloseDatabases, Call(&Calendar::Close)}});
    Add<Calendar>(Id::CalendarDatabaseWriteManager, {{Step::CloseDatabases, Call(&Calendar::Close)}});
}

void AddModels() {
    Add<IEMailInfoManager>(Id::EMailInfoManager);
    Add<CEMailGroupManager>(Id::EMailGroupManager);
    Add<CEMailFavManager>(Id::EMailFavManager);
    AddPlain<CMeetingManagerImpl>(Id::MeetingManager);
    AddPlain<CEMailFilterManager>(Id::FilterManager);
    Add<CEMailFolderManager>(Id::EMailFolderManager, {{Step::Connect, Call(&CEMailFolderManager::Init)}});
    Add<IEMailFolderLinkManager>(Id::EMailFolderLinkManager);
    AddPlain<CEMailFolderMapping>(Id::EMailFolderMapping);
    AddPlain<CEMailSystemFolderBuilder>(Id::EMailSystemFolderBuilder,
                                        {{Step::Connect, Call(&CEMailSystemFolderBuilder::Init)}});
    Add<CEMailPartManager>(Id::EMailPartManager);
    Add<IEMailAttachmentSystemManager>(Id::EMailAttachmentSystemManager);
    Add<IEMailAttachmentManager>(Id::EMailAttachmentManager);
    Add<IEMailAddressManager>(Id::EMailAddressManager);
    Add<IEmailContactGroupManager>(Id::EmailContactGroupManager);
    Add<CEMailReportManager>(Id::EMailReportManager);
    Add<CEMailFullTextSearchDatabase>(Id::EMailFullTextSearchDatabase,
                                      {{Step::OpenDatabases, Call(&CEMailFullTextSearchDatabase::CatchUp)},
                                       {Step::CloseDatabases, Call(&CEMailFullTextSearchDatabase::Stop)}});
}

void AddSynchronisation() {
    using Writer = IEMailSyncToDbLoopAction;
    Add<Writer>(Id::EMailSyncToDbLoop,
                {{Step::OpenDatabases, Call(&Writer::Init)}, {Step::StopServices, Call(&Writer::Stop)}});
    using Folders = CEMailFolderSyncManager;
    Add<Folders>(Id::EMailFolderSyncManager,
                 {{Step::Connect, Call(&Folders::Connect)}, {Step::StopServices, Call(&Folders::StopAll)}});
    CAccountServices::Table()[Id::EMailActionManager] = {CAccountServices::Construct<CEMailActionManager>,
                                                         {}};
}

void AddDownloads() {
    using Texts = CEMailTextRequestQueue;
    using Parts = CEMailPartRequestQueue;
    Add<Texts>(Id::EMailTextRequestQueue, {{Step::StopServices, Call(&Texts::Stop)}});
    Add<Parts>(Id::EMailPartRequestQueue, {{Step::StopServices, Call(&Parts::Stop)}});
    Add<IEMailAttachmentMonitor>(Id::EMailAttachmentMonitor);
}

void AddSending() {
    IEMailSendInfo::Factory() = CreateEMailSendInfo;
    Add<EMailNS::CEMailDraftManager>(Id::EMailDraftManager);
    Add<CEMailReplyManager>(Id::EMailReplyManager);
    Add<IEMailSendLoop>(Id::EMailSendLoop, {{Step::StopServices, Call(&IEMailSendLoop::Stop)}});
    Add<CEMailSentCheckQueue>(Id::EMailSentCheckQueue,
                              {{Step::Connect, Call(&CEMailSentCheckQueue::Resume)}});
}

void AddViews() {
    Add<IGAvatarManager>(Id::GAvatarManager, {{Step::Adopt, Call(&IGAvatarManager::AdoptAccount)}});
    Add<UI::IEMailJSDataProvider>(Id::EMailJSDataProvider);
    Add<IDialogaManager>(Id::DialogaManager);
    Add<IAttachmentDataProvider>(Id::AttachmentDataProvider);
}

} // namespace

void InstallAccountServices() {
    AddAccount();
    AddStores();
    AddModels();
    AddSynchronisation();
    AddDownloads();
    AddSending();
    AddViews();
}

} // namespace Varnu
