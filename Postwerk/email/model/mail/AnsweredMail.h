#pragma once

#include "Postwerk/email/model/Forward.h"

#include <string>

// Which mail of a conversation its row shows, and which one "Reply" and "Forward" are about. A folder is the
// one from which the person looks at it (0: none). UI thread.
namespace Varnu::PluginNS::AnsweredMail {

// Whether a subject begins as those of forwarded mails do. On any thread.
bool HasForwardMark(std::string subject);

// Whether it lies only in the trash or among the junk.
bool IsThrownAway(CEMailInfo& mail);

// Whether the person has begun it in another program, which keeps its drafts on the server.
bool IsDraft(CEMailInfo& mail);

// Whether what it quotes stands nowhere else: it passes that on, begins the conversation for the person, who
// was brought in later, or answers no mail. What a website's form sends looks like an earlier mail, too.
bool BringsItsQuote(CEMailInfo& mail);

// Whether the account has passed the conversation on with it, to somebody whom an answer doesn't concern, or
// has told an organizer whether it comes.
bool IsPassedOn(CEMailInfo& mail);

// The newest, but for drafts and what was thrown away. These count only when there is nothing else, and the
// latter in its own folder, as do those that the person doesn't know yet. In Sent, where "To: Ann" stands
// above its words, the newest that was sent. Null without any.
boost::shared_ptr<CEMailInfo> Newest(CEMailGroup& conversation, int folderId, const id_set_t& unknown = {});

// The newest of those that was not passed on, or else Newest.
boost::shared_ptr<CEMailInfo> Of(CEMailGroup& conversation, int folderId, const id_set_t& unknown = {});

} // namespace Varnu::PluginNS::AnsweredMail
