#include "Postwerk/notify/AppActions.h"

#include "DllUIWrapper/helper/Callback.h"
#include "Postwerk/context/ContextManager.h"

namespace Varnu {

app_actions_t& CAppActions::Table() {
    static app_actions_t table;
    return table;
}

void CAppActions::CreateNewEditor() {
    if (const auto context = G::ContextManager()->GetCurrentContext())
        CallCopy(Table().createNewEditor, context);
}

void CAppActions::ReceiveAllEMail() {
    CallCopy(Table().receiveAllEMail);
}

} // namespace Varnu
