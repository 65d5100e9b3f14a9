#pragma once

#include <set>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

namespace Varnu::PluginNS {

// The message ids by which other mail belongs to a conversation.
struct CConversationTies {
    struct mail_t {
        unsigned date;
        bool isAnswer; // what came before it can't have answered it, and belongs elsewhere
        int id = 0;    // when it was stored before this batch
    };
    // What names only missing mails shares a set with others alike, which holds what they all name: a
    // stranger's mail may name many, and takes no more than one conversation along.
    struct missing_t {
        std::set<std::string> ids;
        unsigned date; // of the first mail that names them
    };

    const missing_t* FindMissing(const std::string& id) const;
    bool IsLate(const std::string& id, unsigned date) const;
    void Add(const std::string& id, const std::vector<std::string>& references, mail_t mail,
             const std::string& subject);
    void Join(const CConversationTies& other);
    // The plain subject of the first mail.
    const std::string& GetTalk() const { return first.second; }

    std::unordered_map<std::string, mail_t> stored;
    std::vector<missing_t> missing;
    std::pair<unsigned, std::string> first{-1, ""}; // the date and plain subject of the first mail
    bool hasLate = false;                           // a mail that came after its answers
};

} // namespace Varnu::PluginNS
