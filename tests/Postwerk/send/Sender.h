#pragma once

#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/email/model/folder/EMailFolderLinkManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/notify/AppActions.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/send/Drafts.h"
#include "tests/Postwerk/support/ServerAccount.h"
#include "tests/mailwire/servers/Postfix.h"
#include "tests/mailwire/servers/Proxy.h"
#include "tests/mailwire/servers/PythonMail.h"

#include <boost/algorithm/string/replace.hpp>

#include <gtest/gtest.h>

// An account that can send, and its servers.
class SenderTest : public testing::Test {
protected:
    using draft_ptr = Varnu::PluginNS::draft_ptr;

    explicit SenderTest(const Dovecot::Options& options = {}) : imap(options) {
        Varnu::CAppActions::Table().showSendError = [this](auto&, const std::wstring& text, auto&) {
            errors.push_back(text);
        };
        Varnu::CAppActions::Table().askForPassword = [this](int, auto&, bool receive) {
            askedForPassword = askedForPassword || !receive;
        };
    }
    ~SenderTest() override {
        Varnu::CAppActions::Table() = m_actions;
        Varnu::TimeHelper::SetNow(0);
    }

    void SignIn() { SignIn(RecordFor(imap, &smtp)); }
    void SignIn(const Varnu::PluginNS::EMailDomainInfo& servers) {
        account.emplace(servers, me);
        ASSERT_TRUE(ZQ::Testing::WaitFor([&] { return SentFolderId() != 0; }));
    }
    // The server's replies pass through `change`, without TLS.
    void SignInThrough(const Proxy::Change& change, const Proxy::Change& changeCommand = nullptr) {
        m_proxy.emplace(
            smtp.GetPort(),
            [change](std::string& reply) {
                boost::replace_first(reply, "250-STARTTLS\r\n", "");
                change(reply);
            },
            changeCommand);
        auto servers = RecordFor(imap, &smtp);
        servers.smtpAddress = "127.0.0.1:" + std::to_string(m_proxy->GetPort());
        servers.smtpFeature = "";
        SignIn(servers);
    }
    Varnu::CApplicationResource& Services() { return *(*account)->AppRes(); }
    int SentFolderId() { return Services().EMailFolderMapping()->GetFolderId(Varnu::PluginNS::folder_sent); }

    draft_ptr Write(const std::vector<std::string>& to, const std::string& subject) {
        return Drafts::Make(account->GetContext(), "Ann Müller<" + me + ">", to, subject);
    }
    void Start(const draft_ptr& draft) {
        Services().EMailDraftManager()->SyncDraft(draft);
        Services().EMailSendLoop()->SendEMail(draft);
    }
    // Gives the draft as it is stored then.
    draft_ptr Finish(const draft_ptr& draft) {
        EXPECT_TRUE(ZQ::Testing::WaitFor(
            [&] { return !Services().EMailSendLoop()->IsSending(draft->GetEMailId()); }));
        return Services().EMailDraftManager()->GetExists(draft->GetEMailId());
    }

    int Count(const std::string& user, const std::string& folder = "INBOX") {
        return int(std::ranges::count(imap.Admin({"search", "-u", user, "mailbox", folder, "all"}), '\n'));
    }
    std::string WaitForMail(const std::string& user, const std::string& folder = "INBOX") {
        EXPECT_TRUE(ZQ::Testing::WaitFor([&] { return Count(user, folder) > 0; })) << user;
        const std::string printed = imap.Admin({"fetch", "-u", user, "text", "mailbox", folder, "1"});
        return printed.substr(printed.find('\n') + 1);
    }
    // Whether the Sent folder is known to hold the server's own copy.
    bool IsOnServer(const draft_ptr& draft) {
        return Services().EMailFolderLinkManager()->GetEMailByUniqueIdAndFolder(
                   SentFolderId(), draft->GetEMailId()) != nullptr;
    }
    static bool PassTimeUntil(const std::function<bool()>& condition, int seconds = 1) {
        return ZQ::Testing::WaitFor([&] {
            Varnu::TimeHelper::SetNow(Varnu::TimeHelper::Now() + seconds);
            return condition();
        });
    }

    const std::string me = "ann@example.org";
    Dovecot imap;
    Postfix smtp{imap};
    std::vector<std::wstring> errors; // that the person was told of
    bool askedForPassword = false;
    std::optional<ServerAccount> account;

private:
    const Varnu::app_actions_t m_actions = Varnu::CAppActions::Table();
    std::optional<Proxy> m_proxy;
};
