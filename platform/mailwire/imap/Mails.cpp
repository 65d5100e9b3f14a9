/*
 * Marks, copies, moves, deletes and files mails on the server, and tells whether a folder holds
 * one. Commands go out in sets of UIDs, most of them for the folder that is open. Copying first
 * looks in the target for mails that are there already, by their identity and if need be their
 * text, so that a repeated copy doesn't double them. Where the server has no MOVE, moving is
 * copying and then deleting. Deleting without UIDPLUS takes the marks off other mails for a while,
 * and the caller's list remembers which.
 */
#include "platform/mailwire/imap/Mails.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "platform/mailwire/imap/Fetch.h"
#include "platform/mailwire/imap/Session.h"
#include "platform/mailwire/mime/MailReading.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <strings.h>

namespace Mailwire {

namespace {

constexpr const char* kDeleted = "\\Deleted";

// The listener keeps a reference, so the list has to outlive the command. Unreadable numbers are
// left out.
Session::Listener CollectFound(Uids& uids) {
    return [&uids](const Response& response) {
        std::string_view rest = response.kind.Is("SEARCH") ? response.rest : "";
        while (const Value uid = Value::Take(rest)) {
            if (const uint32_t number = uid.GetNumber().value_or(0))
                uids.push_back(number);
        }
    };
}

// The set differences and ConfirmUids' comparison need this order and no repeats.
Uids Sorted(Uids uids) {
    if (!std::is_sorted(uids.begin(), uids.end()))
        std::sort(uids.begin(), uids.end());
    uids.erase(std::unique(uids.begin(), uids.end()), uids.end());
    return uids;
}

Uids SearchAnew(Session& session, const std::string& rawFolder, const std::string& what) {
    Uids uids;
    session.ForgetFolder();
    session.Read(rawFolder, {"UID SEARCH " + what}, CollectFound(uids));
    return Sorted(std::move(uids));
}

// When one set is refused, those before it have been changed already.
void RunForSets(Session& session, const std::string& command, const Uids& uids, const std::string& rest) {
    for (const std::string& set : FormatSets(uids))
        session.Run("UID " + command + " " + set + rest);
}

std::string WriteChange(FlagChange change, const std::string& flag) {
    // With SILENT the server needn't send the new flags of each mail back.
    return (change == FlagChange::Add ? " +FLAGS.SILENT (" : " -FLAGS.SILENT (") + flag + ")";
}

json11::Json HeaderOf(std::string_view message) {
    // Only what stands before the first empty line is read; a text without one is taken as all
    // header.
    return ReadHeader(message.substr(0, message.find("\r\n\r\n")));
}

// Empty for a mail that has none.
std::string IdOf(const json11::Json& header) {
    const std::string& own = header["x-zorvan-guid"].string_value();
    return own.empty() ? header["message-id"].string_value() : own;
}

// A server that won't tell counts as not having it.
bool MayHold(Session& session, const std::string& rawFolder, const std::string& messageId) {
    try {
        return HoldsMail(session, rawFolder, messageId);
    } catch (const Failure&) {
        if (session.IsBroken())
            throw;
        return false;
    }
}

Copied Transfer(Session& session, const std::string& command, const Uids& uids,
                const std::string& rawTarget) {
    Copied copied;
    // A reply such as COPYUID 38 4:6 10:12 says that mails 4, 5, 6 have become 10, 11, 12 in a
    // folder with the validity 38. Equal places in the two lists belong together, over all sets.
    const auto read = [&](const Response& response) {
        std::string_view code = response.kind.Is("OK") ? response.GetCode() : "";
        if (!Value::Take(code).Is("COPYUID"))
            return;
        const uint32_t uidValidity = Value::Take(code).GetNumber().value_or(0);
        const Uids from = ReadSet(Value::Take(code).GetWritten(), uids.size());
        const Uids to = ReadSet(Value::Take(code).GetWritten(), uids.size());
        // Lists of unequal length can't be paired, and numbers of two validities can't stand in
        // one result. Such a reply is passed over, though the mails have been transferred.
        if (from.size() != to.size() || (copied.uidValidity != 0 && copied.uidValidity != uidValidity))
            return;
        copied.uidValidity = uidValidity;
        copied.from.insert(copied.from.end(), from.begin(), from.end());
        copied.to.insert(copied.to.end(), to.begin(), to.end());
    };
    for (const std::string& set : FormatSets(uids))
        session.Run("UID " + command + " " + set + " " + Quote(rawTarget), read);
    return copied;
}

std::string IdentityOf(const FetchedMail& mail) {
    // The blanks keep the numbers apart: 1 and 23 would otherwise read like 12 and 3.
    return std::to_string(mail.date) + " " + std::to_string(mail.size) + " " + mail.section.value_or("");
}

std::string SearchForCopyOf(const FetchedMail& mail) {
    const std::string id = IdOf(HeaderOf(mail.section.value_or("")));
    // Both bounds are exclusive, so a size of 1000 is asked for as larger than 999 and smaller
    // than 1001. This finds only candidates, which FindUncopied compares by their whole identity.
    return id.empty() ? "UID SEARCH LARGER " + std::to_string(mail.size - 1) + " SMALLER " +
                            std::to_string(mail.size + 1)
                      : "UID SEARCH HEADER Message-ID " + Quote(id);
}

// A server that won't tell counts as not having them.
Uids SearchForCopies(Session& session, const std::map<uint32_t, FetchedMail>& mails,
                     const std::string& rawFolder) {
    std::vector<std::string> searches;
    for (const auto& [uid, mail] : mails)
        searches.push_back(SearchForCopyOf(mail));
    Uids found;
    try {
        session.Read(rawFolder, searches, CollectFound(found));
    } catch (const Failure&) {
        // Only a search that is refused in the opened folder is passed over. When the folder
        // couldn't be opened, the failure goes up.
        if (session.IsBroken() || !session.IsOpen(rawFolder))
            throw;
    }
    return Sorted(std::move(found));
}

// Whoever files a mail wants to keep it. Another program may have marked it as deleted, and the mark would go
// along: the next one that tidies up there removes the mail.
bool TakeMarkAway(Session& session, const Uids& uids) {
    try {
        ChangeFlag(session, uids, FlagChange::Remove, kDeleted);
        return true;
    } catch (const Failure&) {
        if (session.IsBroken())
            throw;
        return false;
    }
}

// Without an id or the stamp of a server that has received it, a mail may share its identity with another
// that a program has filed in the same second.
bool IsUnmistakable(const FetchedMail& mail) {
    // The line feed put in front makes a Received on the very first line count, while the same
    // word within a line doesn't.
    const std::string section = mail.section.value_or("");
    return !IdOf(HeaderOf(section)).empty() &&
           Varnu::AsciiText::ContainsNoCase('\n' + section, "\nReceived:");
}

// A text that the server doesn't hand over equals no other.
bool HaveEqualTexts(Session& session, const std::string& rawFolder, uint32_t uid,
                    const std::string& rawOtherFolder, uint32_t otherUid) {
    // For a mail that the server left out, the brackets make an empty entry, whose section is
    // missing.
    const auto read = [&session](const std::string& folder, uint32_t uid) {
        return FetchWhole(session, folder, {uid}).mails[uid].section;
    };
    // Looked at first, as two missing texts would compare as equal.
    const auto text = read(rawFolder, uid);
    return text && text == read(rawOtherFolder, otherUid);
}

// Those of the open folder's mails that have no copy in the other folder. The others' copies are kept there,
// also those that whoever moved the mail out of there again has marked as deleted.
Uids FindUncopied(Session& session, const Uids& uids, const std::string& rawTarget) {
    // Remembered because the search for copies opens the other folder, and the callers go on with
    // the UIDs of this one.
    const std::string folder = session.GetFolder();
    const uint32_t uidValidity = session.GetUidValidity();
    const auto mails = FetchIdentities(session, folder, uids).mails;
    // Several mails may share an identity, so each copy is entered by itself.
    std::multimap<std::string, uint32_t> copies;
    if (const Uids found = SearchForCopies(session, mails, rawTarget); !found.empty()) {
        for (const auto& [uid, mail] : FetchIdentities(session, rawTarget, found).mails)
            copies.emplace(IdentityOf(mail), uid);
    }
    Uids uncopied, kept;
    for (const uint32_t uid : uids) {
        const auto mail = mails.find(uid);
        const auto [first, last] = mail == mails.end() ? std::pair(copies.end(), copies.end())
                                                       : copies.equal_range(IdentityOf(mail->second));
        // The texts are fetched only where the identity might mislead, as that costs two whole
        // mails. For a mail that wasn't fetched the range is empty, and the mail isn't touched
        // here.
        const auto copy = std::find_if(first, last, [&](const auto& other) {
            return IsUnmistakable(mail->second) ||
                   HaveEqualTexts(session, folder, uid, rawTarget, other.second);
        });
        if (copy == last) {
            uncopied.push_back(uid);
        } else {
            kept.push_back(copy->second);
            // A copy stands for one mail only. When mails 1 and 2 are alike and the target has
            // just one such mail, 1 counts as copied and 2 is still to be copied.
            copies.erase(copy);
        }
    }
    if (!kept.empty()) {
        session.Open(rawTarget);
        if (!TakeMarkAway(session, Sorted(std::move(kept))))
            uncopied = uids; // rather twice than not at all
    }
    session.Open(folder);
    // After a renumbering the same UIDs may mean other mails, and the callers would copy or delete
    // those.
    if (session.GetUidValidity() != uidValidity)
        throw Failure(
            Refused(Refusal::Layer, "The mail server has numbered the folder's mails anew", kRenumberedCode));
    return uncopied;
}

// Mails that the server won't remove lose their mark, or the next program that tidies up removes them.
void RemoveMarked(Session& session, const Uids& uids, const Uids& unmarked,
                  const std::function<void()>& expunge) {
    // A refusal to remove is held back until the other mails have their marks again, and only then
    // thrown. When the session is broken nothing more can be sent, and the failure goes up at
    // once.
    std::optional<Failure> refusal;
    ChangeFlag(session, uids, FlagChange::Add, kDeleted);
    try {
        expunge();
    } catch (const Failure& failure) {
        if (session.IsBroken())
            throw;
        refusal = failure;
        ChangeFlag(session, uids, FlagChange::Remove, kDeleted);
    }
    ChangeFlag(session, unmarked, FlagChange::Add, kDeleted);
    if (refusal)
        throw Failure(*refusal);
}

// Some servers refuse a mail with other line ends.
std::string WithNetworkLineEnds(std::string_view message) {
    std::string text;
    text.reserve(message.size());
    // The piece before a line feed still has its carriage return, if there was one, and then gets
    // only the line feed: "a\nb\r\nc" becomes "a\r\nb\r\nc". What follows the last line feed is
    // added unchanged.
    for (std::size_t end; (end = message.find('\n')) != message.npos; message.remove_prefix(end + 1))
        text.append(message.substr(0, end)).append(end > 0 && message[end - 1] == '\r' ? "\n" : "\r\n");
    text.append(message);
    return text;
}

} // namespace

// True only if the folder holds exactly these mails, no more and no fewer. The UIDs have to ascend
// without repeats. An unreadable number goes in as 0 and makes the comparison fail.
bool ConfirmUids(Session& session, const std::string& rawFolder, const Uids& uids) {
    if (uids.empty())
        return false;
    Uids fetched;
    session.Read(rawFolder, {"UID FETCH 1:* (UID)"}, [&](const Response& response) {
        if (!response.kind.Is("FETCH"))
            return;
        std::string_view rest = response.rest;
        const std::vector<Value> items = Value::Take(rest).GetItems();
        for (std::size_t i = 0; i + 1 < items.size(); i += 2) {
            if (items[i].Is("UID"))
                fetched.push_back(items[i + 1].GetNumber().value_or(0));
        }
    });
    return Sorted(std::move(fetched)) == uids;
}

void ChangeFlag(Session& session, const Uids& uids, FlagChange change, const std::string& flag) {
    RunForSets(session, "STORE", uids, WriteChange(change, flag));
}

// Returns those of the mails that the server no longer has, or has marked as deleted. The search
// follows the marking in the same exchange, and what it doesn't find is gone: of 1:5 with 1, 2 and
// 4 found, these are 3 and 5.
Uids MarkMails(Session& session, const Uids& uids, FlagChange change, const std::string& flag) {
    Uids gone;
    for (const std::string& set : FormatSets(uids)) {
        Uids found;
        // An empty search reply means that all are gone, no reply that nothing is known; the
        // second flag tells these apart.
        bool isMarked = false, isTold = false;
        const auto collect = CollectFound(found);
        const auto read = [&](const Response& response) {
            isTold = isTold || response.kind.Is("SEARCH");
            collect(response);
        };
        const auto readFirst = [&](const Response& response) {
            // Set by the first answer to STORE that isn't data. A failure before it is thrown; one
            // after it only means that nothing is told of this set's gone mails.
            isMarked = isMarked || !response.IsData();
            read(response);
        };
        try {
            session.RunEach({{"UID STORE " + set + WriteChange(change, flag), readFirst},
                             {"UID SEARCH UNDELETED UID " + set, read}});
        } catch (const Failure&) {
            if (session.IsBroken() || !isMarked)
                throw;
            isTold = false;
        }
        if (isTold)
            std::ranges::set_difference(ReadSet(set, uids.size()), Sorted(std::move(found)),
                                        std::back_inserter(gone));
    }
    return gone;
}

void DeleteMails(Session& session, const Uids& uids, Uids& unmarked) {
    // UID EXPUNGE removes only the mails it names, so the marks of others can stay.
    if (session.Has("UIDPLUS"))
        return RemoveMarked(session, uids, {}, [&] { RunForSets(session, "EXPUNGE", uids, ""); });
    // The server can only remove all mails that are marked, so those of others lose their mark meanwhile.
    Uids marked = unmarked;
    // Starts with the mails that still lack their mark from an earlier call. If the search fails,
    // the caller's list is still as it was.
    session.Run("UID SEARCH DELETED", CollectFound(marked));
    unmarked.clear();
    // Filled before the marks come off, so that the caller knows whose are missing if the line
    // dies in between. With 3 left from before, 5 and 8 found and 8 to be deleted, the list is 3,
    // 5. The UIDs to delete have to ascend.
    std::ranges::set_difference(Sorted(marked), uids, std::back_inserter(unmarked));
    ChangeFlag(session, unmarked, FlagChange::Remove, kDeleted);
    RemoveMarked(session, uids, unmarked, [&] { session.Run("EXPUNGE"); });
}

Copied CopyMails(Session& session, const Uids& uids, const std::string& rawTarget) {
    // Before the copying, as copies take their flags along. A refusal doesn't hold up the copy.
    TakeMarkAway(session, uids);
    return Transfer(session, "COPY", FindUncopied(session, uids, rawTarget), rawTarget);
}

Copied MoveMails(Session& session, const Uids& uids, const std::string& rawTarget, Uids& unmarked) {
    // The server's own MOVE is given all mails, without a look for copies in the target.
    if (session.Has("MOVE")) {
        TakeMarkAway(session, uids);
        return Transfer(session, "MOVE", uids, rawTarget);
    }
    // Nothing is deleted unless the copying came through without a failure. The result names only
    // mails that were copied now, not those that the target had already.
    const Copied copied = CopyMails(session, uids, rawTarget);
    DeleteMails(session, uids, unmarked);
    return copied;
}

bool HoldsMail(Session& session, const std::string& rawFolder, const std::string& messageId,
               const std::string& recipient) {
    constexpr std::ptrdiff_t kMost = 10; // the newest
    // The server looks for the id and the recipient as parts of the text, so what it finds are
    // candidates that isIt compares exactly.
    Uids found = SearchAnew(session, rawFolder,
                            "HEADER Message-ID " + Quote(messageId) +
                                (recipient.empty() ? "" : " TO " + Quote(recipient)));
    if (found.empty())
        return false;
    // The UIDs ascend, so the newest are at the end: of 12 found, the first two go. The min keeps
    // a shorter list whole.
    found.erase(found.begin(), found.end() - std::min(std::ssize(found), kMost));
    const auto isRecipient = [&](const json11::Json& person) {
        return strcasecmp(person["email"].string_value().c_str(), recipient.c_str()) == 0;
    };
    const auto isIt = [&](const auto& mail) {
        const json11::Json header = HeaderOf(mail.second.section.value_or(""));
        const std::string& id = header["message-id"].string_value();
        // The id may have been given without its last part: "abc" also fits "abc@host", but not
        // "abcd@host".
        return (id == messageId || id.starts_with(messageId + "@")) &&
               (recipient.empty() || std::ranges::any_of(header["to"].array_items(), isRecipient));
    };
    return std::ranges::any_of(FetchHeaders(session, rawFolder, found).mails, isIt);
}

bool AppendMail(Session& session, const std::string& rawFolder, std::string_view message) {
    const json11::Json header = HeaderOf(message);
    // Returns false when the folder has the mail already, so that filing it again doesn't double
    // it. A mail without an id is filed without asking.
    if (const std::string id = IdOf(header); !id.empty() && MayHold(session, rawFolder, id))
        return false;
    std::vector<std::string> pieces(2);
    // Before the size is taken, which the server uses to tell where the mail ends: "a\nb" has to
    // be announced as 4 bytes, not 3.
    pieces[1] = WithNetworkLineEnds(message);
    // Without a usable date the command names none, and the server takes the time of filing.
    const int date = header["date"].int_value();
    pieces[0] = "APPEND " + Quote(rawFolder) + " (\\Seen) " +
                (date > 0 ? '"' + WriteDate(date) + "\" " : "") + "{" + std::to_string(pieces[1].size()) +
                "}";
    session.RunInPieces(pieces);
    return true;
}

} // namespace Mailwire
