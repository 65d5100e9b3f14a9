#pragma once

#include "platform/mailwire/Callbacks.h"
#include "platform/mailwire/account/FolderBook.h"
#include "platform/mailwire/account/FolderNames.h"
#include "platform/mailwire/account/Link.h"
#include "platform/mailwire/account/TextStock.h"
#include "platform/mailwire/account/Turns.h"
#include "platform/mailwire/send/Smtp.h"

namespace Mailwire {

// One account: its configuration, its sign-in and its four workers. The link *work* signs in first and is the
// only one that the program hears of; the others follow it. Any thread.
class Account : public SignInRules, public std::enable_shared_from_this<Account> {
public:
    static std::shared_ptr<Account> Create();
    ~Account() override;

    void SetConfig(const std::string& json);
    Config GetConfig() const;
    void SetAuthCallback(IEMailAuthCb* callback);
    void Start();
    void Stop(); // for good
    void Reconnect();
    // Tells the program when a line to this server, which has just worked, was secure by its offer alone.
    void TellIfSecure(const ServerConfig& server);

    Link& GetWork() { return *m_work; } // commands and synchronisation
    // Each of these is *work* where the server allows no further connection.
    Link& GetFetch() { return GetOwnOrWork(m_fetch); } // downloads
    Link& GetWatch() { return GetOwnOrWork(m_watch); } // new mail
    const std::shared_ptr<Worker>& GetSend() { return m_send; }
    SmtpLine& GetSmtpLine() { return m_smtpLine; } // on the thread of *send*
    FolderBook& GetFolders() { return m_folders; }
    FolderNames& GetFolderNames() { return m_folderNames; }
    TextStock& GetTexts() { return m_texts; }
    Turns& GetSyncTurns() { return m_syncTurns; } // on the thread of *work*

    // Is held by a download that may take long, while it waits or runs on *fetch*. Texts take *work* then.
    std::shared_ptr<void> BeginLongDownload() { return m_longDownloads; }
    Link& GetLinkForText() { return m_longDownloads.use_count() > 1 ? *m_work : GetFetch(); }

    bool MaySignIn(const Link& link, Terms& terms) override;
    bool OnSignIn(Link& link, int version, const Result& result) override;
    void OnDeadLine(const Link& link) override;

private:
    Account() = default;
    Link& GetOwnOrWork(const std::shared_ptr<Link>& own) { return own->IsAside() ? *m_work : *own; }
    bool OnFollowerSignIn(Link& link, int version, const Result& result);

    std::shared_ptr<Link> m_work;
    std::shared_ptr<Link> m_fetch;
    std::shared_ptr<Link> m_watch;
    const std::shared_ptr<Worker> m_send = std::make_shared<Worker>();
    SmtpLine m_smtpLine;
    FolderBook m_folders;
    FolderNames m_folderNames;
    TextStock m_texts;
    Turns m_syncTurns;
    const std::shared_ptr<void> m_longDownloads = std::make_shared<char>();

    mutable std::mutex m_mutex;
    CMiniComPointerT<IEMailAuthCb> m_callback;
    bool m_isStarted = false;
    std::string m_configText;
    Config m_config;
    int m_version = 0;         // of the configuration, 0 before the first
    int m_acceptedVersion = 0; // the one with which *work* has signed in
    int m_doubtedVersion = 0;  // the one that a follower was refused with
};

} // namespace Mailwire
