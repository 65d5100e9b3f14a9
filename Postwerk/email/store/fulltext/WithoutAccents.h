#pragma once

#include <string>

namespace Varnu::PluginNS {

// UTF-8 in Latin or Greek letters as many people type it: "İzmir" as "Izmir", "Łódź" as "Lodz". Any thread.
std::string WithoutAccents(const std::string& text);

} // namespace Varnu::PluginNS
