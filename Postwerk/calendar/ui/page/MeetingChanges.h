#pragma once

#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <set>
#include <string>

namespace Varnu::PluginNS {

// Tells a view of the calendar page which meetings have changed: once for all that change together, as
// hundreds of invitations may come at once and a month takes its time, and only in sight. What has changed
// meanwhile it hears when the page is shown. UI thread.
class CMeetingChanges {
public:
    using ids_t = std::set<std::string>;
    using callback_t = boost::function<void(const ids_t&)>;

    explicit CMeetingChanges(const callback_t& callback);

    void Follow(const boost::shared_ptr<CEMailContext>& context); // null: nobody's
    void Forget() { m_ids.clear(); }                              // the view has just been built

private:
    void __Gather(const DbStringChangeInfo_t& change);
    void __Tell();

    const callback_t m_callback;
    ids_t m_ids;
    int m_gathering;
    CDelayPostProxy m_timer;
    UI::CTypedNotifyWrapper m_changed, m_shown;
};

} // namespace Varnu::PluginNS
