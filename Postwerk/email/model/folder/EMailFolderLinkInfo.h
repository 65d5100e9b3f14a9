#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/Forward.h"

#include <boost/enable_shared_from_this.hpp>
#include <boost/weak_ptr.hpp>

namespace Varnu::PluginNS {

// That a mail lies in a folder, and under which UID. UI thread.
class CEMailFolderLinkInfo : public boost::enable_shared_from_this<CEMailFolderLinkInfo>,
                             public CBaseContextObject {
public:
    using row_t = boost::shared_ptr<EMailNS::CEMailFolderLinkPlainBean>;

    static boost::shared_ptr<CEMailFolderLinkInfo> CreateNew(const boost::shared_ptr<CEMailContext>& context,
                                                             const row_t& row);
    CEMailFolderLinkInfo(const boost::shared_ptr<CEMailContext>& context, const row_t& row);

    int GetRecordId() const;
    int GetEMailRecordId() const;
    int GetFolderId() const;
    unsigned int GetUID() const; // 0 while the server doesn't know of the link

    // Null when it is gone.
    boost::shared_ptr<CEMailInfo> GetEMailInfo();
    boost::shared_ptr<CEMailFolder> GetFolder();
    void Check() { GetFolder(); }

    boost::shared_ptr<CEMailFolderLinkInfo> Clone();
    void Reload(); // a link that is gone keeps its numbers

    // The program doesn't call what follows.
    void SetEMailRecordId(int mailId); // in memory only

private:
    row_t m_row;
    boost::weak_ptr<CEMailInfo> m_mail;
    boost::weak_ptr<CEMailFolder> m_folder;
};

} // namespace Varnu::PluginNS
