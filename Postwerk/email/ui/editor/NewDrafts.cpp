/*
 * Builds the drafts in memory and hands them back without opening a window. Answer starts from a
 * reply, a forward or no mail at all, ForLink calls Answer without a mail and lays the link's
 * fields over the result, and Repeat copies an existing mail. Address text from outside goes
 * through Addressees, which looks up a name for each address, while addresses from mail headers go
 * through AddOthers, which leaves out the own account. Text that a stranger wrote has its blanks
 * limited before it becomes a subject or a link's body.
 */
#include "Postwerk/email/ui/editor/NewDrafts.h"

#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "DllUIWrapper/helper/format/HtmlTextHelper.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/send/draft/CarriedFiles.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/BatchEMailSendOpView.h"
#include "Postwerk/email/send/reply/AwaitedText.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/email/ui/editor/address/RecipientText.h"
#include "Postwerk/helper/AddressText.h"
#include "platform/mailwire/record/AddressLook.h"

#include <boost/algorithm/string.hpp>
#include <boost/make_shared.hpp>

#include <ranges>

namespace Varnu::PluginNS::NewDrafts {
namespace {

// IsLink compares it without regard to case; ForLink merely skips its length.
constexpr std::string_view kLinkStart = "mailto:";

// All but the account itself.
void AddOthers(CDraftAddressMetaInfoList& list, const CEMailHeader::address_list_t& addresses,
               CEMailContext& context) {
    // The own address is compared without regard to case, after quotes are taken off the other
    // one. An address that is empty by then is dropped.
    const std::string own = context.EMailAccountManager()->GetAccount();
    for (const auto& address : addresses)
        if (const std::string plain = WithoutQuotes(address->GetEMail());
            !plain.empty() && !boost::iequals(plain, own))
            list.AddAddress(plain, address->GetTitle());
}

// Whom the sender names for answers, or else the sender. The name of another address may be the sender's.
void AddAnswered(CDraftAddressMetaInfoList& list, CEMailHeader& header, CEMailContext& context) {
    // A longer list isn't cut but ignored as a whole, so the sender gets the answer.
    constexpr std::size_t kMost = 1000; // which no honest sender names
    // The list may hold the caller's own addressees already. Counting them first lets the steps
    // below look at nothing but what this call adds.
    const std::size_t before = list.GetList().size();
    if (header.GetReplyTo().size() <= kMost)
        AddOthers(list, header.GetReplyTo(), context);
    // An answer address that differs from the sender's is shown beside its name, so the person
    // sees that the reply goes elsewhere.
    for (const auto& other : list.GetList() | std::views::drop(before))
        if (!boost::iequals(other->GetEMail(), header.GetFrom()->GetEMail()))
            other->ShowAddress();
    // Nothing was added, for instance because the sender named nobody or just the own account.
    // With one addressee before and still one now, the sender is taken. He passes AddOthers too,
    // so the account's own address isn't added.
    if (list.GetList().size() == before)
        AddOthers(list, {header.GetFrom()}, context);
}

// Of a stranger's text. What stands far below its first lines would go out unseen.
std::string WithoutGaps(const std::string& text) {
    // After eight blank lines in a row five are left; the next line with visible text sets the
    // count back to 0.
    constexpr int kLongest = 5; // lines that show nothing
    constexpr int kMostBlanks = 40;
    std::vector<std::string> lines;
    boost::split(lines, text, boost::is_any_of("\n"));
    int gap = 0;
    // The counter is captured by reference, because the algorithm may copy the lambda and a count
    // inside it would be lost.
    std::erase_if(lines, [&](const std::string& line) {
        gap = PlainName(line).empty() ? gap + 1 : 0;
        return gap > kLongest;
    });
    // This works on single lines, before they are joined, so that line breaks don't count as
    // blanks.
    for (std::string& line : lines)
        line = WithoutWideBlanks(line, kMostBlanks);
    return boost::join(lines, "\n");
}

// Its end would go out unseen, too, if it stood behind the edge of the field.
std::string SubjectInSight(const std::string& subject) {
    // Far fewer than the 40 a body line may have, since a subject has just one line to show itself
    // in.
    return WithoutWideBlanks(subject, 3);
}

// "Plan" becomes "re:Plan", while "Re: Plan" stays as it is, since case doesn't matter. A forward
// of "re:Plan" becomes "fw:re:Plan", because only the prefix that is asked for is looked for.
std::string WithPrefix(const char* prefix, const std::string& subject) {
    return boost::istarts_with(subject, prefix) ? subject : prefix + subject;
}

// Those that are still on the server are asked for, to be here when the mail is sent.
draft_attachment_list_t CarryFiles(CEMailInfo& mail) {
    email_part_list_t parts;
    mail.GetAttachmentPartList(parts);
    // Inline parts, cloud parts and parts whose content is here already cause no download.
    const auto downloads = mail.GetContext()->AppRes()->EMailPartRequestQueue<IEMailPartRequests>();
    for (const auto& part : parts)
        if (!part->IsInline() && part->GetBeanType() != EMailNS::kCloudPart && part->IsEmpty())
            downloads->PriorityPush(mail.GetRecordId(), part->GetPartId(), 1);
    // Gets the whole mail, so the conditions above decide about downloads and not about which
    // files the draft carries.
    return CarriedFiles(mail);
}

// Without a mail there is nothing to quote, and the body comes from the empty content with the
// signature. With one, the action is set before the result is taken.
std::string RenderBody(const context_ptr& context, const mail_ptr& mail, draftAction_t action) {
    if (!mail) {
        CEMailEmptyEditContent content(context);
        content.SetSignature(ReplyUtils::GetSignature(*context));
        return content.GetResult();
    }
    CEMailEditContent content(context, mail);
    content.SetReplyAction(action);
    content.SetSignature(ReplyUtils::GetSignature(*context));
    return content.GetResult();
}

} // namespace

// Finds a name for one address: the address book's comes first, then the one remembered from
// earlier mail, else none. Both lookups use the address after WithoutDisguise, and so does the
// recipient.
static recipient_ptr Addressee(const context_ptr& context, const std::string& written) {
    const std::string address = Mailwire::WithoutDisguise(written);
    if (const auto person = RecipientBook::FindPerson(context, address))
        return RecipientText::MakeAddress(address, person->name);
    const auto seen = context->AppRes()->EMailAddressManager()->GetEMailAddress(address);
    const auto addressee = RecipientText::MakeAddress(address, seen ? seen->GetDisplayName() : "");
    if (RecipientBook::IsStranger(context, address))
        addressee->ShowAddress(); // a link may name anybody, who may have called himself anything
    return addressee;
}

// Only addresses are taken from the text; names written beside them are dropped, since Addressee
// looks up its own.
std::vector<recipient_ptr> Addressees(const context_ptr& context, const std::string& text) {
    constexpr std::size_t kMost = 1000; // the window would stand still, and no honest link names more
    const auto typed = RecipientText::ReadTyped(text);
    if (text.empty() || typed.recipients.size() > kMost)
        return {};
    const std::size_t fewest = text.ends_with('>') ? 1 : 2; // one with a name, or several
    // Also when a remainder couldn't be read: the text then stays together as one recipient
    // instead of losing that part.
    if (typed.recipients.size() < fewest || !typed.rest.empty())
        return {Addressee(context, text)};
    std::vector<recipient_ptr> addressees;
    for (const auto& recipient : typed.recipients)
        addressees.push_back(Addressee(context, recipient.address));
    return addressees;
}

// The order of steps matters for the recipients: `first` go in before AddAnswered counts, and the
// mail's own To list follows the answered ones. Without a header the draft has no subject or
// references, and just `first` as recipients.
draft_ptr Answer(const context_ptr& context, const mail_ptr& mail, draftAction_t action,
                 const std::vector<recipient_ptr>& first) {
    const auto draft = EMailNS::CEMailDraftManager::Of(context)->FakeDraft(CEMailDraftItemInfo::NewId());
    draft->SetBody(RenderBody(context, mail, action), "");
    const auto to = boost::make_shared<CDraftAddressMetaInfoList>(),
               cc = boost::make_shared<CDraftAddressMetaInfoList>();
    for (const auto& addressee : first)
        to->Add(addressee);
    if (const auto header = mail ? mail->GetHeader() : nullptr) {
        draft->SetRefList(ReplyUtils::ListReferences(*mail));
        draft->SetSubject(WithPrefix(action == draft_action_forward ? "fw:" : "re:",
                                     SubjectInSight(Utf8(header->GetSubject()))));
        // A forward takes no recipients from the mail, just the subject, references and files.
        if (action != draft_action_forward)
            AddAnswered(*to, *header, *context);
        if (action == draft_action_reply_all) {
            AddOthers(*to, header->GetToAddressList(), *context);
            AddOthers(*cc, header->GetCcList(), *context);
            // Only a reply to all brings in names from the To and Cc lists, which the sender of
            // the mail wrote.
            for (const auto& list : {to, cc})
                ReplyUtils::DropNamesOutOfSight(context, *list);
            if (ReplyUtils::AnswersIndividual(draft->GetRefList()))
                draft->SetDraftType(draft_type_individually);
        }
    }
    // Stands outside the header's block, so a forward keeps its files even when the mail has no
    // header.
    if (mail && action == draft_action_forward)
        draft->SetAttachmentList(CarryFiles(*mail));
    draft->SetTo(to);
    draft->SetCc(cc);
    return draft;
}

bool IsLink(const std::string& text) {
    return boost::istarts_with(text, kLinkStart);
}

// A name stays text, as if it was typed: the server would give the mail to whoever bears it there.
static std::vector<recipient_ptr> LinkedTo(const context_ptr& context, const std::string& value) {
    if (value.find('@') != value.npos)
        return Addressees(context, value);
    const auto text = boost::make_shared<CDraftAddressMetaInfo>();
    text->SetTextInfo(value);
    return {text};
}

// The link must have passed IsLink, as the scheme is cut off by length without another look. Later
// subject and body fields replace earlier ones, while each "to" and "cc" adds to its list. Other
// fields, "bcc" among them, are ignored.
draft_ptr ForLink(const context_ptr& context, const std::string& link) {
    constexpr std::size_t kLongest = 10'000; // which no honest link comes near
    const std::size_t query = std::min(link.find('?'), link.size());
    std::string to = link.substr(kLinkStart.size(), query - kLinkStart.size());
    if (to.size() > kLongest) // its end may be another's address
        to.clear();
    // Decoding comes after the cut, so an encoded '?' within the address doesn't end it.
    const auto draft =
        Answer(context, nullptr, draft_action_none, LinkedTo(context, CWebURLEncoder::Decode(to)));
    draft->SetRefList(ReplyUtils::kBegunByLink);
    std::vector<std::string> fields;
    // The piece before the leading '?' is empty and matches no field name. Splitting before
    // decoding keeps an encoded '&' inside its value.
    boost::split(fields, link.substr(query, kLongest), boost::is_any_of("?&"));
    for (const std::string& field : fields) {
        // Without a '=' npos + 1 is 0 and the value is the whole field, which then matches none of
        // the names below, as each ends with '='.
        const std::string value = CWebURLEncoder::Decode(field.substr(field.find('=') + 1));
        if (boost::istarts_with(field, "subject=")) {
            draft->SetSubject(SubjectInSight(value));
        } else if (const bool isTo = boost::istarts_with(field, "to=");
                   isTo || boost::istarts_with(field, "cc=")) {
            const auto list = isTo ? draft->GetTo() : draft->GetCc();
            for (const auto& addressee : LinkedTo(context, value))
                list->Add(addressee);
            isTo ? draft->SetTo(list) : draft->SetCc(list);
        } else if (boost::istarts_with(field, "body=")) {
            // This body replaces the one Answer rendered, so the signature has to be set again.
            CEMailPlanTxtEditContent content(context);
            content.SetSignature(ReplyUtils::GetSignature(*context));
            // The text is escaped before line breaks become tags; the other way round the tags
            // would be escaped and appear as text.
            content.SetContent(
                boost::replace_all_copy(HtmlTextHelper::Escape(WithoutGaps(value)), "\n", "<br>"));
            draft->SetBody(content.GetResult(), "");
        }
    }
    return draft;
}

// Unlike Answer it adds no prefix to the subject and sets no references. With toAll false the
// three lists stay empty, but subject, body and files are filled all the same.
draft_ptr Repeat(const context_ptr& context, CEMailInfo& mail, bool toAll) {
    const auto draft = EMailNS::CEMailDraftManager::Of(context)->FakeDraft("qzt_" + UUIDHelper::RandomOne());
    if (const auto header = mail.GetHeader()) {
        const auto to = draft->GetTo(), cc = draft->GetCc(), bcc = draft->GetBcc();
        for (const auto& [list, addresses] : {std::pair(to, &header->GetToAddressList()),
                                              {cc, &header->GetCcList()},
                                              {bcc, &header->GetBccList()}}) {
            if (toAll)
                AddOthers(*list, *addresses, *context);
            // A mail the person sent has names of his own choosing; those in other mails were
            // written by somebody else.
            if (!mail.IsSentByPerson())
                ReplyUtils::DropNamesOutOfSight(context, *list);
        }
        draft->SetTo(to);
        draft->SetCc(cc);
        draft->SetBcc(bcc);
        draft->SetSubject(SubjectInSight(Utf8(header->GetSubject())));
    }
    std::string text = CEMailEditContent::GetQuotableText(mail);
    if (!mail.IsSentByPerson()) // the editor takes out what it hides
        text = "<div class=\"zorvan-letter\">" + text + "</div>";
    draft->SetBody(text, "");
    // A mail that was sent to each recipient individually is repeated that way, and the body set
    // above is replaced.
    if (mail.GetHeader() && ReplyUtils::AnswersIndividual(ReplyUtils::ListReferences(mail))) {
        draft->SetDraftType(draft_type_individually);
        // If the text still stands for another mail's awaited text, the new draft gets a mark for
        // this mail instead of the unfinished text. Otherwise the greeting is prepared anew.
        const bool isAwaited = AwaitedText::FindMailId(text) != 0;
        draft->SetBody(isAwaited ? AwaitedText::MarkFor(mail.GetRecordId(), true)
                                 : IBatchEMailSendOpViewAction::GreetAgain(text),
                       "");
    }
    draft->SetAttachmentList(CarryFiles(mail));
    return draft;
}

} // namespace Varnu::PluginNS::NewDrafts
