#pragma once

#include <string>
#include <vector>

namespace Mailwire {

class Session;

struct ListedFolder {
    std::string rawName;
    std::string attributes; // with their backslashes, joined by blanks
    std::string delimiter;  // before the name of a folder below; empty where none can be
};

// What the names of some folders begin with.
struct Namespaces {
    std::string inboxPrefix; // "INBOX." or the like where all of the person's lie below the inbox
    std::vector<std::string> personal,
        ofOthers; // of the person's own, and of those that other users can fill
};

std::vector<ListedFolder> ListFolders(Session& session);
bool IsListed(Session& session, const std::string& rawName);
bool CanBeOpened(Session& session, const std::string& rawName); // as far as the server's list tells
Namespaces ReadNamespaces(Session& session);
bool BeginsWithInbox(const std::string& rawName); // and goes on

void CreateFolder(Session& session, const std::string& rawName);
void DeleteFolder(Session& session, const std::string& rawName);
void RenameFolder(Session& session, const std::string& rawName, const std::string& newRawName);

} // namespace Mailwire
