#pragma once

#include "platform/mailwire/imap/UidSet.h"

#include <string_view>

// Changes to mails of the open folder. The UIDs ascend.
namespace Mailwire {

class Session;

enum class FlagChange { Add, Remove };

// Whether the server names the same mails of a folder, and some, when it is asked in another way than for a
// list.
bool ConfirmUids(Session& session, const std::string& rawFolder, const Uids& uids);
void ChangeFlag(Session& session, const Uids& uids, FlagChange change, const std::string& flag);
// The same, in as many round trips. Gives those that the folder holds no longer: a server says yes to them.
// Another program may have copied a mail and only marked it as deleted here.
Uids MarkMails(Session& session, const Uids& uids, FlagChange change, const std::string& flag);

// These may be repeated after a connection has died under them, and even by a later run of the program: no
// mail is copied twice. `unmarked` is kept from one attempt to the next, and holds others' marks that are
// still to be put back.
void DeleteMails(Session& session, const Uids& uids, Uids& unmarked);

// Where mails have come to lie, as far as the server tells: the n-th of `to` is the n-th of `from`.
struct Copied {
    uint32_t uidValidity = 0; // of the target
    Uids from, to;
};
Copied CopyMails(Session& session, const Uids& uids, const std::string& rawTarget);
Copied MoveMails(Session& session, const Uids& uids, const std::string& rawTarget, Uids& unmarked);

// Whether any folder holds the mail with this Message-ID, whose host may be left out; with a recipient, one
// that names it in To. The mail itself is looked at, as some servers find every mail.
bool HoldsMail(Session& session, const std::string& rawFolder, const std::string& messageId,
               const std::string& recipient = {});

// Adds a mail, already seen and with its own date, to any folder. One that lies there already is left out:
// some servers file what is sent through them, and a connection may have died before it told of its success.
// False when the folder holds it already.
bool AppendMail(Session& session, const std::string& rawFolder, std::string_view message);

} // namespace Mailwire
