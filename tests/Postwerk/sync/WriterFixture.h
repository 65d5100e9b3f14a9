#pragma once

#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "platform/json11/Json.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/Postwerk/sync/Tables.h"

#include <gmock/gmock.h>

// The writer of an account without a server, which has an inbox, a Sent folder and a trash. The store must be
// consistent when a test ends.
class WriterFixture : public testing::Test {
protected:
    using Json = json11::Json;
    using Rows = Tables::Rows;

    // A mail's record. Its subject is also its Message-ID; the higher UID is the later mail.
    struct Mail {
        unsigned uid = 0;
        std::string subject = {};
        int flags = 0;
        std::vector<std::string> references = {};
        Json::object header = {}; // replaces members
        Json::object record = {};

        Json to_json() const;
    };
    static Json Address(const std::string& address, const std::string& name = {});
    static Json Part(const std::string& id, const std::string& type, Json::object header = {},
                     const Json& content = {});
    static Json Multipart(const std::string& subtype, const Json::array& children);
    static CMiniComPointerT<IDllList> ListOf(const Json::array& records);

    WriterFixture();
    ~WriterFixture() override;

    Varnu::PluginNS::IEMailSyncToDbLoopAction& Writer() const {
        return *m_account.Services().EMailSyncToDbLoop();
    }
    int AddFolderOfOthers(const std::string& name) const; // that another user of the server shares
    // Stores what the server lists: the system folders, which it marks, and these. Gives their ids by name.
    std::map<std::string, int> ListFolders(const std::vector<std::string>& names) const;
    // Each returns when all is written and announced. Store gives false when a record was refused.
    bool Store(int folderId, const std::vector<Mail>& mails);
    static void Settle();
    Rows Sql(const std::string& sql) const;
    int IdOf(const std::string& subject) const;

    StoreAccount m_account{"Me@example.org"};
    int m_inbox = 0, m_sent = 0, m_trash = 0;
};
