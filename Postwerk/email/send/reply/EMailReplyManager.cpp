/*
 * Opens the editor for replies, forwards and new mails, and handles the quick replies that are
 * typed straight into a page. A page names its reply by a key, from which the draft's id is made,
 * so that keeping, sending and moving to the editor all meet the same draft. These three go
 * through __TakeReply, which builds the draft from the answered mail or, if that is gone, from
 * what was kept. m_sent remembers the text sent under each key, and m_keptReplies the ids among
 * which FindKeptReply looks for a reply to give back to a page.
 */
#include "Postwerk/email/send/reply/EMailReplyManager.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/format/HtmlTextHelper.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/config/EMailSettingManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/mail/FindMail.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendReports.h"
#include "Postwerk/email/send/reply/AwaitedText.h"
#include "Postwerk/email/send/reply/EMailEditContent.h"
#include "Postwerk/email/send/reply/EMailInviteTplRender.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/helper/AddressText.h"
#include "Postwerk/notify/AppActions.h"
#include "platform/json11/Json.h"

#include <boost/algorithm/string.hpp>
#include <boost/regex.hpp>

#include <algorithm>
#include <set>

namespace Varnu::PluginNS {
namespace {

using context_ptr = boost::shared_ptr<CEMailContext>;
using mail_ptr = boost::shared_ptr<CEMailInfo>;

// Looks the action up in the table when the posted call runs, not now. The arguments are captured
// by copy, which keeps shared pointers alive until then and lets callers pass temporaries, as
// ReplyAllEMail does with its empty string.
template <class Action, class... Args>
void OpenEditorLater(Action app_actions_t::*action, const Args&... args) {
    UILoop::Post([=] { (CAppActions::Table().*action)(args...); });
}

// A reply is kept again and again while one types, and a long quote takes its time to read. UI thread.
const std::set<std::string>& PicturesShownIn(std::string html) {
    // One page is remembered, without its typed text. The set that is returned changes with the
    // next call for another page, so a caller has to be done with it by then.
    static std::pair<std::string, std::set<std::string>> last;
    const std::string_view typed = ReplyUtils::TypedInto(html);
    // The typed text is cut out before the comparison, so that another letter doesn't count as
    // another page. It is a view into html, hence the offset from the two pointers.
    html.erase(typed.data() - html.data(), typed.size());
    if (last.first != html)
        last = {html, EMailTextContentHandler::WordsOfHtml(html).pictures};
    return last.second;
}

// A picture that the quote doesn't show would reach its recipients as a file of the person's.
draft_attachment_list_t ListQuotedPictures(CEMailInfo& mail, const std::string& html) {
    email_part_list_t parts;
    mail.GetAllPartList(parts);
    std::erase_if(parts, [](const auto& part) { return !part->IsInline(); });
    if (parts.empty()) // as in most
        return {};
    const std::set<std::string>& shown = PicturesShownIn(html);
    draft_attachment_list_t pictures;
    for (const auto& part : parts) {
        // The path is decoded for the lookup, so that one written as a%20b.png is sought as "a
        // b.png". The draft's record below gets it undecoded.
        if (!shown.contains(CWebURLEncoder::Decode(part->GetLocalPath())))
            continue;
        EMailNS::DraftAttachmentBean picture;
        picture.bAttachment = 0;
        picture.fileType = draft_file_stored_part;
        picture.cid = part->GetLocalPath();
        pictures.push_back(CDraftAttachmentInfo::CreateNew(picture));
    }
    return pictures;
}

// Without a mail it quotes none.
std::string RenderReply(const context_ptr& context, const mail_ptr& mail, const json11::Json& info) {
    const std::string& typed = info["body"].string_value();
    // This is also the way for a reply whose page wants no quote; MakeQuickReply passes null then,
    // even if the mail is there.
    if (!mail) {
        CEMailPlanTxtEditContent content(context);
        content.SetSignature(ReplyUtils::GetSignature(*context));
        content.SetContent(typed);
        return content.GetResult();
    }
    CEMailEditContent content(context, mail);
    content.SetReplyAction(draft_action_reply_all);
    content.SetSignature(ReplyUtils::GetSignature(*context));
    content.SetContent(typed);
    content.SetQuote(info["quote"].string_value());
    // Just the first occurrence goes, so the same words further down, in a quoted mail for
    // instance, stay as they are.
    return boost::erase_first_copy(content.GetResult(), R"(class="-qZt-show-quote-placeholder")");
}

// The default id is made anew for each call. The body and the sending content start out equal;
// Send later changes the sending content alone, so the body stays as the signature and the typed
// text were put into it.
draft_ptr NewDraft(const context_ptr& context, const std::string& html,
                   const std::string& id = CEMailDraftItemInfo::NewId()) {
    const auto draft = EMailNS::CEMailDraftManager::Of(context)->FakeDraft(id);
    draft->SetFrom(ReplyUtils::GetSender(*context));
    draft->SetBody(html, "");
    draft->SetSendingContent(html);
    return draft;
}

// In the field each line runs as its first letter does. A recipient's program must be told.
std::string WithDirections(std::string html) {
    constexpr std::string_view kLineEnd = "<br>";
    const std::string_view typed = ReplyUtils::TypedInto(html);
    if (typed.empty())
        return html;
    // The stretch includes the line end that has to follow the typed text in the page, so that the
    // last line ends in one like the others and the loop can remove it with its line.
    const std::size_t start = typed.data() - html.data(), size = typed.size() + kLineEnd.size();
    std::string lines;
    // With "ab<br>cd" typed, rest starts as "ab<br>cd<br>". The first round takes "ab" and removes
    // 6 characters, the second takes "cd" and removes 6 more, which leaves nothing.
    for (std::string_view rest = std::string_view(html).substr(start, size); !rest.empty();) {
        const std::string line(rest.substr(0, rest.find(kLineEnd)));
        // A div breaks the line by itself, so a line from the right gets no line end; with one, an
        // empty line would follow it in many programs.
        lines += ReplyUtils::ReadsFromRight(line) ? R"(<div dir="rtl">)" + line + "</div>" : line + "<br>";
        rest.remove_prefix(line.size() + kLineEnd.size());
    }
    // Both typed and rest point into html, so it may change only now that the loop is done with
    // them.
    return html.replace(start, size, lines);
}

// The same for a signature, whose lines are blocks, but for the first. A table's columns stay in their order.
std::string WithDirectionsOfBlocks(const std::string& signature) {
    // The lookahead wants a blank or the closing bracket after the name, which keeps "<p" from
    // matching the start of "<pre>". It isn't part of the match, so the match ends right behind
    // the name.
    static const boost::regex kTag(R"(</?(?:div|p|table|td)(?=[\s>]))", boost::regex::icase);
    // The outer div gives the first line a block to carry its direction. It also puts a tag at
    // position 0, so the loop, which copies from tag to tag, leaves out no text before the first
    // one.
    const std::string html = "<div>" + signature + "</div>";
    std::string told;
    bool isAnyFromRight = false;
    for (boost::sregex_iterator tag(html.begin(), html.end(), kTag), end; tag != end;) {
        const auto start = tag->position(), length = tag->length();
        // A piece runs from its tag to the next one, or to the end. With "X<div>Y</div>" the
        // pieces are "<div>X", "<div>Y", "</div>" and "</div>". Start and length are read before,
        // because the iterator moves on within this line.
        std::string words = html.substr(start, ++tag != end ? tag->position() - start : html.npos);
        if (!words.starts_with("</")) {
            const bool isFromRight = ReplyUtils::ReadsFromRight(words);
            isAnyFromRight |= isFromRight;
            // Blocks from the left are told so too, as they would otherwise inherit the direction
            // of a block around them. Standing right behind the tag's name, this dir comes before
            // one that the tag already has, and HTML takes the first of two equal attributes.
            words.insert(length, isFromRight ? R"( dir="rtl")" : R"( dir="ltr")");
        }
        told += words;
    }
    // Without a line from the right the signature goes back as it came, without the outer div.
    return isAnyFromRight ? told : signature;
}

// As the editor does with a mail from a window.
std::string InFontOfNewMail(CEMailContext& context, std::string html) {
    constexpr std::string_view kStart = "<body>";
    const auto start = html.find(kStart);
    const auto settings = context.EMailSettingManager();
    // A body tag with attributes isn't found either, and such a page keeps its own font.
    if (start == html.npos || !settings)
        return html;
    // The last closing tag is the page's own, even if a text before it contains another. The
    // change lies behind start, so that offset still holds for the insertion.
    boost::replace_last(html, "</body>", "</div></body>");
    return html.insert(start + kStart.size(),
                       "<div style=\"font-family:" + HtmlTextHelper::Escape(settings->GetDefaultFontName()) +
                           ";font-size:" + HtmlTextHelper::Escape(settings->GetDefaultFontSize()) + "pt\">");
}

// Sends a text that no window has been through, whose signature still names the person's own files.
void Send(const context_ptr& context, const draft_ptr& draft) {
    const std::string signature = ReplyUtils::GetSignature(*context);
    draft_attachment_list_t& files = draft->GetAttachmentList();
    // The signature has to stand in the content letter for letter to be replaced. If the person
    // changed it after a reply was kept, and the reply is taken from that, the search fails and
    // the old one goes out unchanged.
    if (!signature.empty())
        draft->SetSendingContent(
            boost::replace_first_copy(draft->GetSendingContent(), signature,
                                      WithDirectionsOfBlocks(ReplyUtils::TakePictures(signature, files))));
    // Comes after the signature has been replaced, so that the div of the font encloses the new
    // one as well.
    draft->SetSendingContent(InFontOfNewMail(*context, draft->GetSendingContent()));
    if (const auto services = context->AppRes())
        services->EMailSendLoop()->SendEMail(draft);
}

// Capital digits are refused, so a key has one spelling and leads to one draft id. An empty key
// fails by its size.
bool IsKey(const std::string& text) {
    return text.size() == 32 && text.find_first_not_of("0123456789abcdef") == text.npos;
}

// By which a page knows the draft.
std::string KeyOf(const std::string& draftId) {
    // Undoes NewId(key): the key is the 32 characters behind the first underscore. Without an
    // underscore, npos + 1 wraps to 0 and the first 32 characters are taken.
    return draftId.substr(draftId.find('_') + 1, 32);
}

draft_type_t TypeOfAnswer(const CEMailDraftItemInfo& answer) {
    return ReplyUtils::AnswersIndividual(answer.GetRefList()) ? draft_type_individually : draft_type_normal;
}

// Puts it into the list of drafts.
void List(CEMailDraftItemInfo& draft, draft_type_t type) {
    const std::string body = draft.GetBody();
    // The plain text is made from the typed part alone, so the words of the quote and the
    // signature don't get into it.
    draft.SetBody(body, EMailTextContentHandler::WordsOfHtml(std::string(ReplyUtils::TypedInto(body))).all);
    draft.SetCreateTime(TimeHelper::Now());
    draft.SetDraftType(type);
    draft.SetState(send_state_saved);
    draft.SetReady(true);
}

void SetRecipients(CEMailDraftItemInfo& draft, const json11::Json& info) {
    // A new list replaces the draft's former one, so a recipient whom the person has removed from
    // the page is gone from a kept draft too.
    const auto to = boost::make_shared<CDraftAddressMetaInfoList>();
    for (const auto& recipient : info["toList"].array_items()) {
        const std::string address = WithoutQuotes(recipient["address"].string_value());
        to->AddAddress(address, recipient["nickName"].string_value());
        // The mark is for the recipient added just above, who is the last in the list. An entry
        // without an address is passed over, as back() might then be somebody else.
        if (!address.empty() && recipient["showsAddress"].bool_value())
            to->GetList().back()->ShowAddress();
    }
    ReplyUtils::DropNamesOutOfSight(draft.GetContext(), *to);
    draft.SetTo(to);
}

// The mail is null when it is gone.
draft_ptr MakeQuickReply(const context_ptr& context, const mail_ptr& mail, const json11::Json& info,
                         const std::string& key) {
    // An empty string says that the person wants no quote. A missing entry is a null value, which
    // isn't equal to it, so the mail is quoted; any other text is quoted in place of the mail's.
    // The references and the answered sender below come from the mail in each case.
    const mail_ptr quoted = info["quote"] == json11::Json("") ? nullptr : mail;
    // With a proper key each call arrives at the same id, so a reply that is kept repeatedly stays
    // one draft. Any other key gets a fresh id.
    const auto draft = NewDraft(context, RenderReply(context, quoted, info),
                                IsKey(key) ? CEMailDraftItemInfo::NewId(key) : CEMailDraftItemInfo::NewId());
    const auto header = mail ? mail->GetHeader() : nullptr;
    if (header)
        draft->SetRefList(ReplyUtils::ListReferences(*mail));
    if (mail)
        draft->SetAnswered(mail->GetRecordId(), mail->GetFromEMail());
    // Reads the reference list, so it has to follow SetRefList.
    draft->SetDraftType(TypeOfAnswer(*draft));
    SetRecipients(*draft, info);
    // The page names a mail without a subject by a few words of ours.
    const bool hasSubject = !header || !boost::trim_copy(header->GetSubject()).empty();
    // When the header is missing, nothing tells whether the mail had a subject, and the page's is
    // taken.
    draft->SetSubject(hasSubject ? info["subject"].string_value() : "Re:");
    // The pictures are sought in the finished page, so this needs the draft's content in place.
    if (quoted)
        draft->SetAttachmentList(ListQuotedPictures(*quoted, draft->GetSendingContent()));
    return draft;
}

} // namespace

boost::shared_ptr<CEMailReplyManager> CEMailReplyManager::CreateOne(const context_ptr& context) {
    return boost::make_shared<CEMailReplyManager>(context);
}

void CEMailReplyManager::ReplyEMail(int emailId, const std::string& to) {
    // An answer to one's own mail would come back to oneself, so it goes to all of the mail's
    // recipients, and the given address isn't used.
    const auto mail = FindMail(GetContext(), emailId);
    if (mail && boost::iequals(mail->GetFromEMail(), GetContext()->EMailAccountManager()->GetAccount()))
        ReplyAllEMail(emailId);
    else // without an address it goes to whom the mail names for answers
        OpenEditorLater(&app_actions_t::replyToEMail, GetContext(), mail, to, false);
}

void CEMailReplyManager::ReplyAllEMail(int emailId) {
    OpenEditorLater(&app_actions_t::replyToEMail, GetContext(), FindMail(GetContext(), emailId),
                    std::string(), true);
}

void CEMailReplyManager::ForwardEMail(int emailId) {
    OpenEditorLater(&app_actions_t::forwardEMail, GetContext(), FindMail(GetContext(), emailId));
}

void CEMailReplyManager::ReEditEmail(int emailId) {
    OpenEditorLater(&app_actions_t::reEditEMail, GetContext(), FindMail(GetContext(), emailId));
}

void CEMailReplyManager::SendEMailTo(int labelId, const std::string& title) {
    OpenEditorLater(&app_actions_t::writeToLabel, GetContext(), labelId, title);
}

bool CEMailReplyManager::__IsHandedOver(const std::string& key) const {
    const std::string id = CEMailDraftItemInfo::NewId(key);
    // The table's entry may be unset, so it is tested before the call. A stored draft of another
    // type no longer belongs to the page, even when no editor shows it.
    const auto& isOpen = CAppActions::Table().isDraftOpen;
    const auto stored = EMailNS::CEMailDraftManager::Of(GetContext())->GetExists(id);
    return m_sent.contains(key) || (isOpen && isOpen(GetContext(), id)) ||
           (stored && stored->GetDraftType() != draft_type_quick_reply);
}

// Without the answered mail it goes on with what was kept while that was there.
draft_ptr CEMailReplyManager::__TakeReply(const json11::Json& info, const std::string& pageKey) {
    // A key that is handed over counts as none: the reply gets a fresh id and can't overwrite the
    // draft that was sent or is being edited.
    const std::string key = __IsHandedOver(pageKey) ? "" : pageKey;
    if (const auto mail = FindMail(GetContext(), info["emailId"].int_value()))
        return MakeQuickReply(GetContext(), mail, info, key);
    const auto kept =
        IsKey(key) ? EMailNS::CEMailDraftManager::Of(GetContext())->GetExists(CEMailDraftItemInfo::NewId(key))
                   : nullptr;
    // Null tells the callers that there is neither a mail nor a kept reply to start from.
    if (!kept || kept->GetDraftType() != draft_type_quick_reply)
        return nullptr;
    std::string html = kept->GetBody();
    // An empty view need not point into html, so an offset is computed only from one that holds
    // text.
    if (const std::string_view typed = ReplyUtils::TypedInto(html); !typed.empty())
        html.replace(typed.data() - html.data(), typed.size(), info["body"].string_value());
    kept->SetBody(html, "");
    kept->SetSendingContent(html);
    // The draft leaves here as an ordinary answer, ready to be sent. Whoever keeps it for the page
    // sets the type back through List.
    kept->SetDraftType(TypeOfAnswer(*kept));
    SetRecipients(*kept, info);
    return kept;
}

bool CEMailReplyManager::FastReply(const json11::Json& info, const std::string& key) {
    const std::string& typed = info["body"].string_value();
    // The same key with another text is a further reply. It goes on, and __TakeReply gives it an
    // id of its own.
    if (const auto sent = m_sent.find(key); sent != m_sent.end() && sent->second == typed)
        return true; // by a second page that has not heard of it yet
    const auto draft = __TakeReply(info, key);
    if (!draft)
        return false;
    const std::string html =
        boost::erase_first_copy(draft->GetBody(), AwaitedText::MarkFor(info["emailId"].int_value()));
    draft->SetBody(html, "");
    // The directions go into the sending content alone; the body keeps the lines as they were
    // typed.
    draft->SetSendingContent(WithDirections(html));
    ReplyUtils::NameFriends(*draft);
    // Noted after __TakeReply, for which the key would otherwise count as handed over, and the
    // reply would leave its kept draft behind. An empty key isn't noted, or pages without a key
    // would take each other's replies for their own.
    if (!key.empty())
        m_sent[key] = typed;
    Send(GetContext(), draft);
    return true;
}

bool CEMailReplyManager::SwitchToFullEditor(const json11::Json& info, const std::string& key) {
    const auto draft = __TakeReply(info, key);
    if (!draft)
        return false;
    if (IsKey(key) && !info["body"].string_value().empty()) { // it may be in the list by now, and stays there
        List(*draft, draft_type_quick_reply);
        // The id comes from the draft, since __TakeReply may have given it another than the key's.
        __KeptReplies().insert(draft->GetEMailId());
    }
    EMailNS::CEMailDraftManager::Of(GetContext())->Store(draft);
    OpenEditorLater(&app_actions_t::showDraft, GetContext(), draft);
    return true;
}

// Filled from the database on first use, then extended as replies are kept. Ids aren't taken out
// when a reply is sent or deleted, so a reader has to check each draft's present state, as
// FindKeptReply does.
std::set<std::string>& CEMailReplyManager::__KeptReplies() {
    if (!m_keptReplies) {
        m_keptReplies.emplace();
        for (const auto& row :
             GetContext()->AppRes()->EMailDatabaseManager()->QueryDraftListOfType(draft_type_quick_reply))
            m_keptReplies->insert(row->m_guid);
    }
    return *m_keptReplies;
}

bool CEMailReplyManager::KeepReply(const json11::Json& info, const std::string& key) {
    const auto drafts = EMailNS::CEMailDraftManager::Of(GetContext());
    const std::string id = CEMailDraftItemInfo::NewId(key);
    const auto kept = drafts->GetExists(id);
    if (!IsKey(key) || __IsHandedOver(key))
        return false;
    // Clearing the text drops the kept reply. If there is none, that already counts as done.
    if (info["body"].string_value().empty())
        return !kept || drafts->Delete(id);
    auto draft = __TakeReply(info, key);
    if (!draft) // the mail was deleted before the first letter came here
        draft = MakeQuickReply(GetContext(), nullptr, info, key);
    // Sets the type back to quick reply, which IsKept and FindKeptReply look for. The key has
    // passed both tests above, so the draft bears the id that is noted next.
    List(*draft, draft_type_quick_reply);
    __KeptReplies().insert(id);
    drafts->Store(draft);
    return true;
}

json11::Json CEMailReplyManager::Identify(const CEMailDraftItemInfo& reply) {
    return json11::Json::object{{"draftKey", KeyOf(reply.GetEMailId())},
                                {"body", std::string(ReplyUtils::TypedInto(reply.GetBody()))}};
}

bool CEMailReplyManager::IsKept(const std::string& key) const {
    const auto draft =
        EMailNS::CEMailDraftManager::Of(GetContext())->GetExists(CEMailDraftItemInfo::NewId(key));
    return draft && draft->GetDraftType() == draft_type_quick_reply && !__IsHandedOver(key);
}

// Another sender may have given a mail the same message id, and would get what is meant for the first.
bool CEMailReplyManager::__IsReplyTo(const CEMailDraftItemInfo& reply, int mailId) const {
    const int answered = reply.GetAnsweredId();
    // As long as the answered mail exists, its id alone decides. If a reply answers mail 7 and 9
    // is asked for, the result is false while 7 can be found; once 7 is gone, 9 is accepted if its
    // sender and its references match.
    if (answered == mailId || FindMail(GetContext(), answered))
        return answered == mailId;
    const auto mail = FindMail(GetContext(), mailId); // the same, if another program has moved it
    return mail && mail->GetHeader() && boost::iequals(mail->GetFromEMail(), reply.GetAnsweredSender()) &&
           ReplyUtils::ListReferences(*mail) == reply.GetRefList();
}

json11::Json CEMailReplyManager::FindKeptReply(const std::vector<int>& mailIds) {
    const auto drafts = EMailNS::CEMailDraftManager::Of(GetContext());
    std::vector<draft_ptr> kept;
    for (const std::string& id : __KeptReplies())
        if (const auto draft = drafts->GetExists(id);
            draft && draft->GetDraftType() == draft_type_quick_reply && !__IsHandedOver(KeyOf(id)))
            kept.push_back(draft);
    // Newest first. The drafts are the outer loop, so the latest reply to any of the given mails
    // wins, whatever the order of the ids.
    std::ranges::sort(kept, std::greater(), &CEMailDraftItemInfo::GetCreateDate);
    for (const draft_ptr& draft : kept)
        for (const int mailId : mailIds) {
            if (!__IsReplyTo(*draft, mailId))
                continue;
            json11::Json::array to;
            for (const auto& recipient : draft->GetTo()->GetList()) {
                // SetRecipients reads address, nickName and showsAddress back under these names,
                // so they have to change together.
                json11::Json::object person{{"address", recipient->GetEMail()},
                                            {"nickName", recipient->GetTitle()},
                                            {"shortName", NameAmongOthers(GetContext(), recipient->GetTitle(),
                                                                          recipient->GetEMail())}};
                if (recipient->ShowsAddress())
                    person["showsAddress"] = true;
                to.push_back(person);
            }
            // Gives the id that was asked for, not the stored one, which may belong to a mail that
            // has since been moved.
            return json11::Json::object{{"key", KeyOf(draft->GetEMailId())},
                                        {"emailId", mailId},
                                        {"toList", to},
                                        {"body", std::string(ReplyUtils::TypedInto(draft->GetBody()))}};
        }
    return {};
}

void CEMailReplyManager::InviteUser(const std::string& address) {
    const auto services = GetContext()->AppRes();
    if (!services)
        return;
    const auto account = GetContext()->EMailAccountManager();
    CEMailInviteTplRender body;
    body.SetInfo(0, account->GetNickName(), TimeHelper::TimeToShortStringA(TimeHelper::Now(), false),
                 ReplyUtils::GetSignature(*GetContext()), account->GetAccount());
    const auto draft = NewDraft(GetContext(), body.GetResult());
    draft->SetSubject(CCodecConvertHelper::UnicodeToUtf8(TextWith(
        "%1% invite you to join Zorvan", CCodecConvertHelper::Utf8ToUnicode(account->GetNickName()))));
    draft->SetRefList("zorvaninvitedata");
    draft->SetTo(CDraftAddressMetaInfoList::CreateByAddress(address));
    // The draft is complete before the post, and the copies of both pointers keep it and the
    // context alive until it is sent.
    UILoop::Post([context = GetContext(), draft] { Send(context, draft); });
}

} // namespace Varnu::PluginNS
