#pragma once

#include "platform/mailwire/Callbacks.h"
#include "platform/mailwire/account/Worker.h"
#include "tests/mailwire/client/MailClient.h"

#include <future>
#include <map>
#include <set>

// A folder as the program's store keeps it. One thread does all writes in the order of their posting; a batch
// removes each local mail within its window that it lacks.
class FolderStore : public std::enable_shared_from_this<FolderStore> {
public:
    struct Mail {
        int flags = 0;
        std::string subject;
        bool operator==(const Mail&) const = default;
    };
    using Mails = std::map<unsigned, Mail>;

    struct Options {
        bool isSynced = false; // the whole folder was here before, so one batch is enough
        bool asksFlags = true;
        int unansweredBatches = 0; // the writer gives up on the first ones
        std::shared_future<void> answersAfter{};
    };

    static std::shared_ptr<FolderStore> Create() { return std::shared_ptr<FolderStore>(new FolderStore); }
    ~FolderStore();

    CMiniComPointerT<IFolderSyncPolicy> MakePolicy(const Options& options);
    CMiniComPointerT<IFolderSyncPolicy> MakePolicy() { return MakePolicy(Options()); }

    // Starts a synchronisation of a whole folder, which lasts as long as the result.
    CMiniComPointerT<IEMailFolderSync> Start(MailClient& client, const char* folder = "INBOX");

    Mails GetMails() const;
    void SetMails(Mails mails);
    // Waits for the end of one more synchronisation than the last call saw.
    bool WaitForFinish();
    bool HasFinished() const;
    std::vector<Outcome> GetErrors() const;
    std::vector<std::vector<unsigned>> GetBatches() const;
    int GetRemovedCount() const;

private:
    class Policy;

    FolderStore() = default;
    void Filter(unsigned first, unsigned end, const std::vector<unsigned>& uids,
                IFolderSyncResponse* response, bool asksFlags);
    void StoreMails(IDllJsonData* mails);
    void StoreFlags(IDllJsonData* flags);

    const std::shared_ptr<Mailwire::Worker> m_writer = std::make_shared<Mailwire::Worker>();
    mutable std::mutex m_mutex;
    std::condition_variable m_changed;
    Mails m_mails;
    int m_uidValidity = 0;
    int m_removed = 0;
    int m_finished = 0;
    int m_seenFinished = 0;
    std::vector<Outcome> m_errors;
    std::vector<std::vector<unsigned>> m_batches;
};
