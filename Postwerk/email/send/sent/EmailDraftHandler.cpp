/*
 * Stores a sent draft as a mail in the Sent folder by a task on the database write loop. The task
 * takes the message that the draft already holds or has one built, parses its bytes into a record,
 * and hands this over together with the draft's mail id.
 */
#include "Postwerk/email/send/sent/EmailDraftHandler.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/protocol/EMailEmlParser.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/connection/IEMailSendInfo.h"
#include "Postwerk/email/sync/intake/EMailDllHandler.h"

namespace Varnu::PluginNS {
namespace {

void StoreCopy(const boost::shared_ptr<CEMailContext>& context, const draft_ptr& draft) {
    const auto services = context->AppRes();
    // 0 stands for no folder, also when AppRes() gives null, and ends the task below.
    const int sentFolderId = services ? services->EMailFolderMapping()->GetFolderId(folder_sent) : 0;
    const auto message =
        draft->GetAssembled() ? draft->GetAssembled() : IEMailOneSolution::Of(context)->CreateSendInfo(draft);
    const auto bytes = message ? message->GetSendingData() : nullptr;
    boost::shared_ptr<IEMailContent> record;
    // Parse comes last because it dereferences bytes, which is null without a message.
    if (sentFolderId == 0 || !bytes || !CEMailEmlParser::Parse(*bytes, record))
        return;
    ZQ::ORM::BeanPointerT<EMailNS::CEMailContentBean> stored;
    CEMailDllHandler::CreateByDllEMailInfo(context, sentFolderId, record, stored, draft->GetEMailId());
}

} // namespace

bool CEmailDraftHandler::CreateByDraftInfo(const boost::shared_ptr<CEMailContext>& context,
                                           const draft_ptr& draft) {
    // The task holds both pointers by value, so they outlive the caller. The result says nothing
    // of whether the copy was stored.
    EMailNS::CEMailWriteDatabaseLoop::GetInstance()->SafePost(
        [context, draft] { StoreCopy(context, draft); });
    return true;
}

} // namespace Varnu::PluginNS
