#pragma once

#include <filesystem>
#include <functional>
#include <string>

namespace Varnu::PluginNS::EMailNS {

// Gives every text in an account's folder that may refer to a file which the person has attached, pasted or
// put into a signature: drafts and what waits to be sent, appointments, settings, and what was typed. Throws
// when one of them can't be read. Write loop.
void VisitStoredTexts(const std::filesystem::path& accountFolder,
                      const std::function<void(const std::string&)>& visit);

} // namespace Varnu::PluginNS::EMailNS
