#include "Postwerk/email/send/loop/FinishSending.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/helper/Questions.h"

#include <set>

namespace Varnu::PluginNS {
namespace {

constexpr int kPatience = 8000; // milliseconds

std::set<std::string> ListUnsent() {
    std::set<std::string> unsent;
    for (const auto& context : G::ContextManager()->GetList())
        if (const auto services = context->AppRes())
            std::ranges::copy(services->EMailSendLoop()->GetJournal()->ListUnsent(),
                              std::inserter(unsent, unsent.end()));
    return unsent;
}

bool WaitUntilSent() {
    bool isOver = false;
    const UIPostScope end(UILoop::DelayPost([&] { isOver = true; }, kPatience));
    while (!isOver && IsSending() && CDllApplication::RunLoop()) {
    }
    return !IsSending();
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

bool IsSending() {
    return std::ranges::any_of(G::ContextManager()->GetList(), [](const auto& context) {
        const auto services = context->AppRes();
        return services && services->EMailSendLoop()->IsBusy();
    });
}

bool FinishSending() {
    const auto known = ListUnsent();
    const bool isOver = WaitUntilSent();
    if (!std::ranges::includes(known, ListUnsent())) // nobody could read why
        return false;
    return isOver || Confirm("A mail is still being sent. If you quit now, it goes out after the "
                             "next start, unless the server may have it by then. Quit now?");
}

void FinishSendingUnasked() {
    WaitUntilSent();
}

} // namespace Varnu::PluginNS
