/*
 * Runs a Postfix from below kUnpackedServers, with its configuration, queue and log in a folder of
 * its own. The constructor writes main.cf and master.cf, using the sockets and the certificate of
 * the given Dovecot, and then starts the server. Stop and Start can follow each other afterwards,
 * since ports and spool stay the same. That Dovecot has to be running whenever somebody signs in
 * or mail is to be delivered.
 */
#include "tests/mailwire/servers/Postfix.h"

#include "tests/mailwire/servers/Loopback.h"
#include "tests/mailwire/servers/WaitUntil.h"

#include <filesystem>
#include <sstream>

namespace {

// What is still being received isn't executable yet.
bool HasWholeMail(const std::string& queue) {
    std::error_code gone; // a mail may leave meanwhile
    for (const auto& mail : std::filesystem::directory_iterator(queue))
        if ((mail.status(gone).permissions() & std::filesystem::perms::owner_exec) !=
            std::filesystem::perms::none)
            return true;
    return false;
}

} // namespace

Postfix::Postfix(const Dovecot& dovecot) : m_port(FreePort()), m_tlsPort(FreePort()) {
    // The queues belong to "mail" because main.cf names it as mail_owner; the daemons that run as
    // that user have to write there.
    m_folder.MakeFolder("spool/pid");
    for (const char* queue : {"active", "bounce", "corrupt", "defer", "deferred", "flush", "hold", "incoming",
                              "maildrop", "private", "public", "saved", "trace"})
        m_folder.MakeFolder(std::string("spool/") + queue, "mail");
    m_folder.MakeFolder("data", "mail");
    const std::string& path = m_folder.GetPath();
    std::ostringstream main;
    const std::string servers = kUnpackedServers;
    main << "command_directory = " << servers << "/usr/sbin\n"
         << "daemon_directory = " << servers << "/usr/lib/postfix/sbin\n"
         << "shlib_directory = " << servers << "/usr/lib/postfix\n"
         << "meta_directory = " << path << "\n"
         << "queue_directory = " << path << "/spool\n"
         << "data_directory = " << path << "/data\n"
         << "maillog_file = " << path << "/log\n"
         << "maillog_file_prefixes = " << path << "\n"
         << "virtual_transport = lmtp:unix:" << dovecot.GetDeliverySocket() << "\n"
         << "smtpd_sasl_path = " << dovecot.GetAuthSocket() << "\n"
         << "smtpd_tls_cert_file = " << Dovecot::GetCertificateFile() << "\n"
         << "smtpd_tls_key_file = " << Dovecot::GetCertificateFile() << ".key"
         << "\n"
         << R"(compatibility_level = 3.6
mail_owner = mail
setgid_group = news
import_environment = MAIL_CONFIG TZ LANG=C LD_LIBRARY_PATH
inet_interfaces = 127.0.0.1
inet_protocols = ipv4
myhostname = localhost
mydestination =
mynetworks =
alias_maps =
alias_database =
virtual_mailbox_domains = example.org
default_transport = discard:
message_drop_headers =
message_size_limit = 30000000
smtpd_sasl_auth_enable = yes
smtpd_sasl_type = dovecot
smtpd_relay_restrictions = permit_sasl_authenticated, reject
smtpd_tls_security_level = may
)";
    m_folder.Write("main.cf", main.str());
    std::ostringstream master;
    // A line that begins with spaces continues the one above, so wrapper mode, which is TLS from
    // the first byte, holds for the second port only.
    master << "127.0.0.1:" << m_port << " inet n - n - - smtpd\n"
           << "127.0.0.1:" << m_tlsPort << " inet n - n - - smtpd\n"
           << "  -o smtpd_tls_wrappermode=yes\n"
           << R"(cleanup unix n - n - 0 cleanup
qmgr unix n - n 300 1 qmgr
tlsmgr unix - - n 1000? 1 tlsmgr
rewrite unix - - n - - trivial-rewrite
bounce unix - - n - 0 bounce
defer unix - - n - 0 bounce
trace unix - - n - 0 bounce
proxymap unix - - n - - proxymap
error unix - - n - - error
retry unix - - n - - error
discard unix - - n - - discard
lmtp unix - - n - - lmtp
anvil unix - - n - 1 anvil
postlog unix-dgram n - n - 1 postlogd
)";
    m_folder.Write("master.cf", master.str());
    Start();
}

void Postfix::Start() {
    const std::string& path = m_folder.GetPath();
    // The arguments after the second "sh" are the command that "$@" runs in the background. A TERM
    // breaks off the first wait, the trap passes it on to the master process, and the second wait
    // keeps the shell alive until that has gone.
    const std::string servers = kUnpackedServers;
    // It changes its user, after which it would no longer end with the test: the shell does, and ends it.
    m_process = std::make_unique<Process>(
        std::vector<std::string>{"sh", "-c", R"(trap 'kill $!' TERM; "$@" & wait; wait)", "sh", "env",
                                 "LD_LIBRARY_PATH=" + servers + "/usr/lib/postfix",
                                 servers + "/usr/lib/postfix/sbin/master", "-s", "-c", path});
    WaitForPort(m_tlsPort, path + "/log");
}

void Postfix::Stop() {
    // If it ended between a delivery and its own note of that, it would deliver once more at the next start.
    WaitUntil([this] {
        // A mail moves from incoming to active, so looking in this order can't miss one that moves
        // in between. Deferred mails are not waited for; they stay in the spool for the next
        // start.
        return !HasWholeMail(m_folder / "spool/incoming") && !HasWholeMail(m_folder / "spool/active");
    });
    m_process.reset();
    WaitForClosedPort(m_port);
    WaitForClosedPort(m_tlsPort);
}
