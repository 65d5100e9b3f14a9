/*
 * Picks the mail of a conversation that is meant when the person acts on the conversation as a
 * whole. Newest and Of share FindNewest and differ in the condition they give it: Of passes over
 * mails that the person has merely passed on to others. FindNewest takes the first mail that fits,
 * so it counts on GetEMailList having the newest at the front. The other functions judge a single
 * mail by its subject, its persons and the folders it lies in.
 */
#include "Postwerk/email/model/mail/AnsweredMail.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/MeetingSummary.h"

#include <boost/algorithm/string/trim.hpp>

#include <set>

namespace Varnu::PluginNS::AnsweredMail {
namespace {

using addresses_t = std::set<std::string>;

// As mail programs write them in their languages.
constexpr std::string_view kForwardMarks[] = {
    "fw:",     "fwd:",        "wg:",  "tr:",  "rv:",  "i:",   "enc:",  "pd:",    "vb:",   "vs:",   "vl:",
    "doorst:", "továbbítás:", "İlt:", "İLT:", "ilt:", "ΠΡΘ:", "转发:", "转发：", "轉寄:", "轉寄："};

// The account's own address must come in lower case, as IsPassedOn gives it, or it wouldn't be
// recognised and left out.
void AddTo(addresses_t& addresses, const CEMailHeader::address_list_t& persons, const std::string& own) {
    for (const auto& person : persons)
        if (const std::string address = AsciiText::Lower(person->GetEMail());
            !address.empty() && address != own)
            addresses.insert(address);
}

addresses_t Recipients(CEMailHeader& header, const std::string& own) {
    addresses_t addresses;
    AddTo(addresses, header.GetToAddressList(), own);
    AddTo(addresses, header.GetCcList(), own);
    return addresses;
}

// Nobody of those who had to do with the conversation until then.
bool GoesToOthersOnly(CEMailInfo& mail, const std::string& own) {
    constexpr std::size_t kMostPersons = 5000; // the windows would stand still over forged mails to countless
    // The header must exist; IsPassedOn tests that before it calls this.
    const addresses_t recipients = Recipients(*mail.GetHeader(), own);
    const auto conversation = mail.GetGroup();
    bool hadOthers = false;
    std::size_t personCount = 0;
    for (const auto& earlier : conversation ? conversation->GetEMailList() : email_list_t()) {
        const auto header = earlier->GetHeader();
        // Also leaves out the mail itself, whose priority equals its own. Its recipients would
        // otherwise always be found among the earlier persons.
        if (!header || earlier->GetDisplayPriority() >= mail.GetDisplayPriority())
            continue;
        addresses_t persons = Recipients(*header, own);
        AddTo(persons, {header->GetFrom()}, own);
        AddTo(persons, header->GetReplyTo(), own);
        hadOthers |= !persons.empty();
        // A person is counted again for each mail. 50 mails with 100 persons each make 5000 and
        // are still compared; one more person ends the search, and the mail counts as not passed
        // on.
        if ((personCount += persons.size()) > kMostPersons)
            return false;
        if (std::ranges::any_of(recipients, [&](const auto& address) { return persons.contains(address); }))
            return false;
    }
    // The first mail of a conversation has nobody before it, and one that goes to the own address
    // alone has no recipients left. Neither counts as going to others.
    return hadOthers && !recipients.empty();
}

// Falls back in steps: the first mail that is meant, else the first that wasn't skipped, else the
// conversation's own mail. If Of gets a forwarded mail, a draft and a received mail in this order,
// it returns the received one; without that, the forwarded one, but not the draft.
template <class Condition>
boost::shared_ptr<CEMailInfo> FindNewest(CEMailGroup& conversation, int folderId, const id_set_t& unknown,
                                         const Condition& isMeant) {
    boost::shared_ptr<CEMailInfo> newest;
    for (const auto& mail : conversation.GetEMailList()) {
        // Mail in the trash is skipped unless it lies in the folder asked for, so that a
        // conversation opened in the trash still finds its mails there.
        if (unknown.contains(mail->GetRecordId()) || IsDraft(*mail) ||
            (IsThrownAway(*mail) && !mail->HasLinkItemFor(folderId)))
            continue;
        if (isMeant(*mail))
            return mail;
        newest = newest ? newest : mail;
    }
    return newest ? newest : conversation.GetEMail();
}

} // namespace

// Companies put "[External]" before it, and mailing lists their name.
bool HasForwardMark(std::string subject) {
    subject = AsciiText::Lower(boost::trim_copy(subject));
    // Takes off one bracket per round: "[external] [list] fwd: plan" becomes "[list] fwd: plan"
    // and then "fwd: plan", which has a mark. A bracket that is never closed ends the loop.
    for (std::size_t end; subject.starts_with('[') && (end = subject.find(']')) != subject.npos;)
        subject = boost::trim_left_copy(subject.substr(end + 1));
    return std::ranges::any_of(kForwardMarks,
                               [&](std::string_view mark) { return subject.starts_with(mark); });
}

bool BringsItsQuote(CEMailInfo& mail) {
    const auto header = mail.GetHeader();
    if (!header || HasForwardMark(Utf8(header->GetSubject())) || header->GetRefList().empty())
        return true;
    const auto conversation = mail.GetGroup();
    const email_list_t mails = conversation ? conversation->GetEMailList() : email_list_t();
    // A mail that refers to others brings its quote only when it is the last of the list, with no
    // earlier mail after it. Without a conversation the answer is false.
    return !mails.empty() && mails.back()->GetRecordId() == mail.GetRecordId();
}

bool IsPassedOn(CEMailInfo& mail) {
    const auto account = mail.GetContext() ? mail.GetContext()->EMailAccountManager() : nullptr;
    const auto header = mail.GetHeader();
    const std::string own = account ? AsciiText::Lower(account->GetAccount()) : "";
    // The sender is compared first, and GoesToOthersOnly comes last because it walks through the
    // whole conversation.
    return header && AsciiText::Lower(mail.GetFromEMail()) == own &&
           (HasForwardMark(Utf8(header->GetSubject())) || AnswersInvitation(mail) ||
            GoesToOthersOnly(mail, own));
}

bool IsThrownAway(CEMailInfo& mail) {
    const email_link_list_t links = mail.GetLinkList();
    // A mail without links isn't thrown away; all_of alone would say yes to an empty list. One
    // link outside the bins is enough to keep it, and so is one whose folder is gone. The folder's
    // kind is asked, not its type, so folders below the trash count as well.
    return !links.empty() && std::ranges::all_of(links, [](const auto& link) {
        const auto folder = link->GetFolder();
        return folder && IsBinType(folder->GetKind());
    });
}

// Here a single link to the drafts is enough, whatever other folders the mail lies in.
bool IsDraft(CEMailInfo& mail) {
    return std::ranges::any_of(mail.GetLinkList(), [](const auto& link) {
        const auto folder = link->GetFolder();
        return folder && folder->GetFolderType() == folder_drafts;
    });
}

boost::shared_ptr<CEMailInfo> Newest(CEMailGroup& conversation, int folderId, const id_set_t& unknown) {
    const auto folders = conversation.GetContext()->AppRes() ? CModelServices(conversation).FolderMapping()
                                                             : nullptr; // the account has gone
    // In the sent folder the newest mail that lies there is meant, not a later answer to it.
    // Elsewhere, or when the account has gone, the first mail that isn't skipped will do.
    const bool isSent = folders && folders->GetFolderType(folderId) == folder_sent;
    return FindNewest(conversation, folderId, unknown,
                      [&](CEMailInfo& mail) { return !isSent || mail.HasLinkItemFor(folderId); });
}

// If the person has passed on all that remain, the newest of these is returned.
boost::shared_ptr<CEMailInfo> Of(CEMailGroup& conversation, int folderId, const id_set_t& unknown) {
    return FindNewest(conversation, folderId, unknown, [](CEMailInfo& mail) { return !IsPassedOn(mail); });
}

} // namespace Varnu::PluginNS::AnsweredMail
