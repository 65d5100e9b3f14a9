#include "tests/Postwerk/support/StoreAccount.h"

#include <gtest/gtest.h>

TEST(Smoke, Opens) {
    StoreAccount account;
    const int inbox = account.AddFolder("INBOX", 1);
    const int mail = account.AddMail({.folderId = inbox});
    EXPECT_EQ(account.Read().QueryGroupListForFolder(inbox, 30).at(0)->m_latestEMailId, mail);
}
