#pragma once

#include "Postwerk/email/store/EMailDatabaseManager.h"

#include <unordered_map>

namespace Varnu::PluginNS {

enum class LatestMail { Keep, Choose };

// Derives a conversation's columns from its stored mails and writes them when they differ; one without mails
// is deleted. With Keep its latest mail stays that for as long as it is there. Write loop.
void RecomputeConversation(EMailNS::CEMailDatabaseManager& database, int groupId, LatestMail latest);

// The conversations of a batch of mails. Each row is read once, and written once by Finish. Write loop.
class CConversationIntake {
public:
    // A mail that lies only in a folder of others (0: it doesn't) may be forged by whoever shares it. It
    // joins none but those of that folder, which know each message id by a name of their own.
    CConversationIntake(EMailNS::CEMailDatabaseManager& database, int folderOfOthers)
        : m_database(database)
        , m_folderOfOthers(folderOfOthers) {}

    // These give the id of a stored conversation.
    int FindByThreadId(const std::string& threadId);
    // Conversations that these message ids, of which the last is the mail's own, show to be one are merged
    // into the oldest.
    int __FixGroupIdByRefs(std::vector<std::string> references);
    int StartWith(const std::string& messageId); // a new one, whatever the mail refers to

    // For a new mail of a conversation that was found here.
    void Add(const EMailNS::CEMailContentBean& mail);
    // For any other change to a conversation's mails.
    void __UpdateGroupInfo(int groupId) { m_toRecompute.insert(groupId); }
    void Finish();

private:
    using group_ptr_t = EMailNS::BeanPointerT<EMailNS::CEMailGroupBean>;

    int FindOwner(const std::string& reference);
    bool HoldsOwnMail(int groupId);
    int __CreateNewGroupBean();
    void Merge(int groupId, int targetId, std::set<std::string>& unowned);

    EMailNS::CEMailDatabaseManager& m_database;
    const int m_folderOfOthers;
    std::map<int, group_ptr_t> m_held;
    std::set<int> m_toRecompute;
    std::map<int, bool> m_holdOwnMail;
    std::unordered_map<std::string, int> m_owners; // of the message ids seen so far
};

} // namespace Varnu::PluginNS
