#pragma once

#include "DllUIWrapper/helper/DbChangeInfo.h"
#include "DllUIWrapper/helper/NotifyItem.h"

#include <boost/make_shared.hpp>

#include <string>
#include <unordered_set>
#include <vector>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

class IEMailErrorInfoWrapper;

enum FolderSyncEnd { kFolderSynced, kServerAway, kFolderRefused };
enum ChangeItemTypeEnum { FolderDeleted = 1, FolderRenamed = 2 };

// The notifications of one account, fired on the UI thread. The account's context holds them; who subscribes
// may outlive them.
class CEMailUINotifyManager {
    using id_set_t = std::unordered_set<int>;
    using id_list_t = std::vector<int>;
    template <class Info>
    using change_t = boost::shared_ptr<Info>;

public:
    static boost::shared_ptr<CEMailUINotifyManager> CreateOne(const boost::shared_ptr<CEMailContext>&) {
        return boost::make_shared<CEMailUINotifyManager>();
    }

    NOTIFY_ITEM(onAccountLineChanged, void()); // see CEMailNetworkSolution::GetLine
    NOTIFY_ITEM(onReceiveMail, void());        // the person has asked for it
    NOTIFY_ITEM(onAttachmentDownloaded, void(int mailId, const std::string& partId));
    NOTIFY_ITEM(onAttachmentRequestPushed, void(int mailId, const std::string& partId));
    NOTIFY_ITEM(onEMailSystemFolderChanged, void());
    NOTIFY_ITEM(onGetEMailRawSource, void(int, unsigned int, boost::shared_ptr<std::string> source));
    NOTIFY_ITEM(onFolderChanged, void(int folderId, ChangeItemTypeEnum));
    NOTIFY_ITEM(onEMailGroupDbChange, void(change_t<DbChangeInfoAndFolderChange_t>));
    NOTIFY_ITEM(onEMailLinkerDbChange, void(change_t<DbChangeInfo_t>)); // a DbChangeInfoAndEMailSetInfo_t
    NOTIFY_ITEM(onEMailContentDbChange, void(id_set_t));
    NOTIFY_ITEM(onEMailContentDelete, void(id_set_t));
    NOTIFY_ITEM(onEMailInFolderSyncFinished, void(int folderId, int end));
    NOTIFY_ITEM(onEMailCalendarChanged, void(id_set_t));
    NOTIFY_ITEM(onEMailInlineAttachmentChanged, void(int, std::vector<std::string>));
    NOTIFY_ITEM(onEMailFolderDbChanged, void(change_t<DbChangeInfo_t>));
    NOTIFY_ITEM(onEMailFolderCreated, void(std::string name, boost::shared_ptr<IEMailErrorInfoWrapper>));
    NOTIFY_ITEM(onEMailDraftBeanDbChanged, void(change_t<DbStringChangeInfo_t>));
    NOTIFY_ITEM(onEMailAddressChanged, void(change_t<DbChangeInfo_t>)); // a DbChangeInfoAndChangeIdSet_t
    NOTIFY_ITEM(onEMailAddressGroupChanged, void(id_set_t));
    // The mails are about to leave the list that is shown.
    NOTIFY_ITEM(onEMailListViewSelectNext, void(id_list_t mailIds));
    NOTIFY_ITEM(onEMailListViewMoveToFolder, void(id_list_t mailIds));
    NOTIFY_ITEM(onContactGroupLinkerDbChanged, void(change_t<DbChangeInfoAndAddressSetInfo_t>));
    NOTIFY_ITEM(onAddressUseenChanged, void(id_set_t));
    NOTIFY_ITEM(onContactGroupChangeDbChanged, void(change_t<DbChangeInfo_t>));
    NOTIFY_ITEM(onContactGroupTitleChangeDbChanged, void(id_set_t));
    NOTIFY_ITEM(onContactGroupDeleted, void());
    NOTIFY_ITEM(onSendStateChanged,
                void(const std::string&, std::wstring, const int& state, const std::wstring& text));
    NOTIFY_ITEM(onAbortSendingEMailList, void(const std::string&, const std::string&, int));
    NOTIFY_ITEM(onMeetingInfoChanged, void(change_t<DbStringChangeInfo_t>));
};

} // namespace Varnu::PluginNS
