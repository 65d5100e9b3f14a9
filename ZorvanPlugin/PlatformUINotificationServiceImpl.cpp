#include "DllUIWrapper/helper/NotifyItem.h"
#include "ZorvanPlugin/PlatformUINotificationService.h"

#include <boost/make_shared.hpp>

#include <map>
#include <string>
#include <utility>

namespace {

class CPlatformUINotificationServiceImpl : public IDllUINotificationService {
public:
    void Add(const char* eventName, IPlatformNotifyItem* item, int) override {
        auto& event = m_events[eventName];
        if (!event)
            event = boost::make_shared<Event>();
        m_listeners[item] = event->Add([listener = CMiniComPointerT(item)](IMiniComBase* argument) {
            if (listener)
                listener->Fire(argument);
        });
    }

    void Fire(const char* eventName, IMiniComBase* argument) override {
        const auto found = m_events.find(eventName);
        if (found == m_events.end())
            return;
        const auto event = found->second; // a listener may clear the service
        event->Fire(argument);
    }

    // A listener may go with its subscription, and remove itself as it does. Then it must be off the list.
    void Remove(IPlatformNotifyItem* item) override { m_listeners.extract(item); }

    void Clear() override {
        const auto events = std::exchange(m_events, {});
        const auto listeners = std::exchange(m_listeners, {});
    }

private:
    using Event = Varnu::UI::CNotifyItemT<void(IMiniComBase*)>;

    std::map<std::string, boost::shared_ptr<Event>> m_events;
    std::map<IPlatformNotifyItem*, Varnu::UI::CTypedNotifyWrapper> m_listeners;
};

} // namespace

IDllUINotificationService* G::PlatformUINotificationService() {
    static CPlatformUINotificationServiceImpl service;
    return &service;
}
