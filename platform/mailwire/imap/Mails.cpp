#include "platform/mailwire/imap/Mails.h"

#include "platform/mailwire/imap/Session.h"

#include <libetpan/uidplus.h>

#include <algorithm>
#include <cstring>
#include <iterator>

namespace Mailwire {

namespace {

Uids Search(Session& session, mailimap_search_key* key) {
    clist* found = nullptr;
    const int outcome = mailimap_uid_search(session.Get(), nullptr, key, &found);
    mailimap_search_key_free(key);
    session.Check(outcome);
    Uids uids;
    for (clistiter* i = clist_begin(found); i; i = clist_next(i))
        uids.push_back(*static_cast<uint32_t*>(clist_content(i)));
    mailimap_search_result_free(found);
    std::sort(uids.begin(), uids.end());
    uids.erase(std::unique(uids.begin(), uids.end()), uids.end());
    return uids;
}

mailimap_search_key* SearchKey(int type) {
    return mailimap_search_key_new(type, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                   nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, 0, nullptr,
                                   nullptr, nullptr, nullptr, nullptr, nullptr, 0, nullptr, nullptr, nullptr);
}

// Empty for a mail that the program has not written.
std::string ReadOwnId(std::string_view message) {
    constexpr std::string_view name = "\r\nX-Zorvan-Guid:";
    const std::string_view header = message.substr(0, message.find("\r\n\r\n"));
    const auto line = header.find(name);
    const auto begin = line == header.npos ? line : header.find_first_not_of(" \r\n", line + name.size());
    return begin == header.npos ? "" : std::string(header.substr(begin, header.find('\r', begin) - begin));
}

// A server that won't tell counts as not having it.
bool Holds(Session& session, const std::string& rawFolder, const std::string& messageId) {
    try {
        session.Reopen(rawFolder);
        return !Search(session,
                       mailimap_search_key_new_header(strdup("Message-ID"), strdup(messageId.c_str())))
                    .empty();
    } catch (const Failure&) {
        if (session.IsBroken())
            throw;
        return false;
    }
}

} // namespace

Uids ReadUids(Session& session) {
    return Search(session, SearchKey(MAILIMAP_SEARCH_KEY_ALL));
}

void ChangeFlag(Session& session, const Uids& uids, FlagChange change, mailimap_flag* flag) {
    mailimap_flag_list* flags = mailimap_flag_list_new_empty();
    mailimap_flag_list_add(flags, flag);
    const std::unique_ptr<mailimap_store_att_flags, void (*)(mailimap_store_att_flags*)> store(
        change == FlagChange::Add ? mailimap_store_att_flags_new_add_flags_silent(flags)
                                  : mailimap_store_att_flags_new_remove_flags_silent(flags),
        mailimap_store_att_flags_free);
    ForEachSet(
        uids, [&](mailimap_set* set) { session.Check(mailimap_uid_store(session.Get(), set, store.get())); });
}

void DeleteMails(Session& session, const Uids& uids) {
    if (session.Has("UIDPLUS")) {
        ChangeFlag(session, uids, FlagChange::Add, mailimap_flag_new_deleted());
        ForEachSet(uids, [&](mailimap_set* set) { session.Check(mailimap_uid_expunge(session.Get(), set)); });
        return;
    }
    // The server can only remove all mails that are marked, so those of others lose their mark meanwhile.
    const Uids marked = Search(session, SearchKey(MAILIMAP_SEARCH_KEY_DELETED));
    Uids others;
    std::set_difference(marked.begin(), marked.end(), uids.begin(), uids.end(), std::back_inserter(others));
    ChangeFlag(session, others, FlagChange::Remove, mailimap_flag_new_deleted());
    ChangeFlag(session, uids, FlagChange::Add, mailimap_flag_new_deleted());
    session.Check(mailimap_expunge(session.Get()));
    ChangeFlag(session, others, FlagChange::Add, mailimap_flag_new_deleted());
}

void CopyMails(Session& session, const Uids& uids, const std::string& rawTarget) {
    ForEachSet(uids, [&](mailimap_set* set) {
        session.Check(mailimap_uid_copy(session.Get(), set, rawTarget.c_str()));
    });
}

void MoveMails(Session& session, const Uids& uids, const std::string& rawTarget) {
    if (session.Has("MOVE")) {
        ForEachSet(uids, [&](mailimap_set* set) {
            session.Check(mailimap_uid_move(session.Get(), set, rawTarget.c_str()));
        });
        return;
    }
    CopyMails(session, uids, rawTarget);
    DeleteMails(session, uids);
}

void AppendMail(Session& session, const std::string& rawFolder, std::string_view message) {
    if (const std::string id = ReadOwnId(message); !id.empty() && Holds(session, rawFolder, id))
        return;
    mailimap_flag_list* flags = mailimap_flag_list_new_empty();
    mailimap_flag_list_add(flags, mailimap_flag_new_seen());
    const int outcome =
        mailimap_append(session.Get(), rawFolder.c_str(), flags, nullptr, message.data(), message.size());
    mailimap_flag_list_free(flags);
    session.Check(outcome);
}

} // namespace Mailwire
