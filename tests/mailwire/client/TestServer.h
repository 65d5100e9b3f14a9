#pragma once

#include "tests/mailwire/client/MailClient.h"
#include "tests/mailwire/servers/Dovecot.h"
#include "tests/mailwire/servers/WaitUntil.h"

// The server that all tests of this program share; each uses mail users of its own.
Dovecot& TestServer();

// The same without TLS, so that a proxy can change what is said.
const Dovecot& PlainServer();

// A client of this server, signed in with the right password over TLS.
std::unique_ptr<MailClient> MakeClient(const Dovecot& server, const std::string& user);
// One without TLS from the start, for a proxy that changes what is said.
std::unique_ptr<MailClient> MakePlainClient(int port, const std::string& user,
                                            const std::string& password = "secret");
Settings SettingsFor(const Dovecot& server, const std::string& user);

// The ids of the processes that serve a user, one for each connection.
std::vector<pid_t> ServingProcesses(const Dovecot& server, const std::string& user);

// A small mail with this subject.
std::string MakeMail(const std::string& subject, const std::string& text = "text");
