/*
 * Calls the native side as the page of a mail would, with commands like "cmd=..." or with JSON,
 * and checks the answers and the effects. Call() sends a text through the callback object and
 * turns the outcome into a string, with silence and refusal told apart. Effects are seen by
 * replacing entries in tables of actions or services, by a record of what would be opened, or in
 * the store. Those tables and the settings outlive a test, so what is changed in them directly is
 * put back. The last two tests need no account and check an address filter and a sign-up token
 * alone.
 */
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/cipher/AesCbc256Cpp.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/wrapper/ChromeView.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/store/MeetingBeans.h"
#include "Postwerk/calendar/store/MeetingIds.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/page/bridge/JavascriptCallback.h"
#include "Postwerk/email/page/bridge/PageLinks.h"
#include "Postwerk/email/page/bridge/UrlFilterConfigManager.h"
#include "Postwerk/email/page/data/EMailJSDataProvider.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/ui/menu/EMailMenuUtils.h"
#include "Postwerk/notify/AppActions.h"
#include "platform/json11/ParseOrNull.h"
#include "platform/viewkit/Exchange.h"
#include "tests/Postwerk/reading/StoredMail.h"
#include "tests/viewkit/Helpers.h"

#include <boost/algorithm/hex.hpp>
#include <boost/algorithm/string.hpp>
#include <future>

using namespace Varnu;
using json11::Json;
using testing::ElementsAre;
using testing::EndsWith;

namespace {

// Receives one answer. If it is released without having been called, the promise breaks, and the
// future tells the test so.
struct Reply : CBaseMiniComImplT<Reply, IJavascriptCallbackAsync> {
    // A null text becomes "(empty)", so it can't be confused with an answer that is an empty
    // string.
    void Answer(IDllStringA* text) override { answer.set_value(text ? text->GetCString() : "(empty)"); }
    std::promise<std::string> answer;
};

class Bridge : public StoredMailTest {
protected:
    // The answer, "(silent)" for a call that was handled without one, or "(not handled)".
    static std::string Call(const boost::shared_ptr<CEMailContext>& context, const std::string& text) {
        // Lives outside the block below, since it has to outlast the object that gives the answer.
        std::future<std::string> answer;
        bool handled = false;
        {
            // The block drops this reference right after the call. When the callee has let go of
            // its own too, the promise is destroyed and the future becomes ready, so silence is
            // noticed without running into a time limit.
            const CMiniComPointerT<Reply> reply = new Reply;
            answer = reply->answer.get_future();
            CMiniComPointerT<IJavascriptCallback>(new UI::CJavascriptCallbackImpl(context, {}))
                ->OnCall("", text.c_str(), &handled, reply.Get());
        }
        EXPECT_TRUE(
            WaitFor([&] { return answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
        // Lets the work that the call has started come to rest, so that the tests can look at its
        // effects at once.
        StoreAccount::Settle();
        try {
            // Throws future_error if the promise was broken. Then the flag decides between a call
            // that was taken without an answer and one that was refused.
            return answer.get();
        } catch (const std::future_error&) {
            return handled ? "(silent)" : "(not handled)";
        }
    }
    std::string Call(const std::string& text) const { return Call(account.Context(), text); }
};

} // namespace

TEST_F(Bridge, AnswersWhatItKnowsAndLeavesTheRest) {
    // Damaged values of known commands must not throw: an id too long for a number, letters for an
    // id and 1e99 for a group are all taken. Unknown names, capitals in CMD and JSON that breaks
    // off are left to others.
    const std::pair<const char*, const char*> calls[] = {
        {"cmd=printPage", "(empty)"},
        {"cmd=emailreply&id=99999999999999999999", "(empty)"},
        {"cmd=movetotrash&emailid=x&folderid=", "(empty)"},
        {"cmd=groupAddStar&groupId=x", "(not handled)"},
        {"cmd=", "(not handled)"},
        {"CMD=printPage", "(not handled)"},
        {R"({"event": "page_init"})", "(silent)"},
        {R"({"uri": "/3p/taskboard", "type": "markAsRead"})", "(not handled)"},
        {R"({"uri": "/zorvan/resource/clipboard", "type": "putImage", "base64": "!!!!"})", "(not handled)"},
        {R"({"type": "other"})", "(not handled)"},
        {R"({"type": "groupInfo", "groupId": )", "(not handled)"},
        {R"({"type": "groupInfo", "groupId": 1e99})", "(silent)"},
        {R"({"type": "nextPageId", "sessionId": "unknown"})", "(silent)"},
        {R"({"type": "eventInfo", "eventId": "unknown"})", "{}"},
        {R"({"type": "emailsDetail", "requestId": "7"})",
         R"({"emails": [], "requestId": "7", "sessionId": "", "type": "emailsDetail"})"},
        {R"({"type": "markAsRead", "emailIds": [5], "sessionId": "s"})",
         R"({"requestId": "", "sessionId": "s", "sucess": true, "type": "markAsRead"})"},
    };
    for (const auto& [call, answer] : calls) {
        EXPECT_EQ(Call(call), answer) << call;
        // The answer isn't compared here; the call has to return without touching an account.
        Call(nullptr, call); // without an account nothing happens
    }
}

TEST_F(Bridge, SendsMailsWithTheirIdsOnlyWhenAsked) {
    const int mailId = Add("Hello");
    const auto view = boost::make_shared<UI::CChromeView>();
    // Two sessions for the same group, so that neither request depends on what the other has
    // already fetched.
    for (const char* session : {"bare", "full"})
        account.Context()->AppRes()->EMailJSDataProvider()->SetEmailGroupRenderSession(session, view,
                                                                                       GroupOf(mailId));
    // Compares the whole text, which also proves that there is no "emails" key.
    EXPECT_EQ(
        Call(R"({"type": "nextPageIdForGroup", "sessionId": "bare"})"),
        R"({"emailIds": [)" + std::to_string(mailId) +
            R"(], "hasMore": false, "requestId": "", "sessionId": "bare", "type": "nextPageIdForGroup"})");
    const Json full = json11::ParseOrNull(
        Call(R"({"type": "nextPageIdForGroup", "sessionId": "full", "withEmails": true})"));
    // The two values are joined into one text: for the id 5 it is "[5]false".
    EXPECT_EQ(full["emailIds"].dump() + full["hasMore"].dump(), "[" + std::to_string(mailId) + "]false");
    EXPECT_EQ(full["emails"][0]["content"].string_value(), "Hello");
}

TEST_F(Bridge, PassesTheValuesOfACommandOn) {
    std::vector<std::string> done;
    // Makes an action that fits different signatures: it ignores the first argument and writes the
    // others one after another behind the name, without spaces.
    const auto note = [&](const char* name) {
        return [&done, name](const auto&, const auto&... values) {
            std::ostringstream line;
            ((line << name) << ... << values);
            done.push_back(line.str());
        };
    };
    actions.popupForEMail = note("menu ");
    actions.popupSingleChat = note("chat ");
    actions.showConflicts = note("conflicts ");
    actions.popupForAddress = note("card ");
    // Of two ids the last counts, and empty or valueless pieces are skipped, so the menu gets 9
    // and then a 0 for its other value. A number is read up to the first letter. Just the first =
    // divides name from value, and percent signs are decoded once: %2526 gives %26, not &.
    const std::pair<const char*, const char*> commands[] = {
        {"popup&id=7&&nothing&id=9", "menu 90"},
        {"openChat&addressId= 12abc", "chat 12"},
        {"showConflict&meetingId=a=%26", "conflicts a=&"},
        {"showConflict&meetingId=a%2526", "conflicts a%26"},
        {"address&nick=Lab&email=r%26d@example.org", "card Labr&d@example.org"},
    };
    for (const auto& [command, effect] : commands) {
        Call(std::string("cmd=") + command);
        // Empties the record for the next round and asks for exactly one effect.
        EXPECT_THAT(std::exchange(done, {}), ElementsAre(effect));
    }
}

TEST_F(Bridge, PassesTheCommandsOfACardToTheCalendar) {
    // Notes the call and its values instead of changing a calendar.
    struct Calendar : PluginNS::CMeetingManager {
        using CMeetingManager::CMeetingManager;
        void ReplyMeeting(const std::string& id, PluginNS::ical_response_type_t answer) override {
            done = "reply " + id + std::to_string(answer);
        }
        void UpdateMeeting(const std::string& id) override { done = "update " + id; }
        void CancelMeeting(const std::string& id) override { done = "cancel " + id; }
        void UpdateAppointment(const std::string& id) override { done = "edit " + id; }
        void AskAndDelete(const std::string& id) override { done = "delete " + id; }
        std::string done;
    };
    // A reference into the table from which accounts make their services. The entry has to be
    // replaced before the account below exists.
    auto& create = CAccountServices::Table()[AccountService::MeetingManager].create;
    const auto real = std::exchange(create, &CAccountServices::Construct<Calendar>);
    const StoreAccount other("calendar@example.org");
    // Asked for while the entry is still replaced, so the object is certainly a Calendar. Accounts
    // made later get the real one again.
    const auto calendar = other.Services().MeetingManager<Calendar>();
    create = real;
    // The number after m is the response. The spelling counts: ACCEPTED gives 0 and DECLINED 2,
    // while accepted in small letters gives 1.
    const std::pair<const char*, const char*> commands[] = {
        {"meetingresponse&meetingId=m&result=ACCEPTED", "reply m0"},
        {"meetingresponse&meetingId=m&result=accepted", "reply m1"},
        {"meetingresponse&meetingId=m&result=DECLINED", "reply m2"},
        {"updateMeeting&meetingId=m", "update m"},
        {"cancelMeeting&meetingId=m", "cancel m"},
        {"updateEvent&meetingId=m", "edit m"},
    };
    for (const auto& [command, effect] : commands) {
        Call(other.Context(), std::string("cmd=") + command);
        EXPECT_EQ(calendar->done, effect);
    }

    // From here on the account of the fixture is used, whose calendar is real. One meeting has
    // been cancelled by its organizer, the other is the person's own.
    AddMeeting("cancelled");
    account.Services().EMailSyncToDbLoop()->ASyncUpdateMeetingMethod("cancelled", "CANCEL");
    AddMeeting("own", "PUBLISH");
    const auto listed = [&] { return account.Services().MeetingManager()->GetMeetingList(0, 0).size(); };
    ASSERT_EQ(listed(), 2u);
    Call("cmd=removeMeetingInManager&meetingId=cancelled");
    EXPECT_TRUE(WaitFor([&] { return listed() == 1; }));
    // Has to be set before the call that asks. The cancelled meeting above went without a
    // question.
    AnswerMessageBox(0); // yes
    Call("cmd=cancelEvent&meetingId=own");
    EXPECT_TRUE(WaitFor([&] { return listed() == 0; }));
}

// An assistant's word counts less than the organizer's, and stands in that mail alone. A guest could call
// something else by the meeting's id.
TEST_F(Bridge, TakesOutOfTheCalendarWhatSomebodyElseHasCancelled) {
    AddMeeting("trip");
    const auto calendar = account.Services().MeetingManager();
    const auto trip = calendar->GetMeeting("trip");
    // One day in seconds, then none. The wrong time comes first, since after a real removal
    // nothing could be seen of it.
    for (const int shift : {86400, 0}) {
        PluginNS::EMailNS::CEMailMeetingBean told;
        // The id is made from the meeting's and the sender's, so the message is stored beside the
        // trip and not over it, and the two rounds don't share a record.
        told.meetingid = PluginNS::MeetingIds::BySender("trip", std::to_string(shift) + "@example.org");
        told.organizer = trip->GetOrganizer();
        // The organizer and the subject are alike in both rounds, so the start alone decides
        // whether the message means this trip.
        told.starttime = trip->GetStartTime() + shift;
        told.subject = "Cancelled: " + trip->GetSubject();
        told.meetingmethod = "CANCEL";
        told.flag = PluginNS::EMailNS::meeting_flag_deleted;
        calendar->CreateMeeting(told);
        // The message has to be stored before the command looks for it.
        StoreAccount::Settle();
        Call("cmd=removeMeetingInManager&meetingId=" + told.meetingid);
        StoreAccount::Settle();
        // With a shift of 86400 the trip stays; with 0 it is deleted.
        EXPECT_EQ(calendar->GetMeeting("trip")->IsDeleted(), shift == 0);
    }
}

TEST_F(Bridge, DescribesAMailWithOnlyTheKeysThatItHas) {
    const std::string longText(300'000, 'x'); // is written on another thread
    // Added in this order, so the second is the newer one. It is asked for last and yet comes
    // first in the answer.
    const int older = Add(longText, " "), newer = Add("");
    SetRecipients(newer, {"Ben Example"}, {"cleo@example.org"});
    // One byte more than a kilobyte, which is still written as "1.0 K".
    const std::string key = AddPart(newer, "a.pdf", std::string(1025, 'a'));
    // A picture that belongs to the text, and an invitation after it: neither may be listed among
    // the attachments.
    AddPart(newer, "logo.png", "png", true);
    AddPart(newer, "invite.ics", "ics");
    actions.contactAddresses = [](const auto&) { return std::set<std::string>{"ben@example.org"}; };
    // A mail that is named twice is described once, and the unknown 999 is left out, so four ids
    // give two mails.
    const Json::object request{{"type", "emailsDetail"}, {"emailIds", Json::array{older, older, 999, newer}}};
    const Json mails = json11::ParseOrNull(Call(Json(request).dump()))["emails"];
    ASSERT_EQ(mails.array_items().size(), 2u);

    EXPECT_EQ(
        mails[0]["to"].dump(),
        R"([{"address": "ben@example.org", "bContact": true, "nickName": "Ben Example", "shortName": "Ben"}])");
    EXPECT_EQ(mails[0]["cc"].dump(),
              R"([{"address": "cleo@example.org", "bContact": false, "nickName": "", "shortName": ""}])");
    EXPECT_EQ(mails[0]["attachment"].dump(),
              R"([{"fileId": ")" + key +
                  R"(", "fileName": "a.pdf", "fileSize": 1025, "fileSizeStr": "1.0 K", "fileType": 0}])");
    // The invitation brings the key "calendar" even though its list is empty, and the empty text
    // is there as "".
    EXPECT_EQ(mails[0]["calendar"].dump() + mails[0]["content"].dump(), R"([]"")");
    EXPECT_TRUE(mails[0]["displayPriority"].is_string());
    // Compared inside EXPECT_TRUE, so a failure doesn't print 300,000 letters twice.
    EXPECT_TRUE(mails[1]["content"].string_value() == longText);
    EXPECT_THAT(mails[1]["subject"].string_value(), testing::HasSubstr("ubject"));
    // A key that is absent reads as null.
    for (const char* missing : {"cc", "attachment", "calendar"})
        EXPECT_TRUE(mails[1][missing].is_null()) << missing;
}

TEST_F(Bridge, CopiesStoredAttachmentsUnlessAKeyIsBad) {
    const int mail = Add("text");
    const std::string stored = AddPart(mail, "stored.txt", "bytes"),
                      missing = AddPart(mail, "missing.txt", "");
    auto& clipboard = *Services().GetClipboardService();
    // An empty key between others is skipped, and a part without bytes adds no file, so the first
    // list gives 1. A key without its second half, an empty one at the start or an unknown mail
    // spoils the whole list, even if a good key stands beside it.
    const std::pair<std::string, std::size_t> lists[] = {{stored + ",," + missing, 1},
                                                         {missing, 0},
                                                         {stored + ",7", 0},
                                                         {"," + stored, 0},
                                                         {stored + ",999_1", 0}};
    for (const auto& [keys, count] : lists) {
        // Replaces the files of the round before, which would otherwise be counted again.
        clipboard.SetText(L"before");
        Call("cmd=copyattachment&ids=" + keys);
        CMiniComPointerT<IDllList> list;
        clipboard.GetFiles(list.Receive());
        std::vector<std::wstring> files;
        DllUtils::DllListToWStringList(list.Get(), files);
        EXPECT_EQ(files.size(), count) << keys;
    }
}

TEST_F(Bridge, FollowsLinks) {
    const Opened opened;
    auto& app = CAppActions::Table();
    const auto wired = app.replyToEMail;
    std::vector<std::string> writtenTo;
    app.replyToEMail = [&](const auto&, const auto&, const std::string& to, bool) {
        writtenTo.push_back(to);
    };
    // The setting holds for the whole process and is emptied at the end.
    CSystemSettings::Set("callHost", "call.example");
    // All four count as followed, though with different effects: the first opens a reply, the call
    // page is recognised in spite of its capitals and isn't opened outside, the other page of that
    // host is, and ftp leads nowhere.
    for (const char* url : {"MAILTO:r%26d@example.org?subject=x", "http://CALL.example/call.html?token=zz",
                            "http://call.example/other", "ftp://example.org/"})
        EXPECT_TRUE(UI::PageLinks::Follow(account.Context(), url)) << url;
    // Without an account the link is taken but nobody is written to; the list below would show the
    // address.
    EXPECT_TRUE(UI::PageLinks::Follow(nullptr, "mailto:nobody@example.org"));
    // The program's own scheme is refused, in capitals too.
    EXPECT_FALSE(UI::PageLinks::Follow(account.Context(), "FS://res/blank.html"));
    // The reply is started later than the link is followed, so the lists are compared after it has
    // come.
    EXPECT_TRUE(WaitFor([&] { return !writtenTo.empty(); }));
    // The address is handed on whole and still encoded.
    EXPECT_THAT(writtenTo, ElementsAre("MAILTO:r%26d@example.org?subject=x"));
    EXPECT_THAT(opened.all, ElementsAre("http://call.example/other"));
    app.replyToEMail = wired;
    CSystemSettings::Set("callHost", "");
}

// One may have been pasted there from a mail, which doesn't open it either.
TEST_F(Bridge, OpensFilesOfAnAppointmentUnlessTheyArePrograms) {
    const Opened opened;
    int told = 0;
    const auto showError = std::exchange(CAppActions::Table().showError, [&](const auto&) { ++told; });
    // Writes the file and returns the description that a page would send, with the full path.
    const auto fileOf = [](const std::string& name, const std::string& bytes) {
        const std::string path = std::filesystem::absolute(name);
        FileContentHelper::Save(path, bytes);
        return Json::object{{"fileType", 0}, {"fullPath", path}};
    };
    // Two of the four are programs: an archive by its name and first bytes, and a desktop entry
    // behind a comment of more than 300 characters, which a look at the beginning alone would
    // miss. The other two are texts, one of them without an extension.
    const Json::array files{
        fileOf("Game.jar", "PK\3\4"), fileOf("plan.txt", "the plan"),
        fileOf("Bill", "# KDE Config File\n#" + std::string(300, ' ') + "\n[Desktop Entry]"),
        fileOf("Notes", "% Notes\nsystem('x')")};
    for (const Json& file : files)
        Call(Json(Json::object{{"uri", "/zorvan/file"}, {"type", "openFileByInfo"}, {"fileInfo", file}})
                 .dump());
    // A file is either opened or reported, so the sum tells when all four are done.
    EXPECT_TRUE(WaitFor([&] { return opened.all.size() + told == 4; }));
    // The menu takes another way to the same files, so they are all counted once more, up to 8.
    PluginNS::CEMailMenuUtils::PopupForEventAttachment(account.Context(), files);
    EXPECT_TRUE(PickFromMenu(L"Open"));
    EXPECT_TRUE(WaitFor([&] { return opened.all.size() + told == 8; }));
    // Each text is opened once in either way. Notes gets a name that ends in .txt, so it is opened
    // as text whatever its content resembles.
    EXPECT_THAT(opened.all, testing::UnorderedElementsAre(EndsWith("/plan.txt"), EndsWith("Notes.txt"),
                                                          EndsWith("/plan.txt"), EndsWith("Notes.txt")));
    CAppActions::Table().showError = showError;
}

TEST(AllowedAddresses, MatchAPatternAsAWhole) {
    // One good pattern among four that must do no harm: a broken one, one whose matching can take
    // endless steps on a long row of x, an entry without a pattern, and one that matches
    // everything and yet must let nothing in.
    const CUlrFilterConfigManager list(
        R"({"filters": [{"regex": "https://a\\.example/page"}, {"regex": "("}, {"regex": "(x+x+)+y"}, {}, {"regex": ".*"}]})");
    EXPECT_TRUE(list.IsValid("https://a.example/page"));
    // The first address merely begins with the allowed one. The row of 200 x without a y is the
    // costly case for the third pattern.
    for (const std::string& url :
         {std::string("https://a.example/page2"), std::string("localfile://icon/a"), std::string(200, 'x')})
        EXPECT_FALSE(list.IsValid(url)) << url;
}

TEST(SignUp, HandsOverEveryByteOfItsToken) {
    const std::string key(32, 'k'), start = "http://sign.example/?/account/appregister/?token=";
    // Builds a new address on each call and reads its token back: without the percent signs it is
    // plain hex, so "%4A%0B" becomes two bytes. A byte written with one digit would shift the rest
    // or leave an odd number of digits, which unhex refuses.
    const auto decipher = [&] {
        const std::string address = UI::PageLinks::SignUpAddress("a&b@example.org", "sign.example", key);
        EXPECT_THAT(address, testing::StartsWith(start));
        CAesCbc256Cpp cipher;
        cipher.SetKey(key);
        std::string text;
        cipher.Decrypt(boost::algorithm::unhex(boost::erase_all_copy(address.substr(start.size()), "%")),
                       text);
        return text;
    };
    EXPECT_THAT(decipher(), testing::MatchesRegex(
                                "user_name=a&b@example.org&email=a&b@example.org&password=[0-9A-Za-z]{6}"));
    // The password is the one part of the text that can vary, so two calls for the same person
    // have to draw different ones.
    EXPECT_NE(decipher(), decipher());
    // Without a host there is no address at all, not one that is half filled.
    EXPECT_EQ(UI::PageLinks::SignUpAddress("a@example.org", "", key), "");
}
