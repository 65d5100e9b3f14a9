#pragma once

#include "DllUIWrapper/helper/TimeHelper.h"
#include "Postwerk/email/ui/correspondent/ContactRenderItem.h"

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

// Section types beyond the days.
enum contact_section_type_t : int {
    section_vip_unread = label_earlier + 1,
    section_may_know,
    section_hidden
};

struct itemSection_t {
    int type; // a time_of_label_t or a contact_section_type_t
    std::vector<contact_item_ptr> items;
};

// The sections of the correspondent list, none of them empty: of one category, or for 0 of everybody. UI
// thread.
std::vector<itemSection_t> BuildContactSections(const boost::shared_ptr<CEMailContext>& context,
                                                int categoryId);

} // namespace Varnu::PluginNS
