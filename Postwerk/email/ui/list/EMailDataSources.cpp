/*
 * Reads the conversations behind the kinds of mail list: a folder, the unread ones of the inbox,
 * the starred ones and the hits of a search. GetList gives the rows so far, HasMore and LoadMore
 * page through the rest, and ReadOn gathers places beyond the loaded rows. The unread and starred
 * sources add to m_listed when they read, so a conversation stays after losing the mark that
 * brought it in. For the unread list HasMore answers for the last GetList, and LoadMore goes by
 * that answer.
 */
#include "Postwerk/email/ui/list/EMailDataSources.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailFavManager.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/ui/menu/ChosenMails.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <algorithm>
#include <iterator>
#include <ranges>

namespace Varnu::PluginNS {
namespace {

// What has been read while the list is shown stays in it, or the row would go from under the person.
class CEMailInboxUnreadDataSource : public IEMailGroupDataSource, public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;

    email_group_list_t GetList() override {
        const auto services = GetContext()->AppRes();
        const int limit = m_pages * kPageSize;
        const conversation_places_t places = __GetPlaces(limit);
        // Conversations that were kept count too. With one page the limit is 50: if 3 of 50 have
        // been read since, 3 further unread ones may come in, which makes 53 places. 50 are shown,
        // and the others wait for the next page. Exactly 50 also counts as more, so a further page
        // may bring nothing.
        m_hasMore = std::ssize(places) >= limit;
        id_set_t listed;
        for (const auto& place : places | std::views::take(limit))
            listed.insert(place.groupId);
        return services->EMailGroupManager()->GetGroupListByIdList(listed);
    }
    bool HasMore() override { return m_hasMore; }
    // Adds 1 or 0, so the limit grows only if the last GetList has reached it.
    void LoadMore() override { m_pages += m_hasMore; }
    void ReadOn(std::optional<conversation_place_t>&, conversation_places_t& places) override {
        // Answers in one go and replaces what places held, so the first parameter isn't needed.
        places = __GetPlaces(-1);
    }
    int GetFolderId() override {
        const auto services = GetContext()->AppRes(); // null once the account has gone
        return services ? services->EMailFolderMapping()->GetFolderId(folder_inbox) : 0;
    }

private:
    static constexpr int kPageSize = 50;

    conversation_places_t __GetPlaces(int limit) {
        const int inboxId = GetFolderId();
        // GetFolderId also gives 0 once the account has gone, and AppRes() would be null in the
        // next step.
        if (!inboxId)
            return {};
        const auto store = GetContext()->AppRes()->EMailDatabaseManager();
        const std::vector<int> unread = store->GetUnseenGroupList(inboxId, limit);
        // Added and not assigned: the ids of earlier reads stay, and the places are asked for old
        // and new ones together.
        m_listed.insert(unread.begin(), unread.end());
        return store->GetPlaces(m_listed, inboxId);
    }

    int m_pages = 1;
    bool m_hasMore = true;
    id_set_t m_listed;
};

} // namespace

boost::shared_ptr<CEMailFolder> CEMailNormalFolderDataSource::__GetFolder() const {
    // Looked up anew for each call, as the folder can go while the list is shown. The callers take
    // null for an empty folder with nothing more to load.
    return GetContext()->AppRes()->EMailFolderManager()->GetFolderByRecordId(m_folderId);
}

email_group_list_t CEMailNormalFolderDataSource::GetList() {
    email_group_list_t groups;
    if (const auto folder = __GetFolder())
        folder->GetEmailGroupList(groups);
    LoadMails(*GetContext()->AppRes(), groups);
    return groups;
}

bool CEMailNormalFolderDataSource::HasMore() {
    const auto folder = __GetFolder();
    return folder && folder->HasMore();
}

void CEMailNormalFolderDataSource::LoadMore() {
    if (const auto folder = __GetFolder())
        folder->Loadmore();
}

void CEMailNormalFolderDataSource::ReadOn(std::optional<conversation_place_t>& last,
                                          conversation_places_t& places) {
    constexpr int kPortion = 5000;
    // Works in portions, while the other sources here fill places in one go: what follows last, up
    // to 5000, is appended to what the caller already has.
    std::ranges::copy(
        GetContext()->AppRes()->EMailDatabaseManager()->GetPlacesInFolder(m_folderId, last, kPortion),
        std::back_inserter(places));
}

boost::shared_ptr<IEMailGroupDataSource>
CreateEMailInboxUnreadDataSource(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailInboxUnreadDataSource>(context);
}

boost::shared_ptr<IEMailGroupDataSource>
CEMailStarredDataSource::CreateNew(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailStarredDataSource>(context);
}

email_group_list_t CEMailStarredDataSource::GetList() {
    const auto services = GetContext()->AppRes();
    const auto starred = services->EMailFavManager();
    starred->ResetList();
    const std::vector<int> loaded = starred->GetLoadedList();
    m_listed.insert(loaded.begin(), loaded.end());
    email_group_list_t groups;
    for (const auto& place : services->EMailDatabaseManager()->GetPlaces(m_listed)) {
        // A place without a group gives no row, yet it can still be the one that ends the list
        // below.
        if (const auto group = services->EMailGroupManager()->GetGroup(place.groupId))
            groups.push_back(group);
        // While stars remain to be loaded, the list ends at the last loaded one. A kept
        // conversation further down waits, or later pages would be put in above it. Say 9, 7 and 5
        // are loaded and 3 has lost its star: the list ends after 5, as 4 may still come. This
        // counts on the places and the loaded ids having the same order.
        if (starred->HasMore() && place.groupId == loaded.back())
            break;
    }
    return groups;
}

bool CEMailStarredDataSource::HasMore() {
    return GetContext()->AppRes()->EMailFavManager()->HasMore();
}

void CEMailStarredDataSource::LoadMore() {
    GetContext()->AppRes()->EMailFavManager()->Loadmore();
}

void CEMailStarredDataSource::ReadOn(std::optional<conversation_place_t>&, conversation_places_t& places) {
    const auto store = GetContext()->AppRes()->EMailDatabaseManager();
    const std::vector<int> ids = store->QueryEMailFavList(-1);
    // Those that have lost their star are joined in here as well, so the places agree with the
    // rows shown.
    m_listed.insert(ids.begin(), ids.end());
    places = store->GetPlaces(m_listed);
}

bool CEMailStarredDataSource::GainsByStars(const id_set_t& groupIds) {
    // One id that isn't listed is enough. With 9 and 7 listed, {7} gives false and {7, 4} gives
    // true. An empty set gives false.
    return !std::ranges::all_of(groupIds, [this](int id) { return m_listed.contains(id); });
}

CSearchEMailResultDataSource::CSearchEMailResultDataSource(const boost::shared_ptr<CEMailContext>& context,
                                                           const std::vector<std::string>& mailIds)
    : CBaseContextObject(context)
    , m_mailIds(mailIds) {
    // GetList hands out m_groups without asking the store, so deleted conversations have to be
    // taken out here.
    m_groupsChanged = context->UINotifyManager()->onEMailGroupDbChange.Add([this](const auto& change) {
        std::erase_if(m_groups,
                      [&](const auto& group) { return change->deleteSet.contains(group->GetGroupId()); });
    });
    // The first page is loaded at once, since GetList reads nothing by itself.
    LoadMore();
}

void CSearchEMailResultDataSource::LoadMore() {
    constexpr std::ptrdiff_t kPageSize = 100;
    // Taken before m_shown moves on, as it marks where this page begins. 250 hits are read as 0 to
    // 100, 100 to 200 and 200 to 250, and after that the range is empty.
    const auto page = m_mailIds.begin() + m_shown;
    m_shown = std::min(m_shown + kPageSize, std::ssize(m_mailIds));
    // Hits are mails but rows are conversations: two hits in one conversation, even on different
    // pages, are to make one row. A page may thus add fewer rows than it has mails.
    for (const auto& group : GetContext()->AppRes()->EMailGroupManager()->GetGroupListByContentIdList(
             {page, m_mailIds.begin() + m_shown}))
        if (!std::ranges::count(m_groups, group))
            m_groups.push_back(group);
    // Sorts the whole list and not just the page, so a row of a later page may come to stand above
    // earlier ones.
    std::ranges::sort(m_groups, std::greater(), &CEMailGroup::GetDisplayPriority);
}

void CSearchEMailResultDataSource::ReadOn(std::optional<conversation_place_t>&,
                                          conversation_places_t& places) {
    const auto store = GetContext()->AppRes()->EMailDatabaseManager();
    // Asks for all hits, including those no page has reached yet.
    places = store->GetPlaces(store->GetGroupIdsOfMails(m_mailIds));
}

} // namespace Varnu::PluginNS
