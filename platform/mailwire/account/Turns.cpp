/*
 * Gives each folder one holder at a time; asking again as the holder succeeds.
 */
#include "platform/mailwire/account/Turns.h"

#include <utility>

namespace Mailwire {

bool Turns::Take(const std::string& folder, const void* who, std::function<void()> whenFree) {
    Folder& turn = m_folders[folder];
    if (turn.holder && turn.holder != who) {
        turn.waiting.push_back(std::move(whenFree));
        return false;
    }
    turn.holder = who;
    return true;
}

void Turns::GiveBack(const std::string& folder, const void* who) {
    const auto found = m_folders.find(folder);
    if (found == m_folders.end() || found->second.holder != who)
        return;
    // The entry goes before the calls, since a callback may call Take at once. The first to do so
    // becomes holder, the others queue again.
    const auto waiting = std::move(found->second.waiting);
    m_folders.erase(found);
    for (const auto& whenFree : waiting)
        whenFree();
}

} // namespace Mailwire
