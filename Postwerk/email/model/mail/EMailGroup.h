#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/model/Forward.h"

#include <boost/enable_shared_from_this.hpp>

#include <cstdint>
#include <string>

namespace Varnu::PluginNS {

struct CEMailGroupID {
    int id = 0;
};

// One conversation: a row of the message list. Its mails are read when they are first asked for, newest
// first. UI thread.
class CEMailGroup : public boost::enable_shared_from_this<CEMailGroup>, public CBaseContextObject {
public:
    static boost::shared_ptr<CEMailGroup> CreateNew(const boost::shared_ptr<EMailNS::CEMailGroupBean>& row);

    int GetGroupId() const;
    int GetCount() const;
    bool IsAllReaded() const;
    bool IsStarred() const;
    int GetDate() const;
    std::uint64_t GetDisplayPriority() const;
    bool IsSelected() const { return m_selected; }
    void SetSelected(bool selected) { m_selected = selected; }

    boost::shared_ptr<CEMailInfo> GetEMail(); // the newest; null when there is none
    // The subject, without "Re:" and the like, of the mail that its row shows in that folder.
    std::string GetGroupTopic(int folderId = 0);

    email_list_t GetEMailList() { return __Mails(); }
    void GetEMailIdList(std::vector<EMailNS::CEMailContentBeanID>& out); // appends
    bool ContainEMail(unsigned recordId);
    bool IsEmpty() { return __Mails().empty(); }
    email_list_t GetNoTextList(); // those whose body is not downloaded

    bool IsEmailLoaded() const { return !m_needsLoad; }
    void SetEmailList(const email_list_t& mails);
    void Reset(); // forgets the mails
    void SetRow(const EMailNS::CEMailGroupBean& row);

    boost::shared_ptr<CEMailGroup> Clone() { return shared_from_this(); }

    // The program doesn't call what follows.
    bool IsFromServer() const;
    void SetFromServer(bool fromServer);                  // in memory only
    void GetMissingImagePartList(email_part_list_t& out); // appends the pictures of all its mails
    void Reload();                                        // also reads the row again
    void LoadEMailList() { __Mails(); }
    void CheckChildren() { __Mails(); }
    boost::shared_ptr<CEMailGroupID> GetObjectID() const;

private:
    explicit CEMailGroup(const boost::shared_ptr<EMailNS::CEMailGroupBean>& row);

    const email_list_t& __Mails();

    boost::shared_ptr<EMailNS::CEMailGroupBean> m_row;
    email_list_t m_mails;
    bool m_selected = false;
    bool m_needsLoad = true;
};

// A subject without what replies and forwarded mail put before it.
std::wstring TopicOf(std::wstring subject);

} // namespace Varnu::PluginNS
