/*
 * Prepares a throwaway home folder in which the program can run against the test servers. The
 * constructor first builds the program's bundle from the build tree, then writes the language, a
 * folder with account.json for each user, and the list of accounts. Enter later points the
 * process's environment at that home.
 */
#include "tests/sample/SampleHome.h"

#include "DllUIWrapper/helper/cipher/TeaHelper.h"
#include "platform/json11/Json.h"
#include "tests/mailwire/servers/Postfix.h"

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;
using json11::Json;

namespace {

Json AccountOf(const std::string& user, const Dovecot& imap, const Postfix* smtp) {
    Varnu::CTeaHelper cipher;
    // The user's address is the key, so a stored password belongs to its own account and can't be
    // copied to another.
    cipher.SetKey(user);
    std::string password;
    cipher.Encrypt("secret", password);
    // Without an SMTP server the address still needs a port, and gets 1.
    return Json::object{{"email", user},
                        {"pwd", password},
                        {"imap_address", "localhost:" + std::to_string(imap.GetTlsPort())},
                        {"smtp_address", "localhost:" + std::to_string(smtp ? smtp->GetTlsPort() : 1)},
                        {"imap_feature", "ssl"},
                        {"stmp_feature", "ssl"}};
}

} // namespace

SampleHome::SampleHome(const Dovecot& imap, const Postfix* smtp, const std::vector<std::string>& users,
                       const std::string& language) {
    CopyProgram();
    if (users.empty())
        return;
    const fs::path data = GetDataFolder();
    fs::create_directories(data);
    std::ofstream(data / "lang") << language;
    Json::array list;
    for (const std::string& user : users) {
        fs::create_directory(data / user);
        std::ofstream(data / user / "account.json") << AccountOf(user, imap, smtp).dump();
        // The list is still empty when the first entry is made, so only the first user becomes the
        // default.
        list.push_back(Json::object{{"folder", user}, {"default", list.empty()}});
    }
    std::ofstream(data / "emails.json") << Json(list).dump();
}

// The program finds its plug-ins beside itself; all else can stay where it was built.
void SampleHome::CopyProgram() const {
    // Two steps up from the running binary: build/tests/x gives build.
    const fs::path built = fs::canonical("/proc/self/exe").parent_path().parent_path();
    const fs::path copy = m_folder / "bundle";
    fs::create_directories(copy / "PlugIns");
    fs::copy_file(built / "zorvan", copy / "zorvan");
    for (const char* folder : {"Frameworks", "Resources"})
        fs::create_directory_symlink(built / folder, copy / folder);
    // mailwire.dylib is left out because the link below takes its name, and creating a link over
    // an existing one would throw.
    for (const fs::path& plugin : fs::directory_iterator(built / "PlugIns"))
        if (plugin.filename() != "mailwire.dylib")
            fs::create_symlink(plugin, copy / "PlugIns" / plugin.filename());
    fs::create_symlink(built / "tests/trusting_mailwire.dylib", copy / "PlugIns/mailwire.dylib");
}

void SampleHome::Enter() const {
    // These would take precedence over HOME and lead programs away from GetDataFolder's
    // .local/share.
    for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        unsetenv(name);
    setenv("HOME", m_folder.GetPath().c_str(), 1);
    setenv("TEST_TRUST_FILE", Dovecot::GetTrustFile().c_str(), 1);
}
