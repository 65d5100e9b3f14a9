#pragma once

#include "platform/mailwire/imap/UidSet.h"

#include <string_view>

// Changes to mails of the open folder. The UIDs ascend.
namespace Mailwire {

class Session;

enum class FlagChange { Add, Remove };

// Opens a folder anew and lists its mails.
Uids ReadUids(Session& session, const std::string& rawFolder);
// Whether the server names the same mails, and some, when it is asked for them in another way.
bool ConfirmUids(Session& session, const std::string& rawFolder, const Uids& uids);
void ChangeFlag(Session& session, const Uids& uids, FlagChange change, const std::string& flag);
void DeleteMails(Session& session, const Uids& uids);
void CopyMails(Session& session, const Uids& uids, const std::string& rawTarget);
void MoveMails(Session& session, const Uids& uids, const std::string& rawTarget);

// Adds a mail, already seen, to any folder. One of the program's own that lies there already is left out:
// some servers file what is sent through them.
void AppendMail(Session& session, const std::string& rawFolder, std::string_view message);

} // namespace Mailwire
