#pragma once

#include "Postwerk/email/store/EMailDatabaseManager.h"

namespace Varnu {
class CApplicationResource;
}

namespace Varnu::PluginNS {

struct calendar_source_t;

namespace EMailNS {
struct CalendarContext;
}

// What a task of the writer works with: the account's databases, and the steps that keep their derived
// columns right. It lives for one task, on the write loop.
class InnerEMailSyncToDbLoopActionImpl {
public:
    explicit InnerEMailSyncToDbLoopActionImpl(const boost::shared_ptr<CApplicationResource>& services);

    CApplicationResource& Services() const { return *m_services; }
    EMailNS::CEMailDatabaseManager& Database() const { return *m_database; }

    // Runs the work as one transaction of the mail database, then what it has put off.
    void Commit(const std::function<void()>& work);
    // An empty function is left out.
    template <class Function, class... Args>
    void AfterCommit(const Function& function, Args... args) {
        if constexpr (std::is_constructible_v<bool, const Function&>) {
            if (!function)
                return;
        }
        m_afterCommit.push_back([function, ... args = std::move(args)] { function(args...); });
    }

    // Writes a mail whose flags were changed. Its conversation and folders follow before the commit.
    void SaveFlags(EMailNS::BeanPointerT<EMailNS::CEMailContentBean>& mail, bool isReadChanged);
    // A mail goes with its last link. Conversations and folders follow before the commit.
    void SyncDeleteLinksImpl(const EMailNS::BeanListT<EMailNS::CEMailFolderLinkBean>& links);
    // These two happen before the commit, once for each id.
    void SyncUpdateGroupInfo(int groupId) { m_changedGroups.insert(groupId); }
    void SyncUpdateUnseenFolderInfo(int folderId) { m_changedFolders.insert(folderId); }
    void RecountFoldersOf(EMailNS::CEMailContentBean& mail);
    // For a mail that has left the junk, where it could join no conversation. Happens before the commit, too.
    void JoinConversation(int mailId) { m_apart.insert(mailId); }

    // Stores what an iCalendar text says, in a transaction of the calendar's. Gives the meeting's id; empty
    // when the text holds none. Mail 0: the person's own appointment.
    std::string HandleCalendar(const std::string& ics, int mailId, const EMailNS::CalendarContext& context);

    // While the mail lay in Junk, its invitations changed nothing. Those that the calendar has from other
    // mails are to be fetched again, which the server can do only where it has the mail.
    void TakeInvitationsFromJunk(int mailId, bool readsOthersAgain);
    void PutInvitationsInJunk(int mailId);
    void FetchInvitations(); // after the commit

private:
    void UpdateDerivedColumns();
    void JoinIndividualCopies(const std::string& messageId, const std::string& ownAddress,
                              calendar_source_t& source);
    void HearOthersThanJunk(const std::string& meetingId, int mailId);
    void ReadInvitationsAgain(const std::string& meetingId, const std::set<std::string>& senders,
                              int exceptMail);

    const boost::shared_ptr<CApplicationResource> m_services;
    const boost::shared_ptr<EMailNS::CEMailDatabaseManager> m_database;
    std::set<int> m_changedGroups;
    std::set<int> m_changedFolders;
    std::set<int> m_apart; // mails
    std::vector<std::function<void()>> m_afterCommit;
};

using write_task_t = InnerEMailSyncToDbLoopActionImpl;

} // namespace Varnu::PluginNS
