#include "Postwerk/email/ui/list/EMailGroupTableViewSection.h"

#include "DllUIWrapper/controls/table/LoadingCellView.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/store/EMailDatabaseLifeCycle.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/sync/connection/EMailNetworkSolution.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/email/ui/correspondent/KnownPeople.h"
#include "Postwerk/email/ui/list/EMailDayCellView.h"
#include "Postwerk/email/ui/list/EMailGroupInfoCellView.h"
#include "Postwerk/notify/EMailActionMessagePanel.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <algorithm>
#include <ctime>
#include <map>

namespace Varnu::PluginNS {
namespace {

constexpr int kRebuildDelay = 100;
constexpr int kNextPageDelay = 1000;
constexpr int kDayWatch = 20'000; // a timer until midnight would stand still while the machine sleeps

// Section types beyond the days.
constexpr int kVipUnread = label_earlier + 1;
constexpr int kLoading = kVipUnread + 1;

int Today() {
    return TimeHelper::FetchDate(unsigned(std::time(nullptr)));
}

enum view_type_t { kRowView, kDayView, kLoadingView, kEarlierView, kOfflineView };

struct EMailOfflineCellView : UI::CLayoutCellT<EMailOfflineCellView> {
    static constexpr const char* kLayout = "email/email_offline_cell.xml";

    static ZQ::UI::IUIObject* Show(const char* textId, ZQ::UI::IUIObject* reused) {
        EMailOfflineCellView* const cell = HandleView(reused);
        cell->FindControl("state")->SetText(LangUtils::GetMText(textId));
        return cell->GetControl();
    }
};

// The store knows its own VIP category, but not who is a VIP in the address book.
email_group_list_t UnreadOfVips(const boost::shared_ptr<CEMailContext>& context, int folderId) {
    const auto services = context->AppRes();
    id_set_t senderIds, groupIds;
    for (const auto& group : services->EMailGroupManager()->GetVIPUnreadGroupList(folderId, 0))
        groupIds.insert(group->GetGroupId());
    for (const auto& vip : KnownPeople::GetVips(context))
        if (vip->GetUnreadCount() > 0)
            senderIds.insert(vip->GetRecordId());
    if (!senderIds.empty())
        groupIds.merge(services->EMailDatabaseManager()->GetUnreadGroupsFrom(senderIds, folderId));
    return groupIds.empty() ? email_group_list_t()
                            : services->EMailGroupManager()->GetGroupListByIdList(groupIds);
}

} // namespace

CEMailGroupTableViewSection::CEMailGroupTableViewSection() {
    m_rebuildDelay.SetCallback([this] { __DirectLoadMoreAndRefresh(); });
    m_nextPageDelay.SetCallback([this] {
        m_nextPageDue = false;
        __BatchLoadMoreAndRefresh(Rebuild::WithNextPage);
    });
    m_dayWatch.SetCallback([this] {
        if (m_source && Today() != m_builtOn)
            __BatchLoadMoreAndRefresh(Rebuild::Plain);
        m_dayWatch.StartDelayPost(kDayWatch);
    });
    m_syncStart.SetCallback(
        [this] { GetContext()->AppRes()->EMailFolderSyncManager()->CheckAndSyncFolder(m_folderId); });
}

void CEMailGroupTableViewSection::_OnContextChanged() {
    SetDataSource(nullptr, 0, 0);
    m_subscriptions.clear();
    const auto hub = GetContext() ? GetContext()->UINotifyManager() : nullptr;
    if (!hub)
        return;
    m_subscriptions.push_back(
        hub->onEMailGroupDbChange.Add([this](const auto& change) { __OnGroupsChanged(*change); }));
    m_subscriptions.push_back(hub->onEMailLinkerDbChange.Add([this](const auto& change) {
        if (const auto* links = dynamic_cast<const DbChangeInfoAndEMailSetInfo_t*>(change.get()))
            __OnLinksChanged(*links);
    }));
    m_subscriptions.push_back(hub->onEMailInFolderSyncFinished.Add([this](int folderId, int status) {
        if (folderId == m_folderId)
            __OnSyncFinished(status != 0);
    }));
    m_subscriptions.push_back(G::GlobalNotificationManager()->onVIPContactGroupTypeChanged.Add([this] {
        if (m_folderType == folder_inbox)
            __BatchLoadMoreAndRefresh(Rebuild::Plain);
    }));
    // The folder's record may learn of the end of its synchronisation later than the list does.
    m_subscriptions.push_back(hub->onEMailFolderDbChanged.Add([this](const auto&) {
        const auto folder = m_more == More::OnServer ? __GetFolder() : nullptr;
        if (folder && folder->IsAllSynced())
            __BatchLoadMoreAndRefresh(Rebuild::Plain);
    }));
}

void CEMailGroupTableViewSection::SetDataSource(const boost::shared_ptr<IEMailGroupDataSource>& source,
                                                int folderId, int categoryGroupId) {
    for (CDelayPostProxy* delay : {&m_nextPageDelay, &m_syncStart})
        delay->StopDelayPost();
    m_rebuild = std::min(m_rebuild, Rebuild::Plain); // one that is due already shows the new source
    m_nextPageDue = false;
    m_sections.clear();
    m_shownPriorities.clear();
    m_shownMails.clear();
    m_more = More::None;

    m_source = source;
    m_folderId = folderId;
    m_categoryGroupId = categoryGroupId;
    const auto folder = __GetFolder();
    m_folderType =
        folder ? GetContext()->AppRes()->EMailFolderMapping()->GetFolderType(folderId) : folder_normal;
    const auto network = GetContext() ? GetContext()->NetworkSolution() : nullptr;
    m_serverAway = folder ? folder->HasNetworkError() : network && network->IsServerAway();
    if (folderId > 0)
        m_syncStart.StartDelayPost(0);
    if (source)
        __BatchLoadMoreAndRefresh(Rebuild::Plain);
    m_dayWatch.StartDelayPost(kDayWatch);
}

boost::shared_ptr<CEMailFolder> CEMailGroupTableViewSection::__GetFolder() const {
    return m_folderId > 0 ? GetContext()->AppRes()->EMailFolderManager()->GetFolderByRecordId(m_folderId)
                          : nullptr;
}

int CEMailGroupTableViewSection::__GetFollowedId() const {
    return m_source ? m_source->GetFolderId() : 0;
}

void CEMailGroupTableViewSection::__BatchLoadMoreAndRefresh(Rebuild wanted) {
    if (m_rebuild == Rebuild::None)
        m_rebuildDelay.StartDelayPost(kRebuildDelay);
    m_rebuild = std::max(m_rebuild, wanted);
}

void CEMailGroupTableViewSection::__DirectLoadMoreAndRefresh() {
    const Rebuild wanted = std::exchange(m_rebuild, Rebuild::None);
    if (!m_source)
        return;
    if (wanted == Rebuild::WithNextPage)
        m_source->LoadMore();
    __BuildCells();
    if (m_host)
        m_host->Refresh();
}

void CEMailGroupTableViewSection::__BuildCells() {
    m_builtOn = Today();
    email_group_list_t groups = m_source->GetList();
    m_sections.clear();
    m_shownPriorities.clear();
    m_shownMails.clear();

    if (m_folderType == folder_inbox) {
        const auto vip = UnreadOfVips(GetContext(), m_folderId);
        std::erase_if(groups, [&](const auto& group) { return std::ranges::count(vip, group); });
        if (!vip.empty())
            m_sections.push_back({kVipUnread, vip});
        __NoteMailsInFolder(vip);
    }

    std::map<int, email_group_list_t> days;
    for (const auto& group : groups) {
        days[TimeHelper::TimeLabelContent(TimeHelper::FetchDate(group->GetDate()))].push_back(group);
        m_shownPriorities.insert(group->GetDisplayPriority());
    }
    for (auto& [label, ofDay] : days)
        m_sections.push_back({label, std::move(ofDay)});

    const auto folder = __GetFolder();
    m_more = m_source->HasMore()                ? More::InStore
             : folder && !folder->IsAllSynced() ? More::OnServer
                                                : More::None;
    const int listed = __GetFollowedId() > 0 ? __NoteMailsInFolder(groups) : 0;
    if (m_folderId > 0)
        GetContext()->AppRes()->EMailFolderSyncManager()->SyncToEMailIndex(m_folderId, listed);
}

// Gives the number of the conversations' links into the folder.
int CEMailGroupTableViewSection::__NoteMailsInFolder(const email_group_list_t& groups) {
    const int folderId = __GetFollowedId();
    int count = 0;
    for (const auto& group : groups)
        for (const auto& mail : group->GetEMailList())
            if (const int links = mail->GetLinkListCountForFolder(folderId)) {
                count += links;
                m_shownMails.insert(mail->GetRecordId());
            }
    return count;
}

// The loading row has come into sight. What is still on the server comes without being asked for.
void CEMailGroupTableViewSection::__TryLoading() {
    if (m_more == More::InStore && !std::exchange(m_nextPageDue, true))
        m_nextPageDelay.StartDelayPost(kNextPageDelay);
}

// The text id of what keeps the rest from coming, or null.
const char* CEMailGroupTableViewSection::__GetObstacle() const {
    const bool noFolders =
        m_folderId == 0 && GetContext()->AppRes()->EMailFolderMapping()->GetFolderId(folder_inbox) == 0;
    if (noFolders && CEMailDatabaseLifeCycle::HasTrouble(*GetContext()))
        return "The mail of this account can't be opened.";
    // A folder that is opened while the connection is down would hear of it only from the next attempt.
    const auto network = GetContext()->NetworkSolution();
    const bool isAway = m_serverAway || (network && network->IsServerAway());
    return isAway && (noFolders || m_more == More::OnServer) ? "The server can't be reached." : nullptr;
}

// A list that shows all that is stored has no lower end.
bool CEMailGroupTableViewSection::__IsInShownRange(std::uint64_t priority) const {
    return m_more != More::InStore || m_shownPriorities.empty() || priority >= *m_shownPriorities.begin();
}

// A conversation that changed without moving is drawn anew by its row.
void CEMailGroupTableViewSection::__OnGroupsChanged(const DbChangeInfoAndFolderChange_t& change) {
    const int folderId = __GetFollowedId();
    const auto inFolder = change.folderPriorityMap.find(folderId);
    const bool moved = folderId > 0 && inFolder != change.folderPriorityMap.end() && inFolder->second &&
                       std::ranges::any_of(*inFolder->second, [this](std::uint64_t priority) {
                           return __IsInShownRange(priority) && !m_shownPriorities.contains(priority);
                       });
    if (moved || !change.deleteSet.empty() || (folderId > 0 && m_shownPriorities.empty()))
        __BatchLoadMoreAndRefresh(Rebuild::Plain);
}

void CEMailGroupTableViewSection::__OnLinksChanged(const DbChangeInfoAndEMailSetInfo_t& change) {
    const int folderId = __GetFollowedId();
    if (folderId <= 0)
        return;
    const auto inFolder = change.folderPriorityMap.find(folderId);
    const bool inRange = inFolder != change.folderPriorityMap.end() && !inFolder->second.empty() &&
                         __IsInShownRange(*inFolder->second.rbegin());
    // A conversation stands by its newest mail, which may lie elsewhere: its mail in this folder can be old.
    if (inRange ||
        std::ranges::any_of(change.emailIdSet, [this](int id) { return m_shownMails.contains(id); }))
        __BatchLoadMoreAndRefresh(Rebuild::Plain);
}

void CEMailGroupTableViewSection::__OnSyncFinished(bool failed) {
    if (failed && !m_serverAway)
        UI::EMailActionMessagePanel::DisplayEMailActionError(
            LangUtils::GetMText("The server can't be reached."));
    m_serverAway = failed;
    if (m_more == More::OnServer)
        __BatchLoadMoreAndRefresh(Rebuild::WithNextPage);
}

boost::shared_ptr<CEMailGroup> CEMailGroupTableViewSection::GetRawItem(index_path_t path) const {
    if (path.section < 0 || __IsLoadingSection(path.section))
        return nullptr;
    const email_group_list_t& groups = m_sections[path.section].groups;
    return path.row >= 0 && path.row < int(groups.size()) ? groups[path.row] : nullptr;
}

ZQ::UI::index_path_t CEMailGroupTableViewSection::Find(int groupId) const {
    for (index_path_t path{0, 0}; path.row >= 0; path = Below(path))
        if (const auto group = GetRawItem(path); group && group->GetGroupId() == groupId)
            return path;
    return {};
}

ZQ::UI::index_path_t CEMailGroupTableViewSection::Below(index_path_t row) const {
    for (const index_path_t next : {index_path_t{row.section, row.row + 1}, index_path_t{row.section + 1, 0}})
        if (GetRawItem(next))
            return next;
    return {};
}

int CEMailGroupTableViewSection::GetSectionCount() {
    return int(m_sections.size()) + (m_more != More::None);
}

int CEMailGroupTableViewSection::GetRowCount(int section) {
    return __IsLoadingSection(section) ? 0 : int(m_sections[section].groups.size());
}

ZQ::UI::item_id_t CEMailGroupTableViewSection::GetItemId(index_path_t path) {
    if (const auto group = GetRawItem(path))
        return ZQ::UI::item_id_t(kLoading) + group->GetGroupId();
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
    return EMailGroupInfoCellView::GetHeight() > 0 ? EMailGroupInfoCellView::GetHeight() : kUsualHeight;
}

int CEMailGroupTableViewSection::GetSectionItemHeight(int section) {
    return __IsLoadingSection(section) ? UI::CLoadingCellView::GetHeight() : EMailDayCellView::GetHeight();
}

ZQ::UI::IUIObject* CEMailGroupTableViewSection::GetView(index_path_t path, ZQ::UI::IUIObject* reused) {
    switch (GetViewType(path)) {
    case kLoadingView:
        __TryLoading();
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
    EMailGroupInfoCellView* const row = EMailGroupInfoCellView::HandleView(reused);
    row->SetContext(GetContext());
    row->SetData(GetRawItem(path), m_folderId, m_categoryGroupId, m_folderType == folder_sent);
    return row->GetControl();
}

} // namespace Varnu::PluginNS
