#pragma once

#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/email/model/Forward.h"
#include "Postwerk/email/send/draft/EMailDraftItemInfo.h"
#include "Postwerk/email/store/Writing.h"

#include <functional>
#include <optional>

namespace Varnu::UI {
class CXmlForm;
}

namespace Varnu::PluginNS {

using recipient_ptr = CDraftAddressMetaInfoList::entry_ptr;
using recipient_list_ptr = boost::shared_ptr<CDraftAddressMetaInfoList>;

// A titled part of the address completion.
struct suggestion_section_t {
    enum type_t : int { other = 0, buddies = 2, keeps_its_order = 3 }; // a contact group's type

    std::wstring title;
    int type = other;
    std::vector<recipient_ptr> items;
};

// The address book, in the terms of the compose window. UI thread.
namespace RecipientBook {

using context_ptr = boost::shared_ptr<CEMailContext>;
struct person_t {
    int id = 0;
    std::string name;
    std::string nickName;
};

std::optional<person_t> FindPerson(const context_ptr& context, const std::string& address);
// By which the book writes to the owner of the address, or nothing.
std::string FindDefaultAddress(const context_ptr& context, const std::string& address);
// Whether the owner got another default address since the person last began a mail to this one. Who notes a
// new address may still answer a mail from the old one.
bool IsFormerDefault(const context_ptr& context, const std::string& address,
                     const EMailNS::writing_t& writing);
// For an address that was replaced in the book, and that an old card has brought back in a contact of its
// own: by which the book writes to the only other contact of that name, or nothing.
std::string FindSuccessor(const context_ptr& context, const std::string& address);
// Whether another one than the owner of the address, in the book or in the mail, is called so, or a group. A
// contact to whom the person writes bears the name alone, unless the last mail went to another address of it.
bool IsNameShared(const context_ptr& context, const std::string& name, const std::string& address);
// Whether the book reaches whom the person means better than this address, which it doesn't have: somebody
// has left it since the person last began a mail to it, or it only bears the name of a contact to whom the
// person writes elsewhere. Such is a tracker's, which gets answers and nothing else.
bool IsOutdone(const context_ptr& context, const CEMailAddress& address, const EMailNS::writing_t& writing);
// Whether the person never wrote there, though the contact has sent mail from another address. Whoever makes
// a contact's card can put an address of his own in front.
bool IsUnusual(const context_ptr& context, const std::string& address);
using PluginNS::IsStranger;
recipient_ptr FindLabel(const context_ptr& context, int labelId); // as it is now, or null
// The contacts and labels that match the text, without those that are entered already.
std::vector<suggestion_section_t> Suggest(const context_ptr& context, const std::string& text,
                                          const recipient_list_ptr& entered);
// The card of an address or a label. `otherAccount`: the mail is by now written from another one.
void ShowCard(const context_ptr& context, const recipient_ptr& recipient, bool otherAccount);
// The dialog for picking recipients; it answers null for a cancel.
void Select(const context_ptr& context, UI::CXmlForm& owner, const recipient_list_ptr& entered,
            const std::function<void(const recipient_list_ptr&)>& chosen);

} // namespace RecipientBook

} // namespace Varnu::PluginNS
