#pragma once

#include <string>

// Stands in a draft for the quoted text of a mail that is still on the server. The editor shows it as a note
// and puts the text in its place; what is sent has neither. UI thread.
namespace Varnu::PluginNS::AwaitedText {

std::string MarkFor(int mailId, bool greets = false); // each recipient by name, as a mail of the person did
std::string MarkForLost(int mailId);                  // the mail was deleted before its text came
int FindMailId(const std::string& draft);             // 0: nothing is awaited; negative: it is lost
bool Greets(const std::string& draft);

} // namespace Varnu::PluginNS::AwaitedText
