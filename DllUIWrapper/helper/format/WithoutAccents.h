#pragma once

#include <string>

namespace Varnu {

// Latin, Greek and Arabic words as many people type them: "İzmir" as "Izmir", "Łódź" as "Lodz", "Ｗｅｂ" as
// "Web". UTF-8; any thread.
std::string WithoutAccents(const std::string& text);

} // namespace Varnu
