#pragma once

#include "Postwerk/email/store/EMailDatabaseManager.h"
#include "Postwerk/email/sync/intake/ConversationTies.h"

#include <unordered_map>

namespace Varnu::PluginNS {

bool IsOfKind(EMailNS::CEMailDatabaseManager& database, int folderId, int kind);
// Whether other users of the server can fill the folder, too.
bool IsOfOthers(EMailNS::CEMailDatabaseManager& database, int folderId);
// Whether the mail is in no folder but such ones.
bool LiesOnlyWithOthers(EMailNS::CEMailDatabaseManager& database, EMailNS::CEMailContentBean& mail);

enum class LatestMail { Keep, Choose };

// Derives a conversation's columns from its stored mails and writes them when they differ; one without mails
// is deleted. With Keep its latest mail stays that for as long as it is there. Write loop.
void RecomputeConversation(EMailNS::CEMailDatabaseManager& database, int groupId, LatestMail latest);

// The conversations of a batch of mails. Each row is read once, and written once by Finish. Write loop.
class CConversationIntake {
public:
    // For mail of this folder; 0: of none.
    CConversationIntake(EMailNS::CEMailDatabaseManager& database, int folderId);

    // These give the id of a stored conversation.
    // `localId`: where a mail of it has stood since it was sent.
    int FindByThreadId(const std::string& threadId, int localId = 0);
    // Conversations that these message ids, of which the last is the mail's own, show to be one are merged
    // into the oldest. Whoever shares a folder can forge mail there: it joins no conversation that began in a
    // folder of the person's own. Their answers follow the mail that they answer.
    // A mail that came after its own answers joins what it names only to a talk of the same subject.
    int __FixGroupIdByRefs(const std::vector<std::string>& references, unsigned date,
                           const std::string& subject);
    int StartWith(const std::string& messageId); // a new one, whatever the mail refers to
    void Rejoin(int mailId);                     // which was in the junk, and so stands alone

    // For a new mail of a conversation that was found here.
    void Add(const EMailNS::CEMailContentBean& mail);
    // For any other change to a conversation's mails.
    void __UpdateGroupInfo(int groupId) { m_toRecompute.insert(groupId); }
    void Finish();

private:
    using group_ptr_t = EMailNS::BeanPointerT<EMailNS::CEMailGroupBean>;
    using owned_t = std::pair<std::string, int>; // a message id and its conversation

    static constexpr unsigned kNever = -1;
    // Of what lies in folders of the person's own.
    struct beginning_t {
        unsigned date = kNever;
        bool isAnswer = false; // of theirs
        bool isShared = false; // mail of others has joined, which stays so wherever its mails are moved
    };

    std::vector<owned_t> FindOwned(const std::vector<std::string>& references, unsigned date,
                                   std::set<std::string>& unowned);
    std::vector<owned_t> TakeDoubtful(const std::string& ownId, unsigned date, std::vector<owned_t>& owned,
                                      std::set<std::string>& unowned);
    int JoinTalk(int groupId, const std::vector<std::string>& references,
                 const std::vector<owned_t>& doubtful, std::set<std::string>& unowned);
    void LeadTo(int groupId, const std::set<std::string>& references);
    std::string GetSide() const; // stands before the message ids that this mail knows
    int FindOwner(const std::string& reference);
    int FindTied(const std::string& side, const std::string& reference, const std::string& ownId,
                 unsigned date);
    CConversationTies& TiesOf(int groupId);
    std::set<int> FindJoined(const std::string& ownId, const std::vector<owned_t>& owned);
    void ChooseSide(const std::vector<std::string>& references, unsigned date,
                    const std::vector<owned_t>& owned, std::vector<owned_t>& beyond);
    beginning_t& BeginningOf(int groupId);
    bool BeginsAfter(int groupId, unsigned date);
    void PartFromOthers(int groupId);
    int __CreateNewGroupBean();
    void ReadAgain(int groupId);
    int MergeAll(const std::set<int>& groupIds, std::set<std::string>& unowned);
    void Merge(int groupId, int targetId, std::set<std::string>& unowned);

    EMailNS::CEMailDatabaseManager& m_database;
    bool m_isOfOthers, m_isWritten; // the mail that is read
    const bool m_hasOthers;
    std::map<int, group_ptr_t> m_held;
    std::set<int> m_toRecompute;
    std::set<int> m_doubted, m_toReadAgain; // by the mail that is read; by all
    std::map<int, beginning_t> m_beginnings;
    std::unordered_map<int, CConversationTies> m_ties;
    std::unordered_map<std::string, int> m_owners; // of the message ids seen so far
};

} // namespace Varnu::PluginNS
