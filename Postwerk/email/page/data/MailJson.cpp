#include "Postwerk/email/page/data/MailJson.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "Postwerk/addrbook/model/ContactName.h"
#include "Postwerk/calendar/page/EMailMeetingRender.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/DownloadRequests.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderLinkInfo.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/AnsweredMail.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/TextAsRead.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/page/PageActions.h"
#include "Postwerk/email/protocol/EMailCloudFormat.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"

namespace Varnu::UI::MailJson {
namespace {

using namespace PluginNS;
using json11::Json;
using context_t = boost::shared_ptr<CEMailContext>;

void RequestPart(const context_t& context, int mailId, const std::string& partId) {
    PostToAccount(context, [=](CApplicationResource& services) {
        services.EMailPartRequestQueue<IEMailPartRequests>()->Push(mailId, partId);
    });
}

bool IsRefused(const context_t& context, int mailId) {
    const auto services = context->AppRes();
    return services && services->EMailTextRequestQueue<IEMailTextRequests>()->IsRefused(mailId);
}

void RequestText(const context_t& context, int mailId) {
    PostToAccount(context, [=](CApplicationResource& services) {
        services.EMailTextRequestQueue<IEMailTextRequests>()->Push(mailId, 0);
    });
}

// Whether a file is stored is a question to the disk, so a copy of the part is asked on the application loop.
void RequestIfMissing(const context_t& context, const CEMailAttachmentPartInfo& part) {
    LoopNS::CDbLoop::GetInstance()->Check().Post([context, copy = part.Clone()] {
        if (copy->IsEmpty())
            RequestPart(context, copy->GetEMailRecordId(), copy->GetPartId());
    });
}

// The page cuts a text that is too long to be laid out in time, by other letters than those of its pictures.
// This is more than it shows unasked (see longtext.js), so that it cuts and counts as if it had it whole.
constexpr std::size_t kMostLetters = 1'600'000;

std::size_t FindEndOfBeginning(std::string_view words) {
    std::size_t letters = 0;
    for (std::size_t place = 0; letters + words.size() - place > kMostLetters; ++place)
        if (words[place] == '"' && words.substr(place).starts_with("\"data:image"))
            place = std::min(words.find('"', place + 1), words.size()) - 1;
        else if ((words[place] & 0xC0) != 0x80 && ++letters > kMostLetters)
            return place;
    return words.size();
}

// With the style sheet, which stands last, or the mail would say other words, and with the page before it,
// which others may have written.
std::string BeginningOf(const std::string& text) {
    constexpr std::size_t kLongestPage = 150'000;
    const std::size_t sheet = std::min(text.rfind("<style>"), text.size());
    const std::size_t end = FindEndOfBeginning(std::string_view(text).substr(0, sheet));
    if (end == sheet)
        return text;
    const std::size_t page = text.rfind("<div class=\"zorvan-page\"");
    const bool keepsPage = page != text.npos && page > end && sheet - page < kLongestPage;
    return text.substr(0, end) + text.substr(keepsPage ? page : sheet);
}

class CMailWriter {
public:
    CMailWriter(const context_t& context, bool withWholeTexts)
        : m_context(context)
        , m_withWholeTexts(withWholeTexts)
        , m_contacts(CPageActions::Table().contactAddresses(context)) {}

    Json Write(CEMailInfo& mail) const {
        Json::object json{
            {"emailId", mail.GetRecordId()},
            {"subject", Utf8(mail.GetSubject())},
            {"isRead", mail.IsReaded()},
            {"isStar", mail.IsStarred()},
            {"sentDateStr", Utf8(TimeHelper::TimeToFormatedTime(mail.GetDate(), "%Y-%m-%d %H:%M"))},
            {"groupId", mail.GetGroupId()},
            {"summary", mail.GetSummary()},
            {"displayPriority", std::to_string(mail.GetDisplayPriority())},
        };
        const auto addUnlessEmpty = [&](const char* key, Json::array items) {
            if (!items.empty())
                json[key] = std::move(items);
        };
        const auto header = mail.GetHeader();
        json["from"] = __Sender(header ? *header->GetFrom() : EMailAddressMetaInfo());
        if (header) {
            addUnlessEmpty("to", __Addresses(header->GetToAddressList()));
            addUnlessEmpty("cc", __Addresses(header->GetCcList()));
            addUnlessEmpty("bcc", __Addresses(header->GetBccList())); // only the sender's own mail has them
            addUnlessEmpty("replyTo", __Addresses(header->GetReplyTo()));
        }
        if (AnsweredMail::BringsItsQuote(mail))
            json["bringsQuote"] = true;
        addUnlessEmpty("label", __Labels(mail));
        addUnlessEmpty("attachment", __Attachments(mail));
        if (AnsweredMail::IsPassedOn(mail))
            json["isPassedOn"] = true;
        if (AnsweredMail::IsThrownAway(mail))
            json["isThrownAway"] = true;
        if (TextAsRead::IsUnwanted(mail))
            json["isUnwanted"] = true;
        if (AnsweredMail::IsDraft(mail))
            json["isDraft"] = true;
        if (const auto invitation = mail.GetCalendarPart())
            json["calendar"] = __MeetingCards(*invitation);
        if (const auto text = mail.GetTextPart()) {
            std::string content = TextAsRead::GetForPane(mail);
            const std::size_t wholeSize = content.size();
            if (!m_withWholeTexts)
                content = BeginningOf(content);
            if (content.size() < wholeSize)
                json["wholeSize"] = static_cast<int>(wholeSize);
            json["content"] = std::move(content);
            if (text->IsEmpty() && IsRefused(m_context, mail.GetRecordId()))
                json["isRefused"] = true;
            else if (text->IsEmpty())
                RequestText(m_context, mail.GetRecordId());
        }
        return json;
    }

private:
    Json __Address(const EMailAddressMetaInfo& person) const {
        // Most mails of a conversation name the same people. Nobody waits until a whole crowd is looked up.
        constexpr std::size_t kMostPeople = 1000, kMostBytes = 20'000; // in their names
        const auto [known, isNew] = m_known.try_emplace({person.GetTitle(), person.GetEMail()});
        m_knownBytes += isNew ? person.GetTitle().size() : 0;
        if (isNew && (m_known.size() > kMostPeople || m_knownBytes > kMostBytes))
            known->second = {person.GetTitle(), true};
        else if (isNew)
            known->second = {NameAmongOthers(m_context, person.GetTitle(), person.GetEMail()),
                             __HasNamesake(person)};
        Json::object json{{"address", person.GetEMail()},
                          {"nickName", person.GetTitle()},
                          {"shortName", known->second.shortName},
                          {"bContact", m_contacts.contains(person.GetEMail())}};
        if (known->second.hasNamesake)
            json["showsAddress"] = true;
        return json;
    }

    // A friend writes from several addresses, which have one name.
    Json __Sender(const EMailAddressMetaInfo& person) const {
        Json::object json = __Address(person).object_items();
        if (json.contains("showsAddress") && MayBeAnother(m_context, person.GetTitle(), person.GetEMail()))
            json["mayBeAnother"] = true;
        return json;
    }

    // Whoever writes a mail also writes the names of those who get it.
    bool __HasNamesake(const EMailAddressMetaInfo& person) const {
        const auto services = m_context->AppRes();
        const bearer_t bearer = WhoIsCalled(m_context, person.GetTitle(), person.GetEMail());
        return services && bearer != bearer_t::Owner &&
               (bearer == bearer_t::Another ||
                !services->EMailAddressManager()->GetNamesakes(person.GetTitle(), person.GetEMail()).empty());
    }

    Json::array __Addresses(const CEMailHeader::address_list_t& persons) const {
        Json::array items;
        for (const auto& person : persons)
            items.push_back(__Address(*person));
        return items;
    }

    Json::array __Labels(CEMailInfo& mail) const {
        const auto services = m_context->AppRes();
        const auto isLabel = [&](int folderId) {
            return services &&
                   services->EMailActionManager()->IsLabel(CEMailContentBeanID(mail.GetRecordId()), folderId);
        };
        Json::array items;
        for (const auto& link : mail.GetLinkList())
            if (const auto folder = link->GetFolder())
                items.push_back(Json::object{{"name", LabelName(*folder)},
                                             {"type", folder->GetFolderType()},
                                             {"isLabel", isLabel(folder->GetRecordId())},
                                             {"folderId", folder->GetRecordId()}});
        return items;
    }

    Json::array __Attachments(CEMailInfo& mail) const {
        email_part_list_t parts;
        mail.GetAttachmentPartList(parts);
        Json::array items;
        for (const auto& part : parts) {
            items.push_back(ConvertAttachment(*part));
            RequestIfMissing(m_context, *part);
        }
        return items;
    }

    Json::array __MeetingCards(CEMailMeetingPartInfo& invitation) const {
        const int mailId = invitation.GetEMailRecordId();
        Json::object card;
        CEMailMeetingRender(m_context, mailId, invitation.GetMeetingId()).GetJson(card);
        if (!card.empty())
            return {Json(card)};
        RequestPart(m_context, mailId, invitation.GetPartId());
        return {};
    }

    const context_t m_context;
    const bool m_withWholeTexts;
    const std::set<std::string> m_contacts;
    struct known_t {
        std::string shortName;
        bool hasNamesake = false;
    };
    mutable std::map<std::pair<std::string, std::string>, known_t> m_known; // by name and address
    mutable std::size_t m_knownBytes = 0;                                   // in their names
};

} // namespace

std::string LabelName(const CEMailFolder& folder) {
    static const std::map<int, const char*> textIds{
        {folder_inbox, "EMailBoxTypeInbox"}, {folder_sent, "EMailBoxTypeSent"},
        {folder_allmail, "EMailBoxTypeAll"}, {folder_trash, "EMailBoxTypeTrash"},
        {folder_junk, "EMailBoxTypeSpam"},   {folder_starred, "EMailBoxTypeStarred"}};
    const auto found = textIds.find(folder.GetFolderType());
    return found == textIds.end() ? folder.GetFolderName() : Utf8(LangUtils::GetMText(found->second));
}

Json::array ConvertEmailList(const context_t& context, const email_list_t& mails, bool withWholeTexts) {
    const CMailWriter writer(context, withWholeTexts);
    Json::array items;
    for (const auto& mail : mails)
        items.push_back(writer.Write(*mail));
    return items;
}

Json ConvertAttachment(const CEMailAttachmentPartInfo& part) {
    Json::object file{{"fileId", part.GetPrimaryKey()},
                      {"fileName", part.GetFileName()},
                      {"fileSize", part.GetLength()},
                      {"fileSizeStr", FileActionUtils::GetReadableSize(part.GetLength())},
                      {"fileType", part.GetBeanType()}};
    if (IEMailCloudFormat::record_t shared;
        part.GetBeanType() == EMailNS::kCloudPart && IEMailCloudFormat::Load(shared, part.GetLocalPath()))
        file["address"] = std::get<3>(shared);
    return file;
}

} // namespace Varnu::UI::MailJson
