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

// What a search found, less the conversations that were deleted since.
class CSearchEMailResultDataSource : public IEMailGroupDataSource, public CBaseContextObject {
public:
    static constexpr int kType = 1;

    explicit CSearchEMailResultDataSource(const boost::shared_ptr<CEMailContext>& context);
    void SetList(const email_group_list_t& groups) { m_groups = groups; }

    email_group_list_t GetList() override { return m_groups; }
    bool HasMore() override { return false; }
    void LoadMore() override {}
    int GetType() override { return kType; }

private:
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
