#pragma once

#include "Postwerk/email/model/Forward.h"
#include "Postwerk/email/store/ConversationPlace.h"

#include <optional>

namespace Varnu::PluginNS {

// Where the message list gets its conversations from. UI thread.
class IEMailGroupDataSource {
public:
    virtual ~IEMailGroupDataSource() = default;

    virtual email_group_list_t GetList() = 0; // all pages so far, in display order
    virtual bool HasMore() = 0;               // than these pages hold
    // The next GetList holds one more page. The program reads on instead.
    virtual void LoadMore() = 0;
    virtual int GetType() { return 0; } // 1 for a search result
    // The folder whose changes concern the list; 0 for none.
    virtual int GetFolderId() { return 0; }
    // Whether it holds what GetList and ReadOn haven't given yet, now that these conversations have a star.
    virtual bool GainsByStars(const id_set_t&) { return false; }
    // Reads the places of all conversations, in display order and in portions that don't keep the person
    // waiting. `last` is where the former portion has ended, nothing at first and after the last one.
    virtual void ReadOn(std::optional<conversation_place_t>& last, conversation_places_t& places) = 0;
};

} // namespace Varnu::PluginNS
