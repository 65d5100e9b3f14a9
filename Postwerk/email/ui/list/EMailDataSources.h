#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "DllUIWrapper/helper/NotifyItem.h"
#include "Postwerk/email/model/mail/EMailGroupDataSource.h"

// What the conversation list can show. UI thread.
namespace Varnu::PluginNS {

// One folder. It is the folder that counts the pages, so they are still there when it is shown again.
class CEMailNormalFolderDataSource : public IEMailGroupDataSource, public CBaseContextObject {
public:
    CEMailNormalFolderDataSource(const boost::shared_ptr<CEMailContext>& context, int folderId)
        : CBaseContextObject(context)
        , m_folderId(folderId) {}

    email_group_list_t GetList() override;
    bool HasMore() override;
    void LoadMore() override;
    int GetFolderId() override { return m_folderId; }

private:
    boost::shared_ptr<CEMailFolder> __GetFolder() const;

    const int m_folderId;
};

boost::shared_ptr<IEMailGroupDataSource>
CreateEMailInboxUnreadDataSource(const boost::shared_ptr<CEMailContext>& context);

class CEMailStarredDataSource : public IEMailGroupDataSource, public CBaseContextObject {
public:
    static boost::shared_ptr<IEMailGroupDataSource>
    CreateNew(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    email_group_list_t GetList() override;
    bool HasMore() override;
    void LoadMore() override;
};

// What a search found, a page at a time, less the conversations that were deleted since.
class CSearchEMailResultDataSource : public IEMailGroupDataSource, public CBaseContextObject {
public:
    static constexpr int kType = 1;

    CSearchEMailResultDataSource(const boost::shared_ptr<CEMailContext>& context,
                                 const std::vector<std::string>& mailIds); // newest first

    email_group_list_t GetList() override { return m_groups; }
    bool HasMore() override { return !m_mailIds.empty(); }
    void LoadMore() override;
    int GetType() override { return kType; }

private:
    std::vector<std::string> m_mailIds; // still to be shown, the newest last
    email_group_list_t m_groups;
    UI::CTypedNotifyWrapper m_groupsChanged;
};

// Nothing but the loading row.
class CEmptyLoadingDataSource : public IEMailGroupDataSource {
public:
    email_group_list_t GetList() override { return {}; }
    bool HasMore() override { return true; }
    void LoadMore() override {}
};

} // namespace Varnu::PluginNS
