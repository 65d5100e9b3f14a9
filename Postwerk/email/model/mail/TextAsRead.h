#pragma once

#include "Postwerk/email/model/Forward.h"

#include <set>
#include <string>

// A mail's style sheet can have rules for the width of the page, for print and the like, and by them say
// another amount where it is answered, passed on or printed. So its text is taken there from here: with those
// rules as they were where the person has read it last. UI thread.
namespace Varnu::PluginNS::TextAsRead {

// `met` are the conditions that held, each as it stands behind "@media ". The width is that of the page. A
// mail that would have held the page up `isPlain`: it was shown without its styles, with what they hide.
void Note(const CEMailInfo& mail, std::set<std::string> met, int width, bool isPlain = false);

// Whether it lies in Spam or only in the trash, where spam that was thrown away can't be told from other
// mail. No picture of the web is fetched for it, as that would tell its sender that it is read.
bool IsUnwanted(CEMailInfo& mail);

// As the reading pane gets it. What is copied or dragged out of the pane into a new mail is fetched there, so
// the text of what is unwanted lacks the addresses of its pictures of the web.
std::string GetForPane(CEMailInfo& mail);

// As it is stored, when it has no such rules or wasn't read since the program has started. What is unwanted
// comes without its pictures of the web.
std::string Get(CEMailInfo& mail);

} // namespace Varnu::PluginNS::TextAsRead
