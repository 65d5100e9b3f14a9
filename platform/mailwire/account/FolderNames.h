#pragma once

#include "platform/json11/Json.h"
#include "platform/mailwire/imap/Folders.h"

#include <map>
#include <mutex>
#include <optional>
#include <string>

namespace Mailwire {

// Between the names that the program has for folders and the server's. The program's are UTF-8, and lack the
// "INBOX." below which some servers keep every folder. Any thread; the server is asked for what is not known.
class FolderNames {
public:
    json11::Json::array List(Session& session); // folder records
    bool HasListed();
    std::string GetDelimiter(); // before the names of sub-folders; empty while it is not known
    std::string GetRawName(Session& session, const std::string& name);
    bool IsOfOthers(Session& session, const std::string& rawName); // another user shares it

private:
    Namespaces GetNamespaces(Session& session);

    std::mutex m_mutex;
    std::optional<std::map<std::string, std::string>> m_listed; // raw names
    std::optional<Namespaces> m_namespaces;
    std::string m_delimiter;
};

} // namespace Mailwire
