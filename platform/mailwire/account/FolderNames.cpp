/*
 * Translates between the folder names that the program shows and the raw names of the server. List
 * reads the server's folders, shortens their names where that is unambiguous and remembers the raw
 * name behind each; GetRawName looks there and builds a raw name for what was not listed. The
 * mutex is released while the server is asked, so two threads may ask for the same thing, and the
 * later answer stays.
 */
#include "platform/mailwire/account/FolderNames.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "platform/mailwire/imap/FolderName.h"
#include "platform/mailwire/record/Result.h"

#include <algorithm>
#include <set>

namespace Mailwire {

namespace {

// IMAP takes this one name in any case.
bool IsInbox(const std::string& name) {
    return Varnu::AsciiText::Lower(name) == "inbox";
}

// What can't be read keeps the server's spelling.
std::string ReadableName(const std::string& rawName) {
    const std::string name = DecodeFolderName(rawName);
    // Control characters, such as a tab, make a name unreadable. The bytes are compared as
    // unsigned, or else those of UTF-8 from 128 up could count as negative and so as control
    // characters.
    const bool isReadable =
        !name.empty() && std::ranges::none_of(name, [](unsigned char c) { return c < ' '; });
    return isReadable ? name : rawName;
}

} // namespace

json11::Json::array FolderNames::List(Session& session) {
    const std::vector<ListedFolder> folders = ListFolders(session);
    // All names are gathered first, so that a clash with a folder further down the list is seen
    // too.
    std::set<std::string> rawNames;
    for (const ListedFolder& folder : folders)
        rawNames.insert(folder.rawName);
    const std::string prefix =
        std::ranges::any_of(rawNames, BeginsWithInbox) ? GetNamespaces(session).inboxPrefix : "";
    std::map<std::string, std::string> listed;
    json11::Json::array records;
    for (const auto& [rawName, attributes, delimiter] : folders) {
        const std::string rest = rawName.substr(rawName.starts_with(prefix) ? prefix.size() : 0);
        // With the prefix "INBOX.", "INBOX.Sent" becomes "Sent", unless the server also has a
        // folder "Sent" beside it. The full name also stays if the rest is empty or reads as the
        // inbox.
        const bool isTaken = rest.empty() || IsInbox(rest) || rawNames.contains(rest);
        const std::string name = ReadableName(isTaken ? rawName : rest);
        // Two raw names can read alike. The first keeps the name, as the map leads to one raw name
        // for each.
        if (!listed.emplace(name, rawName).second)
            continue;
        json11::Json::object record{{"name", name}, {"tag", attributes}, {"delimiter", delimiter}};
        if (IsOfOthers(session, rawName))
            record["isofothers"] = 1;
        records.push_back(std::move(record));
    }
    // Locked no sooner, because GetNamespaces and IsOfOthers take the same mutex, which can't be
    // locked twice by one thread.
    const std::lock_guard lock(m_mutex);
    m_listed = std::move(listed);
    if (!folders.empty())
        m_delimiter = folders.front().delimiter;
    return records;
}

bool FolderNames::HasListed() {
    const std::lock_guard lock(m_mutex);
    return m_listed.has_value();
}

std::string FolderNames::GetDelimiter() {
    const std::lock_guard lock(m_mutex);
    return m_delimiter;
}

std::string FolderNames::GetRawName(Session& session, const std::string& name) {
    if (name.empty())
        throw Failure(Refused(Refusal::Layer, "The folder has no name"));
    if (IsInbox(name))
        return "INBOX";
    std::unique_lock lock(m_mutex);
    if (!m_listed) {
        // List locks for itself. When it returns, m_listed is set, and nothing empties it again.
        lock.unlock();
        List(session);
        lock.lock();
    }
    if (const auto listed = m_listed->find(name); listed != m_listed->end())
        return listed->second;
    lock.unlock();
    const std::string prefix = GetNamespaces(session).inboxPrefix, encoded = EncodeFolderName(name);
    // A folder yet to be made gets the prefix: "Sent" turns into "INBOX.Sent", while "INBOX.Sent"
    // stays as it is.
    return encoded.starts_with(prefix) ? encoded : prefix + encoded;
}

// The longest prefix counts: some servers have one that is empty.
bool FolderNames::IsOfOthers(Session& session, const std::string& rawName) {
    const Namespaces namespaces = GetNamespaces(session);
    const auto fit = [&](const std::vector<std::string>& prefixes) {
        // Below 0, so that no match loses to an empty prefix. With "" as personal and "user." as
        // others', "user.ann" gives 5 against 0 and is another's; "Sent" gives -1 against 0 and is
        // not.
        std::ptrdiff_t longest = -1;
        for (const std::string& prefix : prefixes)
            if (rawName.starts_with(prefix))
                longest = std::max(longest, std::ssize(prefix));
        return longest;
    };
    return !IsInbox(rawName) && !namespaces.personal.empty() &&
           fit(namespaces.ofOthers) > fit(namespaces.personal);
}

Namespaces FolderNames::GetNamespaces(Session& session) {
    std::unique_lock lock(m_mutex);
    if (!m_namespaces) {
        lock.unlock();
        // If this throws, nothing is kept and the next call asks again.
        Namespaces namespaces = ReadNamespaces(session);
        lock.lock();
        m_namespaces = std::move(namespaces);
    }
    return *m_namespaces;
}

} // namespace Mailwire
