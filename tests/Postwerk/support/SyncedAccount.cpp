/*
 * Signs a test account in at a Dovecot and gives tests two comparable views of a folder: what the
 * store holds and what the server holds, both as flag words by UID. Changes from outside go
 * through the server's admin command, while ListFolders and Sync make the account catch up. Those
 * two subscribe first, then ask, then wait for the signal, and end with Settle so that writes and
 * UI news are through.
 */
#include "tests/Postwerk/support/SyncedAccount.h"

#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gtest/gtest.h>

#include <set>
#include <sstream>

using namespace Varnu;
using ZQ::Testing::WaitFor;

namespace {

// Called from the initialiser of m_address, which is declared before m_account, so folders and
// mails are on the server before the account signs in. It returns the address only to fit there.
const std::string& Prepare(const Dovecot& imap, const std::string& address,
                           const std::vector<std::string>& mails) {
    imap.Admin({"mailbox", "create", "-u", address, "Trash", "Junk"});
    for (const std::string& mail : mails)
        imap.Save(address, "INBOX", mail);
    return address;
}

} // namespace

std::string SimpleMail(const std::string& subject, const std::string& text, const std::string& moreHeaders) {
    return "From: Ann <ann@example.org>\r\nTo: Bob <bob@example.org>\r\nSubject: " + subject +
           "\r\nDate: Sat, 26 Dec 2026 10:00:00 +0000\r\nMessage-ID: <" + subject + "@example.org>\r\n" +
           moreHeaders + "MIME-Version: 1.0\r\nContent-Type: text/plain; charset=utf-8\r\n\r\n" + text +
           "\r\n";
}

SyncedAccount::Flags FlagsOnServer(const Dovecot& imap, const std::string& user, const std::string& folder) {
    SyncedAccount::Flags flags;
    std::istringstream lines(imap.Admin({"-f", "tab", "fetch", "-u", user, "uid flags", "mailbox", folder}));
    std::string line;
    // The first line holds the column titles.
    std::getline(lines, line);
    while (std::getline(lines, line)) {
        const auto has = [&](const char* flag) { return line.find(flag) != line.npos; };
        // stoul stops at the tab after the UID, which has to be the first column. Seen is 1,
        // answered 2 and flagged 4, so UID 7 with \Seen and \Flagged gives flags[7] = 5.
        flags[std::stoul(line)] = has("\\Seen") | has("\\Answered") << 1 | has("\\Flagged") << 2;
    }
    return flags;
}

SyncedAccount::SyncedAccount(const Dovecot& imap, const std::string& address,
                             const std::vector<std::string>& mails, const Postfix* smtp)
    : m_imap(imap)
    , m_address(Prepare(imap, address, mails))
    , m_account(imap, address, smtp) {
    StoreAccount::Settle();
    // Until the folder list is stored, FolderId gives 0 and there is no valid row; after that,
    // syncAll tells when the first synchronisation is complete.
    const auto hasInbox = [this] {
        const auto inbox = Services().EMailDatabaseManager()->GetFolder(FolderId());
        return inbox.IsValid() && inbox->syncAll;
    };
    EXPECT_TRUE(WaitFor(hasInbox, 300'000));
    StoreAccount::Settle();
}

void SyncedAccount::ListFolders() const {
    std::set<std::string> onServer;
    std::istringstream names(m_imap.Admin({"mailbox", "list", "-u", m_address}));
    for (std::string name; std::getline(names, name);)
        onServer.insert(name);
    // A list that was asked for earlier may end first.
    const auto isStored = [&] {
        // Whole sets are compared, so a folder that should have gone counts as much as one that
        // should have come.
        std::set<std::string> stored;
        for (const auto& folder : Services().EMailDatabaseManager()->GetFolderList())
            stored.insert(folder->m_folderName);
        return stored == onServer;
    };
    bool isListed = false;
    // Subscribed before the request, or a quick answer could be missed. It is declared after what
    // it captures and so destroyed first.
    const auto listening = Context()->UINotifyManager()->onEMailSystemFolderChanged.Add(
        [&] { isListed = isListed || isStored(); });
    Services().EMailFolderSyncManager()->SyncFolderList();
    EXPECT_TRUE(WaitFor([&] { return isListed; }));
    StoreAccount::Settle();
}

void SyncedAccount::Sync(const std::string& folder) const {
    const int folderId = FolderId(folder);
    ASSERT_NE(folderId, 0) << folder;
    bool hasEnded = false;
    // A run that ends with another code, or for another folder, does not count, and the wait goes
    // on.
    const auto listening = Context()->UINotifyManager()->onEMailInFolderSyncFinished.Add(
        [&](int id, int code) { hasEnded = hasEnded || (id == folderId && code == 0); });
    Services().EMailFolderSyncManager()->RepairFolder(folderId);
    EXPECT_TRUE(WaitFor([&] { return hasEnded; }, 300'000));
    StoreAccount::Settle();
}

int SyncedAccount::FolderId(const std::string& name) const {
    for (const auto& folder : Services().EMailDatabaseManager()->GetFolderList()) {
        if (folder->m_folderName == name)
            return folder->recordid;
    }
    return 0;
}

// With several mails of one subject, the first in the link list wins. Links whose mail has no row
// are passed over.
int SyncedAccount::MailId(const std::string& subject, const std::string& folder) const {
    const auto store = Services().EMailDatabaseManager();
    for (const auto& link : store->QueryEMailFolderLinkList(FolderId(folder), 0, 0)) {
        if (const auto mail = store->GetEMailContent(link->emailRecordId);
            mail.IsValid() && mail->m_subject == subject)
            return mail->contentid;
    }
    return 0;
}

SyncedAccount::Flags SyncedAccount::Stored(const std::string& folder) const {
    const auto store = Services().EMailDatabaseManager();
    Flags flags;
    for (const auto& link : store->QueryEMailFolderLinkList(FolderId(folder), 0, 0)) {
        if (const auto mail = store->GetEMailContent(link->emailRecordId); mail.IsValid()) {
            // A second link with the same UID would vanish silently in the map, so emplace's
            // result is checked.
            EXPECT_TRUE(flags.emplace(link->GetUID(), mail->m_flags).second) << "twice: " << link->GetUID();
        }
    }
    return flags;
}

SyncedAccount::Flags SyncedAccount::OnServer(const std::string& folder) const {
    return FlagsOnServer(m_imap, m_address, folder);
}

std::string SyncedAccount::Admin(std::vector<std::string> command,
                                 const std::vector<std::string>& arguments) const {
    // The user goes between the two parts: {"flags", "add"} and {"\\Seen", "mailbox", "INBOX",
    // "all"} become flags add -u <address> \Seen mailbox INBOX all.
    command.insert(command.end(), {"-u", m_address});
    command.insert(command.end(), arguments.begin(), arguments.end());
    return m_imap.Admin(command);
}
