/*
 * Answers a request for reminders directly from the current account's meeting manager, without a
 * thread or a queue in between.
 */
#include "Postwerk/calendar/model/CalendarDataProvider.h"

#include "DllUIWrapper/helper/LazyInstance.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/context/ContextManager.h"

namespace Varnu {
namespace {

class CCalendarDataProviderImpl : public CLazyInstanceT<CCalendarDataProviderImpl>,
                                  public ICalendarDataProvider {
public:
    void AsyncLoadAlert(int page, int time, const callback_t& callback) override {
        constexpr int kPageSize = 30;
        // Pages count from 0 and are handed out together with those before: page 0 asks for 30
        // reminders, page 2 for 90.
        const int count = (page + 1) * kPageSize;
        const auto manager = PluginNS::CMeetingManager::Of(G::ContextManager()->GetCurrentContext());
        const auto meetings = manager ? manager->GetAlertList(count, time) : PluginNS::meeting_list_t();
        // A full list hints that another page may follow; exactly 30 in all also count as full.
        // Without a manager the answer is an empty list and false.
        if (callback)
            callback(std::ssize(meetings) == count, meetings);
    }
};

} // namespace
} // namespace Varnu

Varnu::ICalendarDataProvider* G::CalendarDataProvider() {
    return Varnu::CCalendarDataProviderImpl::GetInstancePtr();
}
