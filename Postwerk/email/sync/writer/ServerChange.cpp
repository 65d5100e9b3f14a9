/*
 * Compares the account's IMAP host with the one noted in a private file and, when they differ, has
 * the journal deal with the change in a transaction on the write loop. The new host is noted last,
 * so after a failure the next call still sees the change and tries again. Where no host was noted
 * yet, it is only written down.
 */
#include "Postwerk/email/sync/writer/ServerChange.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/SafeFileHelper.h"
#include "Postwerk/account/EMailDomainInfo.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PathManager.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/action/ActionJournal.h"

#include <exception>

namespace Varnu::PluginNS {

void FollowChangeOfServer(const boost::shared_ptr<CApplicationResource>& services) {
    const auto servers = services->GetContext()->EMailAccountManager()->GetDomainInfo();
    if (!servers || !servers->domainId.empty()) // a provider moves its mailboxes as a whole
        return;
    const std::string& address = servers->imapAddress;
    // Case and port do not make another server: "IMAP.Host:993" becomes "imap.host". Without a
    // colon the whole address is kept.
    const std::string host = AsciiText::Lower(address.substr(0, address.rfind(':')));
    const std::string file =
        CCodecConvertHelper::UnicodeToUtf8(services->PathManager()->GetFileInPrivateFolder("mailhost.txt"));
    const std::string former = FileContentHelper::Load(file);
    if (host == former)
        return;
    std::exception_ptr failure;
    if (!former.empty())
        EMailNS::CEMailWriteDatabaseLoop::GetInstance()->Run([&] { // another account may write already
            try {
                write_task_t task(services);
                task.Commit([&] { CActionJournal(task).OnOtherServer(); });
            } catch (...) {
                // Carried out of the loop and thrown again below, which keeps the file from being
                // written.
                failure = std::current_exception();
            }
        });
    if (failure)
        std::rethrow_exception(failure);
    CSafeFileHelper::Write(file, host);
}

} // namespace Varnu::PluginNS
