#include "Postwerk/email/page/data/EMailJSDataProvider.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/calendar/page/EMailMeetingRender.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailReportManager.h"
#include "Postwerk/email/model/mail/EMailGroup.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/mail/TextAsRead.h"
#include "Postwerk/email/page/PageActions.h"
#include "Postwerk/email/page/data/EMailJSPageManger.h"
#include "Postwerk/email/page/data/MailJson.h"
#include "Postwerk/email/page/data/Quotes.h"
#include "Postwerk/email/send/reply/EMailEditContent.h"
#include "Postwerk/email/send/reply/EMailReplyManager.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "platform/json11/ParseOrNull.h"

namespace Varnu::UI {
namespace {

using namespace PluginNS;
using json11::Json;

// One request of a page. What it lacks reads as 0 or as empty.
struct request_t {
    boost::shared_ptr<CEMailContext> context;
    CApplicationResource& services;
    Json json;
    IEMailJSDataProvider::answer_t answer;

    id_set_t MailIds() const {
        id_set_t ids;
        for (const Json& id : json["emailIds"].array_items())
            ids.insert(id.int_value());
        return ids;
    }
    // With what tells the page whose answer it is.
    Json Addressed(Json::object values) const {
        for (const char* key : {"type", "requestId", "sessionId"})
            values[key] = json[key].string_value();
        return values;
    }
    void Answer(Json::object values) const { answer(Addressed(std::move(values)).dump()); }
};

Json::array WithQuotes(const Json::array& mails, const std::set<int>& shown) {
    Json::array marked;
    for (const Json& mail : mails) {
        Json::object values = mail.object_items();
        if (shown.contains(mail["emailId"].int_value()))
            values["bringsQuote"] = true;
        marked.emplace_back(std::move(values));
    }
    return marked;
}

// Long bodies are written on the application loop. A few short ones don't wait for what that is busy with.
void AnswerWithEmails(const request_t& request, const id_set_t& mailIds, Json::object values) {
    constexpr std::size_t kShortBodies = 256 * 1024;
    const auto stored = request.services.EMailInfoManager()->GetEMailListByIdList(mailIds, true);
    const Json::array mails =
        MailJson::ConvertEmailList(request.context, stored, request.json["withWholeTexts"].bool_value());
    const auto quotes = boost::make_shared<const CQuotes>(*request.services.EMailInfoManager(), stored);
    std::size_t size = quotes->GetSize();
    for (const Json& mail : mails)
        size += mail["content"].string_value().size();
    const auto write = [mails, quotes, json = request.Addressed(std::move(values)), answer = request.answer] {
        Json::object whole = json.object_items();
        whole["emails"] = WithQuotes(mails, quotes->FindRemarks());
        answer(Json(whole).dump());
    };
    if (size <= kShortBodies)
        write();
    else
        LoopNS::CDbLoop::GetInstance()->Check().Post(write);
}

void AsyncGetEmailsDetail(const request_t& request) {
    AnswerWithEmails(request, request.MailIds(), {});
}

// The mails themselves come along for a page that wants them, which saves it a second request.
void AsyncGetPage(const request_t& request) {
    const auto page = CEMailJSPageManger::GetInstance()->Find(request.json["sessionId"].string_value());
    if (!page)
        return;
    if (request.json["isFirst"].bool_value())
        page->BeginAnew();
    const std::vector<int> mailIds = page->NextPage();
    const Json::object values{{"emailIds", mailIds}, {"hasMore", page->HasMore()}};
    if (request.json["withEmails"].bool_value())
        AnswerWithEmails(request, {mailIds.begin(), mailIds.end()}, values);
    else
        request.Answer(values);
}

void AsyncMarkAsRead(const request_t& request) {
    const id_set_t ids = request.MailIds();
    if (const auto page = CEMailJSPageManger::GetInstance()->Find(request.json["sessionId"].string_value()))
        page->MarkAsRead(ids);
    else
        request.services.EMailActionManager()->MakeEMailAsReaded({ids.begin(), ids.end()}, true);
    request.Answer({{"sucess", true}});
}

// What the person sees of it is what others shall get.
void NoteMailShown(const request_t& request) {
    std::set<std::string> met;
    for (const Json& condition : request.json["metConditions"].array_items())
        met.insert(condition.string_value());
    if (const auto mail = request.services.EMailInfoManager()->GetEMail(request.json["emailId"].int_value()))
        TextAsRead::Note(*mail, std::move(met), request.json["width"].int_value(),
                         request.json["isPlain"].bool_value());
    request.Answer({});
}

void AsyncGetGroupInfo(const request_t& request) {
    const auto group = request.services.EMailGroupManager()->GetGroup(request.json["groupId"].int_value());
    if (!group)
        return;
    const auto page = CEMailJSPageManger::GetInstance()->Find(request.json["sessionId"].string_value());
    // Another mail may say something else, such as that a guest has declined.
    const auto only = request.services.EMailInfoManager()->GetEMail(page ? page->GetOnlyMail() : 0);
    std::string topic = only ? CCodecConvertHelper::UnicodeToUtf8(only->GetSubject())
                             : group->GetGroupTopic(request.json["folderId"].int_value());
    if (topic.empty())
        topic = CCodecConvertHelper::UnicodeToUtf8(LangUtils::GetMText("No Subject"));
    const Json::object info{{"groupId", group->GetGroupId()},
                            {"groupTopic", topic},
                            {"isStar", group->IsStarred()},
                            {"isRead", group->IsAllReaded()}};
    request.Answer({{"groupInfo", info}, {"groupNum", only ? 1 : group->GetCount()}});
}

void GetContactReport(const request_t& request) {
    const int start = request.json["startTime"].int_value(), end = request.json["endTime"].int_value();
    Json::array rows;
    for (const auto& row : request.services.EMailReportManager()->GetContactReportList(start, end))
        rows.push_back(Json::object{
            {"email", row.address},
            {"addressId", row.addressId},
            {"nickName", row.nickName.empty() ? row.address.substr(0, row.address.rfind('@')) : row.nickName},
            {"fromMeCount", row.fromMeCount},
            {"toMeCount", row.toMeCount},
            {"totalCount", row.totalCount}});
    const Json::object report{
        {"type", request.json["type"]}, {"startTime", start}, {"endTime", end}, {"report", rows}};
    request.answer(Json(report).dump());
}

void GetEventInfo(const request_t& request) {
    Json::object card;
    CEMailMeetingRender(request.context, request.json["eventId"].string_value()).GetJson(card);
    request.answer(Json(card).dump());
}

// Sends the replies that their pages are still making a quote for, by their keys.
std::map<std::string, std::function<void()>> g_onTheirWay;

// Only a failure is answered: the page then gives the person the text back.
template <bool (CEMailReplyManager::*take)(const Json&, const std::string&)>
bool TakeReply(const request_t& request) {
    g_onTheirWay.erase(request.json["draftKey"].string_value());
    const bool isTaken = (*request.services.EMailReplyManager().*
                          take)(request.json["allInfo"], request.json["draftKey"].string_value());
    if (!isTaken)
        request.Answer({{"sucess", false}});
    return isTaken;
}

// Other pages may show the same reply.
template <bool (CEMailReplyManager::*take)(const Json&, const std::string&)>
void TakeReplyFromAllPages(const request_t& request, const char* function) {
    if (!TakeReply<take>(request))
        return;
    Json::object reply = request.json["allInfo"].object_items();
    reply["draftKey"] = request.json["draftKey"];
    reply.erase("quote");
    CEMailJSPageManger::GetInstance()->TellOfReply(request.context, request.json["sessionId"].string_value(),
                                                   function, reply);
}

void KeepReply(const request_t& request) {
    TakeReplyFromAllPages<&CEMailReplyManager::KeepReply>(request, "replyTyped");
    if (const auto page = CEMailJSPageManger::GetInstance()->Find(request.json["sessionId"].string_value()))
        page->SetReply(request.json["draftKey"].string_value());
}

template <bool (CEMailReplyManager::*take)(const Json&, const std::string&)>
void HandOverReply(const request_t& request) {
    TakeReplyFromAllPages<take>(request, "replyHandedOver");
}

// The page makes a quote of it and hands the reply over. It may end before, as when it takes too long to show
// the next mail: then the reply goes out without.
void GetQuotableText(const request_t& request) {
    constexpr int kPatience = 5000;
    const int mailId = request.json["allInfo"]["emailId"].int_value();
    const auto mail = request.services.EMailInfoManager()->GetEMail(mailId);
    request.Answer({{"text", mail ? CEMailEditContent::GetQuotableText(*mail) : ""}});
    Json::object reply = request.json.object_items();
    reply.erase("sessionId"); // what the page shows by now has to hear of it, too
    const std::string key = reply["draftKey"].string_value();
    g_onTheirWay[key] = [context = request.context, reply = Json(reply)] {
        if (const auto services = context->AppRes())
            HandOverReply<&CEMailReplyManager::FastReply>({context, *services, reply, [](const auto&) {}});
    };
    const auto send = [key] {
        if (const auto late = g_onTheirWay.extract(key))
            late.mapped()();
    };
    UILoop::DelayPost(send, kPatience);
}

void FindKeptReply(const request_t& request) {
    std::vector<int> mailIds;
    for (const Json& id : request.json["emailIds"].array_items())
        mailIds.push_back(id.int_value());
    request.Answer({{"reply", request.services.EMailReplyManager()->FindKeptReply(mailIds)}});
}

void SwitchGroup(const request_t& request) {
    CPageActions::Table().displayGroup(request.context, request.json["groupId"].int_value(), 0,
                                       std::vector{request.json["emailId"].int_value()});
}

const std::map<std::string_view, void (*)(const request_t&)> kRequests{
    {"emailsDetail", AsyncGetEmailsDetail},
    {"nextPageIdForGroup", AsyncGetPage},
    {"nextPageId", AsyncGetPage},
    {"markAsRead", AsyncMarkAsRead},
    {"mailShown", NoteMailShown},
    {"groupInfo", AsyncGetGroupInfo},
    {"contactReport", GetContactReport},
    {"eventInfo", GetEventInfo},
    {"quotableText", GetQuotableText},
    {"quickReply", HandOverReply<&CEMailReplyManager::FastReply>},
    {"keepReply", KeepReply},
    {"keptReply", FindKeptReply},
    {"switchEditor", HandOverReply<&CEMailReplyManager::SwitchToFullEditor>},
    {"switchGroup", SwitchGroup},
};

class CEMailJSDataProviderImpl : public IEMailJSDataProvider {
public:
    using IEMailJSDataProvider::IEMailJSDataProvider;

    void AsyncGetJson(const std::string& text, answer_t answer) override {
        const Json json = json11::ParseOrNull(text);
        const auto found = kRequests.find(json["type"].string_value());
        if (const auto services = GetContext()->AppRes(); services && found != kRequests.end())
            found->second({GetContext(), *services, json, answer ? answer : [](const std::string&) {}});
    }

    void SetDialogaRenderSession(const std::string& sessionId, view_t view,
                                 const id_set_t& addressIds) override {
        __Insert<CDialogaRenderPage>(sessionId, view, addressIds);
    }
    void SetEmailGroupRenderSession(const std::string& sessionId, view_t view, int groupId) override {
        __Insert<CEmailGroupRenderPage>(sessionId, view, groupId);
    }
    void SetEmailGroupRenderSessionForSingleEmail(const std::string& sessionId, view_t view, int,
                                                  int emailId) override {
        __Insert<CSingleEmailRenderPage>(sessionId, view, emailId);
    }
    void DelMapping(const std::string& sessionId) override {
        CEMailJSPageManger::GetInstance()->Earse(sessionId);
    }

private:
    template <class Page, class Subject>
    void __Insert(const std::string& sessionId, const view_t& view, const Subject& subject) {
        CEMailJSPageManger::GetInstance()->Insert(sessionId,
                                                  boost::make_shared<Page>(GetContext(), view, subject));
    }
};

} // namespace

boost::shared_ptr<IEMailJSDataProvider>
IEMailJSDataProvider::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailJSDataProviderImpl>(context);
}

void IEMailJSDataProvider::SendRepliesOnTheirWay() {
    for (const auto& [key, send] : std::exchange(g_onTheirWay, {}))
        send();
}

bool IEMailJSDataProvider::IsRequestType(const std::string& type) {
    return kRequests.contains(type);
}

} // namespace Varnu::UI
