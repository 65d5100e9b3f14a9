#include "Postwerk/context/ApplicationResource.h"

#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/notify/AppActions.h"

namespace Varnu {

boost::shared_ptr<CBaseContextObject> CApplicationResource::GetService(AccountService id) {
    const std::lock_guard lock(m_mutex);
    boost::shared_ptr<CBaseContextObject>& service = m_services[id];
    if (!service)
        service = CAccountServices::Create(id, GetContext());
    return service;
}

void CApplicationResource::DoInit() {
    try {
        CAccountServices::Run(AccountStep::OpenDatabases, *GetContext());
    } catch (...) {
        CAccountServices::Run(AccountStep::OpenWhatIsLeft, *GetContext());
        throw;
    }
}

void CApplicationResource::Stop() {
    CAccountServices::Run(AccountStep::StopServices, *GetContext());
    ContinueStop();
}

void CApplicationResource::AsyncStop() {
    CAccountServices::Run(AccountStep::StopServices, *GetContext());
    // What the application loop and then the write loop already do for the account ends first, and who still
    // holds a service gets a second to let go.
    LoopNS::CDbLoop::GetInstance()->Check().Post(
        [self = shared_from_this(), afterWrites = CAppActions::Table().afterWaitingWrites] {
            afterWrites([self] { UILoop::DelayPost([self] { self->ContinueStop(); }, 1000); });
        });
}

void CApplicationResource::ContinueStop() {
    CAccountServices::Run(AccountStep::CloseDatabases, *GetContext());
    GetContext()->ContinueStop();
}

} // namespace Varnu
