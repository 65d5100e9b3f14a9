/*
 * Checks that the list of unread mail from VIP senders holds all of it, and drops a mail once it
 * is read. The mails are stored first and their senders become VIPs afterwards; then the list is
 * read, one mail is marked as read, and the list is read again and has to be one shorter.
 */
#include "Postwerk/email/ui/list/UnreadOfVips.h"

#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gtest/gtest.h>

using namespace Varnu::PluginNS;
using ZQ::Testing::WaitFor;

// So many that one VIP's come after the other's.
TEST(UnreadOfVips, AreListedWhenAllAreRead) {
    constexpr int kEach = 1500, kVip = 1;
    const std::string people[] = {"ann@example.org", "ben@example.org"};
    StoreAccount account;
    const int inbox = account.AddFolder("INBOX", folder_inbox);
    int readId = 0;
    account.Write([&](StoreAccount::Store& store) {
        EMailNS::CEMailContactGroupBean category;
        category.groupType = kVip;
        const int vips = store.CreateContactGroup(category)->recordid;
        // Ann's mails have the even numbers and Ben's the odd ones, so readId ends as the id of
        // Ben's mail number 2999, which the list is expected to have in front.
        for (int i = 0; i < 2 * kEach; ++i)
            readId = account.AddMail(store, {.folderId = inbox, .from = people[i % 2]});
        for (const std::string& person : people) {
            auto address = store.GetOrCreatePureEMailAddress(person);
            address->m_type = vips;
            address.Update();
        }
    });

    CUnreadOfVips vips([] {});
    vips.SetContext(account.Context());
    vips.Read(inbox);
    EXPECT_TRUE(WaitFor([&] { return vips.GetPlaces().size() == 2 * kEach; }));
    const std::uint64_t newest = vips.GetPlaces().front().priority;
    EXPECT_TRUE(vips.Contains(newest));

    account.Write([&](StoreAccount::Store& store) {
        auto mail = store.GetEMailContent(readId);
        mail->SetReaded(true);
        mail.Update();
    });
    vips.Read(inbox); // which may still be busy
    EXPECT_TRUE(WaitFor([&] { return vips.GetPlaces().size() == 2 * kEach - 1; }));
    EXPECT_FALSE(vips.Contains(newest));
}
