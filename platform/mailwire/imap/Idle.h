#pragma once

#include <chrono>
#include <cstdint>

namespace Mailwire {

class Session;

// Sleeps until a mail joins the `count` ones of the open folder or the time is over. False when the server
// refuses.
bool Idle(Session& session, uint32_t count, std::chrono::milliseconds limit);

} // namespace Mailwire
