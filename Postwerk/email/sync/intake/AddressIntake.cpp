/*
 * Brings the addresses of a mail header into one form and keeps the rows of the correspondents up
 * to date for a batch of mails. A mail_addresses_t is built from the header first; it fills the
 * mail's columns and the searched text, and is then what CAddressIntake counts and links. Links go
 * to the database at once, but names and counters change only in the held rows. Finish must
 * therefore come after the last mail, or these changes are lost.
 */
#include "Postwerk/email/sync/intake/AddressIntake.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"
#include "Postwerk/helper/AddressText.h"

#include <boost/algorithm/string/trim.hpp>

#include <algorithm>
#include <ranges>

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

std::string Plain(const std::string& address) {
    return AsciiText::Lower(StringFormatUtils::Shorten(address, kLongestAddress));
}

mail_addresses_t::address_t Normalise(const IEMailAddress& address) {
    constexpr std::size_t kLongestName = 250; // in bytes; each is compared with those of all friends
    return {Plain(WithoutQuotes(address.GetAddress())),
            StringFormatUtils::Shorten(StringFormatUtils::ClearQuote(address.GetTitle()), kLongestName)};
}

// What makes a recipient's slip good would make of a stranger somebody else.
mail_addresses_t::address_t NormaliseSender(const IEMailAddress& sender) {
    mail_addresses_t::address_t plain = Normalise(sender);
    plain.address = Plain(boost::trim_copy(std::string(sender.GetAddress())));
    // An address of blanks with the title Anna becomes kNoAddress. With no title either it stays
    // empty, and GetSenderId gives 0.
    if (plain.address.empty() && !plain.title.empty())
        plain.address = kNoAddress; // or the name would stand alone, as a friend's does
    return plain;
}

mail_addresses_t::list_t Normalise(const IEMailHeader::address_list_t& addresses) {
    mail_addresses_t::list_t list;
    for (const auto& address : addresses)
        list.push_back(Normalise(*address));
    return list;
}

// An empty list leaves the column empty.
void __ConvertAddress(const mail_addresses_t::list_t& addresses, std::vector<unsigned char>& column) {
    if (addresses.empty())
        return;
    EMailAddressMetaInfoList list;
    for (const auto& [address, title] : addresses)
        list.Add(address, title);
    list.GetBuffer(column);
}

std::string SearchedText(const mail_addresses_t::list_t& addresses) {
    std::string text;
    for (const auto& [address, title] : addresses) {
        text.append(text.empty() ? "" : "\n").append(address);
        if (title != address)
            text.append("\n").append(title);
    }
    return text;
}

} // namespace

mail_addresses_t::mail_addresses_t(const IEMailHeader& header)
    : to(Normalise(header.GetTo()))
    , cc(Normalise(header.GetCc()))
    , bcc(Normalise(header.GetBcc()))
    , replyTo(Normalise(header.GetReplyTo())) {
    // Without a sender `from` stays unset, and Describe leaves the sender's column and searched
    // fields as they are.
    if (const auto sender = header.GetFrom())
        from = NormaliseSender(*sender);
}

void mail_addresses_t::Describe(CEMailContentHeaderBean& mail, FullTextContext_t& searched) const {
    __ConvertAddress(to, mail.m_to);
    __ConvertAddress(cc, mail.m_cc);
    __ConvertAddress(bcc, mail.m_bcc);
    __ConvertAddress(replyTo, mail.m_replyTo);
    searched.toMail = SearchedText(to);
    searched.ccMail = SearchedText(cc);
    if (from) {
        EMailAddressMetaInfo(from->address, from->title).GetBuffer(mail.m_from);
        searched.fromMail = from->address;
        searched.fromName = from->title;
    }
}

CAddressIntake::CAddressIntake(CEMailDatabaseManager& database, const std::string& ownAddress, bool isJunk)
    : m_database(database)
    , m_ownAddress(AsciiText::Lower(ownAddress))
    , m_isJunk(isJunk) {}

// An id of 0 in m_ids means that the address hasn't been looked up yet. CountForSender may already
// hold the row under its id; try_emplace then keeps that entry with its counts. The reference
// stays valid while others are added, as a std::map doesn't move its entries.
CAddressIntake::held_t& CAddressIntake::Hold(const std::string& address) {
    int& id = m_ids[address];
    if (id == 0) {
        const auto row = m_database.GetOrCreatePureEMailAddress(address);
        id = row->addressid;
        m_held.try_emplace(id, held_t{row});
    }
    return m_held.at(id);
}

int CAddressIntake::GetSenderId(const mail_addresses_t& addresses) {
    const auto& from = addresses.from;
    return !from || from->address.empty() || from->address == m_ownAddress
               ? 0
               : Hold(from->address).row->addressid;
}

void CAddressIntake::__HandleAddressLink(const mail_addresses_t& addresses, int mailId) {
    // All that are known are read at each start, and searched at each letter of a recipient. A few mails
    // could add a million.
    int room = 1000;
    const auto addRecipients = [&](const mail_addresses_t::list_t& list) {
        for (const auto& address : list | std::views::take(room))
            __ConvertAddressLink(address, mailId, kRecipientLink);
        // All recipient lists share the room: 700 in cc leave 300, so of 500 in to the first 300
        // are taken, and none of bcc or replyTo. The minimum keeps the room from falling below 0,
        // which `take` doesn't allow. The sender uses none of it.
        room -= std::min(room, static_cast<int>(list.size()));
    };
    for (const auto* list : {&addresses.cc, &addresses.to, &addresses.bcc})
        addRecipients(*list);
    if (addresses.from)
        __ConvertAddressLink(*addresses.from, mailId, kSenderLink);
    addRecipients(addresses.replyTo);
}

void CAddressIntake::__ConvertAddressLink(const mail_addresses_t::address_t& address, int mailId,
                                          int linkType) {
    if (address.address.empty())
        return;
    held_t& held = Hold(address.address);
    if (address.address == m_ownAddress || address.address == kNoAddress) // nobody else to write to
        return;
    CEMailPureAddressBean& row = *held.row.GetBean();
    // What others call somebody stands only until their own first mail.
    const bool namesItself = linkType == kSenderLink && row.m_sentcount <= 0 && !address.title.empty();
    // This must come before the counters go up, as it asks whether they are still 0. Somebody
    // called Bob by others, with three mails received and none sent, becomes Robert with a first
    // mail under that name; a later one as Rob changes nothing. Junk is counted but gives no
    // names.
    if (!m_isJunk && (row.m_name.empty() || namesItself ||
                      (row.m_refcount <= 0 && row.m_recvcount <= 0 && row.m_sentcount <= 0)))
        row.m_name = address.title;
    ++row.m_refcount;
    ++(linkType == kSenderLink ? row.m_sentcount : row.m_recvcount);
    held.isChanged = true;

    // The counters above go up for each mention, the link is made once: an address in both to and
    // cc of mail 7 counts twice and finds 7 here the second time. Only the last mail is
    // remembered, so a mail's addresses must be handled together.
    if (std::exchange(held.linkedMail[linkType], mailId) == mailId)
        return;
    CEMailAddressLinkBean link;
    link.addressid = row.addressid;
    link.contentid = mailId;
    link.linktype = linkType;
    m_database.CreateAddressLink(link);
}

void CAddressIntake::CountForSender(const CEMailContentBean& mail, bool isNew) {
    auto found = m_held.find(mail.fromaddressId);
    if (found == m_held.end()) {
        const auto row = m_database.GetPureEMailAddress(mail.fromaddressId);
        if (!row.IsValid())
            return;
        found = m_held.try_emplace(row->addressid, held_t{row}).first;
    }
    held_t& sender = found->second;
    // Of mails with the same date, the one handed over last becomes the latest.
    if (sender.row->m_latestemail <= mail.serverdate) {
        sender.row->m_latestemail = mail.serverdate;
        sender.row->m_latestemailId = mail.contentid;
    }
    // A new unread mail simply adds one. For one that was here before, adding could count it
    // twice, so Finish asks the database instead.
    sender.row->m_unseencount += isNew && !mail.IsReaded();
    sender.needsRecount |= !isNew;
    sender.isChanged = true;
}

void CAddressIntake::Finish() {
    for (auto& [id, held] : m_held) {
        // The recount replaces what was added for new mails of this sender, so those must be
        // stored before Finish.
        if (held.needsRecount)
            held.row->m_unseencount = m_database.GetUnseenCountForFrom(id);
        if (held.isChanged)
            m_database.UpdateStatistics(*held.row.GetBean());
    }
}

} // namespace Varnu::PluginNS
