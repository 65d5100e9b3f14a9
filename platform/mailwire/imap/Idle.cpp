#include "platform/mailwire/imap/Idle.h"

#include "platform/mailwire/imap/Session.h"

#include <utility>

namespace Mailwire {

namespace {

using Clock = std::chrono::steady_clock;

constexpr const char* kTag = "idle";

// Keeps the number of mails in step with what the server tells unasked; true when it grew.
bool Follow(const Response& response, uint32_t& count) {
    if (response.kind.Is("EXISTS"))
        return std::exchange(count, response.number) < response.number;
    if (response.kind.Is("EXPUNGE") && count > 0)
        --count;
    return false;
}

} // namespace

bool Idle(Session& session, uint32_t count, std::chrono::milliseconds limit) {
    const auto deadline = Clock::now() + limit;
    const auto left = [&] { return std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now()); };
    bool grew = false;
    bool isIdling = false;
    session.SendLine(std::string(kTag) + " IDLE");
    while (!isIdling || (!grew && session.WaitForData(left()))) {
        const Response response = session.Receive();
        if (response.tag == kTag)
            return grew;
        isIdling |= response.tag.starts_with('+');
        grew |= Follow(response, count);
    }
    session.SendLine("DONE");
    while (session.Receive().tag != kTag) {
    }
    return true;
}

} // namespace Mailwire
