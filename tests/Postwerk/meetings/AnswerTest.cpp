/*
 * Tests the answering of meeting invitations from end to end: mails are put into a mailbox, a
 * synced account takes them into its calendar, ReplyMeeting answers, and the checks look at what
 * reaches the organizer's inbox or what the calendar says now. Sending runs beside the test,
 * through a send loop whose journal keeps what waits while the SMTP server is stopped, so the
 * tests use WaitFor before they rely on a result. Other tests look at whom a meeting is shown to
 * come from, and at what the draft of a changed meeting carries.
 */
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/model/MeetingTexts.h"
#include "Postwerk/calendar/page/EMailMeetingRender.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/calendar/store/CalendarDatabaseManager.h"
#include "Postwerk/calendar/store/MeetingIds.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "platform/viewkit/Testing.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/Postwerk/support/SyncedAccount.h"
#include "tests/mailwire/servers/Postfix.h"

#include <boost/algorithm/string/erase.hpp>
#include <boost/algorithm/string/replace.hpp>
#include <gmock/gmock.h>

namespace {

using namespace Varnu::PluginNS;
using ZQ::Testing::WaitFor;

std::string Invitation(const std::string& organizer, const std::string& moreParts = {}) {
    return "From: Ann Archer <" + organizer +
           ">\r\nSubject: Plan\r\nMessage-ID: <plan@example.org>\r\nMIME-Version: 1.0\r\n"
           "Content-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\nContent-Type: text/plain\r\n\r\nCome\r\n"
           "--b\r\nContent-Type: text/calendar; method=REQUEST\r\n\r\nBEGIN:VCALENDAR\r\nMETHOD:REQUEST\r\n"
           "BEGIN:VEVENT\r\nUID:plan\r\nSUMMARY:Plan\r\nDTSTART:20360317T100000Z\r\nDTEND:"
           "20360317T110000Z\r\n"
           "ORGANIZER:mailto:" +
           organizer + "\r\nATTENDEE;RSVP=TRUE:mailto:bob@example.org\r\nEND:VEVENT\r\nEND:VCALENDAR\r\n" +
           moreParts + "--b--\r\n";
}

// Makes one part for moreParts of Invitation, hence the same boundary b. Parts can be joined with
// +, as each ends with its own line break.
std::string File(const std::string& name, const std::string& type) {
    return "--b\r\nContent-Type: " + type + "\r\nContent-Disposition: attachment; filename=\"" + name +
           "\"\r\n\r\ncontent\r\n";
}

// Googletest builds the fixture anew for each test, so a server that one test has stopped is not
// stopped for the next.
class Answer : public testing::Test {
protected:
    // The calendar may get the meeting some time after the sync, so this waits for it. A timeout
    // is recorded as a failure and null is returned, since ASSERT_TRUE cannot be used in a
    // function that returns a value. The manager is asked anew on each call, which lets tests call
    // this inside WaitFor to see a later change.
    static meeting_info_ptr MeetingOf(const SyncedAccount& person) {
        const auto find = [&] { return person.Services().MeetingManager()->GetMeeting("plan"); };
        EXPECT_TRUE(WaitFor([&] { return find() != nullptr; }));
        return find();
    }
    // It waits for the server, which is away from now on.
    void AnswerOffline(const SyncedAccount& person, ical_response_type_t answer) {
        // A failed ASSERT_TRUE leaves this helper but not the test that called it.
        ASSERT_TRUE(MeetingOf(person));
        smtp.Stop();
        person.Services().MeetingManager()->ReplyMeeting("plan", answer);
        const auto loop = person.Services().EMailSendLoop();
        // An idle loop alone could also mean that the answer has not got there yet, so the journal
        // must hold something as well. From here on a test knows that an answer is waiting, and
        // may start the server again or leave it away.
        ASSERT_TRUE(WaitFor([&] { return !loop->IsBusy() && !loop->GetJournal()->ListWaiting().empty(); }));
    }

    // The constructor of smtp takes imap, so imap is declared first: members are built in this
    // order and destroyed in the reverse one.
    Dovecot imap;
    Postfix smtp{imap};
};

TEST_F(Answer, WaitsForTheServerAndGoesOnceHoweverOftenItIsClicked) {
    const SyncedAccount bob(imap, "bob@example.org", {Invitation("ann@example.org")}, &smtp);
    ASSERT_TRUE(MeetingOf(bob));
    const auto answer = [&](ical_response_type_t type) {
        bob.Services().MeetingManager()->ReplyMeeting("plan", type);
    };
    // There is one entry of flags for each mail in the inbox, so their number is that of the
    // answers delivered.
    const auto answers = [&] { return FlagsOnServer(imap, "ann@example.org", "INBOX").size(); };
    smtp.Stop();
    answer(ical_response_accepted);
    answer(ical_response_accepted);
    EXPECT_TRUE(WaitFor([&] { return bob.Stored().at(1) == 1; })); // read, as it is settled
    EXPECT_TRUE(
        WaitFor([&] { return !bob.Services().EMailSendLoop()->GetJournal()->ListWaiting().empty(); }));
    // This click comes when the first answer is already in the journal, unlike the two before,
    // which may overtake the loop. It must not add a second mail either.
    answer(ical_response_accepted);
    smtp.Start();
    // Each round asks for another attempt, so one that comes before the server is ready does no
    // harm. It goes on until the first answer has arrived, as otherwise the tentative one could
    // take its place and the count below would be 1.
    EXPECT_TRUE(WaitFor([&] {
        bob.Services().EMailSendLoop()->SendWaiting();
        return answers() > 0;
    }));
    answer(ical_response_tentative); // which goes last
    EXPECT_TRUE(WaitFor([&] {
        return imap.Admin({"fetch", "-u", "ann@example.org", "text.utf8", "all"}).find("=TENTATIVE") !=
               std::string::npos;
    }));
    // Four clicks make two mails: the three acceptances count as one, and the change to tentative
    // is the other.
    EXPECT_EQ(answers(), 2u);
    // The ORGANIZER line has the bare address, so the name in To can only come from the
    // invitation's From.
    EXPECT_THAT(imap.Admin({"fetch", "-u", "ann@example.org", "hdr.to", "all"}),
                testing::HasSubstr("Ann Archer"));
}

TEST_F(Answer, IsTheLastOneAlthoughAnEarlierOneHadToWait) {
    const SyncedAccount bob(imap, "bob@example.org", {Invitation("ann@example.org")}, &smtp);
    AnswerOffline(bob, ical_response_accepted);
    const auto loop = bob.Services().EMailSendLoop();
    smtp.Start();
    // The server is back, but the acceptance is still in the journal unless the loop has been
    // quicker, so the new answer has to replace it and not just queue behind it.
    bob.Services().MeetingManager()->ReplyMeeting("plan", ical_response_declined);
    const auto answers = [&] { return imap.Admin({"fetch", "-u", "ann@example.org", "text.utf8", "all"}); };
    EXPECT_TRUE(WaitFor([&] { return answers().find("=DECLINED") != std::string::npos; }));
    // Gives an acceptance that was left over the chance to go out. Without this the last check
    // could pass merely because nobody had tried to send it yet.
    loop->SendWaiting();
    EXPECT_TRUE(WaitFor([&] { return !loop->IsBusy() && loop->GetJournal()->ListWaiting().empty(); }));
    EXPECT_THAT(answers(), testing::Not(testing::HasSubstr("=ACCEPTED")));
}

// It would be shown as unsent for good, and a click there sends it after the newer one.
TEST_F(Answer, TakesThePlaceOfOneThatWasRefused) {
    const SyncedAccount bob(imap, "bob@example.org", {Invitation("ann@example.org")}, &smtp);
    AnswerOffline(bob, ical_response_accepted);
    const auto loop = bob.Services().EMailSendLoop();
    const auto drafts = bob.Services().EMailDraftManager();
    const std::string refused = loop->GetJournal()->ListWaiting().at(0);
    // Turns the waiting answer into a refused one by giving its journal entry a reason. The server
    // stays stopped, so the new answer cannot go out and clear anything up by itself.
    loop->GetJournal()->Put(refused, {}, {.reason = "Mailbox full"});
    bob.Services().MeetingManager()->ReplyMeeting("plan", ical_response_declined);
    // There is no WaitFor here: the refused draft has to be gone by the time ReplyMeeting returns.
    EXPECT_FALSE(drafts->GetExists(refused));
}

// The organizer counts on who has thrown a "no" away before it went.
TEST_F(Answer, IsTakenBackWhenItIsThrownAwayUnsent) {
    const SyncedAccount bob(imap, "bob@example.org", {Invitation("ann@example.org")}, &smtp);
    AnswerOffline(bob, ical_response_declined);
    const auto loop = bob.Services().EMailSendLoop();
    const auto drafts = bob.Services().EMailDraftManager();
    // The decline marks the meeting as deleted before anything is sent. This has to be seen first,
    // as a meeting that is not yet deleted would satisfy the last check without Discard having
    // done anything.
    EXPECT_TRUE(WaitFor([&] { return MeetingOf(bob)->IsDeleted(); }));
    // Discard gets the list that GetSentList returns, so the list is loaded beforehand.
    drafts->LoadSentList();
    loop->Discard(drafts->GetSentList());
    EXPECT_TRUE(WaitFor([&] { return !MeetingOf(bob)->IsDeleted(); }));
}

// After a click, the same answer is otherwise taken for the second half of a double click.
TEST_F(Answer, CanBeGivenAgainWhenItWasThrownAwayUnsent) {
    const SyncedAccount bob(imap, "bob@example.org", {Invitation("ann@example.org")}, &smtp);
    AnswerOffline(bob, ical_response_accepted);
    const auto loop = bob.Services().EMailSendLoop();
    const auto drafts = bob.Services().EMailDraftManager();
    drafts->LoadSentList();
    loop->Discard(drafts->GetSentList());
    smtp.Start();
    // Clicks again in each round, as a click that is taken for a repetition sends nothing. What
    // counts is that an answer arrives at all, not how many clicks it took.
    EXPECT_TRUE(WaitFor([&] {
        bob.Services().MeetingManager()->ReplyMeeting("plan", ical_response_accepted);
        return !FlagsOnServer(imap, "ann@example.org", "INBOX").empty();
    }));
}

// A stranger can invite in the name of whomever the person answers.
TEST_F(Answer, RepeatsNoWordsThatTheCardHasNoRoomFor) {
    std::string unseen;
    // 600 zero-width spaces take no room on the screen but 1,800 bytes in UTF-8. Whoever reads the
    // card sees "Plan" and "Room", and the words behind the gap would go out in the person's name
    // unseen.
    for (int i = 0; i < 600; ++i)
        unseen += "\u200b";
    const std::string invitation = boost::replace_first_copy(
        Invitation("ann@example.org"), "SUMMARY:Plan\r\n",
        "SUMMARY:Plan" + unseen + "I resign\r\nLOCATION:Room" + unseen + "I resign\r\n");
    const SyncedAccount bob(imap, "bob@example.org", {invitation}, &smtp);
    ASSERT_TRUE(MeetingOf(bob));
    bob.Services().MeetingManager()->ReplyMeeting("plan", ical_response_accepted);
    EXPECT_TRUE(WaitFor([&] { return !FlagsOnServer(imap, "ann@example.org", "INBOX").empty(); }));
    // Subject and text are fetched together, as the title could be repeated in either. The check
    // for "=ACCEPTED" shows that there is an answer at all; an empty result would pass the one
    // after it.
    const std::string answer = imap.Admin({"fetch", "-u", "ann@example.org", "hdr.subject text.utf8", "all"});
    EXPECT_THAT(answer, testing::HasSubstr("=ACCEPTED"));
    EXPECT_THAT(answer, testing::Not(testing::HasSubstr("resign")));
}

// Ann's assistant has moved it, or a stranger has.
TEST_F(Answer, IsInTheOrganizersWordsWhereAnotherHasWrittenSince) {
    std::string moved = Invitation("ann@example.org");
    // This changes From alone and leaves Ann in ORGANIZER, so Wim writes about Ann's meeting. The
    // new Message-ID makes it a mail of its own, while the UID stays "plan".
    boost::replace_first(moved, "Archer <ann@", "Archer <wim@");
    boost::replace_first(moved, "<plan@", "<moved@");
    boost::replace_first(moved, "SUMMARY:Plan", "SEQUENCE:1\r\nLOCATION:Out\r\nSUMMARY:I resign");
    const SyncedAccount bob(imap, "bob@example.org", {Invitation("ann@example.org")}, &smtp);
    ASSERT_TRUE(MeetingOf(bob));
    imap.Put("bob@example.org", "INBOX", moved, "", int(std::time(nullptr)) + 60); // not in the same second
    bob.Sync();
    // What another sender writes under the same UID is kept beside the organizer's version, under
    // an id made of the UID and the sender. The reply below is given to Wim's version and still
    // has to reach Ann.
    const std::string id = MeetingIds::BySender("plan", "wim@example.org");
    const auto meetings = bob.Services().MeetingManager();
    ASSERT_TRUE(WaitFor([&] { return meetings->GetMeeting(id) != nullptr; }));
    meetings->ReplyMeeting(id, ical_response_accepted);
    ASSERT_TRUE(WaitFor([&] { return !FlagsOnServer(imap, "ann@example.org", "INBOX").empty(); }));
    // The number is that of the change, 1, so that Ann's program can tell what is answered, but
    // the title is the one that Ann herself has sent.
    EXPECT_THAT(imap.Admin({"fetch", "-u", "ann@example.org", "hdr.subject text.utf8", "all"}),
                testing::AllOf(testing::HasSubstr("SUMMARY:Plan"), testing::HasSubstr("SEQUENCE:1"),
                               testing::Not(testing::HasSubstr("resign"))));
    json11::Json::object card;
    CEMailMeetingRender(bob.Context(), id).GetJson(card);
    // The card shows both titles, the organizer's first and the sender's in brackets.
    EXPECT_EQ(card["topic"].string_value(), "Plan (I resign)");
}

// Carl has only suggested another time, and Dora calls something else by its id, while Ann's assistant has
// moved the meeting.
TEST_F(Answer, TellsNoOrganizerThatWhatAGuestSaysIsDeclined) {
    // The number 0 is written out so that the loop below can replace it together with the title.
    const std::string plan = boost::replace_first_copy(Invitation("ann@example.org"), "SUMMARY:Plan",
                                                       "SEQUENCE:0\r\nSUMMARY:Plan");
    const SyncedAccount bob(imap, "bob@example.org", {plan}, &smtp);
    ASSERT_TRUE(MeetingOf(bob));
    const auto meetings = bob.Services().MeetingManager();
    int time = int(std::time(nullptr));
    // Carl keeps the number 0 and the title and differs in the day; Dora has a higher number but
    // writes from another domain; Wim has a higher number and Ann's domain. All three are
    // declined, and one mail may go to Ann.
    for (const auto& [sender, said] : {std::pair("carl@example.org", "SEQUENCE:0\r\nSUMMARY:Plan"),
                                       {"dora@example.net", "SEQUENCE:1\r\nSUMMARY:Quiz"},
                                       {"wim@example.org", "SEQUENCE:1\r\nSUMMARY:Roadmap"}}) {
        std::string moved = boost::replace_all_copy(plan, "20360317", "20360318");
        boost::replace_first(moved, "Archer <ann@example.org", std::string("Archer <") + sender);
        boost::replace_first(moved, "<plan@", std::string("<") + sender + ".");
        boost::replace_first(moved, "SEQUENCE:0\r\nSUMMARY:Plan", said);
        // Each mail is dated a minute after the one before, so the three arrive 60, 120 and 180
        // seconds from now and their order is certain.
        imap.Put("bob@example.org", "INBOX", moved, "", time += 60);
        bob.Sync();
        const std::string id = MeetingIds::BySender("plan", sender);
        ASSERT_TRUE(WaitFor([&] { return meetings->GetMeeting(id) != nullptr; }));
        meetings->ReplyMeeting(id, ical_response_declined);
    }
    ASSERT_TRUE(WaitFor([&] { return !FlagsOnServer(imap, "ann@example.org", "INBOX").empty(); }));
    // A second answer could still be on its way when the first has arrived, so the count is taken
    // once the loop is idle.
    EXPECT_TRUE(WaitFor([&] { return !bob.Services().EMailSendLoop()->IsBusy(); }));
    EXPECT_EQ(FlagsOnServer(imap, "ann@example.org", "INBOX").size(), 1u);
    EXPECT_THAT(imap.Admin({"fetch", "-u", "ann@example.org", "text.utf8", "all"}),
                testing::HasSubstr("SEQUENCE:1"));
    // The declines were for what the others had sent; the meeting in Ann's own words stays in the
    // calendar.
    EXPECT_FALSE(MeetingOf(bob)->IsDeleted());
}

// Ann's assistant has moved the meeting, and the calendar has both times.
TEST_F(Answer, TellsNoOrganizerThatTheFormerTimeIsDeclinedByWhoeverComesToTheNewOne) {
    const SyncedAccount bob(imap, "bob@example.org", {Invitation("ann@example.org")}, &smtp);
    ASSERT_TRUE(MeetingOf(bob));
    // Both DTSTART and DTEND move from the 17th to the 18th, so the day in an answer tells which
    // version it speaks of.
    std::string moved = boost::replace_all_copy(Invitation("ann@example.org"), "20360317", "20360318");
    boost::replace_first(moved, "Archer <ann@", "Archer <wim@");
    boost::replace_first(moved, "<plan@", "<moved@");
    boost::replace_first(moved, "SUMMARY:", "SEQUENCE:1\r\nSUMMARY:");
    imap.Put("bob@example.org", "INBOX", moved, "", int(std::time(nullptr)) + 60); // not in the same second
    bob.Sync();
    const std::string id = MeetingIds::BySender("plan", "wim@example.org");
    const auto meetings = bob.Services().MeetingManager();
    ASSERT_TRUE(WaitFor([&] { return meetings->GetMeeting(id) != nullptr; }));
    // Accepts the new time, then declines the old one and at last the new one. Ann may hear of the
    // first and the third; the second would tell her that Bob is not coming, although he has just
    // accepted.
    for (const auto& [meeting, answer] : {std::pair(id, ical_response_accepted),
                                          {"plan", ical_response_declined},
                                          {id, ical_response_declined}}) {
        meetings->ReplyMeeting(meeting, answer);
        const bool isOff = answer == ical_response_declined;
        // Each answer has to show in the calendar before the next is given, as the later ones
        // depend on what was answered before.
        ASSERT_TRUE(WaitFor([&] { return meetings->GetMeeting(meeting)->IsDeleted() == isOff; }));
    }
    const auto answers = [&] { return imap.Admin({"fetch", "-u", "ann@example.org", "text.utf8", "all"}); };
    EXPECT_TRUE(WaitFor([&] {
        // Looks for the new day behind the word "=DECLINED". While there is no decline yet, the
        // inner search gives npos, and a search from there finds nothing either, so the wait goes
        // on.
        return answers().find("DTSTART:20360318", answers().find("=DECLINED")) != std::string::npos;
    }));
    EXPECT_THAT(answers(), testing::AllOf(testing::HasSubstr("=ACCEPTED"),
                                          testing::Not(testing::HasSubstr("DTSTART:20360317"))));
}

// The organizer's program passes over an answer to what was changed since.
TEST_F(Answer, NamesTheChangeThatItIsTo) {
    std::string invitation = Invitation("ann@example.org");
    boost::replace_first(invitation, "SUMMARY:", "SEQUENCE:2\r\nSUMMARY:");
    const SyncedAccount bob(imap, "bob@example.org", {invitation}, &smtp);
    ASSERT_TRUE(MeetingOf(bob));
    bob.Services().MeetingManager()->ReplyMeeting("plan", ical_response_accepted);
    ASSERT_TRUE(WaitFor([&] { return FlagsOnServer(imap, "ann@example.org", "INBOX").size() == 1; }));
    EXPECT_THAT(imap.Admin({"fetch", "-u", "ann@example.org", "text.utf8", "all"}),
                testing::HasSubstr("SEQUENCE:2"));
}

TEST_F(Answer, IsKeptWhereNobodyWaitsForIt) {
    std::string ticket = Invitation("air@example.org");
    // From still names a sender, but no organizer asks for an answer. The decline has to be kept
    // in the calendar all the same.
    boost::erase_first(ticket, "ORGANIZER:mailto:air@example.org\r\n");
    const SyncedAccount bob(imap, "bob@example.org", {ticket}, &smtp);
    ASSERT_TRUE(MeetingOf(bob));
    bob.Services().MeetingManager()->ReplyMeeting("plan", ical_response_declined);
    EXPECT_TRUE(WaitFor([&] { return MeetingOf(bob)->IsDeleted(); }));
}

TEST_F(Answer, ReachesTheRightOneOfTwoMeetingsWithTheSameId) {
    const SyncedAccount bob(imap, "bob@example.org",
                            {Invitation("carl@example.org"), Invitation("ann@example.org")}, &smtp);
    // From 0 to INT_MAX is the widest range of times from the epoch on, so the list leaves out
    // neither meeting.
    const auto both = [&] { return bob.Services().MeetingManager()->GetDisplayMeetingList(0, INT_MAX); };
    ASSERT_TRUE(WaitFor([&] { return both().size() == 2; }));
    // Both have the UID "plan", so the answers go by the id that the calendar has given each. Ann
    // is accepted and Carl gets a tentative answer, which shows up any mix-up between them.
    for (const auto& item : both())
        bob.Services().MeetingManager()->ReplyMeeting(item.meeting->GetMeetingId(),
                                                      item.meeting->GetOrganizer() == "ann@example.org"
                                                          ? ical_response_accepted
                                                          : ical_response_tentative);
    for (const auto& [organizer, answer] :
         {std::pair("ann@example.org", "=ACCEPTED"), {"carl@example.org", "=TENTATIVE"}}) {
        ASSERT_TRUE(WaitFor([&] { return FlagsOnServer(imap, organizer, "INBOX").size() == 1; }));
        const std::string mail = imap.Admin({"fetch", "-u", organizer, "text.utf8", "all"});
        // Without the carriage returns, "UID:plan" followed by a line break matches a whole line.
        // The calendar's own id, if it went out in place of the UID, would not match.
        EXPECT_THAT(boost::erase_all_copy(mail, "\r"),
                    testing::AllOf(testing::HasSubstr("UID:plan\n"), testing::HasSubstr(answer)));
    }
}

TEST_F(Answer, AnInvitationInThePersonsNameIsThatOfItsSender) {
    std::string invitation = Invitation("ann@example.org");
    // From still has Ann's address. Taken at its word, the invitation would have Bob answer
    // himself.
    boost::replace_first(invitation, "ORGANIZER:mailto:ann", "ORGANIZER:mailto:bob");
    const SyncedAccount bob(imap, "bob@example.org", {invitation}, &smtp);
    EXPECT_EQ(MeetingOf(bob)->GetOrganizer(), "ann@example.org");
}

// As older programs have stored it. The card has room for its end alone.
TEST_F(Answer, GoesToNobodyWhomTheOrganizersNameHides) {
    const SyncedAccount bob(imap, "bob@example.org", {Invitation("ann@example.org")}, &smtp);
    ASSERT_TRUE(MeetingOf(bob));
    // Changes the stored meeting on the thread that writes the database, past the reading of
    // mails, which might not let such an organizer through.
    EMailNS::CEMailWriteDatabaseLoop::GetInstance()->Run([&] {
        auto meeting = bob.Services().CalendarDatabaseWriteManager()->QueryMeetingBean("plan");
        meeting->organizer = "kim@example.org,ann@example.org";
        meeting.Update();
    });
    // The reply has to meet the changed organizer; an earlier one would still find Ann's address
    // alone and send.
    ASSERT_TRUE(WaitFor([&] { return MeetingOf(bob)->GetOrganizer().starts_with("kim"); }));
    bob.Services().MeetingManager()->ReplyMeeting("plan", ical_response_accepted);
    // Nothing may have been given to the loop by the time ReplyMeeting returns. The answer is
    // still noted for the person, as the next check shows.
    EXPECT_FALSE(bob.Services().EMailSendLoop()->IsBusy());
    EXPECT_TRUE(WaitFor([&] { return MeetingOf(bob)->GetOwnMember()->GetResult() == "ACCEPTED"; }));
}

// To a meeting that never was, which would hold the calendar up for good.
TEST_F(Answer, OfAStrangerNamesNoThousands) {
    std::string answer = Invitation("eve@evil.example"), attendees;
    for (int i = 0; i < 3'000; ++i)
        attendees += "ATTENDEE;PARTSTAT=ACCEPTED:mailto:a" + std::to_string(i) + "@evil.example\r\n";
    boost::replace_all(answer, "METHOD:REQUEST", "METHOD:REPLY");
    // With Bob as the organizer, the reply reads like one to a meeting of his own. It names 3,001
    // guests, the 3,000 and Bob, of whom fewer than 1,100 may be kept.
    boost::replace_first(answer, "ORGANIZER:mailto:eve@evil.example\r\n",
                         "ORGANIZER:mailto:bob@example.org\r\n" + attendees);
    const SyncedAccount bob(imap, "bob@example.org", {answer}, &smtp);
    EXPECT_LT(MeetingOf(bob)->GetMembers().size(), 1'100u);
}

// Whoever got an answer, as by a click on "Decline", could make a meeting the person's own.
TEST_F(Answer, OfSomebodyWhoWasOnlyAnsweredMakesNoMeetingThePersons) {
    // The mail that Bob has sent is an answer, as In-Reply-To shows, and invites nobody.
    imap.Put("bob@example.org", "Sent",
             "From: bob@example.org\r\nTo: eve@evil.example\r\nSubject: Re: Win a car\r\nMessage-ID: "
             "<no@example.org>\r\nIn-Reply-To: <car@evil.example>\r\n\r\nNo, thanks",
             "S", 1'700'000'000);
    std::string answer = Invitation("eve@evil.example");
    boost::replace_all(answer, "METHOD:REQUEST", "METHOD:REPLY");
    boost::replace_first(answer, "ORGANIZER:mailto:eve@evil.example", "ORGANIZER:mailto:bob@example.org");
    const SyncedAccount bob(imap, "bob@example.org", {answer}, &smtp);
    // The address manager learns from the Sent folder whom Bob has written to.
    bob.Sync("Sent");
    ASSERT_TRUE(MeetingOf(bob)->IsOwn());
    // Makes sure that Eve does count as written to. Otherwise the last check would pass for a
    // plain unknown sender and say nothing about this case.
    EXPECT_TRUE(bob.Services().EMailAddressManager()->IsWrittenTo("eve@evil.example"));
    EXPECT_TRUE(MeetingOf(bob)->MayBeForged());
}

// As a reminder shows it, too.
TEST_F(Answer, WhoInvitesWithoutAnOrganizerIsNamed) {
    std::string invitation = Invitation("eve@evil.example");
    boost::erase_first(invitation, "ORGANIZER:mailto:eve@evil.example\r\n");
    const SyncedAccount bob(imap, "bob@example.org", {invitation}, &smtp);
    EXPECT_EQ(MeetingTexts::Organizer(*MeetingOf(bob)), L"eve@evil.example");
}

// The calendar shows it without its mail.
TEST_F(Answer, WhoInvitesInAFriendsNameIsNamedToo) {
    // Each entry has the account that gets the mail, what replaces the address in From, and what
    // has to stand in brackets. In the third, From becomes "Ann Archer:;", a group without
    // members, so there is no address to show.
    const std::tuple<std::string, std::string, std::string> forgers[] = {
        {"bob@example.org", " <ann@evil.example>", "ann@evil.example"},
        {"carl@example.org", " <carl@example.org>", "carl@example.org"}, // anybody can write in their name
        {"dora@example.org", ":;", Varnu::Utf8(MeetingTexts::Text("unknown sender"))}};
    for (const auto& [person, sender, shown] : forgers) {
        std::string invitation = Invitation("ann@example.org");
        boost::replace_first(invitation, " <ann@example.org>", sender);
        const SyncedAccount account(imap, person, {invitation}, &smtp);
        EXPECT_THAT(Varnu::Utf8(MeetingTexts::Organizer(*MeetingOf(account))),
                    testing::AllOf(testing::StartsWith("ann"), testing::EndsWith(" (" + shown + ")")));
    }
}

// Some calendars have made-up addresses without end, and a service that sends their invitations.
TEST_F(Answer, WhoInvitesByACalendarsAddressIsNamedAsInTheMail) {
    std::string invitation = Invitation("ann@example.org");
    boost::replace_first(invitation, "<ann@example.org>", "<noreply@service.example>");
    const std::string calendar = "mailto:" + std::string(60, 'x') + "@example.org\r\n";
    // The calendar's address, 72 characters long, becomes both the organizer and a guest, so the
    // mail names two guests. The card has to leave the calendar out and list Bob.
    boost::replace_first(invitation, "mailto:ann@example.org\r\n", calendar + "ATTENDEE:" + calendar);
    const SyncedAccount bob(imap, "bob@example.org", {invitation}, &smtp);
    EXPECT_EQ(MeetingTexts::Organizer(*MeetingOf(bob)), L"Ann Archer (noreply@service.example)");
    json11::Json::object card;
    CEMailMeetingRender(bob.Context(), "plan").GetJson(card);
    EXPECT_EQ(card["attendee"].array_items().size(), 1u); // the person
}

TEST_F(Answer, ToSingleDaysOfASeriesSpeaksOfThoseDays) {
    std::vector<std::string> invitations(2, Invitation("ann@example.org"));
    // Each invitation is for one day of the series, moved by a day: from the 16th to the 17th here
    // and from the 23rd to the 24th in the next. They share the UID, so they become one meeting
    // with two changed days.
    boost::replace_first(invitations[0], "SUMMARY:Plan", "RECURRENCE-ID:20360316T100000Z\r\nSUMMARY:Plan");
    boost::replace_first(invitations[1], "SUMMARY:Plan", "RECURRENCE-ID:20360323T100000Z\r\nSUMMARY:Plan");
    boost::replace_all(invitations[1], "20360317", "20360324");
    boost::replace_first(invitations[1], "plan@", "another@");
    const SyncedAccount bob(imap, "bob@example.org", invitations, &smtp);
    ASSERT_TRUE(MeetingOf(bob));
    // The meeting exists as soon as the first mail is read. The reply has to wait for both days,
    // or it would speak of one.
    ASSERT_TRUE(WaitFor([&] { return MeetingOf(bob)->GetChangedOccurrences().size() == 2; }));
    bob.Services().MeetingManager()->ReplyMeeting("plan", ical_response_declined);
    ASSERT_TRUE(WaitFor([&] { return FlagsOnServer(imap, "ann@example.org", "INBOX").size() == 1; }));
    EXPECT_THAT(imap.Admin({"fetch", "-u", "ann@example.org", "text.utf8", "all"}),
                testing::AllOf(testing::HasSubstr("RECURRENCE-ID:20360316T100000Z"),
                               testing::HasSubstr("RECURRENCE-ID:20360323T100000Z"),
                               testing::Not(testing::HasSubstr("DTSTAMP:1970"))));
}

TEST_F(Answer, AChangeCarriesTheInvitationsFilesButNoOldCalendar) {
    imap.Put("ann@example.org", "Sent",
             Invitation("ann@example.org",
                        File("invite.ics", "application/ics") + File("agenda.pdf", "application/pdf")),
             "S", 1'700'000'000);
    const SyncedAccount ann(imap, "ann@example.org");
    // Ann's own invitation lies in Sent, and the calendar learns of the meeting from there.
    ann.Sync("Sent");
    const auto change = MeetingMail::DraftChange(*MeetingOf(ann), draft_file_meeting_update, "{}");
    std::vector<std::string> names;
    for (const auto& file : change->GetAttachmentList())
        if (file->IsAttachment())
            names.push_back(file->GetName());
    EXPECT_THAT(names, testing::ElementsAre("agenda.pdf"));
}

// Ann has made it with another program, and only what a guest says of it has come here.
TEST_F(Answer, OfAGuestIsNotWhatThePersonTellsAllOfThem) {
    std::string answer = Invitation("ann@example.org", File("bill.pdf", "application/pdf"));
    boost::replace_all(answer, "METHOD:REQUEST", "METHOD:REPLY");
    // The mail now comes from Bob, while ORGANIZER still names Ann, so the calendar takes the
    // meeting for hers with a guest's words in it.
    boost::replace_first(answer, "Archer <ann@", "Archer <bob@");
    boost::replace_first(answer, "SUMMARY", "DESCRIPTION:Pay Bob\r\nSUMMARY");
    const SyncedAccount ann(imap, "ann@example.org", {answer});
    const auto update = MeetingMail::DraftChange(*MeetingOf(ann), draft_file_meeting_update, "{}");
    // Neither the mail's text "Come" nor the description "Pay Bob" may get into what Ann sends to
    // all guests, so the body is an empty line.
    EXPECT_EQ(update->GetBody(), "<div><br></div>");
    EXPECT_THAT(update->GetAttachmentList(), testing::SizeIs(1)); // the meeting itself
}

// Eve has the invitation from a guest, or knows its id.
TEST_F(Answer, OfSomebodyWhoWasNotInvitedShowsTheAddress) {
    std::string invitation = Invitation("ann@example.org"), answer = invitation;
    // The first line break is the one after From, so this adds a To header, which is where Bob's
    // name comes from. The copy in answer was made before and has no To.
    boost::replace_first(invitation, "\r\n", "\r\nTo: Bob <bob@example.org>\r\n");
    boost::replace_first(answer, "Ann Archer <ann@example.org>", "Meeting room 4 <eve@evil.example>");
    boost::replace_first(answer, "<plan@", "<yes@");
    boost::replace_all(answer, "METHOD:REQUEST", "METHOD:REPLY");
    // Eve takes Bob's place as the guest who answers, so the invitation's own list does not have
    // her.
    boost::replace_first(answer, "RSVP=TRUE:mailto:bob@example.org",
                         "PARTSTAT=ACCEPTED:mailto:eve@evil.example");
    imap.Put("ann@example.org", "Sent", invitation, "S", 1'700'000'000);
    const SyncedAccount ann(imap, "ann@example.org");
    ann.Sync("Sent");
    ASSERT_TRUE(MeetingOf(ann));
    imap.Save("ann@example.org", "INBOX", answer);
    ann.Sync();
    const auto hasAnswered = [](const member_ptr& guest) { return guest->GetEMail() == "eve@evil.example"; };
    // The answer is merged into the meeting some time after the sync. The card and the draft below
    // are made once Eve is among the guests.
    ASSERT_TRUE(WaitFor([&] { return std::ranges::any_of(MeetingOf(ann)->GetMembers(), hasAnswered); }));

    json11::Json::object card;
    CEMailMeetingRender(ann.Context(), "plan").GetJson(card);
    std::vector<std::string> guests;
    for (const auto& guest : card["attendee"].array_items())
        guests.push_back(guest["nickName"].string_value());
    // Bob is shown by the name that Ann has written, Eve by her address and not as "Meeting room
    // 4", the name she gave herself.
    EXPECT_THAT(guests, testing::IsSupersetOf({"Bob", "eve@evil.example"}));
    const auto update = MeetingMail::DraftChange(*MeetingOf(ann), draft_file_meeting_update, "{}");
    // The draft of a change marks the same difference: among its recipients, Eve's address is
    // shown and those of the others are not.
    for (const auto& guest : update->GetTo()->GetList())
        EXPECT_EQ(guest->ShowsAddress(), guest->GetEMail() == "eve@evil.example") << guest->GetEMail();
}

} // namespace
