#include "platform/mailwire/imap/Idle.h"

#include "platform/mailwire/imap/Session.h"

#include <algorithm>
#include <atomic>
#include <utility>

namespace Mailwire {

namespace {

using namespace std::chrono_literals;
using Clock = BootClock;

constexpr const char* kTag = "idle";
constexpr std::chrono::milliseconds kLookInterval = 10s; // at the clock, which jumps after a sleep

std::atomic<std::chrono::milliseconds> g_proofInterval{1min};

// Keeps the number of mails in step with what the server tells unasked; true when it grew.
bool Follow(const Response& response, uint32_t& count) {
    if (response.kind.Is("EXISTS"))
        return std::exchange(count, response.number) < response.number;
    if (response.kind.Is("EXPUNGE") && count > 0)
        --count;
    return false;
}

// False when the server refuses, or ends it by itself and has told nothing.
bool IdleOnce(Session& session, uint32_t& count, Clock::time_point end, bool& grew) {
    const auto left = [&] {
        return std::clamp(std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()), 0ms,
                          kLookInterval);
    };
    bool isIdling = false;
    session.ExpectQuickAnswer(true);
    session.SendLine(std::string(kTag) + " IDLE");
    while (!isIdling || (!grew && Clock::now() < end)) {
        if (isIdling && !session.WaitForData(left()))
            continue;
        const Response response = session.Receive();
        if (response.tag == kTag) {
            session.ExpectQuickAnswer(false);
            return grew;
        }
        isIdling |= response.tag.starts_with('+');
        grew |= Follow(response, count);
    }
    session.SendLine("DONE");
    for (;;) {
        const Response response = session.Receive();
        if (response.tag == kTag)
            break;
        grew |= Follow(response, count);
    }
    session.ExpectQuickAnswer(false);
    return true;
}

} // namespace

void SetProofInterval(std::chrono::milliseconds interval) {
    g_proofInterval = interval;
}

bool Idle(Session& session, uint32_t count, std::chrono::milliseconds limit) {
    const auto deadline = Clock::now() + limit;
    for (bool grew = false; !grew && Clock::now() < deadline;) {
        const Clock::time_point proof = Clock::now() + g_proofInterval.load();
        if (!IdleOnce(session, count, std::min(deadline, proof), grew))
            return false;
    }
    return true;
}

} // namespace Mailwire
