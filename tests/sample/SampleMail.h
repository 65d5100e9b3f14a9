#pragma once

#include <string>

class Dovecot;

// The server needs kAllSystemFolders.

// Some weeks of a working person's mail, in all folders: conversations, attachments, an invitation, a
// newsletter and other scripts.
void PutSampleMail(const Dovecot& server, const std::string& user);

// That many plain mails in the inbox, older than the samples. Each has a subject "Note <number> ..." and is a
// conversation of its own; all but every `unreadEvery`th are read.
void PutFillerMail(const Dovecot& server, const std::string& user, int count, int unreadEvery = 10);
