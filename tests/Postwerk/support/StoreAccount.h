#pragma once

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/store/EMailDatabaseManager.h"

#include <filesystem>
#include <functional>

// A listed account with open stores and no server; the newest is the current one. It is deleted with this
// object.
class StoreAccount {
public:
    using Store = Varnu::PluginNS::EMailNS::CEMailDatabaseManager;

    // A mail in a folder, in a conversation of its own unless it names one. The later mail is the newer.
    struct Mail {
        int folderId = 0;
        std::string subject = "Subject";
        std::string from = "ann@example.org";
        int flags = 0; // unread
        int groupId = 0;
        std::string text = {}; // empty: not downloaded
        unsigned int date = 0;
    };

    // `prepare` may put files into the account's empty folder before it starts.
    explicit StoreAccount(const std::string& address = "me@example.org",
                          const std::function<void(const std::filesystem::path&)>& prepare = {});
    ~StoreAccount();
    StoreAccount(const StoreAccount&) = delete;
    StoreAccount& operator=(const StoreAccount&) = delete;

    const boost::shared_ptr<Varnu::CEMailContext>& Context() const { return m_context; }
    Varnu::CApplicationResource& Services() const { return *m_context->AppRes(); }
    Varnu::PluginNS::EMailNS::IEMailDatabaseReadManager& Read() const {
        return *Services().EMailDatabaseManager();
    }
    const std::filesystem::path& Folder() const { return m_folder; }

    // Runs a task on the write loop, then Settle. What it throws comes out here.
    void Write(const std::function<void(Store&)>& task) const;
    // Returns when what waits on the write loop has run, and the UI thread has heard of it.
    static void Settle();

    // Straight into the tables, without the writer. They give the new row's id.
    int AddFolder(const std::string& name, int type = 0) const;
    int AddMail(const Mail& mail);
    int AddMail(Store& store, const Mail& mail); // within Write

private:
    const std::filesystem::path m_folder;
    boost::shared_ptr<Varnu::CEMailContext> m_context;
    unsigned int m_lastUid = 0;
};
