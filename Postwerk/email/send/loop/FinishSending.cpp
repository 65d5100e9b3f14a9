/*
 * Holds the end of the program back until drafts are stored and mails under way have left, and
 * asks the person only where that doesn't succeed. Saving is judged by each account's draft
 * manager, sending by whether an account's send loop is busy. An account without these services
 * holds nothing up.
 */
#include "Postwerk/email/send/loop/FinishSending.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/send/draft/AttachedCopies.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/helper/Questions.h"

namespace Varnu::PluginNS {
namespace {

constexpr int kPatience = 8000; // milliseconds

bool WaitUntilSent() {
    bool isOver = false;
    const UIPostScope end(UILoop::DelayPost([&] { isOver = true; }, kPatience));
    // Running the loop here lets posts to the UI thread still be handled, among them the results
    // of the sending that is awaited. It ends when nothing is busy, after 8 seconds, or when
    // RunLoop returns false.
    while (!isOver && IsSending() && CDllApplication::RunLoop()) {
    }
    return !IsSending();
}

} // namespace

bool FinishSaving() {
    CAttachedCopies::Finish();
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
    return WaitUntilSent() || Confirm("A mail is still being sent. If you quit now, it goes out after the "
                                      "next start, unless the server may have it by then. Quit now?");
}

void FinishSendingUnasked() {
    WaitUntilSent();
}

} // namespace Varnu::PluginNS
