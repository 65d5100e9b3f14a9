#include "Postwerk/email/send/reply/EMailReplyManager.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/mail/FindMail.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendReports.h"
#include "Postwerk/email/send/reply/AwaitedText.h"
#include "Postwerk/email/send/reply/EMailEditContent.h"
#include "Postwerk/email/send/reply/EMailInviteTplRender.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/notify/AppActions.h"
#include "platform/json11/Json.h"

#include <boost/algorithm/string.hpp>

namespace Varnu::PluginNS {
namespace {

using context_ptr = boost::shared_ptr<CEMailContext>;
using mail_ptr = boost::shared_ptr<CEMailInfo>;

template <class Action, class... Args>
void OpenEditorLater(Action app_actions_t::*action, const Args&... args) {
    UILoop::Post([=] { (CAppActions::Table().*action)(args...); });
}

draft_attachment_list_t ListQuotedPictures(CEMailInfo& mail) {
    email_part_list_t parts;
    mail.GetAllPartList(parts);
    draft_attachment_list_t pictures;
    for (const auto& part : parts) {
        if (!part->IsInline())
            continue;
        EMailNS::DraftAttachmentBean picture;
        picture.bAttachment = 0;
        picture.fileType = draft_file_stored_part;
        picture.cid = part->GetLocalPath();
        pictures.push_back(CDraftAttachmentInfo::CreateNew(picture));
    }
    return pictures;
}

std::string RenderReply(const context_ptr& context, const mail_ptr& mail, const std::string& typed) {
    CEMailEditContent content(context, mail);
    content.SetReplyAction(draft_action_reply_all);
    content.SetSignature(ReplyUtils::GetSignature(*context));
    content.SetContent(typed);
    return boost::erase_first_copy(content.GetResult(), R"(class="-qZt-show-quote-placeholder")");
}

draft_ptr NewDraft(const context_ptr& context, const std::string& html) {
    const auto draft = EMailNS::CEMailDraftManager::Of(context)->FakeDraft(CEMailDraftItemInfo::NewId());
    draft->SetFrom(ReplyUtils::GetSender(*context));
    draft->SetBody(html, "");
    draft->SetSendingContent(html);
    return draft;
}

// Sends a text that no window has been through, whose signature still names the person's own files.
void Send(const context_ptr& context, const draft_ptr& draft) {
    const std::string signature = ReplyUtils::GetSignature(*context);
    draft_attachment_list_t& files = draft->GetAttachmentList();
    if (!signature.empty())
        draft->SetSendingContent(boost::replace_first_copy(draft->GetSendingContent(), signature,
                                                           ReplyUtils::TakePictures(signature, files)));
    if (const auto services = context->AppRes())
        services->EMailSendLoop()->SendEMail(draft);
}

// Null when the answered mail is gone.
draft_ptr MakeQuickReply(const context_ptr& context, const json11::Json& info) {
    const auto mail = FindMail(context, info["emailId"].int_value());
    if (!mail)
        return nullptr;
    const auto draft = NewDraft(context, RenderReply(context, mail, info["body"].string_value()));
    const auto header = mail->GetHeader();
    if (header)
        draft->SetRefList(ReplyUtils::ListReferences(*header));
    const auto to = boost::make_shared<CDraftAddressMetaInfoList>();
    for (const auto& recipient : info["toList"].array_items())
        to->AddAddress(recipient["address"].string_value(), recipient["nickName"].string_value());
    draft->SetTo(to);
    // The page names a mail without a subject by a few words of ours.
    const bool hasSubject = !header || !boost::trim_copy(header->GetSubject()).empty();
    draft->SetSubject(hasSubject ? info["subject"].string_value() : "Re:");
    draft->SetAttachmentList(ListQuotedPictures(*mail));
    return draft;
}

} // namespace

boost::shared_ptr<CEMailReplyManager> CEMailReplyManager::CreateOne(const context_ptr& context) {
    return boost::make_shared<CEMailReplyManager>(context);
}

void CEMailReplyManager::ReplyEMail(int emailId, const std::string& to) {
    const auto mail = FindMail(GetContext(), emailId);
    const auto header = mail ? mail->GetHeader() : nullptr;
    const std::string sender = mail ? mail->GetFromEMail() : "";
    // Who wants the answers elsewhere gets them only there, as the window sees to it.
    const std::string addressee = to.empty() && header && header->GetReplyTo().empty() ? sender : to;
    if (mail && boost::iequals(sender, GetContext()->EMailAccountManager()->GetAccount()))
        ReplyAllEMail(emailId);
    else
        OpenEditorLater(&app_actions_t::replyToEMail, GetContext(), mail, addressee, false);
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

bool CEMailReplyManager::FastReply(const json11::Json& info) {
    const auto draft = MakeQuickReply(GetContext(), info);
    if (!draft)
        return false;
    const std::string html =
        boost::erase_first_copy(draft->GetBody(), AwaitedText::MarkFor(info["emailId"].int_value()));
    draft->SetBody(html, "");
    draft->SetSendingContent(html);
    Send(GetContext(), draft);
    return true;
}

bool CEMailReplyManager::SwitchToFullEditor(const json11::Json& info) {
    const auto draft = MakeQuickReply(GetContext(), info);
    if (!draft)
        return false;
    EMailNS::CEMailDraftManager::Of(GetContext())->Store(draft);
    OpenEditorLater(&app_actions_t::showDraft, GetContext(), draft);
    return true;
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
    UILoop::Post([context = GetContext(), draft] { Send(context, draft); });
}

} // namespace Varnu::PluginNS
