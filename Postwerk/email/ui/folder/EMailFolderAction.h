#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {
class CEMailContext;
}

// Each opens a window that asks for a folder's name and returns at once. The window waits for the server's
// answer. UI thread.
namespace Varnu::PluginNS::EMailFolderAction {

void CreateNewFolder(const boost::shared_ptr<CEMailContext>& context);
void EditFolderName(const boost::shared_ptr<CEMailContext>& context, int folderId,
                    const std::string& currentName);

} // namespace Varnu::PluginNS::EMailFolderAction
