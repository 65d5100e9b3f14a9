#pragma once

#include <string>
#include <vector>

namespace Mailwire {

class Session;

struct ListedFolder {
    std::string rawName;
    std::string attributes; // with their backslashes, joined by blanks
};

std::vector<ListedFolder> ListFolders(Session& session);
void CreateFolder(Session& session, const std::string& rawName);
void DeleteFolder(Session& session, const std::string& rawName);
void RenameFolder(Session& session, const std::string& rawName, const std::string& newRawName);

} // namespace Mailwire
