#include "Postwerk/email/ui/correspondent/ContactRenderItem.h"

#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"

#include <algorithm>

namespace Varnu::PluginNS {

unsigned int CContactAddressRenderItem::GetLatestEMailTime() {
    return address->GetLatestEMailTime();
}

id_set_t CContactAddressRenderItem::GetAddressIds() const {
    return {address->GetRecordId()};
}

unsigned int CContactGroupRenderItem::GetLatestEMailTime() {
    unsigned int latest = 0;
    for (const auto& member : category->GetAddressList())
        latest = std::max(latest, member->GetLatestEMailTime());
    return latest;
}

id_set_t CContactGroupRenderItem::GetAddressIds() const {
    id_set_t ids;
    for (const auto& member : category->GetAddressList())
        ids.insert(member->GetRecordId());
    return ids;
}

} // namespace Varnu::PluginNS
