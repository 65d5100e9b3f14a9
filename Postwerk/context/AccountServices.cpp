#include "Postwerk/context/AccountServices.h"

#include "Postwerk/context/EMailContext.h"

#include <vector>

namespace Varnu {

using Id = AccountService;

std::map<Id, account_service_t>& CAccountServices::Table() {
    static std::map<Id, account_service_t> table;
    return table;
}

namespace {

const std::map<AccountStep, std::vector<Id>> order{
    {AccountStep::LoadSettings, {Id::EMailSettingManager}},
    {AccountStep::OpenDatabases,
     {Id::EMailSyncToDbLoop, Id::EMailDatabaseManager, Id::CalendarDatabaseManager,
      Id::EMailFullTextSearchDatabase}},
    {AccountStep::OpenWhatIsLeft, {Id::EMailDatabaseManager, Id::CalendarDatabaseManager}},
    {AccountStep::Connect,
     {Id::EMailSystemFolderBuilder, Id::NetworkSolution, Id::EMailFolderManager, Id::EMailFolderSyncManager,
      Id::EMailSentCheckQueue}},
    {AccountStep::Adopt, {Id::GAvatarManager}},
    {AccountStep::Logout, {Id::NetworkSolution}},
    {AccountStep::Disconnect, {Id::NetworkSolution}},
    {AccountStep::StopServices,
     {Id::EMailSyncToDbLoop, Id::EMailFolderSyncManager, Id::EMailTextRequestQueue, Id::EMailPartRequestQueue,
      Id::EMailLogic, Id::EMailSendLoop}},
    {AccountStep::CloseDatabases,
     {Id::EMailFullTextSearchDatabase, Id::EMailDatabaseWriteManager, Id::CalendarDatabaseWriteManager,
      Id::EMailDatabaseManager, Id::CalendarDatabaseManager}},
};

} // namespace

boost::shared_ptr<CBaseContextObject>
CAccountServices::Create(Id id, const boost::shared_ptr<CEMailContext>& context) {
    const auto line = Table().find(id);
    return line == Table().end() ? nullptr : line->second.create(context);
}

void CAccountServices::Run(AccountStep step, CEMailContext& context) {
    for (const Id id : order.at(step)) {
        const auto service = context.GetService(id);
        if (!service)
            continue;
        const auto& steps = Table().at(id).steps;
        if (const auto found = steps.find(step); found != steps.end())
            found->second(*service);
    }
}

} // namespace Varnu
