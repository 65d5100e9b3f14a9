#include "Postwerk/email/ui/editor/address/RecipientBook.h"

#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactDetails.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/addrbook/ui/ABModuleMain.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"

#include <boost/algorithm/string/predicate.hpp>

namespace Varnu::PluginNS::RecipientBook {

static auto Data() {
    return IABModuleMain::GetOrCreateABModule()->GetABModuleDataPart();
}

static auto Windows() {
    return IABModuleMain::GetOrCreateABModule()->GetABModuleUIPart();
}

std::optional<person_t> FindPerson(const context_ptr& context, const std::string& address) {
    const auto info = Data()->GetAddressExtInfo(context, address);
    return info ? std::optional(person_t{info->personId, info->name, info->nickName}) : std::nullopt;
}

std::string FindDefaultAddress(const context_ptr& context, const std::string& address) {
    const auto book = CAddrBookContext::Of(context);
    const auto owner =
        book ? book->ABAppRes()->ContactPersonManager()->GetContactPersonByAddr(address) : nullptr;
    return owner ? DefaultAddress(*owner) : "";
}

bool IsFormerDefault(const context_ptr& context, const std::string& address,
                     const EMailNS::writing_t& writing) {
    const auto book = CAddrBookContext::Of(context);
    return book && book->ABAppRes()->ContactPersonManager()->IsFormerAddress(address, writing.begun);
}

std::string FindSuccessor(const context_ptr& context, const std::string& address) {
    const auto book = CAddrBookContext::Of(context);
    const auto persons = book ? book->ABAppRes()->ContactPersonManager() : nullptr;
    const auto owner = persons ? persons->GetContactPersonByAddr(address) : nullptr;
    if (!owner)
        return "";
    auto others = persons->GetNamesakes(owner->GetName(), owner);
    const auto first = others.begin();
    return first != others.end() && std::ranges::next(first) == others.end() &&
                   LookOfName((*first)->GetName()) == LookOfName(owner->GetName()) // not only a nickname
               ? DefaultAddress(**first)
               : "";
}

bool IsNameShared(const context_ptr& context, const std::string& name, const std::string& address) {
    const auto services = context ? context->AppRes() : nullptr;
    if (!services || name.empty())
        return false;
    const auto owner = FindPerson(context, address);
    const auto index = services->EMailAddressManager();
    const bearer_t bearer = WhoIsCalled(context, name, address);
    const unsigned int since = bearer == bearer_t::Owner ? index->GetWriting(address).date : 0;
    return bearer == bearer_t::Another || Data()->HasNamesake(context, name, address) ||
           std::ranges::any_of(index->GetNamesakes(name, address), [&](const auto& other) {
               if (since != 0 && index->GetWriting(other->GetEMail()).date <= since)
                   return false;
               const auto person = owner ? FindPerson(context, other->GetEMail()) : std::nullopt;
               return !person || person->id != owner->id;
           });
}

bool IsOutdone(const context_ptr& context, const CEMailAddress& address, const EMailNS::writing_t& writing) {
    const auto services = context ? context->AppRes() : nullptr;
    const auto book = services ? CAddrBookContext::Of(context) : nullptr;
    const auto persons = book ? book->ABAppRes()->ContactPersonManager() : nullptr;
    if (!persons || persons->GetContactPersonByAddr(address.GetEMail()))
        return false;
    const auto isWrittenTo = [&](const person_ptr& person) {
        return std::ranges::any_of(person->GetAddressList(), [&](const std::string& own) {
            return services->EMailAddressManager()->IsWrittenTo(own);
        });
    };
    return persons->IsFormerAddress(address.GetEMail(), writing.begun) ||
           (writing.begun == 0 &&
            std::ranges::any_of(persons->GetNamesakes(address.GetName(), nullptr), isWrittenTo));
}

bool IsUnusual(const context_ptr& context, const std::string& address) {
    const auto services = context ? context->AppRes() : nullptr;
    const auto book = services ? CAddrBookContext::Of(context) : nullptr;
    const auto owner =
        book ? book->ABAppRes()->ContactPersonManager()->GetContactPersonByAddr(address) : nullptr;
    if (!owner || owner->GetAddressList().size() < 2)
        return false;
    const auto index = services->EMailAddressManager();
    const auto hasMail = [&](const std::string& own) {
        const auto seen = index->GetEMailAddress(own);
        return !boost::iequals(own, address, std::locale::classic()) && seen && seen->GetLatestEMailId() > 0;
    };
    return std::ranges::any_of(owner->GetAddressList(), hasMail) && !index->IsWrittenTo(address);
}

recipient_ptr FindLabel(const context_ptr& context, int labelId) {
    const auto info = Data()->GetLabelExtInfo(context, labelId);
    return info ? CContactsItem(info).GetMetaInfo() : nullptr;
}

std::vector<suggestion_section_t> Suggest(const context_ptr& context, const std::string& text,
                                          const recipient_list_ptr& entered) {
    constexpr int kNoLimit = -1; // the best may come last
    std::vector<suggestion_section_t> sections;
    Data()->AsyncGetAutoCompeleteFormData(context, {text, entered, kNoLimit},
                                          [&](bool, contacts_sections_t& found) {
                                              for (const auto& section : found) {
                                                  sections.push_back({section->title, section->type, {}});
                                                  for (const auto& item : section->items)
                                                      sections.back().items.push_back(item->GetMetaInfo());
                                              }
                                          });
    return sections;
}

void ShowCard(const context_ptr& context, const recipient_ptr& recipient, bool otherAccount) {
    if (recipient->GetType() == CDraftAddressMetaInfo::type_label)
        Windows()->PopupContactCardFrom(context, recipient->GetLabelId(), otherAccount);
    else
        Windows()->PopupContactCardFrom(context, recipient->GetTitle(), recipient->GetEMail(), otherAccount);
}

void Select(const context_ptr& context, UI::CXmlForm& owner, const recipient_list_ptr& entered,
            const std::function<void(const recipient_list_ptr&)>& chosen) {
    Windows()->PopupEmailAddrSelectForm(context, &owner, entered,
                                        [chosen](bool, const recipient_list_ptr& list) { chosen(list); });
}

} // namespace Varnu::PluginNS::RecipientBook
