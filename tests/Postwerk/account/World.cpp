/*
 * Starts one set of local mail, sign-in and name servers for the whole test program and writes the
 * provider database that leads the application to them. The servers come up at the first use of
 * World::Get and stay until the program ends. InWorld resets the sign-in provider before a test
 * and clears windows and accounts after it, so tests can share the servers. The free functions
 * find windows, texts and messages, in part by polling, because the user interface reacts later.
 */
#include "tests/Postwerk/account/World.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/context/ContextManager.h"
#include "kernel/Extcore.h"
#include "platform/oauth/Client.h"
#include "platform/viewkit/Application.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/ServerAccount.h"

#include <thread>

using namespace Varnu;

namespace {

// Registered under the id of the OAuth component, so the program signs in with the settings of the
// test world.
struct TestClient : OAuth::Client {
    TestClient() : Client(World::OAuthSettings()) {}
};
EXTCORE_REGISTER(TestClient, kOAuthComponentId);

// The id is also the pattern that it is looked up by. All values go into the XML unescaped, so
// none may contain an apostrophe or markup.
std::string ProviderXml(const std::string& id, const PluginNS::EMailDomainInfo& servers,
                        const std::string& features) {
    return "<email id='" + id + "' pattern='" + id + "'><imap address='" + servers.imapAddress +
           "' feature='" + features + "'/><smtp address='" + servers.smtpAddress + "' feature='" + features +
           "'/></email>";
}

} // namespace

World& World::Get() {
    static World world;
    return world;
}

World::World()
    : names({"firm.example,MX1.Home.example,10", "firm.example,aspmx.l.google.com,20",
             "backup.example,mail.backup.example,1", "backup.example,mx1.home.example,2",
             "xn--bcher-kva.example,mx1.home.example,1", "fake.example,mx1.nothome.example,1"}) {
    for (const auto& entry : std::filesystem::directory_iterator(DataPath(".")))
        if (entry.path().filename().string().find_first_of("@0123456789") != std::string::npos)
            std::filesystem::remove_all(entry); // accounts and tokens of an earlier run
    LoadMailLayer();
    LoadPlugIn("mxrecord");
    const auto servers = RecordFor(imap, &smtp);
    // A copy that differs only in the IMAP address, which leads to the TLS port; SMTP stays the
    // same.
    auto takesTokens = servers;
    takesTokens.imapAddress = "127.0.0.1:" + std::to_string(imap.GetTlsPort());
    FileContentHelper::Save(DataPath("customized.xml").string(),
                            "<emails>" + ProviderXml("home.example", servers, "ssl") +
                                ProviderXml("gmail.com", servers, "ssl") +
                                ProviderXml("tokens.example", takesTokens, "ssl,password=refused") +
                                ProviderXml("oauth2", servers, "ssl,oauth2") + "</emails>");
    // The first entry holds an unclosed parenthesis, which is no valid regular expression, and the
    // others must work in spite of it. The last one wants "home" at the start or after a dot:
    // "mx1.home.example" matches, "mx1.nothome.example" doesn't.
    FileContentHelper::Save(DataPath("mxpattern").string(),
                            R"({"dnsServer": ")" + names.GetAddress() + R"(", "domainPatternList": [
        {"broken": ["(", ""]}, {"gmail.com": ["google\\.com$"]}, {"home.example": ["(^|\\.)home\\.example$"]}]})");
}

OAuth::Settings World::OAuthSettings() {
    OAuth::Settings settings = OAuth::Settings::OfSystem();
    settings.pauseAfterFailure = {};
    settings.openBrowser = [](const std::string& url) {
        // Browsing runs in a thread of its own, so the caller isn't held up until the sign-in is
        // over. The address is captured by value because the detached thread can outlive this
        // call, and exceptions are caught since one that left the thread would end the program.
        std::thread([url] {
            try {
                Browse(url);
            } catch (const std::exception&) { // the sign-in was given up
            }
        }).detach();
    };
    return settings;
}

InWorld::InWorld() {
    for (const auto& [name, value] : world.provider.GetSystemSettings())
        CSystemSettings::Set(name, value);
    world.provider.Set("agrees", "yes");
    world.provider.Set("lifetime", "3600");
    // Drops what an earlier test has left, or WaitForMessage would return that first.
    ZQ::Testing::TakeMessages();
}

InWorld::~InWorld() {
    // Windows that a failed or unfinished sign-in left open are closed before the accounts go; the
    // last step lets the work that follows from both run out.
    for (const char* id : {"choose_mail", "login", "change_password"})
        if (auto* const window = FindWindow(id))
            window->Close(1);
    for (const auto& account : G::ContextManager()->GetList())
        G::ContextManager()->Delete(account);
    ZQ::Testing::Settle();
}

std::filesystem::path DataPath(const std::string& name) {
    return CGlobalPathManager::GetAppFolderFile(name);
}

void LoadPlugIn(const std::string& name) {
    const std::filesystem::path resources = ExtcoreNS::BundleResourceFolder();
    // ASSERT_TRUE leaves only this function, so the caller goes on after a failure, though the
    // test is marked as failed.
    ASSERT_TRUE(GetExtcore()->LoadPlugin((resources / "../PlugIns" / (name + ".dylib")).wstring().c_str()));
}

std::wstring Text(const char* id) {
    return LangUtils::GetMText(id);
}

std::wstring ServerSays(const std::wstring& words) {
    return AnyFormatString(LangUtils::GetMText("refused_by_server"), words);
}

ZQ::UI::INativeWindow* FindWindow(const std::string& id) {
    // The chooser is recognised by a control inside it, and only when its id is asked for. Other
    // ids go on to the list below, where a hidden window counts as not open.
    if (auto* const chooser = ZQ::Testing::FindInWindows("provider_container");
        chooser && id == "choose_mail")
        return chooser->GetWindow(); // the application lists no pop-up
    auto* const application = ZQ::UI::GetApplication();
    for (int i = 0; i < application->GetWindowCount(); ++i)
        if (auto* const window = application->GetWindow(i);
            window->GetId() == id && window->GetShowState() != ZQ::UI::ShowHidden)
            return window;
    return nullptr;
}

ZQ::UI::INativeWindow* WaitForWindow(const std::string& id) {
    // Throws instead of returning null, so a test stops here and not at its first use of the
    // window.
    if (!ZQ::Testing::WaitFor([&] { return FindWindow(id) != nullptr; }))
        throw std::runtime_error("no window " + id);
    ZQ::Testing::Settle();
    // Looked up afresh, because the events handled in between may have closed or replaced the
    // window found before.
    return FindWindow(id);
}

std::wstring WaitForMessage() {
    std::vector<std::wstring> messages;
    // TakeMessages empties the queue, so once something has been taken the first condition keeps a
    // further poll from overwriting it. Only the first message is returned, and a wait in vain
    // gives an empty text.
    ZQ::Testing::WaitFor(
        [&] { return !messages.empty() || !(messages = ZQ::Testing::TakeMessages()).empty(); });
    return messages.empty() ? L"" : messages.front();
}
