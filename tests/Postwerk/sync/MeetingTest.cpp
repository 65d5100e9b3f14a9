/*
 * Feeds calendar mails to the store's writer and compares calendar.db, and what the MeetingManager
 * shows, with what should stand in the calendar. A mail's number gives its place in time, while
 * the order of the calls is the order of reading; many tests change the latter alone and expect
 * the same result. Reading goes through Query or after Settle, because the writer works on its own
 * thread. In the rows, flag 0 means that a meeting is on, 1 that it is off, 2 that its reminder
 * was shown, 3 that it lies in junk and 4 in the trash.
 */
#include "Postwerk/calendar/model/EMailMeetingResponseInfo.h"
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/page/EMailMeetingRender.h"
#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "Postwerk/calendar/store/RuleDays.h"
#include "Postwerk/calendar/sync/MeetingWord.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/protocol/EMailRecords.h"
#include "Postwerk/email/sync/intake/EMailDllHandler.h"
#include "platform/mailwire/record/DllJsonData.h"
#include "tests/Postwerk/sync/WriterFixture.h"

#include <boost/algorithm/string/replace.hpp>
#include <numeric>

namespace {

using namespace Varnu::PluginNS;
using namespace Varnu::PluginNS::EMailNS;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr int kStart = 867787200; // 1 July 1997, 20:00 UTC
// One hour from kStart on. Tests that move a meeting write another DTSTART, sometimes after this
// one in the same event, and then the last one counts.
const std::string kTimes = "DTSTART:19970701T200000Z\nDTEND:19970701T210000Z\n";
const std::string kMe = "ATTENDEE;RSVP=TRUE;PARTSTAT=NEEDS-ACTION:mailto:ME@example.org\n";
const std::string kCarl = "ATTENDEE;ROLE=NON-PARTICIPANT:mailto:carl@example.org\n";

// The exchanges are those of RFC 5546, sections 4.1, 4.2 and 4.4.
class Meetings : public WriterFixture {
protected:
    // Lines are written with "\n" here and turned into CRLF in one go at the end, so what is
    // passed in must not have CRLF already. The organizer's line comes before the given lines; a
    // test that wants another organizer or none replaces it in the result, where it ends in
    // "\r\n". The function also writes the closing END:VEVENT, so lines that hold several events
    // leave the last one open.
    static std::string Calendar(const std::string& method, const std::string& lines,
                                const std::string& uid = "m", const std::string& zone = {}) {
        return boost::replace_all_copy(
            "BEGIN:VCALENDAR\nVERSION:2.0\nMETHOD:" + method + "\n" + zone + "BEGIN:VEVENT\nUID:" + uid +
                "\nORGANIZER:mailto:Ann@example.org\n" + lines + "END:VEVENT\nEND:VCALENDAR\n",
            "\n", "\r\n");
    }

    // In a mail; the higher number is the later one.
    void Receive(unsigned number, const std::string& ics, const std::string& from = "ann@example.org",
                 int folderId = 0) {
        // Folder 0 stands for the inbox, since a default argument can't name a member of the
        // object.
        Store(folderId ? folderId : m_inbox, {{.uid = number,
                                               .header = {{"from", Address(from)}},
                                               .record = {{"body", Part("1", "text/calendar", {}, ics)}}}});
    }

    // As anybody sends any file.
    void SendFile(unsigned number, const std::string& subject, const std::string& ics,
                  const std::string& from = "ann@example.org", int folderId = 0) {
        // The file name in the content disposition is the whole difference from Receive: it makes
        // the calendar an attached file, which its sender may merely have passed on. The subject
        // is given too, because "Fwd:" and the like decide how such a file is taken.
        const Json::object file{{"content-disposition", Json::object{{"filename", "classes.ics"}}}};
        Store(folderId ? folderId : m_inbox, {{.uid = number,
                                               .subject = subject,
                                               .header = {{"from", Address(from)}},
                                               .record = {{"body", Part("1", "text/calendar", file, ics)}}}});
    }

    // The writer has to finish first, or the rows would be those of some moment in between. It
    // also takes statements that change the database, such as "alter table".
    Rows Query(const std::string& sql) const {
        Settle();
        return Tables(m_account.Folder(), "calendar.db")(sql);
    }
    // What another sender says of a meeting stands in that sender's mails alone, and who is taken off its
    // list nowhere.
    const std::string m_isNotApart =
        " where instr(meetingid, char(31) || 'by ') = 0 and instr(meetingid, char(31) || ' off') = 0";
    // Proposals are left out, as each stands in a row of its own with flag 1. No order is asked
    // for, so where a test has several meetings it expects them in the order in which their rows
    // were made.
    Rows Meeting() const {
        return Query("select meetingmethod, subject, flag from emailMeetingBean_t" + m_isNotApart +
                     " and meetingmethod != 'COUNTER'");
    }
    Rows Rule() const { return Query("select freq, BYDAY from emailMeetingRuleBean_t"); }
    // An answer is empty where the account or a guest has none that counts. The order by address
    // lets a test list the guests without regard to the order of reading.
    Rows Attendees() const {
        return Query("select email, response, required from emailMeetingResponseBean_t" + m_isNotApart +
                     " order by 1");
    }
};

TEST_F(Meetings, APublishedEventBecomesARowWithAnUnlistedAnswerOfTheAccount) {
    Receive(1, Calendar("PUBLISH",
                        "DTSTART:19970701T200000Z\nSUMMARY:Match\nLOCATION:Park\nDESCRIPTION:a\\nb\n"));
    // Without DTEND the length is 0, and without an alarm the reminder comes 900 seconds before
    // the start. The creation time is that of the mail, 1700000000 plus its number 1. The two
    // characters "\n" in DESCRIPTION have become a line break.
    EXPECT_THAT(Query("select meetingid, address, summary, organizer, starttime, endtime - starttime, "
                      "starttime - alerttime, createtime, emailrecordid from emailMeetingBean_t"),
                ElementsAre("m|Park|a\nb|ann@example.org|867787200|0|900|1700000001|1"));
    // PUBLISH names no guests, yet the account gets a row, without an answer and with 2 for "not
    // on the list". A later answer of the person has something to go into.
    EXPECT_THAT(Attendees(), ElementsAre("me@example.org||2"));
    // The mail's part keeps the meeting's id, which is how a card finds the meeting of its mail.
    EXPECT_THAT(Sql("select meetingid from emailAttachmentPartBean_t"), ElementsAre("m"));
    EXPECT_THAT(Query("pragma user_version"), ElementsAre("21760"));
}

TEST_F(Meetings, FollowsRequestReplyUpdateAndCancellation) {
    Receive(10, Calendar("REQUEST", kTimes + "SUMMARY:First\nRRULE:FREQ=WEEKLY;BYDAY=TU\n" + kMe + kCarl));
    EXPECT_THAT(Rule(), ElementsAre("WEEKLY|TU"));
    // Carl's yes in mail 20 is newer than his no in mail 15, which is read after it and must not
    // count. The same goes for the request in mail 5, older than mail 10. The counter proposal in
    // mail 21 is the newest of all but leaves subject and time alone.
    Receive(20, Calendar("REPLY", "ATTENDEE;PARTSTAT=ACCEPTED:mailto:carl@example.org\n"),
            "carl@example.org");
    Receive(15, Calendar("REPLY", "ATTENDEE;PARTSTAT=DECLINED:mailto:carl@example.org\n"),
            "carl@example.org");
    Receive(5, Calendar("REQUEST", kTimes + "SUMMARY:Older\n" + kMe));
    Receive(21, Calendar("COUNTER", kTimes + "SUMMARY:Proposal\n"));
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|First|0"));
    EXPECT_THAT(Attendees(), ElementsAre("carl@example.org|ACCEPTED|1", "me@example.org|NEEDS-ACTION|0"));

    // An update is the whole word on the meeting, not an addition. It has no RRULE, so the rule's
    // row goes, and it doesn't list Carl, so he and his answer go. Its own alarm of 30 minutes
    // replaces the usual 900 seconds by 1800.
    Receive(30, Calendar("REQUEST", kTimes + "SUMMARY:Second\n" + kMe +
                                        "BEGIN:VALARM\nACTION:display\nTRIGGER:-PT30M\nEND:VALARM\n"));
    EXPECT_THAT(Query("select subject, starttime - alerttime from emailMeetingBean_t where flag = 0"),
                ElementsAre("Second|1800"));
    EXPECT_THAT(Rule(), IsEmpty());
    // Both are older than mail 30, though read after it. If either counted, Carl would be back on
    // the list.
    Receive(25, Calendar("REQUEST", kTimes + "SUMMARY:Fetched late\n" + kMe + kCarl));
    Receive(26, Calendar("REPLY", "ATTENDEE;PARTSTAT=ACCEPTED:mailto:carl@example.org\n"),
            "carl@example.org");
    EXPECT_THAT(Attendees(), ElementsAre("me@example.org|NEEDS-ACTION|0"));

    // The cancellation names no subject, so "Second" stays and just method and flag change. Mail
    // 40 is older than it and must not bring the meeting back.
    Receive(50, Calendar("CANCEL", "STATUS:CANCELLED\n"));
    Receive(40, Calendar("REQUEST", kTimes + "SUMMARY:Fetched late\n" + kMe));
    EXPECT_THAT(Meeting(), ElementsAre("CANCEL|Second|1"));
}

// A ticket's calendar may name no method, and a published event is cancelled by its status.
TEST_F(Meetings, WhatIsNoInvitationFollowsItsSenderToo) {
    // The number runs on through both rounds, so each mail is newer than the one before. A round
    // has two meetings, whose ids end in 1 and 2: the first gets a new subject, the second is
    // cancelled by STATUS with the method unchanged. That makes four rows, two of them with flag
    // 1.
    for (unsigned number = 1; const std::string method : {"", "PUBLISH"}) {
        Receive(number++, Calendar(method, kTimes + "SUMMARY:Flight\n", method + "1"));
        Receive(number++, Calendar(method, kTimes + "SUMMARY:Later flight\n", method + "1"));
        Receive(number++, Calendar(method, kTimes + "SUMMARY:Match\n", method + "2"));
        Receive(number++, Calendar(method, kTimes + "SUMMARY:Match\nSTATUS:CANCELLED\n", method + "2"));
    }
    EXPECT_THAT(Query("select subject, flag from emailMeetingBean_t order by 1"),
                ElementsAre("Later flight|0", "Later flight|0", "Match|1", "Match|1"));
}

// As when the organizer takes the meeting out of the trash again.
TEST_F(Meetings, WhatIsCancelledAndThenHeldAfterAllIsOnAlsoForWhoReadsAList) {
    // The list is invited and not the account, so nothing in the calendar names the person. An
    // update must be taken all the same.
    const std::string list = "ATTENDEE:mailto:list@example.org\n";
    Receive(1, Calendar("REQUEST", kTimes + list));
    Receive(3, Calendar("CANCEL", kTimes + list));
    // Mail 2 is older than the cancellation in mail 3 and changes nothing; mail 4 is newer and
    // turns the meeting on again. It has no SUMMARY, hence the empty subject.
    Receive(2, Calendar("REQUEST", kTimes + list));
    EXPECT_THAT(Meeting(), ElementsAre("CANCEL||1"));
    Receive(4, Calendar("REQUEST", kTimes + list));
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
    // What the person has deleted is not the same as what the organizer has cancelled. The update
    // in mail 5 still brings its subject into the row, but the flag stays 1.
    Writer().ASyncUpdateMeetingFlag("m", meeting_flag_deleted);
    Receive(5, Calendar("REQUEST", kTimes + "SUMMARY:Update\n" + list));
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Update|1"));
}

// Many servers hold back the first mail of somebody new.
TEST_F(Meetings, AMailThatWasHeldBackUndoesNoLaterWord) {
    const auto invitation = [](const std::string& sequence, const std::string& subject) {
        return Calendar("REQUEST", kTimes + sequence + "SUMMARY:" + subject + "\n" + kMe);
    };
    // Mail 3 is the later one by its date but has SEQUENCE 0 against 1, so it is an old word that
    // arrived late. It changes neither the subject nor the answer that was given to the moved
    // meeting.
    Receive(2, invitation("SEQUENCE:1\n", "Moved"));
    Writer().ASyncUpdateMeetingResponse("m", "me@example.org", ical_response_tentative);
    Receive(3, invitation("SEQUENCE:0\n", "First"));
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Moved|0"));
    EXPECT_THAT(Attendees(), ElementsAre("me@example.org|TENTATIVE|0"));
    // The cancellation has the number 2, so the invitation with 1 can't undo it although it comes
    // after.
    Receive(4, Calendar("CANCEL", "SEQUENCE:2\n"));
    Receive(5, invitation("SEQUENCE:1\n", "Moved"));
    EXPECT_THAT(Meeting(), ElementsAre("CANCEL|Moved|1"));
    // Without a SEQUENCE there is nothing to compare, and the date alone decides: mail 6 is newer
    // than the cancellation in mail 4 and turns the meeting on. Otherwise a program that doesn't
    // count could never invite again.
    Receive(6, invitation("", "By a program that doesn't count"));
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|By a program that doesn't count|0"));
}

// A new device reads the newest mail first.
TEST_F(Meetings, WhatOvertookTheMailThatWasHeldBackCountsOnANewDeviceToo) {
    const std::string invitation = kTimes + kMe + "SUMMARY:";
    // The mails are read from 4 down to 1, so each is older than the one before it, while the
    // SEQUENCE goes 0, 1, 2, 1. The number goes before the date: "Moved" replaces the newer
    // "First", the cancellation replaces both, and the last invitation with 1 is below the 2 that
    // already stands.
    Receive(4, Calendar("REQUEST", invitation + "First\nSEQUENCE:0\n"));
    Receive(3, Calendar("REQUEST", invitation + "Moved\nSEQUENCE:1\n"));
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Moved|0"));
    Receive(2, Calendar("CANCEL", "SEQUENCE:2\n"));
    EXPECT_THAT(Meeting(), ElementsAre("CANCEL|Moved|1"));
    Receive(1, Calendar("REQUEST", invitation + "Moved\nSEQUENCE:1\n"));
    EXPECT_THAT(Meeting(), ElementsAre("CANCEL|Moved|1"));
}

// In meeting "a" the series is read first, then a moved date of it, then the cancellation of that
// date. In "b" the cancellation comes before the series. A CANCEL with a RECURRENCE-ID must take
// off that date alone, so both rows keep flag 0 and their rule.
TEST_F(Meetings, OneCancelledOccurrenceLeavesTheSeriesWhicheverComesFirst) {
    const std::string series = kTimes + "SUMMARY:Series\nRRULE:FREQ=MONTHLY;BYMONTHDAY=1\n" + kMe;
    const std::string occurrence = "RECURRENCE-ID:19970801T200000Z\n" + kMe;
    Receive(1, Calendar("REQUEST", series, "a"));
    Receive(2, Calendar("REQUEST", "DTSTART:19970803T200000Z\n" + occurrence, "a"));
    Receive(3, Calendar("CANCEL", occurrence, "a"));
    Receive(5, Calendar("CANCEL", occurrence, "b"));
    Receive(4, Calendar("REQUEST", series, "b"));
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Series|0", "REQUEST|Series|0"));
    // The query shows BYDAY, which this rule doesn't use; BYMONTHDAY lies in a column of its own.
    EXPECT_THAT(Rule(), ElementsAre("MONTHLY|", "MONTHLY|"));
}

// As some organizers' programs do, in a zone whose clock has changed since the series began.
TEST_F(Meetings, ADateNamedByItsMidnightIsThatOfTheSeriesWhicheverComesFirst) {
    // The last member holds the hours since kStart. 10:00 in Berlin on 6 October is 08:00 UTC,
    // 2316 hours on. The clock goes back on 26 October, so the step from 2652 to 2821 is 169 hours
    // instead of 168. The date of 3 November would be 2989: it is gone when cancelled and at 2995
    // when moved to 16:00. The case of 1998 crosses the change in spring.
    const struct {
        std::string first, date, now, hours;
    } cases[] = {{"19971006", "19971103", "", "2316 2484 2652 2821 3157 "},
                 {"19971006", "19971103", "19971103T160000", "2316 2484 2652 2821 2995 3157 "},
                 {"19971006", "19971103", "19971104T160000", "2316 2484 2652 2821 3019 3157 "},
                 {"19980302", "19980330", "19980401T160000", "5845 6013 6181 6349 6570 6684 "}};
    unsigned number = 1;
    for (const auto& [first, date, now, hours] : cases)
        for (const bool isSeriesFirst : {true, false}) {
            const std::string zone = ";TZID=Europe/Berlin:", id = std::to_string(number);
            const std::string series = Calendar(
                "REQUEST", "DTSTART" + zone + first + "T100000\nRRULE:FREQ=WEEKLY;COUNT=6\n" + kMe, id);
            // The RECURRENCE-ID has the hour 00 while the series is at 10, so it fits no start
            // exactly and has to be matched by its day in the zone. An empty "now" makes it a
            // cancellation that still carries the old time.
            const std::string change = Calendar(now.empty() ? "CANCEL" : "REQUEST",
                                                "RECURRENCE-ID" + zone + date + "T000000\nDTSTART" + zone +
                                                    (now.empty() ? date + "T100000" : now) + "\n" + kMe,
                                                id);
            // The series has the lower number and the change the higher one in both rounds; what
            // differs is which of them is read first.
            Receive(number + !isSeriesFirst, isSeriesFirst ? series : change);
            Receive(number + isSeriesFirst, isSeriesFirst ? change : series);
            number += 2;
            Settle();
            std::string shown;
            for (const auto& item : m_account.Services().MeetingManager()->GetDisplayMeetingList(0, INT_MAX))
                if (item.meeting->GetMeetingId() == id)
                    shown += std::to_string((item.start - kStart) / 3600) + " ";
            // Compared as text, so a date too many, one missing and one in the wrong place all
            // fail, with the hours to be seen in the message.
            EXPECT_EQ(shown, hours) << isSeriesFirst;
        }
}

// The midnight may be its very start, or stand for its day.
TEST_F(Meetings, ADateThatIsNamedByItsMidnightBesideItsSeriesIsMoved) {
    for (unsigned number = 1; const std::string hour : {"00", "10"}) {
        const std::string zone = ";TZID=Europe/Berlin:", id = "at" + hour;
        // The lines close the first event themselves and open a second one, the changed date,
        // which Calendar then closes. Series and change thus come in one mail. For the hour 00 the
        // RECURRENCE-ID is the exact start, for 10 it merely names the day, and both must move the
        // second date.
        Receive(number++,
                Calendar("REQUEST",
                         "DTSTART" + zone + "19971006T" + hour + "0000\nRRULE:FREQ=WEEKLY;COUNT=3\n" + kMe +
                             "END:VEVENT\nBEGIN:VEVENT\nUID:" + id + "\nRECURRENCE-ID" + zone +
                             "19971013T000000\nDTSTART" + zone + "19971013T110000\n",
                         id));
        Settle();
        const auto starts = m_account.Services().MeetingManager()->GetMeeting(id)->GetStartTimes(0, INT_MAX);
        // Measured from its place in the series, the new time of 11:00 is 11 hours later if the
        // series starts at midnight and 1 hour later if it starts at 10:00. The 6th, 13th and 20th
        // of October lie before the clock changes, so a week is exactly 7 * 86400 seconds.
        const int first = *starts.begin(), toEleven = (11 - std::stoi(hour)) * 3600, week = 7 * 86400;
        EXPECT_THAT(starts, ElementsAre(first, first + week + toEleven, first + 2 * week));
    }
}

TEST_F(Meetings, ADateOfWholeDaysIsNamedByThatDayAlsoInWinter) {
    const std::string zone = getenv("TZ") ? getenv("TZ") : "";
    Settle(); // no other thread may look at the clock now
    // Whole days have no zone in the calendar and begin at the local midnight. In Berlin, midnight
    // of 3 November is one hour from UTC and that of 6 October two, so counting weeks in seconds
    // from the first date would miss the day that is cancelled.
    setenv("TZ", "Europe/Berlin", 1);
    tzset();
    Receive(1, Calendar("REQUEST", "DTSTART;VALUE=DATE:19971006\nRRULE:FREQ=WEEKLY;COUNT=6\n" + kMe));
    Receive(2, Calendar("CANCEL", "RECURRENCE-ID;VALUE=DATE:19971103\n" + kMe));
    Settle();
    // Six dates less the cancelled one. It must be worked out before the old zone is put back, as
    // the days depend on it.
    EXPECT_EQ(m_account.Services().MeetingManager()->GetDisplayMeetingList(0, INT_MAX).size(), 5u);
    zone.empty() ? unsetenv("TZ") : setenv("TZ", zone.c_str(), 1);
    tzset();
}

TEST_F(Meetings, ADateOfWholeDaysThatIsGivenATimeStandsOnItsDay) {
    // The 8th of July is given the time of 14:00 on the 9th. The series has whole days, so the
    // moved date stands on the 9th as a whole day too.
    Receive(1, Calendar("REQUEST", "DTSTART;VALUE=DATE:19970701\nRRULE:FREQ=WEEKLY;COUNT=2\n" + kMe));
    Receive(2, Calendar("REQUEST", "RECURRENCE-ID;VALUE=DATE:19970708\nDTSTART:19970709T140000Z\n"
                                   "DTEND:19970709T150000Z\n" +
                                       kMe));
    Settle();
    const auto meeting = m_account.Services().MeetingManager()->GetMeeting("m");
    // From 1 to 9 July it is 8 days. The end is a full day after the start and not the 15:00 of
    // the mail.
    const int first = meeting->GetStartTime(), moved = first + 8 * 86400;
    EXPECT_THAT(meeting->GetStartTimes(0, INT_MAX), ElementsAre(first, moved));
    EXPECT_EQ(meeting->GetEndOf(moved), moved + 86400);
}

// As a school sends those of its year: the calendar has only the first.
TEST_F(Meetings, TheCardTellsHowManyDatesOfAFileAreNotInTheCalendar) {
    // The piece ends in "UID:", so that what follows begins with the id of the event it opens.
    const std::string next = "END:VEVENT\nBEGIN:VEVENT\nDTSTART:19970801T200000Z\nUID:";
    // Four events: the series "m", "sports", "party" and a changed date of "m", which has a
    // RECURRENCE-ID and belongs to the first. That leaves two others that the card has to tell of.
    Receive(1, Calendar("PUBLISH", kTimes + "RRULE:FREQ=WEEKLY\n" + next + "sports\n" + next + "party\n" +
                                       next + "m\nRECURRENCE-ID:19970729T200000Z\n"));
    Settle();
    json11::Json::object card;
    CEMailMeetingRender(m_account.Context(), 1, "m").GetJson(card);
    EXPECT_EQ(card["others"].int_value(), 2);
}

TEST_F(Meetings, OnlyThePersonDeclinesForThePerson) {
    const auto answer = [](const std::string& status) {
        return Calendar("REPLY", "ATTENDEE;PARTSTAT=" + status + ":mailto:me@example.org\n");
    };
    Receive(1, Calendar("REQUEST", kTimes + kMe));
    // A stranger sends the no of "me", once as an answer and once within a proposal. Neither may
    // take the meeting off or change the answer.
    Receive(2, answer("DECLINED"), "stranger@example.org");
    Receive(5, Calendar("COUNTER", kTimes + "ATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n"),
            "stranger@example.org");
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
    EXPECT_THAT(Attendees(), ElementsAre("me@example.org|NEEDS-ACTION|0"));
    // The sender's address alone proves nothing: the same answer in the person's name is refused
    // in the inbox and in an ordinary folder.
    for (const int folder : {m_inbox, m_account.AddFolder("Lists", folder_normal)}) {
        Receive(6, answer("DECLINED"), "me@example.org", folder); // which anybody can write
        EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
    }
    // Mail 3 lies in Sent, so it is the person's own word. It counts although the refused mail 6
    // is newer; a mail that is refused must therefore leave no date behind that later ones are
    // measured by.
    Receive(3, answer("DECLINED"), "me@example.org", m_sent);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||1"));
    Receive(4, answer("ACCEPTED"), "me@example.org", m_sent);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
}

TEST_F(Meetings, OnlyThePersonAcceptsForThePerson) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    // The organizer claims that the person has accepted. The row asks for an answer instead, for a
    // yes would also keep the meeting in the calendar when its mail goes to junk.
    Receive(1, Calendar("REQUEST", kTimes + "ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@example.org\n"));
    EXPECT_THAT(Attendees(), ElementsAre("me@example.org|NEEDS-ACTION|0"));
    // Flag 3 confirms that no yes was noted: with one, the meeting would have stayed on.
    Writer().AsyncMoveLinks({std::stoi(Sql("select recordId from emailFolderLinkBean_t").at(0))}, junk, {});
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||3"));
    // An unknown value that merely contains a known one must not pass as an answer either.
    Receive(2, Calendar("REQUEST", kTimes + "ATTENDEE;PARTSTAT=X-ACCEPTED:mailto:me@example.org\n", "prize"));
    EXPECT_THAT(Attendees(), Each("me@example.org|NEEDS-ACTION|0"));
}

// The card may have room for the end alone, while the answer goes to Kim.
TEST_F(Meetings, NameNobodyByWhatIsNotOneAddress) {
    unsigned number = 1;
    // Each text starts with Kim's address and has something more behind it, which could be read as
    // part of one address or as a second one. It stands both as an attendee and in the organizer's
    // place.
    for (const std::string named :
         {"kim@example.org,organizer@evil.example", "kim@example.org;organizer@evil.example",
          "kim@example.org>organizer@evil.example", "kim@example.org(organizer)"}) {
        const std::string lines = kTimes + kMe + "ATTENDEE:mailto:" + named + "\n";
        Receive(number,
                boost::replace_all_copy(Calendar("REQUEST", lines, std::to_string(number)), "Ann@example.org",
                                        named),
                "organizer@evil.example");
        ++number;
    }
    // No organizer is better than a wrong one: the field stays empty and the odd attendee gets no
    // row, but the meeting itself and the person's own row are kept.
    EXPECT_THAT(Query("select organizer from emailMeetingBean_t"), ElementsAre("", "", "", ""));
    EXPECT_THAT(Attendees(), Each("me@example.org|NEEDS-ACTION|0"));
}

// The mail's card would hold the pane up.
TEST_F(Meetings, NameNobodyByAnAddressWithoutEnd) {
    // The host's text ends the line as well, so each address is a whole attendee. Carl's has 312
    // characters and is kept in full, Dora's has 412 and is left out. The limit lies between them,
    // and passing it costs that guest alone and not the meeting.
    const std::string host = "@example.org\n", carl = std::string(300, 'c'), dora = std::string(400, 'd');
    Receive(1, Calendar("REQUEST",
                        kTimes + kMe + "ATTENDEE:mailto:" + carl + host + "ATTENDEE:mailto:" + dora + host));
    EXPECT_THAT(Attendees(), ElementsAre(carl + "@example.org||0", "me@example.org|NEEDS-ACTION|0"));
}

// Each reminder and each look at the calendar reads them all.
TEST_F(Meetings, KeepNoEndlessTexts) {
    // The last letter takes two bytes, so a cut that counts bytes could split it.
    const std::string text = "DESCRIPTION:" + std::string(100'000, 'a') + "\xc3\xb6\n";
    std::string dates;
    // Days 10 to 27 give 18 changed dates of the series, each with a text of 100,000 letters, 1.8
    // million in all.
    for (int day = 10; day < 28; ++day)
        dates += "END:VEVENT\nBEGIN:VEVENT\nUID:m\nORGANIZER:mailto:Ann@example.org\nRECURRENCE-ID:199707" +
                 std::to_string(day) + "T200000Z\nDTSTART:199707" + std::to_string(day) + "T210000Z\n" +
                 std::to_string(day).insert(0, "SUMMARY:") + "\n" + text;
    Receive(1, Calendar("REQUEST",
                        kTimes + "RRULE:FREQ=DAILY;COUNT=40\n" + kMe + "DESCRIPTION:Bring a pen\n" + dates));
    Receive(2, Calendar("REQUEST", kTimes + kMe + text, "other"));
    // The lower bound of 10,000 matters as much as the upper one: the texts of the dates are
    // shortened and not all dropped. The series' own text stays short in this mail, and a long one
    // stands alone in the meeting "other", where 30,001 characters of it are kept.
    EXPECT_THAT(Query("select length(summary) < 40000 and length(occurrences) < 500000 and "
                      "length(occurrences) > 10000 from emailMeetingBean_t where meetingid = 'm'"),
                ElementsAre("1"));
    EXPECT_THAT(Query("select length(summary) from emailMeetingBean_t where meetingid = 'other'"),
                ElementsAre("30001"));
}

// The window stood still over each of them.
TEST_F(Meetings, KeepNoEndlessValues) {
    const std::string endless(100'000, 'A'), longUid(300, 'u');
    // Method, answer and days of the rule are each 100,000 letters long, but the meeting is an
    // ordinary one and has to be kept. Mail 2 has such an id and leaves no row, since an id that
    // was cut could be that of another meeting. The id of 300 letters in mail 3 is kept whole.
    Receive(1, Calendar("REQUEST" + endless,
                        kTimes + "ATTENDEE;PARTSTAT=" + endless +
                            ":mailto:carl@example.org\nRRULE:FREQ=WEEKLY;BYDAY=" + endless + "\n"));
    Receive(2, Calendar("REQUEST", kTimes, endless));
    Receive(3, Calendar("REQUEST", kTimes, longUid));
    EXPECT_THAT(Query("select meetingid, length(meetingmethod) < 100 from emailMeetingBean_t order by 1"),
                ElementsAre("m|1", longUid + "|1"));
    // An answer of that length is none that is known, so Carl stands on the list without one.
    EXPECT_THAT(Query("select response from emailMeetingResponseBean_t where email like 'carl%'"),
                ElementsAre(""));
    // It stands in the calendar once, as whatever recurs in a way that isn't known.
    EXPECT_THAT(Query("select freq, BYDAY, rawInfo from emailMeetingRuleBean_t"),
                ElementsAre("...||FREQ=..."));
}

// Some organizers repeat the answers. A new device reads the newest mail first, and perhaps folder by folder.
TEST_F(Meetings, AreTheSameOnEachDevice) {
    struct mail_t {
        std::string method, lines;
    };
    // A day in the stories is counted from 1 July, so the series has the days 1 to 4.
    const std::string series = kTimes + "RRULE:FREQ=DAILY;COUNT=4\n",
                      accepted = "ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@example.org\n";
    const auto day = [](const std::string& date) { return "RECURRENCE-ID:" + date + "T200000Z\n" + kMe; };
    const auto declinedDay = [](const std::string& date) {
        return "RECURRENCE-ID:" + date + "T200000Z\nATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n";
    };
    // Each story has the answer and the days that must result, then its mails from the oldest to
    // the newest. In the second one the person has declined the series, and a day cancelled
    // afterwards must not undo that. In the fourth the person declines the 2nd alone: that day
    // goes, and the series still waits for an answer. The seventh declines both of two single
    // days, which declines the meeting as a whole.
    const std::tuple<std::string, std::string, std::vector<mail_t>> stories[] = {
        {"ACCEPTED",
         "1 2 3 4 ",
         {{"REQUEST", series + kMe}, {"REPLY", accepted}, {"REQUEST", series + accepted}}},
        {"DECLINED",
         "",
         {{"REQUEST", series + kMe},
          {"REPLY", "ATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n"},
          {"CANCEL", day("19970702")}}},
        {"ACCEPTED",
         "1 3 ",
         {{"REQUEST", series + kMe},
          {"REPLY", accepted},
          {"CANCEL", day("19970702")},
          {"CANCEL", day("19970704")}}},
        // Another program lets the person decline a single day.
        {"NEEDS-ACTION",
         "1 3 4 ",
         {{"REQUEST", series + kMe},
          {"REPLY", "RECURRENCE-ID:19970702T200000Z\nATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n"}}},
        {"DECLINED",
         "",
         {{"REQUEST", kTimes + "RECURRENCE-ID:19970701T200000Z\n" + kMe},
          {"REPLY", "RECURRENCE-ID:19970701T200000Z\nATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n"}}},
        {"NEEDS-ACTION",
         "1 ",
         {{"REQUEST", kTimes + day("19970701")},
          {"REQUEST", "DTSTART:19970703T200000Z\n" + day("19970703")},
          {"REPLY", declinedDay("19970703")}}},
        {"DECLINED",
         "",
         {{"REQUEST", kTimes + day("19970701")},
          {"REQUEST", "DTSTART:19970703T200000Z\n" + day("19970703")},
          {"REPLY", declinedDay("19970703")},
          {"REPLY", declinedDay("19970701")}}},
        // It was moved to the 4th before.
        {"NEEDS-ACTION",
         "1 ",
         {{"REQUEST", kTimes + day("19970701")},
          {"REQUEST", "DTSTART:19970704T200000Z\n" + day("19970703")},
          {"CANCEL", day("19970703")}}}};
    unsigned last = 0;
    for (const auto& [answer, days, mails] : stories) {
        // The digits are the places of the mails in their story: "4321" reads the newest first,
        // "4312" and "2431" go from folder to folder. Digits beyond the end of a story are
        // skipped, so "4321" reads a story of two mails as 2, 1.
        for (const std::string order : {"1234", "4321", "4312", "2431"}) {
            const std::string id = "m" + std::to_string(last);
            for (const char number : order) {
                if (number > '0' + int(mails.size()))
                    continue;
                const auto& [method, lines] = mails[number - '1'];
                // Answers in these stories are the person's, so they must lie in Sent to count;
                // all else comes from Ann into the inbox.
                const bool isOwn = method == "REPLY";
                Receive(last + number - '0', Calendar(method, lines, id),
                        isOwn ? "me@example.org" : "ann@example.org", isOwn ? m_sent : m_inbox);
            }
            // Each round has a meeting of its own and ten numbers for its mails, so no round's
            // dates or uids touch those of another.
            last += 10;
            EXPECT_THAT(
                Query("select response from emailMeetingResponseBean_t where meetingid = '" + id + "'"),
                ElementsAre(answer))
                << order;
            std::string shown;
            for (const auto& item : m_account.Services().MeetingManager()->GetDisplayMeetingList(0, INT_MAX))
                if (item.meeting->GetMeetingId() == id)
                    shown += std::to_string((item.start - kStart) / 86400 + 1) + " ";
            EXPECT_EQ(shown, days) << order;
        }
    }
}

// Its mail would otherwise offer to answer the whole series.
TEST_F(Meetings, ADayThatIsCancelledAfterThePersonHasDeclinedItIsKnownAsCancelled) {
    const std::string day = "RECURRENCE-ID:19970708T200000Z\n";
    // The person declines the 8th after it was moved to the 9th, and then Ann cancels it. The day
    // has gone from the calendar by the person's answer already, but the cancellation has to be
    // noted as well.
    Receive(1, Calendar("REQUEST", kTimes + "RRULE:FREQ=WEEKLY\n" + kMe));
    Receive(2, Calendar("REQUEST", "DTSTART:19970709T200000Z\n" + day + kMe));
    Receive(3, Calendar("REPLY", day + "ATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n"),
            "me@example.org", m_sent);
    Receive(4, Calendar("CANCEL", day + kMe));
    Settle();
    const auto meeting = m_account.Services().MeetingManager()->GetMeeting("m");
    // The arguments are the mail's id and its date, 1700000000 plus 4. What comes back is the day
    // as the series had it and the new start; 0 for the latter stands for a cancelled day.
    const auto told = meeting->FindOccurrenceToldBy(4, 1'700'000'004);
    ASSERT_TRUE(told);
    EXPECT_EQ(told->second, 0);
}

// Under "Cancelled", its mail would otherwise show the first date, which takes place.
TEST_F(Meetings, ADayThatIsCancelledIsThatOfItsMailAlsoWhenTheSeriesIsCorrectedLater) {
    const std::string series = kTimes + "RRULE:FREQ=WEEKLY\n" + kMe;
    unsigned first = 1;
    for (const std::string exception : {"", "EXDATE:19970708T200000Z\n"})
        for (const bool isNewestFirst : {false, true}) {
            // The first letter of the exception, "E" or none, with "new" or "old" makes four ids,
            // one for each round.
            const std::string id = exception.substr(0, 1) + (isNewestFirst ? "new" : "old");
            const std::string mails[] = {
                Calendar("REQUEST", series, id),
                Calendar("CANCEL", "RECURRENCE-ID:19970708T200000Z\n" + kMe, id),
                Calendar("REQUEST", series + exception + "LOCATION:Room 4\n", id),
            };
            // The numbers 0 to 2 are the mails from old to new: series, cancelled day, corrected
            // series. Newest first reads them as 2, 1, 0.
            for (const unsigned i : {0, 1, 2}) {
                const unsigned number = isNewestFirst ? 2 - i : i;
                Receive(first + number, mails[number]);
            }
            Settle();
            const auto meeting = m_account.Services().MeetingManager()->GetMeeting(id);
            const auto toldBy = [&](unsigned number) {
                // A mail's id counts up in the order of reading, while its date follows its
                // number. Read newest first, mail 0 is the third to be stored and has the id
                // "first" + 2, but the date of "first". Both have to be worked out, or the
                // question would be about another mail.
                const unsigned mail = first + (isNewestFirst ? 2 - number : number);
                return meeting->FindOccurrenceToldBy(int(mail), 1'700'000'000 + int(first + number));
            };
            // The correction replaces the series and in one case leaves out the day itself by
            // EXDATE. The mail that cancelled the day must still be known for it, with 0 for "no
            // new start", while the two mails about the whole series tell of no single day.
            EXPECT_EQ(toldBy(1), std::pair(kStart + 7 * 86400, 0)) << id;
            EXPECT_FALSE(toldBy(0) || toldBy(2)) << id;
            first += 3;
        }
}

// Who is invited to a series that goes on already gets its changed dates along with it.
TEST_F(Meetings, ADayThatIsChangedInTheSecondOfTheInvitationIsThatOfItsOwnMailOnly) {
    // The server's date is set by hand, so that both mails have the same second. The date alone
    // can't tell them apart, and the mail's id has to.
    constexpr int kSecond = 1'700'000'000, kDay = kStart + 7 * 86400;
    const std::string day = "RECURRENCE-ID:19970708T200000Z\n" + kMe;
    unsigned mail = 0;
    for (const bool isMoved : {true, false})
        for (const bool isInvitationFirst : {true, false}) {
            const std::string id = std::to_string(mail);
            const std::string invitation = Calendar("REQUEST", kTimes + "RRULE:FREQ=WEEKLY\n" + kMe, id);
            const std::string change = isMoved ? Calendar("REQUEST", "DTSTART:19970709T200000Z\n" + day, id)
                                               : Calendar("CANCEL", day, id);
            // The counter goes up as the mails are stored, so after the loop the last one read has
            // the id "mail" and the other one less.
            for (const std::string& ics :
                 {isInvitationFirst ? invitation : change, isInvitationFirst ? change : invitation})
                Store(m_inbox,
                      {{.uid = ++mail,
                        .record = {{"serverdate", kSecond}, {"body", Part("1", "text/calendar", {}, ics)}}}});
            Settle();
            const auto meeting = m_account.Services().MeetingManager()->GetMeeting(id);
            const int invited = int(isInvitationFirst ? mail - 1 : mail);
            const int changed = int(isInvitationFirst ? mail : mail - 1);
            // Asked by the invitation's id, nothing may be found, although the change has the same
            // date. Asked by the other id, the day is found, with the 9th as its new start when it
            // was moved and 0 when it was cancelled.
            EXPECT_FALSE(meeting->FindOccurrenceToldBy(invited, kSecond)) << id;
            EXPECT_EQ(meeting->FindOccurrenceToldBy(changed, kSecond),
                      std::pair(kDay, isMoved ? kDay + 86400 : 0))
                << id;
        }
}

// Another device may move the mails to another folder, and they come anew.
TEST_F(Meetings, DaysThatAreChangedInOneSecondAreThoseOfTheirOwnMails) {
    constexpr int kSecond = 1'700'000'000, kWeek = 7 * 86400;
    const auto receive = [&](unsigned uid, int folder, const std::string& ics) {
        // Returns the id of the mail just stored, the highest so far. It has to settle first,
        // because the id is given by the writer.
        Store(folder, {{.uid = uid,
                        .record = {{"serverdate", kSecond}, {"body", Part("1", "text/calendar", {}, ics)}}}});
        Settle();
        return std::stoi(Sql("select max(contentid) from emailContentBean_t").at(0));
    };
    const std::string moved =
                          Calendar("REQUEST", "RECURRENCE-ID:19970708T200000Z\nDTSTART:19970709T200000Z\n"),
                      cancelled = Calendar("CANCEL", "RECURRENCE-ID:19970715T200000Z\n");
    receive(1, m_inbox, Calendar("REQUEST", kTimes + "RRULE:FREQ=WEEKLY\n" + kMe));
    // In the second round the same two mails come into another folder and get new ids. The days
    // must then be found by the new ids, or the cards of the moved mails would no longer tell
    // which day they are about.
    for (const int folder : {m_inbox, m_account.AddFolder("Lists", folder_normal)}) {
        const int ofMoved = receive(2, folder, moved), ofCancelled = receive(3, folder, cancelled);
        const auto meeting = m_account.Services().MeetingManager()->GetMeeting("m");
        // The first change moves the 8th by one day, the second cancels the 15th, two weeks from
        // the start. Either would answer for the other if just the second were compared.
        EXPECT_EQ(meeting->FindOccurrenceToldBy(ofMoved, kSecond),
                  std::pair(kStart + kWeek, kStart + kWeek + 86400));
        EXPECT_EQ(meeting->FindOccurrenceToldBy(ofCancelled, kSecond), std::pair(kStart + 2 * kWeek, 0));
    }
}

TEST_F(Meetings, AreChangedOnlyByTheOrganizerOrWhoSentTheInvitation) {
    const std::string declined = "ATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n";
    // The service invites on behalf of Ann, so two may change the meeting: the service as the
    // sender and Ann as the organizer.
    Receive(1, Calendar("REQUEST", kTimes + "SUMMARY:First\n" + kMe + kCarl), "service@example.org");
    // Carl is on the list and knows the id, but none of the four methods works for him. His mails
    // have the numbers 10 to 13, later than those that follow, so they also must not leave a date
    // behind that would make mails 2 and 3 look old.
    for (unsigned number = 10; const char* method : {"REQUEST", "PUBLISH", "CANCEL", "ADD"})
        Receive(number++, Calendar(method, kTimes + "SUMMARY:Forged\n" + declined), "carl@example.org");
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|First|0"));
    EXPECT_THAT(Attendees(), ElementsAre("carl@example.org||1", "me@example.org|NEEDS-ACTION|0"));

    Receive(2, Calendar("REQUEST", kTimes + "SUMMARY:Second\n" + kMe), "service@example.org");
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Second|0"));
    // The organizer counts though she didn't send the invitation, and in capitals too.
    Receive(3, Calendar("CANCEL", ""), "ANN@example.org");
    EXPECT_THAT(Meeting(), ElementsAre("CANCEL|Second|1"));
}

TEST_F(Meetings, AreChangedByNobodyElseOnceTheInvitationIsGone) {
    // Who sent the invitation must be kept with the meeting. After the mail is deleted it can't be
    // looked up there, and Carl's cancellation would otherwise find nobody to be compared with.
    Receive(1, Calendar("REQUEST", kTimes + "SUMMARY:Plan\n" + kMe + kCarl), "service@example.org");
    Writer().ASyncDeleteEMailContent(1);
    Receive(2, Calendar("CANCEL", ""), "carl@example.org");
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Plan|0"));
    Receive(3, Calendar("CANCEL", ""), "service@example.org");
    EXPECT_THAT(Meeting(), ElementsAre("CANCEL|Plan|1"));
}

TEST_F(Meetings, AreNotThoseOfAGuestWhoseMailIsTheFirstThatIsLeft) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    const std::string plan = kTimes + "SUMMARY:Plan\n" + kMe + kCarl;
    // Ann's own mail is deleted, so for a moment the oldest one left is Carl's copy. If the
    // inviter were sought among the mails that are left, it would be Carl, and his mail 4 would
    // cancel the meeting.
    Receive(1, Calendar("REQUEST", plan, "deleted"));
    Receive(2, Calendar("REQUEST", plan, "deleted"), "carl@example.org");
    Writer().ASyncDeleteEMailContent(1);
    Receive(3, Calendar("REQUEST", plan, "deleted"));
    Receive(4, Calendar("CANCEL", "", "deleted"), "carl@example.org");
    // Here Carl's copy is the first of all and Ann's comes second. Then his is filed as junk,
    // after which he must not be the one whose cancellation counts.
    Receive(5, Calendar("REQUEST", plan, "junk"), "carl@example.org");
    Receive(6, Calendar("REQUEST", plan, "junk"));
    Writer().AsyncMoveLinks({5}, junk, {});
    Receive(7, Calendar("CANCEL", "", "junk"), "carl@example.org");
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Plan|0", "REQUEST|Plan|0"));
}

// A guest's robot can be as quick as that.
TEST_F(Meetings, AreNotThoseOfAGuestWhoRepeatsTheInvitationInTheSameSecond) {
    constexpr unsigned kSameSecond = 100'000;
    // Both invitations have the same text and the same second, so the date can't say which came
    // first. Carl must not become the inviter by that, or his cancellation would end the meeting.
    Receive(1, Calendar("REQUEST", kTimes + "SUMMARY:Plan\n" + kMe));
    Receive(1 + kSameSecond, Calendar("REQUEST", kTimes + "SUMMARY:Plan\n" + kMe), "carl@example.org");
    Receive(2, Calendar("CANCEL", kTimes), "carl@example.org");
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Plan|0"));
}

// The newest mail is read first.
TEST_F(Meetings, WhatAnAttendeeInvitesToInTheOrganizersNameGivesWayToTheOrganizer) {
    // Carl's mail is newer, has the SEQUENCE 99 and is read first, so it wins by each rule of
    // order. Ann's invitation with SEQUENCE 0 still replaces it, since she is the organizer whom
    // both name. In the second round what Carl sent first is a cancellation.
    for (unsigned number = 1; const char* method : {"REQUEST", "CANCEL"}) {
        Receive(number + 10, Calendar(method, kTimes + "SEQUENCE:99\nSUMMARY:Forged\n" + kMe, method),
                "carl@example.org");
        Receive(number++, Calendar("REQUEST", kTimes + "SEQUENCE:0\nSUMMARY:Plan\n" + kMe, method));
    }
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Plan|0", "REQUEST|Plan|0"));

    // The day was noted as cancelled before the series was known. When Ann's series comes, Carl's
    // word on the day has to go as well, hence the empty column.
    Receive(20, Calendar("CANCEL", "RECURRENCE-ID:19970702T200000Z\n" + kMe, "series"), "carl@example.org");
    Receive(3, Calendar("REQUEST", kTimes + "RRULE:FREQ=DAILY\n" + kMe, "series"));
    EXPECT_THAT(Query("select occurrences from emailMeetingBean_t where meetingid = 'series'"),
                ElementsAre(""));

    // Carl's request claims that the person has declined. The ids are "4" and "5": in one case Ann
    // invites the person, in the other a list. In neither may the meeting be off or a no remain
    // after her invitation is read.
    const std::string declined = "ATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n";
    for (unsigned number = 4;
         const std::string& invited : {kMe, std::string("ATTENDEE:mailto:list@example.org\n")}) {
        Receive(number + 30, Calendar("REQUEST", kTimes + declined, std::to_string(number)),
                "carl@example.org");
        Receive(number, Calendar("REQUEST", kTimes + invited, std::to_string(number)));
        ++number;
    }
    EXPECT_THAT(Query("select flag from emailMeetingBean_t where meetingid in ('4', '5')"),
                ElementsAre("0", "0"));
    EXPECT_THAT(Query("select email from emailMeetingResponseBean_t where response = 'DECLINED'"), IsEmpty());
}

// The newest mail is read first.
TEST_F(Meetings, ASeriesByAnAssistantStandsAlsoWhenTheOrganizerMovesADateOfIt) {
    const std::string day = "RECURRENCE-ID:19970708T200000Z\nDTSTART:19970709T200000Z\n" + kMe;
    // Ann moves the 8th to the 9th, and this is read before the series, which her assistant has
    // sent. The rule that the organizer replaces another sender must not throw the series out
    // here: both belong together.
    Receive(2, Calendar("REQUEST", day));
    Receive(1, Calendar("REQUEST", kTimes + "RRULE:FREQ=WEEKLY;COUNT=3\n" + kMe), "assistant@example.org");
    Settle();
    constexpr int kDay = 86400;
    // The starts are the 1st, 9th and 15th of July, that is 0, 8 and 14 days from the first.
    EXPECT_THAT(m_account.Services().MeetingManager()->GetMeeting("m")->GetStartTimes(0, INT_MAX),
                ElementsAre(kStart, kStart + 8 * kDay, kStart + 14 * kDay));
    // Carl is neither the organizer nor the one who has sent the series.
    Receive(3, Calendar("CANCEL", ""), "carl@example.org");
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
}

// Whoever forges has its id from the true one. A new device reads the newest mail first, or folder by folder.
TEST_F(Meetings, WhatASecondSenderSaysForTheOrganizerChangesNothingWhicheverIsReadFirst) {
    // The organizer is the name before "@example.org"; an empty one leaves the line out, as
    // tickets do.
    struct mail_t {
        std::string from, method, lines, organizer = "ann";
        bool isInTrash = false;
    };
    // A story may add a second SUMMARY or DTSTART behind that of the plan, and the last one
    // counts: the plan with movedTo("05") takes place on the 5th. What is forged has the SEQUENCE
    // 9, higher than anything in the stories, and the 9th as its day, so it is easily seen if it
    // slips through.
    const std::string plan = kTimes + "SUMMARY:Plan\n" + kMe, series = plan + "RRULE:FREQ=DAILY;COUNT=3\n",
                      day = "RECURRENCE-ID:19970702T200000Z\n" + kMe,
                      forged = "SEQUENCE:9\nDTSTART:19970709T200000Z\nSUMMARY:Forged\n" + kMe,
                      declined = "ATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n",
                      accepted = "ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@example.org\n",
                      guests = "ATTENDEE:mailto:carl@example.net\nATTENDEE:mailto:wim@example.org\n";
    const auto movedTo = [](const std::string& date) { return "DTSTART:199707" + date + "T200000Z\n"; };
    // The place would show right behind the day, as "2(evil.example)", if Carl's version of that
    // day got into the calendar.
    const std::string link = movedTo("02") + "LOCATION:(evil.example)\n";
    // The expected text has, for each meeting that is on, its subject, who has invited and its
    // days. "Plan by service 1 3 5 " is a series of the 1st to 3rd whose second day the service
    // has moved to the 5th, while Carl's move to the 9th is ignored. Mails stand from the oldest
    // to the newest. Two meetings in one text mean that the second sender's is kept beside the
    // first; an empty text means that nothing is on.
    const std::tuple<std::string, std::vector<mail_t>> stories[] = {
        {"Plan by service 1 ", {{"service", "REQUEST", plan}, {"carl", "CANCEL", kTimes + kMe}}},
        {"Moved by service 1 ",
         {{"service", "REQUEST", plan},
          {"carl", "REQUEST", forged},
          {"service", "REQUEST", plan + "SUMMARY:Moved\n"}}},
        {"", {{"service", "REQUEST", plan}, {"carl", "REQUEST", forged}, {"service", "CANCEL", kMe}}},
        {"", {{"service", "REQUEST", plan}, {"carl", "REQUEST", forged}, {"me", "REPLY", plan + declined}}},
        {"",
         {{"service", "REQUEST", plan},
          {"carl", "CANCEL", kMe},
          {"carl", "CANCEL", kMe, "carl"},
          {"service", "CANCEL", kMe}}},
        // Single days
        {"Plan by service 1 2 3 ", {{"service", "REQUEST", series}, {"carl", "CANCEL", day}}},
        {"Plan by service 1 3 5 ",
         {{"service", "REQUEST", series},
          {"carl", "REQUEST", day + movedTo("09")},
          {"service", "REQUEST", day + movedTo("05")}}},
        {"Plan by service 1 3 ",
         {{"service", "REQUEST", series}, {"carl", "REQUEST", forged}, {"ann", "CANCEL", day}}},
        {"Day by service 5 ",
         {{"service", "REQUEST", day + movedTo("05") + "SUMMARY:Day\n"}, {"carl", "REQUEST", forged}}},
        // Tickets, which name no organizer
        {"Moved by service 1 ",
         {{"service", "", plan, ""},
          {"carl", "", forged, ""},
          {"service", "", plan + "SUMMARY:Moved\n", ""}}},
        {"Forged by carl 9 Moved by service 1 ",
         {{"service", "", plan, ""},
          {"carl", "", forged, "carl"},
          {"service", "", plan + "SUMMARY:Moved\n", ""}}},
        // Whoever knows the id beforehand
        {"Plan by service 1 ", {{"carl", "CANCEL", kTimes, ""}, {"service", "", plan, ""}}},
        {"Forged by carl 9 ", {{"carl", "", forged, ""}, {"service", "", plan, ""}}},
        {"Forged by carl 9 ", {{"carl", "REQUEST", forged}, {"service", "REQUEST", plan}}},
        {"Forged by carl 9 Plan by service 1 ",
         {{"carl", "REQUEST", forged, "carl"}, {"service", "", plan, ""}}},
        {"Forged by carl 9 Plan by service 1 ", {{"service", "REQUEST", plan}, {"carl", "", forged, ""}}},
        // What was thrown away came first
        {"Plan by service 1 ", {{"carl", "", forged, "", true}, {"service", "", plan, ""}}},
        {"Plan by service 1 ", {{"carl", "", forged, "carl", true}, {"service", "", plan, ""}}},
        {"Plan by service 1 ", {{"carl", "REQUEST", forged, "ann", true}, {"service", "REQUEST", plan}}},
        {"Plan by service 1 ",
         {{"service", "REQUEST", plan, "ann", true},
          {"carl", "REQUEST", forged, "ann", true},
          {"carl", "CANCEL", kMe},
          {"me", "REPLY", accepted}}},
        // The organizer has invited, too
        {"Plan by ann 1 2 3 ",
         {{"ann", "REQUEST", series}, {"carl", "REQUEST", series}, {"carl", "REQUEST", day + link}}},
        {"Plan by ann 1 2 3 ",
         {{"carl", "REQUEST", series + "EXDATE:19970703T200000Z\n"},
          {"carl", "REQUEST", day + link},
          {"ann", "REQUEST", series}}},
        {"Plan by ann 1 3 5 ",
         {{"ann", "REQUEST", series},
          {"carl", "REQUEST", series},
          {"ann", "REQUEST", day + movedTo("05")},
          {"carl", "REQUEST", day + link}}},
        {"Plan by service 1 ",
         {{"service", "REQUEST", series + "EXDATE:19970703T200000Z\n"}, {"ann", "CANCEL", day}}},
        {"Plan by ann 1 2 3 ",
         {{"service", "REQUEST", series},
          {"service", "REQUEST", day + movedTo("05")},
          {"ann", "REQUEST", series}}},
        // After whoever has invited for the organizer
        {"",
         {{"service", "REQUEST", plan},
          {"ann", "REQUEST", plan + movedTo("05")},
          {"service", "CANCEL", kMe}}},
        {"Plan by ann 7 ",
         {{"service", "REQUEST", plan},
          {"ann", "REQUEST", plan + movedTo("05")},
          {"service", "REQUEST", plan + movedTo("06")},
          {"ann", "REQUEST", plan + movedTo("07")}}},
        {"Plan by ann 5 ",
         {{"service", "REQUEST", plan}, {"ann", "REQUEST", plan + movedTo("05")}, {"carl", "CANCEL", kMe}}},
        {"Plan by ann 5 ",
         {{"ann", "REQUEST", plan},
          {"carl", "REQUEST", forged},
          {"ann", "REQUEST", plan + movedTo("05")},
          {"carl", "CANCEL", kMe}}},
        // After a guest who has passed the invitation on, and an assistant who is one, too
        {"Plan by ann 5 ",
         {{"carl@example.net", "REQUEST", plan + guests},
          {"ann", "REQUEST", plan + movedTo("05") + guests},
          {"carl@example.net", "CANCEL", kMe}}},
        {"",
         {{"wim", "REQUEST", plan + guests},
          {"ann", "REQUEST", plan + movedTo("05") + guests},
          {"wim", "CANCEL", kMe}}},
        // A cancellation needn't name the organizer
        {"", {{"ann", "REQUEST", plan}, {"ann", "CANCEL", kMe, ""}}},
        // The organizer has put the meeting into another calendar
        {"Plan by ann 6 ",
         {{"ann", "REQUEST", plan},
          {"ann", "REQUEST", plan + movedTo("05"), "club"},
          {"ann", "REQUEST", plan + movedTo("06"), "club"}}},
        {"", {{"ann", "REQUEST", plan}, {"ann", "REQUEST", plan, "club"}, {"ann", "CANCEL", kMe, "club"}}}};
    unsigned last = 0;
    // What the server would hand out when the program asks for a calendar again. The key is the
    // mail's id in the store and not its number in the story, as the id follows the order of
    // reading.
    std::map<int, std::string> texts; // by mail
    for (const auto& [expected, mails] : stories) {
        // The numbers start sorted, which next_permutation needs to go through all orders before
        // it ends. A story of four mails is therefore read in 24 ways, each as a meeting of its
        // own.
        std::vector<unsigned> order(mails.size());
        std::iota(order.begin(), order.end(), 0);
        do {
            // The dot closes the number: the pattern "m1.%" would otherwise find "m10" too. A
            // pattern is needed at all because a second sender's meeting has the id with something
            // added.
            const std::string id = "m" + std::to_string(last) + ".";
            for (const unsigned number : order) {
                const auto& [from, method, lines, organizer, isInTrash] = mails[number];
                // Replaced in the finished text, so the line to be found ends in CRLF. Without an
                // organizer the whole line goes and not just its value.
                const std::string ics = boost::replace_all_copy(
                    Calendar(method, lines, id), "ORGANIZER:mailto:Ann@example.org\r\n",
                    organizer.empty() ? "" : "ORGANIZER:mailto:" + organizer + "@example.org\r\n");
                Receive(last + number + 1, ics, from + (from.find('@') == from.npos ? "@example.org" : ""),
                        from == "me" ? m_sent
                        : isInTrash  ? m_trash
                                     : m_inbox);
                texts[std::stoi(Sql("select max(contentid) from emailContentBean_t").at(0))] = ics;
            }
            last += 10;
            // A change of who counts may need texts that weren't kept, and taking one in may call
            // for the next, so it goes on until none is missing. Settle stands in the loop's step,
            // before the condition: the callback sets the count on the writer's thread, and it has
            // to be done before the count is read. The start value of 1 gets the loop going.
            for (std::size_t missing = 1; missing != 0; Settle()) // the server has the texts
                Writer().ASyncFindMissingMeetings([&](const auto& parts) {
                    missing = parts.size();
                    for (const auto& part : parts)
                        Writer().ASyncCalendarSaved(
                            part->contentid, part->m_key,
                            boost::make_shared<std::string>(texts.at(part->contentid)));
                });
            std::string shown;
            // Ordered by subject, so that two meetings come out in the same order each time. The
            // host is cut off to keep the expected texts short.
            for (const std::string& row :
                 Query("select meetingid, subject || ' by ' || replace(inviter, '@example.org', '') from "
                       "emailMeetingBean_t where flag = 0 and meetingid like '" +
                       id + "%' order by 2")) {
                const std::size_t end = row.find('|');
                shown += row.substr(end + 1) + " ";
                const auto meeting = m_account.Services().MeetingManager()->GetMeeting(row.substr(0, end));
                for (const int start : meeting->GetStartTimes(0, INT_MAX))
                    shown +=
                        std::to_string((start - kStart) / 86400 + 1) + meeting->GetAddressOf(start) + " ";
            }
            EXPECT_EQ(shown, expected) << "in the order " << testing::PrintToString(order);
            // The second check is about the cards: each mail points to a meeting, and that should
            // be one by the mail's own sender. Otherwise Carl's mail would show Ann's meeting and
            // offer to answer it.
            const Rows cards =
                Sql("select meetingid, m_from from emailContentBean_t join emailAttachmentPartBean_t "
                    "using (contentid) where meetingid like '" +
                    id + "%' order by serverdate");
            for (const std::string& row : cards) {
                const std::size_t end = row.find('|');
                const std::string by =
                    m_account.Services().MeetingManager()->GetMeeting(row.substr(0, end))->GetInviter();
                // The quote before the address keeps "me@" from being found at the end of a longer
                // name. The person's answers and Ann's own mails may point to a meeting that
                // somebody else has sent.
                const bool isAnswerOrOrganizers =
                    row.find("\"me@") != row.npos || row.find("\"ann@") != row.npos;
                // Once Ann has invited herself, an older mail of another sender may point to her
                // meeting. The newest mail has no such excuse.
                const bool mayBeOutdated = by == "ann@example.org" && row != cards.back();
                EXPECT_TRUE(isAnswerOrOrganizers || mayBeOutdated || row.find(by, end) != row.npos)
                    << row << " by " << by << " in the order " << testing::PrintToString(order);
            }
        } while (std::ranges::next_permutation(order).found);
    }
}

// As a ticket whose id somebody has guessed.
TEST_F(Meetings, WhatASecondSenderInvitesToIsInTheCalendarOnceItIsAccepted) {
    // Without an organizer the sender is all there is to go by.
    const auto ticket = [](const std::string& method, const std::string& subject) {
        return boost::replace_all_copy(Calendar(method, kTimes + "SUMMARY:" + subject + "\n"),
                                       "ORGANIZER:mailto:Ann@example.org\r\n", "");
    };
    const auto standing = [&] { return Query("select subject from emailMeetingBean_t where flag = 0"); };
    Receive(1, ticket("", "Forged"), "carl@example.org");
    Receive(2, ticket("", "Ticket"), "service@example.org");
    EXPECT_THAT(standing(), ElementsAre("Forged"));
    // The second sender's ticket has been kept under an id of its own, which stands in the part of
    // mail 2. The answer must go by that id; with "m" it would accept Carl's.
    const std::string id = Sql("select meetingid from emailAttachmentPartBean_t where contentid = 2").at(0);
    Writer().ASyncUpdateMeetingResponse(id, "me@example.org", ical_response_accepted);
    EXPECT_THAT(standing(), ElementsAre("Forged", "Ticket"));
    // Eve names the service as the organizer but sends from elsewhere. Mail 9 becomes a third
    // meeting and leaves the accepted ticket alone. It is also newer than mails 3 and 4, which
    // must count for the ticket all the same.
    Receive(
        9,
        boost::replace_all_copy(Calendar("", kTimes + "SUMMARY:Again\n"), "mailto:Ann@", "mailto:service@"),
        "eve@evil.example"); // who only names the sender of the ticket
    EXPECT_THAT(standing(), ElementsAre("Forged", "Ticket", "Again"));
    // The service's update reaches the ticket under its own id, and so does the cancellation in
    // mail 4. The other two stay as they are.
    Receive(3, ticket("", "Moved"), "service@example.org");
    EXPECT_THAT(standing(), ElementsAre("Forged", "Moved", "Again"));
    Receive(4, ticket("CANCEL", "Moved"), "service@example.org");
    EXPECT_THAT(standing(), ElementsAre("Forged", "Again"));
}

TEST_F(Meetings, WhoeverDeclinesAGuestsTimeStillComesToTheOrganizers) {
    const auto at = [](const std::string& day) {
        return "DTSTART:" + day + "T200000Z\nDTEND:" + day + "T210000Z\n";
    };
    const std::string no = "ATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n";
    // Ann's meeting on the 1st is accepted. Carl then sends the same id for the 6th, and the
    // person declines that on another device. The answer has just the common id, so the time in it
    // must tell which of the two is meant.
    Receive(1, Calendar("REQUEST", at("19970701") + kMe));
    Writer().ASyncUpdateMeetingResponse("m", "me@example.org", ical_response_accepted);
    Receive(2, Calendar("REQUEST", at("19970706") + kMe), "carl@example.org");
    Receive(3, Calendar("REPLY", at("19970706") + no), "me@example.org", m_sent);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
    EXPECT_THAT(Attendees(), ElementsAre("me@example.org|ACCEPTED|0"));
    // This no has Ann's time, so it takes her meeting off.
    Receive(4, Calendar("REPLY", at("19970701") + no), "me@example.org", m_sent);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||1"));
}

// Ann's assistant has moved the meeting, and the person accepts that on the phone.
TEST_F(Meetings, WhatASecondSenderHasMovedIsAcceptedAtTheNewTime) {
    const std::string first = "SEQUENCE:0\n" + kTimes,
                      yes = "ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@example.org\n",
                      moved = "SEQUENCE:1\nDTSTART:19970706T200000Z\nDTEND:19970706T210000Z\n";
    // Finds the second sender's meeting too, whose id begins with the same text. The date shows
    // which of the versions is on.
    const auto standing = [&](const std::string& id) {
        return Query("select date(starttime, 'unixepoch'), response from emailMeetingBean_t join "
                     "emailMeetingResponseBean_t using (meetingid) where flag = 0 and meetingid like '" +
                     id + "%' order by 1");
    };
    Receive(1, Calendar("REQUEST", first + kMe));
    // Wim and Aaron both name the 6th with SEQUENCE 1, so time and number fit the yes in mail 4
    // equally well. It goes to Wim's, which came first, and not to Aaron's, whose address would
    // come first in the alphabet. Ann's own on the 1st stays, unanswered.
    Receive(2, Calendar("REQUEST", moved + kMe), "wim@example.org");
    Receive(3, Calendar("REQUEST", moved + "LOCATION:Bar\n" + kMe), "aaron@example.org"); // a guest
    Receive(4, Calendar("REPLY", moved + yes), "me@example.org", m_sent);
    EXPECT_THAT(standing("m"), ElementsAre("1997-07-01|NEEDS-ACTION", "1997-07-06|ACCEPTED"));
    EXPECT_THAT(Query("select 1 from emailMeetingBean_t where flag = 0 and address = 'Bar'"), ElementsAre());

    // Carl passes the first invitation on when Ann has moved the meeting. It is not what was answered.
    Receive(12, Calendar("REQUEST", moved + kMe, "n"));
    Receive(13, Calendar("REQUEST", first + kMe, "n"), "carl@example.org");
    // The yes in mail 11 has the time and number of what Carl sends, but it is older than Carl's
    // mail 13 and can't be an answer to it. Nor does it fit Ann's new time, so her meeting still
    // asks for an answer.
    Receive(11, Calendar("REPLY", first + yes, "n"), "me@example.org", m_sent);
    EXPECT_THAT(standing("n"), ElementsAre("1997-07-06|NEEDS-ACTION"));
}

// The person has accepted what the assistant has moved, and would go to a meeting that is off.
TEST_F(Meetings, WhatASecondSenderHasMovedGoesWithTheOrganizersCancellation) {
    const std::string moved = "SEQUENCE:1\nDTSTART:19970706T200000Z\nDTEND:19970706T210000Z\n";
    unsigned last = 0;
    // The mails are Ann's invitation, Wim's move of it, the yes to that and Ann's cancellation. An
    // order is the meeting's id as well. Even when the cancellation is read first, what Wim has
    // moved must not be on in the end, though the person has accepted it.
    for (const std::string order : {"1234", "4321", "4213", "1243"}) {
        for (const char mail : order) {
            const unsigned number = last + mail - '0';
            if (mail == '1')
                Receive(number, Calendar("REQUEST", kTimes + kMe, order));
            else if (mail == '2')
                Receive(number, Calendar("REQUEST", moved + kMe, order), "wim@example.org");
            else if (mail == '3')
                Receive(
                    number,
                    Calendar("REPLY", moved + "ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@example.org\n", order),
                    "me@example.org", m_sent);
            else
                Receive(number, Calendar("CANCEL", "SEQUENCE:2\n" + kTimes + kMe, order));
        }
        last += 10;
        // Looks at all meetings, so it also fails if a former round's comes back.
        EXPECT_THAT(Query("select meetingid from emailMeetingBean_t where flag = 0"), ElementsAre()) << order;
    }
}

// A guest calls something of her own by its id.
TEST_F(Meetings, WhatASecondSenderHasMovedStaysThoughAGuestCancelsHers) {
    const std::string moved = "SEQUENCE:1\nDTSTART:19970706T200000Z\nDTEND:19970706T210000Z\n";
    Receive(1, Calendar("REQUEST", kTimes + kMe));
    Receive(2, Calendar("REQUEST", moved + kMe), "wim@example.org");
    Receive(3, Calendar("REPLY", moved + "ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@example.org\n"),
            "me@example.org", m_sent);
    // Kept as it is and compared later, so that the result doesn't depend on how the second
    // sender's id is written.
    const Rows standing = Query("select meetingid from emailMeetingBean_t where flag = 0 order by 1");
    // Carl cancels in Carl's own name, with higher numbers and a later date. The organizer differs
    // from Ann, so neither her meeting nor Wim's version of it is meant.
    for (const unsigned number : {4, 5})
        Receive(number,
                boost::replace_all_copy(
                    Calendar("CANCEL", "SEQUENCE:" + std::to_string(number) + "\n" + kTimes + kMe), "Ann@",
                    "carl@"),
                "carl@example.org");
    EXPECT_EQ(Query("select meetingid from emailMeetingBean_t where flag = 0 order by 1"), standing);
}

TEST_F(Meetings, AnAnswerToOneDateIsNoneToTheNextWhicheverIsReadFirst) {
    const auto date = [](const std::string& day, const std::string& method, const std::string& lines,
                         const std::string& id) {
        return Calendar(method,
                        "RECURRENCE-ID:" + day + "T200000Z\nDTSTART:" + day + "T200000Z\nDTEND:" + day +
                            "T210000Z\n" + lines,
                        id);
    };
    unsigned last = 0;
    // Mail 1 invites to the 1st, mail 2 accepts that date and mail 3 invites to the 8th. One row
    // holds the answer for the whole meeting, so after the second date it has to ask again. All
    // six orders of reading must come to that.
    for (const std::string order : {"123", "132", "213", "231", "312", "321"}) {
        for (const char mail : order)
            if (mail == '2')
                Receive(
                    last + 2,
                    date("19970701", "REPLY", "ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@example.org\n", order),
                    "me@example.org", m_sent);
            else
                Receive(last + mail - '0',
                        date(mail == '1' ? "19970701" : "19970708", "REQUEST", kMe, order));
        last += 10;
        EXPECT_THAT(
            Query("select response from emailMeetingResponseBean_t where meetingid = '" + order + "'"),
            ElementsAre("NEEDS-ACTION"))
            << order;
    }
}

// As Outlook writes it.
TEST_F(Meetings, ACancelledOneIsNotCalledLikeAnAnswerThatWasReadFirst) {
    const auto own = [](const std::string& method, const std::string& lines) {
        // The organizer becomes the person, so this is a meeting of their own and their mails have
        // to lie in Sent.
        return boost::replace_all_copy(Calendar(method, kTimes + lines), "Ann@", "me@");
    };
    // Read first, the answer is all that is known and gives the meeting its title, with
    // "Accepted:" in front. The cancellation and then the invitation name it "Match", and that
    // must be what is left. Rows without a title are not looked at.
    Receive(2, own("REPLY", "SUMMARY:Accepted: Match\nATTENDEE;PARTSTAT=ACCEPTED:mailto:carl@example.org\n"),
            "carl@example.org");
    Receive(3, own("CANCEL", "SEQUENCE:1\nSUMMARY:Match\n" + kCarl), "me@example.org", m_sent);
    Receive(1, own("REQUEST", "SUMMARY:Match\n" + kCarl), "me@example.org", m_sent);
    EXPECT_THAT(Query("select subject from emailMeetingBean_t where subject != ''"), ElementsAre("Match"));
}

// Every guest of a webinar knows its id.
TEST_F(Meetings, WhoWritesWithoutAnAddressChangesNothingOfAnothers) {
    const auto webinar = [](const std::string& method, const std::string& subject) {
        return boost::replace_all_copy(Calendar(method, kTimes + "SUMMARY:" + subject + "\n"),
                                       "ORGANIZER:mailto:Ann@example.org\r\n", "");
    };
    Receive(1, webinar("PUBLISH", "Webinar"), "service@example.org");
    // Mails 2 and 3 have no sender. The webinar names no organizer either, and two empty names
    // must not count as the same person.
    Receive(2, webinar("PUBLISH", "Forged"), "");
    Receive(3, webinar("CANCEL", "Off"), "");
    EXPECT_THAT(Query("select subject from emailMeetingBean_t where flag = 0"), ElementsAre("Webinar"));
}

TEST_F(Meetings, WhatAServiceRepeatsFromAnotherAddressIsOneMeeting) {
    Receive(1, Calendar("REQUEST", kTimes + kMe), "invite@service.example");
    // Another address of the same host says the same thing, so the mail belongs to the same
    // meeting and not to a second sender.
    Receive(2, Calendar("REQUEST", kTimes + kMe), "reminder@service.example");
    EXPECT_THAT(Sql("select distinct meetingid from emailAttachmentPartBean_t"), ElementsAre("m"));
    // This one comes from another host and adds a rule. It gets an id of its own, so the parts
    // have two different ids.
    Receive(3, Calendar("REQUEST", kTimes + kMe + "RRULE:FREQ=DAILY\n"),
            "eve@evil.example"); // that isn't said there
    EXPECT_THAT(Sql("select distinct meetingid from emailAttachmentPartBean_t"), testing::SizeIs(2));
}

TEST_F(Meetings, AServiceCancelsAlsoWhenItsInvitationIsGone) {
    const auto receive = [&](unsigned number, const std::string& method, const std::string& desk) {
        Store(m_inbox,
              {{.uid = number,
                .header = {{"from", Address("noreply@clinic.example")},
                           {"replyto", Json::array{Address(desk)}}},
                .record = {{"body", Part("1", "text/calendar", {}, Calendar(method, kTimes + kMe))}}}});
    };
    // The service's address is the same for all its customers, so the reply address has to tell
    // them apart. The invitation is gone from the server when the cancellation comes, and what is
    // known of its sender must have been kept.
    receive(1, "REQUEST", "desk@clinic.example");
    Writer().AsyncMailsGone(m_inbox, 0, {1}, {});
    // The part behind "+" is a label within the same mailbox, so "desk+2" still is the desk that
    // has invited.
    receive(2, "CANCEL", "desk+2@clinic.example");
    EXPECT_THAT(Meeting(), ElementsAre("CANCEL||1"));
}

// It puts its address in the place of each member's, and theirs where the answers go.
TEST_F(Meetings, WhatCameByAMailingListIsNotChangedByAnotherMember) {
    const auto receive = [&](unsigned number, const std::string& method, const std::string& subject,
                             const std::vector<std::string>& members) {
        Json::array answered;
        for (const std::string& member : members)
            answered.push_back(Address(member));
        Store(m_inbox,
              {{.uid = number,
                .header = {{"from", Address("club@lists.example")}, {"replyto", answered}},
                .record = {{"body", Part("1", "text/calendar", {},
                                         Calendar(method, kTimes + "SUMMARY:" + subject + "\n" + kMe))}}}});
    };
    // All mails come from the list's address, so it can't tell who writes. Ann's is known by her
    // reply address.
    receive(1, "REQUEST", "Dinner", {"ann@example.org"});
    receive(2, "REQUEST", "Harbour", {"eve@evil.example"});
    // Eve puts Ann's address beside Eve's own. Naming two must not make it Ann's mail, or the
    // dinner would be cancelled.
    receive(3, "CANCEL", "Harbour", {"ann@example.org", "eve@evil.example"});
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Dinner|0"));
    receive(4, "REQUEST", "Late dinner", {"ann@example.org"});
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Late dinner|0"));
    // Ann writes directly this time and counts as the same person as on the list. Afterwards Eve's
    // mail through the list still changes nothing.
    Receive(5, Calendar("REQUEST", kTimes + "SUMMARY:Early dinner\n" + kMe)); // without the list
    receive(6, "REQUEST", "Harbour", {"eve@evil.example"});
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Early dinner|0"));
}

// Where answers go to all, only its language's words tell whose mail it is.
TEST_F(Meetings, WhatCameByAMailingListIsNotChangedByAMemberWhomOnlyTheNameTells) {
    unsigned number = 0;
    // With no reply address, the list has put the member into the name, as in "Ann via Club". The
    // word between differs by language, the last one without spaces. Each language has a meeting
    // of its own: Ann invites, Eve cancels, and the invitation must stand all four times.
    for (const std::string via : {" via ", " über ", " a través de ", "通过"})
        for (const auto& [member, method] : {std::pair("Ann", "REQUEST"), {"Eve", "CANCEL"}})
            Store(m_inbox, {{.uid = ++number,
                             .header = {{"from", Address("club@lists.example", member + via + "Club")}},
                             .record = {{"body", Part("1", "text/calendar", {},
                                                      Calendar(method, kTimes + kMe, "by" + via))}}}});
    EXPECT_THAT(Query("select meetingmethod from emailMeetingBean_t" + m_isNotApart),
                ElementsAre("REQUEST", "REQUEST", "REQUEST", "REQUEST"));
}

// As of a ticket whose text somebody has got hold of before it came.
TEST_F(Meetings, WhatTwoHaveSentStandsWhenTheFirstIsFiledAsJunk) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    const auto ticket = [](const std::string& id, const std::string& subject) {
        return boost::replace_all_copy(Calendar("", kTimes + "SUMMARY:" + subject + "\n", id),
                                       "ORGANIZER:mailto:Ann@example.org\r\n", "");
    };
    std::map<int, std::string> texts; // by mail
    // Each meeting comes twice with the same text, so the mails 1, 3 and 5 are from somebody else
    // and 2, 4 and 6 from the service. In "same" the first has no sender at all. Mail 7 is an
    // update by the service.
    for (const std::string id : {"same", "moved", "filed elsewhere"}) {
        texts[texts.size() + 1] = ticket(id, "Ticket");
        Receive(texts.size(), texts[texts.size()], id == "same" ? "" : "eve@evil.example");
        texts[texts.size() + 1] = ticket(id, "Ticket");
        Receive(texts.size(), texts[texts.size()], "service@example.org");
    }
    texts[7] = ticket("moved", "Moved");
    Receive(7, texts[7], "service@example.org");
    const auto standing = [&] {
        return Query("select subject, inviter from emailMeetingBean_t where flag = 0 order by 1");
    };
    // As long as the first sender's mail counts, the service's ticket isn't on.
    EXPECT_THAT(standing(), Each(testing::Not("Ticket|service@example.org")));

    const auto fileAsJunk = [&](const std::string& mails) {
        id_set_t links;
        // Mails are moved by their links to folders, so these are looked up first.
        for (const std::string& id :
             Sql("select recordId from emailFolderLinkBean_t where emailRecordId in " + mails))
            links.insert(std::stoi(id));
        Writer().AsyncMoveLinks(links, junk, {});
        // When the first sender no longer counts, the other's text may have to be fetched again.
        // It repeats until nothing is missing, and settles before each look at the count, which
        // the callback sets.
        for (std::size_t missing = 1; missing != 0; Settle()) // the server has the texts
            Writer().ASyncFindMissingMeetings([&](const auto& parts) {
                missing = parts.size();
                for (const auto& part : parts)
                    Writer().ASyncCalendarSaved(part->contentid, part->m_key,
                                                boost::make_shared<std::string>(texts.at(part->contentid)));
            });
    };
    Writer().AsyncMailsGone(m_inbox, 0, {5}, {}); // another device has filed it
    // For the server the mail in junk is a new one, so it gets the id 8 here, under which its text
    // has to be found.
    Receive(5, texts[8] = texts[5], "eve@evil.example", junk);
    // Mails 1 and 3 are filed here, 5 was by another device. Now the service's three stand, one of
    // them with the later title.
    fileAsJunk("(1, 3)");
    EXPECT_THAT(standing(), ElementsAre("Moved|service@example.org", "Ticket|service@example.org",
                                        "Ticket|service@example.org"));
    // With these in junk as well, no mail is left that speaks for any of the meetings, and all are
    // off.
    fileAsJunk("(2, 4, 6, 7)");
    EXPECT_THAT(standing(), IsEmpty());
}

// An attendee, who knows its id, sends another series with a date that is moved.
TEST_F(Meetings, TheDatesOfAForgedSeriesGoWithIt) {
    const std::string series = kTimes + "RRULE:FREQ=WEEKLY;COUNT=3\n" + kMe;
    const std::string date = "RECURRENCE-ID:19970708T200000Z\nDTSTART:19970709T200000Z\n";
    // Carl's mail has a series and, as a second event, the 8th moved to the 9th. Ann's
    // cancellation of the 15th and her series are older and read later.
    Receive(3, Calendar("REQUEST", series + "END:VEVENT\nBEGIN:VEVENT\nUID:m\n" + date), "carl@example.org");
    Receive(2, Calendar("CANCEL", "RECURRENCE-ID:19970715T200000Z\n" + kMe));
    Receive(1, Calendar("REQUEST", series));
    Settle();
    // Ann's series has the 1st, 8th and 15th. The 8th is back at its place, because Carl's move
    // goes with Carl's series, while Ann's cancellation of the 15th stays although it was read
    // before her series.
    EXPECT_THAT(m_account.Services().MeetingManager()->GetMeeting("m")->GetStartTimes(0, INT_MAX),
                ElementsAre(kStart, kStart + 7 * 86400));
}

// Every attendee knows its id. Ann's may also come first.
TEST_F(Meetings, WhoInvitesByTheIdOfAnothersMeetingKeepsItNotAway) {
    // Here the organizer's name changes with the sender, so these are honest meetings of different
    // people that happen to have one id.
    const auto by = [](const std::string& who, const std::string& method, const std::string& subject) {
        return boost::replace_all_copy(Calendar(method, kTimes + "SUMMARY:" + subject + "\n" + kMe, "m"),
                                       "Ann@", who + "@");
    };
    // Carl's is newer and read first. Ann's must be kept beside it and not be taken for an old
    // version of the same.
    Receive(9, by("carl", "REQUEST", "Carl's"), "carl@example.org");
    Receive(1, by("ann", "REQUEST", "Plan"));
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Carl's|0", "REQUEST|Plan|0"));
    // Dora cancels one of Dora's own, and mail 11 has Ann as the organizer but comes from Carl.
    // Neither does anything, so Ann's update and Carl's meeting both stand.
    Receive(10, by("dora", "CANCEL", "Dora's"), "dora@example.org");
    Receive(11, by("ann", "CANCEL", ""), "carl@example.org");
    Receive(12, by("ann", "REQUEST", "Moved"));
    EXPECT_THAT(Query("select organizer, subject from emailMeetingBean_t where flag = 0 order by 1"),
                ElementsAre("ann@example.org|Moved", "carl@example.org|Carl's"));
    // Ann's cancellation is for hers alone, although Carl's has the same id.
    Receive(13, by("ann", "CANCEL", ""));
    EXPECT_THAT(Query("select subject from emailMeetingBean_t where flag = 0"), ElementsAre("Carl's"));
}

// Somebody else may have sent it to Ann, and every guest knows her meeting's id.
TEST_F(Meetings, AFileThatTheOrganizerPassesOnMayBeAnybodys) {
    const auto send = [&](unsigned number, const std::string& subject, const std::string& ics,
                          const std::string& file = "classes.ics") {
        const Json::object header{{"content-disposition", Json::object{{"filename", file}}}};
        Store(m_inbox, {{.uid = number,
                         .subject = subject,
                         .header = {{"from", Address("ann@example.org")}},
                         .record = {{"body", Part("1", "text/calendar",
                                                  file.empty() ? Json::object() : header, ics)}}}});
    };
    const auto standing = [&] {
        return Query("select subject, inviter from emailMeetingBean_t where flag = 0 order by 1");
    };
    // No file name, so this is an invitation in the mail itself, and "FW:" in its subject doesn't
    // matter.
    send(1, "FW: Plan", Calendar("REQUEST", kTimes + "SUMMARY:Plan\n" + kMe), ""); // the meeting is called so
    // Both are files under a subject that marks them as passed on, once behind a tag in brackets
    // and once in German. Their content is not Ann's word, so her plan is neither cancelled nor
    // renamed.
    send(2, "Fwd: See you", Calendar("CANCEL", ""));
    send(3, "[External] WG: Moved", Calendar("REQUEST", kTimes + "SUMMARY:Forged\n" + kMe));
    // A passed-on file with an id that is new still makes a meeting, but without an inviter, which
    // shows as two quotes.
    send(4, "Fwd: Classes", Calendar("REQUEST", kTimes + "SUMMARY:Classes\n" + kMe, "new"));
    EXPECT_THAT(standing(), ElementsAre("Classes|\"\"", "Plan|ann@example.org"));
    // A file under a plain subject is the sender's own: Ann becomes the inviter of the classes,
    // and her file in mail 6 does cancel the plan.
    send(5, "Classes", Calendar("REQUEST", kTimes + "SUMMARY:Ann's classes\n" + kMe, "new"));
    send(6, "Off", Calendar("CANCEL", ""));
    EXPECT_THAT(standing(), ElementsAre("Ann's classes|ann@example.org"));
}

// Another guest of Ann's, who knows its id, may have made it. A new device reads the newest mail first.
TEST_F(Meetings, AFileThatNamesAnotherOrganizerOrNoneLeavesTheMeetingOfWhoeverSendsIt) {
    const auto file = [](const std::string& method, const std::string& organizer, const std::string& id) {
        return boost::replace_all_copy(Calendar(method, kTimes + "SEQUENCE:9\nSUMMARY:Concert\n", id),
                                       "ORGANIZER:mailto:Ann@example.org\r\n", organizer);
    };
    const std::string carl = "ORGANIZER:mailto:carl@example.org\r\n";
    // Subject, method and organizer's line of each file. The first has a plain subject but names
    // no organizer; the others are passed on. Both the higher number and SEQUENCE 9 would let the
    // file win if it were taken for a word on Ann's meeting.
    const std::tuple<std::string, std::string, std::string> cases[] = {{"Concert?", "PUBLISH", ""},
                                                                       {"Fwd: Concert", "CANCEL", ""},
                                                                       {"Fwd: Concert", "PUBLISH", ""},
                                                                       {"Fwd: Concert", "REQUEST", carl},
                                                                       {"Fwd: Concert", "CANCEL", carl}};
    // Each case is read in both orders, so there are ten meetings with two mails each.
    for (unsigned number = 1; const auto& [subject, method, organizer] : cases)
        for (const bool isNewestFirst : {false, true}) {
            const std::string id = "m" + std::to_string(number);
            // A function, so that the same invitation can be read before or after the file. Its
            // number is the lower one either way.
            const auto invite = [&] {
                Receive(number, Calendar("REQUEST", kTimes + "SUMMARY:Plan\n" + kMe, id));
            };
            if (!isNewestFirst)
                invite();
            SendFile(number + 1, subject + " " + id, file(method, organizer, id));
            if (isNewestFirst)
                invite();
            // The file may leave a row of its own, so just the one with Ann as the organizer is
            // looked at.
            EXPECT_THAT(Query("select subject, flag from emailMeetingBean_t where organizer = "
                              "'ann@example.org' and meetingid like '" +
                              id + "%'"),
                        ElementsAre("Plan|0"))
                << subject << " " << method << " " << organizer << " " << isNewestFirst;
            number += 2;
        }
}

TEST_F(Meetings, WhatTheOrganizerPassesOnIsNotChangedByWhatAnotherDoes) {
    const auto file = [](const std::string& method, const std::string& organizer,
                         const std::string& subject) {
        return boost::replace_all_copy(Calendar(method, kTimes + kMe + "SUMMARY:" + subject + "\n"), "Ann@",
                                       organizer + "@");
    };
    const auto standing = [&] {
        return Query(
            "select subject from emailMeetingBean_t where organizer = 'ann@example.org' and flag = 0");
    };
    // Ann passes on her own meeting as a file, so the row has her as the organizer but perhaps no
    // inviter that can be relied on.
    SendFile(1, "Fwd: Plan", file("REQUEST", "ann", "Plan"));
    // Carl sends files that name Carl or the person as the organizer, to invite and to cancel.
    // They are about other meetings with the same id, whatever their number.
    for (unsigned number = 10; const std::string organizer : {"carl", "me"}) {
        SendFile(number++, "Fwd: Forged by " + organizer, file("REQUEST", organizer, "Forged"),
                 "carl@example.org");
        SendFile(number++, "Fwd: Off by " + organizer, file("CANCEL", organizer, ""), "carl@example.org");
    }
    // Names Ann but has no sender, and must not count for her.
    SendFile(20, "By nobody", file("CANCEL", "ann", ""), "");
    EXPECT_THAT(standing(), ElementsAre("Plan"));

    // The mail leaves the inbox and comes back in another folder, with Carl's cancellation in
    // between. While no mail speaks for the plan, it must not become Carl's to cancel.
    Writer().AsyncMailsGone(m_inbox, 0, {1}, {}); // the phone archives it
    SendFile(30, "Fwd: Off by the way", file("CANCEL", "carl", ""), "carl@example.org");
    SendFile(1, "Fwd: Plan", file("REQUEST", "ann", "Plan"), "ann@example.org",
             m_account.AddFolder("Archive", folder_normal));
    EXPECT_THAT(standing(), ElementsAre("Plan"));
    // Ann herself can still change it by a file that is passed on.
    SendFile(31, "Fwd: Moved", file("REQUEST", "ann", "Moved"));
    EXPECT_THAT(standing(), ElementsAre("Moved"));
}

// With another program, whose copy in Sent has the calendar file as such. Another guest may have made it.
TEST_F(Meetings, WhatThePersonPassesOnIsNotThePersonsWordWhicheverIsReadFirst) {
    const std::string no = kTimes + "ATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n";
    const auto workshop = [](const std::string& subject, const std::string& id) {
        // The workshop is the person's own meeting, with its own id next to that of Ann's plan.
        return boost::replace_all_copy(Calendar("REQUEST", kTimes + "SUMMARY:" + subject + "\n", id + "w"),
                                       "Ann@", "me@");
    };
    const auto invite = [&](const std::string& id, unsigned number) {
        Receive(number, Calendar("REQUEST", kTimes + "SUMMARY:Plan\n" + kMe, id));
        Receive(number + 1, workshop("Workshop", id), "me@example.org", m_sent);
    };
    const auto passOn = [&](const std::string& id, unsigned number) {
        // Both lie in Sent, where an answer or an update would otherwise be the person's word.
        // They are files under "Fwd:" and "WG:", so the no must not take the plan off and "Forged"
        // must not rename the workshop.
        SendFile(number, "Fwd: Agenda " + id, Calendar("REPLY", no, id), "me@example.org", m_sent);
        SendFile(number + 1, "WG: Notes " + id, workshop("Forged", id), "me@example.org", m_sent);
    };
    // With "a" the meetings are read first, with "b" the files. The files have the higher numbers
    // in both.
    invite("a", 1);
    passOn("a", 3);
    passOn("b", 13);
    invite("b", 11);
    EXPECT_THAT(Query("select subject, flag from emailMeetingBean_t order by 1"),
                ElementsAre("Plan|0", "Plan|0", "Workshop|0", "Workshop|0"));
}

// A new device reads the newest mail first.
TEST_F(Meetings, AnAnswerThatIsPassedOnAndNamesNoOrganizerIsNoneToAMeetingOfThePersons) {
    const std::string answer = Calendar(
        "REPLY", kTimes + "SUMMARY:Accepted: Plan\nATTENDEE;PARTSTAT=ACCEPTED:mailto:carl@example.org\n");
    const Json::object file{{"content-disposition", Json::object{{"filename", "answer.ics"}}}};
    // Ann passes on Carl's answer to her plan, and it names no organizer. An answer that arrives
    // in the inbox usually is one to a meeting of the person's own, so it could make one here.
    Store(m_inbox, {{.uid = 2,
                     .subject = "Fwd: Accepted: Plan",
                     .header = {{"from", Address("ann@example.org")}},
                     .record = {{"body", Part("1", "text/calendar", file,
                                              boost::replace_first_copy(
                                                  answer, "ORGANIZER:mailto:Ann@example.org\r\n", ""))}}}});
    Receive(1, Calendar("REQUEST", kTimes + "SUMMARY:Plan\n" + kMe + kCarl));
    // One row, and Ann is its organizer: nothing was made in the person's name before the
    // invitation came.
    EXPECT_THAT(Query("select organizer, subject, flag from emailMeetingBean_t"),
                ElementsAre("ann@example.org|Plan|0"));
}

// What was sent from a phone may lie in no folder here. Every guest has the meeting's id.
TEST_F(Meetings, OfThePersonsOwnThatOnlyAnswersTellOfNoGuestDisposes) {
    const auto from = [](const std::string& method, const std::string& organizer, const std::string& lines) {
        return boost::replace_first_copy(Calendar(method, kTimes + lines), "Ann@example.org", organizer);
    };
    const std::string answer = "SUMMARY:Dinner\nATTENDEE;PARTSTAT=ACCEPTED:mailto:carl@example.org\n";
    // Carl's answer is the sole sign of the dinner, so the row is made from it, with the person as
    // the organizer.
    Receive(1, from("REPLY", "me@example.org", answer), "carl@example.org");
    // Eve tries to cancel once in Eve's own name and once in the person's. Then Eve invites to
    // something else by the same id, which gets a row of its own and leaves the dinner on.
    Receive(2, from("CANCEL", "eve@example.org", ""), "eve@example.org");
    Receive(3, from("CANCEL", "me@example.org", ""), "eve@example.org");
    Receive(4, from("REQUEST", "eve@example.org", "SUMMARY:Eve's\n" + kMe), "eve@example.org");
    EXPECT_THAT(Query("select organizer, subject from emailMeetingBean_t where flag = 0 order by 1"),
                ElementsAre("eve@example.org|Eve's", "me@example.org|Dinner"));
}

// Some programs name no organizer in an answer, and put the answer before the title.
TEST_F(Meetings, OfThePersonsOwnMayBeToldByAnAnswerThatNamesNobody) {
    const auto answer = [](const std::string& title, const std::string& id) {
        const std::string said =
            "ATTENDEE;PARTSTAT=DECLINED:mailto:carl@example.org\nSUMMARY:" + title + "\n";
        return boost::replace_first_copy(Calendar("REPLY", kTimes + said, id),
                                         "ORGANIZER:mailto:Ann@example.org\r\n", "");
    };
    // The title loses "Declined: " at its front but keeps "Q3: ", so just the known word of an
    // answer is cut off and not everything up to a colon.
    Receive(1, answer("Declined: Q3: Budget", "1"), "carl@example.org");
    Receive(2, answer("Lunch", "2"), "carl@example.org");
    // An answer that names nobody is taken to be to a meeting of the account. Carl's no is Carl's
    // alone and leaves the meeting on.
    EXPECT_THAT(Query("select organizer, subject, flag from emailMeetingBean_t"),
                ElementsAre("me@example.org|Q3: Budget|0", "me@example.org|Lunch|0"));
}

// A web calendar may file nothing in Sent. A guest who has told of no time before moves nothing.
TEST_F(Meetings, OfThePersonsOwnThatOnlyAnswersTellOfMovesWithThem) {
    const std::string moved = "SEQUENCE:1\nDTSTART:19970702T140000Z\nDTEND:19970702T150000Z\n";
    const auto answer = [&](unsigned number, const std::string& who, const std::string& time) {
        const std::string said = "ATTENDEE;PARTSTAT=ACCEPTED:mailto:" + who + "@example.org\n";
        Receive(number, boost::replace_first_copy(Calendar("REPLY", time + said), "Ann@", "me@"),
                who + "@example.org");
    };
    const auto starts = [&](const std::string& flag) {
        return Query("select datetime(starttime, 'unixepoch') from emailMeetingBean_t where flag = " + flag);
    };
    // The first answer makes the meeting, and Dora's agrees with it. When Dora then names another
    // time in mail 3, that time gets a row of its own with flag 1 and the meeting stays at 20:00.
    // When Carl, whose answer made it, names the new time in mail 4, the meeting moves.
    answer(1, "carl", "SEQUENCE:0\n" + kTimes);
    answer(2, "dora", "SEQUENCE:0\n" + kTimes);
    answer(3, "dora", moved);
    EXPECT_THAT(starts("0"), ElementsAre("1997-07-01 20:00:00"));
    EXPECT_THAT(starts("1"), ElementsAre("1997-07-02 14:00:00")); // for the card of that mail
    answer(4, "carl", moved);
    EXPECT_THAT(starts("0"), ElementsAre("1997-07-02 14:00:00"));
    // Both have accepted the new time, Dora before the meeting was moved there. Her answer has to
    // be found again for it.
    EXPECT_THAT(Query("select email, response from emailMeetingResponseBean_t where meetingid = 'm' "
                      "and response != '' order by 1"),
                ElementsAre("carl@example.org|ACCEPTED", "dora@example.org|ACCEPTED"));
}

TEST_F(Meetings, OfThePersonsOwnStaysWhenTheFirstAnswerIsSpam) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    const auto answer = [](const std::string& who) {
        return boost::replace_first_copy(
            Calendar("REPLY", kTimes + "ATTENDEE;PARTSTAT=ACCEPTED:mailto:" + who + "@example.org\n"),
            "Ann@example.org", "me@example.org");
    };
    // Eve's answer lies in junk and can't be what the meeting rests on. Carl's comes later and
    // makes it a meeting that is on.
    Receive(1, answer("eve"), "eve@example.org", junk);
    Receive(2, answer("carl"), "carl@example.org");
    EXPECT_THAT(Meeting(), ElementsAre("REPLY||0"));
}

// A forged cancellation lands there as well as an invitation that nobody wants.
TEST_F(Meetings, WhatLiesInJunkIsOffUntilItIsAcceptedAndChangesNothing) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    Receive(1, Calendar("REQUEST", kTimes + "SUMMARY:Plan\n" + kMe));
    // Both are newer than the plan and seem to come from Ann, but from junk they change nothing.
    Receive(2, Calendar("CANCEL", ""), "ann@example.org", junk);
    Receive(3, Calendar("REQUEST", kTimes + "SUMMARY:Forged\n" + kMe), "ann@example.org", junk);
    // A new meeting from junk gets a row with flag 3, so that its card has something to show and
    // to answer.
    Receive(4, Calendar("REQUEST", kTimes + "SUMMARY:You have won\n" + kMe, "prize"), "ann@example.org",
            junk);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Plan|0", "REQUEST|You have won|3"));
    // The answer in Sent shows that the person wants it, and the meeting is on though its mail
    // still lies in junk.
    Receive(5, Calendar("REPLY", "ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@example.org\n", "prize"),
            "me@example.org", m_sent);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Plan|0", "REQUEST|You have won|0"));
}

// A colleague can put mail of any sender into a folder that he shares.
TEST_F(Meetings, WhatLiesInAFolderOfOthersChangesOnlyWhatCameFromThere) {
    const int team = AddFolderOfOthers("Others/carol/Team");
    Receive(1, Calendar("REQUEST", kTimes + "SUMMARY:Plan\n" + kMe + kCarl));
    // The folder belongs to somebody else, who can put in what they like. Neither Carl's answer
    // nor Ann's cancellation from there reaches a meeting that came by the person's own inbox.
    Receive(2, Calendar("REPLY", "ATTENDEE;PARTSTAT=DECLINED:mailto:carl@example.org\n"), "carl@example.org",
            team);
    Receive(3, Calendar("CANCEL", ""), "ann@example.org", team);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Plan|0"));
    EXPECT_THAT(Attendees(), ElementsAre("carl@example.org||1", "me@example.org|NEEDS-ACTION|0"));

    // Also when somebody has tidied up there.
    Receive(4, Calendar("REQUEST", kTimes + "SUMMARY:Fair\n", "fair"), "ann@example.org", team);
    Writer().ASyncDeleteEMailContent(4);
    Receive(5, Calendar("CANCEL", "", "fair"), "ann@example.org", team);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Plan|0", "CANCEL|Fair|1"));
}

TEST_F(Meetings, WhatIsTakenOutOfJunkCounts) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    const std::string update = Calendar("REQUEST", kTimes + "SUMMARY:Moved\n" + kMe);
    Receive(1, Calendar("REQUEST", kTimes + "SUMMARY:Plan\n" + kMe));
    Receive(2, update, "ann@example.org", junk);
    Receive(3, Calendar("REQUEST", kTimes + "SUMMARY:Lunch\n" + kMe, "lunch"), "ann@example.org", junk);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Plan|0", "REQUEST|Lunch|3"));
    id_set_t links;
    for (const std::string& id :
         Sql("select recordId from emailFolderLinkBean_t where folderId = " + std::to_string(junk)))
        links.insert(std::stoi(id));
    // Lunch has its row already, so its flag changes at once. The update to the plan was passed
    // over while it lay in junk, so the subject is still the old one until its text is there
    // again.
    Writer().AsyncMoveLinks(links, m_inbox, {});
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Plan|0", "REQUEST|Lunch|0"));

    // Each part that is asked for gets the text of mail 2, the one that was passed over.
    Writer().ASyncFindMissingMeetings([&](const auto& parts) { // the server has the text
        for (const auto& part : parts)
            Writer().ASyncCalendarSaved(part->contentid, part->m_key,
                                        boost::make_shared<std::string>(update));
    });
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Moved|0", "REQUEST|Lunch|0"));
}

// Other programs and filters make Spam and Trash folders of their own.
TEST_F(Meetings, WhatLiesInASecondSpamOrTrashFolderIsOffUntilItIsTakenOut) {
    // The second member is the flag that is expected. The innermost name that means something
    // decides: "Trash/Spam" is junk, "Trash/A/B" has nothing of its own and goes by "Trash", two
    // levels up. "Work" shows that other folders aren't touched.
    const std::pair<std::string, std::string> cases[] = {
        {"Spam", "3"},          {"INBOX/Spam", "3"}, {"Junk/Old", "3"},  {"Trash/Spam", "3"},
        {"Deleted Items", "4"}, {"Trash/Old", "4"},  {"Trash/A/B", "4"}, {"Work", "0"}};
    std::vector<std::string> names;
    for (const auto& [name, flag] : cases)
        names.push_back(name);
    auto ids = ListFolders(names);
    for (unsigned number = 0; const auto& [name, flag] : cases) {
        Receive(++number, Calendar("REQUEST", kTimes + kMe, name), "stranger@example.org", ids[name]);
        const std::string query = "select flag from emailMeetingBean_t where meetingid='" + name + "'";
        EXPECT_THAT(Query(query), ElementsAre(flag)) << name;
        // The highest link is that of the mail just stored.
        Writer().AsyncMoveLinks({std::stoi(Sql("select max(recordId) from emailFolderLinkBean_t").at(0))},
                                m_inbox, {});
        EXPECT_THAT(Query(query), ElementsAre("0")) << name;
    }
}

TEST_F(Meetings, WhatThePersonHasDeletedStaysSoOverJunk) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    Receive(1, Calendar("REQUEST", kTimes + kMe));
    // Deleted by the person, so flag 1. Moving the mail to junk and back would otherwise set it to
    // 3 and then to 0, and the meeting would be on again.
    Writer().ASyncUpdateMeetingFlag("m", meeting_flag_deleted);
    for (const int folder : {junk, m_inbox}) {
        Writer().AsyncMoveLinks({std::stoi(Sql("select recordId from emailFolderLinkBean_t").at(0))}, folder,
                                {});
        EXPECT_THAT(Meeting(), ElementsAre("REQUEST||1"));
    }
}

TEST_F(Meetings, WhatComesBackFromJunkByWayOfTheTrashCounts) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    Receive(1, Calendar("REQUEST", kTimes + kMe));
    // From junk to the trash the flag stays 3 and doesn't become one for the trash. Back in the
    // inbox the meeting is on.
    for (const auto& [folder, meeting] :
         {std::pair(junk, "REQUEST||3"), {m_trash, "REQUEST||3"}, {m_inbox, "REQUEST||0"}}) {
        Writer().AsyncMoveLinks({std::stoi(Sql("select recordId from emailFolderLinkBean_t").at(0))}, folder,
                                {});
        EXPECT_THAT(Meeting(), ElementsAre(meeting));
    }
}

// The server then has it as another mail. A new device finds it there at once.
TEST_F(Meetings, WhatAnotherDeviceThrowsAwayBeforeItIsKnownIsOffUntilItIsTakenBack) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    // For a folder other than the trash, the mail is stored there, is gone and then comes anew in
    // the trash under the same number. For the trash itself it is found just there, as on a new
    // device.
    const auto throwAway = [&](unsigned number, const std::string& id, int folder) {
        const std::string invitation = Calendar("REQUEST", kTimes + kMe, id);
        if (folder != m_trash) {
            Receive(number, invitation, "ann@example.org", folder);
            Writer().AsyncMailsGone(folder, 0, {number}, {});
        }
        Receive(number, invitation, "ann@example.org", m_trash);
    };
    throwAway(1, "seen", m_inbox);
    throwAway(2, "spam", junk);
    throwAway(3, "unseen", m_trash);
    const auto ids = [&] {
        return Query("select meetingid from emailMeetingBean_t where flag = 0 order by 1");
    };
    // "seen" was in the calendar before its mail was thrown away and stays. "spam" and "unseen"
    // were never on here, so the copy in the trash doesn't put them on.
    EXPECT_THAT(ids(), ElementsAre("seen"));
    EXPECT_THAT(m_account.Services().MeetingManager()->GetDisplayMeetingList(0, INT_MAX).size(), 1u);

    // "spam" is taken back by another device, where it disappears and comes anew in the inbox;
    // "unseen" is moved here. Both ways must put the meeting on.
    Writer().AsyncMailsGone(m_trash, 0, {2}, {});
    Receive(2, Calendar("REQUEST", kTimes + kMe, "spam"));
    Writer().AsyncMoveLinks(
        {std::stoi(Sql("select recordId from emailFolderLinkBean_t where emailUID = 3").at(0))}, m_inbox, {});
    EXPECT_THAT(ids(), ElementsAre("seen", "spam", "unseen"));
}

TEST_F(Meetings, WhatIsTakenFromTheTrashGivesWayToNoOtherSender) {
    // The service has invited while its mail lay in the trash. After it is taken out, the service
    // counts as the inviter, and Carl's newer invitation in Ann's name isn't the one that is on.
    Receive(1, Calendar("REQUEST", kTimes + "SUMMARY:Plan\n" + kMe), "service@example.org", m_trash);
    Writer().AsyncMoveLinks({std::stoi(Sql("select recordId from emailFolderLinkBean_t").at(0))}, m_inbox,
                            {});
    Receive(2, Calendar("REQUEST", kTimes + "SUMMARY:Forged\n" + kMe), "carl@example.org");
    EXPECT_THAT(Query("select subject from emailMeetingBean_t where flag = 0"), ElementsAre("Plan"));
}

// As on the telephone, before this program has read anything of it.
TEST_F(Meetings, WhatLiesInTheTrashIsOnWhenAnythingElseSaysSoWhicheverIsReadFirst) {
    const std::string series = kTimes + "RRULE:FREQ=DAILY;COUNT=3\nSUMMARY:Plan\n" + kMe;
    const std::string day = "RECURRENCE-ID:19970702T200000Z\n";
    const auto answer = [](const std::string& status) {
        return "ATTENDEE;PARTSTAT=" + status + ":mailto:me@example.org\n";
    };
    struct mail_t {
        int folder;
        std::string method, lines;
    };
    // The expected text is the subject and the days. A yes or a "perhaps" in Sent puts on what
    // lies in the trash, even one for a single day; a no doesn't. An answer from Ann in the inbox
    // and an update there do so too. A cancellation still counts in the trash, as it is as true
    // there as elsewhere. In the last story the yes belongs to the second invitation, after the
    // first was cancelled.
    const std::tuple<std::string, std::vector<mail_t>> stories[] = {
        {"Plan 1 2 3 ", {{m_trash, "REQUEST", series}, {m_sent, "REPLY", answer("ACCEPTED")}}},
        {"Plan 1 2 3 ", {{m_trash, "REQUEST", series}, {m_sent, "REPLY", answer("TENTATIVE")}}},
        {"", {{m_trash, "REQUEST", series}, {m_sent, "REPLY", answer("DECLINED")}}},
        {"Plan 1 2 3 ", {{m_trash, "REQUEST", series}, {m_sent, "REPLY", day + answer("ACCEPTED")}}},
        {"", {{m_trash, "REQUEST", series}, {m_sent, "REPLY", day + answer("DECLINED")}}},
        {"Plan 1 2 3 ",
         {{m_trash, "REQUEST", series},
          {m_inbox, "REPLY", kTimes + "ATTENDEE;PARTSTAT=ACCEPTED:mailto:ann@example.org\n"}}},
        // Updates
        {"Moved 1 2 3 ", {{m_trash, "REQUEST", series}, {m_inbox, "REQUEST", series + "SUMMARY:Moved\n"}}},
        {"Moved 1 2 3 ", {{m_inbox, "REQUEST", series}, {m_trash, "REQUEST", series + "SUMMARY:Moved\n"}}},
        {"Plan 1 3 4 ",
         {{m_trash, "REQUEST", series}, {m_inbox, "REQUEST", "DTSTART:19970704T200000Z\n" + day + kMe}}},
        // Cancellations
        {"", {{m_inbox, "REQUEST", series}, {m_trash, "CANCEL", kMe}}},
        {"Plan 1 3 ", {{m_inbox, "REQUEST", series}, {m_trash, "CANCEL", day + kMe}}},
        {"", {{m_trash, "REQUEST", series}, {m_inbox, "CANCEL", day + kMe}}},
        {"Plan 1 2 3 ",
         {{m_inbox, "REQUEST", series},
          {m_inbox, "CANCEL", kMe},
          {m_trash, "REQUEST", series},
          {m_sent, "REPLY", answer("ACCEPTED")}}},
    };
    unsigned last = 0;
    for (const auto& [expected, mails] : stories) {
        // "2143" swaps neighbours, so with two mails it is the same as the newest first. Digits
        // without a mail are passed over.
        for (const std::string order : {"1234", "4321", "2143"}) {
            const std::string id = "m" + std::to_string(last);
            for (const char number : order) {
                if (number > '0' + int(mails.size()))
                    continue;
                const auto& [folder, method, lines] = mails[number - '1'];
                // Answers in Sent are the person's; all else is from Ann.
                Receive(last + number - '0', Calendar(method, lines, id),
                        folder == m_sent ? "me@example.org" : "ann@example.org", folder);
            }
            last += 10;
            Settle();
            std::string shown;
            // The subject goes in front of the first day only, since the text is empty until then.
            // A meeting that isn't shown leaves it empty.
            for (const auto& item : m_account.Services().MeetingManager()->GetDisplayMeetingList(0, INT_MAX))
                if (item.meeting->GetMeetingId() == id)
                    shown += (shown.empty() ? item.meeting->GetSubject() + " " : "") +
                             std::to_string((item.start - kStart) / 86400 + 1) + " ";
            EXPECT_EQ(shown, expected) << id << " in the order " << order;
        }
    }
}

// Where folders are labels, it stays the same mail.
TEST_F(Meetings, WhatAnotherDeviceTakesFromTheTrashByItsLabelCounts) {
    const auto lieIn = [&](int folder, unsigned uid) {
        Store(folder,
              {{.uid = uid,
                .record = {{"gmail", Json::object{{"x-gm-msgid", "5"}, {"x-gm-thrid", "7"}}},
                           {"body", Part("1", "text/calendar", {}, Calendar("REQUEST", kTimes + kMe))}}}});
    };
    lieIn(m_trash, 1);
    EXPECT_THAT(Query("select meetingid from emailMeetingBean_t where flag = 0"), IsEmpty());
    // The mail gets the inbox as a second label before it loses the trash. No new mail comes by
    // this, so the change of folder itself has to set off the search for the missing text.
    lieIn(m_inbox, 2);
    Writer().AsyncMailsGone(m_trash, 0, {1}, {});
    Writer().ASyncFindMissingMeetings([&](const auto& parts) { // the server has the text
        for (const auto& part : parts)
            Writer().ASyncCalendarSaved(part->contentid, part->m_key,
                                        boost::make_shared<std::string>(Calendar("REQUEST", kTimes + kMe)));
    });
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
}

TEST_F(Meetings, WhatThePersonFilesAsJunkIsOffUnlessTheyHaveSaidYes) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    Receive(1, Calendar("REQUEST", kTimes + kMe, "prize"));
    Receive(2, Calendar("REQUEST", kTimes + kMe, "lunch"));
    // The yes to lunch is what sets it apart from the other three: it is a word of the person on
    // that meeting and outweighs the folder.
    Writer().ASyncUpdateMeetingResponse("lunch", "me@example.org", ical_response_accepted);
    // The answer to a meeting that the person has never made.
    Receive(3,
            boost::replace_all_copy(
                Calendar("REPLY", kTimes + "ATTENDEE;PARTSTAT=ACCEPTED:mailto:carl@example.org\n", "pills"),
                "Ann@", "me@"),
            "carl@example.org");
    // And anybody can invite in the person's name.
    Receive(4, boost::replace_all_copy(Calendar("REQUEST", kTimes + kMe, "resigning"), "Ann@", "me@"),
            "me@example.org");
    // First all mails go to junk, then all come back. In junk the second meeting alone stays on;
    // the one known by Carl's answer and the one in the person's own name go off like the prize.
    // Back in the inbox all four are on.
    for (const int folder : {junk, m_inbox}) {
        id_set_t links;
        for (const std::string& id : Sql("select recordId from emailFolderLinkBean_t"))
            links.insert(std::stoi(id));
        Writer().AsyncMoveLinks(links, folder, {});
        const std::string flag = folder == junk ? "3" : "0";
        EXPECT_THAT(Meeting(),
                    ElementsAre("REQUEST||" + flag, "REQUEST||0", "REPLY||" + flag, "REQUEST||" + flag));
    }
}

// The server then has it as another mail.
TEST_F(Meetings, WhatAnotherDeviceTakesOutOfJunkCounts) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    // The mail comes with the same number in junk and then in the inbox, without any word that the
    // first is gone. The copy in the inbox is enough to put the meeting on.
    for (const int folder : {junk, m_inbox})
        Receive(1, Calendar("REQUEST", kTimes + kMe), "ann@example.org", folder);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
}

TEST_F(Meetings, WhatAnotherDeviceFilesAsJunkIsOffUnlessThePersonHasSaidYes) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    // The first round is the inbox, where both are on. Then lunch is accepted and both mails are
    // gone. The second round finds them in junk: the prize goes off and lunch stays, so the yes
    // must outlast the mail to which it was given.
    for (const int folder : {m_inbox, junk}) {
        Receive(1, Calendar("REQUEST", kTimes + kMe, "prize"), "ann@example.org", folder);
        Receive(2, Calendar("REQUEST", kTimes + kMe, "lunch"), "ann@example.org", folder);
        EXPECT_THAT(Meeting(), ElementsAre(folder == junk ? "REQUEST||3" : "REQUEST||0", "REQUEST||0"));
        Writer().ASyncUpdateMeetingResponse("lunch", "me@example.org", ical_response_accepted);
        Writer().AsyncMailsGone(m_inbox, 0, {1, 2}, {});
    }
}

TEST_F(Meetings, WhatLiesInJunkGivesWayToAnInvitationThatIsFetchedLater) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    for (unsigned number = 1; const char* method : {"REQUEST", "CANCEL"}) {
        // The stranger's mail is newer by ten and read first. From junk it may hold back nothing:
        // Ann's older invitation has to replace it, even when the stranger's was a cancellation.
        Receive(number + 10, Calendar(method, kTimes + "SUMMARY:Forged\n" + kMe, method),
                "stranger@example.org", junk);
        Receive(number++, Calendar("REQUEST", kTimes + "SUMMARY:Plan\n" + kMe, method));
    }
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Plan|0", "REQUEST|Plan|0"));
}

TEST_F(Meetings, SingleDaysOfOneMailStandAfterAnInvitationInJunk) {
    const int junk = m_account.AddFolder("Junk", folder_junk);
    const auto day = [](const std::string& date) {
        return "RECURRENCE-ID:" + date + "T200000Z\nDTSTART:" + date + "T200000Z\n" + kMe;
    };
    Receive(1, Calendar("REQUEST", kTimes + kMe), "stranger@example.org", junk);
    // One mail with two single days, the 1st and the 8th. The first replaces what came from junk;
    // the second belongs to the same mail and has to join it instead of replacing it again.
    Receive(2, Calendar("REQUEST", day("19970701") + "END:VEVENT\nBEGIN:VEVENT\nUID:m\n" + day("19970708")));
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
}

// Not even in the name of another attendee.
TEST_F(Meetings, AnAnswerCountsOnlyFromWhomItNames) {
    const auto answer = [](const std::string& who) {
        return Calendar("REPLY", "ATTENDEE;PARTSTAT=DECLINED:mailto:" + who + "\n");
    };
    Receive(1, Calendar("REQUEST", kTimes + kCarl + "ATTENDEE:mailto:dora@example.org\n"));
    // The name before "@" is Carl's, but the host is another, so the answer isn't his.
    Receive(2, answer("carl@example.org"), "carl@evil.example");
    const auto attendees = [&](const std::string& answer) {
        return ElementsAre("carl@example.org||1", "dora@example.org|" + answer, "me@example.org||2");
    };
    // Both are at example.org, yet Carl can't decline for Dora.
    Receive(4, answer("dora@example.org"), "carl@example.org");
    EXPECT_THAT(Attendees(), attendees("|0"));
    // "dora.lee" at the same host is taken for Dora. Mail 3 is older than the refused mail 4 and
    // counts all the same, so a refused answer leaves no trace by which later ones are judged.
    Receive(3, answer("dora@example.org"), "dora.lee@example.org"); // under her other address
    EXPECT_THAT(Attendees(), attendees("DECLINED|0"));
}

// Of whom a mail names together, the server has vouched for one alone, and of a host's name for nobody.
TEST_F(Meetings, AStrangerWhoNamesASecondSenderOrAHostAnswersForNobody) {
    Receive(1, Calendar("REQUEST",
                        kTimes + "ATTENDEE:mailto:ann@example.com\nATTENDEE:mailto:bob@example.org\n"));
    const auto answer = [](const std::string& attendee) {
        return Calendar("REPLY", "ATTENDEE;PARTSTAT=DECLINED:mailto:" + attendee + "\n");
    };
    // In mails 2 and 3 the guest's name stands in one address and the guest's host in the other,
    // so each half fits but no single address does. Mail 4 has a host's name for a sender and
    // nothing before it.
    Receive(2, answer("ann@example.com"), "ann@stranger.example, eve@example.com");
    Receive(3, answer("bob@example.org"), "eve@stranger.example, eve@example.org");
    Receive(4, answer("bob@example.org"), "example.org");
    EXPECT_THAT(Attendees(), ElementsAre("ann@example.com||0", "bob@example.org||0", "me@example.org||2"));
}

// There a second address is had for nothing, and may differ by a dot. Nobody knows all such providers.
TEST_F(Meetings, NobodyAnswersForAnotherCustomerOfAProvider) {
    const auto answer = [](const std::string& attendee) {
        return Calendar("REPLY", "ATTENDEE;PARTSTAT=DECLINED:mailto:" + attendee + "\n");
    };
    const std::vector<std::array<std::string, 3>> mailboxes{
        // a guest, another customer, the guest otherwise written
        {"ann.berg@proton.me", "annberg@proton.me", "ann.berg+work@proton.me"},
        {"ben.lee@gmail.com", "eve.lee@gmail.com", "benlee@gmail.com"},
        {"cem@small-provider.example", "eve@small-provider.example", "cem@small-provider.example"}};
    std::string guests;
    for (const auto& mailbox : mailboxes)
        guests += "ATTENDEE:mailto:" + mailbox[0] + "\n";
    Receive(1, Calendar("REQUEST", kTimes + guests));
    unsigned number = 2;
    for (const auto& [guest, other, same] : mailboxes) {
        // The refused answer comes first and has the lower number; the row must still be empty
        // then. The same no from the guest's own mailbox counts right after.
        Receive(number++, answer(guest), other);
        EXPECT_THAT(Attendees(), Contains(guest + "||0"));
        Receive(number++, answer(guest), same);
        EXPECT_THAT(Attendees(), Contains(guest + "|DECLINED|0"));
    }
}

// Every attendee knows its id, and anybody can write in the person's name.
TEST_F(Meetings, ThePersonsOwnIsChangedByNoMailThatThePersonHasNotSent) {
    const int filed = m_account.AddFolder("Lists", folder_normal);
    const auto own = [](const std::string& method, const std::string& lines) {
        return boost::replace_all_copy(Calendar(method, lines), "Ann@example.org", "me@example.org");
    };
    // Sent by the person, so the meeting is theirs. Being in Sent is what proves it, not the
    // address.
    Receive(1, own("REQUEST", kTimes + "SUMMARY:Plan\n" + kCarl), "me@example.org", m_sent);
    // Requests and cancellations in the person's name arrive in the inbox and in an ordinary
    // folder, where any sender could have put them. Mail 9 from Sent shows that the person still
    // can cancel.
    for (unsigned number = 2; const int folder : {m_inbox, filed}) {
        Receive(number++, own("REQUEST", kTimes + "SUMMARY:Forged\n" + kCarl), "me@example.org", folder);
        Receive(number++, own("CANCEL", ""), "me@example.org", folder);
    }
    EXPECT_THAT(Query("select subject, flag from emailMeetingBean_t"), ElementsAre("Plan|0"));
    Receive(9, own("CANCEL", ""), "me@example.org", m_sent);
    EXPECT_THAT(Meeting(), ElementsAre("CANCEL|Plan|1"));
}

// It would otherwise be read as the meeting's own time.
TEST_F(Meetings, AProposedTimeStandsInItsMailAlone) {
    // Carl declines the meeting as it is and proposes the next day at 14:00. He does so twice, so
    // that two mails have to be told apart.
    const std::string carl = "ATTENDEE;PARTSTAT=DECLINED:mailto:carl@example.org\n";
    const std::string proposal =
        Calendar("COUNTER", "DTSTART:19970702T140000Z\nDTEND:19970702T150000Z\n" + carl);
    Receive(1, Calendar("REQUEST", kTimes + kMe + kCarl));
    for (const unsigned number : {2, 3})
        Receive(number, proposal, "carl@example.org");
    // The meeting keeps its time and its reminder. Each proposal has a row of its own with flag 1
    // and no reminder, for its card alone.
    EXPECT_THAT(
        Query("select flag, alerttime != 0, datetime(starttime, 'unixepoch') from emailMeetingBean_t"),
        ElementsAre("0|1|1997-07-01 20:00:00", "1|0|1997-07-02 14:00:00", "1|0|1997-07-02 14:00:00"));
    // The answer within the proposal does count for the meeting: Carl won't come at the present
    // time.
    EXPECT_THAT(Attendees(), ElementsAre("carl@example.org|DECLINED|1", "me@example.org|NEEDS-ACTION|0"));
}

// Whoever declines it would otherwise decline the meeting.
TEST_F(Meetings, AProposedPlaceStandsInItsMailAlone) {
    const std::string maybe = "ATTENDEE;PARTSTAT=TENTATIVE:mailto:carl@example.org\n";
    Receive(1, Calendar("REQUEST", kTimes + kMe + kCarl));
    // The time is that of the meeting and just the place differs, so comparing times alone would
    // take it for an answer to the meeting itself.
    Receive(2, Calendar("COUNTER", kTimes + "LOCATION:Garden\n" + maybe), "carl@example.org");
    EXPECT_THAT(Query("select meetingmethod, address, flag from emailMeetingBean_t order by flag"),
                ElementsAre("REQUEST||0", "COUNTER|Garden|1"));
}

// Some programs write nothing else into the mail. The series' card would tell its first day.
TEST_F(Meetings, AnAnswerToOneDayOfASeriesTellsOfThatDayInItsMailAlone) {
    // Nine days, from the 1st to the 9th. Carl declines the 1st, which is also the series' own
    // start, and the 4th.
    Receive(1, Calendar("REQUEST", kTimes + "SUMMARY:Round\nRRULE:FREQ=DAILY;COUNT=9\n" + kMe + kCarl));
    for (unsigned number = 2; const std::string day : {"01", "04"}) {
        const std::string start = ":199707" + day + "T200000Z\n";
        Receive(number++,
                Calendar("REPLY", "RECURRENCE-ID" + start + "DTSTART" + start +
                                      "ATTENDEE;PARTSTAT=DECLINED:mailto:carl@example.org\n"),
                "carl@example.org");
    }
    // The answers name no subject; "Round" comes from the series. Each has a row with its own day,
    // off and without a reminder, and the series is untouched.
    EXPECT_THAT(Query("select flag, alerttime != 0, subject, datetime(starttime, 'unixepoch') "
                      "from emailMeetingBean_t order by starttime, flag"),
                ElementsAre("0|1|Round|1997-07-01 20:00:00", "1|0|Round|1997-07-01 20:00:00",
                            "1|0|Round|1997-07-04 20:00:00"));
    // For the series Carl has no answer, since a no to two days is none to the other seven.
    EXPECT_THAT(Query("select response from emailMeetingResponseBean_t where email = 'carl@example.org' "
                      "order by meetingid"),
                ElementsAre("", "DECLINED", "DECLINED"));
    json11::Json::object card;
    CEMailMeetingRender(m_account.Context(), 3, Sql("select meetingid from emailAttachmentPartBean_t")[2])
        .GetJson(card);
    EXPECT_TRUE(card["isOneOfSeries"].bool_value()); // or it would offer to change a meeting
    EXPECT_FALSE(card["hasConflict"].bool_value());  // with the series itself
}

// Carl reads the invitation after the meeting was moved, and before he finds the mail that says so.
TEST_F(Meetings, AnAnswerToTheFormerTimeIsNoneToTheNewOne) {
    const auto own = [&](const std::string& method, const std::string& lines) {
        return boost::replace_all_copy(Calendar(method, "SUMMARY:Plan\n" + lines), "Ann@", "me@");
    };
    const std::string moved = "DTSTART:19970702T140000Z\nDTEND:19970702T150000Z\n";
    const std::string yes = "ATTENDEE;PARTSTAT=ACCEPTED:mailto:carl@example.org\n";
    // The meeting goes from 20:00 on the 1st to 14:00 on the 2nd with SEQUENCE 1. Carl's yes has
    // the number 0 and the old time.
    Receive(1, own("REQUEST", kTimes + kCarl), "me@example.org", m_sent);
    Receive(2, own("REQUEST", "SEQUENCE:1\n" + moved + kCarl), "me@example.org", m_sent);
    Receive(3, own("REPLY", "SEQUENCE:0\n" + kTimes + yes), "carl@example.org");
    // His yes is kept in a row for the old time, which is off, so that his mail's card can show
    // what he has accepted. On the meeting itself he still has no answer.
    EXPECT_THAT(Query("select subject, datetime(starttime, 'unixepoch'), flag, response "
                      "from emailMeetingBean_t join emailMeetingResponseBean_t using (meetingid) "
                      "where email = 'carl@example.org' order by flag"),
                ElementsAre("Plan|1997-07-02 14:00:00|0|", "Plan|1997-07-01 20:00:00|1|ACCEPTED"));
    // There is no SEQUENCE in this one, but the time is the new one, which is enough.
    Receive(4, own("REPLY", moved + yes), "carl@example.org"); // not every program repeats the number
    EXPECT_THAT(Query("select response from emailMeetingResponseBean_t where email = 'carl@example.org'"),
                ElementsAre("ACCEPTED", "ACCEPTED"));
}

// It was given on a train, and goes after the organizer has moved the meeting.
TEST_F(Meetings, AnAnswerThatHadToWaitIsNoneToTheTimeOfAMeetingMovedMeanwhile) {
    const std::string moved = "SEQUENCE:1\nDTSTART:19970702T140000Z\nSUMMARY:Moved\n";
    // The answer's number is the meeting's id. A no that counted would give flag 1, a yes would
    // stand in the answer, so both kinds have to be tried.
    for (unsigned number = 1; const auto answer : {ical_response_declined, ical_response_accepted}) {
        const std::string id = std::to_string(answer), said = CEMailMeetingResponseInfo::TextOf(answer);
        Receive(number++, Calendar("REQUEST", kTimes + kMe, id));
        // The answer is given in this program at once, and the mail that tells it is mail 3 of the
        // round. The move in between asks anew, so when the mail with the former time is found in
        // Sent, it must not bring the old answer back.
        Writer().ASyncUpdateMeetingResponse(id, "me@example.org", answer);
        Receive(number++, Calendar("REQUEST", moved + kMe, id));
        Receive(number++,
                Calendar("REPLY", kTimes + "ATTENDEE;PARTSTAT=" + said + ":mailto:me@example.org\n", id),
                "me@example.org", m_sent);
    }
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Moved|0", "REQUEST|Moved|0"));
    EXPECT_THAT(Attendees(), Each("me@example.org|NEEDS-ACTION|0"));
}

// A new device reads the newest mail first, or the inbox before Sent.
TEST_F(Meetings, AnAnswerToTheFormerTimeIsNoneToTheNewOneWhicheverIsReadFirst) {
    const std::string first = "SEQUENCE:0\n" + kTimes, moved = "SEQUENCE:1\nDTSTART:19970702T140000Z\n";
    const std::string carl = "ATTENDEE;PARTSTAT=ACCEPTED:mailto:carl@example.org\n";
    const auto own = [&](const std::string& method, const std::string& lines, const std::string& id) {
        return boost::replace_all_copy(Calendar(method, lines, id), "Ann@", "me@");
    };
    // For "late" Carl's yes is to the old time and is read before the moved meeting. It may count
    // for nothing once that is known.
    Receive(3, own("REPLY", first + carl, "late"), "carl@example.org");
    Receive(2, own("REQUEST", moved + kCarl, "late"), "me@example.org", m_sent);
    // For "both" there are two: the newer is to the old time, the older to the new one. The newer
    // must not push out the one that fits, which is why Carl counts as accepted.
    Receive(6, own("REPLY", first + carl, "both"), "carl@example.org"); // a click on the older mail, too
    Receive(5, own("REPLY", moved + carl, "both"), "carl@example.org");
    Receive(4, own("REQUEST", moved + kCarl, "both"), "me@example.org", m_sent);
    EXPECT_THAT(Query("select meetingid, response from emailMeetingResponseBean_t "
                      "where email = 'carl@example.org' order by 1"),
                ElementsAre("both|ACCEPTED", "late|"));

    const std::string no = "ATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n";
    // The person's own no to the former time, read first. If it counted, the flag would be 1.
    Receive(8, Calendar("REPLY", first + no, "mine"), "me@example.org", m_sent);
    Receive(7, Calendar("REQUEST", moved + kMe, "mine"));
    EXPECT_THAT(Query("select flag, response from emailMeetingBean_t join emailMeetingResponseBean_t "
                      "using (meetingid) where meetingid = 'mine'"),
                ElementsAre("0|NEEDS-ACTION"));
}

// As Outlook writes them. A new device reads the newest mail first.
TEST_F(Meetings, AnAnswerToTheFormerTimeIsCalledLikeTheMeetingThoughItIsReadFirst) {
    const auto own = [](const std::string& method, const std::string& lines) {
        return boost::replace_all_copy(Calendar(method, lines), "Ann@", "me@");
    };
    const std::string moved = "SEQUENCE:1\nDTSTART:19970702T140000Z\n";
    // Two answers with different times are read before the invitation, each with its answer in
    // front of the title. The first makes the meeting; Carl's is to the former time and gets a row
    // of its own.
    Receive(3,
            own("REPLY", moved + "SUMMARY:Tentative: Roadmap\n"
                                 "ATTENDEE;PARTSTAT=TENTATIVE:mailto:dora@example.org\n"),
            "dora@example.org");
    Receive(2,
            own("REPLY", "SEQUENCE:0\n" + kTimes +
                             "SUMMARY:Accepted: Roadmap\n"
                             "ATTENDEE;PARTSTAT=ACCEPTED:mailto:carl@example.org\n"),
            "carl@example.org");
    // The invitation names the meeting properly. That title has to reach the row of Carl's answer
    // too, which no later mail of his would correct.
    Receive(1, own("REQUEST", moved + "SUMMARY:Roadmap\n" + kCarl), "me@example.org", m_sent);
    Settle();
    json11::Json::object card;
    // The second part belongs to the second mail read, Carl's, which also has the number 2.
    CEMailMeetingRender(m_account.Context(), 2, Sql("select meetingid from emailAttachmentPartBean_t")[1])
        .GetJson(card);
    EXPECT_EQ(card["topic"].string_value(), "Roadmap");
    EXPECT_TRUE(card["isOneOfSeries"].bool_value()); // it stands for no meeting
}

// The person is invited to one date of a series, and answers on the phone.
TEST_F(Meetings, AnAnswerToOneDateIsNoneToTheTimeToWhichItIsMovedWhicheverIsReadFirst) {
    unsigned last = 0;
    // In the first round mail 3 moves the date to the 5th, in the second it repeats the old time.
    // Each is read in all six orders, twelve meetings in all.
    for (const std::string moved : {"DTSTART:19970705T140000Z\nDTEND:19970705T150000Z\n", ""})
        for (const std::string order : {"123", "132", "213", "231", "312", "321"}) {
            const std::string id = std::to_string(last), date = "RECURRENCE-ID:19970701T200000Z\n";
            for (const char mail : order)
                if (mail == '2')
                    Receive(last + 2,
                            Calendar("REPLY",
                                     kTimes + date + "ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@example.org\n",
                                     id),
                            "me@example.org", m_sent);
                else
                    Receive(last + mail - '0',
                            Calendar("REQUEST", (mail == '1' || moved.empty() ? kTimes : moved) + date + kMe,
                                     id));
            // The yes in mail 2 is to 20:00 on the 1st. It stands if that time is kept and falls
            // if it is moved. The RECURRENCE-ID is the same throughout, so it can't decide this.
            EXPECT_THAT(
                Query("select response from emailMeetingResponseBean_t where meetingid = '" + id + "'"),
                ElementsAre(moved.empty() ? "ACCEPTED" : "NEEDS-ACTION"))
                << order << moved;
            last += 10;
        }
}

// Some organizers' programs keep the answers of a meeting that is moved. This one was given on the phone.
TEST_F(Meetings, AYesThatTheOrganizerKeepsForTheNewTimeCountsThoughItIsReadLater) {
    // The organizer's word for the person isn't enough for a yes. Here the person's own yes is
    // found later, though to the former time. The two together make it count: the person has said
    // it, and the organizer has kept it for the new time.
    Receive(3, Calendar("REQUEST", "SEQUENCE:1\nDTSTART:19970702T140000Z\n"
                                   "ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@example.org\n"));
    Receive(2,
            Calendar("REPLY", "SEQUENCE:0\n" + kTimes + "ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@example.org\n"),
            "me@example.org", m_sent);
    EXPECT_THAT(Attendees(), ElementsAre("me@example.org|ACCEPTED|0"));
}

// The person may correct the place before that mail has been read.
TEST_F(Meetings, AnAnswerCountsThoughAnUpdateHasRepeatedTheOneBefore) {
    // An empty second argument gives a plain attendee; otherwise it carries the answer that the
    // invitation repeats.
    const auto invite = [&](unsigned number, const std::string& answer) {
        const std::string carl = "ATTENDEE" + answer + ":mailto:carl@example.org\n";
        const std::string text = Calendar("REQUEST", kTimes + "SUMMARY:Round\n" + carl);
        Receive(number, boost::replace_all_copy(text, "Ann@", "me@"), "me@example.org", m_sent);
    };
    const auto answer = [&](unsigned number, const std::string& word) {
        const std::string text =
            Calendar("REPLY", "ATTENDEE;PARTSTAT=" + word + ":mailto:carl@example.org\n");
        Receive(number, boost::replace_all_copy(text, "Ann@", "me@"), "carl@example.org");
    };
    invite(10, "");
    answer(20, "ACCEPTED");
    // The update in mail 40 merely repeats the yes of mail 20. Carl's no in mail 30 lies between
    // the two and is read last. It must be compared with his own yes and not with the date of the
    // update, or it would be thought older.
    invite(40, ";PARTSTAT=ACCEPTED");
    EXPECT_THAT(Attendees(), Contains("carl@example.org|ACCEPTED|0"));
    answer(30, "DECLINED");
    EXPECT_THAT(Attendees(), Contains("carl@example.org|DECLINED|0"));
}

// It was written on a train, where the person couldn't hear of the answer, and went later.
TEST_F(Meetings, AnUpdateThatHadToWaitUndoesNoAnswerGivenMeanwhile) {
    const auto answer = [&](unsigned number, const std::string& word) {
        const std::string text =
            Calendar("REPLY", "ATTENDEE;PARTSTAT=" + word + ":mailto:carl@example.org\n");
        Receive(number, boost::replace_all_copy(text, "Ann@", "me@"), "carl@example.org");
    };
    const auto invite = [&](unsigned number, const std::string& lines) {
        std::string text = Calendar("REQUEST", kTimes + "SUMMARY:Round\n" + lines);
        // The product's name marks the update as written by this program.
        boost::replace_all(text, "VERSION:2.0", "VERSION:2.0\r\nPRODID:" + std::string(kOwnProduct));
        Receive(number, boost::replace_all_copy(text, "Ann@", "me@"), "me@example.org", m_sent);
    };
    invite(10, "ATTENDEE:mailto:carl@example.org\n");
    answer(20, "ACCEPTED");
    answer(30, "DECLINED");
    // The mail's number is 40, after both answers, but it was last changed at 22:13:45. That is
    // second 1700000025, after the yes in mail 20 and before the no in mail 30. The yes it repeats
    // was right when it was written and is outdated when it goes, so the no stands.
    invite(40, "LAST-MODIFIED:20231114T221345Z\nATTENDEE;PARTSTAT=ACCEPTED:mailto:carl@example.org\n");
    EXPECT_THAT(Attendees(), Contains("carl@example.org|DECLINED|0"));
}

// Many organizers' programs ask for an answer with each word. A new device reads the newest mail first, or
// the inbox before Sent.
TEST_F(Meetings, AnUpdateThatLeavesTheTimesLeavesThePersonsAnswer) {
    // Has the same start as kTimes and ends two hours later, so a change of the end alone counts
    // as another time.
    const std::string longer = "DTSTART:19970701T200000Z\nDTEND:19970701T230000Z\n";
    unsigned before = 0;
    // Two answers, three orders and two lengths make twelve meetings. Mail 1 invites, mail 2 is
    // the answer from the phone, and mail 3 changes the room and perhaps the end. The invitations
    // say NEEDS-ACTION each time, which alone must not wipe out an answer.
    for (const std::string answer : {"ACCEPTED", "DECLINED"})
        for (const std::string order : {"123", "321", "132"})
            for (const std::string& times : {kTimes, longer}) {
                const std::string id = std::to_string(before);
                const auto invite = [&](unsigned number, const std::string& lines) {
                    Receive(before + number, Calendar("REQUEST", lines + kMe, id));
                };
                for (const char mail : order)
                    if (mail == '1')
                        invite(1, kTimes + "LOCATION:Room 1\n");
                    else if (mail == '3')
                        invite(3, times + "LOCATION:Room 3\n");
                    else
                        Receive(before + 2,
                                Calendar("REPLY",
                                         kTimes + "ATTENDEE;PARTSTAT=" + answer + ":mailto:me@example.org\n",
                                         id),
                                "me@example.org", m_sent);
                // With the same times the answer stays, and a no keeps the meeting off. With a
                // later end it is asked again and the meeting is on, even after a no. The room is
                // that of mail 3 whatever was read last.
                const bool isKept = times == kTimes;
                EXPECT_THAT(Query("select address, flag, response from emailMeetingBean_t join "
                                  "emailMeetingResponseBean_t using (meetingid) where meetingid = " +
                                  id),
                            ElementsAre("Room 3|" + std::to_string(isKept && answer == "DECLINED") + "|" +
                                        (isKept ? answer : "NEEDS-ACTION")))
                    << answer << order << times;
                before += 10;
            }
}

// The organizer may not have heard yet that the person comes after all.
TEST_F(Meetings, AnUpdateThatRepeatsAFormerNoTakesNothingOff) {
    const auto invite = [&](unsigned number, const std::string& answer) {
        Receive(number, Calendar("REQUEST",
                                 kTimes + "SUMMARY:Round\nATTENDEE" + answer + ":mailto:me@example.org\n"));
    };
    const auto answer = [&](unsigned number, const std::string& word) {
        Receive(number, Calendar("REPLY", "ATTENDEE;PARTSTAT=" + word + ":mailto:me@example.org\n"),
                "me@example.org", m_sent);
    };
    // The no and then the yes come from the person, and the flag follows them: 1, then 0.
    invite(10, "");
    answer(20, "DECLINED");
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Round|1"));
    answer(30, "ACCEPTED");
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Round|0"));
    // The organizer's updates still say DECLINED, and one of them is read out of order. They don't
    // take the meeting off, but the yes isn't shown either, as the two sides disagree: the answer
    // is open.
    for (const unsigned number : {40, 50, 45}) {
        invite(number, ";PARTSTAT=DECLINED");
        EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Round|0"));
        EXPECT_THAT(Attendees(), ElementsAre("me@example.org|NEEDS-ACTION|0"));
    }
    // Now both say yes, so it is shown as one without a new answer.
    invite(60, ";PARTSTAT=ACCEPTED"); // by now the organizer has heard it
    EXPECT_THAT(Attendees(), ElementsAre("me@example.org|ACCEPTED|0"));
    // A no by the person that an update repeats is no disagreement, and the meeting is off.
    answer(70, "DECLINED");
    invite(80, ";PARTSTAT=DECLINED");
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Round|1"));
}

// From the phone, whose answers lie in the Sent folder, while the inbox is read first.
TEST_F(Meetings, AnUpdateThatRepeatsAFormerNoGivesWayToTheYesThatIsReadLater) {
    const auto answer = [&](unsigned number, const std::string& word, const std::string& id) {
        Receive(number, Calendar("REPLY", "ATTENDEE;PARTSTAT=" + word + ":mailto:me@example.org\n", id),
                "me@example.org", m_sent);
    };
    const std::string declined = kTimes + "ATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n";
    // In time the person says no, then yes in mail 3, and the organizer repeats the no in mail 4.
    // The yes is read last and is older than the update, but it is newer than the person's own no,
    // and that is what it must be compared with.
    Receive(1, Calendar("REQUEST", kTimes + kMe));
    answer(2, "DECLINED", "m");
    Receive(4, Calendar("REQUEST", declined));
    answer(3, "ACCEPTED", "m");
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
    Receive(5, Calendar("REQUEST", declined));
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));

    // On a new device, whoever has declined last stays away.
    for (unsigned last = 10; const std::string word : {"ACCEPTED", "DECLINED"}) {
        // The mails are read from the newest to the oldest: update, the last answer, the opposite
        // one before it, the invitation. The person's later word decides, although the update says
        // DECLINED in both rounds.
        const bool isYes = word == "ACCEPTED";
        Receive(last + 4, Calendar("REQUEST", declined, word));
        answer(last + 3, word, word);
        answer(last + 2, isYes ? "DECLINED" : "ACCEPTED", word);
        Receive(last + 1, Calendar("REQUEST", kTimes + kMe, word));
        EXPECT_THAT(Query("select flag from emailMeetingBean_t where meetingid = '" + word + "'"),
                    ElementsAre(isYes ? "0" : "1"));
        last += 10;
    }
}

TEST_F(Meetings, ARepeatedNoTakesBackNoYesThatWasReadFirst) {
    // The yes is known before any invitation. Then come the updates 4 and 2, one newer and one
    // older than it, each repeating a no. Neither is a word of the person, so the meeting is on.
    Receive(3, Calendar("REPLY", kTimes + "ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@example.org\n"),
            "me@example.org", m_sent);
    for (const unsigned number : {4, 2}) // the later update is read first
        Receive(number, Calendar("REQUEST", kTimes + "ATTENDEE;PARTSTAT=DECLINED:mailto:me@example.org\n"));
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
}

// A new device reads the newest mail first, and the invitation of a web calendar lies in no mailbox.
TEST_F(Meetings, AProposedTimeIsNoMeetingAlsoWhenItIsReadFirst) {
    const std::string dora = "ATTENDEE:mailto:dora@example.org\n";
    const auto answer = [](const std::string& method, const std::string& lines, const std::string& who) {
        return Calendar(method, lines + "ATTENDEE;PARTSTAT=" +
                                    (method == "REPLY" ? "ACCEPTED" : "TENTATIVE") + ":mailto:" + who + "\n");
    };
    const std::string meeting = "select flag, alerttime != 0, datetime(starttime, 'unixepoch') "
                                "from emailMeetingBean_t where ";
    const std::string proposed = "DTSTART:19970702T140000Z\nDTEND:19970702T150000Z\n";
    // The proposal is the first thing known of the meeting. Nothing may be on at that time, for
    // the real one isn't known yet.
    Receive(9, answer("COUNTER", proposed, "carl@example.org"), "carl@example.org");
    EXPECT_THAT(Query(meeting + "flag = 0"), IsEmpty());
    // The id under which the proposal's card is kept. It must still lead to the same row when the
    // meeting comes.
    const std::string shown = Sql("select meetingid from emailAttachmentPartBean_t")[0];
    // Dora accepts the meeting as it is, which tells its true time.
    Receive(8, answer("REPLY", kTimes, "dora@example.org"), "dora@example.org");
    // The first round looks at what the answers alone make of it. At its end the invitation is
    // read, and the second round finds the same row as a REQUEST. Carl's answer from the proposal
    // is on the list both times, and the person's own answer is asked for once the invitation
    // names them.
    for (const std::string method : {"REPLY", "REQUEST"}) {
        EXPECT_THAT(Query(meeting + "meetingmethod = '" + method + "'"),
                    ElementsAre("0|1|1997-07-01 20:00:00"));
        EXPECT_THAT(Query("select email, response from emailMeetingResponseBean_t where meetingid = 'm' "
                          "order by 1"),
                    ElementsAre("carl@example.org|TENTATIVE", "dora@example.org|ACCEPTED",
                                method == "REPLY" ? "me@example.org|" : "me@example.org|NEEDS-ACTION"));
        EXPECT_THAT(Query(meeting + "meetingid = '" + shown + "'"), ElementsAre("1|0|1997-07-02 14:00:00"));
        Receive(1, Calendar("REQUEST", kTimes + kMe + kCarl + dora));
    }
}

// The newest mail is read first.
TEST_F(Meetings, WhatIsForgedInThePersonsNameGivesWayToThePerson) {
    for (unsigned number = 1; const std::string method : {"REQUEST", "CANCEL"}) {
        const auto own = [&](const std::string& says, const std::string& subject) {
            return boost::replace_all_copy(
                Calendar(says, kTimes + "SUMMARY:" + subject + "\n" + kCarl, method), "Ann@example.org",
                "me@example.org");
        };
        // What is forged comes to the inbox, newer by ten and read first. What lies in Sent
        // replaces it in both rounds, even a cancellation.
        Receive(number + 10, own(method, "Forged"), "me@example.org");
        Receive(number++, own("REQUEST", "Plan"), "me@example.org", m_sent);
    }
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST|Plan|0", "REQUEST|Plan|0"));
}

// Another device reads the newest mail first.
TEST_F(Meetings, WhatIsCancelledForThoseLeftOutGoesOnForThePerson) {
    const auto own = [](const std::string& method, const std::string& lines, const char* id) {
        return boost::replace_all_copy(Calendar(method, lines, id), "Ann@example.org", "me@example.org");
    };
    const auto receive = [&](unsigned number, const std::string& ics) {
        Receive(number, ics, "me@example.org", m_sent);
    };
    // The extra line says that the cancellation is just for those whom it names. "a" reads it
    // before the invitation, "b" after it, and the person's meeting is on in both.
    const std::string leftOut = kCarl + "X-ZORVAN-GOES-ON:TRUE\n";
    receive(4, own("CANCEL", leftOut, "a"));
    receive(1, own("REQUEST", kTimes + kCarl, "a"));
    receive(2, own("REQUEST", kTimes + kCarl, "b"));
    receive(3, own("CANCEL", leftOut, "b"));
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0", "REQUEST||0"));
    Receive(5, Calendar("REQUEST", kTimes + kMe, "c"));
    // Here Ann cancels for the person. The line changes nothing for somebody who is named in it,
    // so this meeting is off.
    Receive(6, Calendar("CANCEL", kMe + "X-ZORVAN-GOES-ON:TRUE\n", "c"));
    EXPECT_THAT(Query("select flag from emailMeetingBean_t where meetingid = 'c'"), ElementsAre("1"));
}

// Other programs of the person's tell those whom they take off in the same way, only not that it is all over.
TEST_F(Meetings, WhatAnotherProgramCancelsForSomeGoesOnForTheOthers) {
    const std::string dora = "ATTENDEE:mailto:dora@example.org\n";
    const auto receive = [&](unsigned number, const std::string& method, const std::string& lines) {
        Receive(number, boost::replace_all_copy(Calendar(method, lines), "Ann@example.org", "me@example.org"),
                "me@example.org", m_sent);
    };
    receive(2, "REQUEST", kTimes + kCarl + dora);
    // Older than the invitation in mail 2, which lists Carl again, so he stays.
    receive(1, "CANCEL", kTimes + kCarl); // he is invited again since
    EXPECT_THAT(Attendees(), ElementsAre("carl@example.org||1", "dora@example.org||0", "me@example.org||2"));
    // Dora isn't named in this cancellation, so it takes Carl off the list and leaves the meeting
    // on. No line in the mail says so; it follows from comparing the names with the list.
    receive(3, "CANCEL", kTimes + kCarl);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
    EXPECT_THAT(Attendees(), ElementsAre("dora@example.org||0", "me@example.org||2"));
    receive(4, "REQUEST", kTimes + kCarl + dora);
    receive(5, "REQUEST", kTimes + dora); // some invite those who stay first
    // Carl is off the list already, so the cancellation names nobody who is left. That must not be
    // read as the end of the meeting.
    receive(6, "CANCEL", kTimes + kCarl);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
    EXPECT_THAT(Attendees(), ElementsAre("dora@example.org||0", "me@example.org||2"));
    // Dora was the last guest, so now it is over for all. Mail 8 invites her again and puts it on.
    receive(7, "CANCEL", kTimes + dora);
    EXPECT_THAT(Meeting(), ElementsAre("CANCEL||1"));
    receive(8, "REQUEST", kTimes + dora);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
}

// Eve has got the invitation from Dora. Other programs cancel it for those who are taken off.
TEST_F(Meetings, WhomThePersonTakesOffTheListStaysOffItWhenTheirYesComesLate) {
    const std::string dora = "ATTENDEE:mailto:dora@example.org\n",
                      product = "VERSION:2.0\r\nPRODID:" + std::string(kOwnProduct);
    // "here" is cancelled by this program, with its product name and the extra line; "elsewhere"
    // by another one, which has neither and sends no update first. The number runs on, so the
    // mails are read in their order in time.
    for (unsigned number = 0; const std::string id : {"here", "elsewhere"}) {
        const auto say = [&](const std::string& from, const std::string& method, const std::string& lines) {
            std::string ics = boost::replace_all_copy(Calendar(method, kTimes + lines, id), "Ann@", "me@");
            if (from == "me" && id == "here")
                boost::replace_all(ics, "VERSION:2.0", product);
            Receive(++number, ics, from + "@example.org", from == "me" ? m_sent : m_inbox);
        };
        const auto accept = [&](const std::string& guest) {
            say(guest, "REPLY", "ATTENDEE;PARTSTAT=ACCEPTED:mailto:" + guest + "@example.org\n");
        };
        const auto accepted = [&] {
            return Query("select email from emailMeetingResponseBean_t where response = 'ACCEPTED' and "
                         "meetingid = '" +
                         id + "' order by 1");
        };
        say("me", "REQUEST", kCarl + dora);
        if (id == "here")
            say("me", "REQUEST", "SEQUENCE:1\n" + dora);
        say("me", "CANCEL", kCarl + (id == "here" ? "SEQUENCE:1\nX-ZORVAN-GOES-ON:TRUE\n" : ""));
        // Carl's yes comes after he was taken off and must not put him back. Eve was never on the
        // list and never taken off it, so her yes adds her.
        accept("carl");
        accept("eve");
        EXPECT_THAT(accepted(), ElementsAre("eve@example.org")) << id;
        // Invited again, Carl may answer: what was noted about him has to be given up by this.
        say("me", "REQUEST", "SEQUENCE:2\n" + kCarl + dora);
        accept("carl");
        EXPECT_THAT(accepted(), Contains("carl@example.org")) << id;
    }
}

// A new device reads the newest mail first, or the inbox before Sent.
TEST_F(Meetings, WhomThePersonTakesOffTheListStaysOffItOnEachDevice) {
    const std::string dora = "ATTENDEE:mailto:dora@example.org\n", both = kCarl + dora;
    const std::string product = "VERSION:2.0\r\nPRODID:" + std::string(kOwnProduct);
    unsigned last = 0;
    // The mails are: 1 invites both, 2 is the update without Carl, 3 the cancellation for him, 4
    // his yes, 5 his "perhaps" and 6 a new invitation for both. The long orders end with Carl off
    // the list, the two with a 6 with him on it. Without the cancellation, mail 2 or mail 6 alone
    // has to settle it.
    for (const bool isWrittenHere : {true, false})
        for (const std::string order :
             {"12345", "54321", "43215", "42315", "32145", "51234", "416", "6421"}) {
            const std::string id = "m" + std::to_string(last);
            const auto say = [&](const std::string& from, const std::string& method, const std::string& lines,
                                 char number) {
                std::string ics =
                    boost::replace_all_copy(Calendar(method, kTimes + lines, id), "Ann@", "me@");
                if (from == "me" && isWrittenHere)
                    boost::replace_all(ics, "VERSION:2.0", product);
                Receive(last + number - '0', ics, from + "@example.org", from == "me" ? m_sent : m_inbox);
            };
            const std::string carl = ":mailto:carl@example.org\n";
            for (const char number : order)
                if (number == '1')
                    say("me", "REQUEST", both, number);
                else if (number == '2')
                    say("me", "REQUEST", "SEQUENCE:1\n" + dora, number);
                else if (number == '3')
                    say("me", "CANCEL",
                        "SEQUENCE:1\n" + kCarl + (isWrittenHere ? "X-ZORVAN-GOES-ON:TRUE\n" : ""), number);
                else if (number == '6') // he is invited again
                    say("me", "REQUEST", "SEQUENCE:2\n" + both, number);
                else
                    say("carl", "REPLY",
                        (number == '4' ? "ATTENDEE;PARTSTAT=ACCEPTED" : "ATTENDEE;PARTSTAT=TENTATIVE") + carl,
                        number);
            last += 10;
            // The flag stands in front: whatever happens to Carl, the meeting is on. The rows are
            // ordered by address, so he comes first.
            Rows guests{"0|dora@example.org", "0|me@example.org"};
            if (order.find('6') != order.npos)
                guests.insert(guests.begin(), "0|carl@example.org");
            EXPECT_EQ(Query("select flag, email from emailMeetingBean_t join emailMeetingResponseBean_t "
                            "using (meetingid) where meetingid = '" +
                            id + "' order by email"),
                      guests)
                << order << isWrittenHere;
        }
}

// A phone has told Carl before the others, who still says "yes". He may be invited again later, and answer
// the first invitation all the same.
TEST_F(Meetings, WhomAPhoneTakesOffTheListStaysOffItOnEachDeviceThoughTheOthersAreToldLater) {
    const std::string dora = "ATTENDEE:mailto:dora@example.org\n",
                      yes = "ATTENDEE;PARTSTAT=ACCEPTED:mailto:carl@example.org\n";
    unsigned last = 0;
    for (const bool areCounted : {true, false})
        for (const std::string order : {"1234", "4321", "1324", "3124", "4132", "651324", "654321", "12357",
                                        "75321", "57321", "73251"}) {
            // Without a SEQUENCE just the dates are left to tell which invitation a yes is for.
            const std::string first = areCounted ? "SEQUENCE:0\n" : "",
                              second = areCounted ? "SEQUENCE:1\n" : "", id = "m" + std::to_string(last);
            for (const char number : order) {
                const auto say = [&](const std::string& from, const std::string& method,
                                     const std::string& lines) {
                    Receive(last + number - '0',
                            boost::replace_all_copy(Calendar(method, kTimes + lines, id), "Ann@", "me@"),
                            from + "@example.org", from == "me" ? m_sent : m_inbox);
                };
                if (number == '1')
                    say("me", "REQUEST", first + kCarl + dora);
                else if (number == '2')
                    say("me", "CANCEL", second + kCarl);
                else if (number == '3')
                    say("me", "REQUEST", second + dora);
                else if (number == '5')
                    say("me", "REQUEST", second + kCarl + dora);
                else
                    say("carl", "REPLY", (number == '6' ? second : first) + yes);
            }
            last += 10;
            Rows guests{"dora@example.org|0", "me@example.org|2"};
            // He then has the 1 of a NON-PARTICIPANT as in his invitation, not the 0 with which
            // his bare answer would add him.
            if (order.find('5') != order.npos)
                guests.insert(guests.begin(), "carl@example.org|1");
            EXPECT_EQ(Query("select email, required from emailMeetingResponseBean_t where meetingid = '" +
                            id + "' order by 1"),
                      guests)
                << order << areCounted;
        }
}

// Who has answered may be read before the invitation, and so may for whom it is cancelled.
TEST_F(Meetings, HaveTheSameGuestsOnEachDevice) {
    const auto guest = [](const std::string& name, const std::string& answer) {
        return "ATTENDEE;PARTSTAT=" + answer + ":mailto:" + name + "@example.org\n";
    };
    unsigned last = 0;
    // The mails are: 1 invites Carl, Dora and Eve, 2 is Dora's yes, 3 cancels for Carl and 4 is
    // Eve's no. Orders without a 3 keep Carl. Answers that are read before the invitation must
    // still be there after it, and a cancellation for Carl that is read first must not cancel the
    // meeting.
    for (const std::string order : {"124", "421", "241", "1234", "4321", "3421", "4312"}) {
        const auto receive = [&](char number, const std::string& method, const std::string& lines,
                                 const std::string& from) {
            Receive(last + number - '0',
                    boost::replace_all_copy(Calendar(method, kTimes + lines, order), "Ann@", "me@"),
                    from + "@example.org", from == "me" ? m_sent : m_inbox);
        };
        for (const char number : order) {
            if (number == '1')
                receive(number, "REQUEST",
                        kCarl + guest("dora", "NEEDS-ACTION") + guest("eve", "NEEDS-ACTION"), "me");
            else if (number == '2')
                receive(number, "REPLY", guest("dora", "ACCEPTED"), "dora");
            else if (number == '3')
                receive(number, "CANCEL", kCarl, "me");
            else
                receive(number, "REPLY", guest("eve", "DECLINED"), "eve");
        }
        last += 10;
        const std::string ofMeeting = " where meetingid = '" + order + "'";
        EXPECT_THAT(Query("select flag from emailMeetingBean_t" + ofMeeting), ElementsAre("0")) << order;
        Rows guests{"dora@example.org|ACCEPTED", "eve@example.org|DECLINED", "me@example.org|"};
        if (order.find('3') == std::string::npos)
            guests.insert(guests.begin(), "carl@example.org|");
        EXPECT_EQ(Query("select email, response from emailMeetingResponseBean_t" + ofMeeting + " order by 1"),
                  guests)
            << order;
    }
}

// The server has labels and files what each has got as a mail of its own. The account that has sent it has
// the whole mail; another device has only the copies.
TEST_F(Meetings, KeepAllGuestsOfAnIndividualInvitationWhereItsCopiesStayApart) {
    const auto mail = [&](unsigned uid, const std::string& id, const std::vector<std::string>& guests) {
        std::string lines = kTimes;
        Json::array to;
        for (const std::string& guest : guests) {
            // The list and the recipients are the same, so each copy knows just the one guest it
            // was sent to.
            lines += "ATTENDEE:mailto:" + guest + "@example.org\n";
            to.push_back(Address(guest + "@example.org"));
        }
        const std::string ics = boost::replace_all_copy(Calendar("REQUEST", lines, id), "Ann@", "me@");
        Mail copy{.uid = uid,
                  .subject = id,
                  .header = {{"x-zorvan-guid", id}, {"from", Address("me@example.org")}, {"to", to}},
                  .record = {{"body", Part("1", "text/calendar", {}, ics)}}};
        // Each copy has a message id of its own, so the server doesn't take them for one mail.
        // Number 0 is the whole mail as it was written here, with no such id yet and a reference
        // that marks it as sent to each one separately.
        if (uid != 0)
            copy.record["gmail"] = Json::object{{"x-gm-msgid", std::to_string(uid)}, {"x-gm-thrid", "7"}};
        else
            copy.references = {"qzt_each." + id};
        return copy;
    };
    // Stored before any copy, and for "here" alone. "elsewhere" has nothing but the copies, as on
    // another device.
    m_account.Write([&](auto&) {
        const CMiniComPointerT<IDllJsonData> record(
            new DllJsonData(mail(0, "here", {"bob", "dan", "eva"}).to_json()));
        BeanPointerT<CEMailContentBean> out;
        CEMailDllHandler::CreateByDllEMailInfo(m_account.Context(), m_sent,
                                               boost::make_shared<IEMailContent>(record.Get()), out, "here");
    });
    for (const std::string id : {"here", "elsewhere"}) {
        const unsigned uid = id == "here" ? 70 : 80;
        Store(m_sent, {mail(uid, id, {"bob"})});
        // Dan's and Eva's come together after Bob's. Each is an invitation with one guest, and
        // taken as an update it would throw out those before it. The list has to grow instead.
        Store(m_sent, {mail(uid + 1, id, {"dan"}), mail(uid + 2, id, {"eva"})});
        const std::string ofMeeting = " where meetingid = '" + id + "'";
        EXPECT_THAT(Query("select email from emailMeetingResponseBean_t" + ofMeeting + " order by 1"),
                    ElementsAre("bob@example.org", "dan@example.org", "eva@example.org", "me@example.org"));
        // The meeting must go on pointing to the mail it was made from and not to the last copy,
        // so that its card is that of the first.
        const std::string invitation = Query("select emailrecordid from emailMeetingBean_t" + ofMeeting)[0];
        EXPECT_EQ(invitation, std::to_string(IdOf(id))); // the first
        EXPECT_THAT(Sql("select m_references from emailContentBean_t where contentid = " + invitation),
                    ElementsAre("qzt_each." + id));
    }
}

// From the person's phone, through a list that writes in its own name. The inbox is read first.
TEST_F(Meetings, WhatComesBackFromAListIsThePersonsOwnAllTheSame) {
    const std::string own =
        boost::replace_all_copy(Calendar("REQUEST", kTimes + kCarl), "Ann@example.org", "me@example.org");
    // The list has put itself in as the sender, and the inbox is read before Sent. The calendar
    // names the person as the organizer, and after the mail in Sent there is one row and not a
    // second one for the list.
    Receive(2, own, "list@example.org");
    Receive(1, own, "me@example.org", m_sent);
    EXPECT_THAT(Query("select organizer from emailMeetingBean_t"), ElementsAre("me@example.org"));
}

TEST_F(Meetings, WhatAnAttendeeSaysGivesWayToAnInvitationThatIsFetchedLater) {
    for (unsigned number = 1; const char* method : {"REPLY", "COUNTER", "REFRESH"}) {
        // What Carl sends is newer and read first, and each of the three methods is one that a
        // guest uses. None of them makes Carl the inviter, so the service's older invitation
        // brings method and title.
        Receive(number + 10, Calendar(method, kTimes + "SUMMARY:Proposal\n" + kCarl, method),
                "carl@example.org");
        Receive(number++, Calendar("REQUEST", kTimes + "SUMMARY:Plan\n", method), "service@example.org");
    }
    EXPECT_THAT(Query("select meetingmethod, subject from emailMeetingBean_t where flag = 0"),
                ElementsAre("REQUEST|Plan", "REQUEST|Plan", "REQUEST|Plan"));
}

TEST_F(Meetings, AnInvitationThatIsMovedToAnotherFolderUndoesNothing) {
    const std::string invitation = Calendar("REQUEST", kTimes + kMe);
    Receive(1, invitation);
    // Three changes by the person: an answer, no reminder and the deletion. The same mail then
    // turns up in another folder as mail 2, with no new word in it.
    Writer().ASyncUpdateMeetingResponse("m", "me@example.org", ical_response_tentative);
    Writer().ASyncUpdateMeetingTime({"m"}, 0, {});
    Writer().ASyncUpdateMeetingFlag("m", meeting_flag_deleted);
    Store(m_sent, {{.uid = 1,
                    .header = {{"from", Address("ann@example.org")}},
                    .record = {{"body", Part("1", "text/calendar", {}, invitation)}}}});
    // Just the mail that the row points to has changed, from 1 to 2. Taking it for an update would
    // have brought back the reminder and put the meeting on.
    EXPECT_THAT(Query("select alerttime, flag, emailrecordid from emailMeetingBean_t"), ElementsAre("0|1|2"));
    EXPECT_THAT(Attendees(), ElementsAre("me@example.org|TENTATIVE|0"));
}

TEST_F(Meetings, ASingleDayThatIsMovedToAnotherFolderUndoesNothing) {
    const auto day = [](const std::string& date) {
        return Calendar("REQUEST", "RECURRENCE-ID:" + date + "\nDTSTART:" + date + "\n" + kMe);
    };
    // Two single days in two mails make one meeting. When both come again in another folder, the
    // first of them is older than what the row has from the second, and still neither is news.
    Receive(1, day("19970701T200000Z"));
    Receive(2, day("19970708T200000Z"));
    Writer().ASyncUpdateMeetingResponse("m", "me@example.org", ical_response_tentative);
    Writer().ASyncUpdateMeetingFlag("m", meeting_flag_deleted);
    const int filed = m_account.AddFolder("Lists", folder_normal);
    Receive(1, day("19970701T200000Z"), "ann@example.org", filed);
    Receive(2, day("19970708T200000Z"), "ann@example.org", filed);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||1"));
    EXPECT_THAT(Attendees(), ElementsAre("me@example.org|TENTATIVE|0"));
}

TEST_F(Meetings, AnAppointmentThatIsSavedStandsAlsoIfItWasDeletedMeanwhile) {
    Writer().ASyncSaveAppointment(Calendar("REQUEST", kTimes), {0, meeting_type_appointment, "{}"});
    Writer().ASyncUpdateMeetingFlag("m", meeting_flag_deleted);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||1"));
    // Saving is the person's own doing, so it puts the meeting on again, unlike an update by mail,
    // which leaves a deleted one off.
    Writer().ASyncSaveAppointment(Calendar("REQUEST", kTimes), {0, meeting_type_appointment, "{}"});
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
}

TEST_F(Meetings, AnAppointmentIsSavedAlsoWhenTheClockHasGoneBack) {
    // The version of 2030 is saved after that of 2031. For mails the older time would lose; for
    // what the person saves, the last one counts whatever the clock says.
    for (const std::string year : {"2031", "2030"})
        Writer().ASyncSaveAppointment(
            Calendar("PUBLISH", kTimes + "LAST-MODIFIED:" + year + "0101T000000Z\nSUMMARY:" + year + "\n"),
            {0, meeting_type_appointment, "{}"});
    EXPECT_THAT(Meeting(), ElementsAre("PUBLISH|2030|0"));
}

TEST_F(Meetings, WhatIsNoEventLeavesNoRow) {
    // No calendar at all, a calendar without an event, a start that can't be read, no id, and an
    // id that is no more than a control character. The program has to pass over each without a
    // row.
    Receive(1, "nonsense");
    Receive(2, "BEGIN:VCALENDAR\r\nEND:VCALENDAR\r\n");
    Receive(3, Calendar("REQUEST", "DTSTART:yesterday\n"));
    Receive(4, Calendar("REQUEST", kTimes, ""));
    Receive(5, Calendar("REQUEST", kTimes, "\x1f")); // what would be left of it is the id of no meeting
    EXPECT_THAT(Meeting(), IsEmpty());
}

TEST_F(Meetings, TheDaysOfARuleAreThoseOfItsStartInUtc) {
    // The zone is always eight hours ahead of UTC. Monday, 5 January 2026 at 07:00 there is Sunday
    // at 23:00 in UTC, so each day of the rule has to go back by one: MO and SU become SU and SA,
    // and the week begins on SU instead of MO.
    const std::string zone = "BEGIN:VTIMEZONE\nTZID:East\nBEGIN:STANDARD\nDTSTART:19700101T000000\n"
                             "TZOFFSETFROM:+0800\nTZOFFSETTO:+0800\nEND:STANDARD\nEND:VTIMEZONE\n";
    Receive(1, Calendar("REQUEST",
                        "DTSTART;TZID=East:20260105T070000\nRRULE:FREQ=WEEKLY;BYDAY=MO,SU;UNTIL=20990101\n",
                        "m", zone));
    // The weekday of the start is 0, a Sunday, which fits the new days. The end in 2099 is beyond
    // what 32 bits hold and becomes the highest number.
    EXPECT_THAT(
        Query("select strftime('%w', start, 'unixepoch'), BYDAY, WKST, until from emailMeetingRuleBean_t"),
        ElementsAre("0|SU,SA|SU|2147483647"));

    using Days = std::tuple<std::string, std::string, std::string>;
    // Forward by one day, the last Saturday becomes the last Sunday, the 15th the 16th and the
    // last day of a month the first. Back by one, 1 January becomes the last day of December, so
    // the month changes too. An unreadable "x" stays as it is.
    for (const auto& [before, shift, after] :
         {std::tuple(Days{"-1SA,x", "15,-1", "3"}, 1, Days{"-1SU,x", "16,1", "3"}),
          {Days{"", "1", "1"}, -1, Days{"", "-1", "12"}}}) {
        CEMailMeetingRuleBean rule;
        std::tie(rule.BYDAY, rule.BYMONTHDAY, rule.BYMONTH) = before;
        ShiftRuleDays(rule, shift);
        EXPECT_EQ(Days(rule.BYDAY, rule.BYMONTHDAY, rule.BYMONTH), after);
    }
}

// The mail that tells the organizer may have to wait for the server.
TEST_F(Meetings, IsOffAsSoonAsThePersonDeclines) {
    Receive(1, Calendar("REQUEST", kTimes + kMe));
    // No mail is stored here; the answer in the program itself must set the flag at once, and a
    // yes must take it back.
    Writer().ASyncUpdateMeetingResponse("m", "me@example.org", ical_response_declined);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||1"));
    Writer().ASyncUpdateMeetingResponse("m", "me@example.org", ical_response_accepted);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
}

// As when the mail that tells it is thrown away unsent.
TEST_F(Meetings, OnlyANoThatIsTakenBackBringsAMeetingBack) {
    for (const auto& [answer, flag] :
         {std::pair(ical_response_declined, "0"), {ical_response_accepted, "1"}}) {
        const std::string id = std::to_string(answer);
        Receive(1 + answer, Calendar("REQUEST", kTimes + kMe, id));
        // The answer is given, then the meeting is deleted, and then the answer is taken back.
        // After a no the meeting was off for that reason, so it is on again. After a yes the
        // deletion was a wish of its own and outlasts the answer.
        Writer().ASyncUpdateMeetingResponse(id, "me@example.org", answer);
        Writer().ASyncUpdateMeetingFlag(id, EMailNS::meeting_flag_deleted);
        Writer().ASyncUpdateMeetingResponse(id, "me@example.org", ical_response_needs_action);
        EXPECT_THAT(Query("select flag from emailMeetingBean_t where meetingid = " + id), ElementsAre(flag));
    }
}

TEST_F(Meetings, TakesThePersonsOwnChanges) {
    Receive(1, Calendar("REQUEST", kTimes + kMe));
    // An appointment of the person's own gets no reminder unless it asks for one, unlike an
    // invitation. The 7 is the mail to which it is linked.
    Writer().ASyncSaveAppointment(Calendar("PUBLISH", kTimes, "own"), {7, meeting_type_appointment, "{}"});
    EXPECT_THAT(Query("select alerttime, linkEmailId, rawinfo from emailMeetingBean_t where type = 1"),
                ElementsAre("0|7|{}"));
    // Deletes the row altogether. The same call with "m" does nothing, since that is an invitation
    // and no appointment; the checks below still find it.
    Writer().ASyncDeleteAppointment("own");
    Writer().ASyncDeleteAppointment("m");

    // The capital in the address must not keep the row from being found. The flag 3 shows that the
    // answer still has to be sent, and becomes 2 when sending has failed, while the answer stays.
    Writer().ASyncUpdateMeetingResponse("m", "Me@example.org", ical_response_tentative);
    const std::string answers = "select response, syncflag from emailMeetingResponseBean_t";
    EXPECT_THAT(Query(answers), ElementsAre("TENTATIVE|3"));
    Writer().ASyncUpdateMeetingResponseSync("m", "Me@example.org", response_sync_failed);
    EXPECT_THAT(Query(answers), ElementsAre("TENTATIVE|2"));

    // Setting "normal" after "reminded" changes nothing, so a reminder that was shown doesn't come
    // again by it. A new time for the reminder does set it back to 0, and an id that isn't known
    // is passed over.
    Writer().ASyncUpdateMeetingFlag("m", meeting_flag_reminded);
    Writer().ASyncUpdateMeetingFlag("m", meeting_flag_normal);
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||2"));
    Writer().ASyncUpdateMeetingTime({"m", "unknown"}, kStart - 60, {});
    EXPECT_THAT(Meeting(), ElementsAre("REQUEST||0"));
    // What is deleted stays so: neither a reminder nor a new method puts it back.
    Writer().ASyncUpdateMeetingFlag("m", meeting_flag_deleted);
    Writer().ASyncUpdateMeetingFlag("m", meeting_flag_reminded);
    Writer().ASyncUpdateMeetingMethod("m", "CANCEL");
    EXPECT_THAT(Meeting(), ElementsAre("CANCEL||1"));
}

TEST_F(Meetings, AreFoundByTheirTimes) {
    // From kStart on, "early" takes the first hour and "late" the third; "off" is cancelled.
    // "series" starts after one hour and has its last date after 25 hours.
    Receive(1, Calendar("REQUEST", kTimes, "early"));
    Receive(2, Calendar("REQUEST", "DTSTART:19970701T220000Z\nDTEND:19970701T230000Z\n", "late"));
    Receive(3, Calendar("CANCEL", kTimes + "RRULE:FREQ=DAILY\n", "off"));
    Receive(4, Calendar("REQUEST", "DTSTART:19970701T210000Z\nRRULE:FREQ=DAILY;UNTIL=19970702T210000Z\n",
                        "series"));
    Settle();
    const auto ids = [](const auto& rows) {
        std::string list;
        for (const auto& row : rows)
            list += row->meetingid + " ";
        return list;
    };
    constexpr int kHour = 3600;
    const auto calendar = m_account.Services().CalendarDatabaseManager();
    // A bound of 0 is open. Meetings that recur are left out here, and the later ones come first.
    EXPECT_EQ(ids(calendar->GetMeetingInfoListByTime(0, 0)), "late early ");
    // The bounds themselves don't count: "early" ends just when the span begins, and with an end
    // two hours on, "late" begins just when it ends. Between the two nothing is left.
    EXPECT_EQ(ids(calendar->GetMeetingInfoListByTime(kStart + kHour, 0)), "late ");
    EXPECT_EQ(ids(calendar->GetMeetingInfoListByTime(0, kStart + 2 * kHour)), "early ");
    EXPECT_EQ(ids(calendar->GetMeetingInfoListByTime(kStart + kHour, kStart + 2 * kHour)), "");
    // The reminder of "series" is due in this very second, one hour less 900 seconds after the
    // start, and is included. "early" has long been due, "late" is not yet.
    EXPECT_EQ(ids(calendar->GetAlertMeetingInfoList(kStart + kHour - 900)), "series early ");
    // One is asked for, and it is the latest of those that are due.
    EXPECT_EQ(ids(calendar->GetMeetingInfoListByAlertTimeAndNum(1, kStart + 9 * kHour)), "late ");
    // The last date is exactly at the beginning of the span and counts; one hour later the rule is
    // over. A rule that begins after the span isn't found either.
    EXPECT_EQ(ids(calendar->GetMeetingRulesByTime(kStart + 25 * kHour, kStart + 99 * kHour)), "series ");
    EXPECT_EQ(ids(calendar->GetMeetingRulesByTime(kStart + 26 * kHour, kStart + 99 * kHour)), "");
    EXPECT_EQ(ids(calendar->GetMeetingRulesByTime(0, kStart)), "");
}

TEST_F(Meetings, ACalendarOfAnOlderProgramKeepsItsReminders) {
    // The reminder comes two hours before, so it can't be mistaken for the usual 900 seconds
    // afterwards.
    Receive(1, Calendar("REQUEST", kTimes + "BEGIN:VALARM\nACTION:DISPLAY\nTRIGGER:-PT2H\nEND:VALARM\n"));
    // Takes away the columns that an older calendar doesn't have, so the file looks like one of
    // such a program but has real rows in it.
    for (const std::string column :
         {"emailMeetingBean_t drop column alertlead", "emailMeetingBean_t drop column snoozed",
          "emailMeetingBean_t drop column occurrences", "emailMeetingBean_t drop column sequence",
          "emailMeetingBean_t drop column inviter", "emailMeetingBean_t drop column fromothers",
          "emailMeetingBean_t drop column invitersince",
          "emailMeetingResponseBean_t drop column answeredsequence",
          "emailMeetingResponseBean_t drop column answeredstart",
          "emailMeetingResponseBean_t drop column uninvited",
          "emailMeetingRuleBean_t drop column clockchanges"})
        Query("alter table " + column);
    const auto old = std::filesystem::absolute("old.db");
    // SQLite doesn't vacuum into a file that has something in it, so one from a former run must go
    // first.
    std::filesystem::remove(old);
    Query("vacuum into '" + old.string() + "'");
    // The old calendar has to be in the folder before the account opens it, at the same place
    // below it as in the first account. Opening it then adds what is missing.
    const StoreAccount next("next@example.org", [&](const std::filesystem::path& folder) {
        const auto file = Tables(m_account.Folder(), "calendar.db").GetFile();
        const auto place = folder / std::filesystem::relative(file, m_account.Folder());
        std::filesystem::create_directories(place.parent_path());
        std::filesystem::copy_file(old, place);
    });
    // The lead of 7200 seconds is worked out from the start and the reminder, the only place where
    // it stood. The other new columns get values that say "nothing known": not put off, no changed
    // dates and -1 for a meeting without a SEQUENCE.
    EXPECT_THAT(Tables(next.Folder(), "calendar.db")(
                    "select starttime - alerttime, alertlead, snoozed, occurrences, sequence, "
                    "(select count(clockchanges) from emailMeetingRuleBean_t) from emailMeetingBean_t"),
                ElementsAre("7200|7200|0||-1|0"));
    // Reading a whole meeting needs all its columns, so this fails if one was not added.
    EXPECT_TRUE(next.Services().CalendarDatabaseManager()->QueryMeetingBean("m").IsValid());
}

} // namespace
