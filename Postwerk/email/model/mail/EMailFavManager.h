#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <vector>

namespace Varnu::PluginNS {

// The ids of the newest conversations with a starred mail, newest first: a page of them. UI thread.
class CEMailFavManager : public CBaseContextObject {
public:
    static boost::shared_ptr<CEMailFavManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    bool HasMore() const { return m_hasMore; }
    std::vector<int> GetLoadedList();
    void ResetList(); // reads it anew

private:
    bool m_isLoaded = false;
    bool m_hasMore = true;
    std::vector<int> m_groupIds;
};

} // namespace Varnu::PluginNS
