#pragma once

#include "Postwerk/email/ui/menu/AccountMenu.h"

#include <functional>

// The sub-menu of the folders that mails can be moved to.
namespace Varnu::PluginNS::MoveToMenu {

// Lists the inbox and the person's own folders, without those that the mails lie in. When none is left, the
// item goes.
void Fill(CAccountMenu& menu, int itemId, CApplicationResource& services,
          const std::function<bool(int folderId)>& holdsThem);

// The folder that a command id stands for, or 0.
int FolderOf(int commandId);

} // namespace Varnu::PluginNS::MoveToMenu
