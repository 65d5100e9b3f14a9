/*
 * Tells the UI thread about changed meetings, and about the mails that carry them. The listeners
 * of meetings, rules and attendees share one path: they gather meeting ids, Announcement looks up
 * the mails at once, and the task it returns later refreshes the cache and fires the
 * notifications. They differ in how the ids are sorted and in which cache method does the refresh.
 */
#include "Postwerk/email/store/listener/Listeners.h"

#include "Postwerk/calendar/store/MeetingBeans.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/email/store/StoreClients.h"
#include "Postwerk/email/store/WriteManagerOf.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

using meeting_ids_t = std::set<std::string>;
using refresh_t = void (IMeetingCache::*)(const meeting_ids_t&);
using change_ptr = boost::shared_ptr<DbStringChangeInfo_t>;

// Looks for the mails of the modified meetings, and gives the task for the UI thread.
auto Announcement(const CBaseListener& listener, const change_ptr& change, refresh_t refresh) {
    // Queried here and not in the task, so that the UI thread doesn't wait for the database. Two
    // meetings in one mail name it once.
    id_set_t mails;
    for (const std::string& id : change->updateSet)
        for (const auto& mail : WriteManagerOf(listener)->QueryEmailsByMeetingId(id))
            mails.insert(mail->contentid);

    return [change, refresh, mails](CApplicationResource& services, CEMailUINotifyManager& notify) {
        if (const auto meetings = services.MeetingManager<IMeetingCache>()) {
            // The cache is brought up to date before either notification, as receivers may read
            // from it.
            if (!change->updateSet.empty())
                ((*meetings).*refresh)({change->updateSet.begin(), change->updateSet.end()});
            if (!change->deleteSet.empty())
                meetings->RemoveFromCache({change->deleteSet.begin(), change->deleteSet.end()});
        }
        notify.onMeetingInfoChanged.Fire(change);
        if (!mails.empty())
            notify.onEMailCalendarChanged.Fire(mails);
    };
}

// Even a deleted rule or attendee puts its meeting into updateSet, since the meeting itself
// remains; deleteSet stays empty and nothing leaves the cache. Three changed attendees of one
// meeting give a single id.
change_ptr AllModified(const auto&... lists) {
    const auto change = boost::make_shared<DbStringChangeInfo_t>();
    for (const auto* beans : {&lists...})
        for (const auto& bean : *beans)
            change->updateSet.insert(bean->meetingid);
    return change;
}

} // namespace

void CEMailMeetingBeanListener::OnBeanPorcessing() {
    const auto change = boost::make_shared<DbStringChangeInfo_t>();
    _Fill(*change, &CEMailMeetingBean::meetingid);
    _PostToUI(Announcement(*this, change, &IMeetingCache::UpdateIfExists));
}

void CEMailMeetingRuleBeanListener::OnBeanPorcessing() {
    _PostToUI(Announcement(*this, AllModified(m_modified, m_created, m_deleted),
                           &IMeetingCache::UpdateRuleIfExists));
}

void CEMailMeetingResponseBeanListener::OnBeanPorcessing() {
    _PostToUI(Announcement(*this, AllModified(m_modified, m_created, m_deleted),
                           &IMeetingCache::UpdateMembersIfExists));
}

} // namespace Varnu::PluginNS
