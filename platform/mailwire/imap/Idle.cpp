/*
 * Waits for news of the open folder with IMAP's IDLE. Idle divides the time into rounds, and each
 * round sends IDLE, follows the replies, ends with DONE and waits for the tagged answer, which
 * proves that the server is still there. The count and the news are handed from round to round,
 * and the first change or a refusal ends the waiting.
 */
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

// Keeps the number of mails in step with what the server tells unasked.
void Follow(const Response& response, uint32_t& count, IdleNews& news) {
    if (response.kind.Is("EXISTS")) {
        // The number is the new total, not the increase: 12 after 10 means that two have joined. A
        // total that is no higher is taken over without counting as news.
        const uint32_t before = std::exchange(count, response.number);
        news.joined += count > before ? count - before : 0;
        news.hasChanged |= count > before;
    } else if (response.kind.Is("EXPUNGE")) {
        // Lowered so that the next total is compared with the right one: of 10 mails one goes, and
        // a total of 10 then means that one has joined.
        count -= count > 0 ? 1 : 0;
        news.hasChanged = true;
    } else if (response.kind.Is("FETCH") || response.kind.Is("VANISHED")) {
        news.hasChanged = true;
    }
}

void IdleOnce(Session& session, uint32_t& count, Clock::time_point end, const std::function<void()>& onChange,
              IdleNews& news) {
    const auto left = [&] {
        // Rounded up, or the last part of a millisecond would become a wait of 0 and the loop
        // would spin.
        return std::clamp(std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()), 0ms,
                          kLookInterval);
    };
    bool isIdling = false;
    session.ExpectQuickAnswer(true);
    session.SendLine(std::string(kTag) + " IDLE");
    // Until the server has answered with "+", the loop goes on even past the end, since DONE may
    // only follow that answer.
    while (!isIdling || (!news.hasChanged && Clock::now() < end)) {
        if (isIdling && !session.WaitForData(left()))
            continue;
        const Response response = session.Receive();
        if (response.tag == kTag) {
            session.ExpectQuickAnswer(false);
            // The command is over before DONE was sent. That counts as a refusal unless a change
            // was told first; onChange isn't called here.
            news.isRefused = !news.hasChanged;
            return;
        }
        isIdling |= response.tag.starts_with('+');
        Follow(response, count, news);
    }
    if (news.hasChanged)
        onChange();
    session.SendLine("DONE");
    for (;;) {
        const Response response = session.Receive();
        if (response.tag == kTag)
            break;
        // News may still come in between DONE and the answer. It goes into the result, without
        // another call of onChange.
        Follow(response, count, news);
    }
    session.ExpectQuickAnswer(false);
}

} // namespace

void SetProofInterval(std::chrono::milliseconds interval) {
    g_proofInterval = interval;
}

IdleNews Idle(Session& session, uint32_t count, std::chrono::milliseconds limit,
              const std::function<void()>& onChange) {
    const auto deadline = Clock::now() + limit;
    IdleNews news;
    while (!news.hasChanged && !news.isRefused && Clock::now() < deadline) {
        // Read anew for each round, so a changed interval counts from the next round on.
        const Clock::time_point proof = Clock::now() + g_proofInterval.load();
        IdleOnce(session, count, std::min(deadline, proof), onChange, news);
    }
    return news;
}

} // namespace Mailwire
