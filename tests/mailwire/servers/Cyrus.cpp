/*
 * Runs a Cyrus server of the test's own from an unpacked package. The constructor fills a folder
 * with certificate, settings and a first user, gives it all to the user nobody, starts the master
 * process and waits until the TLS port answers. Users can be added while it runs, and Script talks
 * to it with Python's imaplib.
 */
#include "tests/mailwire/servers/Cyrus.h"

#include "tests/mailwire/servers/Dovecot.h"
#include "tests/mailwire/servers/Loopback.h"

#include <filesystem>
#include <sstream>

Cyrus::Cyrus() : m_port(FreePort()), m_tlsPort(FreePort()) {
    for (const char* folder : {"config/db", "config/socket", "config/proc", "config/lock", "mail"})
        m_folder.MakeFolder(folder);
    // Copied, as the folder changes its owner below and the originals must keep theirs.
    std::filesystem::copy(Dovecot::GetCertificateFile(), m_folder / "certificate");
    std::filesystem::copy(Dovecot::GetCertificateFile() + ".key", m_folder / "key");
    const std::string servers = kUnpackedServers;
    const std::string programs = servers + "/usr/lib/cyrus/bin/";
    const std::string settings = m_folder / "imapd.conf";
    std::ostringstream imapd;
    imapd << "configdirectory: " << m_folder / "config"
          << "\n"
          << "partition-default: " << m_folder / "mail"
          << "\n"
          << "sasl_sasldb_path: " << m_folder / "users"
          << "\n"
          << "tls_server_cert: " << m_folder / "certificate"
          << "\n"
          << "tls_server_key: " << m_folder / "key"
          << "\n"
          << R"(defaultpartition: default
cyrus_user: nobody
servername: localhost
sasl_pwcheck_method: auxprop
sasl_auxprop_plugin: sasldb
sasl_mech_list: PLAIN
allowplaintext: no
imapidlepoll: 1
failedloginpause: 0
tls_session_timeout: 0
autocreate_quota: 0
altnamespace: no
unixhierarchysep: no
)";
    m_folder.Write("imapd.conf", imapd.str());
    std::ostringstream master;
    // The databases are recovered before a service starts. Both services are the same imapd; with
    // -s it speaks TLS from the first byte, on the second port.
    master << "START {\n recover cmd=\"" << programs << "ctl_cyrusdb -r -C " << settings << "\"\n}\n"
           << "SERVICES {\n imap cmd=\"" << programs << "imapd -C " << settings
           << "\" proto=tcp4 listen=\"127.0.0.1:" << m_port << "\"\n imaps cmd=\"" << programs
           << "imapd -s -C " << settings << "\" proto=tcp4 listen=\"127.0.0.1:" << m_tlsPort << "\"\n}\n";
    m_folder.Write("cyrus.conf", master.str());
    AddUser("first"); // makes the file
    // Comes after all files are written, the one with the users included, because the server runs
    // as nobody and must be able to use them.
    RunCommand({"chown", "-R", "nobody", m_folder.GetPath()});
    // A program that changes its user itself no longer ends with the test. At its end this one signals its
    // whole process group, which would hit the servers of other tests.
    m_process = std::make_unique<Process>(std::vector<std::string>{
        "setsid", "setpriv", "--reuid=nobody", "--regid=nogroup", "--clear-groups", "--pdeathsig=TERM", "env",
        "LD_LIBRARY_PATH=" + servers + "/usr/lib/" LIBRARY_ARCHITECTURE, programs + "master", "-C", settings,
        "-M", m_folder / "cyrus.conf", "-p", m_folder / "pid"});
    // Returns only when connections are accepted, so a test can sign in at once.
    WaitForPort(m_tlsPort, m_folder / "log");
}

void Cyrus::AddUser(const std::string& user, const std::string& password) const {
    // With -p the password is read from the input, so it does not show among the arguments. The
    // realm is the servername from imapd.conf.
    RunCommand({std::string(kUnpackedServers) + "/usr/sbin/saslpasswd2", "-p", "-c", "-f", m_folder / "users",
                "-u", "localhost", user},
               password);
}

// The given lines find a signed-in connection in imap and the input as bytes in data. They must
// start without indentation, as they follow the opening lines directly. The password is fixed, so
// the user must have been added with it. What they print is returned, and an exception in them
// makes RunCommand throw.
std::string Cyrus::Script(const std::string& user, const std::string& lines, const std::string& input) const {
    const std::string start = R"(import imaplib, socket, sys
imap = imaplib.IMAP4_SSL('127.0.0.1', int(sys.argv[1]))
imap.sock.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
imap.login(sys.argv[2], 'secret')
data = sys.stdin.buffer.read()
)";
    // After -c, Python counts the arguments from 1: the port, then the user.
    return RunCommand({"python3", "-c", start + lines + "\nimap.logout()", std::to_string(m_tlsPort), user},
                      input);
}
