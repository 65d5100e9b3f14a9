/*
 * Declares the sources a conversation list can read from, behind one interface for rows, paging
 * and places. Apart from the empty one, they are bound to an account through their context. They
 * differ in what they hold: the folder source keeps just an id, the starred one the ids it has
 * listed, and the search one the rows themselves.
 */
#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/email/model/mail/EMailGroupDataSource.h"

// What the conversation list can show. UI thread.
namespace Varnu::PluginNS {

// One folder.
class CEMailNormalFolderDataSource : public IEMailGroupDataSource, public CBaseContextObject {
public:
    CEMailNormalFolderDataSource(const boost::shared_ptr<CEMailContext>& context, int folderId)
        : CBaseContextObject(context)
        , m_folderId(folderId) {}

    email_group_list_t GetList() override;
    bool HasMore() override;
    void LoadMore() override;
    void ReadOn(std::optional<conversation_place_t>& last, conversation_places_t& places) override;
    int GetFolderId() override { return m_folderId; }

private:
    boost::shared_ptr<CEMailFolder> __GetFolder() const;

    const int m_folderId;
};

boost::shared_ptr<IEMailGroupDataSource>
CreateEMailInboxUnreadDataSource(const boost::shared_ptr<CEMailContext>& context);

// What has lost its star while the list is shown stays in it.
class CEMailStarredDataSource : public IEMailGroupDataSource, public CBaseContextObject {
public:
    static boost::shared_ptr<IEMailGroupDataSource>
    CreateNew(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    email_group_list_t GetList() override;
    bool HasMore() override;
    void LoadMore() override;
    void ReadOn(std::optional<conversation_place_t>& last, conversation_places_t& places) override;
    bool GainsByStars(const id_set_t& groupIds) override;

private:
    // Grows and is not cleared, so a list that is to start afresh needs a new source.
    id_set_t m_listed;
};

// What a search found, less the conversations that were deleted since.
class CSearchEMailResultDataSource : public IEMailGroupDataSource, public CBaseContextObject {
public:
    static constexpr int kType = 1;

    CSearchEMailResultDataSource(const boost::shared_ptr<CEMailContext>& context,
                                 const std::vector<std::string>& mailIds); // newest first

    email_group_list_t GetList() override { return m_groups; }
    // Counts mails, not conversations: 250 hits may end up as 40 rows, and this turns false once
    // m_shown is 250.
    bool HasMore() override { return m_shown < std::ssize(m_mailIds); }
    void LoadMore() override;
    void ReadOn(std::optional<conversation_place_t>& last, conversation_places_t& places) override;
    int GetType() override { return kType; }

private:
    // Must not change, as m_shown is a position in it.
    const std::vector<std::string> m_mailIds;
    std::ptrdiff_t m_shown = 0; // of those
    email_group_list_t m_groups;
    // Declared after m_groups and so destroyed before it, as its callback changes that list.
    UI::CTypedNotifyWrapper m_groupsChanged;
};

// Nothing but the loading row.
class CEmptyLoadingDataSource : public IEMailGroupDataSource {
public:
    email_group_list_t GetList() override { return {}; }
    // Stays true though LoadMore does nothing, which keeps the loading row until another source
    // takes its place.
    bool HasMore() override { return true; }
    void LoadMore() override {}
    void ReadOn(std::optional<conversation_place_t>&, conversation_places_t&) override {}
};

} // namespace Varnu::PluginNS
