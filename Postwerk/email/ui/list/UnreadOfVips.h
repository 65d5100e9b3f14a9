#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/email/store/ConversationPlace.h"

#include <chrono>
#include <functional>

namespace Varnu::PluginNS {

// The conversations of a folder in which VIPs have written something that is unread. Few are there at once.
// Many are read behind the list, for one VIP after another, and only as often as that leaves the thread to
// the person. UI thread.
class CUnreadOfVips : public CBaseContextObject {
public:
    explicit CUnreadOfVips(std::function<void()> onChange); // that came later

    void Read(int folderId);
    void Clear();
    const conversation_places_t& GetPlaces() const { return m_places; }
    bool Contains(std::uint64_t priority) const;

private:
    void __Begin();
    void __ReadPortion(bool isLater);
    void __GoOn();

    const std::function<void()> m_onChange;
    int m_folderId = 0;
    conversation_places_t m_places;

    std::vector<int> m_waiting; // VIPs
    conversation_places_t m_read;
    std::chrono::steady_clock::duration m_work{};
    bool m_isBusy = false; // reading, or in the pause behind it
    bool m_isOutdated = false;
    CDelayPostProxy m_next;
};

} // namespace Varnu::PluginNS
