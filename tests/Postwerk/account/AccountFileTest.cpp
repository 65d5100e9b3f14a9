#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "Postwerk/account/EMailUserToken.h"
#include "Postwerk/account/ui/NewAccount.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "tests/Postwerk/account/World.h"

#include <gmock/gmock.h>

using namespace Varnu;
using namespace testing;
namespace fs = std::filesystem;

using AccountFile = InWorld;

TEST_F(AccountFile, KeepsEveryPasswordSoThatAnotherProgramCanDecipherIt) {
    for (const std::string address : {"a@b.de", "somebody.with.a.long.name@example.org"}) {
        CNewAccount written;
        for (const std::string password :
             {"x", "12345", "p\"a\\s s\n", "密码 größer als dreißig Bytes, oh ja"}) {
            written.Identity().SetInfo({address, password, "qq.com"});
            ASSERT_TRUE(written.Identity().Save());
            const fs::path file = DataPath(address) / "account.json";
            EXPECT_EQ(RunCommand({"/usr/bin/python3",
                                  getenv("TEST_DATA") + std::string("/account_password.py"), file}),
                      password);
            CNewAccount read;
            ASSERT_TRUE(read.Identity().LoadFromFolder(address));
            EXPECT_EQ(read.Identity().GetPassword(), password);
            EXPECT_EQ(read.Identity().GetDomainInfo()->imapAddress, "imap.qq.com:993");
        }
    }
}

TEST_F(AccountFile, HasItsFixedFormAndIsThePersonsAlone) {
    const fs::path folder = DataPath("form@x.de");
    fs::create_directory(folder);
    FileContentHelper::Save(folder / "account.json", "{}"); // readable for all
    CNewAccount account;
    account.Identity().SetInfo({"form@x.de", "", ""});
    account.Identity().SetIMapInfo(boost::make_shared<PluginNS::EMailDomainInfo>(
        PluginNS::EMailDomainInfo{"", "i:1", "s:2", "ssl", "", ""}));
    ASSERT_TRUE(account.Identity().Save());
    EXPECT_EQ(
        FileContentHelper::Load(folder / "account.json"),
        R"({"domainId": "", "email": "form@x.de", "imap_address": "i:1", "imap_feature": "ssl", "pwd": "", )"
        R"("smtp_address": "s:2", "stmp_feature": ""})");
    EXPECT_FALSE(account.Identity().SetExtraInfo("form"));
    EXPECT_TRUE(account.Identity().SetExtraInfo("Nick"));
    EXPECT_EQ(FileContentHelper::Load(folder / "accountEx.json"), R"({"nickname": "Nick"})");
    for (const char* name : {"account.json", "accountEx.json"})
        EXPECT_EQ(fs::status(folder / name).permissions(), fs::perms::owner_read | fs::perms::owner_write);

    account.Identity().Clear();
    EXPECT_TRUE(fs::is_empty(folder));
    EXPECT_FALSE(account.Identity().LoadFromFolder("form@x.de"));
}

// A server that is given another port may have another program behind it.
TEST_F(AccountFile, KnowsTheServersThatWereSecureUntilOthersAreGiven) {
    CNewAccount written;
    written.Identity().SetInfo({"secure@x.de", "pw", ""});
    for (const char* server : {"i:1", "s:2", "elsewhere:3"}) // while it is being added
        written.Identity().KeepSecureServer(server);
    PluginNS::EMailDomainInfo servers{"", "i:1", "s:2", "", "", ""};
    const auto keep = [&] {
        written.Identity().SetIMapInfo(boost::make_shared<PluginNS::EMailDomainInfo>(servers));
        written.Identity().KeepSecureServer("elsewhere:3"); // whose line still stands
        EXPECT_TRUE(written.Identity().Save());
        CNewAccount read;
        EXPECT_TRUE(read.Identity().LoadFromFolder("secure@x.de"));
        return read.Identity().GetSecureServers();
    };
    EXPECT_THAT(keep(), ElementsAre("i:1", "s:2"));
    servers.imapAddress = "i:4";
    EXPECT_THAT(keep(), ElementsAre("s:2"));
    servers.imapAddress = "i:1";
    EXPECT_THAT(keep(), ElementsAre("s:2"));
}

TEST_F(AccountFile, DamageAndFailedWritesAreToldAndChangeNothing) {
    CNewAccount account;
    account.Identity().SetInfo({"kept@x.de", "pw", ""});
    fs::create_directories(DataPath("kept@x.de") / "account.json");
    EXPECT_FALSE(account.Identity().Save());
    fs::remove(DataPath("kept@x.de") / "account.json");
    for (const char* damaged : {R"({"email": "oth)", R"({"pwd": "x"})"}) {
        FileContentHelper::Save(DataPath("kept@x.de") / "account.json", damaged);
        EXPECT_FALSE(account.Identity().LoadFromFolder("kept@x.de"));
        EXPECT_EQ(account.Identity().GetAccount(), "kept@x.de");
    }

    for (const char* address : {"", "..", "../out@x.de", "customized.xml"}) {
        CNewAccount odd;
        odd.Identity().SetInfo({address, "pw", ""});
        EXPECT_FALSE(odd.Identity().Save()) << address;
    }
}

TEST(UserToken, HidesANumberAndRefusesOtherBytes) {
    const std::string token = CEMailUserToken::Encrypt("12345");
    EXPECT_EQ(token.size(), 12u);
    EXPECT_THAT(token, Not(HasSubstr("1234")));
    std::string plain;
    EXPECT_TRUE(CEMailUserToken::Decrypt(token, plain));
    EXPECT_FALSE(CEMailUserToken::Decrypt(token.substr(4), plain));
    EXPECT_FALSE(CEMailUserToken::Decrypt("", plain));
    EXPECT_EQ(plain, "12345");
}
