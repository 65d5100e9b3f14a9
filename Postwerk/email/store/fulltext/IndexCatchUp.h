#pragma once

#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/fulltext/SearchIndexFile.h"

#include <deque>

namespace Varnu::PluginNS {

// Finds where the index differs from the mail store, which it reads through a connection of its own. Failures
// throw CDatabaseError. One thread at a time.
class CIndexCatchUp {
public:
    static int CountStored(const boost::shared_ptr<CEMailContext>& context);

    // `indexed` is what CSearchIndexFile::ListContents gave just before.
    CIndexCatchUp(const boost::shared_ptr<CEMailContext>& context, std::unordered_map<int, int> indexed);

    const std::vector<index_change_t>& GetRemovals() const { return m_removals; }
    bool IsDone() const { return m_missing.empty(); }
    // What the index lacks of the next mails, as they are stored now.
    std::vector<index_change_t> ReadNext(std::size_t count);

private:
    struct missing_t {
        int mailId;
        bool header;
        bool text;
    };

    boost::shared_ptr<FullTextContext_t> __ReadHeader(int mailId);
    std::optional<std::string> __ReadText(int mailId);

    const boost::shared_ptr<EMailNS::IEMailDatabaseReadManager> m_store;
    std::vector<index_change_t> m_removals;
    std::deque<missing_t> m_missing; // the newest first
};

} // namespace Varnu::PluginNS
