#include "Postwerk/email/ui/correspondent/ContactSections.h"

#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"
#include "Postwerk/email/ui/correspondent/KnownPeople.h"

#include <boost/make_shared.hpp>

#include <algorithm>
#include <map>

namespace Varnu::PluginNS {
namespace {

using context_ptr = boost::shared_ptr<CEMailContext>;
using item_list_t = std::vector<contact_item_ptr>;
using vips_t = KnownPeople::address_set_t;
using sections_t = std::map<int, item_list_t>;

contact_item_ptr ItemOf(const boost::shared_ptr<CEMailAddress>& address, bool vip = false) {
    return boost::make_shared<CContactAddressRenderItem>(address, vip);
}

// The latest mail first. A category's time costs a walk over its members, so each is asked once.
void SortByTime(item_list_t& items) {
    std::vector<std::tuple<unsigned int, std::uint64_t, contact_item_ptr>> keyed;
    for (const auto& item : items)
        keyed.emplace_back(item->GetLatestEMailTime(), item->GetId(), item);
    std::ranges::sort(keyed, std::greater());
    std::ranges::transform(keyed, items.begin(), [](const auto& entry) { return std::get<2>(entry); });
}

void AddByDay(item_list_t items, sections_t& sections) {
    SortByTime(items);
    int label = label_today;
    for (const auto& item : items) {
        if (label != label_earlier)
            label = TimeHelper::TimeLabelContent(TimeHelper::FetchDate(item->GetLatestEMailTime()));
        sections[label].push_back(item);
    }
}

// A VIP has a row of its own, whatever its category.
void AddWithMail(const IEmailContactGroupManager& categories, const vips_t& vips, sections_t& sections) {
    item_list_t items;
    for (const auto& vip : vips)
        if (!vip->IsHidden()) {
            const bool onTop = vip->GetUnreadCount() > 0 && vip->GetLatestEMailTime() > 0;
            (onTop ? sections[section_vip_unread] : items).push_back(ItemOf(vip, true));
        }
    for (const auto& address : categories.GetNoNameGroup()->GetAddressList())
        if (!vips.contains(address))
            items.push_back(ItemOf(address));
    for (const auto& category : categories.GetContactGroupList())
        if (category != categories.GetNoNameGroup() && category != categories.GetVip())
            items.push_back(boost::make_shared<CContactGroupRenderItem>(category));
    SortByTime(sections[section_vip_unread]);
    std::erase_if(items, [](const auto& item) { return item->GetLatestEMailTime() == 0; });
    AddByDay(std::move(items), sections);
}

email_address_list_t NewestFirst(email_address_list_t addresses) {
    std::ranges::sort(addresses, std::greater(), [](const auto& address) {
        return std::pair(address->GetLatestEMailTime(), std::string_view(address->GetEMail()));
    });
    return addresses;
}

void AddTheRest(const context_ptr& context, const vips_t& vips, sections_t& sections) {
    const auto addresses = context->AppRes()->EMailAddressManager();
    for (const auto& address : NewestFirst(addresses->GetNoEmailAddrList()))
        if (const bool vip = vips.contains(address); vip || address->GetGroupId() == 0)
            sections[section_may_know].push_back(ItemOf(address, vip));
    for (const auto& address : NewestFirst(addresses->GetHiddenAddrList()))
        sections[section_hidden].push_back(ItemOf(address));
}

void AddMembers(const context_ptr& context, CEMailContactGroup& category, sections_t& sections) {
    item_list_t items;
    if (category.GetGroupType() == CEMailContactGroup::Vip)
        for (const auto& vip : KnownPeople::GetVips(context))
            items.push_back(ItemOf(vip, true));
    else
        for (const auto& address : category.GetAddressList())
            items.push_back(ItemOf(address));
    AddByDay(std::move(items), sections);
}

} // namespace

std::vector<itemSection_t> BuildContactSections(const context_ptr& context, int categoryId) {
    const auto categories = context->AppRes()->EmailContactGroupManager();
    sections_t byType;
    if (categoryId == 0) {
        const vips_t vips = KnownPeople::GetVips(context);
        AddWithMail(*categories, vips, byType);
        AddTheRest(context, vips, byType);
    } else if (const auto category = categories->GetContactGroupById(categoryId)) {
        AddMembers(context, *category, byType);
    }

    std::vector<itemSection_t> sections;
    for (auto& [type, items] : byType)
        if (!items.empty())
            sections.insert(type == section_vip_unread ? sections.begin() : sections.end(),
                            {type, std::move(items)});
    return sections;
}

} // namespace Varnu::PluginNS
