#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"

#include <boost/weak_ptr.hpp>

#include <map>
#include <optional>
#include <vector>

namespace Varnu::PluginNS {
class CEMailMeetingInfo;
}

namespace Varnu::UI {

class CSingleReminderForm;

// Opens the reminders of all accounts as they come due, for as long as it is held. It must be there before
// the accounts are loaded. UI thread.
class ICalendarAlarmTimerProxy {
public:
    static boost::shared_ptr<ICalendarAlarmTimerProxy> CreateNew();
    virtual ~ICalendarAlarmTimerProxy() = default;
};

class CCalendarAlarmTimerProxy : public ICalendarAlarmTimerProxy {
public:
    void Register();
    // One look at the clock; the next follows in a minute.
    void __CheckRemindItem();

private:
    using key_t = std::pair<int, std::string>; // account and meeting

    void __RemindOf(const boost::shared_ptr<CEMailContext>& context, int now);
    boost::shared_ptr<PluginNS::CEMailMeetingInfo>
    __FindRemindedElsewhere(const boost::shared_ptr<CEMailContext>& context,
                            PluginNS::CEMailMeetingInfo& meeting, int time) const;
    void __Remind(const boost::shared_ptr<PluginNS::CEMailMeetingInfo>& meeting);

    CDelayPostProxy m_timer;
    std::vector<boost::shared_ptr<CEMailContext>> m_accounts;
    std::optional<int> m_lastCheck;
    std::map<key_t, int> m_shown; // the time for which each reminded last
    std::map<key_t, boost::weak_ptr<CSingleReminderForm>> m_windows;
    CTypedNotifyWrapper m_accountsChanged;
};

} // namespace Varnu::UI
