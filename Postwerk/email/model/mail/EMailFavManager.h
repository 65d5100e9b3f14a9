#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <vector>

namespace Varnu::PluginNS {

// The ids of the conversations with a starred mail, newest first, a page at a time. UI thread.
class CEMailFavManager : public CBaseContextObject {
public:
    static boost::shared_ptr<CEMailFavManager> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    bool HasMore() const { return m_hasMore; }
    std::vector<int> GetLoadedList();
    void ResetList() { __LoadPages(m_pages > 0 ? m_pages : 1); } // reads the same pages anew

    // The program doesn't call what follows.
    void Init() { __LoadPages(1); }
    void Loadmore() { __LoadPages(m_pages + 1); }

private:
    void __LoadPages(int pages);

    int m_pages = 0;
    bool m_hasMore = true;
    std::vector<int> m_groupIds;
};

} // namespace Varnu::PluginNS
