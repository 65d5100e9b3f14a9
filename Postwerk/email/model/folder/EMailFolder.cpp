/*
 * Represents one mail folder on top of its stored row, and adds state that lives in memory only:
 * the page reached, the outcome of the last sync and a cached sort key. Some setters change just
 * the row in memory, others also hand it to the writer. GetEmailGroupList reads conversations
 * through the group manager and decides whether there are more, which Loadmore depends on.
 */
#include "Postwerk/email/model/folder/EMailFolder.h"

#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/bean/EMailFolderBean.h"

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {
constexpr int kPageSize = 30;
}

// The context is taken from the row, so the row must not be null.
CEMailFolder::CEMailFolder(const boost::shared_ptr<CEMailFolderBean>& row)
    : CBaseContextObject(row->GetContext())
    , m_row(row) {}

int CEMailFolder::GetRecordId() const {
    return m_row->recordid;
}

int CEMailFolder::GetFolderType() const {
    return m_row->m_folderType;
}

int CEMailFolder::GetKind() const {
    return m_row->GetKind();
}

std::string CEMailFolder::GetFolderName() const {
    return m_row->m_folderName;
}

// Lists of thousands are put in order at each change of one.
const std::string& CEMailFolder::GetSortKey() {
    // Comparing names spares SetName and Reload from having to reset the key. Both strings start
    // empty, so an empty name has an empty key without any computing.
    if (m_sortedName != m_row->m_folderName) {
        m_sortedName = m_row->m_folderName;
        m_sortKey = SortKeyOf(m_sortedName);
    }
    return m_sortKey;
}

int CEMailFolder::GetUnseenCount() const {
    return m_row->m_nUnSeenCount;
}

int CEMailFolder::GetMsgCount() const {
    return m_row->m_nMsgCount;
}

std::uint64_t CEMailFolder::GetVersion() const {
    return m_row->m_version;
}

std::uint64_t CEMailFolder::GetValidUID() const {
    return m_row->m_validUID;
}

int CEMailFolder::GetLatestTick() const {
    return m_row->latestTick;
}

bool CEMailFolder::CanSelected() const {
    return m_row->canSelected != 0;
}

bool CEMailFolder::IsOfOthers() const {
    return m_row->IsOfOthers();
}

bool CEMailFolder::IsAllSynced() const {
    return m_row->syncAll != 0;
}

void CEMailFolder::GetEmailGroupList(email_group_list_t& out) {
    // Counts from the first conversation: 30 at page 0, 60 at page 1.
    const int limit = (m_page + 1) * kPageSize;
    out = CModelServices(*this).Groups()->GetGroupList(GetRecordId(), limit);
    // A full result counts as a sign of more. A folder with exactly 30 conversations still reports
    // more until 60 are asked for and 30 come.
    m_hasMore = std::ssize(out) == limit;
}

bool CEMailFolder::Loadmore() {
    // The flag is that of the last GetEmailGroupList; raising the page doesn't fetch anything by
    // itself.
    if (m_hasMore)
        ++m_page;
    return m_hasMore;
}

void CEMailFolder::SetNothingOnServer() {
    m_syncState = SyncState::NothingOnServer;
    // There is nothing left to fetch, so the folder also counts as fully synced, and this part is
    // stored.
    SetAllSynced(true);
}

void CEMailFolder::SetNetworkError(bool error) {
    if (error)
        m_syncState = SyncState::NetworkError;
    else if (m_syncState == SyncState::NetworkError)
        m_syncState = SyncState::Normal;
}

void CEMailFolder::SetAllSynced(bool allSynced) {
    // An unchanged value costs no write.
    if (allSynced == IsAllSynced())
        return;
    m_row->syncAll = allSynced;
    __Store();
}

void CEMailFolder::SetInfo(int msgCount, int, std::uint64_t version) {
    // Syncs may report the same numbers again; a write follows only when the count or the version
    // differs. The unnamed middle parameter has no effect.
    if (msgCount == GetMsgCount() && version == GetVersion())
        return;
    m_row->m_nMsgCount = msgCount;
    m_row->m_version = version;
    __Store();
}

void CEMailFolder::__Store() {
    // Hands over the whole row, including what the setters that don't store have changed in it
    // before.
    CModelServices(*this).Writer()->AsyncUpdateFolder(*m_row);
}

void CEMailFolder::Delete() {
    CModelServices(*this).Writer()->ASyncDeleteFolder(GetRecordId());
}

void CEMailFolder::UpdateLatestTick(int tick) {
    // Never goes back: with 50 held, 40 changes nothing and 60 is taken.
    m_row->latestTick = std::max(m_row->latestTick, tick);
}

void CEMailFolder::SetLatestIndex(int index) {
    m_row->latestIndex = index;
}

void CEMailFolder::SetValidUID(std::uint64_t validUID) {
    m_row->m_validUID = validUID;
}

void CEMailFolder::SetType(int type) {
    m_row->m_folderType = type;
}

bool CEMailFolder::SetName(const std::string& rawName, const std::string& name) {
    // Has to be worked out before SetFolderName overwrites the old names.
    const bool differs = rawName != m_row->m_folderRawName || name != m_row->m_folderName;
    m_row->SetFolderName(rawName, name);
    return differs;
}

void CEMailFolder::Reload(const BeanPointerT<CEMailFolderBean>& row) {
    // Changes made only in memory are lost with the old row, while page, sync state and object
    // identity stay. The row must be valid, as it isn't checked here and the getters read through
    // it.
    m_row = row.GetBean();
}

} // namespace Varnu::PluginNS
