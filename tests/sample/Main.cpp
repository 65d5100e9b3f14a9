/*
 * Builds a complete sample session: command line, servers, mail, home, then one child process
 * whose result becomes the exit code. The servers must run before mail is put into them, and the
 * home needs their ports. The environment is set last, because the child inherits it.
 */
#include "tests/mailwire/servers/Postfix.h"
#include "tests/sample/Letter.h"
#include "tests/sample/SampleHome.h"
#include "tests/sample/SampleMail.h"

#include <iostream>

namespace {

constexpr char kUsage[] = R"(sample_session [--cn] [--mails N] [--also ADDRESS] [--signed-out] [COMMAND...]

Starts mail servers with the sample mail of sam@example.org (N more in the inbox; 80 unless stated) and of
team@example.org, and runs the program in a new home that is signed in to both. --also adds an account with the
sample mail; --signed-out leaves the home empty (the password is "secret"). Like the tests, it needs root.
A command runs in the program's place, and finds it in $ZORVAN, the server's tool in $DOVEADM, and the TLS
ports of localhost in $IMAP_PORT and $SMTP_PORT:

  xvfb-run -a -s "-screen 0 1400x900x24" sample_session sh -c \
    'openbox & $ZORVAN & sleep 5; import -window root window.png; xdotool key ctrl+q'
)";

} // namespace

int main(int count, char** arguments) {
    std::string language = "en";
    int fillers = 80;
    std::vector<std::string> others;
    bool signedOut = false;
    int next = 1;
    // Stops at the first argument without a dash, so that the command keeps its own options: after
    // "--mails 5 sh -c x", next is 3 and the command is "sh -c x". An option that lacks its value
    // ends in the usage text and exit code 2.
    for (; next < count && arguments[next][0] == '-'; ++next) {
        const std::string option = arguments[next];
        if (option == "--cn")
            language = "cn";
        else if (option == "--mails" && next + 1 < count)
            fillers = std::atoi(arguments[++next]);
        else if (option == "--also" && next + 1 < count)
            others.push_back(arguments[++next]);
        else if (option == "--signed-out")
            signedOut = true;
        else
            return std::cerr << kUsage, 2;
    }

    const Dovecot imap({.settings = kAllSystemFolders});
    const Postfix smtp(imap);
    // With 80 mails, only notes 40 and 80 are unread.
    PutFillerMail(imap, "sam@example.org", fillers, 40);
    PutSampleMail(imap, "sam@example.org");
    PutFillerMail(imap, "team@example.org", 24, 2);
    std::vector<std::string> users{"sam@example.org", "team@example.org"};
    for (const std::string& user : others) {
        PutSampleMail(imap, user);
        users.push_back(user);
    }

    // The mail stays on the servers; only the home gets no accounts.
    if (signedOut)
        users.clear();
    const SampleHome home(imap, &smtp, users, language);
    home.Enter();
    setenv("ZORVAN", home.GetProgram().c_str(), 1);
    setenv("DOVEADM", ("doveadm -c " + imap.GetConfigFile()).c_str(), 1);
    setenv("IMAP_PORT", std::to_string(imap.GetTlsPort()).c_str(), 1);
    setenv("SMTP_PORT", std::to_string(smtp.GetTlsPort()).c_str(), 1);
    std::vector<std::string> command(arguments + next, arguments + count);
    if (command.empty())
        command = {home.GetProgram()};
    // Wait ends before the home and the servers are destroyed, so they last as long as the child.
    return Process(command).Wait();
}
