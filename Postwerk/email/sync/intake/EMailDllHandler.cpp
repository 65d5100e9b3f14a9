/*
 * Stores one mail record through a CEMailDllHandlerImpl. Store and Finish share one atomic step,
 * and Announce comes after it, so when that step throws, no follow-up work is started.
 */
#include "Postwerk/email/sync/intake/EMailDllHandler.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/sync/intake/EMailDllHandlerImpl.h"

namespace Varnu::PluginNS {

bool CEMailDllHandler::CreateByDllEMailInfo(const boost::shared_ptr<CEMailContext>& context, int folderId,
                                            const boost::shared_ptr<IEMailContent>& record,
                                            ZQ::ORM::BeanPointerT<EMailNS::CEMailContentBean>& out,
                                            const std::string& localId) {
    const auto services = context->AppRes();
    if (!services || !record)
        return false;
    const auto database = services->EMailDatabaseWriteManager();
    CEMailDllHandlerImpl intake(*database, folderId);
    CEMailDllHandlerImpl::mail_ptr_t mail;
    database->Atomically([&] {
        mail = intake.Store(*record, localId);
        intake.Finish();
    });
    intake.Announce();
    // `out` is assigned only for a valid mail. The result is also false when Store drops a mail
    // that is just leaving the folder.
    if (mail.IsValid())
        out = mail;
    return mail.IsValid();
}

} // namespace Varnu::PluginNS
