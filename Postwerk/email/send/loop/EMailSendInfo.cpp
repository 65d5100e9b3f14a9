/*
 * Assembles a draft into the message that the mail layer sends. CopyForSending comes first: it
 * turns groups into single addresses, as Build writes only those into the headers. The constructor
 * then fills the sender object at once with body, headers, calendar and files, and an attachment
 * that cannot be read is noted in m_missing, which has to be looked at before sending.
 * GetSendingData takes the bytes from the sender when they are first asked for and keeps them
 * until SetMessageId drops them.
 */
#include "Postwerk/email/send/loop/EMailSendInfo.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/SafeFileHelper.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/part/EMailAttachmentManager.h"
#include "Postwerk/email/protocol/EMailMimeMapping.h"
#include "Postwerk/helper/MimeUtils.h"
#include "Postwerk/jsplugin/JSPluginManager.h"
#include "platform/mailwire/Sender.h"
#include "platform/quote/EMailHtmlLib.h"

#include <boost/algorithm/string/case_conv.hpp>
#include <boost/algorithm/string/replace.hpp>

#include <set>

namespace Varnu::PluginNS {
namespace {

struct smtpAddress_t {
    std::string name;
    std::string address;
};

// The last bracket counts, so a name may hold one itself. With the bracket at 4 in a text of 9
// characters, 9 - 4 - 2 = 3 of them make the address; the closing bracket is left out and has to
// be the last character. The name keeps a space at its end.
smtpAddress_t SplitFrom(const std::string& from) {
    const auto bracket = from.rfind('<');
    if (bracket == std::string::npos)
        return {"", from};
    return {from.substr(0, bracket), from.substr(bracket + 1, from.size() - bracket - 2)};
}

const char* CalendarTypeOf(int fileType) {
    return fileType == draft_file_meeting_reply    ? R"(text/calendar; method="REPLY")"
           : fileType == draft_file_meeting_cancel ? R"(text/calendar; method="CANCEL")"
                                                   : R"(text/calendar; method="REQUEST")";
}

// Whatever else the bytes may be, they are opened as a picture.
std::string PictureName(const std::string& name, const std::string& type) {
    // Asked with a type that tells nothing, so that the name alone decides. A file "scan" of type
    // image/png becomes scan.png, and image/x-icon gives the ending icon, as the search also stops
    // at a hyphen.
    const bool isTold = MimeUtils::IsPicture(name, "application/octet-stream");
    return isTold ? name : name + "." + type.substr(type.find_last_of("/-") + 1);
}

// As its sender called it, if that says anything. Text would need its character set, too.
std::string TypeOf(const CDraftAttachmentInfo& file, const CIDInfo_t& part) {
    const std::string type = boost::to_lower_copy(file.GetContent());
    // A space, semicolon or line break makes the type unsound, so parameters cannot come along
    // with it. The unsigned char is needed because isalnum is undefined for negative values.
    const bool isSound = !type.empty() && std::ranges::all_of(type, [](unsigned char c) {
        return std::isalnum(c) || std::string_view("/.+-_").find(char(c)) != std::string_view::npos;
    });
    if (isSound && type != MimeUtils::GetBinaryMime() && !type.starts_with("text/"))
        return type;
    return part.mime == MimeUtils::GetBinaryMime() ? CEMailMimeMapping::GetMime(part.fileName) : part.mime;
}

// As the window shows it. The stored copy has an ending even where the file has none.
std::string NameOf(const CDraftAttachmentInfo& file, const CIDInfo_t& part) {
    const std::string name = FileActionUtils::GetSafeFileName(file.GetName());
    return name.empty() ? part.fileName : name;
}

std::string NameOfMember(CEMailContext& context, const std::string& address) {
    const auto book = CAddrBookContext::Of(context.shared_from_this());
    const auto person =
        book ? book->ABAppRes()->ContactPersonManager()->GetContactPersonByAddr(address) : nullptr;
    if (person && !person->GetName().empty())
        return person->GetName();
    const auto services = context.AppRes();
    const auto known = services ? services->EMailAddressManager()->GetEMailAddress(address) : nullptr;
    if (known && IsOwnName(context.shared_from_this(), known->GetName(), address))
        return known->GetName();
    // Without an @ find gives npos and substr returns the whole address. With the @ in front the
    // name would be empty, so there the whole address is taken, too.
    const auto at = address.find('@');
    return at == 0 ? address : address.substr(0, at);
}

// The groups become their members. `named` are those whom a list above this one holds.
CEMailDraftItemInfo::list_ptr ExpandLabels(CEMailContext& context, const CDraftAddressMetaInfoList& list,
                                           std::set<std::string>& named) {
    const auto expanded = boost::make_shared<CDraftAddressMetaInfoList>();
    std::set<std::string> alone; // whose group may hold them, too
    for (const auto& entry : list.GetList())
        if (entry->GetType() == CDraftAddressMetaInfo::type_address)
            alone.insert(AsciiText::Lower(entry->GetEMail()));
    for (const auto& entry : list.GetList()) {
        if (entry->GetType() == CDraftAddressMetaInfo::type_address &&
            named.insert(AsciiText::Lower(entry->GetEMail())).second)
            expanded->Add(boost::make_shared<CDraftAddressMetaInfo>(*entry));
        // A member who also stands alone in the list is left to that entry, which keeps its own
        // name. With a group of Ann and Bob before Ann herself, the result is Bob, Ann.
        for (const auto& member : entry->GetLabelAddrList())
            if (const std::string address = AsciiText::Lower(member);
                !alone.contains(address) && named.insert(address).second)
                expanded->AddAddress(member, NameOfMember(context, member));
    }
    return expanded;
}

std::string MarkAsOwn(const std::string& html) {
    const std::string start = "<body><div ";
    return boost::replace_first_copy(html, start + "style=", start + "class=\"" + kOwnLetter + "\" style=");
}

} // namespace

CEMailSendInfo::CEMailSendInfo(ISenderEMail* sender, CEMailDraftItemInfo& draft)
    : m_sender(sender)
    , m_id(draft.GetEMailId())
    , m_subject(draft.GetSubject()) {
    // Without a sender the id and subject can still be asked for, but there is no message, and
    // GetSendingData returns null.
    if (m_sender)
        Build(draft);
}

CEMailSendInfo::~CEMailSendInfo() = default;

void CEMailSendInfo::Build(CEMailDraftItemInfo& draft) {
    // By the rules of old browsers, a forwarded mail's tables would be read in other colours than here.
    m_sender->SetBody(("<!DOCTYPE html>" + MarkAsOwn(draft.GetSendingContent())).c_str());
    m_sender->SetSubject(draft.GetRawSubject().c_str());
    const auto from = SplitFrom(draft.GetFrom());
    m_sender->SetFrom(from.name.c_str(), from.address.c_str());
    for (const auto& [list, add] :
         {std::pair{draft.GetTo(), &ISenderEMail::AddTo}, std::pair{draft.GetCc(), &ISenderEMail::AddCc},
          std::pair{draft.GetBcc(), &ISenderEMail::AddBcc}}) {
        // Labels are passed over here, so the members of a group that CopyForSending has not
        // expanded would get nothing.
        for (const auto& entry : list->GetList())
            if (entry->GetType() == CDraftAddressMetaInfo::type_address)
                (m_sender.Get()->*add)(entry->GetDisplayName().c_str(), entry->GetEMail().c_str());
    }
    // With an empty list the mail's own id is given as the reference.
    m_sender->SetReferences((draft.GetRefList().empty() ? m_id : draft.GetRefList()).c_str());
    m_sender->SetMessageId(m_id.c_str());
    // A mail that was sent before keeps its date when it is assembled again; any other gets the
    // time of assembling.
    m_sender->SetDate(draft.GetState() == send_state_sent ? draft.GetCreateDate() : TimeHelper::Now());
    __AddCalendar(draft.GetAttachmentList());
    // __AddFile passes over types it does not handle, such as a meeting reply, which has its place
    // in the calendar part.
    for (const auto& file : draft.GetAttachmentList())
        __AddFile(draft.GetContext().get(), *file);
}

void CEMailSendInfo::__AddCalendar(const draft_attachment_list_t& attachments) {
    // Just the first match is sent. An attached calendar counts even when empty, an inline one
    // needs some text.
    const auto meeting = std::ranges::find_if(attachments, [](const auto& attachment) {
        return attachment->IsCalendar() && (attachment->IsAttachment() || !attachment->GetContent().empty());
    });
    if (meeting == attachments.end())
        return;
    const std::string& text = (*meeting)->GetContent();
    m_sender->AddCalendarPart(CalendarTypeOf((*meeting)->GetFileType()), text.data(), int(text.size()));
}

void CEMailSendInfo::__AddFile(CEMailContext* context, const CDraftAttachmentInfo& file) {
    const std::string& name = file.GetName();
    if (file.GetFileType() == draft_file_local) {
        // Where no copy could be made, another user may have put a link there.
        const auto content = CSafeFileHelper::Read(file.GetFullPath());
        // A local file that cannot be read replaces whatever was noted before, while the branch
        // for stored parts writes only into an empty m_missing, so a file that no download can
        // bring is told of first. An inline file that is not a picture is left out without a note.
        if (!content)
            m_missing = {name.empty() ? file.GetFullPath() : name};
        else if (file.IsAttachment() || !MimeUtils::GetPictureType(*content).empty())
            __AddPart(file, CEMailMimeMapping::GetMime(name), name, *content);
    } else if (file.GetFileType() == draft_file_stored_part) {
        const auto services = context ? context->AppRes() : nullptr;
        const auto part = services ? services->EMailAttachmentManager()->GetItem(file.GetPartKey()) : nullptr;
        CMiniComPointerT<IMemoryContent> memory;
        if (part && part->content && part->content->QueryInterface("IMemoryContent", memory.ReceiveVoid())) {
            const std::string_view content(static_cast<const char*>(memory->GetData()),
                                           std::size_t(memory->GetFileSize()));
            // The sender's word on the type is taken for attachments only; for an inline picture
            // the bytes themselves decide, and an empty type keeps it out.
            const std::string type =
                file.IsAttachment() ? TypeOf(file, *part) : MimeUtils::GetPictureType(content);
            // A quoted mail can name any file as one of its pictures.
            if (file.IsAttachment())
                __AddPart(file, type, NameOf(file, *part), content);
            else if (!type.empty() && MimeUtils::IsPicture(part->fileName, type))
                __AddPart(file, type, PictureName(part->fileName, type), content);
        } else if (file.IsAttachment() && !m_missing) { // a quoted picture is not worth holding a reply back
            m_missing = {name, file.GetCID()};
        }
    } else if (file.GetFileType() == draft_file_plugin_image) {
        std::string content;
        G::JSPluginManager()->GetPluginFileContentByURL(file.GetFullPath(), content);
        m_sender->AddInlinePart(file.GetCID().c_str(), CEMailMimeMapping::GetMime(name).c_str(), name.c_str(),
                                content.data(), int(content.size()));
    }
}

// Only inline parts get the CID, by which the HTML body refers to them.
void CEMailSendInfo::__AddPart(const CDraftAttachmentInfo& file, const std::string& type,
                               const std::string& name, std::string_view content) {
    if (file.IsAttachment())
        m_sender->AddAttachment(type.c_str(), name.c_str(), content.data(), int(content.size()));
    else
        m_sender->AddInlinePart(file.GetCID().c_str(), type.c_str(), name.c_str(), content.data(),
                                int(content.size()));
}

boost::shared_ptr<std::vector<unsigned char>> CEMailSendInfo::GetSendingData() {
    CMiniComPointerT<IDllBuffer> message;
    // A failure leaves m_data empty, so the next call tries again. The bytes are copied, since the
    // message buffer goes with this call.
    if (!m_data && m_sender && m_sender->GetMessage(message.Receive())) {
        const auto* const bytes = static_cast<const unsigned char*>(message->GetData());
        m_data = boost::make_shared<std::vector<unsigned char>>(bytes, bytes + message->GetLength());
    }
    return m_data;
}

// m_id stays, so GetGUID still names the draft. The kept bytes hold the former id and must go; who
// has got them already keeps the old ones.
void CEMailSendInfo::SetMessageId(const std::string& id) {
    if (m_sender)
        m_sender->SetMessageId(id.c_str());
    m_data.reset();
}

boost::shared_ptr<IEMailSendInfo> CreateEMailSendInfo(ISenderEMail* sender, const draft_ptr& draft) {
    if (draft->GetAssembled())
        return draft->GetAssembled();
    return boost::make_shared<CEMailSendInfo>(sender, *draft);
}

draft_ptr CopyForSending(const draft_ptr& draft) {
    const auto copy = draft->Clone();
    CEMailContext& context = *draft->GetContext();
    // Shared by the three calls, whose order counts: an address in To is dropped from Cc and Bcc,
    // and one in Cc from Bcc.
    std::set<std::string> named;
    copy->SetTo(ExpandLabels(context, *draft->GetTo(), named));
    copy->SetCc(ExpandLabels(context, *draft->GetCc(), named));
    copy->SetBcc(ExpandLabels(context, *draft->GetBcc(), named));
    return copy;
}

} // namespace Varnu::PluginNS
