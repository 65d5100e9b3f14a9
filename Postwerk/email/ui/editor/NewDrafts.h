#pragma once

#include "Postwerk/email/send/reply/EMailEditContent.h"
#include "Postwerk/email/ui/editor/address/RecipientBook.h"

// The drafts with which compose windows begin. None is stored before the person has written something. UI
// thread.
namespace Varnu::PluginNS::NewDrafts {

using context_ptr = boost::shared_ptr<CEMailContext>;
using mail_ptr = boost::shared_ptr<CEMailInfo>;

// One address, or a list of them, or none: each under the name by which the account knows it.
std::vector<recipient_ptr> Addressees(const context_ptr& context, const std::string& text);

// A reply or a forward; without a mail, a new one. `first` come before the mail's own recipients.
draft_ptr Answer(const context_ptr& context, const mail_ptr& mail, draftAction_t action,
                 const std::vector<recipient_ptr>& first);
// A new mail as a link asks for it, such as "mailto:leave@example.org?subject=unsubscribe".
bool IsLink(const std::string& text);
draft_ptr ForLink(const context_ptr& context, const std::string& link);
// The same mail once more, to the same people or to nobody yet.
draft_ptr Repeat(const context_ptr& context, CEMailInfo& mail, bool toAll);

} // namespace Varnu::PluginNS::NewDrafts
