#pragma once

#include "Postwerk/context/ContextManager.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"

namespace Varnu::UI {

// Opens an empty compose window for the current account, if there is one. UI thread.
inline void WriteNewMail() {
    PluginNS::IEMailEditorAction::CreateNewEditor(G::ContextManager()->GetCurrentContext());
}

} // namespace Varnu::UI
