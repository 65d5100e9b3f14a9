/*
 * Runs the commands that pages send as text: the tag, a name and then values, each behind an
 * ampersand. PostPageCommand looks the name up in kCommands, decodes the values, picks the account
 * and posts the matching function to it. That function gets a command_t with the services filled
 * in and passes the work to the account's managers, to PageAttachments or PageLinks, or through
 * Call to the windows' table. The caller thus learns whether the name was known, not how the
 * command ended.
 */
#include "Postwerk/email/page/bridge/PageCommands.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/wrapper/ChromeView.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/OwnAddress.h"
#include "Postwerk/context/PostToAccount.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/model/folder/EMailFolderManager.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/page/PageActions.h"
#include "Postwerk/email/page/bridge/PageAttachments.h"
#include "Postwerk/email/page/bridge/PageLinks.h"
#include "Postwerk/email/page/data/MailJson.h"
#include "Postwerk/email/store/bean/BeanId.h"
#include "Postwerk/email/sync/action/EMailActionManager.h"
#include "Postwerk/email/sync/download/EMailAttachmentMonitor.h"
#include "Postwerk/helper/Questions.h"
#include "Postwerk/notify/AppActions.h"
#include "RichComposer/EMailEditorCmdUtlis.h"

#include <boost/algorithm/string/replace.hpp>
#include <boost/lexical_cast/try_lexical_convert.hpp>

#include <algorithm>

namespace Varnu::UI {
namespace {

using namespace PluginNS;
using Actions = page_actions_t;

// Copied into the posted function, so it owns its values and shares the account. The view is weak
// because it may close before the command's turn comes.
struct command_t {
    boost::shared_ptr<CEMailContext> context;
    boost::weak_ptr<CChromeView> view;
    std::map<std::string, std::string> values;
    // Null until PostPageCommand's posted function sets it in its own copy.
    CApplicationResource* services = nullptr; // while it runs

    // A missing key and an empty value look the same to the commands.
    std::string Text(const char* key) const {
        const auto found = values.find(key);
        return found == values.end() ? std::string() : found->second;
    }
    int Number(const char* key) const {
        int number = 0;
        // The whole text must be a number that fits an int: "12" gives 12, while "12x", an empty
        // text and 3000000000 give 0. Commands that test for 0 take it as no id.
        return boost::conversion::try_lexical_convert(Text(key), number) ? number : 0;
    }
    // Text behind the number is passed over.
    int LeadingNumber(const char* key) const {
        // "12_7" gives 12, and text without a number in front gives 0. strtoll reads into a wider
        // type, so a number beyond int is noticed and becomes 0 instead of being cut to some other
        // id.
        const long long number = std::strtoll(Text(key).c_str(), nullptr, 10);
        return std::in_range<int>(number) ? int(number) : 0;
    }
    // Entry is a pointer to a member of page_actions_t, and the account is put in front of the
    // arguments. The entry must have been filled, as an empty boost::function throws when it is
    // called.
    template <class Entry, class... Args>
    void Call(Entry entry, const Args&... args) const {
        (CPageActions::Table().*entry)(context, args...);
    }
};

void ReplyUsingChat(const command_t& command) {
    if (const int mailId = command.Number("id"))
        command.services->EMailActionManager()->ReplyUsingChat(mailId, false);
}

void ReplyToAll(const command_t& command) {
    if (const int mailId = command.Number("id"))
        command.services->EMailActionManager()->ReplyAllUsingEMail(mailId);
}

void DragAttachments(const command_t& command) {
    if (const auto view = command.view.lock())
        PageAttachments::Drag(command.context, *view, command.Text("ids"));
}

void DragPicture(const command_t& command) {
    if (const auto view = command.view.lock())
        PageAttachments::DragPicture(command.context, *view, command.Text("src"));
}

// The cross on a folder's label.
void MoveToTrash(const command_t& command) {
    const auto folder =
        command.services->EMailFolderManager()->GetFolderByRecordId(command.LeadingNumber("folderid"));
    const auto mail = command.services->EMailInfoManager()->GetEMail(command.LeadingNumber("emailid"));
    if (!folder || !mail)
        return;
    // The ids and the kind of deletion are settled before the question, so that what is done
    // afterwards matches what the person was asked.
    const int folderId = folder->GetRecordId();
    const CEMailContentBeanID mailId(mail->GetRecordId());
    const bool forGood = folder->GetFolderType() == folder_trash;
    // This choice affects the wording alone; outside the trash both cases end in RemoveLabel.
    const char* const textId = command.services->EMailActionManager()->IsLabel(mailId, folderId)
                                   ? "Take the label %1% off this mail?"
                                   : "Do you want to remove this label: %1% ?";
    const std::wstring question =
        forGood ? LangUtils::GetMText("Do you want to delete this email?")
                : AnyFormatString(LangUtils::GetMText(textId),
                                  CCodecConvertHelper::Utf8ToUnicode(MailJson::LabelName(*folder)));
    // Meanwhile it may have left the folder, and what lies elsewhere is not meant.
    if (!Confirm(question) || !command.context->AppRes() || !mail->HasLinkItemFor(folderId))
        return;
    // services is a bare pointer, and the account may have closed while the question stood open.
    // It is used again here only because AppRes has just been found not null.
    if (forGood)
        command.services->EMailActionManager()->DeleteOneEMail(mailId, folderId);
    else
        command.services->EMailActionManager()->RemoveLabel(mailId, folderId);
}

void StarGroup(const command_t& command) {
    // Only the exact text "true" sets the star; a missing value or another spelling takes it off.
    command.services->EMailActionManager()->MakeStarredForGroup(command.LeadingNumber("groupId"),
                                                                command.LeadingNumber("folderId"),
                                                                command.Text("checked") == "true");
}

void AnswerMeeting(const command_t& command) {
    // The comparison is exact: "ACCEPTED" gives 0, "DECLINED" gives 2, and all else, even
    // "accepted" or a missing result, gives 1.
    const std::string result = command.Text("result");
    command.services->MeetingManager()->ReplyMeeting(command.Text("meetingId"),
                                                     ical_response_type_t(result == "ACCEPTED"   ? 0
                                                                          : result == "DECLINED" ? 2
                                                                                                 : 1));
}

// Makes a plain function out of a method of the meeting manager that takes the meeting's id, so
// that it fits into kCommands.
template <auto operation>
void ForMeeting(const command_t& command) {
    (*command.services->MeetingManager().*operation)(command.Text("meetingId"));
}

using Command = const command_t&;
// The keys are views of literals, which last as long as the program, so a name can be looked up
// without a copy. Lambdas without captures become plain function pointers here. A name with an
// empty function, such as printPage, still counts as known, unlike one that isn't listed.
const std::map<std::string_view, void (*)(Command)> kCommands{
    {"reply", ReplyUsingChat},
    {"popup", [](Command c) { c.Call(&Actions::popupForEMail, c.Number("id"), c.Number("folderId")); }},
    {"address", [](Command c) { c.Call(&Actions::popupForAddress, c.Text("nick"), c.Text("email")); }},
    {"open", [](Command c) { c.services->EMailAttachmentMonitor()->Open(c.Text("id")); }},
    {"openImg", [](Command c) { PageAttachments::OpenPicture(*c.context, c.Text("src")); }},
    {"download", [](Command c) { c.Call(&Actions::popupForAttachments, c.Text("id"), c.Text("type")); }},
    {"emailreply", ReplyToAll},
    {"dragattachment", DragAttachments},
    {"dragImg", DragPicture},
    {"movetotrash", MoveToTrash},
    {"indexchange", [](Command) { CChromeView::g_blank = true; }},
    {"copyattachment", [](Command c) { PageAttachments::Copy(*c.context, c.Text("ids")); }},
    {"oneClickregister", [](Command c) { PageLinks::OpenSignUp(*c.context); }},
    {"groupAddStar", StarGroup},
    {"meetingresponse", AnswerMeeting},
    {"updateMeeting", ForMeeting<&CMeetingManager::UpdateMeeting>},
    {"cancelMeeting", ForMeeting<&CMeetingManager::CancelMeeting>},
    {"removeMeetingInManager", ForMeeting<&CMeetingManager::DeleteCancelledMeeting>},
    {"printPage", [](Command) {}},
    {"openChat", [](Command c) { c.Call(&Actions::popupSingleChat, c.LeadingNumber("addressId")); }},
    {"updateEvent", ForMeeting<&CMeetingManager::UpdateAppointment>},
    {"cancelEvent", ForMeeting<&CMeetingManager::AskAndDelete>},
    {"showConflict", [](Command c) { c.Call(&Actions::showConflicts, c.Text("meetingId")); }},
    {"openEmail",
     [](Command c) { CAppActions::Table().displaySingleEMail(c.context, c.LeadingNumber("emailId")); }},
};

} // namespace

// The current account is tried first and is also the answer to an empty address, even when it is
// null. An address that belongs to no account gives null and not the current one, so that a
// command meant for one account doesn't run in another.
boost::shared_ptr<CEMailContext> FindAccount(const std::string& address,
                                             const boost::shared_ptr<CEMailContext>& current) {
    const auto isMeant = [&](const auto& context) { return context && GetOwnAddress(*context) == address; };
    if (address.empty() || isMeant(current))
        return current;
    const auto all = G::ContextManager()->GetList();
    const auto found = std::ranges::find_if(all, isMeant);
    return found == all.end() ? nullptr : *found;
}

bool PostPageCommand(const boost::shared_ptr<CEMailContext>& context,
                     const boost::weak_ptr<CChromeView>& view, const std::string& text) {
    // Without an ampersand find gives npos, and min turns it into the length: the name then
    // reaches to the end, and text.substr(nameEnd) below is empty, where npos would throw.
    const std::size_t nameEnd = std::min(text.find('&'), text.size());
    // The text must begin with kCmdTag, as OnCall has checked; on a shorter name the second substr
    // would throw.
    const auto found = kCommands.find(std::string_view(text).substr(0, nameEnd).substr(kCmdTag.size()));
    if (found == kCommands.end())
        return false;
    command_t command{context, view, {}};
    EMailEditorCmdUtlis::ParseCommand(text.substr(nameEnd), command.values);
    // A typed "%26" arrives as "%2526". The first replacement finds nothing in it and the second
    // gives "%26" back; the other way round it would end as an ampersand.
    for (auto& [key, value] : command.values) { // in this order, the opposite of the pages'
        boost::replace_all(value, "%26", "&");
        boost::replace_all(value, "%25", "%");
    }
    // The account is read after the decoding, since its address may hold escaped characters too.
    command.context = FindAccount(command.Text("account"), context);
    PostToAccount(command.context, [command, run = found->second](CApplicationResource& services) {
        command_t now = command;
        now.services = &services;
        run(now);
    });
    // A star command is posted like the others but reported as not handled, so OnCall neither sets
    // the flag nor answers the page for it.
    return found->second != StarGroup;
}

} // namespace Varnu::UI
