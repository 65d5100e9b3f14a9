/*
 * Checks the optional relay for mail servers: which connections are led through it, which of
 * several relays is picked and remembered, where its addresses come from, and how the local token
 * proxy starts and stops. The relay host and the switch for it are settings of the whole process,
 * so the fixture's destructor sets both back after each test.
 */
#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "Postwerk/account/oauth/EMailProxyConfig.h"
#include "Postwerk/account/oauth/GMailTokenProxy.h"
#include "Postwerk/config/AppSettingManager.h"
#include "Postwerk/email/sync/connection/EMailInfoConfig.h"
#include "Postwerk/email/sync/connection/EMailNetworkManager.h"
#include "Postwerk/email/sync/connection/GMailServerManager.h"
#include "tests/Postwerk/account/World.h"
#include "tests/mailwire/servers/Loopback.h"

#include <gmock/gmock.h>

using namespace Varnu;
using namespace Varnu::PluginNS;
using namespace testing;

namespace {

class Relay : public InWorld {
protected:
    // Creates the instance before a test sets a relay host, so that it is not built from a test's
    // values.
    Relay() { CEMailProxyConfigManager::GetInstance(); } // as shipped
    ~Relay() override {
        CSystemSettings::Set("relayHost", "");
        useRelay = true;
    }

    // A reference to the live setting, so that assigning to it switches the relay for the code
    // under test.
    bool& useRelay = ConfigNS::CAppSettingManager::GetInstance()->setting.bEnableGmailCustomize;
};

} // namespace

TEST_F(Relay, OnlyServersThatAskGoThroughItAndOnlyWhenThereIsOne) {
    // The relay needs a host, the switch and the word "customize" in any case; only the first row
    // has all three, and imap:1 becomes relay:8993. In the third row the switch is off, so "ssl ,
    // customize,,OAuth2" is cleaned to "ssl,OAuth2", without the blanks, the empty part and the
    // word itself.
    const struct {
        const char* host;
        bool on;
        const char *features, *address, *sock, *auth;
    } cases[] = {
        {"relay", true, "ssl, Customize", "relay:8993", "ssl, Customize", ""},
        {"", true, "ssl,customize", "imap:1", "ssl,customize", ""},
        {"relay", false, "ssl , customize,,OAuth2", "imap:1", "ssl,OAuth2", "oauth2"},
        {"relay", true, "", "imap:1", "", ""},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.features);
        CSystemSettings::Set("relayHost", each.host);
        useRelay = each.on;
        const auto network = IEMailNetworkManager::CreateOne(nullptr);
        network->SetConfig("me", "pw",
                           boost::make_shared<EMailDomainInfo>(
                               EMailDomainInfo{"", "imap:1", "smtp:2", each.features, "ssl", ""}));
        // Both servers get the same auth value, although the feature was given for IMAP only.
        const auto server = [&](const char* address, const char* sock) {
            return json11::Json::object{
                {"address", address}, {"sock", sock}, {"auth", each.auth}, {"email", "me"}, {"pwd", "pw"}};
        };
        EXPECT_EQ(network->GetCurrentConfig()->GenerateJson().dump(),
                  json11::Json(json11::Json::object{{"imap", server(each.address, each.sock)},
                                                    {"smtp", server("smtp:2", "ssl")}})
                      .dump());
        // The address from before any redirection stays available, even when the relay is used.
        EXPECT_EQ(network->GetCurrentConfig()->GetOriginDomainInfo()->imapAddress, "imap:1");
    }
}

TEST_F(Relay, TheChoiceIsKeptUntilItFails) {
    const auto list = DataPath("relays.json");
    FileContentHelper::Save(list, R"([{"serverid": "0", "imap": "a:1"}, {"serverid": "1", "imap": "b:1"}])");
    // The remembered choice is the second entry, which must win over the order of the list.
    FileContentHelper::Save(DataPath("email_serverid.json"), R"({"serverid": "1"})");
    const auto best = [](IGMailServerManager& chooser) {
        email_server_t server;
        chooser.GetBestServerInfo(server);
        return server.imap;
    };
    const auto chooser = IGMailServerManager::CreateNew(list.wstring());
    EXPECT_EQ(best(*chooser), "b:1");
    // Moves on from the failed relay. After the last entry the choice goes round to the first,
    // "a:1", and only SaveConfig writes it down.
    chooser->ReportServerError();
    EXPECT_EQ(best(*chooser), "a:1");
    chooser->SaveConfig();
    EXPECT_EQ(FileContentHelper::Load(DataPath("email_serverid.json")), R"({"serverid": "0"})");

    // The existing chooser has to take up the changed list. With a single entry an error leaves
    // nothing else to turn to, so that one is given again.
    FileContentHelper::Save(list, R"([{"serverid": "0", "imap": "only:1"}])");
    chooser->ReportServerError();
    EXPECT_EQ(best(*chooser), "only:1");
}

TEST_F(Relay, BuiltInAddressesServeOnlyWithoutAReadableFile) {
    CSystemSettings::Set("relayHost", "r");
    // A readable file is taken as it is: what it leaves out stays empty and is not filled from the
    // built-in addresses.
    EXPECT_THAT(CEMailProxyConfig::Parse(R"(<proxy token="t:1"/>)"), FieldsAre("t:1", "", "", ""));
    for (const char* text : {"", "<proxy token="})
        EXPECT_THAT(CEMailProxyConfig::Parse(text), FieldsAre("r:80", "r:8993", "r:8465", "r:1081"));
    EXPECT_FALSE(G::GMailTokenProxy()->Start()) << "the shipped file names no relay";
}

TEST_F(Relay, TheLocalProxyStartsOnce) {
    const auto proxy = IGMailTokenProxy::CreateNew("127.0.0.1:1");
    // Cannot start before the plug-in is loaded, and this failure must not spoil the later start.
    EXPECT_FALSE(proxy->Start());
    LoadPlugIn("libTokenRelay");
    ASSERT_TRUE(proxy->Start());
    const int port = proxy->GetPort(), connection = ConnectTo(port);
    EXPECT_THAT(port, AllOf(Ge(10000), Le(19999)));
    EXPECT_GE(connection, 0);
    close(connection);
    proxy->Stop();
    // After Stop another Start still returns true and the port stays the same, but nothing listens
    // there any more, as the refused connection shows.
    EXPECT_TRUE(proxy->Start());
    EXPECT_EQ(proxy->GetPort(), port);
    EXPECT_LT(ConnectTo(port), 0);
}
