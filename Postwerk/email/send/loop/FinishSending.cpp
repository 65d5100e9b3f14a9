#include "Postwerk/email/send/loop/FinishSending.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

namespace Varnu::PluginNS {
namespace {

constexpr int kPatience = 8000; // milliseconds

bool IsBusy() {
    return std::ranges::any_of(G::ContextManager()->GetList(), [](const auto& context) {
        const auto services = context->AppRes();
        return services && services->EMailSendLoop()->IsBusy();
    });
}

bool WaitUntilSent() {
    bool isOver = false;
    const UIPostScope end(UILoop::DelayPost([&] { isOver = true; }, kPatience));
    while (!isOver && IsBusy() && CDllApplication::RunLoop()) {
    }
    return !IsBusy();
}

} // namespace

bool FinishSaving() {
    const auto accounts = G::ContextManager()->GetList();
    const auto isSaved = [](const auto& context) {
        const auto drafts = EMailNS::CEMailDraftManager::Of(context);
        return !drafts || drafts->AwaitWrites();
    };
    return std::ranges::all_of(accounts, isSaved) ||
           Confirm(
               "Some of what you have written could not be saved. The disk may be full. Quit all the same?");
}

bool FinishSending() {
    if (!IsBusy())
        return true;
    if (!WaitUntilSent() && !Confirm("A mail is still being sent. If you quit now, it goes out after the "
                                     "next start, unless the server may have it by then. Quit now?"))
        return false;
    bool cancel = false; // the person may have gone on writing meanwhile
    G::GlobalNotificationManager()->onAppCloseQuery.Fire(&cancel);
    return !cancel;
}

void FinishSendingUnasked() {
    WaitUntilSent();
}

} // namespace Varnu::PluginNS
