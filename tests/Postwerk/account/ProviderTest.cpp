/*
 * Checks the ways from a mail domain to its provider, which are the shipped list, the person's own
 * list and the domain's mail exchanger, and also the test whether a server address can be reached.
 * Replaced swaps a data file for the length of a scope, so it has to be created before the object
 * that reads the file. Check turns the callback of the address queue into a plain return value.
 * The tests of the lists and the exchanger run in the world, while the one for addresses needs
 * only local sockets.
 */
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/account/AddrAuthQueue.h"
#include "Postwerk/account/DomainConfig.h"
#include "Postwerk/account/EMailDomainManager.h"
#include "Postwerk/account/MxLookup.h"
#include "Postwerk/account/ui/Providers.h"
#include "platform/json11/Json.h"
#include "tests/Postwerk/account/World.h"
#include "tests/mailwire/servers/Loopback.h"

#include <boost/algorithm/string.hpp>
#include <future>
#include <gmock/gmock.h>

#include <netinet/in.h>

using namespace Varnu;
using namespace Varnu::PluginNS;
using namespace testing;

namespace {

// Another content for a file of the data folder, while it lives.
class Replaced {
public:
    // The former content is read before the new one is written. m_path has to be declared before
    // m_former, whose initializer uses it.
    Replaced(const std::string& name, const std::string& content)
        : m_path(DataPath(name))
        , m_former(FileContentHelper::Load(m_path)) {
        FileContentHelper::Save(m_path, content);
    }
    // Two of these for the same file may be nested: the inner one goes first and brings back the
    // outer one's content, then the outer one the original.
    ~Replaced() { FileContentHelper::Save(m_path, m_former); }

private:
    const std::string m_path, m_former;
};

// Blocks until the queue answers, so the queue has to call back exactly once for every address,
// even after Stop. Without a call this would hang, and a second call would throw.
int Check(IAddrAuthQueue& queue, const std::string& address) {
    std::promise<int> result;
    queue.Push(address, [&](int code) { result.set_value(code); });
    return result.get_future().get();
}

using Providers = InWorld;

} // namespace

TEST_F(Providers, ShippedDataFitsTogether) {
    std::set<std::string> ids, domains;
    const auto shipped = CDomainConfig::Read(CGlobalPathManager::GetResFolderFile("email.xml"));
    // A pattern is a list such as "a.example|gmx.de". The insertion fails for a domain that any
    // entry has named before, so no domain can belong to two providers. An empty part, as after a
    // stray "|", is an error too.
    const auto collect = [&](const std::string& pattern) {
        std::vector<std::string> own;
        for (const std::string& domain : boost::split(own, pattern, boost::is_any_of("|")))
            EXPECT_TRUE(!domain.empty() && domains.insert(domain).second) << domain;
    };
    for (const auto& site : shipped.others)
        collect(site->pattern);
    for (const auto& site : shipped.sites) {
        EXPECT_TRUE(ids.insert(site->id).second) << site->id;
        collect(site->pattern);
        // Exactly one of the two must hold. Port 587 starts in plain text and is encrypted later,
        // so "ssl" would be wrong there, and every other port needs it.
        for (const auto& server : {site->imap, site->smtp})
            EXPECT_NE(server.feature.starts_with("ssl"), server.address.ends_with(":587")) << site->id;
    }
    EXPECT_THAT(ids, Contains(kOAuthDomainId));
    // Each provider offered in the chooser must have an entry in the list, or choosing it would
    // lead to no settings.
    for (const auto& offered : UI::kOfferedProviders)
        EXPECT_THAT(ids, Contains(offered.domainId));
    std::string error;
    const auto mx = json11::Json::parse(
        FileContentHelper::Load(CGlobalPathManager::GetResFolderFile("mxpattern")), error);
    EXPECT_EQ(error, "");
    // The first key of each entry is the provider its patterns lead to, and it must exist in the
    // list as well.
    for (const auto& entry : mx["domainPatternList"].array_items())
        EXPECT_THAT(ids, Contains(entry.object_items().begin()->first));
}

TEST_F(Providers, ThePersonsListAddsAndReplacesAndSurvivesBeingWritten) {
    const Replaced file("customized.xml", R"(<emails>
        <email id="qq.com" pattern="q.example" help="https://h"><imap address="i:1" feature="ssl"/></email>
        <email id="own" pattern="a.example|gmx.de"/></emails>)");
    // The first run writes a record back through NewDomainInfo, and the second reads the file
    // again and must find the same.
    for (int run = 0; run < 2; ++run) {
        const auto providers = IEMailDomainManager::CreateNew();
        // foxmail.com still leads to qq.com although the person's entry names only q.example, so
        // the domains are added. gmx.de moves from its shipped provider to "own".
        for (const auto& [domain, id] : std::map<std::string, std::string>{{"foxmail.com", "qq.com"},
                                                                           {"q.example", "qq.com"},
                                                                           {"gmx.de", "own"},
                                                                           {"GMX.at", ""},
                                                                           {"", ""}})
            EXPECT_EQ(providers->GetDomainId(domain), id) << domain;
        // Changes a copy only: the record fetched next must still say "i:1".
        providers->GetDomainInfoByDomainId("qq.com")->imapAddress = "a copy";
        const auto record = providers->GetDomainInfoByDomainId("qq.com");
        // The person's entry gives no SMTP server, and that address stays empty.
        EXPECT_THAT(*record, FieldsAre("qq.com", "i:1", "", "ssl", "", "https://h", false, false));
        EXPECT_FALSE(providers->GetDomainInfoByDomainId("unknown"));
        providers->NewDomainInfo(record);
    }
    // The file breaks off in the middle of a tag. The person's list then counts for nothing, and
    // gmx.de is back at its shipped provider.
    const Replaced damaged("customized.xml", "<emails><email id=");
    EXPECT_EQ(IEMailDomainManager::CreateNew()->GetDomainId("gmx.de"), "gmx.net");
}

TEST_F(Providers, ACompanyIsNoPublicProviderThoughItsMailLivesUnderSuchAName) {
    // A provider's name counts only when nothing but a country or general ending follows, as in
    // yahoo.co.uk. In live.company.example it is merely a host of the company, and "live" alone
    // has no ending at all.
    for (const auto& [domain, isPublic] : std::map<std::string, bool>{{"gmail.com", true},
                                                                      {"posteo.de", true},
                                                                      {"live.nl", true},
                                                                      {"outlook.co", true},
                                                                      {"yahoo.co.uk", true},
                                                                      {"yahoo.com.br", true},
                                                                      {"live.company.example", false},
                                                                      {"outlook.ibm.example", false},
                                                                      {"company.example", false},
                                                                      {"live", false}})
        EXPECT_EQ(G::EMailDomainManager()->IsPublic(domain), isPublic) << domain;
}

TEST_F(Providers, OnlyTheMainExchangerTellsTheProvider) {
    // An empty result means that no provider was found, which holds for an empty domain too. The
    // host with an umlaut has to be converted before it is asked for.
    for (const auto& [domain, id] : std::map<std::string, std::string>{{"firm.example", "home.example"},
                                                                       {"bücher.example", "home.example"},
                                                                       {"backup.example", ""},
                                                                       {"fake.example", ""},
                                                                       {"none.example", ""},
                                                                       {"", ""}})
        EXPECT_EQ(FindProviderByMx(domain), id) << domain;
}

TEST_F(Providers, TheLookUpEndsAtASilentNameServer) {
    // A name server that takes questions and never answers. Port 0 lets the system choose a free
    // one, which getsockname then tells.
    const int silent = socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in place{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t size = sizeof place;
    ASSERT_EQ(bind(silent, reinterpret_cast<sockaddr*>(&place), size), 0);
    getsockname(silent, reinterpret_cast<sockaddr*>(&place), &size);
    // Sends the look-up to that socket. The address is written with commas in this file.
    const Replaced file("mxpattern", R"({"domainPatternList": [{"x": ["."]}], "dnsServer": "127,0,0,1:)" +
                                         std::to_string(ntohs(place.sin_port)) + "\"}");
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(FindProviderByMx("firm.example"), "");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(15));
    char question[512];
    // Proves that a question really arrived. Without it the test would also pass if the look-up
    // had given up before asking.
    EXPECT_GT(recv(silent, question, sizeof question, MSG_DONTWAIT), 0);
    close(silent);
}

TEST(AddressCheck, TellsWhyAServerIsNotReached) {
    int open = 0, full = 0;
    // The second listener gets a queue of length zero, which the filler connection takes up. Later
    // connections to it hang instead of being refused.
    const int listener = Listen(open), deaf = Listen(full);
    listen(deaf, 0);
    const int filler = ConnectTo(full); // from now on connections get no answer
    const auto queue = IAddrAuthQueue::CreateNew();
    // "localhost" may have an IPv6 address first, at which nobody listens.
    EXPECT_EQ(Check(*queue, "localhost:" + std::to_string(open)), AddrReached);
    EXPECT_EQ(Check(*queue, "nowhere.invalid:993"), AddrUnknownHost);
    EXPECT_EQ(Check(*queue, "localhost:" + std::to_string(FreePort())), AddrNoConnection);
    // Nothing answers here at all, so the check has to end by its own time limit. The code is the
    // same as for a refused connection.
    EXPECT_EQ(Check(*queue, "127.0.0.1:" + std::to_string(full)), AddrNoConnection);
    // Without a port there is nothing to connect to, which is not reported as a failure of the
    // server.
    EXPECT_EQ(Check(*queue, "localhost"), AddrNotChecked);
    queue->Stop();
    // The server can still be reached, but a stopped queue must answer at once that it did not
    // check, so that no caller waits forever.
    EXPECT_EQ(Check(*queue, "localhost:" + std::to_string(open)), AddrNotChecked);
    for (const int socket : {listener, deaf, filler})
        close(socket);
}
