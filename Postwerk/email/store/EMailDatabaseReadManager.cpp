#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include "Postwerk/calendar/store/MeetingBeans.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/store/EMailSchema.h"
#include "Postwerk/email/store/StoreClients.h"

#include <mutex>

namespace Varnu::PluginNS::EMailNS {

namespace {

constexpr int kTrashFolderType = 4;

std::mutex g_db_locker;

template <class... Beans>
void Register(CEMailDatabase& database) {
    (database.RegisterBeanClass<Beans>(), ...);
}

} // namespace

boost::shared_ptr<IEMailDatabaseReadManager>
IEMailDatabaseReadManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<IEMailDatabaseReadManager>(context);
}

IEMailDatabaseReadManager::IEMailDatabaseReadManager(const boost::shared_ptr<CEMailContext>& context)
    : CBaseContextObject(context)
    , m_database(context) {}

void IEMailDatabaseReadManager::InitForRead() {
    __Open([] {});
}

void IEMailDatabaseReadManager::InitAfterFailure() {
    __InitModule();
    m_database.OpenPrivateFileOrEmpty("emails.db", CEMailSchema::kVersion);
}

void IEMailDatabaseReadManager::Close() {
    m_database.Close();
}

void IEMailDatabaseReadManager::__Open(const std::function<void()>& then) {
    const std::lock_guard lock(g_db_locker);
    try {
        m_database.OpenPrivateFile("emails.db");
        __InitModule();
        then();
    } catch (const ZQ::ORM::CDatabaseError&) {
        m_database.OnOpeningFailed();
        m_database.Close(); // nothing may be written into tables of an unknown shape
        throw;
    }
}

void IEMailDatabaseReadManager::__InitModule() {
    Register<CEMailFolderBean, CEMailGroupBean, CEMailContentBean, CEMailTextPartBean,
             CEMailAttachmentPartBean, CEMailAccountBean, CEMailDraftBean, CEMailPureAddressBean,
             CEMailAddressLinkBean, CEMailPlanBean, CEMailRefIdBean, CEMailFolderLinkBean,
             DraftAttachmentBean, CEMailContactGroupBean, CEMailMeetingBean, CEMailMeetingResponseBean,
             CEMailMeetingRuleBean, CPendingActionBean>(m_database);
}

int IEMailDatabaseReadManager::GetTrashFolderId() {
    const auto services = GetContext()->AppRes();
    const auto types = services ? services->EMailFolderMapping<IFolderTypeMap>() : nullptr;
    return types ? types->GetFolderId(kTrashFolderType) : 0;
}

} // namespace Varnu::PluginNS::EMailNS
