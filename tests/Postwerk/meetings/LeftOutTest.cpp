/*
 * Checks who is told, and in what words, when an update of a meeting no longer names somebody who
 * was invited. Most tests invite guests through a real mail server, stop that server so that the
 * update stays in the journal of the send loop, change something meanwhile, and start it again.
 * The outcome is read from the guests' mailboxes: a person left out gets a METHOD:CANCEL that
 * names nobody else, and the others get the update or nothing. The last tests do the same for
 * guests invited individually, whose copies each name one recipient, also on a second device that
 * has to gather the guests from those copies.
 */
#include "Postwerk/calendar/model/MeetingManager.h"
#include "Postwerk/calendar/send/MeetingMail.h"
#include "Postwerk/calendar/ui/compose/EMailCalendarFormat.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/model/mail/EMailHeader.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/send/loop/EMailSendLoop.h"
#include "Postwerk/email/send/loop/SendJournal.h"
#include "Postwerk/email/send/reply/ReplyUtils.h"
#include "Postwerk/email/send/sent/EMailSentCheckQueue.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "tests/Postwerk/compose/Compose.h"
#include "tests/Postwerk/support/StoreAccount.h"
#include "tests/Postwerk/support/SyncedAccount.h"
#include "tests/mailwire/servers/Postfix.h"
#include "tests/mailwire/servers/Provider.h"

#include <gmock/gmock.h>

namespace {

using namespace Varnu::PluginNS;
using namespace ZQ::Testing;
using testing::HasSubstr;
using testing::Not;

// A closed window means only that the program has taken the mail. While the server is stopped, the
// mail waits in the journal.
void Send(Compose& window) {
    EXPECT_THAT(window.Press("tb_send"), testing::IsEmpty());
    EXPECT_TRUE(WaitFor([&] { return !window->IsOpen(); }));
}

// Bob, Dan and Eva, who don't know of one another.
void InviteIndividually(const boost::shared_ptr<Varnu::CEMailContext>& context) {
    IEMailEditorAction::CreateNewCalendar(context, -1);
    Compose window;
    window.TypeInto("to", L"bob@example.org;dan@example.org;eva@example.org;");
    window["subject"]->SetText(L"Plan");
    // Has to be picked before sending: it makes one mail for each guest, addressed to that guest
    // alone.
    window.PickMore("tb_editor_individually_send");
    Send(window);
}

// Ann updates a meeting to which she had invited more people.
class LeftOut : public testing::Test {
protected:
    LeftOut() { Compose::Prepare(); }

    static CMeetingManager& CalendarOf(const SyncedAccount& person) {
        return *person.Services().MeetingManager();
    }
    static std::size_t CountMeetings(const SyncedAccount& person) {
        return CalendarOf(person).GetDisplayMeetingList(0, INT_MAX).size();
    }
    std::size_t CountMails(const std::string& user) const {
        return FlagsOnServer(imap, user + "@example.org", "INBOX").size();
    }
    // Mails are numbered from 1, so the count is also the number of the newest. The mailbox must
    // not be empty, and callers wait for the mail first.
    std::string LastMail(const std::string& user) const {
        return imap.Admin({"fetch", "-u", user + "@example.org", "text.utf8", "mailbox", "INBOX",
                           std::to_string(CountMails(user))});
    }

    // Dan is left out, Eva is called otherwise. The update waits for the server.
    void InviteFourAndUpdateTwo() {
        IEMailEditorAction::CreateNewCalendar(ann.Context(), -1);
        {
            Compose window;
            window.TypeInto("to", L"ann@example.org;bob@example.org;eva@example.org;Dan@Example.org;");
            window["subject"]->SetText(L"Plan");
            Send(window);
        }
        // Both must be there before the server stops: Dan's invitation, so that there is something
        // to take back, and the meeting in Ann's calendar, which gives the id.
        ASSERT_TRUE(WaitFor([&] { return CountMails("dan") == 1 && CountMeetings(ann) == 1; }));
        id = CalendarOf(ann).GetDisplayMeetingList(0, INT_MAX)[0].meeting->GetMeetingId();
        smtp.Stop();
        CalendarOf(ann).UpdateMeeting(id);
        {
            Compose window;
            ASSERT_THAT(window.Tokens("to"), testing::SizeIs(4));
            // Asks for the tokens anew at each turn instead of counting key presses, and sets the
            // focus each time so that the key reaches the field.
            while (!window.TokenViews("to").empty()) {
                window.Input("to")->SetFocus();
                PressKey(ZQ::Types::KeyBackspace);
            }
            // Another spelling in capitals still means Bob, and dots and a tag below still mean
            // Eva, so neither may count as left out. Only Dan is missing from both fields.
            window.TypeInto("to", L"BOB@example.org;");
            window.TypeInto("cc", L"e.va+plans@example.org;");
            window["address_lab"]->SetText(L"Room 2");
            Send(window);
        }
        // The loop must have come to rest as well, or the journal could still change under the
        // test.
        ASSERT_TRUE(WaitFor([&] { return !loop->IsBusy() && !loop->GetJournal()->ListWaiting().empty(); }));
        ASSERT_THAT(loop->GetJournal()->ListWaiting(), testing::SizeIs(1));
    }

    // By the same update, which still waits.
    void InviteFayToo() {
        CalendarOf(ann).UpdateMeeting(id);
        {
            Compose window;
            // Only Fay is typed, because the window opens with the update that waits, its guests
            // included. Sending it replaces that update, so the journal still has one entry and
            // not two.
            window.TypeInto("to", L"fay@example.org;");
            Send(window);
        }
        ASSERT_TRUE(
            WaitFor([&] { return !loop->IsBusy() && loop->GetJournal()->ListWaiting().size() == 1; }));
    }

    void InviteThreeIndividually() {
        InviteIndividually(ann.Context());
        // All three mails go out separately, so the wait is for the last guest's mailbox as well
        // as for the calendar.
        ASSERT_TRUE(WaitFor([&] { return CountMails("eva") == 1 && CountMeetings(ann) == 1; }));
        id = CalendarOf(ann).GetDisplayMeetingList(0, INT_MAX)[0].meeting->GetMeetingId();
    }

    // Until the person has got that many.
    bool SendAllUntil(const std::string& person, unsigned count) {
        smtp.Start();
        // Sends again at each look, since a try that comes too early leaves the mail waiting. The
        // count must match exactly and nothing may be left to send, so a mail too many makes this
        // fail.
        return WaitFor([&] {
            loop->SendWaiting();
            return CountMails(person) == count && !loop->IsBusy() &&
                   loop->GetJournal()->ListWaiting().empty();
        });
    }

    // Who reads a list that is invited, or has got the invitation from somebody who is.
    void AcceptAsFay() const {
        // Put straight into Ann's inbox, without the mail server for sending, which is stopped at
        // this point.
        imap.Save("ann@example.org", "INBOX",
                  "From: fay@example.org\r\nTo: ann@example.org\r\nSubject: Accepted\r\n"
                  "Content-Type: text/calendar; method=REPLY\r\n\r\nBEGIN:VCALENDAR\r\nMETHOD:REPLY\r\n"
                  "BEGIN:VEVENT\r\nUID:" +
                      id + "\r\nATTENDEE;PARTSTAT=ACCEPTED:mailto:fay@example.org\r\n" +
                      "END:VEVENT\r\nEND:VCALENDAR\r\n");
        ann.Sync();
        // Ann, Bob, Eva and Dan are four, as the update that drops Dan has not gone yet. Fay is
        // the fifth.
        EXPECT_TRUE(WaitFor([&] { return CalendarOf(ann).GetMeetingMembers(id).size() == 5; }));
    }

    // Each member needs those before it: the mail server the mailboxes, the account both, and the
    // loop the account's services. The id stays empty until one of the helpers has invited
    // somebody.
    Dovecot imap;
    Postfix smtp{imap};
    SyncedAccount ann{imap, "ann@example.org", {}, &smtp};
    const boost::shared_ptr<IEMailSendLoop> loop = ann.Services().EMailSendLoop();
    std::string id;
};

TEST_F(LeftOut, IsToldWhenTheUpdateHasGone) {
    SyncedAccount dan(imap, "dan@example.org", {}, &smtp);
    ASSERT_NO_FATAL_FAILURE(InviteFourAndUpdateTwo());
    // Fay joins before the update goes, so that her address could turn up in what Dan gets, which
    // it must not.
    AcceptAsFay();
    dan.Sync();
    // Dan's calendar must have the meeting first, or its absence at the end would prove nothing.
    ASSERT_TRUE(WaitFor([&] { return CountMeetings(dan) == 1; }));
    smtp.Start();
    ASSERT_TRUE(WaitFor([&] {
        loop->SendWaiting();
        return CountMails("dan") == 2;
    }));
    // The same id lets Dan's calendar find the meeting, and his is the only guest's address in the
    // mail.
    EXPECT_THAT(LastMail("dan"), testing::AllOf(HasSubstr("METHOD:CANCEL"), HasSubstr("UID:" + id),
                                                HasSubstr("MAILTO:dan@example.org"), Not(HasSubstr("bob@")),
                                                Not(HasSubstr("eva@")), Not(HasSubstr("fay@"))));
    // As the last word of the guests' conversation, it would get what is answered to them.
    const std::string header =
        imap.Admin({"fetch", "-u", "dan@example.org", "hdr.message-id", "mailbox", "INBOX", "1"});
    // Takes the id from the "<" on, without the closing ">". The check for "@" makes sure that an
    // id was really cut out before its absence from the other mail is tested.
    const std::string invitation = header.substr(header.find('<'), header.find('>') - header.find('<'));
    ASSERT_THAT(invitation, HasSubstr("@"));
    EXPECT_THAT(LastMail("dan"), Not(HasSubstr(invitation)));
    dan.Sync();
    EXPECT_TRUE(WaitFor([&] { return CountMeetings(dan) == 0; }));
    EXPECT_TRUE(WaitFor([&] { return !loop->IsBusy(); })); // the copy for the Sent folder is on its way
    StoreAccount::Settle();
    // The cancellation was for Dan alone, so it must not take the meeting out of Ann's own
    // calendar, which has the new room by now.
    EXPECT_EQ(CountMeetings(ann), 1u);
    EXPECT_EQ(CalendarOf(ann).GetMeeting(id)->GetAddress(), "Room 2");
    // Bob has the invitation and the update. Eva's own mailbox has just the invitation, as the
    // update went to her other spelling and no cancellation followed.
    EXPECT_EQ(CountMails("bob"), 2u);
    EXPECT_EQ(CountMails("eva"), 1u);
}

// The calendar knows of the first update only when that has gone.
TEST_F(LeftOut, IsNotToldWhereTheWaitingUpdateIsChangedToInviteAgain) {
    ASSERT_NO_FATAL_FAILURE(InviteFourAndUpdateTwo());
    CalendarOf(ann).UpdateMeeting(id);
    {
        Compose window;
        // The new room shows that the window holds the waiting update and not the meeting as the
        // calendar still has it.
        EXPECT_STREQ(window["address_lab"]->GetText(), L"Room 2");
        window.TypeInto("to", L"dan@example.org;");
        Send(window);
    }
    // Still one entry: the changed update takes the place of the first.
    ASSERT_TRUE(WaitFor([&] { return !loop->IsBusy() && loop->GetJournal()->ListWaiting().size() == 1; }));
    // The invitation and the update make two. A cancellation on top would be a third.
    ASSERT_TRUE(SendAllUntil("dan", 2));
    // Bob never sees the first form of the update, only the changed one.
    EXPECT_EQ(CountMails("bob"), 2u);
    EXPECT_THAT(LastMail("dan"), testing::AllOf(HasSubstr("METHOD:REQUEST"), HasSubstr("LOCATION:Room 2")));
}

// It was kept as a draft before, when the calendar still showed all whom the invitation went to.
TEST_F(LeftOut, IsNotToldWhereALaterUpdateInvitesAgain) {
    ASSERT_NO_FATAL_FAILURE(InviteFourAndUpdateTwo());
    std::string record;
    // Taken from the calendar while the update waits, so the draft made of it still has all four
    // guests, Dan among them.
    ASSERT_TRUE(IEMailCalendarFormat::ConvertMeeting2Json(ann.Context(), id, record));
    IEMailEditorAction::ShowEditorForCalendarDraft(
        ann.Context(),
        MeetingMail::DraftChange(*CalendarOf(ann).GetMeeting(id), draft_file_meeting_update, record));
    {
        Compose window;
        ASSERT_THAT(window.Tokens("to"), testing::SizeIs(4));
        Send(window);
    }
    // This one doesn't replace the waiting update but stands behind it, so there are two to send.
    ASSERT_TRUE(WaitFor([&] { return !loop->IsBusy() && loop->GetJournal()->ListWaiting().size() == 2; }));
    // Bob gets the invitation and both updates. Dan gets the invitation and the later update,
    // though the first left him out, and no cancellation in between.
    ASSERT_TRUE(SendAllUntil("bob", 3));
    EXPECT_EQ(CountMails("dan"), 2u);
    EXPECT_THAT(LastMail("dan"), HasSubstr("METHOD:REQUEST"));
}

// A stranger may have invited him in Ann's name, who only corrects it.
TEST_F(LeftOut, IsToldInThePersonsOwnWords) {
    imap.Save("ann@example.org", "INBOX",
              "From: ann@example.org\r\nTo: dan@example.org, bob@example.org\r\nSubject: Dan lies\r\n"
              "Content-Type: text/calendar; method=REQUEST\r\n\r\nBEGIN:VCALENDAR\r\nMETHOD:REQUEST\r\n"
              "BEGIN:VEVENT\r\nUID:forged\r\nSUMMARY:Dan lies\r\nLOCATION:Dan lies\r\n"
              "DTSTART:20370317T100000Z\r\nORGANIZER:mailto:ann@example.org\r\n"
              "ATTENDEE:mailto:dan@example.org\r\nATTENDEE:mailto:bob@example.org\r\n"
              "END:VEVENT\r\nEND:VCALENDAR\r\n");
    ann.Sync();
    ASSERT_TRUE(WaitFor([&] { return CalendarOf(ann).GetMeeting("forged") != nullptr; }));
    CalendarOf(ann).UpdateMeeting("forged");
    {
        Compose window;
        // Empties the field and names Bob alone, which leaves Dan out.
        while (!window.TokenViews("to").empty()) {
            window.Input("to")->SetFocus();
            PressKey(ZQ::Types::KeyBackspace);
        }
        window.TypeInto("to", L"bob@example.org;");
        window["subject"]->SetText(L"Lunch");
        Send(window);
    }
    // The first mail that Dan gets at all, since the forged one was only put into Ann's inbox.
    ASSERT_TRUE(WaitFor([&] { return CountMails("dan") == 1; }));
    // Ann has retyped only the subject, so the location too could carry the forged words over to
    // Dan. Just the id of the meeting may come from that mail.
    EXPECT_THAT(LastMail("dan"),
                testing::AllOf(HasSubstr("Subject: Lunch"), HasSubstr("UID:forged"), Not(HasSubstr("lies"))));
}

// What Dan gets tells nobody else.
TEST_F(LeftOut, IsToldApartFromWhereTheMeetingIsCancelled) {
    ASSERT_NO_FATAL_FAILURE(InviteFourAndUpdateTwo());
    const std::string update = loop->GetJournal()->ListWaiting().at(0);
    // Called directly here, with the server still stopped, so the mail to Dan waits in the journal
    // beside the update.
    MeetingMail::TellWhoIsLeftOut(ann.Services().EMailDraftManager()->GetExists(update));
    ASSERT_TRUE(WaitFor([&] { return !loop->IsBusy() && loop->GetJournal()->ListWaiting().size() == 2; }));
    CalendarOf(ann).CancelMeeting(id);
    const Compose window;
    // The calendar still names all four, Dan too, as neither of the waiting mails has gone.
    EXPECT_THAT(window.Tokens("to"), testing::SizeIs(4));
}

// Fay has never heard of the meeting.
TEST_F(LeftOut, IsWhomOnlyAnUnsentUpdateInvitesWhenTheMeetingIsCancelled) {
    ASSERT_NO_FATAL_FAILURE(InviteFourAndUpdateTwo());
    ASSERT_NO_FATAL_FAILURE(InviteFayToo());
    CalendarOf(ann).CancelMeeting(id);
    {
        Compose window;
        // Sent while the update to Bob, Eva and Fay still waits.
        Send(window);
    }
    // For Dan these are the invitation and the cancellation.
    ASSERT_TRUE(SendAllUntil("dan", 2));
    EXPECT_EQ(CountMails("fay"), 0u);
    // The invitation and the cancellation again: the waiting update must not reach Bob any more,
    // and the cancellation must not name Fay, who was only in that update.
    EXPECT_EQ(CountMails("bob"), 2u);
    EXPECT_THAT(LastMail("bob"), testing::AllOf(HasSubstr("METHOD:CANCEL"), Not(HasSubstr("fay"))));
}

TEST_F(LeftOut, IsNobodyWhomAnUpdateHasInvitedWhileTheCancellationWasWritten) {
    ASSERT_NO_FATAL_FAILURE(InviteFourAndUpdateTwo());
    ASSERT_NO_FATAL_FAILURE(InviteFayToo());
    CalendarOf(ann).CancelMeeting(id);
    {
        Compose window;
        // The update goes out while the window of the cancellation is open. Fay was not yet
        // invited when it opened, so whom to tell has to be settled when it is sent.
        ASSERT_TRUE(SendAllUntil("fay", 1));
        Send(window);
    }
    // The update that invited her and its cancellation.
    ASSERT_TRUE(WaitFor([&] { return CountMails("fay") == 2; }));
    EXPECT_THAT(LastMail("fay"), HasSubstr("METHOD:CANCEL"));
}

TEST_F(LeftOut, IsToldThoughTheProgramEndedWhenTheServerHadSaidYes) {
    ASSERT_NO_FATAL_FAILURE(InviteFourAndUpdateTwo());
    // Writes into the journal what would stand there if the server had taken the whole update just
    // before the program ended.
    loop->GetJournal()->Put(loop->GetJournal()->ListWaiting().at(0), {}, {.stage = send_record_t::delivered});
    smtp.Start();
    // Takes up the work that follows the delivery, which includes telling Dan.
    ann.Services().EMailSentCheckQueue()->Resume();
    EXPECT_TRUE(WaitFor([&] { return CountMails("dan") == 2; }));
}

TEST_F(LeftOut, OfAnIndividualMeetingLearnsOfNobodyElse) {
    ASSERT_NO_FATAL_FAILURE(InviteThreeIndividually());
    CalendarOf(ann).UpdateMeeting(id);
    {
        Compose window;
        while (!window.TokenViews("to").empty()) {
            window.Input("to")->SetFocus();
            PressKey(ZQ::Types::KeyBackspace);
        }
        window.TypeInto("to", L"bob@example.org;");
        Send(window);
    }
    // Both are left out by the same update, but each must get a cancellation of their own without
    // the other's name.
    for (const auto& [person, other] : {std::pair("dan", "eva"), {"eva", "dan"}}) {
        ASSERT_TRUE(WaitFor([&, &person = person] { return CountMails(person) == 2; })) << person;
        EXPECT_THAT(LastMail(person), testing::AllOf(HasSubstr("METHOD:CANCEL"), Not(HasSubstr(other))));
    }
}

// Bob has the update, Dan's server refuses it, and Ann gives that up.
TEST_F(LeftOut, IsNobodyWhomAnUpdateCouldNotReach) {
    ASSERT_NO_FATAL_FAILURE(InviteThreeIndividually());
    // Stopped only now, so that the invitations are out and just the update waits.
    smtp.Stop();
    CalendarOf(ann).UpdateMeeting(id);
    {
        Compose window;
        window["address_lab"]->SetText(L"Room 2");
        Send(window);
    }
    ASSERT_TRUE(WaitFor([&] { return !loop->IsBusy() && !loop->GetJournal()->ListWaiting().empty(); }));
    const std::string update = loop->GetJournal()->ListWaiting().at(0);
    // Marks these two as served, which leaves Dan as the only one whom the update has not reached.
    for (const char* const served : {"bob@example.org", "eva@example.org"})
        loop->GetJournal()->Put(update, served, {.stage = send_record_t::delivered});
    const auto drafts = ann.Services().EMailDraftManager();
    loop->Discard({drafts->GetExists(update)});
    // The update counts as made, because two of the three have it, so Ann's calendar takes the new
    // room.
    ASSERT_TRUE(WaitFor([&] { return CalendarOf(ann).GetMeeting(id)->GetAddress() == "Room 2"; }));
    drafts->LoadSentList();
    // Dan is still a guest, merely one who could not be reached. So no cancellation for him may be
    // in this list.
    EXPECT_THAT(drafts->GetSentList(), testing::IsEmpty());
}

// As many providers do. Each copy names its own recipient alone.
TEST_F(LeftOut, IsNobodyWhereTheServerFilesEachIndividualCopy) {
    // Set before anything is sent, so that the program leaves the copy for the Sent folder to the
    // server.
    ann.Services().EMailSentCheckQueue()->SetAutoSaveMethod(CEMailSentCheckQueue::method_server_files);
    ASSERT_NO_FATAL_FAILURE(InviteThreeIndividually());
    // Plays the server's part by copying the mail that Bob received into Ann's Sent folder.
    imap.Admin(
        {"copy", "-u", "ann@example.org", "Sent", "user", "bob@example.org", "mailbox", "INBOX", "all"});
    ann.Services().EMailFolderSyncManager()->ResyncSentbox();
    // Waits for a sign that the copy was read. Otherwise the count below could hold merely because
    // nothing had happened yet.
    ASSERT_TRUE(WaitFor([&] { return CalendarOf(ann).GetMeeting(id)->GetDescription().starts_with("bob"); }));
    // The copy names only Bob, but reading it must not drop Dan and Eva.
    EXPECT_THAT(CalendarOf(ann).GetMeetingMembers(id), testing::SizeIs(4)); // with Ann
}

// Which comes upon those copies one by one.
TEST_F(LeftOut, IsNobodyByAnotherDeviceWhereTheServerFilesEachIndividualCopy) {
    ann.Services().EMailSentCheckQueue()->SetAutoSaveMethod(CEMailSentCheckQueue::method_server_files);
    ASSERT_NO_FATAL_FAILURE(InviteThreeIndividually());
    ann.Admin({"mailbox", "delete"}, {"Trash", "Junk"}); // the other makes them
    // The same mailbox in another spelling, which stands for Ann's second device.
    const SyncedAccount other{imap, "Ann@example.org", {}, &smtp};
    const std::vector<std::string> guests{"dan", "bob", "eva"};
    for (std::size_t known = 0; known < guests.size(); ++known) {
        imap.Admin({"copy", "-u", "ann@example.org", "Sent", "user", guests[known] + "@example.org",
                    "mailbox", "INBOX", "all"});
        other.Sync("Sent");
        // Each copy adds its guest to those already known. After Dan's there are two members, Dan
        // and Ann, then three, and four after Eva's.
        ASSERT_TRUE(WaitFor([&] { return CalendarOf(other).GetMeetingMembers(id).size() == known + 2; }));
    }
    CalendarOf(other).UpdateMeeting(id);
    {
        Compose window;
        // The three guests without Ann, although each copy had named just one of them.
        EXPECT_THAT(window.Tokens("to"), testing::SizeIs(3));
        window["address_lab"]->SetText(L"Room 2");
        Send(window);
    }
    for (const std::string& guest : guests) {
        ASSERT_TRUE(WaitFor([&] { return CountMails(guest) == 2; })) << guest;
        // The update must go out individually as well: no guest's mail may have the name of
        // another in it.
        for (const std::string& another : guests)
            EXPECT_TRUE(another == guest || LastMail(guest).find(another) == std::string::npos) << another;
    }
}

// And where these are mails of their own, because the server has labels.
TEST(LeftOutWithLabels, IsNobodyByAnotherDevice) {
    Compose::Prepare();
    const Provider server("address='ann@example.org'");
    const auto port = [&](const char* of) { return "127.0.0.1:" + server.Ask(std::string("account.") + of); };
    const EMailDomainInfo servers{"", port("imap"), port("smtp"), "", "", ""};
    // Counts what the server has sent in all, over both devices.
    const auto hasSent = [&](int count) {
        return WaitFor([&] { return server.Ask("len(account.sent)") == std::to_string(count); });
    };
    {
        const ServerAccount here(servers, "ann@example.org");
        InviteIndividually(here.GetContext());
        ASSERT_TRUE(hasSent(3));
        // The first device may only go when its loop is at rest, or it would end in the middle of
        // its work.
        EXPECT_TRUE(WaitFor([&] { return !here->AppRes()->EMailSendLoop()->IsBusy(); }));
    }

    // It comes upon the copies in "All Mail" first.
    const std::string sent = "account.by_use(chr(92) + 'Sent')",
                      all = "list(account.by_use(chr(92) + 'All').mails.values())";
    // Takes the label of the Sent folder off the mails, which stay in "All Mail". chr(92) is the
    // backslash before the folder's special name.
    server.Ask("[" + sent + ".drop(mail) for mail in " + all + "]");
    const ServerAccount other(servers, "Ann@example.org");
    const auto services = other->AppRes();
    const auto sync = [&](int type) {
        int id = 0;
        // An id of 0 means that the folder is not known yet, so this waits until the account has
        // listed it.
        ASSERT_TRUE(WaitFor([&] { return (id = services->EMailFolderMapping()->GetFolderId(type)) != 0; }));
        services->EMailFolderSyncManager()->RepairFolder(id);
    };
    CMeetingManager& calendar = *services->MeetingManager();
    const auto list = [&] { return calendar.GetDisplayMeetingList(0, INT_MAX); };
    sync(folder_allmail);
    ASSERT_TRUE(WaitFor([&] { return list().size() == 1; }));
    const std::string id = list()[0].meeting->GetMeetingId();
    // The answer has to be ready before the call that brings up the message.
    AnswerMessageBox(ZQ::UI::AnswerOK);
    calendar.UpdateMeeting(id); // while nobody knows whether they went to each alone
    // The person gets a message, since the update can't tell yet whether it may show the guests to
    // one another.
    EXPECT_THAT(TakeMessages(), Not(testing::IsEmpty()));
    // Puts the label back, so that the copies now turn up in the Sent folder too.
    server.Ask("[" + sent + ".add(mail) for mail in " + all + "]");
    sync(folder_sent);
    // All three must hold before the update: the guests of every copy are gathered, Ann is known
    // as the inviter, and the references say that the invitations went out individually.
    ASSERT_TRUE(WaitFor([&] {
        const auto meeting = calendar.GetMeeting(id);
        return calendar.GetMeetingMembers(id).size() == 4 && meeting->GetInviter() == "ann@example.org" &&
               ReplyUtils::AnswersIndividual(ReplyUtils::ListReferences(*meeting->GetInvitation()));
    }));
    calendar.UpdateMeeting(id);
    {
        Compose window;
        EXPECT_THAT(window.Tokens("to"), testing::SizeIs(3));
        window["address_lab"]->SetText(L"Room 2");
        EXPECT_THAT(window.Press("tb_send"), testing::IsEmpty());
        // Three invitations and three updates, one for each guest.
        ASSERT_TRUE(hasSent(6));
    }
    // Counts for each mail how many of the three guests it names, and collects the counts in a
    // set. "{1}" means exactly one in each of the six. A mail that named two would add a 2.
    EXPECT_EQ(server.Ask("{sum(name in data for name in [b'bob@', b'dan@', b'eva@']) "
                         "for to, data in account.sent}"),
              "{1}");
}

} // namespace
