#pragma once

#include <chrono>
#include <cstdint>
#include <functional>

namespace Mailwire {

class Session;

struct IdleNews {
    bool isRefused = false;
    bool hasChanged = false;
    uint32_t joined = 0; // mails that have come in
};

// Sleeps until a mail joins the `count` ones of the open folder, is marked or goes, or the time is over. Of
// the change it tells at once, before it has taken leave of the server. Throws a Failure soon after the line
// has died, also while the computer slept.
IdleNews Idle(Session& session, uint32_t count, std::chrono::milliseconds limit,
              const std::function<void()>& onChange);

// How often the server has to prove that it is there: every minute, unless a test is in a hurry.
void SetProofInterval(std::chrono::milliseconds interval);

} // namespace Mailwire
