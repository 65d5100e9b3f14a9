#pragma once

#include <boost/shared_ptr.hpp>

#include <map>
#include <mutex>
#include <set>
#include <string>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

// Which account a browser view belongs to: a request for a picture tells only its view. Whoever owns a view
// keeps its entry. Any thread.
class CBrowseIdToCtxIdManager {
public:
    void Push(int browserId, int contextId);
    void Remove(int browserId);
    // The view shows a draft's text, whose parts have it in front of the keys that the text names.
    void SetPartPrefix(int browserId, const std::string& prefix);
    std::string GetPartPrefix(int browserId);
    int GetContextId(int browserId);                            // -1: none
    boost::shared_ptr<CEMailContext> GetContext(int browserId); // null also when the account has gone

    // A picture of the web can redirect to any "cid:" address, so a view gets the parts of its own mails
    // only.
    void LimitToMails(int browserId, std::set<int> mailIds);
    bool MayShowPartsOf(int browserId, int mailId);

private:
    std::mutex m_mutex;
    std::map<int, int> m_contextIds;
    std::map<int, std::set<int>> m_mailIds;
    std::map<int, std::string> m_partPrefixes;
};

} // namespace Varnu::PluginNS

namespace G {
Varnu::PluginNS::CBrowseIdToCtxIdManager* BrowseIdToCtxIdManager();
} // namespace G
