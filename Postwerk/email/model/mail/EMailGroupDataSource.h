#pragma once

#include "Postwerk/email/model/Forward.h"

namespace Varnu::PluginNS {

// Where the message list gets its conversations from. UI thread.
class IEMailGroupDataSource {
public:
    virtual ~IEMailGroupDataSource() = default;

    virtual email_group_list_t GetList() = 0; // all pages so far, in display order
    virtual bool HasMore() = 0;
    virtual void LoadMore() = 0;        // the next GetList holds one more page
    virtual int GetType() { return 0; } // 1 for a search result
    // The folder whose changes concern the list; 0 for none.
    virtual int GetFolderId() { return 0; }
};

} // namespace Varnu::PluginNS
