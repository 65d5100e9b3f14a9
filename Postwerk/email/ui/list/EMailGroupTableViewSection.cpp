/*
 * Turns a source's conversations into table sections and keeps them in step with the store.
 * Notifications end in a delayed rebuild, in a reading of the places behind the first page, or in
 * nothing. A rebuild reads the first page, merges it into m_listed, sorts that into sections and
 * tells the host. The rest is read in portions between other work of the thread, and leads to
 * another rebuild only where it changed something. The adapter methods answer from m_sections
 * alone and load a conversation when its row is drawn. Sections from the last build also decide
 * which row stays where it was.
 */
#include "Postwerk/email/ui/list/EMailGroupTableViewSection.h"

#include "DllUIWrapper/controls/table/LoadingCellView.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/store/EMailDatabaseLifeCycle.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/email/ui/list/EMailDayCellView.h"
#include "Postwerk/email/ui/list/EMailGroupInfoCellView.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <algorithm>
#include <ctime>
#include <iterator>
#include <map>

namespace Varnu::PluginNS {
namespace {

constexpr int kRebuildDelay = 100;
constexpr int kReadOnDelay = 50; // first the person sees what has been read
// After a reading of 200 ms the next one waits 800 ms, so reading takes about a fifth of the time
// at most. One of 10 ms would give 40, and kReadOnDelay raises that to 50.
constexpr int kPausePerWork = 4;
constexpr std::chrono::milliseconds kAtOnce(15); // what takes less needs no portions
constexpr int kDayWatch = 20'000; // a timer until midnight would stand still while the machine sleeps

// A second click within it means the row that the first one has hit.
constexpr int kDoubleClick = 600;

// Section types beyond the days.
constexpr int kVipUnread = label_earlier + 1;
// Must stay above all section types, because GetItemId counts the conversations' ids upwards from
// here.
constexpr int kLoading = kVipUnread + 1;
// Both are text ids and marks at once: m_obstacle points to one of them or is null, and is
// compared by address. A copy of the text elsewhere would not be recognised.
constexpr char kAway[] = "The server can't be reached.",
               kRefuses[] = "The mail server refuses to open this folder.";

int Today() {
    return TimeHelper::FetchDate(unsigned(std::time(nullptr)));
}

// GetViewType chooses among these and GetView builds the cell to match, so a new kind needs a
// branch in both.
enum view_type_t { kRowView, kDayView, kLoadingView, kEarlierView, kOfflineView };

struct EMailOfflineCellView : UI::CLayoutCellT<EMailOfflineCellView> {
    static constexpr const char* kLayout = "email/email_offline_cell.xml";

    static ZQ::UI::IUIObject* Show(const char* textId, ZQ::UI::IUIObject* reused) {
        EMailOfflineCellView* const cell = HandleView(reused);
        cell->FindControl("state")->SetText(LangUtils::GetMText(textId));
        return cell->GetControl();
    }
};

// Keeps just id, date and priority, so that a long list can be held and compared without its
// conversations and their mails.
conversation_places_t PlacesOf(const email_group_list_t& groups) {
    conversation_places_t places;
    for (const auto& group : groups)
        places.push_back({group->GetGroupId(), group->GetDate(), group->GetDisplayPriority()});
    return places;
}

// Goes before the first place that it is above, or to the end if there is none: priority 60 put
// into 90, 70, 50 gives 90, 70, 60, 50. The list must be in order already.
void Insert(const conversation_place_t& place, conversation_places_t& places) {
    places.insert(std::ranges::find_if(places, [&](const auto& other) { return place.IsAbove(other); }),
                  place);
}

} // namespace

// A change among the VIPs' conversations only needs the sections built again from memory, so it
// skips the delay and the reading of the first page.
CEMailGroupTableViewSection::CEMailGroupTableViewSection() : m_vips([this] { __Rebuild(); }) {
    m_rebuildDelay.SetCallback([this] { __DirectLoadMoreAndRefresh(); });
    m_readOn.SetCallback([this] { __ReadOn(); });
    // Day labels are relative to today, so a list that nothing else changes would still show
    // yesterday's mails as today's. The zone counts too, as another one can move a mail to another
    // day. The timer starts itself again each time.
    m_dayWatch.SetCallback([this] {
        if (m_source && (Today() != m_builtOn || TimeHelper::GetTimeZone() != m_builtIn))
            __BatchLoadMoreAndRefresh();
        m_dayWatch.StartDelayPost(kDayWatch);
    });
    m_syncStart.SetCallback(
        [this] { GetContext()->AppRes()->EMailFolderSyncManager()->CheckAndSyncFolder(m_folderId); });
}

void CEMailGroupTableViewSection::_OnContextChanged() {
    // Comes first, so that nothing of the former context's list is left. Folder 0 also keeps
    // __GetFolder from touching the context, which may be null here.
    SetDataSource(nullptr, 0, 0);
    m_vips.SetContext(GetContext());
    m_subscriptions.clear();
    const auto hub = GetContext() ? GetContext()->UINotifyManager() : nullptr;
    if (!hub)
        return;
    m_subscriptions.push_back(
        hub->onEMailGroupDbChange.Add([this](const auto& change) { __OnGroupsChanged(*change); }));
    // The event carries a base type. Changes that bring no set of mails fail the cast and are
    // passed over.
    m_subscriptions.push_back(hub->onEMailLinkerDbChange.Add([this](const auto& change) {
        if (const auto* links = dynamic_cast<const DbChangeInfoAndEMailSetInfo_t*>(change.get()))
            __OnLinksChanged(*links);
    }));
    m_subscriptions.push_back(hub->onEMailInFolderSyncFinished.Add([this](int folderId, int status) {
        if (folderId == m_folderId)
            __OnSyncFinished(status == kFolderSynced ? nullptr : status == kFolderRefused ? kRefuses : kAway);
    }));
    // This one comes from the global manager and not from the context's hub. VIPs have their own
    // section only in the inbox, so other folders needn't react.
    m_subscriptions.push_back(G::GlobalNotificationManager()->onVIPContactGroupTypeChanged.Add([this] {
        if (m_folderType == folder_inbox)
            __BatchLoadMoreAndRefresh();
    }));
    // The folder's record may learn of the end of its synchronisation later than the list does.
    m_subscriptions.push_back(hub->onEMailFolderDbChanged.Add([this](const auto&) {
        // The folder is looked up only while the last row waits for the server. Once all is
        // synchronised, the rebuild sets m_more anew and that row goes.
        const auto folder = m_more == More::OnServer ? __GetFolder() : nullptr;
        if (folder && folder->IsAllSynced())
            __BatchLoadMoreAndRefresh();
    }));
}

void CEMailGroupTableViewSection::SetDataSource(const boost::shared_ptr<IEMailGroupDataSource>& source,
                                                int folderId, int categoryGroupId) {
    // m_rebuildDelay is left out on purpose of the flag: stopping it while m_isRebuildDue is true
    // would leave the flag set, and no later request could start the timer again.
    for (CDelayPostProxy* delay : {&m_readOn, &m_syncStart})
        delay->StopDelayPost();
    m_reading = Reading::None;
    // With the former source's bookmark left in place, the new source would be read from the
    // middle, and its places would be added to those in m_read.
    m_readUntil.reset();
    m_isWhole = false;
    for (conversation_places_t* places : {&m_read, &m_firstPage, &m_listed})
        places->clear();
    m_vips.Clear();
    // The next build looks here for the opened conversation's former place, so rows of another
    // source must not remain.
    m_sections.clear();
    m_shownMails.clear();
    m_more = More::None;

    m_source = source;
    m_folderId = folderId;
    m_categoryGroupId = categoryGroupId;
    const auto folder = __GetFolder();
    m_folderType =
        folder ? GetContext()->AppRes()->EMailFolderMapping()->GetFolderType(folderId) : folder_normal;
    const auto network = GetContext() ? GetContext()->NetworkSolution() : nullptr;
    const bool isAway = folder ? folder->HasNetworkError() : network && network->IsServerAway();
    m_obstacle = isAway ? kAway : nullptr;
    // The delay of 0 lets the caller finish before the synchronisation starts. The callback takes
    // m_folderId when it fires, so after quick changes of folder only the last one is checked.
    if (folderId > 0)
        m_syncStart.StartDelayPost(0);
    if (source)
        __BatchLoadMoreAndRefresh();
    m_dayWatch.StartDelayPost(kDayWatch);
}

boost::shared_ptr<CEMailFolder> CEMailGroupTableViewSection::__GetFolder() const {
    return m_folderId > 0 ? GetContext()->AppRes()->EMailFolderManager()->GetFolderByRecordId(m_folderId)
                          : nullptr;
}

int CEMailGroupTableViewSection::GetFollowedId() const {
    return m_source ? m_source->GetFolderId() : 0;
}

// The timer isn't started again by later requests, so a steady stream of changes can't put the
// rebuild off. If OnOpened has set the flag, the wait may be up to 600 ms instead of 100.
void CEMailGroupTableViewSection::__BatchLoadMoreAndRefresh() {
    if (!std::exchange(m_isRebuildDue, true)) // one that is due already shows a new source
        m_rebuildDelay.StartDelayPost(kRebuildDelay);
}

void CEMailGroupTableViewSection::__DirectLoadMoreAndRefresh() {
    // Reset before the check of the source, as a rebuild that finds none must still let the next
    // request start the timer.
    m_isRebuildDue = false;
    if (!m_source)
        return;
    __ReadFirstPage();
    // If the last full reading took less than 15 ms, the next is done right here and the list is
    // built once instead of twice. This needs a list that was whole before and no reading halfway
    // through; a new source therefore shows its first page first.
    const bool isQuick = m_isWhole && !m_readUntil && m_readingTime < kAtOnce;
    if (m_source->HasMore() && !(isQuick && __ReadPortion()))
        __ReadOnSoon();
    __Rebuild();
}

// Works on the places in memory. The host is told after the sections are complete, because it will
// ask for counts and rows.
void CEMailGroupTableViewSection::__Rebuild() {
    __BuildCells();
    if (m_host)
        m_host->Refresh();
}

void CEMailGroupTableViewSection::__ReadFirstPage() {
    const email_group_list_t groups = m_source->GetList();
    m_firstPage = PlacesOf(groups);
    __MergeFirstPage();

    m_shownMails.clear();
    if (m_folderType == folder_inbox)
        m_vips.Read(m_folderId);
    // The sum is that of the first page only, and 0 if the source follows no folder.
    const int listed = GetFollowedId() > 0 ? __NoteMailsInFolder(groups) : 0;
    if (m_folderId > 0)
        GetContext()->AppRes()->EMailFolderSyncManager()->SyncToEMailIndex(m_folderId, listed);
}

// The page is newer than what is known of the others.
void CEMailGroupTableViewSection::__MergeFirstPage() {
    // Without more to come the page is the whole list, so older places must not be added to it.
    if (!m_source->HasMore() || m_firstPage.empty()) {
        m_listed = m_firstPage;
        return;
    }
    id_set_t inPage;
    for (const auto& place : m_firstPage)
        inPage.insert(place.groupId);
    // Example by priority: the page has A at 90 and B at 70, and C at 80, A at 60 and D at 50 were
    // known. C would belong within the page but isn't there, so it is dropped; A's old place is
    // dropped for its new one; D lies below and stays. The result is A, B, D.
    conversation_places_t merged = m_firstPage;
    std::ranges::copy_if(m_listed, std::back_inserter(merged), [&](const conversation_place_t& place) {
        return m_firstPage.back().IsAbove(place) && !inPage.contains(place.groupId);
    });
    m_listed = std::move(merged);
}

// Long lists are read often only as long as that leaves the thread to the person.
void CEMailGroupTableViewSection::__ReadOnSoon() {
    // The portions read so far may lack the change, so another round has to follow this one. While
    // a reading is only due, it will see the change anyway and nothing needs to be noted.
    if (m_reading == Reading::Begun)
        m_reading = Reading::Outdated;
    if (m_reading != Reading::None)
        return;
    m_reading = Reading::Due;
    const auto worked = std::chrono::duration_cast<std::chrono::milliseconds>(m_readingTime);
    m_readOn.StartDelayPost(std::max(kReadOnDelay, kPausePerWork * int(worked.count())));
}

// Reads one portion for each turn of the timer. Until the last is in, the delay of 0 gives the
// thread back between them, and m_listed stays as it was.
void CEMailGroupTableViewSection::__ReadOn() {
    if (m_reading == Reading::Due)
        m_reading = Reading::Begun;
    const conversation_places_t former = m_listed;
    const bool wasWhole = m_isWhole;
    if (!__ReadPortion())
        return m_readOn.StartDelayPost(0);
    // The state has to be None before __ReadOnSoon is called, or that would return without
    // starting the next round.
    if (std::exchange(m_reading, Reading::None) == Reading::Outdated)
        __ReadOnSoon();
    // Wholeness counts even if the places are equal: a first reading that finds nothing beyond the
    // page must still take the loading row away.
    if (wasWhole != m_isWhole || former != m_listed)
        __Rebuild();
}

// True when that was the last one.
bool CEMailGroupTableViewSection::__ReadPortion() {
    // No bookmark means that a new round begins. Otherwise the time is added up over the portions,
    // as the pause and the choice to read at once go by the whole round.
    if (!m_readUntil)
        m_readingTime = {};
    const auto start = std::chrono::steady_clock::now();
    m_source->ReadOn(m_readUntil, m_read);
    m_readingTime += std::chrono::steady_clock::now() - start;
    if (m_readUntil)
        return false;
    if (!m_read.empty()) { // else the first conversation is still awaited
        // The exchange also empties m_read for the next round. The first page may have been read
        // again since this round's first portions, so it is merged over them once more.
        m_listed = std::exchange(m_read, {});
        m_isWhole = true;
        __MergeFirstPage();
    }
    return true;
}

void CEMailGroupTableViewSection::__BuildCells() {
    m_builtOn = Today();
    m_builtIn = TimeHelper::GetTimeZone();
    // Both calls look at the sections of the last build and must come before these are cleared.
    // The first one sets m_keepsOpened, to which the second result is then added.
    const conversation_places_t ofVips = __GetVipPlaces();
    const auto answered = __GetAnsweredPlace();
    m_keepsOpened |= answered.has_value();
    m_sections.clear();
    id_set_t vips;
    for (const auto& vip : ofVips)
        vips.insert(vip.groupId);
    if (!vips.empty())
        m_sections.push_back({kVipUnread, ofVips});

    // The map puts the sections in the order of their labels, while each keeps the order of
    // m_listed. The VIPs' section has the highest type and is still first, since it was added
    // before.
    std::map<int, conversation_places_t> days;
    int earlier = 0; // the latest date that is known to be so: most are below it
    for (const auto& place : m_listed) {
        if (vips.contains(place.groupId) || (answered && answered->groupId == place.groupId))
            continue;
        // Once a mail of date 5000 has turned out to be earlier, one of 4000 gets the same label
        // without any reckoning of days.
        const int label = place.date < earlier
                              ? label_earlier
                              : TimeHelper::TimeLabelContent(TimeHelper::FetchDate(place.date));
        if (label == label_earlier)
            earlier = std::max(earlier, place.date);
        days[label].push_back(place);
    }
    // It goes back under its former date, and that place is then found again by the next build. So
    // it holds its position through further rebuilds until the person opens another conversation.
    if (answered && !vips.contains(answered->groupId))
        Insert(*answered, days[TimeHelper::TimeLabelContent(TimeHelper::FetchDate(answered->date))]);
    for (auto& [label, ofDay] : days)
        m_sections.push_back({label, std::move(ofDay)});

    const auto folder = __GetFolder();
    // The store comes first: only when its list is whole does the last row stand for mails still
    // to come from the server.
    m_more = m_source->HasMore() && !m_isWhole  ? More::InStore
             : folder && !folder->IsAllSynced() ? More::OnServer
                                                : More::None;
}

// Who reads one after the other goes on with the next. The one that is open stays above it, though it was
// read.
conversation_places_t CEMailGroupTableViewSection::__GetVipPlaces() {
    constexpr auto id = &conversation_place_t::groupId;
    conversation_places_t places = m_vips.GetPlaces();
    const int opened = m_host ? m_host->GetOpenedId() : 0;
    const auto place = std::ranges::find(m_listed, opened, id);
    // Kept only if the last build showed it among the VIPs and it is no longer one of their
    // unread. The VIPs' section can only be the front one, so no other is searched.
    m_keepsOpened = place != m_listed.end() && !m_sections.empty() && m_sections.front().type == kVipUnread &&
                    std::ranges::count(m_sections.front().groups, opened, id) &&
                    !std::ranges::count(places, opened, id);
    if (m_keepsOpened)
        Insert(*place, places);
    return places;
}

// Nor does the person's answer take the one that is open to the top: the next one is still below it. Gives
// where it stood.
std::optional<conversation_place_t> CEMailGroupTableViewSection::__GetAnsweredPlace() const {
    if (m_folderType == folder_sent) // there, people look at the top for what has gone out
        return {};
    constexpr auto id = &conversation_place_t::groupId;
    const int opened = m_host ? m_host->GetOpenedId() : 0;
    const auto place = std::ranges::find(m_listed, opened, id);
    if (place == m_listed.end())
        return {};
    for (const auto& section : m_sections) {
        const auto former = std::ranges::find(section.groups, opened, id);
        if (former == section.groups.end())
            continue;
        // The conversation is loaded only if it has risen above its former place. If the newest
        // mail is the person's own it stays there; one from somebody else lets it move up.
        const auto group =
            place->IsAbove(*former) ? GetContext()->AppRes()->EMailGroupManager()->GetGroup(opened) : nullptr;
        const auto newest = group ? group->GetEMail() : nullptr;
        return newest && newest->IsFromPerson() ? std::optional(*former) : std::nullopt;
    }
    return {};
}

// Does nothing unless the last build held a row back. The wait keeps the rows from shifting
// between the two clicks of a double click, and a rebuild that is already due keeps its own time.
void CEMailGroupTableViewSection::OnOpened() {
    if (m_keepsOpened && !std::exchange(m_isRebuildDue, true))
        m_rebuildDelay.StartDelayPost(kDoubleClick);
}

// Gives the number of the conversations' links into the folder.
int CEMailGroupTableViewSection::__NoteMailsInFolder(const email_group_list_t& groups) {
    const int folderId = GetFollowedId();
    int count = 0;
    for (const auto& group : groups)
        for (const auto& mail : group->GetEMailList())
            if (const int links = mail->GetLinkListCountForFolder(folderId)) {
                // A mail with two links into the folder adds 2 to the count but one id to the set.
                count += links;
                m_shownMails.insert(mail->GetRecordId());
            }
    return count;
}

// The text id of what keeps the rest from coming, or null.
const char* CEMailGroupTableViewSection::__GetObstacle() const {
    const bool noFolders =
        m_folderId == 0 && GetContext()->AppRes()->EMailFolderMapping()->GetFolderId(folder_inbox) == 0;
    if (noFolders && CEMailDatabaseLifeCycle::HasTrouble(*GetContext()))
        return "The mail of this account can't be opened.";
    // A folder that is opened while the connection is down would hear of it only from the next attempt.
    const auto network = GetContext()->NetworkSolution();
    // The connection's present state goes before the result of the last synchronisation.
    const char* const obstacle = network && network->IsServerAway() ? kAway : m_obstacle;
    if (obstacle == kRefuses && !m_sections.empty()) // it has opened it, and withholds single mails
        return nullptr;
    return noFolders || m_more == More::OnServer ? obstacle : nullptr;
}

// In its place. Those of VIPs stand apart, and not for long.
bool CEMailGroupTableViewSection::__IsListed(std::uint64_t priority) const {
    // The search relies on m_listed falling by priority. A priority that belongs to a VIP's
    // conversation counts as not listed, so that its change leads to a rebuild.
    return std::ranges::binary_search(m_listed, priority, std::greater(), &conversation_place_t::priority) &&
           !m_vips.Contains(priority);
}

bool CEMailGroupTableViewSection::__IsInFirstPage(std::uint64_t priority) const {
    // If the page ends at 70, a change at 75 concerns it and one at 60 doesn't. VIPs'
    // conversations count as part of it wherever they stand, since they are read together with it.
    return !m_source->HasMore() || m_firstPage.empty() || priority >= m_firstPage.back().priority ||
           m_vips.Contains(priority);
}

// A conversation that changed without moving is drawn anew by its row.
void CEMailGroupTableViewSection::__OnGroupsChanged(const DbChangeInfoAndFolderChange_t& change) {
    const int folderId = GetFollowedId();
    std::set<std::uint64_t> moved;
    const auto inFolder = change.folderPriorityMap.find(folderId);
    if (folderId > 0 && inFolder != change.folderPriorityMap.end() && inFolder->second)
        std::ranges::copy_if(*inFolder->second, std::inserter(moved, moved.end()),
                             [this](std::uint64_t priority) { return !__IsListed(priority); });
    // Taken out at once, or the next merge would carry deleted conversations over from the old
    // list. The rows on show remain until the rebuild.
    std::erase_if(m_listed, [&](const auto& place) { return change.deleteSet.contains(place.groupId); });
    // In a followed folder with an empty list, any change may bring the first conversation, so it
    // isn't examined further.
    if (!change.deleteSet.empty() || (folderId > 0 && m_listed.empty()) ||
        (m_source && m_source->GainsByStars(change.starredSet)))
        __BatchLoadMoreAndRefresh();
    else
        __Follow(moved);
}

void CEMailGroupTableViewSection::__OnLinksChanged(const DbChangeInfoAndEMailSetInfo_t& change) {
    const int folderId = GetFollowedId();
    if (folderId <= 0)
        return;
    // A conversation stands by its newest mail, which may lie elsewhere: its mail in this folder can be old.
    if (std::ranges::any_of(change.emailIdSet, [this](int id) { return m_shownMails.contains(id); }))
        __BatchLoadMoreAndRefresh();
    else if (const auto inFolder = change.folderPriorityMap.find(folderId);
             inFolder != change.folderPriorityMap.end())
        __Follow(inFolder->second);
}

// By the places that are new or no longer right.
void CEMailGroupTableViewSection::__Follow(const std::set<std::uint64_t>& priorities) {
    if (priorities.empty())
        return;
    // The set is in ascending order, so its last element is the highest priority, and that one
    // decides for all. A change further down needs no new first page, only another reading of the
    // places.
    if (__IsInFirstPage(*priorities.rbegin()))
        __BatchLoadMoreAndRefresh();
    else
        __ReadOnSoon();
}

void CEMailGroupTableViewSection::__OnSyncFinished(const char* obstacle) {
    // Shown only when the state turns to this one. Further failed attempts stay silent, as does a
    // folder that was opened with the error already known.
    if (obstacle == kAway && obstacle != m_obstacle)
        UI::EMailActionMessagePanel::DisplayEMailActionError(LangUtils::GetMText(obstacle));
    m_obstacle = obstacle;
    if (m_more == More::OnServer)
        __BatchLoadMoreAndRefresh();
}

int CEMailGroupTableViewSection::GetGroupId(index_path_t path) const {
    // Headers come with a row below 0 and the loading section has no entry in m_sections, so both
    // must be ruled out before anything is indexed.
    if (path.section < 0 || __IsLoadingSection(path.section))
        return 0;
    const conversation_places_t& groups = m_sections[path.section].groups;
    return path.row >= 0 && path.row < int(groups.size()) ? groups[path.row].groupId : 0;
}

boost::shared_ptr<CEMailGroup> CEMailGroupTableViewSection::GetRawItem(index_path_t path) const {
    const int id = GetGroupId(path);
    const auto services = id ? GetContext()->AppRes() : nullptr;
    return services ? services->EMailGroupManager()->GetGroup(id) : nullptr;
}

ZQ::UI::index_path_t CEMailGroupTableViewSection::Find(int groupId) const {
    for (index_path_t path{0, 0}; path.row >= 0; path = Below(path))
        if (GetGroupId(path) == groupId)
            return path;
    return {};
}

ZQ::UI::index_path_t CEMailGroupTableViewSection::Below(index_path_t row) const {
    // Looking at the first row of the next section is enough, because no section is built without
    // conversations. After the last one both tries give 0, which also ends the loop in Find.
    for (const index_path_t next : {index_path_t{row.section, row.row + 1}, index_path_t{row.section + 1, 0}})
        if (GetGroupId(next))
            return next;
    return {};
}

int CEMailGroupTableViewSection::GetSectionCount() {
    return int(m_sections.size()) + (m_more != More::None);
}

// The loading section is a header without rows.
int CEMailGroupTableViewSection::GetRowCount(int section) {
    return __IsLoadingSection(section) ? 0 : int(m_sections[section].groups.size());
}

ZQ::UI::item_id_t CEMailGroupTableViewSection::GetItemId(index_path_t path) {
    // Conversation 7 gets kLoading + 7, while the sections' types lie below kLoading, so rows and
    // headers don't share an id. It stays the same when the row moves.
    if (const int groupId = GetGroupId(path))
        return ZQ::UI::item_id_t(kLoading) + groupId;
    return __IsLoadingSection(path.section) ? kLoading : m_sections[path.section].type;
}

int CEMailGroupTableViewSection::GetViewType(index_path_t path) {
    if (__IsLoadingSection(path.section))
        return __GetObstacle() ? kOfflineView : kLoadingView;
    if (path.row >= 0)
        return kRowView;
    return m_sections[path.section].type == label_earlier ? kEarlierView : kDayView;
}

int CEMailGroupTableViewSection::GetItemHeight(index_path_t) {
    constexpr int kUsualHeight = 80;
    // The usual height serves as long as the row class has none to report.
    return EMailGroupInfoCellView::GetHeight() > 0 ? EMailGroupInfoCellView::GetHeight() : kUsualHeight;
}

int CEMailGroupTableViewSection::GetSectionItemHeight(int section) {
    return __IsLoadingSection(section) ? UI::CLoadingCellView::GetHeight() : EMailDayCellView::GetHeight();
}

ZQ::UI::IUIObject* CEMailGroupTableViewSection::GetView(index_path_t path, ZQ::UI::IUIObject* reused) {
    switch (GetViewType(path)) {
    case kLoadingView:
        return UI::CLoadingCellView::HandleView(reused)->GetControl();
    case kOfflineView:
        return EMailOfflineCellView::Show(__GetObstacle(), reused);
    case kEarlierView:
        return EMailEarlierCellView::Show(TimeHelper::GetTimeLabelString(label_earlier), reused);
    case kDayView: {
        const int type = m_sections[path.section].type;
        return EMailDayCellView::Show(type == kVipUnread
                                          ? LangUtils::GetMText("VIP Unread")
                                          : TimeHelper::GetTimeLabelString(time_of_label_t(type)),
                                      reused);
    }
    }
    // Just conversation rows get this far. One may have been deleted since the last build, and
    // then there is nothing to draw.
    const auto group = GetRawItem(path);
    if (!group)
        return nullptr;
    EMailGroupInfoCellView* const row = EMailGroupInfoCellView::HandleView(reused);
    row->SetContext(GetContext());
    row->SetData(group, GetFollowedId(), m_categoryGroupId, m_folderType == folder_sent);
    return row->GetControl();
}

} // namespace Varnu::PluginNS
