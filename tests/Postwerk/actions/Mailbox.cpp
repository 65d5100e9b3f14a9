/*
 * Runs a mail account of the program against a test server and lists both sides in the same form,
 * so that the tests can compare them. Start or StartAgain must come first, since they set the
 * context on which the other calls rest. Do finds mails in the database and hands them to the
 * action manager, and Sync fetches a folder anew. The traffic goes through a line that can be cut,
 * delayed and repaired, while OnServer asks the server directly.
 */
#include "tests/Postwerk/actions/Mailbox.h"

#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/sync/action/ActionDelivery.h"
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/Postwerk/support/SyncedAccount.h"
#include "tests/Postwerk/sync/Tables.h"

#include <gtest/gtest.h>

#include <sstream>

using namespace Varnu;
using namespace Varnu::PluginNS;
using ZQ::Testing::WaitFor;

namespace fs = std::filesystem;

CMailbox::CMailbox(const std::string& address, int serverPort, int smtpPort)
    : m_address(address)
    , m_smtpPort(smtpPort)
    , m_line(serverPort) {}

// The line is repaired first, so that waiting work can end before the tables are checked. A
// context made by StartAgain doesn't belong to m_account and has to be deleted here.
CMailbox::~CMailbox() {
    m_line.Repair();
    StoreAccount::Settle();
    if (m_context && m_context->AppRes()) {
        Tables(GetFolder()).ExpectConsistent();
        if (!m_account || m_context != m_account->GetContext())
            ServerAccount::Delete(m_context);
    }
}

// With port 0 the client connects to the line and not to the server itself, so the test can
// disturb the connection.
void CMailbox::Start(int linePort) {
    const std::string host = "127.0.0.1:";
    m_account.emplace(EMailDomainInfo{"", host + std::to_string(linePort ? linePort : m_line.GetPort()),
                                      host + std::to_string(m_smtpPort), "", "", ""},
                      m_address);
    m_context = m_account->GetContext();
    StoreAccount::Settle();
    // The folder's id is asked for in each round, as it is 0 until the inbox has been written to
    // the database.
    ASSERT_TRUE(WaitFor([&] {
        const auto inbox = m_context->AppRes()->EMailDatabaseManager()->GetFolder(FolderId("INBOX"));
        return inbox.IsValid() && inbox->syncAll;
    }));
    StoreAccount::Settle();
}

void CMailbox::Sync(const std::string& folder) {
    const int folderId = FolderId(folder);
    bool hasEnded = false;
    // The listener is added before the sync is requested, or a quick end would be missed. An end
    // with a code other than 0 doesn't count.
    const auto listening = m_context->UINotifyManager()->onEMailInFolderSyncFinished.Add(
        [&](int id, int code) { hasEnded = hasEnded || (id == folderId && code == 0); });
    m_context->AppRes()->EMailFolderSyncManager()->RepairFolder(folderId);
    EXPECT_TRUE(WaitInAHurry([&] { return hasEnded; })) << folder;
    StoreAccount::Settle();
}

// An empty subject takes all mails of the folder. The subject is put between quotes in the query,
// so it must not contain an apostrophe.
void CMailbox::Do(const std::string& folder, const std::string& subject, const Action& action) {
    const auto services = m_context->AppRes();
    const int folderId = FolderId(folder);
    CEMailActionManager::mail_ids_t ids;
    for (const std::string& id : Tables(GetFolder())(
             "select contentid from emailContentBean_t join emailFolderLinkBean_t on "
             "emailRecordId = contentid where folderId = " +
             std::to_string(folderId) + (subject.empty() ? "" : " and m_subject = '" + subject + "'")))
        ids.emplace_back(std::stoi(id));
    EXPECT_FALSE(ids.empty()) << folder << "/" << subject;
    action(*services->EMailActionManager(), ids, folderId);
}

// Pending actions get up to two seconds to reach the server before the context stops.
void CMailbox::Quit() {
    m_context->AppRes()->ActionDelivery()->Finish(std::chrono::steady_clock::now() + std::chrono::seconds(2));
    m_context->Stop();
}

// Stop would write what a killed process can't. So the folder is copied before it and put back
// afterwards, which undoes whatever was written while stopping.
void CMailbox::KillAndLeaveTheLineCut() {
    StoreAccount::Settle();
    m_line.Cut();
    const fs::path folder = GetFolder(), kept = folder.string() + ".kept";
    fs::copy(folder, kept, fs::copy_options::recursive);
    m_context->Stop();
    fs::remove_all(folder);
    fs::rename(kept, folder);
}

void CMailbox::StartAgain() {
    StartAgain(m_context->GetFolder());
}

void CMailbox::StartAgain(const std::string& accountFolder) {
    LoadMailLayer();
    m_context = G::ContextManager()->CreateOne(accountFolder);
    StoreAccount::Settle();
}

fs::path CMailbox::GetFolder() const {
    return CGlobalPathManager::GetAppFolderFile(m_context->GetFolder());
}

// Gives 0 for a name the database doesn't have.
int CMailbox::FolderId(const std::string& name) const {
    const auto ids =
        Tables(GetFolder())("select recordid from emailFolderBean_t where m_folderName = '" + name + "'");
    return ids.empty() ? 0 : std::stoi(ids[0]);
}

// One row for each place of a mail: in INBOX and Work it gives two. The marks come in fixed order,
// as in "Work/mail read starred".
mailbox_t CMailbox::InStore() const {
    const auto rows = Tables(GetFolder())(
        "select m_folderName || '/' || m_subject || iif(m_readed, ' read', '') || iif(m_starred, ' starred', "
        "'') from emailFolderBean_t f join emailFolderLinkBean_t on folderId = f.recordid "
        "join emailContentBean_t on contentid = emailRecordId");
    return {rows.begin(), rows.end()};
}

// The password is kept because WaitInAHurry hands it over again in each round.
void CMailbox::SetPassword(const std::string& password) {
    m_password = password;
    IEMailNetworkManager::Of(m_context)->ChangeAuthInfo(m_address, password);
}

// The listing alone could match before the client has sent everything, so nothing may be pending
// in the same round.
bool CMailbox::BecomesOnServer(const mailbox_t& expected) const {
    return WaitInAHurry([&] { return CountPending() == 0 && OnServer() == expected; });
}

bool CMailbox::BecomesInStore(const mailbox_t& expected) const {
    return WaitInAHurry([&] { return InStore() == expected; });
}

// A server that has hung up often is otherwise left in peace for up to a minute.
bool CMailbox::WaitInAHurry(const std::function<bool()>& condition) const {
    const auto network = IEMailNetworkManager::Of(m_context);
    return WaitFor(
        [&] {
            network->ChangeAuthInfo(m_address, m_password); // the same: it signs in without the pause
            return condition();
        },
        60'000);
}

// A mark of 0 is a pending change too, namely to take it off. Only a negative one means that there
// is nothing to tell.
int CMailbox::CountPending() const {
    return std::stoi(Tables(GetFolder())("select count(*) from pendingActionBean_t where targetId <> 0 or "
                                         "read >= 0 or starred >= 0")[0]);
}

CDovecotMailbox::CDovecotMailbox() : CMailbox(kAddress, m_imap.GetPort()) {
    m_imap.Admin({"mailbox", "create", "-u", kAddress, "Trash", "Junk", "Archive", "Work"});
}

void CDovecotMailbox::Save(const std::string& folder, const std::string& subject, const std::string& flags) {
    Save(folder, subject, flags, SimpleMail(subject));
}

// The flags are set by a search for the subject, so other mails in the folder that match it get
// them too.
void CDovecotMailbox::Save(const std::string& folder, const std::string& subject, const std::string& flags,
                           const std::string& mail) {
    m_imap.Save(kAddress, folder, mail);
    if (!flags.empty())
        m_imap.Admin({"flags", "add", "-u", kAddress, flags, "mailbox", folder, "subject", subject});
}

mailbox_t CDovecotMailbox::OnServer() const {
    mailbox_t mails;
    std::istringstream lines(
        m_imap.Admin({"-f", "tab", "fetch", "-u", kAddress, "mailbox hdr.subject flags", "all"}));
    std::string line;
    // The first line holds the column names.
    std::getline(lines, line);
    while (std::getline(lines, line)) {
        // For "INBOX", "bill" and the flags, the tabs are at 5 and 10: the subject starts at 6 and
        // has 10 - 5 - 1 = 4 letters. Flags are looked for from 10 on, so a subject can't pass for
        // one.
        const auto folderEnd = line.find('\t'), subjectEnd = line.find('\t', folderEnd + 1);
        const auto has = [&](const char* flag) { return line.find(flag, subjectEnd) != line.npos; };
        mails.insert(line.substr(0, folderEnd) + "/" +
                     line.substr(folderEnd + 1, subjectEnd - folderEnd - 1) + (has("\\Seen") ? " read" : "") +
                     (has("\\Flagged") ? " starred" : ""));
    }
    return mails;
}

// The provider's base is initialised first, as its ports are needed to build the mailbox.
CProviderMailbox::CProviderMailbox(const std::string& arguments)
    : provider_t(arguments)
    , CMailbox("sam@example.org", m_provider.GetPort(), std::stoi(m_provider.Ask("account.smtp"))) {}

mailbox_t CProviderMailbox::OnServer() const {
    std::istringstream lines(m_provider.Ask("listing(account)"));
    mailbox_t mails;
    for (std::string line; std::getline(lines, line);)
        mails.insert(line);
    return mails;
}
