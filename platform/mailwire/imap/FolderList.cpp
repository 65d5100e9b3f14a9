/*
 * Builds a folder's lists of mails and flags out of searches, and its counts out of STATUS
 * replies. SearchAnew pairs each search with the UID list that it fills: ReadFound collects from
 * either form of reply, and SortUnique then leaves the list ascending and without repeats. The set
 * differences and the binary search here depend on that order. The folder's state is taken from
 * the session only after the searches, which open the folder on their way. STATUS replies go
 * through TakeStatus instead and need no open folder.
 */
#include "platform/mailwire/imap/FolderList.h"

#include <algorithm>
#include <iterator>

namespace Mailwire {

namespace {

// Counted over a whole list, so many small ranges in a reply are stopped as well as a single huge
// one.
constexpr std::size_t kMostMails = 5'000'000; // more would be a slip of the server's, and fill the memory

// Must not return: ReadSet goes on to use both numbers of a range without looking at them again.
[[noreturn]] void BreakUnreadable(Session& session) {
    session.Break(Fault::Unreadable, "The mail server's list of the folder's mails is unreadable");
}

// As in "1:5,7".
void ReadSet(Session& session, std::string_view set, Uids& uids) {
    // Each turn cuts off one range and its comma. The last range has no comma, hence the min, and
    // a single number counts as a range from itself to itself.
    while (!set.empty()) {
        std::string_view range = set.substr(0, set.find(','));
        set.remove_prefix(std::min(range.size() + 1, set.size()));
        const std::size_t colon = range.find(':');
        std::string_view firstText = range.substr(0, colon);
        std::string_view lastText = colon == range.npos ? firstText : range.substr(colon + 1);
        const auto first = Value::Take(firstText).GetNumber(), last = Value::Take(lastText).GetNumber();
        // Looked at before the loop, so that a range such as 1:4294967295 is turned down before
        // any of it is stored. Min and max are there because IMAP lets a range run either way: 5:1
        // means the same as 1:5.
        if (!first || !last || uids.size() + std::max(*first, *last) - std::min(*first, *last) > kMostMails)
            BreakUnreadable(session);
        // The counter has 64 bits because a range may end at 4294967295, where one of 32 bits
        // would wrap to 0 and never get past the end.
        for (uint64_t uid = std::min(*first, *last); uid <= std::max(*first, *last); ++uid)
            uids.push_back(static_cast<uint32_t>(uid));
    }
}

// As in "(TAG "z5") UID ALL 1:5,7"; a search that finds nothing has no ALL.
void ReadExtended(Session& session, std::string_view rest, Uids& uids) {
    // Goes word by word and passes over all but ALL, whose next word is the set. The example above
    // leaves 1, 2, 3, 4, 5 and 7 in the list.
    while (const Value word = Value::Take(rest)) {
        if (word.Is("ALL"))
            ReadSet(session, Value::Take(rest).GetWritten(), uids);
    }
}

void ReadFound(Session& session, const Response& response, Uids& uids) {
    std::string_view rest = response.rest;
    if (response.kind.Is("ESEARCH"))
        return ReadExtended(session, rest, uids);
    // Replies of another kind yield an empty value, which ends the loop at once. A word that isn't
    // a number goes in as 0, which SortUnique drops.
    while (const Value uid = response.kind.Is("SEARCH") ? Value::Take(rest) : Value())
        uids.push_back(uid.GetNumber().value_or(0));
}

// No mail has the UID 0, which here stands for an unreadable number. After sorting and removing
// repeats there is at most one, and it is in front: 7, 0, 3, 3, 0 becomes 3, 7.
void SortUnique(Uids& uids) {
    std::ranges::sort(uids);
    uids.erase(std::unique(uids.begin(), uids.end()), uids.end());
    if (!uids.empty() && uids.front() == 0)
        uids.erase(uids.begin());
}

// Opens the folder anew.
void SearchAnew(Session& session, const std::string& rawFolder,
                const std::vector<std::pair<std::string, Uids*>>& searches) {
    const bool isExtended = session.Has("ESEARCH");
    // The listeners hold pointers to the caller's lists, which have to live until the commands
    // have run.
    std::vector<std::pair<std::string, Session::Listener>> commands;
    for (const auto& [mark, uids] : searches)
        commands.emplace_back(
            (isExtended ? "UID SEARCH RETURN (ALL) " : "UID SEARCH ") + mark,
            [&session, uids = uids](const Response& response) { ReadFound(session, response, *uids); });
    // Once for all searches. Done between them, it would have the folder opened again for each.
    session.ForgetFolder();
    if (isExtended) {
        session.ReadEach(rawFolder, commands);
    } else { // what is found for several at a time couldn't be told apart
        for (const auto& [command, listener] : commands)
            session.Read(rawFolder, {command}, listener);
    }
    for (const auto& [mark, uids] : searches)
        SortUnique(*uids);
}

// Begins with a blank, as it follows a folder name or the word STATUS. HIGHESTMODSEQ belongs to
// CONDSTORE, and a server without that could refuse the whole command over it.
std::string StatusItems(const Session& session) {
    return std::string(" (MESSAGES UIDNEXT UIDVALIDITY UNSEEN") +
           (session.Has("CONDSTORE") ? " HIGHESTMODSEQ)" : ")");
}

// Names and numbers take turns: "(MESSAGES 12 UNSEEN 3)" sets exists to 12 and unseen to 3.
// Unknown names are passed over, as is a last name without a number. What isn't told keeps its
// value, so unseen stays empty rather than 0.
void TakeStatus(std::string_view text, FolderStatus& status) {
    const std::vector<Value> items = Value::Take(text).GetItems();
    for (std::size_t i = 0; i + 1 < items.size(); i += 2) {
        // Read as a long number for the sake of HIGHESTMODSEQ, which may exceed 32 bits; the
        // others are narrowed.
        const uint64_t number = items[i + 1].GetLongNumber().value_or(0);
        if (items[i].Is("MESSAGES"))
            status.state.exists = static_cast<uint32_t>(number);
        else if (items[i].Is("UIDNEXT"))
            status.state.uidNext = static_cast<uint32_t>(number);
        else if (items[i].Is("UIDVALIDITY"))
            status.state.uidValidity = static_cast<uint32_t>(number);
        else if (items[i].Is("UNSEEN"))
            status.unseen = static_cast<uint32_t>(number);
        else if (items[i].Is("HIGHESTMODSEQ"))
            status.state.modSeq = number;
    }
}

} // namespace

// Adds up 1 for seen, 2 for answered and 4 for flagged, so a mail that is read and flagged gives
// 5. The lists must be sorted for the binary search; a UID in none of them gives 0.
int FolderList::GetFlags(uint32_t uid) const {
    const auto has = [uid](const Uids& uids) { return std::ranges::binary_search(uids, uid) ? 1 : 0; };
    return has(seen) | has(answered) << 1 | has(flagged) << 2;
}

std::map<uint32_t, int> FolderList::GetDeletedFlags() const {
    std::map<uint32_t, int> flags;
    // As the UIDs ascend, each belongs at the end of the map, and the hint spares the search for
    // its place.
    for (const uint32_t uid : deleted)
        flags.emplace_hint(flags.end(), uid, GetFlags(uid));
    return flags;
}

void FolderList::PutFlags(const std::map<uint32_t, int>& flags) {
    // The bits are those of GetFlags. Only the mails in the map change: with 9 mapped to 4, mail 9
    // leaves seen and answered and is in flagged once.
    for (const auto& [marked, flag] :
         {std::pair(&seen, 1), std::pair(&answered, 2), std::pair(&flagged, 4)}) {
        // Taking all of them out first clears the flags that a mail has lost, and keeps one that
        // it still has from being entered twice.
        std::erase_if(*marked, [&](uint32_t uid) { return flags.contains(uid); });
        for (const auto& [uid, word] : flags) {
            if (word & flag)
                marked->push_back(uid);
        }
        // The new ones were put at the end, and GetFlags needs the order back.
        std::ranges::sort(*marked);
    }
}

FolderList ReadFolderList(Session& session, const std::string& rawFolder) {
    FolderList list;
    Uids unseen;
    SearchAnew(session, rawFolder,
               {{"SEEN", &list.seen},
                {"UNSEEN", &unseen},
                {"DELETED", &list.deleted},
                {"ANSWERED", &list.answered},
                {"FLAGGED", &list.flagged}});
    list.state = session.GetFolderState();
    // A mail is either seen or unseen, so both lists together are the whole folder. With 1 and 3
    // seen, 2 and 4 unseen and 3 deleted, the list is 1, 2, 4. The list of seen mails keeps the 3.
    std::ranges::set_difference(Union(list.seen, unseen), list.deleted, std::back_inserter(list.uids));
    return list;
}

FolderList ReadMarks(Session& session, const std::string& rawFolder, Uids known, bool areMostRead) {
    FolderList list;
    Uids fewer;
    SearchAnew(session, rawFolder,
               {{areMostRead ? "UNSEEN" : "SEEN", &fewer},
                {"DELETED", &list.deleted},
                {"ANSWERED", &list.answered},
                {"FLAGGED", &list.flagged}});
    list.state = session.GetFolderState();
    // Where the unread ones were asked for, the read ones are all the others. Deleted mails are
    // joined in first, so that their flags can be told too: known 1 to 5, deleted 6 and unread 2
    // give 1, 3, 4, 5, 6. The known UIDs have to ascend.
    if (areMostRead)
        std::ranges::set_difference(Union(known, list.deleted), fewer, std::back_inserter(list.seen));
    else
        list.seen = std::move(fewer);
    list.uids = std::move(known);
    return list;
}

FolderStatus ReadStatus(Session& session, const std::string& rawFolder) {
    FolderStatus status;
    session.Run("STATUS " + Quote(rawFolder) + StatusItems(session), [&status](const Response& response) {
        // The last bracket opens the list of items, even after a name such as "Work (old)".
        // Without any bracket the rest is empty.
        if (response.kind.Is("STATUS")) // the name is the one that was asked for, however it is written
            TakeStatus(response.rest.substr(std::min(response.rest.rfind('('), response.rest.size())),
                       status);
    });
    return status;
}

std::map<std::string, FolderStatus> ReadStatuses(Session& session,
                                                 const std::vector<std::string>& rawFolders) {
    std::map<std::string, FolderStatus> statuses;
    const auto read = [&statuses](const Response& response) {
        // Other replies are replaced by an empty text, which has no name and so makes no entry in
        // the map.
        std::string_view rest = response.kind.Is("STATUS") ? response.rest : "";
        if (const Value name = Value::Take(rest))
            TakeStatus(rest, statuses[name.GetText()]);
    };
    std::vector<std::pair<std::string, Session::Listener>> commands;
    // One command then asks for every folder that the server lists. The given names aren't looked
    // at, and the result may hold others too.
    if (session.Has("LIST-STATUS")) {
        commands.emplace_back("LIST \"\" \"*\" RETURN (STATUS" + StatusItems(session) + ")", read);
    } else {
        for (const std::string& folder : rawFolders)
            commands.emplace_back("STATUS " + Quote(folder) + StatusItems(session), read);
    }
    try {
        session.RunEach(commands);
    } catch (const Failure&) {
        // A refusal keeps what the other replies have told; only a broken session is passed on.
        if (session.IsBroken())
            throw;
    }
    return statuses;
}

} // namespace Mailwire
