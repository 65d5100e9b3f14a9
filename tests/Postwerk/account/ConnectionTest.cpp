#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "Postwerk/account/EMailDomainManager.h"
#include "Postwerk/account/oauth/GMailoAuthWrapperAction.h"
#include "Postwerk/account/oauth/TokenFile.h"
#include "Postwerk/account/ui/ChangePwdForm.h"
#include "Postwerk/account/ui/NewAccount.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/email/protocol/EMailDllFolderInfo.h"
#include "Postwerk/email/protocol/EMailErrorInfoWrapper.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/sync/EMailAllNewEMail.h"
#include "Postwerk/email/sync/connection/EMailInfoConfig.h"
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/connection/EMailOneSolution.h"
#include "Postwerk/email/sync/connection/SignInRecovery.h"
#include "Postwerk/notify/AppActions.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/account/World.h"
#include "tests/Postwerk/send/Drafts.h"
#include "tests/Postwerk/support/SyncedAccount.h"
#include "tests/mailwire/servers/Proxy.h"

#include <boost/algorithm/string/replace.hpp>
#include <future>
#include <gmock/gmock.h>
#include <thread>

using namespace Varnu;
using namespace Varnu::PluginNS;
using namespace testing;
using namespace ZQ::Testing;

namespace {

using Connection = InWorld;

template <class Value>
Value Await(std::future<Value> future) {
    if (!WaitFor([&] { return future.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }))
        throw std::runtime_error("no answer");
    return future.get();
}

// Returns once the account is signed in.
bool ListsFolders(const ServerAccount& account) {
    const auto done = std::make_shared<std::promise<bool>>();
    IEMailOneSolution::Of(account.GetContext())->AsyncListFolder([done](const mail_result_t& result) {
        done->set_value(result->IsSuccess());
    });
    return Await(done->get_future());
}

std::optional<std::string> Download(const boost::shared_ptr<CEMailContext>& context,
                                    const std::string& partId) {
    const auto done = std::make_shared<std::promise<std::optional<std::string>>>();
    IEMailOneSolution::Of(context)->DownloadText(
        {"INBOX", 1, partId, 0, "", false}, [done](int code, auto text) {
            EXPECT_EQ(code == 0, text != nullptr);
            done->set_value(text ? std::optional(*text) : std::nullopt);
        });
    return Await(done->get_future());
}

void AnswerPasswordForm(const std::wstring& password) {
    auto* const form = WaitForWindow("change_password");
    ASSERT_TRUE(WaitFor([&] { return form->FindControl("ok")->IsEnabled(); })); // the former one is refused
    form->FindControl("password_id")->SetText(password.c_str());
    Click(form->FindControl("ok"));
}

} // namespace

TEST_F(Connection, ARefusedOrStoppedDownloadIsNoEmptyPart) {
    world.imap.Save("down@example.org", "INBOX", "Subject: s\r\n\r\ntext");
    boost::shared_ptr<CEMailContext> context;
    {
        const ServerAccount account(world.imap, "down@example.org");
        context = account.GetContext();
        EXPECT_EQ(Download(context, "1"), "text");
        EXPECT_EQ(Download(context, "7"), std::nullopt);
    }
    EXPECT_EQ(Download(context, "1"), std::nullopt);
    int failures = 0;
    const auto count = [&](const mail_result_t& result) { failures += !result->IsSuccess(); };
    IEMailOneSolution::Of(context)->AsyncDeleteEMail("INBOX", {1}, count);
    IEMailOneSolution::Of(context)->AsyncSend(IEMailOneSolution::draft_ptr(), count, {});
    EXPECT_EQ(failures, 2);
}

TEST_F(Connection, ARefusedPasswordIsAskedForUntilItIsRight) {
    const ServerAccount account(RecordFor(world.imap), "pw@example.org", "old");
    auto* const form = WaitForWindow("change_password");
    EXPECT_EQ(form->FindControl("error_info")->GetText(), ServerSays(L"Authentication failed."));
    EXPECT_THAT(std::wstring(form->FindControl("caption_tex")->GetText()), HasSubstr(L"pw@example.org"));
    AnswerPasswordForm(L"");
    EXPECT_EQ(WaitForMessage(), Text("Password is empty!"));
    AnswerPasswordForm(L"old"); // the same one is tried again too
    AnswerPasswordForm(L"secret");
    EXPECT_TRUE(ListsFolders(account));
    EXPECT_FALSE(FindWindow("change_password"));
    CNewAccount stored;
    stored.Identity().LoadFromFolder("pw@example.org");
    EXPECT_EQ(stored.Identity().GetPassword(), "secret");
}

// It would be typed into the mail that is being written.
TEST_F(Connection, AfterOnePasswordTheNextOneIsTypedIntoItsOwnWindow) {
    const ServerAccount first(RecordFor(world.imap), "first@example.org", "old");
    auto* const form = WaitForWindow("change_password");
    const ServerAccount second(RecordFor(world.imap), "second@example.org", "old");
    ASSERT_TRUE(
        WaitFor([&] { return second->NetworkSolution()->GetLine().state == account_line_t::Refused; }));
    Settle();
    form->FindControl("password_id")->SetText(L"mistyped");
    Click(form->FindControl("ok"));
    const CMiniComPointerT<ZQ::UI::INativeWindow> asked(form);
    ASSERT_TRUE(WaitFor([&] {
        auto* const ok = asked->FindControl("ok");
        return ok && ok->IsEnabled();
    }));
    Type(L"secret");
    PressKey(ZQ::Types::KeyReturn);
    ASSERT_TRUE(ListsFolders(first));
    EXPECT_TRUE(WaitForWindow("change_password")->FindControl("password_id")->HasFocus());
    Type(L"sec");
    UI::IChangePwdFormAction::ShowForm(first.GetContext()->GetContextId(), L"Mistyped.", true);
    Settle();
    Type(L"ret");
    PressKey(ZQ::Types::KeyReturn);
    EXPECT_TRUE(ListsFolders(second));
}

TEST_F(Connection, APasswordThatIsRefusedInUnknownWordsIsAskedForToo) {
    const Dovecot imap{{.settings = "ssl = no"}};
    const Proxy proxy(imap.GetPort(), [](std::string& reply) {
        boost::replace_all(reply, "NO [AUTHENTICATIONFAILED] Authentication failed.",
                           "NO [EXPIRED] The password of your other account has expired.");
    });
    EMailDomainInfo servers;
    servers.imapAddress = "127.0.0.1:" + std::to_string(proxy.GetPort());
    const ServerAccount account(servers, "expired@example.org", "old");
    EXPECT_EQ(WaitForWindow("change_password")->FindControl("error_info")->GetText(),
              ServerSays(L"The password of your other account has expired."));
    AnswerPasswordForm(L"older");
    AnswerPasswordForm(L"secret");
    EXPECT_TRUE(ListsFolders(account));
}

TEST_F(Connection, AServerThatRefusesTheRightPasswordForAWhileIsSignedInToLater) {
    const Dovecot imap{{.settings = "ssl = no"}};
    std::atomic<int> refusals = 0;
    const Proxy proxy(imap.GetPort(), [&](std::string& reply) {
        if (reply.find("Logged in") != reply.npos && ++refusals <= 3)
            reply = reply.substr(0, reply.find(' ')) + " NO Internal login failure\r\n";
    });
    EMailDomainInfo servers;
    servers.imapAddress = "127.0.0.1:" + std::to_string(proxy.GetPort());
    const ServerAccount account(servers, "unwell@example.org");
    const auto isIn = [&](account_line_t::state_t state) {
        return WaitFor([&] { return account->NetworkSolution()->GetLine().state == state; });
    };
    WaitForWindow("change_password");
    EXPECT_EQ(refusals, 3);
    EXPECT_TRUE(isIn(account_line_t::Away));
    EXPECT_TRUE(isIn(account_line_t::SignedIn));
    EXPECT_TRUE(WaitFor([] { return !FindWindow("change_password"); }));
}

// At home the servers make the line secure. In a café somebody leaves out their offer, and the program has
// been started anew. The mail layer of this process knows the servers' ports from home, so there they have
// others.
TEST_F(Connection, NoPasswordGoesOutInClearAfterARestartWhereTheServersWereSecure) {
    const auto leaveOutOffer = [](std::string& reply) {
        boost::replace_all(reply, "STARTTLS ", "");
        boost::replace_all(reply, "250-STARTTLS\r\n", "");
    };
    std::atomic<bool> isHeard = false;
    const auto listen = [&](std::string& command) {
        isHeard = isHeard || command.find("LOGIN ") != command.npos || command.find("AUTH ") != command.npos;
    };
    std::atomic<int> refusals = 0;
    const Proxy imapInCafe(world.imap.GetPort(), leaveOutOffer, listen);
    const Proxy smtpInCafe(
        world.smtp.GetPort(),
        [&](std::string& reply) {
            leaveOutOffer(reply);
            ++refusals;
        },
        listen);
    const std::string me = "cafe@example.org", host = "localhost:";
    const std::string imap = host + std::to_string(world.imap.GetPort()),
                      smtp = host + std::to_string(world.smtp.GetPort());
    const auto send = [&](const boost::shared_ptr<CEMailContext>& context) {
        context->AppRes()->EMailSendLoop()->SendEMail(Drafts::Make(context, me, {"home@example.org"}, "Hi"));
    };
    const ServerAccount account({"", imap, smtp, "", "", ""}, me);
    ASSERT_TRUE(ListsFolders(account));
    send(account.GetContext());
    ASSERT_TRUE(WaitFor([&] {
        CNewAccount stored;
        stored.Identity().LoadFromFolder(me);
        return stored.Identity().GetSecureServers() == std::set{imap, smtp};
    }));
    account->Stop();
    const std::string file = DataPath(me) / "account.json";
    std::string text = FileContentHelper::Load(file);
    boost::replace_all(text, imap, host + std::to_string(imapInCafe.GetPort()));
    boost::replace_all(text, smtp, host + std::to_string(smtpInCafe.GetPort()));
    FileContentHelper::Save(file, text);

    const auto context = G::ContextManager()->CreateOne(me);
    EXPECT_TRUE(
        WaitFor([&] { return context->NetworkSolution()->GetLine().state == account_line_t::Insecure; }));
    send(context);
    EXPECT_TRUE(WaitFor([&] { return refusals > 0 && !context->AppRes()->EMailSendLoop()->IsBusy(); }));
    EXPECT_FALSE(isHeard);
}

TEST_F(Connection, APasswordFormThatWasClosedComesBackWithTheNextReceive) {
    const ServerAccount account(RecordFor(world.imap), "closed@example.org", "old");
    Click(WaitForWindow("change_password")->FindControl("cancel"));
    ASSERT_TRUE(WaitFor([] { return !FindWindow("change_password"); }));
    const auto getState = [&] { return account->NetworkSolution()->GetLine().state; };
    EXPECT_EQ(getState(), account_line_t::Refused);
    CEMailAllNewEMail::GetAllNewEMails();
    AnswerPasswordForm(L" secret\n ");
    EXPECT_TRUE(ListsFolders(account));
    EXPECT_TRUE(WaitFor([&] { return getState() == account_line_t::SignedIn; }));
}

TEST_F(Connection, ARefusedConsentIsToldAndAskedForAgainByTheNextReceive) {
    world.provider.Set("person", "revoked@example.org");
    world.provider.Set("lifetime", "-100");
    std::string token;
    IGMailoAuthWrapperAction::StartOAuth(
        "", [&](const auto& result) { token = oauth_token_t::From(*result)->token; });
    ASSERT_TRUE(WaitFor([&] { return !token.empty(); }));
    world.provider.Set("lifetime", "3600");
    world.provider.Set("generation", "revoked");
    world.provider.Set("agrees", "no");
    const int pages = world.provider.Count("pages");
    const ServerAccount account(*G::EMailDomainManager()->GetDomainInfoByDomainId("oauth2"),
                                "revoked@example.org", "refused");
    const auto isIn = [&](account_line_t::state_t state) {
        return WaitFor([&] { return account->NetworkSolution()->GetLine().state == state; });
    };
    EXPECT_TRUE(isIn(account_line_t::Refused));
    EXPECT_EQ(world.provider.Count("pages"), pages + 1);
    world.provider.Set("agrees", "yes");
    CEMailAllNewEMail::GetAllNewEMails();
    EXPECT_TRUE(isIn(account_line_t::SignedIn));
    EXPECT_EQ(world.provider.Count("pages"), pages + 2);
}

TEST_F(Connection, AConsentForAnotherAddressLeavesTheAccountVisiblySignedOut) {
    world.provider.Set("person", "second@example.org");
    const ServerAccount account(*G::EMailDomainManager()->GetDomainInfoByDomainId("oauth2"),
                                "first@example.org", "refused");
    EXPECT_TRUE(
        WaitFor([&] { return account->NetworkSolution()->GetLine().state == account_line_t::Refused; }));
}

// The sending server refuses the token: another one may do, or the person has to sign in again.
TEST_F(Connection, ARefusedTokenIsRenewedOrConsentedToOnceAndWhatWaitsGoesOut) {
    const std::string me = "letters@example.org";
    world.provider.Set("person", me);
    std::string token;
    IGMailoAuthWrapperAction::StartOAuth(
        "", [&](const auto& result) { token = oauth_token_t::From(*result)->token; });
    ASSERT_TRUE(WaitFor([&] { return !token.empty(); }));
    const app_actions_t actions = CAppActions::Table();
    const std::shared_ptr<void> restored(nullptr, [&](void*) { CAppActions::Table() = actions; });
    int errors = 0, passwords = 0;
    CAppActions::Table().showSendError = [&](const auto&...) { ++errors; };
    CAppActions::Table().askForPassword = [&](const auto&...) { ++passwords; };

    std::atomic<int> refusals = 0;
    const Proxy line(world.smtp.GetPort(), [&](std::string& reply) {
        boost::replace_first(reply, "250-STARTTLS\r\n", "");
        if (reply.starts_with("235 ") && refusals-- > 0)
            reply = "535 5.7.8 The token was revoked\r\n";
        if (reply.starts_with("250 2.1.0") && refusals > 0) // to a connection that was signed in before
            reply = "421 4.7.0 Sign in again\r\n";
    });
    auto servers = *G::EMailDomainManager()->GetDomainInfoByDomainId("oauth2");
    const ServerAccount account(servers, me, token);
    ASSERT_TRUE(ListsFolders(account));
    servers.smtpAddress = "127.0.0.1:" + std::to_string(line.GetPort());
    servers.smtpFeature = "oauth2";
    IEMailNetworkManager::Of(account.GetContext())
        ->SetConfig(me, token, boost::make_shared<EMailDomainInfo>(servers));
    const auto& loop = account->AppRes()->EMailSendLoop();
    const auto send = [&](const std::string& to) {
        loop->SendEMail(Drafts::Make(account.GetContext(), me, {to}, "Hello"));
    };
    const auto arrives = [&](const std::string& to) {
        return WaitFor([&] {
            return !world.imap.Admin({"search", "-u", to, "mailbox", "INBOX", "all"}).empty();
        });
    };
    const int pages = world.provider.Count("pages");

    refusals = 1;
    send("fresh@example.org");
    EXPECT_TRUE(arrives("fresh@example.org"));
    EXPECT_EQ(errors, 0);
    EXPECT_EQ(world.provider.Count("pages"), pages);

    refusals = 1'000;
    world.provider.Set("generation", "letters");
    world.provider.Set("agrees", "no");
    for (const char* to : {"first@example.org", "second@example.org"})
        send(to);
    EXPECT_TRUE(WaitFor([&] { return !loop->IsBusy(); }));
    loop->SendWaiting();
    send("third@example.org");
    EXPECT_TRUE(WaitFor([&] { return !loop->IsBusy(); }));
    EXPECT_EQ(world.provider.Count("pages"), pages + 1);

    refusals = 0;
    world.provider.Set("agrees", "yes");
    CEMailAllNewEMail::GetAllNewEMails();
    for (const char* to : {"first@example.org", "second@example.org", "third@example.org"})
        EXPECT_TRUE(arrives(to)) << to;
    EXPECT_EQ(world.provider.Count("pages"), pages + 2);
    EXPECT_EQ(passwords, 0);
}

// The provider of tokens is away, behind a gateway that says so.
class TokenlessAccount : public InWorld {
protected:
    TokenlessAccount() {
        auto settings = world.provider.GetSystemSettings();
        std::string& url = settings["oauthTokenUrl"];
        const auto port = url.rfind(':') + 1;
        m_gateway = std::make_unique<Proxy>(std::stoi(url.substr(port)), [this](std::string& reply) {
            ++m_replies;
            if (m_isAway) {
                reply = "HTTP/1.1 502 Bad Gateway\r\nContent-Length: 0\r\n\r\n";
                ++m_refusals;
            }
        });
        CSystemSettings::Set("oauthTokenUrl",
                             url.substr(0, port) + std::to_string(m_gateway->GetPort()) + "/token");
        world.provider.Set("person", kAddress);
        world.provider.Set("lifetime", "60"); // good for the mail server, and soon to be renewed
        std::string token;
        IGMailoAuthWrapperAction::StartOAuth(
            "", [&](const auto& result) { token = oauth_token_t::From(*result)->token; });
        EXPECT_TRUE(WaitFor([&] { return !token.empty(); }));
        CAppActions::Table().showSendError = [this](const auto&, const std::wstring& text, const auto&) {
            m_errors += text;
        };
        m_account.emplace(*G::EMailDomainManager()->GetDomainInfoByDomainId("oauth2"), kAddress, token);
        EXPECT_TRUE(ListsFolders(*m_account));
        EXPECT_TRUE(IsIn(account_line_t::SignedIn));
        m_isAway = true;
    }
    ~TokenlessAccount() override { CAppActions::Table() = m_actions; }

    account_line_t::state_t GetState() { return (*m_account)->NetworkSolution()->GetLine().state; }
    bool IsIn(account_line_t::state_t state) {
        return WaitFor([&] { return GetState() == state; });
    }
    IEMailSendLoop& Loop() { return *(*m_account)->AppRes()->EMailSendLoop(); }
    std::string Send(const std::string& to) {
        const auto draft = Drafts::Make(m_account->GetContext(), kAddress, {to}, "Hello");
        Loop().SendEMail(draft);
        return draft->GetEMailId();
    }
    bool HasGot(const std::string& to) {
        return !world.imap.Admin({"search", "-u", to, "mailbox", "INBOX", "all"}).empty();
    }

    const std::string kAddress = "tokenless@example.org";
    const app_actions_t m_actions = CAppActions::Table();
    std::atomic<bool> m_isAway = false;
    std::atomic<int> m_replies = 0, m_refusals = 0;
    std::unique_ptr<Proxy> m_gateway;
    std::wstring m_errors;
    std::optional<ServerAccount> m_account;
};

TEST_F(TokenlessAccount, IsNotSignedOutAndSendsLater) {
    Send("later@example.org");
    EXPECT_TRUE(WaitFor([&] { return !m_errors.empty(); }));
    EXPECT_THAT(m_errors, HasSubstr(Text("It lies in Drafts and goes out by itself as soon as possible.")));
    EXPECT_EQ(GetState(), account_line_t::SignedIn);
    const auto network = IEMailNetworkManager::Of(m_account->GetContext());
    network->SetConfig(kAddress, "expired", network->GetCurrentConfig()->GetOriginDomainInfo());
    EXPECT_TRUE(IsIn(account_line_t::Away));
    m_isAway = false;
    EXPECT_TRUE(WaitFor([&] { return HasGot("later@example.org"); }));
}

TEST_F(TokenlessAccount, LetsGoOfAMailAgainSoThatItCanBeTakenBack) {
    (*m_account)->NetworkSolution()->SetLine(account_line_t::Away);
    const std::string deleted = Send("deleted@example.org");
    EXPECT_TRUE(WaitFor([&] { return !Loop().IsBusy(); }));
    Loop().SendWaiting();
    EXPECT_TRUE(WaitFor([&] { return !Loop().IsSending(deleted); }));
    EMailNS::CEMailDraftManager::Of(m_account->GetContext())->Delete(deleted);

    const int refusals = m_refusals;
    const std::string inTime = Send("intime@example.org");
    EXPECT_TRUE(WaitFor([&] { return m_refusals > refusals + 1; }));
    EMailNS::CEMailDraftManager::Of(m_account->GetContext())->Delete(inTime);
    m_isAway = false;
    Send("kept@example.org");
    EXPECT_TRUE(WaitFor([&] { return HasGot("kept@example.org"); }));
    EXPECT_FALSE(HasGot("deleted@example.org"));
    EXPECT_FALSE(HasGot("intime@example.org"));
}

TEST_F(TokenlessAccount, IsSignedOutOnceTheProviderWantsThePersonsConsent) {
    (*m_account)->NetworkSolution()->SetLine(account_line_t::Away);
    Send("consent@example.org");
    EXPECT_TRUE(WaitFor([&] { return !Loop().IsBusy(); }));
    world.provider.Set("generation", "tokenless");
    world.provider.Set("agrees", "no");
    m_isAway = false;
    EXPECT_TRUE(IsIn(account_line_t::Refused));
    world.provider.Set("agrees", "yes");
    const int replies = m_replies;
    EXPECT_TRUE(WaitFor([&] { return m_replies > replies; }));
    std::this_thread::sleep_for(std::chrono::milliseconds(500)); // it is about to be told of the last refusal
    CEMailAllNewEMail::GetAllNewEMails();
    EXPECT_TRUE(WaitFor([&] { return HasGot("consent@example.org"); }));
}

TEST_F(Connection, AServerThatRefusesEveryTokenIsNotAskedWithoutPauses) {
    const Dovecot imap{{.settings = "ssl = no"}};
    std::atomic<int> refusals = 0;
    std::atomic<bool> isUnwell = true;
    const Proxy proxy(imap.GetPort(), [&](std::string& reply) {
        if (isUnwell && reply.find("Logged in") != reply.npos) {
            reply = reply.substr(0, reply.find(' ')) + " NO Internal login failure\r\n";
            ++refusals;
        }
    });
    world.provider.Set("person", "unwell2@example.org");
    std::string token;
    IGMailoAuthWrapperAction::StartOAuth(
        "", [&](const auto& result) { token = oauth_token_t::From(*result)->token; });
    ASSERT_TRUE(WaitFor([&] { return !token.empty(); }));
    auto servers = *G::EMailDomainManager()->GetDomainInfoByDomainId("oauth2");
    const ServerAccount account(servers, "unwell2@example.org", token);
    ASSERT_TRUE(ListsFolders(account));
    servers.imapAddress = "127.0.0.1:" + std::to_string(proxy.GetPort());
    servers.imapFeature = "oauth2";
    IEMailNetworkManager::Of(account.GetContext())
        ->SetConfig("unwell2@example.org", token, boost::make_shared<EMailDomainInfo>(servers));
    const auto isIn = [&](account_line_t::state_t state) {
        return WaitFor([&] { return account->NetworkSolution()->GetLine().state == state; });
    };
    EXPECT_TRUE(isIn(account_line_t::Away));
    WaitFor([&] { return refusals > 10; }, 5'000);
    EXPECT_LE(refusals, 5);
    isUnwell = false;
    EXPECT_TRUE(isIn(account_line_t::SignedIn));
}

TEST_F(Connection, APasswordThatCannotBeWrittenWorksAndIsTold) {
    const ServerAccount account(RecordFor(world.imap), "unwritable@example.org", "old");
    WaitForWindow("change_password");
    const auto file = DataPath("unwritable@example.org") / "account.json";
    remove(file);
    create_directory(file);
    AnswerPasswordForm(L"secret");
    EXPECT_EQ(WaitForMessage(), Text("The settings could not be saved."));
    EXPECT_TRUE(ListsFolders(account));
}

TEST_F(Connection, APasswordThatWasChangedAtTheServerIsAskedForAndMailFlowsAgain) {
    Dovecot imap;
    const SyncedAccount me(imap, "changed@example.org");
    imap.ChangePassword("newer");
    imap.Save("changed@example.org", "INBOX", SimpleMail("meanwhile"));
    CEMailAllNewEMail::GetAllNewEMails(); // or the program looks half a minute later
    AnswerPasswordForm(L"newer");
    EXPECT_TRUE(WaitFor([&] { return me.MailId("meanwhile") != 0; }));
}

// Its mails have other numbers there, which only the next start knows.
TEST_F(Connection, APasswordDoesNotLeadToAServerThatWasChosenForTheNextStart) {
    Dovecot imap, next;
    const SyncedAccount me(imap, "moving@example.org");
    const auto account = me.Context()->EMailAccountManager();
    account->SetIMapInfo(boost::make_shared<EMailDomainInfo>(RecordFor(next)));
    ASSERT_TRUE(account->Save());
    for (Dovecot* server : {&imap, &next})
        server->ChangePassword("newer");
    imap.Save("moving@example.org", "INBOX", SimpleMail("meanwhile"));
    CEMailAllNewEMail::GetAllNewEMails();
    AnswerPasswordForm(L"newer");
    EXPECT_TRUE(WaitFor([&] { return me.MailId("meanwhile") != 0; }));
    EXPECT_EQ(account->GetDomainInfo()->imapAddress, RecordFor(next).imapAddress);
}

TEST_F(Connection, ThePasswordFormGoesWithItsAccount) {
    {
        const ServerAccount account(RecordFor(world.imap), "gone@example.org", "old");
        WaitForWindow("change_password");
    }
    EXPECT_FALSE(FindWindow("change_password"));
}

TEST_F(Connection, AnExpiredTokenIsRenewedWithoutThePerson) {
    world.provider.Set("person", "token@example.org");
    world.provider.Set("lifetime", "-100");
    std::string expired;
    IGMailoAuthWrapperAction::StartOAuth(
        "", [&](const auto& result) { expired = oauth_token_t::From(*result)->token; });
    ASSERT_TRUE(WaitFor([&] { return !expired.empty(); }));
    world.provider.Set("lifetime", "3600");
    const int pages = world.provider.Count("pages");
    {
        const ServerAccount account(*G::EMailDomainManager()->GetDomainInfoByDomainId("oauth2"),
                                    "token@example.org", expired);
        EXPECT_TRUE(ListsFolders(account));
        EXPECT_EQ(world.provider.Count("pages"), pages);
        EXPECT_FALSE(FindWindow("change_password"));
    }
    EXPECT_FALSE(std::filesystem::exists(SerializationImpl::GetPath("token@example.org")));
}

TEST(SignInRecovery, WaitsLongerAfterEachFailure) {
    for (const auto& [failures, seconds] :
         std::map<int, int>{{1, 1}, {3, 9}, {10, 100}, {11, 120}, {70000, 120}})
        EXPECT_EQ(CSignInRecovery::GetReconnectDelay(failures), seconds * 1000);
}

TEST(ServerFolderRecord, TellsSystemFoldersByNameAndAttributes) {
    const struct {
        const char *name, *tag;
        int type;
        bool selectable;
    } cases[] = {{"Inbox", "\\Sent", 1, true},        {"INBOX/a", "\\HasChildren", 0, true},
                 {"a", "\\Drafts", 7, true},          {"a", "\\trash \\SENT", 2, true},
                 {"a", "\\NoSelect \\All", 3, false}, {"a", "\\Junk", 5, true}};
    for (const auto& each : cases)
        EXPECT_THAT(EMailDllFolderInfo(each.name, each.tag),
                    AllOf(Field(&EMailDllFolderInfo::boxType, each.type),
                          Field(&EMailDllFolderInfo::selectable, each.selectable)))
            << each.name << " " << each.tag;
}
