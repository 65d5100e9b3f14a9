#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "Postwerk/calendar/model/CalendarDataProvider.h"
#include "Postwerk/calendar/model/MeetingConflicts.h"
#include "Postwerk/calendar/page/EMailCalendarJavascript.h"
#include "Postwerk/calendar/page/EMailMeetingRender.h"
#include "tests/Postwerk/meetings/Diary.h"
#include "tests/support/ProcessorTime.h"

#include <boost/algorithm/string/replace.hpp>

#include <filesystem>

namespace {

using namespace Varnu;
using namespace Varnu::PluginNS;
using json11::Json;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

const std::string kMonday = "DTSTART:20260105T090000Z\nDTEND:20260105T100000Z\n";
const std::string kPeople =
    "ORGANIZER:mailto:ann@example.org\nATTENDEE;PARTSTAT=accepted:mailto:ME@example.org\n";

class MeetingManager : public Diary {
protected:
    static Texts Ids(const show_list_t& items) {
        Texts ids;
        for (const auto& item : items)
            ids.push_back(item.meeting->GetMeetingId());
        return ids;
    }
    Texts January() const {
        return Ids(Meetings().GetDisplayMeetingList(Utc("20260101T000000"), Utc("20260201T000000")));
    }
    Json Card(const std::string& id) const {
        Json::object card;
        CEMailMeetingRender(account.Context(), id).GetJson(card);
        return card;
    }
};

TEST_F(MeetingManager, ItsObjectsAndListsFollowEveryChange) {
    const auto meeting = Put("m", kMonday + "SUMMARY:First");
    EXPECT_THAT(January(), ElementsAre("m"));
    EXPECT_FALSE(meeting->GetRule());
    EXPECT_EQ(meeting->GetOwnMember()->GetResponseType(), ical_response_needs_action);

    EXPECT_EQ(Put("m", kMonday + kPeople + "SUMMARY:Second\nRRULE:FREQ=WEEKLY;COUNT=2"), meeting);
    EXPECT_EQ(meeting->GetSubject(), "Second");
    EXPECT_EQ(meeting->GetOwnMember()->GetResponseType(), ical_response_accepted);
    EXPECT_TRUE(meeting->GetRule());
    EXPECT_THAT(January(), ElementsAre("m", "m"));

    Meetings().DeleteCancelledMeeting("m");
    Meetings().RemoveAppointment("m");
    StoreAccount::Settle();
    EXPECT_THAT(January(), ElementsAre("m", "m"));
    Meetings().DeleteMeeting("m");
    StoreAccount::Settle();
    EXPECT_THAT(January(), IsEmpty());
}

// A stranger's invitation can have thousands of dates, and the calendar looks at the answer for each.
TEST_F(MeetingManager, FindsThePersonsAnswerAmongAThousandGuestsOnce) {
    std::string guests;
    for (int i = 0; i < 1'000; ++i)
        guests += "ATTENDEE:mailto:a" + std::to_string(i) + "@flood.example\n";
    const auto meeting = Put("m", kMonday + guests + kPeople);
    const std::clock_t begin = std::clock();
    for (int i = 0; i < 50'000; ++i)
        ASSERT_TRUE(meeting->GetOwnMember());
    EXPECT_LT(std::clock() - begin, ProcessorTime(1));
}

TEST_F(MeetingManager, ForgetsTheRemindersOfSingleMeetingsAfter30Days) {
    const int alert = Put("single", kMonday)->GetAlertTime();
    Put("series", "DTSTART:20250106T090000Z\nRRULE:FREQ=WEEKLY");
    EXPECT_EQ(Meetings().GetAllAlertList(alert - 1).size(), 1u);
    EXPECT_EQ(Meetings().GetAllAlertList(alert + 2'591'999).size(), 2u);
    EXPECT_THAT(Meetings().GetAllAlertList(alert + 2'592'000), ElementsAre(Meetings().GetMeeting("series")));
}

TEST_F(MeetingManager, HandsOutRemindersByPages) {
    for (int i = 0; i < 31; ++i)
        Put(std::to_string(i), kMonday);
    std::vector<std::pair<bool, std::size_t>> pages;
    for (const int page : {0, 1})
        G::CalendarDataProvider()->AsyncLoadAlert(
            page, Utc("20260106T000000"),
            [&](bool isFull, const meeting_list_t& list) { pages.emplace_back(isFull, list.size()); });
    EXPECT_THAT(pages, ElementsAre(std::pair(true, 30u), std::pair(false, 31u)));
}

TEST_F(MeetingManager, ASeriesConflictsWithWhatOverlapsItsFirst30Days) {
    Put("series", kMonday + "RRULE:FREQ=WEEKLY");
    Put("touches", "DTSTART:20260105T100000Z\nDTEND:20260105T110000Z");
    Put("day35", "DTSTART:20260209T093000Z\nDTEND:20260209T110000Z");
    EXPECT_FALSE(Card("series")["hasConflict"].bool_value());
    EXPECT_THAT(Ids(MeetingConflicts::Find(account.Context(), "day35")), ElementsAre("series"));
    Put("day28", "DTSTART:20260202T093000Z\nDTEND:20260202T110000Z");
    EXPECT_TRUE(Card("series")["hasConflict"].bool_value());
    EXPECT_THAT(Ids(MeetingConflicts::Find(account.Context(), "series")), ElementsAre("day28"));
}

// A stranger may answer an invitation under a guest's name, or nearly so under that of a friend.
TEST_F(MeetingManager, TheCardShowsTheAddressesOfNamesakes) {
    const int sent = account.AddMail({.folderId = account.AddFolder("Sent", 2), .from = "Me@example.org"});
    account.Write([&](auto& store) {
        for (const auto& [address, name] : {std::pair("priya@example.org", "Priya Raman"),
                                            {"priya@example.net", "Priya Raman"},
                                            {"tom@example.org", "Tom Li"},
                                            {"zoe@evil.example", "Bank"},
                                            {"tom@evil.example", "Tom Q. Li"}}) {
            auto person = store.GetOrCreatePureEMailAddress(address);
            person->m_name = name;
            person->m_latestemailId = sent; // they write so themselves
            person.Update();
        }
        EMailNS::CEMailAddressLinkBean toTom;
        toTom.addressid = store.GetOrCreatePureEMailAddress("tom@example.org")->addressid;
        toTom.contentid = sent;
        toTom.linktype = EMailNS::kRecipientLink;
        store.CreateAddressLink(toTom);
    });
    Put("m", kMonday + "ATTENDEE:mailto:priya@example.org\nATTENDEE:mailto:priya@example.net\n"
                       "ATTENDEE:mailto:tom@example.org\nATTENDEE:mailto:tom@evil.example");
    const Json card = Card("m");
    Texts names;
    for (const Json& guest : card["attendee"].array_items())
        names.push_back(guest["nickName"].string_value());
    EXPECT_THAT(names, testing::IsSupersetOf(
                           {"priya@example.org", "priya@example.net", "Tom Li", "tom@evil.example"}));
    // A reminder has no mail beside it.
    Put("call", kMonday + "ORGANIZER:mailto:zoe@evil.example");
    EXPECT_EQ(Card("call")["organizer"]["nickName"].string_value(), "Bank (zoe@evil.example)");
}

TEST_F(MeetingManager, TheCardTellsOfAMeetingByThePersonsClock) {
    TimeHelper::SetNow(Utc("20260801T000000"));
    Put("summer",
        kPeople +
            "DTSTART;TZID=America/New_York:20260706T200000\nDURATION:PT1H\nSUMMARY:<b>\nDESCRIPTION:<i>\\nx");
    const Json card = Card("summer");
    EXPECT_THAT(card["startTime"].string_value(), testing::MatchesRegex("2026-07-07 .+ 02:00"));
    EXPECT_EQ(card["endTime"].string_value(), "03:00");
    EXPECT_EQ(card["day"].string_value(), "7");
    EXPECT_EQ(card["topic"].string_value(), "<b>");
    EXPECT_EQ(card["summary"].string_value(), "&lt;i&gt;<br>x");
    EXPECT_EQ(card["organizer"]["nickName"].string_value(), "ann@example.org");
    EXPECT_EQ(card["attendee"][0]["response"].string_value(), "ACCEPTED");
    EXPECT_TRUE(card["expired"].bool_value());
    EXPECT_TRUE(card["ruleStr"].is_null());

    Put("series", kMonday + "RRULE:FREQ=WEEKLY;UNTIL=20260302T090001Z");
    EXPECT_FALSE(Card("series")["expired"].bool_value());
    EXPECT_THAT(Card("series")["ruleStr"].string_value(),
                testing::ContainsRegex("2026-01-05.*2026-03-02.*10:00.*11:00"));
    EXPECT_THAT(Card("unknown").object_items(), IsEmpty());
}

// They end at a midnight, which is not their last day.
TEST_F(MeetingManager, WholeDaysAreToldByTheirDays) {
    for (const auto& [end, text] :
         {std::pair("20260106", "2026-01-05 周一 - 全天"), {"20260108", "2026-01-05 周一 - 2026-01-07 周三"}})
        EXPECT_EQ(Put("m", std::string("DTSTART;VALUE=DATE:20260105\nDTEND;VALUE=DATE:") + end)
                      ->GetDisplayStr(false),
                  text);
}

// As many programs write a whole day, and people a deadline.
TEST_F(MeetingManager, WhatEndsAsItBeginsIsOnItsDay) {
    const auto day = Put("day", "DTSTART;VALUE=DATE:20260105\nDTEND;VALUE=DATE:20260105");
    Put("deadline", "DTSTART:20260105T000000\nDTEND:20260105T000000");
    const int midnight = Utc("20260104T230000"), next = midnight + 86400;
    EXPECT_EQ(day->GetEndTime(), next);
    EXPECT_THAT(Ids(Meetings().GetDisplayMeetingList(midnight, next)),
                testing::UnorderedElementsAre("day", "deadline"));
    EXPECT_THAT(Meetings().GetDisplayMeetingList(next, next + 86400), IsEmpty());
}

TEST_F(MeetingManager, TellsInASentenceHowASeriesRecurs) {
    const std::pair<std::string, std::string> cases[] = {
        {"DAILY;COUNT=10", "每天，从 2026-01-05 起共 10 次"},
        {"DAILY;BYDAY=MO,TU,WE,TH,FR", "每个工作日，从 2026-01-05 起"},
        {"WEEKLY;UNTIL=20260202", "每周，从 2026-01-05 到 2026-02-02"},
        {"WEEKLY;BYDAY=SU", "每周日，从 2026-01-05 起"},
        {"WEEKLY;BYDAY=TU,TH", "每周二、周四，从 2026-01-05 起"},
        {"WEEKLY;INTERVAL=2;BYDAY=MO,WE;COUNT=1", "每 2 周的周一、周三，仅 2026-01-05"},
        {"MONTHLY;BYDAY=-1FR", "每月的最后一个周五，从 2026-01-05 起"},
        {"MONTHLY;BYMONTHDAY=15,-1", "每月的最后一天、15日，从 2026-01-05 起"},
        {"YEARLY;BYMONTH=3;BYMONTHDAY=3", "每年3月的3日，从 2026-01-05 起"}};
    for (const auto& [rule, text] : cases) {
        Put(rule, kMonday + "RRULE:FREQ=" + rule);
        EXPECT_EQ(Card(rule)["ruleStr"].string_value(), text + "，10:00 - 11:00");
    }
}

TEST_F(MeetingManager, AnAppointmentShowsItsTextAndItsFilesButNoPictures) {
    const int mail = account.AddMail({account.AddFolder("INBOX"), "Tickets"});
    const auto put = [&](const std::string& record) {
        return Put("a", kMonday, {mail, EMailNS::meeting_type_appointment, record});
    };
    EXPECT_FALSE(put("no JSON")->HasAttachmet());
    EXPECT_FALSE(put(R"({"attachment": [{"bAttachment": false}]})")->HasAttachmet());
    EXPECT_TRUE(put(R"({"body": "<p>Go</p>", "attachment": [{"bAttachment": false}, {"bAttachment": true}]})")
                    ->HasAttachmet());
    EXPECT_EQ(Card("a")["content"].string_value(), "<p>Go</p>");
    EXPECT_EQ(Card("a")["attachment"].array_items().size(), 1u);
    EXPECT_EQ(Card("a")["relatedEmail"]["subject"].string_value(), "Tickets");

    Meetings().RemoveAppointment("a");
    StoreAccount::Settle();
    EXPECT_FALSE(Meetings().GetMeeting("a"));
}

TEST_F(MeetingManager, APictureInAnAppointmentComesWithItsText) {
    const std::string path = std::filesystem::absolute("a b.png");
    FileContentHelper::Save(path, "PNG!");
    std::string address = path;
    boost::replace_all(address, " ", "%20");
    const std::string body = "<img src=\"file://" + address + "\"><img src=\"file:///etc/passwd\">";
    Put("a", kMonday,
        {0, EMailNS::meeting_type_appointment,
         Json(Json::object{
                  {"body", body},
                  {"attachment", Json::array{Json::object{{"bAttachment", false}, {"fullPath", path}}}}})
             .dump()});
    EXPECT_EQ(Card("a")["content"].string_value(),
              "<img src=\"data:image/png;base64,UE5HIQ==\"><img src=\"file:///etc/passwd\">");
}

TEST_F(MeetingManager, TheCardTellsAsWordsWhatAProgramHasWrittenForItself) {
    const std::string line = "-::~:~::~:~:~:~::~:~::-",
                      added = "\\n\\n" + line +
                              "\\nJoin here: https://meet.example/a-b\\nOr dial: 123\\n\\nLearn more: "
                              "https://help.example\\n\\nPlease do not edit this section.\\n" +
                              line;
    const std::string join = "Join here: https://meet.example/a-b<br>Or dial: 123";
    for (const auto& [said, told] :
         {std::pair<std::string, std::string>{"<p>Dear all\\,</p><ul><li><b>Fees</b> &amp\\; <a "
                                              "href=\"https://a.example/x\">rooms</a></li></ul>",
                                              "Dear all,<br>Fees &amp; rooms (https://a.example/x)"},
          {"<b>Fees</b>\\n<a href=\"https://a.example/\">https://a.example/</a>",
           "Fees<br>https://a.example/"},
          {"Fees&nbsp\\;here<https://a.example/>", "Fees here&lt;https://a.example/&gt;"},
          {"If 1 <b then <https://a.example>", "If 1 &lt;b then &lt;https://a.example&gt;"},
          {added, join},
          {"Fees" + added, "Fees<br><br>" + join},
          {"<i>Fees</i>" + added, "Fees<br><br>" + join}}) {
        Put("m", kMonday + "DESCRIPTION:" + said);
        EXPECT_EQ(Card("m")["summary"].string_value(), told);
    }
}

// Which would hold up the page that shows it, and the calendar.
TEST_F(MeetingManager, AStrangersInvitationHasNoEndlessLists) {
    std::string lines = kMonday + "RRULE:FREQ=DAILY\nORGANIZER:mailto:ann@example.org";
    for (int i = 0; i < 20'000; ++i)
        lines += "\nATTENDEE:mailto:a" + std::to_string(i) + "@example.org\nEXDATE:20260106T090000Z,2026010" +
                 std::to_string(i % 9 + 1) + "T" + std::to_string(100'000 + i) + "Z";
    const auto meeting = Put("m", lines + "\nATTENDEE;PARTSTAT=ACCEPTED:mailto:me@example.org");
    EXPECT_LT(meeting->GetMembers().size(), 1'100u);
    EXPECT_LT(meeting->GetChangedOccurrences().size(), 5'100u);
    EXPECT_EQ(meeting->GetOwnMember()->GetResponseType(), ical_response_accepted);
    EXPECT_EQ(January().size(), 26u);
}

// Each mail of a conversation may bring one.
TEST_F(MeetingManager, InvitationsOfCrowdsAreShownInTime) {
    const std::string name(200, 'a');
    std::string lines = kMonday;
    for (int i = 0; i < 999; ++i)
        lines += "\nATTENDEE:mailto:" + name + std::to_string(i) + "@example.org";
    Put("m", lines);
    const std::clock_t begin = std::clock();
    for (int i = 0; i < 19; ++i)
        Card("m");
    const Json guests = Card("m")["attendee"];
    EXPECT_LT(std::clock() - begin, ProcessorTime(4));
    EXPECT_EQ(guests.array_items().size(), 1'000u);
    EXPECT_EQ(guests[0]["nickName"].string_value(), name + "0");
}

// Whoever opens the mail or the calendar waits for it.
TEST_F(MeetingManager, CountlessDaysThatOverlapAreShownInTime) {
    constexpr int kDays = 2'000;
    const auto at = [](int seconds) {
        return to_iso_string(boost::posix_time::from_time_t(Utc("20260105T090000") + seconds)) + "Z";
    };
    for (const std::string id : {"one", "other"}) {
        std::string lines;
        for (int i = 0; i < kDays; ++i)
            lines += (i ? "\nEND:VEVENT\nBEGIN:VEVENT\nUID:" + id + "\n" : "") +
                     "RECURRENCE-ID:" + at(i * 86'400) + "\nDTSTART:" + at(i * 60) +
                     "\nDTEND:" + at(i * 61 + 1'000'000);
        Put(id, lines);
    }
    const std::clock_t begin = std::clock();
    EXPECT_TRUE(Card("one")["hasConflict"].bool_value());
    EXPECT_EQ(January().size(), 2u * kDays);
    EXPECT_LT(std::clock() - begin, ProcessorTime(2));
}

TEST_F(MeetingManager, ManyMeetingsWithCountlessDatesBesideEachOtherAreShownInTime) {
    constexpr int kMeetings = 100;
    for (int i = 0; i < kMeetings; ++i) {
        std::string dates;
        for (int date = 0; date < 300; ++date) {
            const int start = Utc("20260105T000000") + 60 * (date * kMeetings + i % (kMeetings / 2));
            const std::string text = to_iso_string(boost::posix_time::from_time_t(start)) + "Z";
            dates += date ? "," + text : "DTSTART:" + text + "\nDURATION:PT1M\nRDATE:" + text;
        }
        Put(std::to_string(i), dates);
    }
    const std::clock_t begin = std::clock();
    for (int i = 0; i < 30; ++i)
        EXPECT_TRUE(Card(std::to_string(i))["hasConflict"].bool_value());
    EXPECT_LT(std::clock() - begin, ProcessorTime(2));
}

// Its page would ask for an answer to another one.
TEST_F(MeetingManager, OneWhoseIdIsNoTextIsNotTaken) {
    for (const char* id : {"plan", "plan=00", "plan=FF"})
        account.Services().EMailSyncToDbLoop()->ASyncSaveAppointment(
            "BEGIN:VCALENDAR\nMETHOD:REQUEST\nBEGIN:VEVENT\nUID;ENCODING=QUOTED-PRINTABLE:" +
                std::string(id) + "\n" + kMonday + "END:VEVENT\nEND:VCALENDAR",
            {});
    StoreAccount::Settle();
    EXPECT_THAT(January(), ElementsAre("plan"));
}

TEST_F(MeetingManager, NothingOfAnInvitationIsPrintedAsMarkup) {
    Put("\"><script>", kMonday + "SUMMARY:<script>1\nLOCATION:<script>2\nDESCRIPTION:<script>3\nORGANIZER:"
                                 "mailto:r&d4@example.org\nATTENDEE:mailto:r&d5@example.org");
    const std::string html = CEMailMeetingRender(account.Context(), 7, "\"><script>").GetHtml();
    EXPECT_THAT(html, Not(HasSubstr("<script")));
    for (const char* text :
         {"&lt;script&gt;1", "&lt;script&gt;2", "&lt;script&gt;3", "r&amp;d4@", "r&amp;d5@"})
        EXPECT_THAT(html, HasSubstr(text));
    EXPECT_EQ(CEMailMeetingRender(account.Context(), "unknown").GetHtml(), "Error Meeting");
}

TEST_F(MeetingManager, AMeetingOnPaperIsReadOnAnyDay) {
    TimeHelper::SetNow(Utc("20260105T080000"));
    Put("m", kMonday + kPeople);
    EXPECT_THAT(CEMailMeetingRender(account.Context(), "m").GetHtml(),
                AllOf(HasSubstr("2026-01-05 周一 "), HasSubstr(">已接受<")));
    TimeHelper::SetNow(0);
}

TEST_F(MeetingManager, APageCanAgreeUntilTheMeetingIsReadAgain) {
    const auto meeting = Put("m", kMonday);
    CEMailCalendarJavascript commands(account.Context());
    EXPECT_ANY_THROW(commands.CallInWeb(L"meeting.agree", {L"x", L"m"}));
    commands.CallInWeb(L"meeting.agree", {L"1", L"m"});
    EXPECT_EQ(Card("m")["method"].string_value(), "AGREE");
    meeting->Reload();
    EXPECT_EQ(meeting->GetMeetingMethod(), "REQUEST");
}

} // namespace
