#pragma once

#include <chrono>
#include <cstdint>

namespace Mailwire {

class Session;

// Sleeps until a mail joins the `count` ones of the open folder or the time is over. False when the server
// refuses. Throws a Failure soon after the line has died, also while the computer slept.
bool Idle(Session& session, uint32_t count, std::chrono::milliseconds limit);

// How often the server has to prove that it is there: every minute, unless a test is in a hurry.
void SetProofInterval(std::chrono::milliseconds interval);

} // namespace Mailwire
