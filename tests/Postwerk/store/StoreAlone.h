#pragma once

#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/store/StoreClients.h"
#include "tests/Postwerk/support/StoreAccount.h"

#include <gmock/gmock.h>

using namespace Varnu;
using namespace Varnu::PluginNS;
using namespace Varnu::PluginNS::EMailNS;
using Store = StoreAccount::Store;

// Accounts that have the store and nothing above it, and whose trash is the second folder.
class StoreAlone : public testing::Test {
protected:
    static constexpr int kInbox = 1, kTrash = 2, kSent = 3, kOther = 4;

    StoreAlone();
    ~StoreAlone() override;

    // Gives them the ids above.
    static void AddFolders(const StoreAccount& account);
    // What the sqlite3 program prints, without the last line end.
    static std::string Sqlite3(const std::filesystem::path& file, const std::string& sql);

    std::vector<std::wstring> told; // to the person

private:
    const std::map<AccountService, account_service_t> m_services = CAccountServices::Table();
    boost::function<void(const std::wstring&)> m_showError;
};
