#pragma once

#include "platform/json11/Json.h"

#include <boost/function.hpp>
#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

class CChosenMails;
class CEMailAttachmentPartInfo;

// The context menus of an account's mails, folders and attachments. Each opens at the pointer and returns at
// once; where its subject can't be found, none opens. A folder id of 0 is no folder. UI thread.
class CEMailMenuUtils {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;

    static void PopupForEMail(const context_ptr& context, int mailId, int folderId);
    static void PopupForEmailGroup(const context_ptr& context, int groupId, int folderId,
                                   const boost::function<void()>& closed = {});
    // `filed`: what is moved or deleted of them.
    static void PopupForMultiEMail(const context_ptr& context, const std::vector<int>& groupIds, int folderId,
                                   const CChosenMails& filed);

    static void PopupEMailFolderMenu(const context_ptr& context, int folderId);
    static void PopupEMailFolderRightMenu(const context_ptr& context); // of the heading above the folders
    static void PopupDraftFolderRightMenu(const context_ptr& context);
    static void PopupEMailContactRightMenu(const context_ptr& context, int categoryId,
                                           const boost::function<void()>& closed = {});

    // `keys` are the attachments' keys with commas between them; `type` is "cloud" or anything else.
    static void PopupForEMailAttchment(const context_ptr& context, const std::string& keys,
                                       const std::string& type);
    static void
    PopupForAttachmentCenter(const context_ptr& context,
                             const std::vector<boost::shared_ptr<CEMailAttachmentPartInfo>>& parts);
    static void PopupForEventAttachment(const context_ptr& context, std::vector<json11::Json> files);
    // No menu, but the address's contact card.
    static void PopupForEMailAddress(const context_ptr& context, const std::string& nickName,
                                     const std::string& address);
};

} // namespace Varnu::PluginNS
