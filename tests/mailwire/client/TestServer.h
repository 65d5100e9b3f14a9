#pragma once

#include "tests/mailwire/client/MailClient.h"
#include "tests/mailwire/servers/Dovecot.h"
#include "tests/mailwire/servers/WaitUntil.h"

// The server that all tests of this program share; each uses mail users of its own.
Dovecot& TestServer();

// A client of this server, signed in with the right password over TLS.
std::unique_ptr<MailClient> MakeClient(const Dovecot& server, const std::string& user);
Settings SettingsFor(const Dovecot& server, const std::string& user);

// A small mail with this subject.
std::string MakeMail(const std::string& subject, const std::string& text = "text");
