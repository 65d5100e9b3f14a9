#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/DbChangeInfo.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/email/model/mail/EMailGroupDataSource.h"
#include "Postwerk/email/ui/list/UnreadOfVips.h"
#include "platform/viewkit/Table.h"

#include <chrono>

namespace Varnu::PluginNS {

// The view around the table.
class IGroupTableViewAction {
public:
    virtual ~IGroupTableViewAction() = default;
    virtual void Refresh() = 0;          // the rows were built anew
    virtual int GetOpenedId() const = 0; // of the conversation that the person has opened, or 0
};

// The rows of the conversation list: a source's conversations in sections by day, and a loading row while
// there are more. It follows the store, with one rebuild for all that changes within 100 ms. That shows the
// first page as it is now; the places of all others are read behind it, and their mails when a row comes into
// sight. UI thread.
class CEMailGroupTableViewSection : public ZQ::UI::ITableViewAdapter, public CBaseContextObject {
public:
    using index_path_t = ZQ::UI::index_path_t;

    CEMailGroupTableViewSection();

    void SetHost(IGroupTableViewAction* host) { m_host = host; }
    // Folder 0: the source is no single folder.
    void SetDataSource(const boost::shared_ptr<IEMailGroupDataSource>& source, int folderId,
                       int categoryGroupId);
    // 0 for what is no conversation's row.
    int GetGroupId(index_path_t path) const;
    // Also null for a conversation that has just gone.
    boost::shared_ptr<CEMailGroup> GetRawItem(index_path_t path) const;
    index_path_t Find(int groupId) const;       // (-1, -1) where it isn't listed
    index_path_t Below(index_path_t row) const; // (-1, -1) after the last
    bool IsEmpty() const { return m_sections.empty(); }
    void OnOpened();           // the person has gone on to another conversation
    int GetFollowedId() const; // the folder whose changes concern the list, or 0

    int GetSectionCount() override;
    int GetRowCount(int section) override;
    ZQ::UI::item_id_t GetItemId(index_path_t path) override;
    ZQ::UI::IUIObject* GetView(index_path_t path, ZQ::UI::IUIObject* reused) override;
    int GetItemHeight(index_path_t path) override;
    int GetViewType(index_path_t path) override;
    int GetSectionItemHeight(int section) override;

private:
    struct groupItemSection_t {
        int type; // a time_of_label_t, or kVipUnread
        conversation_places_t groups;
    };
    enum class More { None, InStore, OnServer };
    enum class Reading { None, Due, Begun, Outdated }; // of the places

    void _OnContextChanged() override;
    void __BatchLoadMoreAndRefresh();
    void __DirectLoadMoreAndRefresh();
    void __Rebuild();
    void __ReadFirstPage();
    void __MergeFirstPage();
    void __ReadOnSoon();
    void __ReadOn();
    bool __ReadPortion();
    void __BuildCells();
    conversation_places_t __GetVipPlaces();
    std::optional<conversation_place_t> __GetAnsweredPlace() const;
    int __NoteMailsInFolder(const email_group_list_t& groups);

    bool __IsLoadingSection(int section) const { return section >= int(m_sections.size()); }
    const char* __GetObstacle() const;
    bool __IsListed(std::uint64_t priority) const;
    bool __IsInFirstPage(std::uint64_t priority) const;
    boost::shared_ptr<CEMailFolder> __GetFolder() const;
    void __OnGroupsChanged(const DbChangeInfoAndFolderChange_t& change);
    void __OnLinksChanged(const DbChangeInfoAndEMailSetInfo_t& change);
    void __Follow(const std::set<std::uint64_t>& priorities);
    void __OnSyncFinished(const char* obstacle);

    IGroupTableViewAction* m_host = nullptr;
    boost::shared_ptr<IEMailGroupDataSource> m_source;
    int m_folderId = 0;
    int m_folderType = 0;
    int m_categoryGroupId = 0;

    std::vector<groupItemSection_t> m_sections;
    CUnreadOfVips m_vips; // in the inbox
    bool m_keepsOpened = false;
    conversation_places_t m_firstPage;
    conversation_places_t m_listed; // all in their order, those of m_vips too
    bool m_isWhole = false;         // it holds more than the first page
    id_set_t m_shownMails;          // the first page's that lie in the folder
    More m_more = More::None;
    const char* m_obstacle = nullptr; // to the last synchronisation; a text id
    int m_builtOn = 0;                // the day
    std::string m_builtIn;            // the zone

    Reading m_reading = Reading::None;
    std::optional<conversation_place_t> m_readUntil;
    conversation_places_t m_read;
    std::chrono::steady_clock::duration m_readingTime{}; // of all portions

    bool m_isRebuildDue = false;
    CDelayPostProxy m_rebuildDelay, m_readOn, m_syncStart, m_dayWatch;
    std::vector<UI::CTypedNotifyWrapper> m_subscriptions;
};

} // namespace Varnu::PluginNS
