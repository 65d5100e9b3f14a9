/*
 * Tells how an account's services are made and what they do as the account starts and ends. Add
 * enters a maker under a service's id, and Then appends a method of a service to a step. No
 * service is made or called here; the entries are used when an account needs them. Add overwrites
 * the whole entry of its id, so the entries are made before AddStart and AddEnd put the steps in.
 */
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
#include "Postwerk/email/sync/action/ActionDelivery.h"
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
using Mails = EMailNS::IEMailDatabaseReadManager;
using Calendar = EMailNS::ICalendarDatabaseReadManager;

template <class Service>
void Add(Id id) {
    // Asks at compile time whether Service::CreateOne takes a context. If so, the service is made
    // by that function, otherwise by its constructor. An inherited CreateOne counts as well, so a
    // class that must not be made by its base's function has to be entered directly, as in
    // AddStores.
    if constexpr (requires(boost::shared_ptr<CEMailContext> context) { Service::CreateOne(context); })
        CAccountServices::Table()[id] = {CAccountServices::CreateOne<Service>, {}};
    else
        CAccountServices::Table()[id] = {CAccountServices::Construct<Service>, {}};
}

// Service follows from the type of the method pointer, which for an inherited method names the
// class that declares it. The compiler does not check that the id belongs to such a service, so
// the two must be paired with care.
template <class Service>
void Then(Step step, Id id, void (Service::*operation)()) {
    CAccountServices::Append(step, id, CAccountServices::Call(operation));
}

// The order of the Add lines, here and in the functions below, has no effect, as each one writes
// the entry of a different id.
void AddAccount() {
    Add<CPathManager>(Id::PathManager);
    Add<IEMailAccountManager>(Id::EMailAccountManager);
    Add<CEMailNetworkSolution>(Id::NetworkSolution);
    Add<IEMailLogic>(Id::EMailLogic);
    Add<IEMailSettingManager>(Id::EMailSettingManager);
}

void AddStores() {
    Add<Mails>(Id::EMailDatabaseManager);
    // Not by the CreateOne that it inherits from the reader.
    CAccountServices::Table()[Id::EMailDatabaseWriteManager] = {
        CAccountServices::Construct<EMailNS::CEMailDatabaseManager>, {}};
    Add<IEMailDatabaseListener>(Id::EMailDatabaseListener);

    // The same type under two ids. AddStart opens the first for reading, and AddEnd closes both.
    Add<Calendar>(Id::CalendarDatabaseManager);
    Add<Calendar>(Id::CalendarDatabaseWriteManager);
}

void AddModels() {
    Add<IEMailInfoManager>(Id::EMailInfoManager);
    Add<CEMailGroupManager>(Id::EMailGroupManager);
    Add<CEMailFavManager>(Id::EMailFavManager);
    Add<CMeetingManagerImpl>(Id::MeetingManager);
    Add<CEMailFilterManager>(Id::FilterManager);
    Add<CEMailFolderManager>(Id::EMailFolderManager);
    Add<IEMailFolderLinkManager>(Id::EMailFolderLinkManager);
    Add<CEMailFolderMapping>(Id::EMailFolderMapping);
    Add<CEMailSystemFolderBuilder>(Id::EMailSystemFolderBuilder);
    Add<CEMailPartManager>(Id::EMailPartManager);
    Add<IEMailAttachmentSystemManager>(Id::EMailAttachmentSystemManager);
    Add<IEMailAttachmentManager>(Id::EMailAttachmentManager);
    Add<IEMailAddressManager>(Id::EMailAddressManager);
    Add<IEmailContactGroupManager>(Id::EmailContactGroupManager);
    Add<CEMailReportManager>(Id::EMailReportManager);
    Add<CEMailFullTextSearchDatabase>(Id::EMailFullTextSearchDatabase);
}

void AddSynchronisation() {
    Add<IEMailSyncToDbLoopAction>(Id::EMailSyncToDbLoop);
    Add<CEMailFolderSyncManager>(Id::EMailFolderSyncManager);
    Add<CEMailActionManager>(Id::EMailActionManager);
    Add<CActionDelivery>(Id::ActionDelivery);
}

void AddDownloads() {
    Add<CEMailTextRequestQueue>(Id::EMailTextRequestQueue);
    Add<CEMailPartRequestQueue>(Id::EMailPartRequestQueue);
    Add<IEMailAttachmentMonitor>(Id::EMailAttachmentMonitor);
}

void AddSending() {
    // Not a service of an account: it sets the function by which send infos are made, and belongs
    // before the first mail is sent.
    IEMailSendInfo::Factory() = CreateEMailSendInfo;
    Add<EMailNS::CEMailDraftManager>(Id::EMailDraftManager);
    Add<CEMailReplyManager>(Id::EMailReplyManager);
    Add<IEMailSendLoop>(Id::EMailSendLoop);
    Add<CEMailSentCheckQueue>(Id::EMailSentCheckQueue);
}

void AddViews() {
    Add<IGAvatarManager>(Id::GAvatarManager);
    Add<UI::IEMailJSDataProvider>(Id::EMailJSDataProvider);
    Add<IDialogaManager>(Id::DialogaManager);
    Add<IAttachmentDataProvider>(Id::AttachmentDataProvider);
}

// Within a step, the services take their turns in the order of these lines.
void AddStart() {
    Then(Step::LoadSettings, Id::EMailSettingManager, &IEMailSettingManager::DoInit);

    // The loop has its turn before the databases are opened for reading, and the full text catches
    // up when the others are done.
    Then(Step::OpenDatabases, Id::EMailSyncToDbLoop, &IEMailSyncToDbLoopAction::Init);
    Then(Step::OpenDatabases, Id::EMailDatabaseManager, &Mails::InitForRead);
    Then(Step::OpenDatabases, Id::CalendarDatabaseManager, &Calendar::InitForRead);
    Then(Step::OpenDatabases, Id::EMailFullTextSearchDatabase, &CEMailFullTextSearchDatabase::CatchUp);

    // For the two readers, InitAfterFailure takes the place of InitForRead. The loop and the full
    // text have no turn in this step.
    Then(Step::OpenWhatIsLeft, Id::EMailDatabaseManager, &Mails::InitAfterFailure);
    Then(Step::OpenWhatIsLeft, Id::CalendarDatabaseManager, &Calendar::InitAfterFailure);

    // The system folders have their turn before connecting, and the folders before their
    // synchronisation. What was left over comes last: CarryOut takes up the actions that
    // FinishActions in AppLife.cpp could not deliver in time, then the sent checks and the sending
    // resume.
    Then(Step::Connect, Id::EMailSystemFolderBuilder, &CEMailSystemFolderBuilder::Init);
    Then(Step::Connect, Id::NetworkSolution, &CEMailNetworkSolution::Connect);
    Then(Step::Connect, Id::EMailFolderManager, &CEMailFolderManager::Init);
    Then(Step::Connect, Id::EMailFolderSyncManager, &CEMailFolderSyncManager::Connect);
    Then(Step::Connect, Id::ActionDelivery, &CActionDelivery::CarryOut);
    Then(Step::Connect, Id::EMailSentCheckQueue, &CEMailSentCheckQueue::Resume);
    Then(Step::Connect, Id::EMailSendLoop, &IEMailSendLoop::Resume);

    Then(Step::Adopt, Id::GAvatarManager, &IGAvatarManager::AdoptAccount);
}

void AddEnd() {
    // Two steps for one service, so that something can happen between logging out and cutting the
    // connection.
    Then(Step::Logout, Id::NetworkSolution, &CEMailNetworkSolution::Logout);
    Then(Step::Disconnect, Id::NetworkSolution, &CEMailNetworkSolution::Stop);

    // The loops and queues stop here, in a step apart from CloseDatabases, so that they do not
    // work on a closed database. A new service with running work of its own needs a line here as
    // well.
    Then(Step::StopServices, Id::EMailSyncToDbLoop, &IEMailSyncToDbLoopAction::Stop);
    Then(Step::StopServices, Id::EMailFolderSyncManager, &CEMailFolderSyncManager::StopAll);
    Then(Step::StopServices, Id::EMailTextRequestQueue, &CEMailTextRequestQueue::Stop);
    Then(Step::StopServices, Id::EMailPartRequestQueue, &CEMailPartRequestQueue::Stop);
    Then(Step::StopServices, Id::EMailLogic, &IEMailLogic::Stop);
    Then(Step::StopServices, Id::EMailSendLoop, &IEMailSendLoop::Stop);

    // The full text stops first, then the databases under the write ids close, and those for
    // reading last.
    Then(Step::CloseDatabases, Id::EMailFullTextSearchDatabase, &CEMailFullTextSearchDatabase::Stop);
    // Mails::Close fits the writer too, as CEMailDatabaseManager derives from that type.
    Then(Step::CloseDatabases, Id::EMailDatabaseWriteManager, &Mails::Close);
    Then(Step::CloseDatabases, Id::CalendarDatabaseWriteManager, &Calendar::Close);
    Then(Step::CloseDatabases, Id::EMailDatabaseManager, &Mails::Close);
    Then(Step::CloseDatabases, Id::CalendarDatabaseManager, &Calendar::Close);
}

} // namespace

// RunApp calls this first, so the table is complete before an account can ask for a service.
void InstallAccountServices() {
    AddAccount();
    AddStores();
    AddModels();
    AddSynchronisation();
    AddDownloads();
    AddSending();
    AddViews();
    AddStart();
    AddEnd();
}

} // namespace Varnu
