#include "Postwerk/addrbook/model/ContactName.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/account/EMailDomainManager.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactLabelManager.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/helper/ReaderName.h"
#include "Postwerk/helper/ShortName.h"

#include <boost/algorithm/string/predicate.hpp>

#include <algorithm>

namespace Varnu::PluginNS {

// Whether the address goes by that name in the mail, too, be it in short or in full.
static bool IsKnownAs(const IEMailAddressManager& index, const std::string& address,
                      const std::string& look) {
    const auto seen = index.GetEMailAddress(address);
    const std::string known = seen ? LookOfName(seen->GetName()) : "";
    return known.starts_with(look) || look.starts_with(known);
}

// Who answers to all would take somebody else of that name for a copy to themselves.
static bool IsPersonsName(CEMailContext& context, const std::string& name, const std::string& address) {
    const auto wordsOf = [](const std::string& text) {
        const auto words = WordsOf(LookOfName(text));
        return std::set(words.begin(), words.end());
    };
    const std::string own = GetOwnAddress(context);
    if (boost::iequals(address, own, std::locale::classic()))
        return false;
    const auto words = wordsOf(name);
    return NamesReader(name) || words == wordsOf(own.substr(0, own.rfind('@'))) ||
           words == wordsOf(context.EMailAccountManager()->GetNickName());
}

// A narrow column has no room for what a stranger adds to a company's name.
static std::vector<std::string> NamesWithin(const std::string& name) {
    constexpr std::size_t kMostWords = 8;
    std::vector<std::string> words = WordsOf(name), names{name};
    words.resize(std::min(words.size(), kMostWords));
    for (std::size_t first = 0; first < words.size(); ++first) {
        std::string part;
        for (std::size_t last = first; last < words.size(); ++last)
            names.push_back(part += (part.empty() ? "" : " ") + words[last]);
    }
    return names;
}

// Also "DEMO Cleo" and "Cleo Demo Ltd" are read as the contact "Cleo Demo".
static bool IsReadAsContact(const IContactPersonManager& persons, const std::string& name,
                            const person_ptr& owner) {
    const std::vector<std::string> words = NameWords(name);
    if (words.size() < 2)
        return !persons.GetNamesakes(name, owner).empty();
    const auto isContact = [&](const std::string& first, const std::string& last) {
        return !persons.GetPersonsByEnds(first + ' ' + last, owner).empty();
    };
    return std::ranges::any_of(words | std::views::drop(1), [&](const std::string& word) {
        return isContact(words[0], word) || isContact(word, words[0]);
    });
}

// Whether another contact is called so, or a friend who is not the contact with that address.
static bool HasNamesake(const boost::shared_ptr<CEMailContext>& account, const std::string& name,
                        const std::string& address) {
    const auto persons = CAddrBookContext::Of(account)->ABAppRes()->ContactPersonManager();
    const auto owner = persons->GetContactPersonByAddr(address);
    const auto friends = account->AppRes()->EMailAddressManager()->GetFriendsCalled(name, address);
    return IsReadAsContact(*persons, name, owner) || std::ranges::any_of(friends, [&](const auto& other) {
               return !owner || persons->GetContactPersonByAddr(other->GetEMail()) != owner;
           });
}

// The person has written to a "Cleo" whom the book doesn't have, and now she is called like its "Cleo Demo".
static bool BecomesContact(const IContactPersonManager& persons, IEMailAddressManager& index,
                           const std::string& name, const std::string& address) {
    const std::string* const written = index.FindWrittenName(address);
    return written && !address.starts_with(*written + "@") && !persons.GetContactPersonByAddr(address) &&
           persons.GetNamesakes(*written, nullptr).empty() && !persons.GetNamesakes(name, nullptr).empty();
}

// A friend writes to the private address, and a stranger in the friend's name to the office's. Only by the
// whole name, or nearly so: people know many an "Ann" in each of their lives.
static bool IsFriendOfOtherAccount(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                                   const std::string& address, bool isContact) {
    auto accounts = G::ContextManager()->GetList();
    std::erase_if(accounts, [&](const auto& account) {
        return account == context || !account->AppRes() || !CAddrBookContext::Of(account);
    });
    const auto personsOf = [](const auto& account) {
        return CAddrBookContext::Of(account)->ABAppRes()->ContactPersonManager();
    };
    const auto hasFriend = [&](const auto& account) {
        if (isContact)
            return HasNamesake(account, name, address);
        return IsPersonsName(*account, name, address) ||
               !personsOf(account)->GetNamesakes(name, nullptr).empty() ||
               account->AppRes()->EMailAddressManager()->HasWrittenToNamesake(name, address) ||
               (ShortName(name) != name &&
                account->AppRes()->EMailAddressManager()->IsNearNameOfFriend(name, address));
    };
    const auto knowsAddress = [&](const auto& account) {
        return (personsOf(account)->GetContactPersonByAddr(address) &&
                !HasNamesake(account, name, address)) ||
               account->AppRes()->EMailAddressManager()->IsWrittenToAs(name, address) ||
               AsciiText::Lower(address) == AsciiText::Lower(GetOwnAddress(*account));
    };
    return std::ranges::any_of(accounts, hasFriend) && std::ranges::none_of(accounts, knowsAddress);
}

bearer_t WhoIsCalled(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                     const std::string& address) {
    const auto services = context ? context->AppRes() : nullptr;
    const auto book = services ? CAddrBookContext::Of(context) : nullptr;
    if (!book)
        return bearer_t::Unclear;
    if (book->ABAppRes()->ContactLabelManager()->IsTitle(name))
        return bearer_t::Another;
    if (address.find(", ") != address.npos) // a mail of two senders, of whom a row shows the first
        return bearer_t::Another;
    const auto persons = book->ABAppRes()->ContactPersonManager();
    const auto index = services->EMailAddressManager();
    const auto owner = persons->GetContactPersonByAddr(address);
    const std::string look = LookOfName(name);
    const bool isKnown = owner && owner->GetName() != address && IsKnownAs(*index, address, look);
    // Whoever has got at most an answer from the person, or mail by another name, can call himself as a
    // friend is called, or nearly so. The book may have picked him up from the mail then, or from a file that
    // also held another's card. But to many whom it has, such as a superior, the person never writes.
    const bool mayLie = (owner && !isKnown) || !index->IsWrittenToAs(name, address) ||
                        BecomesContact(*persons, *index, name, address);
    if (mayLie &&
        (HasNamesake(context, name, address) || IsFriendOfOtherAccount(context, name, address, isKnown) ||
         (!isKnown && (IsPersonsName(*context, name, address) || index->IsNearNameOfFriend(name, address)))))
        return bearer_t::Another;
    return isKnown && LookOfName(owner->GetName()) == look && index->IsWrittenTo(address) &&
                   persons->GetNamesakes(name, owner).empty()
               ? bearer_t::Owner
               : bearer_t::Unclear;
}

// Whether somebody is called so, or by a part of the name, who writes from another host. Nobody answers a
// company's bills, which come from many addresses, but few hosts. Friends have several, so it is false for
// whom the person writes to unasked or has in the book by that name.
static bool HasNamesakeElsewhere(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                                 const std::string& address) {
    const auto hostOf = [](const std::string& text) {
        return AsciiText::Lower(text.substr(text.rfind('@') + 1));
    };
    const auto services = context ? context->AppRes() : nullptr;
    if (!services || AsciiText::Lower(address) == AsciiText::Lower(GetOwnAddress(*context)))
        return false;
    const auto index = services->EMailAddressManager();
    const auto book = CAddrBookContext::Of(context);
    const auto owner =
        book ? book->ABAppRes()->ContactPersonManager()->GetContactPersonByAddr(address) : nullptr;
    if (index->IsWrittenToAs(name, address) || (owner && LookOfName(owner->GetName()) == LookOfName(name)))
        return false;
    const std::string host = hostOf(address);
    const bool isPublic = G::EMailDomainManager()->IsPublic(host);
    const auto isElsewhere = [&](const auto& other) { return isPublic || hostOf(other->GetEMail()) != host; };
    return std::ranges::any_of(NamesWithin(name), [&](const std::string& part) {
        return std::ranges::any_of(index->GetNamesakes(part, address), isElsewhere);
    });
}

bool MayBeAnother(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                  const std::string& address) {
    const bearer_t bearer = WhoIsCalled(context, name, address);
    return bearer == bearer_t::Another ||
           (bearer == bearer_t::Unclear && HasNamesakeElsewhere(context, name, address));
}

std::string NameAmongOthers(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                            const std::string& address) {
    const std::string first = ShortName(name);
    const auto services = context && first != name ? context->AppRes() : nullptr;
    const auto index = services ? services->EMailAddressManager() : nullptr;
    return index && index->IsNearNameOfFriend(first, address) && !index->IsWrittenToAs(name, address) ? name
                                                                                                      : first;
}

bool IsOwnName(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
               const std::string& address) {
    const auto services = context ? context->AppRes() : nullptr;
    const auto book = services ? CAddrBookContext::Of(context) : nullptr;
    if (!book || name.empty())
        return false;
    const auto index = services->EMailAddressManager();
    const auto owner = book->ABAppRes()->ContactPersonManager()->GetContactPersonByAddr(address);
    const auto seen = index->GetEMailAddress(address);
    const auto isName = [look = LookOfName(name)](const std::string& own) { return LookOfName(own) == look; };
    // Of whoever writes without a name, others may have told one.
    const auto namesItself = [&] {
        const auto mail = services->EMailInfoManager()->GetEMail(seen->GetLatestEMailId());
        const std::string title = mail ? mail->GetHeader()->GetFrom()->GetTitle() : name;
        return !title.empty() && AsciiText::Lower(title) != AsciiText::Lower(address);
    };
    return (owner && isName(owner->GetName())) ||
           (seen && seen->GetLatestEMailId() > 0 && isName(seen->GetName()) && namesItself()) ||
           index->IsWrittenToAs(name, address);
}

static bool IsInBook(const boost::shared_ptr<CEMailContext>& context, const std::string& address) {
    const auto book = CAddrBookContext::Of(context);
    return book && book->ABAppRes()->ContactPersonManager()->GetContactPersonByAddr(address);
}

bool IsStranger(const boost::shared_ptr<CEMailContext>& context, const std::string& address) {
    const auto services = context ? context->AppRes() : nullptr;
    return services && !IsInBook(context, address) && !services->EMailAddressManager()->IsWrittenTo(address);
}

bool IsFriend(const boost::shared_ptr<CEMailContext>& context, const std::string& address) {
    const auto services = context ? context->AppRes() : nullptr;
    return services &&
           (IsInBook(context, address) || services->EMailAddressManager()->GetWriting(address).begun != 0);
}

std::string EndInSight(const std::string& address, std::size_t room) {
    const std::wstring letters = Wide(address);
    return letters.size() <= room ? address : "\u2026" + Utf8(letters.substr(letters.size() - room + 1));
}

std::string NameWithOrigin(const boost::shared_ptr<CEMailContext>& context, const std::string& name,
                           const std::string& address, std::size_t room) {
    constexpr std::size_t kBrackets = 3; // with the blank
    if (!IsStranger(context, address) && !MayBeAnother(context, name, address))
        return name;
    if (name.empty() || address.starts_with(name + "@"))
        return EndInSight(address, room);
    std::wstring shown = Wide(name);
    const std::string origin =
        EndInSight(address, std::max(room / 2, room - std::min(room, shown.size() + kBrackets)));
    if (const std::size_t left = room - kBrackets - Wide(origin).size(); shown.size() > left)
        shown = shown.substr(0, left - 1) + L"\u2026";
    return Utf8(shown) + " (" + origin + ")";
}

} // namespace Varnu::PluginNS
