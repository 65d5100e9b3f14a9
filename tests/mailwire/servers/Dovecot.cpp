/*
 * Runs a real Dovecot on two loopback ports, with its configuration, mail, token key and log in
 * one folder of its own. The constructor picks the ports, writes the files and calls Start, which
 * returns once the plain port accepts connections. Stop and Start may follow each other, as in
 * ChangePassword, because ports and files stay the same. Save brings in mail through doveadm,
 * while Fill and Put write Maildir files directly. Token key and certificates are the same for the
 * whole process, so MakeToken and GetTrustFile need no instance.
 */
#include "tests/mailwire/servers/Dovecot.h"

#include "tests/mailwire/servers/Loopback.h"

#include <algorithm>
#include <atomic>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <gnutls/crypto.h>
#include <gnutls/gnutls.h>
#include <sstream>
#include <utime.h>

namespace {

constexpr const char* kTokenKey = "key of the test";

std::string Base64(const std::string& bytes) {
    const gnutls_datum_t in{reinterpret_cast<unsigned char*>(const_cast<char*>(bytes.data())),
                            static_cast<unsigned>(bytes.size())};
    gnutls_datum_t out{};
    gnutls_base64_encode2(&in, &out);
    std::string text(reinterpret_cast<char*>(out.data), out.size);
    gnutls_free(out.data);
    return text;
}

// The alphabet of tokens: '-' and '_' for '+' and '/', and no padding. A signature of 32 bytes
// takes 44 characters in Base64, the last of them '=', so 43 remain.
std::string Base64Url(const std::string& bytes) {
    std::string text = Base64(bytes);
    std::replace(text.begin(), text.end(), '+', '-');
    std::replace(text.begin(), text.end(), '/', '_');
    text.erase(text.find_last_not_of('=') + 1);
    return text;
}

// The certificates of "localhost" and of "elsewhere.example", made on first use.
const ServerFolder& Certificates() {
    // Both statics are set up once, even when several threads come here first together. The folder
    // must stand before the second one, whose initializer writes into it.
    static const ServerFolder folder;
    [[maybe_unused]] static const bool made = [] {
        std::string trusted;
        for (const std::string host : {"localhost", "elsewhere.example"}) {
            RunCommand({"openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt",
                        "ec_paramgen_curve:prime256v1", "-nodes", "-days", "30", "-keyout",
                        folder / (host + ".key"), "-out", folder / host, "-subj", "/CN=" + host, "-addext",
                        "subjectAltName=DNS:" + host + (host == "localhost" ? ",IP:127.0.0.1" : "")});
            // Each certificate is self-signed and so has to be trusted itself. With both in the
            // file, a client can object to the one of "elsewhere.example" only for its name.
            trusted += RunCommand({"cat", folder / host});
        }
        folder.Write("trusted", trusted);
        return true;
    }();
    return folder;
}

} // namespace

std::string Dovecot::GetTrustFile() {
    return Certificates() / "trusted";
}

std::string Dovecot::GetCertificateFile() {
    return Certificates() / "localhost";
}

Dovecot::Dovecot(const Options& options) : m_port(FreePort()), m_tlsPort(FreePort()) {
    const std::string certificate =
        Certificates() / (options.hasForeignCertificate ? "elsewhere.example" : "localhost");
    m_folder.MakeFolder("run");
    m_folder.MakeFolder("state");
    m_folder.MakeFolder("mail", "nobody");
    m_folder.MakeFolder("home", "nobody");
    m_folder.MakeFolder("keys/default/HS256");
    // The tokens name neither a key nor a party it belongs to, so Dovecot looks under its fallback
    // names: "default", the algorithm, "default". The file holds the key in Base64, while
    // MakeToken signs with the raw bytes.
    m_folder.Write("keys/default/HS256/default", Base64(kTokenKey));
    const std::string& path = m_folder.GetPath();
    m_folder.Write("oauth2.conf", "introspection_mode = local\n"
                                  "local_validation_key_dict = fs:posix:prefix=" +
                                      path +
                                      "/keys/\n"
                                      "username_attribute = sub\n");
    // The caller's settings come last, so that they can replace a setting from above as well as
    // add to it.
    std::ostringstream conf;
    conf << "base_dir = " << path << "/run\n"
         << "state_dir = " << path << "/state\n"
         << "log_path = " << path << "/log\n"
         << "mail_location = maildir:" << path << "/mail/%u\n"
         << "ssl_cert = <" << certificate << "\n"
         << "ssl_key = <" << certificate << ".key"
         << "\n"
         << "passdb {\n driver = oauth2\n mechanisms = xoauth2\n args = " << path << "/oauth2.conf\n}\n"
         << "userdb {\n driver = static\n args = uid=nobody gid=nogroup home=" << path << "/home/%u\n}\n"
         << "service imap-login {\n"
         << " inet_listener imap {\n  port = " << m_port << "\n }\n"
         << " inet_listener imaps {\n  port = " << m_tlsPort << "\n  ssl = yes\n }\n}\n"
         << R"(protocols = imap lmtp
listen = 127.0.0.1
ssl = yes
disable_plaintext_auth = no
auth_mechanisms = plain login xoauth2
auth_failure_delay = 0
mail_uid = nobody
mail_gid = nogroup
first_valid_uid = 1
first_valid_gid = 1
mail_max_userip_connections = 100
passdb {
 driver = static
 args = password=secret
}
service lmtp {
 unix_listener lmtp {
  mode = 0666
 }
}
service anvil {
 unix_listener anvil-auth-penalty {
  mode = 0
 }
}
service auth {
 unix_listener postfix-auth {
  mode = 0666
 }
}
namespace inbox {
 inbox = yes
 separator = /
 mailbox Sent {
  auto = subscribe
  special_use = \Sent
 }
}
)" << options.settings
         << "\n";
    m_folder.Write("dovecot.conf", conf.str());
    Start();
}

void Dovecot::Start() {
    m_process =
        std::make_unique<Process>(std::vector<std::string>{"dovecot", "-F", "-c", m_folder / "dovecot.conf"});
    WaitForPort(m_port, m_folder / "log");
}

// The processes that Dovecot started can hold the ports a little longer than Dovecot itself.
// Without the waits, a Start right after could find its ports taken.
void Dovecot::Stop() {
    m_process.reset();
    WaitForClosedPort(m_port);
    WaitForClosedPort(m_tlsPort);
}

void Dovecot::ChangePassword(const std::string& password) {
    Stop();
    // Of the two passdb blocks that the constructor writes, only the static one matches; the
    // arguments of the oauth2 one stay, so tokens go on working.
    RunCommand(
        {"sed", "-i", "s/args = password=.*/args = password=" + password + "/", m_folder / "dovecot.conf"});
    Start();
}

std::string Dovecot::GetTokenKey() {
    return kTokenKey;
}

std::string Dovecot::GetLog() const {
    std::ostringstream log;
    log << std::ifstream(m_folder / "log").rdbuf();
    return log.str();
}

std::string Dovecot::Admin(std::vector<std::string> arguments, const std::string& input) const {
    arguments.insert(arguments.begin(), {"doveadm", "-c", m_folder / "dovecot.conf"});
    return RunCommand(arguments, input);
}

void Dovecot::Fill(const std::string& user, int count,
                   const std::function<std::string(int)>& makeMail) const {
    const std::string folder = "mail/" + user + "/cur/";
    m_folder.MakeFolder(folder);
    for (int i = 0; i < count; ++i) {
        // Mail 0 gets "FS", mail 3 "S", mail 5 "F" and mail 1 nothing; Maildir wants the letters
        // in alphabetical order. The numbers start at 1000000000 and so keep the same length,
        // which makes the names sort in the order of i.
        const std::string flags = std::string(i % 5 == 0 ? "F" : "") + (i % 3 == 0 ? "S" : "");
        m_folder.Write(folder + std::to_string(1000000000 + i) + ".M.host:2," + flags, makeMail(i));
    }
    // The server opens the mail as nobody, but the files were written by the user who runs the
    // test.
    RunCommand({"chown", "-R", "nobody", m_folder / "mail/" + user});
}

void Dovecot::Save(const std::string& user, const std::string& folder, const std::string& message) const {
    Admin({"save", "-u", user, "-m", folder}, message);
}

void Dovecot::Put(const std::string& user, const std::string& folder, const std::string& message,
                  const std::string& flags, std::time_t received) const {
    static std::atomic<int> count = 0;
    const std::string place = m_folder / "mail/" + user + (folder == "INBOX" ? "" : "/." + folder);
    if (!std::filesystem::exists(place + "/cur"))
        Admin({"mailbox", "status", "-u", user, "uidnext", folder}); // makes its files
    // A running server must not see half a mail, and numbers the mails in the order of their names.
    const std::string name = std::to_string(received) + ".M" + std::to_string(++count) + ".host:2," + flags;
    const std::string draft = place + "/tmp/" + name;
    std::ofstream(draft) << message;
    // Dovecot takes the time of the file as the time the mail was received, so it has to be set
    // before the mail comes into view.
    const utimbuf times{received, received};
    utime(draft.c_str(), &times);
    // It can overlook what comes into "cur" while it writes there.
    std::filesystem::rename(draft, place + "/new/" + name);
}

std::string Dovecot::MakeToken(const std::string& user) {
    const std::time_t now = std::time(nullptr);
    const std::string claims = R"({"sub":")" + user + R"(","iat":)" + std::to_string(now) + R"(,"exp":)" +
                               std::to_string(now + 3600) + "}";
    // A JSON Web Token is header, claims and signature, joined by dots. What gets signed is the
    // encoded text of the first two parts, not their JSON.
    const std::string text = Base64Url(R"({"alg":"HS256","typ":"JWT"})") + "." + Base64Url(claims);
    std::string signature(32, '\0');
    gnutls_hmac_fast(GNUTLS_MAC_SHA256, kTokenKey, std::string(kTokenKey).size(), text.data(), text.size(),
                     signature.data());
    return text + "." + Base64Url(signature);
}
